/*
 * Stacks two full-width buttons, a filled one that opens `newPage` and an outlined one that opens
 * `importPage`. `wayTo` turns each page into the props that make its button open it.
 */
import type { Href } from 'expo-router'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { useWayToPage } from '@/ui/wayTo'

interface NewAndImportProps {
  /** Label of the first button, which creates a list or force. */
  title: string
  newPage: Href
  /**
   * The button for this page has a fixed label, unlike the first one, which the caller names.
   */
  importPage: Href
}

/** Buttons for creating or importing a list or force. */
export function NewAndImport({ title, newPage, importPage }: NewAndImportProps) {
  const wayTo = useWayToPage()
  // The first icon lies on this colour and so needs `inkOn`; the outlined button's icon takes the
  // colour itself.
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.buttons}>
      <AccentButton
        fullWidth
        title={title}
        left={<Icon name="spark" size={16} color={inkOn(accent)} />}
        {...wayTo(newPage)}
      />
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Import List')}
        left={<Icon name="share" size={16} color={accent} />}
        {...wayTo(importPage)}
      />
    </View>
  )
}

const styles = themedSheet(() => ({ buttons: { gap: Spacing.two } }))
