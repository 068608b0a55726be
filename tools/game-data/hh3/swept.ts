/*
 * Narrows a unit's option lists to what the unit itself can use. It first gathers every name that
 * can be chosen anywhere in the unit and the largest size it can reach, then rebuilds models,
 * upgrades and sub-units against these two. The result is a new object, and the unit passed in
 * keeps its lists.
 */
import type { HH3Model, HH3OptionGroup, HH3UnitOrSubUnit } from '@/hh3/data/records'
import { withFilteredExclusions } from './partners.ts'

const groupsIn = (body: HH3UnitOrSubUnit): HH3OptionGroup[] => [
  ...body.models.flatMap(({ weaponGroups = [] }) => weaponGroups),
  ...(body.upgrades ?? []).flatMap(({ group }) => group ?? []),
  ...(body.subUnits ?? []).flatMap(groupsIn),
]

/** The names of models, upgrades and lists, and of the options in them. */
export const choosableNamesIn = (body: HH3UnitOrSubUnit): string[] => [
  ...body.models.map(({ name }) => name),
  ...(body.upgrades ?? []).map(({ name }) => name),
  ...groupsIn(body).flatMap(({ name, options }) => [name, ...options.map((option) => option.name)]),
  ...(body.subUnits ?? []).flatMap(choosableNamesIn),
]

/**
 * A missing max falls back to min, and a missing min to 0. Models with min 1 and with max 9 give
 * 10; a sub-unit of 2 models that can be taken 3 times adds 6, so 16.
 */
const mostModels = ({ models, subUnits = [] }: HH3UnitOrSubUnit): number =>
  models.reduce((sum, { min = 0, max = min }) => sum + max, 0) +
  subUnits.reduce((sum, sub) => sum + (sub.max ?? sub.min ?? 0) * mostModels(sub), 0)

/**
 * Cleans up the option lists that a unit shares with others: removes options that it can never take, and conditions
 * about items that it can't have.
 */
export function withoutUnreachableOptions<T extends HH3UnitOrSubUnit>(
  unit: T,
  advantages: ReadonlySet<string>,
): T {
  const known = new Set([...choosableNamesIn(unit), ...advantages])
  const isReachable = ({ requiresOption }: HH3OptionGroup) => !requiresOption || known.has(requiresOption)
  const offers = ({ weaponGroups = [] }: HH3Model, name: string) =>
    weaponGroups.some(({ options }) => options.some((option) => option.name === name))
  // Whether only other models of the unit can have the item. Their picks don't affect this model.
  const isOfAnother = (name: string | undefined, model: HH3Model, models: HH3Model[]) =>
    name !== undefined && !offers(model, name) && models.some((other) => offers(other, name))
  const isKnown = (name: string) => known.has(name)
  const most = mostModels(unit)
  // Options without unitPer or capPer count as 0 and stay. One that needs 10 models goes if the
  // unit has at most 5, and stays if it can reach 10.
  const cleaned = (group: HH3OptionGroup, counts = isKnown): HH3OptionGroup => ({
    ...withFilteredExclusions(group, counts),
    options: group.options
      .filter(({ unitPer = 0, capPer = unitPer }) => capPer <= most)
      .map((option) => withFilteredExclusions(option, counts)),
  })
  // Sub-units are cleaned with the names and size of the whole unit, but their models are compared
  // only with each other.
  const inside = <B extends HH3UnitOrSubUnit>(body: B): B => ({
    ...body,
    models: body.models.map((model) => {
      const groups = model.weaponGroups
        ?.filter((group) => isReachable(group) && !isOfAnother(group.requiresOption, model, body.models))
        .map((group) => cleaned(group, (name) => isKnown(name) && !isOfAnother(name, model, body.models)))
      // Taking weaponGroups out first leaves a model without the field, not with an empty array,
      // when no group remains.
      const { weaponGroups: _, ...rest } = model
      return { ...rest, ...(groups?.length && { weaponGroups: groups }) }
    }),
    ...(body.upgrades && {
      upgrades: body.upgrades
        .filter(({ group }) => !group || isReachable(group))
        .map((upgrade) => (upgrade.group ? { ...upgrade, group: cleaned(upgrade.group) } : upgrade)),
    }),
    ...(body.subUnits && { subUnits: body.subUnits.map(inside) }),
  })
  return inside(unit)
}
