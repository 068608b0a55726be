/*
 * Turns a faction's marked catalogue entries into trees of options with their limits, modifiers,
 * profiles and rules. The exported function picks the entries and hands each to a converter of its
 * own. The converter reads the entry with its links followed, notes which limits and keywords can
 * change, finds the options that stay hidden whatever is chosen, and then builds the output.
 * Conditions that the tree already decides become true or false on the way, and the rest are
 * passed on as data. Nodes, asked keywords and shared names are gathered as state, so the order of
 * these steps matters.
 */
import { memoize } from '../../../src/basics/memoize.ts'
import type {
  CrucibleCondition,
  CrucibleConditionOperator,
  CrucibleConstraint,
  CrucibleCountSpec,
  CrucibleModifier,
  CrucibleNode,
  CrucibleProfile,
  CrucibleRule,
} from '../../../src/w40k/data/crucible.ts'
import { parseLeaderText } from '../../../src/w40k/lists/crucible/leaderText.ts'
import type { Condition, Conditional, Constraint, Modifier, ModifierGroup, Node } from './catalogue.ts'
import { allOf, anyOf, comparisonHolds, countInRange } from './crucibleConditions.ts'
import { CATALOGUES, type DatasheetSources } from './factions.ts'
import { fold, normalizedSpelling, slug } from './names.ts'
import { currentArmyRule } from './renamed.ts'
import { CatalogueTree } from './tree.ts'

// Converts the option trees of build-your-own characters: only names and numbers, no sentences.

type Optional = 'children' | 'constraints' | 'modifiers' | 'profiles' | 'rules' | 'keywords'
/** A node without its empty lists. */
export type CrucibleFacts = Omit<CrucibleNode, Optional> &
  Partial<Omit<Pick<CrucibleNode, Optional>, 'children'>> & { children?: CrucibleFacts[] }

/** Returns the key under which saved lists store an option of a build-your-own character. */
export type NodeKeyOf = (book: string, id: string, name: string) => string

const MARINES = 'Imperium - Space Marines'

/** Catalogues that contain a faction's archetypes if its own catalogue only links to them. */
const HOMES: Record<string, string> = {
  aeldari: 'Aeldari - Aeldari Library',
  'astra-militarum': 'Imperium - Astra Militarum - Library',
  'chaos-daemons': 'Chaos - Chaos Daemons Library',
  drukhari: 'Aeldari - Aeldari Library',
  tyranids: 'Library - Tyranids',
  'black-templars': MARINES,
  'blood-angels': MARINES,
  'dark-angels': MARINES,
  deathwatch: MARINES,
  'space-wolves': MARINES,
}

/**
 * Has no g flag, so test keeps no position between calls and the same pattern can both filter the
 * entries and strip their names: "Foo [Crucible]" becomes "Foo".
 */
const MARK = /\s*\[crucible\]/i
/**
 * Matches whole names, except that anything may follow "crusade". The read method tests the name
 * of a link and then the name of the child, since the two can differ.
 */
const LEFT_OUT =
  /^(?:warlord|crusade.*|enhancements|enhancement upgrades|weapon (?:upgrades|modifications?))$/i
/**
 * Serves both as the typeId under which an option's cost is found and as the field of modifiers
 * that change this cost.
 */
const POINTS = '51b2-306e-1021-d207'
/**
 * Conditions treat this force as present exactly once and other forces as absent.
 */
const ARMY_FORCE = 'bb9d-299a-ed60-2d8a'

/** Scopes that we don't resolve, so conditions never find an option in them. */
const DANGLING = new Set(['553b-5ef1-36bc-6842'])

/**
 * Units that a build-your-own character can lead without further options. The catalogue only lists units that an option
 * adds.
 */
const UNLISTED_LEADS = new Map([['Skyrunner', '• Windriders']])

/** The catalogues' messages in our words. */
const ERRORS = new Map([
  ['Cannot take more 2 of these types of weapons.', 'At most 2 heavy weapons can be taken'],
  ['You can only take one Ironstrider Alpha weapon', 'Only one Ironstrider weapon can be taken'],
  [
    'You cannot have both a heavy flamer and a multi-melta.',
    'A heavy flamer and a multi-melta exclude each other',
  ],
  [
    'You cannot take both a baleflamer and an autocannon',
    'A baleflamer and an autocannon exclude each other',
  ],
])

/**
 * Fields whose changes the app doesn't need: remarks for users of the program that the catalogues are made for, and
 * names that change in campaigns.
 */
const UNUSED = new Set(['annotation', 'name'])

/**
 * The satisfies clause rejects misspelt operators but doesn't notice a missing one, so an operator
 * added to the union must be added here too.
 */
const OPERATORS = new Set<string>([
  'lessThan',
  'atMost',
  'greaterThan',
  'atLeast',
  'equalTo',
  'notEqualTo',
  'instanceOf',
  'notInstanceOf',
] satisfies CrucibleConditionOperator[])

