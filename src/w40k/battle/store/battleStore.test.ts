/*
 * Plays through the life of battles against a storage kept in memory: start, change, undo, end,
 * resume, restart and change of account. A restart is a new store on the same `device`, so a test
 * can only find again what was really written. Time is faked, and loading and saving go on when a
 * test awaits `event()` or moves the clock, so leaving out such a wait means "before it was
 * saved". Several tests write storage keys directly, to set up what another run or an earlier
 * version left behind.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pauseClock, startClock } from '@/battle/clockStore'
import { saveUndo, sessionHead } from '@/battle/undoHistory'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import type { PulledRow } from '@/sync/records'
import type { CpLogEntry, SessionPatch } from '../records'
import { army, battle, myList } from '../testing'
import { createBattleStore } from './battleStore'
import { serializeSession } from './sessionText'
import { getSetupDraft, loadSetupDraft, setSetupDraft } from './setupDraft'

vi.mock('@/backend/client', () => ({ backend: {} }))
// Subscribing does nothing, and returns a function that does nothing when the store unsubscribes.
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

/**
 * The key ends with the identity whose battle it holds; 'anon' is a player who is signed out.
 */
const SESSION = 'quorvel.battleSession.v1:anon'
/**
 * The stop functions of the stores in use. `start` and `afterEach` empty the list with
 * `splice(0)`, so that each is called once.
 */
const stops: (() => void)[] = []

beforeEach(() => {
  // Several tests cause failures on purpose, whose warnings would clutter the output.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A fixed time makes the dates and the order of the records predictable.
  vi.useFakeTimers({ now: new Date('2026-03-01T12:00:00.000Z') })
})
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

/** Starts the app. If the test has started it before, that earlier run counts as killed. */
async function start(storage: MemoryStore, identity = 'anon') {
  for (const stop of stops.splice(0)) stop()
  const store = createBattleStore(storage)
  stops.push(store.stop)
  // The second argument is the user to sync with; null keeps the store on the device.
  store.follow(identity, null)
  await event()
  return store
}
/**
 * Lets pending promises and short timers run, so that what the store has begun to load or save is
 * finished.
 */
const event = () => vi.advanceTimersByTimeAsync(5)

/** A device that refuses to read these keys. */
function unreadable(storage: MemoryStore, ...keys: string[]): MemoryStore {
  // Only reading fails, and for the whole request if one of its keys is affected. Writes still
  // reach the wrapped storage, so a later start can read what was saved meanwhile.
  const getMany: MemoryStore['getMany'] = async (wanted) => {
    if (wanted.some((key) => keys.includes(key))) throw new Error('a bad sector')
    return storage.getMany(wanted)
  }
  return { ...storage, getMany }
}

/**
 * Battles are given different start times where a test needs to tell which is newer.
 */
const started = (hour: string) => battle({ startedAt: `2026-03-01T${hour}:00:00.000Z` })
const names = (store: Awaited<ReturnType<typeof start>>) =>
  store.data.getState().battles.map(({ opponentName }) => opponentName)

test('if the app is killed in round 4, the battle is restored with its undo history', async () => {
  const device = createMemoryStore()
  const before = await start(device)
  before.startSession(battle())
  await event()
  const row = (id: string): CpLogEntry => ({
    id,
    at: '',
    undone: false,
    side: 'me',
    delta: 1,
    reason: 'r',
    kind: 'manual',
    round: 1,
  })
  // The phase really changes only in round 2. Setting 'fight' again changes nothing and must not
  // add an undo step, or Undo would seem to do nothing.
  for (const round of [2, 3, 4]) {
    before.updateSession(({ cpLog }) => ({ round, cpLog: [...cpLog, row(`${round}`)] }))
    before.updateSession({ phase: 'fight' })
    before.updateSession({ phase: 'fight' })
    await event()
  }

  const after = await start(device)
  const session = () => after.data.getState().session!
  expect(session()).toMatchObject({ round: 4, phase: 'fight' })
  // One Undo takes back round 4 together with its ledger row, which leaves the rows of rounds 2
  // and 3.
  expect([after.undoSession(), session().round, session().cpLog.length]).toEqual([true, 3, 2])
  await event()
  const again = await start(device)
  // Two steps lead from round 3 to the beginning, so the change to round 2 and its change of phase
  // are undone as one. The third call finds nothing left.
  expect([again.undoSession(), again.undoSession(), again.undoSession()]).toEqual([true, true, false])
  expect(again.data.getState().session).toMatchObject({ round: 1, phase: 'command', cpLog: [] })
})

