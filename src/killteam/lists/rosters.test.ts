import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createSkirmishGameStore } from '@/lists/skirmishGameStore'
import { syncPhonesUntil } from '@/lists/testing/syncPhonesUntil'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { startServer } from '../../../server/server'
import { connect, signUp } from '../../../server/testing'
import { testBattle, testGame, testRoster } from '../testing'
import { recordGame } from './games'
import { ROSTER_STORE_CONFIG, readBattle, readRoster } from './savedRosters'

const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient, online: true }))
vi.mock('@/backend/client', () => ({
  backend: {
    from(table: string) {
      if (!session.online) throw new TypeError('offline')
      return session.client.from(table)
    },
    get auth() {
      return session.client.auth
    },
  },
}))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))

const ITEMS = 'quorvel.killteam.rosters.v1'
const BATTLE = 'quorvel.killteam.battle.v1'
const ACTIVE = 'quorvel.killteam.active.v1'

const battle = (rosterId: string) => testBattle(0, { rosterId, enemyStart: 5 })

const stops: (() => void)[] = []
beforeEach(() => {
  session.online = false
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
})

async function open(texts: Record<string, unknown> = {}, identity = 'anon', userId: string | null = null) {
  const stored = Object.entries(texts).map(([key, value]) => [
    key,
    typeof value === 'string' ? value : JSON.stringify(value),
  ])
  const storage = createMemoryStore(Object.fromEntries(stored))
  const shelf = createSkirmishGameStore(storage, ROSTER_STORE_CONFIG)
  stops.push(shelf.stop)
  const enter = async (user: string, signedIn = userId) => {
    shelf.follow(user, signedIn)
    await vi.waitFor(() => {
      if (shelf.data.getState().identity !== user || !shelf.view().loaded) throw new Error('loading')
    })
    await shelf.saved()
  }
  await enter(identity)
  return { ...shelf, storage, enter, ids: () => shelf.view().items.map(({ id }) => id) }
}

test('a new roster is listed first and becomes the active one; deleting it ends its battle', async () => {
  const shelf = await open({ [ITEMS]: [testRoster('old')] })
  shelf.add(testRoster('new', { createdAt: '2026-02-01T00:00:00.000Z' }))
  shelf.setBattle(battle('new'))
  expect([shelf.ids(), shelf.view().active?.id]).toEqual([['new', 'old'], 'new'])
  shelf.editBattle((now) => ({ ...now, tp: now.tp + 1 }))
  shelf.editBattle((now) => ({ ...now, tp: now.tp + 1 }))
  expect(shelf.view().battle?.tp).toBe(3)
  shelf.remove('old')
  expect(shelf.view().battle).not.toBeNull()
  shelf.remove('new')
  await shelf.saved()
  expect([...shelf.storage.texts.keys()]).toEqual([ITEMS])
})

test('an edit that changes nothing isn’t stored', async () => {
  const shelf = await open({ [ITEMS]: [testRoster('a')] })
  const { writes } = shelf.storage
  shelf.edit('a', (roster) => roster)
  shelf.edit('gone', (roster) => ({ ...roster, name: 'x' }))
  await shelf.saved()
  expect([shelf.get('a')!.updatedAt, shelf.storage.writes]).toEqual(['2026-01-01T00:00:00.000Z', writes])
})

test('if a stored roster is damaged, the valid ones are still shown, but rosters made while signed out are neither added nor offered to the account', async () => {
  const text = JSON.stringify([testRoster('a'), { id: 'b' }, testRoster('c')])
  const shelf = await open({ [ITEMS]: text })
  expect(shelf.ids()).toEqual(['a', 'c'])
  expect(shelf.storage.texts.get(`${ITEMS}.unreadable`)).toBe(text)

  const account = await open({ [`${ITEMS}:ann`]: text, [ITEMS]: [testRoster('d')] }, 'ann')
  expect([account.ids(), account.view().offer]).toEqual([['a', 'c'], null])
  const empty = await open({ [ITEMS]: text }, 'ann')
  expect([empty.ids(), empty.storage.texts.get(`${ITEMS}.unreadable`)]).toEqual([[], text])
})

