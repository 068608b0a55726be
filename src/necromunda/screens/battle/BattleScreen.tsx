import { tr } from '@/i18n/tr'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useNecromunda } from '../../lists/gangs'
import { BattleSetup } from './BattleSetup'
import { RunningBattle } from './RunningBattle'

/** The running battle, or the setup for a new one. */
export function BattleScreen() {
  // Don't select the battle itself: each tap would re-render the whole page.
  const { running, gangId, loaded } = useNecromunda(({ battle, items, loaded }) => ({
    running: battle?.id,
    gangId: items.find(({ id }) => id === battle?.gangId)?.id,
    loaded,
  }))
  if (running !== undefined && gangId !== undefined) return <RunningBattle key={running} gangId={gangId} />
  if (loaded) return <BattleSetup />
  return (
    <Screen>
      <ScreenHeader showBack={false} title={tr('Battle')} overline={tr('Necromunda')} />
      <Text tone="muted">{tr('Loading…')}</Text>
    </Screen>
  )
}
