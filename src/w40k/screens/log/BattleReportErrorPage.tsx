import { type ErrorBoundaryProps, useRouter } from 'expo-router'
import { recordCrash } from '@/app-services/crashLog'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'

/** Shown instead of a battle log report that can't be rendered. */
export const BattleReportErrorPage = (failure: ErrorBoundaryProps) => (
  <ErrorPage
    {...failure}
    source="report-boundary"
    title={tr('Battle')}
    text={tr(
      'This report couldn’t be displayed, but the battle was saved to your Battle Log. If you can, screenshot this screen:',
    )}
    home="/(tabs)"
  />
)

interface ErrorPageProps extends ErrorBoundaryProps {
  /** Names the page in the crash log. */
  source: string
  title: string
  text: string
  home: string
}

export function ErrorPage({ error, retry, source, title, text, home }: ErrorPageProps) {
  const router = useRouter()
  usePageEffect(() => recordCrash(source, error), [source, error])
  const thrown = error as { message?: unknown } | null | undefined
  return (
    <Screen>
      <ScreenHeader title={title} />
      <Text>{text}</Text>
      <Text tone="danger" selectable>
        {String(thrown?.message ?? error ?? 'unknown error')}
      </Text>
      <AccentButton fullWidth variant="outline" title={tr('Try again')} onPress={() => void retry()} />
      <AccentButton fullWidth variant="ghost" title={tr('Back to HQ')} onPress={() => router.replace(home)} />
    </Screen>
  )
}
