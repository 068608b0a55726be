import { unlessEmpty, withFields } from '@/basics/fields'
import { randomText } from '@/basics/ids'
import { memoize } from '@/basics/memoize'
import { tr } from '@/i18n/tr'
import type { HH3BattleRules, HH3Characteristics, HH3Model, HH3Unit, HH3VehicleRules } from '../data/records'
import { isRollInRange } from './missions'
import { type HH3Sortie, type HH3UnitCondition, type HH3UnitStatus, UNIT_STATUSES } from './records'
import { applyStatus } from './statuses'
import { isVehicleUnit, modelsOf, vehicleSubTypes } from './unitModels'
import type { HH3BattleUnitRow } from './units'

// Armour, hull points, the damage table, and flyers on their sorties.

export interface HH3ArmourProfile {
  model: string
  m: string
  bs: string
  /** "-" if the vehicle has no armour of its own on that side. */
  front: string
  side: string
  rear: string
  hp: number
  capacity?: number
  /** Empty if there are none. */
  accessPoints: string
}

const digits = (text = ''): number => Number(text.replace(/\D/g, ''))

function armourOf(model: string, cells: HH3Characteristics): HH3ArmourProfile {
  const capacity = (cells['Transport Capacity'] ?? cells.Transport ?? '').trim()
  const access = cells['Access Points'] ?? ''
  return {
    model,
    m: cells.M ?? '-',
    bs: cells.BS ?? '-',
    front: cells.Primary ?? cells['Front Armour'] ?? '-',
    side: cells.Primary ?? cells['Side Armour'] ?? '-',
    rear: cells.Primary ?? cells['Rear Armour'] ?? '-',
    hp: digits(cells.HP),
    ...(/^\d+$/.test(capacity) && { capacity: Number(capacity) }),
    accessPoints: /^(-|not specified.*)$/i.test(access) ? '' : access,
  }
}

function profilesOf({ name, vehicle, gun, blocks }: HH3Model): HH3ArmourProfile[] {
  if (blocks?.length) return blocks.map(({ label, cells }) => armourOf(`${name} (${label})`, cells))
  if (!vehicle) return []
  return [armourOf(name, vehicle), ...(gun ? [armourOf(`${name} (Gun)`, gun)] : [])]
}

/** The armour of the unit's vehicles. Some have several profiles, for instance one for the gun. */
export const armourProfiles = memoize((unit: HH3Unit): readonly HH3ArmourProfile[] =>
  modelsOf(unit).flatMap(profilesOf),
)

export function totalHullPoints(unit: HH3Unit): number {
  const each = modelsOf(unit).flatMap((model) =>
    profilesOf(model).map(({ hp }) => hp * Math.max(1, model.min ?? 1)),
  )
  return each.reduce((total, hp) => total + hp, 0)
}

export const hullPointsLeft = (unit: HH3Unit, { hullPointsLost = 0 }: HH3UnitCondition): number =>
  Math.max(0, totalHullPoints(unit) - hullPointsLost)

/**
 * Marks a vehicle as destroyed when it loses its last hull point, until it regains one. `before`: the hull points lost
 * until now.
 */
export function withWreckStatus(condition: HH3UnitCondition, max: number, before: number): HH3UnitCondition {
  const isWreck = (lost: number) => max > 0 && lost >= max
  return withFields(condition, {
    destroyed: isWreck(condition.hullPointsLost ?? 0) || (isWreck(before) ? undefined : condition.destroyed),
  })
}

/** Takes `by` hull points from the vehicle, or repairs them if negative. */
export function loseHullPoints(unit: HH3Unit, condition: HH3UnitCondition, by: number): HH3UnitCondition {
  const max = totalHullPoints(unit)
  // `hullPointsLost` can exceed the maximum if both phones have counted losses.
  const before = Math.min(max, condition.hullPointsLost ?? 0)
  const lost = Math.min(max, Math.max(0, before + by))
  if (lost === before) return condition
  const { hits = [] } = condition
  const changed = withFields(condition, {
    hullPointsLost: lost || undefined,
    hullPoints: max,
    // A repair removes the last hit.
    hits: unlessEmpty(by > 0 ? [...hits, randomText(6)] : hits.slice(0, -1)),
  })
  return withWreckStatus(changed, max, before)
}

