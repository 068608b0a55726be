import { memoByUnit } from '@/w40k/lists/memoByUnit'
import { unitData } from '@/w40k/lists/unitData'
import { attachedUnitBonuses, attachmentFamily } from './attachedUnitBonuses'
import type { FamilyContext } from './statMods'

/** What a unit gains from the rest of its attached unit, or from its own abilities if it is alone. */
export const familyContextFor = memoByUnit((roster, ru): FamilyContext | undefined => {
  const unit = unitData(roster, ru)
  if (!unit) return undefined
  const alone = { ru, unit, factionId: ru.alliedFactionId ?? roster.factionId }
  const members = attachmentFamily(roster, ru) ?? [alone]
  const own = attachedUnitBonuses(roster, members).inputs[
    members.findIndex((member) => member.ru?.uid === ru.uid)
  ]
  return own && (members.length > 1 || own.conferred.length) ? own : undefined
})
