import { eachWhenIdle } from '@/platform/idle'
import { whenNetworkIdle } from '@/platform/networkIdle'
import { retryUntilDone } from '@/platform/retryUntilDone'
import type { GameSystemId } from '@/prefs/gameSystems'
import { ensureRuleTexts } from '@/prefs/language'
import { fetchEffects } from '@/w40k/data/packedEffects'
import type { LazyPart } from './lazyPart'
import { parts } from './parts'

/** The group of pages with the opened page. For the home page and its tabs, it is the last used game's group. */
export function partToFetchFirst([section]: readonly string[], system: GameSystemId | null) {
  const named = (name: string | null | undefined) =>
    Object.entries(parts).find(([part]) => part === name)?.[1]
  if (!section || section === '(tabs)') return named(system)
  if (section === 'u') return parts.community
  if (section === 'l' || section === 'builder') return parts.sharedList
  return named(section) ?? parts.w40k
}

/**
 * Whether to load pages only when they are opened. Most screen tests do: loading all pages would take a fifth of their
 * time.
 */
const onDemand = () => process.env.EXPO_PUBLIC_GALLERY === '1' && 'pagesOnDemand' in globalThis

/**
 * Loads all pages in the background, so that links open at once and the app then works without a network. Failed
 * downloads are retried at growing intervals.
 */
export function prefetchPages(): void {
  if (onDemand()) return
  let missing = [...new Set<LazyPart>([parts.w40k, ...Object.values(parts)])]
  void retryUntilDone(async () => {
    for (const part of missing) {
      await whenNetworkIdle()
      await part.fetch()
      eachWhenIdle(part.names(), part.read)
    }
    missing = missing.filter((part) => !part.names().length)
    await fetchEffects()
    if (missing.length || !(await ensureRuleTexts())) throw new Error('not all pages have come')
  })
}
