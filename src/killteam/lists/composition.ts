import { memoizePair } from '@/basics/memoize'
import type {
  KTAdjustRule,
  KTChoiceOption,
  KTCountCondition,
  KTCountMultiplier,
  KTCountTarget,
  KTLimit,
  KTOperative,
  KTTeam,
} from '../data/records'
import { ktOperative } from '../data/teams'
import { pickOf } from './loadout'
import type { KTRosterOp } from './records'

// Checks whether the rules allow a roster as a kill team.

export interface KTComposition {
  /** Number of operatives with a known datacard. */
  total: number
  lines: KTCompositionLine[]
  overOperative: { name: string; count: number; max: number }[]
  underOperative: { name: string; count: number; min: number }[]
  overOption: { name: string; count: number; max: number }[]
  checks: KTCheckResult[]
  /** Whether the team's data says anything about its composition. */
  known: boolean
  ok: boolean
}

interface Range {
  min?: number
  max?: number
}

export interface KTCompositionLine extends Range {
  label: string
  count: number
  ok: boolean
  /** The limit as it was before operatives in the team changed it. */
  usual?: Range
  changedBy?: string[]
}

export interface KTCheckResult extends Range {
  label: string
  count: number
  /** Name of the operative that makes this check necessary. */
  op?: string
  ok: boolean
}

interface Fielded {
  op: KTOperative
  options: KTChoiceOption[]
}

type Count = (counted: KTCountTarget) => number

const countIn =
  (fielded: readonly Fielded[], catsOf: (op: KTOperative) => readonly string[]): Count =>
  ({ ops, options, cat }) => {
    const cards = ops ? fielded.filter(({ op }) => ops.includes(op.id)).length : 0
    if (options)
      return cards + fielded.flatMap((each) => each.options).filter(({ id }) => options.includes(id)).length
    if (ops || cat === undefined) return cards
    return fielded.filter(({ op }) => catsOf(op).includes(cat)).length
  }

function applies(
  { when = [], anyOf = [] }: { when?: KTCountCondition[]; anyOf?: KTCountCondition[] },
  count: Count,
): boolean {
  const holds = (condition: KTCountCondition) =>
    inRange(count(condition), condition.atLeast, condition.atMost)
  return when.every(holds) && (!anyOf.length || anyOf.some(holds))
}

const inRange = (count: number, min = 0, max = Number.POSITIVE_INFINITY): boolean =>
  count >= min && count <= max

/** The categories under which a datacard counts, after rules that depend on the rest of the team. */
function categoriesOf({ cats, catRules = [] }: KTOperative, count: Count): readonly string[] {
  let now = cats
  for (const rule of catRules) {
    if (!applies(rule, count)) continue
    const left = now.filter((cat) => !rule.remove?.includes(cat))
    now = [...new Set([...left, ...(rule.add ?? [])])]
  }
  return now
}

/** Applies the rules that change a range, in order. */
function adjusted({ min, max }: Range, rules: readonly KTAdjustRule[] = [], count: Count): Range {
  const range: Range = { min, max }
  for (const rule of rules) {
    if (!applies(rule, count)) continue
    const times = rule.per
      ? rule.per.reduce((sum, per) => sum + Math.floor(count(per) / (per.each ?? 1)) * (per.times ?? 1), 0)
      : 1
    const now = range[rule.field]
    if (times <= 0) continue
    if (rule.set !== undefined) range[rule.field] = rule.set
    else if (rule.by !== undefined && now !== undefined)
      range[rule.field] = Math.max(0, now + rule.by * times)
  }
  return range
}

/**
 * If operatives in the team have changed the limit's maximum, returns the usual limit and these operatives' categories.
 */
function limitChangeOf({ category, rules = [], ...usual }: KTLimit, max: number | undefined, count: Count) {
  if (max === usual.max) return {}
  const counted = rules
    .filter((rule) => rule.field === 'max' && applies(rule, count))
    .flatMap<KTCountMultiplier>(({ when = [], per = [] }) => [...when, ...per])
  const cats = counted.flatMap(({ each = 1, ...who }) => (who.cat && count(who) >= each ? who.cat : []))
  return { usual, changedBy: [...new Set(cats)] }
}