test('the first Undo after an app update undoes something visible, even if the earlier version kept more steps', async () => {
  const begun = battle()
  // Differs from the last stored step only in `ticks`. Undoing just that would show no change, so
  // the first Undo has to go back to round 1.
  const now = { ...begun, round: 2, ticks: { '2|me|turn': {} } }
  const text = serializeSession(now)
  // `sessionHead` ties the history to this text of the battle, so that it is accepted on loading.
  const undoText = saveUndo([begun, { ...begun, round: 2 }], now, sessionHead(text))
  const device = createMemoryStore({ [SESSION]: text, 'quorvel.battleUndo.v1:anon': undoText })
  const store = await start(device)
  store.undoSession()
  expect(store.data.getState()).toMatchObject({ session: { round: 1 }, canUndo: false })
})

test('stored undo steps are ignored if they belong to another version of the battle than the stored one', async () => {
  const device = createMemoryStore()
  const before = await start(device)
  before.startSession(battle({ opponentName: 'Ana' }))
  await event()
  before.updateSession({ round: 2 })
  await event()
  // Changes the battle behind the store's back but leaves the undo history. The new name is as
  // long as the old one, so the length of the text gives nothing away.
  device.texts.set(SESSION, device.texts.get(SESSION)!.replace('Ana', 'Ane'))
  const { session, canUndo } = (await start(device)).data.getState()
  expect([session?.opponentName, session?.round, canUndo]).toEqual(['Ane', 2, false])
})

// Runs once with an unreadable log and once with an unreadable battle.
test.each(['quorvel.battles.v1:anon', SESSION])(
  'if %s can’t be read, a battle can still be played and ended, and nothing is lost',
  async (key) => {
    const device = createMemoryStore()
    const first = await start(device)
    // Leaves one battle in the log and one unfinished, so that both keys hold something that could
    // be overwritten.
    first.startSession(battle({ opponentName: 'old' }))
    first.endSession()
    first.startSession({ ...started('09'), opponentName: 'open' })
    await event()

    // This run can't see what is stored under `key`, and must not take that for empty storage.
    const blind = await start(unreadable(device, key))
    blind.startSession({ ...started('11'), opponentName: 'new' })
    await event()
    blind.updateSession({ round: 2 })
    await event()
    blind.endSession()
    await event()

    const after = await start(device)
    // The order is left open, and so is whether "open" is in the log as well.
    expect(names(after)).toEqual(expect.arrayContaining(['new', 'old']))
    // The battle against "open" was replaced, unless it couldn't be read.
    expect(after.data.getState().session?.opponentName).toBe(key === SESSION ? 'open' : undefined)
  },
)

test('if two running battles are found, the newer goes on and the other is put in the log', async () => {
  const device = createMemoryStore()
  const first = await start(device)
  first.startSession({ ...started('09'), opponentName: 'older' })
  await event()
  const blind = await start(unreadable(device, SESSION))
  // The unfinished battle of 9 o'clock can't be read here, so this one must be stored without
  // overwriting it.
  blind.startSession({ ...started('11'), opponentName: 'newer' })
  await event()
  const after = await start(device)
  await event()
  expect([after.data.getState().session?.opponentName, names(after)]).toEqual(['newer', ['older']])
  // Once both battles have found their place, no separately stored copy may remain, or it would
  // turn up again at the next start.
  expect([...device.texts.keys()].filter((key) => key.includes('.late.'))).toEqual([])
})

