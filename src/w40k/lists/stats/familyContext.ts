import { memoByUnit } from '@/w40k/lists/memoByUnit'
import { unitData } from '@/w40k/lists/unitData'
import { attachmentFamily, familyOf } from './family'
import type { FamilyContext } from './statMods'

/** What attached units bring to the figures of one of them, and a unit that stands alone to its own. */
export const familyContextFor = memoByUnit((roster, ru): FamilyContext | undefined => {
  const unit = unitData(roster, ru)
  if (!unit) return undefined
  const alone = { ru, unit, factionId: ru.alliedFactionId ?? roster.factionId }
  const members = attachmentFamily(roster, ru) ?? [alone]
  const own = familyOf(roster, members).inputs[members.findIndex((member) => member.ru?.uid === ru.uid)]
  return own && (members.length > 1 || own.conferred.length) ? own : undefined
})
