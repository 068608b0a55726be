import { cutText } from '@/i18n/cutText'
import { Field, type FieldProps } from './Field'
import { useSaveOnLeaving, useTypedText } from './typedText'

interface AutoSaveFieldProps extends Omit<FieldProps, 'value' | 'onChangeText' | 'onCommit' | 'maxLength'> {
  /** The stored text. The field follows it, except while the player types. */
  stored?: string
  longest?: number
  /** Called with the changed text, trimmed, once the player leaves the field or its page. */
  onSave: (text: string) => void
}

/** A text field that saves its text automatically. */
export function AutoSaveField({ stored, longest, onSave, ...field }: AutoSaveFieldProps) {
  const { typed, setTyped, latest, held } = useTypedText(stored)
  const save = (pausing = false) => {
    if (latest.current === held.current) return
    const text = latest.current.trim()
    // Show the old text until `onSave` has stored the new one. If the caller doesn't store it, the old text stays.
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
