import { isRecords, type UnknownRecord } from '@/basics/readers'
import {
  type FieldRulesOf,
  optionalField,
  repairedRecord,
  requiredField,
  withChangedFields,
} from '@/basics/repaired'
import { repairedCrusadeCard } from './crusade/readers'
import { isUnitComp } from './readers'
import type { RosterUnit } from './records'

const isText = (value: unknown) => typeof value === 'string'
const isNumber = (value: unknown) => typeof value === 'number'
const isWargear = (value: unknown) =>
  isRecords(value) && value.every((item) => 'name' in item && isText(item.name) && 'points' in item)

/**
 * The types that screens rely on, with the default for a damaged field; damaged fields without a default are removed.
 * Flags and the names of models aren't checked.
 */
const UNIT: FieldRulesOf<
  RosterUnit,
  'uid' | 'crusade' | 'warlord' | 'characterUpgrade' | 'modelNames' | 'split'
> = {
  unitId: requiredField(isText, ''),
  name: requiredField(isText, ''),
  tierIndex: requiredField(isNumber, 0),
  points: requiredField(isNumber, 0),
  comp: optionalField(isUnitComp),
  wargear: optionalField(isWargear),
  wargearPoints: optionalField(isNumber),
  alliedFactionId: optionalField(isText),
  enhancementName: optionalField(isText),
  enhancementPoints: optionalField(isNumber),
  enhancementDetachment: optionalField(isText),
  upgradeName: optionalField(isText),
  upgradePoints: optionalField(isNumber),
  attachedToUid: optionalField(isText),
  keywordChoice: optionalField(isText),
  nickname: optionalField(isText),
  notes: optionalField(isText),
}

/** The unit of a stored list without its damaged fields; the same record if there are none. */
export function repairedUnit(unit: RosterUnit, place: number): RosterUnit {
  const sound = repairedRecord(unit as unknown as UnknownRecord, UNIT) as unknown as RosterUnit
  return withChangedFields(sound, {
    uid: isText(unit.uid) ? unit.uid : `unit-${place}`,
    crusade: repairedCrusadeCard(unit.crusade),
  })
}
