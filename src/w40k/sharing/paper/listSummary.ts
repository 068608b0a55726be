import { printedDispositions } from '@/w40k/data/missions'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { detachmentsOfferedTo } from '@/w40k/lists/formats/patrols'
import { unitCount } from '@/w40k/lists/listItems'
import { rosterPoints, unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { compositionAndSizeOf, modelsFielded } from '@/w40k/lists/loadout/unitSizes'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { detachmentPointsLabel, gameSizeName, validationSummary } from '@/w40k/lists/rules/sizes'
import { validateRoster } from '@/w40k/lists/rules/validate'
import { unitData } from '@/w40k/lists/unitData'

/** The figures about the whole army at the head of a printed list. */
export interface ListSummary {
  /** Undefined for a Combat Patrol box. */
  points?: { total: number; limit: number }
  /** English name of the game size. */
  sizeName: string
  /** Number of errors and warnings. */
  issues: number
  detachmentPoints: string | null
  /** Number of units. Attached units and their bodyguard count as one. */
  units: number
  dispositions: string[]
}

export function listSummaryOf(roster: Roster): ListSummary {
  const { errors, warnings } = validationSummary(validateRoster(roster))
  return {
    ...(!isPatrol(roster) && { points: { total: rosterPoints(roster), limit: roster.pointsLimit } }),
    sizeName: gameSizeName(roster),
    issues: errors.length + warnings.length,
    detachmentPoints: detachmentPointsLabel(roster),
    units: unitCount(roster),
    dispositions: printedDispositions(roster, detachmentsOfferedTo(roster)),
  }
}

/** The unit's points in its list. Undefined in a boxed force. */
export const listedPointsOf = (roster: Roster, unit: RosterUnit): number | undefined =>
  isPatrol(roster) ? undefined : unitPointsInRoster(roster, unit)

/** Number of models that a unit puts on the table. Undefined if its size isn't known. */
export function modelCountOf(roster: Roster, unit: RosterUnit): number | undefined {
  const datasheet = unitData(roster, unit)
  const size = compositionAndSizeOf(datasheet, unit).tier?.models
  return size === undefined ? undefined : modelsFielded(datasheet, unit, size)
}
