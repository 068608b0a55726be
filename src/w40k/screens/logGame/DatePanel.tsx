import { useState } from 'react'
import { View } from 'react-native'
import { DateSteps } from '@/battle/DateSteps'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { DayCalendar } from '@/ui/Calendar'
import { Chip } from '@/ui/Chip'
import { isoDaysAgo } from '@/ui/dates'
import { PickerSheet } from '@/ui/PickerSheet'
import { todayISO } from '@/w40k/battle/store/battleRecord'
import { FormPanel } from '../shared/FormPanel'
import { useForm } from './useForm'

/** When it was played. */
export function DatePanel() {
  const { form, change } = useForm()
  const [open, setOpen] = useState(false)
  return (
    <FormPanel title={tr('Date')}>
      <DateSteps
        date={form.date}
        latest={todayISO()}
        onChange={(date) => change({ date })}
        onOpen={() => setOpen(true)}
      />
      <PickerSheet
        visible={open}
        onClose={() => setOpen(false)}
        eyebrow={tr('LOG BATTLE')}
        title={tr('Date Played')}
      >
        <Days
          date={form.date}
          onPick={(date) => {
            change({ date })
            setOpen(false)
          }}
        />
      </PickerSheet>
    </FormPanel>
  )
}

function Days({ date, onPick }: { date: string; onPick: (date: string) => void }) {
  const [quick] = useState(() => [
    { label: tr('Today'), day: isoDaysAgo(0) },
    { label: tr('Yesterday'), day: isoDaysAgo(1) },
    { label: tr('A week ago'), day: isoDaysAgo(7) },
  ])
  return (
    <>
      <View style={styles.chips}>
        {quick.map(({ label, day }) => (
          <Chip key={day} small label={label} on={day === date} onPress={() => onPick(day)} />
        ))}
      </View>
      <DayCalendar value={date} onChange={onPick} />
    </>
  )
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
