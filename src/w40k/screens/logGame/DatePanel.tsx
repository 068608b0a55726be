import { DatePlayed } from '@/battle/DatePlayed'
import { tr } from '@/i18n/tr'
import { FormPanel } from '@/ui/FormPanel'
import { useForm } from './useForm'

/** The date on which the game was played. */
export function DatePanel() {
  const { form, change } = useForm()
  return (
    <FormPanel title={tr('Date')}>
      <DatePlayed date={form.date} onChange={(date) => change({ date })} />
    </FormPanel>
  )
}
