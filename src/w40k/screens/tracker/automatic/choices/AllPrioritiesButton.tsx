import { tr } from '@/i18n/tr'
import { Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { useSheetController } from '@/ui/sheetController'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { PrioritiesSheet } from '../../../priorities/PrioritiesSheet'
import { useBattleSessionFields } from '../../useSession'

/** Opens the sheet in which players order and hide the rows of all phases. Hidden while priorities are off. */
export function AllPrioritiesButton({ accent }: { accent: string }) {
  const sheet = useSheetController<'priorities'>()
  const { isOn, roster } = useBattleEngine(({ prioritiesOn, ownList }) => ({
    isOn: prioritiesOn,
    roster: ownList,
  }))
  const { opponentFactionId } = useBattleSessionFields('opponentFactionId')
  if (!isOn || !roster) return null
  return (
    <>
      <AccentButton
        size="sm"
        variant="ghost"
        title={tr('All Phases')}
        left={<Icon name="star" size={14} color={accent} />}
        {...sheet.way('priorities')}
        style={APART}
      />
      <PrioritiesSheet of={sheet} roster={roster} accent={accent} opponent={opponentFactionId} />
    </>
  )
}

/** Distance from the rows above, so that a tap meant for them doesn't hit this button. */
const APART = { marginTop: Spacing.four } as const
