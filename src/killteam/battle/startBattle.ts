import { KILL_GRADE_MAX, KILL_GRADE_MIN, STARTING_CP } from '../data/game'
import type { KTOperative, KTTeam, KTTeamRules, KTWeapon } from '../data/records'
import { ktOperative, ktTeam } from '../data/teams'
import { teamFieldedCount } from '../lists/composition'
import { loadoutOf, saveOf } from '../lists/loadout'
import type { KTBattle, KTBattleOp, KTRoster, KTRosterOp } from '../lists/records'
import { leftOutOfKillOp } from './scoring'

/**
 * How many operatives the opponent starts with: as many as the team fields, or as many as ours if no team is picked.
 */
export function usualEnemyCounts(teamId: string | undefined, ours: number) {
  const team = ktTeam(teamId)
  const enemyOthers = leftOutOfKillOp(teamId)
    // Requisitioned operatives aren't in this category. Leave them out, since they only replace others.
    .filter(({ cats }) => cats.includes('Operative'))
    .reduce((sum, { max = 0 }) => sum + max, 0)
  const counted = team ? teamFieldedCount(team) - enemyOthers : ours
  return { enemyStart: Math.min(KILL_GRADE_MAX, Math.max(KILL_GRADE_MIN, counted)), enemyOthers }
}

export interface NewBattleSettings
  extends Pick<
    KTBattle,
    'tracking' | 'opponentTeamId' | 'critOp' | 'killzone' | 'tacArchetype' | 'choices' | 'enemyOthers'
  > {
  id: string
  startedAt: string
  opponent: string
  enemyStart: number
  rules?: KTTeamRules
}

/** Starting values of the team's counters or marks, for those that have one. */
function startingValues<V>(
  counted: readonly { name: string; start?: V }[] = [],
): Record<string, V> | undefined {
  const starting = counted.flatMap(({ name, start }) => (start ? [[name, start] as const] : []))
  return starting.length ? Object.fromEntries(starting) : undefined
}

/** A new battle for a roster. What the plan leaves out is absent from the battle, too. */
export function startBattle(roster: KTRoster, team: KTTeam, plan: NewBattleSettings): KTBattle {
  const { tracking, opponentTeamId, critOp, killzone, tacArchetype, enemyOthers, choices = {} } = plan
  const marks = startingValues(plan.rules?.marks)
  const pools = startingValues(plan.rules?.pools)
  const side = () => ({ cp: STARTING_CP, crit: 0, tac: 0 })
  return {
    id: plan.id,
    rosterId: roster.id,
    teamId: team.id,
    opponent: plan.opponent,
    ...(opponentTeamId && { opponentTeamId }),
    ...(critOp && { critOp }),
    ...(killzone && { killzone }),
    ...(tacArchetype && { tacArchetype }),
    ...(Object.keys(choices).length && { choices }),
    equipment: [...roster.equipment],
    ...(tracking === 'manual' ? { tracking } : { step: 'setup' }),
    tp: 1,
    phase: 'strategy',
    initiative: null,
    us: side(),
    them: side(),
    enemyStart: Math.max(1, plan.enemyStart),
    enemyDown: 0,
    ...(enemyOthers && { enemyOthers }),
    ops: roster.ops.flatMap((entry) => {
      const op = ktOperative(team, entry.opId)
      return op ? battleOp(op, entry, marks) : []
    }),
    ...(pools && { pools }),
    log: [],
    startedAt: plan.startedAt,
  }
}

function battleOp(op: KTOperative, entry: KTRosterOp, marks?: Record<string, string>): KTBattleOp {
  const save = saveOf(op, entry.picks)
  return {
    uid: entry.uid,
    opId: op.id,
    name: entry.name?.trim() || op.name,
    maxWounds: op.wounds,
    wounds: op.wounds,
    order: 'conceal',
    expended: false,
    counteracted: false,
    out: false,
    ...(save !== op.save && { save }),
    ...(op.choices?.length && { picks: { ...entry.picks } }),
    ...(marks && { marks }),
  }
}

/** What an operative carries in the battle; all weapons of its datacard if its picks are unknown. */
export const battleKit = (op: KTOperative, { picks }: KTBattleOp, hidden: ReadonlySet<string>): KTWeapon[] =>
  picks || !op.choices?.length ? loadoutOf(op, picks, hidden) : op.weapons
