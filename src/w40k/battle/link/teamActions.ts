import { abilityOperations } from '../engine/abilities'
import { armyChoiceOperations } from '../engine/armyChoices'
import type { Battle, Change } from '../engine/battle'
import { choiceViews } from '../engine/choices'
import { forcesOf } from '../engine/forces'
import { stratagemOperations } from '../engine/stratagems'
import { turnViews } from '../engine/turns'
import type { PhaseTrigger } from '../force'
import { choiceState } from '../rules/choices/offeredChoices'
import { activePhaseTriggers, reactiveAbilities } from '../rules/rows/gathering'
import type { TeamAction } from './messages'

/** What the pair calls once in the battle counts as its tracker's own call. */
function withUse(battle: Battle, row: PhaseTrigger, by: string | undefined): Change {
  const call = choiceViews
    .offeredChoices(battle)
    .find(({ choice, side }) => side === 'me' && choice.selfOption && choice.rule === row.name)
  if (row.source !== 'army' || !call) return abilityOperations.activateAbility(battle, row, by)
  const { choice, owner } = call
  return choiceState(battle.session, call).open
    ? armyChoiceOperations.pickArmyChoice(battle, choice.rule, choice.selfOption!, 'me', false, owner, by)
    : undefined
}

/** In doubles, a teammate who follows the battle on another phone uses something: this phone keeps it for the pair. */
export function teamActionPatch(battle: Battle, action: TeamAction): Change {
  const { kind, name, cost = 0, reactive, by, triggerId } = action
  const force = forcesOf(battle).me
  if (!force) return undefined
  if (kind === 'stratagem')
    return stratagemOperations.spendStratagem(battle, name, cost, reactive, undefined, by)
  const { phase } = battle.session
  const options = { roundStart: turnViews.roundStart(battle) }
  const rows = [...activePhaseTriggers(force, phase, options), ...reactiveAbilities(force, phase, options)]
  const row = rows.find(({ id }) => id === triggerId) ?? rows.find((other) => other.name === name)
  return row && withUse(battle, row, by)
}
