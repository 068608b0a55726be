import { tr } from '@/i18n/tr'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useNecromunda } from '../../lists/gangs'
import { BattleSetup } from './BattleSetup'
import { RunningBattle } from './RunningBattle'

/** The running battle, or the way to one. */
export function BattleScreen() {
  const { battle, gang, loaded } = useNecromunda((state) => ({
    battle: state.battle,
    gang: state.items.find(({ id }) => id === state.battle?.gangId),
    loaded: state.loaded,
  }))
  if (battle && gang) return <RunningBattle key={battle.id} battle={battle} gang={gang} />
  if (loaded) return <BattleSetup />
  return (
    <Screen>
      <ScreenHeader showBack={false} title={tr('Battle')} overline={tr('Necromunda')} />
      <Text tone="muted">{tr('Loading…')}</Text>
    </Screen>
  )
}
