import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ModelProfile, WeaponProfile } from '../../../src/w40k/data/records.ts'
import { normalizedSpelling } from './names.ts'
import { ONE_PER_ARMY_REMARK, UPGRADE_SUFFIX } from './points.ts'
import { weaponKeyword } from './profiles.ts'
import { flag, list, optional, record, text, wholeNumber } from './shape.ts'

/** The datasheets, detachments and cards of a faction as they are printed today, in the notation of our own data. */
export interface PrintedFaction {
  name: string
  /** The book from which this faction also uses datasheets and detachments. */
  parent?: string
  /** Title of the faction's codex, if it has one in this edition. */
  codex?: string
  armyRules: PrintedRule[]
  detachments: PrintedDetachment[]
  sheets: PrintedSheet[]
}

export interface PrintedRule {
  name: string
  text: string
  /** Heading of a group of abilities on the card, of which only some are active at a time. */
  section?: string
}

export interface PrintedSheet {
  name: string
  keywords: string[]
  factionKeywords: string[]
  statlines: Omit<ModelProfile, 'base' | 'InvSv'>[]
  /** For example "4+" or "5+ against ranged attacks". */
  invulnerable?: string
  weapons: WeaponProfile[]
  /** Core and faction abilities have no text. */
  abilities: PrintedRule[]
  /** The fewest and the most models that the unit can have. */
  size: { min: number; max: number }
  /** Names of all items that the unit's models can carry. */
  wargear: string[]
  /** Base size of the unit's models. */
  base: string
  legends?: boolean
  /** Title of the codex that contains this datasheet, if the faction has no codex of its own. */
  codex?: string
  /**
   * For units that aren't in any catalogue: what the card says about their models and wargear, sentence by sentence.
   */
  kit?: PrintedKit
}

export interface PrintedKit {
  /** Abilities that a model's wargear gives to it. */
  gear: string[]
  /** "1-2 Nobs" */
  composition: string[]
  /** "Every Nob is equipped with: 1 Power Klaw; 1 Slugga." */
  loadout: string[]
  wargear: string[]
}

export interface PrintedStratagem {
  name: string
  cost: number
  type?: string
  turn: 'your' | 'opponent' | 'either'
  when: string
  target: string
  effect: string
  restrictions?: string
}

export interface PrintedDetachment {
  name: string
  rules: PrintedRule[]
  /** Set if a codex has the detachment: its rules and cards are complete, so those in the catalogues are ignored. */
  complete?: boolean
  enhancements: (PrintedRule & { points: number; upgrade: boolean; weapons: WeaponProfile[] })[]
  stratagems: PrintedStratagem[]
}

// ---- File format ----

const rule = record({ name: text, description: text })
const block = record({ type: text, title: optional(text), text: optional(text) })
const longRule = record({ name: text, rules: list(block) })

const weapons = list(
  record({
    abilities: list(rule),
    profiles: list(
      record({
        name: text,
        range: text,
        attacks: text,
        skill: text,
        strength: text,
        ap: text,
        damage: text,
        keywords: list(text),
      }),
    ),
  }),
)

const sheet = record({
  name: text,
  factions: list(text),
  keywords: list(text),
  stats: list(record({ name: text, m: text, t: text, sv: text, w: text, ld: text, oc: text })),
  rangedWeapons: weapons,
  meleeWeapons: weapons,
  abilities: record({
    core: list(record({ name: text })),
    faction: list(record({ name: text })),
    other: list(
      record({
        name: text,
        description: text,
        isAura: optional(flag),
        isPsychic: optional(flag),
        isPain: optional(flag),
        isBondsman: optional(flag),
      }),
    ),
    wargear: list(rule),
    special: list(rule),
    primarch: list(record({ name: text, abilities: list(rule) })),
    damaged: optional(record({ range: text, description: text })),
    invul: optional(record({ value: optional(text), info: optional(text) })),
  }),
  composition: list(text),
  baseSize: optional(text),
  transport: optional(text),
  wargearOptions: list(record({ options: list(record({ name: text })) })),
  loadout: optional(text),
  wargear: list(text),
  legends: optional(flag),
})

