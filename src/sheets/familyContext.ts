import type { Roster, RosterUnit } from '@/rosters/records'
import { attachRoleOf, clusterByAttachment, unitData } from '@/rosters/rules/attachment'
import { familyOf, type LivingMember } from './derived/family'
import type { FamilyContext } from './statMods'

/** The unit with all that are attached to it or to each other: the characters first, the bodyguard last. */
function membersWith(roster: Roster, unit: RosterUnit): LivingMember[] {
  const groups = clusterByAttachment(roster, roster.units)
  const family = groups.find((units) => units.some(({ uid }) => uid === unit.uid)) ?? [unit]
  return family.flatMap((ru, at): LivingMember[] => {
    const data = unitData(roster, ru)
    if (!data) return []
    const member = { ru, unit: data, factionId: ru.alliedFactionId ?? roster.factionId, dead: false }
    if (family.length === 1) return [member]
    return [{ ...member, role: at === family.length - 1 ? 'Bodyguard' : attachRoleOf(roster, ru) }]
  })
}

/** What attached units bring to the figures of one of them; nothing for a unit that stands alone without such rules. */
export function familyContextFor(roster: Roster, unit: RosterUnit): FamilyContext | undefined {
  const members = membersWith(roster, unit)
  const own = familyOf(roster, members).inputs[members.findIndex(({ ru }) => ru?.uid === unit.uid)]
  if (!own || (members.length === 1 && !own.leaderStatMods.length)) return undefined
  return {
    enhancements: own.unitEnhancements,
    enhancementFrom: own.enhancementFrom,
    upgrades: own.unitUpgrades,
    wargear: own.familyWargear,
    units: own.familyUnits,
    conferred: own.leaderStatMods,
  }
}
