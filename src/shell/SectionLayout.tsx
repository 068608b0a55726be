import { useSegments } from 'expo-router'
import type { ReactNode } from 'react'
import { ThemeOfPage, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { PageCovered } from '@/ui/pageCovered'
import { SectionHome } from '@/ui/sectionHome'
import { PageStack } from './PageStack'
import { useInFront } from './useInFront'

function Page({ children }: { children: ReactNode }) {
  const covered = !useInFront()
  return (
    <PageCovered value={covered}>
      <ThemeOfPage covered={covered}>{children}</ThemeOfPage>
    </PageCovered>
  )
}

/** The stack of a game's section. */
export function SectionLayout() {
  useThemeRepaint()
  const [section] = useSegments()
  return (
    <SectionHome value={`/${section}`}>
      <PageStack
        screenLayout={({ children }) => <Page>{children}</Page>}
        screenOptions={{ headerShown: false, contentStyle: { backgroundColor: Palette.background } }}
      />
    </SectionHome>
  )
}
