import { unlessEmpty, withFields } from '@/basics/fields'
import { memoize } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tr } from '@/i18n/tr'
import type { HH3Option, HH3Unit } from '../data/records'
import { advantageSwapGroup, advantageSwapKey, advantageSwapPrice } from '../lists/advantageKit'
import { validateConfig } from '../lists/configChecks'
import { pickWeightedCap } from '../lists/exclusions'
import { choosableOptions, type HH3OfferContext, modelCtx, nodeOpen, unitCtx } from '../lists/gates'
import { modelCount, modelMinCount, subUnitEntries, unitModelTotal } from '../lists/modelCounts'
import { currentUpgradeName, renamedOptionIn, wasUnitUpgrade } from '../lists/nameChanges'
import { comparableName } from '../lists/names'
import { optionHeadroom } from '../lists/offers'
import {
  groupCapOf,
  groupsOf,
  isStandardWargear,
  type OptionGroupInUnit,
  picksInGroup,
  subGroupCaps,
} from '../lists/optionGroups'
import type { HH3CountsByName, HH3FillConfig } from '../lists/records'
import { priceOfPick, unitCost } from '../lists/unitCost'
import { optionGroupOrder } from './listText'

// Turns the wargear in the text of a list into picks. The text names items, but not the option groups that they belong
// to. If several groups have an item, the printed price and the unit's rules decide.

interface Offer extends OptionGroupInUnit {
  option: HH3Option
}

const isFree = ({ points }: { points?: number }) => !points

interface UnitNames {
  /** All options that can be picked, by normalised name, in the order of their groups. */
  offers: ReadonlyMap<string, readonly Offer[]>
  /** Names of the wargear that the unit has without picking it. */
  carried: ReadonlySet<string>
  /** Names of all wargear and models, to recognise a name that contains a comma. */
  known: ReadonlySet<string>
}

const namesOf = memoize((unit: HH3Unit): UnitNames => {
  const offers = new Map<string, Offer[]>()
  const carried = new Set<string>()
  for (const place of groupsOf(unit)) {
    const { default: usual, options, printedKit } = place.group
    const free = options.find(({ name }) => name === usual)
    if (usual !== undefined && (!free || isFree(free))) carried.add(comparableName(usual))
    for (const name of Object.keys(printedKit?.items ?? {})) carried.add(comparableName(name))
    for (const option of options) {
      if (isStandardWargear(place.group, option.name) && isFree(option)) continue
      const key = comparableName(option.name)
      const same = offers.get(key)
      if (same) same.push({ ...place, option })
      else offers.set(key, [{ ...place, option }])
    }
  }
  const fixed = unit.models.flatMap(({ fixedWeapons = [] }) =>
    fixedWeapons.map(({ name }) => comparableName(name)),
  )
  for (const name of fixed) carried.add(name)
  const others = [...unit.models, ...(unit.upgrades ?? [])].map(({ name }) => comparableName(name))
  return { offers, carried, known: new Set([...offers.keys(), ...carried, ...others]) }
})

/** Options that had this name before they were renamed, for older texts. */
const offersByOldName = (unit: HH3Unit, name: string): readonly Offer[] =>
  groupsOf(unit).flatMap((place) => {
    const { options } = place.group
    const current = renamedOptionIn(
      options.map((option) => option.name),
      name,
    )
    const option = options.find((entry) => entry.name === current)
    return option ? [{ ...place, option }] : []
  })

/* ---- The lines below a unit ---- */

const COUNTED = /^(\d+)[×x] (.+)$/i

interface Part {
  count: number
  name: string
}

const partOf = (text: string): Part => {
  const [, count, name] = COUNTED.exec(text) ?? []
  return count === undefined ? { count: 1, name: text } : { count: Number(count), name: name!.trim() }
}

export const isUnitDetailLine = (line: string): boolean => COUNTED.test(line) || line.includes(', ')

