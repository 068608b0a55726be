import { addNetworkStateListener, getNetworkStateAsync } from 'expo-network'

const onConnectionChangeTo =
  (wanted: boolean) =>
  (callback: () => void): (() => void) => {
    let connected: boolean | undefined
    const subscription = addNetworkStateListener(({ isConnected = false }) => {
      const turned = isConnected === wanted && connected !== wanted
      connected = isConnected
      if (turned) callback()
    })
    // Read the initial state: as soon as the signal changes, a phone also reports a network that it has had all along.
    getNetworkStateAsync().then(
      ({ isConnected }) => {
        connected ??= isConnected
      },
      () => {},
    )
    return () => subscription.remove()
  }

/** Calls back when the device has a network again; returns the function that unsubscribes. */
export const onNetworkReturn = onConnectionChangeTo(true)
/** Calls back when the device has lost its network; returns the function that unsubscribes. */
export const onNetworkLoss = onConnectionChangeTo(false)
