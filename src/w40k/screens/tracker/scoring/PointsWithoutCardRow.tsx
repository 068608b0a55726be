/*
 * Shows the points that a side has scored without a card in the viewed round, and opens a sheet
 * from that row to change them. The row and the sheet host share a controller that belongs to this
 * component, apart from the one in `ScoringSheetsProvider`. When `editable` is false, the row gets
 * no `way` and so becomes plain text.
 */
import { tr } from '@/i18n/tr'
import { Overlay } from '@/ui/Overlay'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { FREE_SECONDARY, freePointsIn } from '@/w40k/battle/rules/cards/secondaryEvents'
import { useBattleSession } from '../useSession'
import type { SideScoringProps } from '../view'
import { PointsWithoutCardSheet } from './CardSheet'
import { ScoreRow } from './ScoreRow'

/** The secondary points of a round, as one number, if the app doesn't know the cards being played. */
export function PointsWithoutCardRow({ side, view, editable }: SideScoringProps) {
  const sheet = useSheetController<'points'>()
  const vp = useBattleSession((session) => freePointsIn(session, side, view.viewed))
  return (
    <>
      <ScoreRow name={tr(FREE_SECONDARY)} vp={vp} way={editable ? sheet.way('points') : undefined} />
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <Overlay visible={isOpen} onRequestClose={sheet.close}>
            <PointsWithoutCardSheet side={side} view={view} onClose={sheet.close} />
          </Overlay>
        )}
      </SheetHost>
    </>
  )
}
