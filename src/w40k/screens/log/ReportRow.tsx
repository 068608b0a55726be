/*
 * Lays out one labelled value with optional extras: a coloured bar, a second line, detachments and
 * a warning. The same content is used in two wrappers, and `wayToList` alone decides between them.
 * With it the row is a button with a chevron; without it the row is plain text.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'

interface ReportRowProps {
  label: string
  value: string
  sub?: string
  detachments?: readonly string[]
  /** Colour of the side that the row is about. */
  accent?: string
  /** A note that is shown as a warning. */
  note?: string
  /**
   * Press handlers that open the army. Leave them out if there is nothing to open.
   */
  wayToList?: PressHandlers
}

/** A row with one detail of a game. */
export function ReportRow(props: ReportRowProps) {
  const { label, value, sub, detachments = [], accent, note, wayToList } = props
  useThemeRepaint()
  const content = (
    <>
      {accent && <View style={[styles.bar, { backgroundColor: accent }]} />}
      <View style={styles.texts}>
        <Text variant="label" tone="muted">
          {label}
        </Text>
        <Text variant="subheading" numberOfLines={2}>
          {value}
        </Text>
        {sub ? (
          <Text variant="caption" tone="secondary" numberOfLines={1}>
            {sub}
          </Text>
        ) : null}
        {detachments.length > 0 && (
          <Text variant="caption" color={accent} numberOfLines={2}>
            {detachments.map(tg).join(' · ')}
          </Text>
        )}
        {note && (
          <Text variant="caption" tone="warning" numberOfLines={2}>
            {note}
          </Text>
        )}
      </View>
      {wayToList && <Icon name="chevron-right" size={16} color={accent ?? Palette.textMuted} />}
    </>
  )
  // A row that leads nowhere is a plain `View`, so screen readers don't announce it as a button.
  if (!wayToList) return <View style={styles.row}>{content}</View>
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Open the list: {value}', { value })}
      hitSlop={6}
      {...wayToList}
      style={styles.row}
    >
      {content}
    </Pressable>
  )
}

/**
 * The row centres its children, so the bar needs `alignSelf: 'stretch'` to run the full height of
 * the row. `flex: 1` gives the texts the width that the bar and the chevron leave over.
 */
const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  bar: { width: 4, borderRadius: 2, alignSelf: 'stretch' },
  texts: { flex: 1, minWidth: 0 },
}))