/**
 * A copy of a catalogue node. The catalogue's own child lists remain on it, but the converter
 * walks "below", where links are followed, left-out names are gone and the order is settled.
 */
interface Raw extends Node {
  /**
   * Groups are skipped by lineOf, so the scope "parent" means the nearest entry above and not the
   * group around an option.
   */
  group: boolean
  parent?: Raw
  key: string
  below: Raw[]
}

export interface CrucibleConversion {
  archetypes: CrucibleFacts[]
  /**
   * Messages about things that the converter doesn't understand, each starting with the
   * archetype's name. They don't stop the conversion.
   */
  problems: string[]
}

/**
 * Returns the archetypes in the order of the home catalogue, without those that are hidden for
 * this faction. The faction must be a key of CATALOGUES and some edition must contain its file, or
 * reading own.id throws.
 */
export function convertCrucible(
  faction: string,
  sources: DatasheetSources,
  keyOf: NodeKeyOf,
): CrucibleConversion {
  const { editions } = sources
  // The first edition that has the file wins, so the order of the editions matters.
  const fileOf = (name: string) => editions.map(({ files }) => files.get(name)).find(Boolean)
  const own = fileOf(CATALOGUES[faction]!)!
  const home = fileOf(HOMES[faction] ?? CATALOGUES[faction]!)
  const tree = new CatalogueTree(editions, own.id)
  const entries = (home?.sharedSelectionEntries ?? []).filter(({ name = '' }) => MARK.test(name))
  const linked = new Set((own.entryLinks ?? []).map(({ targetId }) => targetId))
  const offered = entries.filter(({ id }) => linked.has(id))
  const detachments = new Set(sources.pointsFor(faction).detachments.map(({ name }) => fold(name)))
  // Factions that share the Marines' home also share their keys' book, while "aeldari" and
  // "drukhari" keep separate books despite their common home.
  const book = HOMES[faction] === MARINES ? 'space-marines' : faction
  const problems: string[] = []
  // Of five marked entries with two linked ones, only the two are converted. If the faction's own
  // catalogue links to none of them, all five are.
  const archetypes = (offered.length ? offered : entries).flatMap((entry) => {
    const converter = new ArchetypeConverter(tree, book, detachments, keyOf, entry)
    const archetype = converter.convert()
    problems.push(...converter.problems)
    return archetype ?? []
  })
  return { archetypes, problems }
}

class ArchetypeConverter {
  readonly problems: string[] = []
  private readonly root: Raw
  /**
   * One id can lead to several nodes, because a shared entry may be linked in several places.
   */
  private readonly byId = new Map<string, Raw[]>()
  /**
   * The common names of nodes that a condition or repeat refers to together. They must survive
   * from the first pass of convert to the second.
   */
  private readonly referred = new Map<Raw, string>()
  /**
   * Contains the field of each modifier, so also words such as "hidden", but it is only asked
   * about ids of constraints.
   */
  private readonly changedConstraints = new Set<string>()
  /**
   * Keywords that a modifier, a card's text or a mark may add or remove. A keyword missing here is
   * taken as fixed, and conditions on it are decided during the conversion. An unknown category id
   * adds undefined.
   */
  private readonly changedKeywords = new Set<string | undefined>()
  /** Keywords that the converted conditions and modifiers look for. An option's other keywords are left out. */
  private readonly asked = new Set<string>()
  /** Options that are always hidden for this archetype. */
  private readonly absent = new Set<Raw>()

  constructor(
    private readonly tree: CatalogueTree,
    book: string,
    private readonly detachments: ReadonlySet<string>,
    keyOf: NodeKeyOf,
    entry: Node,
  ) {
    const seen = new Map<string, number>()
    // Numbers repeated ids in reading order: the first copy keeps "id", the next ones get "id/2"
    // and "id/3". A different reading order would therefore give other keys to the copies and no
    // longer match saved lists.
    const keyFor = (id: string, option: string) => {
      const copy = (seen.get(id) ?? 0) + 1
      seen.set(id, copy)
      return keyOf(book, copy > 1 ? `${id}/${copy}` : id, option)
    }
    // Until this assignment there is no root, so nothing called by read may use say, which needs
    // the root's name.
    this.root = this.read({ ...entry, name: (entry.name ?? '').replace(MARK, '') }, false, undefined, keyFor)
    // The set is needed because a node with a linkId is stored under two ids. This loop must
    // finish before the first condition is settled, as conditions rely on both sets of changes.
    for (const raw of new Set([...this.byId.values()].flat())) {
      for (const [{ field, value }] of this.everyModifier(raw)) {
        this.changedConstraints.add(field)
        if (field === 'category') this.changedKeywords.add(this.keywordOf(String(value)))
      }
      const marks = isMarkOfChaos(raw) ? raw.below.flatMap(marksOf) : []
      for (const { value } of [...this.toldKeywords(raw), ...marks]) this.changedKeywords.add(String(value))
    }
  }

  private say(text: string): void {
    this.problems.push(`${this.root.name}: ${text}`)
  }

