/*
 * Checks that narrowing the route table by an address keeps the routes that could match and drops
 * the rest. `ROUTES` nests its screens under a root with an empty path, so each case also covers
 * the descent into that root.
 */
import { expect, test } from 'vitest'
import { candidateRoutesFor } from './candidateRoutesFor'

const HH3 = { path: 'hh3', screens: { index: '', 'unit/[id]': 'unit/:id' } }
const TABS = { path: '(tabs)', screens: { index: '', rosters: 'rosters' } }
const ROUTES = {
  root: {
    path: '',
    screens: {
      '(tabs)': TABS,
      hh3: HH3,
      'unit/[id]': 'unit/:id',
      'battle/round/[n]': 'battle/round/:n',
      '+not-found': '*not-found',
    },
  },
}

// In the first case the word is "unit"; "hh3" in the query must not bring in that game's routes.
test.each([
  ['/unit/captain?faction=hh3&uid=1', { 'unit/[id]': 'unit/:id' }],
  ['/hh3/unit/1', { hh3: HH3 }],
  ['/battle/round/4#end', { 'battle/round/[n]': 'battle/round/:n' }],
  ['/rosters', {}],
  ['/', {}],
])(
  '%s is matched against the routes with the same beginning, and those that match any address',
  (address, own) => {
    const screens = { '(tabs)': TABS, ...own, '+not-found': '*not-found' }
    expect(candidateRoutesFor(address, ROUTES)).toEqual({ root: { path: '', screens } })
  },
)
