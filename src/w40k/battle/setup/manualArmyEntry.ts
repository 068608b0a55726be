import { withFields } from '@/basics/fields'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import type { EditionId } from '@/w40k/data/records'
import type { SharedArmy } from '@/w40k/lists/armyRecord'

/** The form fields of an army that the player enters by hand. */
export interface ManualArmyEntry {
  playerName: string
  armyName: string
  faction: string
  detachments: string[]
  disposition: string
}

/** Fills in the form for this army. If the army is a list with units, its name is left out. */
export const manualEntryOf = (army: SharedArmy | undefined): ManualArmyEntry => ({
  playerName: army?.displayName ?? '',
  armyName: army && !army.units.length ? army.name : '',
  faction: army?.faction ?? '',
  detachments: army?.detachments ?? [],
  disposition: army?.disposition ?? '',
})

export function armyFromManualEntry(
  { playerName, armyName, faction, ...chosen }: ManualArmyEntry,
  edition: EditionId,
): SharedArmy {
  const factionName = Factions[faction]?.name ?? faction
  return withFields<SharedArmy>({
    app: 'quorvel',
    v: 1,
    displayName: playerName.trim() || undefined,
    name: armyName.trim() || tr('{v} army', { v: tg(factionName) }),
    faction,
    factionName,
    edition,
    points: 0,
    limit: 0,
    detachments: chosen.detachments,
    disposition: chosen.disposition || undefined,
    units: [],
  })
}
