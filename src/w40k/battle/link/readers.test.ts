import { beforeEach, expect, test, vi } from 'vitest'
import { getSyncLog } from '@/battle/syncLog'
import {
  acceptsTeamAction,
  normalizeChangeRequest,
  normalizeLiveState,
  normalizeTeamAction,
  normalizeVerdict,
} from './readers'

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
})

const noteOf = () => getSyncLog().at(-1)?.replace(/^\S+ /, '')

const state = { round: 2, activeTurn: 'me', phase: 'fight', me: {}, log: [], secondaryEvents: [] }
const setup = { firstTurn: 'me', defender: 'me', mode: 'fixed', pointsLimit: 2000 }

test.each<[unknown, string]>([
  [null, 'DROP state: non-object payload ("object")'],
  [{ ...state, activeTurn: 'x' }, 'DROP state: bad activeTurn ("x")'],
  [{ ...state, round: 'two' }, 'DROP state: bad round ("two")'],
  [{ ...state, me: 5 }, 'DROP state: missing me score'],
])('a state that can’t be used is dropped, and the reason is logged: %j', (payload, note) => {
  expect([normalizeLiveState(payload), noteOf()]).toEqual([undefined, note])
})

test.each<[object, object, string]>([
  [{ round: 7.4, phase: 'deployment' }, { round: 5, phase: 'command' }, 'phase'],
  [{ log: undefined, secondaryEvents: 1 }, { log: [], secondaryEvents: [] }, 'log, secondaryEvents'],
  [{ setup: { ...setup, defender: undefined } }, {}, 'setup'],
  [{ lost: { 'Boyz::u1||': 2.5, Boyz: 1 } }, { lost: { 'Boyz::u1||': 2 } }, 'lost'],
  [{ primaryRounds: 5, mode: 'x' }, {}, 'primaryRounds, mode'],
  [
    { peerChoices: [{ name: 'A', choice: 'b' }, 5] },
    { peerChoices: [{ name: 'A', choice: 'b' }] },
    'peerChoices',
  ],
  [{ destroyed: ['Boyz', ''] }, { destroyed: ['Boyz'] }, 'destroyed'],
  [
    { log: [{ id: 'a', side: 'me', delta: 1, reason: 'r', kind: 'x', round: 1, said: { key: 5 } }] },
    { log: [{ id: 'a', side: 'me', delta: 1, reason: 'r', kind: 'x', round: 1 }] },
    'log phrase',
  ],
])('only the invalid parts of a state are dropped: %j', (fields, read, notes) => {
  const got = normalizeLiveState({ ...state, ...fields })
  for (const [field, value] of Object.entries(read)) expect(got).toHaveProperty(field, value)
  expect(noteOf()).toBe(`state coerced: ${notes}`)
})

const request = { id: 'r', kind: 'setup', title: 'English', lines: ['one', 2], from: '' }
const position = { round: 9, activeTurn: 'me', phase: 'fight' }

test.each<[string, object, object | undefined]>([
  ['without a name', {}, { from: 'Your opponent', title: 'English', lines: ['one'] }],
  [
    'with phrases to translate',
    { said: { title: { key: 'Hi {n}', vars: { n: 1 } }, lines: [] } },
    { title: 'Hi 1', lines: [] },
  ],
  [
    'with too many phrases to translate',
    { said: { title: { key: 'a' }, lines: Array(41).fill({ key: 'b' }) } },
    { title: 'English' },
  ],
  ['a rewind', { kind: 'rewind', position }, { position: { ...position, round: 5 } }],
  [
    'a rewind to a phase that doesn’t exist',
    { kind: 'rewind', position: { ...position, phase: 'deployment' } },
    undefined,
  ],
  ['of an unknown kind', { kind: 'gift' }, undefined],
  [
    'a setup with some invalid values',
    {
      setup: {
        mine: { army: { units: [5] }, replaces: { listId: 5 }, name: 'Bo', battleReady: 'yes' },
        shared: { pointsLimit: 1e9, gameType: null, twist: 5, terrainLayout: 'Z' },
        firstTurn: 'nobody',
      },
    },
    { setup: { mine: { name: 'Bo' }, shared: { pointsLimit: 20_000, gameType: null } } },
  ],
])('only the valid parts of a request are used: %s', (_, fields, read) => {
  const got = normalizeChangeRequest({ ...request, ...fields })
  if (read) expect(got).toMatchObject(read)
  else expect(got).toBeUndefined()
  if (read && 'setup' in read) expect(got?.setup).toEqual(read.setup)
})

test.each<[object, object | undefined]>([
  [
    { id: 'a', kind: 'stratagem', name: 'x', cost: 1.2, reactive: 1 },
    { id: 'a', kind: 'stratagem', name: 'x', cost: 1 },
  ],
  [{ id: 'a', kind: 'stratagem', name: 'x' }, undefined],
  [{ id: 'a', kind: 'stratagem', name: 'x', cost: -1 }, undefined],
  [
    { id: 'a', kind: 'ability', name: 'x', cost: 3 },
    { id: 'a', kind: 'ability', name: 'x' },
  ],
  [{ kind: 'ability', name: 'x' }, undefined],
])('a team action is read only if it is valid: %j', (action, read) => {
  expect(normalizeTeamAction(action)).toEqual(read)
})

test('actions of a teammate are accepted only from another phone of the same pair', () => {
  const me = { team: 'host', clientId: 'me' } as const
  const senders = [
    { team: 'host', from: 'you' },
    { team: 'away', from: 'you' },
    { team: 'host', from: 'me' },
    {},
  ]
  expect(senders.map((sender) => acceptsTeamAction(sender, me))).toEqual([true, false, false, false])
  expect(acceptsTeamAction({ from: 'you' }, { clientId: 'me' })).toBe(false)
})

test('an answer that isn’t clearly a yes counts as a no', () => {
  expect(normalizeVerdict({ id: 'r', approved: 'true' })).toEqual({ id: 'r', approved: false })
})
