import {
  accentForMode,
  DEFAULT_FACTION,
  FactionList,
  Factions,
  factionPairOf,
  listPair,
} from '@/theme/factionThemes'
import {
  accentsTooClose,
  opponentOwnAccent,
  separatedOpponent,
  sharedThemeAccent,
} from '@/theme/opponentAccent'
import { type AccentPair, accentPairOf } from '@/theme/themeRecord'
import { paletteMode } from '@/theme/tokens'
import type { BattleSession } from './records'

// The colours by which the two sides of a battle are told apart, on this phone and on the other one.

type Opponent = Pick<BattleSession, 'opponentFactionId' | 'opponentArmy'>

const PALETTE: readonly AccentPair[] = [...FactionList, DEFAULT_FACTION].map(accentPairOf)

const readable = (accent: string) => accentForMode(accent, paletteMode())

/**
 * A side's colours as displayed: lightened or darkened for the theme like the player's own, so that the two sides can
 * be compared.
 */
export const sideAccentOnPage = ({ accent, bright }: AccentPair): AccentPair => ({
  accent: readable(accent),
  bright: readable(bright),
})

const ownAccent = ({ opponentFactionId, opponentArmy }: Opponent) =>
  opponentOwnAccent(opponentFactionId, opponentArmy?.accent, factionPairOf, PALETTE)

let latest: { key: string; pair: ReturnType<typeof separatedOpponent> } | undefined

/**
 * Returns the opponent's colours, or others if they look too much like the player's. The latest result is cached, since
 * comparing colours is slow.
 */
function separated(mine: string, theirs: AccentPair) {
  const key = [mine, theirs.accent, theirs.bright, paletteMode()].join()
  if (latest?.key !== key)
    latest = { key, pair: separatedOpponent({ mine, theirs, palette: PALETTE, onPage: readable }) }
  return latest.pair
}

/** The opponent's colours, made distinct from the player's (`mine`). `fallback` is for an opponent without any. */
export function opponentAccentOnPage(
  battle: Opponent,
  mine: string,
  fallback: string,
): AccentPair & { separated: boolean } {
  const own = ownAccent(battle)
  const plain = { accent: fallback, bright: fallback }
  if (!own && !accentsTooClose(mine, fallback)) return { ...plain, separated: false }
  const theirs = separated(mine, own ?? plain)
  return { ...sideAccentOnPage(theirs), separated: theirs.separated }
}

/** The colours before `sideAccentOnPage` adapts them; undefined if the opponent has no colour yet. */
export function opponentAccentRaw(battle: Opponent, mine: string): AccentPair | undefined {
  const own = ownAccent(battle)
  if (!own) return undefined
  const { accent, bright } = separated(mine, own)
  return { accent, bright }
}

/** The accent that this phone sends to the opponent's. */
export const myShareAccent = (themePref: string | undefined, listColour?: string | null) =>
  sharedThemeAccent(
    themePref,
    (factionId) => Factions[factionId]?.accent,
    DEFAULT_FACTION.accent,
    listPair(listColour)?.accent,
  )
