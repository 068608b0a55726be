const onEvent =
  (name: 'online' | 'offline') =>
  (callback: () => void): (() => void) => {
    // Scripts may run outside a browser, where there is no window.
    globalThis.addEventListener?.(name, callback)
    return () => globalThis.removeEventListener?.(name, callback)
  }

/** Calls back when the device has a network again; returns the function that unsubscribes. */
export const onNetworkReturn = onEvent('online')
/** Calls back when the device has lost its network; returns the function that unsubscribes. */
export const onNetworkLoss = onEvent('offline')
