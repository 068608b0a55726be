import { eachWhenIdle, whenIdle } from '@/platform/idle'
import type { GameSystemId } from '@/prefs/gameSystems'
import { fetchEffects } from '@/w40k/data/packedEffects'
import type { LatePart } from './latePart'
import { parts } from './parts'

/** The part of the game in which the app opens, or of the page at whose address it does. */
export function partAtStart(section: string | undefined, system: GameSystemId | null) {
  const named = (name: string | null | undefined) =>
    Object.entries(parts).find(([part]) => part === name)?.[1]
  if (!section || section === '(tabs)') return named(system)
  return named(section) ?? parts.w40k
}

/**
 * Fetches what the start has left out, and reads the code of its pages: the first tap on the way to a page need not
 * wait for it, and once the app is open it needs no network.
 */
export function readPagesAhead(): void {
  const goOn = async ([part, ...rest]: LatePart[]) => {
    // A simulator whose rules could not be fetched says so itself.
    if (!part) return fetchEffects().catch(() => {})
    await part.fetch()
    eachWhenIdle(part.names(), part.read)
    whenIdle(() => void goOn(rest))
  }
  whenIdle(() => void goOn([...new Set<LatePart>([parts.w40k, ...Object.values(parts)])]))
}
