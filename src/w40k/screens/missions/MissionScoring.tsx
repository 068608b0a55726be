import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import type { PrimaryMission } from '@/w40k/data/missions'
import { PrimaryBlocks } from './PrimaryBlocks'

/** Shows how a mission scores, or a note if the app doesn't know it. */
export function MissionScoring({ info, tint }: { info?: PrimaryMission; tint: string }) {
  return info ? (
    <PrimaryBlocks info={info} tint={tint} />
  ) : (
    <Text variant="caption" tone="muted">
      {tr('Scoring for this mission isn’t in the app yet.')}
    </Text>
  )
}
