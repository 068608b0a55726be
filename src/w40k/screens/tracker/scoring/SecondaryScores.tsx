/*
 * Lists a side's secondary cards in the viewed round, together with points scored without a card,
 * and offers the buttons to add more. Rows, total and permissions are derived from the same
 * `battle` on each render, so they can't contradict each other. Scoring and adding go through the
 * shared sheet controller, while undoing a discard and drawing at random act directly. Folding the
 * list leaves the heading and a line of card names.
 */
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { usePanelCollapsed } from '@/battle/usePanelCollapsed'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon, type IconName } from '@/ui/Icon'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattleSession } from '@/w40k/battle/records'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { FREE_SECONDARY, freePointsIn, secondaryTotal } from '@/w40k/battle/rules/cards/secondaryEvents'
import { canDrawRandom, handCanAdd } from '@/w40k/battle/rules/cards/secondaryHand'
import { roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import { hasMissionCards, missionLimits } from '@/w40k/battle/rules/formats/gameTypes'
import type { SideScoringProps } from '../view'
import { CardRow } from './CardRow'
import { ScoreRow } from './ScoreRow'
import { useScoringSheets } from './ScoringSheetsProvider'
import { useBattleWithOnlyCardsOf } from './useBattleWithOnlyCardsOf'
import { useRandomDraw } from './useRandomDraw'

/** The secondary missions of a side in the round. */
export function SecondaryScores({ side, view, editable }: SideScoringProps) {
  // `round` is the one on screen and may be earlier than the battle's current one. In a past
  // round, undoing a discard and drawing at random are switched off, while scoring and adding
  // remain possible.
  const { viewed: round, isPast } = view
  // The key is the same for both sides' lists.
  const [folded, toggle] = usePanelCollapsed('secondary')
  const sheets = useScoringSheets()
  // `undiscard` finds the card by name and side, whereas the card sheet is opened by row id. It is
  // offered only for an undoable row of the current round that may be edited here.
  const { linked, undiscard } = useBattleEngine((engine) => ({
    linked: engine.linked,
    undiscard: engine.undiscardSecondary,
  }))
  const battle = useBattleWithOnlyCardsOf(side)
  const rows = roundSecondaries(battle, round, side)
  // Decides between two entries to the same sheet: above 0 the points get a row of their own, at 0
  // there is a button instead. They also suppress the "No Secondary Mission" text, but don't
  // appear in the folded line.
  const freePoints = freePointsIn(battle, side, round)
  // The manual tracker lets players add cards to earlier rounds too, so `pastRound` is always false.
  const canAdd = handCanAdd(battle, side, { pastRound: false, owns: editable, linked })
  // The button for this needs three things: room for another card, a round that isn't past, and a
  // deck that allows a random draw.
  const drawRandom = useRandomDraw(side, view)
  // Shared by the row and the button for points without a card, which are never shown together.
  const toFreePoints = sheets.way({ kind: 'freePoints', side })
  return (
    <View style={styles.part}>
      <Head side={side} battle={battle} folded={folded} onToggle={toggle} />
      {folded ? (
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {rows.map(({ name }) => tg(name)).join(', ') || tr('no cards')}
        </Text>
      ) : (
        <>
          {!rows.length && !freePoints && (
            <Text variant="caption" tone="muted">
              {canAdd
                ? tr('No Secondary Mission in play. Add the cards you drew.')
                : tr('No Secondary Mission in play.')}
            </Text>
          )}
          {rows.map((row) => (
            <CardRow
              key={row.id}
              battle={battle}
              side={side}
              round={round}
              row={row}
              way={editable ? sheets.way({ kind: 'card', side, id: row.id }) : undefined}
              onUndo={editable && !isPast && row.undoable ? () => undiscard(row.name, side) : undefined}
            />
          ))}
          {freePoints > 0 && (
            <ScoreRow
              name={tr(FREE_SECONDARY)}
              sub={tr('No card')}
              vp={freePoints}
              way={editable ? toFreePoints : undefined}
            />
          )}
          {editable && (
            <View style={styles.buttons}>
              {canAdd && (
                <SmallButton
                  icon="plus"
                  title={tr('Add Secondary')}
                  {...sheets.way({ kind: 'addCard', side, drawnIn: round })}
                />
              )}
              {canAdd && !isPast && canDrawRandom(battle, side) && (
                <SmallButton icon="spark" title={tr('Draw Random')} onPress={drawRandom} />
              )}
              {!freePoints && (
                <SmallButton icon="plus" title={tr('Points Without a Card')} {...toFreePoints} />
              )}
            </View>
          )}
        </>
      )}
    </View>
  )
}

interface HeadProps {
  side: Side
  /**
   * The same object that the rows are built from, so that heading and list are in step.
   */
  battle: BattleSession
  folded: boolean
  onToggle: () => void
}

/**
 * The whole heading is the switch for folding. It gets no round, because its total covers the
 * battle: with 8 points in round 1 and 5 in round 2 it shows 13, whichever round is viewed.
 */
function Head({ side, battle, folded, onToggle }: HeadProps) {
  // The tag appears only in a battle with mission cards, and any mode but `fixed` is labelled
  // "Tactical".
  const mode = secondaryModeFor(battle, side)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Secondary Missions')}
      accessibilityState={{ expanded: !folded }}
      hitSlop={8}
      onPress={onToggle}
      style={styles.head}
    >
      <Text variant="label" tone="muted">
        {tr('Secondary Missions')}
      </Text>
      {hasMissionCards(battle) && (
        <Tag small accent label={mode === 'fixed' ? tr('Fixed') : tr('Tactical')} />
      )}
      <Text variant="caption" tone="muted" style={styles.total}>
        {`${secondaryTotal(battle, side)} / ${missionLimits(battle).secondary}`}
      </Text>
      <Icon name={folded ? 'chevron-right' : 'chevron-down'} size={14} color={Palette.textMuted} />
    </Pressable>
  )
}

/**
 * Extends the press handlers so that a `way` from the sheet controller can be spread in whole, or
 * a single `onPress` given.
 */
interface SmallButtonProps extends PressHandlers {
  icon: IconName
  title: string
}

/**
 * `way` gathers whatever is left after the icon and title, which is how the handlers reach the
 * button without being named here.
 */
function SmallButton({ icon, title, ...way }: SmallButtonProps) {
  // The icon takes its colour as a prop, so the accent has to be read here.
  const { accent } = useFactionTheme().faction
  return (
    <AccentButton
      variant="outline"
      size="sm"
      title={title}
      left={<Icon name={icon} size={13} color={accent} />}
      {...way}
    />
  )
}

const styles = themedSheet(() => ({
  part: { gap: Spacing.one },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  total: { flex: 1, textAlign: 'right' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.three, marginTop: Spacing.two },
}))
