import { useSegments } from 'expo-router'
import { memo, type ReactNode, useLayoutEffect, useState } from 'react'
import { ThemeOfPage, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { createPageCoveredStore, PageCoveredContext } from '@/ui/pageCovered'
import { PageOpeningProvider } from '@/ui/pageOpening'
import { SectionHomeContext } from '@/ui/sectionHome'
import { PageStack } from './PageStack'
import { useIsPageInFront } from './useIsPageInFront'

function Page({ children }: { children: ReactNode }) {
  const covered = !useIsPageInFront()
  const [cover] = useState(() => createPageCoveredStore(covered))
  useLayoutEffect(() => cover.setState({ covered }), [cover, covered])
  return (
    <PageCoveredContext value={cover}>
      <ThemeOfPage covered={covered}>
        <PageOpeningProvider inFront={!covered}>{children}</PageOpeningProvider>
      </ThemeOfPage>
    </PageCoveredContext>
  )
}

/** The stack of pages in a game's section. */
export function SectionLayout() {
  const [section] = useSegments()
  return (
    <SectionHomeContext value={`/${section}`}>
      <Pages />
    </SectionHomeContext>
  )
}

/** Memoised, so that it doesn't re-render when the address changes. */
const Pages = memo(function Pages() {
  useThemeRepaint()
  return (
    <PageStack
      screenLayout={({ children }) => <Page>{children}</Page>}
      screenOptions={{ headerShown: false, contentStyle: { backgroundColor: Palette.background } }}
    />
  )
})
