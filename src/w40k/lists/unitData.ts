import type { Datasheet } from '@/w40k/data/records'
import { getUnit, rosterEdition } from '@/w40k/data/registry'
// Registers the datasheets of characters that players have built.
import './crucible/builds'
import type { Roster, RosterUnit } from './records'

/** The datasheet of a list's unit; undefined if the game data no longer has it. */
export const unitData = (
  roster: Roster,
  unit: Pick<RosterUnit, 'unitId' | 'alliedFactionId'>,
): Datasheet | undefined =>
  getUnit(rosterEdition(roster), unit.alliedFactionId ?? roster.factionId, unit.unitId)
