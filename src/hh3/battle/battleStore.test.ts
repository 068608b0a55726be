/*
 * Runs the battle store through simulated phones that talk over an in-memory channel, with a fake
 * clock, so that delays, lost messages, restarts and clock changes can be played out in one
 * process. A typical test links two phones in a room, makes changes on either, lets time pass so
 * that messages arrive, and compares the two sessions. Order and waiting matter: changes made with
 * no wait between them count as simultaneous, and an expectation about the other phone holds only
 * after enough time has been advanced. App activity and window listeners are shared by the phones
 * of a test, so setting one to the background sets them all.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'
import { createChannels, RELIABLE_DELIVERY } from '@/battle/testing/channels'
import type { MemoryStore } from '@/platform/testing/memoryStore'
import { ANON } from '@/sync/signedOut'
import { testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { createPhone } from '../testing/phone'
import { model, unit } from '../testing/records'
import type { HH3SetupChoices } from './battleLink'
import type { HH3BattleStore } from './battleStore'
import { readHH3Session } from './readSession'
import { type HH3BattleSession, type HH3Side, hh3LogText } from './records'
import {
  advance,
  correctVictoryPoints,
  endEarly,
  logged,
  scoreObjectives,
  scoreSecondaryObjective,
  setCondition,
  setMarkerControl,
  suddenDeath,
  takeBackSecondary,
} from './session'
import { applyStatus, newCondition, toggleMark } from './statuses'
import { unitConditionOf } from './units'
import { hullPointsLeft, loseHullPoints } from './vehicles'

/**
 * Hoisted because `vi.mock` factories are lifted above the imports and would otherwise run before
 * this constant exists. The value stays between tests, so a test that sets it to 'background' has
 * to set it back to 'active' itself.
 */
const activity = vi.hoisted(() => ({ now: 'active' }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => activity.now }))
/**
 * Collects the listeners that the stores register, so that a test can call them by hand and play
 * the part of another window.
 */
const windows = vi.hoisted(() => new Set<(message: unknown) => void>())
vi.mock('@/platform/windows', () => ({
  onOtherWindow(hear: (message: unknown) => void) {
    windows.add(hear)
    return () => windows.delete(hear)
  },
  // Does nothing, so two simulated windows don't hear each other by themselves. What they hear is
  // exactly what a test announces through `windows`.
  tellOtherWindows() {},
}))

/**
 * Holds the stop function of each phone made through `phone`, for the cleanup after the test.
 */