  // ---- The tree of the catalogues, links followed ----

  private read(
    node: Node,
    group: boolean,
    parent: Raw | undefined,
    keyFor: (id: string, name: string) => string,
  ): Raw {
    const name = normalizedSpelling(node.name ?? '')
    const raw: Raw = { ...node, name, group, parent, key: keyFor(node.linkId ?? node.id, name), below: [] }
    // Conditions may refer to a node by either id. Without a linkId both are equal, and the set
    // keeps the node from being stored twice.
    for (const id of new Set([node.id, node.linkId ?? node.id])) {
      this.byId.set(id, [...(this.byId.get(id) ?? []), raw])
    }
    // Pairs each child with whether it is a group, which the node itself doesn't tell.
    const children: [Node | undefined, boolean][] = [
      ...(node.selectionEntries ?? []).map((each): [Node, boolean] => [each, false]),
      ...(node.entryLinks ?? []).map((link): [Node | undefined, boolean] => [
        LEFT_OUT.test(link.name ?? '') ? undefined : this.tree.resolve(link),
        link.type === 'selectionEntryGroup',
      ]),
      ...(node.selectionEntryGroups ?? []).map((each): [Node, boolean] => [each, true]),
    ]
    // Children without a sortIndex go last. The sort is stable, so equal places keep the order of
    // entries, links and groups.
    const place = ([child]: [Node | undefined, boolean]) => Number(child?.sortIndex ?? 1e6)
    for (const [child, isGroup] of children.sort((a, b) => place(a) - place(b))) {
      if (!child || LEFT_OUT.test(child.name ?? '')) continue
      // Only the root has no parent, so only its direct children are split into single models.
      for (const each of parent ? [child] : splitModels(child)) {
        raw.below.push(this.read(each, isGroup, raw, keyFor))
      }
    }
    return raw
  }

  /**
   * Yields each modifier with everything whose conditions must hold for it, from the outermost
   * group to the modifier itself. A modifier in group B within group A comes with [A, B,
   * modifier].
   */
  private *modifiersOf(holder: Node | ModifierGroup): Generator<[Modifier, Conditional[]]> {
    for (const modifier of holder.modifiers ?? []) yield [modifier, [modifier]]
    for (const group of holder.modifierGroups ?? []) {
      for (const [modifier, holders] of this.modifiersOf(group)) yield [modifier, [group, ...holders]]
    }
  }

  private everyModifier(raw: Raw): [Modifier, Conditional[]][] {
    const profiles = this.profilesAndRulesOf(raw).map(({ item }) => item)
    return [raw, ...profiles].flatMap((holder) => [...this.modifiersOf(holder)])
  }

  // ---- Conditions ----

  private settle(holder: Conditional, raw: Raw): CrucibleCondition {
    // Conditions and groups on one level must all hold, so a holder without any settles to true. A
    // nested group is wrapped as a holder of its own to pass through the same code, while an empty
    // "or" group settles to false.
    const parts = [
      ...(holder.conditions ?? []).map((condition) => this.condition(condition, raw)),
      ...(holder.conditionGroups ?? []).map((group) => {
        const inner = [
          ...(group.conditions ?? []).map((condition) => this.condition(condition, raw)),
          ...(group.conditionGroups ?? []).map((each) => this.settle({ conditionGroups: [each] }, raw)),
        ]
        if (group.type === 'count') return countInRange(inner, group.min, group.max)
        return group.type === 'or' ? anyOf(inner) : allOf(inner)
      }),
    ]
    // Such conditions are reported but not evaluated, so the result rests on the other parts
    // alone.
    if (holder.localConditionGroups?.length) this.say(`${raw.name}: a condition of an unknown form`)
    return allOf(parts)
  }

