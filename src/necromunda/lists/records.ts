import type { GameResult } from '@/basics/gameResult'
import type { FighterRole, FighterState } from '../data/fighters'
import type { NecroProfile, NecroStat } from '../data/profile'
import type { FighterBattleCondition, FighterBattleStatus } from '../data/statuses'

// The records of a gang and its battle. Never changed in place.

export interface NecroGang {
  id: string
  name: string
  /** Id of the gang type; shown as it is if the app doesn't know it. */
  factionId: string
  /** Can be negative, and so can `reputation`. */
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
  /** When the gang was last kept although another device had deleted it. */
  returnedAt?: string
}

export interface NecroFighter {
  id: string
  name: string
  /** The fighter's type, as the gang's list names it. Shown if the name is empty. */
  type: string
  role: FighterRole
  cost: number
  profile: NecroProfile
  weapons: NecroWeapon[]
  wargear: string[]
  /** Ids of skills, or "custom:" and the name of a skill that the player typed. */
  skills: string[]
  xp: number
  /** The experience with which the fighter joined; missing if 0. */
  startXp?: number
  advances: NecroAdvance[]
  injuries: NecroInjury[]
  state: FighterState
  notes?: string
  createdAt: string
}

/** The values are texts, as printed on the fighter's card. */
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
  /** The fighter's previous state, if the injury changed it. */
  was?: FighterState
  /** When the player last said that the fighter is ready again. */
  back?: string
  /** The fighter has recovered from this injury: if it can't fight now, this injury isn't the reason. */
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
  /** The credits that the gang gained, negative if it paid; missing if 0. `reputation` works the same way. */
  credits?: number
  reputation?: number
}

/** The result of a battle: what the gang has gained, and which fighters were injured. */
export interface NecroOutcome {
  result: GameResult
  credits: number
  reputation: number
  /** Experience gained, by fighter id. */
  xp: Record<string, number>
  /** D66 rolls, by the ids of fighters that were taken Out of Action. */
  injuries: Record<string, number>
}

/** A roll of two dice, of which the first gives the tens. */
export interface D66 {
  tens?: number
  units?: number
}

/** The parts of an outcome that the player has entered so far. */
export interface NecroAftermath extends Partial<Omit<NecroOutcome, 'injuries'>> {
  dice?: Record<string, D66>
}

export const NECRO_BATTLE_STEPS = ['setup', 'priority', 'action', 'end'] as const

/** A gang's running battle, until its result is added to the gang's log. Optional fields without a value are absent. */
export interface NecroBattle {
  id: string
  gangId: string
  opponent: string
  scenario?: string
  round: number
  startedAt: string
  /** In the gang's order; fighters that joined later come last. */
  crew: NecroCrewEntry[]
  /** Ids of the fighters that began the battle; set once its first round is over. */
  first?: string[]
  log: { round: number; text: string }[]
  /** Missing for automatic tracking. */
  tracking?: 'manual'
  step?: (typeof NECRO_BATTLE_STEPS)[number]
  /** Number of enemy fighters still in the battle. */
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
  activeStart?: { status: FighterBattleStatus }
  tactics?: BattleTactic[]
  /** Reminders that have been shown: the round, "|" and a key. */
  seen?: string[]
  /** The player's entries after the battle, kept until it is added to the gang's log. */
  after?: NecroAftermath
}

/** The values that a new round resets, as they were at the end of the previous round. */
export interface RoundEnd
  extends Pick<NecroBattle, 'priority' | 'theirActivations' | 'acted' | 'theirFallen' | 'seen'> {
  /** Ids of our fighters that had activated by the end of the round. */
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
  status: FighterBattleStatus
  wounds: number
  activated: boolean
  /** The fighter's status when its last activation began. */
  began?: FighterBattleStatus
  /** Whether the end of that activation changed it from Suppressed to Active. Absent in battles of earlier versions. */
  recovered?: boolean
  conditions: FighterBattleCondition[]
  /** Ids of weapons without ammunition. Jammed ones are only in `jammed`. */
  out: string[]
  jammed: string[]
  fled?: boolean
  /** The round in which the fighter went Out of Action. Removed if the fighter comes back. */
  ooaRound?: number
}
