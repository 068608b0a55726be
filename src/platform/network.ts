import { addNetworkStateListener, getNetworkStateAsync } from 'expo-network'

const onTurnTo =
  (wanted: boolean) =>
  (callback: () => void): (() => void) => {
    let connected: boolean | undefined
    const subscription = addNetworkStateListener(({ isConnected = false }) => {
      const turned = isConnected === wanted && connected !== wanted
      connected = isConnected
      if (turned) callback()
    })
    // A phone also tells of the network that it has had all along, as soon as the signal changes.
    getNetworkStateAsync().then(
      ({ isConnected }) => {
        connected ??= isConnected
      },
      () => {},
    )
    return () => subscription.remove()
  }

/** Calls back when the device has a network again; returns the function that ends it. */
export const onNetworkReturn = onTurnTo(true)
/** Calls back when the device has lost its network; returns the function that ends it. */
export const onNetworkLoss = onTurnTo(false)
