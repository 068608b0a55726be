import { useSegments } from 'expo-router'
import { memo, type ReactNode, useLayoutEffect, useState } from 'react'
import { ThemeOfPage, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { createCover, PageCover } from '@/ui/pageCovered'
import { Opening } from '@/ui/pageOpening'
import { SectionHome } from '@/ui/sectionHome'
import { PageStack } from './PageStack'
import { useInFront } from './useInFront'

function Page({ children }: { children: ReactNode }) {
  const covered = !useInFront()
  const [cover] = useState(() => createCover(covered))
  useLayoutEffect(() => cover.setState({ covered }), [cover, covered])
  return (
    <PageCover value={cover}>
      <ThemeOfPage covered={covered}>
        <Opening inFront={!covered}>{children}</Opening>
      </ThemeOfPage>
    </PageCover>
  )
}

/** The stack of a game's section. */
export function SectionLayout() {
  const [section] = useSegments()
  return (
    <SectionHome value={`/${section}`}>
      <Pages />
    </SectionHome>
  )
}

/** Memoised, so that it doesn't re-render for another address. */
const Pages = memo(function Pages() {
  useThemeRepaint()
  return (
    <PageStack
      screenLayout={({ children }) => <Page>{children}</Page>}
      screenOptions={{ headerShown: false, contentStyle: { backgroundColor: Palette.background } }}
    />
  )
})
