import { ownValue } from '@/basics/ownValue'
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

/** The choices once the turning point is over: what a ploy has swapped is as it was before. */
export function choicesAfter(battle: KTBattle): KTBattle['choices'] {
  const rules = ktTeamRules(battle.teamId)
  const used = ploysUsed(battle)
  if (!rules?.strategy.some(({ name, swaps }) => swaps && used.includes(name))) return battle.choices
  const before = selectionRules(rules).flatMap(({ name }) => {
    const picked = picksOf(battle.ready?.choices, name)
    return picked.length ? [[name, [...picked]]] : []
  })
  return { ...battle.choices, ...Object.fromEntries(before) }
}

export const poolValue = ({ pools }: Pick<KTBattle, 'pools'>, name: string): number =>
  ownValue(pools, name) ?? 0

export const changePool = (battle: KTBattle, name: string, by: number): KTBattle => ({
  ...battle,
  pools: { ...battle.pools, [name]: Math.max(0, poolValue(battle, name) + by) },
})
