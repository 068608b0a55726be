import type { BySide, Side } from '@/battle/sides'
import { accentForMode, Factions } from '@/theme/factionThemes'
import { Palette, paletteMode } from '@/theme/tokens'
import type { BattleRecord } from '@/w40k/battle/records'
import { opponentAccentOnPage } from '@/w40k/battle/sideAccents'

export interface SideColours {
  /** Colours for use on dark art. */
  tints: BySide<string>
  /**
   * Colours for use on the page, where only the colour shows whose row it is. If both armies have similar colours, the
   * opponent gets a different one, as in battle.
   */
  inks: BySide<string>
  /** Colour that marks a side's rows; undefined for an opponent without a faction. */
  markOf: (side: Side | undefined) => string | undefined
}

const tintOf = (factionId: string) => Factions[factionId]?.accent ?? Palette.onArtDim

/** Call this while rendering: the colours depend on light or dark mode. */
export function sideColours({ myFactionId, opponentFactionId }: BattleRecord): SideColours {
  const tints = {
    me: tintOf(myFactionId),
    opponent: opponentFactionId ? tintOf(opponentFactionId) : Palette.textSecondary,
  }
  const mode = paletteMode()
  const mine = accentForMode(tints.me, mode)
  const theirs = opponentAccentOnPage({ opponentFactionId }, mine, accentForMode(tints.opponent, mode))
  const inks = { me: mine, opponent: theirs.accent }
  return {
    tints: { me: accentForMode(tints.me, 'dark'), opponent: accentForMode(tints.opponent, 'dark') },
    inks,
    markOf: (side) => (side === 'me' || (side && opponentFactionId) ? inks[side] : undefined),
  }
}
