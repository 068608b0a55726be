import { memoize } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tr } from '@/i18n/tr'
import type { HH3Option, HH3OptionGroup, HH3Unit, HH3UnitOrSubUnit } from '../data/records'
import { advantageSwapGroup, advantageSwapKey, carriesItem, weaponSwapOf } from './advantageKit'
import { isArmouryOpen } from './armouries'
import {
  exchangeClosers,
  exchangeRoom,
  exclusivePicks,
  type ItemStillCarried,
  itemStillCarried,
  slotMatePicks,
  zeroedCap,
} from './exclusions'
import {
  choosableOptions,
  type HH3OfferContext,
  memoizePerContext,
  modelCtx,
  nodeOpen,
  unitCtx,
} from './gates'
import { hh3GroupHidden } from './hiddenGroups'
import { modelCount, subUnitEntries, unitModelTotal } from './modelCounts'
import { comparableName, isSameIgnoringCase } from './names'
import {
  capOf,
  groupCapOf,
  groupKeyOf,
  groupsOf,
  groupUnlocked,
  hasPicks,
  optionNamed,
  optionPerBearerCap,
  optionSelfCap,
  optionsTitle,
  perBearerCap,
  picksInGroup,
  picksTotal,
  ruleKeyedPicks,
  subGroupCaps,
  subsetPicksTotal,
  upgradeGroupKeyOf,
  upgradeGroups,
} from './optionGroups'
import type { HH3CountsByName, HH3FillConfig } from './records'

/** A group of options that a unit can choose from now, such as the weapons for one of its models. */
export interface GroupOffer {
  key: string
  group: HH3OptionGroup
  scope: 'advantage' | 'model' | 'upgrade' | 'sub'
  /** Name of the advantage, model, upgrade or sub-unit that offers this option group. */
  owner: string
  bearers: number
  /** Infinity if nothing limits the picks. */
  cap: number
  /** The options that can be picked, in the order of the game data, without the group's default item. */
  choosable: readonly HH3OptionGroup['options'][number][]
  /**
   * The item that models keep if they pick nothing from the group. Only set if the group belongs to a model and has a
   * default item.
   */
  kept?: ItemStillCarried
}

/** The wargear that a unit may take with its present configuration. */
export function offeredGroups(
  unit: HH3Unit,
  config: HH3FillConfig | undefined,
  context: HH3OfferContext = {},
): GroupOffer[] {
  const models = unitModelTotal(unit, config)
  const { advantage } = context
  const trade = weaponSwapOf(advantage, unit)
  const tradeGroup = advantageSwapGroup(advantage, unit)

  const shown = (group: HH3OptionGroup, here: HH3OfferContext) =>
    !hh3GroupHidden(group) && nodeOpen(group, here) && groupUnlocked(unit, config, group, advantage?.name)
  const suppressed = ({ default: usual }: HH3OptionGroup) =>
    !!tradeGroup && !!trade?.inPlaceOfUsual && usual !== undefined && isSameIgnoringCase(usual, trade.from)
  const isClosed = (group: HH3OptionGroup, { zeroedBy }: HH3Option, bearers: number) =>
    zeroedBy &&
    exclusivePicks(unit, config, zeroedBy, group, { advantageName: advantage?.name }) >= Math.max(bearers, 1)
  const choosable = (key: string, group: HH3OptionGroup, here: HH3OfferContext, bearers: number) =>
    choosableOptions(group, here).filter(
      (option) => !isClosed(group, option, bearers) && isArmouryOpen(unit, config, here, key, option),
    )
  const capFor = (group: HH3OptionGroup, options: GroupOffer['choosable'], bearers: number) =>
    zeroedCap(unit, config, group, groupCapOf(group, options, bearers, models), bearers, advantage?.name)
  const untouched = (key: string) => !hasPicks(picksInGroup(config, key))

  const offers: GroupOffer[] = []

  if (advantage && trade && tradeGroup) {
    const key = advantageSwapKey(advantage.name)
    if (!trade.optional || !untouched(key) || carriesItem(unit, config, trade.from)) {
      const options = tradeGroup.options.filter((option) => option.name !== tradeGroup.default)
      const withProfile = options.map((option) => {
        const weapon = ownPropertyOf(context.advantageKit?.trade, option.name)
        return weapon ? { ...option, weapon } : option
      })
      offers.push({
        key,
        group: tradeGroup,
        scope: 'advantage',
        owner: advantage.name,
        bearers: 1,
        cap: 1,
        choosable: withProfile,
      })
    }
  }

  for (const model of unit.models) {
    const bearers = modelCount(unit, config, model.name)
    if (bearers <= 0) continue
    const here = modelCtx(context, model)
    for (const [index, group] of (model.weaponGroups ?? []).entries()) {
      if (group.max === 0 || suppressed(group) || !shown(group, here)) continue
      const key = groupKeyOf(model.name, index)
      const options = choosable(key, group, here, bearers)
      if (options.length === 0) continue
      let cap = capFor(group, options, bearers)
      if (group.exchangeSlot) {
        const { exchangeSlot } = group
        const { owner } = exchangeClosers(model, exchangeSlot)
        const isTraded = owner && suppressed(owner)
        const room = isTraded ? 0 : exchangeRoom(unit, config, model, exchangeSlot, advantage?.name)
        cap = Math.min(cap, Math.max(0, room - slotMatePicks(model, config, index)))
      }
      const closable = group.zeroedBy || group.capFromPicks || group.exchangeSlot
      if (cap === 0 && closable && untouched(key)) continue
      const kept = itemStillCarried(unit, config, model, index, advantage?.name)
      offers.push({ key, group, scope: 'model', owner: model.name, bearers, cap, choosable: options, kept })
    }
  }

  const wholeUnit = unitCtx(context, unit.models)
  for (const { upgrade, group, index } of upgradeGroups(unit)) {
    if (!shown(group, wholeUnit) || !isChoice(unit, group, wholeUnit)) continue
    const key = upgradeGroupKeyOf(upgrade.name, index)
    const options = choosable(key, group, wholeUnit, 1)
    const cap = capFor(group, options, 1)
    if (cap === 0 && (group.zeroedBy || group.capFromPicks) && untouched(key)) continue
    offers.push({ key, group, scope: 'upgrade', owner: upgrade.name, bearers: 1, cap, choosable: options })
  }

  for (const { sub } of subUnitEntries(unit)) {
    const here = unitCtx(context, sub.models)
    for (const { key, group, slots, cap: own } of subGroupCaps(unit, config, sub)) {
      if (group.max === 0 || !shown(group, here)) continue
      const options = choosable(key, group, here, slots)
      if (options.length === 0) continue
      const cap = Math.min(own, capFor(group, options, slots))
      if (cap === 0 && group.zeroedBy) continue
      offers.push({ key, group, scope: 'sub', owner: sub.name, bearers: slots, cap, choosable: options })
    }
  }
  return offers
}

