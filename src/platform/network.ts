import { addNetworkStateListener } from 'expo-network'

/** Calls back when the device has a network again; returns the function that ends it. */
export function onNetworkReturn(callback: () => void): () => void {
  let connected = false
  const subscription = addNetworkStateListener(({ isConnected = false }) => {
    const returned = isConnected && !connected
    connected = isConnected
    if (returned) callback()
  })
  return () => subscription.remove()
}
