import { tr } from '@/i18n/tr'
import { PickerRow } from '@/ui/PickerSheet'

/** Leads back to the battle that is being played. */
export const BattleUnderway = ({ onPress }: { onPress: () => void }) => (
  <PickerRow chosen label={tr('A Battle Is Underway · Return To It')} onPress={onPress} />
)
