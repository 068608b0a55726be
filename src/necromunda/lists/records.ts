import type { GameResult } from '@/basics/gameResult'
import type { FighterRole, FighterState } from '../data/fighters'
import type { NecroProfile, NecroStat } from '../data/profile'
import type { BattleCondition, BattleStatus } from '../data/statuses'

/** The records of a gang and its battle. Never changed in place. */

export interface NecroGang {
  id: string
  name: string
  /** A gang type; one that the app doesn't know is shown by this id. */
  factionId: string
  /** May fall below 0, as may `reputation`. */
  credits: number
  reputation: number
  /** The campaign cycle, from 1. */
  cycle: number
  stash: string[]
  territories: string[]
  tactics?: NecroTactic[]
  /** In the order in which they joined. */
  fighters: NecroFighter[]
  /** The oldest first. */
  log: NecroGangEvent[]
  notes?: string
  createdAt: string
  updatedAt: string
  /** When it was last kept although another device had deleted it. */
  returnedAt?: string
}

export interface NecroFighter {
  id: string
  name: string
  /** What it is, as the gang's list names it; stands in for an empty name. */
  type: string
  role: FighterRole
  cost: number
  profile: NecroProfile
  weapons: NecroWeapon[]
  wargear: string[]
  /** Ids of skills, or "custom:" and the name of one of the player's own. */
  skills: string[]
  xp: number
  /** The experience it came with; absent for 0. */
  startXp?: number
  advances: NecroAdvance[]
  injuries: NecroInjury[]
  state: FighterState
  notes?: string
  createdAt: string
}

/** Its values are texts, as printed on the fighter's card. */
export interface NecroWeapon {
  id: string
  name: string
  melee: boolean
  short?: string
  long?: string
  s?: string
  ap?: string
  l?: string
  ammo?: string
  traits?: string
}

export interface NecroAdvance {
  id: string
  at: string
  line: string
  roll?: number
  stat?: NecroStat
  skill?: string
}

export interface NecroInjury {
  id: string
  at: string
  band: string
  d66?: number
  note?: string
  /** The fighter's state before, if the injury changed it. */
  was?: FighterState
  /** When the player last said that the fighter is ready again. */
  back?: string
  /** The fighter came back from it, and is away for something else. */
  healed?: boolean
}

export interface NecroTactic {
  id: string
  name: string
  note?: string
}

export interface NecroGangEvent {
  id: string
  at: string
  kind: 'battle' | 'recruit' | 'xp' | 'injury' | 'cycle' | 'credits' | 'reputation'
  text: string
  result?: GameResult
  /** Signed, as `reputation`; absent for 0. */
  credits?: number
  reputation?: number
}

/** What a finished battle leaves to the gang. */
export interface NecroOutcome {
  result: GameResult
  credits: number
  reputation: number
  /** By the ids of fighters. */
  xp: Record<string, number>
  /** D66 by the ids of those that were taken Out of Action. */
  injuries: Record<string, number>
}

/** Two dice, of which the first is the tens. */
export interface D66 {
  tens?: number
  units?: number
}

/** What has been entered of an outcome so far. */
export interface NecroAftermath extends Partial<Omit<NecroOutcome, 'injuries'>> {
  dice?: Record<string, D66>
}

export const NECRO_STEPS = ['setup', 'priority', 'action', 'end'] as const

/** Optional fields without a value are absent. */
export interface NecroBattle {
  id: string
  gangId: string
  opponent: string
  scenario?: string
  round: number
  startedAt: string
  /** In the gang's order; fighters that joined later come last. */
  crew: NecroCrewEntry[]
  /** The ids of those who began it, once its first round is over. */
  first?: string[]
  log: { round: number; text: string }[]
  /** Absent for automatic tracking. */
  tracking?: 'manual'
  step?: (typeof NECRO_STEPS)[number]
  /** Enemies still standing. */
  theirCrew?: number
  theirActivations?: number
  /** Activations this round, in order: our fighters' ids, and "" for each enemy. */
  acted?: string[]
  /** For each enemy that has fallen since the round began, in order: whether it had activated. */
  theirFallen?: boolean[]
  /** State to go back to if the current round was begun too early. */
  lastRound?: RoundEnd
  priority?: 'us' | 'them'
  turn?: 'us' | 'them'
  /** The fighter that is activating, and its status when it began. */
  activeId?: string
  activeStart?: { status: BattleStatus }
  tactics?: BattleTactic[]
  /** Reminders that have been shown: the round, "|" and a key. */
  seen?: string[]
  /** Kept until the battle is written into its gang. */
  after?: NecroAftermath
}

/** What a new round resets, as it stood when the last one ended. */
export interface RoundEnd
  extends Pick<NecroBattle, 'priority' | 'theirActivations' | 'acted' | 'theirFallen' | 'seen'> {
  /** The ids of those who had activated. */
  activated: string[]
}

/** A tactic that was taken into the battle, and the round in which it was played. */
export interface BattleTactic {
  name: string
  note?: string
  played?: number
}

export interface NecroCrewEntry {
  fighterId: string
  status: BattleStatus
  wounds: number
  activated: boolean
  /** Its status when its last activation began. */
  began?: BattleStatus
  conditions: BattleCondition[]
  /** Weapons without ammunition; a jammed one isn't among them. */
  out: string[]
  jammed: string[]
  fled?: boolean
  /** Only while the status is "ooa". */
  ooaRound?: number
}