  /**
   * Returns true or false if the tree or the faction already decides the condition, otherwise a
   * condition for the app. The special scopes come first, because their ids aren't options of this
   * tree.
   */
  private condition(condition: Condition, raw: Raw): CrucibleCondition {
    const { type, value, field, scope, childId } = condition
    if (!OPERATORS.has(type)) this.say(`${raw.name}: unknown operator "${type}"`)
    const op = type as CrucibleConditionOperator
    const belongs = op === 'instanceOf' || op === 'notInstanceOf'
    // Comparing with the operator covers both directions: for "notInstanceOf" the right side is
    // false, so the result is true exactly when the ids differ.
    if (scope === 'primary-catalogue') return (childId === this.tree.primaryId) === (op === 'instanceOf')
    if (scope === 'force' && belongs) return (childId === ARMY_FORCE) === (op === 'instanceOf')
    if (field === 'forces') return comparisonHolds(childId === ARMY_FORCE ? 1 : 0, op, value)
    // Counting zero makes "lessThan 1" and "notInstanceOf" true, and "atLeast 1" false.
    if (DANGLING.has(scope)) return comparisonHolds(0, op, value)
    const target = this.tree.target(childId)
    const keyword = this.keywordOf(childId)
    if (keyword !== undefined) {
      const within = this.scopeOf(scope, raw)
      // Membership in a keyword that can't change is decided below, so the output needn't list
      // that keyword on options for its sake.
      if (!belongs || this.changedKeywords.has(keyword)) this.asked.add(keyword)
      if (!belongs) return { op, n: value, ...within, keyword, ...deep(condition) }
      if (this.changedKeywords.has(keyword)) return { op, ...within, keyword }
      // The scope "ancestor" includes the option itself unless it is a group, because lineOf
      // starts there.
      const examined = scope === 'ancestor' ? lineOf(raw) : [this.scopeRaw(scope, raw)]
      return examined.some((each) => keywordsOf(each).includes(keyword)) === (op === 'instanceOf')
    }
    // Options found absent no longer count, so the answer can change while convert is still
    // collecting them.
    const known = (this.byId.get(childId) ?? []).filter((each) => !this.isAbsent(each))
    // An option's place in the tree is fixed, so whether it lies in another one is decided here
    // and never left to the app.
    if (belongs) {
      const examined = scope === 'ancestor' ? lineOf(raw) : [this.scopeRaw(scope, raw)]
      return examined.some((each) => known.includes(each)) === (op === 'instanceOf')
    }
    // Nothing in this archetype has the id. Within the roster or force it may still name a
    // detachment, which the app has to check. Otherwise the count is zero, except that entries
    // named "Show ..." count as one, as if switched on.
    if (childId !== 'any' && !known.length) {
      const name = target?.name ?? ''
      if (!target) this.say(`${raw.name}: a condition on "${childId}", which is nothing`)
      if (!['roster', 'force'].includes(scope)) return comparisonHolds(0, op, value)
      if (this.detachments.has(fold(name))) return { detachment: normalizedSpelling(name), op, n: value }
      return comparisonHolds(/^show /i.test(name) ? 1 : 0, op, value)
    }
    const counted: CrucibleCountSpec = childId === 'any' ? { any: true } : { node: this.nameFor(known) }
    return { op, n: value, ...this.scopeOf(scope, raw), ...counted, ...deep(condition) } as CrucibleCondition
  }

  private readonly keywordOf = (id: string): string | undefined => keywordsIn(this.tree).byId.get(id)
  private readonly keywordNamed = (name: string): string | undefined =>
    keywordsIn(this.tree).byName.get(fold(name))

  /** The key of the node to which an id refers, or the nodes' common name if it refers to several. */
  private nameFor(known: Raw[]): string {
    // A single node that hasn't been given a common name is referred to by its key. Otherwise all
    // nodes get the name of the first, whose slash at the end marks it as shared, and node later
    // writes it out as "ref".
    const [first] = known
    if (known.length === 1 && !this.referred.has(first!)) return first!.key
    const ref = this.referred.get(first!) ?? `${slug(first!.name ?? '')}/`
    for (const each of known) this.referred.set(each, ref)
    return ref
  }

  private scopeRaw(scope: string, raw: Raw): Raw {
    if (scope === 'self') return raw
    // The search leaves out the option itself, whereas "upgrade" may find the option itself. Both
    // fall back to the root.
    if (scope === 'parent') return lineOf(raw).find((each) => each !== raw) ?? this.root
    if (scope === 'upgrade') return lineOf(raw).find(({ type }) => type === 'upgrade') ?? this.root
    return this.root
  }

  private scopeOf(scope: string | undefined, raw: Raw): { scope?: string } {
    if (!scope || scope === 'self') return {}
    // A scope with a hyphen is an id, apart from the two words listed here. No scope in the result
    // means the option itself, which is also what an unknown id falls back to after it is
    // reported.
    if (!scope.includes('-') || /^(?:root-entry|model-or-unit)$/.test(scope)) return { scope }
    const known = this.byId.get(scope)
    if (!known) this.say(`${raw.name}: the scope "${scope}" is nothing`)
    if (known?.includes(this.root)) return { scope: 'root-entry' }
    if (known?.includes(raw)) return {}
    return known ? { scope: `node:${this.nameFor(known)}` } : {}
  }

  // ---- Modifiers ----

  private modifiers(holder: Node, raw: Raw, type?: string): CrucibleModifier[] {
    return [...this.modifiersOf(holder)].flatMap(([modifier, holders]) => {
      // A changed name matters for rules only, so elsewhere it is dropped.
      if (UNUSED.has(modifier.field) && (modifier.field !== 'name' || type !== 'rule')) return []
      // A modifier that can never apply is dropped before its field is examined, so an unknown
      // field in it isn't reported.
      const when = allOf(holders.map((each) => this.settle(each, raw)))
      const field = when === false ? undefined : this.fieldOf(modifier, raw, type)
      if (!field) return []
      const { affects, join } = modifier
      const value = this.valueOf(modifier, field, raw)
      // Groups can repeat as well, so the repeats of all holders are joined.
      const repeats = [...holders.flatMap((each) => (each as Modifier).repeats ?? [])]
      const scope = this.scopeOf((modifier as { scope?: string }).scope, raw)
      return [
        {
          type: modifier.type as CrucibleModifier['type'],
          field,
          ...(value !== undefined && { value }),
          ...(when !== true && { when }),
          ...scope,
          ...(affects && field.startsWith('char:') && { affects: affects.replace(/^self\.entries\./, '') }),
          ...(join && join !== ' ' && { join }),
          ...(repeats.length && { repeats: repeats.map((repeat) => this.repeat(repeat, raw)) }),
        },
      ]
    })
  }

