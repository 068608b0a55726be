import { type Fields, isRecords } from '@/basics/readers'
import { may, must, type RulesOf, repaired, withChangedFields } from '@/basics/repaired'
import { repairedCrusadeCard } from './crusade/readers'
import { isComp } from './readers'
import type { RosterUnit } from './records'

const isText = (value: unknown) => typeof value === 'string'
const isNumber = (value: unknown) => typeof value === 'number'
const isWargear = (value: unknown) =>
  isRecords(value) && value.every((item) => 'name' in item && isText(item.name) && 'points' in item)

/**
 * The types that screens rely on, with the default for a damaged field; damaged fields without a default are removed.
 * Flags and the names of models aren't checked.
 */
const UNIT: RulesOf<RosterUnit, 'uid' | 'crusade' | 'warlord' | 'characterUpgrade' | 'modelNames' | 'split'> =
  {
    unitId: must(isText, ''),
    name: must(isText, ''),
    tierIndex: must(isNumber, 0),
    points: must(isNumber, 0),
    comp: may(isComp),
    wargear: may(isWargear),
    wargearPoints: may(isNumber),
    alliedFactionId: may(isText),
    enhancementName: may(isText),
    enhancementPoints: may(isNumber),
    enhancementDetachment: may(isText),
    upgradeName: may(isText),
    upgradePoints: may(isNumber),
    attachedToUid: may(isText),
    keywordChoice: may(isText),
    nickname: may(isText),
    notes: may(isText),
  }

/** The unit of a stored list without its damaged fields; the same record if there are none. */
export function repairedUnit(unit: RosterUnit, place: number): RosterUnit {
  const sound = repaired(unit as unknown as Fields, UNIT) as unknown as RosterUnit
  return withChangedFields(sound, {
    uid: isText(unit.uid) ? unit.uid : `unit-${place}`,
    crusade: repairedCrusadeCard(unit.crusade),
  })
}
