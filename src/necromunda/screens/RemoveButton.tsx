import { tr } from '@/i18n/tr'
import { IconButton } from '@/ui/IconButton'
import { askToRemove } from './askToRemove'

interface RemoveButtonProps {
  name: string
  /** What else it changes. */
  message?: string
  onRemove: () => void
}

/** At the end of an entry that took some typing or rolling: it asks first. */
export const RemoveButton = ({ name, message, onRemove }: RemoveButtonProps) => (
  <IconButton
    icon="close"
    label={tr('Remove {name}', { name })}
    onPress={() => askToRemove(name, onRemove, message)}
  />
)
