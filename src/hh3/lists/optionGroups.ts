import { memoize, memoizePair } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { tgHeresy as tg } from '@/i18n/content'
import type {
  HH3Model,
  HH3Option,
  HH3OptionGroup,
  HH3RuleWhen,
  HH3SubUnit,
  HH3Unit,
  HH3UnitOrSubUnit,
  HH3Upgrade,
} from '../data/records'
import {
  EMPTY_UNIT_CONFIG,
  modelCount,
  subUnitCount,
  subUnitMaxCount,
  subUnitMinCount,
  subUnitModelCount,
  unitModelTotal,
} from './modelCounts'
import { comparableName, isSameIgnoringCase } from './names'
import type { HH3CountsByName, HH3FillConfig } from './records'

/** The heading above a group's options: "Crew" for "[Crew]", "Hand 2" for "Hand #2". */
export const optionsHeading = (name: string): string =>
  tg(name)
    .replace(/^\[(.*)\]$/, '$1')
    .replace(/#(?=\d)/, '')
    .replace(' - ', ' · ')

/** The heading as it is used in a sentence, without its colon. */
export const optionsTitle = (name: string): string => optionsHeading(name.replace(/\s*:\s*$/, ''))

const NO_LIMIT = Number.POSITIVE_INFINITY

/* ---- Keys, made of the names in the pack ---- */

export const groupKeyOf = (modelName: string, index: number): string => `${modelName}#${index}`
export const upgradeGroupKeyOf = (upgradeName: string, index: number): string =>
  `@upgrade:${upgradeName}#${index}`
export const subKeyOf = (subName: string, key: string): string => `@sub:${subName}/${key}`

/* ---- The groups of a unit ---- */

/** A group and where it belongs: to a model or an upgrade, which may be part of a sub-unit. */
export interface OptionGroupInUnit {
  key: string
  group: HH3OptionGroup
  model?: HH3Model
  /** The group's index among the model's groups, or the upgrade's index among the upgrades. */
  index: number
  upgrade?: HH3Upgrade
  sub?: HH3SubUnit
}

/** The option groups of the unit's upgrades, with each upgrade's index. */
export const upgradeGroups = (
  unit: HH3UnitOrSubUnit,
): { upgrade: HH3Upgrade; group: HH3OptionGroup; index: number }[] =>
  (unit.upgrades ?? []).flatMap((upgrade, index) =>
    upgrade.group ? [{ upgrade, group: upgrade.group, index }] : [],
  )

const ownGroups = (unit: HH3UnitOrSubUnit): OptionGroupInUnit[] => [
  ...unit.models.flatMap((model) =>
    (model.weaponGroups ?? []).map((group, index) => ({
      key: groupKeyOf(model.name, index),
      group,
      model,
      index,
    })),
  ),
  ...upgradeGroups(unit).map((entry) => ({
    key: upgradeGroupKeyOf(entry.upgrade.name, entry.index),
    ...entry,
  })),
]

/** All groups of a unit: those of its models, then of its upgrades, then of each sub-unit. */
export const groupsOf = memoize((unit: HH3UnitOrSubUnit): readonly OptionGroupInUnit[] => [
  ...ownGroups(unit),
  ...(unit.subUnits ?? []).flatMap((sub) =>
    ownGroups(sub).map((place) => ({ ...place, key: subKeyOf(sub.name, place.key), sub })),
  ),
])

const borneUnder = memoizePair(
  (unit: HH3UnitOrSubUnit, config: HH3FillConfig): readonly OptionGroupInUnit[] =>
    groupsOf(unit).filter(({ model, sub }) => !model || sub || modelCount(unit, config, model.name) > 0),
)

/** The unit's groups, without those of models that it doesn't have now. */
export const groupsOfPresentModels = (
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
): readonly OptionGroupInUnit[] => borneUnder(unit, config ?? EMPTY_UNIT_CONFIG)

const optionsByName = memoize((group: HH3OptionGroup) => {
  const named = new Map<string, HH3Option>()
  for (const option of group.options) if (!named.has(option.name)) named.set(option.name, option)
  return named
})

export const optionNamed = (group: HH3OptionGroup, name: string | undefined): HH3Option | undefined =>
  name === undefined ? undefined : optionsByName(group).get(name)

/** Whether bearers have the option without picking it, so that it isn't a choice. */
export const isStandardWargear = ({ default: usual, printedKit }: HH3OptionGroup, name: string): boolean =>
  name === usual || ownPropertyOf(printedKit?.items, name) !== undefined

/* ---- Picks ---- */

export interface PickedOption {
  group: HH3OptionGroup
  option: HH3Option
  count: number
}

const NO_PICKS: HH3CountsByName = Object.freeze({})

export const picksInGroup = (config: HH3FillConfig | undefined, key: string): HH3CountsByName =>
  ownPropertyOf(config?.choices, key) ?? NO_PICKS

export const hasPicks = (picks: HH3CountsByName): boolean => Object.values(picks).some((count) => count > 0)

export const picksTotal = (picks: HH3CountsByName): number =>
  Object.values(picks).reduce((total, count) => total + Math.max(0, count), 0)

/** How many picks of a group exchange its default for something else. */
export function exchangedPicks(
  config: HH3FillConfig | undefined,
  key: string,
  { default: usual }: HH3OptionGroup,
): number {
  const kept = usual === undefined ? undefined : comparableName(usual)
  return Object.entries(picksInGroup(config, key)).reduce(
    (total, [name, count]) => total + (count > 0 && comparableName(name) !== kept ? count : 0),
    0,
  )
}

const picksOfConfig = memoizePair((unit: HH3UnitOrSubUnit, config: HH3FillConfig): readonly PickedOption[] =>
  config.choices
    ? groupsOfPresentModels(unit, config).flatMap(({ key, group }) =>
        Object.entries(picksInGroup(config, key)).flatMap(([name, count]) => {
          const option = count > 0 ? optionNamed(group, name) : undefined
          return option ? [{ group, option, count }] : []
        }),
      )
    : [],
)

/** Every option picked for models that the unit has, group by group, each group in the order of picking. */
export const pickedOptions = (
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
): readonly PickedOption[] => picksOfConfig(unit, config ?? EMPTY_UNIT_CONFIG)

/** The upgrades taken for the unit as a whole. */
export const pickedUpgrades = (unit: HH3UnitOrSubUnit, config: HH3FillConfig | undefined): HH3Upgrade[] =>
  (unit.upgrades ?? []).filter(({ name }) => ownPropertyOf(config?.upgrades, name))

export interface CarriedDefault {
  group: HH3OptionGroup
  option: HH3Option
}

const defaultsOfConfig = memoizePair(
  (unit: HH3UnitOrSubUnit, config: HH3FillConfig): readonly CarriedDefault[] =>
    groupsOfPresentModels(unit, config).flatMap(({ key, group }) => {
      if (!group.default && !group.printedKit) return []
      const picks = picksInGroup(config, key)
      const untouched = !hasPicks(picks)
      const usual = untouched ? optionNamed(group, group.default) : undefined
      const kit = group.printedKit
      const items = kit && (untouched || kit.keep === 'always') ? Object.keys(kit.items) : []
      const printed = items
        .filter((name) => !(untouched && name === group.default) && !((ownPropertyOf(picks, name) ?? 0) > 0))
        .map((name) => optionNamed(group, name))
      return [usual, ...printed].flatMap((option) => (option ? [{ group, option }] : []))
    }),
)

/** The defaults and printed kit that the unit still carries. */
export const untouchedDefaults = (
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
): readonly CarriedDefault[] => defaultsOfConfig(unit, config ?? EMPTY_UNIT_CONFIG)

/** Visits all groups in use, except those of sub-units' upgrades. */
export function eachGroupPicks(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  visit: (group: HH3OptionGroup, picks: HH3CountsByName) => void,
): void {
  for (const { key, group, sub, upgrade } of groupsOfPresentModels(unit, config)) {
    if (!(sub && upgrade)) visit(group, picksInGroup(config, key))
  }
}

export const optionPicked = (
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  name: string,
): boolean => pickedOptions(unit, config).some(({ option }) => isSameIgnoringCase(option.name, name))

/** Whether the unit has what a group asks for: an option, an upgrade, or its prime advantage. */
export const groupUnlocked = (
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  { requiresOption }: HH3OptionGroup,
  advantageName: string | undefined,
): boolean =>
  !requiresOption ||
  requiresOption === advantageName ||
  optionPicked(unit, config, requiresOption) ||
  pickedUpgrades(unit, config).some(({ name }) => name === requiresOption)

/** How many picks the options that share a cap have in total. */
export function subsetPicksTotal(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  capKey: string,
): number {
  let total = 0
  eachGroupPicks(unit, config, (group, picks) => {
    for (const [name, count] of Object.entries(picks)) {
      if (count > 0 && optionNamed(group, name)?.capKey === capKey) total += count
    }
  })
  return total
}

/** Options that the unit's conditional rules depend on, by their `comparableName`. */
export const ruleKeyedPicks = memoize((unit: HH3Unit): ReadonlySet<string> => {
  const names = new Set<string>()
  const walk = ({ all, any, not, option }: HH3RuleWhen) => {
    if (option) names.add(comparableName(option))
    for (const inner of [...(all ?? []), ...(any ?? []), ...(not ? [not] : [])]) walk(inner)
  }
  for (const rule of unit.conditionalRules ?? []) walk(rule.when)
  return names
})

/* ---- Caps ---- */

/** The smaller of two limits: `max`, and `add` for every full `per` models. */
export const capOf = (
  max: number | undefined,
  per: number | undefined,
  add: number | undefined,
  models: number,
): number => Math.min(max ?? NO_LIMIT, per ? Math.floor(models / per) * (add ?? 1) : NO_LIMIT)

export const unitWideCap = (
  node: { unitMax?: number; unitPer?: number; unitPerAdd?: number },
  models: number,
): number => capOf(node.unitMax, node.unitPer, node.unitPerAdd, models)

export const optionSelfCap = (option: HH3Option, models: number): number => unitWideCap(option, models)

export const optionPerBearerCap = (group: HH3OptionGroup, option: HH3Option): number =>
  option.max ?? (group.max === undefined && group.open && !group.unitPer ? 1 : NO_LIMIT)

const sumOf = (caps: readonly number[]) => caps.reduce((total, cap) => total + cap, 0)

export const perBearerCap = (group: HH3OptionGroup, options: readonly HH3Option[]): number =>
  group.max ?? (group.open ? sumOf(options.map((option) => optionPerBearerCap(group, option))) : 1)

export const cappedOptions = (group: HH3OptionGroup): readonly HH3Option[] =>
  group.default === undefined
    ? group.options
    : group.options.filter((option) => option.name !== group.default)

/** How many picks the group allows in total if only these `options` can be taken. */
export function groupCapOf(
  group: HH3OptionGroup,
  options: readonly HH3Option[],
  bearers: number,
  models: number,
): number {
  const carriers = Math.max(bearers, 1)
  const sums = new Map<string | HH3Option, number>()
  for (const option of options) {
    const own = Math.min(optionSelfCap(option, models), optionPerBearerCap(group, option) * carriers)
    // A cap that several options share counts only once.
    const { capKey = option, capMax, capPer, capPerAdd } = option
    const sum = (sums.get(capKey) ?? 0) + own
    sums.set(capKey, Math.min(sum, capOf(capMax, capPer, capPerAdd, models)))
  }
  return Math.min(
    perBearerCap(group, options) * carriers,
    unitWideCap(group, models),
    sumOf([...sums.values()]),
  )
}

/* ---- The groups of sub-units ---- */

export interface SubGroupCap {
  key: string
  group: HH3OptionGroup
  cap: number
  /** How many models, or copies of the sub-unit, can choose from the group. */
  slots: number
}

/** The caps of a sub-unit's groups. If the unit has no copy of the sub-unit, the caps are those for one copy. */
export function subGroupCaps(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  sub: HH3SubUnit,
): SubGroupCap[] {
  const copies = Math.max(subUnitCount(unit, config, sub.name), 1)
  const models = unitModelTotal(unit, config)
  return groupsOf(unit)
    .filter((place) => place.sub === sub)
    .map(({ key, group, model }, _, places) => {
      const slots = model ? subUnitModelCount(model) * copies : copies
      const cap = Math.min(perBearerCap(group, cappedOptions(group)) * slots, unitWideCap(group, models))
      const { exchangeSlot } = group
      if (!exchangeSlot) return { key, group, cap, slots }
      // Picks in the model's other groups that exchange the same item.
      const gone = places
        .filter(
          (mate) => mate.key !== key && mate.model === model && mate.group.exchangeSlot === exchangeSlot,
        )
        .reduce((sum, mate) => sum + exchangedPicks(config, mate.key, mate.group), 0)
      return { key, group, cap: Math.max(0, Math.min(cap, slots - gone)), slots }
    })
}

/** Removes picks above the cap, starting with the options picked last. */
function trimmed(picks: HH3CountsByName, cap: number): HH3CountsByName {
  let excess = picksTotal(picks) - cap
  const kept = Object.entries(picks)
    .reverse()
    .map(([name, count]): [string, number] => {
      const loss = Math.min(Math.max(0, count), Math.max(0, excess))
      excess -= loss
      return [name, loss > 0 ? count - loss : count]
    })
  return Object.fromEntries(kept.reverse().filter(([, count]) => count !== 0))
}

/** Sets the number of copies of a sub-unit, within its limits, and removes picks that no longer fit. */
export function setSubUnitCount(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  subName: string,
  count: number,
): HH3FillConfig {
  const old = config ?? EMPTY_UNIT_CONFIG
  const sub = unit.subUnits?.find((entry) => entry.name === subName)
  if (!sub) return old
  const copies = Math.min(Math.max(Math.floor(count), subUnitMinCount(sub)), subUnitMaxCount(sub))
  const next = { ...old, subCounts: { ...old.subCounts, [subName]: copies } }
  let fitting: HH3FillConfig = next
  // Compute each cap again: picks removed from one group leave room in others that exchange the same item.
  for (const { key } of subGroupCaps(unit, next, sub)) {
    const picks = picksInGroup(fitting, key)
    const { cap } = subGroupCaps(unit, fitting, sub).find((group) => group.key === key)!
    if (picksTotal(picks) > cap)
      fitting = { ...fitting, choices: { ...fitting.choices, [key]: trimmed(picks, cap) } }
  }
  return fitting
}
