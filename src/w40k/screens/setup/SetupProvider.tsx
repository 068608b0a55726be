import { createContext, type ReactNode, use, useLayoutEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useAuth } from '@/account/AuthProvider'
import { battlePoints, battleTracking, manualDraws, oppManualDraws } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import type { Setup } from '@/w40k/battle/setup/setup'
import { createSetupStore, type SetupInputs, type SetupStore } from '@/w40k/battle/setup/setupStore'
import { useDatasheetsOf } from '@/w40k/data/downloads'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'

const SetupContext = createContext<SetupStore | null>(null)

/**
 * The player's list as played in the running battle. Only `battleReady` comes from the stored list, which may have
 * changed.
 */
function useListInBattle(): Roster | undefined {
  const played = useBattleEngine(({ ownList }) => ownList)
  const listed = useRosters(({ getRoster }) => played && getRoster(played.id))
  const { battleReady } = listed ?? played ?? {}
  return useMemo(
    () => (played && played.battleReady !== battleReady ? { ...played, battleReady } : played),
    [played, battleReady],
  )
}

function useSetupInputs(): SetupInputs {
  const battle = useBattles(({ session }) => session)
  const played = useListInBattle()
  const myName = useAuth().profile?.displayName || undefined
  const { themePref } = useFactionTheme()
  const { loaded, rosters, active, getRoster } = useRosters((state) => ({
    loaded: state.loaded,
    rosters: state.rosters,
    active: state.activeRoster,
    getRoster: state.getRoster,
  }))
  const [tracking] = usePref(battleTracking)
  const [points] = usePref(battlePoints)
  const [mine] = usePref(manualDraws)
  const [theirs] = usePref(oppManualDraws)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chosen list must be looked up again when lists change
  return useMemo(
    () => ({
      battle,
      myName,
      themePref,
      lists: loaded ? { getRoster: (id) => (played?.id === id ? played : getRoster(id)), active } : undefined,
      usual: { tracking, battlePoints: points, manualDraws: mine, oppManualDraws: theirs },
    }),
    [battle, played, myName, themePref, loaded, rosters, active, getRoster, tracking, points, mine, theirs],
  )
}

/** Holds the setup for as long as its screen is open. */
export function SetupProvider({ children }: { children: ReactNode }) {
  const surroundings = useSetupInputs()
  const [store] = useState(() => createSetupStore(surroundings))
  const version = useDatasheetsOf(useStore(store.data, ({ list }) => list?.edition))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the setup must read the datasheets again when they have changed
  useLayoutEffect(() => store.surround({ ...surroundings }), [store, surroundings, version])
  return <SetupContext value={store}>{children}</SetupContext>
}

export function useSetupStore(): SetupStore {
  const store = use(SetupContext)
  if (!store) throw new Error('The setup is used outside its screen')
  return store
}

/** Selects a value from the setup. The caller re-renders only when that value changes. */
export const useSetup = <T,>(select: (setup: Setup) => T): T =>
  useStore(useSetupStore().data, useShallow(select))

export const useChangeSetup = (): SetupStore['change'] => useSetupStore().change
