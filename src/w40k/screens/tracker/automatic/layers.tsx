import { type ComponentType, useEffect, useMemo, useSyncExternalStore } from 'react'
import { BuiltAheadContext } from '@/ui/Modal'
import { Overlay } from '@/ui/Overlay'
import type { TrackerView } from '../view'
import { ArmyChoiceSheet } from './choices/ArmyChoiceSheet'
import { CardChoiceSheet } from './choices/CardChoiceSheet'
import { RemindersSheet } from './choices/RemindersSheet'
import type { SheetOf, TrackerSheet } from './flow/sheets'
import { useFlow, useFlowActions, usePressedSheet } from './flow/TrackerFlow'
import { MissedStratagemSheet } from './references/MissedStratagemSheet'
import { CardScoreSheet } from './scores/CardScoreSheet'
import {
  DrawnSheet,
  DrawSheet,
  FixedPickSheet,
  NewOrdersSheet,
  SwapSheet,
  WhenDrawnSheet,
} from './scores/CardSheets'
import { PrimaryScoreSheet } from './scores/PrimaryScoreSheet'
import { LinkSheet } from './turn/LinkSheet'

export interface LayerProps<Kind extends TrackerSheet['kind']> {
  sheet: SheetOf<Kind>
  view: TrackerView
  onClose: () => void
}

type Layers = { [Kind in TrackerSheet['kind']]: ComponentType<LayerProps<Kind>> }

/** Who draws which sheet. */
const LAYERS: Layers = {
  primary: PrimaryScoreSheet,
  card: CardScoreSheet,
  fixedPick: FixedPickSheet,
  draw: DrawSheet,
  newOrders: NewOrdersSheet,
  drawn: DrawnSheet,
  whenDrawn: WhenDrawnSheet,
  swap: SwapSheet,
  missedStratagem: MissedStratagemSheet,
  cardChoice: CardChoiceSheet,
  armyChoice: ArmyChoiceSheet,
  reminders: RemindersSheet,
  link: LinkSheet,
}

/** The sheet that lies over the tracker. Of the closed ones, only that under the finger is built. */
export function OpenSheet({ view }: { view: TrackerView }) {
  const open = useFlow((flow) => flow.sheet)
  const { close } = useFlowActions()
  const pressed = usePressedSheet()
  const { item, isOpen = false, isAhead = false, turn } = useSyncExternalStore(pressed.listen, pressed.get)
  // A sheet that came up by itself stays as it is when the time of a merely touched one is over.
  useEffect(() => {
    if (isOpen !== (open !== null)) pressed.close()
  }, [open, isOpen, pressed])

  const sheet = open ?? (isAhead ? item : undefined)
  // The same one as it opens: what has been built isn't drawn anew.
  const layer = useMemo(() => {
    if (!sheet) return null
    const Layer = LAYERS[sheet.kind] as ComponentType<LayerProps<TrackerSheet['kind']>>
    return <Layer key={[turn, ...Object.values(sheet)].join()} sheet={sheet} view={view} onClose={close} />
  }, [sheet, turn, view, close])
  return (
    <BuiltAheadContext key={turn} value={isAhead ? pressed.id : undefined}>
      <Overlay visible={open !== null} onRequestClose={close}>
        {layer}
      </Overlay>
    </BuiltAheadContext>
  )
}
