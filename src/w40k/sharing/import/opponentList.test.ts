import { expect, test } from 'vitest'
import { getFactionData } from '@/w40k/data/registry'
import { encodeRosterShare, listLinkUrl } from '@/w40k/lists/shareCode'
import { entry, list } from '@/w40k/lists/testing'
import { leftOutLine, opponentListProblem, readOpponentList } from './opponentList'

const boyz = getFactionData('11e', 'orks')!.units.find(({ name }) => name === 'Boyz')!
const units = [entry(boyz.id), entry('gone'), entry('lost')]
const text = (faction: string, unit: string) => `Green Tide (80 points)\n\n${faction}\n\n${unit} (80 points)`

test.each([
  ['  ', 'empty'],
  [encodeRosterShare(list(units, { edition: '10e' })), 'other-edition'],
  [`My list: ${listLinkUrl(list(units, { edition: '10e' }))}`, 'other-edition'],
  [encodeRosterShare(list(units.slice(1))), 'no-units'],
  ['QVR1 broken', 'no-units'],
  ['QVH1 code', 'heresy'],
  ['qvh1 code', 'no-units'],
  [text('Nobody', 'Boyz'), 'no-faction'],
  [text('Orks', 'Nobody'), 'no-units'],
  ['Orks\n\nTen Boyz', 'army'],
  [`${text('Orks', 'Boyz')}\n${listLinkUrl(list(units)).slice(0, -9)}`, 'army'],
])('reading %j as an opponent’s list gives the result "%s"', async (pasted, kind) => {
  const result = await readOpponentList(pasted)
  expect(result.kind).toBe(kind)
  expect(opponentListProblem(result) === null).toBe(['empty', 'army'].includes(kind))
})

test('a battle of the 10th edition rejects an army of the 11th', async () => {
  const result = await readOpponentList(encodeRosterShare(list(units)), { edition: '10e' })
  expect(opponentListProblem(result)).toMatch(/^That is an 11th Edition/)
})

test('an opponent’s army can be read from a code, and from a text in another language', async () => {
  expect(await readOpponentList(encodeRosterShare(list(units)), { displayName: ' ' })).toMatchObject({
    kind: 'army',
    format: 'code',
    leftOut: 2,
    unmatched: ['Gone', 'Lost'],
    army: { faction: 'orks', units: [{ name: 'Boyz' }] },
  })
  const german = text('Orks', 'Boyz').replace(/points/g, 'Punkte')
  const loadNames = () => Promise.reject(new Error('offline'))
  expect(await readOpponentList(german, { displayName: ' Ada ', loadNames })).toMatchObject({
    kind: 'army',
    format: 'gw',
    army: { displayName: 'Ada', units: [{ name: 'Boyz' }] },
  })
  expect([leftOutLine(0), leftOutLine(1)?.slice(0, 6), leftOutLine(3)?.slice(0, 7)]).toEqual([
    null,
    '1 unit',
    '3 units',
  ])
})
