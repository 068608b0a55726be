import { tr } from '@/i18n/tr'
import { playedGameType, playedTwist, playRulesOfSetup, type Setup } from '../setup/setup'
import { layoutDifference, twistDifference } from './battlefieldNotes'
import { gameSizeText } from './gameSizes'
import type { IncomingProposal } from './messages'
import { withProposedGame } from './proposals'

// Warnings shown with the other player's proposal to begin, such as a different points limit.

interface Warning {
  /** Label of the proposal's row that differs from this phone's setup. */
  row?: string
  tone: 'danger' | 'warning' | 'muted'
  text: string
}

export function proposalWarnings(setup: Setup, proposal: IncomingProposal): Warning[] {
  const { choices } = setup
  const { pointsLimit, gameType, twist, mode, firstTurn, defender } = proposal
  const ownGameType = playedGameType(setup)
  const name = gameSizeText({ size: pointsLimit, gameType: gameType ?? ownGameType })
  const other = proposal.name ?? tr('your opponent')
  const ownMode = choices.mode === 'fixed' ? tr('Fixed') : tr('Tactical')

  const proposed = withProposedGame(setup, proposal)
  const layouts = layoutDifference(setup, proposed)
  const twists = twistDifference(setup, playedTwist({ ...setup, choices: proposed }))
  const willPlay = (names: typeof layouts) =>
    names ? tr('This device is set to {mine}: confirming plays {theirs}.', { ...names }) : ''

  const rows: (Warning & { when: boolean })[] = [
    {
      when: pointsLimit !== choices.pointsLimit,
      row: 'Game',
      tone: 'danger',
      text: tr('This device is set to {pointsLimit} pts: confirming plays {pointsLimit2} pts.', {
        pointsLimit: choices.pointsLimit,
        pointsLimit2: pointsLimit,
      }),
    },
    {
      when: gameType !== ownGameType,
      row: 'Game',
      tone: 'danger',
      text: gameType
        ? tr('This device is not set to {name}: confirming plays it.', { name })
        : tr('This device is set to {name}: confirming plays a plain game.', { name }),
    },
    {
      when: gameType === 'kotc' && !twist,
      tone: 'warning',
      text: tr('A Twist is always played in King of the Colosseum.'),
    },
    {
      when: mode !== choices.mode && playRulesOfSetup(setup).missionCards,
      tone: 'muted',
      text: tr('Your own secondary missions stay {v}.', { v: ownMode }),
    },
    { when: twists !== undefined, row: 'Twist', tone: 'danger', text: willPlay(twists) },
    { when: layouts !== undefined, row: 'Terrain layout', tone: 'danger', text: willPlay(layouts) },
    {
      // Each phone calls its own player "me". If both say "me", they disagree.
      when: defender === choices.defender,
      row: 'Defender',
      tone: 'danger',
      text:
        defender === 'me'
          ? tr('The defender was set to you here: confirming makes it {name}.', { name: other })
          : tr('The defender was set to {name} here: confirming makes it you.', { name: other }),
    },
    {
      when: firstTurn === choices.firstTurn,
      row: 'First turn',
      tone: 'danger',
      text:
        firstTurn === 'me'
          ? tr('The first turn was set to you here: confirming gives it to {name}.', { name: other })
          : tr('The first turn was set to {name} here: confirming gives it to you.', { name: other }),
    },
  ]
  return rows.flatMap(({ when, ...warning }) => (when ? warning : []))
}
