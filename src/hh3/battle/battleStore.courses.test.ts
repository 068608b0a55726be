import { expect, vi } from 'vitest'
import { createChannels, RELIABLE_DELIVERY } from '@/battle/testing/channels'
import {
  type CourseMove,
  type Courses,
  playRandomCourses,
  type RandomSource,
} from '@/platform/testing/courses'
import { type AppInWindow, appInTwoWindows } from '@/platform/testing/windows'
import { testForce } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { createPhone, type Phone } from '../testing/phone'
import { model, unit } from '../testing/records'
import { readHH3Session } from './readSession'
import { type HH3BattleSession, type HH3Side, hh3LogText } from './records'
import {
  advance,
  correctVictoryPoints,
  counterOffensive,
  endEarly,
  logged,
  markPsychicUsed,
  mayDeclareCounterOffensive,
  scoreObjectives,
  scoreSecondaryObjective,
  setCondition,
  setMarkerControl,
  setSortie,
  suddenDeath,
  takeBackSecondary,
} from './session'
import { toggleMark } from './statuses'
import { unitConditionOf } from './units'
import { hullPointsLeft, loseHullPoints } from './vehicles'

vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
vi.spyOn(console, 'log').mockImplementation(() => {})

/** Two players at one battle, each with a phone, and others who watch it on theirs. */
interface Table {
  channels: ReturnType<typeof createChannels>
  code: string
  players: [Phone, Phone]
  /** Player One may have the app open in two windows. The one in front comes first. */
  windows: AppInWindow<Phone>[]
  watchers: readonly Phone[]
  /** Log lines of the losses that nobody has undone, each with the player who noted it. */
  losses: Map<string, string>
  noted: number
  /** What `ownMarks` should return for each side, on all phones. */
  own: [unknown, unknown]
}

const openings = await appInTwoWindows(async () => (await import('../testing/phone')).createPhone)

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

const [wolves, machines] = [
  testForce({ id: 'a', name: 'Wolves', pointsLimit: 2000 }),
  testForce({ id: 'b', name: 'Machines', pointsLimit: 3000, legion: 'mechanicum' }),
]
const NAMES = [wolves.name, machines.name] as const
const SHOOT_BACK = TEST_PACK.battle!.reactions!.find(({ name }) => name === 'Shoot Back')!
const HULL_POINTS = 5
const tank = { ...unit('Tank', 'Armour'), models: [model('Tank', { vehicle: { HP: `${HULL_POINTS}` } })] }

const linesOf = ({ log }: HH3BattleSession) => log.map(hh3LogText)

async function begin(chance: RandomSource): Promise<Table> {
  const channels = createChannels()
  const one = await openings[0](channels, 'One')
  const players: [Phone, Phone] = [one, createPhone(channels, 'Two')]
  const watchers = [createPhone(channels, 'A friend'), createPhone(channels, 'Another friend')]
  await wait(20)
  const code = players[0].store.createLink()
  players[0].store.start(TEST_PACK, [wolves, machines], 0, TEST_PACK.battle!.missions![0]!)
  // Begin some battles close to their end, since some moves are only possible in the last turn.
  for (let steps = chance.oneOf([0, 0, 80, 100]); steps > 0; steps--) {
    players[0].store.change(advance(TEST_PACK))
    await wait(1)
  }
  players[1].store.joinLink(code, 1)
  await wait(2000)
  channels.weather = () => chance.oneOf([[1], [1], [], [1, 40], [300], [1200]])
  const windows = [one]
  if (chance.oneIn(2)) {
    const behind = await openings[1](channels, 'One', one.storage)
    behind.turn('background')
    windows.push(behind)
    await wait(100)
  }
  const table: Table = {
    channels,
    code,
    players,
    windows,
    watchers,
    losses: new Map(),
    noted: 0,
    own: [undefined, undefined],
  }
  for (const side of [0, 1] as const) table.own[side] = ownMarks(players[side].session, side)
  return table
}

/** The state of the unit and the objective that only this side's player changes in these tests. */
const ownMarks = (session: HH3BattleSession, side: HH3Side) => {
  const { statuses: _, ...marks } = unitConditionOf(session, `${side}:own`)
  const { sorties = {}, psychicUsed = {}, mission } = session
  return {
    marks,
    sortie: sorties[`${side}:own`],
    psychic: psychicUsed[`${side}:own`],
    marker: mission.control[`m${side + 1}`],
  }
}

