import { usePathname, useRouter } from 'expo-router'
import * as SplashScreen from 'expo-splash-screen'
import { useEffect, useRef, useState } from 'react'
import { isWebApp } from '@/platform/webApp'
import {
  arrivedAtLaunchHome,
  homeOf,
  lastSystem,
  markLaunchDecided,
  offeredSystem,
  useLaunchDecided,
} from '@/prefs/gameSystems'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useDatasheetsOf } from '@/w40k/data/downloads'
import { useEditionId } from '@/w40k/data/edition'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { prefetchPages } from './pagesAhead'

const ROOT_PATHS = ['', '/', '/index', '/(tabs)']
const ARRIVAL_AT_MOST_MS = 1500

/** Opens the home page of the last game system, unless the app was opened with the address of another page. */
export function GameSystemGate() {
  const router = useRouter()
  const openedAt = useRef(usePathname() ?? '/')
  // Whether the browser has gone back to a page from before a reload. The app then renders from scratch, but must stay
  // on that page.
  const isStepBack = useLaunchDecided() && isWebApp
  // Also fetch the datasheets here, in case the app was opened with a page that covers the tabs.
  useDatasheetsOf(useEditionId())
  // Fetch the running battle's datasheets too: they may be of another edition.
  useDatasheetsOf(useBattles(({ session }) => session?.edition))
  // biome-ignore lint/correctness/useExhaustiveDependencies: a launch is decided once
  useEffect(() => {
    const system = offeredSystem(lastSystem())
    const home = homeOf(system)
    if (isStepBack || home === '/(tabs)' || !ROOT_PATHS.includes(openedAt.current)) {
      markLaunchDecided(null)
      return
    }
    try {
      router.replace(home)
    } catch {
      // The navigator may not be ready yet, so try again a moment later.
      setTimeout(() => {
        try {
          router.replace(home)
        } catch {}
      }, 0)
    }
    markLaunchDecided(home)
  }, [])
  return null
}

/** Hides the splash screen once the lists are loaded and the first page is open. */
export function SplashGate() {
  const loaded = useRosters((state) => state.loaded)
  const decided = useLaunchDecided()
  const arrived = arrivedAtLaunchHome(usePathname()) && decided
  const [overdue, setOverdue] = useState(false)
  useEffect(() => {
    if (!decided || arrived) return
    const timer = setTimeout(() => setOverdue(true), ARRIVAL_AT_MOST_MS)
    return () => clearTimeout(timer)
  }, [decided, arrived])
  const ready = loaded && (arrived || overdue)
  useEffect(() => {
    if (!ready) return
    const frame = requestAnimationFrame(() => {
      void SplashScreen.hideAsync().catch(() => {})
      prefetchPages()
    })
    return () => cancelAnimationFrame(frame)
  }, [ready])
  return null
}
