/*
 * Shows where the battle stands, and holds the buttons that advance or undo it, along with the
 * game clock. A press on the main button runs `goOn`, which hands the step to
 * `advanceOrAskToScore`; this either applies it at once or first opens a dialog about unscored
 * objectives. Changes reach the store as functions from session to session, so they work on the
 * session as it is at that moment, not as it was drawn. This matters because another device may
 * move the same battle.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { ClockToggle } from '@/battle/ClockToggle'
import { GameClock } from '@/battle/GameClock'
import { memoizedSection } from '@/battle/memoizedSection'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import type { FactionTheme } from '@/theme/themeRecord'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { activeClockSide, clockPhaseKey } from '../../battle/battleClock'
import { type HH3BattleSession, type HH3TurnState, otherSide } from '../../battle/records'
import { advance, playerTurnKeyOf, pointsMissedIfTurnEnds, scoreObjectives } from '../../battle/session'
import { HH3_PHASES, HH3_SEQUENCE } from '../../battle/turns'
import { hh3Battle, useHH3Battle } from '../../battle/useHH3Battle'
import type { RoundView } from './view'

/** Shows the current phase, and moves the battle on. */
export const TurnSection = memoizedSection(
  ({ data, session, forces, themes, acting, ownSide, place }: RoundView) => ({
    data,
    id: session.id,
    turn: session.turn,
    forces,
    themes,
    acting,
    ownSide,
    place,
  }),
  function Turn({ view, hold }) {
    const { id, turn, themes, acting } = view
    // These two come from the store, not from the round view. A device in the "watch" seat doesn't
    // get the button that advances the battle.
    const { canUndo, watches } = useHH3Battle(({ canUndo, link }) => ({
      canUndo,
      watches: link?.seat === 'watch',
    }))
    // `advance(view.data)` only builds the step; the store applies it later. The button's own
    // label goes along, so that the dialog can offer going on without scoring in the same words.
    const goOn = () => {
      // Ignore the press if the other player has just advanced the same step.
      if (!hh3Battle.hasJustMoved()) advanceOrAskToScore(view, advance(view.data), advanceLabel(turn))
    }
    // Steps count from 0, so this is true for the last two of the sequence. In a sequence of 10,
    // those are steps 8 and 9. A double tap on the last but one would otherwise run on into the
    // end of the turn.
    const endsSoon = turn.step + 2 >= HH3_SEQUENCE.length
    return (
      <Panel accent accentColor={themes[acting].accent} hold={hold}>
        <View style={styles.panel}>
          <Phases view={view} />
          {!turn.over && !watches && (
            <AccentButton
              fullWidth
              accentColor={themes[acting].accent}
              title={advanceLabel(turn)}
              // Ignore a double tap only near the end of a turn. Before that, players tap quickly through the
              // sub-phases, and can undo a step too many.
              onPress={endsSoon ? singleTap(goOn) : goOn}
            />
          )}
          <View style={styles.small}>
            {canUndo && (
              <LinkButton
                small
                quiet
                roomy
                label={tr('UNDO LAST ACTION')}
                accessibilityLabel={tr('Undo the last action')}
                onPress={hh3Battle.undo}
              />
            )}
            {!turn.over && <ClockToggle battle={id} activeTurn={activeClockSide(turn, view.ownSide)} />}
          </View>
          <Clock view={view} />
        </View>
      </Panel>
    )
  },
)

interface TurnProps {
  view: Pick<RoundView, 'forces' | 'themes' | 'acting' | 'ownSide' | 'place'> &
    Pick<HH3BattleSession, 'id' | 'turn'>
}

/**
 * Moves the battle on. Before a turn ends with unscored objectives, asks whether to score them. `label` is the button
 * for going on without scoring.
 */
export function advanceOrAskToScore(
  { data, forces }: Pick<RoundView, 'data' | 'forces'>,
  next: (session: HH3BattleSession) => HH3BattleSession,
  label: string,
): void {
  // Read from the store at the time of the press, because the drawn view may already be behind it.
  const { session } = hh3Battle.data.getState()
  const total = session ? pointsMissedIfTurnEnds(data, session) : 0
  // With no session or no points at stake there is nothing to ask, so the step is applied without
  // a dialog.
  if (!session || !total) {
    hh3Battle.change(next)
    return
  }
  // Kept from before the dialog opens. The points shown, the side named and the turn being scored
  // thus all belong to the same moment, even if the battle moves on while the dialog is open.
  const { turn } = session
  // Takes the choice and returns the handler for the button, so nothing changes until that button
  // is pressed. Cancel has no handler and leaves the session as it is.
  const goOn = (scores: boolean) => () =>
    hh3Battle.change((now) => {
      // Scoring comes before `next`, so the points are counted while the turn hasn't yet been
      // ended by this change. It gets the turn from before the dialog, not the one in `now`. If
      // the player turn has changed meanwhile, the chosen scoring is still applied and just the
      // step is left out.
      const scored = scores ? scoreObjectives(data, turn)(now) : now
      // Don't advance again if the other phone has begun the next player turn meanwhile.
      return playerTurnKeyOf(now) === playerTurnKeyOf(session) ? next(scored) : scored
    })
  confirm({
    eyebrow: tr('Victory Sub-Phase'),
    title: tr('Not Scored Yet: {total} VP', { total }),
    buttons: [
      {
        text: tr('Score {total} VP For {name}', { total, name: tg(forces[turn.activeSide].name) }),
        onPress: goOn(true),
      },
      { text: label, style: 'destructive', onPress: goOn(false) },
      { text: tr('Cancel'), style: 'cancel' },
    ],
  })
}