test('if the end of a battle could not be saved, the battle is open again after a restart', async () => {
  const device = createMemoryStore()
  const before = await start(device)
  before.startSession(battle())
  await event()
  // From here on the device refuses to save, so the end of the battle exists only in memory.
  device.fail = true
  before.endSession()
  await event()
  expect(before.data.getState().trouble).toBe('unsaved')
  // Stops the store before the device works again; otherwise it could still save the end of the
  // battle after all.
  for (const stop of stops.splice(0)) stop()
  device.fail = false
  // A copy of the stored texts, which holds just what had been written by then.
  const after = await start(createMemoryStore(Object.fromEntries(device.texts)))
  expect([after.data.getState().session?.round, names(after)]).toEqual([1, []])
})

test('two windows that end a battle at once make one record of it', async () => {
  const device = createMemoryStore()
  const first = await start(device)
  first.startSession(battle())
  await event()
  // Created without `start`, which would stop the first window's store.
  const second = createBattleStore(device)
  stops.push(second.stop)
  second.follow('anon', null)
  await event()
  const id = first.endSession()!
  // Nothing is awaited between the two calls, so the second window still has the battle open. It
  // has to arrive at the same id by itself.
  second.endSession()
  expect(second.getBattle(id)).toBeDefined()
})

test('undoing the end of a battle and ending it again corrects its record, even after a restart', async () => {
  const device = createMemoryStore()
  const before = await start(device)
  const told = vi.fn()
  before.startSession(started('09'))
  startClock(started('09').startedAt, 'me')
  // Puts a minute on the player's clock, to check that the record keeps it.
  await vi.advanceTimersByTimeAsync(60_000)
  before.updateSession({ round: 2 })
  const id = before.endSession({ conceded: 'me' })!
  const { date, clock } = before.getBattle(id)!
  before.updateBattle(id, { notes: 'Close!' })
  // A day passes, so a date that was worked out again would differ from the recorded one.
  await vi.advanceTimersByTimeAsync(24 * 3_600_000)
  const later = await start(device)
  later.reopenBattle(id)
  await event()

  const store = await start(device)
  store.onRescored(told)
  // Takes back the change to round 2, which was made before the battle ended and the app was
  // restarted twice.
  store.undoSession()
  expect(store.data.getState().session?.round).toBe(1)
  store.updateSession({ me: { primary: 20, secondary: 0, cp: 0 } })
  expect(store.endSession()).toBe(id)
  const { battles } = store.data.getState()
  expect(battles).toMatchObject([{ id, date, clock, notes: 'Close!', myScore: 20, result: 'win' }])
  // The first ending was a concession and the second wasn't, so `conceded` has to go from the
  // record. Ending the battle again is reported once.
  expect([battles[0]?.conceded, told.mock.calls.length]).toEqual([undefined, 1])
})

test('scores corrected in the log are kept when the battle is resumed and ends again, unless its points have changed', async () => {
  const store = await start(createMemoryStore())
  const scored = (primary: number) => ({ primary, secondary: 0, cp: 0 })
  const rounds = { me: [30], opponent: [30] }
  // Both sides get 30 + 10 for a painted army = 40 at first; the opponent's army is unknown and
  // counts as painted.
  store.startSession(
    battle({ me: scored(30), opponent: scored(30), primaryByRound: rounds, myBattleReady: true }),
  )
  const id = store.endSession()!
  // Correct the score in the log together with the points of each round, as when the other phone's scores arrive.
  store.updateBattle(id, { myScore: 35, result: 'loss', primaryByRound: { ...rounds, me: [25] } })
  // Resumes the battle, applies a change, ends it again and returns what the record then says.
  const endAgain = (change: SessionPatch) => {
    store.reopenBattle(id)
    store.updateSession(change)
    store.endSession()
    const { myScore, opponentScore, result } = store.getBattle(id)!
    return [myScore, opponentScore, result]
  }
  const recorded = () => store.getBattle(id)?.primaryByRound
  const drawn = { id: 's1', side: 'me' as const, name: 'Assassination', roundDrawn: 2 }
  // A card was drawn but no points changed, so the corrected 35 stays and the card is still
  // recorded.
  expect(endAgain({ secondaryEvents: [drawn] })).toEqual([35, 40, 'loss'])
  expect(recorded()).toEqual({ me: [25], opponent: [30] })
  // Ending twice more without a change must not list the card again.
  for (const change of [{}, {}]) endAgain(change)
  expect(store.getBattle(id)?.secondaryEvents).toEqual([drawn])
  // Only the opponent's points have changed, to 20 + 10 = 30. The player's corrected 35 stays,
  // which now wins.
  expect(endAgain({ opponent: scored(20), primaryByRound: { me: [30], opponent: [20] } })).toEqual([
    35,
    30,
    'win',
  ])
  expect(recorded()).toEqual({ me: [25], opponent: [20] })
  // Now the player's own points have changed, so 31 + 10 = 41 replaces the correction.
  expect(endAgain({ me: scored(31), primaryByRound: { me: [31], opponent: [20] } })).toEqual([41, 30, 'win'])
  expect(recorded()).toEqual({ me: [31], opponent: [20] })
})

