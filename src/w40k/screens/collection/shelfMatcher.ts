import { groupBy } from '@/basics/grouping'
import { lowerKey } from '@/basics/names'
import { ownershipUnitId, shelvesOwnRow } from '@/collection/queries'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { codexBaseName } from '@/w40k/data/codex'
import type { Datasheet } from '@/w40k/data/records'
import { matchHint, unitMatch } from '@/w40k/lists/unitSearch'

/** Datasheets of a coming book by those that they replace, where they have another name. */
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
 * Tells for each datasheet of a faction whether a search, which comes in search form, finds it on the shelf: the hint
 * to show with it, empty where its name says enough, or nothing.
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
