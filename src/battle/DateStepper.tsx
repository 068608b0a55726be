/*
 * Shows a date between two arrow buttons and reports the neighbouring day through `onChange`,
 * without storing anything itself. The parent must pass the new date back in for the display to
 * move. The date in the middle can also be a button that leads to a calendar, if the parent
 * supplies the handlers for it.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { shiftDate } from '@/ui/dates'
import { IconButton } from '@/ui/IconButton'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { formatBattleDate } from './battleDate'

interface DateStepsProps {
  date: string
  onChange: (date: string) => void
  /** The last day that can be chosen. */
  latest?: string
  /**
   * Press handlers that open a calendar. Without them the date is plain text: its press area is
   * disabled, and it has neither the hint nor a label of its own.
   */
  wayToCalendar?: PressHandlers
}

/** A date with buttons to the day before and after. */
export function DateStepper({ date, onChange, latest, wayToCalendar }: DateStepsProps) {
  useThemeRepaint()
  const shown = formatBattleDate(date)
  // Compares texts, which works because ISO dates sort by time: "2024-05-09" comes before
  // "2024-05-10". A date beyond the latest day also blocks the next button, and without `latest`
  // there is no upper end.
  const isLatest = latest !== undefined && date >= latest
  return (
    <View style={styles.steps}>
      <IconButton
        icon="chevron-left"
        label={tr('Previous day')}
        onPress={() => onChange(shiftDate(date, -1))}
      />
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={
          wayToCalendar ? tr('Date played, {date}. Pick another day.', { date: shown }) : undefined
        }
        disabled={!wayToCalendar}
        {...wayToCalendar}
        style={styles.date}
      >
        <Text variant="subheading">{shown}</Text>
        {wayToCalendar && (
          <Text variant="caption" tone="muted">
            {tr('Tap to pick a day')}
          </Text>
        )}
      </Pressable>
      <IconButton
        icon="chevron-right"
        label={tr('Next day')}
        disabled={isLatest}
        onPress={() => onChange(shiftDate(date, 1))}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  steps: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  date: { flex: 1, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
}))
