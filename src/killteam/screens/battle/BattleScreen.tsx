import { tr } from '@/i18n/tr'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useKillTeam } from '../../lists/rosters'
import { BattleSetup } from './BattleSetup'
import { RunningBattle } from './RunningBattle'

/** The running battle, or the setup for a new one. */
export function BattleScreen() {
  // Don't select the battle itself: each tap would re-render the whole page.
  const { running, rosterName, loaded } = useKillTeam(({ battle, items, loaded }) => ({
    running: battle?.id,
    rosterName: items.find(({ id }) => id === battle?.rosterId)?.name,
    loaded,
  }))
  if (running !== undefined && rosterName !== undefined)
    return <RunningBattle key={running} rosterName={rosterName} />
  if (loaded) return <BattleSetup />
  return (
    <Screen>
      <ScreenHeader showBack={false} title={tr('Battle')} overline={tr('Kill Team')} />
      <Text tone="muted">{tr('Loading…')}</Text>
    </Screen>
  )
}
