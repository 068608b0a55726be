import { type ReactElement, startTransition, useLayoutEffect, useState } from 'react'
import { View } from 'react-native'
import { whenIdle } from '@/platform/idle'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'

const AT_ONCE = 15

/** A long column: its first pieces come at once, the others in pauses, so that no tap waits for all of them. */
export function Gradually({ pieces }: { pieces: readonly ReactElement[] }) {
  useThemeRepaint()
  const [drawn, setDrawn] = useState(AT_ONCE)
  const more = drawn < pieces.length
  useLayoutEffect(() => {
    if (more) return whenIdle(() => startTransition(() => setDrawn(drawn + AT_ONCE)))
  }, [more, drawn])
  return <View style={styles.column}>{pieces.slice(0, drawn)}</View>
}

const styles = themedSheet(() => ({ column: { gap: Spacing.two } }))
