import { withFields } from '@/basics/fields'
import { resultFromScores } from '@/basics/gameResult'
import { capOp, killGrade, killOpVp, primaryBonus } from '../data/game'
import type { KTOperative, KTTeamRules } from '../data/records'
import { categoryRulesOf, ktTeamRules, ruleNamed } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import type {
  KTBattle,
  KTBattleOp,
  KTGameRecord,
  KTMissionOpId,
  KTScorePair,
  KTScoreSplit,
  KTSideName,
} from '../lists/records'

export interface KTSideScore {
  crit: number
  tac: number
  kill: number
  grade: number
  /** Half the points of the primary op, added at the end. */
  bonus: number
  total: number
}

/** Whether an operative counts for the enemy's kill op when it falls. */
function countsForKillOp(op: KTOperative | undefined, rules: KTTeamRules | undefined): boolean {
  if (!op || !rules) return true
  const byAbility = op.abilities?.some((name) => ruleNamed(rules.abilities, name)?.killOp === 'out')
  const byCategory = categoryRulesOf(rules, op).some(({ killOp }) => killOp === 'out')
  return !byAbility && !byCategory
}

/** The operatives of a team that never count for the enemy's kill op. */
export function leftOutOfKillOp(teamId: string | undefined): KTOperative[] {
  const rules = ktTeamRules(teamId)
  return ktTeam(teamId)?.operatives.filter((op) => !countsForKillOp(op, rules)) ?? []
}

const downForKillOp = ({ out, marks }: KTBattleOp, rules: KTTeamRules | undefined): boolean =>
  out || Boolean(rules?.marks?.some(({ name, killOp }) => killOp === 'down' && marks?.[name] !== undefined))

/** With `final`, adds the point for the higher kill grade and the bonus for the primary op. */
export function scores(battle: KTBattle, final = false): Record<KTSideName, KTSideScore> {
  const team = ktTeam(battle.teamId)
  const rules = ktTeamRules(battle.teamId)
  const counted = battle.ops.filter(({ opId }) => countsForKillOp(ktOperative(team, opId), rules))
  const fallen = counted.filter((op) => downForKillOp(op, rules)).length
  const ours = killGrade(battle.enemyDown, battle.enemyStart)
  const theirs = killGrade(fallen, Math.max(1, counted.length))

  function scoreOf(side: KTSideName, grade: number, other: number): KTSideScore {
    const { primary, ...points } = battle[side]
    const ops = { crit: capOp(points.crit), tac: capOp(points.tac), kill: killOpVp(grade, other, final) }
    const bonus = final && primary ? primaryBonus(ops[primary]) : 0
    return { ...ops, grade, bonus, total: ops.crit + ops.tac + ops.kill + bonus }
  }
  return { us: scoreOf('us', ours, theirs), them: scoreOf('them', theirs, ours) }
}

export const changeCp = (battle: KTBattle, side: KTSideName, by: number): KTBattle => ({
  ...battle,
  [side]: { ...battle[side], cp: Math.max(0, battle[side].cp + by) },
})

type ScoredOp = 'crit' | 'tac'

const pointsOf = (entry: ScoreEntry, side: KTSideName, op: ScoredOp) => entry[side][op === 'crit' ? 0 : 1]

const withPoints = <E extends ScoreEntry>(entry: E, side: KTSideName, op: ScoredOp, points: number): E => {
  const [crit, tac] = entry[side]
  return { ...entry, [side]: op === 'crit' ? [points, tac] : [crit, points] }
}

/**
 * Corrects an op's total, and the scores per turning point to match: the next scoring calculates the total from them.
 */
export function changeOpTotal(battle: KTBattle, side: KTSideName, op: ScoredOp, by: number): KTBattle {
  const total = capOp(battle[side][op] + by)
  const byTp = [...scoredBefore(battle), { tp: battle.tp, ...currentTurningPointScore(battle) }]
  let missing = total - byTp.reduce((sum, entry) => sum + pointsOf(entry, side, op), 0)
  // Add missing points to the current turning point. If there are too many points, remove them from the newest turning
  // points first.
  for (let at = byTp.length - 1; missing && at >= 0; at--) {
    const points = pointsOf(byTp[at]!, side, op)
    const change = Math.max(missing, -points)
    byTp[at] = withPoints(byTp[at]!, side, op, points + change)
    missing -= change
  }
  return { ...battle, byTp, [side]: { ...battle[side], [op]: total } }
}

/** Sets a side's primary op. Choosing the same one again clears it. */
export const togglePrimary = (battle: KTBattle, side: KTSideName, op: KTMissionOpId): KTBattle => ({
  ...battle,
  [side]: withFields(battle[side], { primary: battle[side].primary === op ? undefined : op }),
})

export type ScoreEntry = Record<KTSideName, KTScorePair>

const scoredBefore = ({ tp, byTp = [] }: KTBattle) => byTp.filter((entry) => entry.tp !== tp)

/** What was scored in the present turning point. */
export function currentTurningPointScore({ tp, byTp = [] }: KTBattle): ScoreEntry {
  const { us = [0, 0], them = [0, 0] } = byTp.find((entry) => entry.tp === tp) ?? {}
  return { us, them } as ScoreEntry
}

/** Records the score of the current turning point, replacing an earlier entry, and recalculates the totals. */
export function scoreTurningPoint(battle: KTBattle, { us, them }: ScoreEntry): KTBattle {
  const { tp } = battle
  const byTp = [...scoredBefore(battle), { tp, us, them }]
  const summed = (side: KTSideName) => {
    const sum = (at: 0 | 1) => capOp(byTp.reduce((total, entry) => total + entry[side][at], 0))
    return { ...battle[side], crit: sum(0), tac: sum(1) }
  }
  return { ...battle, byTp, us: summed('us'), them: summed('them') }
}

/** Changes a side's points for an op in the current turning point. */
export function changeTurningPointScore(
  battle: KTBattle,
  side: KTSideName,
  op: ScoredOp,
  by: number,
): KTBattle {
  const now = currentTurningPointScore(battle)
  return scoreTurningPoint(battle, withPoints(now, side, op, Math.max(0, pointsOf(now, side, op) + by)))
}

/** The record of a finished battle, to be kept with its roster. */
export function gameOf(battle: KTBattle, at: string): KTGameRecord {
  const { id, opponent, opponentTeamId, critOp, killzone } = battle
  const { us, them } = scores(battle, true)
  const split = ({ crit, tac, kill, bonus }: KTSideScore): KTScoreSplit => [crit, tac, kill, bonus]
  return {
    id,
    at,
    opponent,
    us: us.total,
    them: them.total,
    result: resultFromScores(us.total, them.total),
    ...(opponentTeamId && { opponentTeamId }),
    ...(critOp && { critOp }),
    ...(killzone && { killzone }),
    split: { us: split(us), them: split(them) },
  }
}