const faction = record({
  name: text,
  parent_name: optional(text),
  datasheets: list(sheet),
  rules: optional(
    record({
      army: list(longRule),
      detachment: list(record({ detachment: text, rules: list(longRule) })),
    }),
  ),
  detachments: list(record({ name: text })),
  enhancements: list(
    record({
      name: text,
      cost: text,
      description: text,
      detachment: text,
      rangedWeapons: weapons,
      meleeWeapons: weapons,
    }),
  ),
  stratagems: list(
    record({
      name: text,
      cost: wholeNumber,
      turn: text,
      type: optional(text),
      when: text,
      target: text,
      effect: text,
      restrictions: optional(text),
      detachment: text,
    }),
  ),
})

type RawSheet = ReturnType<typeof sheet>
type RawBlock = ReturnType<typeof block>

// ---- Conversion to the notation of our own texts ----

/** Puts keywords in capitals, removes the marks from terms, and starts list items with "• ". */
export const plainText = (marked: string): string =>
  marked
    .replace(/<k>(.*?)<\/k>/g, (_, keyword: string) => keyword.toUpperCase())
    .replace(/<li>/g, '\n• ')
    .replace(/<[^>]+>|\*+/g, '')
    .replace(/ *[■▪◦▫□•] */g, '\n• ')
    .replace(/[“”]/g, '"')
    .replace(/[–−]/g, '-')
    .split(/[\r\n]+/)
    .map(normalizedSpelling)
    .filter((line) => line && line !== '•')
    .join('\n')

/** A paragraph of background text, without rules. */
const FLAVOUR = /^\*[^*\n]+\*$/gm

/** Puts headings on lines of their own, and drops pictures. */
const blocksText = (blocks: RawBlock[]): string =>
  blocks
    .filter((each) => each.type !== 'image')
    .map(({ title = '', text = '' }) => plainText(`${title}\n${text.replace(FLAVOUR, '')}`))
    .join('\n')

const nameOf = (name: string): string => plainText(name).replace(/\n/g, ' ')

const titled = (words: string) => words.toLowerCase().replace(/(^|[\s-])([a-z])/g, (all) => all.toUpperCase())

/**
 * A weapon for both shooting and fighting is printed in both tables, with this suffix. The suffix is dropped unless the
 * weapon has several profiles.
 */
const BOTH_KINDS = / - (?:ranged|melee)$/i

/**
 * A Hunter profile can only be used against the targets named on its card, which the sources leave out. So far, these
 * have always been monsters and vehicles.
 */
const hunterKeywords = (profile: string): string[] =>
  / - hunter$/i.test(profile) ? ['Hunter: Monster/Vehicle'] : []

function weaponsOf(raw: Pick<RawSheet, 'rangedWeapons' | 'meleeWeapons'>): WeaponProfile[] {
  const rows = (kind: WeaponProfile['kind'], list: RawSheet['rangedWeapons']) =>
    list.flatMap(({ profiles }) =>
      profiles.map((profile) => ({
        name:
          profiles.length > 1 ? `➤ ${nameOf(profile.name)}` : nameOf(profile.name).replace(BOTH_KINDS, ''),
        kind,
        range: profile.range,
        a: profile.attacks,
        // Some cards print a skill although nobody rolls to hit.
        skill: profile.keywords.some((word) => /^torrent$/i.test(word)) ? 'N/A' : profile.skill,
        s: profile.strength,
        ap: profile.ap,
        d: profile.damage,
        keywords: [...profile.keywords.map(weaponKeyword), ...hunterKeywords(nameOf(profile.name))],
      })),
    )
  return [...rows('ranged', raw.rangedWeapons), ...rows('melee', raw.meleeWeapons)]
}

/** Matches footnotes below the list of models, which only apply to some of them. */
const FOOTNOTE = /^\* /

