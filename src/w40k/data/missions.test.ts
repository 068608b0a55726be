/*
 * Pins down how dispositions are read, offered, printed and kept in line with a list's
 * detachments, and when an army counts as Battle Ready.
 */
import { expect, test } from 'vitest'
import {
  canonDisposition,
  type Disposition,
  detachmentObjectives,
  isBattleReady,
  offeredDispositions,
  printedDispositions,
  resolveDisposition,
} from './missions'

test('dispositions are read in any letter case', () => {
  // Spaces around a name are ignored, but part of a name, such as 'Hold', isn't enough.
  expect(['', undefined, 'Hold', ' DISRUPTION '].map(canonDisposition)).toEqual([
    undefined,
    undefined,
    undefined,
    'Disruption',
  ])
  expect(detachmentObjectives({ objective: 'purge the foe', objectiveAlternatives: [] })).toEqual([
    'Purge the Foe',
  ])
  expect(detachmentObjectives({})).toEqual([])
})

const detachments = [
  { name: 'A', objective: 'Reconnaissance' },
  { name: 'B', objectiveAlternatives: ['Take and Hold', 'reconnaissance', 'Priority Assets'] },
  { name: 'C', objective: 'Disruption' },
]

test('a list offers and prints the dispositions of its detachments', () => {
  // Reconnaissance comes first although B is named before A, and only once although both have it,
  // in different letter case.
  expect(offeredDispositions(detachments, ['B', 'A'])).toEqual([
    'Reconnaissance',
    'Take and Hold',
    'Priority Assets',
  ])
  const list = { detachmentNames: ['B'], disposition: 'priority assets' }
  // The list's own disposition moves to the front; the others keep their order.
  expect(printedDispositions(list, detachments)).toEqual([
    'Priority Assets',
    'Take and Hold',
    'Reconnaissance',
  ])
  expect(printedDispositions({ ...list, tournament: true }, detachments)).toEqual(['Priority Assets'])
  // A tournament list without a disposition prints none, rather than all that are offered.
  expect(printedDispositions({ detachmentNames: ['B'], tournament: true }, detachments)).toEqual([])
})

// The last column is the expected change. It is null if a manual choice is still offered, or if
// nothing is chosen and several are offered. It has no disposition if the choice is no longer
// offered, or was set automatically and there are now several. A single offer is filled in and
// marked as automatic.
test.each<[string | undefined, true | undefined, Disposition[], object | null]>([
  ['take and hold', undefined, ['Take and Hold', 'Disruption'], { disposition: 'Take and Hold' }],
  [undefined, undefined, ['Disruption'], { disposition: 'Disruption', dispositionAuto: true }],
  [undefined, undefined, ['Disruption', 'Reconnaissance'], null],
  ['Disruption', true, ['Disruption', 'Reconnaissance'], {}],
  ['Disruption', undefined, ['Disruption', 'Reconnaissance'], null],
  ['Disruption', undefined, ['Reconnaissance'], {}],
])(
  'disposition %s (set automatically: %s) is brought in line with %j',
  (disposition, auto, offered, change) => {
    expect(resolveDisposition(disposition, auto, offered)).toEqual(change)
  },
)

test('an army is Battle Ready unless the flag is false', () => {
  // Only false itself turns it off: a missing flag or a value of another type counts as ready.
  expect([undefined, true, 'x', false].map(isBattleReady)).toEqual([true, true, true, false])
})
