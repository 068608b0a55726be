/*
 * Checks how phones at one table link their battle setups, agree on a single game and follow it
 * afterwards, in 1v1 and in doubles. The tests sit simulated phones on shared channels, call what
 * a player would trigger, let faked time pass with `wait`, and then read each phone's room,
 * choices, beginning and session. Calls made between two waits run before the other phones can
 * react, which is how simultaneous actions are staged. `channels.weather` decides the fate of a
 * message when it is sent: an empty array loses it, a number delays it by that many milliseconds.
 * Phones, rooms and watchers put their stop function into `ends`, which is emptied after each
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Side } from '@/battle/sides'
import { getSyncLog } from '@/battle/syncLog'
import { createChannels, RELIABLE_DELIVERY } from '@/battle/testing/channels'
import { storage } from '@/platform/testing/storage'
import { Factions } from '@/theme/factionThemes'
import { TWISTS } from '@/w40k/data/twists'
import type { Roster } from '@/w40k/lists/records'
import { liveSnapshot } from '../link/snapshot'
import type { BattleSession } from '../records'
import { armyFromShared, buildForce } from '../rules/forces'
import { pushCp, STRATAGEM_PREFIX } from '../rules/ledger'
import { finalScores } from '../rules/results'
import { setupCorrectionOf } from '../setup/correction'
import { armyFromManualEntry } from '../setup/manualArmyEntry'
import { endWatchedBattle, getSetupDraft, loadSetupDraft } from '../store/setupDraft'
import { army, battle, myList } from '../testing'
import { battlefieldNotes } from './battlefieldNotes'
import { createBattleRoom } from './battleRoom'
import { createBattleWatcher } from './battleWatcher'
import { needBeforeConfirming, SEEN_FRESH_MS } from './proposals'
import {
  armyListWithId,
  createFourPhones,
  createSetupPhone,
  createTwoPhones,
  type SetupPhone,
} from './testing'
import { proposalWarnings } from './warnings'
import {
  playedArmy,
  positionOfWatchedBattle,
  stratagemsAndAbilities,
  teamActionMessage,
  type WatchedBattle,
  withEditedArmy,
  withReceivedState,
} from './watching'

// Importing the modules under test would otherwise load the real backend client. The empty object
// is enough because the phones here talk through the channels of the testing helpers.
vi.mock('@/backend/client', () => ({ backend: {} }))
/** Listeners of the device's windows, in the order in which the windows opened. */
const heard = vi.hoisted(() => ({
  windows: [] as ((message: unknown) => void)[],
  activity: [] as ((activity: string) => void)[],
  told: undefined as unknown,
}))
/**
 * Has to be hoisted like `heard`, because Vitest moves the vi.mock calls above the imports and
 * their factories use both. The unsubscribe function it hands back does nothing, so listeners pile
 * up over the whole file. A test that wants the listeners of one window must therefore note the
 * array's length beforehand and slice from there.
 */
const hearing = vi.hoisted(() => (listeners: unknown[]) => (listener: unknown) => {
  listeners.push(listener)
  return () => {}
})
vi.mock('@/platform/windows', () => ({
  onOtherWindow: hearing(heard.windows),
  // Keeps only the latest message and delivers it to nobody. A test has to pass `heard.told` to a
  // window's listeners itself, and so decides when, and whether, the other window hears of it.
  tellOtherWindows: (message: unknown) => Object.assign(heard, { told: message }),
}))
vi.mock('@/platform/appState', () => ({
  onAppActivity: hearing(heard.activity),
  // Every window counts as being in front when it opens. Coming back to the front is simulated by
  // calling the listeners in `heard.activity` with 'active'.
  appActivity: () => 'active',
}))

type Phone = Awaited<ReturnType<typeof createSetupPhone>>['phone']

/**
 * Stop functions of whatever the running test has started. They are called in the order in which
 * they were added.
 */
const ends: (() => void)[] = []
// The clock must be faked before a phone is created, or the phone's first timers would run in real
// time, out of reach of `wait`.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  // splice(0) empties the shared array while handing its content to the loop, so the next test
  // doesn't stop these phones a second time. This runs before the real timers return, so that
  // stopping still deals with the faked timers the phones have set.
  for (const end of ends.splice(0)) end()
  vi.useRealTimers()
  vi.restoreAllMocks()
})
/**
 * The async variant lets promise callbacks run between timers. That matters because a message may
 * cause an answer that sets another timer within the same wait. No real time passes, so waiting a
 * minute costs next to nothing.
 */
const wait = (ms = 20) => vi.advanceTimersByTimeAsync(ms)

/**
 * Adds one phone that is not yet in a room. Passing undefined for `own` gives a player who has
 * picked no list, and an empty `name` a player without a name. Phones meet only if they are given
 * the same `channels`.
 */
async function sit(channels: ReturnType<typeof createChannels>, name: string, own: Roster | undefined) {
  const phone = await createSetupPhone(channels, own, wait, name)
  ends.push(() => phone.stop())
  return phone
}

/**
 * Returns two phones that are already linked, together with their channels and room code. Tests
 * that start here therefore test what happens after linking, and use `sit` instead if the linking
 * itself matters.
 */
async function pair(anas?: Roster) {
  const table = await createTwoPhones(wait, anas)
  ends.push(table.ana.stop, table.bo.stop)
  return table
}

/**
 * Matches by prefix because the event is 'army' in a 1v1 room and 'army4' in a doubles room.
 */
const armies = (channels: ReturnType<typeof createChannels>) =>
  channels.sent.filter(({ event }) => event.startsWith('army')).length

test('two phones get each other’s army in the first exchange, and store the room', async () => {
  const { channels, ana, bo, code } = await pair(armyListWithId('Ana', 'orks', { colour: 'necrons' }))
  expect([ana.room.phase, bo.room.phase]).toEqual(['connected', 'connected'])
  expect(ana.choices).toMatchObject({
    linkedCode: code,
    opponentName: 'Bo',
    opponentFactionId: 'adeptus-custodes',
  })
  expect(bo.choices).toMatchObject({ linkedCode: code, opponentArmy: { name: 'Ana’s list' } })
  // Ana's list is an Orks list with the colour 'necrons'. The accent must follow the chosen colour
  // and not the faction, and must survive the trip to Bo's phone.
  expect(bo.choices.opponentArmy?.accent).toBe(Factions.necrons?.accent)

  // Once linked, the phones send nothing more, even if a player types another name.
  const before = channels.sent.length
  ana.choose({ opponentName: 'Bo B' })
  // An army without an acknowledgement would be sent again every 3 s, about twenty times in this
  // minute. An unchanged count shows that both phones know their army has arrived, and that a name
  // typed locally is not broadcast.
  await wait(60_000)
  expect(channels.sent.length).toBe(before)
})

test('an opponent without a name is shown by the name typed on this phone, or else by their list’s name', async () => {
  const channels = createChannels()
  const ana = await sit(channels, 'Ana', armyListWithId('Ana'))
  const bo = await sit(channels, '', armyListWithId('Bo', 'adeptus-custodes'))
  ana.choose({ opponentName: 'Bo Miller' })
  bo.linked.room.join(ana.linked.room.create())
  await wait(5000)
  const seen = () => [ana.choices.opponentArmy?.name, ana.choices.opponentName]
  expect(seen()).toEqual(['Bo’s list', 'Bo Miller'])
  bo.setList(armyListWithId('Next', 'adeptus-custodes'))
  await wait(5000)
  expect(seen()).toEqual(['Next’s list', 'Bo Miller'])
  // A typed name that equals the name of the opponent's list counts as not typed. It therefore
  // follows the next list and becomes 'Last’s list', whereas 'Bo Miller' stayed when the list
  // changed from Bo's to Next's.
  ana.choose({ opponentName: 'Next’s list' })
  bo.setList(armyListWithId('Last', 'adeptus-custodes'))
  await wait(5000)
  expect(seen()).toEqual(['Last’s list', 'Last’s list'])
})

