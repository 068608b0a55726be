import { tr } from '@/i18n/tr'
import { type Battle, isLinked } from '../engine/battle'
import { opponentAnsweredPatch, unlinkPatch } from '../engine/link'
import type { LinkOutcome } from '../engine/proposals'
import type { BattlePosition } from '../records'
import { scoringWindowKey } from '../rules/cards/primaryWindows'
import { isKotcGame } from '../rules/formats/gameTypes'
import { LAST_ROUND } from '../rules/positions'

// When the other phone leaves the battle, this one tracks both players from then on.

/**
 * How a player leaves a linked battle; after "solo", each phone tracks both sides by itself. Only a player who ends the
 * battle or concedes has entered their last points.
 */
export type WayOfLeaving = 'end' | 'abandon' | 'concede' | 'solo'

function noticeOf(how: WayOfLeaving, { session }: Battle): LinkOutcome['notice'] {
  switch (how) {
    case 'end':
    case 'abandon':
      return {
        title: tr('Battle ended'),
        message: isKotcGame(session)
          ? tr(
              'Your opponent ended the battle. Live sync has been disconnected. You can keep scoring and end when done.',
            )
          : tr(
              'Your opponent ended the battle. Live sync has been disconnected. You can keep scoring and end when done; your own final score still counts in the community stats.',
            ),
      }
    case 'concede':
      return {
        title: tr('Opponent conceded'),
        message: tr(
          '{v} conceded the battle. The win is yours regardless of the score. You can finish any scoring and end the battle when ready.',
          { v: session.opponentName || tr('Your opponent') },
        ),
      }
    case 'solo':
      return {
        title: tr('Link closed'),
        message: tr(
          'Your opponent switched to solo tracking, so the live link has ended. You can now track both players on this device.',
        ),
      }
  }
}

/**
 * What changes on this phone when the opponent leaves the battle. `reached`: the round and phase on their phone, if it
 * was ahead.
 */
export function opponentLeftOutcome(
  battle: Battle,
  how: WayOfLeaving,
  reached?: BattlePosition,
): LinkOutcome {
  const { session } = battle
  if (!isLinked(session)) return {}
  const { ticks } = opponentAnsweredPatch(session, reached)
  const { round } = reached ?? session
  // The opponent's last state already includes their points for the end of the battle, so don't ask for them on this
  // phone.
  if (round >= LAST_ROUND && (how === 'end' || how === 'concede'))
    ticks[scoringWindowKey({ round: LAST_ROUND, side: 'opponent', window: 'endgame' })] ??= {}
  return {
    patch: {
      ...unlinkPatch(session),
      ticks,
      ...(how === 'concede' && { conceded: 'opponent' }),
    },
    notice: noticeOf(how, battle),
  }
}
