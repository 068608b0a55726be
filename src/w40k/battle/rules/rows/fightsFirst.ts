/*
 * Works out which units of an army fight first and turns them into a single core row for the Fight
 * phase. This happens in two stages. From datasheets, Enhancements, Upgrades and the rules of the
 * army and its detachments, `fightsFirstMarks` derives marks that take no account of losses.
 * `fightsFirstRows` then reads such marks from the units of a force, leaves out destroyed units
 * and abilities that the player has passed over, and names the attached units that still qualify.
 * A loss during the battle therefore changes the row without the marks being computed again.
 */
import { norm } from '@/basics/names'
import { tr, trk } from '@/i18n/tr'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type {
  ArmyRule,
  Datasheet,
  DatasheetAbility,
  DetachmentRule,
  EditionId,
  Enhancement,
  RuleGrant,
} from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { detachmentRuleApplies, detachmentRuleReaches } from '@/w40k/datasheets/ruleScopes'
import type { RosterUnit } from '@/w40k/lists/records'
import {
  donorWithEnhancement,
  grantHoldsFor,
  leaderAbilityGrants,
} from '@/w40k/lists/rules/grants/leaderGrants'
import { isMarkedDead, type UnitMark } from '@/w40k/lists/unitMarks'
import type { BattleForce, CardAbility, ForceUnit, PhaseTrigger } from '../../force'
import { attachedLabel, attachedUnits } from '../attachedUnits'
import { coreRulesOf } from './coreByEdition'

const FIGHTS_FIRST_ID = 'core:fights-first'

// ---- Units that can have Fights First ----

type GrantingRule = Pick<DetachmentRule & ArmyRule, 'name' | 'description' | 'appliesTo' | 'grants'>

const isFightsFirst = (name: string | undefined) => norm(name ?? '') === 'fights first'
/**
 * Anchored at both ends, so the sentence must be the whole description. "This unit has the Fights
 * First ability." matches, but the same words followed by a condition don't.
 */
const GRANTS_IT =
  /^\s*(?:•\s+)?this (?:unit|model) (?:has|gains) (?:the )?fights first(?: ability)?\s*\.?\s*$/i

const grantOf = (rule: { grants?: RuleGrant[] } | undefined): RuleGrant | undefined =>
  rule?.grants?.find(({ name }) => isFightsFirst(name))

/**
 * Detachments are matched by their exact names. Without data for the faction the result is empty,
 * and `fightsFirstMarks` then goes by the units' own abilities alone.
 */
export function fightsFirstRules(
  edition: EditionId,
  factionId: string,
  detachments: readonly string[],
): GrantingRule[] {
  const faction = getFactionData(edition, factionId)
  const chosen = (faction?.detachments ?? []).filter(({ name }) => detachments.includes(name))
  const rules: GrantingRule[] = [
    ...(faction?.armyRules ?? []),
    ...chosen.flatMap((detachment) => detachment.rules ?? []),
  ]
  return rules.filter(grantOf)
}

export const enhancementOfUnit = (
  edition: EditionId,
  factionId: string,
  detachments: readonly string[],
  { enhancementName, enhancementDetachment }: RosterUnit,
): Enhancement | undefined =>
  findEnhancementFor(
    getFactionData(edition, factionId),
    detachments,
    enhancementName,
    'Enhancement',
    enhancementDetachment,
  )?.item

export const upgradeOfUnit = (
  edition: EditionId,
  factionId: string,
  detachments: readonly string[],
  { upgradeName }: RosterUnit,
): Enhancement | undefined =>
  findEnhancementFor(getFactionData(edition, factionId), detachments, upgradeName, 'Upgrade')?.item

export interface FightsFirstCandidate extends Pick<ForceUnit, 'name' | 'keywords' | 'uid' | 'leads'> {
  /** The datasheet, without the abilities of wargear that the unit didn't take. */
  sheet?: Datasheet
  /**
   * Its grant counts for the unit itself, and it is also looked at together with `sheet` to find
   * what the unit gives to the one it leads.
   */
  enhancement?: Enhancement
  /** The unit's Upgrade. If it gives the Fights First ability, the whole attached unit has that ability. */
  upgrade?: Enhancement
}

type FightsFirstMarks = Pick<ForceUnit, 'fightsFirst' | 'givesFightsFirst'>

const givesIt = ({ name, description }: DatasheetAbility) =>
  isFightsFirst(name) || GRANTS_IT.test(description)

/**
 * Abilities with a `section` are skipped here because the player picks among them; `asPicked`
 * handles those.
 */
const hasItself = ({ sheet, enhancement, upgrade }: FightsFirstCandidate): boolean =>
  Boolean(sheet?.abilities.some((ability) => !ability.section && givesIt(ability))) ||
  leaderAbilityGrants(sheet).some(({ ability, unitScoped }) => unitScoped && isFightsFirst(ability)) ||
  Boolean(grantOf(enhancement) ?? grantOf(upgrade))

