import { builtinEdition } from '@/w40k/data/builtin'
import type { Faction } from '@/w40k/data/records'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { type PrintedFaction, readCards } from './source/cards'
import { PATROLS_ID, readPatrolCards } from './source/patrols'

/** The Combat Patrol boxes in the app's data, combined as if they were one more faction. */
export function builtinPatrols(): Faction {
  const boxes = patrolBoxes()
  return {
    id: PATROLS_ID,
    name: 'Combat Patrols',
    edition: '11e',
    hasDatasheets: true,
    units: boxes.flatMap((box) => box.units),
    detachments: boxes.map((box) => box.detachment),
  }
}

export const builtinFactions = (): Faction[] => [...builtinEdition(() => {}).factions, builtinPatrols()]

/** The printed books, by faction id, with the Combat Patrol boxes under the id `PATROLS_ID`. */
export const printedBooks = (dir: string): Map<string, PrintedFaction> =>
  readCards(dir).set(PATROLS_ID, readPatrolCards(dir))
