import type { StyleProp, TextStyle } from 'react-native'
import { themedSheet } from '@/theme/tokens'
import { TextField } from './TextField'

export interface FieldProps {
  value: string
  onChangeText: (text: string) => void
  placeholder?: string
  /** For screen readers only. */
  label: string
  multiline?: boolean
  maxLength?: number
  numeric?: boolean
  selectTextOnFocus?: boolean
  /** Called with the text when the field loses focus. In a field of one line, the return key has the same effect. */
  onCommit?: (text: string) => void
  style?: StyleProp<TextStyle>
}

/** A text field in a sheet, controlled by the caller. */
export function Field({ value, label, multiline, numeric, onCommit, style, ...input }: FieldProps) {
  return (
    <TextField
      {...input}
      value={value}
      accessibilityLabel={label}
      multiline={multiline}
      textAlignVertical={multiline ? 'top' : undefined}
      {...(numeric && NUMERIC_INPUT)}
      onBlur={onCommit && (() => onCommit(value))}
      style={[styles.field, multiline && styles.multiline, style]}
    />
  )
}

/** Input props for typing a whole number. */
export const NUMERIC_INPUT = {
  keyboardType: 'number-pad',
  returnKeyType: 'done',
  selectTextOnFocus: true,
} as const

const styles = themedSheet(() => ({
  field: { fontSize: 14 },
  multiline: { minHeight: 90, lineHeight: 20 },
}))
