import type { Datasheet } from '@/w40k/data/records'
import { getUnit, rosterEdition } from '@/w40k/data/registry'
// Without it no character that a player built has a datasheet.
import './crucible/builds'
import type { Roster, RosterUnit } from './records'

/** The datasheet of a list's unit; nothing when the game data has it no more. */
export const unitData = (
  roster: Roster,
  unit: Pick<RosterUnit, 'unitId' | 'alliedFactionId'>,
): Datasheet | undefined =>
  getUnit(rosterEdition(roster), unit.alliedFactionId ?? roster.factionId, unit.unitId)
