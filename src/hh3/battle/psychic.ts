import { tr } from '@/i18n/tr'
import type { HH3Allegiance, HH3BattleRules, HH3PsychicPower, HH3Unit } from '../data/records'
import { isRollInRange } from './missions'
import type { HH3UnitCondition } from './records'
import { applyStatus } from './statuses'
import { rollTargetsOf, statOfEachModel } from './unitModels'

// Psychic powers: who has which, at what Willpower, and what goes wrong.

/** The Willpower with which a unit manifests powers: a blessing succeeds if 2D6 roll no higher. */
export function focusWillpower(unit: HH3Unit): number | undefined {
  const values = statOfEachModel(unit, 'WP').map(({ value }) => value)
  return values.length ? Math.max(...values) : undefined
}

/** The Willpower with which a unit resists a curse: its leader's, or the lowest if it has no leader. */
export const resistanceTarget = (unit: HH3Unit): number | undefined => rollTargetsOf(unit, 'WP')?.led

/** A unit with this rule counts as having this Willpower against a warp rupture. */
const MALIGNANT = { rule: 'Malignant', willpower: 5 }

export function warpRuptureWounds(unit: HH3Unit, rules: readonly string[] = []): number | undefined {
  const target = rules.includes(MALIGNANT.rule) ? MALIGNANT.willpower : resistanceTarget(unit)
  return target === undefined ? undefined : Math.max(0, 13 - target)
}

/** The roll that a psyker of Willpower `own` needs to stop a power manifested with Willpower `theirs`. */
export const nullifyTarget = (own: number, theirs: number): number => 2 * own - theirs

export const perilsFor = (battle: HH3BattleRules | undefined, roll: number) =>
  battle?.psychicRules?.perilsTable?.find((row) => isRollInRange(row.roll, roll))

export const applyFeedback = (condition: HH3UnitCondition, vehicle: boolean): HH3UnitCondition =>
  applyStatus(condition, 'stunned', vehicle)

/**
 * The psychic powers that a unit gets from its `gifts`, such as a discipline, each listed once. Without a `side` (the
 * unit's allegiance), powers of both allegiances are included.
 */
export function powersFor(
  battle: HH3BattleRules | undefined,
  gifts: ReadonlySet<string>,
  side?: HH3Allegiance,
): HH3PsychicPower[] {
  const powers = new Map<string, HH3PsychicPower>()
  for (const power of battle?.psychic ?? []) {
    const { name, discipline, allegiance } = power
    const isTheirs = !side || !allegiance || allegiance === side
    if (gifts.has(discipline) && isTheirs && !powers.has(name)) powers.set(name, power)
  }
  return [...powers.values()]
}

/**
 * Why the unit can't use a psychic power now; undefined if it can. `used` is the player turn in which it last used one.
 */
export function castRefusal(
  used: string | undefined,
  playerTurn: string,
  condition: HH3UnitCondition,
): string | undefined {
  if (condition.destroyed) return tr('removed as a casualty')
  if (condition.embarked) return tr('embarked units are off the table')
  if (used === playerTurn) return tr('already channelled this player turn')
}
