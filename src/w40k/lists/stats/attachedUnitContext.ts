import { memoByUnit } from '@/w40k/lists/memoByUnit'
import { unitData } from '@/w40k/lists/unitData'
import { attachedUnitBonuses, attachedUnitMembers } from './attachedUnitBonuses'
import type { AttachedUnitContext } from './statMods'

/** What a unit gains from the rest of its attached unit, or from its own abilities if it is alone. */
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