/** Splits a line at its commas, except for a comma within a known name. */
function splitParts(unit: HH3Unit, content: string): string[] {
  const { known } = namesOf(unit)
  const isKnown = (text: string) => known.has(comparableName(partOf(text).name))
  const parts: string[] = []
  const pieces = content.split(', ')
  for (let at = 0; at < pieces.length; at++) {
    const joined = at + 1 < pieces.length ? `${pieces[at]}, ${pieces[at + 1]}` : undefined
    if (joined !== undefined && !isKnown(pieces[at]!) && isKnown(joined)) {
      parts.push(joined)
      at++
    } else parts.push(pieces[at]!.trim())
  }
  return parts.filter(Boolean)
}

/** Reads the configuration of one printed unit, line by line. */
export interface KitReader {
  line: (content: string) => void
  /** Call this after the last line. Returns the unit's configuration, or undefined if it is empty. */
  finish: () => HH3FillConfig | undefined
}

export function readKit(
  unit: HH3Unit,
  context: HH3OfferContext,
  printedPoints: number,
  tell: (issue: string) => void,
): KitReader {
  const models = new Map(unit.models.map(({ name }) => [comparableName(name), name]))
  const crews = new Map(subUnitEntries(unit).map(({ sub: { name } }) => [comparableName(name), name]))
  const modelCounts: HH3CountsByName = {}
  const subCounts: HH3CountsByName = {}
  const kit: string[] = []
  const addTo = (counts: HH3CountsByName, name: string, n: number) => {
    counts[name] = (ownPropertyOf(counts, name) ?? 0) + n
  }
  return {
    line(content) {
      const parts = splitParts(unit, content)
      const counted = parts.map((part) => ({ ...partOf(part), isCounted: COUNTED.test(part) }))
      const isComposition = counted.every(
        ({ name, isCounted }) =>
          isCounted && (models.has(comparableName(name)) || crews.has(comparableName(name))),
      )
      if (!isComposition) {
        kit.push(...parts)
        return
      }
      for (const { count, name } of counted) {
        const model = models.get(comparableName(name))
        if (model !== undefined) addTo(modelCounts, model, count)
        else addTo(subCounts, crews.get(comparableName(name))!, count)
      }
    },
    finish() {
      if (Object.keys(modelCounts).length > 0) {
        // Models that the text doesn't mention are at their minimum, not at their default number.
        for (const model of unit.models) {
          const least = modelMinCount(model)
          if (
            ownPropertyOf(modelCounts, model.name) === undefined &&
            modelCount(unit, {}, model.name) > least
          ) {
            modelCounts[model.name] = least
          }
        }
      }
      const sized = withFields<HH3FillConfig>(
        {},
        { modelCounts: unlessEmpty(modelCounts), subCounts: unlessEmpty(subCounts) },
      )
      const asPrinted = inPrintedOrder(unit, context, sized, kit, printedPoints)
      const config =
        asPrinted ?? atPrintedPrice(unit, context, placeKit(unit, context, sized, kit, tell), printedPoints)
      return unlessEmpty(config)
    },
  }
}

/* ---- Finding the group of each item ---- */

const isOpen = ({ model, group, option, sub }: Offer, unit: HH3Unit, context: HH3OfferContext): boolean => {
  const here = model && !sub ? modelCtx(context, model) : unitCtx(context, sub?.models ?? unit.models)
  return nodeOpen(group, here) && nodeOpen(option, here)
}

/**
 * How many more of the option its group allows. Options that exclude each other are found later, when the unit is
 * checked.
 */
function roomFor(unit: HH3Unit, context: HH3OfferContext, config: HH3FillConfig, offer: Offer): number {
  const { key, group, model, sub, option } = offer
  const picks = picksInGroup(config, key)
  const models = unitModelTotal(unit, config)
  const own = ownPropertyOf(picks, option.name) ?? 0
  const headroom = (cap: number, bearers: number) =>
    optionHeadroom(unit, config, { key, group, cap, bearers }, option.name) - own
  if (sub) {
    const { cap, slots } = subGroupCaps(unit, config, sub).find((entry) => entry.key === key)!
    return headroom(cap, slots)
  }
  const bearers = model ? modelCount(unit, config, model.name) : 1
  if (bearers <= 0) return 0
  const here = model ? modelCtx(context, model) : unitCtx(context, unit.models)
  const cap = groupCapOf(group, choosableOptions(group, here), bearers, models)
  return headroom(pickWeightedCap(unit, config, group, cap), bearers)
}

