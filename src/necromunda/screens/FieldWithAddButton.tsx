import { useRef, useState } from 'react'
import { View } from 'react-native'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Field } from '@/ui/Field'
import { rowStyles } from '@/ui/rowStyles'
import { useSaveOnLeaving } from '@/ui/typedText'
import { NAME_MAX } from '../lists/gang'

interface AddFieldProps {
  label: string
  placeholder: string
  /** Called with the trimmed text, which is never empty. */
  onAdd: (text: string) => void
  /**
   * Adds the text only when "Add" is pressed. Otherwise it is also added when the player leaves the field or the page.
   */
  onlyByButton?: boolean
}

/** Field that adds the typed text to a list. */
export function FieldWithAddButton({ label, placeholder, onAdd, onlyByButton = false }: AddFieldProps) {
  const [text, setText] = useState('')
  // The typed text again, but cleared at once: `add` can run twice before the next render.
  const typed = useRef('')
  const type = (next: string) => {
    typed.current = cutText(next, NAME_MAX)
    setText(typed.current)
  }
  const add = () => {
    const entry = typed.current.trim()
    if (!entry) return
    type('')
    onAdd(entry)
  }
  const leave = onlyByButton ? () => {} : add
  useSaveOnLeaving(leave)
  return (
    <View style={rowStyles.row}>
      <View style={rowStyles.name}>
        <Field label={label} placeholder={placeholder} value={text} onChangeText={type} onCommit={leave} />
      </View>
      <AccentButton size="sm" variant="outline" title={tr('Add')} disabled={!text.trim()} onPress={add} />
    </View>
  )
}
