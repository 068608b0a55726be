import { createContext, type ReactNode, use, useEffect } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { account, identityOf, isSignedIn, subscribeToAccount } from '@/account/identity'
import { hydrateClock } from '@/battle/clockStore'
import { onNetworkReturn } from '@/platform/network'
import { storage } from '@/platform/storage'
import { onForeground } from '@/sync/times'
import { whenLoaded } from '@/sync/whenLoaded'
import { reportMissedBattles } from './public/backfill'
import { createClaimStore } from './public/claimStore'
import type { GameClaim } from './public/claims'
import { createOutbox } from './public/outbox'
import { createAutoSharer } from './report/autoShare'
import { type BattlesState, createBattleStore } from './store/battleStore'
import { BATTLE_STORE_CONFIG } from './store/sessionText'
import { followSetupDraft } from './store/setupDraft'

/** One store for the lifetime of the app: it survives when the screens restart after a crash. */
export const battles = createBattleStore(storage)
subscribeToAccount(battles.follow)
subscribeToAccount(followSetupDraft)

/**
 * Resolves once the battles are loaded, or at once if the device stores no unfinished battle besides the running one.
 */
export async function whenWaitingBattlesLoaded(): Promise<void> {
  const identity = identityOf(account.getState())
  const kept = await storage.keys(BATTLE_STORE_CONFIG.name).catch(() => [])
  if (identity && kept.some((key) => key !== BATTLE_STORE_CONFIG.keyOf(identity)))
    await whenLoaded(battles.data)
}

/** Linked games for which the other phone has reported a different score or result. */
export const gameClaims = createClaimStore(battles)
subscribeToAccount(gameClaims.follow)

const log = () => battles.data.getState().battles
const outbox = createOutbox(storage, log)
const { shareFinished, updateShared, shareAgain } = createAutoSharer(storage, log)
subscribeToAccount((_, userId) => void (userId && shareAgain()))
for (const when of [onNetworkReturn, onForeground])
  when(() => {
    void outbox.tellAgain()
    void shareAgain()
  })
battles.onLogged((battle) => {
  void outbox.tell(battle)
  shareFinished(battle)
})
battles.onRescored((battle) => {
  void outbox.tell(battle)
  updateShared(battle)
})
const catchUpWithLog = () =>
  reportMissedBattles(storage, identityOf(account.getState()), log(), outbox).catch((error) =>
    console.warn('No older game was sent', error),
  )
battles.data.subscribe((state, before) => {
  if (!state.loaded || before.loaded) return
  void shareAgain()
  // If signed in, send older games only after the next pull: another device may have corrected them.
  if (isSignedIn(account.getState())) void outbox.tellAgain()
  else void catchUpWithLog()
})
battles.onPulled(() => void catchUpWithLog())

const BattlesContext = createContext(false)

export function BattlesProvider({ children }: { children: ReactNode }) {
  useEffect(() => void hydrateClock(), [])
  return <BattlesContext value>{children}</BattlesContext>
}

/** The battle log. With a selector, the caller re-renders only when the selected part changes. */
export function useBattles(): BattlesState
export function useBattles<T>(select: (state: BattlesState) => T): T
export function useBattles<T>(select?: (state: BattlesState) => T): BattlesState | T {
  if (!use(BattlesContext)) throw new Error('useBattles must be used within a BattlesProvider')
  return useStore(
    battles.data,
    useShallow((state: BattlesState) => (select ? select(state) : state)),
  )
}

export const useDisputedResults = (): readonly GameClaim[] =>
  useStore(gameClaims.data, ({ pending }) => pending)

/** The other phone's version of a battle, if it differs. */
export const useDisputedResult = (battleId: string): GameClaim | undefined =>
  useStore(gameClaims.data, ({ pending }) => pending.find((claim) => claim.battleId === battleId))
