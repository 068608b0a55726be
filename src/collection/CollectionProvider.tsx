import type { ReactNode } from 'react'

/** Nobody owns models yet: the collection has no store of its own so far. */
export function CollectionProvider({ children }: { children: ReactNode }) {
  return children
}
