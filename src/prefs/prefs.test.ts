import { expect, test } from 'vitest'
import { collapsedSectionsReader, isNotOff, isOn, oneOf, onOrOff } from './readers'
import { arrangeSections, moveSection, readSectionOrder } from './sectionOrder'
import { trackingForSession, trackingToOffer } from './trackingMode'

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
  ['on unless switched off', [null, '1', '0'].map(isNotOff), [true, true, false]],
  ['off unless switched on', [null, 'true', '1'].map(isOn), [false, false, true]],
  ['as it was unless switched', [null, '1', '0'].map(onOrOff), [undefined, true, false]],
  ['a choice that is not on offer', ['b', 'length'].map(oneOf(['a', 'b'])), ['b', undefined]],
  [
    'only known folds that are on',
    collapsedSectionsReader(['ranged', 'melee'])('{"ranged":true,"melee":false,"x":true}'),
    { ranged: true },
  ],
  ['folds in a list', collapsedSectionsReader(['0'])('[true]'), {}],
])('%s', (_, given, expected) => {
  expect(given).toEqual(expected)
})