  /**
   * A keyword takes precedence over "any", and both over nodes. A counted keyword must be added to
   * the asked ones, or options would be written without it and the count would miss them.
   */
  private repeat(repeat: NonNullable<Modifier['repeats']>[number], raw: Raw) {
    const known = (this.byId.get(repeat.childId) ?? []).filter((each) => !this.isAbsent(each))
    const keyword = this.keywordOf(repeat.childId)
    if (keyword) this.asked.add(keyword)
    const counted = keyword ? { keyword } : repeat.childId === 'any' ? { any: true } : {}
    const node = !keyword && known.length ? { node: this.nameFor(known) } : {}
    return {
      count: { ...this.scopeOf(repeat.scope, raw), ...counted, ...node, ...deep(repeat) },
      every: Number(repeat.value),
      ...(repeat.roundUp && { roundUp: true }),
      times: Number(repeat.repeats ?? 1),
    }
  }

  private fieldOf({ field, type, affects }: Modifier, raw: Raw, profile?: string): string | undefined {
    if (['hidden', 'category', 'error', 'name'].includes(field)) return field
    if (field === POINTS) return 'pts'
    const characteristic = this.characteristic(field)
    if (characteristic) {
      // Text appended to a model's characteristics is just a remark for users of the roster program.
      if (type === 'append' && characteristic.of === 'Unit') return undefined
      // The profile type named in "affects" wins over the type of the modified profile, and that
      // over the type to which the characteristic belongs. "self.entries.profiles.Foo" thus gives
      // "Foo".
      const of = affects?.split('profiles.')[1] ?? profile ?? characteristic.of
      if (type !== 'replace') return `char:${of}:${characteristic.name}`
      return undefined
    }
    // A modifier may change a constraint of another option, so all nodes are searched. The id in
    // the result matches the one that the constraints method keeps for changed limits.
    const held = [...this.byId.values()].flat().flatMap((each) => each.constraints ?? [])
    const constraint = held.find(({ id }) => id === field)
    if (constraint?.field === 'selections') return `constraint:${field}`
    if (!constraint) this.say(`${raw.name}: a modifier of "${field}", which is nothing`)
    return undefined
  }

  /**
   * An unknown keyword or message is reported and gives undefined, so the modifier is written
   * without a value.
   */
  private valueOf({ value }: Modifier, field: string, raw: Raw): string | number | undefined {
    if (field === 'category') {
      const keyword = this.keywordOf(String(value))
      if (!keyword) this.say(`${raw.name}: the keyword "${value}" is nothing`)
      return keyword
    }
    if (field === 'error') {
      const message = ERRORS.get(String(value))
      if (!message) this.say(`${raw.name}: the message "${value}" has no wording of ours`)
      return message
    }
    if (field === 'char:Abilities:Description') return leaderList(String(value))
    // Booleans become the strings "true" and "false", the form that node also uses for the saves
    // it adds.
    return typeof value === 'boolean'
      ? String(value)
      : typeof value === 'string'
        ? normalizedSpelling(value)
        : value
  }

  private readonly characteristics = new Map<string, { of: string; name: string }>()

  private characteristic(id: string): { of: string; name: string } | undefined {
    // The map is filled on first use from all files of all editions. If an id occurs several
    // times, its first definition stays.
    if (!this.characteristics.size) {
      for (const { files } of this.tree.editions) {
        for (const file of files.values()) {
          for (const { name: of, characteristicTypes } of (file as GameSystem).profileTypes ?? []) {
            for (const each of characteristicTypes ?? []) {
              if (!this.characteristics.has(each.id)) {
                this.characteristics.set(each.id, { of, name: characteristicKey(each.name) })
              }
            }
          }
        }
      }
    }
    return this.characteristics.get(id)
  }

  // ---- Nodes ----

  /** Whether the node is hidden whatever is chosen. */
  private neverSeen(holder: Node, raw: Raw): boolean {
    // Undefined stands for "depends on choices". Modifiers apply in order: a certain one sets the
    // value, an uncertain one that differs makes it undefined. An option hidden by default but
    // shown under an open condition is therefore not absent.
    let hidden: boolean | undefined = Boolean(holder.hidden)
    for (const [modifier, holders] of this.modifiersOf(holder)) {
      if (modifier.field !== 'hidden') continue
      const when = allOf(holders.map((each) => this.settle(each, raw)))
      const value = String(modifier.value) === 'true'
      if (when === true) hidden = value
      else if (when !== false && hidden !== value) hidden = undefined
    }
    return hidden === true
  }

