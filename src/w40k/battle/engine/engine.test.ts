/*
 * Runs the battle engine on a real battle store with in-memory storage, and checks what happens to
 * the session, the command point ledger, the cards and the army list. Most tests call `play`,
 * which opens a battle, and then make each move through `tap`, so that it counts as one event.
 * Time is faked, so loading, saving and the engine's queued work happen when a test moves the
 * clock. Tests of the opening itself call `openBattle` or `correctFirstTurn` directly, without a
 * store.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { RosterUnit } from '@/w40k/lists/records'
import type { BattleSession, SecondaryEvent } from '../records'
import { newSecondaryEvent } from '../rules/cards/secondaryDeck'
import { battleCommandPhaseSources, type CpSource } from '../rules/rows/cpSources'
import { createBattleStore } from '../store/battleStore'
import { serializeSession } from '../store/sessionText'
import { army, battle, ledgerSummary, myList } from '../testing'
import { createBattleEngine } from './engine'
import { IDLE_LINK } from './link'
import { correctFirstTurn, openBattle } from './opening'

// Vitest hoists these mocks above the imports, so the modules under test load with them already in
// place.
vi.mock('@/backend/client', () => ({ backend: {} }))
// With `spy`, the real functions still run. A test can then replace the result of a single call
// and leave the others as they are.
vi.mock('../rules/rows/cpSources', { spy: true })
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

const necrons = myList('necrons', [{ name: 'Imotekh the Stormlord' }])
const aeldari = army('aeldari', [{ name: 'Eldrad Ulthran', uid: 'e1' }])

/**
 * What each test started. The cleanup empties this array with `splice(0)`, so that nothing is
 * stopped again after the next test.
 */
const stops: (() => void)[] = []
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

/**
 * Opens a battle in a fresh engine. The store needs the 10 ms after `follow` before it is used,
 * and the engine gets its inputs before the battle starts, so that it can look up the list by the
 * battle's `rosterId`. Pass `storage` to prepare saved texts or to read them again with a second
 * store.
 */
async function play(fields: Partial<BattleSession> = {}, link = IDLE_LINK, storage = createMemoryStore()) {
  const store = createBattleStore(storage)
  store.follow('anon', null)
  await vi.advanceTimersByTimeAsync(10)
  const engine = createBattleEngine(store)
  stops.push(engine.stop, store.stop)
  const notify = vi.fn()
  engine.surround({ getRoster: (id) => (id === necrons.id ? necrons : undefined), link, notify })
  store.startSession(openBattle(battle({ rosterId: 'mine', opponentArmy: aeldari, ...fields }), necrons))
  return {
    store,
    engine,
    notify,
    // A getter, because the engine replaces its whole state with each change: a copy taken before
    // a tap would still show the old battle.
    get now() {
      return engine.data.getState()
    },
    get session() {
      // For tests in which a battle is open. After `endBattle` the session is null, so read
      // `now.session` there.
      return engine.data.getState().session!
    },
    /** Runs `work` as a single event, like a player's tap. */
    async tap(work: () => unknown, times = 1) {
      // Moving the clock after each run separates it from the next one and lets queued microtasks
      // finish, such as the one that stores a copy of a deleted list.
      for (let time = 0; time < times; time++) {
        work()
        await vi.advanceTimersByTimeAsync(1)
      }
    },
  }
}

const highStrategy = { forceId: 'f', agendas: [], blessings: ['High Strategy'], points: 0 }

test.each<[string, Partial<BattleSession>, string]>([
  ['I go first', {}, 'me +1, me +1, opponent +1'],
  ['the opponent goes first', { firstTurn: 'opponent' }, 'me +1, opponent +1, opponent +1'],
  [
    'a destroyed unit gives none',
    { deadCpUnits: { me: ['Imotekh the Stormlord'], opponent: [] } },
    'me +1, opponent +1',
  ],
  ['a Crusade blessing', { crusadeGame: highStrategy }, 'me +2, me +1, me +1, opponent +1'],
  ['tracked by hand', { tracking: 'manual', crusadeGame: highStrategy }, ''],
])('a battle begins with the right command points in its ledger: %s', (_, fields, ledger) => {
  const opened = openBattle(battle({ opponentArmy: aeldari, ...fields }), necrons)
  expect(ledgerSummary(opened.cpLog)).toBe(ledger)
})

