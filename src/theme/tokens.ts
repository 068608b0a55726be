import { StyleSheet } from 'react-native'
import { whenIdle } from '@/platform/idle'
import {
  type ColourMode,
  density,
  look,
  SPACING_SCALES,
  SPLIT_CONTENT_MAX,
  type SpacingScale,
  TABLET_MIN_WIDTH,
  type TextScale,
  TextScales,
} from './appearance'
import { accentOnLightPage, accentReadsAsRed, contrastRatio, DARK_PANEL, LIGHT_PAGE } from './colour'

export const DarkPalette = {
  /** Darkest ink, for text and marks on bright fills. */
  void: '#06090E',
  /** Dims what lies behind sheets and dialogs. */
  veil: 'rgba(0,0,0,0.60)',
  /** The dark fade under text laid on art. */
  scrim: '#06090E',
  /** Recessed boxes and fields. */
  well: '#06090E',
  backdropTop: '#06090E',
  onArt: '#E8EEF6',
  onArtDim: '#CFD6E0',
  background: '#0A0E14',
  surface: '#101724',
  /** Raised panels, sheets, dialogs. */
  surfaceElevated: DARK_PANEL,
  /** Pressed and selected fills. */
  surfaceHigh: '#1E2A3B',
  line: 'rgba(255,255,255,0.06)',
  lineStrong: 'rgba(255,255,255,0.13)',
  text: '#E8EEF6',
  textSecondary: '#9CAABD',
  textMuted: '#8595AA',
  success: '#46C46A',
  warning: '#E7B53F',
  danger: '#F4655C',
  /** Units summoned during a battle. */
  summoned: '#B27EEE',
}

export type PaletteTokens = Readonly<typeof DarkPalette>

export const LightPalette: PaletteTokens = {
  void: '#06090E',
  veil: 'rgba(14,20,32,0.38)',
  scrim: '#06090E',
  well: '#E3E8F0',
  backdropTop: '#E2E8F1',
  onArt: '#E8EEF6',
  onArtDim: '#CFD6E0',
  background: LIGHT_PAGE,
  surface: '#F7F9FC',
  surfaceElevated: '#FFFFFF',
  surfaceHigh: '#E4EAF3',
  line: 'rgba(12,18,28,0.10)',
  lineStrong: 'rgba(12,18,28,0.22)',
  text: '#0D1420',
  textSecondary: '#44536A',
  textMuted: '#58677E',
  success: '#147437',
  warning: '#8A5A00',
  danger: '#C22B22',
  summoned: '#6D35C4',
}

export const BlackPalette: PaletteTokens = {
  void: '#06090E',
  veil: 'rgba(0,0,0,0.72)',
  scrim: '#000000',
  well: '#000000',
  backdropTop: '#000000',
  onArt: '#E8EEF6',
  onArtDim: '#CFD6E0',
  background: '#000000',
  surface: '#0B0B0C',
  surfaceElevated: '#151517',
  surfaceHigh: '#202023',
  line: 'rgba(255,255,255,0.10)',
  lineStrong: 'rgba(255,255,255,0.20)',
  text: '#F4F4F5',
  textSecondary: '#C4C4C8',
  textMuted: '#9A9AA0',
  success: '#46C46A',
  warning: '#E7B53F',
  danger: '#F4655C',
  summoned: '#B27EEE',
}

export const WhitePalette: PaletteTokens = {
  void: '#06090E',
  veil: 'rgba(14,20,32,0.38)',
  scrim: '#06090E',
  well: '#EFEFF1',
  backdropTop: '#FFFFFF',
  onArt: '#E8EEF6',
  onArtDim: '#CFD6E0',
  background: '#FFFFFF',
  surface: '#FAFAFA',
  surfaceElevated: '#FFFFFF',
  surfaceHigh: '#EDEDEF',
  line: 'rgba(0,0,0,0.10)',
  lineStrong: 'rgba(0,0,0,0.22)',
  text: '#0B0B0C',
  textSecondary: '#3F3F46',
  textMuted: '#5F5F68',
  success: '#147437',
  warning: '#8A5A00',
  danger: '#C22B22',
  summoned: '#6D35C4',
}

