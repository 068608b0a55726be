import { fetchFactions } from '@/w40k/data/packedFactions'
import { latePart } from './latePart'
import { TenthFrame } from './TenthFrame'

/** The parts that routes take their pages from: one for each game, and one for what belongs to no game. */
export const parts = {
  shared: latePart(() => import('./pages')),
  w40k: latePart(async () => {
    // Its pages read any army.
    const [pages] = await Promise.all([import('@/w40k/pages'), fetchFactions()])
    return pages
  }, TenthFrame),
  hh3: latePart(() => import('@/hh3/pages')),
  killteam: latePart(() => import('@/killteam/pages')),
  necromunda: latePart(() => import('@/necromunda/pages')),
}
