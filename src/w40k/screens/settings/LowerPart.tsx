import { type ReactNode, useRef } from 'react'
import { Dimensions, View } from 'react-native'
import { ThemeOfPage, useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'

/**
 * In windows from the top. What lies lower is drawn anew before anybody has scrolled there, and doesn't come into view
 * when smaller texts draw the page together.
 */
const FAR = 1.5

/** The lower part of a long page: while it is far from being seen, nobody waits for its new colours and sizes. */
export function LowerPart({ children }: { children: ReactNode }) {
  useFactionTheme()
  const view = useRef<View>(null)
  const top = view.current?.getBoundingClientRect().top ?? 0
  return (
    <View ref={view} style={styles.part}>
      <ThemeOfPage covered={top > FAR * Dimensions.get('window').height}>{children}</ThemeOfPage>
    </View>
  )
}

const styles = themedSheet(() => ({ part: { gap: Spacing.three } }))
