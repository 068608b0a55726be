import type {
  CompModel,
  Composition,
  SharedCap,
  WeaponGroup,
  WeaponOption,
  WeaponProfile,
} from '../../../src/w40k/data/records.ts'
import { ruleKey } from './alike.ts'
import type { PrintedKit, PrintedSheet } from './cards.ts'
import { setModelCountRange, withoutUnreachableLimits } from './composition.ts'
import { combinedName } from './loadout.ts'
import { fold, foldPlural, weaponKey } from './names.ts'

// Reads the make-up of a unit from its card: the models, what they come with, and what they can carry instead.

export type CardWithKit = PrintedSheet & { kit: PrintedKit }

export interface CardComposition {
  composition: Composition
  problems: string[]
}

/** A piece of wargear. `count` is the number that the card prints before its name, or 0 if there is no number. */
interface Item {
  name: string
  key: string
  count: number
  weapons: WeaponProfile[]
  /** Name of the wargear ability that the item gives. */
  ability?: string
}

interface Kind {
  name: string
  min: number
  max: number
  items: Item[]
}

/** One sentence of the card: who can exchange or add what, and how many of them. */
interface Change {
  id: number
  kinds: Kind[]
  /** The items given up. Empty if the new item is an addition. */
  from: Item[]
  to: Item[][]
  /** The maximum in the whole unit, or for every `per` models. */
  limit?: { max: number; per?: number }
  upTo?: number
  /** Items that the bearer must have, all of them. */
  needs: Item[]
  /** Items that the bearer can't exchange any more. */
  keeps: string[]
  /** Set if the sentence offers the item to the unit as a whole, not to each model. */
  ofUnit?: boolean
}

/** Sentences on cards that contain a mistake, with what they must mean. */
const SLIPS: Record<string, string> = {
  // Only units of ten include this veteran.
  '1 Deathwatch Veteran with Xenophase Blade and Special-issue Bolt Pistol model':
    '0-1 Deathwatch Veteran with Xenophase Blade and Special-issue Bolt Pistol model',
  // Not a choice: the Wolf Scout gets all three items.
  '1 Wolf Scout model can have their Plasma Pistol and Combat Knife replaced with one of the following: 1 Bolt Pistol, 1 Runic Stave, 1 Thunderclap.':
    '1 Wolf Scout model can have their Plasma Pistol and Combat Knife replaced with 1 Bolt Pistol, 1 Runic Stave and 1 Thunderclap.',
}

const NUMBERS = ['', 'one', 'two', 'three', 'four', 'five', 'six']
const numberOf = (word: string): number => Number(word) || Math.max(0, NUMBERS.indexOf(word.toLowerCase()))

/** Normalises names of models: "Nobs on Smasha Squigs" and "Nob on Smasha Squig" are the same. */
const kindKey = (name: string): string =>
  name
    .split(' ')
    .map((word) => fold(word).replace(/ies$/, 'y').replace(/men$/, 'man').replace(/[sz]$/, ''))
    .join(' ')

/** Finds the weapon that a drone gives to its bearer. */
const GIVEN_WEAPON = /^The bearer is equipped with (?:1 )?(.+?)(?: and the |[.:]|$)/

const itemName = (weapon: string) => weapon.replace(/^➤ /, '').replace(/ - .*$/, '')

