import { addNetworkStateListener } from 'expo-network'

const onTurnTo =
  (wanted: boolean) =>
  (callback: () => void): (() => void) => {
    let connected = !wanted
    const subscription = addNetworkStateListener(({ isConnected = false }) => {
      const turned = isConnected === wanted && connected !== wanted
      connected = isConnected
      if (turned) callback()
    })
    return () => subscription.remove()
  }

/** Calls back when the device has a network again; returns the function that ends it. */
export const onNetworkReturn = onTurnTo(true)
/** Calls back when the device has lost its network; returns the function that ends it. */
export const onNetworkLoss = onTurnTo(false)
