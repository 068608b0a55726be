import { createContext, type ReactNode, type RefObject, use, useRef, useState } from 'react'
import { Dimensions, View } from 'react-native'
import { lazySectionStyle } from '@/platform/longPage'
import { TextScales } from '@/theme/appearance'
import { ThemeOfPage, useFactionTheme, useTextScale } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { usePageEffect } from '@/ui/pageOpening'

type Views = Set<RefObject<View | null>>

/** The parts of the page. Those in `far` are off-screen and get a new theme last. */
const newParts = (all: Views = new Set(), far: Views = new Set()) => ({ all, far })
const Parts = createContext(newParts())

/**
 * Parts further down than this, in window heights, stay off-screen even if a theme with smaller texts and gaps shortens
 * the page above them.
 */
const FAR = 1.4

/**
 * When the theme or text size changes, this page restyles its off-screen parts last, so that the player doesn't wait
 * for them. It measures their positions before anything changes, since measuring later would force a layout of the new
 * page.
 */
export function DeferredThemePage({ children }: { children: ReactNode }) {
  const theme = useFactionTheme()
  const textScale = useTextScale()
  const [first] = useState(newParts)
  const drawn = useRef({ theme, textScale, parts: first })
  const { parts, ...before } = drawn.current
  if (before.theme !== theme || before.textScale !== textScale) {
    const shrinks = TextScales[textScale] < TextScales[before.textScale] || theme.look !== before.theme.look
    const sight = Dimensions.get('window').height * (shrinks ? FAR : 1)
    const far = [...parts.all].filter(({ current }) => (current?.getBoundingClientRect().top ?? 0) > sight)
    drawn.current = { theme, textScale, parts: newParts(parts.all, new Set(far)) }
  }
  return <Parts value={drawn.current.parts}>{children}</Parts>
}

/** Whether the part that begins with this view is off-screen. For `ThemeOfPage`. */
export function useIsOutOfSight(view: RefObject<View | null>): boolean {
  const { all, far } = use(Parts)
  usePageEffect(() => {
    all.add(view)
    return () => void all.delete(view)
  }, [all, view])
  return far.has(view)
}

export function DeferredThemeSection({ children }: { children: ReactNode }) {
  const view = useRef<View>(null)
  return (
    <View ref={view} style={[styles.part, lazySectionStyle]}>
      <ThemeOfPage covered={useIsOutOfSight(view)}>{children}</ThemeOfPage>
    </View>
  )
}

const styles = themedSheet(() => ({ part: { gap: Spacing.three } }))
