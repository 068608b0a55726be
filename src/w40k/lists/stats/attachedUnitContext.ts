import { memoByUnit } from '@/w40k/lists/memoByUnit'
import { unitData } from '@/w40k/lists/unitData'
import { attachedUnitBonuses, attachedUnitMembers } from './attachedUnitBonuses'
import type { AttachedUnitContext } from './statMods'

/**
 * Everything that affects a unit's characteristics from the units attached to it or, if it is alone, from its own
 * abilities.
 */
export const attachedUnitContextFor = memoByUnit((roster, ru): AttachedUnitContext | undefined => {
  const unit = unitData(roster, ru)
  if (!unit) return undefined
  const alone = { ru, unit, factionId: ru.alliedFactionId ?? roster.factionId }
  const members = attachedUnitMembers(roster, ru) ?? [alone]
  const own = attachedUnitBonuses(roster, members).inputs[
    members.findIndex((member) => member.ru?.uid === ru.uid)
  ]
  return own && (members.length > 1 || own.conferred.length) ? own : undefined
})
