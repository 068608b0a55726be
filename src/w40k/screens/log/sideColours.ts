import type { BySide, Side } from '@/battle/sides'
import { accentForMode, Factions } from '@/theme/factionThemes'
import { Palette, paletteMode } from '@/theme/tokens'
import type { BattleRecord } from '@/w40k/battle/records'
import { opponentAccentOnPage } from '@/w40k/battle/sideAccents'

export interface SideColours {
  /** On dark art. */
  tints: BySide<string>
  /** On the page, where they alone tell whose a row is: two armies of like colours have different ones, as in battle. */
  inks: BySide<string>
  /** The ink of a side's facts; an opponent without a faction has none. */
  markOf: (side: Side | undefined) => string | undefined
}

const tintOf = (factionId: string) => Factions[factionId]?.accent ?? Palette.onArtDim

/** Read while drawing: they follow the mode. */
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
