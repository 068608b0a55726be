import { hexToRgba } from './colour'

/** The accent colours of a faction, a list, a legion or the user's own choice. */
export interface FactionTheme {
  readonly id: string
  /** In English; screens show it through `tg`. */
  readonly name: string
  readonly short: string
  /** For fills, borders and selection marks. */
  readonly accent: string
  /** For text on a dark background, and for glows. */
  readonly accentBright: string
  readonly accentSoft: string
  readonly glow: string
  readonly accentOnArt: string
  readonly bannerTint?: number
}

/** The accent colours of a list, a legion or a faction, and how strongly they tint its banner. */
export interface AccentPair {
  accent: string
  bright: string
  tint?: number
}

export const accentsOf = (accent: string, bright: string) => ({
  accent,
  accentBright: bright,
  accentSoft: hexToRgba(accent, 0.16),
  glow: hexToRgba(bright, 0.55),
  accentOnArt: bright,
})

export type ThemeRow = readonly [
  id: string,
  name: string,
  short: string,
  accent: string,
  bright: string,
  bannerTint?: number,
]

export function themeOf([id, name, short, accent, bright, bannerTint]: ThemeRow): FactionTheme {
  const theme = { id, name, short, ...accentsOf(accent, bright) }
  return bannerTint === undefined ? theme : { ...theme, bannerTint }
}

export const accentPairOf = (theme: FactionTheme): AccentPair => ({
  accent: theme.accent,
  bright: theme.accentBright,
  ...(theme.bannerTint === undefined ? {} : { tint: theme.bannerTint }),
})
