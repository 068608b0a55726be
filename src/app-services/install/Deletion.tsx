import { View } from 'react-native'
import { useStore } from 'zustand'
import { useSignedIn } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { held, type Keeper } from '@/sync/held'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { useRoomOnPage } from '@/ui/useRoomOnPage'
import { toldOfDeletion, useInstallOffer } from './offer'

/**
 * What only this browser holds, by who could keep it. Browsers of iPhones and iPads delete what a page has stored once
 * it wasn't opened for a week, and the app on the home screen sees none of it.
 */
export function useAtRisk(): readonly Keeper[] {
  const { kind } = useInstallOffer()
  const signedIn = useSignedIn()
  const keepers = Object.values(useStore(held))
  if (kind !== 'ios') return []
  return [
    ...(keepers.includes('account') && !signedIn ? (['account'] as const) : []),
    ...(keepers.includes('device') ? (['device'] as const) : []),
  ]
}

export const deletionText = (atRisk: readonly Keeper[]): string =>
  [
    tr(
      'After a week without a visit, this browser deletes what you have made here, and the app on your home screen starts without it.',
    ),
    atRisk.includes('account') &&
      tr('Sign in here and then there: your lists and battles come along, and stay.'),
    atRisk.includes('device') &&
      tr('Horus Heresy forces are in no account: take each one there with “Export List” and “Import List”.'),
  ]
    .filter(Boolean)
    .join(' ')

/** Tells it once to whoever doesn't read it in the offer to install the app. */
export function DeletionNotice({ keeper }: { keeper: Keeper }) {
  const [isTold, setTold] = usePref(toldOfDeletion[keeper])
  const isAtRisk = useAtRisk().includes(keeper)
  if (!useRoomOnPage(isAtRisk && !isTold)) return null
  return (
    <Panel accent title={tr('Only in This Browser')}>
      <View style={rowStyles.roomy}>
        <Text>{deletionText([keeper])}</Text>
        <AccentButton fullWidth variant="ghost" title={tr('Got It')} onPress={() => setTold(true)} />
      </View>
    </Panel>
  )
}
