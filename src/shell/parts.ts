import { withRules } from '@/prefs/language'
import { fetchFactions } from '@/w40k/data/packedFactions'
import { EditionFrame } from './EditionFrame'
import { latePart } from './latePart'

/** The parts that routes take their pages from: one for each game, and those that belong to none. */
export const parts = {
  shared: latePart(() => import('./pages')),
  // Lives in the 40k folder, which passes in its lists and battles. The pages wait for none of its armies.
  community: latePart(() => import('@/w40k/screens/community/CommunityPages')),
  events: latePart(() => import('@/w40k/screens/events/EventPages')),
  w40k: latePart(async () => {
    // Its pages may read any army and show its rules, so they wait for all of them.
    const [pages] = await withRules(Promise.all([import('@/w40k/pages'), fetchFactions()]))
    return pages
  }, EditionFrame),
  /**
   * For players who open a link to a list, perhaps without ever having used the app: loaded separately, and fetches
   * only that list's armies.
   */
  sharedList: latePart(() => import('@/w40k/screens/share/SharedListScreen'), EditionFrame),
  hh3: latePart(() => import('@/hh3/pages')),
  killteam: latePart(() => import('@/killteam/pages')),
  necromunda: latePart(() => import('@/necromunda/pages')),
}
