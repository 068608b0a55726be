import { expect } from 'vitest'
import { playRandomCourses } from '@/platform/testing/courses'
import { moveOnRandomDevice, setUpTestAccount, type TestAccount } from '@/sync/testing/devices'
import { battle } from '../testing'
import type { BattleStore } from './battleStore'

interface Table extends TestAccount<BattleStore> {
  /** Counter that makes every entry unique. */
  entries: number
  /** Games by record id. */
  games: Map<string, Game>
  /**
   * Ids of deleted records. A device that doesn't know of the deletion yet can still change the record: the clocks
   * decide which change counts.
   */
  deleted: Set<string>
  /**
   * The player's points at the end of each battle, by record id. If a battle was resumed and ended again, the latest
   * points.
   */
  ends: Map<string, number>
}

interface Game {
  /** The latest score, or several if they come from devices that hadn't synced with each other. */
  scores: Set<number>
  notes: string[]
}

const account = await setUpTestAccount(
  () => import('./battleStore'),
  ({ createBattleStore }, storage, cloud): BattleStore => createBattleStore(storage, cloud),
)
const battles = ({ data }: BattleStore) => data.getState().battles

function score({ games }: Table, id: string, points: number, former?: number) {
  const game = games.get(id) ?? { scores: new Set(), notes: [] }
  game.scores.delete(former ?? 0)
  games.set(id, { ...game, scores: game.scores.add(points) })
}

const begins = moveOnRandomDevice<BattleStore, Table>(({ store }, table) => {
  if (store.data.getState().session || battles(store).length > 1) return
  const opponentName = `opponent ${++table.entries}`
  store.startSession(battle({ opponentName, startedAt: new Date().toISOString() }))
  return `begins a battle against ${opponentName}`
})

const ends = moveOnRandomDevice<BattleStore, Table>(({ store, device }, table) => {
  const { session } = store.data.getState()
  if (!session) return
  const points = ++table.entries
  const former = store.getBattle(session.endedAs ?? '')
  store.updateSession({ me: { primary: points, secondary: 0, cp: 0 } })
  const id = store.endSession()!
  table.ends.set(id, points)
  if (!former) {
    // If the record was deleted in the meantime, the later change counts, by the clocks of both devices.
    if (table.apps.every((other) => other.device.clock <= device.clock)) table.deleted.delete(id)
    // A new record starts without the notes of an earlier one.
    table.games.get(id)?.notes.splice(0)
  }
  score(table, id, points, former?.myScore)
  return `ends the battle against ${session.opponentName} with ${points} points`
})

const goesOn = moveOnRandomDevice<BattleStore, Table>(({ store }, table) => {
  const last = battles(store).find(({ id }) => store.canReopen(id))
  if (!last) return
  store.reopenBattle(last.id)
  expect(store.data.getState().session?.me.primary, 'as it ended').toBe(table.ends.get(last.id))
  return `resumes the battle against ${last.opponentName}`
})

const notes = moveOnRandomDevice<BattleStore, Table>(({ store }, table, chance) => {
  const record = chance.oneOf(battles(store))
  if (!record) return
  const note = `note ${++table.entries}.`
  store.updateBattle(record.id, { notes: `${record.notes ?? ''} ${note}` })
  // If a device has recreated the record, the new note may get lost, so don't expect it at the end.
  const isOne = table.apps.every((other) => {
    const { createdAt } = other.store.getBattle(record.id) ?? record
    return createdAt === record.createdAt
  })
  if (isOne && !table.deleted.has(record.id)) table.games.get(record.id)?.notes.push(note)
  return `adds ${note} to the battle against ${record.opponentName}`
})

const corrects = moveOnRandomDevice<BattleStore, Table>(({ store }, table, chance) => {
  const record = chance.oneOf(battles(store))
  if (!record) return
  const points = ++table.entries
  store.updateBattle(record.id, { myScore: points })
  score(table, record.id, points, record.myScore)
  return `corrects the battle against ${record.opponentName} to ${points} points`
})

const deletes = moveOnRandomDevice<BattleStore, Table>(({ store }, { games, deleted }, chance) => {
  const record = chance.oneOf(battles(store))
  if (!record || deleted.has(record.id)) return
  store.deleteBattle(record.id)
  games.get(record.id)?.scores.delete(record.myScore)
  games.get(record.id)?.notes.splice(0)
  deleted.add(record.id)
  return `deletes the battle against ${record.opponentName}`
})

playRandomCourses<Table>('each battle that has ended is logged once, with its last scores and all notes', {
  times: 50,
  length: 70,
  begin: async (chance) => ({
    ...(await account.begin(chance)),
    entries: 0,
    games: new Map(),
    deleted: new Set(),
    ends: new Map(),
  }),
  moves: [...account.moves, [4, begins], [6, ends], [6, goesOn], [2, notes], [2, corrects], [3, deletes]],
  async end(table) {
    const log = await account.rest(table, battles)
    const names = log.map(({ opponentName }) => opponentName)
    expect(new Set(names).size, `${names}`).toBe(log.length)
    for (const [id, { scores, notes }] of table.games) {
      if (table.deleted.has(id)) continue
      const record = log.find((one) => one.id === id)
      expect([...scores]).toContain(record?.myScore)
      for (const note of notes) expect(record?.notes).toContain(note)
    }
  },
  clear: account.clear,
})
