import { ownPropertyOf } from '@/basics/ownPropertyOf'
import type { KTRule, KTTeamRules } from '../data/records'
import { COMMAND_REROLL, ktTeamRules, PLOY_COST, rulePicksOf, selectionRules } from '../data/rules'
import type { KTBattle, KTPloysUsed } from '../lists/records'

// Keeps track of used ploys and rules, picked options and the team's counters.

type PloyFields = Pick<KTBattle, 'tp' | 'ploys'>

const ploysNow = ({ tp, ploys }: PloyFields): KTPloysUsed =>
  ploys?.tp === tp ? ploys : { tp, used: [], rerolls: 0 }

export const ploysUsed = (battle: PloyFields): readonly string[] => ploysNow(battle).used

export const rerollCount = (battle: PloyFields): number => ploysNow(battle).rerolls

const withCp = (battle: KTBattle, by: number) => ({ ...battle.us, cp: battle.us.cp + by })

const paidFor = ({ paid }: KTPloysUsed, name: string): readonly number[] => ownPropertyOf(paid, name) ?? []

/** What the last use of a ploy has cost this turning point. */
export const lastPloyCost = (battle: PloyFields, name: string): number =>
  paidFor(ploysNow(battle), name).at(-1) ?? PLOY_COST

/**
 * Pays for a ploy and records it. Does nothing without enough command points, or if this ploy was already used this
 * turning point: only the re-roll can be used again.
 */
export function usePloy(battle: KTBattle, name: string, cost = PLOY_COST): KTBattle {
  const now = ploysNow(battle)
  const again = name === COMMAND_REROLL
  if (battle.us.cp < cost || (!again && now.used.includes(name))) return battle
  return {
    ...battle,
    us: withCp(battle, -cost),
    ploys: {
      ...now,
      ...(again ? { rerolls: now.rerolls + 1 } : { used: [...now.used, name] }),
      paid: { ...now.paid, [name]: [...paidFor(now, name), cost] },
    },
    log: [...battle.log, { tp: battle.tp, text: `${name} (${cost}CP)` }],
  }
}

/** Undoes the last use of a ploy, and refunds its cost. */
export function unusePloy(battle: KTBattle, name: string): KTBattle {
  const now = ploysNow(battle)
  const again = name === COMMAND_REROLL
  if (again ? now.rerolls < 1 : !now.used.includes(name)) return battle
  return {
    ...battle,
    us: withCp(battle, lastPloyCost(battle, name)),
    ploys: {
      ...now,
      ...(again ? { rerolls: now.rerolls - 1 } : { used: now.used.filter((used) => used !== name) }),
      paid: { ...now.paid, [name]: paidFor(now, name).slice(0, -1) },
    },
  }
}

/** Undoes all ploys of this turning point. */
export function undoPloys(battle: KTBattle): KTBattle {
  const { used, rerolls } = ploysNow(battle)
  const uses = [...used, ...Array<string>(rerolls).fill(COMMAND_REROLL)]
  return uses.reduce(unusePloy, battle)
}

/** The rules that are used up now, by the keys of their reminders. */
export const spentNow = ({
  tp,
  spent = {},
}: Pick<KTBattle, 'tp' | 'spent'>): Record<string, 'tp' | 'battle'> =>
  Object.fromEntries(
    Object.entries(spent)
      .filter(([, until]) => until === 'battle' || until === tp)
      .map(([key, until]) => [key, until === 'battle' ? until : 'tp']),
  )

export function toggleSpent(battle: KTBattle, key: string, limit: 'tp' | 'battle'): KTBattle {
  const { [key]: until, ...others } = battle.spent ?? {}
  const isSpent = until === 'battle' || until === battle.tp
  return {
    ...battle,
    spent: isSpent ? others : { ...others, [key]: limit === 'battle' ? limit : battle.tp },
  }
}

export const setChoice = (battle: KTBattle, rule: string, names: string[]): KTBattle => ({
  ...battle,
  choices: { ...battle.choices, [rule]: names },
})

/** The picks that are kept when a turning point ends: all but those for that turning point's gambits and ploys. */
export function choicesAfterTurningPoint({ teamId, choices = {} }: KTBattle): KTBattle['choices'] {
  const { rules = [], strategy = [] } = ktTeamRules(teamId) ?? {}
  const gambits = rules.filter(({ when, lasts }) => when.includes('gambit') && !lasts)
  const over = new Set([...gambits, ...strategy].map(({ name }) => name))
  return Object.fromEntries(Object.entries(choices).filter(([rule]) => !over.has(rule)))
}

/** Lets a ploy such as Adaptive Tactics offer the options that weren't picked before the battle. */
export function withUnpickedOptions(ploy: KTRule, rules: KTTeamRules, choices: KTBattle['choices']): KTRule {
  const [rule] = ploy.swaps ? selectionRules(rules) : []
  if (!rule) return ploy
  const picked = rulePicksOf(choices, rule.name)
  return { ...ploy, options: rule.options?.filter(({ name }) => !picked.includes(name)) }
}

/**
 * The rule options that count now. While the ploy Adaptive Tactics is in use, its option replaces the last one picked
 * before the battle.
 */
export function choicesInEffect(battle: KTBattle): KTBattle['choices'] {
  const { teamId, choices } = battle
  const rules = ktTeamRules(teamId)
  const used = ploysUsed(battle)
  const ploy = rules?.strategy.find(({ name, swaps }) => swaps && used.includes(name))
  const [rule] = selectionRules(rules)
  const [other] = ploy ? rulePicksOf(choices, ploy.name) : []
  if (!rule || !other) return choices
  const kept = rulePicksOf(choices, rule.name).slice(0, (rule.picks ?? 1) - 1)
  return { ...choices, [rule.name]: [...kept, other] }
}

export const counterValue = ({ pools }: Pick<KTBattle, 'pools'>, name: string): number =>
  ownPropertyOf(pools, name) ?? 0

export const changeCounterValue = (battle: KTBattle, name: string, by: number): KTBattle => ({
  ...battle,
  pools: { ...battle.pools, [name]: Math.max(0, counterValue(battle, name) + by) },
})