  /**
   * Whatever lies below an absent option is absent too, without being in the set itself.
   */
  private isAbsent(raw: Raw): boolean {
    return this.absent.has(raw) || (raw.parent !== undefined && this.isAbsent(raw.parent))
  }

  convert(): CrucibleFacts | undefined {
    const all = [...new Set([...this.byId.values()].flat())]
    // Each absent option can settle conditions that hide further ones, so this repeats until a
    // pass adds nothing. If the first pass finds three and the second none, the size stays at 3
    // and the loop ends. Starting at -1 ensures one pass.
    for (let before = -1; before !== this.absent.size; ) {
      before = this.absent.size
      for (const raw of all) if (!this.absent.has(raw) && this.neverSeen(raw, raw)) this.absent.add(raw)
    }
    // The passes above settle the same conditions repeatedly, so their messages would appear
    // several times.
    this.problems.length = 0
    if (this.isAbsent(this.root)) return undefined
    // Names shared by several nodes are only found while converting, so the first pass just collects them.
    this.node(this.root)
    // The first pass also completes the asked keywords. Without it, an option written early would
    // lack a keyword that a later condition looks for. Its messages are dropped, as the second
    // pass repeats them.
    this.problems.length = 0
    return this.node(this.root)
  }

  private node(raw: Raw): CrucibleFacts {
    const children = raw.below
      .filter((each) => !this.isAbsent(each))
      .map((each) => {
        const child = this.node(each)
        // Each mark adds its own name to the character's keywords when taken.
        return isMarkOfChaos(raw)
          ? { ...child, modifiers: [...(child.modifiers ?? []), ...marksOf(each)] }
          : child
      })
    const modifiers = [...this.modifiers(raw, raw), ...this.toldKeywords(raw)]
    // Changes of this characteristic are taken out of the modifiers and become separate save
    // profiles further down.
    const saves = modifiers.filter(({ field }) => field === 'char:Unit:InSv')
    const { profiles, rules } = this.info(raw)
    // Finds "4+" in "This model has a 4+ invulnerable save". It is used only if no profile already
    // has such a save.
    const told = /\b(?:this model|it) has an? (\d\+) invulnerable save/i.exec(this.cardOf(raw))?.[1]
    const leaderRaw = raw === this.root && UNLISTED_LEADS.get(raw.name!)
    if (leaderRaw) profiles.push({ type: 'Abilities', name: 'Leader', leaderRaw })
    if (told && !profiles.some(({ invuln }) => invuln)) profiles.push(saveOf(told))
    // A save that depends on choices starts hidden and is shown by its own modifier once the
    // condition holds.
    for (const { value, when } of saves) {
      profiles.push({
        ...saveOf(String(value)),
        ...(when !== undefined && {
          hidden: true,
          modifiers: [{ type: 'set', field: 'hidden', value: 'false', when }],
        }),
      })
    }
    const ref = this.referred.get(raw)
    const pts = Number(raw.costs?.find(({ typeId }) => typeId === POINTS)?.value ?? 0)
    // The root keeps all its keywords, other options only those that some condition or repeat
    // looks for.
    const lists = {
      keywords: keywordsOf(raw).filter((keyword) => raw === this.root || this.asked.has(keyword)),
      constraints: this.constraints(raw),
      modifiers: modifiers.filter((modifier) => !saves.includes(modifier)),
      profiles,
      rules,
      children,
    }
    // Zero points and empty lists are left out, so readers must treat a missing one as zero or
    // empty.
    return {
      key: raw.key,
      name: raw.name!,
      kind: raw.group ? 'group' : 'entry',
      ...(!raw.group && raw.type && { type: raw.type }),
      ...(ref && { ref }),
      ...(pts && { pts }),
      ...(raw.hidden && raw !== this.root && { hidden: true }),
      ...Object.fromEntries(Object.entries(lists).filter(([, list]) => list.length)),
    }
  }

  /** The text of the option's own card: the profile with the same name as the option. */
  private cardOf(raw: Raw): string {
    const card = this.profilesAndRulesOf(raw).find(
      ({ item }) => normalizedSpelling(item.name ?? '') === raw.name,
    )
    return card && !card.isRule ? normalizedSpelling(textOf(card.item)) : ''
  }

  /** Keywords that an option's text gives or removes but that the catalogue has left out. */
  private toldKeywords(raw: Raw): CrucibleModifier[] {
    // Reads "adds the Foo and Bar keywords" as two additions. The names can't reach past a full
    // stop.
    const changes = [...this.cardOf(raw).matchAll(/\b(add|remove)s? the ([^.]*?)\s*keywords?\b/gi)]
    const known = this.modifiersOf(raw)
    // Changes that the catalogue already makes with a modifier of the option aren't added a second
    // time.
    const done = new Set([...known].map(([{ type, value }]) => `${type} ${this.keywordOf(String(value))}`))
    return changes.flatMap(([, verb = '', names = '']) =>
      names.split(/,\s*|\s+and\s+/).flatMap((name): CrucibleModifier[] => {
        const type = verb.toLowerCase() === 'add' ? 'add' : 'remove'
        const value = this.keywordNamed(name)
        if (!value) this.say(`${raw.name}: the keyword "${name}" of its card is nothing`)
        if (!value || done.has(`${type} ${value}`)) return []
        return [{ type, field: 'category', value, scope: 'root-entry' }]
      }),
    )
  }