test('at sign-in, the battle only moves to the account if all rosters do', async () => {
  const signedOut = { [ITEMS]: [testRoster('a'), testRoster('b')], [BATTLE]: battle('b'), [ACTIVE]: 'b' }
  const declined = await open({ ...signedOut, [`${ITEMS}.declined:ann`]: ['b'] }, 'ann')
  expect([declined.ids(), declined.view().battle]).toEqual([['a'], null])
  await declined.enter('anon')
  expect([declined.ids(), declined.view().battle?.rosterId]).toEqual([['b'], 'b'])

  const adopted = await open(signedOut, 'ann')
  expect([adopted.ids(), adopted.view().battle?.rosterId]).toEqual([['a', 'b'], 'b'])
  const asked = await open({ ...signedOut, [`${ITEMS}:ann`]: [testRoster('own')] }, 'ann')
  expect(asked.view()).toMatchObject({ offer: { count: 2, names: ['a', 'b'] }, battle: null })
  asked.answerOffer(true)
  await vi.waitFor(() => expect(asked.view().battle?.rosterId).toBe('b'))
  await asked.saved()
  expect([...asked.storage.texts.keys()].filter((key) => !key.includes(':'))).toEqual([])
})

test('a battle begun before signing in moves to the account with its roster, and the player can switch between it and the account’s own battle', async () => {
  const shelf = await open(
    {
      [ITEMS]: [testRoster('a')],
      [BATTLE]: battle('a'),
      [`${ITEMS}:ann`]: [testRoster('own')],
      [`${BATTLE}:ann`]: battle('own'),
    },
    'ann',
  )
  const shown = ({ view }: Pick<typeof shelf, 'view'>) =>
    [view().battle, ...view().waiting].map((one) => one?.rosterId)
  expect(shown(shelf)).toEqual(['own'])
  shelf.answerOffer(true)
  await vi.waitFor(() => expect(shown(shelf)).toEqual(['own', 'a']))
  shelf.takeUp(shelf.view().waiting[0]!)
  expect(shown(shelf)).toEqual(['a', 'own'])
  await shelf.saved()
  expect(shown(await open(Object.fromEntries(shelf.storage.texts), 'ann'))).toEqual(['a', 'own'])
})

test('damaged parts of a stored record are dropped, the rest stays', () => {
  const half = `${'x'.repeat(59)}💀`
  const damaged = {
    id: 'a',
    teamId: 't',
    name: half,
    createdAt: '2026-01-01',
    ops: [
      { uid: 'u', opId: 'o', name: 7, picks: { c: 'x', d: 1 } },
      { uid: 7, opId: 'o' },
      { uid: 'v' },
      null,
    ],
    equipment: ['Mines', 1],
    choices: JSON.parse('{"Doctrine":["Siege",2],"Other":"Siege","__proto__":["x"]}'),
    games: [{ id: 'g', us: 'many' }, 7],
  }
  expect(readRoster(damaged)).toEqual({
    id: 'a',
    teamId: 't',
    name: 'x'.repeat(59),
    ops: [{ uid: 'u', opId: 'o', picks: { c: 'x' } }],
    equipment: ['Mines'],
    choices: { Doctrine: ['Siege'] },
    games: [{ id: 'g', at: '', opponent: '', us: 0, them: 0, result: 'draw' }],
    createdAt: '2026-01-01',
    updatedAt: '2026-01-01',
  })
  const sound = testRoster('a', { ops: [{ uid: 'u', opId: 'o', picks: { c: 'x' } }], choices: { r: ['x'] } })
  expect(readRoster(sound)).toBe(sound)
  expect([{ id: '', teamId: 't', ops: [] }, { id: 'a', teamId: 't' }, 7].map(readRoster)).toEqual(Array(3))
  const running = battle('a')
  expect(readBattle(running)).toBe(running)
  expect(readBattle({ ...running, ops: undefined })).toBeUndefined()
  expect(readBattle({ ...running, seen: 7, turn: 'x' })).toEqual(running)
  const cards = { us: [], them: [], dealt: { tp: 2, card: 'mod2', to: 'x' } }
  expect(readBattle({ ...running, cards })).toEqual(running)
})

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

