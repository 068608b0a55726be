import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { Text } from '@/ui/Text'
import { useBackToEleventh } from './backToEleventh'

interface TenthDataStateProps {
  loading: boolean
  error: string | null
  onRetry?: () => void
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
          <Text>{error}</Text>
          {onRetry ? <AccentButton fullWidth title={tr('Try Again')} onPress={onRetry} /> : null}
        </Panel>
      )}
      <AccentButton variant="outline" title={tr('Back to 11th Edition')} onPress={backToEleventh} />
    </Screen>
  )
}
