/*
 * Plays random sequences of player actions on two or four simulated phones that share one message
 * channel, then checks that the phones agree on the game. A move usually picks a phone, acts on
 * it, lets fake time pass and returns a line describing what happened, or undefined if the action
 * didn't apply. Each course sets up its table in `begin`, draws on its own list of moves, and in
 * `end` brings the phones back online before it compares them. The moves share nothing but the
 * table and the clock, so everything random has to come from `chance`.
 */
import { expect, vi } from 'vitest'
import { flip } from '@/battle/sides'
import { RELIABLE_DELIVERY, unreliableDelivery } from '@/battle/testing/channels'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import type { BattleSession } from '../records'
import { armyFromManualEntry } from '../setup/manualArmyEntry'
import { myList } from '../testing'
import { ANSWER_WAIT_MS, beginAnywayOffered } from './proposals'
import { armyListWithId, createFourPhones, createTwoPhones, type SetupPhone } from './testing'

// Vitest hoists these mocks above the imports, so the modules under test load with them. The app
// counts as active throughout, and no other window ever reports anything.
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
vi.mock('@/platform/windows', () => ({ onOtherWindow: () => () => {}, tellOtherWindows: () => {} }))
vi.spyOn(console, 'log').mockReturnValue()

/**
 * Advances the fake clock instead of really waiting. The async variant also lets promise callbacks
 * run between timers, which replies between phones may depend on.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

interface Table {
  channels: Awaited<ReturnType<typeof createTwoPhones>>['channels']
  phones: SetupPhone[]
}

type Act = (phone: SetupPhone, chance: RandomSource, table: Table) => string | undefined

/**
 * A random player does something, then some time passes. With two phones, this can be long enough for a player to begin
 * the battle although the other hasn't answered.
 */
const byOne =
  (act: Act): CourseMove<Table> =>
  async (table, chance) => {
    // Time passes even if the action didn't apply. About three in four pauses stay below 50 ms, so
    // players can act almost at once; the rest can last many seconds.
    const phone = chance.oneOf(table.phones)
    const did = act(phone, chance, table)
    const longest = table.phones.length > 2 ? 10_000 : 40_000
    await wait(chance.oneIn(4) ? chance.below(longest) : chance.below(50))
    return did && `${phone.setup.myName} ${did}`
  }

/** An action that players take only in the setup, before they play or watch a battle. */
const inSetup = (act: Act) =>
  byOne((phone, ...more) => (phone.session || phone.beginning.trackedIn ? undefined : act(phone, ...more)))

// ---- What players do ----

const choosesGame = inSetup((phone, chance) => {
  // The template text joins the values with a comma, so the last entry reads "chooses Mirrored
  // World,Sabotage".
  const game = chance.oneOf([
    { pointsLimit: 1000 },
    { pointsLimit: 2000 },
    { terrainLayout: 'B' },
    { terrainLayout: 'C' },
    { twist: 'Scrambled Communications' },
    { twist: 'Mirrored World', twistMission: 'Sabotage' },
  ] as const)
  phone.choose(game)
  return `chooses ${Object.values(game)}`
})

const choosesSides = inSetup((phone, chance) => {
  // Both values are relative to the phone that chooses. Two phones that both say 'me' therefore
  // contradict each other, and the draws here make such clashes common.
  const [firstTurn, defender] = [
    chance.oneOf(['me', 'opponent'] as const),
    chance.oneOf(['me', 'opponent'] as const),
  ]
  phone.choose({ firstTurn, defender })
  return `sets first turn: ${firstTurn}, defender: ${defender}`
})

const picksList = inSetup((phone, chance) => {
  const { factionId, units } = phone.setup.list!
  // Each player has just three possible ids, so a later pick can bring back an earlier id with a
  // different disposition.
  const id = `${phone.setup.myName}${chance.below(3)}`
  const disposition = chance.oneOf(['Take and Hold', 'Reconnaissance', 'Purge the Foe'])
  phone.setList(
    armyListWithId(id, factionId, { disposition, units: units.map((unit) => ({ ...unit, uid: id })) }),
  )
  return `picks the list ${id} with ${disposition}`
})

