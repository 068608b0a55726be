type Listener = (error: unknown, isFatal?: boolean) => void
interface ErrorUtils {
  getGlobalHandler?: () => Listener | undefined
  setGlobalHandler?: (handler: Listener) => void
}

/** Reports every uncaught error, before the previously installed handler sees it. */
export function onUncaught(listener: Listener): void {
  const utils = (globalThis as { ErrorUtils?: ErrorUtils }).ErrorUtils
  if (!utils?.setGlobalHandler) return
  const previous = utils.getGlobalHandler?.()
  utils.setGlobalHandler((error, isFatal) => {
    listener(error, isFatal)
    previous?.(error, isFatal)
  })
}
