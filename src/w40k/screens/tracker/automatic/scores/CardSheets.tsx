import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { actingSide } from '@/w40k/battle/engine/battle'
import type { CardSwapOptions } from '@/w40k/battle/engine/discards'
import { secondaryInfo } from '@/w40k/battle/rules/cards/secondaryCards'
import {
  canDrawRandom,
  drawsPhysicalCards,
  handAddList,
  handFullAfterAdd,
} from '@/w40k/battle/rules/cards/secondaryHand'
import { SecondaryScoring } from '../../../missions/SecondaryScoring'
import { CardList } from '../../scoring/CardList'
import { useBattleSession } from '../../useSession'
import { useFlowActions } from '../flow/TrackerFlow'
import type { TrackerSheetProps } from '../trackerSheets'
import { newOrdersCards } from './newOrders'
import { opponentNamePrefix, SheetInSideColours } from './SheetInSideColours'

// The sheets on which cards are drawn, swapped and replaced.

/** Records one of the two Fixed secondary missions that the opponent has chosen for the battle. */
export function FixedPickSheet({ view, onClose }: TrackerSheetProps<'fixedPick'>) {
  const add = useBattleEngine((engine) => engine.addOpponentSecondary)
  const battle = useBattleSession((session) => session)
  return (
    <SheetInSideColours
      side="opponent"
      view={view}
      eyebrow={tr('{toUpperCase} · FIXED SECONDARY', { toUpperCase: view.opponentName.toUpperCase() })}
      title={tr('Choose A Fixed Secondary')}
      caption={tr('Pick one of {oppName}’s two fixed secondaries.', { oppName: view.opponentName })}
      leave={tr('CANCEL')}
      closesBeside
      onClose={onClose}
    >
      <CardList
        cards={handAddList(battle, 'opponent')}
        onPick={(name) => {
          add(name)
          onClose()
        }}
      />
    </SheetInSideColours>
  )
}

/** Asks for the cards that a side drew at the table, now or in an earlier round. */
export function RecordDrawnCardsSheet({ sheet, view, onClose }: TrackerSheetProps<'draw'>) {
  const { side, earlierRound } = sheet
  const { accent } = view.sides[side]
  const { recordDraw, drawRandomSecondary } = useBattleEngine((engine) => ({
    recordDraw: engine.recordDraw,
    drawRandomSecondary: engine.drawRandomSecondary,
  }))
  const battle = useBattleSession((session) => session)
  const round = earlierRound ?? battle.round
  const drawn = battle.secondaryEvents.filter((card) => card.side === side && card.roundDrawn === round)
  const v = opponentNamePrefix(side, view)
  const closeWhenFull = (isDrawn: boolean) => isDrawn && handFullAfterAdd(battle, side, round) && onClose()
  return (
    <SheetInSideColours
      side={side}
      view={view}
      eyebrow={
        earlierRound
          ? tr('{v}MANUAL DRAW · ROUND {recordDrawRound}', { v, recordDrawRound: earlierRound })
          : tr('{v}MANUAL DRAW', { v })
      }
      title={tr('Choose Drawn Secondaries')}
      caption={
        earlierRound
          ? tr(
              'Tap each Secondary Mission drawn in Round {recordDrawRound}. It stays in hand until it is scored or discarded.',
              { recordDrawRound: earlierRound },
            )
          : tr('Tap each Secondary Mission you physically drew. The app tracks and scores them from here.')
      }
      leave={tr('DONE')}
      onClose={onClose}
      action={
        !earlierRound &&
        canDrawRandom(battle, side) && (
          <AccentButton
            variant="outline"
            size="sm"
            title={tr('Draw Random')}
            left={<Icon name="spark" size={13} color={accent} />}
            onPress={() => closeWhenFull(drawRandomSecondary(side) !== null)}
          />
        )
      }
    >
      <CardList
        cards={handAddList(battle, side, round)}
        onPick={(name) => {
          recordDraw(name, side, round)
          closeWhenFull(true)
        }}
      />
      {!earlierRound && drawn.length > 0 && (
        <Text variant="caption" tone="secondary">
          {tr('Drawn this round: {cards}', { cards: drawn.map(({ name }) => tg(name)).join(', ') })}
        </Text>
      )}
    </SheetInSideColours>
  )
}

/** Asks which card the Stratagem New Orders replaces. */
export function NewOrdersSheet({ view, onClose }: TrackerSheetProps<'newOrders'>) {
  const { open } = useFlowActions()
  const newOrders = useBattleEngine((engine) => engine.newOrders)
  const battle = useBattleSession((session) => session)
  const side = actingSide(battle)
  const byHand = drawsPhysicalCards(battle, side)
  return (
    <SheetInSideColours
      side={side}
      view={view}
      eyebrow={tr('STRATAGEM · 1 CP · ONCE PER BATTLE')}
      title={tr('New Orders')}
      caption={tr('Discard one active Secondary Mission and draw a new one.{v}', {
        v: byHand ? tr(' Then choose the card you physically drew.') : '',
      })}
      leave={tr('CANCEL')}
      closesBeside
      onClose={onClose}
    >
      <CardList
        cards={newOrdersCards(battle)}
        onPick={(name) => {
          newOrders(name, side)
          if (byHand) open({ kind: 'draw', side })
          else onClose()
        }}
      />
    </SheetInSideColours>
  )
}

