/*
 * Lays out a spinner in the faction's accent colour beside a text, for the sheets that wait on
 * another phone.
 */
import { ActivityIndicator, View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

/** A spinner, and what the player is waiting for. */
export function SpinnerWithText({ text }: { text: string }) {
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.row}>
      <ActivityIndicator color={accent} />
      <Text variant="bodySm" tone="secondary" style={styles.text}>
        {text}
      </Text>
    </View>
  )
}

/**
 * `flexShrink` lets a long text wrap next to the spinner instead of running past the row.
 */
const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  text: { flexShrink: 1 },
}))
