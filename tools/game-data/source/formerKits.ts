import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type {
  CompModel,
  Composition,
  Datasheet,
  ModelMigration,
  OptionMigration,
} from '../../../src/w40k/data/records.ts'
import { withoutRemark } from './alike.ts'
import type { SheetFacts } from './datasheet.ts'
import { fold, foldPlural } from './names.ts'

/**
 * A kind of model as it was before its codex, from `formerKits.json`. Saved lists still contain its wargear's old
 * names, and this module works out how to migrate them to today's.
 */
interface FormerModel {
  name: string
  /** The model's standard equipment. */
  items: string[]
  /** The model's choices of wargear, each with the key and items of every option. */
  groups: [key: string, items: string[]][][]
  /** Indices in `groups` of the choices from which the model could take several options. */
  pools?: number[]
}

const file = join(import.meta.dirname, 'formerKits.json')
const FORMER: Record<string, FormerModel[]> = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}

/** Weapons that have been renamed, by their normalised old name. */
const RENAMED: Record<string, string> = {
  astartesshield: 'stormshield',
  blackknightcombatweapon: 'corvushammer',
  combatblade: 'combatknife',
  contemptorcombatweapon: 'contemptorfist',
  deathwatchthunderhammer: 'heavythunderhammer',
  dreadnoughtcombatweapon: 'dreadnoughtfist',
  encarmineblade: 'encarmineweapon',
  encarminespear: 'encarmineweapon',
  mastercraftedpowerweapon: 'mastercraftedpowersword',
  morksteeth: 'morksteef',
  pairedcombatblade: 'monomolecularcombatblade',
  powerklaw: 'kustomkrumpa',
  pyrepistol: 'handflamer',
  soleritepowergauntlet: 'solaritepowergauntlet',
  spikedwheel: 'spikedram',
  sternguardboltrifle: 'artificerfirearm',
  sternguardheavybolter: 'heavybolter',
  telemoncaestu: 'caestusfist',
  twinadrathicdestructor: 'adrathiccombidestructor',
  twinboltgun: 'twinboltrifle',
  twinlaspulsar: 'twincorvaelaspulser',
  twinplasmaprojector: 'twinneutroniumcascadeprojector',
  vanguardveteranweapon: 'mastercraftedpowerweapon',
  venatarilance: 'verutumlance',
  witchseekerflamer: 'mastercraftedflamer',
}

const klaws = (n: number, ...others: string[]): string[] => [...Array(n).fill('Dread klaw'), ...others]
const caestus = 'Telemon caestus and twin plasma projector'

/**
 * Migrates a saved "Power weapon" that replaced a rifle to its new key. Today, "Power weapon" alone means the one that
 * replaces the close combat weapon.
 */
const forRifle = (rifle: string, hand: string): OptionMigration[] =>
  Object.entries({
    'Close combat weapon': [],
    [`${hand}: Power weapon`]: ['Power weapon'],
    [`${hand}: Astartes chainsword`]: ['Chainsword'],
    'Power fist': ['Power fist'],
    'Thunder hammer': ['Thunder hammer'],
  }).map(([other, to]) => ({ from: ['Power weapon', other], to: [`${rifle}: Power weapon`, ...to] }))

/**
 * Migrations that can't be worked out below. The first two klaws of a Deff Dread and both fists of a Telemon are no
 * longer options.
 */
const BY_HAND: Record<string, OptionMigration[]> = {
  'deff-dread': [
    { from: klaws(4), to: ['2 Extra Klaw'] },
    { from: klaws(3, 'Big shoota'), to: ['Big shoota and Extra Klaw'] },
    { from: klaws(3, 'Kustom mega-blasta'), to: ['Extra Klaw and kustom mega-blasta'] },
    { from: klaws(3, 'Rokkit launcha'), to: ['Extra Klaw and rokkit launcha'] },
    { from: klaws(3, 'Skorcha'), to: ['Skorcha and Extra Klaw'] },
  ],
  'fortis-kill-team': forRifle('Deathwatch bolt rifle', 'Replace CCW'),
  'intercessor-squad': forRifle('Bolt rifle', 'Weapon 2'),
  'telemon-heavy-dreadnought': [{ from: [caestus, caestus], to: [] }],
}

