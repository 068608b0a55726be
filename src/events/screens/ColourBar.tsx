import { StyleSheet, View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, Palette } from '@/theme/tokens'

/** Bar at the left edge of a row, in the colour of the faction or the list. */
export function ColourBar({ accent }: { accent: string | undefined }) {
  useThemeRepaint()
  return (
    <View style={[styles.bar, { backgroundColor: accent ? accentOnPage(accent) : Palette.lineStrong }]} />
  )
}

const styles = StyleSheet.create({ bar: { width: 4, alignSelf: 'stretch', borderRadius: 2 } })