const ends: (() => void)[] = []
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
// The phones stop while the fake clock is still installed, so any timers they clear belong to the
// clock that created them. `splice(0)` empties the list as it is read, which keeps the next test
// from stopping the same phones again.
afterEach(() => {
  for (const end of ends.splice(0)) end()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The async variant also lets promise callbacks run between timers. The synchronous one would
 * leave awaited storage and message work unfinished when the expectations run.
 */
const wait = (ms = 20) => vi.advanceTimersByTimeAsync(ms)

/**
 * The two limits differ on purpose: 2000 here and 3000 below show which one the battle takes.
 */
const wolves = withUnits(testForce({ id: 'a', name: 'Wolves', pointsLimit: 2000 }), {
  'primary/Troops#0': 'Grey Pack',
})
const machines = testForce({ id: 'b', name: 'Machines', pointsLimit: 3000, legion: 'mechanicum' })
const [mission] = TEST_PACK.battle!.missions!
/**
 * Unit keys start with the index of the side, so this one belongs to the Wolves, and keys such as
 * '1:x:y' are charged to the Machines' ledger.
 */
const PACK_KEY = '0:primary:Troops#0'
const shootBack = TEST_PACK.battle!.reactions!.find(({ name }) => name === 'Shoot Back')!

const begin = (store: HH3BattleStore) => store.start(TEST_PACK, [wolves, machines], 0, mission!)
const lines = ({ log }: HH3BattleSession) => log.map(hh3LogText)

const tank = { ...unit('Tank', 'Armour'), models: [model('Tank', { vehicle: { HP: '4' } })] }
/** Takes a hull point from the tank, and logs it. */
const hit = (session: HH3BattleSession) => {
  // The condition is read from the session passed in, not captured beforehand, so applying `hit`
  // twice takes two points: 4 left becomes 3, then 2. The log line is worked out from the new
  // condition for the same reason.
  const condition = loseHullPoints(tank, unitConditionOf(session, PACK_KEY), 1)
  const line = { key: '{left} of {max} left.', vars: { left: hullPointsLeft(tank, condition), max: 4 } }
  return logged(line)(setCondition(PACK_KEY, condition)(session))
}

/**
 * Phones hear each other only if they are given the same channels. Passing the storage of an
 * existing phone makes the new one a second window on the same device.
 */
function phone(channels = createChannels(), storage?: MemoryStore) {
  const made = createPhone(channels, undefined, storage)
  ends.push(made.stop)
  return made
}

/** Makes changes that are undone together, as one step. */
async function step(at: { store: HH3BattleStore }, ...changes: Parameters<HH3BattleStore['change']>[0][]) {
  // No time passes between the changes, which is what joins them into one step. The 1 ms
  // afterwards separates them from whatever the test does next.
  for (const change of changes) at.store.change(change)
  await wait(1)
}

const advanceTo = async (at: ReturnType<typeof phone>, place: number, side: HH3Side = 0) => {
  // Stops at once if the battle is already there. Otherwise each advance is a step of its own, so
  // a later undo goes back by one sub-phase, not by the whole way.
  while (at.session.turn.step !== place || at.session.turn.activeSide !== side)
    await step(at, advance(TEST_PACK))
}

test('the larger force sets the battle size, and a side’s reaction points refill when its own turn ends', async () => {
  const table = phone()
  await wait()
  begin(table.store)
  // The limit is the larger of 2000 and 3000, and both sides start with 2 reaction points.
  expect(table.session).toMatchObject({ pointsLimit: 3000, ledgers: [{ pool: 2 }, { pool: 2 }] })
  expect(lines(table.session)).toEqual(['Battle begins: Wolves against Machines, fighting The Crossing.'])
  const volley = TEST_PACK.battle!.reactions!.find(({ name }) => name === 'Great Volley')!
  // `declare` returns nothing when the reaction is accepted and the reason as text when it is
  // refused. This reaction costs 2 points, so the first one empties the pool of 2 and the second
  // is turned down.
  expect(table.store.declare(volley, '1:x:y', 'Magos')).toBeUndefined()
  expect(table.store.declare(volley, '1:x:z', 'Magos')).toBe('needs 2 reaction points, 0 left')
  // Reaching side 1's own turn doesn't refill its pool, which is still 0 here. The points come
  // back only when that turn ends and side 0 is active again.
  await advanceTo(table, 0, 1)
  expect(table.session.ledgers.map(({ pool }) => pool)).toEqual([2, 0])
  await advanceTo(table, 0, 0)
  expect(table.session.ledgers.map(({ pool }) => pool)).toEqual([2, 2])
  expect(lines(table.session).slice(-2)).toEqual(['The player turn passes.', 'Battle Turn 2 begins.'])
})

test('undo reverts a change together with its log line, even after the app was killed', async () => {
  const table = phone()
  await wait()
  begin(table.store)
  await advanceTo(table, 10)
  const disgraced = applyStatus(newCondition(), 'disgraced')
  // The status and its log line form one step, so a single undo has to remove both.
  await step(table, setCondition(PACK_KEY, disgraced), logged({ key: 'Shame.' }))
  await step(table, setCondition('1:x:y', disgraced))
  // Advancing from step 10 clears the status from both units and adds one line for the two of
  // them. This is the third step to undo, after the two that set the statuses.
  await step(table, advance(TEST_PACK))
  expect(lines(table.session).at(-1)).toBe('Disgraced clears by itself from 2 units, no check.')
  await table.restart()
  expect(unitConditionOf(table.session, PACK_KEY).statuses).toEqual([])
  // The first undo takes back the advance, which restores the step as well as the cleared
  // statuses. The next two remove the statuses in reverse order, and 'Shame.' goes with the last
  // of them.
  table.store.undo()
  expect(table.session.turn.step).toBe(10)
  expect(unitConditionOf(table.session, PACK_KEY).statuses).toEqual(['disgraced'])
  table.store.undo()
  table.store.undo()
  expect(lines(table.session)).not.toContain('Shame.')
})

test('held objectives score once per player turn, and Sudden Death gives the survivor a bonus', async () => {
  const table = phone()
  await wait()
  begin(table.store)
  // No marker is held yet, so this scores nothing, and it doesn't use up the scoring for this turn
  // either: the call after the marker is taken still counts.
  await step(table, scoreObjectives(TEST_PACK))
  await step(table, setMarkerControl('m1', 0))
  // Marker m1 is worth 3 points. Scoring twice in the same player turn gives 3, not 6.
  await step(table, scoreObjectives(TEST_PACK), scoreObjectives(TEST_PACK))
  expect(table.session.mission.vp).toEqual([3, 0])
  // Side 1 is the one without models, so side 0 gets the bonus: 3 + 3 = 6.
  await step(table, suddenDeath(1))
  expect(table.session).toMatchObject({ mission: { vp: [6, 0] }, turn: { over: true } })
  expect(lines(table.session).at(-1)).toBe(
    'Sudden Death: Machines has no models on the battlefield. The battle ends and Wolves banks 3 bonus VP (6 : 0).',
  )
  table.store.undo()
  expect(table.session.turn.over).toBe(false)
})

test('a received battle with invalid values is corrected, or rejected if it is too damaged', () => {
  // Nearly every field holds a value out of range or of the wrong type. The conditions come from
  // `JSON.parse` because `__proto__` in an object literal would set the prototype, while parsed
  // JSON makes it an ordinary own key, as stored or received data would.
  const sound = {
    id: 'x',
    rosterIds: ['a', 'b'],
    pointsLimit: 2000,
    turn: { battleTurn: 12, totalTurns: 4, firstSide: 0, activeSide: 1, step: 13, over: 1 },
    ledgers: [{ pool: 35, onceUsed: { A: true, B: 1 } }, { pool: -3 }],
    conditions: JSON.parse(
      '{"__proto__":{"destroyed":true},"u":{"statuses":["pinned","routed","pinned","on fire",5],"hullPointsLost":150}}',
    ),
    sorties: { f: { tn: 9 }, g: {} },
    mission: { missionId: 'm', markers: [{ id: 'm1', value: 12 }, {}], control: { m1: 2 } },
    log: Array.from({ length: 600 }, (_, at) => ({ at: 'then', text: `${at}` })),
    linkedRosters: [wolves, { ...machines, detachments: [{ key: 'primary', defId: 'primary' }] }],
    linkCode: '1234567890123',
  }
  const read = readHH3Session(sound)!
  // Numbers are pulled to the nearest limit: battle turn 12 becomes 9, step 13 becomes 12, a pool
  // of 35 becomes 20 and one of -3 becomes 0. Flags must be real booleans, so `over: 1` reads as
  // false and `B: 1` is dropped. The marker without an id disappears, control by a side 2 becomes
  // null, and absent points start at 0.
  expect(read).toMatchObject({
    turn: { battleTurn: 9, step: 12, over: false },
    ledgers: [{ pool: 20, onceUsed: { A: true } }, { pool: 0 }],
    sorties: { f: { tn: 6 } },
    mission: { markers: [{ id: 'm1', value: 9 }], control: { m1: null }, vp: [0, 0], suddenDeath: null },
  })
  // The `__proto__` key is gone, the unknown statuses are dropped, and of 'pinned' and 'routed'
  // only 'routed' remains. Lost hull points stop at 99.
  expect(read.conditions).toEqual({ u: { statuses: ['routed'], hullPointsLost: 99 } })
  // The oldest lines are cut: of 600, numbered from 0, the last 500 stay, so the first one left is
  // '100'.
  expect([read.log.length, read.log[0]!.text]).toEqual([500, '100'])
  // One roster with an incomplete detachment discards the whole pair, and a link code of 13
  // characters is discarded too. The battle itself remains readable without them.
  expect([read.linkedRosters, read.linkCode]).toEqual([undefined, undefined])
  // With the second argument set, the log isn't shortened.
  expect(readHH3Session(sound, true)!.log).toHaveLength(600)
  // These fields have no sensible replacement, so one bad value rejects the battle: an id of 65
  // characters, an active side other than 0 or 1, a pool that is a string, a single roster, or no
  // mission.
  for (const broken of [
    { id: 'x'.repeat(65) },
    { turn: { ...sound.turn, activeSide: 2 } },
    { ledgers: [{ pool: '3' }, { pool: 1 }] },
    { rosterIds: ['a'] },
    { mission: null },
  ]) {
    expect(readHH3Session({ ...sound, ...broken })).toBeUndefined()
  }
})

/** Side One's phone begins a battle in a room, and another phone joins. */
async function linked() {
  const channels = createChannels()
  const [one, two] = [phone(channels), phone(channels)]
  await wait()
  // The room exists before the battle begins, so the battle belongs to it from the start and there
  // are no steps from before the link.
  const code = one.store.createLink()
  begin(one.store)
  // Typed codes may have spaces around them and lower-case letters, and joining has to cope with
  // both.
  two.store.joinLink(` ${code.toLowerCase()} `, 1)
  await wait(2000)
  return { channels, one, two, code }
}

/** Announces that another window has changed the battle. */
async function tellWindows(): Promise<void> {
  // Every registered listener hears this, including phones that don't share the storage in
  // question. They must come through it without losing their battle.
  for (const hear of windows) hear({ store: 'quorvel.hh3battle', identity: ANON })
  await wait()
}

/**
 * Counts state messages from all phones together, so an echo from the receiving phone would show
 * up in the number.
 */
const sent = (channels: ReturnType<typeof createChannels>) =>
  channels.sent.filter(({ event }) => event === 'hh3state').length

test('Side One’s choices for the next battle show on the other phones until it stops choosing or goes offline', async () => {
  const channels = createChannels()
  const [one, two, late] = [phone(channels), phone(channels), phone(channels)]
  await wait()
  const choices: HH3SetupChoices = { forces: [undefined, 'Machines'], missionId: 'm', firstSide: 1 }
  const code = one.store.createLink()
  two.store.joinLink(code, 1)
  await wait(2000)
  // Side Two's choices differ in `firstSide`, which makes it visible if they were to replace Side
  // One's on some phone.
  two.store.choose({ ...choices, firstSide: 0 })
  one.store.choose(choices)
  // This phone joins after the choices were made, so it sees them only if the room passes them on
  // to newcomers.
  late.store.joinLink(code, 'watch')
  await wait(2000)
  const seen = () => [one, two, late].map(({ state }) => state.link?.choices)
  // The phone that makes the choices doesn't get them back through its own link, hence the first
  // undefined.
  expect(seen()).toEqual([undefined, choices, choices])
  one.store.choose(undefined)
  await wait()
  expect(seen()).toEqual([undefined, undefined, undefined])
  one.store.choose(choices)
  await wait()
  // Going offline sends no withdrawal. The other phones have to notice the silence and drop the
  // choices on their own, within the two minutes allowed here.
  one.online(false)
  await wait(120_000)
  expect([two, late].map(({ state }) => state.link?.choices)).toEqual([undefined, undefined])
})

test('ten quick taps are sent as one state, which no phone sends back', async () => {
  const { channels, one, two } = await linked()
  expect(two.state).toMatchObject({ ownSide: 1, link: { up: true, peers: 1 } })
  expect(two.session).toEqual(one.session)
  const before = sent(channels)
  // The taps are 1 ms apart, so they are ten separate steps, yet close enough together to travel
  // in one message.
  for (let tap = 0; tap < 10; tap++) await step(one, advance(TEST_PACK))
  await wait(200)
  expect(two.session).toEqual(one.session)
  expect(two.session.turn.step).toBe(10)
  // Five quiet seconds give an echo time to appear before the messages are counted.
  await wait(5000)
  expect(sent(channels)).toBe(before + 1)
  expect(two.state.canUndo).toBe(false)
})

test('changes made on both phones at the same moment are both kept', async () => {
  const { one, two } = await linked()
  // Nothing is awaited between the two changes, so neither phone knows of the other's when it
  // makes its own.
  two.store.change(setMarkerControl('m1', 1))
  one.store.change(setMarkerControl('m2', 0))
  await wait(500)
  expect(one.session.mission.control).toEqual({ m1: 1, m2: 0, m3: null })
  expect(two.session).toEqual(one.session)
})

test('each phone undoes only its own steps, whatever the other one has done since', async () => {
  const { one, two } = await linked()
  const undo = async (at: typeof one) => {
    at.store.undo()
    await wait(500)
    expect(one.session).toEqual(two.session)
  }
  await step(one, setMarkerControl('m1', 0))
  await step(one, scoreObjectives(TEST_PACK))
  await wait(500)
  two.store.declare(shootBack, '1:x:y', 'Magos')
  await wait(500)
  await step(two, advance(TEST_PACK))
  await step(two, advance(TEST_PACK))
  await wait(500)
  // This secondary objective gives side 1 its 2 points. Together with the 3 for marker m1 the
  // score is 3 : 2, after two advances by the other phone.
  await step(one, scoreSecondaryObjective(TEST_PACK, 1, 'giantKiller', 'Machines'))
  await wait(500)
  expect(one.session).toMatchObject({ turn: { step: 2 }, mission: { vp: [3, 2] } })
  // The second phone's three steps are two advances and a reaction, and they lie before the first
  // phone's latest step. Undoing them returns the turn to step 0 and the reaction point to the
  // pool, so it is 2 again.
  await undo(two)
  await undo(two)
  await undo(two)
  expect(one.session).toMatchObject({ turn: { step: 0 }, ledgers: [{}, { pool: 2, unitReacted: {} }] })
  expect(two.state.canUndo).toBe(false)
  // The first phone made three steps but undoes two, the secondary objective and the scoring, so
  // m1 is still held. Only the line about the beginning of the battle is left in the log.
  await undo(one)
  await undo(one)
  expect(two.session.mission).toMatchObject({ vp: [0, 0], secondaries: [[], []], control: { m1: 0 } })
  expect(lines(one.session)).toHaveLength(1)
})

test('steps that a phone made and undid while offline stay if the other phone has made them too', async () => {
  const { one, two } = await linked()
  await step(one, setMarkerControl('m1', 0))
  await wait(500)
  two.online(false)
  // Both phones make the same two steps without hearing of each other.
  for (const change of [scoreObjectives(TEST_PACK), advance(TEST_PACK)]) {
    await step(one, change)
    await step(two, change)
  }
  // The undo withdraws only this phone's copies. The first phone's scoring and advance still
  // stand, so the merged battle is at step 1 with 3 points.
  two.store.undo()
  await wait(1)
  two.store.undo()
  await step(two, setMarkerControl('m2', 1))
  two.online(true)
  await wait(60_000)
  expect(two.session).toEqual(one.session)
  expect(one.session).toMatchObject({ turn: { step: 1 }, mission: { vp: [3, 0], control: { m1: 0, m2: 1 } } })
})

test('points and hits that both players enter while one phone is offline count once', async () => {
  const { one, two } = await linked()
  await step(one, setMarkerControl('m1', 0), correctVictoryPoints(1, 1, 'Machines'))
  await wait(500)
  two.online(false)
  const more = correctVictoryPoints(0, 1, 'Wolves')
  // Both phones apply each change in turn, so the two lists match entry by entry, including the
  // repeated point and the repeated hit.
  for (const change of [scoreObjectives(TEST_PACK), more, more, hit, hit])
    for (const at of [one, two]) await step(at, change)
  // Only the second phone enters this point, so it has no counterpart and must be added on top.
  await step(two, correctVictoryPoints(1, 1, 'Machines'))
  two.online(true)
  await wait(60_000)
  expect(two.session).toEqual(one.session)
  // Side 0 has 3 + 1 + 1 = 5 and side 1 has 1 + 1 = 2. Repeats on one phone count separately,
  // while matching entries on the two phones count once, so the tank has lost 2 hull points and
  // not 4.
  expect(one.session.mission.vp).toEqual([5, 2])
  expect(unitConditionOf(one.session, PACK_KEY).hullPointsLost).toBe(2)
  expect(lines(one.session).slice(-2)).toEqual(['2 of 4 left.', 'Machines has 2 VP by the book (5 : 2).'])
  // The second player can undo only the point that they alone have entered.
  expect(two.state.canUndo).toBe(true)
  two.store.undo()
  await wait(500)
  expect(two.state.canUndo).toBe(false)
  // The first phone's latest step is the second hit, so the tank goes back to 1 lost hull point.
  one.store.undo()
  await wait(500)
  // Now each phone has received the other's change before it makes its own, so equal changes are
  // separate events: 5 + 2 = 7 points and 1 + 2 = 3 lost hull points.
  for (const at of [two, one]) {
    await step(at, more, hit)
    await wait(500)
  }
  expect(two.session.mission.vp).toEqual([7, 1])
  expect(unitConditionOf(two.session, PACK_KEY).hullPointsLost).toBe(3)
})

test('if both phones score the same objectives at the same moment, only Side One’s phone can undo the score', async () => {
  const { one, two } = await linked()
  await step(one, setMarkerControl('m1', 0))
  await wait(500)
  await step(one, scoreObjectives(TEST_PACK))
  await step(two, scoreObjectives(TEST_PACK))
  await wait(500)
  // The second phone's scoring has merged into the first one's, which leaves it without a step of
  // its own to undo.
  expect([one, two].map(({ state }) => state.canUndo)).toEqual([true, false])
})

test('if both phones end a sub-phase at the same moment, it ends once, and only the phone whose step counts can undo it', async () => {
  const { one, two } = await linked()
  await step(two, setMarkerControl('m2', 1))
  await wait(500)
  await step(one, advance(TEST_PACK))
  await step(two, advance(TEST_PACK))
  await wait(500)
  // The second phone's advance didn't count, so its undo reaches back to the step before, the
  // marker m2, and the turn stays at step 1.
  two.store.undo()
  await wait(500)
  expect(one.session).toMatchObject({ turn: { step: 1 }, mission: { control: { m2: null } } })
  one.store.undo()
  await wait(500)
  expect(two.session.turn.step).toBe(0)
})

test('if two phones declare three reactions with two points, undoing the first gives no point back', async () => {
  const { one, two } = await linked()
  // Each phone still sees enough points for what it declares, because the declarations haven't
  // crossed yet. Together they need 3 points from a pool of 2.
  for (const [at, unit] of [
    [one, '1:a'],
    [two, '1:b'],
    [two, '1:c'],
  ] as const) {
    at.store.declare(shootBack, unit, 'Magos')
    await wait(1)
  }
  await wait(500)
  const pools = []
  for (const at of [one, two, two]) {
    at.store.undo()
    await wait(500)
    pools.push(one.session.ledgers[1].pool)
  }
  // Without the first reaction, the other two still use up both points, so the pool stays at 0.
  // The two undos after that give back one point each.
  expect(pools).toEqual([0, 1, 2])
})

test('after a restart, a phone still undoes only its own steps', async () => {
  const { one, two } = await linked()
  await step(two, setMarkerControl('m1', 1))
  await step(two, advance(TEST_PACK))
  await wait(500)
  await step(one, setMarkerControl('m2', 0))
  await wait(500)
  await two.restart()
  // The phone has made two steps, so the third undo finds nothing of its own. It must not take
  // back m2, which the other phone set.
  two.store.undo()
  two.store.undo()
  two.store.undo()
  await wait(2000)
  expect(one.session).toMatchObject({ turn: { step: 0 }, mission: { control: { m1: null, m2: 0 } } })
})

test('undoing a step from before the phones were linked doesn’t leave the room', async () => {
  const channels = createChannels()
  const [one, two] = [phone(channels), phone(channels)]
  await wait()
  begin(one.store)
  await step(one, setMarkerControl('m1', 0))
  const code = one.store.createLink()
  two.store.joinLink(code, 1)
  await wait(2000)
  expect(two.session.linkCode).toBe(code)
  // The state before this step had no link code. Simply restoring it would drop the code and with
  // it the link.
  one.store.undo()
  await wait(500)
  expect([one, two].map(({ session }) => [session.linkCode, session.mission.control.m1])).toEqual([
    [code, null],
    [code, null],
  ])
})

test('advancing the turn can’t be undone once the other phone has advanced it further', async () => {
  const { one, two } = await linked()
  await step(one, advance(TEST_PACK))
  await wait(500)
  expect(one.state.canUndo).toBe(true)
  await step(two, advance(TEST_PACK))
  await wait(500)
  expect(one.state.canUndo).toBe(false)
  // Once the second phone has withdrawn its advance, the first phone's is the latest again and can
  // be undone.
  two.store.undo()
  await wait(500)
  one.store.undo()
  expect(one.session.turn.step).toBe(0)

  // The same rule at the border between two player turns: the first phone moves the battle into
  // side 1's turn, and the second phone goes one sub-phase further. The undo then has to leave the
  // log as it is.
  await advanceTo(one, 0, 1)
  await wait(500)
  await step(two, advance(TEST_PACK))
  await wait(500)
  const before = one.session
  one.store.undo()
  expect(lines(one.session)).toEqual(lines(before))
})

test('undo skips steps that the other player has already undone, and can’t return to an earlier sub-phase once the other player has ended the battle', async () => {
  const { one, two } = await linked()
  // Both changes take the same arguments, so the second one removes exactly what the first one
  // scored.
  const [score, takeBack] = [scoreSecondaryObjective, takeBackSecondary].map((change) =>
    change(TEST_PACK, 0, 'giantKiller', 'Wolves'),
  )
  await step(one, setMarkerControl('m1', 0))
  await step(one, score!)
  await wait(1000)
  for (const change of [takeBack!, setMarkerControl('m2', 1), advance(TEST_PACK)]) await step(two, change)
  await wait(1000)
  // The score that this step would take back is already gone, so the undo passes over it and frees
  // m1 instead. The second phone's m2 isn't affected.
  one.store.undo()
  expect(one.session.mission).toMatchObject({ vp: [0, 0], control: { m1: null, m2: 1 } })
  await step(one, endEarly)
  await wait(1000)
  // The second phone's latest step is an advance, which can't be taken back after the end. Its
  // marker m2 lies behind that advance, so it can't be reached either.
  expect(two.state.canUndo).toBe(false)
  one.store.end('record')
  await wait(1000)
  expect(two.state.canUndo).toBe(false)
  // A step made after the end can still be undone, but the undo stops there: m3 is freed and m2
  // stays.
  await step(two, setMarkerControl('m3', 1))
  two.store.undo()
  expect(two.session.mission.control).toMatchObject({ m2: 1, m3: null })
})

test('undoing the removal of a secondary objective doesn’t score it twice if the other player has scored it again', async () => {
  const { one, two } = await linked()
  for (const [at, change] of [
    [one, scoreSecondaryObjective],
    [one, takeBackSecondary],
    [two, scoreSecondaryObjective],
  ] as const) {
    await step(at, change(TEST_PACK, 0, 'giantKiller', 'Wolves'))
    await wait(1000)
  }
  // Undoing the removal would bring the first score back, but the second phone's score is already
  // in place. The result is 2 points, not 4.
  one.store.undo()
  expect(one.session.mission.vp).toEqual([2, 0])
})

test('changes from a phone with an earlier app version are adopted unless they are outdated, and that phone can end the battle', async () => {
  const { channels, one } = await linked()
  const { rev } = channels.sent.findLast(({ event }) => event === 'hh3state')!.payload as { rev: number }
  // Built once and sent twice, so the second sending carries a state that is out of date by then.
  // Its link code differs from the room's.
  const session = { ...setMarkerControl('m1', 1)(one.session), linkCode: 'OLD' }
  // The parameter becomes the message's `rev`; the `by` inside the message is the sender's side
  // and is fixed.
  const say = (by: number) => channels.shout('hh3state', { rev: by, by: 1, side: 1, from: 'old', session })
  say(rev + 1)
  await wait()
  expect(one.session.mission.control.m1).toBe(1)
  // After taking over rev + 1, the phone numbers its own change rev + 2. That makes the repeated
  // message with rev + 1 older than its state, so m1 stays with side 0.
  await step(one, setMarkerControl('m1', 0))
  await wait(500)
  expect(channels.sent.at(-1)!.payload).toMatchObject({ rev: rev + 2, by: 0 })
  say(rev + 1)
  await wait()
  expect(one.session.mission.control.m1).toBe(0)
  channels.shout('hh3end', { from: 'old' })
  await wait()
  expect(one.state.endedByOther).toBe(true)
})

test('a player who left the room and played on alone brings the new changes along when rejoining', async () => {
  const { one, two, code } = await linked()
  two.store.unlink()
  await step(two, setMarkerControl('m1', 1))
  await step(two, setMarkerControl('m2', 1))
  // The undone marker must not come along on rejoining, so m2 ends up as null while m1 is kept.
  two.store.undo()
  await step(one, setMarkerControl('m3', 0))
  // The restart shows that the changes made alone are merged from storage, not just from memory,
  // and that the phone doesn't return to the room by itself.
  await two.restart()
  expect(two.state.link).toBeNull()
  two.store.joinLink(code, 1)
  await wait(2000)
  expect(one.session.mission.control).toEqual({ m1: 1, m2: null, m3: 0 })
  expect(two.session).toEqual(one.session)
})

test('changes made while the phones are still exchanging an earlier one reach the other phone, too', async () => {
  const { one, two } = await linked()
  two.store.change(setMarkerControl('m1', 1))
  // The taps are 60 ms apart, so they fall between and during the messages about the second
  // phone's marker, unlike the quick taps that travel as one state.
  for (let tap = 0; tap < 5; tap++) {
    one.store.change(advance(TEST_PACK))
    await wait(60)
  }
  await wait(500)
  expect(one.session.turn.step).toBe(5)
  expect(two.session).toEqual(one.session)
})

test('a player who joins from another battle gets the room’s battle', async () => {
  const { two: guest } = await linked()
  for (let turn = 0; turn < 40; turn++) {
    await step(guest, advance(TEST_PACK))
    await wait(200)
  }
  const { channels, one, code } = await linked()
  const third = phone(channels)
  await wait()
  begin(third.store)
  await step(third, advance(TEST_PACK))
  third.store.joinLink(code, 1)
  // The phone's own battle is put away as soon as it joins, before the room's battle has arrived.
  // Its one advance must not reach the room, whose turn stays at step 0.
  expect(third.state.session).toBeNull()
  await wait(2000)
  expect(third.session).toEqual(one.session)
  expect(one.session.turn.step).toBe(0)
})

test('a spectator sees each change, can’t make any, and stores nothing', async () => {
  const { channels, one, code } = await linked()
  const watcher = phone(channels)
  await wait()
  watcher.store.joinLink(code, 'watch')
  await wait(2000)
  // `peers` counts the other player but not the spectator.
  expect(one.state.link!.peers).toBe(1)
  await step(one, advance(TEST_PACK))
  await wait(500)
  expect(watcher.session).toEqual(one.session)
  // Receiving updates isn't a refused action. The callback runs only when the spectator tries to
  // change something, and the attempt leaves the session as it was.
  expect(watcher.refuse).not.toHaveBeenCalled()
  await step(watcher, advance(TEST_PACK))
  expect(watcher.refuse).toHaveBeenCalledOnce()
  expect(watcher.session).toEqual(one.session)
  // A restart reads the storage again, so an empty session with `hydrated` true shows that nothing
  // of the watched battle was written.
  await watcher.restart()
  expect(watcher.state).toMatchObject({ session: null, hydrated: true, link: null })
})

test('a spectator keeps watching when a second window opens, until a battle is started in that window', async () => {
  const { channels, one, code } = await linked()
  const watcher = phone(channels)
  // Shares the spectator's storage, so it acts as a second window on the same device.
  const second = phone(channels, watcher.storage)
  await wait()
  watcher.store.joinLink(code, 'watch')
  await wait(2000)
  // The announcement makes the windows look at a storage that holds no battle. The spectator must
  // not take that to mean that its battle has gone.
  await tellWindows()
  await tellWindows()
  expect(watcher.session).toEqual(one.session)
  expect(second.session).toBeNull()

  begin(second.store)
  const { id } = second.session
  await wait()
  await tellWindows()
  // A later change in the watched room must not pull the first window back from the battle started
  // in the second.
  await step(one, setMarkerControl('m1', 0))
  await wait(2000)
  await tellWindows()
  expect([watcher, second].map(({ session }) => session.id)).toEqual([id, id])
})

test('a window behind another one with the same battle neither takes nor requests updates that could overwrite a tap in the front one', async () => {
  const { channels, one, two, code } = await linked()
  const watcher = phone(channels)
  watcher.store.joinLink(code, 'watch')
  await wait(2000)
  // Announces a window in the same room and the time when it was last in front. The listeners
  // compare that time with their own.
  const hearWindow = (frontAt: number) => {
    for (const hear of windows) hear({ inRoom: code, frontAt })
  }
  const asked = () => channels.sent.filter(({ event }) => event === 'hh3want').length
  const askedBefore = asked()
  activity.now = 'background'
  // Announce a second window that was last in front at time 0. The tested window was in front later, so it still
  // accepts updates.
  hearWindow(0)
  await step(one, setMarkerControl('m3', 0))
  await wait(2000)
  expect(two.session).toEqual(one.session)
  // The session is kept to compare against: with a later window in front, the change to m1 must
  // not arrive, and even after 20 seconds no request for it may be sent.
  const before = two.session
  hearWindow(Date.now())
  await step(one, setMarkerControl('m1', 0))
  await wait(20_000)
  expect([two.session, asked()]).toEqual([before, askedBefore])
  activity.now = 'active'
  // Back in front, the phones catch up with the change they passed over as well as with this one.
  await step(one, setMarkerControl('m2', 0))
  await wait(2000)
  for (const at of [two, watcher]) expect(at.session).toEqual(one.session)

  // A window that has ended the battle adds late changes to the record even in the background.
  two.store.end('two')
  await wait(2000)
  activity.now = 'background'
  hearWindow(Date.now())
  await step(one, logged({ key: 'Late.' }))
  one.store.end('one')
  await wait(2000)
  activity.now = 'active'
  expect(lines(two.records.two!)).toContain('Late.')
})

test('of two windows in the background, the one that was in front last still shows the other phone’s changes, even if the clock has been set back', async () => {
  const { one, two, code } = await linked()
  const hearWindow = (frontAt: number) => {
    for (const hear of windows) hear({ inRoom: code, frontAt })
  }
  const other = Date.now()
  // By the phone's own clock, the other window's time now lies two hours in the future, so
  // comparing the two times directly would make the other window look more recent.
  vi.setSystemTime(other - 2 * 3_600_000)
  hearWindow(other)
  await wait(6000)
  activity.now = 'background'
  // The other window reports the same time as six seconds ago, so it hasn't been in front since,
  // while the tested one has.
  hearWindow(other)
  await step(one, setMarkerControl('m1', 0))
  await wait(2000)
  activity.now = 'active'
  expect(two.session).toEqual(one.session)
})

test.each([-2, 2])(
  'a window behind another one still ignores updates if the clock is changed by %i hours',
  async (hours) => {
    const { one, two, code } = await linked()
    const before = two.session
    activity.now = 'background'
    for (const hear of windows) hear({ inRoom: code, frontAt: Date.now() })
    // The clock jumps after the other window has reported. Set forward, the report looks two hours
    // old; set back, it lies in the future. Neither may change which window counts as the front
    // one.
    vi.setSystemTime(Date.now() + hours * 3_600_000)
    await step(one, setMarkerControl('m1', 0))
    await wait(2000)
    activity.now = 'active'
    expect(two.session).toEqual(before)
  },
)

test('only one phone can play a side, and another one that joins on the same side becomes a spectator', async () => {
  const { channels, one, two, code } = await linked()
  const [mate, friend] = [phone(channels), phone(channels)]
  const all = [one, two, mate, friend]
  const seats = () => all.map(({ state }) => state.link?.seat)
  // Leaves out phones without a battle, such as the friend who hasn't joined yet.
  const marked = () => all.flatMap(({ session }) => (session ? [session.mission.control] : []))
  await wait()
  mate.store.joinLink(code, 1)
  await wait(2000)
  expect(seats()).toEqual([0, 1, 'watch', undefined])
  expect(mate.refuse.mock.calls).toEqual([[true]])

  two.online(false)
  // Three changes to one marker in a single step, made offline on a side that another phone is
  // about to take.
  await step(two, setMarkerControl('m1', 1), setMarkerControl('m1', null), setMarkerControl('m1', 1))
  mate.store.unlink()
  // With the second phone offline, side 1 is free, and this phone already has the battle from
  // watching it. It takes the seat and keeps it through a restart.
  mate.store.joinLink(code, 1)
  await wait(2000)
  await step(mate, setMarkerControl('m2', 1))
  await wait(500)
  await mate.restart()
  two.online(true)
  await wait(60_000)
  expect(seats()).toEqual([0, 'watch', 1, undefined])
  expect(two.refuse.mock.calls).toEqual([[true]])
  // The returning phone has lost its seat, so its offline change to m1 is dropped and the three
  // phones agree on the new player's m2.
  expect(marked()).toEqual(Array(3).fill({ m1: null, m2: 1, m3: null }))

  for (const at of [two, mate]) at.store.unlink()
  // Both ask for the free side at the same moment, so the test doesn't fix who gets it, only that
  // one plays and the other watches.
  for (const at of [two, friend]) at.store.joinLink(code, 1)
  await wait(2000)
  expect(seats().sort()).toEqual([0, 1, 'watch', undefined])
  // Index 1 is the second phone. Whichever of the two got the side makes the change, which must
  // then reach all three.
  await step(seats()[1] === 1 ? two : friend, setMarkerControl('m3', 1))
  await wait(500)
  expect([one, two, friend].map(({ session }) => session.mission.control.m3)).toEqual([1, 1, 1])
})

test('a player who goes offline keeps their side, even if a phone that doesn’t have the battle joins the room on that side meanwhile', async () => {
  const { channels, one, two, code } = await linked()
  const friend = phone(channels)
  await wait()
  for (const at of [one, two]) at.online(false)
  await step(two, setMarkerControl('m1', 1))
  // With both players offline, no one is there to say that side 1 is taken, so the friend can sit
  // down for the time being. Without the battle, though, that claim has to give way when the
  // player returns.
  friend.store.joinLink(code, 1)
  await wait(5000)
  for (const at of [two, one]) {
    at.online(true)
    await wait(60_000)
  }
  expect([one, two, friend].map(({ state }) => state.link?.seat)).toEqual([0, 1, 'watch'])
  expect([one, two, friend].map(({ session }) => session.mission.control.m1)).toEqual([1, 1, 1])
})

test('a player keeps their side even if a phone with an earlier app version joins on the same side', async () => {
  const { channels, one, two } = await linked()
  // Announces a player on side 1 in the older message format. The change that follows shows that
  // the second phone may still play.
  channels.shout('hh3here', { from: 'old', role: 'side1', rev: 0, by: 2, hasEnded: false })
  await wait(500)
  await step(two, setMarkerControl('m1', 1))
  await wait(500)
  expect(one.session.mission.control.m1).toBe(1)
})

test('a spectator who has missed a change gets it after the next heartbeat', async () => {
  const { channels, one, two, code } = await linked()
  const watcher = phone(channels)
  await wait()
  watcher.store.joinLink(code, 'watch')
  await wait(2000)
  // Delays of the next message: 1 ms to the other player's phone, and no delivery to the spectator's.
  const ways = [[1], []]
  channels.weather = () => ways.shift() ?? RELIABLE_DELIVERY()
  await step(one, advance(TEST_PACK))
  await wait(500)
  expect([two, watcher].map(({ session }) => session.turn.step)).toEqual([1, 0])
  await wait(60_000)
  expect(watcher.session).toEqual(one.session)
})

test('when one player ends the battle, the other phone keeps it as Side Two', async () => {
  const { one, two } = await linked()
  await two.restart()
  expect(two.state).toMatchObject({ ownSide: 1, link: { seat: 1 } })
  await wait(2000)
  expect(one.state.link!.peers).toBe(1)
  // Ended without a record name. The phone that ends the battle clears it, while the other one
  // keeps its session and is told that the end came from elsewhere.
  one.store.end()
  await wait()
  expect(one.state).toMatchObject({ session: null, link: null })
  expect(two.state).toMatchObject({ link: null, endedByOther: true, nextBegun: false, ownSide: 1 })
  expect(two.session.rosterIds).toEqual(['a', 'b'])
})

test('ending the battle in a window that was open before the phones were linked ends it for both', async () => {
  const channels = createChannels()
  const [one, two] = [phone(channels), phone(channels)]
  // Opened on the first phone's storage before there is a battle or a link, so it learns of both
  // only through the announcement below.
  const second = phone(channels, one.storage)
  await wait()
  begin(one.store)
  two.store.joinLink(one.store.createLink(), 1)
  await wait(2000)
  await tellWindows()
  second.store.end()
  await wait(2000)
  expect(two.state.endedByOther).toBe(true)
})

test.each([
  ['first', 0],
  ['after the other player', 1],
])('a player who ended the battle by mistake comes back to it %s, on their old side', async (_, first) => {
  const { one, two, code } = await linked()
  await step(one, setMarkerControl('m1', 0))
  await wait(500)
  one.store.end()
  await wait(500)
  const comeBack = async ({ store }: typeof one) => {
    // `sideIn` still knows the side this phone had in the room after the battle has ended, so no
    // side has to be chosen again.
    store.joinLink(code, store.sideIn(code))
    await wait(60_000)
  }
  await comeBack(first === 0 ? one : two)
  // Whoever returns first is alone in the room, with no one else to supply the battle.
  expect([one, two][first]!.state.link).toMatchObject({ peers: 0 })
  await comeBack(first === 0 ? two : one)
  expect([one, two].map(({ state }) => [state.ownSide, state.link?.peers])).toEqual([
    [0, 1],
    [1, 1],
  ])
  await step(one, setMarkerControl('m2', 0))
  await step(two, setMarkerControl('m3', 1))
  await wait(500)
  expect(one.session.mission.control).toEqual({ m1: 0, m2: 0, m3: 1 })
  expect(two.session).toEqual(one.session)
  // A battle that was ended once and resumed has to be able to end again on both phones.
  one.store.end()
  await wait(500)
  expect(two.state).toMatchObject({ link: null, endedByOther: true })
})

test('a battle that was given up by mistake comes back, including steps that were never sent to the other phone', async () => {
  const { one, two, code } = await linked()
  two.online(false)
  // The second phone is offline, so this marker exists on the first phone alone when the battle is
  // given up there.
  await step(one, setMarkerControl('m1', 0))
  one.store.end()
  await wait(500)
  one.store.joinLink(code, one.store.sideIn(code))
  two.online(true)
  await wait(60_000)
  expect(two.session.mission.control.m1).toBe(0)
  expect(two.session).toEqual(one.session)
})

test('two phones that ended the battle while disconnected complete each other’s records, even if their clocks are set to another day', async () => {
  const { one, two, channels } = await linked()
  two.online(false)
  await step(one, setMarkerControl('m1', 0))
  one.store.end('record')
  await step(two, setMarkerControl('m2', 1))
  two.store.end('record')
  await wait(500)
  vi.setSystemTime(Date.now() + 2 * 24 * 3_600_000)
  // A fixed seed loses the same messages on each run. About 70 % don't arrive, so the records
  // become complete only if the phones keep repeating what they have.
  const random = seededRandom(1)
  channels.weather = () => (random() < 0.7 ? [] : [1])
  two.online(true)
  await wait(600_000)
  for (const { records } of [one, two])
    expect(records.record).toMatchObject({ mission: { control: { m1: 0, m2: 1 } } })
})

test('a side taken before the battle survives a restart, and is forgotten a week later', async () => {
  const table = phone()
  await wait()
  table.store.joinLink('ABCD', 1)
  await wait()
  await table.restart()
  expect(table.state).toMatchObject({ ownSide: 1, link: { seat: 1 } })
  // The clock jumps without running any timers, so it is the check at the next start that drops
  // the side. After that the phone falls back to side 0.
  vi.setSystemTime(Date.now() + 7 * 24 * 3_600_000)
  await table.restart()
  expect(table.state).toMatchObject({ ownSide: 0, link: null })
})

test('the next battle in a room doesn’t change the record of the previous one', async () => {
  const { one, two } = await linked()
  await step(one, setMarkerControl('m1', 0))
  await wait(500)
  const { id } = one.session
  two.online(false)
  one.store.end('first')
  await wait(5000)
  // The second phone hasn't heard that the first battle was ended, and starts another in the same
  // room. The saved record must keep its own id and marker when the new battle arrives.
  begin(two.store)
  two.online(true)
  await wait(60_000)
  expect(one.records.first).toMatchObject({ id, mission: { control: { m1: 0 } } })
  expect(two.session.id).not.toBe(id)
})

test('a player who begins the room’s next battle while offline can go on playing it once connected', async () => {
  const { one, two, code } = await linked()
  await step(one, suddenDeath(1))
  await wait(500)
  for (const at of [two, one]) {
    at.store.end('record')
    await wait(500)
  }
  one.online(false)
  // Joining and beginning both happen offline. Once connected, the end of the room's previous
  // battle must not be applied to this new one.
  one.store.joinLink(code, one.store.sideIn(code))
  begin(one.store)
  const { id } = one.session
  one.online(true)
  await wait(5000)
  expect(one.state).toMatchObject({ session: { id }, link: { up: true }, endedByOther: false })
})

test.each([
  ['recorded a finished battle', suddenDeath(1)],
  ['finished a battle', advance(TEST_PACK)],
])(
  'a player who hasn’t %s keeps that battle when the other player begins the next one',
  async (_, played) => {
    const { one, two } = await linked()
    const { id: unplayed } = two.session
    begin(one.store)
    await wait(500)
    // Nothing had been played in the first battle, so it is simply replaced by the next one.
    expect(two.session.id).not.toBe(unplayed)
    await step(one, played)
    await wait(500)
    const { id } = two.session
    begin(one.store)
    await wait(500)
    // After one change, finishing or not, the battle is worth keeping: the second phone leaves the
    // room with it, and `nextBegun` says that another battle is waiting.
    expect(two.session.id).toBe(id)
    expect(two.state).toMatchObject({ link: null, endedByOther: true, nextBegun: true, ownSide: 1 })
    await two.restart()
    // Ending the kept battle takes the phone back into the room, where it picks up the battle that
    // has begun meanwhile.
    two.store.end('last')
    await wait(2000)
    expect(two.session).toEqual(one.session)
    expect(one.state.link!.peers).toBe(1)
  },
)

test('a battle that was recorded right before the app was killed is closed at the next start, and ends for the other player too', async () => {
  const { one, two } = await linked()
  // Marks the battle as recorded while it is still stored, which is the state left behind if the
  // app is killed between the two.
  one.recorded.add(one.session.id)
  // At this restart the battle isn't over yet, so it stays open despite the record, and Sudden
  // Death can still be applied. Only the restart after that closes it.
  await one.restart()
  await step(one, suddenDeath(1))
  await wait(2000)
  await one.restart()
  expect(one.state).toMatchObject({ session: null, link: null })
  await wait(2000)
  expect(two.state).toMatchObject({ endedByOther: true, session: { turn: { over: true } } })
})

test('right after one player has moved the battle on, `hasJustMoved` is true on the other player’s phone, but not for long', async () => {
  const { one, two } = await linked()
  await wait(1000)
  await step(one, advance(TEST_PACK))
  await wait(200)
  expect([one, two].map(({ store }) => store.hasJustMoved())).toEqual([false, true])
  await wait(1000)
  expect(two.store.hasJustMoved()).toBe(false)
})

test('a status that both players set in quick succession stays set', async () => {
  const { one, two } = await linked()
  // Both changes are toggles that look at the current session, so applying them a second time
  // would normally clear the mark and take back the points.
  const casualty = (session: HH3BattleSession) =>
    logged({ key: 'Lost.' })(
      setCondition(PACK_KEY, toggleMark(unitConditionOf(session, PACK_KEY), 'destroyed'))(session),
    )
  const warlord = ({ mission }: HH3BattleSession) =>
    (mission.secondaries[0].length ? takeBackSecondary : scoreSecondaryObjective)(
      TEST_PACK,
      0,
      'slayTheWarlord',
      'Wolves',
    )
  const both = (session: HH3BattleSession) => warlord(session)(casualty(session))
  await step(one, both)
  await wait(200)
  // This second tap comes about 200 ms after the first and is taken as the same intention: the
  // unit stays destroyed and the score is 3, not 0.
  await step(two, both)
  await wait(500)
  expect(one.session).toMatchObject({
    conditions: { [PACK_KEY]: { destroyed: true } },
    mission: { vp: [3, 0] },
  })
  // Half a second later the same toggle is meant as a real change, so it clears the mark and takes
  // the 3 points back.
  await step(two, both)
  await wait(500)
  expect(one.session).toMatchObject({ conditions: { [PACK_KEY]: { statuses: [] } }, mission: { vp: [0, 0] } })
})

test('a hit counts even right after the other player has undone one', async () => {
  const { one, two } = await linked()
  const lose = setCondition(PACK_KEY, { ...newCondition(), hullPointsLost: 1 })
  await step(one, lose)
  await wait(500)
  one.store.undo()
  await wait(200)
  // Sets the same value that was undone 200 ms before. It must count as a new hit and not vanish
  // along with the withdrawn one.
  await step(two, lose)
  await wait(500)
  expect(unitConditionOf(one.session, PACK_KEY).hullPointsLost).toBe(1)
})

test('a finished battle isn’t taken into the next room', async () => {
  const { one, two } = await linked()
  await step(one, suddenDeath(1))
  await wait(500)
  two.store.end('last')
  await wait(500)
  expect(one.state.endedByOther).toBe(true)
  // The first phone still shows the finished battle when it opens a new room. Both sessions must
  // be empty afterwards, with the two phones connected.
  two.store.joinLink(one.store.createLink(), 1)
  await wait(2000)
  expect([one, two].map(({ state }) => [state.session, state.link!.peers])).toEqual([
    [null, 1],
    [null, 1],
  ])
})
