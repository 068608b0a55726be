import { afterEach, expect, test } from 'vitest'
import { installCatalog, installDataLanguage } from './tr'
import { profileLabel, weaponLabel, weaponStripLabels } from './weaponStrip'

afterEach(() => installCatalog('en', new Map()))

test('short heads follow the app, not the game data; unknown keys have none', () => {
  expect([weaponLabel('RNG'), profileLabel('FNP')]).toEqual(['RNG', 'FNP'])
  expect([profileLabel('Sv'), weaponLabel('rng'), weaponLabel('M'), profileLabel('A')]).toEqual(
    Array(4).fill(undefined),
  )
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
