import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { translatedGearPieces, WORDS_FOR_AND, WORDS_FOR_WITH } from '@/i18n/gearNames'
import { cleanWeaponName } from '@/i18n/naming'
import type { Lang } from '@/i18n/tr'
import type { CrucibleNode } from '@/w40k/data/crucible'
import { DISPOSITIONS } from '@/w40k/data/missions'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { crucibleArchetypes } from '@/w40k/lists/crucible/builds'
import { CRUCIBLE_MARK } from '@/w40k/lists/formats/crucibleIds'
import { namesWithin, wordsKey } from '../namesWithin'
import type { ParsedArmy, ParsedUnit, WeaponToken } from '../parsedArmy'
import type { LocalNames } from './readingRules'

/** Every name that a list may use for a unit's wargear. */
export function wargearNames(datasheet: Datasheet): string[] {
  const names = new Set<string>()
  const add = (name: string) => {
    const clean = cleanWeaponName(name)
    for (const form of [name, clean, clean.replace(/\s[–—-]\s.*$/s, '')]) if (form) names.add(form)
  }
  for (const weapon of datasheet.weapons) add(weapon.name)
  for (const model of datasheet.composition?.models ?? []) {
    for (const weapon of model.fixedWeapons) add(weapon.name)
    for (const { name } of model.fixedAbilities ?? []) add(name)
    for (const option of model.weaponGroups.flatMap((group) => group.options)) {
      add(option.name)
      for (const name of [...(option.weaponNames ?? []), ...(option.grantsAbility ?? [])]) add(name)
    }
  }
  return [...names]
}

const optionNames = (node: CrucibleNode): string[] => [node.name, ...node.children.flatMap(optionNames)]

/** For a character that the player built ("Crucible of Champions: …"): the names of its archetype and all options. */
function characterNames(
  tokens: readonly WeaponToken[],
  factions: readonly Faction[],
  names: LocalNames,
): string[] {
  const means = (text: string | undefined, english: string): boolean =>
    [english, names(english) ?? ''].some((name) => wordsKey(name) === wordsKey(text ?? ''))
  const label = CRUCIBLE_MARK.replace(/:\s*$/, '')
  const told = tokens.map(({ name }) => name.split(/\s*:\s+/)).find(([first]) => means(first, label))
  if (!told) return []
  for (const faction of factions) {
    const archetype = crucibleArchetypes(faction.id).find(({ name }) => means(told[1], name))
    if (archetype) return [label, ...optionNames(archetype)]
  }
  return []
}

/** English names by their normalised name in the list's language. */
type Names = ReadonlyMap<string, readonly string[]>

/** English names by their translation, unless both are the same. */
const namesBehind = (english: Iterable<string>, names: LocalNames): Names =>
  groupBy(new Set(english), (name) => {
    const local = wordsKey(names(name) ?? '')
    return local && local !== wordsKey(name) ? local : undefined
  })

/**
 * Names of all factions and units, by which the list's faction is found. Other names are looked up only for the units
 * in the list.
 */
export interface ListReverseIndex {
  names: LocalNames
  factions: Names
  units: Names
}

export const listReverseIndex = (factions: readonly Faction[], names: LocalNames): ListReverseIndex => ({
  names,
  factions: namesBehind(
    factions.map((faction) => faction.name),
    names,
  ),
  units: namesBehind(
    factions.flatMap((faction) => faction.units.map((unit) => unit.name)),
    names,
  ),
})

const indexes = new Map<string, ListReverseIndex>()

/**
 * Returns the index that translates the names of factions and units back to English. Cached by `key`, which names an
 * edition and a language.
 */
export function listReverseIndexFor(
  key: string,
  factions: readonly Faction[],
  names: LocalNames,
): ListReverseIndex {
  const index = indexes.get(key) ?? listReverseIndex(factions, names)
  indexes.set(key, index)
  return index
}

/** The English name for a key, or the preferred one if there are several. Undefined for a name that isn't indexed. */
export function englishNameForKey(
  names: Names,
  key: string,
  preferred?: ReadonlySet<string>,
): string | undefined {
  const found = names.get(key)
  return found?.find((name) => preferred?.has(name)) ?? found?.[0]
}

