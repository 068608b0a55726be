import { flip, type Side } from '@/battle/sides'
import { isMarkedDead } from '@/w40k/lists/unitMarks'
import type { ArmyChoicePick, BattleSession } from '../../records'
import {
  activePicks,
  choiceExhausted,
  choiceWindowOpen,
  hasReachedPhase,
  repeatOpen,
  spentOptions,
  type UnitsAndDetachments,
  windowAnswered,
  windowPicks,
  windowsUsed,
} from './armyChoicePicks'
import type { ArmyChoice } from './armyChoices'
import type { RuleOption } from './optionLists'

// The current state of a choice: what is picked, what is left, and whether the app must ask for it.

interface Offered {
  choice: ArmyChoice
  side: Side
  owner?: string
  isElsewhere?: true
  army: UnitsAndDetachments
  options: readonly (RuleOption & { covers?: readonly string[] })[]
}

export interface ChoiceState {
  /** Picks that are shown as selected now. */
  picks: ArmyChoicePick[]
  /** How many options the player can pick in this round or turn. */
  maxPicks: number
  /** Picks that are still in force. */
  active: ArmyChoicePick[]
  spent: ReadonlySet<string>
  /** Spent options may be taken again. */
  repeat: boolean
  /**
   * Whether the choice can be made on this phone now, or can still be changed because it was made in this round or
   * turn.
   */
  open: boolean
  windowsLeft?: number
}

/** Whether the choice comes from the datasheet of a destroyed unit. Its picks then no longer apply. */
const isLost = ({ deadCpUnits }: BattleSession, { choice: { card }, side }: Offered): boolean =>
  card !== undefined && isMarkedDead(deadCpUnits?.[side], { name: card.unit })

/** Extra picks that a detachment has allowed so far in this round. */
function picksBeyond({ oneMore }: ArmyChoice, session: BattleSession, army: UnitsAndDetachments): number {
  if (!oneMore || !army.detachments.includes(oneMore.detachment)) return 0
  const { rounds, phase } = oneMore
  if (!phase) return !rounds || rounds.includes(session.round) ? 1 : 0
  return (session.activeTurn === session.firstTurn ? 0 : 1) + (hasReachedPhase(session, phase) ? 1 : 0)
}

export function choiceState(session: BattleSession, offered: Offered): ChoiceState {
  const { choice, side, owner, isElsewhere, army, options } = offered
  const lost = isLost(session, offered)
  const repeat = repeatOpen(session, side, choice, army.units, owner)
  const { maxPicks, maxWindows } = choice
  return {
    picks: windowPicks(session, side, choice, owner),
    maxPicks: maxPicks + picksBeyond(choice, session, army),
    active: lost ? [] : activePicks(session, side, owner).filter(({ rule }) => rule === choice.rule),
    spent: spentOptions(session, side, choice, owner, army),
    repeat,
    open:
      !lost &&
      !isElsewhere &&
      options.length > 0 &&
      (windowAnswered(choice, session.armyChoices, side, owner, session.round, session.activeTurn) ||
        (choiceWindowOpen(choice, session, side, owner) &&
          !choiceExhausted(session, side, choice, options, owner, repeat, army))),
    ...(maxWindows !== undefined && {
      windowsLeft: Math.max(0, maxWindows - windowsUsed(session, side, choice, owner)),
    }),
  }
}

/**
 * Returns a key for the choice in this round or turn if the app must ask for it now; undefined if it was already made
 * or isn't due.
 */
export function keyOfDueChoice(session: BattleSession, offered: Offered): string | undefined {
  const { choice, side, owner } = offered
  const { round, activeTurn, phase, firstTurn, armyChoices } = session
  // A choice for a whole round is made by both players in the round's first turn.
  const turns = { round: firstTurn, your: side, opponent: flip(side), turn: side }
  const asks = choice.autoOpen === 'first-round' ? round === 1 : choice.autoOpen
  if (!asks || phase !== choice.phase || activeTurn !== turns[choice.window]) return undefined
  if (windowAnswered(choice, armyChoices, side, owner, round, activeTurn)) return undefined
  if (!choiceState(session, offered).open) return undefined
  return [
    side,
    owner === undefined ? '' : 'teammate',
    choice.rule,
    round,
    choice.window === 'round' ? 'round' : activeTurn,
  ].join(':')
}

export type OptionStatus = 'picked' | 'free' | 'repeat' | 'rolled' | 'used' | 'full'

/** Whether the pick is from an earlier round and still applies: tapping it picks it again for this round. */
export const isEarlierPick = (
  { choice }: Pick<Offered, 'choice'>,
  pick: ArmyChoicePick,
  round: number,
): boolean => choice.supersede === true && pick.round < round

/** The state of an option, and the pick that selected it. For attached units, a pick of any one of them counts. */
export function optionState(
  { choice }: Pick<Offered, 'choice'>,
  { picks, maxPicks, spent, repeat }: Pick<ChoiceState, 'picks' | 'maxPicks' | 'spent' | 'repeat'>,
  { name, covers = [] }: Offered['options'][number],
): { mark: OptionStatus; pick?: ArmyChoicePick } {
  const names = [name, ...covers]
  const pick = picks.find(({ option }) => names.includes(option))
  if (pick) return { mark: 'picked', pick }
  const isSpent = names.some((own) => spent.has(own))
  if (isSpent && !repeat) return { mark: 'used' }
  const replaces = maxPicks === 1 || choice.oneOfEachKind
  if (!replaces && picks.length >= maxPicks) return { mark: 'full' }
  if (!isSpent) return { mark: 'free' }
  return { mark: choice.mayBeRolled ? 'rolled' : 'repeat' }
}