/* ---- Damage ---- */

/** The effect of a hit. `penetration`: its Strength plus the result of the die, `roll`. */
export function apOutcome(
  penetration: number,
  armour: number,
  roll: number,
): 'none' | 'glancing' | 'penetrating' {
  if (roll === 1 || penetration < armour) return 'none'
  return penetration === armour ? 'glancing' : 'penetrating'
}

type DamageRow = NonNullable<HH3VehicleRules['damageTable']>[number]

export type HH3DamageOutcome =
  | { kind: 'hull-point'; reason: 'heavy' | 'duplicate' }
  | { kind: 'status'; row: DamageRow; status: HH3UnitStatus; condition: HH3UnitCondition }

export const damageRollBecomesHullPoint = (unit: HH3Unit): boolean =>
  vehicleSubTypes(unit).some((type) => type === 'super-heavy' || type === 'flyer')

/** Undefined if no row of the table contains the roll. */
export function applyDamageRoll(
  battle: HH3BattleRules | undefined,
  unit: HH3Unit,
  condition: HH3UnitCondition,
  roll: number,
): HH3DamageOutcome | undefined {
  if (damageRollBecomesHullPoint(unit)) return { kind: 'hull-point', reason: 'heavy' }
  const row = battle?.vehicle?.damageTable?.find((each) => isRollInRange(each.roll, roll))
  const status = UNIT_STATUSES.find((each) => each === row?.status)
  if (!row || !status) return
  if (condition.statuses.includes(status)) return { kind: 'hull-point', reason: 'duplicate' }
  return { kind: 'status', row, status, condition: applyStatus(condition, status, true) }
}

/** With a Decurion Magna aboard, the vehicle can make these reactions to any unit. */
const OF_MAGNA = ['Overwatch', 'Return Fire']

export function superHeavyReminder(
  { unit, gifts }: Pick<HH3BattleUnitRow, 'unit' | 'gifts'>,
  reaction: string,
): string | undefined {
  if (!isVehicleUnit(unit) || !vehicleSubTypes(unit).includes('super-heavy')) return
  if (gifts.has('Decurion Magna') && OF_MAGNA.includes(reaction)) return
  return tr('Super-heavy: reacts only to units fielding a Paragon, Super-heavy, Knight or Titan')
}

/* ---- Flyers ---- */

/**
 * How flyers arrive from the Aerial Reserves. If the data pack doesn't say, they need a 3+, and each return makes that
 * harder by 1, up to a 6.
 */
const reservesOf = (battle: HH3BattleRules | undefined) =>
  battle?.vehicle?.aerialReserves ?? { firstTn: 3, tnStep: 1, tnMax: 6 }

export const firstFlyerArrivalRoll = (battle: HH3BattleRules | undefined): number =>
  reservesOf(battle).firstTn

export const newSortie = (battle: HH3BattleRules | undefined): HH3Sortie => ({
  tn: firstFlyerArrivalRoll(battle),
})

export function assignmentRefusal(unit: HH3Unit, sortie: HH3Sortie, assignment: string): string | undefined {
  if (sortie.retired) return tr('retired from the battle')
  if (sortie.assignment !== undefined) return tr('already flying a sortie')
  const carries = armourProfiles(unit).some(({ capacity = 0 }) => capacity > 0)
  if (assignment === 'extraction' && !carries) return tr('needs the Transport sub-type')
}

export const launchSortie = (sortie: HH3Sortie, assignment: string): HH3Sortie => ({ ...sortie, assignment })

export function returnToReserves(battle: HH3BattleRules | undefined, { tn, retired }: HH3Sortie): HH3Sortie {
  const { tnStep, tnMax } = reservesOf(battle)
  return { tn: Math.min(tnMax, tn + tnStep), ...(retired && { retired }) }
}

export const retireFlyer = ({ tn }: HH3Sortie): HH3Sortie => ({ tn, retired: true })