test('command points that a unit gives at the start of a round are added at once, even if the other side goes first', () => {
  const captain: CpSource = {
    unit: 'Captain',
    name: 'Captain',
    uid: 'c',
    ability: 'Strategist',
    amount: 1,
    timing: 'round-start',
  }
  // Replaces one call only. My own list has no source here, so the third entry can come only from
  // the Captain, although it isn't the opponent's turn.
  vi.mocked(battleCommandPhaseSources).mockReturnValueOnce({ me: [], opponent: [captain] })
  expect(ledgerSummary(openBattle(battle(), necrons).cpLog)).toBe('me +1, opponent +1, opponent +1')
})

test('a battle goes through six phases, two turns and five rounds, and can’t go past its end', async () => {
  const game = await play()
  await game.tap(() => game.now.advancePhase(), 6)
  expect(game.session).toMatchObject({ round: 1, activeTurn: 'opponent', phase: 'command' })
  // The opening gave me 2 and the opponent 1. The opponent's command phase adds 1 for each side
  // and 1 for Eldrad, which makes 3 each.
  expect([game.session.me.cp, game.session.opponent.cp]).toEqual([3, 3])
  // Five rounds of two turns with six phases are 60 phases, so 59 steps reach the last one. With
  // the 6 steps above this makes 66, and the extra 7 must change nothing.
  await game.tap(() => game.now.advancePhase(), 60)
  expect(game.session).toMatchObject({ round: 5, activeTurn: 'opponent', phase: 'end', maxRound: 5 })
  expect([game.now.isLastTurn, game.now.atLastPhase]).toEqual([true, true])
  await game.tap(() => game.now.endTurn())
  expect(game.session.activeTurn).toBe('opponent')
})

test('going back a phase and forward again adds no command points twice', async () => {
  const game = await play()
  // Two turns on, it is my turn again, in round 2.
  await game.tap(() => game.now.endTurn(), 2)
  await game.tap(() => game.now.advancePhase())
  const before = game.session.cpLog
  await game.tap(() => game.now.goToPhase('command'))
  await game.tap(() => game.now.advancePhase())
  expect(game.session.cpLog.slice(0, -1)).toEqual(before)
  expect(game.session.cpLog.at(-1)).toMatchObject({
    delta: 0,
    kind: 'change',
    reason: 'Went back to Round 2 · your turn · Command',
  })
  // Fight is still ahead of Movement, and `goToPhase` doesn't jump forward, so the phase stays as
  // it was.
  await game.tap(() => game.now.goToPhase('fight'))
  expect(game.session.phase).toBe('movement')
  await game.tap(() => game.now.endTurn())
  // The extra 1 skips the entry about going back. What remains is the normal income of the
  // opponent's command phase, so going back didn't block later points.
  expect(ledgerSummary(game.session.cpLog.slice(before.length + 1))).toBe('me +1, opponent +1, opponent +1')
})

test('two changes made by one tap both take effect, and are undone together', async () => {
  const game = await play()
  await game.tap(() => {
    game.now.setBattlePoints(true)
    game.now.advancePhase()
  })
  expect(game.session).toMatchObject({ battlePoints: true, phase: 'movement' })
  await game.tap(() => game.now.setTracking('automatic'))
  // The items are evaluated in order, so the undo runs before the phase is read. One undo reaches
  // back past the tracking choice, which changed nothing that could be undone, to before the
  // double tap.
  expect([game.now.undoLast(), game.session.phase, game.session.battlePoints]).toEqual([
    true,
    'command',
    undefined,
  ])
  expect([game.now.canUndo, game.now.undoLast()]).toEqual([false, false])
})

