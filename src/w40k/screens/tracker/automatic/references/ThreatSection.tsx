import { useRouter } from 'expo-router'
import { tr } from '@/i18n/tr'
import { useFeatureArt } from '@/ui/factionArt'
import { BATTLE_OPPONENT_ROSTER_ID, opponentRoster } from '@/w40k/threat/sides'
import { FeatureRefButton } from '../../../army/ArmyRefButton'
import type { SteadySectionProps } from '../../steadySection'
import { useSessionFields } from '../../useSession'

/** The way to the simulator, with the armies of the battle. */
export function ThreatSection({ view: { sides }, hold }: SteadySectionProps) {
  const { image } = useFeatureArt('threat-range')
  const router = useRouter()
  const { rosterId, opponentArmy, opponentFactionId } = useSessionFields(
    'rosterId',
    'opponentArmy',
    'opponentFactionId',
  )
  const open = () => {
    const army = opponentArmy && opponentRoster(opponentArmy)
    const theirs = army
      ? { dr: BATTLE_OPPONENT_ROSTER_ID, ...(rosterId && { lock: '1' }) }
      : opponentFactionId && { df: opponentFactionId }
    router.push({ pathname: '/threat-range', params: { ...(rosterId && { ar: rosterId }), ...theirs } })
  }
  return (
    <FeatureRefButton
      img={image}
      accent={sides.me.accent}
      accentBright={sides.me.bright}
      title={tr('THREAT RANGE')}
      sub={tr('Combat Simulator')}
      hold={hold}
      onPress={open}
    />
  )
}
