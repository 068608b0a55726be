import { useState } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { AccentScope } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattleSession } from '@/w40k/battle/records'
import { deckOf, heldBy, secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { drawsPhysicalCards, FIXED_HAND_SIZE } from '@/w40k/battle/rules/cards/secondaryHand'
import { roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import { hasMissionCards } from '@/w40k/battle/rules/formats/gameTypes'
import { sideHeading } from '@/w40k/battle/rules/formats/teams'
import type { RoundIndependentSectionProps } from '../../roundIndependentSection'
import { PointsWithoutCardRow } from '../../scoring/PointsWithoutCardRow'
import { useBattleWithOnlyCardsOf } from '../../scoring/useBattleWithOnlyCardsOf'
import { type TrackerView, useTrackerViewContext } from '../../view'
import { useWayToTrackerSheet } from '../flow/TrackerFlow'
import { CardRow } from './CardRow'

/** Both sides' secondary cards in the viewed round. */
export function SecondarySection({ hold }: RoundIndependentSectionProps) {
  const [folded, toggle] = usePanelCollapsed('secondary')
  /** The one card whose text is expanded. */
  const [openCard, setOpenCard] = useState<string>()
  const part = (side: Side) => (
    <SideCards
      side={side}
      openCard={openCard}
      onToggle={(card) => setOpenCard(card === openCard ? undefined : card)}
    />
  )
  return (
    <Panel
      title={tr('Secondary Missions')}
      hold={hold}
      collapsible
      collapsed={folded}
      onCollapsedChange={toggle}
      collapsedSummary={<Summary />}
    >
      <View style={styles.sides}>
        {part('me')}
        <View style={styles.line} />
        {part('opponent')}
      </View>
    </Panel>
  )
}

function Summary() {
  const { sides, viewed } = useTrackerViewContext()
  const [mine, theirs] = [useBattleWithOnlyCardsOf('me'), useBattleWithOnlyCardsOf('opponent')]
  const cards = (battle: BattleSession, side: Side) =>
    roundSecondaries(battle, viewed, side)
      .map(({ name }) => tg(name))
      .join(', ') || tr('no cards')
  return (
    <Text variant="caption" tone="muted">
      {[
        joinWithColon(tr('You'), cards(mine, 'me')),
        joinWithColon(sides.opponent.name, cards(theirs, 'opponent')),
      ].join(' · ')}
    </Text>
  )
}

interface SideCardsProps {
  side: Side
  openCard: string | undefined
  onToggle: (card: string) => void
}

function SideCards({ side, openCard, onToggle }: SideCardsProps) {
  const view = useTrackerViewContext()
  const { sides, viewed, isPast } = view
  const { name, accent, bright } = sides[side]
  const wayTo = useWayToTrackerSheet()
  const linked = useBattleEngine((engine) => engine.linked)
  const battle = useBattleWithOnlyCardsOf(side)
  const rows = roundSecondaries(battle, viewed, side)
  const isTactical = secondaryModeFor(battle, side) === 'tactical'
  const readOnly = linked && side === 'opponent'
  const hasCards = hasMissionCards(battle)
  const canRecordFixed = hasCards && !linked && side === 'opponent' && !isTactical
  return (
    <AccentScope accent={accent} bright={bright}>
      <View style={styles.side} testID={`cards-${side}`}>
        <View style={styles.head}>
          <Text variant="label" tone="accent" style={styles.name}>
            {sideHeading(name, side === 'me' ? tr('YOU') : tr('OPPONENT'))}
          </Text>
          {isTactical && !isPast && !readOnly && (
            <Text variant="label" tone="muted">
              {tr('DECK {deckLen}', { deckLen: deckOf(battle, side).length })}
            </Text>
          )}
        </View>
        {!hasCards && <PointsWithoutCardRow side={side} view={view} editable={!readOnly} />}
        {hasCards && !rows.length && (
          <Text variant="caption" tone="muted">
            {noCards(battle, side, view, linked)}
          </Text>
        )}
        {rows.map((row) => (
          <CardRow
            key={row.id}
            side={side}
            view={view}
            row={row}
            readOnly={readOnly}
            open={openCard === `${side}|${row.id}`}
            onToggle={() => onToggle(`${side}|${row.id}`)}
          />
        ))}
        {canRecordFixed && !isPast && heldBy(battle, side).length < FIXED_HAND_SIZE && (
          <LinkButton small label={tr('+ ADD SECONDARY')} {...wayTo({ kind: 'fixedPick' })} />
        )}
        {drawsPhysicalCards(battle, side) && !readOnly && (
          <LinkButton
            small
            label={
              isPast
                ? tr('+ ADD A CARD DRAWN IN ROUND {viewedRound}', { viewedRound: viewed })
                : tr('+ CHOOSE DRAWN SECONDARIES')
            }
            {...wayTo({ kind: 'draw', side, ...(isPast && { earlierRound: viewed }) })}
          />
        )}
      </View>
    </AccentScope>
  )
}

function noCards(battle: BattleSession, side: Side, view: TrackerView, linked: boolean): string {
  const oppName = view.opponentName
  if (secondaryModeFor(battle, side) === 'tactical') {
    if (view.isPast) return tr('No secondaries were active this round.')
    if (drawsPhysicalCards(battle, side))
      return linked && side === 'opponent'
        ? tr('No Secondary Mission in play.')
        : tr('Draw your physical cards, then choose those Secondary Missions here.')
    return side === 'me'
      ? tr('Cards are drawn automatically at the start of your turn.')
      : tr('Cards are drawn automatically at the start of {oppName}’s turn.', { oppName })
  }
  if (side === 'me') return tr('No secondaries selected.')
  return linked
    ? tr('Waiting for {oppName}’s fixed secondaries to sync…', { oppName })
    : tr('Record {oppName}’s fixed secondaries to score them here.', { oppName })
}

const styles = themedSheet(() => ({
  sides: { gap: Spacing.three },
  line: { height: 1, backgroundColor: Palette.line },
  side: { gap: Spacing.two },
  head: { flexDirection: 'row', gap: Spacing.two },
  name: { flex: 1 },
}))
