/*
 * Converts the source catalogues into option trees with lasting keys, adds texts to them and
 * checks the result. The trees come either from convertCrucibles, which reads the sources, or from
 * readCrucibles, which loads what an earlier write saved. joinCrucibleTexts turns them into packed
 * books, and checkCrucibles unpacks those to look for problems such as conditions about unknown
 * options. Nodes are kept in a flat list and refer to each other by index, so a list can't be
 * reordered without changing its indices. New keys stay in memory until write is called.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CrucibleCondition, CrucibleNode, CrucibleProfile } from '@/w40k/data/crucible'
import { packedDataFile } from '@/w40k/data/packedFactions'
import type { Faction } from '@/w40k/data/records'
import { type PackedCrucibleBook, type PackedCrucibleNode, unpackBook } from '@/w40k/lists/crucible/books'
import { CrucibleCharacter } from '@/w40k/lists/crucible/character'
import { evaluate } from '@/w40k/lists/crucible/evaluate'
import type { CrucibleGroupView } from '@/w40k/lists/crucible/groupView'
import { resolveCrucibleLeader } from '@/w40k/lists/crucible/leader'
import type { PickMap } from '@/w40k/lists/records'
import { specialismText } from './crucibleWords'
import { type CrucibleFacts, convertCrucible, type NodeKeyOf } from './source/crucible'
import { CATALOGUES, type DatasheetSources } from './source/factions'
import { CORE_RULES_PATTERN, slug } from './source/names'
import type { RulesTexts } from './texts'

// Converts the option trees of build-your-own characters from the sources for the app.

// ---- Keys ----

/**
 * Every key ever assigned to an option, with its id in the source. Saved lists contain these keys, so none may change.
 */
const keysFile = join(import.meta.dirname, 'crucibleKeys.txt')

/**
 * Looks keys up by book and source id, so an option that is renamed in the source keeps the key it
 * was first given.
 */
function keptKeys(): { keyOf: NodeKeyOf; write: () => void } {
  const given = new Map<string, string>()
  const taken = new Set<string>()
  const keep = (book: string, id: string, key: string) => {
    given.set(`${book} ${id}`, key)
    taken.add(`${book} ${key}`)
  }
  const lines = existsSync(keysFile) ? readFileSync(keysFile, 'utf8').split('\n').filter(Boolean) : []
  // A row is "book key id" with single spaces between, so none of the three may contain a space.
  for (const [book, key, id] of lines.map((line) => line.split(' '))) keep(book!, id!, key!)
  return {
    keyOf(book, id, name) {
      const known = given.get(`${book} ${id}`)
      if (known) return known
      let key = slug(name)
      // Keys are unique within a book. If "axe" and "axe-2" are taken, the next new option with
      // the slug "axe" gets "axe-3".
      for (let copy = 2; taken.has(`${book} ${key}`); copy++) key = `${slug(name)}-${copy}`
      keep(book, id, key)
      return key
    },
    write() {
      // Puts the key between book and id: "orks 1a" with the key "axe" becomes "orks axe 1a".
      // Sorting makes the file independent of the order in which options were converted.
      const rows = [...given].map(([place, key]) => place.replace(' ', ` ${key} `))
      writeFileSync(keysFile, `${rows.sort().join('\n')}\n`)
    },
  }
}

// ---- Option trees in facts/crucible ----

/** The option trees of one faction. `archetypes` and all children are indices into `nodes`. */
interface BookFacts {
  id: string
  archetypes: number[]
  nodes: PackedCrucibleNode[]
}

const factsDir = join(import.meta.dirname, 'facts/crucible')

function packTrees(id: string, archetypes: CrucibleFacts[]): BookFacts {
  const places = new Map<string, number>()
  const place = ({ children, ...node }: CrucibleFacts): number => {
    // Children are placed while their parent's text is being made, so a child's index is lower
    // than its parent's. Equal subtrees give equal texts and share one entry.
    const text = JSON.stringify({ ...node, ...(children && { children: children.map(place) }) })
    // A new text gets the current size as its index: 0 for the first, 1 for the next. A Map keeps
    // insertion order, and setting a known text again doesn't move it, so the list made from its
    // keys matches these indices.
    const known = places.get(text) ?? places.size
    places.set(text, known)
    return known
  }
  const roots = archetypes.map(place)
  return { id, archetypes: roots, nodes: [...places.keys()].map((text) => JSON.parse(text)) }
}

