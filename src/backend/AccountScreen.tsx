import { useState } from 'react'
import { useAuth } from '@/backend/AuthProvider'
import { NewPassword } from '@/backend/account/NewPassword'
import { SignedIn } from '@/backend/account/SignedIn'
import { SignedOut } from '@/backend/account/SignedOut'

/** Sign-in and account; `reason` is set while a new password is to be chosen. */
export function AccountScreen() {
  const { user } = useAuth()
  const [reason, setReason] = useState<'change' | 'reset'>()
  if (!user) return <SignedOut onRecovering={(recovering) => setReason(recovering ? 'reset' : undefined)} />
  if (reason) return <NewPassword reason={reason} onDone={() => setReason(undefined)} />
  return <SignedIn onChangePassword={() => setReason('change')} />
}
