import { memoize } from '@/basics/memoize'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { pricingFor } from '@/w40k/data/registry'
import { type KnownNames, knownNames } from './knownNames'
import { bareWeaponKey, weaponKey } from './loadout/keys'
import { nameKey, type ParsedUnit } from './parsedArmy'

/** Other names of some factions, with the faction's id. */
export const FACTION_ALIASES: ReadonlyMap<string, string> = new Map([
  ...['tau empire', 'tau', 't au'].map((name) => [name, 'tau-empire'] as const),
  ['custodes', 'adeptus-custodes'],
  ['agents of imperium', 'imperial-agents'],
  ['adeptus astartes', 'space-marines'],
  ['sisters of battle', 'adepta-sororitas'],
  // These Chapters use the datasheets of the Space Marines.
  ...['ultramarines', 'imperial fists', 'iron hands', 'raven guard', 'salamanders', 'white scars'].map(
    (chapter) => [chapter, 'space-marines'] as const,
  ),
])

export function matchFaction(name: string | undefined, factions: readonly Faction[]): Faction | undefined {
  const key = nameKey(name ?? '')
  if (!key) return undefined
  const find = (suits: (factionKey: string) => boolean) =>
    factions.find((faction) => suits(nameKey(faction.name)))
  const same = find((other) => other === key)
  if (same) return same
  const alias = FACTION_ALIASES.get(key)
  if (alias) return factions.find(({ id }) => id === alias)
  const stem = key.slice(0, -1)
  return (
    find((other) => other !== '' && key.includes(other)) ??
    // Accept another ending, such as "Necron" for "Necrons".
    (key.length < 6 ? undefined : find((other) => other.length <= key.length + 2 && other.startsWith(stem)))
  )
}

// ---- By name ----

/** The names of a faction's datasheets, ready to be compared. The first call reads the faction's data. */
export const unitNamesOf: (faction: Faction) => KnownNames<Datasheet> = memoize(({ name, units }: Faction) =>
  knownNames(
    [
      ...units.map((datasheet) => [datasheet.name, datasheet] as const),
      ...units.flatMap((datasheet) => (datasheet.legacyNames ?? []).map((old) => [old, datasheet] as const)),
    ],
    name,
  ),
)

// ---- By weapons ----

const weaponKeysOf = memoize(
  (datasheet: Datasheet) => new Set(datasheet.weapons.map(({ name }) => weaponKey(name))),
)

/** The most that an Enhancement adds to a unit's price. */
const ENHANCEMENT_POINTS = 60

/** Finds a unit with an unknown name by weapons that no other datasheet has. */
export function resolveByLoadout(
  unit: ParsedUnit,
  factions: readonly Faction[],
): { unit: Datasheet; faction: Faction } | undefined {
  const listed = (unit.weapons ?? []).flatMap(({ name }) => weaponKey(name) || [])
  if (listed.length < 2) return undefined
  const sheets = factions.flatMap((faction) =>
    faction.units.map((datasheet) => ({ unit: datasheet, faction })),
  )
  const holders = new Map<string, number>()
  for (const key of new Set(listed)) {
    holders.set(key, sheets.filter((sheet) => weaponKeysOf(sheet.unit).has(key)).length)
  }
  let best: { unit: Datasheet; faction: Faction } | undefined
  let score = 0
  let next = 0
  for (const sheet of sheets) {
    const keys = weaponKeysOf(sheet.unit)
    const own = listed.reduce((sum, key) => sum + (keys.has(key) ? 1 / holders.get(key)! : 0), 0)
    if (own > score) {
      next = score
      score = own
      best = sheet
    } else next = Math.max(next, own)
  }
  if (!best || score < 1 || score < 2 * next) return undefined
  // More than half of the listed weapons must match, since a unit that has left the game may share one rare weapon with
  // another.
  const carried = new Set(best.unit.weapons.map(({ name }) => bareWeaponKey(name)))
  const known = unit.weapons!.filter(({ name }) => carried.has(bareWeaponKey(name)))
  if (2 * known.length <= listed.length) return undefined
  const { points } = unit
  const rows = pricingFor(best.unit)
  if (points === undefined || !rows.length) return best
  const affordable = rows.some((row) => row.points <= points && points <= row.points + ENHANCEMENT_POINTS)
  return affordable ? best : undefined
}

