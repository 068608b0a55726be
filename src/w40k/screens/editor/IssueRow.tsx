import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { ValidationIssue } from '@/w40k/lists/records'

interface IssueRowProps {
  issue: ValidationIssue
  /** What mends it. */
  children?: ReactNode
}

/** Findings of one kind stand together and explain themselves once, under the last of them. */
export const explainedOnce = (issues: readonly ValidationIssue[]): ValidationIssue[] =>
  issues.map((issue, at) =>
    issues[at + 1]?.detail === issue.detail ? { ...issue, detail: undefined } : issue,
  )

/** One finding of the list checks. */
export function IssueRow({ issue: { severity, message, detail }, children }: IssueRowProps) {
  useThemeRepaint()
  const tone = severity === 'error' ? 'danger' : 'warning'
  return (
    <View style={styles.row}>
      <View style={[styles.dot, { backgroundColor: Palette[tone] }]} />
      <View style={styles.texts}>
        <Text variant="bodySm" tone={tone}>
          {message}
        </Text>
        {detail ? (
          <Text variant="caption" tone="muted">
            {detail}
          </Text>
        ) : null}
        {children}
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', gap: Spacing.two },
  dot: { width: 7, height: 7, borderRadius: 4, marginTop: 6 },
  texts: { flex: 1, gap: 2 },
}))
