import { Linking } from 'react-native'

/** Opens a page outside the app. A failure is swallowed: the user sees that nothing opened. */
export const openLink = (address: string): Promise<void> => openFirstWorkingLink([address])

/** Opens the first of these addresses that something on the device can open. */
export async function openFirstWorkingLink(addresses: readonly (string | undefined)[]): Promise<void> {
  for (const address of addresses) {
    if (!address) continue
    try {
      await Linking.openURL(address)
      return
    } catch {}
  }
}
