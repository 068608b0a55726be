import { tr } from '@/i18n/tr'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { useHasBeenShown } from '@/ui/useHasBeenShown'
import { ktTeams } from '../data/teams'

interface TeamPickerProps {
  visible: boolean
  picked: string | undefined
  onClose: () => void
  /** Called with undefined for "Not picked". */
  onPick: (id: string | undefined) => void
}

/** Asks for the opponent's kill team. */
export const TeamPicker = ({ visible, picked, onClose, onPick }: TeamPickerProps) => (
  <CrusadeSheet
    visible={visible}
    onClose={onClose}
    eyebrow={tr('KILL TEAM')}
    icon="rosters"
    title={tr('Their Kill Team')}
  >
    <Teams picked={picked} onPick={onPick} />
  </CrusadeSheet>
)

/** Number of teams in the first render: enough to fill the sheet, even on the tallest tablets. */
const FIRST_TEAMS = 22

function Teams({ picked, onPick }: Pick<TeamPickerProps, 'picked' | 'onPick'>) {
  const complete = useHasBeenShown()
  const teams = [{ id: undefined, name: tr('Not picked') }, ...ktTeams()]
  return teams.slice(0, complete ? undefined : FIRST_TEAMS).map(({ id, name }) => (
    <ChoiceRow key={id ?? ''} radio selected={id === picked} onPress={() => onPick(id)}>
      <Text numberOfLines={1} style={rowStyles.name}>
        {name}
      </Text>
      <ChoiceCheck on={id === picked} />
    </ChoiceRow>
  ))
}
