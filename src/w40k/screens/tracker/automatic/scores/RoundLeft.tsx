import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import type { Side } from '@/w40k/battle/records'
import { secondaryRoundLeft } from '@/w40k/battle/rules/secondaryRounds'
import { SECONDARY_ROUND_MAX } from '@/w40k/data/missions'
import { useSession } from '../../useSession'

/** What the side's other cards leave of the round's points. */
export function RoundLeft({ side, round, card }: { side: Side; round: number; card: string }) {
  const left = useSession((session) => secondaryRoundLeft(session, side, round, card))
  return (
    <Text variant="caption" tone={left ? 'muted' : 'warning'}>
      {tr('{left} of {max} secondary VP left this round', { left, max: SECONDARY_ROUND_MAX })}
    </Text>
  )
}
