/*
 * Works out what a battle in progress changes on a unit's sheet: the twist, the effects of the
 * round and the options the players chose. choicesAffectingUnit filters the choices, then derives
 * weapon keywords, marked abilities and extra rows from those that count. withStatChoices applies
 * stat changes to the unit's stat blocks, one choice after another.
 */
import { norm } from '@/basics/names'
import type { DatasheetAbility, EditionId, StatMod, WeaponKind } from '@/w40k/data/records'
import { type Twist, twistAppliesToUnit, twistByName } from '@/w40k/data/twists'
import { detachmentsAffecting } from '@/w40k/lists/rules/allies/listAllies'
import { sentencesIn } from '@/w40k/lists/rules/phrases'
import { applyStatDelta } from '@/w40k/lists/stats/characteristics'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import { bracketedKeywords } from '@/w40k/lists/stats/weaponSubjects'
import { carriesRuleAbility, detachmentRuleReaches, type ExtraRow } from '../ruleScopes'
import type { BattleChoice, GivenKeyword, SheetInput } from './records'
import { abilityKey, type RoundEffects, roundEffects } from './roundEffects'
import type { SheetContext } from './sheetContext'

/**
 * Gives undefined for a twist that changes the primary missions and for a unit without the twist's
 * keywords: Martial Pride is returned only if the fielded keywords include Battleline.
 */
export function twistOf({ input, fielded }: SheetContext): Twist | undefined {
  const twist = twistByName(input.twist)
  return twistAppliesToUnit(twist, fielded.keywords) ? twist : undefined
}

/**
 * Needs both a round and a roster unit, so a sheet without them gets no round effects.
 */
export function roundEffectsOf({ input }: SheetContext): RoundEffects | undefined {
  const { factionId, round, roster, rosterUnit, unit, family } = input
  if (round === undefined || !rosterUnit) return undefined
  // Used only if there is no family to take the enhancements from.
  const own = rosterUnit.enhancementName ? [rosterUnit.enhancementName] : []
  return roundEffects({
    factionId,
    round,
    detachmentNames: roster?.detachmentNames ?? [],
    enhancements: family?.enhancements ?? own,
    hasAbility: (name) => unit.abilities.some((ability) => abilityKey(ability.name) === name),
  })
}

/**
 * For `Ranged weapons of the unit have [HEAVY] and [ASSAULT].` the groups are `Ranged`, nothing,
 * and `[HEAVY] and [ASSAULT]`. For `[PISTOL] weapons have …` the second group holds `PISTOL`
 * instead. The final lookahead lets the sentence end or go on with an `and` that isn't followed by
 * another bracket.
 */
const OF_UNIT =
  /^(?:• )?(?:(?:(?:the unit's|its|their) )?(?:(ranged|melee) )?(?:weapons of (?:(?:the|this) unit|your [A-Z ]+ units)|attacks)|\[([A-Z ]+)\] weapons) have ((?:\[[^\]]+\](?: and (?=\[))?)+)(?=\.|,? and (?!\[))/i

/** Keywords that a choice gives the unit's weapons: "Ranged weapons of the unit have [HEAVY] and …". */
const weaponKeywordsOf = ({ text }: BattleChoice): GivenKeyword[] =>
  sentencesIn(text).flatMap((sentence) => {
    const [, kind, on, keywords = ''] = OF_UNIT.exec(sentence) ?? []
    return bracketedKeywords(keywords).map((keyword) => ({
      kind: kind?.toLowerCase() as WeaponKind | undefined,
      on,
      keyword,
    }))
  })

/** Whether the unit can use a choice that a detachment offers: allies only if that detachment brings them in. */
const isOffered = ({ roster, rosterUnit }: SheetInput, { rule }: BattleChoice): boolean =>
  !roster ||
  !rosterUnit?.alliedFactionId ||
  detachmentsAffecting(roster, rosterUnit.alliedFactionId).some(({ rules = [] }) =>
    rules.some(({ name }) => name === rule),
  )

/** "Your BLOOD LEGIONS units have the Blessings of Khorne ability." */
const GIVES_ABILITY = /^Your [A-Z ]+ units have the ([^.]+) ability\.$/

/**
 * Finds the players' choices that affect the unit. A chosen ability that is on the unit's card is marked there as
 * active; every other chosen option gets a row of its own.
 */
export function choicesAffectingUnit({ input, fielded }: SheetContext, innate: readonly DatasheetAbility[]) {
  const reaching = (input.battleChoices ?? []).filter(({ scope, ofUnits }) =>
    detachmentRuleReaches({ appliesTo: scope }, fielded, ofUnits ? input.family?.units : []),
  )
  // Abilities given by a choice are collected before the counting below, so that choices belonging
  // to such an ability count too. A unit given Blessings of Khorne this way can then use the
  // options of that rule without having it on its card.
  const given = reaching.flatMap(({ text }) => {
    const [, name] = GIVES_ABILITY.exec(text) ?? []
    return name ? { name } : []
  })
  const abilities = [...input.unit.abilities, ...given]
  // A scoped choice depends on the detachment that offers it, any other on the unit having the
  // ability named by its rule.
  const counting = reaching.filter((choice) =>
    choice.scoped ? isOffered(input, choice) : carriesRuleAbility(abilities, choice.rule),
  )
  const picked = new Set(counting.map(({ option }) => norm(option)))
  // An ability without a section is not marked, even if it shares the option's name; the option
  // then gets its own row.
  const onCard = (ability: DatasheetAbility) => Boolean(ability.section) && picked.has(norm(ability.name))
  // Holds only names that were marked on the card, so an option appears either there or as a row,
  // not twice.
  const marked = new Set(innate.filter(onCard).map((ability) => norm(ability.name)))
  return {
    counting,
    weaponKeywords: counting.flatMap(weaponKeywordsOf),
    innate: innate.map((ability) => (onCard(ability) ? { ...ability, section: 'Active' } : ability)),
    rows: counting
      .filter(({ option }) => !marked.has(norm(option)))
      .map(({ option, text }): ExtraRow => ({ name: option, description: text, kind: 'Active' })),
  }
}

export function withStatChoices(
  blocks: StatBlock[],
  choices: readonly StatMod[],
  edition: EditionId,
): StatBlock[] {
  // Each mod works on the stats left by the one before. For the same characteristic a later boost
  // replaces the earlier one, while notes add up. With no stat changes the caller's own array is
  // returned.
  let changed = blocks
  for (const mod of choices.filter((choice) => choice.statDelta)) {
    changed = changed.map((block) => {
      const { stats, boosts, notes } = applyStatDelta(block.stats, [mod], edition)
      return {
        ...block,
        stats,
        boosts: { ...block.boosts, ...boosts },
        notes: [...block.notes, ...notes],
      }
    })
  }
  return changed
}