// ---- By name or weapons ----

export interface FoundUnit {
  unit: Datasheet
  /** The faction that the unit comes from, if that isn't the list's own. */
  alliedFactionId?: string
}

type How = keyof KnownNames<Datasheet>

/**
 * Finds a unit by name. Each way, such as `exact`, is tried in all factions before the next. `factions` begins with the
 * list's own faction, or with undefined to search only its allies.
 */
export function unitNamed(
  name: string,
  factions: readonly (Faction | undefined)[],
  ways: readonly How[],
): FoundUnit | undefined {
  for (const way of ways) {
    for (const [at, faction] of factions.entries()) {
      const unit = faction && unitNamesOf(faction)[way](name)
      if (unit) return { unit, ...(at > 0 && { alliedFactionId: faction.id }) }
    }
  }
  return undefined
}

const IN_SHORT = ['same', 'start', 'part'] as const

/**
 * Finds a unit in the list's faction or its allies. In a Custodes list, "Wardens" are Custodian Wardens, not Knight
 * Wardens.
 */
export const resolveOwnOrAlliedUnit = (
  name: string,
  faction: Faction,
  allies: readonly Faction[],
): FoundUnit | undefined =>
  unitNamed(name, [faction, ...allies], ['exact']) ??
  unitNamed(name, [faction], IN_SHORT) ??
  unitNamed(name, [undefined, ...allies], IN_SHORT) ??
  unitNamed(`Ynnari ${name}`, [faction], ['same', 'start'])

/** Whether the listed price is plausible for the unit. Updates change prices, but don't halve or double them. */
function costsAlike({ points, size = 1 }: ParsedUnit, { unit, alliedFactionId }: FoundUnit): boolean {
  const rows = pricingFor(unit, alliedFactionId !== undefined)
  const most = (price: number) => 2 * size * price + ENHANCEMENT_POINTS
  return !points || !rows.length || rows.some((row) => row.points <= 2 * points && points <= most(row.points))
}

/** Sorts allied factions: those that have the unit at the listed price come first. */
function byPrice({ name, points }: ParsedUnit, allies: readonly Faction[]): Faction[] {
  const sells = (ally: Faction) => {
    const rows = pricingFor(unitNamesOf(ally).exact(name), true) ?? []
    return rows.some((row) => row.points === points)
  }
  return [...allies].sort((a, b) => Number(sells(b)) - Number(sells(a)))
}

/**
 * Finds a unit by name in the list's own faction or its allies, else in the only other faction that has the name, else
 * by a name with additions or typing errors, else by its weapons.
 */
export function resolveUnit(
  unit: ParsedUnit,
  faction: Faction,
  factions: readonly Faction[],
  allies: readonly Faction[],
): FoundUnit | undefined {
  // The daemons of a legion are its own units, although lists name them among the allies.
  const isOwn = unitNamesOf(faction).same(unit.name)?.keywords.includes('Summoned')
  const ally =
    unit.allied && !isOwn
      ? unitNamed(unit.name, [undefined, ...byPrice(unit, allies)], ['exact', 'same'])
      : undefined
  const nearby = ally ?? resolveOwnOrAlliedUnit(unit.name, faction, allies)
  if (nearby) return nearby
  const elsewhere = factions.flatMap((other) => {
    const datasheet = other === faction ? undefined : unitNamesOf(other).same(unit.name)
    return datasheet ? [{ unit: datasheet, alliedFactionId: other.id }] : []
  })
  if (elsewhere.length === 1) return elsewhere[0]
  const amid = unitNamed(unit.name, [faction, ...allies], ['amid'])
  if (amid) return amid
  // A name that another faction has isn't misspelt.
  const misspelt = elsewhere.length ? undefined : unitNamed(unit.name, [faction, ...allies], ['misspelt'])
  if (misspelt && costsAlike(unit, misspelt)) return misspelt
  const byLoadout = resolveByLoadout(unit, [faction, ...allies])
  if (!byLoadout) return undefined
  return {
    unit: byLoadout.unit,
    ...(byLoadout.faction !== faction && { alliedFactionId: byLoadout.faction.id }),
  }
}
