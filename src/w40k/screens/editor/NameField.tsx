import { cutText } from '@/i18n/cutText'
import { TextField, type TextFieldProps } from '@/ui/TextField'
import { useSaveOnLeaving, useTypedText } from '@/ui/typedText'
import { MAX_NAME_LENGTH, truncatedName } from '@/w40k/lists/modelNames'

interface NameFieldProps
  extends Pick<TextFieldProps, 'label' | 'accessibilityLabel' | 'placeholder' | 'autoFocus'> {
  name: string
  locked: boolean
  /** Called with the new name once the player has finished typing; an empty one removes the name. */
  onName: (name: string) => void
}

/** Text field for a name that the player gives to something. */
export function NameField({ name, locked, onName, ...field }: NameFieldProps) {
  const { typed, setTyped, latest, held } = useTypedText(name)
  const save = () => {
    if (latest.current === held.current) return
    const next = truncatedName(latest.current)
    setTyped(next)
    if (next !== held.current) onName(next)
  }
  useSaveOnLeaving(save)
  return (
    <TextField
      {...field}
      editable={!locked}
      returnKeyType="done"
      value={typed}
      onChangeText={(text) => setTyped(cutText(text, MAX_NAME_LENGTH))}
      onBlur={save}
    />
  )
}
