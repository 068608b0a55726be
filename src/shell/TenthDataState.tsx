import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'
import { useBackToEleventh } from './backToEleventh'

interface TenthDataStateProps {
  loading: boolean
  error: string | null
  onRetry: () => void
}

/** Stands in place of the 10th edition's pages while its datasheets are not there. */
export function TenthDataState({ loading, error, onRetry }: TenthDataStateProps) {
  const backToEleventh = useBackToEleventh()
  return (
    <Screen>
      {error === null ? (
        <Panel accent title={tr('Loading Datasheets')}>
          <Text>
            {loading ? tr('Fetching the 10th Edition datasheets.') : tr('Preparing the datasheets.')}
          </Text>
        </Panel>
      ) : (
        <Panel accent title={tr('Datasheets Unavailable')}>
          <View style={styles.content}>
            <Text>{error}</Text>
            <AccentButton fullWidth title={tr('Try Again')} onPress={onRetry} />
          </View>
        </Panel>
      )}
      <AccentButton variant="outline" title={tr('Back to 11th Edition')} onPress={backToEleventh} />
    </Screen>
  )
}

const styles = themedSheet(() => ({ content: { gap: Spacing.three } }))
