import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { HH3Model, HH3Option, HH3OptionGroup, HH3SubUnit, HH3Unit, HH3Weapon } from '../data/records'
import { advantageSwapKey, wargearGrantsOf, weaponSwapOf } from './advantageKit'
import { exchangeableItemCount, exclusivePicks, remainingCap, slotMatePicks } from './exclusions'
import { type HH3OfferContext, memoizePerContext, modelCtx, nodeOpen, primarchsAllow, unitCtx } from './gates'
import { hh3GroupHidden } from './hiddenGroups'
import { modelCount, subUnitCount, subUnitModelCount } from './modelCounts'
import { comparableName } from './names'
import {
  groupKeyOf,
  groupUnlocked,
  hasPicks,
  optionNamed,
  picksInGroup,
  subKeyOf,
  upgradeGroupKeyOf,
  upgradeGroups,
} from './optionGroups'
import type { HH3FillConfig } from './records'

export interface LoadoutLine {
  name: string
  /** Absent if no number is shown. */
  count?: number
  weapon?: HH3Weapon
  wargearText?: string
  /** An item from an option group that the unit has without picking it. */
  isDefault?: true
  kit?: true
}

export interface LoadoutBlock {
  /** The model's English name, or "Upgrades" for the closing block of a unit or sub-unit, which belongs to no model. */
  model: string
  count: number
  subUnit?: string
  subCount?: number
  lines: LoadoutLine[]
}

const UPGRADES = 'Upgrades'

/** "Rapier · Gunner", or "Upgrades" for items that belong to no model. */
export const blockTitle = ({ subUnit, model, count }: LoadoutBlock): string =>
  [...(subUnit === undefined ? [] : [tg(subUnit)]), count === 0 ? tr('Upgrades') : tg(model)].join(' · ')

const isNamed = (name: string) => {
  const folded = comparableName(name)
  return (line: { name: string }) => comparableName(line.name) === folded
}

/** Makes the line for an option, a weapon or an upgrade in the list of what a unit carries. */
const lineOf = (
  item: { name: string; weapon?: HH3Weapon; wargearText?: string },
  more: Partial<LoadoutLine> = {},
): LoadoutLine => {
  const { name, weapon, wargearText = weapon?.wargearText } = item
  return { name, ...(weapon && { weapon }), ...(wargearText && { wargearText }), ...more }
}

const counted = (shown: boolean, count: number) => (shown ? { count } : {})

/** The options picked in a group, as lines. A weapon with a price per model is counted once for each model. */
function pickLines(
  config: HH3FillConfig | undefined,
  key: string,
  group: HH3OptionGroup,
  showCounts: boolean,
  bearers = 1,
) {
  return Object.entries(picksInGroup(config, key)).flatMap(([name, picked]) => {
    const option = picked > 0 ? optionNamed(group, name) : undefined
    if (!option) return []
    const { perModel, weapon } = option
    const count = perModel && weapon ? Math.max(picked, bearers) : picked
    const isCounted = (showCounts || count > 1) && (!perModel || weapon !== undefined)
    return [{ line: lineOf(option, counted(isCounted, count)), name, count }]
  })
}

const totalOf = (picks: readonly { count: number }[]) => picks.reduce((total, pick) => total + pick.count, 0)

/**
 * What is needed to list the wargear that a unit carries: the unit, its configuration, and functions that apply the
 * rules for its options.
 */
interface Loadout {
  unit: HH3Unit
  config: HH3FillConfig | undefined
  /**
   * Whether the unit has this weapon from its datasheet. It loses some weapons if a certain Primarch is in the army.
   */
  carried: (weapon: HH3Weapon) => boolean
  /** Whether the group is open to these models, so that they have its default items. */
  shown: (group: HH3OptionGroup, models: readonly HH3Model[], ofUpgrade?: boolean) => boolean
  /** How many of the bearers can choose from the group: one fewer for each pick in another group that rules it out. */
  free: (group: HH3OptionGroup, bearers: number) => number
  /** How many models have lost the group's default item because of picks that rule it out. */
  givenUp: (group: HH3OptionGroup, usual: HH3Option | undefined) => number
}

