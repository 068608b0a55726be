import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { type ListVoice, listSizeName } from '@/i18n/listWords'
import { canonDisposition } from '@/w40k/data/missions'
import { PATROL, rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { sectionRank } from '@/w40k/lists/listItems'
import { enhancementPrice, rosterPoints, unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { timesLabel } from '@/w40k/lists/loadout/summary'
import { modelsFielded } from '@/w40k/lists/loadout/unitSizes'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { clusterByAttachment } from '@/w40k/lists/rules/attachment/attachment'
import { chosenKeyword } from '@/w40k/lists/rules/chosenKeyword'
import { loadoutParts } from '@/w40k/lists/rules/loadoutText'
import { rosterRole } from '@/w40k/lists/rules/roles'
import { gameSizeName } from '@/w40k/lists/rules/sizes'
import { unitData } from '@/w40k/lists/unitData'

/** What the export layouts show of a unit. */
export interface ExportRow {
  ru: RosterUnit
  name: string
  points: number
  models: number
  role: string
  /** The loadouts of the models, and the keyword that was chosen for the unit. */
  gear: string[]
  /** Name of the unit's Enhancement or Upgrade. */
  pick?: string
  pickPoints: number
  warlord: boolean
}

/** A unit with the Leaders and Support units that are attached to it. */
export interface ExportedAttachedUnit {
  leaders: ExportRow[]
  anchor: ExportRow
}

export interface ExportedArmy {
  roster: Roster
  /** Name of the Combat Patrol box. Lists of a box show no points. */
  box?: string
  total: number
  disposition?: string
  /** In the order of the list. */
  rows: ExportRow[]
  families: ExportedAttachedUnit[]
  solo: ExportRow[]
}

function rowOf(roster: Roster, ru: RosterUnit): ExportRow {
  const datasheet = unitData(roster, ru)
  const size = datasheet?.pricing[ru.tierIndex]?.models
  const models = size === undefined ? 1 : modelsFielded(datasheet, ru, size)
  const chosen = chosenKeyword(roster, ru)
  const { enhancementName, upgradeName } = ru
  return {
    ru,
    name: ru.name,
    points: unitPointsInRoster(roster, ru),
    models,
    role: rosterRole(roster, ru, datasheet),
    gear: [...loadoutParts(ru, datasheet), ...(chosen ? [timesLabel(models, chosen)] : [])],
    pick: enhancementName || upgradeName || undefined,
    pickPoints: enhancementName
      ? enhancementPrice(roster, ru, 'Enhancement')
      : upgradeName
        ? enhancementPrice(roster, ru, 'Upgrade')
        : 0,
    warlord: Boolean(ru.warlord),
  }
}

export function exportedArmy(roster: Roster): ExportedArmy {
  const row = memoize((unit: RosterUnit) => rowOf(roster, unit))
  const clusters = clusterByAttachment(roster, roster.units).map((units) => units.map(row))
  return {
    roster,
    box: rosterPatrol(roster)?.name,
    total: rosterPoints(roster),
    disposition: dispositionOf(roster),
    rows: roster.units.map(row),
    families: clusters
      .filter((rows) => rows.length > 1)
      .map((rows) => ({ leaders: rows.slice(0, -1), anchor: rows.at(-1)! })),
    solo: clusters.flatMap((rows) => (rows.length === 1 ? rows : [])),
  }
}

export const dispositionOf = ({ disposition }: Roster): string | undefined =>
  canonDisposition(disposition) ?? (disposition || undefined)

/** The units by role, with the roles in their usual order. */
export const byRole = (rows: readonly ExportRow[]): [role: string, rows: ExportRow[]][] =>
  [...groupBy(rows, ({ role }) => role)].sort(([a], [b]) => sectionRank(a) - sectionRank(b))

/** Single units first, then the attached ones. */
export const unitsInReadingOrder = ({ solo, families }: ExportedArmy): ExportRow[] => [
  ...solo,
  ...families.flatMap(({ leaders, anchor }) => [...leaders, anchor]),
]

/** Writes "5× Bolt Rifle" as other tools do: "5x Bolt Rifle". */
export const withAsciiTimesSign = (item: string): string => item.replace(/^(\d+)×\s*/, '$1x ')

/** The game size in the language of the exported text. */
export function localizedGameSize({ roster, box }: ExportedArmy, voice: ListVoice): string {
  if (box) return `${listSizeName(voice, PATROL.name)}: ${voice.name(box)}`
  return `${listSizeName(voice, gameSizeName(roster))} (${voice.count('points', roster.pointsLimit)})`
}

/** The game size in English, as other tools expect it. */
export function englishGameSize(
  roster: Roster,
  limit: 'point limit' | 'points limit' = 'point limit',
): string {
  const box = rosterPatrol(roster)
  return box ? `${PATROL.name}: ${box.name}` : `${gameSizeName(roster)} (${roster.pointsLimit} ${limit})`
}