/**
 * Whether the player has to choose something from the group, such as a weapon or a trait. Leaves out groups with a
 * price per model, which `groupPickIssues` checks.
 */
const mustBeChosen = ({ min, default: usual, printedKit, options }: HH3OptionGroup) =>
  !!min && usual === undefined && !printedKit && !options.some(({ perModel }) => perModel)

const comesUnarmed = memoize((unit: HH3Unit) => groupsOf(unit).some(({ group }) => mustBeChosen(group)))

/** Weapons and traits that still have to be chosen. */
export const unarmedIssues = memoizePerContext(
  (unit, config, context: HH3OfferContext): readonly string[] => {
    const offers = comesUnarmed(unit) ? offeredGroups(unit, config, context) : []
    return offers
      .filter(({ group }) => mustBeChosen(group))
      .flatMap(({ key, group, bearers, cap }) => {
        const need = Math.min(group.min! * bearers, cap)
        const taken = picksTotal(picksInGroup(config, key))
        // Groups with `zeroedBy` are checked by `validateConfig` once they have a pick.
        if (taken >= need || (taken > 0 && group.zeroedBy)) return []
        return [tr('{name}: choose {need}', { name: optionsTitle(group.name), need })]
      })
  },
)

/**
 * Whether the group offers a real choice: an option that costs points, is a weapon or changes the unit's rules.
 * Anything else is standard wargear.
 */
const isChoice = (unit: HH3Unit, group: HH3OptionGroup, context: HH3OfferContext) =>
  group.options.some(
    (option) =>
      nodeOpen(option, context) &&
      ((option.points ?? 0) > 0 || option.weapon || ruleKeyedPicks(unit).has(comparableName(option.name))),
  )

/** The highest number of one option while the other picks stay as they are. */
export function optionHeadroom(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  { key, group, cap, bearers }: Pick<GroupOffer, 'key' | 'group' | 'cap' | 'bearers'>,
  optionName: string,
): number {
  const option = optionNamed(group, optionName)
  if (!option) return 0
  const picks = picksInGroup(config, key)
  const models = unitModelTotal(unit, config)
  const own = Math.max(0, ownPropertyOf(picks, optionName) ?? 0)
  const others = picksTotal(picks) - own
  const { capKey, capMax, capPer, capPerAdd } = option
  const shared = capKey
    ? capOf(capMax, capPer, capPerAdd, models) - (subsetPicksTotal(unit, config, capKey) - own)
    : Number.POSITIVE_INFINITY
  const free = Math.max(bearers, 1) - exclusivePicks(unit, config, option.zeroedBy, group)
  const perBearer = free > 0 ? optionPerBearerCap(group, option) * free : 0
  return Math.max(0, Math.min(cap - others, optionSelfCap(option, models), perBearer, shared))
}

/** Whether the player makes a single choice from the group, instead of setting the number of each option. */
export const drawsOneOf = (
  { group, choosable, bearers }: Pick<GroupOffer, 'group' | 'choosable' | 'bearers'>,
  picks: HH3CountsByName = {},
): boolean =>
  !group.capFromPicks && perBearerCap(group, choosable) * Math.max(bearers, 1) <= 1 && picksTotal(picks) <= 1

export const isTakenOnceAtMost = (
  { group, bearers }: Pick<GroupOffer, 'group' | 'bearers'>,
  option: HH3Option,
) => bearers === 1 && optionPerBearerCap(group, option) <= 1
