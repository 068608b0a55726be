import type { Datasheet } from '@/w40k/data/records'
import { rosterEdition, rosterFaction } from '@/w40k/data/registry'
import { isPatrol, rosterPatrolUnits } from '../../formats/patrolLists'
import { carriedWeaponCounts } from '../../loadout/carriedWeapons'
import { compositionAndSizeOf } from '../../loadout/unitSizes'
import { memoByRecord } from '../../memo'
import type { Roster, RosterUnit } from '../../records'
import { admittedAllies } from '../allies/listAllies'
import { keywordPhrasesOfFaction, restrictionResolvers, rosterWarlord } from '../warlord'

/** The army's data for checking which units may have an Enhancement or Upgrade. */
export const eligibilityContext = memoByRecord((roster: Roster) => {
  const edition = rosterEdition(roster)
  const datasheets = isPatrol(roster) ? rosterPatrolUnits(roster) : (rosterFaction(roster)?.units ?? [])
  // Include allies: an Enhancement's restriction is ignored if none of these units meets it.
  const bearers = [...datasheets, ...admittedAllies(roster)]
  return {
    datasheets,
    phrases: keywordPhrasesOfFaction(edition, roster.factionId),
    resolvers: restrictionResolvers(bearers, roster.detachmentNames),
    epicHeroes: bearers.filter(
      ({ keywords }) => keywords.includes('Character') && keywords.includes('Epic Hero'),
    ),
    warlord: rosterWarlord(roster),
  }
})

/** The weapons that the unit carries; undefined if the datasheet's loadout isn't known. */
export function carriedWeapons(datasheet: Datasheet | undefined, unit: RosterUnit): string[] | undefined {
  const { composition, size } = compositionAndSizeOf(datasheet, unit)
  if (!composition) return undefined
  return [...carriedWeaponCounts(composition, unit.comp, size).keys()].map((key) => key.replace(/^base:/, ''))
}
