// Finds mistakes that are easily made when a new book is added: texts that disagree with the records beside them.
import { norm } from '@/basics/names'
import { lookupKeywordOrAbility } from '@/i18n/glossary'
import type { Faction, StatMod } from '@/w40k/data/records'
import { sentencesIn } from '@/w40k/lists/rules/phrases'
import { STAT_MOD_ROWS } from '@/w40k/lists/stats/modTable'
import { CORE_RULES_PATTERN } from './source/names'

/**
 * Runs the checks on each faction and returns one message per slip, with the faction id in front.
 * An empty list means that nothing was found. `rows` can be replaced, so a test can compare a
 * made-up book with its own rows.
 */
export function inconsistencies(factions: Faction[], rows: typeof STAT_MOD_ROWS = STAT_MOD_ROWS): string[] {
  return factions.flatMap((faction) =>
    [
      ...battlelineWithoutGrant(faction),
      ...savesWithoutGrant(faction),
      ...abilitiesWithoutText(faction),
      ...unexplainedKeywords(faction),
      // Skip this check if `rows` is empty, as for the 10th edition: it would report every rule that changes a
      // characteristic.
      ...(rows.length ? figuresWithoutRow(faction, rows) : []),
      ...rowsUnlikeText(faction, rows),
    ].map((slip) => `${faction.id}: ${slip}`),
  )
}

/**
 * Unlike the patterns for saves and figures, this one is tried on the whole description, so a
 * temporary grant counts too, and the keyword must be in capitals.
 */
const GIVES_BATTLELINE = /\bhave (?:the )?BATTLELINE\b/

const battlelineWithoutGrant = ({ detachments = [] }: Faction): string[] =>
  detachments.flatMap(({ name, rules = [] }) =>
    rules
      .filter(
        ({ description, keywordGrants }) =>
          GIVES_BATTLELINE.test(description) &&
          !keywordGrants?.some(({ keyword }) => norm(keyword) === 'battleline'),
      )
      .map((rule) => `${rule.name} of ${name} gives BATTLELINE, but has no \`keywordGrants\``),
  )

/**
 * A sentence has to begin with the friendly units or their models. "Friendly ORKS units have +1 A
 * and a 5+ invulnerable save." gives a save in this form, but a sentence that begins with "Weapons
 * of friendly ORKS units" doesn't match.
 */
const HAVE = '^(?:models in )?(?:friendly|your) .* have .*'
const GIVES_SAVE = new RegExp(String.raw`${HAVE}(?:\d\+ invulnerable save|Feel No Pain \d\+)`, 'i')
const GIVES_FIGURE = new RegExp(String.raw`${HAVE}\+\d"? (?:Move|Toughness|Leadership|OC)\b`, 'i')

/** The detachment rules in which a permanent effect has this wording. */
const rulesSaying = (form: RegExp, { detachments = [] }: Faction) =>
  detachments.flatMap(({ name, rules = [] }) =>
    rules
      .filter(({ description }) => permanentSentences(description).some((sentence) => form.test(sentence)))
      .map((rule) => ({ detachment: name, rule })),
  )

/**
 * Any `grants` on the rule is enough here. Its contents are not compared with the text.
 */
const savesWithoutGrant = (faction: Faction): string[] =>
  rulesSaying(GIVES_SAVE, faction)
    .filter(({ rule }) => !rule.grants)
    .map(({ detachment, rule }) => `${rule.name} of ${detachment} gives a save, but has no \`grants\``)

/**
 * One row for the detachment satisfies this check, whatever it changes. `rowsUnlikeText` compares
 * the values, starting from the table.
 */
const figuresWithoutRow = (faction: Faction, rows: typeof STAT_MOD_ROWS): string[] =>
  rulesSaying(GIVES_FIGURE, faction)
    .filter(
      ({ detachment }) =>
        !rows.some(({ factions, name }) => factions.includes(faction.id) && name === detachment),
    )
    .map(
      ({ detachment, rule }) => `${rule.name} of ${detachment} changes figures, but has no row in modTable`,
    )

/** Army rules that cards name but for which the faction has no text. */
function abilitiesWithoutText({ units, armyRules = [] }: Faction): string[] {
  // Names are normalised on both sides, so a difference that `norm` removes doesn't make an army
  // rule look untold.
  const told = new Set(armyRules.map(({ name }) => norm(name)))
  return units.flatMap((unit) =>
    unit.abilities
      .filter(
        ({ name, description }) => !description && !CORE_RULES_PATTERN.test(name) && !told.has(norm(name)),
      )
      .map(({ name }) => `${name} of ${unit.name} has no text`),
  )
}

