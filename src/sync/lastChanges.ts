/**
 * Sends a store's last changes before its user signs out; resolves to whether the account now has everything that was
 * changed here.
 */
type SendLast = () => Promise<boolean>

const stores = new Set<SendLast>()

/** Registers the function that sends a store's last changes before sign-out; returns a function that unregisters it. */
export function onBeforeSignOut(send: SendLast): () => void {
  stores.add(send)
  return () => void stores.delete(send)
}

/** Sends all changes that are still waiting; resolves to whether everything has arrived. */
export async function sendUnsentChanges(): Promise<boolean> {
  const sent = await Promise.all([...stores].map((send) => send()))
  return sent.every(Boolean)
}
