/*
 * Checks both directions of the links between units: from a list to the units that it can create,
 * and from a created unit back to its sources. The last test also follows such a reference to the
 * view that is shown for it.
 */
import { expect, test } from 'vitest'
import { army } from '@/w40k/lists/rules/testing'
import { sourcesLabel } from '../spawnedUnits'
import { spawnedReferences, spawnedView, spawnSourcesFor } from './spawned'

const entry = (uid: string, unitId: string, alliedFactionId?: string) => ({
  uid,
  unitId,
  name: uid,
  alliedFactionId,
})

test('a list’s units and detachments show which units they can create in a battle', () => {
  // Two entries share a datasheet with another unit between them, so their uids must merge into
  // one source at the first one's place.
  const swarm = [entry('a', 'biovores'), entry('b', 'harpy'), entry('c', 'biovores')]
  const [mines, ...more] = spawnedReferences(army(swarm, { factionId: 'tyranids' }))
  expect(more).toEqual([])
  expect(mines).toMatchObject({ key: '11e:tyranids/spore-mines', relation: 'creates' })
  expect(mines?.sources).toMatchObject([
    { unitId: 'biovores', uids: ['a', 'c'] },
    { unitId: 'harpy', uids: ['b'] },
  ])
  expect(mines && sourcesLabel(mines)).toBe('Biovores, Harpy')

  // The stray space and lower case must still match, and the label takes its spelling from the
  // faction's data.
  const horde = army([], { factionId: 'death-guard', detachmentNames: [' shamblerot vectorium'] })
  expect(spawnedReferences(horde).map(sourcesLabel)).toEqual(['Shamblerot Vectorium'])
  // An allied unit is looked up in its own faction, so the reference belongs to that faction too.
  const allies = army([entry('a', 'pink-horrors', 'chaos-daemons')], { factionId: 'chaos-space-marines' })
  expect(spawnedReferences(allies)).toMatchObject([{ factionId: 'chaos-daemons', relation: 'becomes' }])
  expect(spawnedReferences(army(swarm, { factionId: 'tyranids', edition: '10e' }))).toEqual([])
})

test('a unit created in a battle costs nothing', () => {
  // The link names a stratagem, which the source reports in its `rule` field.
  const [source] = spawnSourcesFor('11e', 'thousand-sons', 'chaos-spawn')
  expect(source).toMatchObject({ kind: 'detachment', detachment: 'Warpmeld Pact', rule: 'Gift of Change' })
  const [ref] = spawnedReferences(
    army([], { factionId: 'thousand-sons', detachmentNames: ['Warpmeld Pact'] }),
  )
  const view = ref && spawnedView(ref)
  expect(view).toMatchObject({ totalPoints: 0, settled: true, modelLoadouts: [{ count: 1 }] })
})
