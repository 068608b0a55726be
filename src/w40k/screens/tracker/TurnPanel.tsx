import { View } from 'react-native'
import { GameClock } from '@/battle/GameClock'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { inkOn, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { turnColourSide } from '@/w40k/battle/rules/sides'
import { LinkState, showLostLinkOptions } from './link/LinkState'
import { RoundNavigation } from './RoundNavigation'
import { useBattleSession, useBattleSessionFields } from './useSession'
import { type SectionProps, type TrackerView, turnTitle } from './view'

/** Shows whose turn it is, with the button that ends it. */
export function TurnPanel({ view, hold }: SectionProps) {
  useThemeRepaint()
  const { sides, round, isPast } = view
  const { activeTurn, startedAt } = useBattleSessionFields('activeTurn', 'startedAt')
  const tint = sides[turnColourSide(activeTurn, isPast)].accent
  return (
    <Panel accent accentColor={tint} hold={hold}>
      <View style={styles.panel}>
        <View style={styles.row}>
          <RoundNavigation view={view} tint={tint} />
          <View style={styles.end}>{!isPast && <TurnState view={view} />}</View>
        </View>
        <Text variant="title" accessibilityRole="header" color={isPast ? Palette.textSecondary : tint}>
          {isPast ? tr('Round Complete') : turnTitle(sides, activeTurn)}
        </Text>
        <Caption view={view} />
        <GameClock
          battle={startedAt}
          activeTurn={activeTurn}
          at={`${round}:${activeTurn}`}
          sides={sides}
          disabled={isPast}
        />
        <MainButton view={view} tint={tint} />
        {!isPast && <TakeBack view={view} />}
      </View>
    </Panel>
  )
}

/** Shows the state of the live link, or without a link, which of the round's two turns is being played. */
function TurnState({ view }: { view: TrackerView }) {
  const link = useBattleEngine(({ linked, connected, relinking, reconnect, goSolo }) => ({
    linked,
    connected,
    relinking,
    reconnect,
    goSolo,
  }))
  const isSecond = useBattleSession(({ activeTurn, firstTurn }) => activeTurn !== firstTurn)
  return link.linked ? (
    <LinkState
      connected={link.connected}
      relinking={link.relinking}
      oppName={view.opponentName}
      onOptions={() => showLostLinkOptions({ ...link, oppName: view.opponentName })}
    />
  ) : (
    <Tag small label={tr('Turn {n} of 2', { n: isSecond ? 2 : 1 })} />
  )
}

function Caption({ view: { sides, isPast } }: { view: TrackerView }) {
  const { canAdvance, isLastTurn } = useBattleEngine(({ canAdvance, isLastTurn }) => ({
    canAdvance,
    isLastTurn,
  }))
  const text = () => {
    if (isPast) return tr('A round already played. Its scores can still be corrected below.')
    if (!canAdvance)
      return tr('{oppTeam}’s tracker ends this turn. Your own scores are yours to enter meanwhile.', {
        oppTeam: sides.opponent.name,
      })
    return isLastTurn && tr('The last turn of the battle. Enter the final scores, then end the battle.')
  }
  const shown = text()
  return shown ? (
    <Text variant="caption" tone="secondary">
      {shown}
    </Text>
  ) : null
}

function MainButton({ view, tint }: { view: TrackerView; tint: string }) {
  const { canAdvance, isLastTurn, endTurn } = useBattleEngine(({ canAdvance, isLastTurn, endTurn }) => ({
    canAdvance,
    isLastTurn,
    endTurn,
  }))
  const { round, isPast, sides, showRound, askEnd } = view
  const common = { fullWidth: true, accentColor: tint }
  if (isPast)
    return (
      <AccentButton
        {...common}
        variant="outline"
        title={tr('Back to Round {round}', { round })}
        onPress={singleTap(() => showRound(round))}
      />
    )
  if (!canAdvance) return <OpponentsMoveButton name={sides.opponent.name} tint={tint} />
  return (
    <AccentButton
      {...common}
      title={isLastTurn ? tr('End Battle') : tr('End Turn')}
      left={<Icon name={isLastTurn ? 'check' : 'chevron-right'} size={16} color={inkOn(tint)} />}
      onPress={isLastTurn ? askEnd : singleTap(endTurn)}
    />
  )
}

/**
 * Replaces the main button while the opponent's phone leads the turn. Disabled, but hardly dimmed, since it is read
 * from across the table.
 */
export const OpponentsMoveButton = ({ name, tint }: { name: string; tint: string }) => (
  <AccentButton
    variant="outline"
    disabled
    accentColor={tint}
    title={tr('{oppTeam}’s Move', { oppTeam: name })}
    style={styles.theirMove}
  />
)

/** Undoes the last action, or cancels the request that the other player hasn't answered yet. */
function TakeBack({ view }: { view: TrackerView }) {
  const { linked, canUndo, undoLast } = useBattleEngine(({ linked, canUndo, undoLast }) => ({
    linked,
    canUndo,
    undoLast,
  }))
  return (
    <>
      {!linked && (
        // Keeps its space while hidden, so that the first action doesn't move the page under a second tap.
        <View aria-hidden={!canUndo} style={!canUndo && styles.gone}>
          <LinkButton
            small
            quiet
            roomy
            align="center"
            label={tr('UNDO LAST ACTION')}
            accessibilityLabel={tr('Undo the last action')}
            disabled={!canUndo}
            onPress={undoLast}
          />
        </View>
      )}
      <PendingRequest view={view} />
    </>
  )
}

/** The request that this phone has sent to the other one, until it is answered. */
export function PendingRequest({ view }: { view: TrackerView }) {
  const { outgoingRequest, clearOutgoing } = useBattleEngine((engine) => ({
    outgoingRequest: engine.outgoingRequest,
    clearOutgoing: engine.clearOutgoing,
  }))
  return outgoingRequest ? (
    <View style={styles.row}>
      <Text variant="caption" tone="warning" style={styles.waiting}>
        {tr('Waiting for {oppName} to approve: {title}', {
          oppName: view.opponentName,
          title: tg(outgoingRequest.title),
        })}
      </Text>
      <LinkButton small label={tr('CANCEL')} onPress={clearOutgoing} />
    </View>
  ) : null
}

const styles = themedSheet(() => ({
  panel: { gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  end: { flexShrink: 1, marginLeft: 'auto' },
  waiting: { flex: 1 },
  gone: { opacity: 0 },
  theirMove: { flexGrow: 1, flexShrink: 1, opacity: 0.85 },
}))
