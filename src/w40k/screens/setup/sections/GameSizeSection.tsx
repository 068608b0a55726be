/*
 * Gathers the choices that fix the scale of a game: points limit, special format, players per side
 * and way of scoring. Each control writes to the shared setup, and the captions are derived from
 * that setup, so they follow a change without state of their own. Scoring also reaches into the
 * battle engine, because it can still be switched during a battle. The sizes and formats on offer
 * depend on the edition of the player's own list.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { GameSizePicker } from '@/ui/GameSizePicker'
import { Panel } from '@/ui/Panel'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { GameType } from '@/w40k/battle/records'
import { gameSizeText } from '@/w40k/battle/room/gameSizes'
import { KOTC_SETUP_LINES, kotcSizeCaption } from '@/w40k/battle/rules/formats/kotcBattle'
import { PATROL_SETUP_LINES } from '@/w40k/battle/rules/formats/patrolBattle'
import { withDoubles } from '@/w40k/battle/setup/details'
import { playedGameType, playRulesOfSetup, usesBattlePoints } from '@/w40k/battle/setup/setup'
import type { EditionId } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { battleSizeFor, pointsLimitsFor } from '@/w40k/lists/rules/sizes'
import { gameFormatsOf } from '../../shared/gameFormats'
import { useOtherGameSizes } from '../room/useOtherGameSizes'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

export function GameSizeSection() {
  const { accent } = useSideColours().me
  const change = useChangeSetup()
  // An undefined `game` means that no special format is played, and the code below relies on this:
  // it selects the points-based caption and is the only value that leaves doubles enabled.
  const { points, game, edition } = useSetup((setup) => ({
    points: setup.choices.pointsLimit,
    game: playedGameType(setup),
    edition: rosterEdition(setup.list),
  }))
  return (
    <Panel title={tr('Game Size')}>
      <View style={sectionStyle}>
        <GameSizePicker
          dense
          accent={accent}
          value={points}
          onChange={(pointsLimit) => change({ pointsLimit })}
          sizes={pointsLimitsFor(edition)}
          formats={gameFormatsOf(edition)}
          gameType={game}
          onGameType={(gameType) => change({ gameType })}
        />
        <Text variant="caption" tone="muted">
          {sizeCaption(game, points, edition)}
        </Text>
        <SizeDisagreement />
        <Format game={game} points={points} />
        <Scoring />
      </View>
    </Panel>
  )
}

/**
 * Formats are tested before points because their captions don't depend on the points limit.
 * Otherwise the size is looked up for the edition: a `dp` of 3 adds "3 DP budget" after the name,
 * while a missing or zero `dp` leaves the name alone.
 */
function sizeCaption(game: GameType | undefined, points: number, edition: EditionId): string {
  if (game === 'combat-patrol') return tr(PATROL_SETUP_LINES.oneVsOne)
  if (game === 'kotc') return kotcSizeCaption()
  const { name, dp } = battleSizeFor(points, edition)
  return dp ? tr('{name} · {dpLimit} DP budget', { name: tr(name), dpLimit: dp }) : tr(name)
}

/**
 * Draws nothing unless some other device in the room reports a different size. Several sizes are
 * joined with commas into one sentence. Where the play rules show DP, the warning explains what
 * the size affects; otherwise it sets both devices' sizes side by side.
 */
function SizeDisagreement() {
  const others = useOtherGameSizes()
  const { mine, countsDp } = useSetup((setup) => ({
    mine: gameSizeText({ size: setup.choices.pointsLimit, gameType: playedGameType(setup) }),
    countsDp: playRulesOfSetup(setup).detachments.showDp,
  }))
  if (!others.length) return null
  const theirs = others.map(gameSizeText).join(', ')
  return (
    <Text variant="caption" tone="danger">
      {countsDp
        ? tr(
            'Another device in this room is set to {sizeDisagreement}. Agree on one size: it sets the DP budget and what counts as a legal list.',
            { sizeDisagreement: theirs },
          )
        : tr('The other device is set to {theirs}, this one to {mine}. Set both to what you play.', {
            theirs,
            mine,
          })}
    </Text>
  )
}

/** Asks how many players each side has. */
function Format({ game, points }: { game: GameType | undefined; points: number }) {
  const { accent } = useSideColours().me
  // Switching the format passes a function instead of a single field, since `withDoubles` works
  // out the change from the whole setup.
  const change = useChangeSetup()
  // Comparing with true turns an unset choice into 1v1, so the control has a selected option from
  // the start.
  const doubles = useSetup(({ choices }) => choices.doubles === true)
  // The number of players can't change once a battle exists, which disables both options. Before
  // that, a special format disables only the 2v2 option.
  const isRunning = useSetup(({ battle }) => battle !== null)
  return (
    <>
      <Segments
        options={[
          { value: '1v1', label: tr('1v1') },
          { value: '2v2', label: tr('Doubles 2v2'), disabled: game !== undefined },
        ]}
        value={doubles ? '2v2' : '1v1'}
        disabled={isRunning}
        accent={accent}
        onChange={(format) => change((setup) => withDoubles(setup, format === '2v2'))}
      />
      {game === 'kotc' && (
        <Text variant="caption" tone="muted">
          {tr(KOTC_SETUP_LINES.oneVsOne)}
        </Text>
      )}
      {doubles && (
        <Text variant="caption" tone="muted">
          {tr(
            'Two players a side. Both armies fight as one force, sharing CP, secondaries and VP: {pointsLimit} pts across the pair.',
            { pointsLimit: points },
          )}
        </Text>
      )}
    </>
  )
}

/**
 * Unlike the format control above, this one stays enabled while a battle runs.
 */
function Scoring() {
  const { accent } = useSideColours().me
  const change = useChangeSetup()
  const setBattlePoints = useBattleEngine((engine) => engine.setBattlePoints)
  const isRunning = useSetup(({ battle }) => battle !== null)
  // Read through the helper instead of from the raw `battlePoints` choice, so this control shows
  // the scoring that the setup really resolves to.
  const on = useSetup(usesBattlePoints)
  // The setup is updated in both cases. A running battle has to be told separately through the
  // engine, or the switch would reach only the setup.
  const choose = (battlePoints: boolean) => {
    change({ battlePoints })
    if (isRunning) setBattlePoints(battlePoints)
  }
  return (
    <>
      <Segments
        options={[
          { value: 'vp', label: tr('Victory Points') },
          { value: 'wtc', label: tr('WTC 20-0') },
        ]}
        value={on ? 'wtc' : 'vp'}
        accent={accent}
        onChange={(scoring) => choose(scoring === 'wtc')}
      />
      {on && (
        <Text variant="caption" tone="muted">
          {tr(
            'World Team Championship scoring, as the Warhammer Teams rules set it: the VP lead becomes a 20 to 0 result, 10 each when it is 5 VP or less. Shown beside the VP on the boards and in the summary.',
          )}
        </Text>
      )}
    </>
  )
}
