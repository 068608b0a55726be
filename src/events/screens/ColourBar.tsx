import { StyleSheet, View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, Palette } from '@/theme/tokens'

/** At the left end of a row: whose colours it has. */
export function ColourBar({ accent }: { accent: string | undefined }) {
  useThemeRepaint()
  return (
    <View style={[styles.bar, { backgroundColor: accent ? accentOnPage(accent) : Palette.lineStrong }]} />
  )
}

const styles = StyleSheet.create({ bar: { width: 4, alignSelf: 'stretch', borderRadius: 2 } })
