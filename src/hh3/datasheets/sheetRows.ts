import { groupBy } from '@/basics/grouping'
import { memoize, memoizePair } from '@/basics/memoize'
import { nameMatches, normalizeSearch, searchable } from '@/basics/searching'
import { hh3BrowseRole } from '../data/pack'
import type { HH3Data, HH3Model } from '../data/records'
import { detLegion, unitOfFill } from '../lists/force'
import { detachmentDef } from '../lists/pack'
import type { HH3Roster } from '../lists/records'
import { fillsInSlotOrder } from '../lists/slots'
import { unitCost } from '../lists/unitCost'
import { modelsInForce } from './profiles'

// The units of a force as rows for a list, grouped by battlefield role.

/** The order in which roles are listed. Roles that aren't here, or are spelt differently, come last. */
export const HH3_ROLE_ORDER: readonly string[] = [
  'High Command',
  'Command',
  'Retinue',
  'Troops',
  'Support',
  'Transport',
  'Armour',
  'Recon',
  'Heavy Assault',
  'Heavy Transport',
  'War-Engine',
  'Lord of War',
]

/** The characteristics that a row shows. */
export const HH3_ROW_STATS: readonly string[] = ['M', 'WS', 'BS', 'S', 'T', 'W', 'I', 'A', 'LD', 'SAV']

/** A force with at least this many units gets a search field. */
export const HH3_SEARCHABLE_FROM = 8

export interface HH3SheetRow {
  /** Unique in its force. */
  key: string
  detKey: string
  slotKey: string
  name: string
  role: string
  /** "M 7  WS 4 …"; empty for a vehicle. */
  stats: string
  points: number
  factionId: string
  unitId: string
  /** The name of the unit's detachment. */
  detachment: string
  legion?: string
}

/** The characteristics of the first model that has any. */
function statLine(models: readonly HH3Model[]): string {
  const { statline } = models.find((model) => model.statline) ?? {}
  return HH3_ROW_STATS.filter((stat) => statline?.[stat])
    .map((stat) => `${stat} ${statline![stat]}`)
    .join('  ')
}

/** Cached for each version of a force. Units that the pack lacks have no row. */
const rowsOfForce = memoizePair((data: HH3Data, force: HH3Roster): readonly HH3SheetRow[] =>
  force.detachments.flatMap((detachment) => {
    const name = detachmentDef(data, detachment.defId)?.name ?? detachment.defId
    return fillsInSlotOrder(data, force, detachment).flatMap((fill): HH3SheetRow[] => {
      const unit = unitOfFill(data, fill)
      if (!unit) return []
      return [
        {
          key: `${detachment.key}:${fill.slotKey}:${fill.unitId}`,
          detKey: detachment.key,
          slotKey: fill.slotKey,
          name: unit.name,
          role: fill.role || hh3BrowseRole(unit),
          stats: statLine(modelsInForce({ data, force, detachment, fill, unit })),
          points: unitCost(unit, fill.config),
          factionId: fill.factionId,
          unitId: fill.unitId,
          detachment: name,
          legion: detLegion(force, detachment),
        },
      ]
    })
  }),
)

export const hh3SheetRows = (
  data: HH3Data | undefined,
  force: HH3Roster | undefined,
): readonly HH3SheetRow[] => (data && force ? rowsOfForce(data, force) : [])

const textOf = memoize((row: HH3SheetRow) => searchable(`${row.name} ${row.role} ${row.detachment}`))

/** The rows whose name, role and detachment, joined in this order, contain the query. */
function matching(rows: readonly HH3SheetRow[], query: string): readonly HH3SheetRow[] {
  const sought = normalizeSearch(query)
  return sought ? rows.filter((row) => nameMatches(textOf(row), sought)) : rows
}

export interface HH3SheetGroups {
  groups: [role: string, rows: HH3SheetRow[]][]
  /** Number of rows that match the query. */
  shown: number
  total: number
}

const rankOf = (role: string) => {
  const rank = HH3_ROLE_ORDER.indexOf(role)
  return rank < 0 ? HH3_ROLE_ORDER.length : rank
}

export function groupHH3SheetRows(
  data: HH3Data | undefined,
  force: HH3Roster | undefined,
  query: string,
): HH3SheetGroups {
  const rows = hh3SheetRows(data, force)
  const found = matching(rows, query)
  const groups = [...groupBy(found, (row) => row.role)]
  for (const [, group] of groups) group.sort((a, b) => a.name.localeCompare(b.name))
  groups.sort(([a], [b]) => rankOf(a) - rankOf(b) || a.localeCompare(b))
  return { groups, shown: found.length, total: rows.length }
}

export const slotKeyInForce = (detKey: string, slotKey: string): string => `${detKey}:${slotKey}`

/**
 * The slots whose units match the query, as `slotKeyInForce` writes them. Undefined for a blank query, which filters nothing.
 */
export function hh3SearchKeys(
  data: HH3Data | undefined,
  force: HH3Roster | undefined,
  query: string,
): ReadonlySet<string> | undefined {
  if (!normalizeSearch(query)) return
  return new Set(
    matching(hh3SheetRows(data, force), query).map((row) => slotKeyInForce(row.detKey, row.slotKey)),
  )
}
