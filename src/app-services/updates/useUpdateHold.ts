import { usePathname } from 'expo-router'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { isRecent } from '@/basics/isRecent'
import { kvGet, kvSet } from '@/platform/kv'

export const QUIET_AFTER_LATER_MS = 12 * 3_600_000
const LATER_KEY = 'quorvel.updateNotice.laterAt'

/** Whether the page is one on which a battle is prepared, played or looked at. */
export const isBattlePath = (path: string | undefined): boolean => /^\/(hh3\/)?battle\//.test(path ?? '')

const readTime = (text: string | null): number | undefined => {
  const time = Number(text || Number.NaN)
  return Number.isFinite(time) ? time : undefined
}

/**
 * Holds back the notice of a new version during battles, and for 12 hours after the player has closed that notice.
 * Whenever `key` changes, it checks again whether the 12 hours are over.
 */
export function useUpdateHold(key: string) {
  const [later, setLater] = useState<{ at?: number }>()
  const inBattle = isBattlePath(usePathname())
  useEffect(() => {
    let wanted = true
    void kvGet(LATER_KEY).then((text) => {
      if (wanted) setLater((now) => now ?? { at: readTime(text) })
    })
    return () => {
      wanted = false
    }
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: check the time again for each new key
  const recent = useMemo(
    () => later?.at !== undefined && isRecent(later.at, QUIET_AFTER_LATER_MS),
    [later, key],
  )
  const putAway = useCallback(() => {
    const at = Date.now()
    setLater({ at })
    void kvSet(LATER_KEY, String(at))
  }, [])
  return { held: !later || recent || inBattle, inBattle, putAway }
}