// ---- What players do ----

/** Lets one of the two players do something. A player who has left the battle by mistake rejoins it instead. */
const player =
  (
    tap: (at: Phone, side: HH3Side, chance: RandomSource, table: Table) => string | undefined,
  ): CourseMove<Table> =>
  async (table, chance) => {
    const side = chance.oneOf([0, 1] as const)
    const at = table.players[side]
    const did = hasLeft(at) ? comesBack(at, table.code) : at.session && tap(at, side, chance, table)
    if (at.session) table.own[side] = ownMarks(at.session, side)
    await wait(1)
    return did && `${at.name} ${did}`
  }

/** Whether this phone is out of the room because one of the two players has ended the battle. */
const hasLeft = ({ session, state: { link, endedByOther } }: Phone) => !link && (!session || endedByOther)

function comesBack({ store }: Phone, code: string): string {
  store.joinLink(code, store.sideIn(code))
  return 'comes back to the battle'
}

const changes = (did: string, change: (session: HH3BattleSession) => HH3BattleSession) =>
  player((at) => {
    at.store.change(change)
    return did
  })

function noteLoss(at: Phone, table: Table): string {
  table.noted += 1
  const line = `Loss ${table.noted}.`
  table.losses.set(line, at.name)
  at.store.change((session) => {
    const condition = unitConditionOf(session, '0:squad')
    const hullPointsLost = (condition.hullPointsLost ?? 0) + 1
    return logged({ key: line })(setCondition('0:squad', { ...condition, hullPointsLost })(session))
  })
  return `notes ${line}`
}

const takesBack = player((at, _side, _chance, { losses }) => {
  const before = linesOf(at.session)
  at.store.undo()
  const left = linesOf(at.session)
  const gone = before.filter((line) => losses.has(line) && !left.includes(line))
  const last = [...losses.keys()]
    .filter((line) => losses.get(line) === at.name)
    .slice(-gone.length || Infinity)
  expect(gone, 'one takes back what they have noted last').toEqual(last)
  for (const line of gone) losses.delete(line)
  return `undoes a step, which removes [${gone}]`
})

const hitsTank = player((at, _, chance) => {
  const { hullPointsLost: lost = 0 } = unitConditionOf(at.session, '1:tank')
  const by = lost === HULL_POINTS || (lost && chance.oneIn(2)) ? -1 : 1
  at.store.change((session) => {
    const condition = loseHullPoints(tank, unitConditionOf(session, '1:tank'), by)
    const vars = { unit: 'Tank', left: hullPointsLeft(tank, condition), max: HULL_POINTS }
    return logged({ key: '{unit}: {left} of {max} left.', vars })(setCondition('1:tank', condition)(session))
  })
  return by > 0 ? 'hits the tank' : 'mends the tank'
})

const reacts = player((at, _, chance) => {
  const key = `${chance.below(2)}:x:${chance.below(9)}`
  return at.store.declare(SHOOT_BACK, key, 'Magos') === undefined ? `reacts with ${key}` : undefined
})

const marksSecondary = player((at, _, chance) => {
  const side = chance.oneOf([0, 1] as const)
  const key = chance.oneOf(['giantKiller', 'slayTheWarlord'] as const)
  const isScored = at.session.mission.secondaries[side].includes(key)
  at.store.change((isScored ? takeBackSecondary : scoreSecondaryObjective)(TEST_PACK, side, key, NAMES[side]))
  return `${isScored ? 'takes back' : 'scores'} ${key} for ${NAMES[side]}`
})

const correctsPoints = player((at, _, chance) => {
  const side = chance.oneOf([0, 1] as const)
  // Subtract only from a high score: points stop at zero, so corrections made on both phones wouldn't add up there.
  const by = at.session.mission.vp[side] > 9 && chance.oneIn(2) ? -1 : 1
  at.store.change(correctVictoryPoints(side, by, NAMES[side]))
  return `corrects the points of ${NAMES[side]} by ${by}`
})

const declaresCounterOffensive = player((at, side) => {
  if (!mayDeclareCounterOffensive(at.session, side)) return
  at.store.change(counterOffensive(side, NAMES[side]))
  return 'declares a Counter Offensive'
})

