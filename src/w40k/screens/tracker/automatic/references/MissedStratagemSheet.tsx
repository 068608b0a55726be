/*
 * Lets the player pick an already played phase of the viewed round and stores it in the tracker
 * flow as lateAt. The sheet spends nothing itself: the Stratagem section reads lateAt and enters
 * later spends against that phase.
 */
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { choiceListStyle } from '@/ui/ChoiceRow'
import { PickerRow } from '@/ui/PickerSheet'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { positionLabel } from '@/w40k/battle/rules/rows/phaseTexts'
import { useFlowActions } from '../flow/TrackerFlow'
import type { TrackerSheetProps } from '../trackerSheets'

/** Asks in which phase of the round a forgotten Stratagem was used. */
export function MissedStratagemSheet({ view, onClose }: TrackerSheetProps<'missedStratagem'>) {
  const { change } = useFlowActions()
  // These positions can span several rounds, so the list below is narrowed to the viewed one. If
  // none match, the sheet shows just its header and the cancel button.
  const positions = useBattleEngine((engine) => engine.earlierPositions)
  return (
    <BottomSheet scrollsWhole onClose={onClose} testID="missed-stratagem">
      <SheetHeader
        eyebrow={tr('MISSED A STRATAGEM')}
        title={tr('Which Phase Was It Used In?')}
        caption={tr(
          'Pick the phase it was actually used in. The spend is entered there, paid by that phase’s player, and the event log says it was recorded late.',
        )}
      />
      <SheetScrollView contentContainerStyle={choiceListStyle}>
        {positions
          .filter(({ round }) => round === view.viewed)
          .map((position) => (
            <PickerRow
              key={positionLabel(position)}
              label={positionLabel(position)}
              onPress={() => {
                // The Stratagem section ignores a lateAt from a round other than the viewed one.
                // The filter above guarantees a match, so recording starts for the chosen phase
                // straight away. Cancelling skips this step and leaves lateAt as it was.
                change(() => ({ lateAt: position }))
                onClose()
              }}
            />
          ))}
      </SheetScrollView>
      <AccentButton variant="ghost" title={tr('CANCEL')} onPress={onClose} />
    </BottomSheet>
  )
}
