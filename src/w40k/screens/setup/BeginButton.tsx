import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { beginNeed } from '@/w40k/battle/setup/readiness'
import { useSetup } from './SetupProvider'
import { useBegin } from './useBegin'

/** Says what is missing until the battle can begin. */
export function BeginButton() {
  const { accent } = useFactionTheme().faction
  const begin = useBegin()
  const need = useSetup(beginNeed)
  return (
    <AccentButton
      fullWidth
      title={need ? tr(need.label) : tr('Begin Battle')}
      disabled={need !== undefined}
      left={!need && <Icon name="chevron-right" size={18} color={inkOn(accent)} />}
      onPress={begin}
      testID="begin-battle"
    />
  )
}
