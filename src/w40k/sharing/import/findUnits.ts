import { remember } from '@/basics/remember'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { pricingFor } from '@/w40k/data/registry'
import { weaponKey } from './loadout/keys'
import { nameKey, type ParsedUnit } from './parsedArmy'

const FACTION_ALIASES = new Map([
  ['tau empire', 'tau-empire'],
  ['adeptus astartes', 'space-marines'],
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
    // "Necron" is short for the Necrons.
    (key.length < 6 ? undefined : find((other) => other.length <= key.length + 2 && other.startsWith(stem)))
  )
}

// ---- By name ----

const FILLERS = ['of', 'the', 'with', 'and', 'a', 'an']

const canonToken = (token: string): string =>
  token
    .replace(/z/g, 's')
    .replace(/^daemon/, 'demon')
    .replace(/s$/, '')

function nameTokens(key: string, factionKey: string): string[] {
  const fillers = new Set([...factionKey.split(' '), ...FILLERS])
  return key.split(' ').flatMap((token) => (token && !fillers.has(token) ? canonToken(token) : []))
}

interface NamedSheet {
  datasheet: Datasheet
  key: string
  tokens: readonly string[]
}

interface FactionNames {
  sheets: readonly NamedSheet[]
  byName: ReadonlyMap<string, Datasheet>
  byOldName: ReadonlyMap<string, Datasheet>
}

/** The names of a faction's datasheets, ready to be compared. The first call reads the faction's data. */
export const factionNames: (faction: Faction) => FactionNames = remember(readNames)

function readNames(faction: Faction): FactionNames {
  const factionKey = nameKey(faction.name)
  const byName = new Map<string, Datasheet>()
  const byOldName = new Map<string, Datasheet>()
  const add = (map: Map<string, Datasheet>, key: string, datasheet: Datasheet) => {
    if (key && !map.has(key)) map.set(key, datasheet)
  }
  const sheets = faction.units.map((datasheet) => {
    const key = nameKey(datasheet.name)
    add(byName, key, datasheet)
    for (const old of datasheet.legacyNames ?? []) add(byOldName, nameKey(old), datasheet)
    return { datasheet, key, tokens: nameTokens(key, factionKey) }
  })
  return { sheets, byName, byOldName }
}

export function matchUnit(name: string, faction: Faction, fuzzy = true): Datasheet | undefined {
  const key = nameKey(name)
  if (!key) return undefined
  const { sheets, byName, byOldName } = factionNames(faction)
  const found =
    byName.get(key) ??
    byOldName.get(key) ??
    sheets.find((sheet) => sheet.key !== '' && (sheet.key.includes(key) || key.includes(sheet.key)))
      ?.datasheet
  if (found || !fuzzy) return found
  const wanted = nameTokens(key, nameKey(faction.name))
  if (!wanted.length) return undefined
  let best: { datasheet: Datasheet; extra: number } | undefined
  for (const { datasheet, tokens } of sheets) {
    if (!wanted.every((token) => tokens.includes(token))) continue
    const extra = tokens.filter((token) => !wanted.includes(token)).length
    if (!best || extra < best.extra) best = { datasheet, extra }
  }
  return best?.datasheet
}

// ---- By weapons ----

const weaponKeysOf = remember(
  (datasheet: Datasheet) => new Set(datasheet.weapons.map(({ name }) => weaponKey(name))),
)

/** The most that an Enhancement adds to a unit's price. */
const ENHANCEMENT_POINTS = 60

/** A unit of an unknown name whose weapons no other datasheet has. */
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
  const { points } = unit
  const rows = pricingFor(best.unit)
  if (points === undefined || !rows.length) return best
  const affordable = rows.some((row) => row.points <= points && points <= row.points + ENHANCEMENT_POINTS)
  return affordable ? best : undefined
}

// ---- Any way ----

export interface FoundUnit {
  unit: Datasheet
  alliedFactionId?: string
}

/** A datasheet of the list's own faction or of an ally, by its name. */
export function resolveNearby(
  name: string,
  faction: Faction,
  allies: readonly Faction[],
): FoundUnit | undefined {
  const own = matchUnit(name, faction) ?? matchUnit(name.replace(/ \(codex\)$/i, ''), faction)
  if (own) return { unit: own }
  for (const ally of allies) {
    const datasheet = matchUnit(name, ally)
    if (datasheet) return { unit: datasheet, alliedFactionId: ally.id }
  }
  return undefined
}

/** As `resolveNearby`, else of the only other faction that has the name, else by its weapons. */
export function resolveUnit(
  unit: ParsedUnit,
  faction: Faction,
  factions: readonly Faction[],
  allies: readonly Faction[],
): FoundUnit | undefined {
  const nearby = resolveNearby(unit.name, faction, allies)
  if (nearby) return nearby
  const elsewhere = factions.flatMap((other) => {
    const datasheet = other === faction ? undefined : matchUnit(unit.name, other, false)
    return datasheet ? [{ unit: datasheet, alliedFactionId: other.id }] : []
  })
  if (elsewhere.length === 1) return elsewhere[0]
  const byLoadout = resolveByLoadout(unit, [faction, ...allies])
  if (!byLoadout) return undefined
  return {
    unit: byLoadout.unit,
    ...(byLoadout.faction !== faction && { alliedFactionId: byLoadout.faction.id }),
  }
}
