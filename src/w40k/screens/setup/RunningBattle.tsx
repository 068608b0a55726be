import { useRouter } from 'expo-router'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'

/** Leads back to the battle whose setup is shown. */
export function RunningBattle({ round }: { round: number }) {
  const router = useRouter()
  return (
    <>
      <Text variant="caption" tone="muted">
        {tr(
          'A battle is in progress. Change anything above and you can apply it to that game; Abandon from the tracker to start a new one.',
        )}
      </Text>
      <AccentButton
        fullWidth
        title={tr('Resume Battle')}
        onPress={() => router.replace({ pathname: '/battle/round/[n]', params: { n: round } })}
      />
    </>
  )
}
