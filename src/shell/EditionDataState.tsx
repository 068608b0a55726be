import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useEditionData } from '@/w40k/data/downloads'
import { GO_TO_EDITION_LABELS, useEditionId } from '@/w40k/data/edition'
import { type DownloadedEdition, PRESENT_EDITION } from '@/w40k/data/editionIds'
import { LoadingPage } from './lazyPart'
import { useBackToPresentEdition } from './useBackToPresentEdition'

/** Shown in place of an edition's pages until its datasheets are there. */
export function EditionDataState({ edition }: { edition: DownloadedEdition }) {
  const { loading, downloading, error, retry, fetching } = useEditionData(edition)
  const goBack = useGoBack()
  const leaveEdition = useBackToPresentEdition()
  // False if a list or battle of this edition was opened while the app shows another edition.
  const isOnScreen = useEditionId() === edition
  // Datasheets that are stored on the device load in a moment, so the wait needs no explanation.
  if (loading && !downloading) return <LoadingPage />
  return (
    <Screen>
      {error === null ? (
        <Panel accent title={tr('Loading Datasheets')}>
          <Text>{loading ? fetching : tr('Preparing the datasheets.')}</Text>
        </Panel>
      ) : (
        <Panel accent title={tr('Datasheets Unavailable')}>
          <View style={styles.content}>
            <Text>{error}</Text>
            <AccentButton fullWidth title={tr('Try Again')} onPress={retry} />
          </View>
        </Panel>
      )}
      {isOnScreen ? (
        <AccentButton
          variant="outline"
          title={tr(GO_TO_EDITION_LABELS[PRESENT_EDITION])}
          onPress={leaveEdition}
        />
      ) : (
        <AccentButton variant="outline" title={tr('Back')} onPress={goBack} />
      )}
    </Screen>
  )
}

const styles = themedSheet(() => ({ content: { gap: Spacing.three } }))