export function paletteFor(mode: ColourMode, plain: boolean): PaletteTokens {
  if (mode === 'light') return plain ? WhitePalette : LightPalette
  return plain ? BlackPalette : DarkPalette
}

// The theme provider alone sets these, before anything below it is drawn.
let currentMode: ColourMode = 'dark'
let plainLook = false
let artOff = false
let palette: PaletteTokens = DarkPalette

export function setPaletteMode(mode: ColourMode, plain = false): void {
  currentMode = mode
  plainLook = plain
  palette = paletteFor(mode, plain)
}

export const paletteMode = (): ColourMode => currentMode

export function setArtOff(off: boolean): void {
  artOff = off
}

export const bannerArtOff = (): boolean => plainLook || artOff

/** An object whose properties return the current value at each read. */
function live<T extends object>(keys: (keyof T)[], current: () => Readonly<T>): Readonly<T> {
  const tokens = {} as T
  for (const key of keys) Object.defineProperty(tokens, key, { enumerable: true, get: () => current()[key] })
  return tokens
}

/** The current colours, looked up at each read. */
export const Palette: PaletteTokens = live<PaletteTokens>(
  Object.keys(DarkPalette) as (keyof PaletteTokens)[],
  () => palette,
)

/** The spacing steps of the current density, looked up at each read. */
export const Spacing: Readonly<SpacingScale> = live<SpacingScale>(
  ['half', 'one', 'two', 'twoAndHalf', 'three', 'four', 'five', 'six'],
  () => SPACING_SCALES[density()],
)

/** The names under which the root layout registers the font faces. */
export const FontFamily = {
  display: 'ChakraPetch_700Bold',
  semibold: 'ChakraPetch_600SemiBold',
  medium: 'ChakraPetch_500Medium',
  regular: 'ChakraPetch_400Regular',
  light: 'ChakraPetch_300Light',
  mono: 'ShareTechMono_400Regular',
  stat: 'Rajdhani_600SemiBold',
  statSm: 'Rajdhani_500Medium',
} as const

export interface TypeStyle {
  fontFamily: string
  fontSize: number
  lineHeight: number
  letterSpacing?: number
  textTransform?: 'uppercase'
}

const typeScale = {
  hero: { fontFamily: FontFamily.display, fontSize: 34, lineHeight: 38, letterSpacing: 1 },
  title: { fontFamily: FontFamily.display, fontSize: 24, lineHeight: 28, letterSpacing: 0.6 },
  heading: { fontFamily: FontFamily.semibold, fontSize: 18, lineHeight: 22, letterSpacing: 0.4 },
  subheading: { fontFamily: FontFamily.medium, fontSize: 15, lineHeight: 20, letterSpacing: 0.3 },
  body: { fontFamily: FontFamily.regular, fontSize: 15, lineHeight: 22 },
  bodySm: { fontFamily: FontFamily.regular, fontSize: 13, lineHeight: 18 },
  label: {
    fontFamily: FontFamily.medium,
    fontSize: 11,
    lineHeight: 14,
    letterSpacing: 2,
    textTransform: 'uppercase',
  },
  caption: { fontFamily: FontFamily.regular, fontSize: 12, lineHeight: 16 },
  stat: { fontFamily: FontFamily.stat, fontSize: 19, lineHeight: 22, letterSpacing: 0.5 },
  statLg: { fontFamily: FontFamily.stat, fontSize: 25, lineHeight: 28, letterSpacing: 0.5 },
  mono: { fontFamily: FontFamily.statSm, fontSize: 14, lineHeight: 18, letterSpacing: 0.3 },
} satisfies Record<string, TypeStyle>

