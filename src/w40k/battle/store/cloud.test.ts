/*
 * Runs two battle stores as two phones of one user against a server started for these tests, and
 * checks which changes survive when both phones work on the same log. A test puts a connected
 * client into `session`, signs up a user of its own and drives the phones. These have separate
 * storage but share the client, so signing out is no more than a call of `follow` with null.
 * Pushes take time, so a test polls the server or a log before it takes a step that depends on it.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { startServer } from '../../../../server/server'
import { connect, signUp } from '../../../../server/testing'
import { listAddedAfterGame, withListAfterGame } from '../report/armies'
import { battle } from '../testing'
import { recordFromSession } from './battleRecord'
import { createBattleStore } from './battleStore'

/**
 * Vitest moves `vi.mock` above the imports, so the object its factory uses has to be hoisted too.
 * The tests replace the client inside it.
 */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
vi.mock('@/backend/client', () => ({
  backend: {
    from: (table: string) => session.client.from(table),
    // A getter, because the client is still null when the mock is made. It has to be looked up at
    // each use.
    get auth() {
      return session.client.auth
    },
  },
}))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

const stops: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list as it returns it, so no store is stopped again after the next
  // test.
  for (const stop of stops.splice(0)) stop()
})

/** Waits up to 15 seconds: changes are pushed after a short delay, and the server may be slow. */
const eventually = <T>(read: () => T) => expect.poll(read, { timeout: 15_000 })

const played = (opponentName: string) => recordFromSession(battle({ opponentName }))

/**
 * The log is keyed by opponent, so two battles against the same name would show as one. The tests
 * give their games different names.
 */
function phone(user: string) {
  const store = createBattleStore(createMemoryStore())
  stops.push(store.stop)
  const log = () =>
    Object.fromEntries(store.data.getState().battles.map(({ opponentName, notes }) => [opponentName, notes]))
  return { ...store, log, signIn: () => store.follow(user, user), signOut: () => store.follow(user, null) }
}

test('a phone that reconnects adds its own battle, and undoes none of the other phone’s changes', async () => {
  session.client = connect(server)
  const user = await signUp(server, session.client, 'player@example.com')
  const stored = async () => {
    const { data } = await session.client.from('battles').select('data').eq('deleted', false)
    return (data ?? []).map((row) => row.data.opponentName).sort()
  }
  const [a, b] = [phone(user), phone(user)]
  a.signIn()
  const x = a.addBattle(played('X'))
  const y = a.addBattle(played('Y'))
  await eventually(stored).toEqual(['X', 'Y'])
  b.signIn()
  await eventually(b.log).toEqual({ X: undefined, Y: undefined })

  // From here on, phone B still holds X and the old Y. When it signs in again, it may add its new
  // battle but must not push these two back.
  b.signOut()
  b.addBattle(played('new'))
  a.deleteBattle(x)
  a.updateBattle(y, { notes: 'close' })
  await eventually(stored).toEqual(['Y'])
  const notes = async () =>
    (await session.client.from('battles').select('data').eq('id', y)).data?.[0]?.data.notes
  // The deletion and the notes are two changes. Both must be on the server before phone B returns,
  // or B would not meet the newer state.
  await eventually(notes).toBe('close')

  b.signIn()
  await eventually(b.log).toEqual({ new: undefined, Y: 'close' })
  // The names are sorted by character code, which puts the capital Y before the small n.
  await eventually(stored).toEqual(['Y', 'new'])
})

