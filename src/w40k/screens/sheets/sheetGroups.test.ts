/*
 * Checks how the units of an army list are searched, and where a dragged unit lands in the list's
 * order. The tests go through the real path, from a roster to its sheets to the search result.
 * Some use a stubbed faction, others the real names of units and wargear.
 */
import { expect, test } from 'vitest'
import { unitWithAttachmentsKey } from '@/w40k/lists/listItems'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { entry, list } from '@/w40k/lists/testing'
import { armySheets, findSheets, placeInListOrder } from './sheetGroups'

// Runs at load, before the tests, because `ordered` further down is also built at load. Only Beta
// has the keyword Fly, and "Gone" is left out on purpose.
stubFaction('space-marines', {
  units: ['Alpha', 'Beta', 'Gamma', 'Delta'].map((name) => sheet(name, name === 'Beta' ? ['Fly'] : [])),
})

/**
 * Flattens the sections to one string per family, so units that are attached to each other would
 * read as "A+B".
 */
const names = ({ sections }: ReturnType<typeof findSheets>) =>
  sections.flatMap(([, families]) => families.map((family) => family.map(({ ru }) => ru.name).join('+')))

test('a unit without a datasheet isn’t listed, and each search result shows why it was found', () => {
  const roster = army(['Alpha', 'Beta', 'Gone'])
  const sheets = armySheets(roster)
  expect(names(findSheets(roster, sheets, ''))).toEqual(['Alpha', 'Beta'])
  const found = findSheets(roster, sheets, 'fly')
  expect(names(found)).toEqual(['Beta'])
  expect(found.hints.get('Beta')).toBe('Fly')
})

test('a search for wargear only finds the units that carry it', () => {
  const boss = { unitId: 'warboss', name: 'Warboss', enhancementName: 'Follow Me Ladz' }
  const roster = list([entry('boss', boss), entry('boyz', { unitId: 'boyz', name: 'Boyz' })], {
    factionId: 'orks',
    detachmentNames: ['War Horde'],
  })
  const found = (query: string) => [...findSheets(roster, armySheets(roster), query).hints]
  expect(found('slugga')).toEqual([['boyz', 'Slugga']])
  expect(found('rokkit')).toEqual([])
  expect(found('move characteristic')).toEqual([['boss', 'Follow Me Ladz']])
  const hounds = list([entry('hounds', { unitId: 'flesh-hounds' })], { factionId: 'chaos-daemons' })
  expect(findSheets(hounds, armySheets(hounds), 'collar').count).toBe(1)
})

// "Gone" has no datasheet, so the player does not see it between the others.
const order = ['Alpha', 'Gone', 'Beta', 'Gamma', 'Delta']
const ordered = army(order, { unitOrder: order })

// For Gamma at slot 1, the other units shown are Alpha, Beta and Delta, so Beta comes next. Beta
// has index 2 in the full order without Gamma, which puts Gamma after the hidden "Gone".
test.each([
  ['in front of the next one shown', 'Gamma', 1, ['Alpha', 'Gone', 'Gamma', 'Beta', 'Delta']],
  ['first', 'Delta', 0, ['Delta', 'Alpha', 'Gone', 'Beta', 'Gamma']],
  ['last', 'Alpha', 3, ['Gone', 'Beta', 'Gamma', 'Delta', 'Alpha']],
])('a unit that is dragged to another place in the list lands %s', (_, moved, slot, after) => {
  const [[, families] = []] = findSheets(ordered, armySheets(ordered), '').sections
  const place = placeInListOrder(ordered, families?.map(unitWithAttachmentsKey) ?? [], moved, slot)
  const rest = order.filter((key) => key !== moved)
  expect([...rest.slice(0, place), moved, ...rest.slice(place)]).toEqual(after)
})
