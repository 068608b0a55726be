import { tr } from '@/i18n/tr'
import type { Detachment, EditionId } from '@/w40k/data/records'
import { POINTS_LIMITS } from '../editions/eleventh'
import type { BattleSize } from '../editions/records'
import { defaultDp } from '../loadout/points'
import { detachmentPicking, editionRules, playOf, sizeAt } from '../play'
import type { Roster, ValidationIssue } from '../records'
import { rosterDetachments } from './roles'

export const battleSizeFor = (pointsLimit: number | undefined, edition: EditionId): BattleSize =>
  sizeAt(editionRules(edition), pointsLimit)

export const rosterBattleSize = (roster: Roster): BattleSize => sizeAt(playOf(roster), roster.pointsLimit)

/** The name of the battle size, as players read it. */
export const sizeName = (roster: Roster): string => tr(rosterBattleSize(roster).name)

export const enhancementCapFor = (pointsLimit: number | undefined, edition: EditionId): number =>
  battleSizeFor(pointsLimit, edition).enhancements

/** The English name of the game size; screens show it through `tr`. */
export const gameSizeName = (roster: Roster): string =>
  playOf(roster).format?.name ?? rosterBattleSize(roster).name

export const CUSTOM_POINTS_MIN = 100
export const CUSTOM_POINTS_MAX = 20000
export const DEFAULT_POINTS_LIMIT = 2000
/** The most units that carry the same Upgrade. */
export const UPGRADE_MAX_UNITS = 3

const CUSTOM_STEP = 5

export const pointsLimitsFor = (edition: EditionId): readonly number[] => editionRules(edition).pointsLimits

const isLimit = (value: number | undefined): value is number =>
  Number.isFinite(value) && (value as number) > 0

/** A typed or declared limit made legal. */
export function clampPointsLimit(value: number | undefined, fallback: number = DEFAULT_POINTS_LIMIT): number {
  if (!isLimit(value)) return fallback
  const rounded = Math.round(value / CUSTOM_STEP) * CUSTOM_STEP
  return Math.min(CUSTOM_POINTS_MAX, Math.max(CUSTOM_POINTS_MIN, rounded))
}

/** The standard limit nearest to a figure; the smaller one on a tie. */
export function snapPointsLimit(value: number | undefined): number {
  if (!isLimit(value)) return DEFAULT_POINTS_LIMIT
  return POINTS_LIMITS.reduce((nearest, limit) =>
    Math.abs(limit - value) < Math.abs(nearest - value) ? limit : nearest,
  )
}

export const detachmentDpUsed = (roster: Roster): number =>
  rosterDetachments(roster).reduce((sum, detachment) => sum + (detachment.dp ?? 0), 0)

/** Points used, over the budget where a list takes several detachments; null where none are counted. */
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
