/*
 * Shows an event's games in two forms: panels for each round that the organizer paired, and one
 * list of games that players logged themselves. In an open event the pairings are split between
 * the two; in other events all of them go into the rounds and the list of logged games is empty.
 * Both share the link with which players confirm or correct their own result, and the caller
 * decides where that link leads.
 */
import { View } from 'react-native'
import { awaitsConfirmation, canCorrect, opponentIn } from '@/events/handReports'
import { gameDay, gamesNewestFirst, organizerRounds, roundNumbersOf } from '@/events/league'
import type { Pairing } from '@/events/records'
import { cutRoundLabel } from '@/events/swiss'
import { joinWithColon, tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { useEvent } from './EventProvider'
import { eventDateText } from './eventTexts'
import { GameOpponents, GameScore, HighlightableRow, useIsOwnGame } from './GameRow'

/** The organizer's rounds, newest first. Earlier rounds start collapsed: a large tournament has hundreds of games. */
export function RoundPanels({ wayToCorrect }: CorrectionProps) {
  const { pairings, isOpen } = useEvent()
  // Only an open event mixes both sorts of games, so only there must the logged ones be left out.
  const rows = isOpen ? organizerRounds(pairings) : pairings
  // The round numbers come newest first, so position 0 is the latest round: it starts open and is
  // the only one to get the correction link.
  return roundNumbersOf(rows).map((round, at) => (
    <RoundPanel
      key={round}
      round={round}
      games={rows.filter((game) => game.round === round)}
      folded={at > 0}
      // Only results of the latest round can be corrected: later pairings may already depend on those of earlier
      // rounds.
      wayToCorrect={at === 0 ? wayToCorrect : undefined}
    />
  ))
}

interface CorrectionProps {
  wayToCorrect: (game: Pairing) => PressHandlers
}

/**
 * Without wayToCorrect, the rows of a round have no link at all.
 */
interface RoundPanelProps extends Partial<CorrectionProps> {
  round: number
  games: readonly Pairing[]
  /** Whether the panel starts collapsed. */
  folded: boolean
}

function RoundPanel({ round, games, folded, wayToCorrect }: RoundPanelProps) {
  // Called once here because it is a hook; the function it returns can then be used for each row.
  const isMine = useIsOwnGame()
  // Show the layout only if all games share it: in team events, captains choose one for each game.
  const layout = games.every((game) => game.layout === games[0]?.layout) && games[0]?.layout
  // Parts that don't apply are falsy and get dropped. A round 3 outside the cut, with layout 2 in
  // all its games, reads "Round 3 · Layout 2". The label of a cut round is worked out from its
  // number of games.
  const title = [
    games.some(({ stage }) => stage === 'cut') && cutRoundLabel(games.length),
    tr('Round {round}', { round }),
    layout && tr('Layout {layout}', { layout }),
  ]
  return (
    <Panel collapsible defaultCollapsed={folded} title={title.filter(Boolean).join(' · ')}>
      {games.map((game) => (
        <HighlightableRow key={game.id} mine={isMine(game)}>
          <Text variant="caption" tone="muted" style={styles.table}>
            {game.p2 === null ? tr('BYE') : tr('T{table}', { table: game.tableNo ?? tr('n/a') })}
          </Text>
          <View style={styles.names}>
            <GameOpponents game={game} />
          </View>
          <View style={styles.state}>
            <RoundState game={game} />
            {wayToCorrect && game.result && <CorrectLink game={game} wayToCorrect={wayToCorrect} />}
          </View>
        </HighlightableRow>
      ))}
    </Panel>
  )
}

/**
 * A bye is checked first: it has no opponent and counts as a win, whether or not a result is
 * recorded.
 */
function RoundState({ game }: { game: Pairing }) {
  if (game.p2 === null)
    return (
      <Text variant="label" tone="success">
        {tr('WIN')}
      </Text>
    )
  if (game.result) return <GameScore game={game} />
  return (
    <Text variant="label" tone="muted">
      {tr('PLAYING')}
    </Text>
  )
}

/** Lets players confirm or correct the result of their own game. */
function CorrectLink({ game, wayToCorrect }: CorrectionProps & { game: Pairing }) {
  // The reader's own player decides everything here: whether the link appears, which opponent it
  // names and which wording it uses.
  const { event, me, runs, nameOf } = useEvent()
  // People who run the event don't get this link, even for their own games. Of the others, only
  // players get it, and canCorrect decides for each game, knowing whether the event is active.
  if (!me || runs || !canCorrect(game, me.id, event.status === 'active')) return null
  const name = nameOf(opponentIn(game, me.id))
  // Confirming and correcting lead to the same place; only the wording differs, depending on
  // whether the game still waits for this player's answer.
  const answers = awaitsConfirmation(game, me.id)
  return (
    <LinkButton
      small
      label={answers ? tr('CONFIRM') : tr('CORRECT')}
      accessibilityLabel={
        answers ? joinWithColon(tr('Confirm'), name) : tr('Correct your result against {name}', { name })
      }
      {...wayToCorrect(game)}
    />
  )
}

/** The games that players logged themselves, the newest first. */
export function LoggedGamesPanel({ wayToCorrect }: CorrectionProps) {
  const { pairings, isOpen } = useEvent()
  const isMine = useIsOwnGame()
  // This list is empty unless the event is open, so the panel then disappears altogether.
  const games = isOpen ? gamesNewestFirst(pairings) : []
  if (!games.length) return null
  return (
    <Panel title={tr('Games')}>
      {games.map((game) => {
        // A game without a day gets no date line.
        const day = gameDay(game)
        return (
          <HighlightableRow key={game.id} mine={isMine(game)}>
            <View style={styles.names}>
              <GameOpponents game={game} />
              {day && (
                <Text variant="caption" tone="muted">
                  {eventDateText(day)}
                </Text>
              )}
            </View>
            <View style={styles.state}>
              <LoggedState game={game} />
              <CorrectLink game={game} wayToCorrect={wayToCorrect} />
            </View>
          </HighlightableRow>
        )
      })}
    </Panel>
  )
}

/**
 * Unlike a round's game, a logged game without a result can be disputed, which is shown in place
 * of the score. The link beside it doesn't depend on a result either, so players can still answer.
 */
function LoggedState({ game }: { game: Pairing }) {
  if (game.result) return <GameScore game={game} />
  return (
    <Text variant="label" tone={game.disputed ? 'danger' : 'muted'}>
      {game.disputed ? tr('⚠ DISPUTED') : tr('AWAITING RESULT')}
    </Text>
  )
}

/**
 * The minimum width of the table column keeps the names aligned when the labels are short.
 */
const styles = themedSheet(() => ({
  table: { minWidth: 32 },
  names: { flex: 1, minWidth: 0 },
  state: { alignItems: 'flex-end', gap: Spacing.half },
}))
