/*
 * Runs two simulated phones, Ana's and Bo's, over one fake channel on a fake clock, and checks
 * what both show after one of them acts, loses contact, restarts or leaves. `table` opens the
 * linked pair and registers its cleanup, and `wait` moves the clock so that messages, retries and
 * timeouts happen. A message's fate comes from `channels.weather`: an empty list loses it, and a
 * number is its delay in milliseconds. Sessions are written from the owner's point of view, so the
 * same fact reads `me` on one phone and `opponent` on the other. Actions followed directly by
 * another action, with no `wait` between them, cross on the way, and several tests depend on that.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { RELIABLE_DELIVERY } from '@/battle/testing/channels'
import { appInTwoWindows } from '@/platform/testing/windows'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { IDLE_LINK } from '../engine/link'
import { openBattle } from '../engine/opening'
import type { BattleRecord, BattleSession } from '../records'
import { parseUnitChoice } from '../rules/choices/cardChoices'
import { choiceState } from '../rules/choices/offeredChoices'
import { battle } from '../testing'
import { teamActionPatch } from './teamActions'
import { createLinkedPhones, createPhone, lists, newList, type Phone, sideOf } from './testing'

// Vitest moves `vi.mock` calls above the imports, so the phones load this empty object instead of
// the real backend client. Code that called a backend method here would fail on an undefined
// member.
vi.mock('@/backend/client', () => ({ backend: {} }))
/**
 * The mock factory below can run before ordinary constants of this module exist, so its shared
 * state has to come from `vi.hoisted`. The list of listeners lives as long as the module and grows
 * from test to test.
 */
const activity = vi.hoisted(() => ({ now: 'active', listeners: [] as ((activity: string) => void)[] }))
vi.mock('@/platform/appState', () => ({
  appActivity: () => activity.now,
  onAppActivity(listener: (activity: string) => void) {
    activity.listeners.push(listener)
    // Unsubscribing does nothing, so the listeners of stopped phones stay in the list. A test that
    // wants to wake one app must note the length first and call just the listeners added after
    // that.
    return () => {}
  },
}))

/**
 * Stop functions of the phones opened by the current test. `splice(0)` in `afterEach` empties this
 * list while handing out its contents, so no phone is stopped again after the next test.
 */
const ends: (() => void)[] = []
/**
 * Two functions that open a phone as a browser window. Such a window also has `turn`, which moves
 * it to the front or to the background.
 */
const windows = await appInTwoWindows(async () => (await import('./testing')).createPhone)

