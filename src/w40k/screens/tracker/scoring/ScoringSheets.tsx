/*
 * Shows whichever scoring sheet the shared controller has open. `Layer` decides whether it is
 * visible, and `Content` picks the form that matches its kind. A sheet is described only by its
 * kind, its side and a card id or round; everything else is read from the current battle, so an
 * open card sheet follows changes to its card. Both components look that card up: one to hide the
 * sheet when the card is gone, the other to keep something to draw meanwhile.
 */
import { memo, useRef } from 'react'
import { AccentScope } from '@/theme/ThemeProvider'
import { Overlay } from '@/ui/Overlay'
import { SheetHost } from '@/ui/sheetController'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { canDrawRandom, handFullAfterAdd } from '@/w40k/battle/rules/cards/secondaryHand'
import { roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import { useTrackerViewContext } from '../view'
import { AddCardSheet } from './AddCardSheet'
import { CardSheet, PointsWithoutCardSheet } from './CardSheet'
import { PrimarySheet } from './PrimarySheet'
import { type ScoringSheet, useScoringSheets } from './ScoringSheetsProvider'
import { useBattleWithOnlyCardsOf } from './useBattleWithOnlyCardsOf'
import { useRandomDraw } from './useRandomDraw'

/** The sheet that is open over the manual tracker. */
export const ScoringSheets = () => (
  <SheetHost of={useScoringSheets()}>{(sheet, isOpen) => <Layer sheet={sheet} isOpen={isOpen} />}</SheetHost>
)

function Layer({ sheet, isOpen }: { sheet: ScoringSheet; isOpen: boolean }) {
  const { close } = useScoringSheets()
  // Only a card can vanish under its open sheet, for example when it is put back in the deck. The
  // overlay then hides without anyone calling `close`; the other kinds don't depend on a row.
  const isThere = useRow(sheet) !== undefined || sheet.kind !== 'card'
  return (
    <Overlay visible={isOpen && isThere} onRequestClose={close}>
      <Content sheet={sheet} />
    </Overlay>
  )
}

/** The card that a sheet is about; undefined once it has been removed. */
function useRow(sheet: ScoringSheet) {
  // The id is searched for among the rows of the viewed round only.
  const { viewed } = useTrackerViewContext()
  const battle = useBattleWithOnlyCardsOf(sheet.side)
  return sheet.kind === 'card'
    ? roundSecondaries(battle, viewed, sheet.side).find(({ id }) => id === sheet.id)
    : undefined
}

/** Content of the sheet, in the colours of its side. Memoised, so that it doesn't re-render as the sheet opens. */
const Content = memo(function Content({ sheet }: { sheet: ScoringSheet }) {
  const { side } = sheet
  const view = useTrackerViewContext()
  const sheets = useScoringSheets()
  const battle = useBattleWithOnlyCardsOf(side)
  const drawRandom = useRandomDraw(side, view)
  const { recordDraw, addOpponentSecondary } = useBattleEngine((engine) => ({
    recordDraw: engine.recordDraw,
    addOpponentSecondary: engine.addOpponentSecondary,
  }))
  // If the card is removed, keep showing it while the sheet closes.
  const present = useRow(sheet)
  // Starts with the row of the first render and is replaced only by a row that exists, so after a
  // removal it holds the last known one. It is empty only if the card was already gone at the
  // first render, and then nothing is drawn.
  const row = useRef(present)
  if (present) row.current = present
  const common = { side, view, onClose: sheets.close }

  // Adds a chosen card and leaves the sheet open for the next one, until the hand is full.
  const add = (name: string, drawnIn: number) => {
    // `battle` comes from the current render and doesn't contain the new card yet, so the question
    // has to be about the hand after the add.
    const isLast = handFullAfterAdd(battle, side, drawnIn)
    if (secondaryModeFor(battle, side) === 'tactical') recordDraw(name, side, drawnIn)
    else addOpponentSecondary(name)
    if (isLast) sheets.close()
  }
  // Called as a function, not rendered as a component: a component defined in here would be a new
  // type on each render, and React would remount the sheet and lose its state.
  const content = () => {
    switch (sheet.kind) {
      case 'primary':
        return (
          <PrimarySheet
            side={side}
            round={view.viewed}
            owner={view.sides[side].name}
            onClose={sheets.close}
          />
        )
      case 'freePoints':
        return <PointsWithoutCardSheet {...common} />
      case 'addCard': {
        const { drawnIn } = sheet
        // Random draws are for the current round only. If the battle is in round 3 and a card is
        // added to round 2, the sheet gets no random option.
        const random = drawnIn === view.round && canDrawRandom(battle, side) ? drawRandom : undefined
        return (
          <AddCardSheet
            {...common}
            drawnIn={drawnIn}
            onAdd={(name) => add(name, drawnIn)}
            onRandom={random}
          />
        )
      }
      case 'card': {
        // After New Orders the replacement is chosen on the add sheet. It counts as drawn in the
        // battle's current round, even if an earlier one is being viewed.
        const another = sheets.way({ kind: 'addCard', side, drawnIn: view.round })
        return row.current && <CardSheet {...common} row={row.current} onNewOrders={another.onPress} />
      }
    }
  }
  const { accent, bright } = view.sides[side]
  return (
    <AccentScope accent={accent} bright={bright}>
      {content()}
    </AccentScope>
  )
})
