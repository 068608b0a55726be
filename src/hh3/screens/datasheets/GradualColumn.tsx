import { type ReactElement, startTransition, useLayoutEffect, useState } from 'react'
import { View } from 'react-native'
import { whenIdle } from '@/platform/idle'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'

const AT_ONCE = 15

/**
 * Renders a long column: the first pieces at once, the others while idle, so that no tap has to wait for all of them.
 */
export function GradualColumn({ pieces }: { pieces: readonly ReactElement[] }) {
  useThemeRepaint()
  const [drawn, setDrawn] = useState(AT_ONCE)
  const more = drawn < pieces.length
  useLayoutEffect(() => {
    if (more) return whenIdle(() => startTransition(() => setDrawn(drawn + AT_ONCE)))
  }, [more, drawn])
  return <View style={styles.column}>{pieces.slice(0, drawn)}</View>
}

const styles = themedSheet(() => ({ column: { gap: Spacing.two } }))
