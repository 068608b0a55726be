/*
 * Checks how a finished battle is matched with the Crusade force that fought it, and how agendas
 * and blessings are chosen. Most tests play moves on a table or build a record directly, then ask
 * crusadeGameOf which units took part and which were destroyed. The shared fixtures are a force
 * 'f' and a list mustered from it, and `find` stands for the lookup of stored lists. Several tests
 * change the list or force after the battle, because a record must still describe the battle as it
 * was played.
 */
import { expect, test } from 'vitest'
import { archiveRoster } from '@/w40k/lists/archive'
import { type CrusadeLogEntry, newCard } from '@/w40k/lists/crusade/records'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { crusadeForce } from '@/w40k/lists/testing'
import { table } from '../../engine/testing'
import type { BattleCrusade, BattleRecord } from '../../records'
import { listAsPlayed, recordFromSession } from '../../store/battleRecord'
import { army, battle, myList } from '../../testing'
import {
  allowedFor,
  blessingsOwed,
  crusadeGameOf,
  crusadeSetupFor,
  toggleAgenda,
  toggleBlessing,
  unsettledCrusadeGames,
} from './crusade'

/**
 * Two agendas are the full number without Secret Orders, and being 5 points behind is just enough
 * for one blessing. The last test relies on both.
 */
const choice: BattleCrusade = {
  forceId: 'f',
  agendas: ['a', 'b'],
  blessings: [],
  points: 10,
  theirPoints: 15,
}

const agenda = { name: 'a', text: '' }

/**
 * Two squads share a name on purpose, so that only their uids tell them apart. The results number
 * them as 'Boyz #1' and 'Boyz #2'.
 */
const squads = [{ name: 'Boyz', nickname: 'Reds' }, { name: 'Boyz' }, { name: 'Nobz' }]
/**
 * Months count from 0, so this is noon on 1 March in local time. The dates of the battles below
 * are placed around it.
 */
const startedAt = new Date(2026, 2, 1, 12).toISOString()
const force = { ...myList('orks', []), id: 'f', crusade: crusadeForce({ startedAt }) }
const mustered: Roster = { ...myList('orks', squads), crusadeArmyOf: 'f' }
const find = (id: string) => [force, mustered].find((list) => list.id === id)

const opponentArmy = army('necrons', [{ name: 'Warriors' }, { name: 'Warriors' }, { name: 'Wraiths' }])

/**
 * `fields` are applied last, so a test can override any value from the session, and can also
 * remove one by passing undefined.
 */
const logged = (
  fields: Partial<BattleRecord> = {},
  session = battle({ rosterId: 'mine' }),
): BattleRecord => ({
  ...recordFromSession(session),
  id: 'b',
  createdAt: '',
  updatedAt: '',
  ...fields,
})

test('two squads with the same name are both recorded as destroyed', () => {
  const game = table({ rosterId: 'mine', opponentArmy }, mustered)
  // Reads game.session anew on each call, since the moves played in between have to show up in the
  // result.
  const ended = () => {
    const { fielded, enemyDestroyed } = crusadeGameOf(logged({}, game.session), find)!
    return [...fielded.map(({ name, destroyed }) => (destroyed ? name : '')), enemyDestroyed]
  }
  for (const uid of ['u1', 'u2']) game.play('toggleUnitDestroyed', 'me', 'Boyz', uid)
  for (const uid of ['opp-0', 'opp-1']) game.play('toggleUnitDestroyed', 'opponent', 'Warriors', uid)
  expect(ended()).toEqual(['Boyz #1', 'Boyz #2', '', 2])
  // The same move a second time takes the destruction back, and the uid makes sure that only the
  // first of the two namesakes returns.
  game.play('toggleUnitDestroyed', 'me', 'Boyz', 'u1')
  game.play('toggleUnitDestroyed', 'opponent', 'Warriors', 'opp-0')
  expect(ended()).toEqual(['', 'Boyz #2', '', 1])
})