/** Models that have another name on the new cards. */
const RENAMED_MODELS: Record<string, string> = { 'Deathwatch Intercessor': 'Kill Team Intercessor' }

/** Bare hands, hulls and sidearms that cards leave out or rename. They were never an option, so they can be ignored. */
const IGNORED_ITEMS = new Set([
  'armouredfeet',
  'armouredhull',
  'armouredtrack',
  'boltpistol',
  'closecombatweapon',
  'misericordia',
  'slugga',
  'sternguardboltpistol',
])

/** Bare hands that cards list as weapons. Options are compared without them. */
const BARE_HANDS = new Set(['ceramitefist', 'knivesandfist'])

/**
 * Returns the wargear of each kind of model. Options are listed under their current name and their old names from
 * `renamed`, since saved lists can contain either.
 */
function kitsOf({ models }: Composition, renamed: readonly OptionMigration[] = []): FormerModel[] {
  const namesIn = (weapons: readonly { name: string }[], gear: readonly string[] = []) => [
    ...new Set([...weapons.map(({ name }) => itemName(name)), ...gear]),
  ]
  const everCalled = (key: string) => [
    key,
    ...renamed.flatMap(({ from, to }) =>
      from.length === 1 && from[0] !== key && [to].flat().join() === key ? from : [],
    ),
  ]
  const poolsOf = ({ weaponGroups }: CompModel) =>
    weaponGroups.flatMap(({ kind, max = 1, options }, i) =>
      kind === 'multi' && max > 1 && options.length > 1 ? i : [],
    )
  return models.map((model) => ({
    name: model.name,
    ...(poolsOf(model).length && { pools: poolsOf(model) }),
    items: namesIn(
      model.fixedWeapons,
      model.fixedAbilities?.map(({ name }) => name),
    ),
    groups: model.weaponGroups.map(({ options }) =>
      options.flatMap((option) =>
        everCalled(option.key ?? option.name).map(
          (name): Option => [name, namesIn(option.weapons, option.grantsAbility)],
        ),
      ),
    ),
  }))
}

/**
 * Records the wargear of a datasheet that a new card replaces, for saved lists. Returns whether any of its names is
 * missing on the new card.
 */
export function recordFormerKit(faction: string, was: Datasheet, now: SheetFacts): boolean {
  if (!was.composition || !now.composition) return false
  const namesOf = (kits: FormerModel[]) =>
    kits.flatMap(({ name, items, groups }) => [name, ...items, ...groups.flat().map(([key]) => key)])
  // Also record the options' older names. For a datasheet from a codex, they are already recorded.
  const kits = kitsOf(was.composition, was.codexOf ? [] : was.composition.optionMigrations)
  const known = new Set(namesOf(kitsOf(now.composition)).map(fold))
  if (namesOf(kits).every((name) => known.has(fold(name)))) return false
  const id = `${faction}/${was.id}`
  FORMER[id] = [...kits, ...(FORMER[id] ?? FORMER[was.id] ?? [])]
  addKitMigrations(faction, now)
  return true
}

export function writeFormerKits(): void {
  const lines = Object.entries(FORMER).map(([id, models]) => `"${id}": ${JSON.stringify(models)}`)
  writeFileSync(file, `{\n${lines.sort().join(',\n')}\n}\n`)
}

export function addKitMigrations(faction: string, sheet: SheetFacts): void {
  const { composition } = sheet
  if (!composition) return
  const models = [sheet.id, ...(sheet.legacyIds ?? [])].flatMap(
    (id) => FORMER[`${faction}/${id}`] ?? FORMER[id] ?? [],
  )
  const found = kitMigrationsOf(models, composition)
  if (found.modelMigrations.length) composition.modelMigrations = found.modelMigrations
  const migrations = [...(BY_HAND[sheet.id] ?? []), ...found.optionMigrations]
  if (migrations.length) composition.optionMigrations = migrations
}