test('a rule that the player dismissed from the phase’s list comes back in the next phase', async () => {
  const game = await play()
  await game.tap(() => game.now.dismissTrigger('row'))
  expect(game.now.dismissedHere('row')).toBe(true)
  await game.tap(() => game.now.advancePhase())
  expect(game.now.dismissedHere('row')).toBe(false)
})

test('each turn deals its side two cards, and skips cards barred from the first round until the second', async () => {
  const game = await play({
    secondaryMode: 'tactical',
    deck: ['Defend Stronghold', 'Beacon', 'Outflank', 'Cleanse'],
    secondaries: [],
    oppDeck: ['Plunder', 'Defend Stronghold'],
    firstTurn: 'opponent',
  })
  // The opponent goes first, so this starts my turn in round 1. Defend Stronghold is on top of my
  // deck but barred, so the next two cards are dealt and it ends up behind Cleanse.
  await game.tap(() => game.now.endTurn())
  expect([game.session.secondaries, game.session.deck]).toEqual([
    ['Beacon', 'Outflank'],
    ['Cleanse', 'Defend Stronghold'],
  ])
  // Starts round 2 with the opponent's turn, in which the same card may be dealt.
  await game.tap(() => game.now.endTurn())
  expect(game.session.oppSecondaries).toEqual(['Plunder', 'Defend Stronghold'])
  expect(game.session.secondaryEvents.map(({ side, roundDrawn }) => `${side} ${roundDrawn}`)).toEqual([
    'me 1',
    'me 1',
    'opponent 2',
    'opponent 2',
  ])
})

test('a linked phone can’t advance the opponent’s turn, but counts their command points until their phone sends its own count', async () => {
  const game = await play({ roomCode: 'R' })
  // The length before the turn changes, so that the entries from the opening are left out below.
  const opened = game.session.cpLog.length
  await game.tap(() => game.now.endTurn())
  expect(ledgerSummary(game.session.cpLog.slice(opened))).toBe('me +1, opponent +1, opponent +1')
  await game.tap(() => game.now.advancePhase())
  expect([game.session.phase, game.now.canAdvance, game.now.undoLast()]).toEqual(['command', false, false])
  await game.tap(() => game.now.goSolo())
  expect([game.now.linked, game.session.linkRoomCode, game.now.canAdvance]).toEqual([false, 'R', true])
})

test('a phone that leaves the link tracks the cards of both players', async () => {
  const theirs = (name: string, fields: Partial<SecondaryEvent> = {}): SecondaryEvent => ({
    ...newSecondaryEvent('opponent', name, 1),
    ...fields,
  })
  // One card still in hand, one already scored and one swapped back. Of the 18 cards in a full
  // deck, Beacon and Outflank are out, which leaves 16, and the swapped Cleanse is among them
  // again.
  const secondaryEvents = [
    theirs('Beacon'),
    theirs('Outflank', { roundScored: 1, points: 5 }),
    theirs('Cleanse', { discarded: true, swapId: 'swap' }),
  ]
  const game = await play({ roomCode: 'R', secondaryMode: 'tactical', secondaryEvents })
  await game.tap(() => game.now.goSolo())
  const { oppSecondaries, oppDeck } = game.session
  expect([oppSecondaries, oppDeck?.length, oppDeck?.includes('Cleanse')]).toEqual([['Beacon'], 16, true])
  await game.tap(() => game.now.discardSecondary('Beacon', false, 'opponent'))
  expect(game.session.oppSecondaries).toEqual([])
})

