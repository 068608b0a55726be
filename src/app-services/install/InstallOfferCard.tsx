import { useEffect, useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { kvGet, kvSet } from '@/platform/kv'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { Installer } from './Installer'
import { groupOf, offerText, useInstallOffer } from './offer'

const KEY = 'quorvel.prefs.installOfferDismissed'

/** Invites whoever uses the app in a browser to install it, until they have put that away. */
export function InstallOfferCard() {
  const offer = useInstallOffer()
  const group = groupOf(offer)
  const [dismissed, setDismissed] = useState<string>()
  const isOffered = offer.kind !== 'none'

  useEffect(() => {
    if (!isOffered) return
    let wanted = true
    // "1" was stored when there was only the store.
    void kvGet(KEY).then((stored) => wanted && setDismissed(stored === '1' ? 'store' : (stored ?? 'none')))
    return () => {
      wanted = false
    }
  }, [isOffered])

  function dismiss() {
    setDismissed(group)
    void kvSet(KEY, group)
  }

  if (!isOffered || dismissed === undefined || dismissed === group) return null
  return (
    <Panel accent title={tr('Install Quorvel')}>
      <View style={rowStyles.roomy}>
        <Text>{offerText(offer)}</Text>
        <Installer offer={offer} onInstalled={dismiss}>
          {(way) => <AccentButton fullWidth title={tr('Install App')} {...way} />}
        </Installer>
        <AccentButton fullWidth variant="ghost" title={tr('Not now')} onPress={dismiss} />
      </View>
    </Panel>
  )
}