export function kitMigrationsOf(
  former: FormerModel[],
  { models, singleModel }: Composition,
): { modelMigrations: ModelMigration[]; optionMigrations: OptionMigration[] } {
  const modelMigrations: ModelMigration[] = []
  const optionMigrations: OptionMigration[] = []
  const add = (migration: OptionMigration) => {
    const same = ({ from, model }: OptionMigration) =>
      model === migration.model && from.join('|') === migration.from.join('|')
    if (!optionMigrations.some(same)) optionMigrations.push(migration)
  }
  for (const old of former) {
    const model = successorOf(old, models)
    if (!model) continue
    const kit = kitOf(model, heldBy(models))
    const scope = models.length > 1 ? { model: model.name } : {}
    const isAlone = singleModel || model.max === 1
    if (old.name !== model.name && !models.some(({ name }) => name === old.name)) {
      // Standard equipment needs no pick, unless the model had two of it.
      const isPlain = !/\btwo\b/i.test(old.name) && old.items.every(kit.isFixed)
      const keys = isPlain ? [] : kit.keysFor(old.items, [])
      const [migration, option] = modelMigrationOf(old, model, keys, kit)
      modelMigrations.push(migration)
      if (option) add({ ...option, ...scope })
    }
    for (const group of old.groups) {
      for (const [key, items] of group.filter(([name]) => !kit.has(name))) {
        const keys = kit.keysFor(items, old.items, key, group)
        if (keys) add({ from: [key], to: keys, ...scope })
        // Lists from other tools name the weapon alone: "Chainsword", not "Bolt rifle: Chainsword".
        const name = kit.soleKey(key)
        if (name && keys?.[0]?.endsWith(`: ${name}`))
          optionMigrations.push({ from: [key], to: [name], ...scope })
      }
    }
    // Migrate renamed standard equipment too: the app's own lists don't store it, but lists from other tools may name
    // it.
    for (const item of old.items.filter((name) => !kit.isNamed(name))) {
      const today = kit.nameOf(item)
      if (today) add({ from: [item], to: [today], ...scope })
      else if (kit.still(item) || IGNORED_ITEMS.has(foldPlural(item))) add({ from: [item], to: [], ...scope })
    }
    // Two picks from the same old group can be a single option today.
    for (const pool of old.pools ?? []) {
      const gone = old.groups[pool]!.filter(([name]) => !kit.has(name))
      for (const [from, to] of pairsOf(gone.map((option) => [option]))) {
        const keys = kit.inOne([...from[1], ...to[1]])
        if (keys) add({ from: [from[0], to[0]], to: keys, ...scope })
      }
    }
    for (const [from, to] of pairsOf(old.groups)) {
      const both = [...from[1], ...to[1]]
      const isEach = kit.keysFor(from[1], old.items) && kit.keysFor(to[1], old.items)
      // If neither option exists today, migrate both together. One by one, only one would be kept.
      const areGone = isAlone && !kit.has(from[0]) && !kit.has(to[0])
      const keys = isEach ? areGone && kit.inOne(both) : kit.keysFor(both, old.items)
      if (keys) add({ from: [from[0], to[0]], to: keys, ...scope })
    }
  }
  return { modelMigrations, optionMigrations }
}

type Option = [key: string, items: string[]]

const pairsOf = (groups: Option[][]): [Option, Option][] =>
  groups.flatMap((group, i) =>
    groups.slice(i + 1).flatMap((other) => group.flatMap((a) => other.map((b): [Option, Option] => [a, b]))),
  )

/**
 * Returns how saved lists replace a kind of model that no longer exists. The new model gets the options in `keys`; if
 * `keys` is undefined, the list reports the old wargear as lost.
 */
