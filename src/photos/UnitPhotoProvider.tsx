import type { ReactNode } from 'react'

/** Units carry no photos of the user's own so far. */
export function UnitPhotoProvider({ children }: { children: ReactNode }) {
  return children
}
