import { tr, trk } from '@/i18n/tr'
import type { Detachment, EditionId } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { detachmentPicking, isKotc, KOTC } from '../formats/kotc'
import { isPatrol, PATROL } from '../formats/patrolLists'
import { defaultDp } from '../loadout/points'
import type { Roster, ValidationIssue } from '../records'
import { rosterDetachments } from './roles'

export interface BattleSize {
  name: string
  /** The largest points limit of the size. */
  max: number
  enhancements: number
  /** Copies of a datasheet that is neither Epic Hero, Battleline nor Dedicated Transport. */
  other: number
  /** Copies of a Battleline or Dedicated Transport datasheet. */
  battleline: number
  dp: number
  daemonPts: number
  agentRet: number
  agentChar: number
  agentReq: number
  /** How many Titanic Characters a list may hold; absent for no limit. */
  titanicCharacters?: number
}

type Caps = Pick<BattleSize, 'enhancements' | 'other' | 'battleline' | 'dp'>
type AllyCaps = Pick<BattleSize, 'daemonPts' | 'agentRet' | 'agentChar' | 'agentReq'>

const SMALL_ALLIES: AllyCaps = { daemonPts: 250, agentRet: 1, agentChar: 1, agentReq: 1 }
const STRIKE_ALLIES: AllyCaps = { daemonPts: 500, agentRet: 2, agentChar: 2, agentReq: 1 }
const ONSLAUGHT_ALLIES: AllyCaps = { daemonPts: 750, agentRet: 3, agentChar: 3, agentReq: 2 }
const NO_BOUND = Number.POSITIVE_INFINITY

const size = (name: string, max: number, caps: Caps, allies: AllyCaps): BattleSize => ({
  name,
  max,
  ...caps,
  ...allies,
})

const COMBAT_PATROL = trk('Combat Patrol')
const INCURSION = trk('Incursion')
const STRIKE_FORCE = trk('Strike Force')
const ONSLAUGHT = trk('Onslaught')

/** Tables of caps by battle size elsewhere follow the order of these rows. */
export const BATTLE_SIZES: readonly BattleSize[] = [
  size(COMBAT_PATROL, 500, { enhancements: 0, other: 3, battleline: 6, dp: 1 }, SMALL_ALLIES),
  size(INCURSION, 1000, { enhancements: 2, other: 2, battleline: 4, dp: 2 }, SMALL_ALLIES),
  size(STRIKE_FORCE, 2000, { enhancements: 4, other: 3, battleline: 6, dp: 3 }, STRIKE_ALLIES),
  size(ONSLAUGHT, NO_BOUND, { enhancements: 6, other: 6, battleline: 12, dp: 3 }, ONSLAUGHT_ALLIES),
]

export const TENTH_BATTLE_SIZES: readonly BattleSize[] = [
  {
    ...size(INCURSION, 1000, { enhancements: 3, other: 2, battleline: 4, dp: 0 }, SMALL_ALLIES),
    titanicCharacters: 1,
  },
  size(STRIKE_FORCE, 2000, { enhancements: 3, other: 3, battleline: 6, dp: 0 }, STRIKE_ALLIES),
  size(ONSLAUGHT, NO_BOUND, { enhancements: 3, other: 3, battleline: 6, dp: 0 }, ONSLAUGHT_ALLIES),
]

export function battleSizeFor(pointsLimit: number | undefined, edition: EditionId = '11e'): BattleSize {
  const sizes = edition === '10e' ? TENTH_BATTLE_SIZES : BATTLE_SIZES
  return (sizes.find((row) => row.max >= (pointsLimit ?? Number.NaN)) ?? sizes.at(-1)) as BattleSize
}

export const rosterBattleSize = (roster: Roster): BattleSize =>
  battleSizeFor(roster.pointsLimit, rosterEdition(roster))

/** Of the battle size, as players read it. */
export const sizeName = (roster: Roster): string => tr(rosterBattleSize(roster).name)

export const enhancementCapFor = (pointsLimit: number | undefined, edition: EditionId = '11e'): number =>
  battleSizeFor(pointsLimit, edition).enhancements

/** The English name of the game size; screens show it through `tr`. */
export function gameSizeName(roster: Roster): string {
  if (isPatrol(roster)) return PATROL.name
  return isKotc(roster) ? KOTC.name : rosterBattleSize(roster).name
}

// ---- Points limits ----

export const POINTS_LIMITS: readonly number[] = [500, 1000, 1500, 2000, 3000]
export const TENTH_POINTS_LIMITS: readonly number[] = [1000, 2000, 3000]
export const CUSTOM_POINTS_MIN = 100
export const CUSTOM_POINTS_MAX = 20000
export const DEFAULT_POINTS_LIMIT = 2000
/** The most units that carry the same Upgrade. */
export const UPGRADE_MAX_UNITS = 3

const CUSTOM_STEP = 5

export const pointsLimitsFor = (edition: EditionId | undefined): readonly number[] =>
  edition === '10e' ? TENTH_POINTS_LIMITS : POINTS_LIMITS

export const isStandardPointsLimit = (points: number): boolean => POINTS_LIMITS.includes(points)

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

// ---- Detachment Points ----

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

// ---- Findings ----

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
