import { groupBy } from '@/basics/grouping'
import { lowerKey } from '@/basics/names'
import { ownershipUnitId, shelvesOwnRow } from '@/collection/queries'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { codexBaseName } from '@/w40k/data/codex'
import type { Datasheet } from '@/w40k/data/records'
import { matchHint, unitMatch } from '@/w40k/lists/unitSearch'

/** Upcoming datasheets with a new name, by the id of the datasheet that they replace. */
function renamedTwins(units: readonly Datasheet[]): Map<string, Datasheet[]> {
  const byId = new Map(units.map((unit) => [unit.id, unit]))
  return groupBy(units, (unit) => {
    const id = ownershipUnitId(unit)
    if (id === unit.id) return undefined
    return lowerKey(codexBaseName(unit.name)) === lowerKey(byId.get(id)?.name ?? '') ? undefined : id
  })
}

const renamedNote = (twins: readonly Datasheet[]): string =>
  twins.length
    ? tr('Codex: {join}', { join: twins.map(({ name }) => tg(codexBaseName(name))).join(', ') })
    : ''

/**
 * Returns a function that gives the hint to show for a datasheet on the shelf: why the search finds it, or its new name
 * in an upcoming codex. The hint is empty if there is nothing to explain, and undefined if the search doesn't find the
 * datasheet. `query` must be normalised.
 */
export function shelfMatcher(units: readonly Datasheet[], query: string) {
  const twinsOf = renamedTwins(units)
  return (unit: Datasheet): string | undefined => {
    if (!shelvesOwnRow(unit)) return undefined
    const twins = twinsOf.get(unit.id) ?? []
    const match = unitMatch(unit, query)
    if (match) return (query && matchHint(match)) || renamedNote(twins)
    const named = twins.filter((twin) => unitMatch(twin, query)?.kind === 'name')
    return named.length ? renamedNote(named) : undefined
  }
}
