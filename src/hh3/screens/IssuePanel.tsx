/*
 * Turns a list of rule texts into a red panel, one row for each text. A row whose issue has a
 * known slot gets a chevron and becomes a button that leads there, while the others stay plain
 * text. `issues` and `places` are matched by index, so the caller must build both in the same
 * order.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { capital } from '@/basics/names'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { IssueMark } from '@/ui/IssueMark'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'

interface Place {
  detKey: string
  slotKey: string
}

interface IssuePanelProps {
  issues: readonly string[]
  /** The slot in which each issue can be fixed. */
  places?: readonly (Place | undefined)[]
  /**
   * Gives the press handlers for a slot. Without it, a row with a place is still drawn as a button
   * but gets no handlers.
   */
  wayOf?: (place: Place) => PressHandlers
  testID?: string
}

/** Lists the rules that a force or a unit breaks. */
export const IssuePanel = memo(function IssuePanel({ issues, places = [], wayOf, testID }: IssuePanelProps) {
  useThemeRepaint()
  // With no issues the panel disappears entirely, so callers can render it unconditionally.
  if (!issues.length) return null
  return (
    <Panel accent accentColor={Palette.danger} testID={testID}>
      <View style={styles.issues}>
        {issues.map((issue, at) => {
          // Include the index, since two units may have the same issue.
          const key = `${at} ${issue}`
          // `undefined` when `places` is shorter than `issues` or has a gap here.
          const place = places[at]
          const row = (
            <View key={key} style={styles.issue}>
              <IssueMark severity="error" />
              <Text variant="bodySm" tone="danger" style={styles.text}>
                {capital(issue)}
              </Text>
              {place && <Icon name="chevron-right" size={16} color={Palette.textMuted} />}
            </View>
          )
          // The row carries the key itself, since here it is the direct child of the list.
          if (!place) return row
          return (
            <Pressable
              key={key}
              accessibilityRole="button"
              hitSlop={HIT_SLOP}
              {...wayOf?.({ detKey: place.detKey, slotKey: place.slotKey })}
            >
              {row}
            </Pressable>
          )
        })}
      </View>
    </Panel>
  )
})

/**
 * Widens the touch area by 4 above and below without changing the layout.
 */
const HIT_SLOP = { top: 4, bottom: 4 }

const styles = themedSheet(() => ({
  issues: { gap: Spacing.one + 2 },
  issue: { flexDirection: 'row', gap: Spacing.two },
  text: { flex: 1 },
}))
