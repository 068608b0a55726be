import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from './Panel'
import { Text } from './Text'

interface EmptyStateProps {
  title: string
  text: string
  /** Frames the panel in the accent colour, for a message that fills a whole page or pane. */
  accent?: boolean
  /** A button for what the text suggests. */
  children?: ReactNode
}

/** Shown in place of missing content: says why there is none, and what the player can do about it. */
export function EmptyState({ title, text, accent, children }: EmptyStateProps) {
  useThemeRepaint()
  return (
    <Panel accent={accent} title={title}>
      <View style={styles.content}>
        <Text tone="secondary">{text}</Text>
        {children}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ content: { gap: Spacing.three } }))