function loadoutOf(
  unit: HH3Unit,
  config: HH3FillConfig | undefined,
  context: HH3OfferContext | undefined,
): Loadout {
  const open = (group: HH3OptionGroup, models: readonly HH3Model[], ofUpgrade: boolean) => {
    if (!context) {
      const { legionGate, oathGate, panoplyGate, gateUnresolved, subTypeGate, modelTypeGate } = group
      if (legionGate || oathGate || panoplyGate || gateUnresolved) return false
      return !ofUpgrade || !(subTypeGate || modelTypeGate)
    }
    return nodeOpen(group, ofUpgrade ? unitCtx(context, models) : modelCtx(context, models[0]!))
  }
  return {
    unit,
    config,
    carried: (weapon) => primarchsAllow(weapon, context ?? {}),
    shown: (group, models, ofUpgrade = false) =>
      !hh3GroupHidden(group) &&
      groupUnlocked(unit, config, group, context?.advantage?.name) &&
      open(group, models, ofUpgrade),
    free: (group, models) => {
      const bearers = exchangeableItemCount(unit, config, group, models)
      const closing = exclusivePicks(unit, config, group.zeroedBy, group, {
        mutual: true,
        advantageName: context?.advantage?.name,
      })
      return remainingCap(bearers, group, closing)
    },
    givenUp: (group, usual) => exclusivePicks(unit, config, usual?.zeroedBy, group),
  }
}

/** What the models of one kind carry between them. */
function modelLines(
  { config, carried, shown, free, givenUp }: Loadout,
  model: HH3Model,
  bearers: number,
  keyOf: (index: number) => string,
): LoadoutLine[] {
  const many = bearers > 1
  const fixed = (model.fixedWeapons ?? []).filter(carried)
  const groups = (model.weaponGroups ?? []).map((group, index) => ({
    group,
    picks: pickLines(config, keyOf(index), group, many, bearers),
    mates: slotMatePicks(model, config, index, keyOf),
    isShown: shown(group, [model]),
  }))
  type Entry = (typeof groups)[number]
  // Whether the group's default is a fixed weapon, so that picks reduce the number on that weapon's line.
  const exchangesFixed = ({ group, isShown }: Entry) =>
    isShown && group.max !== 0 && group.default !== undefined && fixed.some(isNamed(group.default))

  // Whether the group needs an oath and another group already lists the same default.
  const isToldElsewhere = ({ oathGate, default: usual }: HH3OptionGroup) =>
    oathGate && groups.some(({ group, isShown }) => isShown && !group.oathGate && group.default === usual)

  const exchanged = new Map<string, number>()
  for (const entry of groups.filter(exchangesFixed)) {
    const { group, picks, mates } = entry
    const name = comparableName(group.default!)
    const own = totalOf(picks.filter((pick) => comparableName(pick.name) !== name))
    const gone = bearers - free(group, bearers) + own + mates
    exchanged.set(name, Math.min(bearers, (exchanged.get(name) ?? 0) + gone))
  }
  const lines = fixed.flatMap((weapon): LoadoutLine[] => {
    const gone = exchanged.get(comparableName(weapon.name)) ?? 0
    if (gone >= bearers) return []
    return [lineOf({ name: weapon.name, weapon }, counted(gone > 0 && many, bearers - gone))]
  })

  for (const entry of groups) {
    const { group, mates, isShown } = entry
    const { default: usual, printedKit } = group
    if (group.max === 0) continue
    const onFixed = exchangesFixed(entry)
    const picks = entry.picks.filter(
      ({ name }) => !(onFixed && comparableName(name) === comparableName(usual!)),
    )
    lines.push(...picks.map(({ line }) => line))
    const own = totalOf(picks)
    const { leaves } = group
    if (leaves && own > 0) lines.push(lineOf({ name: leaves.name, weapon: leaves }, counted(many, own)))
    const taken = own + mates

    if (printedKit && isShown && (printedKit.keep === 'always' || taken === 0) && free(group, 1) > 0) {
      for (const [name, each] of Object.entries(printedKit.items)) {
        if (!(each > 0) || entry.picks.some((pick) => pick.name === name)) continue
        const count = each * bearers
        const item = optionNamed(group, name) ?? { name }
        lines.push(lineOf(item, { ...counted(count > 1, count), isDefault: true, kit: true }))
      }
    }

    if (usual === undefined || onFixed || !isShown || isToldElsewhere(group)) continue
    const option = optionNamed(group, usual)
    const left = Math.max(0, free(group, bearers) - taken - givenUp(group, option))
    if (left === 0) continue
    const at = lines.findIndex((line) => line.isDefault && line.name === usual)
    const there = lines[at]
    if (there) {
      // If another group already lists the same default, such as a gun on the other arm, add to its count. Items of the
      // standard kit already have their full count.
      if (!there.kit) lines[at] = { ...there, count: (there.count ?? bearers) + left }
      continue
    }
    const showCount = option !== undefined && (many || left > 1) && (group.kind !== 'one' || taken > 0)
    lines.push(lineOf(option ?? { name: usual }, { ...counted(showCount, left), isDefault: true }))
  }
  return lines
}

