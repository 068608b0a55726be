/*
 * Checks how a stored tile order is completed and which tiles each edition offers.
 */
import { expect, test } from 'vitest'
import { normalizeArrangement, shownKeys } from '@/ui/arrange/arrangement'
import { HQ_TILE_KEYS, hqTiles } from './tiles'

test('a tile order stored by an older version is completed with the new tiles, each in its usual place', () => {
  // Both visible keys keep their stored order, and each new key follows its neighbour from
  // HQ_TILE_KEYS: crusade and rules come after update, battle after forces. Hiding search leaves
  // 11 of the 12 keys.
  const stored = { order: ['update', 'forces', 'search'], hidden: ['search'] }
  expect(shownKeys(normalizeArrangement(stored, HQ_TILE_KEYS))).toEqual(
    ['update', 'crusade', 'rules', 'forces', 'battle', 'missions', 'stats', 'collection', 'events'].concat([
      'community',
      'keywords',
    ]),
  )
})

test('the 10th edition only has tiles for the pages that it supports, and a running battle can be resumed', () => {
  const tenth = hqTiles({ edition: '10e', factions: 1 })
  expect([Object.keys(tenth), tenth.forces?.sub]).toEqual([['forces', 'search'], '1 faction'])
  const eleventh = hqTiles({ edition: '11e', factions: 28, round: 3 })
  expect(eleventh.battle).toMatchObject({ title: 'Resume Battle', path: '/battle/round/3' })
  // Finding update here also requires LATEST_UPDATE to list at least one faction.
  expect(Object.keys(eleventh)).toEqual(expect.arrayContaining(['missions', 'keywords', 'update']))
  expect(eleventh.rules).toBeUndefined()
})
