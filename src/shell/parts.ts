import { loadWithRuleTexts } from '@/prefs/language'
import { fetchFactions } from '@/w40k/data/packedFactions'
import { EditionFrame } from './EditionFrame'
import { lazyPart } from './lazyPart'

/** The parts that routes take their pages from: one for each game, and those that belong to none. */
export const parts = {
  shared: lazyPart(() => import('./pages')),
  // The community and event pages come from 40k's folder, since they show its lists and battles. They open without
  // waiting for any faction's data.
  community: lazyPart(() => import('@/w40k/screens/community/CommunityPages')),
  events: lazyPart(() => import('@/w40k/screens/events/EventPages')),
  w40k: lazyPart(async () => {
    // 40k's pages may read any army and show its rules, so they wait for the data and rules of all armies.
    const [pages] = await loadWithRuleTexts(Promise.all([import('@/w40k/pages'), fetchFactions()]))
    return pages
  }, EditionFrame),
  /**
   * For players who open a link to a list, perhaps without ever having used the app: loaded separately, and fetches
   * only that list's armies.
   */
  sharedList: lazyPart(() => import('@/w40k/screens/share/SharedListScreen'), EditionFrame),
  hh3: lazyPart(() => import('@/hh3/pages')),
  killteam: lazyPart(() => import('@/killteam/pages')),
  necromunda: lazyPart(() => import('@/necromunda/pages')),
}