const withPick = (config: HH3FillConfig, key: string, name: string, more: number): HH3FillConfig => {
  const picks = picksInGroup(config, key)
  const count = (ownPropertyOf(picks, name) ?? 0) + more
  const changed: HH3CountsByName = withFields(picks, { [name]: count > 0 ? count : undefined })
  const choices = withFields(config.choices ?? {}, { [key]: unlessEmpty(changed) })
  return withFields(config, { choices: unlessEmpty(choices) })
}

/** Something that a printed item may come from: an option group, an advantage or an upgrade. */
interface ItemSource {
  rank: number
  price: number
  /** The option's name in its group. */
  name: string
  fits: (config: HH3FillConfig, count: number) => boolean
  take: (config: HH3FillConfig, count: number) => HH3FillConfig
}

const MOST_STEPS = 300

/**
 * Finds the group of each item by the order in which the app prints them: group by group, each sorted by name. If
 * several groups remain possible, the price decides. Undefined if the items are in another order.
 */
function inPrintedOrder(
  unit: HH3Unit,
  context: HH3OfferContext,
  sized: HH3FillConfig,
  kit: readonly string[],
  printed: number,
): HH3FillConfig | undefined {
  const sourcesOf = memoize(({ name }: Part) => sourcesIn(unit, context, sized, name))
  const parts = kit.map(partOf)
  // For each item, the possible total prices of this item and all items after it.
  const reach: ReadonlySet<number>[] = [new Set([0])]
  for (const part of [...parts].reverse()) {
    const prices = new Set(sourcesOf(part).map(({ price }) => price * part.count))
    reach.unshift(new Set([...reach[0]!].flatMap((sum) => [...prices].map((price) => price + sum))))
  }
  const missing = printed - unitCost(unit, sized)
  const priced = printed > 0 && reach[0]!.has(missing)
  // Issues that the unit has without any picks, since the player still has to choose something. They are ignored below.
  const open = validateConfig(unit, sized, context.advantage)
  let steps = 0

  const search = (
    at: number,
    config: HH3FillConfig,
    left: number,
    last?: ItemSource,
  ): HH3FillConfig | undefined => {
    const part = parts[at]
    if (!part) {
      const issues = validateConfig(unit, config, context.advantage)
      return issues.every((issue) => open.includes(issue)) ? config : undefined
    }
    for (const source of sourcesOf(part)) {
      const rest = left - source.price * part.count
      const isNext =
        !last ||
        source.rank > last.rank ||
        (source.rank === last.rank && source.name.localeCompare(last.name) > 0)
      if (!isNext || (priced && !reach[at + 1]!.has(rest)) || !source.fits(config, part.count)) continue
      if (++steps > MOST_STEPS) return
      const found = search(at + 1, source.take(config, part.count), rest, source)
      if (found) return found
    }
  }
  return search(0, sized, missing)
}

