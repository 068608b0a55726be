/*
 * The account page for players who aren't signed in: signing in by password or emailed code,
 * creating an account, and asking for a password reset. The mode says which form is in use and the
 * view whether the page shows that form or the entry of a code. Asking for a code leads through
 * openCodeView to the code view, where verify finishes what the mode began. A draft with the mode
 * and address lets the code view reopen after a restart. All form requests share one busy flag and
 * one error through run.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import type { CodeType } from '@/account/accounts'
import { tr, trk } from '@/i18n/tr'
import { forgetDraft, keepDraft, readDraft } from '@/prefs/drafts'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { LanguagePanel } from '@/ui/LanguagePanel'
import { LinkButton } from '@/ui/LinkButton'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { confirmSignOut } from './confirmSignOut'
import {
  Brand,
  CentredCaption,
  CodeField,
  EmailField,
  Form,
  LinkRow,
  MIN_CODE_LENGTH,
  MIN_PASSWORD_LENGTH,
  OfflineFooter,
  PasswordField,
  useAccountOperation,
} from './controls'
import { FormPage } from './FormPage'
import { SocialAuth } from './SocialAuth'

/**
 * "signin" and "signup" share the password form at the end of the component; the other two have
 * pages of their own.
 */
type Mode = 'signin' | 'signup' | 'emailcode' | 'forgot'

/**
 * The type that verify passes along with the code. Its keys also serve as the list of valid modes
 * when a draft is read back.
 */
const CODE_TYPE: Record<Mode, CodeType> = {
  signin: 'email',
  signup: 'signup',
  emailcode: 'email',
  forgot: 'recovery',
}
/**
 * Where "Back" leads from the code view. Each mode returns to its own form except "emailcode",
 * which goes to the password sign-in.
 */
const BACK_TO: Record<Mode, Mode> = {
  signin: 'signin',
  signup: 'signup',
  emailcode: 'signin',
  forgot: 'forgot',
}

/**
 * Key of the draft with the address that a code was sent to. The phone may close the app while the player reads the
 * email.
 */
const SENT_CODE = 'code'
/** How long a code is valid, as its email says. */
const GOOD_MS = 60 * 60_000

/**
 * Reads the draft back and accepts it only if both parts have the right form, since stored data
 * may come from anywhere in the app's past. A missing mode becomes the string "undefined", which
 * is no key of CODE_TYPE. Object.hasOwn also turns down inherited names such as "toString", which
 * the in operator would accept.
 */
function sentCode(): { mode: Mode; email: string } | undefined {
  const { mode, email } = readDraft(SENT_CODE, undefined, GOOD_MS) ?? {}
  return typeof email === 'string' && Object.hasOwn(CODE_TYPE, String(mode))
    ? { mode: mode as Mode, email }
    : undefined
}

/**
 * Trims for display only; the address in state stays as typed.
 */
const toldSent = (email: string) => tr('We emailed a sign-in code to {trim}.', { trim: email.trim() })

/**
 * What to tell players who have just left their account: that it was deleted, or that their last changes on this device
 * haven't reached it.
 */
export type SignOutOutcome = 'deleted' | 'unsent'

/**
 * Holds the untranslated keys, marked with trk. They are translated by tr at render, so the
 * message follows the language even if the player switches it on this page.
 */
const LEFT_WORDS: Record<SignOutOutcome, string> = {
  deleted: trk('Your account has been deleted.'),
  unsent: trk(
    'Your last changes haven’t reached your account. They stay on this device, and are sent once you sign in here again.',
  ),
}

interface SignedOutProps {
  /** Set if the player has just left their account. */
  left?: SignOutOutcome
  /** Called with true before a recovery code is verified, and with false if that fails. */
  onRecovering: (recovering: boolean) => void
}

