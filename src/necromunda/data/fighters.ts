import { trk } from '@/i18n/tr'

// Roles and states of fighters, and their advances.

export const FIGHTER_ROLES = [
  { id: 'leader', name: trk('Leader') },
  { id: 'champion', name: trk('Champion') },
  { id: 'specialist', name: trk('Specialist') },
  { id: 'ganger', name: trk('Ganger') },
  { id: 'prospect', name: trk('Prospect') },
  { id: 'brute', name: trk('Brute') },
  { id: 'hanger-on', name: trk('Hanger-on') },
  { id: 'hired-gun', name: trk('Hired Gun') },
  { id: 'pet', name: trk('Pet') },
  { id: 'vehicle', name: trk('Vehicle') },
] as const

export type FighterRole = (typeof FIGHTER_ROLES)[number]['id']

export const FIGHTER_STATES = [
  { id: 'ready', name: trk('Ready') },
  { id: 'recovery', name: trk('In Recovery') },
  { id: 'captured', name: trk('Captured') },
  { id: 'dead', name: trk('Dead') },
  { id: 'retired', name: trk('Retired') },
] as const

export type FighterState = (typeof FIGHTER_STATES)[number]['id']

export const hasLeftGang = ({ state }: { state: FighterState }): boolean =>
  state === 'dead' || state === 'retired'

/** English name of a role. Pass it to `tr` before showing it. */
export const roleName = (role: FighterRole): string => FIGHTER_ROLES.find(({ id }) => id === role)!.name

/** The experience with which fighters of a role begin. */
export const STARTING_XP: Readonly<Partial<Record<FighterRole, number>>> = {
  prospect: 1,
  ganger: 13,
  specialist: 13,
  champion: 37,
}

/** The skills with which fighters of a role begin. */
export const INHERENT_SKILLS: Readonly<Partial<Record<FighterRole, readonly string[]>>> = {
  leader: ['inspiring'],
  champion: ['inspiring'],
  brute: ['juggernaut'],
}

// ---- Experience ----

/** The experience at which a fighter earns each of its advances. */
export const ADVANCE_AT: readonly number[] = [
  4, 7, 10, 13, 19, 25, 31, 37, 49, 61, 73, 85, 97, 109, 121, 133, 157, 181, 205, 229,
]

export const SPECIALIST_AT = 13
export const CHAMPION_AT = 37

export const advancesEarned = (xp: number): number => ADVANCE_AT.filter((at) => at <= xp).length

/** The experience needed for the next advance; undefined once all are earned. */
export const nextAdvanceAt = (xp: number): number | undefined => ADVANCE_AT.find((at) => at > xp)

interface Experienced {
  xp: number
  startXp?: number
  advances: readonly unknown[]
  state?: FighterState
}

/**
 * Advances that the fighter has earned since joining but not taken yet. A fighter that has left the gang is owed none.
 */
export const advancesOwed = ({ xp, startXp = 0, advances, state = 'ready' }: Experienced): number =>
  hasLeftGang({ state }) ? 0 : Math.max(0, advancesEarned(xp) - advancesEarned(startXp) - advances.length)

/** The role to which a fighter can be promoted. */
export function promotionDue(role: FighterRole, xp: number): 'specialist' | 'champion' | undefined {
  if (role === 'prospect') return xp >= SPECIALIST_AT ? 'specialist' : undefined
  return (role === 'ganger' || role === 'specialist') && xp >= CHAMPION_AT ? 'champion' : undefined
}