function advanceLabel({ step, activeSide, firstSide, battleTurn, totalTurns }: HH3TurnState): string {
  // True for all but the last step: in a sequence of 10, step 8 still has a next sub-phase and
  // step 9 does not. The lines below thus deal only with the end of a player turn.
  if (step + 1 < HH3_SEQUENCE.length) return tr('Next Sub-Phase')
  // Has to come before the test of the battle turn. When the side that goes first finishes, the
  // other one still has its turn, even in the last battle turn.
  if (activeSide === firstSide) return tr('Pass The Turn')
  // Here the second side has finished. With 4 turns in total, turn 3 gives "Begin Battle Turn 4",
  // and turn 4 gives "End The Battle".
  return battleTurn >= totalTurns ? tr('End The Battle') : tr('Begin Battle Turn {v}', { v: battleTurn + 1 })
}

/**
 * Draws the row of phases and, below it, the sub-phases of the current one. Only the current phase
 * is given a theme; the others get `undefined`, which `Phase` takes as the sign to stay muted.
 */
function Phases({ view: { place, themes, acting } }: TurnProps) {
  const { accentBright } = themes[acting]
  // If no phase has the current id, this is undefined and the lower row stays empty.
  const now = HH3_PHASES.find(({ id }) => id === place.phase)
  return (
    <>
      <View style={styles.phases}>
        {HH3_PHASES.map(({ id, short }) => (
          <Phase key={id} name={short} theme={id === place.phase ? themes[acting] : undefined} />
        ))}
      </View>
      <View style={styles.steps}>
        {now?.subPhases.map(({ id, name }) => (
          <Text key={id} variant="bodySm" color={id === place.subPhase ? accentBright : Palette.textMuted}>
            {id === place.subPhase ? `· ${tr(name)} ·` : tr(name)}
          </Text>
        ))}
      </View>
    </>
  )
}

/** The current phase has the colours of the side whose turn it is. */
const Phase = memo(function Phase({ name, theme }: { name: string; theme?: FactionTheme }) {
  // `memo` skips the redraw while name and theme are unchanged, so in a step within one phase the
  // pills needn't redraw. The theme hook is called here because a redraw of the parent alone
  // doesn't get past `memo`.
  useThemeRepaint()
  return (
    <View
      style={[
        styles.phase,
        theme && { borderColor: theme.accent, backgroundColor: hexToRgba(theme.accent, 0.16) },
      ]}
    >
      <Text
        variant="label"
        color={theme?.accentBright ?? Palette.textMuted}
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={0.8}
        style={styles.short}
      >
        {tr(name)}
      </Text>
    </View>
  )
})

/**
 * Hands both sides to the game clock as seen from this device: `me` is `ownSide` and `opponent`
 * the other, no matter whose turn it is. `activeClockSide` gets the same two arguments as for the
 * toggle above, so both agree on whose clock is meant.
 */
function Clock({ view }: TurnProps) {
  const { id, turn, forces, themes, ownSide } = view
  const foe = otherSide(ownSide)
  const half = (side: typeof foe) => ({ name: tg(forces[side].name), accent: themes[side].accent })
  return (
    <GameClock
      battle={id}
      activeTurn={activeClockSide(turn, ownSide)}
      at={clockPhaseKey(turn)}
      sides={{ me: half(ownSide), opponent: half(foe) }}
      disabled={turn.over}
      hideUntilUsed
    />
  )
}

const styles = themedSheet(() => ({
  panel: { gap: Spacing.two },
  // All five phases fit on one line, even on a small phone.
  phases: { flexDirection: 'row', gap: Spacing.one },
  phase: {
    flexGrow: 1,
    flexShrink: 1,
    alignItems: 'center',
    paddingHorizontal: Spacing.one,
    paddingVertical: 5,
    borderWidth: 1,
    borderRadius: Radius.pill,
    borderColor: Palette.line,
  },
  short: { letterSpacing: 0.4 },
  small: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', columnGap: Spacing.three },
  steps: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', columnGap: Spacing.two },
}))
