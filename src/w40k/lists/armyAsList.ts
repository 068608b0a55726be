import { withFields } from '@/basics/fields'
import { wordsWithoutPunctuation } from '@/basics/names'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy, SharedArmyUnit } from './armyRecord'
import { isKotc } from './formats/kotc'
import { isPatrol } from './formats/patrolLists'
import { PATROL_TYPE } from './formats/patrols'
import { memoByRecord } from './memo'
import type { Roster, RosterUnit } from './records'

/** The fields that a unit of a list and a unit of a shared army have in common. */
export const commonUnitFields = (unit: RosterUnit | SharedArmyUnit) => ({
  alliedFactionId: unit.alliedFactionId,
  enhancementName: unit.enhancementName,
  enhancementDetachment: unit.enhancementDetachment,
  upgradeName: unit.upgradeName,
  warlord: unit.warlord,
  attachedToUid: unit.attachedToUid,
  comp: unit.comp,
  wargear: unit.wargear,
  keywordChoice: unit.keywordChoice,
  characterUpgrade: unit.characterUpgrade,
  crusade: unit.crusade,
})

/**
 * Turns a shared army, such as the opponent's, into a temporary list, so that code for lists can read it. Give the list
 * a new id before storing it.
 */
export const sharedArmyToRoster = memoByRecord((army: SharedArmy): Roster => {
  const edition = rosterEdition(army)
  const sheets = getFactionData(edition, army.faction)?.units ?? []
  const idByName = new Map(sheets.map((sheet) => [wordsWithoutPunctuation(sheet.name), sheet.id]))
  const kotc = isKotc(army)
  const patrol = isPatrol(army) && Boolean(army.patrolId)
  return withFields<Roster>({
    id: `opp:${wordsWithoutPunctuation(army.name)}`,
    name: army.name,
    edition,
    factionId: army.faction,
    factionName: army.factionName ?? '',
    detachmentNames: army.detachments ?? [],
    dpLimit: 0,
    pointsLimit: army.limit ?? 0,
    units: army.units.map((unit, place) =>
      withFields<RosterUnit>({
        uid: unit.uid ?? `opp-${place}`,
        unitId: unit.unitId ?? idByName.get(wordsWithoutPunctuation(unit.name)) ?? '',
        name: unit.name,
        tierIndex: unit.tierIndex ?? 0,
        points: unit.points ?? 0,
        ...commonUnitFields(unit),
      }),
    ),
    disposition: army.disposition,
    battleReady: army.battleReady,
    unitOrder: army.order,
    gameType: kotc ? 'kotc' : patrol ? PATROL_TYPE : undefined,
    patrolId: patrol ? army.patrolId : undefined,
    createdAt: '',
    updatedAt: '',
  })
})
