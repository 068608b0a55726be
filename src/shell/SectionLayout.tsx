import { useSegments } from 'expo-router'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { SectionHome } from '@/ui/sectionHome'
import { PageStack } from './PageStack'

/** The stack of a section that has no store or tab bar of its own yet. */
export function SectionLayout() {
  useThemeRepaint()
  const [section] = useSegments()
  return (
    <SectionHome value={`/${section}`}>
      <PageStack
        screenOptions={{ headerShown: false, contentStyle: { backgroundColor: Palette.background } }}
      />
    </SectionHome>
  )
}
