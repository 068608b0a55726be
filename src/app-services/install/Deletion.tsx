import { View } from 'react-native'
import { useStore } from 'zustand'
import { useSignedIn } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { browserDeletesUnusedData, installOffer } from '@/platform/installOffer'
import { usePref } from '@/prefs/usePref'
import { type DataLocation, held } from '@/sync/dataOnDevice'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { useMayShowNotice } from '@/ui/useMayShowNotice'
import { dataLossWarningSeen } from './offer'

/**
 * Data that this browser deletes after a week without a visit: "account" if signing in would keep it, "device" if
 * accounts don't hold such data.
 */
export function useDataAtRisk(): readonly DataLocation[] {
  const signedIn = useSignedIn()
  const keepers = Object.values(useStore(held))
  if (!browserDeletesUnusedData()) return []
  return [
    ...(keepers.includes('account') && !signedIn ? (['account'] as const) : []),
    ...(keepers.includes('device') ? (['device'] as const) : []),
  ]
}

/**
 * Texts that warn players that the browser deletes their data. If the app can be added to the home screen, which needs
 * https, they also say that the added app starts without this data.
 */
const texts = () =>
  installOffer.get().kind === 'none'
    ? {
        deletes: tr('After a week without a visit, this browser deletes what you have made here.'),
        account: tr('Sign in, and your lists and battles follow you.'),
        device: tr('Accounts don’t hold Horus Heresy forces: keep a copy of each with “Export List”.'),
      }
    : {
        deletes: tr(
          'After a week without a visit, this browser deletes what you have made here. The app on your home screen starts empty.',
        ),
        account: tr('Sign in here, then in the app: your lists and battles move over and stay.'),
        device: tr(
          'Accounts don’t hold Horus Heresy forces: move each one with “Export List” and “Import List”.',
        ),
      }

export function deletionText(atRisk: readonly DataLocation[]): string {
  const { deletes, ...ways } = texts()
  return [deletes, ...atRisk.map((keeper) => ways[keeper])].join(' ')
}

/** Warns the player once that the browser deletes their data, unless the install offer has already done so. */
export function DataLossWarning({ keeper }: { keeper: DataLocation }) {
  const [isTold, setTold] = usePref(dataLossWarningSeen[keeper])
  const isAtRisk = useDataAtRisk().includes(keeper)
  if (!useMayShowNotice(isAtRisk && !isTold)) return null
  return (
    <Panel accent title={tr('Only in This Browser')}>
      <View style={rowStyles.roomy}>
        <Text>{deletionText([keeper])}</Text>
        <AccentButton fullWidth variant="ghost" title={tr('Got It')} onPress={() => setTold(true)} />
      </View>
    </Panel>
  )
}
