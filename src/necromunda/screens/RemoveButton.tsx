import { tr } from '@/i18n/tr'
import { IconButton } from '@/ui/IconButton'
import { askToRemove } from './askToRemove'

interface RemoveButtonProps {
  name: string
  /** What else the removal changes. */
  message?: string
  onRemove: () => void
}

/** Removes an entry that took some typing or rolling, so it asks first. */
export const RemoveButton = ({ name, message, onRemove }: RemoveButtonProps) => (
  <IconButton
    icon="close"
    label={tr('Remove {name}', { name })}
    onPress={() => askToRemove(name, onRemove, message)}
  />
)