export const englishNameFor = (
  names: Names,
  local: string,
  preferred?: ReadonlySet<string>,
): string | undefined => englishNameForKey(names, wordsKey(local), preferred)

/** Names may have been split at their commas and at certain words, so up to three pieces are tried as one name. */
function inPieces<T>(
  pieces: readonly T[],
  textOf: (piece: T) => string,
  english: (text: string) => string | undefined,
  joints: readonly string[] = [', '],
): { pieces: T[]; name?: string }[] {
  const result: { pieces: T[]; name?: string }[] = []
  for (let at = 0; at < pieces.length; ) {
    const runs = [3, 2, 1].filter((length) => at + length <= pieces.length)
    const found = runs.flatMap((length) => {
      const run = pieces.slice(at, at + length)
      const name = joints.map((joint) => english(run.map(textOf).join(joint))).find(Boolean)
      return name === undefined ? [] : [{ pieces: run, name }]
    })[0] ?? { pieces: [pieces[at]!] }
    result.push(found)
    at += found.pieces.length
  }
  return result
}

const BETWEEN_PARTS = /\s*[(),:+]\s*|\s[–—|/-]\s/

/** Replaces the names in a line by the English ones. */
const partsBack = (line: string, english: (key: string) => string | undefined): string =>
  namesWithin(line, english).reduceRight(
    (text, { start, end, found }) => text.slice(0, start) + found + text.slice(end),
    line,
  )

const choiceNames = ({ keywordChoice }: Pick<Datasheet, 'keywordChoice'>): string[] =>
  keywordChoice ? [keywordChoice.name, ...keywordChoice.options] : []