function abilitiesOf(raw: RawSheet): PrintedRule[] {
  const { abilities, transport, rangedWeapons, meleeWeapons, composition } = raw
  const { core, faction: army, other, wargear, special, primarch, damaged } = abilities
  const marks = (row: (typeof other)[number]) =>
    [
      row.isAura && 'Aura',
      row.isPsychic && !/\(Psychic\)$/.test(row.name) && 'Psychic',
      row.isPain && 'Pain',
      row.isBondsman && 'Bondsman',
    ].filter(Boolean)
  const rows = [
    // Leave out "Damaged 5", which only refers to the box that explains it.
    ...[...core.filter(({ name }) => !damaged || !/^Damaged \d+$/.test(name)), ...army].map(({ name }) => ({
      name,
      description: '',
    })),
    ...other.map((row) => {
      const [, limit = ''] = /( \([^)]*\))?$/.exec(row.name) ?? []
      const name = marks(row).length ? `${row.name.slice(0, row.name.length - limit.length)}` : row.name
      return {
        name: marks(row).length ? `${name} (${marks(row).join(', ')})${limit}` : name,
        description: row.description,
      }
    }),
    ...wargear,
    ...special,
    ...primarch.flatMap((group) => group.abilities.map((row) => ({ ...row, section: group.name }))),
    ...[...rangedWeapons, ...meleeWeapons].flatMap((weapon) => weapon.abilities),
    ...(damaged
      ? [{ name: `Damaged: ${titled(damaged.range.replace(':', ''))}`, description: damaged.description }]
      : []),
    ...(transport ? [{ name: 'Transport', description: transport }] : []),
    ...composition
      .filter((line) => FOOTNOTE.test(line))
      .map((description) => ({ name: 'Unit Composition', description })),
  ]
  return rows.map(ruleOf)
}

function ruleOf(row: { name: string; description: string; section?: string }): PrintedRule {
  const { name, description, section } = row
  const [, title = '', limit = ''] = LIMITED.exec(name) ?? []
  const text = plainText(description)
  const rule = limit
    ? { name: nameOf(title), text: `${sentence(limit)} ${text}` }
    : { name: nameOf(name), text }
  return section ? { ...rule, section } : rule
}

/** A limit on the use of an ability, which belongs in its text: "Ammo Runts (Once per battle, per unit)". */
const LIMITED = /^(.*) \(((?:once|first|psychic level|psyker level)\b[^)]*)\)$/i

const sentence = (words: string): string => `${words[0]!.toUpperCase()}${words.slice(1)}.`

const INVULNERABLE = /(\d\+)? ?against (?:ranged|melee) attacks/i

/** Returns "5+ against ranged attacks", for example, or "5+, and 4+ against ranged attacks" if there are two saves. */
function invulnerableOf({ value, info = '' }: { value?: string; info?: string } = {}): string | undefined {
  const [against, own] = INVULNERABLE.exec(normalizedSpelling(info)) ?? []
  // Saves of single models: "Gaius Silva: 5+".
  if (/[a-z]: \d\+/.test(info)) return normalizedSpelling(info).replace(/\*/g, '')
  const remark = against?.toLowerCase()
  if (!value || !remark) return value
  return own && own !== value ? `${value}, and ${remark}` : `${value} ${remark.replace(/^\d\+ /, '')}`
}

/**
 * The smallest and largest number of models in lines such as "1 Spanner and 4 Burna Boyz", "OR", "2 Spanners and 8
 * Burna Boyz".
 */
function sizeOf(lines: string[]): PrintedSheet['size'] {
  const sizes = [{ min: 0, max: 0 }]
  for (const line of lines.filter((each) => !/equipped with/.test(each))) {
    if (/^or$/i.test(line)) sizes.push({ min: 0, max: 0 })
    const size = sizes.at(-1)!
    for (const [, min, max] of line.matchAll(/(?:^\W*|, | and )(\d+)(?:-(\d+))? [A-Z]/g)) {
      size.min += Number(min)
      size.max += Number(max ?? min)
    }
  }
  return {
    min: Math.min(...sizes.map(({ min }) => min)) || 1,
    max: Math.max(...sizes.map(({ max }) => max)) || 1,
  }
}

