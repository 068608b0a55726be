/*
 * Puts the forced retired-build card on a screen of its own, above a panel that explains it.
 * `force` is what makes the card appear here, since without it an installation whose runtime isn't
 * on the retired list would show an empty space.
 */
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { RetiredBuildNotice } from './RetiredBuildNotice'

/** The notice for retired builds, on any installation. No page links to it. */
export function RetiredBuildPreviewScreen() {
  useThemeRepaint()
  return (
    <Screen>
      <ScreenHeader title={tr('Update needed')} overline={tr('Preview')} />
      <RetiredBuildNotice force />
      <Panel title={tr('Preview')}>
        <Text>
          {tr(
            'The card above is what an install on a retired runtime sees at the top of HQ. It is forced here; a development build never shows it on its own.',
          )}
        </Text>
      </Panel>
    </Screen>
  )
}
