import { useSyncExternalStore } from 'react'
import { tr } from '@/i18n/tr'
import { type InstallOffer, installOffer } from '@/platform/installOffer'
import { openLink } from '@/platform/openLink'
import { type Pref, pref } from '@/prefs/pref'
import { isOn, oneOf } from '@/prefs/readers'
import type { DataLocation } from '@/sync/dataOnDevice'

/** Install offers that a player can dismiss for good: from the app store, or for the home screen. */
type InstallMethod = 'store' | 'home'

export const installMethodOf = ({ kind }: InstallOffer): InstallMethod =>
  kind === 'store' ? 'store' : 'home'

const readGroup = oneOf(['store', 'home'])

export const dismissedOffer = pref({
  key: 'installOfferDismissed',
  first: null,
  // Earlier versions stored "1", since the app store was the only offer.
  read: (text): InstallMethod | null => (text === '1' ? 'store' : (readGroup(text) ?? null)),
  synced: false,
})

/** Whether the player has been warned that the browser deletes their data. */
export const dataLossWarningSeen: Record<DataLocation, Pref<boolean>> = {
  account: pref({ key: 'toldOfDeletion', first: false, read: isOn, synced: false }),
  device: pref({ key: 'toldOfDeletion.device', first: false, read: isOn, synced: false }),
}

export const useInstallOffer = (): InstallOffer =>
  useSyncExternalStore(installOffer.on, installOffer.get, installOffer.get)

const isGooglePlay = ({ url = '' }: InstallOffer) => url.startsWith('https://play.google.com/')

export function offerText(offer: InstallOffer): string {
  if (offer.kind !== 'store')
    return tr(
      'Add Quorvel to your home screen: it opens full screen like an app, works offline and needs no store.',
    )
  return isGooglePlay(offer)
    ? tr('Quorvel is on Google Play. The app opens full screen, works offline and keeps itself up to date.')
    : tr('Quorvel is on the App Store. The app opens full screen, works offline and keeps itself up to date.')
}

export function rowCaption(offer: InstallOffer): string {
  if (offer.kind !== 'store') return tr('Full screen, offline, no store needed')
  return isGooglePlay(offer) ? tr('From Google Play') : tr('From the App Store')
}

/** Resolves to "accepted" if the player has agreed to install the app. */
export async function install({ kind, url, prompt }: InstallOffer): Promise<string> {
  if (kind !== 'store') return prompt()
  if (url) await openLink(url)
  return 'store'
}