export function SignedOut({ left, onRecovering }: SignedOutProps) {
  const auth = useAuth()
  // The function itself is passed to useState, so the draft is read once on mount. Later changes
  // to the draft don't disturb the states that start from it.
  const [sent] = useState(sentCode)
  const [mode, setMode] = useState<Mode>(sent?.mode ?? 'signin')
  // With a draft, the page opens directly on the code view, with the mode, address and notice
  // restored. The password isn't part of the draft and starts empty.
  const [view, setView] = useState<'form' | 'code'>(sent ? 'code' : 'form')
  const [email, setEmail] = useState(sent?.email ?? '')
  const [password, setPassword] = useState('')
  const [code, setCode] = useState('')
  const [info, setInfo] = useState(sent && toldSent(sent.email))
  // The cleanup drops the draft when the page is left in the ordinary way. If the system ends the
  // app instead, no cleanup runs, and the draft is there for the next start.
  usePageEffect(() => () => forgetDraft(SENT_CODE), [])
  const { busy, error, run, clearError } = useAccountOperation()

  const emailValid = /.+@.+\..+/.test(email)

  // Starts the other form afresh but keeps the address, so the player needn't type it again.
  // Forgetting the draft matters too, or a restart would bring back the code view that was just
  // left.
  function switchTo(next: Mode) {
    forgetDraft(SENT_CODE)
    setMode(next)
    setView('form')
    clearError()
    setInfo(undefined)
    setPassword('')
    setCode('')
  }

  // Shows the notice and renews the draft together, so a resent code is remembered like the first
  // one.
  function tellSent(told: string) {
    setInfo(told)
    keepDraft(SENT_CODE, { mode, email })
  }

  /**
   * Opens the code view of the form that asked for the code, even if the player has opened another form in the
   * meantime.
   */
  function openCodeView() {
    // Not a no-op: this function belongs to the render in which the request began, so mode is the
    // value from then. If the player asked for a code under "emailcode" and moved to "signin"
    // before the answer, this sets "emailcode" again, and verify uses the matching code type.
    setMode(mode)
    setCode('')
    setView('code')
    tellSent(toldSent(email))
  }

  // Gates both the button and verify, so a code can't be submitted twice while the first attempt
  // is running.
  const codeReady = code.length >= MIN_CODE_LENGTH && !busy

  async function verify() {
    // Needed because the code field can submit from the keyboard, past the disabled button.
    if (!codeReady) return
    const recovering = mode === 'forgot'
    // Verifying the code signs the user in. Before that, the page has to know that a new password is to be chosen.
    if (recovering) onRecovering(true)
    const verified = await run(() => auth.verifyCode(email, code, CODE_TYPE[mode], password))
    // Takes the announcement back, so that a wrong recovery code doesn't leave the parent
    // expecting a new password.
    if (recovering && !verified) onRecovering(false)
  }

  // Repeats the request that fits the mode: the signup code, the password reset, or the sign-in
  // code for the remaining two modes. Unlike openCodeView, it leaves the typed code in the field.
  function resend() {
    const send = () => {
      if (mode === 'signup') return auth.resendSignupCode(email, password)
      return mode === 'forgot' ? auth.sendPasswordReset(email) : auth.sendEmailCode(email)
    }
    void run(send, () => tellSent(tr('New code sent to {trim}.', { trim: email.trim() })))
  }

  // Comes before the checks on mode, so the code view wins whatever the form. The hooks all stand
  // above this line, since React needs them called in the same order on every render.
  if (view === 'code')
    return (
      <FormPage title={tr('Enter Code')} heading={tr('Check your email')}>
        <Notice text={info} tone="secondary" />
        <CodeField value={code} onChangeText={setCode} onSubmitEditing={verify} />
        <Notice text={error} tone="danger" />
        <AccentButton
          fullWidth
          title={busy ? tr('Verifying…') : tr('Verify')}
          disabled={!codeReady}
          onPress={verify}
        />
        <LinkRow>
          <LinkButton label={tr('Resend code')} disabled={busy} onPress={resend} />
          <LinkButton label={tr('Back')} onPress={() => switchTo(BACK_TO[mode])} />
        </LinkRow>
      </FormPage>
    )

  // For a player who was signed out while the account's data is still on the device. It asks the
  // same question as the sign-out on the account page before putting that data away.
  async function putAway() {
    if (await confirmSignOut()) void auth.signOut()
  }

  function askForCode() {
    // Enter in the address field also lands here, so the button's conditions are checked again.
    if (busy || !emailValid) return
    // The method is chosen first and then called on its own, so both have to work without auth as
    // their "this". The code view opens only through the callback; after an error the form stays
    // and shows it.
    void run(() => (mode === 'forgot' ? auth.sendPasswordReset : auth.sendEmailCode)(email), openCodeView)
  }

  if (mode === 'emailcode')
    return (
      <FormPage title={tr('Sign In')} heading={tr('Sign in with a code')} footer={<OfflineFooter />}>
        <Text variant="bodySm" tone="secondary">
          {tr(
            'We’ll email you a sign-in code, no password needed. If you’re new, this creates your account.',
          )}
        </Text>
        <EmailField value={email} onChangeText={setEmail} onSubmitEditing={askForCode} />
        <Notice text={error} tone="danger" />
        <AccentButton
          fullWidth
          title={busy ? tr('Sending…') : tr('Email me a code')}
          disabled={busy || !emailValid}
          onPress={askForCode}
        />
        <LinkButton align="center" label={tr('Use a password instead')} onPress={() => switchTo('signin')} />
      </FormPage>
    )

  if (mode === 'forgot')
    return (
      <FormPage title={tr('Reset Password')} heading={tr('Forgot your password?')}>
        <Text variant="bodySm" tone="secondary">
          {tr('Enter your email and we’ll send a code to reset your password.')}
        </Text>
        <EmailField value={email} onChangeText={setEmail} onSubmitEditing={askForCode} />
        <Notice text={error} tone="danger" />
        <AccentButton
          fullWidth
          title={busy ? tr('Sending…') : tr('Send reset code')}
          disabled={busy || !emailValid}
          onPress={askForCode}
        />
        <LinkButton align="center" label={tr('Back to sign in')} onPress={() => switchTo('signin')} />
      </FormPage>
    )

  // Only "signin" and "signup" get this far, so one flag is enough to tell the two forms apart.
  const creating = mode === 'signup'
  const action = creating ? tr('Create Account') : tr('Sign In')
  // The minimum length holds for signing in as well as for a new account, so a shorter password
  // can't be submitted in either form.
  const ready = emailValid && password.length >= MIN_PASSWORD_LENGTH && !busy

  function submit() {
    if (!ready) return
    // A new account still has to confirm its address, so success leads to the code view. Signing
    // in passes no callback, as there is no further step on this page.
    if (creating) void run(() => auth.signUpWithPassword(email, password), openCodeView)
    else void run(() => auth.signInWithPassword(email, password))
  }

  // The notice about leaving shows only if left is set, and in the danger tone only for "unsent".
  // The "Signed Out" panel depends on auth.identity instead: it appears for any identity other
  // than "anon", whether or not the player has just left.
  return (
    <Screen>
      <ScreenHeader title={tr('Account')} />
      <Brand />
      <Notice
        text={left && tr(LEFT_WORDS[left])}
        tone={left === 'unsent' ? 'danger' : 'success'}
        variant="body"
      />
      {auth.identity !== 'anon' && (
        <Panel title={tr('Signed Out')}>
          <Form>
            <Text tone="secondary">
              {tr(
                'You were signed out, but your account’s data is still on this device. Sign in again to sync it, or tap “Sign Out” to hide it.',
              )}
            </Text>
            <LinkButton label={tr('Sign Out')} onPress={() => void putAway()} />
          </Form>
        </Panel>
      )}
      <View style={styles.modes}>
        {(['signin', 'signup'] as const).map((choice) => (
          <AccentButton
            key={choice}
            title={choice === 'signin' ? tr('Sign In') : tr('Create Account')}
            variant={mode === choice ? 'solid' : 'outline'}
            selected={mode === choice}
            style={styles.mode}
            onPress={() => switchTo(choice)}
          />
        ))}
      </View>
      <Panel accent title={creating ? tr('Create your account') : tr('Welcome back')}>
        <Form>
          <EmailField value={email} onChangeText={setEmail} />
          <PasswordField
            value={password}
            onChangeText={setPassword}
            placeholder={creating ? tr('At least 6 characters') : tr('Your password')}
            autoComplete={creating ? 'new-password' : 'current-password'}
            onSubmitEditing={submit}
          />
          <Notice text={error} tone="danger" />
          <AccentButton
            fullWidth
            title={busy ? tr('Please wait…') : action}
            disabled={!ready}
            onPress={submit}
            testID="account-submit"
          />
          {creating ? (
            <CentredCaption>{tr('We’ll email a code to confirm your address.')}</CentredCaption>
          ) : (
            <LinkRow>
              <LinkButton label={tr('Forgot password?')} onPress={() => switchTo('forgot')} />
              <LinkButton label={tr('Email me a code')} onPress={() => switchTo('emailcode')} />
            </LinkRow>
          )}
        </Form>
      </Panel>
      <SocialAuth />
      <LanguagePanel />
      <OfflineFooter />
    </Screen>
  )
}

/**
 * Equal flex gives the two mode buttons the same width, however long their translated titles are.
 */
const styles = themedSheet(() => ({
  modes: { flexDirection: 'row', gap: Spacing.two },
  mode: { flex: 1 },
}))
