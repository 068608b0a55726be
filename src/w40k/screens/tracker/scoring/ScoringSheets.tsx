import { DrawnAhead } from '@/platform/DrawnAhead'
import { AccentScope } from '@/theme/ThemeProvider'
import { Overlay } from '@/ui/Overlay'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { canDrawRandom, handFullAfterAdd } from '@/w40k/battle/rules/cards/secondaryHand'
import { roundSecondaries } from '@/w40k/battle/rules/cards/secondaryRounds'
import { useView } from '../view'
import { AddCardSheet } from './AddCardSheet'
import { CardSheet, FreePointsSheet } from './CardSheet'
import { type ScoringSheet, useOpenSheet, useSheet } from './openSheet'
import { PrimarySheet } from './PrimarySheet'
import { useRandomDraw } from './useRandomDraw'
import { useSideCards } from './useSideCards'

const FIRST_SHEET: ScoringSheet = { kind: 'primary', side: 'me' }

/** The sheet that lies over the manual tracker, in the colours of its side. */
export function ScoringSheets() {
  const { sides } = useView()
  const sheet = useSheet()
  const openSheet = useOpenSheet()
  const close = () => openSheet(undefined)
  const content = useContent(sheet ?? FIRST_SHEET, close)
  const { accent, bright } = sides[sheet?.side ?? FIRST_SHEET.side]
  const drawn = (
    <AccentScope accent={accent} bright={bright}>
      {content}
    </AccentScope>
  )
  return (
    <>
      <Overlay visible={Boolean(sheet && content)} onRequestClose={close}>
        {drawn}
      </Overlay>
      <DrawnAhead>
        <Overlay visible>{drawn}</Overlay>
      </DrawnAhead>
    </>
  )
}

/** Nothing for a card that has gone. */
function useContent(sheet: ScoringSheet, close: () => void) {
  const { side } = sheet
  const view = useView()
  const openSheet = useOpenSheet()
  const battle = useSideCards(side)
  const drawRandom = useRandomDraw(side, view)
  const { recordDraw, addOpponentSecondary } = useBattleEngine((engine) => ({
    recordDraw: engine.recordDraw,
    addOpponentSecondary: engine.addOpponentSecondary,
  }))
  const common = { side, view, onClose: close }

  const add = (name: string, drawnIn: number) => {
    const isLast = handFullAfterAdd(battle, side, drawnIn)
    if (secondaryModeFor(battle, side) === 'tactical') recordDraw(name, side, drawnIn)
    else addOpponentSecondary(name)
    if (isLast) close()
  }
  switch (sheet.kind) {
    case 'primary':
      return <PrimarySheet side={side} round={view.viewed} owner={view.sides[side].name} onClose={close} />
    case 'freePoints':
      return <FreePointsSheet {...common} />
    case 'addCard': {
      const { drawnIn } = sheet
      const random = drawnIn === view.round && canDrawRandom(battle, side) ? drawRandom : undefined
      return (
        <AddCardSheet {...common} drawnIn={drawnIn} onAdd={(name) => add(name, drawnIn)} onRandom={random} />
      )
    }
    case 'card': {
      const row = roundSecondaries(battle, view.viewed, side).find(({ id }) => id === sheet.id)
      const drawAnother = () => openSheet({ kind: 'addCard', side, drawnIn: view.round })
      return row && <CardSheet {...common} row={row} onNewOrders={drawAnother} />
    }
  }
}