export interface CrucibleSources {
  books: BookFacts[]
  problems: string[]
  /**
   * Writes the option trees to `facts/crucible`, and the keys of their options to `crucibleKeys.txt`. Call it only once
   * all data has passed the checks.
   */
  write: () => void
}

export function convertCrucibles(sources: DatasheetSources): CrucibleSources {
  const keys = keptKeys()
  const problems: string[] = []
  const books = Object.keys(CATALOGUES).flatMap((id) => {
    const converted = convertCrucible(id, sources, keys.keyOf)
    problems.push(...converted.problems.map((problem) => `${id}: ${problem}`))
    // A faction without archetypes gets no book, but its problems have already been recorded.
    return converted.archetypes.length ? packTrees(id, converted.archetypes) : []
  })
  const write = () => {
    mkdirSync(factsDir, { recursive: true })
    for (const { id, archetypes, nodes } of books) {
      // Gives each node a line of its own: node 0 is on the second line of the file, node 1 on the
      // third.
      const lines = nodes.map((node) => JSON.stringify(node)).join(',\n')
      writeFileSync(
        join(factsDir, `${id}.json`),
        `{"archetypes":${JSON.stringify(archetypes)},"nodes":[\n${lines}\n]}\n`,
      )
    }
    keys.write()
  }
  return { books, problems, write }
}

export const readCrucibles = (): CrucibleSources => ({
  books: readdirSync(factsDir).map((file) => ({
    id: file.replace('.json', ''),
    ...JSON.parse(readFileSync(join(factsDir, file), 'utf8')),
  })),
  problems: [],
  write: () => {},
})

// ---- Texts ----

/** The heading above the texts for build-your-own characters, in the `crucible.txt` files. */
const OWNER = 'Crucible of Champions'

export interface CrucibleData {
  books: Map<string, PackedCrucibleBook>
  /** Abilities without a text, by faction. */
  untold: Map<string, string[]>
}

export function joinCrucibleTexts({ books }: CrucibleSources, texts: RulesTexts): CrucibleData {
  const untold = new Map<string, string[]>()
  const joined = books.map(({ id: faction, archetypes, nodes }): [string, PackedCrucibleBook] => {
    const missing = new Set<string>()
    const told: Record<string, string> = {}
    const rules: Record<string, string | null> = {}
    const textFor = (name: string) => texts.textFor({ faction, kind: 'ability', owner: OWNER, name })
    // Stores a profile's text under its key and decides whether the profile stays. A text marked
    // `omit` removes an ability without reporting it as missing. An ability named like its option
    // isn't reported either if the option also changes the character. A leaderNote without a text
    // is cleared, since checkCrucibles reports keys that lead to no text.
    const withText = (profile: CrucibleProfile, node: PackedCrucibleNode): CrucibleProfile[] => {
      const { text: key, leaderNote } = profile
      if (!key && !leaderNote) return [profile]
      const found = textFor(leaderNote ? `${node.name}: Leader` : profile.name)
      if (found && !found.fields.omit) told[(key ?? leaderNote)!] = found.text
      else if (!found && !(profile.name === node.name && changesTheCharacter(node))) missing.add(profile.name)
      // Leave out abilities without a text. Leader stays, since it has a list of units.
      return found && !found.fields.omit
        ? [profile]
        : leaderNote
          ? [{ ...profile, leaderNote: undefined }]
          : []
    }
    const full = nodes.map((node): PackedCrucibleNode => {
      for (const rule of node.rules ?? []) {
        // Modifiers of the name yield further names for a rule: "Feel No Pain" with the value "5+"
        // gives "Feel No Pain 5+". The bare name is then only a beginning and gets no text.
        const added = (rule.modifiers ?? []).filter(({ field }) => field === 'name')
        const names = [rule.name, ...added.map(({ value, join = ' ' }) => rule.name + join + value)]
        for (const name of names)
          rules[name] = ruleText(name, names.length > 1 && name === rule.name, textFor)
      }
      const profiles = node.profiles?.flatMap((profile) => withText(profile, node))
      // Copying the node leaves the source trees unchanged, so their `write` still saves them
      // without anything added here.
      return { ...node, ...(profiles && { profiles }) }
    })
    const book: PackedCrucibleBook = { archetypes, nodes: full, rules, texts: told }
    // All descriptions are made before the loop adds the first, so none is built from another.
    // They quote abilities from `told`, which therefore has to be filled by now.
    for (const [place, text] of specialismTexts(book)) {
      const node = full[place]!
      // The index keeps the texts of two nodes with the same key apart.
      const key = `${node.key}/${place}`
      told[key] = text
      node.profiles = [
        { type: 'Abilities', name: node.name, hidden: true, text: key },
        ...(node.profiles ?? []),
      ]
    }
    untold.set(faction, [...missing])
    return [faction, book]
  })
  return { books: new Map(joined), untold }
}

