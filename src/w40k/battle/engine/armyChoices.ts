import { exhaustiveRecord } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import type { ArmyChoicePick } from '../records'
import { choiceOfPickedOption, isSameOwner } from '../rules/choices/armyChoicePicks'
import type { Battle, BattleChange } from './battle'

// The picks that players make when an army rule gives them a choice.

type ChoiceKey = Pick<ArmyChoicePick, 'rule' | 'side' | 'owner'>

const isOf =
  ({ rule, side, owner }: ChoiceKey) =>
  (pick: ArmyChoicePick) =>
    pick.rule === rule && pick.side === side && isSameOwner(pick.owner, owner)

const kindOf = (option: string) => option.split(':', 1)[0]

/**
 * `replace`: drops earlier picks for the same rule from this turn, or from this round if the choice is made once a
 * round.
 */
function pickArmyChoice(
  { session }: Battle,
  rule: string,
  option: string,
  side: Side = 'me',
  replace = false,
  owner?: string,
  by?: string,
): BattleChange {
  const { round, activeTurn: turn, phase, armyChoices = [] } = session
  const isOwn = isOf({ rule, side, owner })
  if (armyChoices.some((pick) => isOwn(pick) && pick.option === option && pick.round === round))
    return undefined
  const { window, oneOfEachKind } = choiceOfPickedOption({ rule, side }, session) ?? {}
  const isInWindow = (pick: ArmyChoicePick) =>
    pick.round === round && (window === 'round' || pick.turn === turn)
  const isReplaced = (pick: ArmyChoicePick) =>
    replace || (oneOfEachKind && kindOf(pick.option) === kindOf(option))
  const kept = armyChoices.filter((pick) => !(isOwn(pick) && isInWindow(pick) && isReplaced(pick)))
  const at = new Date().toISOString()
  return {
    armyChoices: [
      ...kept,
      exhaustiveRecord<ArmyChoicePick>({ side, owner, by, rule, option, round, turn, phase, at }),
    ],
  }
}

/** Takes back the latest pick of `option`. */
function unpickArmyChoice(
  { session: { armyChoices = [] } }: Battle,
  rule: string,
  option: string,
  side: Side = 'me',
  owner?: string,
): BattleChange {
  const isOwn = isOf({ rule, side, owner })
  const taken = armyChoices.findLast((pick) => isOwn(pick) && pick.option === option)
  return taken && { armyChoices: armyChoices.filter((pick) => pick !== taken) }
}

export const armyChoiceOperations = { pickArmyChoice, unpickArmyChoice }