/**
 * Takes `taken` items away from a line, and drops the line if nothing is left. `there` is the number of items if the
 * line shows no count.
 */
const less = (line: LoadoutLine, taken: number, there: number, showCount: boolean): LoadoutLine[] => {
  const left = (line.count ?? there) - taken
  const { count: _count, ...rest } = line
  return left > 0 ? [{ ...rest, ...counted(showCount, left) }] : []
}

/**
 * Adds what a unit gets through its prime advantage to the list of its wargear: a weapon in exchange for another, and
 * extra items.
 */
function addAdvantage(blocks: LoadoutBlock[], { unit, config }: Loadout, context: HH3OfferContext) {
  const { advantage, advantageKit: kit } = context
  if (!advantage) return
  const trade = weaponSwapOf(advantage, unit)
  const from = trade ? [trade.from, ...(trade.alsoFrom ?? [])] : []
  const block = blocks.find(({ lines }) => from.some((name) => lines.some(isNamed(name)))) ?? blocks[0]
  if (!block) return
  const many = block.count > 1

  const picks = picksInGroup(config, advantageSwapKey(advantage.name))
  const forced = trade && !trade.optional && trade.to.length === 1 ? trade.to[0] : undefined
  const target = Object.keys(picks).find((name) => picks[name]! > 0) ?? forced
  if (trade && target !== undefined) {
    const profiles = Object.entries(kit?.trade ?? {})
    const weapon =
      ownPropertyOf(kit?.trade, target) ?? profiles.find(([name]) => isNamed(target)({ name }))?.[1]
    const traded = lineOf({ name: target, weapon }, counted(many, 1))
    const lessOne = (name: string, inPlace: LoadoutLine[]) => {
      const at = block.lines.findIndex(isNamed(name))
      if (at < 0) return false
      block.lines.splice(at, 1, ...less(block.lines[at]!, 1, block.count, many), ...inPlace)
      return true
    }
    const [first, ...further] = from
    const found = lessOne(first!, [traded])
    if (!found && !trade.optional) block.lines.push(traded)
    if (found || !trade.optional) for (const name of further) lessOne(name, [])
  }

  const gains = kit?.gains ?? wargearGrantsOf(advantage).map((name) => ({ name }))
  for (const item of gains) if (!block.lines.some(isNamed(item.name))) block.lines.push(lineOf(item))
}

/** Whether the group is about a detachment, not wargear. */
const ofDetachment = (group: HH3OptionGroup) => /\bdetachment\b/i.test(group.name)

function subUnitBlocks(loadout: Loadout, sub: HH3SubUnit): LoadoutBlock[] {
  const { unit, config } = loadout
  const copies = subUnitCount(unit, config, sub.name)
  if (copies <= 0) return []
  const place = { subUnit: sub.name, subCount: copies }

  // Items picked from the sub-unit's upgrades. If they replace an item of a model, they are listed with that model.
  const replacements = upgradeGroups(sub)
    .filter(({ group }) => !ofDetachment(group))
    .map(({ upgrade, group, index }) => {
      const key = subKeyOf(sub.name, upgradeGroupKeyOf(upgrade.name, index))
      const picks = pickLines(config, key, group, copies > 1)
      return {
        usual: group.default,
        lines: picks.map(({ line }) => line),
        count: totalOf(picks),
        used: false,
      }
    })
    .filter(({ lines }) => lines.length > 0)

  const blocks = sub.models.map((model): LoadoutBlock => {
    const count = subUnitModelCount(model)
    const bearers = count * copies
    const keyOf = (index: number) => subKeyOf(sub.name, groupKeyOf(model.name, index))
    const lines = modelLines(loadout, model, bearers, keyOf)
    for (const replacement of replacements) {
      const { usual, used } = replacement
      const at = used || !usual ? -1 : lines.findIndex(isNamed(usual))
      if (at < 0) continue
      replacement.used = true
      // Reduce the count of the original item by the number of replacements, and list the replacements after it.
      lines.splice(at, 1, ...less(lines[at]!, replacement.count, bearers, bearers > 1), ...replacement.lines)
    }
    return { model: model.name, count, ...place, lines }
  })
  const rest = replacements.filter(({ used }) => !used).flatMap(({ lines }) => lines)
  return rest.length > 0 ? [...blocks, { model: UPGRADES, count: 0, ...place, lines: rest }] : blocks
}