/** All possible sources of an item, in the order in which they are printed. */
function sourcesIn(
  unit: HH3Unit,
  context: HH3OfferContext,
  sized: HH3FillConfig,
  name: string,
): ItemSource[] {
  const folded = comparableName(name)
  const ranks = optionGroupOrder(unit)
  const offers = (namesOf(unit).offers.get(folded) ?? []).filter((offer) => isOpen(offer, unit, context))
  // Prefer an exact match, since the options of some groups only differ in letter case.
  const exact = offers.filter(({ option }) => option.name.trim() === name)
  const picked = (exact.length > 0 ? exact : offers)
    .map(
      (offer): ItemSource => ({
        rank: ranks.get(offer.key)!,
        price: priceOfPick(unit, sized, offer.option),
        name: offer.option.name,
        fits: (config, count) =>
          offer.group.capFromPicks !== undefined || count <= roomFor(unit, context, config, offer),
        take: (config, count) => withPick(config, offer.key, offer.option.name, count),
      }),
    )
    .sort((a, b) => a.rank - b.rank)
  const { advantage } = context
  const traded = advantageSwapGroup(advantage)?.options.find(
    (option) => comparableName(option.name) === folded,
  )
  const upgrade = upgradeNamed(unit, name)
  return [
    ...picked,
    ...(traded
      ? [
          {
            rank: ranks.size,
            price: advantageSwapPrice(advantage!.name, traded.name),
            name: traded.name,
            fits: (_config: HH3FillConfig, count: number) => count === 1,
            take: (config: HH3FillConfig) =>
              withPick(config, advantageSwapKey(advantage!.name), traded.name, 1),
          },
        ]
      : []),
    ...(upgrade
      ? [
          {
            rank: ranks.size + 1,
            price: priceOfPick(unit, sized, upgrade),
            name: upgrade.name,
            fits: (_config: HH3FillConfig, count: number) => count === 1,
            take: (config: HH3FillConfig) => withUpgrade(config, upgrade.name),
          },
        ]
      : []),
  ]
}

const upgradeNamed = (unit: HH3Unit, name: string) =>
  unit.upgrades?.find((upgrade) => !upgrade.group && upgrade.name === currentUpgradeName(unit, name))

const withUpgrade = (config: HH3FillConfig, name: string): HH3FillConfig => ({
  ...config,
  upgrades: { ...config.upgrades, [name]: true },
})

/** Puts each printed item into the first group that has room for it. */
function placeKit(
  unit: HH3Unit,
  context: HH3OfferContext,
  sized: HH3FillConfig,
  kit: readonly string[],
  tell: (issue: string) => void,
): HH3FillConfig {
  const { offers, carried } = namesOf(unit)
  let config = sized

  /** Adds up to `count` items wherever there is room, and returns how many were left over. */
  const place = (found: readonly Offer[], count: number): number => {
    let left = count
    for (const offer of found) {
      if (left <= 0) break
      if (!isOpen(offer, unit, context)) continue
      const taken = Math.min(left, roomFor(unit, context, config, offer))
      if (taken <= 0) continue
      config = withPick(config, offer.key, offer.option.name, taken)
      left -= taken
    }
    return left
  }
  const parts = kit.map((text) => ({ text, whole: partOf(text), left: partOf(text).count }))
  type Waiting = (typeof parts)[number]
  /**
   * Gives the unit a printed item such as "9× Power fist". Returns false if some still have to be placed: `part.left`
   * says how many.
   */
  const settle = (part: Waiting): boolean => {
    const { name } = part.whole
    // Also try the whole text, since the name itself may begin with a number.
    for (const [wanted, count] of [[name, part.left], ...(name === part.text ? [] : [[part.text, 1]])] as [
      string,
      number,
    ][]) {
      const key = comparableName(wanted)
      const found = offers.get(key) ?? offersByOldName(unit, wanted)
      // Older lists name wargear of all models only once, not once per model.
      const isForAll = wanted === part.text && found.some((offer) => wasUnitUpgrade(unit, offer))
      const all = isForAll ? unitModelTotal(unit, config) : count
      const over = place(found, all)
      const left = isForAll && over < all ? 0 : over
      if (left === 0 || carried.has(key)) return true
      const upgrade = upgradeNamed(unit, wanted)
      if (upgrade) {
        config = withUpgrade(config, upgrade.name)
        return true
      }
      if (left < count) part.left = left
    }
    return false
  }

  const trade = tradedPart(context, kit)
  if (trade) config = withPick(config, trade.key, trade.name, 1)
  let waiting = parts.filter((_, at) => at !== trade?.at)
  // Some groups only open once another item has been placed, so keep trying until no more items can be placed.
  for (let before = -1; waiting.length > 0 && waiting.length !== before; ) {
    before = waiting.length
    waiting = waiting.filter((part) => !settle(part))
  }
  for (const { text: part, whole, left } of waiting) {
    const values = { name: unit.name, part }
    tell(
      left < whole.count
        ? tr('{name}: only {v} of "{part}" fit the unit\'s groups', { ...values, v: whole.count - left })
        : tr('{name}: unrecognized kit "{part}"', values),
    )
  }
  return config
}

