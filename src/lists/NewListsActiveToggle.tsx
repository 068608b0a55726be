import { tr } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { newListsBecomeActive } from './newListsActive'

/** Lets the player choose whether a new list or force becomes the active one. */
export function NewListsActiveToggle({ label, accent }: { label?: string; accent?: string }) {
  const [on, setOn] = usePref(newListsBecomeActive)
  return (
    <CheckboxRow
      on={on}
      onToggle={() => setOn(!on)}
      label={label ?? tr('New lists become active')}
      accent={accent}
    />
  )
}
