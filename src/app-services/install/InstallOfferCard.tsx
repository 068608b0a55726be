import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { useMayShowNotice } from '@/ui/useMayShowNotice'
import { DataLossWarning, deletionText, useDataAtRisk } from './Deletion'
import { Installer } from './Installer'
import { dataLossWarningSeen, dismissedOffer, installMethodOf, offerText, useInstallOffer } from './offer'

/** Invites players who use the app in a browser to install it, until they close the offer. */
export function InstallOfferCard() {
  const offer = useInstallOffer()
  const group = installMethodOf(offer)
  const [dismissed, setDismissed] = usePref(dismissedOffer)
  const warns = useMayShowNotice(useDataAtRisk().includes('account'))
  // If the browser makes its offer late, the card waits until the player returns to this page.
  const isShown = useMayShowNotice(offer.kind !== 'none' && dismissed !== group)
  if (!isShown) return <DataLossWarning keeper="account" />
  const dismiss = () => {
    if (warns) dataLossWarningSeen.account.set(true)
    setDismissed(group)
  }
  return (
    <Panel accent title={tr('Install Quorvel')}>
      <View style={rowStyles.roomy}>
        <Text>{offerText(offer)}</Text>
        {warns && <Text>{deletionText(['account'])}</Text>}
        <Installer offer={offer} onInstalled={dismiss}>
          {(way) => <AccentButton fullWidth title={tr('Install App')} {...way} />}
        </Installer>
        <AccentButton fullWidth variant="ghost" title={tr('Not now')} onPress={dismiss} />
      </View>
    </Panel>
  )
}