const proposes = inSetup(({ linked }) => {
  linked.beginnings.propose()
  return 'proposes to begin the game'
})

/**
 * The text reads the name after accept() has run, but from the `beginning` taken before it, so
 * that object must still hold the proposal at that point.
 */
const confirms = inSetup(({ linked, beginning }) => {
  if (!beginning.incoming) return undefined
  linked.beginnings.accept()
  return `confirms ${beginning.incoming.name}’s game`
})

const refuses = inSetup(({ linked, beginning }) => {
  if (!beginning.incoming) return undefined
  linked.beginnings.refuse()
  return 'refuses the proposed game'
})

const putsAside = inSetup(({ linked, beginning }) => {
  if (!beginning.incoming) return undefined
  linked.beginnings.putAside('muster')
  return 'puts the proposal aside'
})

const waitsNoLonger = inSetup(({ linked, beginning }) => {
  if (beginning.askedAt === undefined) return undefined
  linked.beginnings.stopWaiting()
  return 'stops waiting for an answer'
})

/**
 * Asks beginAnywayOffered as well as measuring the wait, because the offer also depends on when
 * the other side's preparations were last seen.
 */
const beginsAnyway = inSetup(({ linked, beginning: { askedAt }, room }) => {
  const isLong = askedAt !== undefined && Date.now() - askedAt >= ANSWER_WAIT_MS
  if (!beginAnywayOffered(isLong, room.prepSeenAt, Date.now())) return undefined
  linked.beginnings.beginAnyway()
  return 'begins without an answer'
})

const startsAnew = inSetup((phone) => {
  phone.restart()
  return 'restarts the app'
})

/**
 * Not limited to the setup: the connection can also change during a battle. About one draw in
 * three takes the phone offline.
 */
const changesConnection = byOne(({ phone }, chance) => {
  const isOnline = !chance.oneIn(3)
  phone.online(isOnline)
  return isOnline ? 'is online' : 'is offline'
})

/** Edits the player's list, even during the battle. An edit on another device arrives the same way. */
const editsList = byOne((phone, chance) => {
  // Either reverses a copy of the units, as reverse() would otherwise change the stored array, or
  // adds a copy of the first unit, which needs a list that isn't empty. The name grows by a "+"
  // with each edit, so comparing names later shows whether the latest edit has arrived.
  const list = phone.setup.list!
  const units = chance.oneIn(2)
    ? [...list.units].reverse()
    : [...list.units, { ...list.units[0]!, uid: `more${Date.now()}` }]
  phone.setList({ ...list, units, name: `${list.name}+`, updatedAt: new Date().toISOString() })
  return `edits the list, which has ${units.length} units`
})

const playsOn = byOne(({ phone, session }) => {
  if (!session) return undefined
  phone.now.advancePhase()
  return 'goes to the next phase'
})

const scores = byOne(({ phone, session }, chance) => {
  if (!session) return undefined
  const points = chance.below(10)
  phone.now.scorePrimary(points)
  return `scores ${points}`
})

/** Goes to the next phase, but not beyond the turn with which the battle has begun. */
const playsFirstTurn: CourseMove<Table> = (table, chance) =>
  table.phones.some(({ session }) => session?.phase === 'end') ? undefined : playsOn(table, chance)

// ---- Checks ----

/** Restores the network, and lets everyone who isn't playing yet begin. */
async function letBegin({ channels, phones }: Table, waiting: () => SetupPhone[]) {
  // Delivery becomes reliable before the phones go online, so that whatever they send on
  // reconnecting isn't lost.
  channels.weather = RELIABLE_DELIVERY
  for (const { phone } of phones) phone.online(true)
  await wait(30_000)
  // `waiting` is called afresh each time because sessions appear between rounds. With two idle
  // phones, the first round proposes, the second accepts, and the loop ends. After ten rounds it
  // gives up silently, and the caller's checks have to fail.
  for (let tries = 0; tries < 10 && waiting().length; tries++) {
    const [first] = waiting() as [SetupPhone]
    const asked = waiting().find(({ beginning }) => beginning.incoming)
    if (asked) asked.linked.beginnings.accept()
    else {
      // The course may have left these choices unset, so they are filled in before proposing.
      first.choose({ firstTurn: 'me', defender: 'me' })
      first.linked.beginnings.propose()
    }
    await wait(10_000)
  }
  await wait(30_000)
}

