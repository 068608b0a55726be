/*
 * Checks how a stored list is brought up to date with the current faction data: unit ids and
 * names, Enhancement and upgrade names, and detachment names. Each case changes a few fields of a
 * stored unit and expects only the named fields to differ. Lists that need no change must come
 * back as the same object.
 */
import { expect, test } from 'vitest'
import type { Faction } from '@/w40k/data/records'
import { datasheet } from '@/w40k/data/testing'
import { migrateRosterToBook } from './migrateRoster'
import type { Roster, RosterUnit } from './records'
import { entry, list } from './testing'

/**
 * “Bully Boyz (Codex)” has the ending in its present name, and “Box Crown” belongs to a Combat
 * Patrol. Both are there for cases in which the stored name must stay.
 */
const faction: Faction = {
  id: 'orks',
  name: 'Orks',
  edition: '11e',
  hasDatasheets: true,
  units: [
    datasheet('boyz', { name: 'Boyz', legacyIds: ['boys'] }),
    datasheet('nobz', { name: 'Nobz', codexAlias: 'nobz-codex' }),
  ],
  detachments: [
    {
      name: 'War Horde',
      enhancements: [{ name: 'Follow Me, Ladz' }],
      upgrades: [{ name: 'Big Red Button' }],
    },
    { name: 'Bully Boyz (Codex)' },
    { name: 'Box', combatPatrol: 'box', enhancements: [{ name: 'Box Crown' }] },
  ],
  enhancementMigrations: [
    { from: 'Old Crown', to: 'Follow Me, Ladz' },
    { from: 'Older Crown', to: 'Box Crown' },
  ],
}

test.each<[string, Partial<RosterUnit>, Partial<RosterUnit>]>([
  [
    'an earlier id takes the present id and name',
    { unitId: 'boys', name: 'Boys' },
    { unitId: 'boyz', name: 'Boyz' },
  ],
  [
    'a codex id loses the ending',
    { unitId: 'nobz-codex', name: 'Nobz (Codex)' },
    { unitId: 'nobz', name: 'Nobz' },
  ],
  [
    'an outdated “(Codex)” ending is removed',
    { unitId: 'nobz', name: 'Nobz (Codex)' },
    { unitId: 'nobz', name: 'Nobz' },
  ],
  [
    'a renamed Enhancement keeps its price',
    { enhancementName: 'Old Crown', enhancementPoints: 5 },
    { enhancementName: 'Follow Me, Ladz', enhancementPoints: 5 },
  ],
  [
    'another spelling',
    { enhancementName: 'follow me ladz', upgradeName: 'BIG RED BUTTON' },
    { enhancementName: 'Follow Me, Ladz', upgradeName: 'Big Red Button' },
  ],
  [
    'an Enhancement isn’t replaced by one from a Combat Patrol',
    { enhancementName: 'Older Crown' },
    { enhancementName: 'Older Crown' },
  ],
  [
    'an ally keeps its id',
    { unitId: 'boys', name: 'Boys', alliedFactionId: 'x' },
    { unitId: 'boys', name: 'Boys', alliedFactionId: 'x' },
  ],
])('a stored unit is updated to the current book: %s', (_, stored, current) => {
  const once = migrateRosterToBook(list([entry('u', stored)]), faction)
  expect(once.units).toEqual([entry('u', { ...stored, ...current })])
  // A second run must change nothing and return the same object. Caches such as `memoByRecord` go
  // by object identity, so a needless copy would make them derive everything again.
  expect(migrateRosterToBook(once, faction)).toBe(once)
})

test('an outdated “(Codex)” ending is removed from a detachment’s name, and duplicates are merged', () => {
  // The first name becomes “War Horde” and merges with the second. The third is a current name as
  // it stands, and the last matches no detachment, so both keep their ending.
  const detachmentNames = ['War Horde (Codex)', 'War Horde', 'Bully Boyz (Codex)', 'Gone (Codex)']
  expect(migrateRosterToBook(list([], { detachmentNames }), faction).detachmentNames).toEqual([
    'War Horde',
    'Bully Boyz (Codex)',
    'Gone (Codex)',
  ])
})

test('updating a list returns the very same object if its faction or edition is unknown', () => {
  // No faction is passed in here, so it has to be found from the list itself, which fails for an
  // unknown id and for a missing edition.
  const unknown: Roster[] = [list([], { factionId: 'nobody' }), list([], { edition: undefined })]
  for (const roster of unknown) expect(migrateRosterToBook(roster)).toBe(roster)
})
