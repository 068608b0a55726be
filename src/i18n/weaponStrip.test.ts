/*
 * Checks that abbreviations follow the app's catalog, while dice names in a one-line profile
 * follow the language of the game data.
 */
import { afterEach, expect, test } from 'vitest'
import { installCatalog, installDataLanguage } from './tr'
import { profileLabel, weaponLabel, weaponStrip, weaponStripLabels } from './weaponStrip'

// Installed catalogs outlive a test, so the next one would otherwise still see German or Polish
// abbreviations.
afterEach(() => installCatalog('en', new Map()))

test('abbreviations follow the language of the app, not of the game data; unknown keys have none', () => {
  expect([weaponLabel('RNG'), profileLabel('FNP')]).toEqual(['RNG', 'FNP'])
  expect([profileLabel('Sv'), weaponLabel('rng'), weaponLabel('M'), profileLabel('A')]).toEqual(
    Array(4).fill(undefined),
  )
  // BS is translated, D has an empty translation and the others have none; the last two cases both
  // fall back to the key.
  installCatalog(
    'de',
    new Map([
      ['stat-abbr::BS', 'BF'],
      ['stat-abbr::D', ''],
    ]),
  )
  installDataLanguage('en', new Map())
  expect(weaponStripLabels()).toEqual({ a: 'A', bs: 'BF', ws: 'WS', s: 'S', ap: 'AP', d: 'D' })
})

test('a profile on one line names dice in the language of the game data', () => {
  const flamer = { kind: 'ranged', range: '12"', a: 'D6', skill: '4+', s: '4', ap: '0', d: '1' } as const
  installCatalog('pl', new Map([['stat-abbr::BS', 'US']]))
  expect(weaponStrip(flamer)).toBe('12"  A K6  US4+  S4  AP0  D1')
  installDataLanguage('en', new Map())
  expect(weaponStrip(flamer)).toBe('12"  A D6  US4+  S4  AP0  D1')
})
