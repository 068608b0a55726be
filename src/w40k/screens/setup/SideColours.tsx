import { createContext, type ReactNode, use, useDeferredValue, useMemo } from 'react'
import type { BySide } from '@/battle/sides'
import { useFactionTheme } from '@/theme/ThemeProvider'
import type { AccentPair } from '@/theme/themeRecord'
import { opponentAccentRaw, sideAccentOnPage } from '@/w40k/battle/sideAccents'
import { useSetup } from './SetupProvider'

const ColoursContext = createContext<BySide<AccentPair> | null>(null)

/** Provides both sides' colours to all sections, as finding one for the opponent is slow. */
export function SideColoursProvider({ children }: { children: ReactNode }) {
  const { faction, mode } = useFactionTheme()
  const { accent, accentBright: bright } = faction
  // Deferred, so that a newly chosen opponent shows at once, and the opponent's colours follow a moment later.
  const opponent = useDeferredValue(
    useSetup(({ choices: { opponentFactionId, opponentArmy } }) => ({ opponentFactionId, opponentArmy })),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: the colours are adjusted to light or dark mode
  const colours = useMemo(() => {
    const me = { accent, bright }
    return { me, opponent: sideAccentOnPage(opponentAccentRaw(opponent, accent) ?? me) }
  }, [accent, bright, opponent, mode])
  return <ColoursContext value={colours}>{children}</ColoursContext>
}

/**
 * The colours of both sides, as the page shows them. While nothing is known about the opponent, both sides have the
 * player's colours.
 */
export function useSideColours(): BySide<AccentPair> {
  const colours = use(ColoursContext)
  if (!colours) throw new Error('The colours of the sides are used outside the setup')
  return colours
}
