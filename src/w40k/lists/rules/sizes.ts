import { DEFAULT_POINTS_LIMIT, isPointsLimit } from '@/basics/pointsLimit'
import { tr } from '@/i18n/tr'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import type { Detachment, EditionId } from '@/w40k/data/records'
import type { BattleSize } from '../editions/records'
import { defaultDp } from '../loadout/points'
import { battleSizeIn, detachmentPicking, editionRules, playRulesOf } from '../playRules'
import type { Roster, ValidationIssue } from '../records'
import { rosterDetachments } from './roles'

export const battleSizeFor = (pointsLimit: number | undefined, edition: EditionId): BattleSize =>
  battleSizeIn(editionRules(edition), pointsLimit)

export const rosterBattleSize = (roster: Roster): BattleSize =>
  battleSizeIn(playRulesOf(roster), roster.pointsLimit)

/** The name of the battle size, as players read it. */
export const sizeName = (roster: Roster): string => tr(rosterBattleSize(roster).name)

export const enhancementCapFor = (pointsLimit: number | undefined, edition: EditionId): number =>
  battleSizeFor(pointsLimit, edition).enhancements

/** The English name of the game size; screens show it through `tr`. */
export const gameSizeName = (roster: Roster): string =>
  playRulesOf(roster).format?.name ?? rosterBattleSize(roster).name

/** The most units that can have the same Upgrade. */
export const UPGRADE_MAX_UNITS = 3

export const pointsLimitsFor = (edition: EditionId): readonly number[] => editionRules(edition).pointsLimits

/** The standard points limit nearest to a value; the smaller one on a tie. */
export function snapPointsLimit(value: number | undefined): number {
  if (!isPointsLimit(value)) return DEFAULT_POINTS_LIMIT
  return pointsLimitsFor(PRESENT_EDITION).reduce((nearest, limit) =>
    Math.abs(limit - value) < Math.abs(nearest - value) ? limit : nearest,
  )
}

export const detachmentDpUsed = (roster: Roster): number =>
  rosterDetachments(roster).reduce((sum, detachment) => sum + (detachment.dp ?? 0), 0)

/** Detachment Points used, with the budget if a list can have several detachments; null if none are counted. */
export function detachmentPointsLabel(roster: Roster): string | null {
  const { single, showDp } = detachmentPicking(roster)
  if (!showDp) return null
  const used = detachmentDpUsed(roster)
  return single ? String(used) : `${used}/${defaultDp(roster.pointsLimit)}`
}

export const retiredDetachmentNames = (
  detachmentNames: readonly string[],
  detachments: readonly Detachment[],
): string[] => detachmentNames.filter((name) => !detachments.some((detachment) => detachment.name === name))

export interface ValidationSummary {
  errors: ValidationIssue[]
  warnings: ValidationIssue[]
  status: 'error' | 'warning' | 'ok'
}

export function validationSummary(issues: readonly ValidationIssue[]): ValidationSummary {
  const errors = issues.filter((issue) => issue.severity === 'error')
  const warnings = issues.filter((issue) => issue.severity === 'warning')
  return { errors, warnings, status: errors.length ? 'error' : warnings.length ? 'warning' : 'ok' }
}
