// Reads the rules texts in `texts/`: our own wording, in files by faction and kind.
// - `# War Horde` names the owner of the texts that follow: a detachment or a datasheet.
// - `## Name; Other Name` begins a text for all rules with these names.
// - `@ Boyz; Nobz` limits the text to these owners, in place of the one in the heading.
// - `{"restrictedTo":["captain"]}` adds fields to the record.
// - The other lines are the text itself.
// - `{"omit":true}` in place of a text removes a record, since the text of another one covers it.
// A faction's own folder comes first, then its family's (`astartes`, `chaos`), then `all`.
import fs from 'node:fs'
import path from 'node:path'
import type {
  ArmyRule,
  DetachmentRule,
  Enhancement,
  RuleGrant,
  StatMod,
  Stratagem,
  UnitScope,
} from '@/w40k/data/records'
import type { Row } from './effects/rows'
import { CORE_ABILITY_PATTERN } from './source/names'

export type TextKind = 'ability' | 'army' | 'detachment' | 'enhancement'

/**
 * Fields that a rules text adds to its record in the game data, such as `restrictedTo`. They are read from the text's
 * sentences, or from JSON above it.
 */
export type RecordFieldsFromText = Partial<Omit<DetachmentRule, 'name' | 'description'>> &
  Partial<Omit<Enhancement, 'name' | 'text' | 'points'>> & {
    /** Set if the record isn't a rule of its own, so that the build leaves it out. */
    omit?: boolean
  } & Record<string, unknown>

export interface GameText {
  text: string
  fields: RecordFieldsFromText
}

export interface TextQuery {
  faction: string
  kind: TextKind
  /** The datasheet of an ability, or the detachment of a rule, an Enhancement or an Upgrade. */
  owner?: string
  name: string
}

export interface TextEntry {
  file: string
  line: number
  folder: string
  kind: TextKind | 'stratagem'
  names: string[]
  owners: string[]
  text: string
  json?: Record<string, unknown>
  /** A hand-written description of the rule for the simulator, if the simulator can't read the text itself. */
  row?: Row
  used: boolean
}

export interface RulesTexts {
  textFor(ask: TextQuery): GameText | undefined
  /** Finds the entry with a rule's text, without marking the entry as used: `unused` still lists it. */
  entryFor(place: {
    faction: string
    kind: TextEntry['kind']
    owner: string
    name: string
  }): TextEntry | undefined
  stratagemsFor(ask: { faction: string; detachment: string }): Stratagem[]
  /** Rules that the sources only have as part of another rule: entries marked `{"added":true}`. */
  addedRulesFor(ask: { faction: string; detachment: string }): DetachmentRule[]
  /**
   * The army rules of a faction: first its own, then those that it shares with related factions, such as all Space
   * Marine Chapters.
   */
  armyRulesFor(faction: string): ArmyRule[]
  /** Texts that nothing has asked for yet, as "file:line name". */
  unused(): string[]
  entries: TextEntry[]
}

const FILES: Record<string, TextEntry['kind']> = {
  'abilities.txt': 'ability',
  'crucible.txt': 'ability',
  'army.txt': 'army',
  'detachments.txt': 'detachment',
  'enhancements.txt': 'enhancement',
  'stratagems.txt': 'stratagem',
}

const FAMILIES: Record<string, string[]> = {
  astartes: ['space-marines', 'black-templars', 'blood-angels', 'dark-angels', 'deathwatch', 'space-wolves'],
  chaos: [
    'chaos-daemons',
    'chaos-knights',
    'chaos-space-marines',
    'death-guard',
    'emperors-children',
    'thousand-sons',
    'world-eaters',
  ],
}

export function familyOf(faction: string): string | undefined {
  return Object.keys(FAMILIES).find((family) => FAMILIES[family]?.includes(faction))
}

/** The folders in which a faction's texts are looked for, nearest first. */
export function textFolders(faction: string): string[] {
  const family = familyOf(faction)
  return family ? [faction, family, 'all'] : [faction, 'all']
}

