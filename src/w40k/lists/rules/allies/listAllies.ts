import { codexBaseName } from '@/w40k/data/codex'
import type { Datasheet, Detachment, EditionId } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { BattleSize } from '../../editions/records'
import { unitPointsInRoster } from '../../loadout/points'
import { memoByRecord } from '../../memo'
import { editionRules } from '../../playRules'
import type { Roster } from '../../records'
import { unitData } from '../../unitData'
import { cardKeywords } from '../cards/cardKeywords'
import { rosterDetachments } from '../roles'
import { battleSizeFor, rosterBattleSize } from '../sizes'
import {
  type AllyRule,
  allyAdmitsArmy,
  FACTION_FAMILIES,
  FAMILY_ALLIES,
  type SizeCaps,
  SUMMONED_CONTINGENT,
} from './allies'

/** An ally rule with the name of the detachment or army rule that brings the allies in. */
export interface ListAllyRule extends AllyRule {
  detachment: string
  fromArmyRule?: true
}

function alliedFactionIds(factionId: string): string[] {
  const family = FACTION_FAMILIES.get(factionId)
  return (family ? FAMILY_ALLIES[family] : []).filter(
    (ally) => ally !== factionId && allyAdmitsArmy(ally, factionId),
  )
}

export function summonedDetachmentMissing(
  roster: Pick<Roster, 'factionId' | 'detachmentNames'>,
  datasheet: Datasheet | undefined,
): string | undefined {
  const contingent = SUMMONED_CONTINGENT.get(roster.factionId)
  if (!contingent || !datasheet?.keywords.includes('Summoned')) return undefined
  return roster.detachmentNames.includes(contingent.detachment) ? undefined : contingent.detachment
}

export function allyRuleOfDetachment(
  factionId: string,
  detachmentName: string,
  edition: EditionId,
): AllyRule | undefined {
  const rules = editionRules(edition).allies.detachments.get(factionId)
  return rules?.get(detachmentName) ?? rules?.get(codexBaseName(detachmentName))
}

/** The list's ally rule: from the first chosen detachment that has one, otherwise from its army rule. */
export function detachmentAllyRule(
  factionId: string,
  detachmentNames: readonly string[],
  edition: EditionId,
): ListAllyRule | undefined {
  for (const detachment of detachmentNames) {
    const rule = allyRuleOfDetachment(factionId, detachment, edition)
    if (rule) return { ...rule, detachment }
  }
  const armyRules = editionRules(edition).allies.armyRules.get(factionId)
  for (const [detachment, rule] of armyRules ?? []) return { ...rule, detachment, fromArmyRule: true }
  return undefined
}

/** The list's ally rule, if it admits allies of this faction. */
export function allyRuleFor(roster: Roster, ally: string): ListAllyRule | undefined {
  const rule = detachmentAllyRule(roster.factionId, roster.detachmentNames, rosterEdition(roster))
  return rule?.factionId === ally ? rule : undefined
}

/** The chosen detachments that affect a unit. For an ally, only the one that admits it counts. */
export function detachmentsAffecting(roster: Roster, ally?: string): Detachment[] {
  const chosen = rosterDetachments(roster)
  if (!ally) return chosen
  const rule = allyRuleFor(roster, ally)
  return chosen.filter(({ name }) => name === rule?.detachment)
}

export function allyRuleAdmits(rule: AllyRule, datasheet: Datasheet): boolean {
  const { name } = datasheet
  const keywords = cardKeywords(datasheet)
  const has = (keyword: string) => keywords.includes(keyword)
  if (rule.excludeKeywords?.some(has) || rule.excludeUnits?.includes(name)) return false
  return rule.all === true || rule.units.includes(name) || Boolean(rule.keywords?.some(has))
}

/** The datasheets that the list's ally rule admits. */
export const admittedAllies = memoByRecord((roster: Roster): Datasheet[] => {
  const edition = rosterEdition(roster)
  const rule = detachmentAllyRule(roster.factionId, roster.detachmentNames, edition)
  const units = rule && getFactionData(edition, rule.factionId)?.units
  return (units ?? []).filter((datasheet) => rule && allyRuleAdmits(rule, datasheet))
})

export interface AllySource {
  factionId: string
  /** If set, only datasheets that the rule admits are offered. */
  rule?: ListAllyRule
}

export function alliedUnitSources(
  factionId: string,
  detachmentNames: readonly string[],
  edition: EditionId,
): AllySource[] {
  const family = alliedFactionIds(factionId)
  const rule = detachmentAllyRule(factionId, detachmentNames, edition)
  return [
    ...family.map((ally) => ({ factionId: ally })),
    ...(rule && !family.includes(rule.factionId) ? [{ factionId: rule.factionId, rule }] : []),
  ]
}

export const allyCapAt = (caps: SizeCaps, pointsLimit: number, edition: EditionId): number =>
  caps[battleSizeFor(pointsLimit, edition).allyCap]

export interface AllyTally {
  rule: ListAllyRule
  size: BattleSize
  limit: number
  /** Points that count towards the limit. */
  pts: number
  /** Datasheets in the list that the rule does not admit. */
  notAdmitted: string[]
  /** Names of the army's own units whose points count towards the limit, because they are attached to an ally. */
  attachedCounted: string[]
  alliedUids: Set<string>
}

export const detachmentAllyTally = memoByRecord((roster: Roster): AllyTally | undefined => {
  const edition = rosterEdition(roster)
  const rule = detachmentAllyRule(roster.factionId, roster.detachmentNames, edition)
  if (!rule) return undefined
  const allies = roster.units.filter((unit) => unit.alliedFactionId === rule.factionId)
  const alliedUids = new Set(allies.map((unit) => unit.uid))
  const notAdmitted = new Set<string>()
  let pts = 0
  for (const unit of allies) {
    const datasheet = unitData(roster, unit)
    pts += unitPointsInRoster(roster, unit)
    if (datasheet && !allyRuleAdmits(rule, datasheet)) notAdmitted.add(datasheet.name)
  }
  const attached = rule.countsAttached
    ? roster.units.filter((unit) => !unit.alliedFactionId && alliedUids.has(unit.attachedToUid ?? ''))
    : []
  for (const unit of attached) pts += unitPointsInRoster(roster, unit)
  const size = rosterBattleSize(roster)
  return {
    rule,
    size,
    limit: rule.caps[size.allyCap],
    pts,
    notAdmitted: [...notAdmitted],
    attachedCounted: attached.map((unit) => unit.name),
    alliedUids,
  }
})
