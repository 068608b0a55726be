/*
 * Sets a new password, either for a signed-in player who proves who they are or after a recovery
 * code. A change needs the current password or an emailed code, and useCode picks which of the two
 * is asked for and sent. Every request goes through run from useAccountOperation, which supplies
 * the shared busy and error state. The page reports its end through onDone and leaves navigation
 * to its parent.
 */
import { useState } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { LinkButton } from '@/ui/LinkButton'
import { Notice } from '@/ui/Notice'
import {
  CodeField,
  LinkRow,
  MIN_CODE_LENGTH,
  MIN_PASSWORD_LENGTH,
  PasswordField,
  useAccountOperation,
} from './controls'
import { FormPage } from './FormPage'

interface NewPasswordProps {
  /** "reset" after a recovery code, which counts as proof instead of the current password. */
  reason: 'change' | 'reset'
  /**
   * True once the password has been saved, false from "Cancel", which is offered only for a
   * change.
   */
  onDone: (updated: boolean) => void
}

export function NewPassword({ reason, onDone }: NewPasswordProps) {
  const { user, sendProofCode, changePassword, updatePassword } = useAuth()
  const [current, setCurrent] = useState('')
  const [code, setCode] = useState('')
  const [useCode, setUseCode] = useState(false)
  const [password, setPassword] = useState('')
  const [repeated, setRepeated] = useState('')
  const [info, setInfo] = useState<string>()
  const { busy, error, run, clearError } = useAccountOperation()

  const changing = reason === 'change'
  // A reset needs no further proof. For a change, only the method on screen counts: a current
  // password typed earlier doesn't help once useCode is true.
  const proved = !changing || (useCode ? code.length >= MIN_CODE_LENGTH : current !== '')
  const longEnough = password.length >= MIN_PASSWORD_LENGTH
  // Including busy here blocks a second save while any operation is running, even the sending of a
  // code.
  const ready = proved && longEnough && password === repeated && !busy

  // The notice is set in the second callback, so it doesn't announce a code before the request has
  // gone through.
  const sendCode = () =>
    run(sendProofCode, () => setInfo(tr('New code sent to {trim}.', { trim: user?.email ?? '' })))

  function save() {
    // The confirm field calls save from the keyboard as well, where the button's disabled state
    // has no effect.
    if (!ready) return
    // Holds only the proof on screen, even if the other field was filled before. A reset ignores
    // it and calls updatePassword with the new password alone.
    const proof = useCode ? { code } : { current }
    void run(
      () => (changing ? changePassword(proof, password) : updatePassword(password)),
      () => onDone(true),
    )
  }

  const saveTitle = changing ? tr('Save Password') : tr('Set Password & Sign In')
  return (
    <FormPage title={tr('New Password')} heading={tr('Set a new password')}>
      {changing && !useCode && (
        <>
          <PasswordField
            label={tr('Current password')}
            placeholder={tr('Your password')}
            value={current}
            onChangeText={setCurrent}
          />
          <LinkButton
            label={tr('No password yet? Email me a code')}
            disabled={busy}
            onPress={() => {
              // Switches before the request finishes, so the code field is already there while the
              // email is on its way. An error still shows, as its notice belongs to both views.
              setUseCode(true)
              void sendCode()
            }}
          />
        </>
      )}
      {changing && useCode && (
        <>
          <Notice text={info} tone="secondary" />
          <CodeField value={code} onChangeText={setCode} />
          <LinkRow>
            <LinkButton label={tr('Resend code')} disabled={busy} onPress={() => void sendCode()} />
            <LinkButton
              label={tr('Use my password')}
              onPress={() => {
                // The typed code and password both stay in state; only the proof that counts
                // changes.
                setUseCode(false)
                // An error about the code would make no sense beside the password field.
                clearError()
              }}
            />
          </LinkRow>
        </>
      )}
      <PasswordField
        label={tr('New password')}
        placeholder={tr('At least 6 characters')}
        autoComplete="new-password"
        value={password}
        onChangeText={setPassword}
      />
      <PasswordField
        label={tr('Confirm password')}
        placeholder={tr('Re-enter password')}
        autoComplete="new-password"
        value={repeated}
        onChangeText={setRepeated}
        onSubmitEditing={save}
      />
      <Notice text={error} tone="danger" />
      <AccentButton fullWidth title={busy ? tr('Saving…') : saveTitle} disabled={!ready} onPress={save} />
      {longEnough && repeated !== '' && password !== repeated && (
        <Notice text={tr('Passwords don’t match.')} tone="danger" />
      )}
      {changing && (
        <AccentButton fullWidth variant="ghost" title={tr('Cancel')} onPress={() => onDone(false)} />
      )}
    </FormPage>
  )
}
