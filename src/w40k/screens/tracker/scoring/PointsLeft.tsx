import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import type { BattleSession } from '@/w40k/battle/records'
import { otherSecondaryPoints } from '@/w40k/battle/rules/cards/secondaryEvents'
import { fixedCardPointsLeft, secondaryRoundLeft } from '@/w40k/battle/rules/cards/secondaryRounds'
import { missionLimits } from '@/w40k/battle/rules/formats/gameTypes'
import { FIXED_CARD_MAX, SECONDARY_ROUND_MAX } from '@/w40k/data/missions'
import { useBattleSession } from '../useSession'

interface PointsLeftProps {
  side: Side
  round: number
  card: string
  /** The most points that the card can give. If that many are left, nothing is shown. */
  gives?: number
}

/** Says how many points the card can still score within the limits of the round, the card and the battle. */
export function PointsLeft(props: PointsLeftProps) {
  const { left, text } = useBattleSession((session) => tightest(session, props))
  if (props.gives !== undefined && left >= props.gives) return null
  return (
    <Text variant="caption" tone={left ? 'muted' : 'warning'}>
      {text}
    </Text>
  )
}

function tightest(battle: BattleSession, { side, round, card }: PointsLeftProps) {
  const ofRound = secondaryRoundLeft(battle, side, round, card)
  const ofCard = fixedCardPointsLeft(battle, side, round, card)
  const max = missionLimits(battle).secondary
  const ofBattle = Math.max(0, max - otherSecondaryPoints(battle.secondaryEvents, side, round, card))
  const left = Math.min(ofRound, ofCard, ofBattle)
  if (left === ofRound)
    return {
      left,
      text: tr('{left} of {max} secondary VP left this round', { left, max: SECONDARY_ROUND_MAX }),
    }
  return left === ofCard
    ? { left, text: tr('{left} of {max} VP left for this Fixed mission', { left, max: FIXED_CARD_MAX }) }
    : { left, text: tr('{left} of {max} secondary VP left this battle', { left, max }) }
}
