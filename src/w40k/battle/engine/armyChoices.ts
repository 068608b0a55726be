import type { ArmyChoicePick, Side } from '../records'
import type { Battle, Change } from './battle'

/** What players pick where a rule of their army gives them a choice. */

type Held = Pick<ArmyChoicePick, 'rule' | 'side' | 'owner'>

const isOf =
  ({ rule, side, owner }: Held) =>
  (pick: ArmyChoicePick) =>
    pick.rule === rule && pick.side === side && pick.owner === owner

/** `replace`: the pick takes the place of what was picked in this turn. */
function pickArmyChoice(
  { session }: Battle,
  rule: string,
  option: string,
  side: Side = 'me',
  replace = false,
  owner?: string,
): Change {
  const { round, activeTurn: turn, phase, armyChoices = [] } = session
  const isOwn = isOf({ rule, side, owner })
  if (armyChoices.some((pick) => isOwn(pick) && pick.option === option && pick.round === round))
    return undefined
  const kept = armyChoices.filter(
    (pick) => !(replace && isOwn(pick) && pick.round === round && pick.turn === turn),
  )
  const at = new Date().toISOString()
  return {
    armyChoices: [
      ...kept,
      { side, ...(owner !== undefined && { owner }), rule, option, round, turn, phase, at },
    ],
  }
}

/** Takes the latest such pick back. */
function unpickArmyChoice(
  { session: { armyChoices = [] } }: Battle,
  rule: string,
  option: string,
  side: Side = 'me',
  owner?: string,
): Change {
  const isOwn = isOf({ rule, side, owner })
  const taken = armyChoices.findLast((pick) => isOwn(pick) && pick.option === option)
  return taken && { armyChoices: armyChoices.filter((pick) => pick !== taken) }
}

export const armyChoiceOperations = { pickArmyChoice, unpickArmyChoice }
