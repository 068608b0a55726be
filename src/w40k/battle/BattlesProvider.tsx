import { createContext, type ReactNode, use, useEffect } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { account, tieToAccount } from '@/account/identity'
import { hydrateClock } from '@/battle/clockStore'
import { storage } from '@/platform/storage'
import { autoShareFinishedGame } from './report/autoShare'
import { type BattlesState, createBattleStore } from './store/battleStore'
import { followSetupDraft } from './store/setupDraft'

/** One for the life of the app: it outlives a new start of the screens after a crash. */
export const battles = createBattleStore(storage)
tieToAccount(battles.follow)
tieToAccount(followSetupDraft)
battles.onLogged((battle) => autoShareFinishedGame(battle, account.getState().session?.user.id))

const BattlesContext = createContext(false)

export function BattlesProvider({ children }: { children: ReactNode }) {
  useEffect(() => void hydrateClock(), [])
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