export function cardKit(card: CardWithKit, sizes: number[]): CardComposition {
  const problems: string[] = []
  const known = new Map<string, Omit<Item, 'count'>>()
  for (const weapon of card.weapons) {
    const name = itemName(weapon.name)
    const item = known.get(foldPlural(name)) ?? { name, key: foldPlural(name), weapons: [] }
    item.weapons.push(weapon)
    known.set(item.key, item)
  }
  for (const { name, text } of card.abilities) {
    const key = foldPlural(ruleKey(name))
    const [, given] = GIVEN_WEAPON.exec(text) ?? []
    const weapons = given ? known.get(foldPlural(given))?.weapons : []
    if (!weapons) problems.push(`not understood: ${name}: ${text}`)
    if (!known.has(key)) known.set(key, { name, key, weapons: weapons ?? [], ability: name })
  }

  /** Splits "1 Power Fist and 1 Storm Shield" into items. An item's own name may contain an "and". */
  function itemsIn(text: string): Item[] | undefined {
    const [, number, name = ''] = /^(?:(\d+) |an? )?(.*)$/i.exec(text.trim()) ?? []
    const item = known.get(foldPlural(name)) ?? known.get(foldPlural(name.replace(/^Astartes /, '')))
    if (item) return [{ ...item, count: Number(number ?? 0) }]
    for (const { 0: between, index } of text.matchAll(/,? and |, /g)) {
      const first = itemsIn(text.slice(0, index))
      const others = first && itemsIn(text.slice(index + between.length))
      if (others) return [...first, ...others]
    }
    return undefined
  }
  const items = (text: string, sentence: string): Item[] => {
    const found = itemsIn(text)
    if (!found) problems.push(`nothing is called "${text}" (${sentence})`)
    return found ?? []
  }

  const kinds = kindsOf(card, (text) => items(text, 'loadout'), problems)
  const [size, most] = [sizes.at(-1)!, kinds.reduce((sum, { max }) => sum + max, 0)]
  if (!problems.length && size > most) problems.push(`sold as ${size}, and its card has up to ${most}`)
  const changes = card.kit.wargear.flatMap((sentence, id) => {
    const before = problems.length
    const change = changeOf(sentence, id, kinds, items, problems)
    // If only half of a sentence could be read, ignore it: the other half may forbid what this one allows.
    return change && problems.length === before ? change : []
  })
  return { composition: compose(kinds, changes, sizes, card, problems), problems }
}

// ---- The models and what they come with ----

function kindsOf(card: CardWithKit, items: (text: string) => Item[], problems: string[]): Kind[] {
  const lines = card.kit.loadout.flatMap((line) => {
    const [, who = '', what = ''] =
      /^(?:Every |Each |The )?(.+?) is equipped with: ?(.*?)\.?$/i.exec(line) ?? []
    if (!who && / equipped with:/.test(line)) problems.push(`not understood: ${line}`)
    return who ? [{ who, what }] : []
  })
  const named = [...card.statlines.map(({ label }) => label), ...lines.map(({ who }) => who)]
  const kinds = card.kit.composition.flatMap((line): Kind[] => {
    const [, min, max, text = ''] =
      /^(?:• )?(\d+)(?:-(\d+))? (.+?)(?: models?)?$/.exec(SLIPS[line] ?? line) ?? []
    if (!min) {
      problems.push(`no models in "${line}"`)
      return []
    }
    const name = named.find((each) => kindKey(each) === kindKey(text)) ?? text
    return [{ name, min: Number(min), max: Number(max ?? min), items: [] }]
  })
  for (const { who, what } of lines) {
    const all = /^(?:this )?model$/i.test(who)
    const bearers = kinds.filter(({ name }) => all || kindKey(name) === kindKey(who))
    if (!bearers.length) problems.push(`no model is a "${who}"`)
    const carried = what
      .split(/; ?/)
      .filter((part) => part && !/^nothing$/i.test(part))
      .flatMap(items)
    for (const kind of bearers) kind.items = carried.map((item) => ({ ...item, count: item.count || 1 }))
  }
  return kinds
}

// ---- Wargear that models can exchange or add ----

/** Alternative wordings on cards, each with the wording that the patterns below expect. */
const ALSO_SAID: [RegExp, string][] = [
  [/\bin the unit\b/, 'in this unit'],
  [/^All of the /, 'All '],
  [/\b1 of the following\b/, 'one of the following'],
  [/ with: (?=\d)/, ' with '],
  [/ can (?:each )?replace (?:its|their) (.+?) with /, ' can have their $1 replaced with '],
]