function asPicked({ name: unit, sheet }: FightsFirstCandidate): CardAbility | undefined {
  const ability = sheet?.abilities.find((one) => one.section && givesIt(one))
  return ability && { unit, section: ability.section, name: ability.name }
}

/** Attached units that the rule affects: all or none of the `group`, unless the rule is for single models. */
function reachedBy(
  rule: GrantingRule,
  group: readonly FightsFirstCandidate[],
): readonly FightsFirstCandidate[] {
  // Each unit is tested alone here, so a leader may be returned without the unit it leads, or the
  // other way round.
  if (grantOf(rule)?.modelsOnly) return group.filter((unit) => detachmentRuleApplies(rule, unit))
  const others = (unit: FightsFirstCandidate) => group.filter((other) => other !== unit)
  return group.some((unit) => detachmentRuleReaches(rule, unit, others(unit))) ? group : []
}

/**
 * Whether each unit fights first, and whether it gives that ability to the units attached to it, in the order of
 * `units`. A leader may only give it to certain units.
 */
export function fightsFirstMarks(
  units: readonly FightsFirstCandidate[],
  rules: readonly GrantingRule[],
): FightsFirstMarks[] {
  // Holds the unit objects themselves, so the groups from `attachedUnits` must contain the same
  // objects for `first.has` to find them.
  const first = new Set(units.filter(hasItself))
  const groups = rules.length ? attachedUnits(units) : []
  for (const unit of groups.flatMap((group) => rules.flatMap((rule) => reachedBy(rule, group))))
    first.add(unit)
  return units.map((unit) => {
    // If the led unit isn't in `units`, only an Upgrade can still make this unit a giver.
    const led = unit.leads ? units.find(({ uid }) => uid === unit.leads) : undefined
    const gives =
      grantOf(unit.upgrade) ??
      (led &&
        leaderAbilityGrants(donorWithEnhancement(unit.sheet, unit.enhancement)).some(
          (grant) => isFightsFirst(grant.ability) && grantHoldsFor(grant, led.sheet),
        ))
    // `true` takes precedence over a picked ability, so a unit that fights first anyway keeps that
    // when the player picks something else. Otherwise the mark holds the ability, for `passedOver`
    // to judge later.
    const fightsFirst = first.has(unit) || asPicked(unit)
    return { ...(fightsFirst && { fightsFirst }), ...(gives && { givesFightsFirst: true }) }
  })
}

// ---- The row of the Fight phase ----

/** Whether the player has picked another ability from the datasheet's list instead. */
type PassedOver = (ability: CardAbility) => boolean

/** A unit fights first only while each of its models does. */
function groupFightsFirst(living: readonly ForceUnit[], passedOver: PassedOver | undefined): boolean {
  // `every` is true for an empty list, so without this check a completely destroyed group would be
  // listed.
  if (!living.length) return false
  // Giving needs a second living unit. Once a leader is the last one left, `living.length` is 1
  // and its own `fightsFirst` mark decides.
  const given = living.length > 1 && living.some((unit) => unit.givesFightsFirst)
  // The mark has three states: `true` always counts, an ability counts unless it was passed over,
  // and an absent mark never counts.
  const isFirst = ({ fightsFirst }: ForceUnit) =>
    fightsFirst === true || (fightsFirst !== undefined && !passedOver?.(fightsFirst))
  return given || living.every(isFirst)
}

/**
 * Labels are built from the living units only and counted in order of first appearance: groups
 * labelled A, B and A give "A ×2" and "B".
 */
export function fightsFirstUnits(
  units: readonly ForceUnit[],
  marks: readonly UnitMark[] | undefined,
  passedOver?: PassedOver,
): string[] {
  const counts = new Map<string, number>()
  for (const group of attachedUnits(units)) {
    const living = group.filter((unit) => !isMarkedDead(marks, unit))
    if (!groupFightsFirst(living, passedOver)) continue
    const label = attachedLabel(living)
    counts.set(label, (counts.get(label) ?? 0) + 1)
  }
  return [...counts].map(([label, count]) => (count > 1 ? `${label} ×${count}` : label))
}

function fightsFirstTrigger(labels: readonly string[], edition: EditionId): PhaseTrigger | undefined {
  if (!labels.length) return undefined
  return {
    id: FIGHTS_FIRST_ID,
    name: trk('Fights First'),
    text: `${tr('Fighting first: {units}.', { units: labels.join(', ') })}\n${tr(coreRulesOf(edition).fightsFirst)}`,
    phase: 'fight',
    turn: 'either',
    source: 'core',
    units: [...labels],
  }
}

/**
 * Holds one row at most, and none without a force or when no living group qualifies.
 */
export function fightsFirstRows(
  force: BattleForce | undefined,
  marks: readonly UnitMark[] | undefined,
  passedOver?: PassedOver,
): PhaseTrigger[] {
  const row = force && fightsFirstTrigger(fightsFirstUnits(force.units, marks, passedOver), force.edition)
  return row ? [row] : []
}
