import { tr } from '@/i18n/tr'
import { TextField } from '@/ui/TextField'

/** Room for an "@" before the longest handle. */
const HANDLE_MAX = 25

interface HandleFieldProps {
  value: string
  onChange: (text: string) => void
  onSend: () => void
}

/** Takes the handle of another player. */
export const HandleField = ({ value, onChange, onSend }: HandleFieldProps) => (
  <TextField
    accessibilityLabel={tr('Handle')}
    placeholder={tr('@handle')}
    autoCapitalize="none"
    autoCorrect={false}
    maxLength={HANDLE_MAX}
    returnKeyType="send"
    value={value}
    onChangeText={onChange}
    onSubmitEditing={onSend}
  />
)
