/*
 * Holds the rules for the statuses of a unit as pure functions on its condition record.
 * `applyStatus` asks `applyRefusal` first, and the other changes also return records instead of
 * altering the one they get. `removalCheckFor` works out which roll ends a status, and the
 * predicates at the end derive from the same record what the unit may or must do.
 */
import { withFields } from '@/basics/fields'
import { tr, trk } from '@/i18n/tr'
import type { HH3Unit } from '../data/records'
import type { HH3LegionState, HH3UnitCondition, HH3UnitStatus } from './records'
import { isVehicleUnit, rollTargetsOf } from './unitModels'

// Statuses of units: what they forbid, and how they end. A refused change returns the same record.

const AUTO_CLEARING: ReadonlySet<HH3UnitStatus> = new Set(['disgraced'])

export const clearsByItself = (status: HH3UnitStatus): boolean => AUTO_CLEARING.has(status)

/**
 * One object shared by all callers of `newCondition`, so it must be copied and never altered in
 * place.
 */
const FRESH: HH3UnitCondition = { statuses: [] }

export const newCondition = (): HH3UnitCondition => FRESH

const has = (condition: HH3UnitCondition, ...statuses: HH3UnitStatus[]): boolean =>
  statuses.some((status) => condition.statuses.includes(status))

/**
 * Returns the reason for a refusal, or undefined if the status may be applied. The order decides
 * which reason is given: routing a Routed unit again reports the repeated status. `vehicle`
 * defaults to false, so a caller has to pass it for vehicles or they could rout.
 */
export function applyRefusal(
  condition: HH3UnitCondition,
  status: HH3UnitStatus,
  vehicle = false,
): string | undefined {
  if (has(condition, status)) return tr('already under that status')
  if (has(condition, 'routed')) return tr('a Routed unit gains no other status')
  if (status === 'routed' && vehicle) return tr('vehicles never rout')
  if (condition.legionState === 'stupefied') return tr('a Stupefied unit gains no statuses')
}

export function applyStatus(
  condition: HH3UnitCondition,
  status: HH3UnitStatus,
  vehicle = false,
): HH3UnitCondition {
  if (applyRefusal(condition, status, vehicle) !== undefined) return condition
  // Routed replaces the other statuses; anything else is added at the end. Pinned and stunned
  // become just routed.
  return { ...condition, statuses: status === 'routed' ? ['routed'] : [...condition.statuses, status] }
}

/**
 * Returns the same record if the unit doesn't have the status.
 */
export const removeStatus = (condition: HH3UnitCondition, status: HH3UnitStatus): HH3UnitCondition =>
  has(condition, status)
    ? { ...condition, statuses: condition.statuses.filter((each) => each !== status) }
    : condition

/**
 * Entering a legion state wipes the statuses, and `clearLegionState` doesn't bring them back.
 */
export const applyLegionState = (
  condition: HH3UnitCondition,
  legionState: HH3LegionState,
): HH3UnitCondition => ({ ...condition, statuses: [], legionState })

export const clearLegionState = (condition: HH3UnitCondition): HH3UnitCondition =>
  withFields(condition, { legionState: undefined })

export const clearAutoStatuses = (condition: HH3UnitCondition): HH3UnitCondition =>
  condition.statuses.some(clearsByItself)
    ? { ...condition, statuses: condition.statuses.filter((status) => !clearsByItself(status)) }
    : condition

/** Sets a mark, or removes it if it was set. */
export const toggleMark = (
  condition: HH3UnitCondition,
  mark: 'lockedInCombat' | 'destroyed' | 'embarked',
): HH3UnitCondition => withFields(condition, { [mark]: condition[mark] ? undefined : true })

export type HH3RemovalCheck =
  | { kind: 'auto' }
  | { kind: 'repair'; target: number }
  /** `leaderless`: the target once the unit has lost the leader whose value it uses. */
  | { kind: 'check'; stat: 'CL' | 'LD'; statName: string; target: number; leaderless?: number }