/** Normalises a name, since sources differ in case, accents and punctuation. */
export function foldName(name: string): string {
  return name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/['’‘]/g, '')
    .replace(/[^a-z0-9+]+/g, ' ')
    .trim()
}

const listed = (line: string) =>
  line
    .split(';')
    .map((part) => part.trim())
    .filter(Boolean)

export function parseTexts(source: string, at: Pick<TextEntry, 'file' | 'folder' | 'kind'>): TextEntry[] {
  const entries: TextEntry[] = []
  let section: string[] = []
  let entry: TextEntry | undefined
  source.split(/\r?\n/).forEach((line, index) => {
    const heading = /^(##?) (.+)$/.exec(line)
    if (heading?.[1] === '#') {
      section = listed(heading[2]!)
      entry = undefined
    } else if (heading) {
      entry = { ...at, line: index + 1, names: listed(heading[2]!), owners: section, text: '', used: false }
      entries.push(entry)
    } else if (!entry) {
      if (line.trim()) throw new Error(`${at.file}:${index + 1}: a text before any "## Name"`)
    } else if (!entry.text && !line.trim()) {
      // Ignore blank lines before the text.
    } else if (line.startsWith('@ ') && !entry.text) {
      entry.owners = listed(line.slice(2))
    } else if (line.startsWith('{') && !entry.text) {
      try {
        const { effects, notSimulated, ...json } = JSON.parse(line)
        if (effects || notSimulated) entry.row = { effects, notSimulated }
        if (Object.keys(json).length) entry.json = { ...entry.json, ...json }
      } catch (error) {
        throw new Error(`${at.file}:${index + 1}: ${(error as Error).message}`)
      }
    } else {
      entry.text += `${line.trimEnd()}\n`
    }
  })
  for (const each of entries) each.text = each.text.trim()
  return entries
}

export function readRulesTexts(dir: string): RulesTexts {
  const entries: TextEntry[] = []
  for (const folder of fs.existsSync(dir) ? fs.readdirSync(dir).sort() : []) {
    for (const [name, kind] of Object.entries(FILES)) {
      const file = path.join(dir, folder, name)
      if (!fs.existsSync(file)) continue
      entries.push(...parseTexts(fs.readFileSync(file, 'utf8'), { file: `${folder}/${name}`, folder, kind }))
    }
  }
  return indexTexts(entries)
}

export function indexTexts(entries: TextEntry[]): RulesTexts {
  const index = new Map<string, TextEntry[]>()
  for (const entry of entries) {
    const keys =
      entry.kind === 'stratagem'
        ? entry.owners.map((owner) => `${entry.folder}|stratagem|${foldName(owner)}`)
        : entry.names.map((name) => `${entry.folder}|${entry.kind}|${foldName(name)}`)
    for (const key of keys) index.set(key, [...(index.get(key) ?? []), entry])
  }

  function find({ faction, kind, owner, name }: TextQuery): TextEntry | undefined {
    const found = textFolders(faction).flatMap(
      (folder) => index.get(`${folder}|${kind}|${foldName(name)}`) ?? [],
    )
    const wanted = foldName(owner ?? '')
    return (
      found.find((entry) => entry.owners.some((each) => foldName(each) === wanted)) ??
      found.find((entry) => !entry.owners.length)
    )
  }

  return {
    entries,
    entryFor({ faction, kind, owner, name }) {
      if (kind !== 'stratagem') return find({ faction, kind, owner, name })
      const found = textFolders(faction).flatMap(
        (folder) => index.get(`${folder}|stratagem|${foldName(owner)}`) ?? [],
      )
      return found.find((entry) => entry.names.some((each) => foldName(each) === foldName(name)))
    },
    textFor(ask) {
      const entry = find(ask)
      if (!entry) return undefined
      entry.used = true
      const read = ask.kind === 'enhancement' ? enhancementFields(entry.text) : {}
      const rule = ask.kind === 'detachment' ? ruleFields(entry.text, ask.faction) : {}
      return { text: entry.text, fields: { ...read, ...rule, ...entry.json } }
    },
    stratagemsFor({ faction, detachment }) {
      const found = new Map<string, Stratagem>()
      for (const folder of textFolders(faction)) {
        for (const entry of index.get(`${folder}|stratagem|${foldName(detachment)}`) ?? []) {
          const stratagem = readStratagem(entry, detachment, faction)
          entry.used = true
          if (!found.has(foldName(stratagem.name))) found.set(foldName(stratagem.name), stratagem)
        }
      }
      return [...found.values()]
    },
    addedRulesFor({ faction, detachment }) {
      const here = (entry: TextEntry) =>
        entry.kind === 'detachment' &&
        entry.json?.added === true &&
        textFolders(faction).includes(entry.folder) &&
        entry.owners.some((owner) => foldName(owner) === foldName(detachment))
      return entries.filter(here).map((entry) => {
        entry.used = true
        const { added: _, ...json } = entry.json!
        return { name: entry.names[0]!, description: entry.text, ...ruleFields(entry.text, faction), ...json }
      })
    },
    armyRulesFor(faction) {
      const folders = textFolders(faction)
      const rules = entries.filter((entry) => entry.kind === 'army' && folders.includes(entry.folder))
      rules.sort((a, b) => folders.indexOf(a.folder) - folders.indexOf(b.folder))
      return rules.map((entry) => {
        entry.used = true
        return { name: entry.names[0]!, description: entry.text, ...entry.json }
      })
    },
    unused: () =>
      entries
        .filter((entry) => !entry.used)
        .map((entry) => `${entry.file}:${entry.line} ${entry.names.join('; ')}`),
  }
}

// ---- Stratagems ----

const STRATAGEM_FIELDS = ['cost', 'type', 'turn', 'when', 'target', 'effect', 'restrictions']

export function readStratagem(entry: TextEntry, detachment: string, faction: string): Stratagem {
  const fields: Record<string, string> = {}
  let last = ''
  for (const line of entry.text.split('\n')) {
    const start = /^([a-z]+): ?(.*)$/.exec(line)
    if (start && STRATAGEM_FIELDS.includes(start[1]!)) {
      last = start[1]!
      fields[last] = start[2]!
    } else if (last) fields[last] += `\n${line}`
  }
  const where = `${entry.file}:${entry.line}`
  for (const name of ['cost', 'when', 'target', 'effect'])
    if (!fields[name]?.trim()) throw new Error(`${where}: a stratagem without "${name}:"`)
  if (!/^(your|opponent|either)?$/.test(fields.turn ?? '')) throw new Error(`${where}: turn "${fields.turn}"`)
  if (!/^\d+$/.test(fields.cost!)) throw new Error(`${where}: cost "${fields.cost}"`)
  const scope = targetScope(fields.target!, faction)
  const alongside = alongsideScope(fields.target!, faction)
  return {
    name: entry.names[0]!,
    cost: Number(fields.cost),
    category: fields.type?.trim() || detachment,
    ...(fields.turn && { turn: fields.turn as Stratagem['turn'] }),
    when: fields.when!.trim(),
    target: fields.target!.trim(),
    effect: fields.effect!.trim(),
    ...(fields.restrictions?.trim() && { restrictions: fields.restrictions.trim() }),
    ...(scope && { appliesTo: scope }),
    ...(alongside && { alongside }),
    ...entry.json,
  }
}

// ---- Reading affected units, bonuses and restrictions from sentences ----

/**
 * Matches faction keywords, to remove them from phrases such as "ORKS INFANTRY": a unit's own keywords don't include
 * them.
 */
const FACTION_WORDS =
  /\b(ADEPTA SORORITAS|ADEPTUS CUSTODES|ADEPTUS MECHANICUS|ADEPTUS ASTARTES|ASTRA MILITARUM|BLACK TEMPLARS|BLOOD ANGELS|DARK ANGELS|DEATHWATCH|SPACE WOLVES|ULTRAMARINES|IMPERIAL FISTS|CRIMSON FISTS|IRON HANDS|RAVEN GUARD|SALAMANDERS|WHITE SCARS|GREY KNIGHTS|IMPERIAL KNIGHTS|AGENTS OF THE IMPERIUM|AELDARI|ASURYANI|DRUKHARI|YNNARI|HARLEQUINS|CHAOS KNIGHTS|HERETIC ASTARTES|LEGIONES DAEMONICA|DEATH GUARD|EMPEROR'S CHILDREN|THOUSAND SONS|WORLD EATERS|GENESTEALER CULTS|LEAGUES OF VOTANN|NECRONS|ORKS|T'AU EMPIRE|TYRANIDS|IMPERIUM|CHAOS)\b/g

/**
 * Faction keywords that only some of a faction's units have, such as HARLEQUINS in an Aeldari army. They tell its units
 * apart.
 */
const ALSO_UNIT_WORDS: Record<string, RegExp> = {
  'imperial-agents': /^(DEATHWATCH|GREY KNIGHTS|ADEPTA SORORITAS)$/,
  aeldari: /^(HARLEQUINS|YNNARI)$/,
  'blood-angels': /^BLOOD ANGELS$/,
  'space-wolves': /^SPACE WOLVES$/,
}

export const keywordDistinguishesUnits = (keyword: string, faction: string): boolean =>
  ALSO_UNIT_WORDS[faction]?.test(keyword.toUpperCase()) ?? false

const titled = (words: string) =>
  words
    .toLowerCase()
    .replace(/(^|[\s-])([a-z])/g, (_, before: string, letter: string) => before + letter.toUpperCase())

/**
 * Turns a phrase such as "INFANTRY/MOUNTED" or "ORKS VEHICLE or WALKER" into a scope. Undefined if it only names a
 * faction.
 */
export function phraseScope(phrase: string, faction: string, excluded = ''): UnitScope | undefined {
  const own = ALSO_UNIT_WORDS[faction]
  const words = (part: string) =>
    part
      .replace(FACTION_WORDS, (word) => (own?.test(word) ? word : ''))
      .replace(/\s+/g, ' ')
      .trim()
  const sides = phrase.split(/\s*\/\s*|,? or |, /).map(words)
  const excludeKeywords = (excluded.match(/[A-Z][A-Z'-]+(?: [A-Z][A-Z'-]+)*/g) ?? []).map(titled)
  if (sides.some((side) => !side)) return excludeKeywords.length ? { excludeKeywords } : undefined
  return { keywords: sides.map(titled), ...(excludeKeywords.length && { excludeKeywords }) }
}

/** The friendly units that a detachment rule affects. Undefined if it doesn't name them all by keyword. */
function ruleScope(text: string, faction: string): UnitScope | undefined {
  const named = [
    ...text.matchAll(/\b[Ff]riendly ([A-Z][A-Z'/ -]*?) (?:units?|models?)\b( \(excluding [^)]*\))?/g),
  ]
  const every = text.match(/\bfriendly\b/gi)?.length ?? 0
  if (!named.length || named.length < every) return undefined
  const scopes = named.map((match) => phraseScope(match[1]!, faction, match[2]))
  if (scopes.some((scope) => !scope?.keywords || scope.excludeKeywords)) {
    return scopes.length === 1 ? scopes[0] : undefined
  }
  return { keywords: [...new Set(scopes.flatMap((scope) => scope?.keywords ?? []))] }
}

/**
 * The rule's scope, and the core abilities that it gives. Abilities are only read if the text is about one kind of
 * unit.
 */
function ruleFields(text: string, faction: string): RecordFieldsFromText {
  const appliesTo = ruleScope(text, faction)
  const subjects = new Set(
    [...text.matchAll(/\bfriendly ([A-Z][A-Z'/ -]*) units?\b/gi)].map((match) => match[1]),
  )
  const given = /(?:^|\. |\n)Friendly [A-Z][A-Z'/ -]* units have the ([^.]+?) abilit(?:y|ies)\./.exec(
    text,
  )?.[1]
  const names = given?.split(' and ') ?? []
  const grants = names.filter((name) => CORE.test(name)).map((name) => ({ name, description: '' }))
  return { ...(appliesTo && { appliesTo }), ...(subjects.size === 1 && grants.length && { grants }) }
}

/** The scope of a stratagem's main target: "One ORKS INFANTRY unit from your army …", "That VEHICLE unit." */
function targetScope(target: string, faction: string): UnitScope | undefined {
  const main =
    /^(?:One|That) (?:friendly )?([A-Z][A-Z'/, -]*(?: or [A-Z][A-Z'/ -]*)*) (?:unit|model)s?( \(excluding [^)]*\))?/.exec(
      target,
    )
  const scope = main && phraseScope(main[1]!, faction, main[2])
  const isPassenger = /\b(?:disembarked|inside)\b.* TRANSPORT\b/.test(target)
  return scope ?? (isPassenger ? { excludeKeywords: ['Transport'] } : undefined)
}

/** The scope of further units that take part: "…, plus up to two friendly WAR DOG units". */
function alongsideScope(target: string, faction: string): UnitScope | undefined {
  const other =
    /\bplus (?:one|one or more|up to two) friendly ([A-Z][A-Z'/ -]*[A-Z])\b(?: units?| models?)?( \(excluding [^)]*\))?/.exec(
      target,
    )
  return other ? (phraseScope(other[1]!, faction, other[2]) ?? {}) : undefined
}

const CHARACTERISTICS: Record<string, keyof NonNullable<StatMod['statDelta']>> = {
  Move: 'M',
  Toughness: 'T',
  Save: 'Sv',
  Wounds: 'W',
  Leadership: 'Ld',
  'Objective Control': 'OC',
}

const BEARER = "(the equipped model|models in the equipped model's unit|this unit|models in this unit)"
const isWholeUnit = (who: string) => who !== 'the equipped model'

function statMod(sentence: string): StatMod | undefined {
  const leading = /^While the equipped model leads a unit, (.+)$/.exec(sentence)
  const rest = leading
    ? leading[1]!.replace(/(models in|made by) that unit/, "$1 the equipped model's unit")
    : sentence
  const reach = (who: string) => ({
    ...(isWholeUnit(who) && { unitWide: true }),
    ...(leading && { whenLeading: true }),
  })
  const add = new RegExp(`^add (\\d+)"? to the ([A-Za-z ]+) characteristics? of ${BEARER}\\.$`, 'i').exec(
    rest,
  )
  const better = new RegExp(
    `^improve the ([A-Za-z ]+) characteristics? of ${BEARER} by (\\d+)"?\\.$`,
    'i',
  ).exec(rest)
  const names = (add?.[2] ?? better?.[1])?.split(' and ')
  const by = Number(add?.[1] ?? better?.[3])
  const who = add?.[3] ?? better?.[2]
  if (names && who && names.every((name) => CHARACTERISTICS[name])) {
    const steps = names.map((name) => [CHARACTERISTICS[name], /Save|Leadership/.test(name) ? -by : by])
    return { statDelta: Object.fromEntries(steps), ...reach(who) }
  }
  // Read "the equipped model's melee weapons have +1 S" like "melee attacks made by the equipped model have +1 S".
  const made = rest.replace(
    /^the equipped model's (ranged|melee) weapons have/i,
    '$1 attacks made by the equipped model have',
  )
  const attacks =
    /^(?:(ranged|melee) )?attacks made by (the equipped model|(?:([A-Z' -]+) models in )?the equipped model's unit|this unit) have ((?:\+\d+ (?:A|S|AP|D|to Hit rolls)(?:, | and )?)+)\.$/i.exec(
      made,
    )
  if (!attacks) return undefined
  const [, sort, bearer = '', keyword, gains = ''] = attacks
  const deltas = [...gains.matchAll(/\+(\d+) (AP|A|S|D|to Hit rolls)\b/g)].map(([, n, key]) => [
    key === 'to Hit rolls' ? 'skill' : key!.toLowerCase(),
    key === 'AP' || key === 'to Hit rolls' ? -Number(n) : Number(n),
  ])
  const kind = sort?.toLowerCase() as 'ranged' | 'melee' | undefined
  return {
    weaponDelta: Object.fromEntries(deltas),
    ...(kind && { weaponScope: { kind } }),
    ...(keyword && { unitScope: { keywords: [titled(keyword)] } }),
    ...reach(bearer),
  }
}

const CORE = new RegExp(`^${CORE_ABILITY_PATTERN}$`)

function grantsOf(sentence: string): RuleGrant[] {
  const save = /^A (\d\+) invulnerable save protects the equipped model\.$/.exec(sentence)
  if (save) return [{ name: `Invulnerable Save ${save[1]}`, description: '' }]
  const core =
    /^(?:The equipped model has|Models in the equipped model's unit have|This unit has)(?: the)? ([^.]+?)(?: abilit(?:y|ies))?\.$/.exec(
      sentence,
    )
  const names = core ? core[1]!.split(' and ') : []
  return names.every((name) => CORE.test(name)) ? names.map((name) => ({ name, description: '' })) : []
}

/** Who may take a card: "CAPTAIN/LIEUTENANT model only (excluding GRAVIS models).", "… with a Storm Shield only." */
function restriction(sentence: string): Pick<Enhancement, 'restrictedTo' | 'onUnit'> {
  const form = /^([A-Z0-9'/ -]+?) (model|unit)(?: with an? (.+?))? only(?: \(excluding (.+?)\))?\.$/.exec(
    sentence,
  )
  if (!form) return {}
  const plain = (words: string) =>
    words
      .toLowerCase()
      .replace(/[^a-z0-9/ ]+/g, ' ')
      .replace(/\s+/g, ' ')
      .trim()
  const vetoes = (form[4] ?? '')
    .replace(/\b(?:models?|units?)\b/g, '')
    .split(/,|\/|\bor\b|\band\b/)
    .map((part) => plain(part).replaceAll(' ', '_'))
    .filter(Boolean)
    .map((part) => ` -${part}`)
  // In "CAPTAIN/LIEUTENANT model with a Storm Shield only (excluding GRAVIS models)", the item and the exclusion apply
  // to both alternatives, so repeat them for each.
  const clause = plain(form[1]!)
    .split('/')
    .map((side) => `${side.trim()}${form[3] ? ` +${plain(form[3])}` : ''}${vetoes.join('')}`)
    .join('/')
  return { restrictedTo: [clause], ...(form[2] === 'unit' && { onUnit: true }) }
}

function enhancementFields(text: string): RecordFieldsFromText {
  const sentences = text.split(/(?<=\.)\s+/)
  const grants = sentences.flatMap(grantsOf)
  const statMods = sentences.map(statMod).filter((mod) => mod !== undefined)
  return {
    ...restriction(sentences[0] ?? ''),
    ...(grants.length && { grants }),
    ...(statMods.length && { statMods }),
  }
}
