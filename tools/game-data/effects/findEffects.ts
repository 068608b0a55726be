import type { Datasheet, Detachment, Faction } from '@/w40k/data/records'
import { carriesRuleAbility } from '@/w40k/datasheets/ruleScopes'
import { specMovesNumbers } from '@/w40k/threat/applyEffects'
import {
  type StoredAbility,
  type StoredEffect,
  type StoredEffects,
  type StoredRule,
  textKey,
} from '@/w40k/threat/effects/stored'
import { readShootingWaivers } from './facts'
import type { FoundEffect, RuleKind, RulesTextEffects } from './found'
import { readText } from './read'
import type { HandWrittenRows, Row } from './rows'
import { ruleEffects, stratagemEffect, type Vocabulary, withPrintedKeywords } from './rules'
import { mentionsSimulatedValue } from './signals'
import { weaponNamesInTexts } from './weaponNames'

// Reads every rules text in the data once, and collects the effects in one file for each faction.

/** A text that contains numbers, but from which no effect could be read. */
export interface UnparsableText {
  place: string
  text: string
  unread: readonly string[]
}

export interface FoundEffects {
  files: Map<string, StoredEffects>
  /** The effects found, one per line, for people to read. */
  lines: string[]
  told: TextWithEffects[]
  untold: UnparsableText[]
  problems: string[]
}

/** All words by which rules can name a unit. */
export const wordsOf = ({ keywords, cardFactionKeywords = [], modelKeywords = [], name }: Datasheet) =>
  [name, ...keywords, ...cardFactionKeywords, ...modelKeywords.map(({ keyword }) => keyword)].map((word) =>
    word.toLowerCase(),
  )

/** The texts of a datasheet's abilities, including those of its wargear. */
const abilityTexts = ({ abilities, composition }: Datasheet): { name: string; text: string }[] => [
  ...abilities.map(({ name, description }) => ({ name, text: description })),
  ...(composition?.models ?? []).flatMap((model) => [
    ...(model.fixedAbilities ?? []),
    ...model.weaponGroups.flatMap((group) =>
      group.options.flatMap(({ name, text }) => (text ? [{ name, text }] : [])),
    ),
  ]),
]

export function findEffects(
  factions: readonly Faction[],
  /**
   * Other datasheets and abilities that a faction's players can use: Combat Patrol boxes, and characters they have
   * built.
   */
  beside: (factionId: string) => { units: readonly Datasheet[]; texts: readonly string[] },
  rows: HandWrittenRows,
): FoundEffects {
  const known = new Map<string, string>()
  const found = new Map<string, TextWithEffects>()
  const problems: string[] = []
  const untold = new Map<string, UnparsableText>()

  const keyOf = (text: string): string => {
    const key = textKey(text)
    const other = known.get(key)
    if (other !== undefined && other !== text)
      problems.push(`two texts have the key ${key}: ${text.slice(0, 60)}`)
    known.set(key, text)
    return key
  }

  const allWords: Vocabulary = new Set(
    factions.flatMap(({ id, units }) => [...units, ...beside(id).units].flatMap(wordsOf)),
  )

  /** Reads the effects of a text, or returns the earlier result for the same text. */
  function read(kind: RuleKind, place: string, text: string, own: readonly string[], all = own) {
    const id = `${kind}|${text}`
    const before = found.get(id)
    if (before) return before
    const row = rows.rowFor(kind, text)
    const reading = withPrintedKeywords(readingOf(text, kind, row, row ? all : own), allWords)
    const entry = { place, kind, text, reading, written: Boolean(row?.effects) }
    found.set(id, entry)
    if (row?.effects && (reading.unread.length || !(reading.effects.length || reading.support.length))) {
      problems.push(`${place}: the row isn't understood: ${reading.unread[0] ?? row.effects}`)
    }
    if (reading.unread.length && mentionsSimulatedValue(text))
      untold.set(id, { place, text, unread: reading.unread })
    return entry
  }

  function fileOf(faction: Faction): StoredEffects {
    const { id, armyRules = [], detachments = [] } = faction
    const more = beside(id)
    const units = [...faction.units, ...more.units]
    const weapons = weaponNamesInTexts(units)
    const file: StoredEffects = { abilities: {}, enhancements: {}, stratagems: {}, army: [], detachments: {} }
    const names = new Set(armyRules.map(({ name }) => name.toLowerCase()))

    const carriers = new Map<string, { place: string; units: Datasheet[] }>()
    for (const unit of units) {
      for (const { name, text } of abilityTexts(unit)) {
        if (!text || names.has(name.toLowerCase())) continue
        const entry = carriers.get(text) ?? { place: `${id} · ${unit.name}: ${name}`, units: [] }
        entry.units.push(unit)
        carriers.set(text, entry)
      }
    }
    for (const text of more.texts)
      if (!carriers.has(text)) carriers.set(text, { place: `${id} · built character`, units: [] })
    for (const [text, { place, units: of }] of carriers) {
      const { reading, written } = read('ability', place, text, weaponNamesInTexts(of), weapons)
      const facts = readShootingWaivers(text)
      const stored = storedAbility(reading, written)
      if (stored || facts) file.abilities[keyOf(text)] = { ...stored, ...(facts && { facts }) }
    }

    for (const detachment of detachments) {
      const of = `${id} · ${detachment.name}`
      for (const { name, text = '' } of [
        ...(detachment.enhancements ?? []),
        ...(detachment.upgrades ?? []),
      ]) {
        const { reading, written } = read('enhancement', `${of}: ${name}`, text, weapons)
        const stored = storedAbility(reading, written)
        if (stored) file.enhancements[keyOf(text)] = stored
      }
      for (const { name, effect } of detachment.stratagems ?? []) {
        const { reading } = read('stratagem', `${of}: ${name}`, effect, weapons)
        const stored = stratagemEffect(reading, effect)
        if (stored) file.stratagems[keyOf(effect)] = stored
      }
      const rules = (rulesOf(faction, detachment, factions) ?? []).flatMap(
        ({ name, description }): StoredRule[] => {
          const { reading } = read('detachment', `${of}: ${name}`, description, weapons)
          const effects = ruleEffects(reading, allWords)
          return effects.length ? [{ name, text: keyOf(description), effects }] : []
        },
      )
      if (rules.length) file.detachments[detachment.name] = rules
    }

    file.army = armyRules.flatMap(({ name, description }): StoredRule[] => {
      const { reading } = read('army', `${id} · army rule: ${name}`, description, weapons)
      const onCards = faction.units.some((unit) => carriesRuleAbility(unit.abilities, name))
      const effects = ruleEffects(reading, allWords).map((effect) =>
        // The effect applies to the units that the rule names, or else to those whose datasheet lists the rule.
        onCards && !effect.appliesTo ? { ...effect, onCards } : effect,
      )
      return effects.length ? [{ name, text: keyOf(description), effects }] : []
    })
    return file
  }

  const files = new Map(factions.map((faction) => [faction.id, fileOf(faction)]))
  const lines = [...found.values()].flatMap(linesOf)
  problems.push(...rows.unused().map((place) => `no text for the row of ${place}`))
  return { files, lines, told: [...found.values()], untold: [...untold.values()], problems }
}

