import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { inkOn, Palette, themedSheet } from '@/theme/tokens'
import { Text } from './Text'

/** Marks an issue by its shape, since the accent may be as red as an error: errors are filled, warnings are not. */
export function IssueMark({ severity }: { severity: 'error' | 'warning' }) {
  useThemeRepaint()
  const error = severity === 'error'
  const colour = error ? Palette.danger : Palette.warning
  return (
    <View style={[styles.mark, { borderColor: colour }, error && { backgroundColor: colour }]}>
      <Text variant="label" color={error ? inkOn(colour) : colour} style={styles.sign}>
        !
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  mark: {
    width: 16,
    height: 16,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderRadius: 8,
  },
  sign: { fontSize: 11, lineHeight: 13, letterSpacing: 0 },
}))