const marksOwn = player((at, side, chance) => {
  const key = `${side}:own`
  const { mission } = at.session
  const marker = `m${side + 1}`
  const mark = chance.oneOf(['destroyed', 'lockedInCombat', 'embarked'] as const)
  const [did, change] = chance.oneOf([
    [mark, (now: HH3BattleSession) => setCondition(key, toggleMark(unitConditionOf(now, key), mark))(now)],
    ['sends a flyer', setSortie(key, { tn: 3, assignment: 'strike' })],
    ['takes a flyer back', setSortie(key, { tn: 2 + chance.below(5) })],
    ['uses a power', markPsychicUsed(key)],
    [
      'takes or leaves an objective',
      setMarkerControl(marker, mission.control[marker] === side ? null : side),
    ],
  ] as const)
  at.store.change(change)
  return `marks: ${did}`
})

const endsByMistake = player((at, _side, _chance, { players, windows }) => {
  // Skip this move if Player One has two windows open. The second one would keep playing Side One, so the player
  // couldn't rejoin that side.
  if (windows.length > 1 || players.some(({ session, state }) => !session || !state.link)) return
  at.store.end()
  return 'ends the battle by mistake'
})

// ---- What happens to phones ----

const anyPhone =
  (
    happens: (at: Phone, chance: RandomSource, table: Table) => string | undefined | Promise<string>,
  ): CourseMove<Table> =>
  async (table, chance) => {
    const at = chance.oneOf([...table.players, ...table.watchers])
    const did = await happens(at, chance, table)
    return did && `${at.name} ${did}`
  }

const losesNetwork = anyPhone((at, _, table) => {
  connect(at, table, false)
  return 'goes offline'
})
const findsNetwork = anyPhone((at, _, table) => {
  connect(at, table, true)
  return 'goes online'
})
const closesApp = anyPhone(async (at) => {
  await at.restart()
  return 'closes the app and opens it again'
})
const leavesPages = anyPhone(async (at, chance) => {
  at.store.rest()
  await wait(chance.below(500))
  at.store.open()
  return 'leaves the pages of this game for a moment'
})

/** Connects or disconnects a phone, with all of its windows. */
const connect = (at: Phone, { windows }: Table, online: boolean) => {
  for (const phone of windows.some((window) => window === at) ? windows : [at]) phone.online(online)
}

const changesWindow: CourseMove<Table> = async (table, chance) => {
  const [front, behind] = table.windows
  if (!front || !behind) return undefined
  await wait(100)
  front.turn('background')
  // The player may leave both windows in the background for a while.
  if (chance.oneIn(2)) await wait(chance.below(90_000))
  behind.turn('active')
  table.windows = [behind, front]
  table.players[0] = behind
  await wait(100)
  return 'One switches to the other window'
}

const watches: CourseMove<Table> = ({ watchers, code }, chance) => {
  const at = chance.oneOf(watchers)
  if (at.state.link) at.store.unlink()
  else at.store.joinLink(code, 'watch')
  return `${at.name} ${at.state.link ? 'comes to watch' : 'leaves'}`
}

const timePasses: CourseMove<Table> = async (_, chance) => {
  const ms = chance.oneOf([5, 40, 100, 160, 400, 10_000])
  await wait(ms)
  return `${ms} ms pass`
}

// ---- Checks ----

const PASSES = ['The player turn passes.', 'Battle Turn {battleTurn} begins.']

/** Checks that the battle's numbers match its log, and that the score in each line follows from the line before. */
function expectByTheLog({ log, mission, ledgers, turn, conditions }: HH3BattleSession) {
  const said = log.flatMap((line) => line.said ?? [])
  let score: unknown[] = [0, 0]
  for (const { vars = {} } of said.filter((line) => line.vars?.vp !== undefined)) {
    const { label, points, scored, lost, vp, vp2 } = vars
    const more = Number(scored ?? 0) - Number(lost ?? 0)
    const next = score.map((points, side) => Number(points) + (label === NAMES[side] ? more : 0))
    if (more) expect([vp, vp2], JSON.stringify(vars)).toEqual(next)
    score = [vp, vp2]
    if (points !== undefined) expect(points, JSON.stringify(vars)).toBe(label === NAMES[0] ? vp : vp2)
  }
  expect(mission.vp, 'the score is the one told last').toEqual(score)
  expect((turn.battleTurn - 1) * 2 + turn.activeSide, 'each passed turn is told').toBe(
    said.filter(({ key }) => PASSES.includes(key)).length,
  )
  const told = (text: string) => said.filter(({ key }) => key.includes(text)).length
  expect(told('The battle ends'), 'the end is told once').toBe(turn.over ? 1 : 0)
  expect(told('Counter Offensive')).toBe(mission.counterOffensive === null ? 0 : 1)
  const points = ledgers.map(
    ({ pool, owed = 0, unitReacted }) => pool - owed + Object.keys(unitReacted).length,
  )
  expect(points, 'each reaction has cost a point').toEqual([2, 2])
  const { hullPointsLost = 0, hits = [], destroyed = false } = unitConditionOf({ conditions }, '1:tank')
  expect([hits.length, destroyed]).toEqual([hullPointsLost, hullPointsLost === HULL_POINTS])
  const left = said.findLast(({ vars }) => vars?.max !== undefined)?.vars?.left ?? HULL_POINTS
  expect(left, 'what the tank has left is told last').toBe(HULL_POINTS - hullPointsLost)
}

