/*
 * Works out what the members of an attached unit give each other and returns one record of effects
 * per member. A member list, such as the one built from the roster here, goes into the bonus
 * calculation; attached characters become donor datasheets that reflect their kit and Enhancement,
 * split into living and destroyed. The grants of the donors, of the detachment and army rules and
 * of the squad itself are then pooled and dealt out again to each member. The records keep the
 * order of the members, which callers rely on to find theirs by index.
 */
import { distinctBy } from '@/basics/grouping'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet, StatMod } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import { equippedWargearNames, grantedAbilityNames } from '@/w40k/lists/loadout/kitRules'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachRoleOf, companionsOf, squadOf } from '@/w40k/lists/rules/attachment/attachment'
import type { LeaderStatGrant } from '@/w40k/lists/rules/grants/grantRecords'
import {
  donorAsEquipped,
  donorWithEnhancement,
  familyAbilityGrants,
  familyKeywordConferrals,
  familySaveGrants,
  familyStatGrants,
  familyWeaponGrants,
  ownUnitGrants,
} from '@/w40k/lists/rules/grants/leaderGrants'
import { rosterDetachments } from '@/w40k/lists/rules/roles'
import type {
  AttachedUnitEffects,
  AttachedUnitMember,
  GrantedAbility,
  WeaponKeywordGrant,
} from '@/w40k/lists/stats/attachedUnitRecords'
import { unitData } from '@/w40k/lists/unitData'
import { crusadeFamilyMods, crusadeFamilySaves } from './crusadeEffects'
import { familyDoctrineGrants } from './doctrines'
import { savesFromAttachedUnit } from './saves'

// A unit with everyone attached to it, and what its members give each other.

/** The members of an attached unit: the characters first, the bodyguard last. Undefined for a unit on its own. */
export function attachmentFamily(roster: Roster, unit: RosterUnit): AttachedUnitMember[] | undefined {
  const anchor = squadOf(roster, unit)
  const bodyguard = unitData(roster, anchor)
  // Without a datasheet for the squad there is no family at all, even if characters are attached
  // to it.
  if (!bodyguard) return undefined
  const factionOf = (member: RosterUnit) => member.alliedFactionId ?? roster.factionId
  const attached = companionsOf(roster, anchor).flatMap((ru): AttachedUnitMember[] => {
    const datasheet = unitData(roster, ru)
    const role = attachRoleOf(roster, ru)
    // A companion whose datasheet isn't found is left out instead of failing the whole family.
    return datasheet ? [{ ru, unit: datasheet, factionId: factionOf(ru), role }] : []
  })
  // Also reached when every companion was left out above, so callers treat the squad as a unit on
  // its own.
  if (!attached.length) return undefined
  return [...attached, { ru: anchor, unit: bodyguard, factionId: factionOf(anchor), role: 'Bodyguard' }]
}

export interface AttachedUnitBonuses {
  /** Everything that affects the datasheet of each member, in the order of the members. */
  inputs: AttachedUnitEffects[]
  /**
   * The same grants that each entry of `inputs` has, given once for the unit as a whole.
   */
  weaponKeywords: WeaponKeywordGrant[]
  grantedAbilities: GrantedAbility[]
}

/**
 * Drops absent and empty names, and keeps the rest in order of first appearance.
 */
const distinct = (names: readonly (string | undefined)[]) => [
  ...new Set(names.filter((name): name is string => Boolean(name))),
]

/**
 * Undefined without a roster, since the Enhancement is looked up through its faction and
 * detachments. Upgrades are not looked up here.
 */
export const heldEnhancement = (roster: Roster | undefined, { ru }: Pick<AttachedUnitMember, 'ru'>) =>
  roster &&
  findEnhancementFor(
    rosterFaction(roster),
    roster.detachmentNames,
    ru?.enhancementName,
    'Enhancement',
    ru?.enhancementDetachment,
  )?.item

/** A character's datasheet with what it carries in the list. */
export function asDonor(roster: Roster | undefined, member: AttachedUnitMember): Datasheet {
  const { ru, unit } = member
  const shape = ru && compositionAndSizeOf(unit, ru)
  // Stays undefined without a list entry or a composition. That is not the same as an empty set,
  // which would mean that the unit is known to carry nothing.
  const equipped = shape?.composition
    ? new Set([
        ...equippedWargearNames(shape.composition, ru?.comp, shape.size),
        ...grantedAbilityNames(shape.composition, ru?.comp, shape.size),
      ])
    : undefined
  return donorWithEnhancement(donorAsEquipped(unit, equipped), heldEnhancement(roster, member))
}

/**
 * Only wargear, without the names of granted abilities that `asDonor` adds. Empty where the list
 * entry or the composition is absent.
 */
function equippedOf({ ru, unit }: AttachedUnitMember): ReadonlySet<string> {
  const shape = ru && compositionAndSizeOf(unit, ru)
  return shape?.composition ? equippedWargearNames(shape.composition, ru?.comp, shape.size) : new Set()
}

/**
 * `unitWide` matters when the change is applied: a Save or Leadership set for the whole unit must
 * not replace a better one. A grant of Sv 3+ leaves a member with 2+ alone, because the step from
 * 2 to 3 is a worsening.
 */
