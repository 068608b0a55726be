import { memo } from 'react'
import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { IssueMark } from '@/ui/IssueMark'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'

interface IssuePanelProps {
  issues: readonly string[]
  testID?: string
}

/** What a force or a unit breaks, one line each. */
export const IssuePanel = memo(function IssuePanel({ issues, testID }: IssuePanelProps) {
  useThemeRepaint()
  if (!issues.length) return null
  return (
    <Panel accent accentColor={Palette.danger} testID={testID}>
      <View style={styles.issues}>
        {issues.map((issue, at) => (
          // Two units may break a rule in the same words.
          <View key={`${at} ${issue}`} style={styles.issue}>
            <IssueMark severity="error" />
            <Text variant="bodySm" tone="danger" style={styles.text}>
              {issue}
            </Text>
          </View>
        ))}
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({
  issues: { gap: Spacing.one + 2 },
  issue: { flexDirection: 'row', gap: Spacing.two },
  text: { flex: 1 },
}))
