import { deriveBright } from './colour'
import { deltaE2000, hexToLab, hueOf } from './colourDifference'
import type { AccentPair } from './themeRecord'

// Gives the two sides of a battle accents that are easy to tell apart.

/** Below this difference two accents are too close, whatever their hues. */
export const SIMILAR_BELOW = 20
/**
 * Two accents of the same hue must have at least this CIEDE2000 colour difference to be easy to tell apart. An accent
 * that replaces the opponent's also differs at least this much from the player's, if possible.
 */
export const CLEAR_OF = 35
export const SAME_HUE_WITHIN = 15
/** A colour with less chroma than this is treated as having no hue. */
export const CHROMATIC_ABOVE = 30

/** In upper case; undefined unless the value is "#" and six hex digits. */
export function validAccent(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  return /^#[0-9a-f]{6}$/i.test(text) ? text.toUpperCase() : undefined
}

function hueShown(colour: string): number | undefined {
  const [, a, b] = hexToLab(colour) ?? [0, 0, 0]
  return Math.hypot(a, b) < CHROMATIC_ABOVE ? undefined : hueOf(a, b)
}

export function sameHue(one: string, other: string): boolean {
  const [a, b] = [hueShown(one), hueShown(other)]
  if (a === undefined || b === undefined) return false
  const gap = Math.abs(a - b)
  return Math.min(gap, 360 - gap) <= SAME_HUE_WITHIN
}

export function accentsTooClose(one: string, other: string): boolean {
  const difference = deltaE2000(one, other)
  return difference < SIMILAR_BELOW || (difference < CLEAR_OF && sameHue(one, other))
}

interface Separation {
  /** My accent as the page shows it. */
  mine: string
  /** The opponent's accents as stored: `onPage` turns them into the colours that the page shows. */
  theirs: AccentPair
  palette: readonly AccentPair[]
  /** The colour that the page shows for a stored accent. */
  onPage: (accent: string) => string
}

/** The opponent's accent or, if it looks like mine, the closest one in the palette that doesn't. */
export function separatedOpponent({
  mine,
  theirs,
  palette,
  onPage,
}: Separation): AccentPair & { separated: boolean } {
  const shown = onPage(theirs.accent)
  if (!accentsTooClose(mine, shown)) return { ...theirs, separated: false }
  const clear = palette.filter(({ accent }) => deltaE2000(mine, onPage(accent)) >= CLEAR_OF)
  const chosen = clear.length
    ? leastBy(clear, ({ accent }) => deltaE2000(shown, onPage(accent)))
    : leastBy(palette, ({ accent }) => -deltaE2000(mine, onPage(accent)))
  return chosen ? { ...chosen, separated: true } : { ...theirs, separated: false }
}

/** The item with the lowest cost; the first one on a tie. */
function leastBy<T>(list: readonly T[], costOf: (item: T) => number): T | undefined {
  let best: T | undefined
  let least = Number.POSITIVE_INFINITY
  for (const item of list) {
    const cost = costOf(item)
    if (best === undefined || cost < least) [best, least] = [item, cost]
  }
  return best
}

/** The accent that was shared with the opponent's army, or else the colours of their faction. */
export function opponentOwnAccent(
  factionId: string | undefined,
  sharedAccent: unknown,
  pairOfFaction: (factionId: string) => AccentPair | undefined,
  palette: readonly AccentPair[],
): AccentPair | undefined {
  const accent = validAccent(sharedAccent)
  if (!accent) return factionId ? pairOfFaction(factionId) : undefined
  const known = palette.find((pair) => pair.accent.toUpperCase() === accent)
  return known ?? { accent, bright: deriveBright(accent) }
}

const CUSTOM_PREFIX = 'custom:'

/**
 * The accent sent along when a player shares their army with the opponent's phone. `choice` is the player's theme
 * setting.
 */
export function sharedThemeAccent(
  choice: string | undefined,
  accentOfFaction: (factionId: string) => string | undefined,
  defaultAccent: string,
  listAccent: string | undefined,
): string | undefined {
  if (!choice || choice === 'auto') return validAccent(listAccent)
  if (choice === 'default') return validAccent(defaultAccent)
  if (choice.startsWith(CUSTOM_PREFIX)) return validAccent(choice.slice(CUSTOM_PREFIX.length))
  return validAccent(accentOfFaction(choice))
}
