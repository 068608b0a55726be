import { distinctBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { lowerKey, norm } from '@/basics/names'
import { EDITION_IDS } from '@/w40k/data/editionIds'
import { effectFile } from '@/w40k/data/packedEffects'
import type { Datasheet, DatasheetAbility, Enhancement, Stratagem } from '@/w40k/data/records'
import { getEdition } from '@/w40k/data/registry'
import { memoByRecord } from '@/w40k/lists/memo'
import type { RuleEffect, ShootingWaivers, StratagemEffect, ThreatPhase } from '../records'
import { type StoredEffect, type StoredEffects, type StoredRule, textKey } from './stored'

// Finds the effects that a unit's rules have in the simulator. Effects are shared and never changed, so callers can
// cache results by them.

const NONE: readonly RuleEffect[] = []

// ---- The effects that were read from the rules texts ----

const parsed = new Map<string, StoredEffects | undefined>()

function builtin(factionId: string): StoredEffects | undefined {
  if (!parsed.has(factionId)) {
    const file = effectFile(factionId)
    parsed.set(factionId, file === undefined ? undefined : JSON.parse(file))
  }
  return parsed.get(factionId)
}

/**
 * The faction's built-in effects, then those of downloaded editions. If several files contain a text, the first one is
 * used.
 */
function effectFilesOf(factionId: string): StoredEffects[] {
  const downloaded = EDITION_IDS.map(
    (id) => getEdition(id)?.effects?.[factionId] as StoredEffects | undefined,
  )
  return [builtin(factionId), ...downloaded].filter((file) => file !== undefined)
}

type ByText = { [K in 'abilities' | 'enhancements' | 'stratagems']: StoredEffects[K][string] }

function foundFor<K extends keyof ByText>(factionId: string, kind: K, text = ''): ByText[K] | undefined {
  const key = textKey(text)
  for (const file of effectFilesOf(factionId)) {
    const found = Object.hasOwn(file[kind], key) ? file[kind][key] : undefined
    if (found) return found as ByText[K]
  }
  return undefined
}

interface Naming {
  name: string
  /** Added to the rule's name on its switch. */
  mark?: string
  /** Shown to the player if an effect's `assumes` is empty: "My Will Be Done (datasheet ability)". */
  otherwise: string
}

/** Turns a stored effect into a `RuleEffect` that is named after its rule. */
function withRuleName(
  { choice, exclusiveKey, specs, ...effect }: StoredEffect,
  { name, mark = '', otherwise }: Naming,
): RuleEffect {
  const given = choice && !effect.auto ? `${name}: ${choice} was chosen` : otherwise
  return {
    ...effect,
    label: `${name}${choice ? `: ${choice}` : ''}${mark}`,
    ruleName: name,
    ...(exclusiveKey && { exclusiveKey: exclusiveKey === '*' ? `of:${lowerKey(name)}` : exclusiveKey }),
    specs: specs.map((spec) => (spec.assumes.length ? spec : { ...spec, assumes: [given] })),
  }
}

// ---- Datasheets ----

interface AbilityEffects {
  written: readonly RuleEffect[]
  read: readonly RuleEffect[]
  lent: readonly RuleEffect[]
  facts: ShootingWaivers
}

type Rule = Pick<DatasheetAbility, 'name' | 'description'>

const NO_EFFECTS: AbilityEffects = { written: NONE, read: NONE, lent: NONE, facts: {} }

function makeAbility(factionId: string, { name, description }: Rule): AbilityEffects {
  const found = foundFor(factionId, 'abilities', description)
  if (!found) return NO_EFFECTS
  const { own = [], lent = [], facts = {}, written } = found
  const naming = { name, otherwise: `${name} (datasheet ability)` }
  const effects = own.map((effect) => withRuleName(effect, naming))
  return {
    written: written ? effects : NONE,
    read: written ? NONE : effects,
    // Keep the stored `assumes`: `gather.ts` adds the effect's `note` to it.
    lent: lent.map((effect) => ({ ...withRuleName(effect, naming), specs: effect.specs })),
    facts,
  }
}

const ofAbility = memoByRecord((_ability: Rule) => new Map<string, AbilityEffects>())

function abilityEffects(factionId: string, ability: Rule): AbilityEffects {
  const byFaction = ofAbility(ability)
  const effects = byFaction.get(factionId) ?? makeAbility(factionId, ability)
  byFaction.set(factionId, effects)
  return effects
}

/**
 * Whether the unit is always a single model. If not, wargear that one model carries says nothing about the whole unit.
 */
const isSingle = memoByRecord(({ pricing }: Datasheet) => pricing.every(({ models = 1 }) => models === 1))

const ofUnit = (unit: Datasheet, effects: readonly RuleEffect[]): readonly RuleEffect[] =>
  isSingle(unit) ? effects : effects.filter(({ ofBearer }) => !ofBearer)

/** The effects that were written by hand, in place of those read from an ability's text. */
export const unitFxFor = (factionId: string, unit: Datasheet): readonly RuleEffect[] =>
  unit.abilities.flatMap((ability) => ofUnit(unit, abilityEffects(factionId, ability).written))

/**
 * The effects read from a datasheet's abilities, except for army rules. `armyRules`: their names, trimmed and in lower
 * case.
 */
export const parsedUnitFx = (
  factionId: string,
  unit: Datasheet,
  armyRules: ReadonlySet<string>,
): readonly RuleEffect[] =>
  unit.abilities.flatMap((ability) =>
    armyRules.has(norm(ability.name)) ? NONE : ofUnit(unit, abilityEffects(factionId, ability).read),
  )

/** Effects that a unit's abilities lend to other units of its list. */
export const supportFxFor = (factionId: string, unit: Datasheet): readonly RuleEffect[] =>
  unit.abilities.flatMap((ability) => abilityEffects(factionId, ability).lent)

/** Tells whether an ability lets its unit shoot after it Fell Back, and whether it does so after it Advanced. */
export const shootingWaiversOf = (factionId: string, ability: Rule): ShootingWaivers =>
  abilityEffects(factionId, ability).facts

// ---- Enhancements ----

const ofEnhancement = memoByRecord((_item: Enhancement) => new Map<string, AbilityEffects>())

function enhancementEffects(factionId: string, item: Enhancement): AbilityEffects {
  const byFaction = ofEnhancement(item)
  const before = byFaction.get(factionId)
  if (before) return before
  const { own = [], lent = [] } = foundFor(factionId, 'enhancements', item.text) ?? {}
  const naming = { name: item.name, mark: ' (Enhancement)', otherwise: `${item.name} (Enhancement)` }
  const effects = {
    ...NO_EFFECTS,
    read: own.map((effect) => withRuleName(effect, naming)),
    lent: lent.map((effect) => ({ ...withRuleName(effect, { ...naming, mark: '' }), specs: effect.specs })),
  }
  byFaction.set(factionId, effects)
  return effects
}

/** The effects for the bearer and its unit; none for an Enhancement that serves other units. */
export const enhancementFx = (factionId: string, item: Enhancement): readonly RuleEffect[] =>
  enhancementEffects(factionId, item).read

/** What an Enhancement lends to units that its bearer isn't part of. */
export const enhancementSupportFx = (factionId: string, item: Enhancement): readonly RuleEffect[] =>
  enhancementEffects(factionId, item).lent

// ---- Rules of the army and of its detachments ----

const textOfRule = new WeakMap<RuleEffect, string>()

const ruleEffects = memoize(({ name, text, effects }: StoredRule): readonly RuleEffect[] =>
  effects.map((stored) => {
    const effect = withRuleName(stored, { name, otherwise: name })
    textOfRule.set(effect, text)
    return effect
  }),
)

/** Lists each rule once, even if several files contain it. */
const once = (rules: readonly StoredRule[]) => distinctBy(rules, ({ name, text }) => `${name}|${text}`)

/** The effects of all army rules of the faction; the caller decides which of them are in force. */
export const armyFxFor = (factionId: string): readonly RuleEffect[] =>
  once(effectFilesOf(factionId).flatMap(({ army }) => army)).flatMap(ruleEffects)

/** Whether the effect was written for the rule as it reads today. */
export const armyEntryFitsRule = (effect: RuleEffect, ruleText: string): boolean =>
  textOfRule.get(effect) === textKey(ruleText)

/**
 * The effects of these detachments' rules. `textOf` returns a rule's text; undefined if the detachment has no such
 * rule.
 */
export const detRulesFor = (
  factionId: string,
  detachments: readonly string[],
  textOf: (detachment: string, rule: string) => string | undefined,
): readonly RuleEffect[] =>
  detachments.flatMap((detachment) => {
    const rules = effectFilesOf(factionId).flatMap(({ detachments: known }) =>
      Object.hasOwn(known, detachment) ? known[detachment]! : [],
    )
    return once(rules).flatMap((rule) => {
      const text = textOf(detachment, rule.name)
      return text !== undefined && textKey(text) === rule.text ? ruleEffects(rule) : NONE
    })
  })

/** Whether the effect applies automatically, but only after its unit has charged. */
export const followsCharge = ({ onCharge = false }: RuleEffect): boolean => onCharge

// ---- Stratagems ----

const PHASES: [ThreatPhase, string][] = [
  ['shooting', 'shooting phase'],
  ['fight', 'fight phase'],
]

const BEYOND_THE_TURN = /\buntil (?:the start of )?your next\b|\brest of the battle\b/i

/** Whether a stratagem's effect lasts into the next Shooting or Fight phase. */
function outlasts(effect: string, phase: ThreatPhase): boolean {
  if (/\buntil the end of the phase\b/i.test(effect)) return false
  return (
    BEYOND_THE_TURN.test(effect) || (phase === 'shooting' && /\buntil the end of the turn\b/i.test(effect))
  )
}

/**
 * Whether a stratagem applies in the Shooting phase, the Fight phase or both. It is both if the effect lasts from one
 * phase into the other, or if the stratagem's timing names neither phase.
 */
function phasesOf({ when, effect }: Stratagem): ThreatPhase[] {
  const text = when.toLowerCase()
  const told = PHASES.filter(([, name]) => text.includes(name)).map(([phase]) => phase)
  return told.length && !told.some((phase) => outlasts(effect, phase)) ? told : PHASES.map(([phase]) => phase)
}

const NOT_COUNTED = { specs: [], coverage: 'none', unparsed: [] } as const

export const stratagemFx = (factionId: string, stratagem: Stratagem): StratagemEffect => ({
  ...(foundFor(factionId, 'stratagems', stratagem.effect) ?? NOT_COUNTED),
  phases: phasesOf(stratagem),
})

export { supportScopeAdmits } from './supportScope'
