import type { HH3Data, HH3Unit, HH3WeaponMode } from '../data/records'
import { withArmyChoices } from '../lists/statMods'
import {
  type HH3AttackerProfile,
  type HH3AttackToggles,
  type HH3DefenderProfile,
  resolveAttack,
} from './resolver'
import type { HH3AttackerSlot, HH3UnitChoice } from './state'
import { collectHH3Weapons, hh3AttackerFrom } from './weapons'

// Calculates several attacks in turn, each against what the previous ones have left of the target.

export interface HH3Volley {
  attacker: HH3AttackerProfile
  mode: HH3WeaponMode
  toggles: HH3AttackToggles
}

/** The chosen unit; undefined if none is chosen, or if the data no longer has it. */
export function chosenUnit(
  data: HH3Data | undefined,
  { faction, unitId, provenances }: HH3UnitChoice,
): HH3Unit | undefined {
  const units = data?.factions.find(({ id }) => id === faction)?.units
  const unit = unitId === undefined ? undefined : units?.find(({ id }) => id === unitId)
  return unit && provenances ? withArmyChoices(unit, provenances) : unit
}

export function chosenWeapon(unit: HH3Unit | undefined, weaponKey: string | undefined) {
  const choices = unit ? collectHH3Weapons(unit) : []
  return choices.find(({ key }) => key === weaponKey) ?? choices[0]
}

/** The attack of one attacker, with the names of its unit and weapon. */
export function hh3VolleyFor(data: HH3Data | undefined, { atk, toggles }: HH3AttackerSlot) {
  const unit = chosenUnit(data, atk)
  const choice = chosenWeapon(unit, atk.weaponKey)
  const attacker = hh3AttackerFrom(choice, atk.models)
  const volley: HH3Volley | undefined = choice && attacker && { attacker, mode: choice.mode, toggles }
  return { volley, unitName: unit?.name, weaponLabel: choice?.label }
}

export interface HH3SequenceStep {
  /** Models or Hull Points that the target loses. */
  lost: number
  /** Nothing was left to attack. */
  idle: boolean
}

export interface HH3SequenceResult {
  /** A step for each attacker; undefined if it has nothing to attack with. */
  steps: readonly (HH3SequenceStep | undefined)[]
  lost: number
  /** The target's models or Hull Points before the first attack. */
  start: number
  vehicle: boolean
}

/** Averages are fractions: anything less than this counts as 0. */
const NOTHING_LEFT = 1e-9

export function resolveHH3Sequence(
  volleys: readonly (HH3Volley | undefined)[],
  defender: HH3DefenderProfile,
): HH3SequenceResult {
  const vehicle = defender.kind === 'vehicle'
  const start = vehicle ? defender.hp : (defender.models ?? Number.POSITIVE_INFINITY)
  let left = start
  let lost = 0
  const steps = volleys.map((volley): HH3SequenceStep | undefined => {
    if (!volley) return undefined
    if (left <= NOTHING_LEFT) return { lost: 0, idle: true }
    const target = vehicle ? { ...defender, hp: left } : { ...defender, models: left }
    const result = resolveAttack(volley.attacker, volley.mode, target, volley.toggles)
    const taken = vehicle ? result.hullPoints : result.slain
    lost += taken
    left -= taken
    return { lost: taken, idle: false }
  })
  return { steps, lost, start, vehicle }
}
