import { tr } from '@/i18n/tr'
import { type Battle, isLinked } from '../engine/battle'
import { closedLink } from '../engine/link'
import type { Outcome } from '../engine/proposals'

/** The other phone leaves the battle: this one keeps both players from then on. */

export type Parting = 'end' | 'concede' | 'solo'

function noticeOf(how: Parting, { session }: Battle): Outcome['notice'] {
  switch (how) {
    case 'end':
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

export const partingOutcome = (battle: Battle, how: Parting): Outcome =>
  isLinked(battle.session)
    ? {
        patch: { ...closedLink(battle.session), ...(how === 'concede' && { conceded: 'opponent' }) },
        notice: noticeOf(how, battle),
      }
    : {}
