import type { PhaseId } from '@/w40k/data/phases'
import { isMarkedDead, type MarkedUnit, type UnitMark } from '@/w40k/lists/unitMarks'
import type { BattleForce, PhaseTrigger } from '../../force'
import { type RuleUsageContext, unitRowSpent } from './activations'
import { type UsableRule, usableAbilitiesOf, usableStratagemsOf } from './usableRules'

/** Conditions that decide which rules a side can use in a phase. */
export interface UsableRuleFilter {
  /**
   * Whether another turn follows in this round. If so, rules for the start of the round are also due in this turn's
   * Command phase, and rules for the end of the round aren't due yet.
   */
  midRound?: boolean
  /** The side's destroyed units. */
  destroyed?: readonly UnitMark[]
  /** The battle's points limit. Without it, rules for larger battles are included too. */
  pointsLimit?: number
  /**
   * The side's recorded uses of limited abilities, and the current round. If absent, all abilities count as unused, and
   * rules for certain rounds apply in every round.
   */
  spent?: RuleUsageContext
}

const isSpent = ({ row, needs, allowance }: UsableRule, spent: RuleUsageContext | undefined): boolean =>
  row.source === 'unit' && unitRowSpent(spent, needs[0]?.[0]?.uid, row.name, row.text, allowance)

const isOfBattle = (
  { rounds, fromPoints = 0, closesRound }: PhaseTrigger,
  { pointsLimit, spent, midRound }: UsableRuleFilter,
): boolean =>
  (!rounds || !spent || rounds.includes(spent.round)) &&
  (!pointsLimit || pointsLimit >= fromPoints) &&
  !(closesRound && midRound)

/** A rule can be due both at the start of the round and in the Command phase that opens it, but is listed only once. */
const isSecondTime = ({ id, phase }: PhaseTrigger, rows: ReadonlyMap<string, unknown>): boolean =>
  id.endsWith(`:${phase}`) && rows.has(id.slice(0, -phase.length - 1))

function gather(
  rules: readonly UsableRule[],
  isDue: (row: PhaseTrigger) => boolean,
  options: UsableRuleFilter,
): PhaseTrigger[] {
  const { destroyed, spent } = options
  const lives = (unit: MarkedUnit) => !isMarkedDead(destroyed, unit)
  const rows = new Map<string, { row: PhaseTrigger; owners: Set<string>; users: number }>()
  for (const rule of rules) {
    const { row, owner, needs, evenDead } = rule
    if (!isDue(row) || !isOfBattle(row, options)) continue
    if (!needs.every((units) => units.some((unit) => evenDead || lives(unit))) || isSpent(rule, spent))
      continue
    const known = rows.get(row.id) ?? { row, owners: new Set(), users: 0 }
    rows.set(row.id, known)
    if (owner) known.owners.add(owner)
    if (row.source === 'unit' && needs[0]?.some(lives)) known.users++
  }
  return [...rows.values()]
    .filter(({ row }) => !isSecondTime(row, rows))
    .map(({ row, owners, users }) => ({
      ...row,
      ...(users > 1 && { count: users }),
      ...(owners.size && { owners: [...owners] }),
    }))
}

const opensRound = (phase: PhaseId, { midRound = false }: UsableRuleFilter): boolean =>
  midRound && phase === 'command'

const actsIn =
  (phase: PhaseId, roundStart = false) =>
  (row: PhaseTrigger): boolean =>
    row.turn !== 'opponent' && (row.phase === phase || (roundStart && row.phase === 'round-start'))

/**
 * Returns a test for the rules that a player can use in the opponent's turn. With `roundStart`, it also accepts every
 * rule for the start of the round.
 */
const reactsIn =
  (phase: PhaseId, roundStart = false) =>
  (row: PhaseTrigger): boolean =>
    row.phase === phase ? row.turn !== 'your' : roundStart && row.phase === 'round-start'

export const activePhaseTriggers = (force: BattleForce, phase: PhaseId, options: UsableRuleFilter = {}) =>
  gather(usableAbilitiesOf(force), actsIn(phase, opensRound(phase, options)), options)

export const reactiveAbilities = (force: BattleForce, phase: PhaseId, options: UsableRuleFilter = {}) =>
  gather(usableAbilitiesOf(force), reactsIn(phase, opensRound(phase, options)), options)

export const activeStratagems = (
  force: BattleForce,
  phase: PhaseId,
  { destroyed }: Pick<UsableRuleFilter, 'destroyed'> = {},
) => gather(usableStratagemsOf(force), actsIn(phase), { destroyed })

export const reactiveStratagems = (
  force: BattleForce,
  phase: PhaseId,
  { destroyed }: Pick<UsableRuleFilter, 'destroyed'> = {},
) => gather(usableStratagemsOf(force), reactsIn(phase), { destroyed })
