import { memo, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { inkOn, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import {
  addMonths,
  type DateRange,
  inRange,
  isEndpoint,
  type MonthDay,
  monthGrid,
  monthOf,
  monthTitle,
  todayIso,
  toggleRangeDate,
  weekdayInitials,
} from './dates'
import { Icon } from './Icon'
import { Text } from './Text'

interface DayLook {
  picked: boolean
  between: boolean
}

interface CalendarProps<T> {
  value: T
  onChange: (value: T) => void
  accent?: string
}

interface DayCalendarProps extends CalendarProps<string> {
  /** Future days can be picked too. */
  future?: boolean
}

/** Picks one day, today at the latest unless `future` is set. */
export const DayCalendar = ({ value, onChange, accent, future }: DayCalendarProps) => (
  <Month
    start={value}
    accent={accent}
    future={future}
    lookOf={(iso) => ({ picked: iso === value, between: false })}
    onPick={onChange}
  />
)

/** Picks a first and a last day, today at the latest. */
export const RangeCalendar = ({ value, onChange, accent }: CalendarProps<DateRange>) => (
  <Month
    start={value.to ?? value.from}
    accent={accent}
    lookOf={(iso) => {
      const picked = isEndpoint(iso, value)
      return { picked, between: !picked && inRange(iso, value) }
    }}
    onPick={(iso) => onChange(toggleRangeDate(value, iso))}
  />
)

interface MonthProps {
  /** Any day of the month that is shown first. */
  start: Parameters<typeof monthOf>[0]
  accent?: string
  future?: boolean
  lookOf: (iso: string) => DayLook
  onPick: (iso: string) => void
}

function Month({ start, accent, future = false, lookOf, onPick }: MonthProps) {
  const { faction } = useFactionTheme()
  const tint = accent ?? faction.accent
  const [month, setMonth] = useState(() => monthOf(start))
  const [today] = useState(todayIso)
  return (
    <View style={styles.frame}>
      <View style={styles.head}>
        <MonthButton months={-1} tint={tint} onPress={() => setMonth(addMonths(month, -1))} />
        <Text variant="subheading" numberOfLines={1} style={styles.title}>
          {monthTitle(month)}
        </Text>
        <MonthButton months={1} tint={tint} onPress={() => setMonth(addMonths(month, 1))} />
      </View>
      <View style={styles.week}>
        {weekdayInitials().map((initial, day) => (
          <Text key={day} variant="label" tone="muted" style={styles.weekday}>
            {initial}
          </Text>
        ))}
      </View>
      {monthGrid(month.year, month.month).map((week) => (
        <View key={week[0]!.iso} style={styles.week}>
          {week.map((day) => {
            const { picked, between } = lookOf(day.iso)
            return (
              <Day
                key={day.iso}
                {...day}
                picked={picked}
                between={between}
                disabled={!future && day.iso > today}
                tint={tint}
                onPick={onPick}
              />
            )
          })}
        </View>
      ))}
    </View>
  )
}

function MonthButton({ months, tint, onPress }: { months: 1 | -1; tint: string; onPress: () => void }) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={months < 0 ? tr('Previous month') : tr('Next month')}
      hitSlop={10}
      onPress={onPress}
      style={({ pressed }) => [styles.monthButton, pressed && styles.pressed]}
    >
      <View style={months < 0 && styles.turned}>
        <Icon name="chevron-right" size={16} color={tint} />
      </View>
    </Pressable>
  )
}

const DAY_SLOP = { top: 2, bottom: 2 }

interface DayProps extends MonthDay, DayLook {
  disabled: boolean
  tint: string
  onPick: (iso: string) => void
}

const Day = memo(function Day(props: DayProps) {
  const { iso, day, inMonth, isToday, picked, between, disabled, tint, onPick } = props
  useThemeRepaint()
  const faded = !inMonth || disabled
  let ink: string = Palette.text
  if (picked) ink = inkOn(tint)
  else if (faded) ink = Palette.textMuted
  else if (between) ink = tint
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={iso}
      accessibilityState={{ selected: picked, disabled }}
      disabled={disabled}
      hitSlop={DAY_SLOP}
      onPress={() => onPick(iso)}
      style={[styles.day, faded && styles.faded]}
    >
      <View
        style={[
          styles.square,
          between && { backgroundColor: hexToRgba(tint, 0.16) },
          picked && { backgroundColor: tint },
          isToday && !picked && { borderWidth: 1, borderColor: hexToRgba(tint, 0.75) },
        ]}
      >
        <Text variant="bodySm" color={ink}>
          {day}
        </Text>
      </View>
    </Pressable>
  )
})

const styles = themedSheet(() => ({
  frame: { gap: Spacing.one },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, marginBottom: Spacing.one },
  title: { flex: 1, textAlign: 'center' },
  monthButton: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  pressed: { opacity: 0.6 },
  turned: { transform: [{ rotate: '180deg' }] },
  week: { flexDirection: 'row' },
  weekday: { flex: 1, textAlign: 'center', fontSize: 10, letterSpacing: 0.6 },
  day: { flex: 1, alignItems: 'center', paddingVertical: 3 },
  faded: { opacity: 0.55 },
  square: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.sm,
  },
}))
