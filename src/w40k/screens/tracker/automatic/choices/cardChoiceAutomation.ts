import type { Side } from '@/battle/sides'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { secondaryInfo } from '@/w40k/battle/rules/cards/secondaryCards'
import { roundSecondaries, type SecondaryRow } from '@/w40k/battle/rules/cards/secondaryRounds'
import { choiceAskedAgain } from '@/w40k/battle/rules/choices/cardChoices'
import type { CardChoice } from '@/w40k/data/secondaryCards'
import type { TrackerAutomation, TrackerFlowInputs } from '../flow/flow'
import { hasSteppedBack, isCurrentRoundViewed } from './steps'

// Asks players for the choice that a secondary card offers.

type Picks = Pick<BattleEngine, 'linked' | 'peerChoiceFor' | 'pickToday'>

/**
 * The choice made for a card. A choice made on this phone for the opponent's card counts at once, without waiting for
 * the other phone.
 */
export const currentCardChoice = (
  { linked, peerChoiceFor, pickToday }: Picks,
  side: Side,
  { name, choice, active }: SecondaryRow,
): string | undefined =>
  (linked && side === 'opponent' && active !== false && peerChoiceFor(name)) || pickToday(side, name, choice)

/**
 * Linked players choose on their own phones. If the opponent tracks by hand, this phone also asks for their choices
 * about this player's cards.
 */
export const isChoiceMadeOnThisPhone = (
  { linked, session }: Pick<BattleEngine, 'linked' | 'session'>,
  side: Side,
  { by }: CardChoice,
): boolean =>
  !linked ||
  (side === 'opponent') === (by === 'opponent') ||
  (side === 'me' && session?.oppTracking === 'manual')

function isDue({ engine, session }: TrackerFlowInputs, side: Side, row: SecondaryRow): boolean {
  const choice = secondaryInfo(row.name)?.choice
  if (!choice || row.scored !== undefined || row.discarded) return false
  const { linked } = engine
  const isOwnTurn = session.activeTurn === side
  if (linked ? !isChoiceMadeOnThisPhone(engine, side, choice) : !isOwnTurn || session.phase === 'end')
    return false
  if (!currentCardChoice(engine, side, row)) return true
  const event = { roundDrawn: row.roundDrawn ?? 1 }
  return side === 'opponent' && linked ? false : choiceAskedAgain(choice, event, session.round, isOwnTurn)
}

export const cardChoiceAutomation: TrackerAutomation = {
  // Ask for the cards' choices again once the battle has gone back into another turn.
  moved: (flow, now, before) =>
    hasSteppedBack(now, before) && now.session.activeTurn !== before.session.activeTurn
      ? { ...flow, askedCards: [] }
      : flow,
  due({ askedCards }, now) {
    if (!isCurrentRoundViewed(now)) return null
    const { session } = now
    for (const side of ['me', 'opponent'] as const) {
      for (const row of roundSecondaries(session, session.round, side)) {
        const key = `${side}:${row.id}:${session.round}`
        if (!askedCards.includes(key) && isDue(now, side, row))
          return {
            sheet: { kind: 'cardChoice', side, name: row.name },
            flow: { askedCards: [...askedCards, key] },
          }
      }
    }
    return null
  },
}
