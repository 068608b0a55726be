import { useState } from 'react'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { type ArmyLegality, armyLegality, isIllegal } from '@/w40k/battle/setup/legality'
import { beginNeed } from '@/w40k/battle/setup/readiness'
import { LegalitySheet } from './LegalitySheet'
import { useSetup, useSetupStore } from './SetupProvider'
import { useBegin } from './useBegin'

/** Says what is missing until the battle can begin, and asks before an illegal army plays. */
export function BeginButton() {
  const { accent } = useFactionTheme().faction
  const begin = useBegin()
  const need = useSetup(beginNeed)
  const { data } = useSetupStore()
  const [checked, setChecked] = useState<readonly ArmyLegality[]>([])
  const [asking, setAsking] = useState(false)
  const checkAndBegin = () => {
    const setup = data.getState()
    const armies = [armyLegality(setup, 'me'), armyLegality(setup, 'opponent')]
    if (!armies.some(isIllegal)) return begin()
    setChecked(armies)
    setAsking(true)
  }
  return (
    <>
      <AccentButton
        fullWidth
        title={need ? tr(need.label) : tr('Begin Battle')}
        disabled={need !== undefined}
        left={!need && <Icon name="chevron-right" size={18} color={inkOn(accent)} />}
        onPress={checkAndBegin}
        testID="begin-battle"
      />
      <LegalitySheet visible={asking} checked={checked} onClose={() => setAsking(false)} onBegin={begin} />
    </>
  )
}