/** The parts of the game on which the phones of both sides must agree. `isOther` swaps the sides. */
function gameOf(session: BattleSession, isOther = false) {
  // A missing defender counts as 'me'. It thus matches 'opponent' on the other side's phone, which
  // flip() turns into 'me'.
  const { pointsLimit, twist, terrainLayout, firstTurn, defender = 'me', ...fields } = session
  const {
    primaryMission,
    opponentPrimaryMission,
    rosterId,
    myPartnerArmy,
    opponentArmy,
    opponentPartnerArmy,
  } = fields
  // The player's own side comes first. One phone's rosterId is therefore compared with the listId
  // that the other phone holds for its opponent.
  const sides = [
    { mission: primaryMission, armies: [rosterId, myPartnerArmy?.listId] },
    { mission: opponentPrimaryMission, armies: [opponentArmy?.listId, opponentPartnerArmy?.listId] },
  ]
  return {
    pointsLimit,
    twist,
    terrainLayout,
    turnAndDefender: isOther ? [flip(firstTurn), flip(defender)] : [firstTurn, defender],
    sides: isOther ? sides.reverse() : sides,
  }
}

async function expectOneGame([one, other]: SetupPhone[]) {
  // Both players gain a command point after the battle has begun. This tests that changes still
  // travel both ways, beyond the phones having started with equal settings.
  for (const { phone } of [one!, other!]) phone.now.adjustCp('me', 1)
  await wait(1000)
  const [ours, theirs] = [one!.session!, other!.session!]
  expect(gameOf(ours)).toEqual(gameOf(theirs, true))
  expect([ours.me.cp, ours.opponent.cp]).toEqual([theirs.opponent.cp, theirs.me.cp])
}

const MOVES = [
  [4, choosesGame],
  [4, choosesSides],
  [8, proposes],
  [8, confirms],
  [2, refuses],
  [2, putsAside],
  [3, waitsNoLonger],
  [3, startsAnew],
  [8, changesConnection],
] as const

/** Makes messages get lost from now on, and sets each phone's clock to a random time. */
function tableOf(channels: Table['channels'], phones: SetupPhone[], chance: RandomSource): Table {
  // The minutes run from 10 to 59, so they always have two digits and the time stays valid. Clocks
  // can differ by up to 49 minutes, and the phones must agree regardless.
  channels.weather = unreliableDelivery(chance)
  for (const phone of phones) phone.setClock(`2026-03-01T10:${10 + chance.below(50)}:00.000Z`)
  return { channels, phones }
}

const clear = ({ phones }: Table) => {
  for (const phone of phones) phone.stop()
}

playRandomCourses('two linked phones begin the same game', {
  times: 25,
  length: 40,
  async begin(chance) {
    const { channels, ana, bo } = await createTwoPhones(wait)
    return tableOf(channels, [ana, bo], chance)
  },
  moves: [...MOVES, [4, picksList], [4, beginsAnyway]],
  async end(table) {
    const { phones } = table
    await letBegin(table, () => phones.filter(({ session }) => !session))
    await expectOneGame(phones)
    // Each phone must have begun exactly once, even if proposals or answers were repeated or came
    // late.
    expect(phones.map(({ begun }) => begun)).toEqual([1, 1])
  },
  clear,
})

