import { abilityOperations } from '../engine/abilities'
import type { Battle, BattleChange } from '../engine/battle'
import { forcesOf } from '../engine/forces'
import { stratagemOperations } from '../engine/stratagems'
import { turnQueries } from '../engine/turns'
import { activePhaseTriggers, reactiveAbilities } from '../rules/rows/gathering'
import type { TeamAction } from './messages'

/**
 * Records that a teammate has used a Stratagem or an ability. In doubles, this phone tracks the battle for both players
 * of its pair.
 */
export function teamActionPatch(battle: Battle, action: TeamAction): BattleChange {
  const { kind, name, cost = 0, reactive, by, triggerId } = action
  const force = forcesOf(battle).me
  if (!force) return undefined
  if (kind === 'stratagem')
    return stratagemOperations.spendStratagem(battle, name, cost, reactive, undefined, by)
  const { phase } = battle.session
  const options = { midRound: turnQueries.midRound(battle) }
  const rows = [...activePhaseTriggers(force, phase, options), ...reactiveAbilities(force, phase, options)]
  const row = rows.find(({ id }) => id === triggerId) ?? rows.find((other) => other.name === name)
  return row && abilityOperations.activateAbility(battle, row, by)
}
