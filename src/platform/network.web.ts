/** Calls back when the device has a network again; returns the function that ends it. */
export function onNetworkReturn(callback: () => void): () => void {
  // Scripts may run where there is no window.
  globalThis.addEventListener?.('online', callback)
  return () => globalThis.removeEventListener?.('online', callback)
}