playRandomCourses('two linked phones that both begin without an answer play the same game', {
  times: 15,
  length: 20,
  async begin(chance) {
    const { channels, ana, bo } = await createTwoPhones(wait)
    const table = tableOf(channels, [ana, bo], chance)
    // The phones go offline before anything is chosen, so neither learns of the other's choices or
    // proposal and their games can start out different.
    for (const { phone } of table.phones) phone.online(false)
    for (let choices = 0; choices < 6; choices++) await choosesGame(table, chance)
    for (const { choose, linked } of table.phones) {
      choose({ firstTurn: chance.oneOf(['me', 'opponent']), defender: chance.oneOf(['me', 'opponent']) })
      linked.beginnings.propose()
    }
    await wait(ANSWER_WAIT_MS)
    for (const { linked } of table.phones) linked.beginnings.beginAnyway()
    return table
  },
  moves: [
    [4, playsFirstTurn],
    [2, scores],
    [4, changesConnection],
    [1, editsList],
  ],
  async end(table) {
    // Both already play, so nobody is waiting: this just restores the network and lets a minute
    // pass.
    await letBegin(table, () => [])
    await expectOneGame(table.phones)
  },
  clear,
})

playRandomCourses(
  'in a doubles game with four phones, one phone of each pair tracks the battle, and the other one watches',
  {
    times: 6,
    length: 40,
    async begin(chance) {
      const { channels, ana, ash, bo, bea, code } = await createFourPhones(wait)
      // With Imotekh, a player gains an extra command point in each of their own turns.
      const { units } = myList('necrons', [{ name: 'Imotekh the Stormlord' }])
      ana.setList(armyListWithId('Ana', 'necrons', { units }))
      ash.setList(armyListWithId('Ash', 'necrons', { units }))
      ash.linked.room.join(code, 'host')
      bo.linked.room.join(code, 'away')
      bea.linked.room.join(code, 'away')
      // Leaves time for the armies to be exchanged before tableOf makes messages get lost.
      await wait(3000)
      return tableOf(channels, [ana, ash, bo, bea], chance)
    },
    moves: [...MOVES, [8, playsOn], [4, editsList]],
    async end(table) {
      const { phones } = table
      const pairs = [phones.slice(0, 2), phones.slice(2)]
      // A pair waits only while neither of its phones has a session. Once one tracks the battle,
      // its teammate mustn't propose another.
      await letBegin(table, () => pairs.filter((pair) => !pair.some(({ session }) => session)).flat())
      const does = ({ session, beginning }: SetupPhone) =>
        session ? 'tracks' : beginning.trackedIn ? 'watches' : 'neither'
      // Sorting allows either phone of a pair to be the tracker, while two trackers or two
      // watchers fail.
      for (const pair of pairs) expect(pair.map(does).sort()).toEqual(['tracks', 'watches'])
      const trackers = phones.filter(({ session }) => session)
      await expectOneGame(trackers)
      expect(trackers.map(({ session }) => session!.opponentArmy!.name)).toEqual(
        trackers.map(({ setup }) => setup.list!.name).reverse(),
      )
    },
    clear,
  },
)

interface Late extends Table {
  code: string
}

/**
 * Relies on the order of the phones: 0 and 1 are Ana and Ash on the host team, 2 and 3 are Bo and
 * Bea.
 */
const joins = ({ phones, code }: Late, at: number) =>
  phones[at]!.linked.room.join(code, at < 2 ? 'host' : 'away')

const comesOrLeaves: CourseMove<Late> = async (table, chance) => {
  // Yields 1 to 3, so Ana never leaves by this move.
  const at = 1 + chance.below(3)
  const { linked, room, setup } = table.phones[at]!
  // Do nothing without a connection: the other phones wouldn't hear that this one comes or leaves.
  if (room.failing) return undefined
  const isHere = room.phase !== 'idle'
  if (isHere) linked.room.reset()
  else joins(table, at)
  await wait(chance.below(10_000))
  return `${setup.myName} ${isHere ? 'leaves the room' : 'joins the room'}`
}

const clocksAreSet: CourseMove<Late> = (_, chance) => {
  // Moves the date by 7,200,000 ms either way without firing timers. Pending delays stay as they
  // were, but code that compares Date.now() with a stored time sees the jump.
  vi.setSystemTime(Date.now() + chance.oneOf([-2, 2]) * 3_600_000)
  return 'the clocks jump by two hours'
}