/**
 * Descriptions of specialisms, by index into the list of nodes. Players read them when choosing one; datasheets don't
 * repeat them.
 */
function specialismTexts(book: PackedCrucibleBook): Map<number, string> {
  const found = new Map<number, string>()
  // Passing every index as an archetype makes a position in `every` equal to the index of the node
  // in the book.
  const { archetypes: every, texts } = unpackBook({ ...book, archetypes: [...book.nodes.keys()] })
  for (const root of book.archetypes.map((place) => every[place]!)) {
    const visit = (node: CrucibleNode) => {
      if (node.kind === 'group') return node.children.forEach(visit)
      const text = specialismText(node, root, texts)
      // indexOf compares by identity, so this depends on an unpacked child being the same object
      // as its entry in `every`.
      if (text) found.set(every.indexOf(node), text)
    }
    // Groups nested in a matching group are searched too, whatever their names, but the children
    // of an option are not.
    root.children.filter(({ kind, name }) => kind === 'group' && /special/i.test(name)).forEach(visit)
  }
  return found
}

/** Weapon abilities, which an option lists only to explain a weapon. */
const WEAPON_ABILITIES =
  /^(?:lethal hits|sustained hits|devastating wounds|anti|precision|hazardous|pistol|rapid fire|ignores cover|lance)$/i

function ruleText(
  name: string,
  unfinished: boolean,
  textFor: (name: string) => { text: string } | undefined,
): string | null {
  // These names get null without a lookup. Core rules skip the lookup as well, so only the
  // remaining names can get a text of their own.
  if (unfinished || WEAPON_ABILITIES.test(name) || name === 'Leader' || name === 'Crucible') return null
  return CORE_RULES_PATTERN.test(name) ? '' : (textFor(name)?.text ?? '')
}

/**
 * Tells whether an option does something besides an ability's text: a rule, a leader or save
 * profile, or a change to keywords or characteristics. A change of price alone doesn't count.
 */
const changesTheCharacter = ({ modifiers = [], rules, profiles = [] }: PackedCrucibleNode): boolean =>
  Boolean(rules?.length) ||
  profiles.some(({ name }) => /^(?:Leader|Invulnerable Save)/.test(name)) ||
  modifiers.some(({ field }) => field === 'category' || field.startsWith('char:'))

/** The option trees in the app's data, by faction. */
export function builtinCrucibles(): Map<string, PackedCrucibleBook> {
  // The first part lists the ids, and the other parts are the books in the same order. If there
  // are no parts, the default leads to an empty map.
  const [ids = '[]', ...books] = packedDataFile('crucible')
  return new Map((JSON.parse(ids) as string[]).map((id, place) => [id, JSON.parse(books[place]!)]))
}

// ---- Checks of the option trees ----

/** The first legal build found by taking the cheapest options. */
export function cheapestLegalBuild(root: CrucibleNode, picks: PickMap = {}, depth = 8): PickMap | undefined {
  const character = new CrucibleCharacter(root, picks)
  const { errors, groups, models } = evaluate(character)
  if (!errors.length) return picks
  // Nested groups are listed before the group that holds them, so the innermost lacking group is
  // filled first.
  const every = (views: CrucibleGroupView[]): CrucibleGroupView[] =>
    views.flatMap((view) => [...every(view.groups), view])
  const lacking = every([...groups, ...models.flatMap((model) => model.groups)]).find(
    ({ count, min }) => count < min,
  )
  // If errors remain although every group has its minimum, this search has nothing to add and
  // gives up on the branch. The default depth allows eight added picks.
  if (!lacking || !depth) return undefined
  const offers = every([lacking])
    .flatMap(({ options }) => options)
    .filter(({ visible, count, max }) => visible && count < max)
    .sort((a, b) => character.ptsOf(a.node) - character.ptsOf(b.node))
  // Each call adds one pick and continues from there. With offers at 5 and 10 points, the second
  // is only tried if the first leads to no legal build, so the result need not have the lowest
  // total.
  for (const { node, count } of offers) {
    const build = cheapestLegalBuild(root, { ...picks, [node.key]: count + 1 }, depth - 1)
    if (build) return build
  }
  return undefined
}

/**
 * Returns names that conditions, scopes and repeat counts refer to but that are neither the key
 * nor the ref of any node in the tree.
 */
