import { fetchProviderAvailability } from '@/backend/client'
import { REFRESH_TIMEOUT_MS, withTimeout } from '@/backend/session'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'

/**
 * Whether the player wants to sign out. Only asks if the service can't be reached: they couldn't sign in again, and
 * would have no access to their lists or the battle that they are playing.
 */
export async function confirmSignOut(): Promise<boolean> {
  if (await withTimeout(fetchProviderAvailability(), REFRESH_TIMEOUT_MS, null)) return true
  return new Promise((answer) =>
    confirm({
      title: tr('Sign Out Without a Connection?'),
      message: tr(
        'Signing in again needs a connection. Until then, your lists and battles can’t be opened on this device.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Sign Out'), style: 'destructive', onPress: () => answer(true) },
      ],
      onEnd: () => answer(false),
    }),
  )
}
