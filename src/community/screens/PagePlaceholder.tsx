import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { communityErrorText } from './communityTexts'

interface PagePlaceholderProps {
  title: string
  /** Shown once it is known that the page doesn't exist. */
  none: string | false
  problem: string | undefined
  onRetry: () => void
}

/** Shown in place of a page that is still loading, can't be loaded, or doesn't exist. */
export const PagePlaceholder = ({ title, none, problem, onRetry }: PagePlaceholderProps) => (
  <Screen>
    <ScreenHeader title={title} />
    <Text variant="bodySm" tone="secondary" accessibilityLiveRegion="polite">
      {none || (problem === undefined ? tr('Loading…') : communityErrorText(problem))}
    </Text>
    {!none && problem !== undefined && (
      <AccentButton fullWidth variant="outline" title={tr('Try again')} onPress={onRetry} />
    )}
  </Screen>
)
