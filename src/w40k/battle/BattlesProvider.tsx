import type { ReactNode } from 'react'

/** No battle is kept so far, so there is none to provide. */
export function BattlesProvider({ children }: { children: ReactNode }) {
  return children
}

export function BattleEngineProvider({ children }: { children: ReactNode }) {
  return children
}
