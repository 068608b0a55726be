import { type FighterRole, type FighterState, hasLeftGang, promotionDue } from '../data/fighters'
import { injuryState } from '../data/injuries'
import { NECRO_STATS, type NecroStat, statLabel, stepStat } from '../data/profile'
import type { NecroAdvance, NecroFighter, NecroWeapon } from './records'

// A player's changes to one fighter between battles.

export function changeStatByOne(fighter: NecroFighter, key: NecroStat, step: 1 | -1): NecroFighter {
  const before = fighter.profile[key]
  const after = stepStat(key, before, step)
  return after === before ? fighter : { ...fighter, profile: { ...fighter.profile, [key]: after } }
}

/** Replaces the weapon with the same id, or adds it after the others. */
export const putWeapon = (fighter: NecroFighter, weapon: NecroWeapon): NecroFighter => ({
  ...fighter,
  weapons: fighter.weapons.some(({ id }) => id === weapon.id)
    ? fighter.weapons.map((each) => (each.id === weapon.id ? weapon : each))
    : [...fighter.weapons, weapon],
})

export const dropWeapon = (fighter: NecroFighter, weaponId: string): NecroFighter => ({
  ...fighter,
  weapons: fighter.weapons.filter(({ id }) => id !== weaponId),
})

export const learnSkill = (fighter: NecroFighter, skill: string): NecroFighter =>
  fighter.skills.includes(skill) ? fighter : { ...fighter, skills: [...fighter.skills, skill] }

export const forget = (fighter: NecroFighter, skill: string): NecroFighter => ({
  ...fighter,
  skills: fighter.skills.filter((id) => id !== skill),
})

export const startXpOf = ({ startXp = 0 }: NecroFighter): number => startXp

/** Changes the XP with which a fighter joined. If it has earned none since, its XP changes too. */
export function changeStartXp(fighter: NecroFighter, by: number): NecroFighter {
  const before = startXpOf(fighter)
  const startXp = Math.max(0, before + by)
  if (startXp === before) return fighter
  return { ...fighter, startXp, xp: fighter.xp === before ? startXp : fighter.xp }
}

const INSPIRING = 'inspiring'

/** The role to which the fighter can be promoted now, if any. */
export const promotionOf = (fighter: NecroFighter): FighterRole | undefined =>
  hasLeftGang(fighter) ? undefined : promotionDue(fighter.role, fighter.xp)

/** Promotes a fighter, if it can still be promoted. */
export function promote(fighter: NecroFighter): NecroFighter {
  const role = promotionOf(fighter)
  if (!role) return fighter
  const inspires = role === 'champion' && !fighter.skills.includes(INSPIRING)
  return { ...fighter, role, skills: inspires ? [INSPIRING, ...fighter.skills] : fighter.skills }
}

export const raisedStatsText = (stats: readonly NecroStat[]): string =>
  stats.map((key) => `+1 ${statLabel(key)}`).join(', ')

/** Records an advance, and raises the given characteristics. */
export const takeAdvance = (
  fighter: NecroFighter,
  stats: readonly NecroStat[],
  advance: NecroAdvance,
): NecroFighter => ({
  ...stats.reduce((raised, key) => changeStatByOne(raised, key, 1), fighter),
  advances: [...fighter.advances, advance],
})

/** Adds a skill, and records the advance together with the skill that it taught. */
export const takeSkill = (fighter: NecroFighter, skill: string, advance: NecroAdvance): NecroFighter =>
  takeAdvance(
    learnSkill(fighter, skill),
    [],
    fighter.skills.includes(skill) ? advance : { ...advance, skill },
  )

/**
 * The characteristics that an advance has raised, read from its text, where their abbreviations are the same in every
 * language.
 */
export function statsRaisedBy({ line }: NecroAdvance): NecroStat[] {
  const raised = line.split(', ')
  return NECRO_STATS.map(({ key }) => key).filter((key) => raised.includes(raisedStatsText([key])))
}

/** Removes an advance that was entered by mistake, and undoes the characteristics it raised or the skill it taught. */
export function dropAdvance(fighter: NecroFighter, id: string): NecroFighter {
  const advance = fighter.advances.find((each) => each.id === id)
  if (!advance) return fighter
  return {
    ...statsRaisedBy(advance).reduce(
      (lowered, key) => changeStatByOne(lowered, key, -1),
      advance.skill === undefined ? fighter : forget(fighter, advance.skill),
    ),
    advances: fighter.advances.filter((each) => each !== advance),
  }
}

/** Removes an injury, and ends its effect on the fighter's state, such as Recovery. */
export function dropInjury(fighter: NecroFighter, id: string): NecroFighter {
  const at = fighter.injuries.findIndex((each) => each.id === id)
  const injury = fighter.injuries[at]
  if (!injury) return fighter
  const { band, was } = injury
  const injuries = fighter.injuries.filter((each) => each !== injury)
  const isOf = (state?: FighterState) => was !== undefined && state === injuryState(band)
  const later = injuries.slice(at).find((each) => each.was)
  if (!later) return { ...fighter, injuries, state: isOf(fighter.state) ? was! : fighter.state }
  // Example: ready, then in Recovery, then Captured. Without the first injury, removing the second must lead back to
  // ready.
  const leadsBack = isOf(later.was) ? { ...later, was } : later
  return { ...fighter, injuries: injuries.map((each) => (each === later ? leadsBack : each)) }
}

/**
 * Removes the entry at a position, if it is still there: otherwise the second of two quick presses would remove the
 * next one.
 */
export const withoutEntry = (list: string[], at: number, entry: string): string[] =>
  list[at] === entry ? list.filter((_, place) => place !== at) : list