test('if a game is named and corrected on one phone and gets notes on the other, all changes are kept', async () => {
  session.client = connect(server)
  const user = await signUp(server, session.client, 'writer@example.com')
  const stored = async () => (await session.client.from('battles').select('data')).data?.[0]?.data.notes
  const [a, b] = [phone(user), phone(user)]
  a.signIn()
  const id = a.addBattle({ ...played('X'), notes: 'close' })
  await eventually(stored).toBe('close')
  b.signIn()
  await eventually(b.log).toEqual({ X: 'close' })

  b.signOut()
  // Both phones start from the note 'close' and change it independently. Title and score change
  // only on B, the army only on A.
  b.updateBattle(id, { title: 'Final', notes: 'close, they began', myScore: 70 })
  const army = { faction: 'orks', factionName: 'Orks', points: 80, units: [{ name: 'Boyz' }] } as SharedArmy
  a.updateBattle(id, { ...withListAfterGame(a.getBattle(id)!, army), notes: 'close, we began' })
  await eventually(stored).toBe('close, we began')
  b.signIn()
  // The note that reached the server first comes first. The one from the phone that signs in later
  // follows after a blank line.
  const both = 'close, we began\n\nclose, they began'
  await eventually(stored).toBe(both)
  a.signOut()
  a.signIn()
  await eventually(a.log).toEqual({ X: both })
  for (const { getBattle } of [a, b]) {
    expect(getBattle(id)).toMatchObject({ title: 'Final', myScore: 70 })
    expect(listAddedAfterGame(getBattle(id)!)).toBe(true)
  }

  // A phone that only renames the game doesn't bring back older notes.
  b.signOut()
  // The patch contains the notes, but unchanged. `updateBattle` therefore adds no time to
  // `noteEdits`, and the later note of phone A replaces them.
  b.updateBattle(id, { title: 'The Final', notes: both })
  a.updateBattle(id, { notes: 'a draw in the end' })
  await eventually(stored).toBe('a draw in the end')
  b.signIn()
  await eventually(b.log).toEqual({ X: 'a draw in the end' })

  // Phone B renames the game while it is signed out. The notes that phone A has shortened since then stay short.
  b.signOut()
  b.updateBattle(id, { title: 'The Last' })
  // The last text is only the beginning of what phone B still holds. It must replace that longer
  // text, not be merged with it.
  for (const notes of ['a draw in the end, or so', 'a draw']) a.updateBattle(id, { notes })
  await eventually(stored).toBe('a draw')
  b.signIn()
  await eventually(b.log).toEqual({ X: 'a draw' })
})

test('a resumed battle is logged when it ends again, even if its record was deleted in the meantime', async () => {
  session.client = connect(server)
  const user = await signUp(server, session.client, 'again@example.com')
  const stored = async () => {
    const { data } = await session.client.from('battles').select('data').eq('deleted', false)
    return (data ?? []).map((row) => row.data.myScore)
  }
  const [a, b] = [phone(user), phone(user)]
  a.signIn()
  // `loaded` is true once both the log and the running battle have been read. The session is
  // started only after that.
  await eventually(() => a.data.getState().loaded).toBe(true)
  a.startSession(battle({ opponentName: 'X' }))
  const id = a.endSession()!
  await eventually(stored).toEqual([0])
  a.reopenBattle(id)
  // The session keeps the record's id in `endedAs`. At the second end, `keepRecord` finds no
  // record with it and adds one under the same id, with a later time than the deletion.
  a.deleteBattle(id)
  await eventually(stored).toEqual([])
  a.updateSession({ me: { primary: 20, secondary: 0, cp: 0 } })
  a.endSession()
  await eventually(stored).toEqual([20])
  b.signIn()
  await eventually(b.log).toEqual({ X: undefined })
})

test('typing notes for a game that another phone has just deleted restores the game', async () => {
  session.client = connect(server)
  const user = await signUp(server, session.client, 'typing@example.com')
  const [a, b] = [phone(user), phone(user)]
  a.signIn()
  const [id, other] = ['X', 'Y'].map((name) => a.addBattle({ ...played(name), notes: 'a' })) as [
    string,
    string,
  ]
  const stored = async () =>
    (await session.client.from('battles').select('id').eq('deleted', false)).data?.length
  await eventually(stored).toBe(2)
  b.signIn()
  await eventually(b.log).toEqual({ X: 'a', Y: 'a' })
  b.signOut()
  a.deleteBattle(id)
  a.deleteBattle(other)
  await eventually(stored).toBe(0)
  b.signIn()
  await eventually(b.log).toEqual({})
  // The pull has just put both deleted records into `overtaken`. A patch with notes or a title
  // takes its record from there.
  b.updateBattle(id, { notes: 'close' })
  // Other changes don't restore a deleted game.
  b.updateBattle(other, { disputeDismissedAt: undefined })
  expect(b.log()).toEqual({ X: 'close' })
  await eventually(stored).toBe(1)
  a.signOut()
  a.signIn()
  await eventually(a.log).toEqual({ X: 'close' })
  a.deleteBattle(id)
  // Here the phone itself deleted the game. `deleteBattle` empties `overtaken`, so the note finds
  // nothing to restore.
  a.updateBattle(id, { notes: 'closer' })
  expect(a.log()).toEqual({})
})
