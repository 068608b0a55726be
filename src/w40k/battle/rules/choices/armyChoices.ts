import { distinctBy, groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { norm, wordsWithoutPunctuation } from '@/basics/names'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import type { ArmyRule, Datasheet, DetachmentRule, EditionId, Faction } from '@/w40k/data/records'
import { armyRulesInForce } from '@/w40k/data/registry'
import type { BattleChoice } from '@/w40k/datasheets/derived/records'
import { patrolInSelection } from '@/w40k/lists/formats/patrols'
import { editionRules } from '@/w40k/lists/playRules'
import type { ArmyChoicePick } from '../../records'
import { ARMY_CHOICES, type ArmyChoice } from './armyChoiceTable'
import { parseOptionList, type RuleOption } from './optionLists'

export { ARMY_CHOICES, type ArmyChoice } from './armyChoiceTable'

// Which choices the rules of an army give its player, what can be picked, and what a pick shows on datasheets.

// ---- Choices of the army and its detachments ----

const isOf = ({ factionId }: ArmyChoice, faction: string) =>
  typeof factionId === 'string' ? factionId === faction : factionId.includes(faction)

const earlierForms = (choice: ArmyChoice): readonly ArmyChoice[] => choice.earlier ?? [choice]

const PRESENT_CHOICES = ARMY_CHOICES.filter(({ earlierOnly }) => !earlierOnly)
const EARLIER_CHOICES = ARMY_CHOICES.flatMap(earlierForms)

/** The choices as printed in the edition's books. */
export const printedChoices = (edition: EditionId): readonly ArmyChoice[] =>
  editionRules(edition).earlierChoices ? EARLIER_CHOICES : PRESENT_CHOICES

const isArmyWide = ({ detachment, detachmentSuffix }: ArmyChoice) => !detachment && !detachmentSuffix

export function armyChoicesFor(
  factionId: string,
  detachments: readonly string[] = [],
  edition: EditionId = PRESENT_EDITION,
): ArmyChoice[] {
  const chosen = detachments.map(norm)
  const own = printedChoices(edition).filter((choice) => isOf(choice, factionId))
  const ofDetachments = own.filter(
    ({ detachment, detachmentSuffix }) =>
      (detachment && chosen.includes(norm(detachment))) ||
      (detachmentSuffix && chosen.some((name) => name.endsWith(norm(detachmentSuffix)))),
  )
  const replaced = ofDetachments.map(({ replacesRule = '' }) => norm(replacesRule))
  const choices = [
    ...own.filter((choice) => isArmyWide(choice) && !replaced.includes(norm(choice.rule))),
    ...ofDetachments,
  ]
  const patrol = patrolInSelection(edition, factionId, detachments)
  if (!patrol) return choices
  return patrol.factionAbilities.flatMap(({ name, rule }) =>
    (rule === undefined ? own.flatMap(earlierForms) : own)
      .filter((choice) => wordsWithoutPunctuation(choice.rule) === wordsWithoutPunctuation(rule ?? name))
      .map(asArmyWide),
  )
}

/** Turns a detachment's choice into one of the whole army. Combat Patrols use some detachment rules as army rules. */
const asArmyWide = memoize((choice: ArmyChoice): ArmyChoice => {
  const { detachment, ...armyWide } = choice
  return detachment ? armyWide : choice
})

/** Whether a teammate already has this choice, so that a team playing as one army makes it only once. */
export const teamSharesRule = (
  choice: ArmyChoice,
  unified: boolean,
  others: readonly ArmyChoice[],
): boolean => unified && others.some(({ rule }) => rule === choice.rule)

// ---- Choices of units, read from their datasheets ----

const COUNTS = ['one', 'two', 'three']
const PICKS = /\b(?:select|pick|use)\b/i
const HOW_MANY = /\b(?:select|pick|use) (?:up to )?(one|two|three)\b/i
const AT_ROUND = /\bat the start of (?:the|each|every) battle round\b/i
const AT_COMMAND = /\b(?:at the start of|in) your (opponent['’]s )?command phase\b/i

const hasWord = (text: string, word: string) =>
  ` ${wordsWithoutPunctuation(text)} `.includes(` ${wordsWithoutPunctuation(word)} `)

function timingOf(text: string): Pick<ArmyChoice, 'window' | 'duration'> | undefined {
  if (AT_ROUND.test(text)) return { window: 'round', duration: 'round' }
  const command = AT_COMMAND.exec(text)
  return command ? { window: command[1] ? 'opponent' : 'your', duration: 'two-turns' } : undefined
}

/** Changes to the whole unit's characteristics while one of these datasheet abilities is picked. */
const CARD_FX: ArmyChoice['optionFx'] = {
  'Column from the Major Altar': { statDelta: { T: 1 } },
  'Water from the Stoup of Elucidation': { weaponDelta: { ap: -1 }, weaponScope: { kind: 'melee' } },
}

/** Choices on an Epic Hero's datasheet, such as "select one Temple Relics ability". */
function cardChoices({ id: factionId }: Faction, { name, keywords, abilities }: Datasheet): ArmyChoice[] {
  if (!keywords.some((keyword) => norm(keyword) === 'epic hero')) return []
  const sections = groupBy(abilities, ({ section }) => section || undefined)
  return [...sections].flatMap(([section, options]): ArmyChoice[] => {
    const picker = abilities.find(
      ({ section: own, description }) => !own && PICKS.test(description) && hasWord(description, section),
    )
    const timing = picker && timingOf(picker.description)
    if (options.length < 2 || !timing) return []
    const [, count = 'one'] = HOW_MANY.exec(picker.description) ?? []
    return [
      {
        factionId,
        rule: picker.name,
        card: { unit: name, section },
        optionFx: CARD_FX,
        phase: 'command',
        ...timing,
        maxPicks: COUNTS.indexOf(count.toLowerCase()) + 1,
        autoOpen: true,
      },
    ]
  })
}

const KEYWORDS = /\bat the start of the battle,? select one of these keywords:([^.]*)/i
const TARGET = /\bselect one of them during the declare battle formations step\b/i

/**
 * Choices made before the first round: a keyword for the unit, or the one unit that uses an ability which several units
 * have.
 */
function preBattleChoices({ id: factionId }: Faction, { name: unit, abilities }: Datasheet): ArmyChoice[] {
  return abilities.flatMap(({ name: rule, description }): ArmyChoice[] => {
    const text = description.trim()
    const [, keywords] = KEYWORDS.exec(text) ?? []
    if (keywords === undefined && !TARGET.test(text)) return []
    const options = keywords?.split(/,|\sor\s/).flatMap((keyword) => keyword.trim() || [])
    return [
      {
        factionId,
        rule,
        ...(options ? { options, keywordPick: { unit, text } } : { targets: 'own-rule-units', prompt: text }),
        phase: 'command',
        window: 'round',
        rounds: [1],
        maxPicks: 1,
        duration: 'battle',
        autoOpen: true,
      },
    ]
  })
}

/**
 * The choices on a faction's datasheets, in their order. Cached: reading 150 datasheets is slow, and renders need it.
 */
const unitChoices = memoize((faction: Faction) => {
  const read = (choicesOf: typeof cardChoices) =>
    faction.units.flatMap((unit) => choicesOf(faction, unit).map((choice) => ({ unit: unit.name, choice })))
  return { cards: groupBy(read(cardChoices), ({ unit }) => unit), preBattle: read(preBattleChoices) }
})

export const cardChoicesFor = (faction: Faction | undefined, unitNames: readonly string[]): ArmyChoice[] =>
  faction
    ? [...new Set(unitNames)].flatMap(
        (name) =>
          unitChoices(faction)
            .cards.get(name)
            ?.map(({ choice }) => choice) ?? [],
      )
    : []

export function preBattleChoicesFor(
  faction: Faction | undefined,
  unitNames: readonly string[],
): ArmyChoice[] {
  const found = faction ? unitChoices(faction).preBattle.filter(({ unit }) => unitNames.includes(unit)) : []
  return distinctBy(
    found.map(({ choice }) => choice),
    ({ rule }) => rule,
  )
}

/** Finds a choice by the name of its rule on the faction's datasheets. */
export function datasheetChoiceByRule(faction: Faction, rule: string): ArmyChoice | undefined {
  const { cards, preBattle } = unitChoices(faction)
  return [...[...cards.values()].flat(), ...preBattle].find(({ choice }) => choice.rule === rule)?.choice
}

// ---- Options ----

const armyRule = (armyRules: readonly ArmyRule[], name: string | undefined) =>
  armyRules.find((rule) => rule.name === name)

const detachmentRule = (faction: Faction, { detachment, rule }: ArmyChoice): DetachmentRule | undefined =>
  faction.detachments?.find(({ name }) => name === detachment)?.rules?.find(({ name }) => name === rule)

const readOptions = (rule: { description: string } | undefined, choice: ArmyChoice) =>
  rule ? parseOptionList(rule.description, choice.numberedOnly) : []

/**
 * The rule whose text lists the options. Newer books print the list as a separate rule; otherwise it is part of the
 * main rule.
 */
function listingRule(faction: Faction, rules: readonly ArmyRule[], choice: ArmyChoice) {
  const { rule, optionsFrom, detachmentSuffix = '', detachment, replacesRule } = choice
  if (detachment && !optionsFrom) return detachmentRule(faction, choice)
  const name = optionsFrom ?? rule
  return (
    armyRule(rules, name + detachmentSuffix) ??
    armyRule(rules, name) ??
    armyRule(rules, detachment ? replacesRule : rule)
  )
}

export function choiceOptions(
  choice: ArmyChoice,
  faction: Faction | undefined,
  detachments: readonly string[] = [],
): RuleOption[] {
  const { targets, options, card, selfOption, optionRules, rule } = choice
  if (targets) return []
  if (options) return options.map((name) => ({ name, text: '' }))
  if (!faction) return []
  if (card) {
    const abilities = faction.units.find(({ name }) => name === card.unit)?.abilities ?? []
    return abilities
      .filter(({ section }) => section === card.section)
      .map(({ name, description }) => ({ name, text: description }))
  }
  const rules = armyRulesInForce(faction, detachments)
  if (selfOption) {
    const own = armyRule(rules, rule)
    return own ? [{ name: selfOption, text: own.description }] : []
  }
  const named = (optionRules ?? []).flatMap((name) => armyRule(rules, name) ?? [])
  if (named.length) return named.map(({ name, description }) => ({ name, text: description }))
  return readOptions(listingRule(faction, rules, choice), choice)
}

// ---- Texts ----

export function choicePrompt({ card, maxPicks, keywordPick, prompt = '' }: ArmyChoice): string {
  if (keywordPick) {
    const values = { unit: tg(keywordPick.unit), text: tg(keywordPick.text) }
    return tr('{unit}: {text} Recorded once for every {unit} in the army.', values)
  }
  if (!card) return tg(prompt)
  const values = { unit: tg(card.unit), section: tg(card.section) }
  if (maxPicks === 1) return tr('{unit}: pick one {section} ability.', values)
  if (maxPicks === 2) return tr('{unit}: pick two {section} abilities.', values)
  return tr('{unit}: pick three {section} abilities.', values)
}

const FOR_MODELS = /\b(?:your|friendly) (?:[A-Z' ]+ )?models\b/

/**
 * "Your PSYKER units" includes every model attached to a PSYKER; "your PSYKER models" means only the PSYKERS
 * themselves.
 */
const isOfUnits = ({ description }: DetachmentRule): boolean => !FOR_MODELS.test(description)

/** The row that a pick adds to the datasheets of the units that it affects. */
export function choiceRow(
  choice: ArmyChoice | undefined,
  { rule, option }: Pick<ArmyChoicePick, 'rule' | 'option'>,
  options: readonly RuleOption[],
  faction: Faction | undefined,
  detachments: readonly string[] = [],
): BattleChoice {
  if (choice?.targets) {
    const text = tr('Your {rule} target is {target}.', { rule: tgRule(rule), target: tg(option) })
    return { rule, option: rule, text }
  }
  const effects = Object.entries(choice?.optionFx ?? {}).find(([name]) => norm(name) === norm(option))?.[1]
  const row = { rule, option, text: options.find(({ name }) => name === option)?.text ?? '', ...effects }
  const only = choice?.onlyOption
  if (only && only.option !== option && detachments.includes(only.detachment))
    return { ...row, scope: { excludeKeywords: [only.keyword] } }
  if (choice?.card && effects)
    return { ...row, scope: { units: [choice.card.unit] }, scoped: true, ofUnits: true }
  const named = { ...row, option: `${rule}: ${option}` }
  if (choice?.keywordPick) return named
  if (!choice?.detachment) return row
  const offering = faction && detachmentRule(faction, choice)
  const scope = effects?.scope ?? offering?.appliesTo ?? choice.optionScope
  const ofUnits = offering && isOfUnits(offering)
  return { ...named, scope, scoped: true, ofUnits }
}

/** The rows that detachment rules add to a pick, such as "Furor Tactics, Devastator Doctrine: Their attacks have …". */
export const detachmentRowsFor = (
  { option }: Pick<ArmyChoicePick, 'option'>,
  faction: Faction | undefined,
  detachments: readonly string[] = [],
): BattleChoice[] =>
  (faction?.detachments ?? [])
    .filter(({ name }) => detachments.includes(name))
    .flatMap(({ rules = [] }) => rules)
    .flatMap((beside) => {
      const { name: rule, description, appliesTo: scope } = beside
      return parseOptionList(description).flatMap(({ name, text }): BattleChoice[] => {
        const [own, of] = name.split(', ')
        const row = { rule, option: `${rule}: ${own}`, text, scope, scoped: true, ofUnits: isOfUnits(beside) }
        return of === option ? [row] : []
      })
    })
