import { useRouter } from 'expo-router'
import { useMemo } from 'react'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { turnOrderEditable } from '@/w40k/battle/engine/setupChange'
import { setupCorrectionOf } from '@/w40k/battle/setup/correction'
import { needsSharedMission } from '@/w40k/battle/setup/missions'
import { useSetup } from './SetupProvider'

/** Applies corrections to the running battle, or resumes it as it is. */
export function RunningBattleActions({ round }: { round: number }) {
  const router = useRouter()
  const changeSetup = useBattleEngine((engine) => engine.changeSetup)
  // While the linked opponent has a request to answer, no other can be sent.
  const isAsking = useBattleEngine((engine) => engine.outgoingRequest !== undefined)
  const setup = useSetup((whole) => whole)
  const owesMission = needsSharedMission(setup)
  const correction = useMemo(() => setupCorrectionOf(setup), [setup])
  const resume = () => router.replace({ pathname: '/battle/round/[n]', params: { n: round } })
  return (
    <>
      <Text variant="caption" tone="muted">
        {correction
          ? tr(
              'These changes aren’t in the battle yet. Apply them to the game in progress, or resume it as it stands.',
            )
          : tr(
              'A battle is in progress. Change anything above and you can apply it to that game; Abandon from the tracker to start a new one.',
            )}
      </Text>
      {correction?.lines.map((line) => (
        <Text key={line} variant="bodySm" tone="warning">
          {`• ${line}`}
        </Text>
      ))}
      {correction && owesMission && (
        <Text variant="bodySm" tone="danger">
          {tr('Pick the shared mission')}
        </Text>
      )}
      {correction && (
        <AccentButton
          fullWidth
          title={tr('Apply to This Battle')}
          disabled={isAsking || owesMission}
          onPress={() => {
            changeSetup(correction)
            resume()
          }}
        />
      )}
      {setup.battle && !turnOrderEditable(setup.battle) && (
        <Text variant="caption" tone="muted">
          {tr(
            'Who goes first is fixed once the battle is under way. Every turn already played is numbered from it.',
          )}
        </Text>
      )}
      <AccentButton
        fullWidth
        variant={correction ? 'outline' : undefined}
        title={tr('Resume Battle')}
        onPress={resume}
      />
    </>
  )
}
