import { useState } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { useTrackerFold } from '@/battle/trackerFold'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { Icon, type IconName } from '@/ui/Icon'
import { Overlay } from '@/ui/Overlay'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattleSession } from '@/w40k/battle/records'
import { hasMissionCards } from '@/w40k/battle/rules/gameTypes'
import { secondaryModeFor } from '@/w40k/battle/rules/secondaryDeck'
import { FREE_SECONDARY, freePointsIn, secondaryTotal } from '@/w40k/battle/rules/secondaryEvents'
import {
  canDrawRandom,
  handCanAdd,
  handFullAfterAdd,
  secondaryCardLines,
} from '@/w40k/battle/rules/secondaryHand'
import { roundSecondaries, type SecondaryRow } from '@/w40k/battle/rules/secondaryRounds'
import { SECONDARY_MAX } from '@/w40k/data/missions'
import type { SideProps, TrackerView } from '../view'
import { AddCardSheet, cardEyebrow } from './AddCardSheet'
import { CardRow } from './CardRow'
import { CardSheet, FreePointsSheet } from './CardSheet'
import { ScoreRow } from './ScoreRow'
import { useSideCards } from './useSideCards'

/** The sheet that is open: for a card by the id of its row. */
type Sheet = { card: string } | { drawnIn: number } | 'free'

/** The secondary missions of a side in the round, with the sheets in which they are entered. */
export function SecondaryScores({ side, view, editable }: SideProps) {
  const { viewed: round, isPast } = view
  const [folded, toggle] = useTrackerFold('secondary')
  const [sheet, setSheet] = useState<Sheet>()
  const { linked, undiscard } = useBattleEngine((engine) => ({
    linked: engine.linked,
    undiscard: engine.undiscardSecondary,
  }))
  const battle = useSideCards(side)
  const rows = roundSecondaries(battle, round, side)
  const freePoints = freePointsIn(battle, side, round)
  // Cards can be added to an earlier round too.
  const canAdd = handCanAdd(battle, side, { pastRound: false, owns: editable, linked })
  const drawRandom = useRandomDraw(side, view, () => setSheet(undefined))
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
              onOpen={editable ? () => setSheet({ card: row.id }) : undefined}
              onUndo={editable && !isPast && row.undoable ? () => undiscard(row.name, side) : undefined}
            />
          ))}
          {freePoints > 0 && (
            <ScoreRow
              name={tr(FREE_SECONDARY)}
              sub={tr('No card')}
              vp={freePoints}
              onOpen={editable ? () => setSheet('free') : undefined}
            />
          )}
          {editable && (
            <View style={styles.buttons}>
              {canAdd && (
                <SmallButton
                  icon="plus"
                  title={tr('Add Secondary')}
                  onPress={() => setSheet({ drawnIn: round })}
                />
              )}
              {canAdd && !isPast && canDrawRandom(battle, side) && (
                <SmallButton icon="spark" title={tr('Draw Random')} onPress={drawRandom} />
              )}
              {!freePoints && (
                <SmallButton
                  icon="plus"
                  title={tr('Points Without a Card')}
                  onPress={() => setSheet('free')}
                />
              )}
            </View>
          )}
        </>
      )}
      <Sheets
        side={side}
        view={view}
        sheet={sheet}
        rows={rows}
        battle={battle}
        onRandom={drawRandom}
        onSheet={setSheet}
      />
    </View>
  )
}

interface HeadProps {
  side: Side
  battle: BattleSession
  folded: boolean
  onToggle: () => void
}

function Head({ side, battle, folded, onToggle }: HeadProps) {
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
        {`${secondaryTotal(battle.secondaryEvents, side)} / ${SECONDARY_MAX}`}
      </Text>
      <Icon name={folded ? 'chevron-right' : 'chevron-down'} size={14} color={Palette.textMuted} />
    </Pressable>
  )
}

interface SheetsProps {
  side: Side
  view: TrackerView
  sheet: Sheet | undefined
  rows: readonly SecondaryRow[]
  battle: BattleSession
  onRandom: () => void
  onSheet: (sheet: Sheet | undefined) => void
}

function Sheets({ side, view, sheet, rows, battle, onRandom, onSheet }: SheetsProps) {
  const { recordDraw, addOpponentSecondary } = useBattleEngine((engine) => ({
    recordDraw: engine.recordDraw,
    addOpponentSecondary: engine.addOpponentSecondary,
  }))
  const close = () => onSheet(undefined)
  const common = { side, view, onClose: close }

  const add = (name: string, drawnIn: number) => {
    const isLast = handFullAfterAdd(battle, side, drawnIn)
    if (secondaryModeFor(battle, side) === 'tactical') recordDraw(name, side, drawnIn)
    else addOpponentSecondary(name)
    if (isLast) close()
  }
  const content = () => {
    if (!sheet) return null
    if (sheet === 'free') return <FreePointsSheet {...common} />
    if ('drawnIn' in sheet) {
      const { drawnIn } = sheet
      const random = drawnIn === view.round && canDrawRandom(battle, side) ? onRandom : undefined
      return (
        <AddCardSheet {...common} drawnIn={drawnIn} onAdd={(name) => add(name, drawnIn)} onRandom={random} />
      )
    }
    const row = rows.find(({ id }) => id === sheet.card)
    return row && <CardSheet {...common} row={row} onNewOrders={() => onSheet({ drawnIn: view.round })} />
  }
  const shown = content()
  return (
    <Overlay visible={Boolean(shown)} onRequestClose={close}>
      {shown}
    </Overlay>
  )
}

/** Draws a card and shows what it says. */
function useRandomDraw(side: Side, view: TrackerView, onDrawn: () => void) {
  const draw = useBattleEngine((engine) => engine.drawRandomSecondary)
  return () => {
    const name = draw(side)
    if (name === null) return
    onDrawn()
    confirm({
      eyebrow: cardEyebrow(side, view, tr('CARD DRAWN')),
      title: tg(name),
      message: secondaryCardLines(name, 'tactical').join('\n'),
      buttons: [{ text: tr('OK'), style: 'cancel' }],
    })
  }
}

interface SmallButtonProps {
  icon: IconName
  title: string
  onPress: () => void
}

function SmallButton({ icon, title, onPress }: SmallButtonProps) {
  const { accent } = useFactionTheme().faction
  return (
    <AccentButton
      variant="outline"
      size="sm"
      title={title}
      left={<Icon name={icon} size={13} color={accent} />}
      onPress={onPress}
    />
  )
}

const styles = themedSheet(() => ({
  part: { gap: Spacing.one },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  total: { flex: 1, textAlign: 'right' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.three, marginTop: Spacing.two },
}))
