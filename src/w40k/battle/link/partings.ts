import { tr } from '@/i18n/tr'
import { type Battle, isLinked } from '../engine/battle'
import { closedLink } from '../engine/link'
import type { Outcome } from '../engine/proposals'
import type { SessionPatch } from '../records'
import { LAST_ROUND } from '../rules/positions'
import { windowKey } from '../rules/primaryWindows'

/** The other phone leaves the battle: this one keeps both players from then on. */

/** Who ends or concedes has entered their last points; who abandons has not. */
export type Parting = 'end' | 'abandon' | 'concede' | 'solo'

function noticeOf(how: Parting, { session }: Battle): Outcome['notice'] {
  switch (how) {
    case 'end':
    case 'abandon':
      return {
        title: tr('Battle ended'),
        message: tr(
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

/** The points that end the battle are in what they told last, so this phone doesn't ask for them again. */
function scoredToEnd({ windowPoints }: SessionPatch, how: Parting, round: number): SessionPatch {
  if (round < LAST_ROUND || !(how === 'end' || how === 'concede')) return {}
  const key = windowKey({ round: LAST_ROUND, side: 'opponent', window: 'endgame' })
  return { windowPoints: { ...windowPoints, [key]: null } }
}

/** `round`: the latest that either phone has reached. */
export function partingOutcome(battle: Battle, how: Parting, round = battle.session.round): Outcome {
  if (!isLinked(battle.session)) return {}
  const closed = closedLink(battle.session, true)
  return {
    patch: {
      ...closed,
      ...scoredToEnd(closed, how, round),
      ...(how === 'concede' && { conceded: 'opponent' }),
    },
    notice: noticeOf(how, battle),
  }
}