function upgradeLines({ unit, config, shown, free }: Loadout): LoadoutLine[] {
  const lines = (unit.upgrades ?? [])
    .filter((upgrade) => !upgrade.group && (upgrade.fixed || ownPropertyOf(config?.upgrades, upgrade.name)))
    .map(({ name, weapon }) => lineOf({ name, weapon }))

  for (const { upgrade, group, index } of upgradeGroups(unit)) {
    if (ofDetachment(group)) continue
    const key = upgradeGroupKeyOf(upgrade.name, index)
    const picks = pickLines(config, key, group, true).map(({ line, ...pick }) => ({
      ...pick,
      line: pick.count > 1 ? line : lineOf(optionNamed(group, pick.name)!),
    }))
    const { printedKit, default: usual } = group
    const isOpen = shown(group, unit.models, true) && free(group, 1) !== 0
    // If the group exchanges an item that is already listed for the whole unit, replace that item's line.
    const own = usual === undefined ? -1 : lines.findIndex(isNamed(usual))
    if (own >= 0 && (isOpen || picks.length > 0)) lines.splice(own, 1)
    lines.push(...picks.map(({ line }) => line))
    if (!isOpen) continue

    const untouched = !hasPicks(picksInGroup(config, key))
    const items = printedKit && (printedKit.keep === 'always' || untouched) ? printedKit.items : {}
    const printed = Object.entries(items).filter(
      ([name, count]) => count > 0 && !picks.some((pick) => pick.name === name),
    )
    for (const [name, count] of printed) {
      const at = lines.findIndex((line) => line.kit && line.name === name)
      if (at >= 0) lines[at] = { ...lines[at]!, count: (lines[at]!.count ?? 1) + count }
      else {
        const item = optionNamed(group, name) ?? { name }
        lines.push(lineOf(item, { ...counted(count > 1, count), isDefault: true, kit: true }))
      }
    }
    const option = untouched ? optionNamed(group, usual) : undefined
    if (option && !printed.some(([name]) => name === usual)) lines.push(lineOf(option, { isDefault: true }))
  }
  return lines
}

function build(unit: HH3Unit, config: HH3FillConfig, context?: HH3OfferContext): LoadoutBlock[] {
  const loadout = loadoutOf(unit, config, context)
  const blocks = unit.models.flatMap((model): LoadoutBlock[] => {
    const count = modelCount(unit, config, model.name)
    const keyOf = (index: number) => groupKeyOf(model.name, index)
    return count > 0 ? [{ model: model.name, count, lines: modelLines(loadout, model, count, keyOf) }] : []
  })
  if (context) addAdvantage(blocks, loadout, context)
  blocks.push(...(unit.subUnits ?? []).flatMap((sub) => subUnitBlocks(loadout, sub)))

  const upgrades = upgradeLines(loadout)
  if (upgrades.length === 0) return blocks
  const [only, ...others] = blocks
  if (only && others.length === 0 && !only.subUnit && only.count === 1) only.lines.push(...upgrades)
  else blocks.push({ model: UPGRADES, count: 0, lines: upgrades })
  return blocks
}

const inPlace = memoizePerContext(build)

/**
 * What a unit's models carry with this configuration, by kind of model, and its upgrades. Cached, so callers must not
 * change it.
 */
export const configuredLoadout = (
  unit: HH3Unit,
  config?: HH3FillConfig,
  context?: HH3OfferContext,
): readonly LoadoutBlock[] => inPlace(unit, config, context)
