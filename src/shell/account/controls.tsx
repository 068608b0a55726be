/*
 * Holds the building blocks that account forms share: a hook that runs an operation and tracks its
 * progress and error, input fields with the keyboard and autofill settings for their content, and
 * small layout and text pieces. The fields take their value and handlers from the form; only the
 * password field has state of its own, for showing or hiding the text.
 */
import { type ReactNode, useState } from 'react'
import { type TextInputProps, View } from 'react-native'
import type { AccountOutcome } from '@/account/accounts'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { LinkButton } from '@/ui/LinkButton'
import { Text } from '@/ui/Text'
import { TextField, type TextFieldProps } from '@/ui/TextField'

export const MIN_PASSWORD_LENGTH = 6
/**
 * `CodeField` doesn't enforce this minimum: shorter codes reach its handler too.
 */
export const MIN_CODE_LENGTH = 6
const MAX_CODE_LENGTH = 8

/** Runs one operation of a form at a time. If it fails, the error is shown, and the fields keep their text. */
export function useAccountOperation() {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  // Resolves to true on success, so a caller can either await the answer or pass `succeeded`. That
  // callback runs after `busy` is cleared, and is skipped if the outcome has an error. Failures
  // are expected as an `error` in the outcome, not as a rejection.
  async function run(operation: () => Promise<AccountOutcome>, succeeded?: () => void) {
    setBusy(true)
    setError(undefined)
    const outcome = await operation()
    setBusy(false)
    if (outcome.error) setError(outcome.error)
    else succeeded?.()
    return !outcome.error
  }
  return { busy, error, run, clearError: () => setError(undefined) }
}

type Input = Pick<TextInputProps, 'value' | 'onChangeText' | 'onSubmitEditing'>

export function EmailField(input: Input) {
  return (
    <TextField
      {...input}
      label={tr('Email')}
      placeholder={tr('you@example.com')}
      autoCapitalize="none"
      autoCorrect={false}
      autoComplete="email"
      keyboardType="email-address"
    />
  )
}

/**
 * `autoComplete` comes before the spread, so a form can override it, for example for a new
 * password. The properties after the spread can't be overridden. The label also names the field in
 * the show and hide button's accessibility text.
 */
export function PasswordField({
  label = tr('Password'),
  placeholder,
  ...input
}: Omit<TextFieldProps, 'right'>) {
  const [hidden, setHidden] = useState(true)
  return (
    <TextField
      autoComplete="current-password"
      {...input}
      label={label}
      placeholder={placeholder ?? tr('Password')}
      secureTextEntry={hidden}
      autoCapitalize="none"
      autoCorrect={false}
      right={
        <LinkButton
          small
          label={hidden ? tr('SHOW') : tr('HIDE')}
          accessibilityLabel={
            hidden ? tr('Show {name}', { name: label }) : tr('Hide {name}', { name: label })
          }
          onPress={() => setHidden(!hidden)}
        />
      }
    />
  )
}

/**
 * The handler is required here, and is given the cleaned code, not the raw text.
 */
interface CodeFieldProps extends Omit<Input, 'onChangeText'> {
  onChangeText: (code: string) => void
}

/**
 * Pasted codes may contain spaces or dashes, so everything but digits is removed before the length
 * is cut: "1234-56789" becomes "123456789", then "12345678". Cutting first would lose a digit to
 * the dash.
 */
export function CodeField({ onChangeText, ...input }: CodeFieldProps) {
  return (
    <TextField
      {...input}
      onChangeText={(text) => onChangeText(text.replace(/[^0-9]/g, '').slice(0, MAX_CODE_LENGTH))}
      accessibilityLabel={tr('Enter Code')}
      placeholder="00000000"
      keyboardType="number-pad"
      autoComplete="one-time-code"
      autoFocus
      style={styles.code}
    />
  )
}

/** Container for a panel's fields and buttons. */
export function Form({ children }: { children: ReactNode }) {
  return <View style={styles.form}>{children}</View>
}

export function LinkRow({ children }: { children: ReactNode }) {
  return <View style={styles.links}>{children}</View>
}

export function Brand() {
  const { faction } = useFactionTheme()
  return (
    <View style={styles.brand}>
      <Text variant="hero" color={faction.accentBright} style={styles.wordmark}>
        QUORVEL
      </Text>
      <Text variant="caption" tone="muted" style={styles.tagline}>
        {tr('SYNC YOUR ARMIES ACROSS DEVICES')}
      </Text>
    </View>
  )
}

export function CentredCaption({ children }: { children: string }) {
  return (
    <Text variant="caption" tone="muted" style={styles.caption}>
      {children}
    </Text>
  )
}

/**
 * As a component, it calls `tr` when it renders, not once when the module is loaded.
 */
export const OfflineFooter = () => (
  <CentredCaption>
    {tr(
      'Signing in saves your lists to the cloud and syncs them across devices. The app works fully offline without an account.',
    )}
  </CentredCaption>
)

const styles = themedSheet(() => ({
  form: { gap: Spacing.three },
  code: { textAlign: 'center', fontSize: 26, letterSpacing: 8 },
  links: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', gap: Spacing.three },
  brand: { alignItems: 'center', gap: Spacing.one, paddingVertical: Spacing.three },
  wordmark: { letterSpacing: 6 },
  tagline: { letterSpacing: 2, textAlign: 'center' },
  caption: { textAlign: 'center' },
}))
