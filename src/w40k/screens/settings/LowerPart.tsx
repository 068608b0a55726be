import { createContext, type ReactNode, type RefObject, use, useEffect, useRef, useState } from 'react'
import { Dimensions, View } from 'react-native'
import { TextScales } from '@/theme/appearance'
import { ThemeOfPage, useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'

interface Part {
  view: RefObject<View | null>
  isFar: boolean
}

const Parts = createContext(new Set<Part>())

/** Smaller texts and gaps draw a page together: what lies lower than this, in windows, doesn't come into view. */
const FAR = 1.4

/**
 * A long page whose lower parts get new colours and sizes a moment later: nobody waits for what is out of sight. It looks
 * where they are before anything is drawn; in the midst of that, the browser would have to work out the new page first.
 */
export function LongPage({ children }: { children: ReactNode }) {
  const [parts] = useState(() => new Set<Part>())
  const theme = useFactionTheme()
  const drawn = useRef(theme)
  if (drawn.current !== theme) {
    const shrinks = TextScales[theme.textScale] < TextScales[drawn.current.textScale]
    const sight = Dimensions.get('window').height * (shrinks || theme.look !== drawn.current.look ? FAR : 1)
    for (const part of parts) part.isFar = (part.view.current?.getBoundingClientRect().top ?? 0) > sight
    drawn.current = theme
  }
  return <Parts value={parts}>{children}</Parts>
}

/** Whether what begins with this view is out of sight, for `ThemeOfPage`. */
export function useIsFar(view: RefObject<View | null>): boolean {
  useFactionTheme()
  const parts = use(Parts)
  const [part] = useState<Part>(() => ({ view, isFar: false }))
  useEffect(() => {
    parts.add(part)
    return () => void parts.delete(part)
  }, [parts, part])
  return part.isFar
}

export function LowerPart({ children }: { children: ReactNode }) {
  const view = useRef<View>(null)
  return (
    <View ref={view} style={styles.part}>
      <ThemeOfPage covered={useIsFar(view)}>{children}</ThemeOfPage>
    </View>
  )
}

const styles = themedSheet(() => ({ part: { gap: Spacing.three } }))
