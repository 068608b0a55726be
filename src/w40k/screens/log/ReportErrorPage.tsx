/*
 * Takes the place of a report whose rendering threw: it records the error, shows its text for a
 * screenshot, and offers a retry or the way back to the tabs.
 */
import { type ErrorBoundaryProps, useRouter } from 'expo-router'
import { useEffect } from 'react'
import { recordCrash } from '@/app-services/crashLog'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'

/** Stands in place of a report that can't be drawn. */
export function ReportErrorPage({ error, retry }: ErrorBoundaryProps) {
  const router = useRouter()
  // Depends on the error alone, so rendering this page again with the same error doesn't record it
  // twice.
  useEffect(() => recordCrash('report-boundary', error), [error])
  // JavaScript can throw any value, not just an `Error`. A thrown string has no `message`, so the
  // string itself is shown; null and undefined end up as "unknown error".
  const thrown = error as { message?: unknown } | null | undefined
  return (
    <Screen>
      <ScreenHeader title={tr('Battle')} />
      <Text>
        {tr(
          'This report couldn’t be displayed, but the battle was saved to your Battle Log. If you can, screenshot this screen:',
        )}
      </Text>
      <Text tone="danger" selectable>
        {String(thrown?.message ?? error ?? 'unknown error')}
      </Text>
      <AccentButton fullWidth variant="outline" title={tr('Try again')} onPress={() => void retry()} />
      <AccentButton
        fullWidth
        variant="ghost"
        title={tr('Back to HQ')}
        onPress={() => router.replace('/(tabs)')}
      />
    </Screen>
  )
}