beforeEach(() => {
  // This must come before a phone is created, so that its timers and its dates run on the fake
  // clock that `wait` moves.
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  // Stop the phones while the fake clock is still installed, because timers started on it must
  // also be cleared on it. Switching back to real timers first would break that pairing.
  for (const end of ends.splice(0)) end()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The async variant also lets promises settle between timers, which message handling and saving
 * need. The default of 20 ms is enough for a message and its reply on a good connection. Longer
 * waits cross limits: after 50 seconds of silence the other phone counts as not connected, but its
 * turn can't be played yet; after 110 seconds it can.
 */
const wait = (ms = 20) => vi.advanceTimersByTimeAsync(ms)

/**
 * Opens a linked pair whose battle starts in Ana's Command phase of round 1. `fields` overrides
 * parts of the starting session.
 */
async function table(fields?: Partial<BattleSession>) {
  const made = await createLinkedPhones(wait, fields)
  // Register the cleanup before the check below, so that the phones are stopped even if they
  // failed to connect.
  ends.push(made.ana.stop, made.bo.stop)
  expect([made.ana.now.connected, made.bo.now.connected]).toEqual([true, true])
  return made
}

/**
 * Compares in both directions, because one phone can be up to date while the other has missed
 * something. Call it after a `wait` that is long enough for the last change to arrive.
 */
function expectAgreement(ana: Phone, bo: Phone) {
  expect(sideOf(bo.session, 'opponent')).toEqual(sideOf(ana.session, 'me'))
  expect(sideOf(ana.session, 'opponent')).toEqual(sideOf(bo.session, 'me'))
}

// ---- What players see ----

const place = ({ round, activeTurn, phase }: BattleSession) => `${round} ${activeTurn} ${phase}`

test('ending my turn gives both players command points, and deals the opponent two cards', async () => {
  const { ana, bo } = await table()
  ana.now.endTurn()
  await wait()
  bo.now.endTurn()
  await wait()
  // Measure once round 2 has begun, so that the checks below cover exactly one change of turn,
  // from Ana's to Bo's.
  const [cards, anas, bos] = [bo.session.secondaries?.length, ana.session.me.cp, bo.session.me.cp]
  ana.now.endTurn()
  await wait()
  expect([place(ana.session), place(bo.session)]).toEqual(['2 opponent command', '2 me command'])
  expect(bo.session.secondaries).toHaveLength(cards! + 2)
  // Both players get a point for the new turn. Bo gets a second one because a unit in Bo's army
  // adds a point at the start of Bo's own turns.
  expect([ana.session.me.cp, bo.session.me.cp]).toEqual([anas + 1, bos + 2])
  expectAgreement(ana, bo)
})

test('the other phone gets the round’s total of primary points, without the ticks on the scoring form', async () => {
  const { channels, ana, bo } = await table({ primaryMission: 'Immovable Object' })
  // The last argument holds the ticks of the scoring form. They stay on Ana's phone, and just the
  // resulting 3 points for round 1 travel.
  ana.now.scoreWindow(3, { round: 1, side: 'me', window: 'turn' }, { 'a line': 1 })
  await wait()
  expect(bo.session.primaryByRound.opponent).toEqual([3])
  const { payload } = channels.sent.findLast(({ event }) => event === 'state')!
  expect(payload).not.toHaveProperty('ticks')
  expect(payload).not.toHaveProperty('windowPoints')
  expectAgreement(ana, bo)
})

test('a stratagem that the opponent uses in my turn counts for that turn on both phones, even after the link has ended', async () => {
  const { ana, bo } = await table()
  ana.now.advancePhase()
  ana.now.advancePhase()
  await wait()
  bo.now.spendStratagem('Smokescreen', 1, true)
  await wait()
  // The first pass checks while linked. The second one ends the link and checks again, so the use
  // must be stored in Ana's session and not be looked up from the connection.
  for (const linked of [true, false]) {
    if (!linked) ana.now.goSolo()
    await wait()
    expect([ana.now.linked, ana.now.stratagemUsedThisPhaseBy('Smokescreen', 'opponent')]).toEqual([
      linked,
      true,
    ])
  }
  expect(bo.now.stratagemUsedThisPhase('Smokescreen', true)).toBe(true)
  // Both sides are from Ana's point of view: Bo used the Stratagem (`side`), and it was Ana's turn
  // (`turn`). An entry copied from Bo's phone without flipping would have both values the other
  // way round.
  expect(ana.session.cpLog.at(-1)).toMatchObject({ side: 'opponent', turn: 'me', phase: 'shooting' })
  expect(bo.notices).toEqual([expect.stringMatching(/^Link closed/)])
})

test('a Waaagh! shows on the other phone while it is active, and can be called there only after the link has ended', async () => {
  const { ana, bo } = await table({ myFactionId: 'orks' })
  // `open` tells whether the opponent's Waaagh! could be called on Bo's phone now, and `holds`
  // whether a call is still in effect. The two are independent: a call that has run out doesn't
  // hold, but it isn't open either.
  const seen = () => {
    const { session, offeredChoices } = bo.now
    const waaagh = offeredChoices.find(
      ({ choice, side }) => side === 'opponent' && choice.rule === 'Waaagh!',
    )!
    const { open, active } = choiceState(session!, waaagh)
    return { open, holds: active.length > 0 }
  }
  expect(seen()).toEqual({ open: false, holds: false })
  ana.now.pickArmyChoice('Waaagh!', 'War Cry')
  await wait()
  // Keep the picks from before the withdrawal, so that the check below can compare both states:
  // one pick flipped to the opponent's side, then an empty list.
  const called = bo.session.armyChoices
  expect(seen()).toEqual({ open: false, holds: true })
  ana.now.unpickArmyChoice('Waaagh!', 'War Cry')
  await wait()
  expect([called, bo.session.armyChoices]).toMatchObject([[{ side: 'opponent', turn: 'opponent' }], []])
  ana.now.pickArmyChoice('Waaagh!', 'War Cry')
  // After both turns round 2 begins, and the call from round 1 no longer holds.
  for (const phone of [ana, bo]) {
    phone.now.endTurn()
    await wait()
  }
  bo.now.goSolo()
  // Ending the link alone doesn't open the choice, because the call from round 1 still counts as
  // used. Only after that pick is removed, as below, can Bo's phone call the Waaagh! for the
  // opponent.
  expect(seen()).toEqual({ open: false, holds: false })
  bo.now.unpickArmyChoice('Waaagh!', 'War Cry', 'opponent')
  expect(seen().open).toBe(true)
})

test('if a teammate’s phone without army rule picks takes over the tracking, the opponent’s phone deletes the old picks', async () => {
  const { ana, bo } = await table({ myFactionId: 'orks' })
  ana.now.pickArmyChoice('Waaagh!', 'War Cry')
  await wait()
  // Stands for the teammate's phone: the same battle, but without the field for army rule picks.
  // Bo's phone must read the missing field as "no picks", or it would go on showing the War Cry
  // that it has already received.
  ana.store.startSession(battle({ ...ana.session, armyChoices: undefined }))
  await wait()
  expect(bo.session.armyChoices).toEqual([])
})

test('in doubles, the army of the player who tracks also comes first on the opponents’ phone', async () => {
  const { ana, bo } = await table()
  const { opponentArmy } = bo.session
  // Cy's army is a copy of Ana's with another name, list and faction, so the check can tell which
  // of the two ended up in which place.
  const cys = { ...opponentArmy!, name: 'cy', listId: 'cy', faction: 'world-eaters' }
  const pair = { opponentName: 'cy', opponentArmy: cys, opponentFactionId: cys.faction }
  // Bo's phone starts with the pair the wrong way round for this link: Cy first, and Ana, whose
  // phone tracks the battle, as the partner.
  bo.store.updateSession({
    ...pair,
    doubles: true,
    opponentPartnerName: 'ana',
    opponentPartnerArmy: opponentArmy,
  })
  // Any change makes Ana's phone send its state. On receiving it, Bo's phone must swap name, army
  // and faction together; moving just some of them would give one player the other's army.
  ana.now.adjustCp('me', 1)
  await wait()
  expect(bo.session).toMatchObject({
    opponentName: 'ana',
    opponentArmy,
    opponentFactionId: opponentArmy!.faction,
    opponentPartnerName: 'cy',
    opponentPartnerArmy: cys,
  })
})

test('after a teammate has called the Waaagh! from their own phone, it can’t be called a second time', () => {
  const call = (fields: Partial<BattleSession>) => {
    const session = battle({ myFactionId: 'orks', ...fields })
    const action = { id: 'a', kind: 'ability', name: 'Waaagh!', by: 'Cy' } as const
    // Calls the function directly, without phones or a link, since the result depends just on the
    // session passed in.
    return teamActionPatch({ session, roster: lists.ana, link: IDLE_LINK }, action)
  }
  const called = call({}) as Partial<BattleSession>
  expect(called).toMatchObject({ armyChoices: [{ by: 'Cy', rule: 'Waaagh!', option: 'War Cry' }] })
  // The patch from the first call is put back into a session of round 2. A result of `undefined`
  // means that the action changes nothing, even though the first call has run out by then.
  expect(call({ ...called, round: 2 })).toBeUndefined()
})

test('a phone knows whether the other one is set to manual tracking', async () => {
  const { ana, bo } = await table()
  for (const mode of ['manual', 'automatic'] as const) {
    bo.now.setTracking(mode)
    await wait()
    // Automatic tracking is stored as a missing field, so switching back must clear `oppTracking`
    // rather than write "automatic" into it.
    expect(ana.session.oppTracking).toBe(mode === 'manual' ? mode : undefined)
  }
})

test('a phone that was offline for two turns gets all of its command points, including those from its units', async () => {
  const { ana, bo } = await table()
  bo.online(false)
  ana.now.endTurn()
  await wait(50_000)
  // After 50 seconds Ana's phone still waits for Bo to play Bo's own turn. After 60 more it may go
  // on, and the two `endTurn` calls below finish Bo's turn and then Ana's next one.
  expect(ana.now.canAdvance).toBe(false)
  await wait(60_000)
  ana.now.endTurn()
  ana.now.endTurn()
  bo.online(true)
  await wait(20_000)
  expect([place(ana.session), place(bo.session)]).toEqual(['2 opponent command', '2 me command'])
  // Four turns have been reached: two in round 1 and two in round 2. Ana has one point for each of
  // them, so 4. Bo has the same 4 and one more from a unit in each of Bo's two turns, so 6.
  expect([ana.session.me.cp, bo.session.me.cp]).toEqual([4, 6])
  expectAgreement(ana, bo)
})

test('a unit destroyed while the other phone was offline is logged in the same turn on both', async () => {
  const { ana, bo } = await table()
  bo.online(false)
  ana.now.toggleUnitDestroyed('me', 'Nobz', 'u2', 'ana')
  await wait(110_000)
  // The first call ends Ana's turn, the second one the turn of the absent Bo. Round 2 has begun by
  // the time Bo's phone hears of the loss.
  for (let turns = 0; turns < 2; turns++) ana.now.endTurn()
  bo.online(true)
  await wait(20_000)
  expect(place(bo.session)).toBe('2 opponent command')
  // The entry must keep the round and phase in which the unit fell. If Bo's phone dated it on
  // arrival, it would say round 2.
  const fell = { name: 'Nobz', dead: true, round: 1, phase: 'command' }
  expect(ana.session.destroyedLog).toMatchObject([{ ...fell, side: 'me', turn: 'me' }])
  expect(bo.session.destroyedLog).toMatchObject([{ ...fell, side: 'opponent', turn: 'opponent' }])
})

test('if one phone plays on without the other and then ends the link, both players have the command points of all turns', async () => {
  const { ana, bo } = await table()
  bo.online(false)
  ana.now.endTurn()
  await wait(110_000)
  for (let turns = 0; turns < 2; turns++) ana.now.endTurn()
  ana.now.goSolo()
  // Ana's phone worked these out without hearing from Bo's, including the points from Bo's unit: 4
  // turns give 4 and 4, and Bo's two own turns add 2.
  expect([ana.session.me.cp, ana.session.opponent.cp]).toEqual([4, 6])
})

test('a phone that goes offline in its own turn plays that turn to its end, then catches up with the other one', async () => {
  const { ana, bo } = await table()
  ana.now.endTurn()
  await wait()
  bo.online(false)
  await wait(110_000)
  // Ana's phone ends Bo's turn on its own and is now in round 2, while Bo's phone is still in the
  // turn that it went offline in.
  ana.now.endTurn()
  ana.now.adjustCp('me', 1)
  bo.online(true)
  await wait(20_000)
  // Bo's phone isn't pulled out of its own turn, but it already has Ana's points: 3 for the turns
  // Ana's phone has reached, plus the one added by hand.
  expect([place(bo.session), bo.session.opponent.cp]).toEqual(['1 me command', 4])
  bo.now.endTurn()
  await wait()
  // Ending the turn brings Bo to where Ana already is. Bo's 4 points are 3 for the turns reached
  // and 1 from the unit in Bo's own turn.
  expect([place(bo.session), bo.session.me.cp]).toEqual(['2 opponent command', 4])
})

test.each([
  ['approved', true, '1 me command', '1 opponent command'],
  ['declined', false, '1 me shooting', '1 opponent shooting'],
])('both phones show the same phase after a request to go back is %s', async (_, approved, mine, theirs) => {
  // A player without a name goes by their list's name.
  const { ana, bo } = await table({ myName: undefined })
  ana.now.advancePhase()
  ana.now.advancePhase()
  ana.now.scorePrimary(5)
  await wait()
  ana.now.goToPhase('command')
  await wait()
  // Asking moves nothing yet: Ana stays in the Shooting phase, and earlier phases can't be picked
  // while the question is open.
  expect([place(ana.session), ana.now.phaseReachable('movement')]).toEqual(['1 me shooting', false])
  expect(bo.now.incomingRequest).toMatchObject({
    from: 'ana',
    title: 'Go back to Round 1 · ana’s turn · Command',
  })
  bo.now.answerRequest(approved)
  await wait()
  expect([place(ana.session), place(bo.session), ana.now.outgoingDeclined]).toEqual([mine, theirs, !approved])
  // Going back changes the position, not the score: the 5 points scored in the Shooting phase stay
  // on both phones.
  expect([ana.session.me.primary, bo.session.opponent.primary]).toEqual([5, 5])
  // Both logs note an approved change of phase once, with the player's name instead of "your turn".
  const noted = ({ session }: Phone) =>
    session.cpLog.flatMap(({ kind, reason }) => (kind === 'change' ? reason : []))
  const once = approved ? ['Went back to Round 1 · ana’s turn · Command'] : []
  expect([noted(ana), noted(bo)]).toEqual([once, once])
  expectAgreement(ana, bo)
})

test('a phone that is restarted while a question is open gets the question again', async () => {
  const { ana, bo } = await table()
  ana.now.advancePhase()
  await wait()
  ana.now.goToPhase('command')
  await wait()
  // Bo's app loses the question with its memory, so the answer below works only if the question
  // has come back from Ana's phone, where it is still open.
  await bo.restart()
  await wait()
  bo.now.answerRequest(true)
  await wait()
  expect([place(ana.session), place(bo.session)]).toEqual(['1 me command', '1 opponent command'])
})

test.each([
  ['at once', 5000, '1 opponent command'],
  ['once the other player has gone on to the next turn', 110_000, '1 me command'],
])(
  'a phone that was offline when its request to go back was approved still goes back %s',
  async (_, offline, theirs) => {
    const { ana, bo } = await table()
    ana.now.advancePhase()
    ana.now.advancePhase()
    await wait()
    ana.now.goToPhase('command')
    await wait()
    ana.online(false)
    bo.now.answerRequest(true)
    await wait(offline)
    // After 5 seconds this does nothing, because it is Ana's turn and her phone hasn't been away
    // long enough. After 110 seconds it ends Ana's turn, and Bo's phone goes on to Bo's own.
    bo.now.endTurn()
    ana.online(true)
    await wait(20_000)
    // Ana's phone goes back to the Command phase in both cases. In the second one it then finishes
    // its turn alone, while Bo's phone is already in the next turn.
    expect([place(ana.session), place(bo.session)]).toEqual(['1 me command', theirs])
    expect([ana.now.outgoingRequest, bo.now.incomingRequest]).toEqual([undefined, undefined])
    expectAgreement(ana, bo)
  },
)

test('going back a phase leads both phones to the same phase, even if the player who approves is still in an earlier turn', async () => {
  const { ana, bo } = await table()
  ana.now.endTurn()
  await wait()
  bo.online(false)
  await wait(110_000)
  // Ends Bo's turn for the absent phone, so Ana is in the Movement phase of round 2 while Bo is
  // still in round 1.
  ana.now.endTurn()
  ana.now.advancePhase()
  bo.online(true)
  await wait(20_000)
  ana.now.goToPhase('command')
  await wait()
  // For Ana the target lies behind, but for Bo it lies ahead. `requestOutcome` therefore first
  // adds what Bo's phone has missed through `catchUpPatch`, and only then moves to the target.
  bo.now.answerRequest(true)
  await wait()
  expect([place(ana.session), place(bo.session)]).toEqual(['2 me command', '2 opponent command'])
  expectAgreement(ana, bo)
})

test('if a player withdraws a request to go back to an earlier phase, the opponent’s approval no longer changes the phase', async () => {
  const { ana, bo } = await table()
  ana.now.advancePhase()
  await wait()
  ana.now.goToPhase('command')
  await wait()
  // There is no wait between the withdrawal and the approval, so Bo answers a question that Ana
  // has already taken back. Ana's phone must ignore the answer, and Bo's must not stay in the
  // Command phase.
  ana.now.clearOutgoing()
  bo.now.answerRequest(true)
  await wait()
  expect([place(ana.session), place(bo.session)]).toEqual(['1 me movement', '1 opponent movement'])
  expect([ana.notices, bo.notices]).toEqual([[], []])
})

/**
 * Written from the asking player's point of view: that player becomes the defender, and the other
 * one begins.
 */
const otherBegins = {
  patch: { pointsLimit: 1000, terrainLayout: 'C', defender: 'me' },
  list: lists.ana,
  firstTurn: 'opponent',
} as const

test('the first turn goes to the other side if both players agree', async () => {
  const { ana, bo } = await table()
  ana.now.changeSetup(otherBegins)
  await wait()
  // The lines are worded for the reader, so both sides are flipped: Ana's `defender: 'me'` becomes
  // "them", and her `firstTurn: 'opponent'` becomes "You". Ana can't go on while the question is
  // open.
  expect([ana.now.canAdvance, bo.now.incomingRequest?.lines]).toEqual([
    false,
    [
      'The game size becomes 1000 pts.',
      'The terrain layout becomes variant C.',
      'The defender is recorded as them.',
      'You take the first turn.',
    ],
  ])
  bo.now.answerRequest(true)
  await wait()
  expect([place(ana.session), place(bo.session)]).toEqual(['1 opponent command', '1 me command'])
  expect(bo.session).toMatchObject({
    pointsLimit: 1000,
    terrainLayout: 'C',
    defender: 'opponent',
    firstTurn: 'me',
  })
  // Bo now begins, so Bo's phone must also have dealt the two cards of that first turn.
  expect(bo.session.secondaries).toHaveLength(2)
  expectAgreement(ana, bo)
})

test('an approved setup change applies on both phones, even if the answer arrives late', async () => {
  const { channels, ana, bo } = await table({ myDisposition: 'Take and Hold' })
  const patch = { pointsLimit: 1000, myDisposition: 'Reconnaissance' }
  ana.now.changeSetup({ patch, list: lists.ana })
  await wait()
  // From here on messages take 500 ms. Bo's phone applies the change at once, but Ana's hears of
  // it half a second later.
  channels.weather = () => [500]
  bo.now.answerRequest(true)
  // These two scores leave Ana's phone before the answer has arrived, so they still carry the old
  // setup. They reach Bo's phone after the approval and must not undo the change there.
  for (const points of [1, 2]) {
    ana.now.scorePrimary(points)
    await wait()
  }
  await wait(2000)
  expect(ana.session).toMatchObject(patch)
  expect(bo.session).toMatchObject({ pointsLimit: 1000, opponentDisposition: 'Reconnaissance' })
  expect([...ana.notices, ...bo.notices]).toEqual([])
})

test('an approved setup change applies on both phones, even if the app that asked was closed before the answer', async () => {
  const { ana, bo } = await table({ round: 2, myDisposition: 'Take and Hold', twist: 'Ruinscape' })
  // The undefined Twist is a change of its own: it asks to remove the Twist. The removal has to
  // survive the way to the other phone and Ana's restart, just like the values that are set.
  const patch = { myDisposition: 'Reconnaissance', pointsLimit: 1000, twist: undefined }
  ana.now.changeSetup({ patch, list: lists.ana })
  await wait()
  // Ana's app is gone when the answer comes, so after the restart it must learn the result from a
  // later message and a question that it saved.
  ana.stop()
  bo.now.answerRequest(true)
  await wait()
  await ana.restart()
  await wait(2000)
  expect([ana.session.myDisposition, bo.session.opponentDisposition]).toEqual([
    'Reconnaissance',
    'Reconnaissance',
  ])
  for (const { session } of [ana, bo]) expect([session.pointsLimit, session.twist]).toEqual([1000, undefined])
})

test('if both players correct their dispositions at once, both phones get the right missions, even if one was offline', async () => {
  const { ana, bo } = await table({ myDisposition: 'Take and Hold', opponentDisposition: 'Take and Hold' })
  ana.now.changeSetup({ patch: { myDisposition: 'Reconnaissance' }, list: lists.ana })
  bo.now.changeSetup({ patch: { myDisposition: 'Purge the Foe' }, list: lists.bo })
  await wait()
  ana.online(false)
  // Bo's phone applies Ana's correction while Ana is offline. After her return she still has to
  // answer Bo's question, so the two phones get the corrections in a different order.
  bo.now.answerRequest(true)
  await wait(5000)
  ana.online(true)
  await wait(20_000)
  ana.now.answerRequest(true)
  await wait()
  // The missions for the corrected pair of dispositions. They are mirrored below: Ana's own
  // mission is the opponent's mission on Bo's phone.
  const [anas, bos] = ['Triangulation', 'Consecrate']
  expect(ana.session).toMatchObject({
    myDisposition: 'Reconnaissance',
    opponentDisposition: 'Purge the Foe',
    primaryMission: anas,
    opponentPrimaryMission: bos,
  })
  expect(bo.session).toMatchObject({
    myDisposition: 'Purge the Foe',
    opponentDisposition: 'Reconnaissance',
    primaryMission: bos,
    opponentPrimaryMission: anas,
  })
})

test.each<[string, boolean, (phone: Phone, at: number) => void]>([
  ['the game size', false, ({ now }, at) => now.changeSetup({ patch: { pointsLimit: at ? 1000 : 3000 } })],
  ['the phase', false, ({ now }, at) => now.goToPhase(at ? 'movement' : 'command')],
  [
    'the game size while one phone is offline',
    true,
    ({ now }, at) => now.changeSetup({ patch: { pointsLimit: at ? 1000 : 3000 } }),
  ],
])(
  'both phones end up the same if both players correct %s and approve each other’s change',
  async (_, areApart, correct) => {
    const { ana, bo } = await table()
    for (const _ of ['movement', 'shooting']) ana.now.advancePhase()
    await wait()
    const of = ({ session: { phase, pointsLimit } }: Phone) => ({ phase, pointsLimit })
    const before = of(ana)
    bo.online(!areApart)
    await wait(50_000)
    // Ana gets index 0 and Bo index 1, so the two ask for different values, such as 3000 and 1000
    // points, before either has seen the other's question.
    for (const [at, phone] of [ana, bo].entries()) correct(phone, at)
    bo.online(true)
    await wait(20_000)
    for (const phone of [ana, bo]) phone.now.answerRequest(true)
    await wait()
    // Without this check, two phones that both ignored the approvals would pass as equal. Which of
    // the two values wins is left open; it just has to be the same one.
    expect(of(ana)).not.toEqual(before)
    expect(of(bo)).toEqual(of(ana))
  },
)

test('no second setup change is possible while a question is open, even if the other phone is gone', async () => {
  const { ana, bo } = await table()
  ana.now.changeSetup({ patch: { pointsLimit: 1000 }, list: lists.ana })
  bo.online(false)
  await wait(50_000)
  expect(ana.now.connected).toBe(false)
  // A change made while the other phone is gone normally applies at once. Here the first question
  // is still open, so this call must do nothing, and the size stays at 2000.
  ana.now.changeSetup({ patch: { pointsLimit: 3000 }, list: lists.ana })
  expect(ana.session.pointsLimit).toBe(2000)
})

test('a new list reaches the other phone with its destroyed units and the other setup changes', async () => {
  const { ana, bo } = await table({ twist: 'Ruinscape', primaryMission: 'A', opponentPrimaryMission: 'B' })
  ana.now.toggleUnitDestroyed('me', 'Nobz', 'u2', 'ana')
  await wait()
  // Takes the fields of the new list under the names that the session uses for the player's own
  // army.
  const { id: rosterId, name: rosterName, factionId: myFactionId, detachmentNames: myDetachments } = newList
  const missions = { primaryMission: 'C', opponentPrimaryMission: 'D' }
  const patch = { rosterId, rosterName, myFactionId, myDetachments, ...missions, twist: undefined }
  ana.now.changeSetup({ patch, list: newList })
  await wait()
  // The missions are named from the reader's side: Ana's own mission C is "for them" on Bo's
  // phone, and D is "for you".
  expect(bo.now.incomingRequest?.lines).toEqual([
    'Their army is now New (Orks).',
    'Primary missions become D for you, C for them.',
    'The Twist is removed.',
  ])
  bo.now.answerRequest(true)
  await wait()
  expect(bo.session).toMatchObject({
    primaryMission: 'D',
    opponentPrimaryMission: 'C',
    opponentArmy: { listId: 'new', detachments: ['War Horde'] },
    deadCpUnits: { opponent: ['Nobz'] },
  })
  expect(bo.session.twist).toBeUndefined()
  expectAgreement(ana, bo)
})

test('once the first turn has moved on, a setup change no longer swaps who begins, but the rest of it applies on both phones', async () => {
  const { channels, ana, bo } = await table()
  // Bo's phone misses that Ana has left the first phase, so it still offers to change who begins.
  channels.weather = () => []
  ana.now.advancePhase()
  await wait()
  channels.weather = RELIABLE_DELIVERY
  bo.now.changeSetup({ ...otherBegins, list: lists.bo, firstTurn: 'me' })
  await wait()
  // `newFirstTurn` gives undefined here, because the turn order can no longer be edited on Ana's
  // phone. `verdictOn` then leaves `firstTurn` out of the approval, which tells Bo's phone to
  // apply just the rest.
  ana.now.answerRequest(true)
  await wait()
  for (const { session } of [ana, bo])
    expect(session).toMatchObject({ pointsLimit: 1000, terrainLayout: 'C' })
  expect([ana.session.firstTurn, bo.session.firstTurn]).toEqual(['me', 'opponent'])
  expect(bo.notices).toEqual([expect.stringMatching(/^Turn order not changed: .* had already moved on/)])
})

test.each<[string, (phones: { ana: Phone; bo: Phone }) => Promise<void>, RegExp | undefined]>([
  ['the other phone’s next message shows it', async () => {}, undefined],
  ['the app was restarted', ({ bo }) => bo.restart(), /^Setup change applied/],
])(
  'an approved change of the first turn applies even if the approval got lost: %s',
  async (_, before, notice) => {
    const { channels, ana, bo } = await table()
    bo.now.changeSetup({ patch: {}, list: lists.bo, firstTurn: 'me' })
    await wait()
    await before({ ana, bo })
    channels.weather = () => []
    // Ana's phone applies the change, but the approval is lost. Her next message shows the new
    // first turn, and Bo's phone must take that as the answer.
    ana.now.answerRequest(true)
    await wait()
    channels.weather = RELIABLE_DELIVERY
    ana.now.scorePrimary(3)
    await wait()
    expect([place(ana.session), place(bo.session)]).toEqual(['1 opponent command', '1 me command'])
    expect(bo.notices).toEqual(notice ? [expect.stringMatching(notice)] : [])
  },
)

test('conceding ends the link, and undo doesn’t restore it', async () => {
  const { ana, bo } = await table()
  bo.now.scorePrimary(4)
  await wait()
  ana.now.scorePrimary(7)
  ana.now.endBattle({ conceded: 'me' })
  await wait()
  expect(bo.notices).toEqual([expect.stringMatching(/^Opponent conceded: ana conceded/)])
  expect(bo.session).toMatchObject({ conceded: 'opponent', linkRoomCode: 'R', opponent: { primary: 7 } })
  // The concession came from the other phone, so there is nothing here for Bo to undo. An undo
  // that went back to the state before it would bring the closed link back.
  expect([bo.now.linked, bo.now.canUndo, bo.now.undoLast()]).toEqual([false, false, false])
  bo.now.scorePrimary(9)
  await wait()
  // Bo's own later change can be undone: 9 goes back to 4. The undo stops there and leaves the
  // link closed.
  expect([bo.now.undoLast(), bo.now.linked, bo.session.me.primary]).toEqual([true, false, 4])
})

// ---- The end ----

test.each<[string, (phone: Phone) => unknown, RegExp]>([
  ['has ended the battle', ({ now }) => now.endBattle(), /^Battle ended/],
  ['has conceded', ({ now }) => now.endBattle({ conceded: 'me' }), /^Opponent conceded/],
  ['has abandoned the battle', ({ now }) => now.abandonBattle(), /^Battle ended/],
  ['goes on alone', ({ now }) => now.goSolo(), /^Link closed/],
])('a phone that was away learns on its return that the other one %s', async (_, leave, notice) => {
  const { ana, bo } = await table()
  bo.online(false)
  ana.now.scorePrimary(7)
  leave(ana)
  await wait(90_000)
  // Ana's app is restarted before Bo is back, so the news that she has left must come from what
  // her phone saved, not from memory.
  await ana.restart()
  // Silence alone doesn't end a link: after 90 seconds offline Bo's phone still counts as linked
  // and has shown no notice.
  expect([bo.notices, bo.now.linked]).toEqual([[], true])
  bo.online(true)
  await wait(20_000)
  expect([bo.notices, bo.now.linked]).toEqual([[expect.stringMatching(notice)], false])
  expect(bo.session.opponent.primary).toBe(7)
})

test('if the message that a battle has ended is lost, it is sent again', async () => {
  const { channels, ana, bo } = await table()
  channels.weather = () => []
  ana.now.endBattle()
  await wait(100)
  channels.weather = RELIABLE_DELIVERY
  await wait(20_000)
  expect(bo.notices).toEqual([expect.stringMatching(/^Battle ended/)])
})

test('a second window of the device doesn’t take the first one’s messages for the opponent’s', async () => {
  const { channels, ana, bo } = await table()
  const window = await createPhone(channels, [lists.ana], wait)
  ends.push(() => window.stop())
  window.store.startSession(ana.session)
  bo.online(false)
  await wait(90_000)
  // The window still hears Ana's first window while Bo is away. If it took those messages for
  // Bo's, it would count as connected here.
  expect(window.now.connected).toBe(false)
  // Lose all messages except `end`, which tells the other phones that the battle is over.
  channels.weather = () => (channels.sent.at(-1)?.event === 'end' ? [1] : [])
  ana.now.endBattle({ conceded: 'me' })
  await wait(20_000)
  channels.weather = RELIABLE_DELIVERY
  // The message names a player who conceded. Read as the opponent's, it would end the battle in
  // this window with the wrong loser.
  expect([window.notices, window.now.linked, window.session.conceded]).toEqual([[], true, undefined])
  bo.online(true)
  await wait(20_000)
  expect([bo.session.conceded, window.notices]).toEqual(['opponent', []])
})

test('a question that a player asks in one window doesn’t appear in their newly opened second window as the opponent’s', async () => {
  const { channels, ana } = await table()
  // Lose all messages except requests.
  channels.weather = () => (channels.sent.at(-1)?.event === 'request' ? [1] : [])
  const window = await createPhone(channels, [lists.ana], wait)
  ends.push(() => window.stop())
  window.store.startSession(ana.session)
  await wait()
  ana.now.advancePhase()
  await wait()
  ana.now.goToPhase('command')
  await wait()
  // Makes sure that the question was really asked, since the next check would also hold if nothing
  // had been sent.
  expect(ana.now.outgoingRequest).toBeDefined()
  expect(window.now.incomingRequest).toBeUndefined()
})

test('a battle stays open in one window if another window of the device switches to a different list', async () => {
  const { channels, ana } = await table()
  const window = await createPhone(channels, [lists.ana], wait)
  ends.push(() => window.stop())
  window.store.startSession(ana.session)
  await wait()
  ana.now.scorePrimary(5)
  // The session changes in Ana's first window alone. The other window must keep its own battle
  // with the old list.
  ana.store.updateSession({ rosterId: newList.id })
  await wait()
  expect(window.session?.rosterId).toBe('ana')
})

test('only the window in front follows the other phone; a window behind it does once it is in front or the only one left', async () => {
  const { channels, ana, bo } = await table()
  const { session } = ana
  ana.stop()
  const [front, behind] = [
    await windows[0](channels, [lists.ana], wait),
    await windows[1](channels, [lists.ana], wait),
  ] as const
  // Send this window to the background before the battle starts in it, so that there is one clear
  // window in front from the first message on.
  behind.turn('background')
  for (const window of [front, behind]) {
    ends.push(() => window.stop())
    window.store.startSession(session)
  }
  await wait()
  const seen = () => [front, behind].map((window) => window.session.opponent.primary)
  bo.now.scorePrimary(5)
  await wait()
  // The window behind stays at 0, although both windows share the channel. It catches up below as
  // soon as it comes to the front.
  expect(seen()).toEqual([5, 0])
  front.turn('background')
  behind.turn('active')
  await wait()
  expect(seen()).toEqual([5, 5])

  behind.turn('background')
  front.stop()
  // The remaining window is in the background, but no other one is left. The wait gives it time to
  // notice that and take over, so it hears of the end below.
  await wait(60_000)
  bo.now.endBattle()
  await wait()
  expect(behind.notices).toEqual([expect.stringMatching(/^Battle ended/)])
})

test('an answer sent while the app was in the background arrives once it is back', async () => {
  const { channels, ana, bo } = await table()
  // Listeners are never removed in the mock above. The restart below adds Ana's new ones after
  // this mark, so `slice(others)` wakes her app and not Bo's or one from an earlier test.
  const others = activity.listeners.length
  await ana.restart()
  ana.now.advancePhase()
  ana.now.goToPhase('command')
  await wait()
  channels.weather = () => []
  bo.now.answerRequest(true)
  await wait()
  channels.weather = RELIABLE_DELIVERY
  // Coming back to the front must make the app ask for what it missed. The short wait after this
  // leaves no time for a slower regular retry.
  for (const listener of activity.listeners.slice(others)) listener('active')
  await wait()
  expect([ana.now.outgoingRequest, place(ana.session)]).toEqual([undefined, '1 me command'])
})

const recordOf = (phone: Phone) => phone.store.data.getState().battles[0]!
/**
 * The result and scores from the point of view of the record's owner, so for the same battle Bo's
 * record has the scores swapped and the opposite result.
 */
const outcome = ({ result, myScore, opponentScore }: BattleRecord) => [result, myScore, opponentScore]

const LAST = {
  myBattleReady: true,
  round: 5,
  phase: 'end',
  primaryMission: 'Unstoppable Force',
  opponentPrimaryMission: 'Unstoppable Force',
} as const

test.each([
  ['both apps stay open', async () => {}],
  ['the first app is restarted', (first: Phone) => first.restart()],
  ['their clocks are set back', async () => vi.setSystemTime(Date.now() - 2 * 3_600_000)],
  ['their clocks are set forward', async () => vi.setSystemTime(Date.now() + 2 * 3_600_000)],
])(
  'the phone that ends the battle first still gets the points that the other player scores after that: %s',
  async (_, meanwhile) => {
    const { channels, ana, bo } = await table(LAST)
    ana.now.scorePrimary(5)
    await wait()
    ana.now.endBattle({ complete: true })
    // Both players have 10 points before primary points count, so Ana's 5 make it 15 to 10. This
    // result is provisional, because Bo is still playing.
    expect(outcome(recordOf(ana))).toEqual(['win', 15, 10])
    await wait()
    // In the cases with a changed clock, the phones jump by two hours between the two endings.
    // They must still see both records as the same battle.
    await meanwhile(ana)
    bo.now.scorePrimary(9, 5, 'me')
    bo.now.endBattle({ complete: true })
    await wait(5000)
    // Bo's 9 points make 19, which turns Ana's win, already in the log, into a loss.
    expect([outcome(recordOf(ana)), outcome(recordOf(bo))]).toEqual([
      ['loss', 15, 19],
      ['win', 19, 15],
    ])
    expect(recordOf(ana)).toMatchObject({
      primaryByRound: { me: [0, 0, 0, 0, 5], opponent: [0, 0, 0, 0, 9] },
    })
    // Both records are complete and no longer change.
    const said = ana.store.data.getState().battles
    await wait(90_000)
    // `toBe` compares the array itself, so this fails even if the store writes the same values
    // again.
    expect(ana.store.data.getState().battles).toBe(said)

    bo.store.reopenBattle(recordOf(bo).id)
    // Replaces the 9 points of round 5 with 4, so Bo now has 14 and Ana's 15 win again.
    bo.now.scorePrimary(4, 5, 'me')
    // Lose the final scores, which must then be sent again.
    channels.weather = () => []
    bo.now.endBattle({ complete: true })
    await wait(5000)
    channels.weather = RELIABLE_DELIVERY
    await wait(20_000)
    expect([outcome(recordOf(ana)), outcome(recordOf(bo))]).toEqual([
      ['win', 15, 14],
      ['loss', 14, 15],
    ])
  },
)

test('the phone that ends the battle first still gets the other player’s points, even if it had never heard from their phone', async () => {
  const { ana, bo } = await table(LAST)
  bo.online(false)
  // Ana's phone gets a freshly opened battle in place of the linked one, so its session holds
  // nothing that came from Bo's phone.
  ana.store.startSession(openBattle(ana.session, lists.ana))
  await wait(60_000)
  ana.now.endBattle()
  bo.online(true)
  await wait(20_000)
  bo.now.scorePrimary(9, 5, 'me')
  bo.now.endBattle()
  await wait(5000)
  expect(outcome(recordOf(ana))).toEqual(['loss', 10, 19])
})

test('the next battle in the same room changes nothing in the record of the last one', async () => {
  const { ana, bo } = await table()
  // Keep the sessions from before the end, because the next battle is built from them below.
  const begun = [ana, bo].map((phone) => [phone, phone.session] as const)
  ana.now.endBattle()
  await wait(5000)
  bo.now.endBattle()
  await wait(5000)
  const last = outcome(recordOf(ana))
  // The next battle has the same room, players and lists. It differs in its start time and its
  // empty log, and the phones have to tell it from the last one by those.
  for (const [phone, session] of begun)
    phone.store.startSession({ ...session, startedAt: '2026-03-01T11:00:00.000Z', cpLog: [] })
  await wait(5000)
  bo.now.scorePrimary(9, 1, 'me')
  bo.now.endBattle()
  await wait(60_000)
  expect(outcome(recordOf(ana))).toEqual(last)
})

test('once this player has ended the battle, rounds that the opponent goes on to play don’t count, and scores corrected in the log are kept', async () => {
  for (const isCorrected of [true, false]) {
    const { ana, bo } = await table({ ...LAST, round: 3 })
    ana.now.endBattle()
    const { id } = recordOf(ana)
    if (isCorrected) ana.store.updateBattle(id, { opponentScore: 12, result: 'loss' })
    await wait()
    // Round 3 was the last one that Ana's phone saw, so these 4 points count: 10 and 4 make 14.
    // The 10 points of round 4 must be left out of her record.
    bo.now.scorePrimary(4, 3, 'me')
    bo.now.scorePrimary(10, 4, 'me')
    bo.store.updateSession({ maxRound: 4, round: 4 })
    bo.now.endBattle()
    await wait(5000)
    const last = ['loss', 10, isCorrected ? 12 : 14]
    expect(outcome(recordOf(ana))).toEqual(last)
    // An organizer's ruling sets both scores. Each phone gets it from the event, not from the other phone.
    bo.store.updateBattle(recordOf(bo).id, { myScore: 10, opponentScore: 24, result: 'loss' })
    await wait(5000)
    expect(outcome(recordOf(ana))).toEqual(last)
  }
})

test('an opponent who draws real cards is dealt none once the link has ended', async () => {
  const { ana, bo } = await table()
  // Bo draws real cards, and Ana's phone learns of it before the link ends.
  bo.store.updateSession({ manualDraws: true, secondaries: [], secondaryEvents: [] })
  await wait()
  bo.now.goSolo()
  await wait()
  // Alone, Ana's phone also keeps track of the opponent and could deal cards for Bo's new turn.
  // The setting that it received while linked must prevent that.
  ana.now.endTurn()
  expect([ana.session.activeTurn, ana.session.oppSecondaries]).toEqual(['opponent', []])
})

test('on their return, an opponent who was away is asked about the setup changes made in the meantime', async () => {
  const { ana, bo } = await table({ opponentDisposition: 'Take and Hold' })
  ana.now.changeSetup({ patch: { pointsLimit: 3000 }, list: lists.ana })
  await wait()
  bo.online(false)
  await wait(50_000)
  // Withdraw the first question before its answer arrives.
  ana.now.clearOutgoing()
  bo.now.answerRequest(true)
  // With Bo away and no question open, these changes apply on Ana's phone at once. They are
  // collected in `unsentSetup`, which must survive the restart below.
  ana.now.changeSetup({ patch: { pointsLimit: 1000 }, list: lists.ana })
  ana.now.changeSetup({ patch: { myDisposition: undefined, primaryMission: undefined }, list: lists.ana })
  await ana.restart()
  bo.online(true)
  await wait(20_000)
  // The request hasn't been answered yet, so this change is added to it.
  ana.now.changeSetup({ patch: { pointsLimit: 1500 }, list: lists.ana })
  await wait()
  // The collected changes are listed in the order in which they were made, and a later size
  // doesn't replace the earlier line. On approval the last one counts, so the game has 1500
  // points.
  expect(bo.now.incomingRequest?.lines).toEqual([
    'The game size becomes 1000 pts.',
    'Their Force Disposition is now unset.',
    'Primary missions become n/a for you, n/a for them.',
    'The game size becomes 1500 pts.',
  ])
  bo.now.answerRequest(true)
  await wait()
  expect([bo.session.pointsLimit, bo.session.opponentDisposition]).toEqual([1500, undefined])
  expect(ana.session.unsentSetup).toBeUndefined()
})

test('unreadable data from another phone isn’t kept', async () => {
  const { channels, ana, bo } = await table()
  // With Ana offline, everything that Bo's phone receives comes from the messages below.
  ana.online(false)
  const state = { round: 1, activeTurn: 'me', phase: 'command', me: {}, _from: 'stranger' }
  const row = { side: 'me', delta: 1, reason: 'r', kind: 'manual', round: 1 }
  const many = Array.from({ length: 100_000 }, (_, at) => ({ ...row, id: `row${at}` }))
  // These messages have the right outer shape but wrong contents: a log entry without fields, a
  // card whose name is a number, a destroyed unit that isn't an object.
  channels.shout('state', { ...state, log: [{}], secondaryEvents: [{ name: 5 }], destroyed: [1] })
  channels.shout('state', null)
  channels.shout('request', { id: 'r', kind: 'setup', title: 't', setup: { mine: { army: { units: 5 } } } })
  await wait()
  bo.now.answerRequest(true)
  await wait()
  // The restart reads the battle back from storage, so unreadable data that had been saved would
  // show up here.
  await bo.restart()
  const theirs = () => bo.session.cpLog.filter(({ side }) => side === 'opponent')
  // The approved request is logged, although none of its changes could be read.
  expect([theirs().map(({ reason }) => reason), bo.session.deadCpUnits?.opponent]).toEqual([['t'], []])
  expect(bo.session.opponentArmy?.units).toHaveLength(2)
  const lost = Object.fromEntries(many.map(({ id }) => [`${id}||`, 1]))
  channels.shout('state', { ...state, log: many, lost })
  await wait()
  // Of 100,000 entries the last 1000 are kept, from row99000 to row99999, so the newest part of
  // the log survives. The units that lost models are limited to 1000 as well.
  expect([theirs().length, theirs().at(-1)?.id]).toEqual([1000, 'row99999'])
  expect(Object.keys(bo.session.modelsLost?.opponent ?? {})).toHaveLength(1000)
})

test('the unit picked for a card is the same on both phones, even if the list was edited before', async () => {
  const { ana, bo } = await table()
  // Gives the name of the unit that Bo's phone shows for Ana's card. The choice is a position in
  // the unit list, so it means something else if the two phones have different lists.
  const beacon = () => {
    const card = bo.session.secondaryEvents.findLast(({ name }) => name === 'Beacon')
    const [place = -1] = parseUnitChoice(bo.now.pickToday('opponent', 'Beacon', card?.choice))
    return bo.now.choiceUnits.opponent[place]?.name
  }
  const [boyz, nobz] = lists.ana.units as [RosterUnit, RosterUnit]
  const edited = (list: Roster, units: RosterUnit[]) => ({
    ...list,
    units,
    updatedAt: new Date().toISOString(),
  })
  // After the edit the Nobz are first. In the unedited list position 0 is the Boyz, so Bo's phone
  // needs the new order to read the choice `[0]` correctly.
  ana.setLists([edited(lists.ana, [nobz, { ...boyz, uid: 'more' }, boyz]), newList])
  ana.now.setSecondaryChoice('Beacon', '[0]')
  await wait()
  expect(beacon()).toBe('Nobz')

  ana.now.changeSetup({ patch: { rosterId: newList.id }, list: newList })
  await wait()
  bo.now.answerRequest(true)
  await wait()
  // The same check for a list that was agreed on during the battle: the added unit moves the Nobz
  // from position 0 to position 1.
  ana.setLists([edited(newList, [{ ...boyz, uid: 'late' }, ...newList.units])])
  ana.now.setSecondaryChoice('Beacon', '[1]')
  await wait()
  expect(beacon()).toBe('Nobz')
})

test('an edit to the list during the battle reaches the other phone, and leaves the rest of the setup as it is', async () => {
  const { ana, bo } = await table()
  const detachments = ['Awakened Dynasty']
  // The detachments are changed in Ana's session, not in Bo's list. Bo's edit must bring the new
  // name without putting the detachments of the list back.
  ana.store.updateSession(({ opponentArmy }) => ({ opponentArmy: { ...opponentArmy!, detachments } }))
  bo.setLists([{ ...lists.bo, name: 'Edited', updatedAt: new Date().toISOString() }])
  await wait()
  expect(ana.session.opponentArmy).toMatchObject({ name: 'Edited', detachments })
})

/**
 * Asks the opponent for approval while they are connected. If they are away, the list changes on
 * this phone at once, and the question follows on their return.
 */
const asksForNew = (phone: Phone) =>
  phone.now.changeSetup({ patch: { rosterId: newList.id, rosterName: newList.name }, list: newList })
/**
 * Leaves the first list as it is and edits the second one, whether or not it is being played. The
 * later `updatedAt` marks the edit as newer.
 */
const editNew = (phone: Phone) =>
  phone.setLists([lists.ana, { ...newList, name: 'New, edited', updatedAt: new Date().toISOString() }])

test.each<[string, string, (ana: Phone, bo: Phone) => unknown]>([
  [
    'a request for another list is withdrawn, but approved nevertheless',
    newList.name,
    async (ana, bo) => {
      asksForNew(ana)
      await wait()
      ana.now.clearOutgoing()
      // The approval crosses the withdrawal. Unlike a withdrawn change of phase, which leaves both
      // phones where they were, both phones end up with the new list here.
      bo.now.answerRequest(true)
    },
  ],
  [
    'another list is edited while the request for it is still open',
    'New, edited',
    async (ana, bo) => {
      asksForNew(ana)
      await wait()
      // The edit comes after the question but before the answer, so the approval must bring the
      // edited list and not the one that was sent with the question.
      editNew(ana)
      await wait()
      bo.now.answerRequest(true)
    },
  ],
  [
    'another list is picked and edited while the opponent’s phone is offline',
    'New, edited',
    async (ana, bo) => {
      bo.online(false)
      await wait(50_000)
      asksForNew(ana)
      editNew(ana)
      bo.online(true)
      await wait(20_000)
      bo.now.answerRequest(true)
    },
  ],
  [
    'another list is picked and dropped while the opponent’s phone is offline, and the opponent declines',
    'Edited',
    async (ana, bo) => {
      bo.online(false)
      await wait(50_000)
      asksForNew(ana)
      // Ana is back on her first list before Bo returns. Declining then takes nothing away, and a
      // later edit of that list must still reach Bo's phone.
      ana.now.changeSetup({ patch: { rosterId: 'ana', rosterName: 'Ana' }, list: lists.ana })
      bo.online(true)
      await wait(20_000)
      bo.now.answerRequest(false)
      ana.setLists([{ ...lists.ana, name: 'Edited', updatedAt: new Date().toISOString() }])
    },
  ],
])('both phones have the list that is being played if %s', async (_, name, play) => {
  const { ana, bo } = await table()
  await play(ana, bo)
  await wait()
  expect([ana.now.ownList?.name, bo.session.opponentArmy?.name]).toEqual([name, name])
})

test.each([
  ['their own old list', 'bo', ['New', 'Mate']],
  ['no list if the players have no names', undefined, ['Mate', 'L']],
])(
  'in doubles, if the opponent whose phone tracks the battle picks another list, the new list replaces %s',
  async (_, name, armies) => {
    const { ana, bo } = await table({
      doubles: true,
      myName: name,
      opponentName: undefined,
      opponentArmy: { ...rosterToShared(lists.ana), listId: 'mate', name: 'Mate' },
      opponentPartnerName: name,
      opponentPartnerArmy: rosterToShared(lists.bo),
    })
    // Changes the list directly in Bo's session, without a question to Ana. Her phone must work
    // out from the names which of the two stored armies is Bo's.
    bo.store.updateSession({ rosterId: newList.id, rosterName: newList.name })
    await wait()
    const { opponentArmy, opponentPartnerArmy } = ana.session
    // With the name "bo", the second army is recognised as Bo's, so the new list replaces it and
    // comes first. Without names nothing shows whose army is whose, and both stay as they were.
    expect([opponentArmy?.name, opponentPartnerArmy?.name]).toEqual(armies)
  },
)

test.each([
  ['is called by the name of the new list', lists.ana.name, newList.name],
  ['keeps the name that the opponent typed', 'Typed', 'Typed'],
])('a player without a name who picks another list %s', async (_, before, after) => {
  const { ana, bo } = await table({ myName: undefined, rosterName: lists.ana.name, opponentName: before })
  // The list is first renamed and then replaced. A name that came from the list has to follow,
  // while a typed one must survive both steps.
  ana.setLists([{ ...lists.ana, name: 'Renamed', updatedAt: new Date().toISOString() }, newList])
  await wait()
  asksForNew(ana)
  await wait()
  bo.now.answerRequest(true)
  await wait()
  expect(bo.session.opponentName).toBe(after)
})

test('a list picked while the opponent was away reaches their phone only if they agree', async () => {
  const { ana, bo } = await table()
  bo.online(false)
  await wait(50_000)
  asksForNew(ana)
  bo.online(true)
  await wait(20_000)
  // Ana already plays the new list, but Bo's phone must keep the old one until Bo has agreed.
  expect(bo.session.opponentArmy?.name).toBe(lists.ana.name)
  bo.now.answerRequest(false)
  await wait()
  editNew(ana)
  await wait(10_000)
  // After Bo has declined, the phones show different lists on purpose. Edits to Ana's new list
  // must not get around that answer.
  expect([ana.now.ownList?.name, bo.session.opponentArmy?.name]).toEqual(['New, edited', lists.ana.name])
})

test.each<[string, Partial<BattleSession>]>([
  [
    'even in doubles, if another list was stored for that opponent',
    { doubles: true, opponentArmy: rosterToShared(newList) },
  ],
  ['even if their app restarts and hasn’t read it yet', {}],
])('the opponent’s list isn’t requested again once it has arrived, %s', async (_, fields) => {
  const { channels, ana, bo } = await table(fields)
  const units = [...lists.bo.units, { ...lists.bo.units[0]!, uid: 'more' }]
  const edited = { ...lists.bo, units, updatedAt: new Date().toISOString() }
  bo.setLists([edited])
  await wait()
  await bo.store.saved()
  bo.stop()
  // The same device opens the app without lists, as if they hadn't been loaded yet. Until they
  // arrive below, the phone can't send its list, and Ana's phone must not keep asking for it.
  const again = await createPhone(channels, [], wait, bo.device)
  ends.push(again.stop)
  await wait()
  again.setLists([edited])
  await wait(10_000)
  const said = channels.sent.length
  await wait(10_000)
  // Once things have settled, 10 seconds may bring nothing but `here` messages. A list requested
  // over and over would show up as further traffic.
  expect(channels.sent.slice(said).filter(({ event }) => event !== 'here')).toEqual([])
  expect(ana.session.opponentArmy).toMatchObject({ listId: 'bo', units: units.map(({ uid }) => ({ uid })) })
})

test('a choice made for the opponent’s card is deleted together with the card', async () => {
  const { ana, bo } = await table()
  ana.now.endTurn()
  await wait()
  const [card = ''] = bo.session.secondaries ?? []
  const choice = () => bo.session.secondaryEvents.findLast(({ name }) => name === card)?.choice
  ana.now.setSecondaryChoice(card, 'obj-1', 'opponent')
  await wait()
  expect(choice()).toBe('obj-1')
  bo.now.swapSecondary(card)
  await wait()
  // The same card is drawn again under a new id. A choice remembered just by the name of the card
  // would come back with it.
  bo.store.updateSession(({ secondaryEvents }) => ({
    secondaryEvents: [...secondaryEvents, { id: 'again', side: 'me', name: card, roundDrawn: 2 }],
  }))
  await wait()
  ana.now.adjustCp('me', 1)
  await wait()
  expect([ana.session.peerChoices, choice()]).toEqual([undefined, undefined])
})

test.each(['even if this phone tracks by hand', 'even if this phone is offline at that moment'])(
  'a corrected answer stays corrected, %s',
  async (when) => {
    const { ana, bo } = await table()
    ana.now.endTurn()
    await wait()
    const [card = ''] = bo.session.secondaries ?? []
    ana.now.setSecondaryChoice(card, 'obj-1', 'opponent')
    ana.now.setTracking('manual')
    await wait()
    const choice = () => bo.session.secondaryEvents.find(({ name }) => name === card)?.choice
    expect(choice()).toBe('obj-1')
    if (when.includes('offline')) ana.online(false)
    bo.now.setSecondaryChoice(card, 'obj-2', 'me')
    // Makes Ana's phone send its state once more. It may still hold her old choice at that point,
    // which must not overwrite Bo's correction.
    ana.now.adjustCp('me', 1)
    await wait()
    expect(choice()).toBe('obj-2')
    ana.now.setTracking('automatic')
    await wait()
    ana.online(true)
    await wait(20_000)
    expect(choice()).toBe('obj-2')
    // The correction doesn't lock the card: a choice that Ana makes after she has received it
    // counts again.
    ana.now.setSecondaryChoice(card, 'obj-1', 'opponent')
    await wait()
    expect(choice()).toBe('obj-1')
  },
)

test.each([
  ['before the correction has arrived', 0],
  ['right after it, with a message lost', 1],
])(
  'if a player corrects what the opponent chose for one of the player’s cards, the opponent can make the same choice again, %s',
  async (_, after) => {
    const { channels, ana, bo } = await table()
    ana.now.endTurn()
    await wait()
    const [card = ''] = bo.session.secondaries ?? []
    ana.now.setSecondaryChoice(card, 'obj-1', 'opponent')
    await wait()
    bo.now.setSecondaryChoice(card, 'obj-2', 'me')
    // Lets Bo's phone send the correction without moving the clock, so it is still on its way to
    // Ana's phone.
    await wait(0)
    // Lose what Ana's phone sends when it receives Bo's correction.
    channels.weather = () => []
    await wait(after)
    channels.weather = RELIABLE_DELIVERY
    // This is the same value as Ana's first choice. It must count as a new decision made after the
    // correction, not as a repeat of the old message.
    ana.now.setSecondaryChoice(card, 'obj-1', 'opponent')
    await wait()
    expect(bo.session.secondaryEvents.find(({ name }) => name === card)?.choice).toBe('obj-1')
    expectAgreement(ana, bo)
  },
)

test('in doubles, a Stratagem that a teammate uses from another phone is paid for only once, and only by their own team', async () => {
  const { channels, ana, bo } = await table()
  ana.store.updateSession({ doubles: true, myRoomTeam: 'host' })
  await wait()
  const ask = { id: 'a', kind: 'stratagem', name: 'Grenade', cost: 1, by: 'Cy', _from: 'cy' }
  // The first message comes from the other team and must be ignored. The second one counts, and
  // the third one has the same sender and id, so it must not be paid for again.
  for (const _team of ['away', 'host', 'host']) channels.shout('act', { ...ask, _team })
  await wait()
  const spent = (phone: Phone) => phone.session.cpLog.filter(({ by }) => by === 'Cy').map(({ side }) => side)
  expect([spent(ana), spent(bo)]).toEqual([['me'], ['opponent']])
  // A reopened page is a new client, whose action ids start again.
  ana.now.adjustCp('me', 1)
  ana.now.advancePhase()
  // The id is the same as before, but the sender is new, so this is a second use. Comparing ids
  // alone would drop it.
  channels.shout('act', { ...ask, _team: 'host', _from: 'cy-again' })
  await wait()
  expect(spent(bo)).toEqual(['opponent', 'opponent'])
})
