import { builtinEdition } from '@/w40k/data/builtin'
import type { Faction } from '@/w40k/data/records'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { type PrintedFaction, readCards } from './source/cards'
import { PATROLS, printedPatrols } from './source/patrols'

/** The Combat Patrol boxes in the app's data, combined as if they were one more faction. */
export function carriedPatrols(): Faction {
  const boxes = patrolBoxes()
  return {
    id: PATROLS,
    name: 'Combat Patrols',
    edition: '11e',
    hasDatasheets: true,
    units: boxes.flatMap((box) => box.units),
    detachments: boxes.map((box) => box.detachment),
  }
}

export const carriedFactions = (): Faction[] => [...builtinEdition(() => {}).factions, carriedPatrols()]

/** The printed books, by faction id, with the Combat Patrol boxes under the id `PATROLS`. */
export const printedBooks = (dir: string): Map<string, PrintedFaction> =>
  readCards(dir).set(PATROLS, printedPatrols(dir))
