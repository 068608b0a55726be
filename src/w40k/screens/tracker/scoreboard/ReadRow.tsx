/*
 * Draws a label with a value beside it that can't be changed. The label gives way when space is
 * short, while the value keeps a minimum width.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { TextScales } from '@/theme/appearance'
import { useTextScale, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface ReadRowProps {
  label: string
  value: number
  /**
   * Left out, the value stands alone. A maximum of 0 is still shown, since only `undefined` counts
   * as unset.
   */
  max?: number
}

/** A read-only value: "12 / 45". */
export const ReadRow = memo(function ReadRow({ label, value, max }: ReadRowProps) {
  useThemeRepaint()
  const textScale = useTextScale()
  // The size follows the player's text scale. The label has one line and may shrink to 0.7 of this
  // size to fit, so a size of 12 goes no lower than 8.4.
  const fontSize = SMALLEST_TEXT * TextScales[textScale]
  return (
    <View style={styles.row}>
      <Text
        variant="label"
        tone="muted"
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={0.7}
        style={[styles.label, { fontSize }]}
      >
        {label}
      </Text>
      <Text variant="mono" style={styles.value}>
        {max === undefined ? value : `${value} / ${max}`}
      </Text>
    </View>
  )
})

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
  label: { flex: 1, letterSpacing: 1 },
  value: {
    minWidth: 44,
    paddingHorizontal: Spacing.one + 2,
    paddingVertical: 2,
    textAlign: 'center',
    borderWidth: 1,
    borderRadius: Radius.xs,
    borderColor: Palette.line,
  },
}))
