import { useCallback, useLayoutEffect } from 'react'
import { listTheme } from '@/theme/factionThemes'
import { useFactionTheme, useSetCoveredPageTheme } from '@/theme/ThemeProvider'
import { useFocusEffect } from '@/ui/useFocusEffect'

/**
 * Shows the app in the colours of this faction while the page is in front, or in `listColour` if the list has its own.
 */
export function usePageFaction(factionId: string | undefined, listColour?: string): void {
  const { setFaction } = useFactionTheme()
  const wearAhead = useSetCoveredPageTheme()
  const wear = useCallback(() => {
    if (factionId) wearAhead(listTheme(factionId, listColour))
  }, [factionId, listColour, wearAhead])
  useLayoutEffect(wear, [wear])
  useFocusEffect(
    useCallback(() => {
      if (factionId) setFaction(factionId, listColour)
      return wear
    }, [factionId, listColour, setFaction, wear]),
  )
}
