import { useState } from 'react'
import { useAuth, useSignedIn } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { NewPassword } from './NewPassword'
import { SignedIn } from './SignedIn'
import { SignedOut, type SignOutOutcome } from './SignedOut'

/** Shows the sign-in form, the player's account, or the form for a new password. */
export function AccountScreen() {
  const { user } = useAuth()
  const signedIn = useSignedIn()
  const [reason, setReason] = useState<'change' | 'reset'>()
  const [updated, setUpdated] = useState(false)
  const [left, setLeft] = useState<SignOutOutcome>()
  usePageEffect(() => {
    if (user) setLeft(undefined)
  }, [user])

  // Show the confirmation only once the page is open.
  usePageEffect(() => {
    if (!updated) return
    setUpdated(false)
    confirm({ title: tr('Password updated.') })
  }, [updated])

  function finish(passwordUpdated: boolean) {
    setReason(undefined)
    setUpdated(passwordUpdated)
  }

  // The player is signed in, and the service is still renewing the session: don't ask them to sign in.
  if (!user && signedIn) {
    return (
      <Screen>
        <ScreenHeader title={tr('Account')} />
        <Text tone="secondary">{tr('Renewing your sign-in. This needs a connection.')}</Text>
      </Screen>
    )
  }
  if (!user)
    return (
      <SignedOut left={left} onRecovering={(recovering) => setReason(recovering ? 'reset' : undefined)} />
    )
  if (reason) return <NewPassword reason={reason} onDone={finish} />
  return <SignedIn onChangePassword={() => setReason('change')} onLeft={setLeft} />
}
