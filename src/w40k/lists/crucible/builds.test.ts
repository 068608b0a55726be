/*
 * Checks the characters that players build, from their picks to the id, the cached datasheet and
 * the list rules that read it. The tests use the app's own game data through the registry, so they
 * depend on faction ids and option keys in that data. Some evaluate a set of picks directly, while
 * others start from an id string and let the registry or the list rules resolve it.
 */
import { expect, test } from 'vitest'
import { getEditionFactions, getFactionData, getUnit } from '@/w40k/data/registry'
import { rosterDatasheet } from '../rules/chosenKeyword'
import { crucibleIssues } from '../rules/printingIssues'
import { unitStatusInList } from '../rules/unitStatusInList'
import { entry, list } from '../testing'
import { crucibleArchetypes, crucibleIdFor, crucibleUnit, evaluateCrucibleBuild } from './builds'

/**
 * Picks each key once. The result is asserted to exist, which holds only while the orks have an
 * archetype with the key hordeboss.
 */
const build = (...keys: string[]) =>
  evaluateCrucibleBuild('orks', {
    archetype: 'hordeboss',
    picks: Object.fromEntries(keys.map((key) => [key, 1])),
  })!

// The two builds differ only in smasha-squig. Dropped picks are reported by name, while the id is
// made from the keys of the picks that remain.
test('a pick that the other choices hide is reported as dropped, and isn’t saved', () => {
  const mounted = build('smasha-squig', 'saddlegit-weapons', 'choppa')
  const onFoot = build('saddlegit-weapons', 'choppa')
  expect(mounted.dropped).toEqual([])
  expect(onFoot.dropped).toEqual(['Saddlegit weapons'])
  expect(crucibleIdFor('hordeboss', onFoot, 'Rex')).toBe('crucible:hordeboss:choppa:Rex')
})

test('a build of an archetype that the faction lacks is rejected', () => {
  expect(evaluateCrucibleBuild('orks', { archetype: 'constructor', picks: {} })).toBeNull()
})

test('a character’s datasheet stays cached until 400 others have been made', () => {
  const orks = getFactionData('11e', 'orks')!
  const sheetOf = (name: string) =>
    crucibleUnit(orks, crucibleIdFor('hordeboss', { picks: {} }, name), [orks])
  const first = sheetOf('first')
  // The first sheet and these 399 fill the cache to exactly 400, so nothing has been pushed out
  // yet.
  for (let n = 1; n < 400; n++) sheetOf(`other ${n}`)
  expect(sheetOf('first')).toBe(first)
  // This sheet pushes out the oldest entry. That is still the first one, because reading a cached
  // sheet doesn't renew its place.
  sheetOf('one more')
  expect(sheetOf('first')).not.toBe(first)
})

test('a list names the faults of an illegal character build, even if a count is absurd', () => {
  // One pick has a count far above its limit and another has a key that the archetype lacks. Both
  // faults must appear in the detail of a single issue.
  const id = 'crucible:hordeboss:choppa*999999999+might-is-right+gone:Rex'
  const [issue, ...others] = crucibleIssues(list([entry('rex', { unitId: id, name: 'Rex' })]))
  expect(others).toEqual([])
  expect(issue).toMatchObject({ id: 'crucible-build-rex', message: 'Rex: the Crucible build is not legal' })
  expect(issue?.detail).toContain('Choppa: at most 1')
  expect(issue?.detail).toContain('gone is not available with these choices')
})

test('a weapon for shooting and melee has both profiles on the datasheet', () => {
  const sheet = getUnit(
    '11e',
    'adeptus-custodes',
    'crucible:guardian-of-the-throne:guardian-spear+guardian-spear-3:',
  )
  expect(sheet?.weapons.map(({ name, kind }) => `${name}, ${kind}`)).toEqual([
    'Guardian spear, ranged',
    'Guardian spear, melee',
  ])
})

test('a built character has its Mark of Chaos as a keyword, so the list doesn’t ask for one', () => {
  const unitId = 'crucible:exalted-champion:chaos-undivided:'
  const zealots = list([entry('own', { unitId })], {
    factionId: 'chaos-space-marines',
    detachmentNames: ['Pactbound Zealots'],
  })
  expect(getUnit('11e', 'chaos-space-marines', unitId)?.keywords).toContain('Chaos Undivided')
  expect(rosterDatasheet(zealots, zealots.units[0]!)?.keywordChoice).toBeUndefined()
})

test('every character that players can build can be the Warlord', () => {
  const barred = getEditionFactions('11e').flatMap(({ id: factionId }) =>
    crucibleArchetypes(factionId).filter(({ key }) => {
      // With no picks and no name, the bare archetype must already qualify.
      const lord = entry('lord', { unitId: crucibleIdFor(key, { picks: {} }, '') })
      return !unitStatusInList(list([lord], { factionId }), lord).canBeWarlord
    }),
  )
  // Comparing names with an empty list makes a failure show which characters are barred.
  expect(barred.map(({ name }) => name)).toEqual([])
})
