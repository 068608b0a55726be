import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { useBattles } from '@/w40k/battle/BattlesProvider'

/** Whether this battle was resumed after it had ended. The Battle Log still shows its earlier result. */
export const useIsReopened = (id: string): boolean => useBattles(({ session }) => session?.endedAs === id)

/** Resumes a battle that has just ended, so that its scores can be corrected in the tracker. */
export function ReopenBattle({ id }: { id: string }) {
  const router = useRouter()
  const isReopened = useIsReopened(id)
  const { isOffered, reopenBattle } = useBattles(({ canReopen, reopenBattle }) => ({
    isOffered: canReopen(id),
    reopenBattle,
  }))
  if (!isOffered && !isReopened) return null
  const resume = () => {
    if (isOffered) reopenBattle(id)
    router.replace('/battle/track')
  }
  return (
    <View style={PARTS}>
      <Text variant="caption" tone="secondary">
        {tr('Is a score missing or wrong? Resume the battle, correct it there, and end it again.')}
      </Text>
      <AccentButton fullWidth variant="outline" title={tr('Resume Battle')} onPress={resume} />
    </View>
  )
}

const PARTS = { gap: Spacing.two }