  private constraints(raw: Raw): CrucibleConstraint[] {
    const told = (raw.constraints ?? []).flatMap(({ id, type, value, field, scope }: Constraint) => {
      const changed = this.changedConstraints.has(id)
      // Only limits on the number of selections within the option or its parent are kept. The root
      // isn't chosen inside anything, so it has none.
      const counts = field === 'selections' && (scope === 'parent' || scope === 'self') && raw !== this.root
      // A negative value sets no limit by itself and stays only if a modifier can change it.
      if (!counts || (value < 0 && !changed)) return []
      // An id is needed only where a modifier refers to the constraint, so the others get an empty
      // one.
      return [{ id: changed ? id : '', type, value, scope }]
    })
    // Every character must have a melee weapon, but some catalogues don't require it.
    const isUnarmed = raw.group && raw.name === 'Melee weapons' && !told.some(({ type }) => type === 'min')
    return isUnarmed ? [...told, { id: '', type: 'min', value: 1, scope: 'parent' }] : told
  }

  /** Profiles and rules of the node: its own, linked ones, and those in linked groups. */
  private profilesAndRulesOf(raw: Node): { item: Node; isRule: boolean }[] {
    return [
      ...(raw.profiles ?? []).map((item) => ({ item, isRule: false })),
      ...(raw.rules ?? []).map((item) => ({ item, isRule: true })),
      ...(raw.infoLinks ?? []).flatMap((link) => {
        // Links that lead nowhere are skipped without a message. Linked groups are opened
        // recursively, so the result is one flat list.
        const item = this.tree.resolve(link)
        if (!item) return []
        return link.type === 'infoGroup'
          ? this.profilesAndRulesOf(item)
          : [{ item, isRule: link.type === 'rule' }]
      }),
      ...(raw.infoGroups ?? []).flatMap((group) => this.profilesAndRulesOf(group)),
    ]
  }

  private info(raw: Raw): { profiles: CrucibleProfile[]; rules: CrucibleRule[] } {
    const profiles: CrucibleProfile[] = []
    const rules: CrucibleRule[] = []
    const info = this.profilesAndRulesOf(raw).filter(({ item }) => !this.neverSeen(item, raw))
    const told = info.map(({ item }) => (item.typeName === 'Abilities' ? textOf(item) : '')).join('\n')
    // Rules beside a weapon profile belong to the weapon and aren't listed for the option, unless
    // it is the character itself.
    const armed = info.some(({ item }) => /weapons$/i.test(item.typeName ?? ''))
    for (const { item, isRule } of info) {
      const name = normalizedSpelling(item.name ?? '')
      if (!isRule) profiles.push(...this.profile(item, name, raw))
      else if (!(armed && raw !== this.root) && !onlyExplained(name, told)) {
        const modifiers = this.modifiers(item, raw, 'rule')
        const hidden = item.hidden && { hidden: true }
        rules.push({ name: currentArmyRule(name), ...hidden, ...(modifiers.length && { modifiers }) })
      }
    }
    return { profiles, rules }
  }

  private profile(item: Node, title: string, raw: Raw): CrucibleProfile[] {
    const type = item.typeName as CrucibleProfile['type']
    const modifiers = this.modifiers(item, raw, type)
    const name = title.replace(/^➤\s*|\*\*/g, '').replace(/\s*\(crucible\)/i, '')
    const common = {
      type,
      name,
      ...(item.hidden && { hidden: true }),
      ...(modifiers.length && { modifiers }),
    }
    // Profiles with numbers keep their characteristics. An invulnerable save among them is split
    // off, so one item can give two profiles.
    if (type !== 'Abilities') {
      const { InSv, ...chars } = Object.fromEntries(
        (item.characteristics ?? []).map(({ name: title, $text = '' }) => {
          // Adds the plus sign that some skills lack: "3" becomes "3+", while "3+" and "N/A" stay
          // as they are.
          const text = normalizedSpelling(String($text))
          return [characteristicKey(title), /^[BW]S$/.test(title) ? text.replace(/^\d$/, '$&+') : text]
        }),
      )
      const save: CrucibleProfile[] = InSv && InSv !== '-' ? [saveOf(InSv)] : []
      return [{ ...common, chars }, ...save]
    }
    const text = textOf(item)
    if (name === 'Leader') {
      // Only the existence of the additional paragraph is recorded, as a key built from the
      // option's name. The paragraph itself isn't copied.
      const note = /\n\s*\n+\s*(You can .*)/s.test(text)
      return [
        { ...common, leaderRaw: leaderList(text), ...(note && { leaderNote: `${slug(raw.name!)}-leader` }) },
      ]
    }
    if (/^invulnerable save/i.test(name)) {
      // The name is searched before the text. Spreading the save last replaces the title with the
      // uniform name but keeps "hidden" and the modifiers.
      return [{ ...common, ...saveOf(/\d\+/.exec(`${name} ${text}`)?.[0] ?? '') }]
    }
    // The ability's wording is not copied, only a key made from its name.
    return [{ ...common, text: slug(name) }]
  }
}

