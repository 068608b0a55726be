import { useEffect, useState } from 'react'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { NewPassword } from './NewPassword'
import { SignedIn } from './SignedIn'
import { SignedOut } from './SignedOut'

/** Sign-in and account; `reason` is set while a new password is to be chosen. */
export function AccountScreen() {
  const { user } = useAuth()
  const [reason, setReason] = useState<'change' | 'reset'>()
  const [updated, setUpdated] = useState(false)

  // Told once the page is there on which it is read.
  useEffect(() => {
    if (!updated) return
    setUpdated(false)
    confirm({ title: tr('Password updated.') })
  }, [updated])

  function finish(passwordUpdated: boolean) {
    setReason(undefined)
    setUpdated(passwordUpdated)
  }

  if (!user) return <SignedOut onRecovering={(recovering) => setReason(recovering ? 'reset' : undefined)} />
  if (reason) return <NewPassword reason={reason} onDone={finish} />
  return <SignedIn onChangePassword={() => setReason('change')} />
}
