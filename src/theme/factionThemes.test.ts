/*
 * Checks how stored ids and colours turn into themes: whether a faction, a legion or a custom
 * colour supplies the accent, what unknown names fall back to, and how accents change with the
 * colour mode. Comparisons with toBe demand the very same object, not just an equal one.
 */
import { expect, test } from 'vitest'
import { contrastRatio, DARK_PANEL } from './colour'
import {
  customTheme,
  DEFAULT_FACTION,
  FactionList,
  Factions,
  hh3Theme,
  listAccentOf,
  listPair,
  listTheme,
  themeForMode,
} from './factionThemes'

test('a list with a legion’s colours keeps its faction, and its theme is always the same object', () => {
  const theme = listTheme('space-marines', 'legion:imperial-fists')
  expect(theme).toMatchObject({
    id: 'space-marines',
    name: 'Space Marines',
    accent: '#e8b023',
    accentBright: '#ffd75e',
    accentOnArt: '#ffd75e',
    bannerTint: 0.5,
  })
  expect(listTheme('space-marines', 'legion:imperial-fists')).toBe(theme)
  expect(listTheme('space-marines')).toBe(Factions['space-marines'])
})

test.each([
  ['nothing', undefined, undefined],
  ['a custom colour in lower case', '#a1b2c3', '#A1B2C3'],
  ['another faction', 'orks', '#6FAE2F'],
  ['a legion', 'legion:night-lords', '#4657d8'],
  ['an unknown legion', 'legion:constructor', undefined],
  ['a name that every object has', 'constructor', undefined],
])('a stored list colour gives its accent, or none if it is invalid: %s', (_, colour, accent) => {
  expect(listPair(colour)?.accent).toBe(accent)
})

test('unknown faction names give the neutral theme', () => {
  // Plain objects inherit the first two names, so a table that let them through would return a
  // function or a prototype instead of nothing.
  for (const id of ['constructor', '__proto__', 'squats', undefined]) {
    expect(listTheme(id)).toBe(DEFAULT_FACTION)
    expect(hh3Theme(id).id).toBe('legiones-astartes')
  }
  expect(listAccentOf({ factionId: 'constructor' })).toBeUndefined()
  // The faction is unknown but the colour is not, so the neutral theme is given the accent of the
  // orks.
  expect(listAccentOf({ factionId: 'squats', colour: 'orks' })).toBe('#6FAE2F')
})

test('a custom colour becomes the accent unchanged, and even black gets a brighter variant', () => {
  expect(customTheme('#37c6e8').accent).toBe('#37c6e8')
  expect(customTheme('#000000').accentBright).toBe('#141414')
})

test('light mode darkens the accents, except the one that is used on art', () => {
  expect(themeForMode(DEFAULT_FACTION, 'dark')).toBe(DEFAULT_FACTION)
  // The soft fill and the glow are both recomputed from the darkened accent: #00637D is 0, 99,
  // 125.
  expect(themeForMode(DEFAULT_FACTION, 'light')).toMatchObject({
    accent: '#00637D',
    accentSoft: 'rgba(0, 99, 125, 0.13)',
    glow: 'rgba(0, 99, 125, 0.3)',
    accentOnArt: '#63E2FF',
  })
})

test('in dark mode every faction’s accent can be read on a panel', () => {
  for (const theme of FactionList) {
    const { accent, accentBright } = themeForMode(theme, 'dark')
    for (const colour of [accent, accentBright]) {
      expect(contrastRatio(colour, DARK_PANEL), theme.id).toBeGreaterThanOrEqual(4.5)
    }
  }
  // The pattern wants the same two digits three times: black has to be lightened to a grey,
  // without gaining a hue.
  expect(themeForMode(customTheme('#000000'), 'dark').accent).toMatch(/^#(..)\1\1$/)
})