/**
 * Finds the weapon that the unit got through its advantage: the last item with a suitable name, since it is printed
 * last.
 */
function tradedPart({ advantage }: HH3OfferContext, kit: readonly string[]) {
  const group = advantageSwapGroup(advantage)
  if (!advantage || !group) return
  const names = new Map(group.options.map(({ name }) => [comparableName(name), name]))
  const at = kit.findLastIndex((part) => names.has(comparableName(part)))
  if (at < 0) return
  return { at, key: advantageSwapKey(advantage.name), name: names.get(comparableName(kit[at]!))! }
}

/* ---- The printed price ---- */

interface Move {
  from: string
  to: string
  name: string
  /** The item's name in the option group `to`, which may be spelled differently. */
  newName: string
  count: number
  /** How much the unit's price changes if the item comes from the option group `to` instead of `from`. */
  price: number
}

/**
 * All ways to move picks to another group that has the same item. Skips groups of models that the unit doesn't have.
 */
function movesIn(unit: HH3Unit, context: HH3OfferContext, config: HH3FillConfig): Move[] {
  const total = unitModelTotal(unit, config)
  const priceOf = ({ points = 0, perModel }: HH3Option) => points * (perModel ? total : 1)
  const { advantage } = context
  const tradeKey = advantage && advantageSwapKey(advantage.name)
  const moves = Object.entries(config.choices ?? {}).flatMap(([from, picks]) =>
    Object.entries(picks).flatMap(([name, count]): Move[] => {
      const places = namesOf(unit).offers.get(comparableName(name)) ?? []
      const source = places.find(({ key }) => key === from)?.option
      const old = from === tradeKey ? advantageSwapPrice(advantage!.name, name) : source ? priceOf(source) : 0
      return places
        .filter(
          (offer) =>
            offer.key !== from &&
            !offer.sub &&
            isOpen(offer, unit, context) &&
            (!offer.model || modelCount(unit, config, offer.model.name) > 0),
        )
        .flatMap(({ key: to, option }) =>
          (count > 1 ? [1, count] : [1]).map((moved) => ({
            from,
            to,
            name,
            newName: option.name,
            count: moved,
            price: moved * (priceOf(option) - old),
          })),
        )
    }),
  )
  return moves.sort(
    (a, b) =>
      a.name.localeCompare(b.name) ||
      a.to.localeCompare(b.to) ||
      a.from.localeCompare(b.from) ||
      a.count - b.count,
  )
}

const moved = (config: HH3FillConfig, { from, to, name, newName, count }: Move): HH3FillConfig =>
  withPick(withPick(config, from, name, -count), to, newName, count)

/** Moves one or two picks to other groups if the unit then has its printed price and breaks no rule. */
function atPrintedPrice(
  unit: HH3Unit,
  context: HH3OfferContext,
  config: HH3FillConfig,
  printed: number,
): HH3FillConfig {
  const isSound = (candidate: HH3FillConfig) =>
    validateConfig(unit, candidate, context.advantage).length === 0
  const missing = printed - unitCost(unit, config)
  if (printed === 0 || !config.choices || (missing === 0 && isSound(config))) return config
  const moves = movesIn(unit, context, config)
  // Try to reach the printed price by moving one picked item to another option group, then by moving two. The price
  // changes of two moves add up, since no move changes the number of models.
  for (const move of moves) {
    if (move.price !== missing) continue
    const candidate = moved(config, move)
    if (isSound(candidate)) return candidate
  }
  for (const [at, first] of moves.entries()) {
    for (const second of moves.slice(at + 1)) {
      if (first.price + second.price !== missing) continue
      if (first.from === second.from && first.name === second.name) continue
      const candidate = moved(moved(config, first), second)
      if (isSound(candidate)) return candidate
    }
  }
  return config
}