test('a resumed battle keeps its record and the list that was played', async () => {
  const device = createMemoryStore()
  const before = await start(device)
  const list = myList('orks', [{ name: 'Boyz' }])
  before.startSession(battle({ rosterId: list.id, gameType: 'kotc', twist: 'Fog' }))
  const id = before.endSession({}, list)!
  const next = { eventPairingId: 'round 2' }
  setSetupDraft(next)
  before.reopenBattle(id)
  // Resuming puts the choices for the next battle aside, as they don't belong to this one.
  expect(getSetupDraft()).toBeNull()
  // Choices made while the old battle is open again are dropped when it ends, and those put aside
  // come back.
  setSetupDraft({ opponentName: 'of round 1' })
  await event()

  const store = await start(device)
  // The battle has a copy of its list, which may have been deleted in the meantime.
  expect(store.data.getState().session?.keptList).toMatchObject({ id: list.id, units: [{ name: 'Boyz' }] })
  store.updateSession({ gameType: undefined, twist: undefined })
  // The list has lost its units since, but the record must go on showing those that were played.
  store.endSession({}, { ...list, units: [] })
  expect(getSetupDraft()).toEqual(next)
  expect(store.getBattle(id)?.myList?.units).toMatchObject([{ name: 'Boyz' }])
  // The properties must be gone, not merely undefined.
  expect(store.getBattle(id)).not.toHaveProperty('gameType')
  expect(store.getBattle(id)).not.toHaveProperty('twist')

  store.reopenBattle(id)
  store.deleteBattle(id)
  // The record was deleted while its battle was open. Ending the battle records it again under the
  // same id.
  expect([store.endSession({}, list), store.data.getState().battles.length]).toEqual([id, 1])
})

test('a resumed battle is recorded even if a phone whose clock is ahead has deleted its record', async () => {
  const rows: PulledRow[] = []
  // A small cloud: pulling returns whatever `rows` holds at that moment, and pushing accepts each
  // item without storing it.
  const store = createBattleStore(createMemoryStore(), {
    pull: async () => rows,
    version: async () => null,
    push: async (_, items) => ({ landed: items.map(({ id }) => id), settled: true }),
    softDelete: async () => true,
    keepRefused() {},
  })
  stops.push(store.stop)
  // Taking the user away and giving it back makes the store sync anew.
  const sync = async () => {
    for (const userId of [null, 'user']) store.follow('user', userId)
    await event()
  }
  await sync()
  store.startSession(battle())
  const id = store.endSession()!
  await sync()
  store.reopenBattle(id)
  // The deletion is dated ten minutes ahead of this phone's clock. A record stamped with the
  // phone's own time would look older and be deleted again.
  rows.push({ id, data: {}, updated_at: '2026-03-01T12:10:00.000Z', deleted: true })
  await sync()
  expect(store.getBattle(id)).toBeUndefined()
  store.endSession()
  await sync()
  const former = store.getBattle(id)!
  expect(former).toBeDefined()

  // This phone resumes the battle, deletes its record and ends the battle again. Meanwhile, another phone has added
  // notes to the deleted record.
  store.reopenBattle(id)
  store.deleteBattle(id)
  store.updateSession({ me: { primary: 20, secondary: 0, cp: 0 } })
  store.endSession()
  const updatedAt = '2026-03-01T12:40:00.000Z'
  // Replaces the deletion with the other phone's version, dated later than anything this phone has
  // written.
  rows.splice(0, 1, {
    id,
    data: { ...former, notes: 'Close!', updatedAt },
    updated_at: updatedAt,
    deleted: false,
  })
  await sync()
  // Neither side wins outright: the score comes from this phone and the notes from the other.
  expect(store.getBattle(id)).toMatchObject({ myScore: 20, notes: 'Close!' })
})

