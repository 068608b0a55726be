import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useAuth } from '@/account/AuthProvider'
import { storage } from '@/platform/storage'
import { battles } from '../BattlesProvider'
import { createRunStore } from './runStore'

export const tournamentRuns = createRunStore(storage, battles)

type RunsState = ReturnType<typeof tournamentRuns.data.getState>

/** The player's tournaments. The caller is redrawn only when what it selects changes. */
export function useTournamentRuns<T>(select: (state: RunsState) => T): T {
  const { identity } = useAuth()
  useEffect(() => tournamentRuns.follow(identity), [identity])
  return useStore(tournamentRuns.data, useShallow(select))
}