const saveOf = (invuln: string): CrucibleProfile => ({ type: 'Abilities', name: 'Invulnerable Save', invuln })

/** The keywords in all catalogues, by id and by name. */
const keywordsIn = memoize(({ editions }: CatalogueTree) => {
  const entries = editions.flatMap(({ files }) =>
    [...files.values()].flatMap((file) => (file as GameSystem).categoryEntries ?? []),
  )
  // Later entries replace earlier ones with the same id or folded name, unlike in characteristic,
  // where the first one stays.
  const names = entries.map(({ id, name = '' }): [string, string] => [id, normalizedSpelling(name)])
  return { byId: new Map(names), byName: new Map(names.map(([, name]) => [fold(name), name])) }
})

interface GameSystem {
  categoryEntries?: Node[]
  profileTypes?: { name: string; characteristicTypes?: { id: string; name: string }[] }[]
}

const characteristicKey = (name: string): string => (/^(?:sv|ld)$/i.test(name) ? name.toUpperCase() : name)

const textOf = (profile: Node): string =>
  String(profile.characteristics?.[0]?.$text ?? '').replace(/\^\^|\*\*/g, '')

/** Categories for sorting in the roster program, which aren't printed on datasheets. */
const INTERNAL = /^(?:Crucible|Summoned|Shadow Legion)$|\S Character$/

/**
 * Duplicates are removed after the spelling is normalized. The keyword "Character" alone stays,
 * but one with a word before it, such as "Foo Character", is dropped as internal.
 */
const keywordsOf = (raw: Node): string[] => [
  ...new Set(
    (raw.categoryLinks ?? [])
      .map(({ name = '' }) => normalizedSpelling(name))
      .filter((name) => !INTERNAL.test(name)),
  ),
]

/** The catalogue doesn't add the chosen Mark of Chaos to the character's keywords, so we do. */
const isMarkOfChaos = ({ name }: Node): boolean => name === 'Mark of Chaos'
/**
 * Used twice: the constructor marks these names as changeable, and node adds the modifiers to the
 * options.
 */
const marksOf = ({ name }: Node): CrucibleModifier[] => [
  { type: 'add', field: 'category', value: name, scope: 'root-entry' },
]

/**
 * Gives undefined or false if child selections aren't included, and spreading either adds nothing.
 */
const deep = ({ includeChildSelections }: Condition & { includeChildSelections?: boolean }) =>
  includeChildSelections && { deep: true }

/** Splits an entry for several models into single ones, so that each has choices of its own. */
function splitModels(child: Node): Node[] {
  // An entry "Foo" with a minimum of 3 becomes "Foo 1" to "Foo 3", each with all its limits set to
  // 1. The copies share their id, so keyFor tells them apart by number.
  const count = child.constraints?.find(({ type }) => type === 'min')?.value ?? 0
  if (child.type !== 'model' || count < 2) return [child]
  const constraints = child.constraints?.map((constraint) => ({ ...constraint, value: 1 }))
  return Array.from({ length: count }, (_, at) => ({
    ...child,
    name: `${child.name} ${at + 1}`,
    constraints,
  }))
}

/** The entries from a node up to the root. */
function lineOf(raw: Raw): Raw[] {
  const line: Raw[] = []
  for (let up: Raw | undefined = raw; up; up = up.parent) if (!up.group) line.push(up)
  return line
}

/**
 * Whether the abilities mention a rule only for other models, for weapons or against some attacks. The rule is then not
 * listed as the character's own.
 */
const onlyExplained = (rule: string, told: string): boolean =>
  /leading a unit|in (?:this|that) unit have|weapons equipped|against/i.test(told) &&
  told.toLowerCase().includes(rule.toLowerCase())

/** Returns the units in a Leader ability, usually as a list with "•". */
function leaderList(text: string): string {
  // Cuts off a closing paragraph that starts with "You can", which is advice and not part of the
  // list.
  const [list = ''] = text.replace(/\^\^|\*\*/g, '').split(/\n\s*\n+\s*(?=You can )/)
  // Some abilities describe units by shared keywords instead of listing them, so there are no
  // entries to split.
  const shared = /:\s*(.*?)\s+which share one of the following keywords with this model:?\s*(.*)$/s.exec(list)
  if (shared) return `${shared[1]} that share one of these keywords with this model: ${shared[2]}`
  return parseLeaderText(list)
    .map((entry) => `• ${normalizedSpelling(entry).replace('(Excluding', '(excluding')}`)
    .join('\n')
}
