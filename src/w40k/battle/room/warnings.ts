import { tr } from '@/i18n/tr'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { playedGameType, type Setup } from '../setup/setup'
import type { IncomingProposal } from './messages'

/** What confirming a proposal would change on this phone, or leave as it is. */

interface Warning {
  tone: 'danger' | 'warning' | 'muted'
  text: string
}

export function proposalWarnings(setup: Setup, proposal: IncomingProposal): Warning[] {
  const { choices } = setup
  const { pointsLimit, gameType, twist, mode, firstTurn } = proposal
  const isKotc = gameType === 'kotc'
  const playsKotc = playedGameType(setup) === 'kotc'
  const name = tr(KOTC.name)
  const other = proposal.name ?? tr('your opponent')
  const ownMode = choices.mode === 'fixed' ? tr('Fixed') : tr('Tactical')

  const rows: (Warning & { when: boolean })[] = [
    {
      when: pointsLimit !== choices.pointsLimit,
      tone: 'danger',
      text: tr('This device is set to {pointsLimit} pts: confirming plays {pointsLimit2} pts.', {
        pointsLimit: choices.pointsLimit,
        pointsLimit2: pointsLimit,
      }),
    },
    {
      when: isKotc !== playsKotc,
      tone: 'danger',
      text: isKotc
        ? tr('This device is not set to {name}: confirming plays it.', { name })
        : tr('This device is set to {name}: confirming plays a plain game.', { name }),
    },
    {
      when: isKotc && !twist,
      tone: 'warning',
      text: tr('A Twist is always played in King of the Colosseum.'),
    },
    {
      when: mode !== choices.mode,
      tone: 'muted',
      text: tr('Your own secondary missions stay {v}.', { v: ownMode }),
    },
    {
      // Each phone means its own player by "me".
      when: firstTurn === choices.firstTurn,
      tone: 'danger',
      text:
        firstTurn === 'me'
          ? tr('The first turn was set to you here: confirming gives it to {name}.', { name: other })
          : tr('The first turn was set to {name} here: confirming gives it to you.', { name: other }),
    },
  ]
  return rows.flatMap(({ when, ...warning }) => (when ? warning : []))
}
