/*
 * Stands in for a datasheet page in one of two states, chosen by `load.loading`. During loading it
 * shows a general banner and the state of the data; afterwards it shows the caller's title and
 * text with a button to the home page.
 */
import { useRouter } from 'expo-router'
import { View } from 'react-native'
import type { LoadState } from '@/backend/onceLoader'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { FactionBanner } from '@/ui/FactionBanner'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { HH3DataState } from '../DataState'

interface SheetsNotLoadedProps {
  /**
   * This and `text` are not used while loading, when the banner has a fixed title.
   */
  title: string
  text: string
  load: LoadState
  showBack?: boolean
}

/** Shown in place of missing datasheets, with a link to the home page, which loads them. */
export function SheetsNotLoaded({ title, text, load, showBack }: SheetsNotLoadedProps) {
  useThemeRepaint()
  const router = useRouter()
  if (load.loading) {
    return (
      <>
        <FactionBanner overline={tr('Horus Heresy')} title={tr('Datasheets')} showBack={showBack} />
        <HH3DataState {...load} />
      </>
    )
  }
  // The button uses `replace`, so home takes this page's place in the history and going back
  // doesn't return to the placeholder.
  return (
    <>
      <FactionBanner overline={tr('Horus Heresy')} title={title} showBack={showBack} />
      <Panel accent>
        <View style={styles.content}>
          <Text>{text}</Text>
          <LinkButton
            label={tr('Open the Horus Heresy home to load it.')}
            onPress={() => router.replace('/hh3')}
          />
        </View>
      </Panel>
    </>
  )
}

const styles = themedSheet(() => ({ content: { gap: Spacing.three } }))