/** Drops effects that change no number, such as [PRECISION]. */
const counted = (effects: FoundEffect[]): FoundEffect[] =>
  effects.flatMap((effect) => {
    const specs = effect.specs.filter(specMovesNumbers)
    return specs.length || effect.waivesFallBack || effect.waivesAdvance ? [{ ...effect, specs }] : []
  })

function readingOf(
  text: string,
  kind: RuleKind,
  row: Row | undefined,
  weapons: readonly string[],
): RulesTextEffects {
  if (row?.notSimulated) return { effects: [], support: [], unread: [] }
  if (typeof row?.effects === 'object') return { effects: row.effects, support: [], unread: [] }
  const { effects, support, unread } = readText(row?.effects ?? text, kind, weapons)
  return { effects: counted(effects), support: counted(support), unread }
}

function storedAbility({ effects, support }: RulesTextEffects, written: boolean): StoredAbility | undefined {
  if (!effects.length && !support.length) return undefined
  return {
    ...(effects.length && { own: effects }),
    ...(support.length && { lent: support }),
    ...(written && { written }),
  }
}

/** The rules of a detachment. Some are only stored with another faction that prints the same detachment. */
function rulesOf(faction: Faction, detachment: Detachment, factions: readonly Faction[]) {
  if (detachment.rules?.length) return detachment.rules
  const printer = factions.find(({ id }) => id === (detachment.offeredFrom ?? faction.codexLender))
  return printer?.detachments?.find(({ name }) => name === detachment.name)?.rules
}

// ---- The readable list of effects ----

const valueText = (value: unknown): string =>
  typeof value === 'object' ? JSON.stringify(value) : String(value)

const fieldsOf = (record: object, without: readonly string[]) =>
  Object.entries(record)
    .filter(([key]) => !without.includes(key))
    .map(([key, value]) => `${key} ${valueText(value)}`)
    .join(', ')

export interface TextWithEffects {
  place: string
  kind: RuleKind
  text: string
  reading: RulesTextEffects
  written: boolean
}

function linesOf({ place, kind, reading: { effects, support }, written }: TextWithEffects): string[] {
  const line = (effect: StoredEffect, lent: boolean) => {
    const mode =
      kind === 'stratagem'
        ? 'stratagem'
        : effect.auto
          ? 'always'
          : effect.onCharge
            ? 'after a charge'
            : effect.exclusiveKey
              ? 'choice'
              : 'switch'
    const terms = fieldsOf(effect, ['specs', 'auto', 'onCharge', 'exclusiveKey', 'choice'])
    const specs = effect.specs.map(
      (spec) =>
        `${spec.side} ${fieldsOf(spec, ['side', 'assumes'])}${spec.assumes.length ? ` if ${spec.assumes.join('; ')}` : ''}`,
    )
    return [
      `${place}${effect.choice ? ` (${effect.choice})` : ''}`,
      `${written ? 'by hand, ' : ''}${lent ? 'for others' : mode}`,
      ...(terms ? [terms] : []),
      specs.join(' + '),
    ].join(' · ')
  }
  return [...effects.map((effect) => line(effect, false)), ...support.map((effect) => line(effect, true))]
}
