import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'
import type { TenthData } from '@/w40k/data/tenth'
import { useBackToEleventh } from './backToEleventh'
import { Coming } from './latePart'

/** Stands in place of the 10th edition's pages while its datasheets are not there. */
export function TenthDataState({ loading, downloading, error, retry }: Omit<TenthData, 'ready'>) {
  const backToEleventh = useBackToEleventh()
  // What the device has is there in a moment.
  if (loading && !downloading) return <Coming />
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
            <AccentButton fullWidth title={tr('Try Again')} onPress={retry} />
          </View>
        </Panel>
      )}
      <AccentButton variant="outline" title={tr('Back to 11th Edition')} onPress={backToEleventh} />
    </Screen>
  )
}

const styles = themedSheet(() => ({ content: { gap: Spacing.three } }))
