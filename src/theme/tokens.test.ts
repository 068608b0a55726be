/*
 * Checks that colours, spacing, banners and text styles follow the settings for mode, look,
 * density and art. Those settings are shared by the whole module: `show` and the setters change
 * them, and the assertions then read the live tokens, style sheets and banner functions. As they
 * outlast a single test, they are reset before each one. Several expected colours and sizes are
 * literals, so a change to a token may have to be repeated here.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Look, setDensity, setLook } from './appearance'
import { FactionBannerAssets, getFactionBanner, getSystemBanner } from './banners'
import { contrastRatio } from './colour'
import { customTheme, DEFAULT_FACTION, FactionList, HH3_FACTION_THEMES, themeForMode } from './factionThemes'
import { getHH3Banner, getHH3HeroBanner, getHH3HeroBannerB, HH3Banners } from './hh3Banners'
import {
  accentOnPage,
  buffColor,
  inkOn,
  Palette,
  relicGold,
  Spacing,
  scaledType,
  setArtOff,
  setPaletteMode,
  Type,
  themedSheet,
} from './tokens'

/**
 * The look is set in two places. The tokens only keep whether it is plain, to pick a palette,
 * while `look()` becomes part of the key of a themed sheet. Setting just one would let the two
 * disagree.
 */
const show = (mode: 'dark' | 'light', look: Look = 'default') => {
  setPaletteMode(mode, look === 'minimalist')
  setLook(look)
}
beforeEach(() => {
  show('dark')
  setArtOff(false)
  setDensity('compact')
})

test('each read of the palette returns the colours of the current mode and look', () => {
  // The look is the outer loop and the mode the inner one, so the order is default dark, default
  // light, minimalist dark, minimalist light.
  const backgrounds = (['default', 'minimalist'] as const).flatMap((look) =>
    (['dark', 'light'] as const).map((mode) => {
      show(mode, look)
      // Spreading works only because the getters of `Palette` are enumerable.
      return { ...Palette }.background
    }),
  )
  expect(backgrounds).toEqual(['#0A0E14', '#EDF1F6', '#000000', '#FFFFFF'])
})

test('a style sheet is built once for each combination of mode, density and look, and only when it is read', () => {
  const factory = vi.fn(() => ({ box: { backgroundColor: Palette.background, padding: Spacing.three } }))
  const styles = themedSheet(factory)
  expect(factory).not.toHaveBeenCalled()

  const dark = styles.box
  expect(styles.box).toBe(dark)
  show('light')
  // Same density, new mode: a second sheet is built, and `Spacing.three` is still 10.
  expect(styles.box).toMatchObject({ backgroundColor: '#EDF1F6', padding: 10 })
  setDensity('comfortable')
  expect(styles.box.padding).toBe(16)
  // Back to the first combination, whose sheet must come from the cache as the same object.
  show('dark')
  setDensity('compact')
  expect(styles.box).toBe(dark)
  expect({ ...styles }).toEqual({ box: dark })
  // The three runs are dark compact, light compact and light comfortable.
  expect(factory).toHaveBeenCalledTimes(3)
})

const TONES = ['text', 'textSecondary', 'textMuted', 'success', 'warning', 'danger', 'summoned'] as const
const GROUNDS = ['background', 'surface', 'surfaceElevated', 'surfaceHigh', 'well'] as const

test.each([
  ['dark', 'default'],
  ['dark', 'minimalist'],
  ['light', 'default'],
  ['light', 'minimalist'],
] as const)('every text can be read in bad light: %s, %s', (mode, look) => {
  show(mode, look)
  // Collects failing pairs by name, so that one run reports all of them out of 7 × 5 = 35. WCAG
  // asks for at least 4.5 for normal text.
  const faint = TONES.flatMap((tone) =>
    GROUNDS.filter((ground) => contrastRatio(Palette[tone], Palette[ground]) < 4.5).map(
      (ground) => `${tone} on ${ground}`,
    ),
  )
  expect(faint).toEqual([])
  // Pure black is the hardest custom accent for dark mode, where it would vanish on the panel
  // unless the theme lightens it.
  for (const theme of [DEFAULT_FACTION, customTheme('#000000'), ...FactionList]) {
    const { accent, accentBright } = themeForMode(theme, mode)
    for (const colour of [accent, accentBright]) {
      expect(contrastRatio(colour, Palette.surfaceElevated), theme.id).toBeGreaterThanOrEqual(4.5)
    }
  }
})

test('accent colours and gold are darkened in light mode only', () => {
  expect([accentOnPage('#37C6E8'), relicGold('dark')]).toEqual(['#37C6E8', '#C9A227'])
  show('light')
  expect([accentOnPage('#37C6E8'), relicGold('light')]).toEqual(['#00637D', '#725300'])
})

test('an improved characteristic is never shown in red', () => {
  expect(buffColor('up', '#E23B3B')).toBe(Palette.success)
  expect(buffColor('up', '#2F6BD6')).toBe('#2F6BD6')
  expect(buffColor('down', '#2F6BD6')).toBe(Palette.danger)
})

test('text grows with the chosen text scale, and is dark on a light fill and light on a dark one', () => {
  expect(scaledType('body', 'largest')).toMatchObject({ fontSize: 20, lineHeight: 29 })
  // Letter spacing stays at 2, because only the font size and line height are scaled.
  expect(scaledType('label', 'large')).toMatchObject({ fontSize: 13, lineHeight: 16, letterSpacing: 2 })
  expect(scaledType('body', 'default')).toBe(Type.body)
  expect([inkOn('#37C6E8'), inkOn('#7A2230')]).toEqual(['#06090E', '#E8EEF6'])
})

test('every faction has its banner, and none is shown while art is off', () => {
  expect(new Set(FactionBannerAssets).size).toBe(28)
  expect(FactionList.filter((theme) => !getFactionBanner(theme.id))).toEqual([])
  // `constructor` is inherited by plain objects, so a bare lookup by id would find a function
  // instead of nothing.
  expect([getFactionBanner('default'), getFactionBanner('constructor'), getSystemBanner('w40k-10e')]).toEqual(
    [undefined, undefined, undefined],
  )
  // A function, because the banners must be looked up again once art is off.
  const heresy = () => [getHH3Banner('sons-of-horus'), getHH3HeroBanner(), getHH3HeroBannerB()]
  // Only the right side is sorted, so `HH3Banners` itself must give its keys in sorted order.
  expect([Object.keys(HH3Banners), new Set(heresy()).size]).toEqual([
    Object.keys(HH3_FACTION_THEMES).sort(),
    3,
  ])
  setArtOff(true)
  expect([getFactionBanner('orks'), ...heresy()]).toEqual([undefined, undefined, undefined, undefined])
  // With art back on, the minimalist look alone has to hide the banner.
  setArtOff(false)
  show('dark', 'minimalist')
  expect(getFactionBanner('orks')).toBeUndefined()
})