function sheetOf(raw: RawSheet, withKit: boolean): PrintedSheet {
  const invulnerable = invulnerableOf(raw.abilities.invul)
  return {
    name: nameOf(raw.name),
    keywords: raw.keywords.map(nameOf),
    factionKeywords: raw.factions.map(nameOf),
    statlines: raw.stats.map(({ name, m, t, sv, w, ld, oc }) => ({
      label: nameOf(name),
      M: m,
      T: t,
      Sv: sv,
      W: w,
      Ld: ld,
      OC: oc,
    })),
    ...(invulnerable && { invulnerable }),
    weapons: weaponsOf(raw),
    abilities: abilitiesOf(raw),
    size: sizeOf(raw.composition.map(nameOf)),
    wargear: raw.wargearOptions.flatMap(({ options }) => options.map(({ name }) => nameOf(name))),
    base: raw.baseSize ?? '',
    ...(raw.legends && { legends: true }),
    ...(withKit && {
      kit: {
        gear: raw.abilities.wargear.map((row) => ruleOf(row).name),
        composition: raw.composition.map((line) => nameOf(line).replace(/ - EPIC HERO$/, '')),
        loadout: plainText(raw.loadout ?? '').split('\n'),
        wargear: raw.wargear.map(inOneLine).filter((line) => line !== 'None'),
      },
    }),
  }
}

/** Joins a list to its sentence: "… one of the following: ◦ 1 axe ◦ 1 spear". */
const inOneLine = (sentence: string): string =>
  plainText(sentence).replace(/:\n• /g, ': ').replace(/\n• /g, '; ').replace(/\n/g, ' ')

const TURNS: Record<string, PrintedStratagem['turn']> = {
  your: 'your',
  opponents: 'opponent',
  either: 'either',
}

export function printedFaction(
  value: unknown,
  at: string,
  isCodex = false,
  withKits = isCodex,
): PrintedFaction {
  const raw = faction(value, at)
  const of =
    (name: string) =>
    (item: { detachment: string }): boolean =>
      item.detachment === name
  return {
    name: nameOf(raw.name),
    ...(raw.parent_name && { parent: nameOf(raw.parent_name) }),
    armyRules: (raw.rules?.army ?? []).map(({ name, rules }) => ({
      name: nameOf(name),
      text: blocksText(rules),
    })),
    sheets: raw.datasheets.map((each) => sheetOf(each, withKits)),
    detachments: raw.detachments.map(({ name }) => ({
      name: nameOf(name),
      ...(isCodex && { complete: true }),
      rules: (raw.rules?.detachment ?? [])
        .filter(of(name))
        .flatMap(({ rules }) => rules)
        .map((row) => ({ name: nameOf(row.name), text: blocksText(row.rules) })),
      enhancements: raw.enhancements.filter(of(name)).map((card) => ({
        name: nameOf(card.name).replace(UPGRADE_SUFFIX, '').replace(ONE_PER_ARMY_REMARK, ''),
        text: plainText(card.description),
        points: Number(card.cost),
        upgrade: UPGRADE_SUFFIX.test(card.name),
        weapons: weaponsOf(card),
      })),
      stratagems: raw.stratagems.filter(of(name)).map((card) => ({
        name: nameOf(card.name),
        cost: card.cost,
        type: card.type || undefined,
        turn: TURNS[card.turn] ?? 'either',
        when: plainText(card.when),
        target: plainText(card.target),
        effect: plainText(card.effect),
        ...(card.restrictions && { restrictions: plainText(card.restrictions) }),
      })),
    })),
  }
}

// ---- The files ----

/** The file of each faction, by the faction's id. */
export const CARD_FILES: Record<string, string> = {
  'adepta-sororitas': 'adeptasororitas',
  'adeptus-custodes': 'adeptuscustodes',
  'adeptus-mechanicus': 'adeptusmechanicus',
  aeldari: 'aeldari',
  'astra-militarum': 'astramilitarum',
  'black-templars': 'blacktemplar',
  'blood-angels': 'bloodangels',
  'chaos-daemons': 'chaosdaemons',
  'chaos-knights': 'chaosknights',
  'chaos-space-marines': 'chaos_spacemarines',
  'dark-angels': 'darkangels',
  'death-guard': 'deathguard',
  deathwatch: 'deathwatch',
  drukhari: 'drukhari',
  'emperors-children': 'emperors_children',
  'genestealer-cults': 'gsc',
  'grey-knights': 'greyknights',
  'imperial-agents': 'agents',
  'imperial-knights': 'imperialknights',
  'leagues-of-votann': 'votann',
  necrons: 'necrons',
  orks: 'orks',
  'space-marines': 'space_marines',
  'space-wolves': 'spacewolves',
  'tau-empire': 'tau',
  'thousand-sons': 'thousandsons',
  'titan-legions': 'titan',
  tyranids: 'tyranids',
  'world-eaters': 'worldeaters',
}

