/*
 * Shows a checkbox for a preference that is kept outside React: a toggle writes it there, and the
 * subscription brings the new value back.
 */
import { useSyncExternalStore } from 'react'
import { tr } from '@/i18n/tr'
import {
  newListsBecomeActive,
  setNewListsActivePref,
  subscribeNewListsActive,
} from '@/rosters/newListsActive'
import { CheckboxRow } from '@/ui/CheckboxRow'

/** Whether a new list, or force, becomes the one in use. */
export function NewListsActiveToggle({ label, accent }: { label?: string; accent?: string }) {
  // The third argument is the snapshot for server rendering.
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
