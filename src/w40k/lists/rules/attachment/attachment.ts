import { chainFrom } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { tr, trc } from '@/i18n/tr'
import { loadoutSummary } from '../../loadout/summary'
import { compositionAndSizeOf, unitSizeAtTier } from '../../loadout/unitSizes'
import { memoByUnitAlone } from '../../memoByUnit'
import { playRulesOf } from '../../playRules'
import type { Roster, RosterUnit } from '../../records'
import { unitData } from '../../unitData'
import { canAttach, isSupport, joinFor } from './attachClauses'

export type AttachRole = 'Leader' | 'Support' | 'Joined'

export const canAttachUnit = (roster: Roster, unit: RosterUnit): boolean => canAttach(unitData(roster, unit))

export const isSupportUnit = (roster: Roster, unit: RosterUnit): boolean =>
  isSupport(unitData(roster, unit), roster)

export function attachRoleOf(roster: Roster, unit: RosterUnit): AttachRole {
  const datasheet = unitData(roster, unit)
  if (isSupport(datasheet, roster)) return 'Support'
  return joinFor(datasheet) ? 'Joined' : 'Leader'
}

export function attachVerbFor(role: AttachRole): string {
  if (role === 'Joined') return tr('Joined to')
  return role === 'Support' ? tr('Supporting') : tr('Leading')
}

export function attachRoleLabel(role: AttachRole | 'Bodyguard'): string {
  if (role === 'Bodyguard') return tr('Bodyguard')
  if (role === 'Joined') return trc('attach role', 'Joined')
  return role === 'Support' ? trc('attach role', 'Support') : trc('attach role', 'Leader')
}

export const bodyguardOf = (roster: Roster, unit: RosterUnit): RosterUnit | undefined =>
  unit.attachedToUid ? roster.units.find((entry) => entry.uid === unit.attachedToUid) : undefined

export const attachedTo = (roster: Roster, uid: string) =>
  roster.units.filter((unit) => unit.attachedToUid === uid)

/** The squad at the end of the chain of attachments: a command squad can itself be attached to another squad. */
export const squadOf = (roster: Roster, unit: RosterUnit): RosterUnit =>
  chainFrom(unit, (entry) => bodyguardOf(roster, entry)).at(-1)!

const ROLES: readonly AttachRole[] = ['Leader', 'Support', 'Joined']

const byRole = (roster: Roster, units: readonly RosterUnit[]): RosterUnit[] =>
  units
    .map((unit) => ({ unit, place: ROLES.indexOf(attachRoleOf(roster, unit)) }))
    .sort((a, b) => a.place - b.place)
    .map(({ unit }) => unit)

export const attachersOf = (roster: Roster, uid: string): RosterUnit[] =>
  byRole(roster, attachedTo(roster, uid))

/** All units attached to the squad, directly or through another unit. */
export function companionsOf(roster: Roster, squad: RosterUnit): RosterUnit[] {
  const found = new Set([squad])
  for (const { uid } of found) for (const unit of attachedTo(roster, uid)) found.add(unit)
  return byRole(roster, [...found].slice(1))
}

export const isUnattachedSupport = (roster: Roster, unit: RosterUnit): boolean =>
  isSupportUnit(roster, unit) && !bodyguardOf(roster, unit)

export const unattachedSupports = (roster: Roster): RosterUnit[] =>
  roster.units.filter((unit) => isUnattachedSupport(roster, unit))

export interface HeldEnhancement {
  unit: string
  name: string
  kind: 'Enhancement' | 'Upgrade'
}

export function enhancementsHeldBy(units: readonly RosterUnit[]): HeldEnhancement[] {
  return units.flatMap(({ name: unit, enhancementName, upgradeName }) => [
    ...(enhancementName ? [{ unit, name: enhancementName, kind: 'Enhancement' as const }] : []),
    ...(upgradeName ? [{ unit, name: upgradeName, kind: 'Upgrade' as const }] : []),
  ])
}

const attachedUnit = (roster: Roster, unit: RosterUnit) => {
  const root = unit.attachedToUid ?? unit.uid
  return roster.units.filter((member) => member.uid === root || member.attachedToUid === root)
}

/**
 * All Enhancements and Upgrades of these units, if the units have too many of them to be attached to each other;
 * otherwise empty.
 */
export function conflictingEnhancements(roster: Roster, units: readonly RosterUnit[]): HeldEnhancement[] {
  const held = playRulesOf(roster).enhancementEach ? [] : enhancementsHeldBy(units)
  return held.length > 1 ? held : []
}

/** Enhancements and Upgrades in the rest of the attached unit, which keep this unit from having one. */
export const enhancementsElsewhereInUnit = (roster: Roster, unit: RosterUnit): HeldEnhancement[] =>
  playRulesOf(roster).enhancementEach
    ? []
    : enhancementsHeldBy(attachedUnit(roster, unit).filter((member) => member.uid !== unit.uid))

export function attachedUnitHasKeyword(roster: Roster, unit: RosterUnit, keyword: string): boolean {
  const wanted = norm(keyword)
  return [unit, ...attachedUnit(roster, unit)].some((member) =>
    unitData(roster, member)?.keywords.some((own) => norm(own) === wanted),
  )
}

/** Groups units by attachment: in each group the attached ones first, the bodyguard last. */
export function clusterByAttachment(_roster: Roster, units: readonly RosterUnit[]): RosterUnit[][] {
  const given = new Map(units.map((unit) => [unit.uid, unit]))
  const groups = new Map(units.map((unit): [string, { unit: RosterUnit; depth: number }[]] => [unit.uid, []]))
  for (const unit of units) {
    const chain = chainFrom(unit, ({ attachedToUid }) => given.get(attachedToUid ?? ''))
    groups.get(chain.at(-1)!.uid)?.push({ unit, depth: chain.length })
  }
  return [...groups.values()]
    .filter((group) => group.length > 0)
    .map((group) => group.sort((a, b) => b.depth - a.depth).map(({ unit }) => unit))
}

export interface AttachedGroup {
  label: string
  units: RosterUnit[]
}

export function attachedGroups(roster: Roster, attachers: readonly RosterUnit[]): AttachedGroup[] {
  const labels = { Leader: tr('Led by'), Support: tr('Supported by'), Joined: tr('Joined by') }
  return ROLES.map((role) => ({
    label: labels[role],
    units: attachers.filter((unit) => attachRoleOf(roster, unit) === role),
  })).filter((group) => group.units.length > 0)
}

/** A short summary of a unit's loadout, to help choose between bodyguards. */
export const loadoutPreview = memoByUnitAlone((roster, unit): { weapons: string[]; upgrade?: string } => {
  const datasheet = unitData(roster, unit)
  const { composition } = compositionAndSizeOf(datasheet, unit)
  const size = unitSizeAtTier(datasheet, unit.tierIndex)
  return {
    weapons: composition ? loadoutSummary(composition, size, unit.comp, true) : [],
    upgrade: unit.upgradeName,
  }
})