/** Anything smaller can't be read at arm's length. */
export const SMALLEST_TEXT = 10

export type TextVariant = keyof typeof typeScale
export const Type: Readonly<Record<TextVariant, Readonly<TypeStyle>>> = typeScale

export function scaledType(variant: TextVariant, scale: TextScale): Readonly<TypeStyle> {
  const style = Type[variant]
  const factor = TextScales[scale]
  if (factor === 1) return style
  return {
    ...style,
    fontSize: Math.round(style.fontSize * factor),
    lineHeight: Math.round(style.lineHeight * factor),
  }
}

export const Radius = { xs: 4, sm: 6, md: 10, lg: 14, xl: 20, pill: 999 } as const

/** Room kept under scrolled content for the bottom tab bar. */
export const BottomTabInset = 80
export const MaxContentWidth = 800
export const SheetMaxWidth = 460
export const NarrowBreakpoint = 380
export const WideBreakpoint = 600
export const TabletBreakpoint = TABLET_MIN_WIDTH
export const SplitContentWidth = SPLIT_CONTENT_MAX

export const RELIC_GOLD = '#C9A227'
export const RELIC_GOLD_BRIGHT = '#E3C15A'

export const glowStyle = (colour: string, radius = 14, opacity = 0.55) => ({
  shadowColor: colour,
  shadowOpacity: opacity,
  shadowRadius: radius,
  shadowOffset: { width: 0, height: 0 },
  elevation: Math.round(radius / 2),
})

/** The text colour for a coloured fill. */
export const inkOn = (fill: string): string =>
  contrastRatio(fill, DarkPalette.void) >= contrastRatio(fill, DarkPalette.onArt)
    ? DarkPalette.void
    : DarkPalette.onArt

/**
 * Improved characteristics get the accent colour, worsened ones red. If the accent itself looks red, improved
 * characteristics are green instead.
 */
export function buffColor(direction: 'up' | 'down', accent: string): string {
  if (direction === 'down') return Palette.danger
  return accentReadsAsRed(accent) ? Palette.success : accent
}

export const accentOnPageFor = (colour: string, mode: ColourMode): string =>
  mode === 'light' ? accentOnLightPage(colour) : colour

/** The colour, adjusted to be readable on the page in the current mode. */
export const accentOnPage = (colour: string): string => accentOnPageFor(colour, currentMode)

export const relicGold = (mode: ColourMode): string => accentOnPageFor(RELIC_GOLD, mode)
export const relicGoldBright = (mode: ColourMode): string => accentOnPageFor(RELIC_GOLD_BRIGHT, mode)

/**
 * Styles that follow mode, density and look. The factory reads the live tokens and runs once for each combination, when
 * a style is first read. Components that use them call `useThemeRepaint`.
 */
export function themedSheet<T extends StyleSheet.NamedStyles<T>>(factory: () => T): T {
  const sheets = new Map<string, T>()
  let sheet: T | undefined
  let mode: ColourMode | undefined
  let spacing: string | undefined
  let drawnLook: string | undefined

  function current(): T {
    if (sheet && mode === currentMode && spacing === density() && drawnLook === look()) return sheet
    mode = currentMode
    spacing = density()
    drawnLook = look()
    const key = `${mode}|${spacing}|${drawnLook}`
    sheet = sheets.get(key)
    if (!sheet) {
      sheet = StyleSheet.create(factory())
      sheets.set(key, sheet)
    }
    return sheet
  }

  // Create the styles while idle: new CSS rules in the middle of a tap make the browser check the whole page.
  whenIdle(current)

  return new Proxy({} as T, {
    get: (_, name) => current()[name as keyof T],
    has: (_, name) => name in current(),
    ownKeys: () => Reflect.ownKeys(current()),
    getOwnPropertyDescriptor(_, name) {
      const value = current()[name as keyof T]
      return value === undefined ? undefined : { value, enumerable: true, configurable: true }
    },
  })
}
