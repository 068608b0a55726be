/*
 * Sorts the datasheets offered on the add screen without changing the arrays it is given. In King
 * of the Colosseum, barred entries and wholly barred sections move to the end, and other formats
 * keep the given order; `byAddPrice` sorts by price instead.
 */
import type { Datasheet } from '@/w40k/data/records'
import { isKotc } from '../formats/kotc'
import { asItComes, editionAndFactionOf } from '../loadout/initialLoadout'
import type { Roster } from '../records'
import type { AddLimit } from './addLimits'

/**
 * Both filters keep the given order, so entries only move between the two groups.
 */
const lastWhen = <T>(items: readonly T[], goesLast: (item: T) => boolean): T[] => [
  ...items.filter((item) => !goesLast(item)),
  ...items.filter(goesLast),
]

/** In King of the Colosseum, datasheets that the format doesn't allow are listed last. */
export const addOrder = <T>(roster: Roster, items: readonly T[], limitOf: (item: T) => AddLimit): T[] =>
  isKotc(roster) ? lastWhen(items, (item) => limitOf(item).barred === true) : [...items]

export const addSectionOrder = <S, T>(
  roster: Roster,
  sections: readonly S[],
  { itemsOf, limitOf }: { itemsOf: (section: S) => readonly T[]; limitOf: (item: T) => AddLimit },
): S[] =>
  isKotc(roster)
    ? lastWhen(sections, (section) => {
        const items = itemsOf(section)
        // The length check is needed because `every` is true for an empty array, which would send
        // empty sections to the end.
        return items.length > 0 && items.every((item) => limitOf(item).barred)
      })
    : [...sections]

export function byAddPrice<T>(
  roster: Roster,
  items: readonly T[],
  offerOf: (item: T) => { datasheet: Datasheet; ally?: string },
): T[] {
  // Each price is worked out once before sorting, not at every comparison. Equal prices are
  // ordered by name.
  return items
    .map((item) => {
      const { datasheet, ally } = offerOf(item)
      const price = asItComes(datasheet, Boolean(ally), editionAndFactionOf(roster, ally)).total
      return { item, price, name: datasheet.name }
    })
    .sort((a, b) => a.price - b.price || a.name.localeCompare(b.name))
    .map(({ item }) => item)
}
