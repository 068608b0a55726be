import { View } from 'react-native'
import { Spacing, themedSheet } from '@/theme/tokens'
import { isKotcGame, isPatrolGame } from '@/w40k/battle/rules/formats/gameTypes'
import { KotcBattlefield } from './battlefield/KotcBattlefield'
import { PatrolBattlefield } from './battlefield/PatrolBattlefield'
import type { RoundIndependentSectionProps } from './roundIndependentSection'
import { StratagemReference } from './stratagems/StratagemReference'
import { useBattleSession } from './useSession'

/** Reference panels: the game format's battlefield, if it has its own, and the Stratagems. */
export function ManualTrackerReferences({ view: { sides }, hold }: RoundIndependentSectionProps) {
  const isKotc = useBattleSession(isKotcGame)
  const isPatrol = useBattleSession(isPatrolGame)
  return (
    <View style={styles.panels}>
      {isKotc && <KotcBattlefield sides={sides} showTwist hold={hold} />}
      {isPatrol && <PatrolBattlefield sides={sides} hold={hold} />}
      <StratagemReference sides={sides} hold={hold} />
    </View>
  )
}

const styles = themedSheet(() => ({ panels: { gap: Spacing.two } }))
