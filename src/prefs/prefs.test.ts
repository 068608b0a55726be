import { expect, test } from 'vitest'
import { trackingForSession, trackingToOffer } from './battlePrefs'
import { readFolds, readTrackerFolds } from './folds'
import { arrangeSections, moveSection, readSectionOrder } from './sectionOrder'
import { readLayoutLocked, readLegendsShown, readStratagemView } from './sheetPrefs'

test.each<[string, unknown, unknown]>([
  ['a draft in the wrong case gives way', trackingToOffer('Manual', 'manual'), 'manual'],
  ['nothing valid is automatic', trackingToOffer(undefined, 'x'), 'automatic'],
  ['an automatic battle names no mode', trackingForSession('automatic'), undefined],
  [
    'sections follow the saved order, once each',
    arrangeSections(['a', 'b', 'c'], ['b', 'x', 'a', 'b']),
    ['b', 'a', 'c'],
  ],
  ['the first section cannot go up', moveSection(['a', 'b', 'c'], 'a', -1), ['a', 'b', 'c']],
  ['a section changes places two on', moveSection(['a', 'b', 'c'], 'a', 2), ['c', 'b', 'a']],
  ['a saved order that is none', readSectionOrder('null'), []],
  ['a saved order with a number in it', readSectionOrder('["wishlist",3,"x"]'), ['wishlist', 'x']],
  ['Legends show unless switched off', [null, '1', '0'].map(readLegendsShown), [true, true, false]],
  ['the layout is free unless locked', [null, 'true', '1'].map(readLayoutLocked), [false, false, true]],
  [
    'a stratagem view without its second half',
    readStratagemView('{"order":"phase"}'),
    { order: 'phase', together: false },
  ],
  ['a stratagem view that is none', readStratagemView('null'), { order: 'turn', together: false }],
  ['only known folds that are on', readFolds('{"ranged":true,"melee":false,"x":true}'), { ranged: true }],
  ['folds in a list', readTrackerFolds('["log"]'), {}],
])('%s', (_, given, expected) => {
  expect(given).toEqual(expected)
})
