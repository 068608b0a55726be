import { remember } from '@/basics/remember'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachRoleOf, clusterByAttachment } from '@/w40k/lists/rules/attachment/attachment'
import { unitData } from '@/w40k/lists/unitData'
import { familyOf, type LivingMember } from './family'
import type { FamilyContext } from './statMods'

/** Units that are attached to each other, the bodyguard last, or a unit that stands alone. */
function membersOf(roster: Roster, family: readonly RosterUnit[]): LivingMember[] {
  return family.flatMap((ru, at): LivingMember[] => {
    const datasheet = unitData(roster, ru)
    if (!datasheet) return []
    const factionId = ru.alliedFactionId ?? roster.factionId
    const member = { ru, unit: datasheet, factionId, dead: false }
    if (family.length === 1) return [member]
    return [{ ...member, role: at === family.length - 1 ? 'Bodyguard' : attachRoleOf(roster, ru) }]
  })
}

/** By uid; a unit that stands alone without rules that change its figures has none. */
function contextsOf(roster: Roster, family: readonly RosterUnit[]): Map<string | undefined, FamilyContext> {
  const members = membersOf(roster, family)
  const contexts = new Map<string | undefined, FamilyContext>()
  familyOf(roster, members).inputs.forEach((own, at) => {
    if (members.length === 1 && !own.leaderStatMods.length) return
    contexts.set(members[at]?.ru?.uid, {
      enhancements: own.unitEnhancements,
      enhancementFrom: own.enhancementFrom,
      upgrades: own.unitUpgrades,
      wargear: own.familyWargear,
      units: own.familyUnits,
      conferred: own.leaderStatMods,
    })
  })
  return contexts
}

const contextsIn = memoByRecord((roster: Roster) => {
  const families = clusterByAttachment(roster, roster.units)
  const ofFamily = remember((family: RosterUnit[]) => contextsOf(roster, family))
  return ({ uid }: RosterUnit) => {
    const family = families.find((units) => units.some((unit) => unit.uid === uid))
    return family && ofFamily(family).get(uid)
  }
})

/** What attached units bring to the figures of one of them. */
export const familyContextFor = (roster: Roster, unit: RosterUnit): FamilyContext | undefined =>
  contextsIn(roster)(unit)
