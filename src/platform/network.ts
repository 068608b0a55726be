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
    // Read the initial state, so that the first report isn't taken for a change: phones also report when only the
    // signal of a network changes.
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