function danglingNames(root: CrucibleNode): string[] {
  const { order } = new CrucibleCharacter(root, {})
  const known = new Set(order.flatMap(({ key, ref }) => [key, ref]))
  const asked = new Set<string>()
  const readSpec = ({ scope, node }: { scope?: string; node?: string }) => {
    // The scope "node:abc" refers to "abc". Scopes of another form are not checked.
    if (scope?.startsWith('node:')) asked.add(scope.slice('node:'.length))
    if (node) asked.add(node)
  }
  const read = (condition: CrucibleCondition | undefined): void => {
    if (typeof condition !== 'object') return
    // `any` is a list of conditions only if it is an array; otherwise the condition goes on to the
    // tests below.
    if ('all' in condition) condition.all.forEach(read)
    else if ('any' in condition && Array.isArray(condition.any)) condition.any.forEach(read)
    else if ('count' in condition) condition.count.forEach(read)
    else if (!('detachment' in condition)) readSpec(condition as { scope?: string; node?: string })
  }
  for (const { modifiers, profiles, rules } of order) {
    for (const modifier of [
      modifiers,
      ...[...profiles, ...rules].map((item) => item.modifiers ?? []),
    ].flat()) {
      read(modifier.when)
      readSpec(modifier)
      for (const { count } of modifier.repeats ?? []) readSpec(count)
    }
  }
  return [...asked].filter((name) => !known.has(name))
}

/**
 * Fields that a modifier may change. "char:Unit:T" is accepted, while "char:Unit:X" is reported by
 * checkCrucibles.
 */
const FIELDS =
  /^(?:pts|hidden|category|error|name|constraint:.+|char:(?:Unit:(?:M|T|SV|W|LD|OC)|(?:Ranged|Melee) Weapons:(?:Range|A|BS|WS|S|AP|D|Keywords)|Abilities:Description))$/
const TYPES = new Set(['set', 'increment', 'decrement', 'add', 'remove', 'append', 'set-primary'])

export function checkCrucibles(
  books: ReadonlyMap<string, PackedCrucibleBook>,
  factions: Faction[],
): string[] {
  const out: string[] = []
  for (const [id, packed] of books) {
    const faction = factions.find((each) => each.id === id)!
    const { archetypes, texts } = unpackBook(packed)
    for (const root of archetypes) {
      const say = (text: string) => out.push(`${id}: ${root.name}: ${text}`)
      const { order } = new CrucibleCharacter(root, {})
      const keys = order.map(({ key }) => key)
      if (new Set(keys).size < keys.length) say('two options share a key')
      // Refuses keys such as "axe:a", "axe+b" and "axe*2". An asterisk is only a problem when
      // digits follow it up to the end of the key.
      for (const key of keys) if (/[:+]|\*\d+$/.test(key)) say(`no list can hold the key "${key}"`)
      for (const name of danglingNames(root)) say(`a condition speaks of "${name}", which is nothing`)
      for (const { name, modifiers, profiles, rules } of order) {
        for (const { text, leaderNote } of profiles) {
          for (const key of [text, leaderNote]) if (key && !texts.has(key)) say(`${name}: no text "${key}"`)
        }
        for (const { type, field } of [
          ...modifiers,
          ...[...profiles, ...rules].flatMap((item) => item.modifiers ?? []),
        ]) {
          if (!FIELDS.test(field) || !TYPES.has(type)) say(`${name}: unknown modifier "${type} ${field}"`)
        }
      }
      if (!cheapestLegalBuild(root)) say('no legal build')
      // Each text is resolved separately, so a list that a modifier sets or appends must lead to
      // units without help from the original one.
      for (const line of leaderTexts(order)) {
        const { keywords } = root
        const placed = resolveCrucibleLeader(line, [...keywords, ...GODS], faction, factions)
        if (!placed.display.length) say(`leads nobody: ${line.replaceAll('\n', ' ')}`)
      }
    }
  }
  return out
}

/**
 * Keywords of the Chaos gods, which a character only gets from a later choice. They are assumed when checking which
 * units the character can lead.
 */
const GODS = ['Khorne', 'Nurgle', 'Slaanesh', 'Tzeentch']

const leaderTexts = (order: readonly CrucibleNode[]): string[] =>
  order.flatMap(({ profiles }) =>
    profiles
      .filter(({ leaderRaw }) => leaderRaw)
      .flatMap(({ leaderRaw = '', modifiers = [] }) => [
        leaderRaw,
        ...modifiers
          .filter(({ field }) => field === 'char:Abilities:Description')
          .map(({ value }) => String(value)),
      ]),
  )
