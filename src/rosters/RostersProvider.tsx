import { createContext, type ReactNode, use } from 'react'
import type { Roster } from '@/rosters/records'

export interface RostersState {
  /** True once the lists of the current identity have been read. */
  loaded: boolean
  /** The lists of the current edition. */
  rosters: Roster[]
  activeRoster: Roster | null
  anonRostersOffer: { count: number; names: string[] } | null
  anonRostersAdopted: number
  ackAnonRosters: () => void
  adoptAnonRosters: () => void
  declineAnonRosters: () => void
  syncSubmissions: (registrations: unknown[], events?: string[]) => void
}

const nothing = () => {}
const EMPTY: RostersState = {
  loaded: true,
  rosters: [],
  activeRoster: null,
  anonRostersOffer: null,
  anonRostersAdopted: 0,
  ackAnonRosters: nothing,
  adoptAnonRosters: nothing,
  declineAnonRosters: nothing,
  syncSubmissions: nothing,
}
const RostersContext = createContext<RostersState | null>(null)

export function RostersProvider({ children }: { children: ReactNode }) {
  return <RostersContext value={EMPTY}>{children}</RostersContext>
}

export function useRosters(): RostersState
export function useRosters<T>(select: (state: RostersState) => T): T
export function useRosters<T>(select?: (state: RostersState) => T): RostersState | T {
  const state = use(RostersContext)
  if (!state) throw new Error('useRosters must be used within a RostersProvider')
  return select ? select(state) : state
}
