/*
 * Lets a date be changed in two ways that share one `onChange`: the stepper moves it by a day and
 * leaves the page as it is, while the sheet offers quick choices and a calendar. The date itself
 * belongs to the parent, and only the open state of the sheet is held here.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { DayCalendar } from '@/ui/Calendar'
import { Chip } from '@/ui/Chip'
import { isoDaysAgo, todayIso } from '@/ui/dates'
import { PickerSheet } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { DateStepper } from './DateStepper'

interface DatePlayedProps {
  date: string
  onChange: (date: string) => void
}

/** Lets the player set the date of a finished game, day by day or from a calendar. */
export function DatePlayed({ date, onChange }: DatePlayedProps) {
  const calendar = useSheetController<'days'>()
  return (
    <>
      <DateStepper date={date} latest={todayIso()} onChange={onChange} wayToCalendar={calendar.way('days')} />
      <SheetHost of={calendar}>
        {(_, isOpen) => (
          <PickerSheet
            visible={isOpen}
            onClose={calendar.close}
            eyebrow={tr('LOG BATTLE')}
            title={tr('Date Played')}
          >
            <Days
              date={date}
              onChange={(day) => {
                // Both the quick choices and the calendar end up here, so one tap on a day is
                // enough to choose it and close the sheet.
                onChange(day)
                calendar.close()
              }}
            />
          </PickerSheet>
        )}
      </SheetHost>
    </>
  )
}

function Days({ date, onChange }: DatePlayedProps) {
  // The initialiser runs only when the component mounts, so the three days stay the same while it
  // re-renders. A chip is lit if its day equals the chosen date.
  const [quick] = useState(() => [
    { label: tr('Today'), day: isoDaysAgo(0) },
    { label: tr('Yesterday'), day: isoDaysAgo(1) },
    { label: tr('A week ago'), day: isoDaysAgo(7) },
  ])
  return (
    <>
      <View style={rowStyles.pills}>
        {quick.map(({ label, day }) => (
          <Chip key={day} small label={label} on={day === date} onPress={() => onChange(day)} />
        ))}
      </View>
      <DayCalendar value={date} onChange={onChange} />
    </>
  )
}
