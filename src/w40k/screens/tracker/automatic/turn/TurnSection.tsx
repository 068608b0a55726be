/*
 * Lays out the panel for the turn: round navigation and title, link state, the button that moves
 * on, clock, requests and phase strip. `view` says which round is on screen, and its `isPast` flag
 * switches the panel between playing and looking back. The small components each read the session
 * or engine fields they need, so the section itself reads little. Opening the link sheet and
 * undoing go through the flow's actions.
 */
import { View } from 'react-native'
import { ClockToggle } from '@/battle/ClockToggle'
import { GameClock } from '@/battle/GameClock'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { LinkButton } from '@/ui/LinkButton'
import { NamedLine } from '@/ui/NamedLine'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useLargeText } from '@/ui/useLargeText'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { turnColourSide } from '@/w40k/battle/rules/sides'
import { LinkState } from '../../link/LinkState'
import { RoundNavigation } from '../../RoundNavigation'
import { PendingRequest } from '../../TurnPanel'
import { useBattleSessionFields } from '../../useSession'
import { type SectionProps, type TrackerView, turnTitle } from '../../view'
import { showDiagnostics } from '../diagnostics'
import { useFlowActions } from '../flow/TrackerFlow'
import { undoLastAction } from '../scores/queue'
import { NextPhaseButton } from './NextPhaseButton'
import { PhaseStrip } from './PhaseStrip'

/** The current turn and phase, with the button that moves the battle on. */
export function TurnSection({ view, hold }: SectionProps) {
  useThemeRepaint()
  const { sides, isPast } = view
  // The phase is left out on purpose of this read: adding it would tie the whole section to phase
  // changes, which `Clock` and `PhaseStrip` follow for themselves.
  const { activeTurn, startedAt } = useBattleSessionFields('activeTurn', 'startedAt')
  // One accent colours the panel, the navigation, the button and the strip, so they agree on whose
  // side is shown.
  const tint = sides[turnColourSide(activeTurn, isPast)].accent
  const isLarge = useLargeText()
  // For an earlier round, the link state, undo and clock toggle go away and `PastRound` appears,
  // while the clock stays but is disabled. With large text the button row may wrap, which
  // `NextPhaseButton` relies on to take a whole line. A long press on the title opens the
  // diagnostics.
  return (
    <Panel accent accentColor={tint} hold={hold}>
      <View style={styles.panel}>
        <View style={styles.row}>
          <RoundNavigation inLine view={view} tint={tint} />
          <Pressable accessible={false} onLongPress={showDiagnostics} style={styles.title}>
            <NamedLine
              heading
              variant="title"
              color={isPast ? Palette.textSecondary : tint}
              text={isPast ? tr('Round Complete') : turnTitle(sides, activeTurn)}
              name={sides.opponent.name}
            />
          </Pressable>
        </View>
        {!isPast && <Link view={view} />}
        <View style={[styles.row, isLarge && styles.buttons]}>
          <NextPhaseButton view={view} tint={tint} />
          {!isPast && (
            <>
              <Undo />
              <ClockToggle battle={startedAt} activeTurn={activeTurn} />
            </>
          )}
        </View>
        <Clock view={view} />
        {isPast && <PastRound view={view} />}
        <PendingRequest view={view} />
        <PhaseStrip tint={tint} isPast={isPast} />
      </View>
    </Panel>
  )
}

function Link({ view }: { view: TrackerView }) {
  const { open } = useFlowActions()
  // `linked` only decides whether to draw; the other two flags are passed on to `LinkState` as
  // they are.
  const { linked, ...link } = useBattleEngine(({ linked, connected, relinking }) => ({
    linked,
    connected,
    relinking,
  }))
  return linked ? (
    <LinkState
      {...link}
      oppName={view.opponentName}
      onOptions={() => open({ kind: 'link' })}
      onHold={showDiagnostics}
    />
  ) : null
}

/** Subscribes to the phase itself, so that a new phase re-renders the clock and not the whole section. */
function Clock({ view: { sides, round, isPast } }: { view: TrackerView }) {
  const { activeTurn, startedAt, phase } = useBattleSessionFields('activeTurn', 'startedAt', 'phase')
  // `at` changes with the round, the side or the phase, so the same phase in the other player's
  // turn gives a different value. It uses `round`, the battle's own round, and not `viewed`; in
  // round 2 it starts with `2:` even while round 1 is on screen.
  return (
    <GameClock
      hideUntilUsed
      battle={startedAt}
      activeTurn={activeTurn}
      at={`${round}:${activeTurn}:${phase}`}
      sides={sides}
      disabled={isPast}
    />
  )
}

function Undo() {
  const flow = useFlowActions()
  const { canUndo, undoLast } = useBattleEngine((engine) => ({
    canUndo: engine.canUndo,
    undoLast: engine.undoLast,
  }))
  // The button disappears when there is nothing to undo, instead of being disabled.
  // `undoLastAction` gets the flow along with the engine's `undoLast`, since an undo here involves
  // the tracker's flow and not the engine alone.
  return canUndo ? (
    <LinkButton
      small
      quiet
      roomy
      label={tr('UNDO')}
      accessibilityLabel={tr('Undo the last action')}
      onPress={() => undoLastAction(flow, { undoLast })}
    />
  ) : null
}

/** Says that an earlier round is on screen, and leads back to the current one. */
const PastRound = ({ view: { viewed, round, showRound } }: { view: TrackerView }) => (
  <Pressable accessibilityRole="button" hitSlop={6} onPress={() => showRound(round)} style={styles.row}>
    <Icon name="spark" size={14} color={Palette.warning} />
    <Text variant="caption" tone="warning" style={styles.past}>
      {tr('Round {viewedRound} is complete · the pencil beside a score corrects it', { viewedRound: viewed })}
    </Text>
    <Text variant="label" tone="warning">
      {tr('BACK TO R{round}', { round })}
    </Text>
  </Pressable>
)

/**
 * `minWidth: 0` lets the title shrink beside the navigation instead of pushing the row wider.
 * `buttons` is laid over `row` for large text only.
 */
const styles = themedSheet(() => ({
  panel: { gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  buttons: { flexWrap: 'wrap', justifyContent: 'flex-end' },
  title: { flex: 1, minWidth: 0, alignItems: 'flex-end' },
  past: { flex: 1 },
}))
