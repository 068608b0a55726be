import { ownValue } from '@/basics/ownValue'
import type { KTRule, KTTeamRules } from '../data/records'
import { COMMAND_REROLL, ktTeamRules, PLOY_COST, picksOf, selectionRules } from '../data/rules'
import type { KTBattle } from '../lists/records'

/** Which ploys and rules are used, which options are picked, and what the team counts. */

type PloyFields = Pick<KTBattle, 'tp' | 'ploys'>

const ploysNow = ({ tp, ploys }: PloyFields) => (ploys?.tp === tp ? ploys : { tp, used: [], rerolls: 0 })

export const ploysUsed = (battle: PloyFields): readonly string[] => ploysNow(battle).used

export const rerollCount = (battle: PloyFields): number => ploysNow(battle).rerolls

const withCp = (battle: KTBattle, by: number) => ({ ...battle.us, cp: battle.us.cp + by })

/** Once a turning point, but for the re-roll. Without the points nothing happens. */
export function usePloy(battle: KTBattle, name: string, cost = PLOY_COST): KTBattle {
  const now = ploysNow(battle)
  const again = name === COMMAND_REROLL
  if (battle.us.cp < cost || (!again && now.used.includes(name))) return battle
  return {
    ...battle,
    us: withCp(battle, -cost),
    ploys: again ? { ...now, rerolls: now.rerolls + 1 } : { ...now, used: [...now.used, name] },
    log: [...battle.log, { tp: battle.tp, text: `${name} (${cost}CP)` }],
  }
}

export function unusePloy(battle: KTBattle, name: string, cost = PLOY_COST): KTBattle {
  const now = ploysNow(battle)
  const again = name === COMMAND_REROLL
  if (again ? now.rerolls < 1 : !now.used.includes(name)) return battle
  return {
    ...battle,
    us: withCp(battle, cost),
    ploys: again
      ? { ...now, rerolls: now.rerolls - 1 }
      : { ...now, used: now.used.filter((used) => used !== name) },
  }
}

/** As if none had been used this turning point. */
export function dropPloys(battle: KTBattle): KTBattle {
  const { used, rerolls } = ploysNow(battle)
  return { ...battle, us: withCp(battle, (used.length + rerolls) * PLOY_COST) }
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

/** A ploy that swaps a pick made before the battle asks for one of the options that were left. */
export function withSwaps(ploy: KTRule, rules: KTTeamRules, choices: KTBattle['choices']): KTRule {
  const [rule] = ploy.swaps ? selectionRules(rules) : []
  if (!rule) return ploy
  const picked = picksOf(choices, rule.name)
  return { ...ploy, options: rule.options?.filter(({ name }) => !picked.includes(name)) }
}

/** The choices in force: while a ploy swaps it, the last pick made before the battle gives way to another. */
export function choicesNow(battle: KTBattle): KTBattle['choices'] {
  const { teamId, choices } = battle
  const rules = ktTeamRules(teamId)
  const used = ploysUsed(battle)
  const ploy = rules?.strategy.find(({ name, swaps }) => swaps && used.includes(name))
  const [rule] = selectionRules(rules)
  const [other] = ploy ? picksOf(choices, ploy.name) : []
  if (!rule || !other) return choices
  const kept = picksOf(choices, rule.name).slice(0, (rule.picks ?? 1) - 1)
  return { ...choices, [rule.name]: [...kept, other] }
}

export const poolValue = ({ pools }: Pick<KTBattle, 'pools'>, name: string): number =>
  ownValue(pools, name) ?? 0

export const changePool = (battle: KTBattle, name: string, by: number): KTBattle => ({
  ...battle,
  pools: { ...battle.pools, [name]: Math.max(0, poolValue(battle, name) + by) },
})
