// The looks, densities, modes and text scales that a user can choose, and how stored values are read.

export const LOOKS = ['default', 'classic', 'minimalist'] as const
export type Look = (typeof LOOKS)[number]

export type Density = 'comfortable' | 'compact'
export type ColourMode = 'dark' | 'light'
export type ModePref = ColourMode | 'auto'

export const LOOK_DENSITY: Readonly<Record<Look, Density>> = {
  default: 'compact',
  classic: 'comfortable',
  minimalist: 'compact',
}

export interface SpacingScale {
  half: number
  one: number
  two: number
  /** The padding of panels, rows and boxes. */
  twoAndHalf: number
  three: number
  four: number
  five: number
  six: number
}

export const SPACING_SCALES: Readonly<Record<Density, Readonly<SpacingScale>>> = {
  comfortable: { half: 2, one: 4, two: 8, twoAndHalf: 12, three: 16, four: 24, five: 32, six: 64 },
  compact: { half: 2, one: 3, two: 6, twoAndHalf: 10, three: 10, four: 14, five: 20, six: 40 },
}

let currentDensity: Density = 'comfortable'
export const isDensity = (value: unknown): value is Density => value === 'comfortable' || value === 'compact'
export const density = (): Density => currentDensity
export const isCompact = (): boolean => currentDensity === 'compact'
export function setDensity(next: Density): void {
  currentDensity = next
}

let currentLook: Look = 'default'
export const isLook = (value: unknown): value is Look => (LOOKS as readonly unknown[]).includes(value)
export const isPlainLook = (value: Look): boolean => value === 'minimalist'
export const look = (): Look => currentLook
export const isMinimalist = (): boolean => currentLook === 'minimalist'
export function setLook(next: Look): void {
  currentLook = next
}

/** "classic" is no longer offered and reads as the default look. */
export const settleLook = (value: Look): Look => (value === 'classic' ? 'default' : value)

/** An older version stored the true-black look as a colour mode. */
export const lookFromLegacyMode = (mode: unknown): Look | undefined =>
  mode === 'black' ? 'minimalist' : undefined

export const LOOK_CHOICES = ['default', 'minimalist', 'noart'] as const
export type LookChoice = (typeof LOOK_CHOICES)[number]

export function lookChoiceOf(value: Look, artOn: boolean): LookChoice {
  if (value === 'minimalist') return 'minimalist'
  return artOn ? 'default' : 'noart'
}

/** The settings that belong to a choice; without `artOn`, the art switch stays as it is. */
export function lookChoiceSets(choice: LookChoice): { look: Look; artOn?: boolean } {
  if (choice === 'minimalist') return { look: 'minimalist' }
  return { look: 'default', artOn: choice === 'default' }
}

export const isModePref = (value: unknown): value is ModePref =>
  value === 'dark' || value === 'light' || value === 'auto'

export function resolveModePref(pref: ModePref, systemScheme: string | null | undefined): ColourMode {
  if (pref !== 'auto') return pref
  return systemScheme === 'light' ? 'light' : 'dark'
}

export const TextScales = { default: 1, large: 1.15, largest: 1.3 } as const
export type TextScale = keyof typeof TextScales
export const isTextScale = (value: unknown): value is TextScale =>
  typeof value === 'string' && Object.keys(TextScales).includes(value)

/** The narrowest window that shows list and detail side by side. */
export const TABLET_MIN_WIDTH = 768
/** The list column's share of a split screen. */
export const SPLIT_LIST_FRACTION = 1 / 3
export const SPLIT_CONTENT_MAX = 1400

export const splitGutter = (): number => SPACING_SCALES[currentDensity].three

export interface SplitLayout {
  split: boolean
  listWidth: number
  detailWidth: number
}

export function splitLayout(windowWidth: number): SplitLayout {
  if (windowWidth < TABLET_MIN_WIDTH) return { split: false, listWidth: windowWidth, detailWidth: 0 }
  const inner = Math.min(windowWidth, SPLIT_CONTENT_MAX) - 3 * splitGutter()
  const listWidth = Math.floor(inner * SPLIT_LIST_FRACTION)
  return { split: true, listWidth, detailWidth: inner - listWidth }
}