const statMod = ({ source, statDelta, statSet, weaponDelta, weaponScope }: LeaderStatGrant): StatMod => ({
  source,
  statDelta,
  statSet,
  weaponDelta,
  weaponScope,
  unitWide: true,
})

const ownGrants = memoByRecord(ownUnitGrants)

/**
 * Army rules first, then those of each detachment; a faction that isn't found or a detachment
 * without rules adds nothing.
 */
const rulesOf = memoByRecord((roster: Roster) => [
  ...(rosterFaction(roster)?.armyRules ?? []),
  ...rosterDetachments(roster).flatMap(({ rules = [] }) => rules),
])

/**
 * The bonuses that attached units give each other. Destroyed ones no longer give any, except those that last for the
 * whole battle.
 */
export function attachedUnitBonuses(
  roster: Roster | undefined,
  members: readonly AttachedUnitMember[],
): AttachedUnitBonuses {
  // A unit on its own has no role, so it is no donor here; its grants come in through `giver` and
  // `doctrines`.
  const attached = members.filter(({ role }) => role && role !== 'Bodyguard')
  const squad = members.find(({ role }) => role === 'Bodyguard')
  const bodyguard = squad?.unit
  const living = attached.filter(({ dead }) => !dead).map((member) => asDonor(roster, member))
  // Kept apart because destroyed characters still count for one thing below: stat grants that last
  // for the whole battle.
  const dead = attached.filter((member) => member.dead).map((member) => asDonor(roster, member))
  const alone = members.length === 1 ? members[0] : undefined
  // The only member, or else the bodyguard unless it is destroyed. Its rules about "this unit" apply to all members.
  const giver = alone ?? (squad?.dead ? undefined : squad)
  const own = giver && ownGrants(giver.unit)
  // A lone unit is in neither `living` nor `dead`, so it is passed in explicitly. Its whole
  // datasheet counts then, not just what it has equipped.
  const doctrines = familyDoctrineGrants(
    alone
      ? members.map((member) => donorWithEnhancement(member.unit, heldEnhancement(roster, member)))
      : living,
    members.map(({ unit }) => unit),
    roster ? rulesOf(roster) : [],
  )

  // Keyword and kind together tell grants apart, so the same keyword with another kind is a grant
  // of its own.
  const weaponKeywords = distinctBy<WeaponKeywordGrant>(
    [...familyWeaponGrants(living, bodyguard), ...doctrines.weapons, ...(own?.weapons ?? [])],
    ({ keyword, kind }) => [keyword, kind],
  )
  const stats = [
    ...familyStatGrants(living, bodyguard),
    ...familyStatGrants(dead, bodyguard).filter((grant) => grant.wholeBattle),
    ...(own?.stats ?? []),
  ]
  const saves = familySaveGrants(living, bodyguard)
  const keywords = familyKeywordConferrals(living, bodyguard).map(({ keyword }) => keyword)

  // Built from all members, destroyed ones included. The first member with a name owns it, and
  // since a family lists its characters first, a character comes before the bodyguard.
  const owners = new Map<string, string>()
  const enhancementFrom = new Map<string, string>()
  for (const { ru, unit } of members) {
    for (const name of [ru?.enhancementName, ru?.upgradeName]) {
      if (name && !owners.has(name)) owners.set(name, unit.name)
    }
    if (ru?.enhancementName && ru.enhancementDetachment) {
      enhancementFrom.set(ru.enhancementName, ru.enhancementDetachment)
    }
  }
  // From here on destroyed members add no Enhancements, Upgrades, wargear, units or Crusade
  // effects, though they still get an entry in `inputs`.
  const alive = members.filter((member) => !member.dead)
  const enhancements = distinct(alive.map(({ ru }) => ru?.enhancementName))
  const upgrades = distinct(alive.map(({ ru }) => ru?.upgradeName))

  const inputs = members.map((member): AttachedUnitEffects => {
    // Compared by identity, so a member never counts as its own neighbour. What it gets from its
    // own wargear or Crusade card is not part of these effects.
    const others = alive.filter((other) => other !== member)
    // Grants marked `bodyguardOnly` reach the squad alone: neither the characters nor a unit
    // without a role receive them.
    const received = stats.filter((grant) => member.role === 'Bodyguard' || !grant.bodyguardOnly)
    return {
      enhancements,
      enhancementFrom,
      upgrades,
      wargear: new Set(others.flatMap((other) => [...equippedOf(other)])),
      units: others.map(({ unit }) => unit),
      conferred: [...received.map(statMod), ...others.flatMap(({ ru }) => crusadeFamilyMods(ru?.crusade))],
      owners,
      weaponKeywords,
      saves: [
        ...saves,
        ...others.flatMap((other) => savesFromAttachedUnit(member.unit, asDonor(roster, other))),
        ...others.flatMap(({ ru, unit }) => crusadeFamilySaves(ru?.crusade, unit.name)),
      ],
      keywords,
    }
  })
  // A lone unit gets weapon keywords from the doctrines, but their abilities are left out for it.
  return {
    inputs,
    weaponKeywords,
    grantedAbilities: [...familyAbilityGrants(living, bodyguard), ...(alone ? [] : doctrines.abilities)],
  }
}
