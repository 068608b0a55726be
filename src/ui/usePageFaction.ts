import { useCallback, useLayoutEffect } from 'react'
import { listTheme } from '@/theme/factionThemes'
import { useFactionTheme, usePageThemeAhead } from '@/theme/ThemeProvider'
import { useFocusEffect } from '@/ui/useFocusEffect'

/** While the page is in front, the app wears the colours of this faction, or of a list that has its own. */
export function usePageFaction(factionId: string | undefined, listColour?: string): void {
  const { setFaction } = useFactionTheme()
  const wearAhead = usePageThemeAhead()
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
