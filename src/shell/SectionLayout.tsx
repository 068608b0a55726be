import { Stack } from 'expo-router'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'

/** The stack of a section that has no store or tab bar of its own yet. */
export function SectionLayout() {
  useThemeRepaint()
  return (
    <Stack screenOptions={{ headerShown: false, contentStyle: { backgroundColor: Palette.background } }} />
  )
}