test('correcting who goes first adds the command points that are still missing', () => {
  const session = openBattle(battle({ opponentArmy: aeldari }), necrons)
  // Opening with me first gave 2 and 1. The correction adds Eldrad's point, but doesn't take back
  // the one from Imotekh, so both sides have 2.
  const patch = correctFirstTurn({ session, roster: necrons, link: IDLE_LINK }, 'opponent')
  expect(patch).toMatchObject({
    firstTurn: 'opponent',
    activeTurn: 'opponent',
    me: { cp: 2 },
    opponent: { cp: 2 },
  })
})

test('King of the Colosseum turns Fixed secondaries into Tactical ones', () => {
  const fixed = { gameType: 'kotc', secondaryMode: 'fixed', secondaries: ['Beacon', 'Plunder'] } as const
  const opened = openBattle(battle({ ...fixed, secondaries: [...fixed.secondaries] }))
  expect(opened).toMatchObject({ secondaryMode: 'tactical', oppSecondaries: [] })
  // My two cards are replaced by two dealt ones, which leaves 16 of 18. The opponent holds none
  // yet, so their deck is full.
  expect([opened.secondaries?.length, opened.deck?.length, opened.oppDeck?.length]).toEqual([2, 16, 18])
  expect(openBattle(battle({ gameType: 'kotc', doubles: true })).gameType).toBeUndefined()
})

test('if no record can be made of a battle, it stays open and the player is told', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const game = await play()
  // A null unit makes building the record fail. The battle must survive that unchanged, with
  // exactly one message.
  const broken = { ...aeldari, units: [null] } as never
  game.store.updateSession({ opponentArmy: broken })
  expect(game.now.endBattle()).toBeUndefined()
  expect([game.now.session?.opponentArmy, game.notify.mock.calls.length]).toEqual([broken, 1])
})

test('with manual tracking, Undo removes a tick that added nothing, and not the score before it', async () => {
  const game = await play({ tracking: 'manual' })
  // Both calls pass 5 points, and the second differs only in tick '0-1'. Undo must therefore
  // restore the ticks and leave the 5 points alone.
  for (const more of [0, 1])
    await game.tap(() => game.now.scorePrimary(5, 1, 'me', { ticks: { '0-0': 1, '0-1': more } }))
  await game.tap(() => game.now.undoLast())
  expect([game.session.me.primary, game.session.ticks]).toEqual([5, { '1|me': { '0-0': 1, '0-1': 0 } }])
})

test('Undo skips a choice that was only repeated, and undoes the action before it', async () => {
  const game = await play()
  const choose = () => game.tap(() => game.now.setSecondaryChoice('Burden of Trust', '{"centre":0}', 'me'))
  await choose()
  await game.tap(() => game.now.advancePhase())
  // The same choice again changes nothing, so it must not become a step of its own: otherwise this
  // undo would seem to do nothing.
  await choose()
  await game.tap(() => game.now.undoLast())
  expect(game.session.phase).toBe('command')
})

test('a deleted list stays in its battle, even after an undo and a restart, and in the record', async () => {
  const game = await play()
  await game.tap(() => game.now.advancePhase())
  await game.tap(() => game.engine.surround({ getRoster: () => undefined }))
  await game.tap(() => game.now.undoLast())
  // This engine has not seen the list and has no `getRoster` that finds it, so the list can come
  // only from the copy in the session. The undo before it checks that the copy is stored again
  // after an older session returns.
  const restarted = createBattleEngine(game.store)
  stops.push(restarted.stop)
  const { ownList, choiceUnits, endBattle } = restarted.data.getState()
  expect([ownList, choiceUnits.me]).toEqual([necrons, necrons.units])
  expect(game.store.getBattle(endBattle()!)?.myList?.units).toMatchObject([{ name: 'Imotekh the Stormlord' }])
})