/** Shows the card drawn with New Orders. */
export const NewOrdersCardSheet = ({ sheet: { side, name }, view, onClose }: TrackerSheetProps<'drawn'>) => (
  <SheetInSideColours
    side={side}
    view={view}
    eyebrow={opponentNamePrefix(side, view) + tr('CARD DRAWN')}
    title={tg(name)}
    closesBeside
    onClose={onClose}
    action={<AccentButton title={tr('OK')} onPress={onClose} />}
  >
    <SecondaryScoring name={name} mode="tactical" />
  </SheetInSideColours>
)

/** Offers the free swap that some cards allow when they are drawn. Dismissing the sheet keeps the card. */
export function WhenDrawnSheet({ sheet, view, onClose }: TrackerSheetProps<'whenDrawn'>) {
  const { side, name } = sheet
  const swap = useFreeSwap(name, side)
  const bars = useBattleEngine((engine) => engine.swapBarsFor(name, side))
  const card = secondaryInfo(name)
  const keeps = Boolean(bars?.length)
  return (
    <SheetInSideColours
      side={side}
      view={view}
      eyebrow={tr('{v}WHEN DRAWN', { v: opponentNamePrefix(side, view) })}
      title={tg(name)}
      leave={keeps ? undefined : tr('KEEP CARD')}
      onClose={onClose}
      action={
        <>
          <AccentButton variant={keeps ? 'ghost' : 'solid'} title={tr('Swap card')} onPress={swap} />
          {keeps && <AccentButton title={tr('KEEP CARD')} onPress={onClose} />}
        </>
      }
    >
      <SheetScrollView contentContainerStyle={styles.ways}>
        {card?.swap?.condition && <Text>{tg(card.swap.condition)}</Text>}
        {card?.whenDrawn && <Text tone="muted">{tg(card.whenDrawn)}</Text>}
        {bars && (
          <Text tone="accent">
            {keeps
              ? tr('The enemy’s list has: {units}', { units: [...new Set(bars)].map(tg).join(', ') })
              : tr('The enemy’s list has none.')}
          </Text>
        )}
      </SheetScrollView>
    </SheetInSideColours>
  )
}

/** Swaps a card for free. If cards are drawn at the table, it then asks for the new one. */
export function useFreeSwap(name: string, side: Side): () => void {
  const { open, change } = useFlowActions()
  const swapSecondary = useBattleEngine((engine) => engine.swapSecondary)
  const byHand = useBattleSession((session) => drawsPhysicalCards(session, side))
  return () => {
    swapSecondary(name, side)
    if (byHand) open({ kind: 'draw', side })
    // Not `close`, which would decline the swap and keep the card.
    else change(() => ({ sheet: null }))
  }
}

/** Puts a card back into the deck, with or without a replacement. */
export function SwapSheet({ sheet, view, onClose }: TrackerSheetProps<'swap'>) {
  const { side, name, choosing = false } = sheet
  const { open } = useFlowActions()
  const swapSecondary = useBattleEngine((engine) => engine.swapSecondary)
  const battle = useBattleSession((session) => session)
  const swap = (options: CardSwapOptions) => {
    swapSecondary(name, side, options)
    onClose()
  }
  const common = {
    side,
    view,
    eyebrow: tr('{v}SWAP SECONDARY', { v: opponentNamePrefix(side, view) }),
    title: tg(name),
    closesBeside: true,
    onClose,
  }
  return choosing ? (
    <SheetInSideColours
      {...common}
      caption={tr('Pick the card that takes its place.')}
      action={
        <AccentButton
          variant="ghost"
          title={tr('BACK')}
          onPress={() => open({ ...sheet, choosing: false })}
        />
      }
    >
      <CardList cards={handAddList(battle, side)} onPick={(card) => swap({ replacement: 'pick', card })} />
    </SheetInSideColours>
  ) : (
    <SheetInSideColours {...common} caption={tr('It goes back in the deck.')} leave={tr('CANCEL')}>
      <View style={styles.ways}>
        <AccentButton title={tr('Draw Another Card')} onPress={() => swap({ replacement: 'random' })} />
        <AccentButton
          variant="outline"
          title={tr('Choose Another Card')}
          onPress={() => open({ ...sheet, choosing: true })}
        />
        <AccentButton
          variant="outline"
          title={tr('Put Back in Deck')}
          onPress={() => swap({ replacement: 'none' })}
        />
      </View>
    </SheetInSideColours>
  )
}

const styles = themedSheet(() => ({ ways: { gap: Spacing.two } }))
