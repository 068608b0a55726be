import { withFields } from '@/basics/fields'
import { isRecords } from '@/basics/readers'
import { soundCard } from './crusade/readers'
import { isComp } from './readers'
import type { RosterUnit } from './records'

const isText = (value: unknown) => typeof value === 'string'
const isNumber = (value: unknown) => typeof value === 'number'
const isWargear = (value: unknown) =>
  isRecords(value) && value.every((item) => 'name' in item && isText(item.name) && 'points' in item)

/** What screens rely on, and what stands in for it in a damaged record; those that nothing stands in for may be absent. */
const FIELDS: [field: keyof RosterUnit, isSound: (value: unknown) => boolean, otherwise?: unknown][] = [
  ['unitId', isText, ''],
  ['name', isText, ''],
  ['tierIndex', isNumber, 0],
  ['points', isNumber, 0],
  ['comp', isComp],
  ['wargear', isWargear],
  ['wargearPoints', isNumber],
  ['alliedFactionId', isText],
  ['enhancementName', isText],
  ['enhancementPoints', isNumber],
  ['enhancementDetachment', isText],
  ['upgradeName', isText],
  ['upgradePoints', isNumber],
  ['attachedToUid', isText],
  ['keywordChoice', isText],
  ['nickname', isText],
  ['notes', isText],
]

/** The unit of a stored list, without what is damaged in it; the same record when all is sound. */
export function soundUnit(unit: RosterUnit, place: number): RosterUnit {
  const repaired: Record<string, unknown> = isText(unit.uid) ? {} : { uid: `unit-${place}` }
  for (const [field, isSound, otherwise] of FIELDS)
    if (unit[field] !== otherwise && !isSound(unit[field])) repaired[field] = otherwise
  const crusade = soundCard(unit.crusade)
  if (crusade !== unit.crusade) repaired.crusade = crusade
  return Object.keys(repaired).length ? withFields<RosterUnit>(unit, repaired) : unit
}
