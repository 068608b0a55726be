/*
 * Draws the panel with both sides' scores for the viewed round. The session's turn decides the
 * order of the blocks, and each block then reads its own rights and scores. One `editable` flag
 * per side goes down to the command points, the primary and the secondary part, so a side can be
 * changed as a whole or not at all. The parts open their sheets through `useScoringSheets`, so the
 * panel has to be inside a `ScoringSheetsProvider`.
 */
import { memo } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { AccentScope, useThemeRepaint } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { loggedSecondaryEvents, secondaryPointsInRound } from '@/w40k/battle/rules/cards/secondaryEvents'
import { secondariesPlayed } from '@/w40k/battle/rules/formats/gameTypes'
import { trackerSideOrder } from '@/w40k/battle/rules/sides'
import { useBattleSession } from '../useSession'
import type { SectionProps, TrackerView } from '../view'
import { CommandPoints } from './CommandPoints'
import { PrimaryScore } from './PrimaryScore'
import { SecondaryScores } from './SecondaryScores'

/** Both sides' scores in the viewed round. */
export function RoundScoring({ view, hold }: SectionProps) {
  // Used for the order alone. The blocks are keyed by side, so when the order flips, React moves
  // them and keeps their state instead of building them anew.
  const turn = useBattleSession((session) => session.activeTurn)
  return (
    <Panel title={tr('Round {viewedRound} Scoring', { viewedRound: view.viewed })} hold={hold}>
      <View style={styles.sides}>
        {trackerSideOrder(turn, view.isPast).map((side) => (
          <SideBlock key={side} side={side} view={view} />
        ))}
      </View>
    </Panel>
  )
}

/** Memoised: a new turn changes only the order of the sides. */
const SideBlock = memo(function SideBlock({ side, view }: { side: Side; view: TrackerView }) {
  useThemeRepaint()
  // The accent is used twice: directly for the border and the bar, and through `AccentScope` for
  // the components inside.
  const { name, accent, bright } = view.sides[side]
  // If this is false, the parts below show their values without ways to change them, and a note
  // says that the scores arrive from the other device.
  const editable = useBattleEngine((engine) => engine.canMarkDestroyed(side))
  // If the battle is played without secondaries, that whole part is left out, not shown empty.
  const withCards = useBattleSession(secondariesPlayed)
  const part = { side, view, editable }
  return (
    <AccentScope accent={accent} bright={bright}>
      <View style={[styles.side, { borderColor: hexToRgba(accent, 0.45) }]} testID={`side-${side}`}>
        <View style={styles.head}>
          <View style={[styles.bar, { backgroundColor: accent }]} />
          <Text variant="subheading" tone="accent" numberOfLines={1} style={styles.name}>
            {name}
          </Text>
          <RoundPoints side={side} round={view.viewed} />
        </View>
        <CommandPoints side={side} name={name} round={view.viewed} editable={editable} />
        <PrimaryScore {...part} />
        {withCards && <SecondaryScores {...part} />}
        {!editable && (
          <Text variant="caption" tone="muted">
            {tr('{oppName} scores on their own device. Their scores arrive live.', {
              oppName: view.opponentName,
            })}
          </Text>
        )}
      </View>
    </AccentScope>
  )
})

/**
 * Adds up the mission points of one round, primary and secondary; command points aren't part of
 * it.
 */
function RoundPoints({ side, round }: { side: Side; round: number }) {
  // Rounds start at 1 and the array at 0, hence `round - 1`, and a round without an entry counts
  // as 0. With 5 primary and 8 secondary points, the heading reads "13 VP this round".
  const vp = useBattleSession(
    (session) =>
      (session.primaryByRound[side][round - 1] ?? 0) +
      secondaryPointsInRound(loggedSecondaryEvents(session), side, round),
  )
  return (
    <Text variant="caption" tone="secondary">
      {tr('{vp} VP this round', { vp })}
    </Text>
  )
}

const styles = themedSheet(() => ({
  sides: { gap: Spacing.three },
  side: { gap: Spacing.three, padding: Spacing.two + 2, borderWidth: 1, borderRadius: Radius.md },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  bar: { width: 4, height: 16, borderRadius: 2 },
  name: { flex: 1 },
}))
