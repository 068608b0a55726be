/*
 * Finds the units of an army that lend weapon keywords to the unit they lead. A saved roster and a
 * shared army are both reduced to edition, faction, units and list id, so one function handles the
 * two. It finds each unit's datasheet by normalised name and takes the keywords from the grants on
 * that datasheet.
 */
import { norm } from '@/basics/names'
import type { EditionId } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { Roster } from '@/w40k/lists/records'
import { leaderWeaponGrants } from '@/w40k/lists/rules/grants/leaderGrants'
import type { UnitList } from '../marks'
import { alliesLast } from './cpSources'

/** A unit that lends weapon keywords to the one that it leads. */
export interface BuffLeader {
  name: string
  uid: string
  list?: string
  keywords: readonly string[]
  ability: string
}

const buffLeaders = (
  edition: EditionId | undefined,
  factionId: string,
  { units, list }: UnitList,
): BuffLeader[] =>
  alliesLast(units).flatMap(({ unit: { name, alliedFactionId }, uid }) => {
    // An ally's datasheet is in its own faction, not in that of the list. Without an edition, no
    // datasheet is found.
    const faction = edition && getFactionData(edition, alliedFactionId ?? factionId)
    const datasheet = faction?.units.find((other) => norm(other.name) === norm(name))
    const found = leaderWeaponGrants(datasheet)
    const [first] = found
    if (!first) return []
    // A unit gets one entry even if it grants several keywords; `ability` then names the source of
    // the first grant only.
    return [{ name, uid, list, keywords: found.map(({ keyword }) => keyword), ability: first.source }]
  })

export const rosterBuffLeaders = (roster: Roster): BuffLeader[] =>
  buffLeaders(rosterEdition(roster), roster.factionId, { units: roster.units, list: roster.id })

export const sharedArmyBuffLeaders = ({ edition, faction, units, listId }: SharedArmy): BuffLeader[] =>
  buffLeaders(edition, faction, { units, list: listId })