/** Codexes whose title differs from the faction's name on its cards. */
const CODEX_TITLES: Record<string, string> = {
  aeldari: 'Codex: Aeldari',
  'black-templars': 'Codex: Space Marines',
  'blood-angels': 'Codex: Space Marines',
  'chaos-daemons': 'Codex: Chaos Daemons',
  'chaos-space-marines': 'Codex: Chaos Space Marines',
  'dark-angels': 'Codex: Space Marines',
  deathwatch: 'Codex: Space Marines',
  'imperial-agents': 'Codex: Imperial Agents',
  'space-marines': 'Codex: Space Marines',
  'space-wolves': 'Codex: Space Marines',
}

/** Codexes that also print units of another faction: the Deathwatch units of the Imperial Agents. */
const CODEX_OF_SOME_UNITS: Record<string, string> = { 'imperial-agents': 'Codex: Space Marines' }

const ADDED = /-additions\.json$/

const OLDER = ['11e-cards']

/**
 * Returns the folder with the cards: `name` itself, or a subfolder if `name` is a copy of the whole card collection.
 */
const folderIn = (dir: string, name: string): string =>
  [join(dir, name, '11th/gdc')].find(existsSync) ?? join(dir, name)

export const cardsFolderIn = (dir: string): string => folderIn(dir, '11e-cards')

/** Reads a JSON file, keeping only the English text if there are several languages. */
export const readEnglishJson = (file: string): unknown =>
  JSON.parse(readFileSync(file, 'utf8'), (_, value) => value?.en ?? value ?? undefined)

/**
 * Reads the cards of all factions, by faction id; a codex replaces older cards. `dir` is the folder with all sources.
 * `withKits` also reads the wargear on cards that aren't from a codex.
 */
export const readCards = (dir: string, withKits = false) =>
  readFolders(dir, [...OLDER, '11e-codex'], withKits)

/** Reads the cards of all factions as they were before the 11th edition's first codex. */
export const readOlderCards = (dir: string) => readFolders(dir, [...OLDER, '11e-before'])

function readFolders(dir: string, folders: readonly string[], withKits = false): Map<string, PrintedFaction> {
  const known = new Map(Object.entries(CARD_FILES).map(([id, file]) => [`${file}.json`, id]))
  const printed = new Map<string, PrintedFaction>()
  for (const name of folders) {
    const folder = folderIn(dir, name)
    for (const file of existsSync(folder) ? readdirSync(folder) : []) {
      const id = known.get(file.replace(ADDED, '.json'))
      if (!id) continue
      const isCodex = name.endsWith('codex')
      const book = printedFaction(readEnglishJson(join(folder, file)), file, isCodex, isCodex || withKits)
      const codex = isCodex ? (CODEX_TITLES[id] ?? `Codex: ${book.name}`) : undefined
      const lender = ADDED.test(file) ? CODEX_OF_SOME_UNITS[id] : undefined
      const sheets = book.sheets.map((sheet) => ({ ...sheet, ...(lender && { codex: lender }) }))
      if (ADDED.test(file)) printed.get(id)?.sheets.push(...sheets)
      else printed.set(id, { ...book, ...(codex && { codex }) })
    }
  }
  if (!printed.size) throw new Error(`no cards in ${dir}`)
  return printed
}

/** The books that a faction uses: its own, and any that it shares. */
export function printedBooksFor(id: string, printed: ReadonlyMap<string, PrintedFaction>): PrintedFaction[] {
  const own = printed.get(id)
  const parent = own?.parent && [...printed.values()].find(({ name }) => name === own.parent)
  return own ? [own, ...(parent ? [parent] : [])] : []
}