test('signing in moves the battle and the log to the account, and leaves nothing for the next person on the phone', async () => {
  const store = await start(createMemoryStore())
  store.startSession(battle({ opponentName: 'first' }))
  const first = store.endSession()!
  store.startSession(battle())
  await event()
  store.updateSession({ round: 3 })
  // Changes from signed out to an account while a battle is running.
  store.follow('user', null)
  await event()
  expect(store.data.getState()).toMatchObject({ session: { round: 3 }, canUndo: true })
  expect(names(store)).toEqual(['first'])
  // Gives up the running battle, so that the one in the log can be resumed.
  store.cancelSession()
  expect(store.canReopen(first)).toBe(true)
  // After signing out, neither the battle nor its undo steps nor the log may show.
  store.follow('anon', null)
  await event()
  expect(store.data.getState()).toMatchObject({ session: null, canUndo: false, battles: [] })
})

test('an account keeps its own battle and games, and the player is asked whether to add those played signed out', async () => {
  const store = await start(createMemoryStore(), 'user')
  // Leaves one finished battle in the log and one still running, both named after the place where
  // they were played.
  const play = async (name: string) => {
    store.startSession(battle({ opponentName: `${name} log` }))
    store.endSession()
    store.startSession(battle({ opponentName: name }))
    await event()
  }
  const follow = async (identity: string) => {
    store.follow(identity, null)
    await event()
  }
  await play('account')
  await follow('anon')
  await play('signed out')
  await follow('user')
  expect([store.data.getState().session?.opponentName, names(store)]).toEqual(['account', ['account log']])
  // Counts the one finished battle; the running one isn't part of the offer.
  expect(store.data.getState().offer).toMatchObject({ count: 1 })
  await store.answerOffer(true)
  expect(names(store).sort()).toEqual(['account log', 'signed out log'])
  // The finished battle has moved to the account, but the running one is still there for whoever
  // is signed out.
  await follow('anon')
  expect([store.data.getState().session?.opponentName, names(store)]).toEqual(['signed out', []])
})

test('a battle begun before signing in waits beside the account’s, and either can go on', async () => {
  const device = createMemoryStore()
  const signedOut = await start(device)
  signedOut.startSession({ ...started('11'), opponentName: 'signed out' })
  await event()
  // The opponent of the open battle, followed by those of the waiting ones.
  const shown = ({ data }: typeof signedOut) => {
    const { session, waiting } = data.getState()
    return [session?.opponentName, ...waiting.map((battle) => battle.session.opponentName)]
  }
  const own = serializeSession({ ...started('09'), opponentName: 'account' })
  // Gives the account an older battle of its own before it is opened on this device.
  device.texts.set('quorvel.battleSession.v1:user', own)

  const store = await start(device, 'user')
  expect(shown(store)).toEqual(['account', 'signed out'])
  // Swaps the two: the battle that was open now waits.
  store.takeUpBattle(store.data.getState().waiting[0]!)
  expect(shown(store)).toEqual(['signed out', 'account'])
  await event()
  const later = await start(device, 'user')
  // The player's choice holds after a restart, even when, as in the next step, it is the older
  // battle.
  expect(shown(later)).toEqual(['signed out', 'account'])
  later.takeUpBattle(later.data.getState().waiting[0]!)
  await event()
  expect(shown(await start(device, 'user'))).toEqual(['account', 'signed out'])

  // If two battles were begun signed out, the next account that signs in opens one, and the other waits beside it.
  signedOut.startSession({ ...started('12'), opponentName: 'later' })
  await event()
  const earlier = serializeSession({ ...started('10'), opponentName: 'earlier' })
  device.texts.set('quorvel.battleSession.waiting.v1.x:anon', earlier)
  const next = await start(device, 'next')
  // The newer battle opens, 12 o'clock before 10 o'clock.
  expect(shown(next)).toEqual(['later', 'earlier'])
  next.takeUpBattle(next.data.getState().waiting[0]!)
  await event()
  expect(shown(await start(device, 'next'))).toEqual(['earlier', 'later'])
})

