/*
 * Stands in for a screen's content until the datasheets are there, choosing between a waiting
 * panel and an error panel from the load state alone. The error panel shows the message as
 * received and hands `retry` to its button.
 */
import { View } from 'react-native'
import type { LoadState } from '@/backend/onceLoader'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'

/** Shown while the game data is missing. Takes the load state from `useHH3Data`. */
export function HH3DataState({ loading, error, retry }: LoadState) {
  useThemeRepaint()
  // Only `null` means that nothing went wrong. This branch covers both a running download and the
  // time when `loading` is still false, with a text for each.
  if (error === null) {
    return (
      <Panel accent title={tr('Loading Datasheets')}>
        <Text>
          {loading
            ? tr('Fetching the Age of Darkness datasheets. This happens once, then the mode works offline.')
            : tr('Preparing the datasheets.')}
        </Text>
      </Panel>
    )
  }
  return (
    <Panel accent title={tr('Datasheets Unavailable')}>
      <View style={styles.content}>
        <Text>{error}</Text>
        <Text variant="caption" tone="muted">
          {tr(
            'The Heresy datasheets download once and are then kept on the device, so this only needs to succeed a single time.',
          )}
        </Text>
        <AccentButton fullWidth title={tr('Try Again')} onPress={retry} />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ content: { gap: Spacing.three } }))
