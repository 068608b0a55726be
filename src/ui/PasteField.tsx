import { themedSheet } from '@/theme/tokens'
import { TextField, type TextFieldProps } from './TextField'

/** A field for a pasted text, without autocorrection. */
export const PasteField = ({ style, ...input }: TextFieldProps) => (
  <TextField
    multiline
    autoCapitalize="none"
    autoCorrect={false}
    textAlignVertical="top"
    {...input}
    style={style ?? styles.paste}
  />
)

const styles = themedSheet(() => ({ paste: { minHeight: 160, maxHeight: 320 } }))
