import type { ReactNode } from 'react'
import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { IssueMark } from '@/ui/IssueMark'
import { Text } from '@/ui/Text'
import type { ValidationIssue } from '@/w40k/lists/records'

interface IssueRowProps {
  issue: ValidationIssue
  /** Shows the unit that the issue is about, if it is about one. */
  onUnit?: (uid: string) => void
  /** A button that fixes the issue. */
  children?: ReactNode
}

/** If consecutive issues have the same explanation, only the last one keeps it. */
export const withoutRepeatedExplanations = (issues: readonly ValidationIssue[]): ValidationIssue[] =>
  issues.map((issue, at) =>
    issues[at + 1]?.detail === issue.detail ? { ...issue, detail: undefined } : issue,
  )

/** One issue found by the list checks. */
export function IssueRow({ issue, onUnit, children }: IssueRowProps) {
  useThemeRepaint()
  const { severity, message, detail, uid } = issue
  const tone = severity === 'error' ? 'danger' : 'warning'
  const lead = uid !== undefined && onUnit && (() => onUnit(uid))
  const row = (
    <View style={styles.row}>
      <IssueMark severity={severity} />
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
      {lead && <Icon name="chevron-right" size={16} color={Palette.textMuted} />}
    </View>
  )
  if (!lead) return row
  return (
    <Pressable accessibilityRole="button" hitSlop={HIT_SLOP} onPress={lead}>
      {row}
    </Pressable>
  )
}

const HIT_SLOP = { top: 4, bottom: 4 }

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', gap: Spacing.two },
  texts: { flex: 1, gap: 2 },
}))
