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
 * `replace`: the pick replaces what was picked in the same window (a turn or the whole round). If a choice allows one
 * option of each kind, a pick always replaces the one of its kind.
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

/** Removes the latest pick of that option. */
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