test('without the enemy’s list, the number of destroyed enemy units is unknown', () => {
  const game = table({ rosterId: 'mine', opponentArmy }, mustered)
  game.play('toggleUnitDestroyed', 'opponent', 'Warriors', 'opp-0')
  const { destroyedLog = [] } = game.session
  const takenBack = destroyedLog.map((row) => ({ ...row, dead: false, at: '2026-01-01T00:00:00.000Z' }))
  const destroyed = (fields: Partial<BattleRecord>) => crusadeGameOf(logged(fields), find)!.enemyDestroyed
  const opponentList = archiveRoster(mustered, 0)
  // 0 and undefined mean different things: 0 says that no enemy unit was destroyed, which is
  // certain only if the enemy's list was there during the battle, while undefined says that nobody
  // knows.
  expect([
    destroyed({ opponentList }),
    destroyed({ opponentList: undefined }),
    // The list was only added after the battle.
    destroyed({ opponentList, opponentListAdded: { factionId: 'orks' } }),
    // The log names the destroyed unit, so the list isn't needed.
    destroyed({ opponentList: undefined, destroyedLog }),
    // A later entry says that the unit isn't destroyed after all. Its time is earlier, since the phone's clock was set
    // back.
    destroyed({ opponentList, destroyedLog: [...destroyedLog, ...takenBack] }),
  ]).toEqual([0, undefined, undefined, 1, 0])
})

test('a unit that joined the list after a battle gains nothing from it', () => {
  // The unit's card dates from 3 March and the battle from 2 March. The archived list doesn't
  // contain the unit either.
  const joined = { ...mustered.units[1]!, uid: 'new', crusade: newCard('2026-03-03T12:00:00.000Z') }
  const now = { ...mustered, units: [...mustered.units, joined] }
  const game = logged({ myList: archiveRoster(mustered, 0), createdAt: '2026-03-02T12:00:00.000Z' })
  const { fielded } = crusadeGameOf(game, (id) => (id === 'f' ? force : now))!
  expect(fielded.map(({ uid }) => uid)).toEqual(mustered.units.map(({ uid }) => uid))
})

test('a battle record knows which units fought, even if the army has changed since', () => {
  const [reds, boyz, nobz] = mustered.units as [RosterUnit, RosterUnit, RosterUnit]
  const game = table({ rosterId: 'mine' }, mustered)
  game.play('toggleUnitDestroyed', 'me', 'Nobz', 'u3')
  // Since the battle the Nobz have left the list and another Boyz squad has been put between the
  // first two. 'u2' must remain 'Boyz #2', so the newcomer may not be counted in the numbering.
  const changed = { ...mustered, units: [reds, { ...boyz, uid: 'bought since' }, boyz] }
  // The force still has the Nobz under a new name, so the expected 'Meganobz' shows that the
  // current name is found through the uid 'u3'.
  const now = { ...force, units: [...changed.units, { ...nobz, name: 'Meganobz' }] }
  const record = logged(listAsPlayed(mustered), game.session)
  const { fielded } = crusadeGameOf(record, (id) => (id === 'f' ? now : changed))!
  expect(fielded.map(({ uid, name, destroyed }) => [uid, name, destroyed])).toEqual([
    ['u1', 'Boyz #1', false],
    ['u2', 'Boyz #2', false],
    ['u3', 'Meganobz', true],
  ])
})

test.each([
  ['the last one', { armyRosterId: 'mine', mustered: ['u2', 'u3'] }],
  ['an earlier one', { armyRosterId: 'newer', mustered: ['u1'] }],
])(
  'a battle can still be settled after its list was deleted: %s that was mustered from the force',
  (_, muster) => {
    // In the first case the force still remembers this list as its latest muster. In the second it
    // remembers a newer one with only 'u1', so the units must come from the record's own archived
    // list.
    const now = { ...force, units: mustered.units, crusade: { ...force.crusade, ...muster } }
    // Only the force can be found, as if the mustered list had been deleted.
    const lists = (id: string) => (id === 'f' ? now : undefined)
    const army = { ...mustered, units: mustered.units.slice(1) }
    const game = table({ rosterId: 'mine', crusadeGame: { ...choice, forceId: 'f' } }, army)
    game.play('toggleUnitDestroyed', 'me', 'Nobz', 'u3')
    const record = logged({ myList: archiveRoster(army, 0), date: '2026-03-02' }, game.session)
    const { fielded } = crusadeGameOf(record, lists)!
    expect(fielded.map(({ uid, destroyed }) => [uid, destroyed])).toEqual([
      ['u2', false],
      ['u3', true],
    ])
    expect(unsettledCrusadeGames([record], now, lists)).toEqual([record])
  },
)