test('setup choices for the next battle are restored after the player resumes an unfinished battle and ends it', async () => {
  const device = createMemoryStore()
  device.texts.set('quorvel.battleSession.waiting.v1.x:anon', serializeSession(started('10')))
  const before = await start(device)
  const next = { opponentName: 'next' }
  setSetupDraft(next)
  before.takeUpBattle(before.data.getState().waiting[0]!)
  expect(getSetupDraft()).toBeNull()
  await event()

  const store = await start(device)
  // The round is changed and undone, to check that Undo doesn't lose the choices put aside with
  // the battle.
  store.updateSession({ round: 2 })
  store.undoSession()
  store.endSession()
  // Load the draft again, as if the app had been closed right after the battle.
  await loadSetupDraft('')
  expect(getSetupDraft()).toEqual(next)
})

test('an unreadable battle is set aside, and one stored by an earlier version of the app is opened', async () => {
  // The first text breaks off in the middle. The second key has no identity at its end, as an
  // earlier version stored it.
  const device = createMemoryStore({
    [SESSION]: '{"startedAt":',
    'quorvel.battleSession.v1': JSON.stringify(battle({ opponentName: 'early' })),
  })
  const store = await start(device)
  expect(store.data.getState().session?.opponentName).toBe('early')
  await event()
  // The damaged text is kept under another key, which frees the usual one for the next battle.
  expect(device.texts.get(`${SESSION}.unreadable`)).toBe('{"startedAt":')
  expect(device.texts.has('quorvel.battleSession.v1')).toBe(false)
})

test('a record contains the clock times of both players', async () => {
  const store = await start(createMemoryStore())
  const { startedAt } = battle()
  store.startSession(battle())
  startClock(startedAt, 'me')
  await vi.advanceTimersByTimeAsync(90_000)
  // Starting the opponent's clock ends the player's time at 90 seconds, so the next minute counts
  // only for the opponent.
  startClock(startedAt, 'opponent')
  await vi.advanceTimersByTimeAsync(60_000)
  pauseClock(startedAt)
  const id = store.endSession({ conceded: 'opponent' })!
  expect(store.getBattle(id)).toMatchObject({ clock: { me: 90_000, opponent: 60_000 }, result: 'win' })
})

test('switching from one unfinished battle to another pauses the first one’s clock and doesn’t carry over its setup choices', async () => {
  const device = createMemoryStore()
  device.texts.set('quorvel.battleSession.waiting.v1.x:anon', serializeSession(started('10')))
  const store = await start(device)
  const { startedAt } = started('11')
  // With just two battles, the first one waiting is the other one, so calling this twice returns
  // to the start.
  const swap = () => store.takeUpBattle(store.data.getState().waiting[0]!)
  store.startSession(started('11'))
  startClock(startedAt, 'me')
  setSetupDraft({ opponentArmy: army('orks', []) })
  await vi.advanceTimersByTimeAsync(60_000)
  swap()
  expect(getSetupDraft()).toBeNull()
  // An hour goes by in the other battle. If the first clock had kept running, it would show 61
  // minutes instead of one.
  await vi.advanceTimersByTimeAsync(3_600_000)
  swap()
  expect(store.getBattle(store.endSession()!)).toMatchObject({ clock: { me: 60_000, opponent: 0 } })
})