test('a resumed Crusade battle has the units that fought it, including those lost since', async () => {
  const army = { ...necrons, crusadeArmyOf: 'force' }
  const game = await play()
  await game.tap(() => game.engine.surround({ getRoster: () => army }))
  await game.tap(() => game.now.advancePhase())
  const id = game.now.endBattle()!
  // The current list is now empty, as if all units had been lost. A resumed Crusade battle must
  // prefer its own copy to this list, which any other battle would use.
  await game.tap(() => game.engine.surround({ getRoster: () => ({ ...army, units: [] }) }))
  await game.tap(() => game.store.reopenBattle(id))
  expect(game.now.ownList?.units).toEqual(necrons.units)
  await game.tap(() => game.now.undoLast())
  expect(game.now.ownList?.units).toEqual(necrons.units)
})

test('a battle on hold keeps its army list, even if the player deletes the list before resuming the battle', async () => {
  const storage = createMemoryStore()
  // This account already has a battle of its own, so the one started as 'anon' is put on hold when
  // the store follows 'user'.
  storage.texts.set('quorvel.battleSession.v1:user', serializeSession(battle({ opponentName: 'Own' })))
  const game = await play({}, IDLE_LINK, storage)
  game.store.follow('user', null)
  await vi.advanceTimersByTimeAsync(10)
  await game.tap(() => game.engine.surround({ getRoster: () => undefined }))
  await vi.advanceTimersByTimeAsync(10)

  // A second store and engine on the same storage remember nothing from the first, so the list
  // must have been saved with the waiting battle.
  const restarted = createBattleStore(storage)
  restarted.follow('user', null)
  await vi.advanceTimersByTimeAsync(10)
  const engine = createBattleEngine(restarted)
  stops.push(engine.stop, restarted.stop)
  await game.tap(() => restarted.takeUpBattle(restarted.data.getState().waiting[0]!))
  expect(engine.data.getState().ownList).toMatchObject({
    id: necrons.id,
    units: [{ name: 'Imotekh the Stormlord' }],
  })
})

test('a pick for a card stays with its unit when the list changes', async () => {
  const orks = myList('orks', [{ name: 'Boyz' }, { name: 'Gretchin' }, { name: 'Nobz' }])
  const [boyz, gretchin, nobz] = orks.units as [RosterUnit, RosterUnit, RosterUnit]
  const game = await play()
  const field = (units: RosterUnit[]) =>
    game.tap(() => game.engine.surround({ getRoster: () => ({ ...orks, units }) }))
  const picked = () =>
    game.session.secondaryEvents.map(({ name, choice }) => game.now.pickToday('me', name, choice))

  await field([boyz, gretchin, nobz])
  await game.tap(() => game.now.setSecondaryChoice('Beacon', '[2]'))
  await field([gretchin, nobz])
  // Positions here count in the list of the moment, without Boyz: 0 is Gretchin and 1 is Nobz. The
  // earlier pick of Nobz, made as 2, now reads as 1.
  await game.tap(() => game.now.setSecondaryChoice('Burden of Trust', '{"home":0,"centre":1}'))
  expect(picked()).toEqual(['[1]', '{"home":0,"centre":1}'])
  // Stored picks refer to units by their position in the first list: Boyz 0, Gretchin 1, Nobz 2.
  expect(game.session.secondaryEvents.map(({ choice }) => choice)).toEqual(['[2]', '{"home":1,"centre":2}'])
  // Nobz moves to position 0. Gretchin has left the list, so its 'home' pick is left out instead
  // of pointing to another unit.
  await field([nobz, boyz])
  expect(picked()).toEqual(['[0]', '{"centre":0}'])
})

test('a battle ended on its last turn counts as completed', async () => {
  const game = await play()
  // Nine of the ten turns are over, so the last one has just begun. `complete` makes the battle
  // count as played to its end without stepping through the remaining phases.
  await game.tap(() => game.now.endTurn(), 9)
  const id = game.now.endBattle({ complete: true })!
  expect(game.store.getBattle(id)).toMatchObject({ completed: true, roundsPlayed: 5, rosterName: '' })
  expect([game.now.session, game.now.endBattle()]).toEqual([null, undefined])
})