test('unsettled battles since a Crusade began are listed oldest first, if their list still exists', () => {
  // The records are out of order on purpose. 'evening' and 'noon' share a date, so only createdAt
  // can sort them, and the list of 'gone' can't be found at all.
  const games = [
    logged({ id: 'before', date: '2026-02-28' }),
    logged({ id: 'evening', date: '2026-03-02', createdAt: '2026-03-02T20:00:00.000Z' }),
    logged({ id: 'noon', date: '2026-03-02', createdAt: '2026-03-02T12:00:00.000Z' }),
    logged({ id: 'old', date: '2026-03-01' }),
    logged({ id: 'settled before', crusade: { forceId: 'f', settledAt: '2026-03-01T01:00:00.000Z' } }),
    logged({ id: 'gone', rosterId: 'gone' }),
  ]
  expect(unsettledCrusadeGames(games, force, find).map(({ id }) => id)).toEqual(['old', 'noon', 'evening'])
  // A list that wasn't mustered from a Crusade force has no setup.
  expect(crusadeSetupFor(myList('orks', []), find)).toBeUndefined()
})

test('a settled battle can be settled again if the outcome is missing from its force’s log', () => {
  const game = logged({
    date: '2026-03-02',
    crusade: { forceId: 'f', settledAt: '2026-03-02T20:00:00.000Z' },
  })
  // Only the force's log differs between the two calls, while the record says settled in both. The
  // result therefore shows that the log decides.
  const settledIn = (log: CrusadeLogEntry[]) => {
    const now = { ...force, crusade: { ...force.crusade, log } }
    const lists = (id: string) => (id === 'f' ? now : find(id))
    return [crusadeGameOf(game, lists)?.settled, unsettledCrusadeGames([game], now, lists).length]
  }
  expect(settledIn([])).toEqual([false, 1])
  expect(settledIn([{ id: 'e', at: '', kind: 'battle', battleId: game.id }])).toEqual([true, 0])
})

test('blessings go to the side that is behind, and Secret Orders allows a third agenda', () => {
  // Being 4 points behind earns nothing and 5 earns one blessing. The side that is ahead gets
  // none, and neither does one that doesn't know the other's points.
  expect([
    blessingsOwed(10, 14),
    blessingsOwed(10, 15),
    blessingsOwed(15, 10),
    blessingsOwed(10, undefined),
  ]).toEqual([0, 1, 0, 0])
  // toBe compares identity: a refused choice returns the very same object, so callers can tell
  // that nothing changed.
  expect(toggleAgenda(choice, 'c')).toBe(choice)
  const secret = toggleBlessing(choice, 'Secret Orders')
  expect(toggleAgenda(secret, 'c').agendas).toEqual(['a', 'b', 'c'])
  // 10 points against 15 allow one blessing, and Secret Orders has used it up, so the second is
  // refused.
  expect(toggleBlessing(secret, 'High Strategy')).toBe(secret)
  // Giving up Secret Orders lowers the limit to two again. The oldest agenda 'a' is dropped and
  // the later 'b' and 'c' stay.
  expect(toggleBlessing(toggleAgenda(secret, 'c'), 'Secret Orders').agendas).toEqual(['b', 'c'])
  // `needs` admits only the named faction and `bars` shuts it out, so orks fail the first and
  // tyranids the second.
  expect([
    allowedFor({ ...agenda, needs: 'Tyranids' }, 'orks'),
    allowedFor({ ...agenda, bars: 'Tyranids' }, 'tyranids'),
  ]).toEqual([false, false])
})