/** Translates the game's names in a list to English. */
export function delocalizeArmy(
  army: ParsedArmy,
  factions: readonly Faction[],
  index: ListReverseIndex,
  language: Lang,
): ParsedArmy {
  const { names } = index
  const gearNames = (name: string) => names(name) ?? translatedGearPieces(name, names, language)
  const dispositions = namesBehind(DISPOSITIONS, names)
  // The official app writes the disposition in the header without a label.
  const bare = army.unlabelled?.find((name) => englishNameFor(dispositions, name))
  const disposition = army.disposition ?? bare
  const factionKeys = new Map(factions.map(({ name }) => [wordsKey(name), name]))
  const factionIn = (key: string) => englishNameForKey(index.factions, key) ?? factionKeys.get(key)
  const { factionName, factionCandidates = [] } = army
  const title = army.title ?? army.name ?? ''
  const named = [title, factionName ?? '', ...factionCandidates].flatMap((text) =>
    namesWithin(text, factionIn).map(({ found }) => found),
  )
  const own = factions.filter((faction) => named.includes(faction.name))
  const inPlay = own.length ? own : factions

  const rows = inPlay.flatMap((faction) => faction.detachments ?? [])
  const detachments = namesBehind(
    rows.map((row) => row.name),
    names,
  )
  const enhancements = namesBehind(
    rows.flatMap((row) => [...(row.enhancements ?? []), ...(row.upgrades ?? [])].map((item) => item.name)),
    names,
  )
  const musterRows = rows.map(({ musterKeyword }) => ({ keywordChoice: musterKeyword }))
  const ownUnits = new Set(inPlay.flatMap((faction) => faction.units.map((unit) => unit.name)))
  const sheetsNamed = groupBy(
    factions.flatMap((faction) => faction.units),
    (sheet) => wordsKey(sheet.name),
  )
  /**
   * Translates a unit's line, including the number and choices that players write around the name: "10 Jungz
   * (Kriegsherr)", "Orks (Kriegshorde)".
   */
  const lineBack = (line: string): string =>
    partsBack(
      line,
      (key) =>
        englishNameForKey(index.units, key, ownUnits) ??
        englishNameForKey(enhancements, key) ??
        englishNameForKey(detachments, key) ??
        englishNameForKey(index.factions, key),
    ).replace(new RegExp(` ${WORDS_FOR_WITH[language]} `, 'i'), ' with ')
  /** Translates a line of the header, but not the list's name: "Die Boys aus Hamburg". */
  const headBack = (line: string): string =>
    partsBack(line, (key) => englishNameForKey(detachments, key) ?? englishNameForKey(index.factions, key))
  const gearOf = memoize((sheets: readonly Datasheet[]) =>
    namesBehind(sheets.flatMap(wargearNames), gearNames),
  )
  let sheetsAbove: readonly Datasheet[] = []
  const unitBack = (unit: ParsedUnit): ParsedUnit => {
    const line = englishNameFor(index.units, unit.name, ownUnits) ?? lineBack(unit.name)
    const { enhancement, weapons, unsure } = unit
    const bare = enhancement?.replace(/\s*\([^()]*\)$/, '')
    const named =
      sheetsNamed.get(wordsKey(line)) ?? sheetsNamed.get(wordsKey(line.split(BETWEEN_PARTS, 1)[0]!))
    const sheets = named ?? (unsure ? sheetsAbove : [])
    sheetsAbove = sheets
    // A line that isn't a unit may be wargear without its bullet, so translate it as wargear of the unit above.
    const name =
      named || !sheets.length ? line : partsBack(line, (key) => englishNameForKey(gearOf(sheets), key))
    return {
      ...unit,
      name,
      ...(enhancement && {
        enhancement:
          englishNameFor(enhancements, enhancement) ??
          englishNameFor(enhancements, bare ?? '') ??
          enhancement,
      }),
      ...(weapons && {
        weapons: weaponsBack(
          weapons,
          namesBehind(
            [
              ...sheets.flatMap(wargearNames),
              ...[...sheets, ...musterRows].flatMap(choiceNames),
              ...characterNames(weapons, [...inPlay, ...factions], names),
              ...[...enhancements.values()].flat(),
            ],
            gearNames,
          ),
          // Translate unit names, too, since a unit may be listed below another one as if it were wargear.
          (line) => partsBack(line, (key) => englishNameForKey(index.units, key, ownUnits)),
        ),
      }),
    }
  }
  return {
    ...army,
    factionName: factionName && headBack(factionName),
    factionCandidates: army.factionCandidates?.map(headBack),
    detachments: inPieces(
      army.detachments,
      (name) => name,
      (name) => englishNameFor(detachments, name),
      [', ', ` ${WORDS_FOR_AND[language]} `],
    ).map(({ pieces, name }) => name ?? pieces[0]!),
    ...(army.unlabelled && {
      unlabelled: army.unlabelled.filter((name) => army.disposition || name !== bare).map(headBack),
    }),
    ...(title && { title: headBack(title) }),
    disposition: disposition && (englishNameFor(dispositions, disposition) ?? disposition),
    units: army.units.map(unitBack),
  }
}

function weaponsBack(
  tokens: readonly WeaponToken[],
  wargear: Names,
  unitBack: (line: string) => string,
): WeaponToken[] {
  const english = (text: string): string | undefined => {
    const whole = englishNameFor(wargear, text)
    if (whole !== undefined) return whole
    // Translate both parts of "Crucible of Champions: Noble" or "Squire: Lance".
    const [, label, value] = /^([^:]+):\s+(.+)$/.exec(text) ?? []
    const pair = label && value ? [englishNameFor(wargear, label), englishNameFor(wargear, value)] : []
    return pair.some(Boolean) ? `${pair[0] ?? label}: ${pair[1] ?? value}` : undefined
  }
  return inPieces(tokens, (token) => token.name, english).flatMap(({ pieces, name }) => {
    const first = pieces[0]!
    if (name !== undefined && pieces.length > 1) {
      const parts = name.split(',').flatMap((part) => part.trim() || [])
      return parts.map((part, at) => ({ ...(pieces[at] ?? first), name: part }))
    }
    // Try the name with its number: "2 Heavy Bolters" is an option of its own, besides "Heavy bolter".
    const counted = english(`${first.count} ${first.name}`)?.replace(/^\d+\s+/, '')
    return [{ ...first, name: counted ?? name ?? unitBack(first.name) }]
  })
}