/** The lowest roll that repairs a vehicle: 6, or 5 with "Auto-Repair (5+)". */
function repairTarget(rules: readonly string[]): number {
  // "Scion Aspirant" worsens each Auto-Repair value by one: 5+ then needs a 6, and 4+ a 5.
  const worse = rules.includes('Scion Aspirant') ? 1 : 0
  const own = rules.flatMap((rule) => /^Auto-Repair \((\d)\+\)/i.exec(rule)?.[1] ?? [])
  // The 6 is both the fallback without Auto-Repair and the cap, so 6+ made worse by one stays at
  // 6. Several values give the lowest.
  return Math.min(6, ...own.map((value) => Number(value) + worse))
}

/** What has to be rolled to take a status off a unit with these rules. */
export function removalCheckFor(
  unit: HH3Unit,
  status: HH3UnitStatus,
  condition?: HH3UnitCondition,
  rules: readonly string[] = [],
): HH3RemovalCheck {
  // Comes before the vehicle test, so a disgraced vehicle needs no repair roll either.
  if (clearsByItself(status)) return { kind: 'auto' }
  if (isVehicleUnit(unit)) return { kind: 'repair', target: repairTarget(rules) }
  const stat = status === 'routed' ? 'LD' : 'CL'
  // `led` becomes the normal target and `lowest` the one without the leader; 7 stands in for both
  // if the unit has no value.
  const { led, lowest } = rollTargetsOf(unit, stat) ?? { led: 7, lowest: 7 }
  const least = condition?.legionState === 'lost-to-the-nails' ? 10 : 0
  // The legion state raises both targets to at least 10. With 8 led and 7 lowest, `leaderless` is
  // 7; at 10 and 10 it is left out, as losing the leader changes nothing.
  const [target, leaderless] = [Math.max(led, least), Math.max(lowest, least)]
  return {
    kind: 'check',
    stat,
    statName: stat === 'LD' ? trk('Leadership') : trk('Cool'),
    target,
    ...(leaderless < target && { leaderless }),
  }
}

/** A routed unit at the table edge is lost, unless something saves it. */
export const routedEdgeOutcome = (
  condition: HH3UnitCondition,
  saved: boolean,
): { condition: HH3UnitCondition; destroyed: boolean } =>
  saved
    ? { condition: { ...condition, statuses: ['suppressed'] }, destroyed: false }
    : { condition, destroyed: true }

/* ---- What a unit may do ---- */

const isFree = ({ destroyed, lockedInCombat, embarked }: HH3UnitCondition): boolean =>
  !destroyed && !lockedInCombat && !embarked

const isStupefied = ({ legionState }: HH3UnitCondition): boolean => legionState === 'stupefied'

export const canReact = (condition: HH3UnitCondition): boolean =>
  isFree(condition) && !has(condition, 'stunned', 'routed') && !isStupefied(condition)

export const canControlObjective = (
  condition: HH3UnitCondition,
  unit: { embarked?: boolean; vehicleCavalryOrAutomata?: boolean } = {},
): boolean =>
  isFree(condition) && !condition.statuses.length && !unit.embarked && !unit.vehicleCavalryOrAutomata

/**
 * Pinned and stunned alone don't force snap shots.
 */
export const mustSnapShoot = (condition: HH3UnitCondition): boolean =>
  has(condition, 'suppressed', 'routed') || isStupefied(condition)

/** Whether the unit can move, rush and charge. */
export const canMove = (condition: HH3UnitCondition): boolean => !has(condition, 'pinned', 'routed')

export const chargeIsDisordered = ({ statuses }: HH3UnitCondition): boolean => statuses.length > 0

/**
 * Needs both: a status outside combat, or combat without a status, changes nothing here.
 */
export const combatInitiativeOne = ({ statuses, lockedInCombat }: HH3UnitCondition): boolean =>
  statuses.length > 0 && lockedInCombat === true

export const stationaryBenefits = ({ statuses }: HH3UnitCondition): boolean => !statuses.length

/**
 * Unlike `canMove`, this doesn't look at routed, which `mustFallBack` reports.
 */
export const canPursueOrDisengage = (condition: HH3UnitCondition): boolean => !has(condition, 'pinned')

export const mustFallBack = (condition: HH3UnitCondition): boolean => has(condition, 'routed')
