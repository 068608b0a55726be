import type { HH3Model, HH3Option } from '@/hh3/data/records'

/** An option's limit for the whole unit: either its own, or one that it shares with other options. */
const limitOf = ({ name, capKey, ...option }: HH3Option) =>
  capKey
    ? { label: capKey.split('#')[0]!, max: option.capMax, per: option.capPer, add: option.capPerAdd }
    : { label: name, max: option.unitMax, per: option.unitPer, add: option.unitPerAdd }

/** Makes options with the same name and limit count together: "one in five" includes the sergeant and his squad. */
export function withSharedLimits(models: readonly HH3Model[]): HH3Model[] {
  const keys = new Map<string, (string | undefined)[]>()
  const idOf = (option: HH3Option) => JSON.stringify(limitOf(option))
  for (const group of models.flatMap(({ weaponGroups = [] }) => weaponGroups))
    for (const option of group.options)
      keys.set(idOf(option), [...(keys.get(idOf(option)) ?? []), option.capKey])
  const counted = (option: HH3Option): HH3Option => {
    const { label, max, per, add } = limitOf(option)
    const alike = keys.get(idOf(option))!
    const known = alike.find(Boolean)
    if (known) return { ...option, capKey: known }
    if (alike.length === 1 || (max === undefined && per === undefined)) return option
    const { unitMax: _, unitPer: __, unitPerAdd: ___, ...rest } = option
    return {
      ...rest,
      capKey: `${label}#unit`,
      ...(max !== undefined && { capMax: max }),
      ...(per !== undefined && { capPer: per }),
      ...(add !== undefined && { capPerAdd: add }),
    }
  }
  return models.map(({ weaponGroups, ...model }) => ({
    ...model,
    ...(weaponGroups && {
      weaponGroups: weaponGroups.map((group) => ({ ...group, options: group.options.map(counted) })),
    }),
  }))
}
