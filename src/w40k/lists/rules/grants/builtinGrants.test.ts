/*
 * Runs the leader grant readers and the stat block code over the datasheets of the 11e factions,
 * which are loaded once and shared by the tests. The first test compares counts with a stored
 * file, the second looks up the units that grants name, and the third fields units one at a time,
 * on frozen data, and compares numbers of models.
 */
import { expect, test } from 'vitest'
import type { Datasheet } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { unitStatBlocks } from '@/w40k/lists/stats/statBlocks'
import { weaponBuffer } from '@/w40k/lists/stats/weaponBuffs'
import { modelInstances } from '../../loadout/instances'
import { unitSizeAtTier } from '../../loadout/unitSizes'
import { army } from '../testing'
import type { LeaderGrant } from './grantRecords'
import {
  grantHoldsFor,
  leaderAbilityGrants,
  leaderKeywordGrants,
  leaderSaveGrants,
  leaderStatGrants,
  leaderWeaponGrants,
  ownUnitGrants,
} from './leaderGrants'

const factions = getEditionFactions('11e')

/**
 * The labels are written into the snapshot, so renaming or reordering the pairs changes the stored
 * file.
 */
const KINDS: readonly [string, (unit: Datasheet) => LeaderGrant[]][] = [
  ['keywords of weapons', leaderWeaponGrants],
  ['abilities', leaderAbilityGrants],
  ['characteristics', leaderStatGrants],
  ['saves', leaderSaveGrants],
  ['keywords', leaderKeywordGrants],
]

/**
 * Shows when a text of the game data is no longer recognised, or is recognised by mistake. After a change of texts,
 * check the difference and write the new counts with `npx vitest run src/w40k/lists/rules/grants/builtinGrants.test.ts
 * -u`.
 */
test('the number of effects read from each faction’s built-in abilities matches the snapshot', async () => {
  const lines = factions.map(({ id, units }) => {
    const counts = KINDS.map(([kind, read]) => `${kind} ${units.flatMap(read).length}`)
    return `${id}: ${counts.join(', ')}\n`
  })
  await expect(lines.join('')).toMatchFileSnapshot('./builtinGrants.txt')
})

test('each unit named in a built-in rule about leading exists in the game data', () => {
  const all = factions.flatMap(({ units }) => units)
  // A named unit may belong to another faction than the ability's carrier, so the search covers
  // all of them.
  const lost = all.flatMap((unit) =>
    KINDS.flatMap(([, read]) => read(unit))
      .filter((grant) => grant.leads && !all.some((other) => grantHoldsFor(grant, other)))
      .map(({ leads, source }) => `${unit.name}, ${source}: ${leads}`),
  )
  // Comparing the list itself, not its length, makes a failure print the names that were not
  // found.
  expect([...new Set(lost)]).toEqual([])
})

function frozen<T>(record: T): T {
  if (typeof record === 'object' && record !== null && !Object.isFrozen(record)) {
    // Freezing before the descent ends the recursion on cyclic data. Module code is strict, so a
    // later write to a frozen record throws and fails the test.
    Object.freeze(record)
    for (const value of Object.values(record)) frozen(value)
  }
  return record
}

test('the stat blocks of every built-in unit cover all its models and leave its record unchanged', () => {
  for (const { id, units } of factions) {
    for (const unit of units) {
      const data = frozen(unit)
      const roster = frozen(army([{ uid: 'u', unitId: data.id, name: data.name }], { factionId: id }))
      const [rosterUnit] = roster.units
      const args = { data, roster, rosterUnit, family: { conferred: ownUnitGrants(data).stats } }
      const models = unitStatBlocks(args).reduce((sum, block) => sum + block.count, 0)
      const fielded = modelInstances(data, rosterUnit!, unitSizeAtTier(data)).length
      // A datasheet without statlines must give no blocks, hence the sum of 0.
      expect(models, data.name).toBe(data.statlines.length ? fielded : 0)
      // The result is dropped: the call only has to get through the frozen records without
      // throwing.
      for (const weapon of data.weapons) weaponBuffer({ ...args, keywords: true })(weapon, { bearer: false })
    }
  }
})