/**
 * Rewrites "The Lead Player's Harlequin's blade can be replaced with …" as "The Lead Player can have their Harlequin's
 * blade replaced with …".
 */
function withTheir(text: string, kinds: Kind[]): string {
  for (const { 0: own, index } of text.matchAll(/'s? /g)) {
    const who = text.slice(0, index)
    const [, name = ''] = /^(?:Any number of|\w+) (.+)$/.exec(who) ?? []
    const [, given, to] = /^(.+?) can be replaced with (.+)$/.exec(text.slice(index + own.length)) ?? []
    if (given && (name === 'model' || kinds.some((kind) => kindKey(kind.name) === kindKey(name))))
      return `${who} can have their ${given} replaced with ${to}`
  }
  return text
}

const WHO =
  /^(?:(?<every>Any number of|All|Each)|(?:up to )?(?<n>\d+|one|two|three)) (?<kind>.*?) ?(?:\bmodels?)?(?: in this unit)?(?: equipped with (?:an? |\d+ )?(?<needs>.+?))? can (?:each )?(?<rest>.+)$/i

function changeOf(
  sentence: string,
  id: number,
  kinds: Kind[],
  items: (text: string, sentence: string) => Item[],
  problems: string[],
): Change | undefined {
  const keeps: string[] = []
  let text = (SLIPS[sentence] ?? sentence)
    .replace(/\.$/, '')
    .replace(/ \(\+\d+ points\)/g, '')
    .replace(
      /\.? \(?(?:this|that) model's (.+?) cannot be (?:replaced|exchanged)\)?/gi,
      (_, kept: string) => {
        keeps.push(...items(kept, sentence).map(({ key }) => key))
        return ''
      },
    )
  for (const [also, known] of ALSO_SAID) text = text.replace(also, known)
  const [, per] = /^For every (\w+) models in this unit, /i.exec(text) ?? []
  text = withTheir(text.replace(/^For every \w+ models in this unit, /i, ''), kinds)

  const change: Change = { id, kinds, from: [], to: [], needs: [], keeps }
  let rest = ''
  const who = WHO.exec(text)?.groups
  const bearing = /^If this model is equipped with (?:\d+ )?(.+?), it can (be equipped with .+)$/.exec(text)
  const one = /^(This model|This unit|The .+?|.+?) can (have (?:their|its) .+|be equipped with .+)$/i.exec(
    text,
  )
  if (bearing) {
    change.needs = items(bearing[1]!, sentence)
    rest = bearing[2]!
  } else if (who) {
    rest = who.rest!
    if (who.kind) change.kinds = kinds.filter(({ name }) => kindKey(name) === kindKey(who.kind!))
    if (who.needs) change.needs = items(who.needs, sentence)
    if (who.n) change.limit = { max: numberOf(who.n), ...(per && { per: numberOf(per) }) }
  } else if (one) {
    rest = one[2]!
    if (/^this unit$/i.test(one[1]!)) {
      change.ofUnit = true
      change.limit = { max: 1, ...(per && { per: numberOf(per) }) }
    } else if (!/^this model$/i.test(one[1]!)) {
      const named = one[1]!.replace(/^The /, '')
      change.kinds = kinds.filter(({ name }) => kindKey(name) === kindKey(named))
    }
  }
  const [, from = '', to = ''] =
    /^(?:have (?:their|its) (.+?) replaced|be equipped) with (.+)$/.exec(rest) ?? []
  if (!to || !change.kinds.length) {
    problems.push(`not understood: ${sentence}`)
    return undefined
  }
  if (from) {
    change.from = items(from, sentence)
    keeps.push(...change.needs.map(({ key }) => key))
  } else if (keeps.some((kept) => !change.needs.some(({ key }) => key === kept)))
    problems.push(`not understood: ${sentence}`)
  const [, list] = /^one of the following(?: in addition to any other weapons)?: ?(.+)$/.exec(to) ?? []
  const [, always, n, ofThese] = /^(.+) and (two|three) of the following: (.+)$/.exec(to) ?? []
  if (always && n && ofThese) {
    const choices = ofThese.split(/; ?|, (?=\d)/)
    const sets = severalOf(choices, numberOf(n))
    change.to = sets.map((set) => [always, ...set].flatMap((each) => items(each, sentence)))
    return change
  }
  const alternatives = list ? list.split(list.includes(';') ? /; ?/ : /, (?=\d|[A-Z])/) : [to]
  const [, most] = /^up to (\d+) /.exec(to) ?? []
  if (most) change.upTo = Number(most)
  change.to = alternatives.map((each) => items(each.replace(/^up to (?=\d)/, ''), sentence))
  return change
}

/** Every combination of `n` choices, which may contain the same one several times. */
const severalOf = (choices: string[], n: number): string[][] =>
  n ? choices.flatMap((each, i) => severalOf(choices.slice(i), n - 1).map((rest) => [each, ...rest])) : [[]]

// ---- From sentences to choices ----

interface Way {
  items: Item[]
  used: number[]
  keeps: string[]
}

/** The items that a model has after the change. Undefined if it lacks an item that it would have to give up. */
function changed(way: Way, change: Change, to: Item[]): Way | undefined {
  const items = way.items.map((item) => ({ ...item }))
  // If this change forbids replacing an item, the model must still have that item.
  if (change.keeps.some((kept) => !items.some(({ key }) => key === kept))) return undefined
  for (const gone of change.from) {
    const held = items.find(({ key }) => key === gone.key)
    if (!held || held.count < gone.count || way.keeps.includes(gone.key)) return undefined
    held.count -= gone.count || 1
  }
  for (const item of to) {
    const held = items.find(({ key }) => key === item.key)
    if (held) held.count += item.count || 1
    else items.push({ ...item, count: item.count || 1 })
  }
  return {
    items: items.filter(({ count }) => count > 0),
    used: [...way.used, change.id],
    keeps: [...way.keeps, ...change.keeps],
  }
}

const wayKey = ({ items }: Way): string =>
  items
    .map(({ key, count }) => `${count} ${key}`)
    .sort()
    .join()

/** Every set of items that the changes can lead to, beginning with the default. */
function waysOf(items: Item[], changes: Change[], problems: string[]): Way[] {
  const ways: Way[] = [{ items, used: [], keeps: [] }]
  const known = new Map(ways.map((way) => [wayKey(way), way]))
  const isLimited = (id: number) => changes.some((change) => change.id === id && change.limit)
  for (const way of ways) {
    for (const change of changes.filter(({ id }) => !way.used.includes(id))) {
      for (const to of change.to) {
        const next = changed(way, change, to)
        if (!next) continue
        const same = known.get(wayKey(next))
        if (!same) {
          known.set(wayKey(next), next)
          ways.push(next)
        } else if (same.used.some((id) => isLimited(id) && !next.used.includes(id)))
          // Report that two sentences of the card offer the same items: the limit in the first sentence would wrongly
          // apply to both.
          problems.push(`not understood: two sentences offer ${combinedName(namesOf(next.items))}`)
      }
    }
  }
  return ways
}

/** Groups changes that affect the same items. Each group becomes one choice. */
function connected(changes: Change[]): Change[][] {
  const groups: Change[][] = []
  const meets = (one: Change, other: Change) => {
    const keys = [...one.from, ...one.to.flat()].map(({ key }) => key).concat(one.keeps)
    return other.from.some(({ key }) => keys.includes(key))
  }
  for (const change of changes) {
    const touches = (other: Change) => meets(change, other) || meets(other, change)
    const near = groups.filter((group) => group.some(touches))
    for (const group of near) groups.splice(groups.indexOf(group), 1)
    groups.push([...near.flat(), change])
  }
  return groups
}

const namesOf = (items: Item[]): string[] => items.flatMap(({ name, count }) => Array(count).fill(name))

const WOUNDS = /\bhas \+(\d) W\b/

/**
 * The number of each weapon, by the weapon's own name. The item's name can differ: a drone isn't named like its weapon.
 */
const weaponCounts = (items: Item[]): Record<string, number> =>
  Object.fromEntries(items.map(({ weapons, count }) => [weaponKey(weapons[0]!.name), count]))

function optionOf(items: Item[], card: CardWithKit): WeaponOption {
  const counts = items.filter(({ count, weapons }) => count > 1 && weapons.length)
  const gear = items.flatMap(({ ability }) => ability ?? [])
  const wounds = card.abilities
    .filter(({ name }) => gear.includes(name))
    .map(({ text }) => Number(WOUNDS.exec(text)?.[1] ?? 0))
  const added = Math.max(0, ...wounds)
  return {
    name: combinedName(namesOf(items)),
    weapons: items.flatMap(({ weapons }) => weapons),
    // Store the items' own names, to which requirements refer, if an item has several profiles.
    ...(items.some(({ weapons }) => weapons.length > 1) && { weaponNames: items.map(({ name }) => name) }),
    ...(counts.length && {
      weaponCounts: weaponCounts(counts),
    }),
    ...(gear.length && { grantsAbility: gear }),
    ...(added && { addWounds: added }),
  }
}

interface OptionRef {
  model: string
  option: string
  group: string
}

function compose(
  kinds: Kind[],
  changes: Change[],
  sizes: number[],
  card: CardWithKit,
  problems: string[],
): Composition {
  const single = kinds.length === 1 && kinds[0]!.max === 1
  const ranges = kinds.map((kind) =>
    sizes.map((size) => {
      const others = kinds.filter((other) => other !== kind)
      const sum = (key: 'min' | 'max') => others.reduce((total, other) => total + other[key], 0)
      return {
        min: Math.max(kind.min, size - sum('max')),
        max: Math.max(0, Math.min(kind.max, size - sum('min'))),
      }
    }),
  )
  const room = (i: number) => ranges[i]!.at(-1)!.max
  const fill = kinds.reduce((best, _, i) => (room(i) >= room(best) ? i : best), 0)
  const holder = kinds.find((_, i) => i !== fill) ?? kinds[0]!
  const limited = new Map<number, OptionRef[]>()

  const models = kinds.map((kind, i): CompModel => {
    const model: CompModel = { name: kind.name, fixedWeapons: [], weaponGroups: [] }
    const able = ({ needs }: Change) => needs.every(({ key }) => carries(kind, changes, key))
    const own = changes
      .filter((change) => (change.ofUnit ? kind === holder : change.kinds.includes(kind)))
      .filter(able)
    const taken = new Set<string>()
    const add = (group: WeaponGroup, used: number[][]) => {
      const names = model.weaponGroups.map(({ name }) => name)
      let name = group.name
      for (let n = 2; names.includes(name); n++) name = `${group.name} ${n}`
      for (const [at, option] of group.options.entries()) {
        if (taken.has(option.name)) option.key = `${name}: ${option.name}`
        taken.add(option.name)
        for (const id of used[at] ?? [])
          limited.set(id, [
            ...(limited.get(id) ?? []),
            { model: kind.name, option: option.name, group: name },
          ])
      }
      model.weaponGroups.push({ ...group, name })
    }
    const exchanges = own.filter(
      ({ from }) => from.length && from.every(({ key }) => carries(kind, own, key)),
    )
    const chosen = new Set<string>()
    const isOption = ({ key }: Item) =>
      !kind.items.some((item) => item.key === key) ||
      exchanges.some(({ from }) => from.some((item) => item.key === key))
    for (const group of connected(exchanges)) {
      const keys = new Set(group.flatMap(({ from, keeps }) => [...from.map(({ key }) => key), ...keeps]))
      const before = kind.items.filter(({ key }) => keys.has(key))
      const ways = waysOf(before, group, problems)
      if (ways.length < 2) continue
      for (const { key } of before) chosen.add(key)
      const options = ways.map(({ items }) => optionOf(items, card))
      add(
        { name: combinedName(before.map(({ name }) => name)), kind: 'one', options },
        ways.map(({ used }) => used),
      )
    }
    const extras = new Set<string>()
    for (const change of own.filter(({ from }) => !from.length)) {
      const needed = change.needs.filter(isOption)
      const most = change.upTo ?? (change.ofUnit ? mostOf(change, sizes.at(-1)!) : 1)
      const options = change.to.map((items): WeaponOption => {
        const one = change.upTo ? items.map((item) => ({ ...item, count: 1 })) : items
        const counted = one.map((item) => ({ ...item, count: item.count || 1 }))
        return {
          ...optionOf(counted, card),
          ...(change.upTo && { optMax: change.upTo }),
          ...(needed.length && { requires: needed.map(({ name }) => name) }),
        }
      })
      for (const { name } of options) {
        // If two sentences offered the same item, all picks in saved lists would go to the first option.
        if (extras.has(name)) problems.push(`not understood: two sentences offer ${name}`)
        extras.add(name)
      }
      const title = options.length > 1 ? 'Wargear' : options[0]!.name
      add(
        {
          name: title,
          kind: change.upTo || most > 1 ? 'multi' : 'optional',
          ...((change.upTo || most > 1 || options.length > 1) && { max: most }),
          options,
        },
        options.map(() => [change.id]),
      )
    }
    // Whether the model has an item with an ability more than once. The item then becomes an option, since fixed
    // abilities are stored without a number.
    const isPair = ({ ability, count }: Item) => Boolean(ability && count > 1)
    const left = kind.items.filter(({ key }) => !chosen.has(key))
    for (const item of left.filter(isPair)) {
      const option = optionOf([item], card)
      add({ name: option.name, kind: 'one', options: [option] }, [])
    }
    const fixed = left.filter((item) => !isPair(item))
    model.fixedWeapons = fixed.flatMap(({ weapons }) => weapons)
    const several = fixed.filter(({ count, weapons }) => count > 1 && weapons.length)
    if (several.length) model.fixedWeaponCounts = weaponCounts(several)
    const gear = fixed.flatMap(({ ability }) => ability ?? [])
    if (gear.length) model.fixedAbilities = gear.map((name) => ({ name, text: '' }))
    if (!single) setModelCountRange(model, ranges[i]!, sizes)
    if (i === fill && !single) {
      model.fill = true
      delete model.max
      delete model.sizeRules
    }
    return model
  })

  const caps = changes.flatMap(({ id, limit }): (SharedCap & { maxes: number[] })[] => {
    const options = limited.get(id)
    if (!limit || !options) return []
    const maxes = sizes.map((size) => mostOf({ limit }, size))
    return [{ key: '', max: maxes[0]!, maxes, options }]
  })
  return withoutUnreachableLimits(models, new Map(caps.map((cap, i) => [String(i), cap])), [], single, sizes)
}

/** How many models can make the change in a unit of this size. */
const mostOf = ({ limit }: Pick<Change, 'limit'>, size: number): number =>
  (limit?.max ?? 1) * (limit?.per ? Math.floor(size / limit.per) : 1)

/** Whether the model starts with the item, or can get it by one of the `changes`. */
const carries = (kind: Kind, changes: Change[], key: string): boolean =>
  kind.items.some((item) => item.key === key) ||
  changes.some(({ kinds, to }) => kinds.includes(kind) && to.flat().some((item) => item.key === key))