function expectEntered(session: HH3BattleSession, { losses, own }: Table) {
  const told = linesOf(session).filter((line) => line.startsWith('Loss'))
  expect(told.sort()).toEqual([...losses.keys()].sort())
  expect(unitConditionOf(session, '0:squad').hullPointsLost ?? 0).toBe(losses.size)
  for (const side of [0, 1] as const) expect(ownMarks(session, side)).toEqual(own[side])
  expectByTheLog(session)
}

/** Normalised, so that the order in which changes arrived makes no difference. */
const shown = ({ session }: Phone) => readHH3Session(session, true)

async function playOn(table: Table) {
  const { channels, code, players, watchers } = table
  for (const at of [...players, ...watchers]) connect(at, table, true)
  await wait(30_000)
  channels.weather = RELIABLE_DELIVERY
  await wait(30_000)
  for (const at of players.filter(hasLeft)) comesBack(at, code)
  for (const { state, store } of watchers) if (!state.link) store.joinLink(code, 'watch')
  await wait(60_000)
  const states = () => channels.sent.filter(({ event }) => event === 'hh3state').length
  const before = states()
  await wait(60_000)
  expect(states(), 'once all know the same, no phone sends it again').toBe(before)
  const [one, two] = players
  for (const at of [two, ...watchers]) expect(shown(at), at.name).toEqual(shown(one))
  expectEntered(one.session, table)
}

/** One player ends the battle while the other, who is offline, still has something to enter. */
async function recordBoth(table: Table, chance: RandomSource) {
  const { channels, players } = table
  const [first, last] = chance.oneIn(2) ? players : players.toReversed()
  connect(last!, table, false)
  first!.store.end('first')
  await wait(10_000)
  noteLoss(last!, table)
  for (const at of players) connect(at, table, true)
  await wait(30_000)
  channels.weather = RELIABLE_DELIVERY
  await wait(30_000)
  expect(last!.state.endedByOther).toBe(true)
  last!.store.end('last')
  await wait(60_000)
  expect(first!.records.first).toEqual(last!.records.last)
  expectEntered(last!.records.last!, table)
}

const moves: Courses<Table>['moves'] = [
  [20, timePasses],
  [6, player((at, _side, _chance, table) => noteLoss(at, table))],
  [5, takesBack],
  [5, hitsTank],
  [4, changes('goes on to the next step', advance(TEST_PACK))],
  [2, reacts],
  [2, marksSecondary],
  [1, correctsPoints],
  [3, marksOwn],
  [1, changes('gives the middle objective to Wolves', setMarkerControl('m3', 0))],
  [1, changes('scores', scoreObjectives(TEST_PACK))],
  [1, changes('ends the game early', endEarly)],
  [1, changes('declares Sudden Death', suddenDeath(1))],
  [1, declaresCounterOffensive],
  [
    1,
    changes('scores and goes on to the next step', (session) =>
      advance(TEST_PACK)(scoreObjectives(TEST_PACK)(session)),
    ),
  ],
  [2, losesNetwork],
  [4, findsNetwork],
  [1, closesApp],
  [1, leavesPages],
  [2, watches],
  [3, changesWindow],
]

function clear({ players, windows, watchers }: Table) {
  for (const at of [...windows, players[1], ...watchers]) at.stop()
}

playRandomCourses('a linked battle is the same on all phones, and has everything that its players entered', {
  times: 20,
  length: 80,
  begin,
  moves: [...moves, [1, endsByMistake]],
  end: playOn,
  clear,
})

playRandomCourses('both records of a linked battle have everything that its players entered', {
  times: 20,
  length: 80,
  begin,
  moves,
  end: recordBoth,
  clear,
})
