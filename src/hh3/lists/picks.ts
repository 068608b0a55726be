import { groupBy } from '@/basics/grouping'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import type { HH3OptionGroup, HH3Unit } from '../data/records'
import { exclusivePicks } from './exclusions'
import { EMPTY_UNIT_CONFIG } from './modelCounts'
import { groupsOf, groupUnlocked, hasPicks, optionNamed, picksInGroup } from './optionGroups'
import type { HH3CountsByName, HH3FillConfig } from './records'

// Changes that a player makes to a unit's configuration.

type Config = HH3FillConfig | undefined

const withPicks = (config: Config, key: string, picks: HH3CountsByName): HH3FillConfig => ({
  ...config,
  choices: { ...config?.choices, [key]: picks },
})

const without = <T>(map: Readonly<Record<string, T>> | undefined, name: string): Record<string, T> =>
  Object.fromEntries(Object.entries(map ?? {}).filter(([other]) => other !== name))

/**
 * Sets how often an option is picked. The option keeps its place in the order of picks: if there are too many, the last
 * ones are removed.
 */
export function setPick(config: Config, key: string, option: string, count: number): HH3FillConfig {
  const picks = picksInGroup(config, key)
  return withPicks(config, key, count > 0 ? { ...picks, [option]: count } : without(picks, option))
}

/** Makes the option the only pick of its group. Choosing it again, or choosing none, clears the group. */
export function chooseOne(config: Config, key: string, option?: string): HH3FillConfig {
  const chosen = option !== undefined && !((ownPropertyOf(picksInGroup(config, key), option) ?? 0) > 0)
  return withPicks(config, key, chosen ? { [option]: 1 } : {})
}

export const setModelCount = (config: Config, model: string, count: number): HH3FillConfig => ({
  ...config,
  modelCounts: { ...config?.modelCounts, [model]: count },
})

export const toggleUpgrade = (config: Config, name: string): HH3FillConfig => ({
  ...config,
  upgrades: ownPropertyOf(config?.upgrades, name)
    ? without(config?.upgrades, name)
    : { ...config?.upgrades, [name]: true },
})

/**
 * The group's name without its condition: "May take:" and "May take (Bolter)" offer the same options, for different
 * weapons.
 */
const listName = ({ name, requiresOption }: HH3OptionGroup): string =>
  name.replace(/:$/, '').replace(` (${requiresOption})`, '')

/**
 * Moves a model's picks to the group that offers them now: with other armour, a shield is in another group and costs
 * more.
 */
export function withPicksInOpenGroups(
  unit: HH3Unit,
  config: HH3FillConfig,
  advantageName?: string,
): HH3FillConfig {
  const isOpen = (group: HH3OptionGroup, name: string, beside: HH3FillConfig) => {
    const option = optionNamed(group, name)
    const closers = [...(group.zeroedBy ?? []), ...(option?.zeroedBy ?? [])]
    return (
      option !== undefined &&
      !group.gateUnresolved &&
      groupUnlocked(unit, config, group, advantageName) &&
      exclusivePicks(unit, beside, closers, group, { advantageName }) === 0
    )
  }
  const lists = groupsOf(unit).filter(({ model, sub }) => model?.max === 1 && !sub)
  return lists.reduce((next, { key, group, model }) => {
    const closed = Object.keys(picksInGroup(config, key)).find((name) => !isOpen(group, name, config))
    if (closed === undefined) return next
    // Check the other groups without this pick, since the pick itself could rule them out.
    const rest = setPick(config, key, closed, 0)
    const home = lists.find(
      (other) =>
        other.model === model &&
        other.key !== key &&
        listName(other.group) === listName(group) &&
        isOpen(other.group, closed, rest) &&
        !hasPicks(picksInGroup(next, other.key)),
    )
    return home ? setPick(setPick(next, key, closed, 0), home.key, closed, 1) : next
  }, config)
}

/* ---- Leftover picks ---- */

/** An option or upgrade that the unit has but is no longer offered, because the data or the army has changed. */
export interface LeftoverPick {
  name: string
  /** Name of the model or sub-unit that has the option; absent if the whole unit has it. */
  owner?: string
  /** Keys of the option groups in which the option was picked; empty for an upgrade. */
  keys: readonly string[]
}

interface Offered {
  /** The options open now, by group key. */
  options: ReadonlyMap<string, readonly { name: string }[]>
  upgrades: readonly { name: string }[]
}

export function leftoverPicks(unit: HH3Unit, config: Config, { options, upgrades }: Offered): LeftoverPick[] {
  const places = new Map(groupsOf(unit).map((place) => [place.key, place]))
  const picks = Object.entries(config?.choices ?? {}).flatMap(([key, counts]) => {
    const { group, model, sub } = places.get(key) ?? {}
    const owner = (sub ?? model)?.name
    return Object.entries(counts)
      .filter(([name, count]) => count > 0 && group?.default !== name)
      .filter(([name]) => !options.get(key)?.some((option) => option.name === name))
      .map(([name]) => ({ key, name, owner }))
  })
  const taken = Object.keys(config?.upgrades ?? {}).filter(
    (name) => !upgrades.some((upgrade) => upgrade.name === name),
  )
  const once = groupBy(picks, ({ owner, name }) => `${owner}#${name}`)
  return [
    ...[...once.values()].map((same) => ({ ...same[0]!, keys: same.map(({ key }) => key) })),
    ...taken.map((name) => ({ name, keys: [] })),
  ]
}

export const dropLeftoverPick = (config: Config, { keys, name }: LeftoverPick): HH3FillConfig =>
  keys.length
    ? keys.reduce<HH3FillConfig>((next, key) => setPick(next, key, name, 0), config ?? EMPTY_UNIT_CONFIG)
    : { ...config, upgrades: without(config?.upgrades, name) }
