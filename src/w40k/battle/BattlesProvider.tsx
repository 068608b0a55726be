import { createContext, type ReactNode, use, useEffect } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useAuth } from '@/account/AuthProvider'
import { storage } from '@/platform/storage'
import { type BattlesState, createBattleStore } from './store/battleStore'
import { hydrateClock } from './store/clockStore'
import { loadSetupDraft } from './store/setupDraft'

/** One for the life of the app: it outlives a new start of the screens after a crash. */
export const battles = createBattleStore(storage)

const BattlesContext = createContext(false)

export function BattlesProvider({ children }: { children: ReactNode }) {
  const { identity, user } = useAuth()
  const userId = user?.id ?? null
  useEffect(() => void hydrateClock(), [])
  useEffect(() => battles.follow(identity, userId), [identity, userId])
  useEffect(() => {
    if (identity) void loadSetupDraft(identity)
  }, [identity])
  return <BattlesContext value>{children}</BattlesContext>
}

/** The battle log. With a selector, the caller is redrawn only when what it selects changes. */
export function useBattles(): BattlesState
export function useBattles<T>(select: (state: BattlesState) => T): T
export function useBattles<T>(select?: (state: BattlesState) => T): BattlesState | T {
  if (!use(BattlesContext)) throw new Error('useBattles must be used within a BattlesProvider')
  return useStore(
    battles.data,
    useShallow((state: BattlesState) => (select ? select(state) : state)),
  )
}
