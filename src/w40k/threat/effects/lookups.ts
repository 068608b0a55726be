import type { Datasheet, DatasheetAbility, Enhancement, Stratagem } from '@/w40k/data/records'
import type { RuleEffect, StratagemEffect, SupportScope } from '../records'

/**
 * What the rules of a unit change, for whoever simulates it. Lists and entries are shared: nobody changes them,
 * and the same records give the same list, so that readers may remember what they make of it.
 */

const NONE: readonly RuleEffect[] = []

/** Of the faction's army rules; which of them stand is the caller's question. */
export const armyFxFor = (_factionId: string): readonly RuleEffect[] => NONE

/** Whether the effect was written for the rule as it reads today. */
export const armyEntryFitsRule = (_effect: RuleEffect, _ruleText: string): boolean => true

/** Written by hand for a datasheet. `base` is the datasheet that a Codex twin replaces. */
export const unitFxFor = (_factionId: string, _unit: Datasheet, _base?: Datasheet): readonly RuleEffect[] =>
  NONE

/** Read from a datasheet's abilities; `armyRules` are the names that aren't its own, trimmed and in lower case. */
export const parsedUnitFx = (
  _factionId: string,
  _unit: Datasheet,
  _armyRules: ReadonlySet<string>,
  _base?: Datasheet,
): readonly RuleEffect[] => NONE

/** For the bearer and its unit; nothing for an Enhancement that serves other units. */
export const enhancementFx = (
  _factionId: string,
  _enhancement: Enhancement,
  _unit?: Datasheet,
): readonly RuleEffect[] => NONE

const NO_EFFECT: StratagemEffect = {
  specs: [],
  coverage: 'none',
  unparsed: [],
  phases: ['shooting', 'fight'],
}

export const stratagemFx = (_detachment: string, _stratagem: Stratagem): StratagemEffect => NO_EFFECT

/** What a unit lends to others of its list. */
export const supportFxFor = (
  _factionId: string,
  _unit: Datasheet,
  _base?: Datasheet,
): readonly RuleEffect[] => NONE

/** What an Enhancement lends to units that its bearer isn't part of. */
export const enhancementSupportFx = (_factionId: string, _enhancement: Enhancement): readonly RuleEffect[] =>
  NONE

/** Whether the support reaches a family: the unit itself first, then those attached to it. */
export const supportScopeAdmits = (
  _scope: SupportScope | undefined,
  _family: readonly { factionId: string; unit: Datasheet }[],
): boolean => true

/**
 * Of the rules of these detachments. `printerOf` names the faction that prints a detachment, `textOf` gives a
 * rule's text, or nothing where the detachment has no such rule.
 */
export const detRulesFor = (
  _factionId: string,
  _detachments: readonly string[],
  _printerOf: (detachment: string) => string | undefined,
  _textOf: (detachment: string, rule: string) => string | undefined,
): readonly RuleEffect[] => NONE

/** Whether the effect is on exactly while its unit has charged. */
export const followsCharge = (_effect: RuleEffect): boolean => false

/** What an ability says about the simulation beside its effects. */
export interface AbilityFacts {
  /** Its unit can still shoot after it Fell Back, or Advanced. */
  waivesFallBack?: true
  waivesAdvance?: true
  /** Only where its model leads a unit. */
  whileLeading?: true
}

const NO_FACTS: AbilityFacts = {}

export const abilityFacts = (
  _factionId: string,
  _ability: Pick<DatasheetAbility, 'name' | 'description'>,
): AbilityFacts => NO_FACTS