test.each([
  ['changes', 'plays'],
  ['plays', 'changes'],
])('offline, one phone %s and another %s with a roster: both get the edit and the game', async (first) => {
  session.client = connect(server)
  const user = await signUp(server, session.client, `${first}@example.com`)
  session.online = true
  const [a, b] = [await open({}, user, user), await open({}, user, user)]
  const synced = (expected: () => void) => syncPhonesUntil([a, b], user, expected)
  a.add(testRoster('r', { games: [testGame('first')] }))
  await synced(() => expect(b.ids()).toEqual(['r']))
  session.online = false
  const steps = [
    () => b.editAside('r', (now) => recordGame(now, testGame('second', { at: '2026-02-01T00:00:00.000Z' }))),
    () => a.edit('r', (now) => ({ ...now, ops: [{ uid: 'u', opId: 'o' }] })),
  ]
  for (const step of first === 'plays' ? steps : steps.reverse()) {
    step()
    await new Promise((resolve) => setTimeout(resolve, 5))
  }
  session.online = true
  await synced(() => {
    for (const phone of [a, b]) {
      expect(phone.get('r')!.ops).toHaveLength(1)
      expect(phone.get('r')!.games!.map(({ id }) => id)).toEqual(['second', 'first'])
    }
  })
})

test('a roster in a running battle survives its deletion on another phone, until it is deleted again', async () => {
  session.client = connect(server)
  const user = await signUp(server, session.client, 'playing@example.com')
  session.online = true
  const [a, b] = [await open({}, user, user), await open({}, user, user)]
  const synced = (expected: () => void) => syncPhonesUntil([a, b], user, expected)
  for (const id of ['played', 'idle']) a.add(testRoster(id))
  await synced(() => expect(b.ids()).toHaveLength(2))
  a.setBattle({ ...battle('played'), startedAt: new Date().toISOString() })
  await new Promise((resolve) => setTimeout(resolve, 5))
  b.edit('played', (now) => ({ ...now, name: 'Renamed' }))
  await synced(() => expect(a.get('played')?.name).toBe('Renamed'))
  for (const id of ['played', 'idle']) b.remove(id)
  await synced(() => expect([a.ids(), b.ids()]).toEqual([['played'], ['played']]))
  expect(a.view().battle).not.toBeNull()
  b.remove('played')
  await synced(() => expect([a.ids(), b.ids()]).toEqual([[], []]))
})

test('a roster deleted on one phone survives if another phone has recorded a game that the first had not seen', async () => {
  session.client = connect(server)
  const user = await signUp(server, session.client, 'away@example.com')
  session.online = true
  const [a, b] = [await open({}, user, user), await open({}, user, user)]
  const synced = (expected: () => void) => syncPhonesUntil([a, b], user, expected)
  a.add(testRoster('r'))
  await synced(() => expect(b.ids()).toEqual(['r']))
  session.online = false
  a.editAside('r', (now) => recordGame(now, testGame('played')))
  await new Promise((resolve) => setTimeout(resolve, 5))
  b.remove('r')
  session.online = true
  await synced(() => expect([a, b].map(({ get }) => get('r')?.games?.length)).toEqual([1, 1]))

  a.editAside('r', (now) => recordGame(now, testGame('sent')))
  const { updatedAt } = a.get('r')!
  await syncPhonesUntil([a], user, () =>
    expect(a.data.getState().seen.get('r')).toEqual({ version: updatedAt }),
  )
  b.edit('r', (now) => ({ ...now, name: 'Renamed' }))
  b.remove('r')
  await synced(() => expect([a, b].map(({ get }) => get('r')?.games?.length)).toEqual([2, 2]))
})

test('recording a game keeps the time of the roster’s last edit, changing the roster renews it', async () => {
  const added = testRoster('r')
  const shelf = await open({ [ITEMS]: [added] })
  for (const game of ['first', 'second']) shelf.editAside('r', (now) => recordGame(now, testGame(game)))
  expect(shelf.get('r')!.editedAt).toBe(added.updatedAt)
  shelf.edit('r', (now) => ({ ...now, name: 'Renamed' }))
  expect(shelf.get('r')).not.toHaveProperty('editedAt')
})
