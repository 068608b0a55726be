import { tr } from '@/i18n/tr'
import { useFeatureArt } from '@/ui/factionArt'
import { useWayToPage } from '@/ui/wayTo'
import { BATTLE_OPPONENT_ROSTER_ID } from '@/w40k/threat/sides'
import { FeatureRefButton } from '../../../army/ArmyRefButton'
import type { RoundIndependentSectionProps } from '../../roundIndependentSection'
import { useBattleSessionFields } from '../../useSession'

/** Button that opens the combat simulator with the battle's armies. */
export function ThreatSection({ view: { sides }, hold }: RoundIndependentSectionProps) {
  const { image } = useFeatureArt('threat-range')
  const wayTo = useWayToPage()
  const { rosterId, opponentArmy, opponentFactionId } = useBattleSessionFields(
    'rosterId',
    'opponentArmy',
    'opponentFactionId',
  )
  const theirs = opponentArmy?.units.length
    ? { dr: BATTLE_OPPONENT_ROSTER_ID, ...(rosterId && { lock: '1' }) }
    : opponentFactionId && { df: opponentFactionId }
  return (
    <FeatureRefButton
      img={image}
      accent={sides.me.accent}
      accentBright={sides.me.bright}
      title={tr('THREAT RANGE')}
      sub={tr('Combat Simulator')}
      hold={hold}
      {...wayTo('threat-range', { ...(rosterId && { ar: rosterId }), ...theirs })}
    />
  )
}
