import { cutText } from '@/i18n/cutText'
import { Field, type FieldProps } from './Field'
import { useSaveOnLeaving, useTyped } from './typedText'

interface SavedFieldProps extends Omit<FieldProps, 'value' | 'onChangeText' | 'onCommit' | 'maxLength'> {
  /** What is stored. The field follows it, but for what is being typed. */
  stored?: string
  longest?: number
  /** Gets a text that was changed, without the blanks around it, once the field or its page is left. */
  onSave: (text: string) => void
}

/** A field that saves itself. */
export function SavedField({ stored, longest, onSave, ...field }: SavedFieldProps) {
  const { typed, setTyped, latest, held } = useTyped(stored)
  const save = (pausing = false) => {
    if (latest.current === held.current) return
    const text = latest.current.trim()
    // From here on it shows what the caller makes of it.
    if (!pausing) setTyped(held.current)
    if (text !== held.current) onSave(text)
  }
  useSaveOnLeaving(save, field.multiline ? typed : undefined)
  return (
    <Field
      {...field}
      value={typed}
      onChangeText={(text) => setTyped(longest ? cutText(text, longest) : text)}
      onCommit={() => save()}
    />
  )
}
