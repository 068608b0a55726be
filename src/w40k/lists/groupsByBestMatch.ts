import { tr } from '@/i18n/tr'
import type { Datasheet } from '@/w40k/data/records'
import { Closeness, closeness, unitMatch } from './unitSearch'

interface Group {
  key: string
  label?: string
  units: Datasheet[]
}

/**
 * Sorts groups of search results by their best name match. Units that match only by their rules come last, in a group
 * of their own.
 */
export function groupsByBestMatch<G extends Group>(groups: readonly G[], query: string): (G | Group)[] {
  if (!query) return [...groups]
  const ranks = new Map(
    groups.flatMap(({ units }) =>
      units.map((unit) => {
        const match = unitMatch(unit, query)
        // If `unitMatch` finds nothing, the unit was found by its new name in the upcoming codex.
        return [unit, match ? closeness(unit, match, query) : Closeness.name] as const
      }),
    ),
  )
  const rankOf = (unit: Datasheet) => ranks.get(unit)!
  if (![...ranks.values()].some((rank) => rank <= Closeness.name)) return [...groups]
  const named = groups.flatMap((group) => {
    const units = group.units.filter((unit) => rankOf(unit) !== Closeness.text)
    return units.length ? { ...group, units: units.sort((a, b) => rankOf(a) - rankOf(b)) } : []
  })
  const byText = groups.flatMap(({ units }) => units.filter((unit) => rankOf(unit) === Closeness.text))
  return [
    ...named.sort((a, b) => rankOf(a.units[0]!) - rankOf(b.units[0]!)),
    ...(byText.length ? [{ key: 'found by text', label: tr('Also found in rules'), units: byText }] : []),
  ]
}
