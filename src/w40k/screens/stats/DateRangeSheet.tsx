/*
 * Lets the player pick a span of dates, either from fixed presets or on a calendar. The choice is
 * kept as a draft inside the dialog, and both ways of choosing write to that same draft. Only the
 * two buttons at the bottom report a range to the caller, who is also responsible for closing the
 * dialog afterwards.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tr, trk } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { RangeCalendar } from '@/ui/Calendar'
import { ChoiceCheck, ChoiceRow, choiceListStyle } from '@/ui/ChoiceRow'
import { Dialog } from '@/ui/Dialog'
import { type DateRange, detectPreset, presetRange, prettyDate, rangeLabel } from '@/ui/dates'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'

interface DateRangeSheetProps {
  visible: boolean
  range: DateRange
  accent: string
  onApply: (range: DateRange) => void
  onClose: () => void
}

/**
 * The first value of each pair has three uses: it is the React key, the argument for
 * `presetRange`, and what `detectPreset` is compared with to mark the selected row.
 */
const PRESETS = [
  ['all', trk('All Time')],
  [30, trk('Last 30 Days')],
  [90, trk('Last 90 Days')],
  [180, trk('Last 180 Days')],
] as const

/** Lets the player choose the dates between which games count. Nothing changes until they press "Apply" or "Clear". */
export function DateRangeSheet({ visible, onClose, ...props }: DateRangeSheetProps) {
  return (
    <Dialog visible={visible} onClose={onClose} testID="date-range">
      <Choice {...props} />
    </Dialog>
  )
}

/**
 * Follows the steps of picking: no start yet, a start without an end, then both. The last line
 * also covers a range that has an end but no start.
 */
function hintFor(range: DateRange): string {
  if (range.from && range.to) return rangeLabel(range)
  if (range.from) return tr('Start {from}. Now pick the end date.', { from: prettyDate(range.from) })
  return tr('Tap a start date, then an end date.')
}

function Choice({ range, accent, onApply }: Pick<DateRangeSheetProps, 'range' | 'accent' | 'onApply'>) {
  // The prop only provides the starting value. If `range` changes while this component stays
  // mounted, the draft is kept.
  const [pending, setPending] = useState(range)
  // Opens with the calendar showing if the current range matches none of the presets.
  const [custom, setCustom] = useState(() => detectPreset(range) === 'custom')
  // The explicit flag takes precedence over detection. Otherwise a press on "Custom Range" would
  // have no effect while the draft still equals a preset, and two dates picked by hand that happen
  // to match one would close the calendar.
  const preset = custom ? 'custom' : detectPreset(pending)
  return (
    <>
      <SheetScrollView contentContainerStyle={styles.content}>
        <SheetHeader
          eyebrow={tr('FILTER')}
          title={tr('Date Range')}
          caption={tr('Pick a window, or choose your own two dates on the calendar.')}
        />
        <View style={choiceListStyle} accessibilityRole="radiogroup">
          {PRESETS.map(([key, label]) => (
            <ChoiceRow
              key={key}
              radio
              selected={preset === key}
              onPress={() => {
                // Leaving custom mode hides the calendar, and the preset replaces any dates picked
                // so far. The other way round, "Custom Range" leaves the draft alone, so the
                // calendar starts with the preset's dates.
                setCustom(false)
                setPending(presetRange(key))
              }}
            >
              <Text style={styles.label}>{tr(label)}</Text>
              <ChoiceCheck on={preset === key} />
            </ChoiceRow>
          ))}
          <ChoiceRow radio selected={custom} onPress={() => setCustom(true)}>
            <View style={styles.label}>
              <Text>{tr('Custom Range')}</Text>
              {custom && pending.from && (
                <Text variant="caption" tone="accent" numberOfLines={1}>
                  {rangeLabel(pending)}
                </Text>
              )}
            </View>
            <ChoiceCheck on={custom} />
          </ChoiceRow>
        </View>
        {custom && (
          <>
            <RangeCalendar value={pending} onChange={setPending} accent={accent} />
            <Text variant="caption" tone="secondary" style={styles.hint}>
              {hintFor(pending)}
            </Text>
          </>
        )}
      </SheetScrollView>
      <AccentButton fullWidth title={tr('Apply')} onPress={() => onApply(pending)} />
      <AccentButton fullWidth variant="ghost" title={tr('Clear')} onPress={() => onApply({})} />
    </>
  )
}

const styles = themedSheet(() => ({
  content: { gap: Spacing.three },
  label: { flex: 1, minWidth: 0 },
  hint: { textAlign: 'center' },
}))
