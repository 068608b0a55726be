/** What a store does before its user signs out: it answers whether their account has all that was changed here. */
type SendLast = () => Promise<boolean>

const stores = new Set<SendLast>()

/** Returns the function that ends it. */
export function onLastChanges(send: SendLast): () => void {
  stores.add(send)
  return () => void stores.delete(send)
}

/** Sends what still waits for its moment; answers whether all of it has arrived. */
export async function sendLastChanges(): Promise<boolean> {
  const sent = await Promise.all([...stores].map((send) => send()))
  return sent.every(Boolean)
}