/** Weapon keywords that neither the glossary nor an ability on the datasheet explains. */
const unexplainedKeywords = ({ units }: Faction): string[] =>
  units.flatMap(({ name, weapons, abilities }) =>
    [...new Set(weapons.flatMap(({ keywords }) => keywords))]
      .filter((keyword) => !lookupKeywordOrAbility(keyword, abilities))
      .map((keyword) => `[${keyword}] of ${name} has no text`),
  )

// ---- The table of characteristics ----

const SETS: Record<string, (n: number) => string> = {
  M: (n) => `Move characteristic of ${n}"`,
  Sv: (n) => `Save (?:characteristic )?of ${n}\\+`,
  Ld: (n) => `Ld ${n}\\+`,
  OC: (n) => `Objective Control of ${n}`,
}
/**
 * Each entry gives the source of a regular expression for a change by `n`. The alternatives in it
 * are different wordings of the same change.
 */
const STEPS: Record<string, (n: number) => string> = {
  M: (n) => `\\+${n}" Move|Add ${n}" to the Move`,
  OC: (n) => `\\+${n} (?:OC|Objective Control)\\b|Add ${n} to the Objective Control`,
  // A better Leadership is a lower number, so an improvement is negative in the table but positive
  // in the text: -1 is looked for as "+1 Leadership".
  Ld: (n) => `\\+${-n} Leadership|Improve the Leadership .*by ${-n}\\b`,
  range: (n) => `\\+${n}" range`,
  a: (n) => `\\+${n} A\\b`,
  s: (n) => `\\+${n} S\\b`,
  skill: (n) => `Skill .*by ${-n}\\b|Skill of \\d\\+|\\+${-n} to Hit rolls`,
}

/**
 * A key without a pattern stands for itself and must then occur in the text as it is. A
 * `weaponDelta` of 1 for `a` becomes a pattern that finds "+1 A".
 */
const wordsFor = ({ statSet, statDelta, weaponDelta, weaponKeywords = [] }: StatMod): string[] => [
  ...Object.entries(statSet ?? {}).map(([key, n]) => SETS[key]?.(n) ?? key),
  ...Object.entries({ ...statDelta, ...weaponDelta }).map(([key, n]) => STEPS[key]?.(n) ?? key),
  ...weaponKeywords.map((keyword) => `\\[${keyword.toUpperCase()}\\]`),
]

/**
 * One of these words anywhere takes the sentence out. "When a unit charges, its weapons have +1
 * A." therefore can't support a row with +1 A.
 */
const TEMPORARY = /\b(?:when|whenever|if|while|until|after|once per|each time)\b/i

/**
 * The sentences that always apply. Conditions about Battle-shock and the unit's leader are ignored: lists show the
 * characteristics of a unit that isn't Battle-shocked and has its leader.
 */
const permanentSentences = (text: string): string[] =>
  sentencesIn(text.replace(/,? while [^.]* (?:not Battle-shocked|leads it)/g, '')).filter(
    (sentence) => !TEMPORARY.test(sentence),
  )

function textsOf(
  { units, detachments = [] }: Faction,
  { holder, name, mod }: (typeof STAT_MOD_ROWS)[number],
): string[] {
  if (holder === 'wargear') {
    const abilities = units.flatMap((unit) => unit.abilities)
    // Several datasheets may have the ability, and the text of each one is returned.
    return abilities
      .filter((ability) => norm(ability.name) === norm(mod.source))
      .map((row) => row.description)
  }
  if (holder === 'enhancements') {
    const items = detachments.flatMap(({ enhancements = [], upgrades = [] }) => [
      ...enhancements,
      ...upgrades,
    ])
    return items.filter((item) => item.name === name).map(({ text = '' }) => text)
  }
  const rules = detachments.find((detachment) => detachment.name === name)?.rules ?? []
  const own = rules.filter((rule) => rule.name === mod.source)
  // If no rule is named after the source, the texts of all rules of the detachment are used.
  return (own.length ? own : rules).map(({ description }) => description)
}

function rowsUnlikeText(faction: Faction, rows: typeof STAT_MOD_ROWS): string[] {
  return rows.flatMap((row) => {
    // A row for another faction gets no texts and is skipped, as is one whose holder isn't found
    // in this faction.
    const texts = row.factions.includes(faction.id) ? textsOf(faction, row) : []
    const told = texts.flatMap(permanentSentences)
    // Each change must be found in some permanent sentence, though not all in the same one. If the
    // row has +1 A and the text "+2 A", the pattern finds nothing and the row is reported.
    const untold = wordsFor(row.mod).filter(
      (words) => !told.some((sentence) => new RegExp(words).test(sentence)),
    )
    return texts.length && untold.length
      ? [`the row of ${row.name} in modTable changes what its text does not: ${untold.join(', ')}`]
      : []
  })
}
