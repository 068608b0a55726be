/*
 * Creates the tournament store shared by the app, has it follow the signed-in account, and lets
 * components read from it.
 */
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { subscribeToAccount } from '@/account/identity'
import { storage } from '@/platform/storage'
import { battles } from '../BattlesProvider'
import { createTournamentRunStore } from './runStore'

export const tournamentRuns = createTournamentRunStore(storage, battles)
subscribeToAccount(tournamentRuns.follow)

type RunsState = ReturnType<typeof tournamentRuns.data.getState>

/** The player's tournaments. The caller re-renders only when the selected part changes. */
export function useTournamentRuns<T>(select: (state: RunsState) => T): T {
  // The shallow comparison lets `select` build a new array or object on each call without causing
  // a re-render while its entries stay the same.
  return useStore(tournamentRuns.data, useShallow(select))
}