function compositionOf(team: KTTeam, ops: readonly KTRosterOp[]): KTComposition {
  const fielded = ops.flatMap<Fielded>(({ opId, picks }) => {
    const op = ktOperative(team, opId)
    return op ? { op, options: (op.choices ?? []).flatMap((choice) => pickOf(choice, picks) ?? []) } : []
  })
  const byPrintedCats = countIn(fielded, ({ cats }) => cats)
  const cats = new Map(team.operatives.map((op) => [op, categoriesOf(op, byPrintedCats)]))
  const count = countIn(fielded, (op) => cats.get(op)!)

  const limits = team.limits.map((limit) => {
    const range = adjusted(limit, limit.rules, count)
    return { label: limit.category, count: 0, ...range, ...limitChangeOf(limit, range.max, count) }
  })
  const limitOf = (label: string) => limits.find((limit) => limit.label === label)
  for (const { op } of fielded) {
    for (const cat of cats.get(op)!) {
      const limit = limitOf(cat)
      if (limit) limit.count++
    }
  }
  for (const { op } of fielded) {
    const open = op.slots?.flatMap((slot) => limitOf(slot) ?? [])
    const free = open?.find((limit) => limit.max === undefined || limit.count < limit.max)
    const taken = free ?? (op.slots?.length ? limitOf(op.slots[0]!) : undefined)
    if (taken) taken.count++
  }
  const lines = limits.map((limit) => ({ ...limit, ok: inRange(limit.count, limit.min, limit.max) }))

  const ofEach = team.operatives.map((op) => ({
    name: op.name,
    count: count({ ops: [op.id] }),
    ...adjusted(op, op.rules, count),
  }))
  const overOperative = ofEach.flatMap(({ name, count, max }) =>
    max !== undefined && count > max ? { name, count, max } : [],
  )
  const underOperative = ofEach.flatMap(({ name, count, min }) =>
    min !== undefined && count < min ? { name, count, min } : [],
  )

  const taken = new Map<string, { name: string; count: number; max: number }>()
  for (const { id, name, teamMax, rules } of fielded.flatMap(({ options }) => options)) {
    const { max } = adjusted({ max: teamMax }, rules, count)
    if (max !== undefined) taken.set(id, { name, count: (taken.get(id)?.count ?? 0) + 1, max })
  }
  const overOption = [...taken.values()].filter((option) => option.count > option.max)

  const checks = (team.checks ?? []).map<KTCheckResult>((check) => {
    const { label, kind, max = 0, min = 0, op = '' } = check
    const found = count(check)
    if (kind === 'max') return { label, count: found, max, ok: found <= max }
    const needed = fielded.some((each) => each.op.id === op)
    return { label, count: found, min, op: ktOperative(team, op)?.name ?? op, ok: !needed || found >= min }
  })

  return {
    total: fielded.length,
    lines,
    overOperative,
    underOperative,
    overOption,
    checks,
    known:
      team.limits.length > 0 ||
      team.operatives.some(({ min, max }) => min !== undefined || max !== undefined),
    ok:
      [...lines, ...checks].every(({ ok }) => ok) &&
      !overOperative.length &&
      !underOperative.length &&
      !overOption.length,
  }
}

export const composition: (team: KTTeam, ops: readonly KTRosterOp[]) => KTComposition =
  memoizePair(compositionOf)

/** Requires all operatives that the chosen equipment adds to the team, such as four Mutoid Vermin. */
export function withEquipmentLimits(team: KTTeam, equipment: readonly string[]): KTTeam {
  const isBrought = ({ category }: KTLimit) => equipment.includes(category)
  // Return the same object, so that results cached for the team are reused.
  if (!team.limits.some(isBrought)) return team
  return {
    ...team,
    limits: team.limits.map((limit) => (isBrought(limit) ? { ...limit, min: limit.max } : limit)),
  }
}

const excess = ({ count, max = count }: KTCompositionLine) => Math.max(0, count - max)

/** Whether one more of an operative can be added. Only going over a maximum prevents it. */
export function canAddMore(team: KTTeam, ops: readonly KTRosterOp[], op: KTOperative): boolean {
  const before = composition(team, ops)
  const after = compositionOf(team, [...ops, { uid: '+', opId: op.id }])
  if (after.overOperative.some(({ name }) => name === op.name)) return false
  const counted = [...op.cats, ...(op.slots ?? [])]
  // Check all limits: an operative can lower the maximum of a limit that it doesn't count towards.
  return !after.lines.some(
    (line, at) => excess(line) > (counted.includes(line.label) ? 0 : excess(before.lines[at]!)),
  )
}

const moreOnDemand = (rules: readonly KTAdjustRule[] = []): number =>
  rules.reduce((sum, { field, when, by = 0 }) => sum + (field === 'max' && when ? by : 0), 0)

/** Number of operatives that a full team takes to a battle, including extra ones that some operatives allow. */
export const teamFieldedCount = ({ limits, operatives }: KTTeam): number =>
  limits
    // Skip limits that lack a minimum or a maximum, such as "up to 4 Gunners": their operatives already count towards
    // another limit, or are optional.
    .filter(({ min, max }) => min && max)
    .reduce((total, { max = 0, rules }) => total + max + moreOnDemand(rules), 0) || operatives.length