/** Changes whether Ana is alone on her team, which is possible only while the room's sheet is open. */
const ticksSolo: CourseMove<Late> = async ({ phones: [ana] }, chance) => {
  if (ana!.room.phase !== 'waiting') return undefined
  const soloTeam = ana!.choices.soloTeam ? undefined : true
  ana!.choose({ soloTeam })
  await wait(chance.below(5000))
  return soloTeam ? 'Ana is alone' : 'Ana has a teammate'
}

/** Restarts a phone once the messages on their way have arrived. */
const comesBack: CourseMove<Late> = async (table, chance) => {
  const at = chance.below(4)
  const phone = table.phones[at]!
  const { phase } = phone.room
  if (phase === 'idle') return undefined
  table.channels.drop(phone.phone.client)
  await wait(4000)
  phone.restart()
  // Gives the restarted phone a moment to return by itself before its phase decides whether it
  // must join by hand.
  await wait(10)
  // A phone returns to its room by itself only if all armies had been exchanged before.
  if (phone.room.phase === 'idle') joins(table, at)
  await wait(chance.below(10_000))
  return `${phone.setup.myName} restarts the app`
}

playRandomCourses('all phones know who plays, even if a teammate joins late or has no phone', {
  times: 15,
  length: 20,
  async begin(chance): Promise<Late> {
    const { channels, ana, ash, bo, bea, code } = await createFourPhones(wait)
    // In about half the runs, Ash's army is entered by hand, so his phone may later have to
    // replace it.
    const typed = chance.oneIn(2)
      ? armyFromManualEntry(
          { playerName: 'Ash', armyName: '', faction: 'orks', detachments: [], disposition: '' },
          '11e',
        )
      : undefined
    ana.choose({ soloTeam: true, myPartnerArmy: typed })
    const isLate = chance.oneIn(2)
    if (isLate) bo.choose({ soloTeam: true })
    for (const phone of isLate ? [bo] : [bo, bea]) phone.linked.room.join(code, 'away')
    // Doesn't go through tableOf: here the disruption comes from phones that leave, restart or go
    // offline, and from clock jumps.
    return { channels, phones: [ana, ash, bo, bea], code }
  },
  moves: [
    [3, comesOrLeaves],
    [2, ticksSolo],
    [3, comesBack],
    [4, changesConnection],
    [2, picksList],
    [1, clocksAreSet],
  ],
  async end(table) {
    const { phones } = table
    for (const { phone } of phones) phone.online(true)
    const [ana, ash, bo, bea] = phones as [SetupPhone, SetupPhone, SetupPhone, SetupPhone]
    // Ash is left out on purpose, so the course can end with three phones as well as four.
    for (const at of [0, 2, 3]) if (phones[at]!.room.phase === 'idle') joins(table, at)
    await wait(30_000)
    // The room's sheet shows what it is still waiting for, so the players correct their choice.
    if (bo.room.phase === 'waiting') bo.choose({ soloTeam: undefined })
    await wait(10_000)
    // Ana first says that she has a teammate. If Ash isn't in the room after ten seconds, she goes
    // back to playing alone, so the final state fits whoever is there.
    if (ana.room.phase === 'waiting') {
      ana.choose({ soloTeam: undefined })
      await wait(10_000)
      if (ash.room.phase === 'idle') ana.choose({ soloTeam: true })
    }
    await wait(30_000)
    const here = phones.filter(({ room }) => room.phase !== 'idle')
    expect(here.map(({ room }) => room.phase)).toEqual(here.map(() => 'connected'))
    const partner = ana.choices.myPartnerArmy
    // With all four present, the army sent by Ash's phone must have won over one entered by hand.
    if (here.length === 4) expect(partner?.name).toBe(ash.setup.list!.name)
    for (const { choices } of [bo, bea]) {
      const names = [choices.opponentArmy, choices.opponentPartnerArmy].map((army) => army?.name)
      // Sorted because the two opponents may fill either slot. If Ana has no partner army, both
      // arrays hold undefined in its place.
      expect(names.sort()).toEqual([ana.setup.list!.name, partner?.name].sort())
    }
  },
  clear,
})
