import { useSyncExternalStore } from 'react'
import { tr } from '@/i18n/tr'
import { CheckboxRow } from '@/ui/CheckboxRow'
import {
  newListsBecomeActive,
  setNewListsActivePref,
  subscribeNewListsActive,
} from '@/w40k/lists/newListsActive'

/** Whether a new list, or force, becomes the one in use. */
export function NewListsActiveToggle({ label, accent }: { label?: string; accent?: string }) {
  const on = useSyncExternalStore(subscribeNewListsActive, newListsBecomeActive, newListsBecomeActive)
  return (
    <CheckboxRow
      on={on}
      onToggle={() => setNewListsActivePref(!on)}
      label={label ?? tr('New lists become active')}
      accent={accent}
    />
  )
}
