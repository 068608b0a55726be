import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { BattleRow, winLossDrawText } from '../shared/BattleRow'

const GAMES_SHOWN = 5

/** The latest games, with a link to all of them. */
export function BattleLogPanel() {
  const wayTo = useWayToPage()
  const battles = useBattles((state) => state.battles)
  return (
    <Panel
      title={tr('Battle Log')}
      headerRight={battles.length ? winLossDrawText(battles) : undefined}
      {...(battles.length > 0 && wayTo('/battle-stats'))}
    >
      {!battles.length && <NoBattles />}
      {battles.slice(0, GAMES_SHOWN).map((battle) => (
        <BattleRow key={battle.id} battle={battle} />
      ))}
      <View style={styles.buttons}>
        {battles.length > GAMES_SHOWN && (
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('See All {battlesCount} Games', { battlesCount: battles.length })}
            {...wayTo('/battle/log')}
          />
        )}
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Log a Game Played Elsewhere')}
          {...wayTo('/battle/new')}
        />
      </View>
    </Panel>
  )
}

export const NoBattles = () => (
  <Text tone="secondary" style={styles.none}>
    {tr('No battles logged yet. Track a game in Battle Mode, or log one you played elsewhere.')}
  </Text>
)

const styles = themedSheet(() => ({
  none: { marginBottom: Spacing.two },
  buttons: { gap: Spacing.two },
}))
