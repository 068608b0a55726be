/*
 * Draws the tracker's one sheet layer from the flow's state. An open sheet takes precedence;
 * otherwise a sheet prepared ahead is rendered hidden, so that opening it mostly means switching
 * `Activity` to visible. The sheet's `kind` picks its component from a table, and closing goes
 * back through the flow's `close` action.
 */
import { Activity, type ComponentType, useMemo } from 'react'
import { Overlay } from '@/ui/Overlay'
import type { TrackerView } from '../view'
import { ArmyChoiceSheet } from './choices/ArmyChoiceSheet'
import { CardChoiceSheet } from './choices/CardChoiceSheet'
import { RemindersSheet } from './choices/RemindersSheet'
import type { TrackerSheet, TrackerSheetOf } from './flow/sheets'
import { useFlowActions, useTrackerFlow } from './flow/TrackerFlow'
import { MissedStratagemSheet } from './references/MissedStratagemSheet'
import { CardScoreSheet } from './scores/CardScoreSheet'
import {
  FixedPickSheet,
  NewOrdersCardSheet,
  NewOrdersSheet,
  RecordDrawnCardsSheet,
  SwapSheet,
  WhenDrawnSheet,
} from './scores/CardSheets'
import { PrimaryScoreSheet } from './scores/PrimaryScoreSheet'
import { LinkSheet } from './turn/LinkSheet'

export interface TrackerSheetProps<Kind extends TrackerSheet['kind']> {
  sheet: TrackerSheetOf<Kind>
  view: TrackerView
  onClose: () => void
}

/**
 * Mapping over the kinds makes a missing entry, or a component that takes another kind's props, a
 * type error.
 */
type Layers = { [Kind in TrackerSheet['kind']]: ComponentType<TrackerSheetProps<Kind>> }

/** The component for each kind of sheet. */
const LAYERS: Layers = {
  primary: PrimaryScoreSheet,
  card: CardScoreSheet,
  fixedPick: FixedPickSheet,
  draw: RecordDrawnCardsSheet,
  newOrders: NewOrdersSheet,
  drawn: NewOrdersCardSheet,
  whenDrawn: WhenDrawnSheet,
  swap: SwapSheet,
  missedStratagem: MissedStratagemSheet,
  cardChoice: CardChoiceSheet,
  armyChoice: ArmyChoiceSheet,
  reminders: RemindersSheet,
  link: LinkSheet,
}

/** The sheet that is open over the tracker, or the one being rendered in advance, out of sight. */
export function CurrentTrackerSheet({ view }: { view: TrackerView }) {
  const { sheet, ahead, aheadKey } = useTrackerFlow(({ sheet, ahead, aheadKey }) => ({
    sheet,
    ahead,
    aheadKey,
  }))
  const { close } = useFlowActions()
  const drawn = sheet ?? ahead
  // Memoised, so that a sheet that was rendered in advance opens without rendering again.
  const layer = useMemo(() => {
    // The cast is needed because TypeScript can't tie `drawn.kind` to the matching props; `Layers`
    // has already checked the pairs. The key joins the sheet's values, so `{ kind: 'link' }` gives
    // `link`, and a different text mounts the sheet afresh.
    const Layer = drawn && (LAYERS[drawn.kind] as ComponentType<TrackerSheetProps<TrackerSheet['kind']>>)
    return (
      <Overlay visible={drawn !== null} onRequestClose={close}>
        {Layer && <Layer key={Object.values(drawn).join()} sheet={drawn} view={view} onClose={close} />}
      </Overlay>
    )
  }, [drawn, view, close])
  // With nothing open or ahead, both sides are null and the mode is visible, but the overlay
  // itself is not. A new `aheadKey` discards the whole subtree.
  return (
    <Activity key={aheadKey} mode={drawn === sheet ? 'visible' : 'hidden'}>
      {layer}
    </Activity>
  )
}
