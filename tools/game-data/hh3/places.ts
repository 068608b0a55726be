import type { HH3Data, HH3OptionGroup, HH3UnitOrSubUnit, HH3Upgrade } from '@/hh3/data/records'
import { correctedSpelling } from './names.ts'

interface Row {
  name: string
  options?: readonly { name: string }[]
}

/**
 * Gives each row a unique key. Of two groups called "May take:", the one that offers the same options as before keeps
 * its key, even if their order has changed.
 */
const keyed = <T extends Row>(rows: readonly T[], before?: ReadonlyMap<string, T>): Map<string, T> => {
  const out = new Map<string, T>()
  const isLike = (row: T, old?: T) =>
    old?.options?.some(({ name }) => row.options?.some((option) => option.name === name)) ?? false
  for (const row of rows) {
    let key = row.name
    const isTaken = () =>
      out.has(key) ||
      (!isLike(row, before?.get(key)) &&
        rows.some((other) => other !== row && other.name === row.name && isLike(other, before?.get(key))))
    while (isTaken()) key += '+'
    out.set(key, row)
  }
  return out
}

// A group that is no longer in the sources keeps its place, but is permanently closed.
const closedGroup = ({ name, options }: HH3OptionGroup): HH3OptionGroup => ({
  name,
  gateUnresolved: true,
  options: options.map((option) => ({ name: option.name })),
})
const closedUpgrade = ({ name }: HH3Upgrade): HH3Upgrade => ({ name, gateUnresolved: true })

function inPlace<T extends Row>(
  before: readonly T[] = [],
  now: readonly T[] = [],
  close: (row: T) => T,
): T[] {
  const old = keyed(before)
  const fresh = keyed(now, old)
  // Finds an old key in the new data, even if its spelling has been corrected there.
  const titled = (key: string) =>
    fresh.has(key) || old.has(correctedSpelling(key)) ? key : correctedSpelling(key)
  const kept = new Set([...old.keys()].map(titled))
  return [
    ...[...old].map(([key, row]) => fresh.get(titled(key)) ?? close(row)),
    ...[...fresh].filter(([key]) => !kept.has(key)).map(([, row]) => row),
  ]
}

function bodyInPlace<T extends HH3UnitOrSubUnit>(before: HH3UnitOrSubUnit | undefined, now: T): T {
  if (!before) return now
  const models = keyed(before.models)
  const subUnits = keyed(before.subUnits ?? [])
  const upgrades = inPlace(before.upgrades, now.upgrades, closedUpgrade)
  return {
    ...now,
    models: now.models.map((model) => {
      const groups = inPlace(models.get(model.name)?.weaponGroups, model.weaponGroups, closedGroup)
      return groups.length ? { ...model, weaponGroups: groups } : model
    }),
    ...(upgrades.length && { upgrades }),
    ...(now.subUnits && { subUnits: now.subUnits.map((sub) => bodyInPlace(subUnits.get(sub.name), sub)) }),
  }
}

/**
 * Keeps every option group and upgrade at its place in the previous pack, since saved forces refer to them by index.
 * New ones are added at the end.
 */
export function keepOptionOrder(before: HH3Data, now: HH3Data): HH3Data {
  const known = new Map(
    before.factions.flatMap(({ id, units }) => units.map((unit) => [`${id}/${unit.id}`, unit] as const)),
  )
  return {
    ...now,
    factions: now.factions.map((faction) => ({
      ...faction,
      units: faction.units.map((unit) => bodyInPlace(known.get(`${faction.id}/${unit.id}`), unit)),
    })),
  }
}
