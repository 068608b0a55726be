import { withRules } from '@/prefs/language'
import { fetchFactions } from '@/w40k/data/packedFactions'
import { EditionFrame } from './EditionFrame'
import { latePart } from './latePart'

/** The parts that routes take their pages from: one for each game, and those that belong to none. */
export const parts = {
  shared: latePart(() => import('./pages')),
  // 40k hands in its lists and battles. The pages wait for none of its armies.
  community: latePart(() => import('@/w40k/screens/community/CommunityPages')),
  events: latePart(() => import('@/w40k/screens/events/EventPages')),
  w40k: latePart(async () => {
    // Its pages read any army, and show its rules.
    const [pages] = await withRules(Promise.all([import('@/w40k/pages'), fetchFactions()]))
    return pages
  }, EditionFrame),
  /** For who opens a link to a list and may never have had the app: it comes by itself, and fetches that list's armies. */
  sharedList: latePart(() => import('@/w40k/screens/share/SharedListScreen'), EditionFrame),
  hh3: latePart(() => import('@/hh3/pages')),
  killteam: latePart(() => import('@/killteam/pages')),
  necromunda: latePart(() => import('@/necromunda/pages')),
}
