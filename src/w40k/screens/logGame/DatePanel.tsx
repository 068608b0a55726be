import { DatePlayed } from '@/battle/DatePlayed'
import { tr } from '@/i18n/tr'
import { FormPanel } from '@/ui/FormPanel'
import { useGameForm } from './useGameForm'

/** The date on which the game was played. */
export function DatePanel() {
  const { form, change } = useGameForm()
  return (
    <FormPanel title={tr('Date')}>
      <DatePlayed date={form.date} onChange={(date) => change({ date })} />
    </FormPanel>
  )
}
