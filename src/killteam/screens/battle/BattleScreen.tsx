import { tr } from '@/i18n/tr'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useKillTeam } from '../../lists/rosters'
import { BattleSetup } from './BattleSetup'
import { RunningBattle } from './RunningBattle'

/** The running battle, or the way to one. */
export function BattleScreen() {
  const { battle, roster, loaded } = useKillTeam((state) => ({
    battle: state.battle,
    roster: state.items.find(({ id }) => id === state.battle?.rosterId),
    loaded: state.loaded,
  }))
  if (battle && roster) return <RunningBattle key={battle.id} battle={battle} rosterName={roster.name} />
  if (loaded) return <BattleSetup />
  return (
    <Screen>
      <ScreenHeader showBack={false} title={tr('Battle')} overline={tr('Kill Team')} />
      <Text tone="muted">{tr('Loading…')}</Text>
    </Screen>
  )
}
