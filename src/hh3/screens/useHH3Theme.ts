import { useMemo } from 'react'
import { hh3ThemeForMode } from '@/theme/hh3Banners'
import { useAppearance } from '@/theme/ThemeProvider'

/** The theme of an army list in the current colour mode. Without an id, the theme of the Legiones Astartes. */
export function useHH3Theme(factionId: string | undefined) {
  const { mode } = useAppearance()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours follow the mode
  return useMemo(() => hh3ThemeForMode(factionId), [factionId, mode])
}
