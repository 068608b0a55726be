import { View } from 'react-native'
import { UndoLast } from '@/battle/StepParts'
import { AccentButton } from '@/ui/AccentButton'
import { rowStyles } from '@/ui/rowStyles'
import type { PressHandlers } from '@/ui/wayTo'
import { undoLastStep } from '../../battle/steps'
import type { KTBattle } from '../../lists/records'
import { rosters } from '../../lists/rosters'

/** Undoes the last step or activation; undefined if there is nothing to undo. */
export const undoHandlerOf = (battle: KTBattle) =>
  undoLastStep(battle) === battle ? undefined : () => rosters.editBattle(undoLastStep)

interface NextStepButtonsProps extends PressHandlers {
  battle: KTBattle
  title: string
  disabled?: boolean
}

/** Button to the next step, beside one that undoes a step begun too early. */
export const NextStepButtons = ({ battle, ...button }: NextStepButtonsProps) => (
  <View style={rowStyles.buttons}>
    <UndoLast onUndo={undoHandlerOf(battle)} />
    <AccentButton style={rowStyles.half} {...button} />
  </View>
)
