/*
 * Checks the small functions that turn stored texts into preference values, order the sections and
 * pick a tracking mode. Each row of one table names a case, calls the function and gives the
 * result expected.
 */
import { expect, test } from 'vitest'
import { collapsedSectionsReader, isNotOff, isOn, oneOf, onOrOff } from './readers'
import { arrangeSections, moveSection, readSectionOrder } from './sectionOrder'
import { trackingForSession, trackingToOffer } from './trackingMode'

// The calls run while the table is built, so one that throws stops the whole table and not only
// its own case. 'length' is a property of every array, and '0' is an index of the stored list
// '[true]', so a plain property lookup would wrongly find both.
test.each<[string, unknown, unknown]>([
  [
    'an invalid tracking mode in a draft gives way to the preferred one',
    trackingToOffer('Manual', 'manual'),
    'manual',
  ],
  [
    'without a valid tracking mode, automatic tracking is offered',
    trackingToOffer(undefined, 'x'),
    'automatic',
  ],
  ['a battle with automatic tracking stores no tracking mode', trackingForSession('automatic'), undefined],
  [
    'sections follow the saved order, once each',
    arrangeSections(['a', 'b', 'c'], ['b', 'x', 'a', 'b']),
    ['b', 'a', 'c'],
  ],
  ['the first section cannot go up', moveSection(['a', 'b', 'c'], 'a', -1), ['a', 'b', 'c']],
  [
    'a section swaps places with the one two places further down',
    moveSection(['a', 'b', 'c'], 'a', 2),
    ['c', 'b', 'a'],
  ],
  ['an invalid saved order is ignored', readSectionOrder('null'), []],
  ['a number in a saved order is ignored', readSectionOrder('["wishlist",3,"x"]'), ['wishlist', 'x']],
  ['isNotOff: on unless switched off', [null, '1', '0'].map(isNotOff), [true, true, false]],
  ['isOn: off unless switched on', [null, 'true', '1'].map(isOn), [false, false, true]],
  ['onOrOff: undefined unless switched on or off', [null, '1', '0'].map(onOrOff), [undefined, true, false]],
  [
    'a stored choice that is not offered is ignored',
    ['b', 'length'].map(oneOf(['a', 'b'])),
    ['b', undefined],
  ],
  [
    'only known sections that are folded are read',
    collapsedSectionsReader(['ranged', 'melee'])('{"ranged":true,"melee":false,"x":true}'),
    { ranged: true },
  ],
  ['folded sections stored as a list are ignored', collapsedSectionsReader(['0'])('[true]'), {}],
])('%s', (_, given, expected) => {
  expect(given).toEqual(expected)
})