function modelMigrationOf(
  { name: from, items }: FormerModel,
  { name: to }: CompModel,
  keys: string[] | undefined,
  { defaults, soleKey, still }: ReturnType<typeof kitOf>,
): [ModelMigration, OptionMigration?] {
  const special = keys?.filter((key) => !defaults.has(key))
  // No option has this name, so the list will report the wargear as lost.
  if (!special) {
    const chosen = items.filter((item) => !IGNORED_ITEMS.has(foldPlural(item)) && !still(item))
    return [{ from, to, asOption: chosen.map((item) => soleKey(item) ?? item) }]
  }
  if (!special.length) return [{ from, to, mergePicks: true }]
  if (special.length === 1) return [{ from, to, asOption: special[0] }]
  return [
    { from, to, asOption: from },
    { from: [from], to: special },
  ]
}

const kindOf = (name: string): string => name.replace(/ (?:w\/|with |\().*$/, '')

const plainWords = (name: string): string[] =>
  (RENAMED_MODELS[kindOf(name)] ?? kindOf(name))
    .split(/[^A-Za-z']+/)
    .map((word) => fold(word).replace(/ies$/, 'y').replace(/[sz]$/, ''))
    .filter(Boolean)

/**
 * Today's kind of model for a former one: the one with the same name, or else the one that shares most words with it.
 * If several differ only in their wargear, it is the one with most of the former model's wargear.
 */
function successorOf({ name, items, groups }: FormerModel, models: CompModel[]): CompModel | undefined {
  const same = models.find((model) => model.name === name)
  if (same || models.length === 1) return same ?? models[0]
  const old = plainWords(name)
  const held = [...new Set([...items, ...groups.flat().flatMap(([, each]) => each)])]
  const score = (model: CompModel) => {
    const now = plainWords(model.name)
    const shared = now.filter((word) => old.includes(word)).length
    const carried = held.filter(kitOf(model).isKnown).length / (held.length + 1)
    return shared * 10 - now.length - old.length + carried + (model.fill ? 0.01 : 0)
  }
  return [...models].sort((a, b) => score(b) - score(a))[0]
}

const itemName = (weapon: string) => weapon.replace(/^➤ /, '').replace(/ - .*$/, '')
const key = (item: string) => foldPlural(withoutRemark(itemName(item)))

const heldBy = (models: readonly CompModel[]): ReadonlySet<string> =>
  new Set(
    models.flatMap(({ fixedWeapons, weaponGroups }) =>
      [
        ...fixedWeapons,
        ...weaponGroups.flatMap(({ options }) => options.flatMap(({ weapons }) => weapons)),
      ].map(({ name }) => key(name)),
    ),
  )

/**
 * Finds a model's old wargear under today's names: "Stalker-pattern boltgun" may now be "Boltgun". Names in `inUnit`
 * aren't shortened like this: the unit still uses them.
 */
function kitOf(model: CompModel, inUnit: ReadonlySet<string> = new Set()) {
  const fixed = new Map(
    [...model.fixedWeapons, ...(model.fixedAbilities ?? [])].map(({ name }) => [key(name), itemName(name)]),
  )
  const options = model.weaponGroups.flatMap((group) =>
    group.options.map((option) => ({
      group,
      key: option.key ?? option.name,
      /**
       * Whether the option contains an item more than once. `isRepeated` tells if the option can be picked more than
       * once.
       */
      isCounted: Boolean(option.weaponCounts),
      isRepeated: (option.optMax ?? 1) > 1,
      items: [
        ...new Set([
          ...option.weapons.map(({ name }) => key(name)),
          ...(option.grantsAbility ?? []).map(key),
        ]),
      ].filter((item) => !BARE_HANDS.has(item)),
    })),
  )
  const known = new Set([...fixed.keys(), ...options.flatMap(({ items }) => items)])
  const defaults = new Set(
    model.weaponGroups.flatMap(({ kind, options: [first] }) =>
      kind === 'one' && first ? [first.key ?? first.name] : [],
    ),
  )

  /** The item's current name. */
  function now(item: string): string {
    const own = key(item)
    if (known.has(own)) return own
    const named = RENAMED[own] ?? own.replace(/^astartes/, '').replace(/^twin/, 'dual')
    if (known.has(named)) return named
    const alike = (name: string) =>
      [...known].filter((other) => other.endsWith(name) || (name.endsWith(other) && !inUnit.has(name)))
    const found = [own, named].map(alike).find(({ length }) => length)
    return found?.length === 1 ? found[0]! : own
  }

  const usual = new Set(options.flatMap((option) => (defaults.has(option.key) ? option.items : [])))
  const isPair = (name: string) => /^(?:2|two) /i.test(name)

  return {
    defaults,
    /** Whether models of this kind start with the item. */
    still: (item: string) => fixed.has(now(item)) || usual.has(now(item)),
    isFixed: (item: string) => fixed.has(now(item)) || IGNORED_ITEMS.has(foldPlural(item)),
    /** The option that consists of this item only. */
    soleKey: (item: string) =>
      options.find((option) => option.items.length === 1 && option.items[0] === now(item))?.key,
    /** Today's name of an item. Undefined if the item only exists as part of a pair or of a combination. */
    nameOf(item: string): string | undefined {
      const name = this.soleKey(item) ?? fixed.get(now(item))
      return name && !isPair(name) && !/ and /i.test(name) ? name : undefined
    },
    isNamed: (item: string) => known.has(key(item)),
    /** Whether this kind of model can have the item, even under another name. */
    isKnown: (item: string) => known.has(now(item)),
    /** The key of a single option that contains all these items. */
    inOne(items: string[]): string[] | undefined {
      const wanted = items.map(now)
      const isTwice = new Set(wanted).size < wanted.length
      const [best] = options
        .filter(({ group, isCounted }) => group.kind === 'one' && (isCounted || !isTwice))
        .filter(({ items: own }) => wanted.every((item) => own.includes(item)))
        .sort((a, b) => a.items.length - b.items.length)
      return best && [best.key]
    },
    has: (name: string) => options.some((option) => option.key.toLowerCase() === name.toLowerCase()),
    /**
     * Finds today's options that together contain `items`. Undefined if some are no longer available.
     * From the old card: the model's standard equipment (`beside`), the option's name (`called`), and all options in
     * its group (`among`).
     */
    keysFor(items: string[], beside: string[], called = '', among: Option[] = []): string[] | undefined {
      const held = new Set([...items, ...beside].map(now))
      const wanted = items.map(now).filter((item) => known.has(item) || !IGNORED_ITEMS.has(item))
      const same = options.filter(
        (option) =>
          option.items.length === wanted.length &&
          wanted.every((item) => option.items.includes(item)) &&
          // For ignored items, don't pick a default option: it would replace another pick from its group.
          (wanted.length > 0 || !defaults.has(option.key)),
      )
      // If several groups offer the item, prefer the group that has most in common with the old one.
      const others = among.flatMap(([, each]) => each.map(now))
      const shared = ({ group }: (typeof options)[number]) =>
        options.filter((each) => each.group === group && each.items.some((item) => others.includes(item)))
          .length
      same.sort((a, b) => shared(b) - shared(a))
      const alike = same.find(({ key: name }) => isPair(name) === isPair(called)) ?? same[0]
      if (alike)
        return Array(isPair(called) && !isPair(alike.key) && alike.isRepeated ? 2 : 1).fill(alike.key)
      let left = wanted.filter((item) => !fixed.has(item))
      const taken: typeof options = []
      while (left.length) {
        const fits = options.filter(
          (option) =>
            !taken.some(({ group }) => group === option.group) &&
            option.items.every((item) => held.has(item) || fixed.has(item) || usual.has(item)) &&
            option.items.some((item) => left.includes(item)),
        )
        const covers = ({ items: own }: (typeof options)[number]) =>
          own.filter((item) => left.includes(item)).length * 10 - own.filter((item) => !held.has(item)).length
        const [best] = fits.sort((a, b) => covers(b) - covers(a))
        if (!best) return undefined
        taken.push(best)
        left = left.filter((item) => !best.items.includes(item))
      }
      // Leave out default options with items that the saved model didn't have. They need no pick, and picking one would
      // displace another option of its group.
      const own = taken.filter(
        ({ key: name, items: all }) => !defaults.has(name) || all.every((item) => held.has(item)),
      )
      return (own.length ? own : taken).map((option) => option.key)
    },
  }
}