test('two players who have each opened a room are linked once one types the other’s code, and see where their tables differ', async () => {
  const channels = createChannels()
  const holds = { disposition: 'Take and Hold' }
  const ana = await sit(channels, 'Ana', armyListWithId('Ana', 'orks', holds))
  const bo = await sit(channels, 'Bo', armyListWithId('Bo', 'adeptus-custodes', holds))
  const code = ana.linked.room.create()
  // Bo now waits in a room of his own. Typing Ana's code has to take him out of it, so that both
  // phones end up with Ana's code rather than each holding its own.
  bo.linked.room.create()
  await wait(5000)
  bo.linked.room.join(code)
  await wait()
  expect([ana.room.phase, bo.room.phase, bo.choices.linkedCode]).toEqual(['connected', 'connected', code])
  expect([ana, bo].map(({ setup }) => battlefieldNotes(setup))).toEqual([[], []])

  const twist = TWISTS[0]!.name
  // Choices travel to a linked phone as they are made, without a proposal. Sides are relative to
  // the phone: Ana's defender 'me' reaches Bo as the opponent defending, hence "they defend" in
  // his third note.
  ana.choose({ terrainLayout: 'B', twist, defender: 'me' })
  await wait()
  const notes = battlefieldNotes(bo.setup)
  expect(notes.map(({ text }) => text)).toEqual([
    'The other device is set to Layout B, this one to Layout A. Set both to what you play.',
    `The other device is set to ${twist}, this one to No Twist. Set both to what you play.`,
    'Your opponent picked: they defend.',
  ])

  // Both phones now claim the defender for their own player. Neither can be right for both, so the
  // note changes from reporting Ana's pick to reporting the conflict, and it does so on both
  // phones.
  bo.choose({ defender: 'me' })
  await wait()
  for (const { setup } of [ana, bo])
    expect(battlefieldNotes(setup)[2]?.text).toMatch(/^You both picked yourselves/)
  ana.choose({ firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  // Warnings that belong to no row of the setup are dropped here by the empty array. The first
  // turn doesn't show up among the rows: Bo has not chosen one, so confirming overrides nothing of
  // his.
  const rows = proposalWarnings(bo.setup, bo.beginning.incoming!).flatMap(({ row }) => row ?? [])
  expect(rows).toEqual(['Twist', 'Terrain layout', 'Defender'])

  // A note may carry the choices that adopt the other phone's value. Spreading undefined gives an
  // empty object, so a note without such choices changes nothing. These notes date from before Bo
  // picked himself as defender, which is why the defender is set explicitly afterwards.
  for (const { take } of notes) bo.choose({ ...take?.choices })
  bo.choose({ defender: 'opponent' })
  await wait()
  expect([ana, bo].map(({ setup }) => battlefieldNotes(setup))).toEqual([[], []])
  expect(proposalWarnings(bo.setup, bo.beginning.incoming!)).toEqual([])
})

test('a player without a list waits until one is picked, and a newly picked list replaces the first', async () => {
  const channels = createChannels()
  const ana = await sit(channels, 'Ana', undefined)
  const bo = await sit(channels, 'Bo', armyListWithId('Bo', 'adeptus-custodes'))
  bo.linked.room.join(ana.linked.room.create())
  await wait()
  expect([ana.room.phase, bo.room.phase]).toEqual(['waiting', 'waiting'])
  ana.setList(armyListWithId('first'))
  await wait()
  expect([ana.room.phase, bo.room.phase]).toEqual(['connected', 'connected'])
  ana.setList(armyListWithId('second'))
  await wait()
  expect(bo.choices.opponentArmy?.name).toBe('second’s list')
  // Taking the list away must not break the link. The third list has to reach Bo over the same
  // room, without either player joining again.
  ana.setList(undefined)
  await wait()
  ana.setList(armyListWithId('third'))
  await wait()
  expect(bo.choices.opponentArmy?.name).toBe('third’s list')
  expect(ana.room.phase).toBe('connected')
})

test('an army that nobody acknowledges is sent every 3 s, and after a minute every 10 s', async () => {
  const channels = createChannels()
  const ana = await sit(channels, 'Ana', armyListWithId('Ana'))
  ana.linked.room.create()
  // Sends fall at 0, 3, 6 and so on up to 30 s, which makes 11. The extra 10 ms make sure that the
  // one due at 30 s is included.
  await wait(30_010)
  expect(armies(channels)).toBe(11)
  // Passes the one-minute mark, after which the interval grows. The count is taken only then, so
  // that the next 30 s contain nothing but the slower sends: 30 / 10 = 3.
  await wait(30_000)
  const minute = armies(channels)
  await wait(30_000)
  expect(armies(channels) - minute).toBe(3)
})

/** Choices in which everything is settled except who goes first. */
const ready = { defender: 'me', terrainLayout: 'B' } as const

test('once the other player confirms, both play the game exactly as it was proposed', async () => {
  const { channels, ana, bo, code } = await pair()
  ana.choose({ ...ready, pointsLimit: 1000, firstTurn: 'me' })
  // Both players claim the first turn, and Bo's size is still 2000. This gives the proposal two
  // differences to warn about; his undecided choices, such as the defender, produce no warning.
  bo.choose({ firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  const { incoming } = bo.beginning
  expect(incoming).toMatchObject({ pointsLimit: 1000, firstTurn: 'me', name: 'Ana' })
  expect(proposalWarnings(bo.setup, incoming!).map(({ text }) => text)).toEqual([
    'This device is set to 2000 pts: confirming plays 1000 pts.',
    'The first turn was set to you here: confirming gives it to Ana.',
  ])
  // Bo takes 20 s to read the proposal. While it is held, Ana's phone has to keep hearing that it
  // is being looked at, so `prepSeenAt` must still be younger than SEEN_FRESH_MS at the end. The
  // returned function ends the hold.
  const letGo = bo.linked.beginnings.holdIncoming()
  await wait(20_000)
  letGo()
  expect(Date.now() - ana.room.prepSeenAt).toBeLessThan(SEEN_FRESH_MS)

  // Ana withdraws her proposal and makes a different one, but Bo confirms before that arrives: both play what Bo has
  // read.
  ana.linked.beginnings.stopWaiting()
  ana.choose({ pointsLimit: 3000, defender: 'opponent' })
  // Losing messages only around this one call drops the second proposal and nothing else. No time
  // passes before Bo accepts, so what he confirms is still the first proposal.
  channels.weather = () => []
  ana.linked.beginnings.propose()
  channels.weather = RELIABLE_DELIVERY
  bo.linked.beginnings.accept()
  await wait(200)
  // Ana's own choices now say 3000 points and the opponent as defender, yet her session has to be
  // built from the proposal that Bo confirmed: 1000 points, with her as defender. Bo gets the same
  // game with the sides swapped.
  expect(ana.session).toMatchObject({ roomCode: code, pointsLimit: 1000, firstTurn: 'me', defender: 'me' })
  expect(bo.session).toMatchObject({
    roomCode: code,
    pointsLimit: 1000,
    terrainLayout: 'B',
    firstTurn: 'opponent',
    defender: 'opponent',
  })
  expect([ana.session?.secondaries?.length, ana.session?.oppDeck, bo.session?.deck?.length]).toEqual([
    2,
    undefined,
    18,
  ])
  // Checks for exactly one start, because the withdrawal and the second proposal are also on their
  // way and must not begin a second battle on either phone.
  expect([ana.begun, bo.begun]).toEqual([1, 1])
})

test.each([
  ['at the same moment', 0, false],
  ['one after the other', 20, false],
  ['at the same moment, and withdraw it at once', 0, true],
])(
  'if both players propose %s, only one proposal can be confirmed, and both play the same game',
  async (_, apart, isTakenBack) => {
    const { ana, bo } = await pair()
    ana.choose({ ...ready, pointsLimit: 1000, firstTurn: 'me' })
    bo.choose({ defender: 'opponent', firstTurn: 'opponent' })
    const phones = [ana, bo]
    for (const { linked } of phones) {
      linked.beginnings.propose()
      // With a gap of 0 this wait is skipped, so Bo proposes before his phone has heard of Ana's
      // proposal. With 20 ms her proposal has already arrived when he makes his.
      if (apart) await wait(apart)
    }
    if (isTakenBack) for (const { linked } of phones) linked.beginnings.stopWaiting()
    await wait()
    // Two open proposals must not both be confirmable, or each player could confirm the other's
    // and the phones would begin different games. Without a common referee, both phones have to
    // pick the same one. This also holds if both were withdrawn at once.
    expect(phones.filter(({ beginning }) => beginning.incoming)).toHaveLength(1)
    // Accept is called on both phones, although only one has something to confirm. On the other it
    // must not start a game of its own. Ana proposed 1000 points and Bo's phone is set to 2000, so
    // equal sizes show that one proposal was played by both.
    for (const { linked } of phones) linked.beginnings.accept()
    await wait(200)
    expect(ana.session?.pointsLimit).toBe(bo.session?.pointsLimit)
  },
)

test('a withdrawn proposal no longer holds back the other player’s, even if the clock was set back since', async () => {
  const { channels, ana, bo } = await pair()
  for (const phone of [ana, bo]) phone.choose({ ...ready, firstTurn: 'me' })
  // The proposer changes from round to round. Each new proposal therefore meets a phone that still
  // remembers its own withdrawn one, and since the refusal is lost, nothing but the withdrawal
  // itself can clear that memory.
  for (const [from, to] of [
    [ana, bo],
    [bo, ana],
    [ana, bo],
  ] as const) {
    from.linked.beginnings.propose()
    await wait()
    expect(to.beginning.incoming?.name).toBe(from.setup.myName)
    from.linked.beginnings.stopWaiting()
    // The refusal gets lost.
    channels.weather = () => []
    to.linked.beginnings.refuse()
    channels.weather = RELIABLE_DELIVERY
    // Each round starts an hour earlier than the last. If proposals were ranked by time alone, the
    // new one would look older than the withdrawn one and be held back.
    vi.setSystemTime(Date.now() - 3_600_000)
  }
})

test('a twist that was chosen before the game became a Combat Patrol is not proposed', async () => {
  const { ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me', twist: 'Martial Pride', gameType: 'combat-patrol' })
  ana.linked.beginnings.propose()
  await wait()
  expect(bo.beginning.incoming).toMatchObject({ gameType: 'combat-patrol' })
  // toMatchObject ignores additional fields, so the absence of the twist needs a check of its own.
  expect(bo.beginning.incoming?.twist).toBeUndefined()
  expect(proposalWarnings(bo.setup, bo.beginning.incoming!).map(({ text }) => text)).toContain(
    'This device is not set to Combat Patrol: confirming plays it.',
  )
})

test('a refused proposal is shown as declined, and changes nothing on either phone', async () => {
  const { ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  bo.linked.beginnings.refuse()
  await wait()
  expect(ana.beginning).toMatchObject({ declined: true, askedAt: undefined })
  // Bo's first turn is still undefined: a proposal that arrives is only shown, and is not written
  // into his own choices.
  expect([ana.session, bo.session, bo.choices.firstTurn]).toEqual([null, null, undefined])
})

test('a player who refuses one proposal can still confirm the next', async () => {
  const { channels, ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  // Delays only the second proposal, by 400 ms. Bo's refusal thus answers the first one while the
  // second is already on its way. Ana's phone must match the answer to the proposal it belongs to,
  // or it would show the 1000-point game as declined.
  channels.weather = () => [400]
  ana.choose({ pointsLimit: 1000 })
  ana.linked.beginnings.propose()
  channels.weather = RELIABLE_DELIVERY
  bo.linked.beginnings.refuse()
  await wait(1000)
  expect(ana.beginning).toMatchObject({ declined: false, askedAt: expect.any(Number) })
  bo.linked.beginnings.accept()
  await wait()
  expect([ana.session?.pointsLimit, bo.session?.pointsLimit]).toEqual([1000, 1000])
})

test('if the answer to a proposed battle gets lost, the proposer’s phone begins as soon as it hears that the other phone has begun', async () => {
  const { channels, ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  // Loses what Bo's phone sends in the moment of confirming. It has begun the battle by then, and
  // Ana's can learn that only from later messages. Her phone must begin once, in the game she
  // proposed.
  channels.weather = () => []
  bo.linked.beginnings.accept()
  channels.weather = RELIABLE_DELIVERY
  await wait(5000)
  expect([ana.begun, ana.session?.firstTurn, bo.session?.firstTurn]).toEqual([1, 'me', 'opponent'])
})

test('if two linked phones have begun different games, both play one of them, and the player of the other game is told what has changed', async () => {
  const { channels, ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me', pointsLimit: 1000 })
  bo.choose({ ...ready, firstTurn: 'me', pointsLimit: 2000 })
  channels.weather = () => []
  for (const { linked } of [ana, bo]) linked.beginnings.propose()
  // Neither proposal arrives, so each player waits 25 s for an answer that can't come and then
  // begins alone. This leaves two running battles under one room code, with 1000 and 2000 points.
  await wait(25_000)
  for (const { linked } of [ana, bo]) linked.beginnings.beginAnyway()
  await wait()
  // Both play on, and none of that may be lost.
  for (const { phone } of [ana, bo]) {
    phone.now.advancePhase()
    phone.now.scorePrimary(5)
  }
  await wait()
  channels.weather = RELIABLE_DELIVERY
  await wait(20_000)
  const games = [ana, bo].map(({ session }) => [
    session?.pointsLimit,
    session?.firstTurn,
    session?.me.primary,
  ])
  // Ana's game prevails on both phones. 'me' on hers and 'opponent' on Bo's name the same player.
  // The 5 points that each scored while apart are kept, so only the setup is replaced and not the
  // progress of the battle.
  expect(games).toEqual([
    [1000, 'me', 5],
    [1000, 'opponent', 5],
  ])
  // Only Bo is told, because only his game has changed. Both had picked themselves as defender and
  // first player, so besides the size these two entries turn around on his phone.
  expect([ana, bo].map(({ phone }) => phone.notices)).toEqual([
    [],
    [
      'Battle setup changed mid-game: The game size becomes 1000 pts.\nThe defender is recorded as them.\nThey take the first turn.',
    ],
  ])
})

test('if two linked phones have begun different Colosseum games, both end up with the same winner of the roll-off for the Twist', async () => {
  const { channels, ana, bo } = await pair()
  for (const { choose } of [ana, bo])
    choose({ ...ready, firstTurn: 'me', gameType: 'kotc', twistRollOff: 'me', twist: 'Ruinscape' })
  channels.weather = () => []
  for (const { linked } of [ana, bo]) linked.beginnings.propose()
  await wait(25_000)
  for (const { linked } of [ana, bo]) linked.beginnings.beginAnyway()
  await wait()
  channels.weather = RELIABLE_DELIVERY
  await wait(20_000)
  // Each phone had recorded its own player as the winner. After the merge 'me' on Ana's phone and
  // 'opponent' on Bo's both mean Ana. Copying the value without swapping sides would have left
  // 'me' on both.
  expect([ana, bo].map(({ session }) => session?.twistRollOff)).toEqual(['me', 'opponent'])
})

test('a phone that comes late joins the battle at its current position', async () => {
  const { channels, ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me' })
  channels.weather = () => []
  ana.linked.beginnings.propose()
  await wait(25_000)
  // The connection recovers before Ana begins, so Bo's phone hears of a battle that is already
  // running. The proposal itself was lost, which is why the offer it shows is marked as late.
  channels.weather = RELIABLE_DELIVERY
  ana.linked.beginnings.beginAnyway()
  await wait()
  ana.phone.now.advancePhase()
  ana.phone.now.advancePhase()
  await wait(5000)
  expect(bo.beginning.incoming).toMatchObject({ late: true, name: 'Ana' })
  // Bo refuses, then wants to begin after all: the battle is offered again.
  bo.linked.beginnings.refuse()
  bo.choose({ ...ready, firstTurn: 'me' })
  // Bo's attempt to propose leads him back to the running battle. `askedAt` stays undefined
  // because nothing is asked of Ana, who is already playing.
  bo.linked.beginnings.propose()
  await wait(5000)
  expect(bo.beginning).toMatchObject({ incoming: { late: true }, askedAt: undefined })
  bo.linked.beginnings.accept()
  await wait(200)
  // Everything tied to a side is mirrored for Bo: Ana's command points become those of his
  // opponent and the other way round, while the phase is shared.
  expect(bo.session).toMatchObject({
    firstTurn: 'opponent',
    activeTurn: 'opponent',
    phase: ana.session!.phase,
    opponent: { cp: ana.session!.me.cp },
    me: { cp: ana.session!.opponent.cp },
  })
  // Guards the comparison above: had the battle still been in its opening phase, a phone that
  // simply started from the beginning would pass as well.
  expect(ana.session!.phase).not.toBe('command')
})

test('a proposal can be put aside to set what is missing, without being refused', async () => {
  const { ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  const need = () => needBeforeConfirming(bo.setup, bo.beginning.incoming!)
  expect(need()).toMatchObject({ label: 'Set your detachment', step: 'muster' })
  // Putting the proposal aside remembers the step to visit and sends no answer. Ana's phone must
  // go on waiting, which is why `declined` is checked to be false after the lists have changed.
  bo.linked.beginnings.putAside('muster')
  const whole = { detachmentNames: ['Lions of the Emperor'], disposition: 'Take and Hold' }
  bo.setList(armyListWithId('Bo', 'adeptus-custodes', whole))
  ana.setList(
    armyListWithId('Ana', 'orks', { detachmentNames: ['War Horde'], disposition: 'Reconnaissance' }),
  )
  await wait()
  expect([need(), ana.beginning.declined]).toEqual([undefined, false])
  // "Begin Battle" leads back to the proposal.
  bo.linked.beginnings.propose()
  expect(bo.beginning).toMatchObject({ incoming: { name: 'Ana' }, aside: undefined })
  bo.linked.beginnings.accept()
  await wait(200)
  expect([ana.begun, bo.begun]).toEqual([1, 1])
})

test('a phone that is restarted while a proposal is open gets it again', async () => {
  const { ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  bo.restart()
  await wait(500)
  expect(bo.beginning.incoming).toMatchObject({ name: 'Ana', firstTurn: 'me' })
  bo.linked.beginnings.putAside('muster')
  // This time only the connection is restarted, not the app.
  bo.linked.room.join(bo.room.code)
  await wait(500)
  // Rejoining the room brings the proposal in again. It must be recognised as the one already put
  // aside, or it would interrupt Bo while he is setting his detachment.
  expect(bo.beginning.aside).toBe('muster')
  bo.linked.beginnings.accept()
  await wait(200)
  expect([ana.begun, bo.begun]).toEqual([1, 1])
})

test('phones set to 1v1 and to doubles report the clash, and are linked once one is corrected', async () => {
  const channels = createChannels()
  const ana = await sit(channels, 'Ana', armyListWithId('Ana'))
  const bo = await sit(channels, 'Bo', armyListWithId('Bo', 'adeptus-custodes'))
  bo.choose({ doubles: true })
  bo.linked.room.join(ana.linked.room.create())
  await wait(5000)
  for (const { room } of [ana, bo]) expect(room).toMatchObject({ phase: 'waiting', formatsClash: true })
  // In the choices, undefined stands for 1v1. Bo's phone is still in the room, so correcting the
  // format has to be enough and he need not type the code again.
  bo.choose({ doubles: undefined })
  await wait(5000)
  for (const { room } of [ana, bo]) expect(room).toMatchObject({ phase: 'connected', formatsClash: false })
})

test('in a room of doubles, phones still set to 1v1 don’t take each other for opponents', async () => {
  const { ana, ash, bo, bea, code } = await four()
  ash.linked.room.join(code, 'host')
  await wait(3000)
  // These two join as if for a 1v1 game. Each pause gives the phones time to exchange armies, so
  // that a mistaken link between two of them would show up in the checks below.
  for (const late of [bo, bea]) {
    late.choose({ doubles: undefined })
    late.linked.room.join(code)
    await wait(5000)
  }
  const all = [ana, ash, bo, bea]
  const seen = () => all.map(({ room }) => [room.phase, room.formatsClash])
  expect(seen()).toEqual(all.map(() => ['waiting', true]))
  expect([bo, bea].map(({ choices }) => choices.opponentArmy?.name)).toEqual([undefined, undefined])

  // All phones still report the clash, because Bea's is still set to 1v1.
  bo.choose({ doubles: true })
  await wait(5000)
  expect(seen()).toEqual(all.map(() => ['waiting', true]))
  // Once Bea's phone has left, the three others agree on doubles and the clash disappears. They
  // keep waiting, since a seat is still empty.
  bea.linked.room.reset()
  await wait(5000)
  expect(seen()).toEqual([...[ana, ash, bo].map(() => ['waiting', false]), ['idle', false]])
  bea.choose({ doubles: true })
  bea.linked.room.join(code)
  await wait(5000)
  expect(seen()).toEqual(all.map(() => ['connected', false]))
})

test('once the other phone has left the room for good, this one goes back to waiting', async () => {
  const { ana, bo } = await pair()
  // Unlinking tells the other phone of the departure, so Ana's goes back to waiting within 20 ms
  // instead of having to notice the silence. The room itself remains usable: the same code links
  // them again.
  bo.linked.unlink()
  await wait()
  expect(ana.room.phase).toBe('waiting')
  bo.linked.room.join(ana.room.code)
  await wait()
  expect([ana.room.phase, bo.room.phase]).toEqual(['connected', 'connected'])
})

test('a phone that is restarted is back in its room with the opponent’s army', async () => {
  const { ana, bo, code } = await pair()
  bo.restart()
  // Checked before any time passes. The opponent's name and faction must come from what the phone
  // stored, since no message can have arrived yet.
  expect(bo.choices).toMatchObject({ linkedCode: code, opponentName: 'Ana', opponentFactionId: 'orks' })
  await wait()
  expect([ana.room.phase, bo.room.phase]).toEqual(['connected', 'connected'])
})

test('a phone that rejoins gets the opponent’s army, even if the first message with it is lost', async () => {
  const { channels, ana, bo } = await pair()
  // The default argument is evaluated at each call and reads the newest entry of `sent`, which is
  // the message whose delivery is being decided. Bo's own messages still get through, so Ana's
  // phone reaches 'connected' while his keeps waiting.
  const isFromAna = (last = channels.sent.at(-1)) =>
    last?.event === 'army' && JSON.stringify(last.payload).includes('Ana’s list')
  channels.weather = () => (isFromAna() ? [] : [1])
  bo.restart()
  await wait(500)
  expect([ana.room.phase, bo.room.phase]).toEqual(['connected', 'waiting'])
  channels.weather = RELIABLE_DELIVERY
  await wait(3000)
  expect([ana.room.phase, bo.room.phase]).toEqual(['connected', 'connected'])
})

test('of two browser windows, the one that was opened or looked at last is in the room', async () => {
  const channels = createChannels()
  const open = async () => {
    // Listeners are never removed from the arrays, so the lengths before and after creating the
    // phone mark which ones belong to this window.
    const [windows, activity] = [heard.windows.length, heard.activity.length]
    const { linked, phone, setList } = await sit(channels, 'Ana', armyListWithId('Ana'))
    const [own, ownActivity] = [heard.windows.slice(windows), heard.activity.slice(activity)]
    return {
      room: linked.room,
      hear: () => own.map((listener) => listener(heard.told)),
      comeBack: () => ownActivity.map((listener) => listener('active')),
      play(linkRoomCode: string) {
        phone.store.startSession(battle({ roomCode: linkRoomCode, linkRoomCode }))
        setList(armyListWithId('Ana'))
      },
    }
  }
  // The array's elements are awaited one after the other, so the listeners of the two windows
  // don't mix in the slices that `open` takes.
  const [first, second] = [await open(), await open()]
  const bo = await sit(channels, 'Bo', armyListWithId('Bo', 'adeptus-custodes'))
  const phases = () => [first.room, second.room, bo.linked.room].map(({ data }) => data.getState().phase)

  const code = first.room.create()
  second.room.join(code, 'host')
  // The second window has announced that it is in the room; the first gives up its place once it
  // hears this. Two windows of one player would otherwise hold two places in the room.
  first.hear()
  await wait(5000)
  expect(phases()).toEqual(['idle', 'waiting', 'idle'])
  bo.linked.room.join(code)
  await wait(5000)
  expect(phases()).toEqual(['idle', 'connected', 'connected'])
  first.comeBack()
  // Has to follow `comeBack`, because the message passed on is the one that the first window sent
  // when it returned.
  second.hear()
  await wait(5000)
  expect(phases()).toEqual(['connected', 'idle', 'connected'])
  // Once the battle has begun in a window, that window no longer joins the room of the setup.
  second.play(code)
  second.comeBack()
  await wait(5000)
  expect(phases()[1]).toBe('idle')
})

test('a link is restored even if it is read from the device only after the setup has opened', async () => {
  const bo = await sit(createChannels(), 'Bo', armyListWithId('Bo'))
  const opponentArmy = army('necrons', [{ name: 'Necron Warriors' }])
  // Written only after the setup has opened, so the link has to take effect when the draft is
  // loaded. The text contains no faction of its own: the 'necrons' checked below is derived from
  // the stored army.
  storage.texts.set('quorvel.battleSetup.v1:anon', JSON.stringify({ linkedCode: 'ABCDEF', opponentArmy }))
  await loadSetupDraft('anon')
  expect(bo.room).toMatchObject({ phase: 'waiting', code: 'ABCDEF' })
  expect(bo.choices).toMatchObject({ linkedCode: 'ABCDEF', opponentFactionId: 'necrons' })
  bo.linked.unlink()
  // The link is kept in the room, in the choices and in the draft. If one of them kept the code,
  // the phone could join the room again later.
  expect([bo.room.phase, bo.choices.linkedCode, getSetupDraft()?.linkedCode]).toEqual([
    'idle',
    undefined,
    undefined,
  ])
})

test('a setup in a background window takes over the choices made in the other window, and joins the room once it is in front', async () => {
  const channels = createChannels()
  const bo = await sit(channels, 'Bo', armyListWithId('Bo', 'adeptus-custodes'))
  const linkedCode = bo.linked.room.create()
  await loadSetupDraft('anon')
  // Counted after Bo's phone exists, so that the slice below reaches only Ana's window and sends
  // only that one out of its room.
  const others = heard.windows.length
  const ana = await sit(channels, 'Ana', armyListWithId('Ana'))
  ana.linked.room.create()
  for (const hear of heard.windows.slice(others)) hear({ battleRoom: linkedCode })
  expect(ana.room.phase).toBe('idle')
  const draft = { linkedCode, myRoomTeam: 'away', defender: 'opponent' }
  for (const hear of heard.windows)
    hear({ setup: 'quorvel.battleSetup.v1:anon', draft, chosenAt: Date.now() })
  // A choice made after taking over the draft has to be merged into it. Writing back Ana's earlier
  // choices would drop the code and the defender that came from the other window.
  ana.choose({ firstTurn: 'me' })
  expect(getSetupDraft()).toMatchObject({ linkedCode, defender: 'opponent', firstTurn: 'me' })
  for (const listener of heard.activity) listener('active')
  await wait(5000)
  expect([ana.room.phase, ana.choices.opponentFactionId]).toEqual(['connected', 'adeptus-custodes'])
})

test('during a battle, joining a room brings in the opponent’s army but doesn’t link the battle', async () => {
  const channels = createChannels()
  const own = armyListWithId('Ana')
  const ana = await sit(channels, 'Ana', own)
  const bo = await sit(channels, 'Bo', armyListWithId('Bo', 'adeptus-custodes'))
  ana.phone.store.startSession(battle({ rosterId: own.id, opponentName: 'Bo' }))
  ana.setList(own)
  bo.linked.room.join(ana.linked.room.create())
  await wait()
  // A running battle is not changed behind the player's back: the army that arrives becomes a line
  // of the correction that the setup proposes. The code stays out of the choices, since it belongs
  // to the room and not to this battle.
  expect(setupCorrectionOf(ana.setup)?.lines.join()).toContain("Your opponent's army becomes Bo’s list")
  expect(ana.choices.linkedCode).toBeUndefined()
})

test('once its link has ended, a battle’s opponent can be corrected by hand', async () => {
  const { ana, bo } = await pair()
  ana.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  bo.linked.beginnings.accept()
  await wait(200)
  ana.setList(armyListWithId('Ana'))
  expect(ana.choices.linkedCode).toBeTruthy()
  // The same steps surround this call before and after, so the code disappears from the choices
  // only because the battle has lost its link. While it is linked, the opponent's army comes from
  // the other phone.
  bo.phone.now.goSolo()
  await wait()
  ana.setList(armyListWithId('Ana'))
  expect(ana.choices.linkedCode).toBeUndefined()
})

test('a player who creates a new room before their phone has rejoined its last one stays in the new room', async () => {
  const bo = await sit(createChannels(), 'Bo', undefined)
  bo.choose({ linkedCode: 'ABCDEF' })
  // Without a list the phone can't rejoin yet, so the old code is kept as pending. Creating a room
  // must clear it, or picking a list below would pull Bo out of the new room and into 'ABCDEF'.
  bo.linked.rejoin()
  expect(bo.linked.rejoining.getState().code).toBe('ABCDEF')
  const code = bo.linked.room.create()
  bo.setList(armyListWithId('Bo'))
  await wait()
  expect(bo.room.code).toBe(code)
})

test('garbled messages from other phones change nothing', async () => {
  const { channels, ana } = await pair()
  const before = [ana.choices, ana.beginning, ana.room]
  // The base for the two spoiled proposals below: one has numbers in its summary, the other a
  // number as the first turn. The answer to 'x' is different: it is well formed but meant for
  // another phone.
  const offer = { from: 'x', pointsLimit: 1, firstTurn: 'me', defender: 'me', mode: 'fixed' }
  const garbled: [string, unknown][] = [
    ['army', { ...ana.choices.opponentArmy, units: null }],
    ['army', null],
    ['prep', { from: 'x', done: 'all' }],
    ['size', { from: 'x', size: '1000' }],
    ['size', { size: 1000 }],
    ['first', { from: 'x', side: 'them' }],
    ['beginReq', { ...offer, summary: [1, 2] }],
    ['beginReq', { ...offer, firstTurn: 1, summary: [] }],
    ['beginAns', { for: 'x', approved: true }],
    ['hello', 'hello'],
  ]
  for (const [event, payload] of garbled) channels.shout(event, payload)
  await wait()
  expect([ana.choices, ana.beginning, ana.room]).toEqual(before)
})

test('an error in the handler of a room’s message is caught and logged', async () => {
  const channels = createChannels()
  const fail = () => {
    throw new Error('No')
  }
  const events = { onArmy: fail, onHello: fail, onBeginRequest: fail, onBeginAnswer: fail, onTeamBegan: fail }
  const room = createBattleRoom(channels.client(), events)
  ends.push(room.reset)
  room.create()
  await wait()
  // Addressed to this room's own `clientId`, since an answer meant for another phone would not
  // reach the handler. The log names the message, beginAns, and not the handler onBeginAnswer.
  channels.shout('beginAns', { for: room.clientId, approved: true })
  await wait()
  expect(getSyncLog().at(-1)).toContain('room onBeginAns threw: Error: No')
})

test('a phone without a network says so until it has reached its room', async () => {
  const channels = createChannels()
  const client = channels.client()
  // Nobody else is on these channels, so the handlers are not needed and an empty object takes
  // their place.
  const room = createBattleRoom(client, {} as Parameters<typeof createBattleRoom>[1])
  ends.push(room.reset)
  channels.connect(client, false)
  room.create()
  await wait()
  expect(room.data.getState()).toMatchObject({ phase: 'waiting', failing: true })
  channels.connect(client, true)
  await wait(10_000)
  expect(room.data.getState().failing).toBe(false)
})

// ---- Doubles ----

async function four() {
  // Ana's phone is already in the room of the returned code, and all four are set to doubles. The
  // others have to join by themselves, so that each test can choose the order and the teams.
  const table = await createFourPhones(wait)
  for (const { stop } of [table.ana, table.ash, table.bo, table.bea]) ends.push(stop)
  return table
}

test('four phones know each other’s armies, even after one restarts, and a fifth phone keeps its seat as well', async () => {
  const { channels, ana, ash, bo, bea, code } = await four()
  ash.linked.room.join(code, 'host')
  bo.linked.room.join(code, 'away')
  bea.linked.room.join(code, 'away')
  await wait(3000)
  const all = [ana, ash, bo, bea]
  // A phone's seats list the others and not itself: four phones, three seats each.
  expect(all.map(({ room }) => [room.phase, room.seats.length])).toEqual(all.map(() => ['connected', 3]))
  expect(ana.choices).toMatchObject({ myPartnerArmy: { displayName: 'Ash' }, linkedCode: code })
  expect(
    [ana.choices.opponentArmy?.displayName, ana.choices.opponentPartnerArmy?.displayName].sort(),
  ).toEqual(['Bea', 'Bo'])

  bea.restart()
  await wait(100)
  // The restarted phone comes back under a new seat while its old one is still listed, which makes
  // 4 for a moment. The old seat has to be released later, or the table would look overfull.
  expect(ana.room.seats.length).toBe(4)
  await wait(4000)
  expect(all.map(({ room }) => [room.phase, room.seats.length])).toEqual(all.map(() => ['connected', 3]))

  const fifth = await sit(channels, 'Cy', armyListWithId('Cy'))
  fifth.choose({ doubles: true })
  fifth.linked.room.join(code, 'host')
  await wait(1000)
  ash.choose({ pointsLimit: 500 })
  await wait(5000)
  // Ana's own seat isn't listed, so the two are Ash's and Cy's. The fifth phone is one too many
  // for the team, but must not be mistaken for an old seat and removed.
  expect(ana.room.seats.filter(({ team }) => team === 'host').length).toBe(2)
})

test('a phone that loses its connection right after another phone has rejoined can rejoin as well', async () => {
  const { ana, ash, bo, bea, code } = await four()
  ash.linked.room.join(code, 'host')
  bo.linked.room.join(code, 'away')
  bea.linked.room.join(code, 'away')
  await wait(3000)
  bea.restart()
  await wait(3000)
  ash.phone.online(false)
  await wait(10_000)
  // Changed while Ash's phone is offline, so the new name can reach it only if it has properly
  // rejoined. With an unchanged army the test would pass on the old copy.
  ana.setList(armyListWithId('Ana', 'orks', { name: 'Another' }))
  ash.phone.online(true)
  await wait(20_000)
  expect(ash.choices.myPartnerArmy?.name).toBe('Another')
})

test('a phone that rejoins a doubles table gets the others’ armies, even if one is lost at first', async () => {
  const { channels, ana, ash, bo, bea, code } = await four()
  ash.linked.room.join(code, 'host')
  for (const phone of [bo, bea]) phone.linked.room.join(code, 'away')
  await wait(3000)
  ash.phone.online(false)
  ash.phone.online(true)
  const ashsId = ana.room.seats.find(({ name }) => name === 'Ash')?.id
  // Loses the armies of everyone but Ash. Ash's own army still goes out, so the others have what
  // they need and only Ash's phone has to ask again. That it waits below proves that the loss had
  // an effect.
  channels.weather = () => {
    const { event, payload } = channels.sent.at(-1) as { event: string; payload: { from: string } }
    return event === 'army4' && payload.from !== ashsId ? [] : [1]
  }
  await wait(3000)
  expect(ash.room.phase).toBe('waiting')
  channels.weather = RELIABLE_DELIVERY
  await wait(3000)
  expect(ash.room.phase).toBe('connected')
})

test('if one opponent leaves and the other’s phone restarts, the restarted phone takes its own old seat', async () => {
  const { ana, ash, bo, bea, code } = await four()
  ash.linked.room.join(code, 'host')
  bo.linked.room.join(code, 'away')
  bea.linked.room.join(code, 'away')
  await wait(3000)
  bo.linked.room.reset()
  await wait(500)
  bea.restart()
  await wait(5000)
  expect([ana.room.phase, ana.room.seats.length]).toEqual(['waiting', 2])
  const { opponentArmy, opponentPartnerArmy } = ana.choices
  // Bo's army stays although his phone has left. If the restarted phone had taken the seat he
  // freed, Bea would appear twice and Bo not at all. The order of the two opponents isn't fixed,
  // hence the sorting.
  expect([opponentArmy?.displayName, opponentPartnerArmy?.displayName].sort()).toEqual(['Bea', 'Bo'])
})

test.each([
  ['at the same moment', 0, '10:00'],
  ['one after the other', 100, '10:00'],
  ['at the same moment, the later one with a slow clock', 0, '09:00'],
])(
  'both opponents confirm %s: one tracks, and both sides play the missions of its disposition',
  async (_, apart, bosClock) => {
    const { ana, ash, bo, bea, code } = await four()
    const plays = (name: string, disposition: string, detachment: string) =>
      armyListWithId(name, name[0] === 'A' ? 'orks' : 'adeptus-custodes', {
        disposition,
        detachmentNames: [detachment],
      })
    // Bo and Bea have different dispositions, so the missions show whose confirmation counted. A
    // mixture of the two would give the teams missions that don't fit together.
    ana.setList(plays('Ana', 'Take and Hold', 'War Horde'))
    bo.setList(plays('Bo', 'Reconnaissance', 'Lions of the Emperor'))
    bea.setList(plays('Bea', 'Purge the Foe', 'Lions of the Emperor'))
    ash.linked.room.join(code, 'host')
    bo.linked.room.join(code, 'away')
    bea.linked.room.join(code, 'away')
    await wait(3000)
    ana.choose({ ...ready, firstTurn: 'me' })
    ana.linked.beginnings.propose()
    await wait()
    // In the last case Bo confirms second, but his phone's clock says 09:00. The decision who
    // tracks must come out the same on every phone even though the clocks can't be relied on for
    // the order.
    bo.setClock(`2026-03-01T${bosClock}:00.000Z`)
    bea.linked.beginnings.accept()
    if (apart) await wait(apart)
    bo.linked.beginnings.accept()
    await wait(5000)
    const [tracker, other] = bea.session ? [bea, bo] : [bo, bea]
    // The test accepts either opponent as the tracker. The other one must have given up its
    // session and know the room in which the battle is tracked, so that it can watch.
    expect([tracker.begun, other.session, other.beginning.trackedIn]).toEqual([1, null, code])
    const { primaryMission, opponentPrimaryMission } = tracker.session!
    expect(primaryMission).toBeTruthy()
    expect(ana.session).toMatchObject({
      primaryMission: opponentPrimaryMission,
      opponentPrimaryMission: primaryMission,
    })
    expect(ana.session?.opponent).toEqual(tracker.session?.me)
  },
)

test('in doubles, if teammates propose different games and each proposal is confirmed by a different opponent, both teams still play the same game, even if the phones’ clocks disagree', async () => {
  const { channels, ana, ash, bo, bea, code } = await four()
  ash.linked.room.join(code, 'host')
  bo.linked.room.join(code, 'away')
  bea.linked.room.join(code, 'away')
  await wait(3000)
  ana.choose({ ...ready, firstTurn: 'me', pointsLimit: 1000 })
  ash.choose({ ...ready, firstTurn: 'me', pointsLimit: 3000 })
  for (const phone of [ana, bea]) phone.setClock('2026-03-01T11:00:00.000Z')
  // The news that a teammate has begun arrives late.
  channels.weather = () => [channels.sent.at(-1)?.event === 'began' ? 500 : 1]
  ana.linked.beginnings.propose()
  await wait()
  bo.linked.beginnings.accept()
  ash.linked.beginnings.propose()
  await wait()
  bea.linked.beginnings.accept()
  await wait()
  expect([ana, ash, bo, bea].map(({ begun }) => begun)).toEqual([1, 1, 1, 1])
  await wait(5000)
  // Phones without a session drop out through the empty array. Two sessions with one distinct size
  // mean one tracker per team in the same game, and not 1000 points against 3000.
  const games = [ana, ash, bo, bea].flatMap(({ session }) => session?.pointsLimit ?? [])
  expect([games.length, new Set(games).size]).toEqual([2, 1])
})

test('a player whose proposal was refused can watch once the teammate’s is confirmed', async () => {
  const { ana, ash, bo, code } = await four()
  ash.linked.room.join(code, 'host')
  bo.choose({ soloTeam: true })
  bo.linked.room.join(code, 'away')
  await wait(3000)
  for (const phone of [ana, ash]) phone.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  bo.linked.beginnings.refuse()
  await wait()
  expect(ana.beginning.declined).toBe(true)
  ash.linked.beginnings.propose()
  await wait()
  bo.linked.beginnings.accept()
  await wait(5000)
  // The refusal concerned only Ana's own proposal. Once her team plays after all, it has to be
  // cleared, or her phone would show a declined proposal instead of the battle.
  expect(ana.beginning).toMatchObject({ declined: false, trackedIn: code })
})

test('a teammate who joins only after the battle has begun can watch it, even after a restart', async () => {
  const { ana, bo, bea, code } = await threePlay()
  await wait(10_000)
  // The players have closed their setup.
  for (const { linked } of [ana, bo]) linked.room.reset()
  bea.linked.room.join(code, 'away')
  await wait(10_000)
  // Bea can watch but is not asked to confirm anything, since Bo's phone already tracks for the
  // team. With the setup rooms closed, the news can come only from the phones' battles.
  expect([bea.beginning.trackedIn, bea.beginning.incoming]).toEqual([code, undefined])
  bea.restart()
  await wait(10_000)
  expect(bea.beginning.trackedIn).toBe(code)
})

test('a phone that was away when its teammate began can watch, even if it never receives the battle’s state', async () => {
  const { channels, ash, code } = await threePlay()
  ash.phone.online(false)
  await wait(1000)
  // Drops every 'state' message, so Ash's phone has to conclude from something else that the
  // battle is being tracked.
  channels.weather = () => (channels.sent.at(-1)?.event === 'state' ? [] : [1])
  ash.phone.online(true)
  await wait(30_000)
  expect(ash.beginning.trackedIn).toBe(code)
})

test('if one player is alone on their team, a doubles battle needs only three phones: one tracks for each team, the third watches', async () => {
  const { ana, ash, bo, code } = await four()
  ash.linked.room.join(code, 'host')
  await wait()
  bo.choose({ soloTeam: true })
  bo.linked.room.join(code, 'away')
  await wait(3000)
  expect([ana, ash, bo].map(({ room }) => room.phase)).toEqual(['connected', 'connected', 'connected'])
  expect(ana.choices.opponentArmy?.displayName).toBe('Bo')
  // After a restart, the only opponent has a new seat, and is still the opponent.
  bo.restart()
  await wait(6000)
  // Only a message from the new seat can bring this name. It shows that the seat was matched to
  // the opponent, and not merely that the old army was kept.
  bo.setList(armyListWithId('another', 'adeptus-custodes'))
  await wait(3000)
  expect(ana.choices.opponentArmy?.name).toBe('another’s list')

  ana.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  // A proposal is meant for the opposing team only. Ash, as Ana's teammate, must not be asked to
  // confirm it.
  expect([ash.beginning.incoming, bo.beginning.incoming?.name]).toEqual([undefined, 'Ana'])
  bo.linked.beginnings.accept()
  await wait(10_000)
  expect(ana.session).toMatchObject({ doubles: true, myRoomTeam: 'host' })
  expect([ash.beginning.trackedIn, ash.beginning.incoming, ash.session]).toEqual([code, undefined, null])
})

test('a teammate who joins after the other three phones were linked appears on all of them', async () => {
  const { ana, ash, bo, bea, code } = await four()
  ana.choose({ soloTeam: true })
  for (const phone of [bo, bea]) phone.linked.room.join(code, 'away')
  await wait(3000)
  expect([ana, bo, bea].map(({ room }) => room.phase)).toEqual(Array(3).fill('connected'))
  ash.linked.room.join(code, 'host')
  await wait(3000)
  expect([ana, ash, bo, bea].map(({ room }) => room.phase)).toEqual(Array(4).fill('connected'))
  // Ana had ticked that she is alone, yet Ash's arrival has to override this on all phones: as
  // partner on hers, and as the opponent's partner on the other two.
  const partners = [ana.choices.myPartnerArmy, ...[bo, bea].map(({ choices }) => choices.opponentPartnerArmy)]
  expect(partners.map((army) => army?.displayName)).toEqual(Array(3).fill('Ash'))
})

test('if a phone dies before all four phones of a doubles battle are linked, its player’s teammate can go on without it', async () => {
  const { channels, ana, ash, bo, bea, code } = await four()
  bo.linked.room.join(code, 'away')
  ash.linked.room.join(code, 'host')
  await wait(3000)
  // Cuts the phone off without a word, unlike `reset`, where it leaves the room itself. Ana's
  // phone has to get by without a farewell.
  channels.drop(ash.phone.client)
  await wait(3000)
  ana.choose({ soloTeam: true })
  await wait(5000)
  bea.linked.room.join(code, 'away')
  await wait(5000)
  expect([ana, bo, bea].map(({ room }) => room.phase)).toEqual(Array(3).fill('connected'))
})

test('if a phone dies after all four phones of a doubles battle were linked, its player’s teammate can tick “Just me on this team”', async () => {
  const { channels, ana, ash, bo, bea, code } = await four()
  ash.linked.room.join(code, 'host')
  for (const phone of [bo, bea]) phone.linked.room.join(code, 'away')
  await wait(3000)
  channels.drop(ash.phone.client)
  // Bea has to link afresh at a time when Ash's phone can no longer answer. Without Ana's tick she
  // would wait for a fourth phone that doesn't come.
  bea.linked.room.reset()
  await wait(3000)
  ana.choose({ soloTeam: true })
  bea.linked.room.join(code, 'away')
  await wait(10_000)
  expect([ana, bo, bea].map(({ room }) => room.phase)).toEqual(Array(3).fill('connected'))
  expect(ana.choices.soloTeam).toBe(true)
  // The teammate still plays, only without a phone.
  const partners = [ana.choices.myPartnerArmy, ...[bo, bea].map(({ choices }) => choices.opponentPartnerArmy)]
  expect(partners.map((army) => army?.displayName)).toEqual(Array(3).fill('Ash'))
})

test('the army entered for a teammate without a phone reaches all phones', async () => {
  const { ana, bo, bea, code } = await four()
  const typed = armyFromManualEntry(
    { playerName: 'Ash', armyName: '', faction: 'space-marines', detachments: [], disposition: '' },
    '11e',
  )
  // Entered while the room still expects a fourth phone. The army must not get lost when Ana later
  // says that she is the only one with a phone, because hers is then the only one that can pass it
  // on.
  ana.choose({ myPartnerArmy: typed })
  for (const phone of [bo, bea]) phone.linked.room.join(code, 'away')
  await wait(3000)
  ana.choose({ soloTeam: true })
  await wait(3000)
  const partners = () => [
    ana.choices.myPartnerArmy,
    ...[bo, bea].map(({ choices }) => choices.opponentPartnerArmy),
  ]
  expect([ana, bo, bea].map(({ room }) => room.phase)).toEqual(Array(3).fill('connected'))
  expect(partners()).toEqual(Array(3).fill(typed))
  ana.choose({ myPartnerArmy: { ...typed, name: 'Reapers' } })
  await wait(3000)
  expect(partners().map((army) => army?.name)).toEqual(Array(3).fill('Reapers'))
})

test('an opponent who first joined the wrong team doesn’t stay this player’s partner', async () => {
  const { ana, bo, bea, code } = await four()
  bo.linked.room.join(code, 'host')
  await wait(3000)
  expect(ana.choices.myPartnerArmy?.displayName).toBe('Bo')
  ana.choose({ soloTeam: true })
  bo.linked.room.reset()
  // The edit makes Bo's army differ from the copy that Ana still has.
  edit(bo)
  for (const phone of [bo, bea]) phone.linked.room.join(code, 'away')
  await wait(3000)
  // Since the army has been edited, comparing its content with the partner's would no longer
  // reveal that both belong to Bo. Ana's phone has to recognise him by other means and clear her
  // partner.
  expect([ana.room.phase, ana.choices.myPartnerArmy]).toEqual(['connected', undefined])
})

/**
 * A doubles battle on three phones: Ana's tracks it for her team, and her teammate Ash's only watches. Bo has no
 * teammate with a phone.
 */
async function threePlay(before: (table: Awaited<ReturnType<typeof four>>) => void = () => {}) {
  const table = await four()
  const { ana, ash, bo, code } = table
  // Runs before anybody joins, so that lists changed here are already part of the first exchange.
  before(table)
  ash.linked.room.join(code, 'host')
  // Without this the table would go on waiting for a second phone on Bo's team, and Ana could not
  // propose.
  bo.choose({ soloTeam: true })
  bo.linked.room.join(code, 'away')
  await wait(3000)
  ana.choose({ ...ready, firstTurn: 'me' })
  ana.linked.beginnings.propose()
  await wait()
  // Returns at once, before the confirmation has reached Ana's phone. Callers have to wait before
  // they look at her session or at what Ash's phone watches.
  bo.linked.beginnings.accept()
  return table
}

test('both phones give a pair the points for painted armies only if both of its armies are painted', async () => {
  const unpainted = { battleReady: false }
  const { ana, bo } = await threePlay(({ ash }) => ash.setList(armyListWithId('Ash', 'orks', unpainted)))
  await wait(5000)
  // Ash's unpainted army costs the whole team its 10 points, even though Ana's phone does the
  // tracking. Bo is alone and gets his. The two results have to be mirror images.
  expect([finalScores(ana.session!), finalScores(bo.session!)]).toEqual([
    { me: 0, opponent: 10 },
    { me: 10, opponent: 0 },
  ])
})

test.each([
  ['in the setup', false],
  ['on the page of the battle', true],
])('once a battle is over, a phone that watched it %s starts with a new setup', async (_, onPage) => {
  const { channels, ash, code } = await threePlay()
  await wait(5000)
  expect(ash.beginning.trackedIn).toBe(code)
  if (onPage) {
    const page = createBattleWatcher(ash.phone.client, { onState() {}, onEnd: () => endWatchedBattle(code) })
    ends.push(() => page.follow(undefined))
    page.follow(code)
    // With the page open, the setup is no longer in front and leaves the following to the page.
    // The end then reaches it through `endWatchedBattle`, whereas in the other case the setup has
    // to notice it by itself.
    ash.linked.setInFront(false)
  }
  await wait(20_000)
  channels.shout('end', { _from: 'tracker' })
  await wait(200)
  expect([ash.beginning.trackedIn, ash.room.phase]).toEqual([undefined, 'idle'])
  const { army, opponentName, linkedCode, doubles, opponentArmy, myPartnerArmy } = ash.choices
  expect([army?.id, opponentName]).toEqual(['Ash', ''])
  // Filtering by truth accepts both undefined and false as cleared. Only Ash's own army stays,
  // since the player can use it again for the next battle.
  expect([linkedCode, doubles, opponentArmy, myPartnerArmy].filter(Boolean)).toEqual([])
})

test('a phone that watches a battle keeps its player’s army in that battle, even if the list is deleted', async () => {
  const { channels, ash, code } = await threePlay()
  await wait(5000)
  ash.setList(armyListWithId('Next'))
  await wait(20_000)
  expect(ash.choices).toMatchObject({
    army: { id: 'Next' },
    watched: { room: code, army: { name: 'Ash’s list' } },
  })
  // Searches the text of everything ever sent. The new list may be picked for a later battle, but
  // must not replace the army that the trackers have on record for this one.
  expect(JSON.stringify(channels.sent)).not.toContain('Next’s list')
})

function edit(phone: SetupPhone): void {
  // Requires a phone with a list. The id stays the same, so this counts as an edit and not as
  // another list. The time comes from the faked clock, and a second edit gives a name ending in
  // '++'.
  const list = phone.setup.list!
  phone.setList({ ...list, name: `${list.name}+`, updatedAt: new Date().toISOString() })
}

test('a list edited during the battle is updated on both trackers, even if its player only watches', async () => {
  const { channels, ana, ash, bo } = await threePlay()
  await wait(5000)
  edit(ash)
  edit(ana)
  await wait()
  const armies = ({ session }: typeof ana) =>
    [session?.myPartnerArmy, session?.opponentArmy, session?.opponentPartnerArmy].map((army) => army?.name)
  expect(armies(ana)).toEqual(['Ash’s list+', 'Bo’s list', undefined])
  expect(armies(bo)).toEqual([undefined, 'Ana’s list+', 'Ash’s list+'])

  bo.phone.online(false)
  // Made while Bo's phone can't receive anything. The edit must be delivered once he is back,
  // although Ash's phone only watches and has no session of its own.
  edit(ash)
  await wait(10_000)
  bo.phone.online(true)
  await wait(20_000)
  expect(armies(bo)).toEqual([undefined, 'Ana’s list+', 'Ash’s list++'])
  // Everybody has the latest lists by now. Silence over the next 5 s shows that the edits were
  // acknowledged and are not being repeated without end.
  const said = channels.sent.length
  await wait(5000)
  expect(channels.sent.slice(said).filter(({ event }) => event.includes('army'))).toEqual([])
})

test('a watching player sees the lists as they are edited, including edits from before the page was opened', async () => {
  const { ana, ash, bo, code } = await threePlay()
  await wait(5000)
  edit(ana)
  await wait(5000)
  let watched: WatchedBattle = { ended: false }
  const page = createBattleWatcher(ash.phone.client, {
    onState() {},
    onArmy(army) {
      watched = withEditedArmy(watched, army)
    },
  })
  ends.push(() => page.follow(undefined))
  page.follow(code)
  ash.linked.setInFront(false)
  await wait(1000)
  // Read once, so these copies don't change any more. The later edits can only come from
  // `watched.armies`, where `playedArmy` looks for a newer version of the same army.
  const { myPartnerArmy, opponentArmy } = ash.choices
  const names = () => [myPartnerArmy, opponentArmy].map((army) => playedArmy(army!, watched.armies).name)
  expect(names()).toEqual(['Ana’s list+', 'Bo’s list'])
  edit(bo)
  await wait(1000)
  expect(names()).toEqual(['Ana’s list+', 'Bo’s list+'])
})

const ended = (tracker: Phone) => tracker.now.endBattle()
const wentOnAlone = (tracker: Phone) => tracker.now.goSolo()

test.each([
  ['has ended the battle', 'was online', ended],
  ['has ended the battle', 'was offline', ended],
  ['has ended the battle', 'is online again first', ended],
  ['has ended the battle', 'is restarted', ended],
  ['goes on alone', 'was online', wentOnAlone],
  ['goes on alone', 'was offline', wentOnAlone],
  ['goes on alone', 'is restarted', wentOnAlone],
])('once the tracker %s, a teammate whose phone %s stops watching', async (_, where, leave) => {
  const { channels, ana, ash, code } = await threePlay()
  await wait(5000)
  expect(ash.beginning.trackedIn).toBe(code)
  if (where === 'was offline' || where === 'is online again first') ash.phone.online(false)
  if (where === 'is restarted') channels.drop(ash.phone.client)
  ana.phone.now.scorePrimary(7)
  leave(ana.phone)
  // Take Ana's phone, which has tracked the battle, out of the room: in the app, her next setup begins without a room.
  ana.linked.unlink()
  await wait(90_000)
  if (where !== 'was online') {
    expect(ash.beginning.trackedIn).toBe(code)
    // Ana's phone goes away before Ash's returns, so for 20 s nobody can tell Ash that the battle
    // is over. The news has to wait on Ana's phone and be delivered when she is back.
    if (where === 'is online again first') ana.phone.online(false)
    if (where === 'is restarted') ash.restart()
    else ash.phone.online(true)
    await wait(20_000)
    ana.phone.online(true)
    await wait(20_000)
  }
  expect([ash.beginning.trackedIn, ash.room.phase, ash.choices.linkedCode]).toEqual([
    undefined,
    'idle',
    undefined,
  ])
})

test('a teammate’s phone that only watches a battle still does so after a restart, even if the phone that tracks it is offline', async () => {
  const { ana, ash, bo, code } = await threePlay()
  await wait(5000)
  ana.phone.now.scorePrimary(7)
  await wait(100)
  ana.phone.online(false)
  ash.restart()
  await wait(20_000)
  // With the tracker offline, the restarted phone must not conclude that its team has lost the
  // battle and offer to take it over. It has to remember that it was watching.
  expect([ash.beginning.incoming, ash.beginning.trackedIn]).toEqual([undefined, code])
  expect(bo.session?.opponent.primary).toBe(7)
})

test('if a teammate’s phone starts to track the battle while the first tracking phone is offline, but the teammate enters nothing, the first phone goes on tracking', async () => {
  // With Imotekh, a player gains an extra command point in each of their own turns.
  const units = myList('necrons', [{ name: 'Imotekh the Stormlord' }]).units
  const { ana, ash, code } = await threePlay(({ ana, ash }) => {
    ana.setList(armyListWithId('Ana', 'necrons', { units }))
    ash.setList(armyListWithId('Ash', 'necrons', { units }))
  })
  await wait(1000)
  ana.phone.online(false)
  ash.restart()
  await wait(20_000)
  ash.linked.beginnings.accept()
  await wait(1000)
  // Both copies move on separately, so they differ when Ana returns. What changes on Ash's phone
  // follows from the rules and not from an entry, and must not outweigh the 7 points that Ana has
  // entered.
  for (const phone of [ash, ana]) phone.phone.now.advancePhase()
  ana.phone.now.scorePrimary(7)
  ana.phone.online(true)
  await wait(60_000)
  expect([ana.session?.me.primary, ash.session, ash.beginning.trackedIn]).toEqual([7, null, code])
})

test('a phone that dies as the battle begins, before it is saved, is offered the battle again', async () => {
  const { ana, bo } = await threePlay()
  await wait(1000)
  expect(bo.session?.opponentName).toBe('Ana')
  // Takes the battle away from Ana's phone while Bo's is already playing it. Her phone has nothing
  // left to resume, so it has to get the battle back as a late offer from the others.
  ana.phone.store.giveWay()
  await wait(60_000)
  expect([ana.session, ana.beginning.incoming?.late]).toEqual([null, true])
})

test('a teammate can follow the battle live and use a stratagem, which then counts as used', async () => {
  const { channels, ana, ash, bo, code } = await threePlay()
  await wait(1000)

  let watched: WatchedBattle = { ended: false }
  const watch = createBattleWatcher(channels.client(), {
    onState: (state, { team }) => {
      watched = withReceivedState(watched, state, team, 'host')
    },
  })
  ends.push(() => watch.follow(undefined))
  watch.follow(code)
  expect(watch.data.getState().channelUp).toBe(false)
  await wait(100)
  expect(watch.data.getState()).toEqual({ channelUp: true, trackers: 2 })

  const force = buildForce(armyFromShared(ash.choices.myPartnerArmy!))!
  // Has to be computed anew each time, because every message received replaces `watched` with a
  // new object.
  const look = () => {
    const position = positionOfWatchedBattle(watched)!
    return {
      position,
      play: stratagemsAndAbilities(force, watched.mine!, position).find(({ kind }) => kind === 'stratagem')!,
    }
  }
  const { position, play } = look()
  expect(play).toMatchObject({ isUsed: false, isTooDear: false })
  expect(watch.sendTeamAction(teamActionMessage(play, position, 'host', 1, 'Ash'), 'host')).toBe(true)
  await wait(100)
  expect(look().play).toMatchObject({ isUsed: true })
  // The watcher's message is carried out by the phone that tracks for the team, which pays the
  // cost: from 1 command point, a stratagem for 1 would leave 0. Bo's team keeps its own point.
  expect(ana.session?.me.cp).toBe(1 - (play.row.cost ?? 0))
  expect(bo.session?.me.cp).toBe(1)
})

const EARLIER = { round: 1, turn: 'me', phase: 'command' } as const
/**
 * A used stratagem is recognised by its entry in the command point log, where the reason consists
 * of the prefix and the name. An entry without the prefix would not count as a use.
 */
const spent = (name: string): Partial<BattleSession> => ({
  cpLog: pushCp([], {
    ...EARLIER,
    side: 'me',
    delta: -1,
    reason: STRATAGEM_PREFIX + name,
    kind: 'stratagem',
  }),
})
const called = (side: Side): Partial<BattleSession> => ({
  armyChoices: [{ ...EARLIER, side, rule: 'Waaagh!', option: 'War Cry', at: '' }],
})

// The entries date from round 1 and the battle is in round 3. A limit per phase has long expired
// by then, while a limit per battle still holds. For army rules the side also matters: the
// opponent's call must not use up one's own.
test.each([
  ['a once-per-battle stratagem', spent('Insane Bravery'), ['Insane Bravery']],
  ['a once-per-phase stratagem', spent('Command Re-roll'), []],
  ['their own team’s Waaagh!', called('me'), ['Waaagh!']],
  ['the opponent’s Waaagh!', called('opponent'), []],
])(
  'a watching teammate sees whether something used two rounds ago still counts as used: %s',
  (_, fields, used) => {
    const mine = liveSnapshot(battle({ round: 3, ...fields }))
    const force = buildForce(armyFromShared(army('orks', [{ name: 'Boyz' }])))!
    const plays = stratagemsAndAbilities(force, mine, positionOfWatchedBattle({ mine, ended: false })!)
    expect(plays.flatMap(({ row, isUsed }) => (isUsed ? row.name : []))).toEqual(used)
  },
)

test('in the opponent’s turn, a watching teammate sees only the rules that can be used then', () => {
  const force = buildForce(armyFromShared(army('orks', [{ name: 'Warboss' }, { name: 'Boyz' }])))!
  const names = (activeTurn: Side) => {
    const mine = liveSnapshot(battle({ activeTurn }))
    return stratagemsAndAbilities(force, mine, positionOfWatchedBattle({ mine, ended: false })!).map(
      ({ row }) => row.name,
    )
  }
  expect(names('me')).toEqual(expect.arrayContaining(['Waaagh!', 'Da Boss']))
  // Compared exactly, unlike the list for the own turn: 'Da Boss' and everything else that needs
  // one's own turn must be gone, while 'Waaagh!' remains available.
  expect(names('opponent')).toEqual(['Waaagh!'])
})

test('a phone’s repeated message that it has left the last battle doesn’t end the next battle in the same room', async () => {
  const { ana, ash, bo, code } = await threePlay()
  await wait(5000)
  for (const { phone } of [bo, ana]) phone.now.endBattle()
  for (const { linked } of [bo, ana]) linked.unlink()
  await wait(20_000)

  const seats = [
    [ana, 'host'],
    [bo, 'away'],
    [ash, 'host'],
  ] as const
  for (const [phone, seat] of seats) {
    // Sets `soloTeam` explicitly to undefined for Ana and Ash, so that nothing from the earlier
    // battle remains. Only Bo is alone on his team, as before.
    phone.choose({ doubles: true, soloTeam: phone === bo || undefined })
    phone.linked.room.join(code, seat)
    await wait(3000)
  }
  // Leaves time for repeated farewells from the first battle to arrive while the new room is being
  // set up. They carry the same room code, so the code alone can't tell the two battles apart.
  await wait(20_000)
  expect(seats.map(([{ room }]) => room.phase)).toEqual(['connected', 'connected', 'connected'])
  expect(ash.beginning.trackedIn).toBe(undefined)

  // In this second battle, Ash's phone tracks for the team, and the phone of teammate Ana only watches.
  ash.choose({ ...ready, firstTurn: 'me' })
  ash.linked.beginnings.propose()
  await wait()
  bo.linked.beginnings.accept()
  await wait(60_000)
  // After a minute both trackers must still be linked and have nothing to report. An old farewell
  // taken for a new one would have ended the link or produced a notice.
  expect([ash, bo].map(({ phone }) => [phone.notices, phone.now.linked])).toEqual([
    [[], true],
    [[], true],
  ])
  expect(ana.beginning.trackedIn).toBe(code)
})
