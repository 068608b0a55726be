import { expect, vi } from 'vitest'
import { resultFromScores } from '@/basics/gameResult'
import { canCorrect, gameToReport, type ReportedScores, reportBy } from '@/events/handReports'
import { organizerRounds, pickEventOpponent, unplayedRoundsOf } from '@/events/league'
import { planRound } from '@/events/nextRound'
import type { EventPage, Pairing } from '@/events/records'
import { seatResultFromScores } from '@/events/seatResult'
import { eventPage } from '@/events/service/reads'
import { recordLeagueGame, updatePairing } from '@/events/service/results'
import { createRoundPairings, deleteOrganizerRound } from '@/events/service/rounds'
import { reportGameByHand } from '@/events/service/sendReport'
import {
  asPlayer,
  type Connection,
  createRunningEvent,
  got,
  type Scores,
  signUpPlayers,
} from '@/events/service/testing'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { createOutbox } from '@/w40k/battle/public/outbox'
import type { BattleRecord } from '@/w40k/battle/records'
import { rulingCorrections, typedScoreCorrections } from './applyRulingsToLog'

vi.mock('@/backend/client', async () => (await import('@/events/service/testing')).backendClientMock)

const { host, ...players } = signUpPlayers('host', 'ann', 'bob', 'eve')
type Name = keyof typeof players
const NAMES = Object.keys(players) as Name[]

/**
 * A game as it was really played. Every report of game 3 has scores from 60 to 69, so each game can be recognised by
 * its scores.
 */
interface Game {
  number: number
  sides: readonly [Name, Name]
  trackers: { device: Device; link: Partial<BattleRecord> }[]
  /** Set once the game has ended. */
  scores?: Scores
  isTold?: boolean
  /** Whether a player typed in the result by hand. The battle logs may then show other scores. */
  isTyped?: boolean
}

/** Each player has two devices, which share the battle log through the account. */
interface Device {
  owner: Name
  line: Connection
  /** Minutes by which the device's clock is ahead. */
  clock: number
  log: BattleRecord[]
  /** The app may be open in two windows, which share what they store. */
  windows: ReturnType<typeof createOutbox>[]
  /** The event as last loaded on this device. */
  page: EventPage
}

interface League {
  id: string
  code: string
  entries: Record<Name, string>
  /** The battle log stored in each player's account. */
  logs: Record<Name, BattleRecord[]>
  devices: Device[]
  games: Game[]
  /** Trackers that are still open although somebody else has already reported their games. */
  open: { game: Game; close(): Promise<void> }[]
  /** The organizer's rulings, by the id of the event's game. */
  rulings: Map<string, Scores>
}

const pass = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000)

const scoresOf = ({ number }: Game, chance: RandomSource): Scores => [
  number * 20 + chance.below(10),
  number * 20 + chance.below(10),
]
const numberOf = (score: number) => Math.floor(score / 20)
const numbersIn = ({ p1Score, p1Report, p2Report }: Pairing) => [
  ...new Set([p1Score, p1Report?.p1, p2Report?.p1].flatMap((score = 0) => numberOf(score) || [])),
]
const rowOf = ({ pairings }: EventPage, { number }: Game) =>
  pairings.find((row) => numbersIn(row).includes(number))

/** The scores from the view of one player. */
const turned = ([first, second]: Scores, isFirst: boolean): ReportedScores =>
  isFirst ? { mine: first, theirs: second } : { mine: second, theirs: first }

// ---- Devices ----

const on = <T>({ owner, line }: Device, work: () => Promise<T>, over = line) =>
  asPlayer(players[owner], work, over)

const timeIn = (minutes: number, from = Date.now()) => new Date(from + minutes * 60_000).toISOString()

/** The battle with its times moved back by as much as the device's clock is ahead. */
const seenBy = ({ clock }: Device, battle: BattleRecord): BattleRecord => ({
  ...battle,
  startedAt: timeIn(-clock, Date.parse(battle.startedAt!)),
  createdAt: timeIn(-clock, Date.parse(battle.createdAt)),
})

function newDevice(owner: Name, page: EventPage, clock: number): Device {
  const storage = createMemoryStore()
  const open = () => createOutbox(storage, () => device.log.map((battle) => seenBy(device, battle)))
  const device: Device = { owner, line: 'good', clock, log: [], windows: [open(), open()], page }
  return device
}

function sync({ logs }: League, device: Device) {
  if (device.line !== 'good') return
  const newest = new Map<string, BattleRecord>()
  for (const battle of [...logs[device.owner], ...device.log])
    if (battle.updatedAt >= (newest.get(battle.id)?.updatedAt ?? '')) newest.set(battle.id, battle)
  device.log = logs[device.owner] = [...newest.values()]
}

async function keep(league: League, device: Device, battle: BattleRecord, over = device.line) {
  device.log = [...device.log.filter(({ id }) => id !== battle.id), battle]
  sync(league, device)
  await on(device, () => device.windows[0]!.tell(seenBy(device, battle)), over)
}

function change(league: League, device: Device, id: string, patch: Partial<BattleRecord>) {
  // Let time pass, so that no two changes have the same timestamp.
  pass(0.1)
  const before = device.log.find((battle) => battle.id === id)!
  return keep(league, device, { ...before, ...patch, updatedAt: new Date().toISOString() })
}

const pageFor = async (code: string) => (await got(host, () => eventPage(code)))!

/** Opens the event on a device, which corrects its log by the organizer's rulings. */
async function look(league: League, device: Device) {
  const { code, entries } = league
  sync(league, device)
  device.page = (await on(device, () => eventPage(code))).data ?? device.page
  for (const [{ id }, scores] of rulingCorrections(device.log, device.page.pairings, entries[device.owner]))
    await change(league, device, id, scores)
}

async function comeBack(league: League, device: Device) {
  device.line = 'good'
  sync(league, device)
  await on(device, () => Promise.all(device.windows.map(({ tellAgain }) => tellAgain())))
}

// ---- What players do ----

const sitDown: CourseMove<League> = async (league, chance) => {
  const { id, games, entries, devices } = league
  const free = NAMES.filter((name) => !games.some(({ sides, scores }) => !scores && sides.includes(name)))
  if (free.length < 2) return
  const first = chance.oneOf(free)
  const second = chance.oneOf(free.filter((name) => name !== first))
  const number = games.length + 1
  const game: Game = { number, sides: [first, second], trackers: [] }
  const roomCode = chance.oneIn(3) ? `${id}${number}` : undefined
  const trackers = roomCode ? game.sides : chance.oneOf([[], [first], [first, second]])
  const { pairings } = await pageFor(league.code)
  for (const name of trackers) {
    const device = chance.oneOf(devices.filter(({ owner }) => owner === name))
    await look(league, device)
    const rounds = unplayedRoundsOf(device.page.pairings, entries[name])
    const opponent = pickEventOpponent(entries[name === first ? second : first], rounds)
    // Don't play for a round whose result is disputed: the app would take this game for the disputed one.
    if (pairings.some(({ id, disputed }) => disputed && id === opponent.eventPairingId)) return
    const startedAt = timeIn(device.clock)
    game.trackers.push({ device, link: { eventId: id, startedAt, roomCode, ...opponent } })
  }
  games.push(game)
  return `${first} and ${second} sit down to game ${number}, tracked by ${trackers.join(' and ') || 'nobody'}`
}

/** If only one of the players tracks the game, the other may type in the result while that tracker is still open. */
async function typeAtTable(league: League, game: Game, chance: RandomSource) {
  const [tracker, second] = game.trackers
  if (!tracker || second || chance.below(3)) return
  const others = league.devices.filter(
    ({ owner }) => owner !== tracker.device.owner && game.sides.includes(owner),
  )
  return await typeResult(league, chance.oneOf(others), game, chance)
}

const finish: CourseMove<League> = async (league, chance) => {
  const { games } = league
  const playing = games.filter(({ scores }) => !scores)
  if (!playing.length) return
  const game = chance.oneOf(playing)
  pass(120)
  game.scores = scoresOf(game, chance)
  game.isTold = game.trackers.length > 0
  let isHeardOf = (await typeAtTable(league, game, chance)) !== undefined
  for (const { device, link } of game.trackers) {
    // The player closes the tracker within 15 minutes. If the game has already been reported, it may take 80.
    pass(isHeardOf && chance.oneIn(4) ? 80 : chance.below(15))
    // Phones that aren't linked may arrive at different scores.
    const counted = !link.roomCode && chance.oneIn(3) ? scoresOf(game, chance) : game.scores
    const { mine: myScore, theirs: opponentScore } = turned(counted, device.owner === game.sides[0])
    const close = async () => {
      const createdAt = timeIn(device.clock)
      const battle = {
        id: `${game.number} ${device.owner} ${link.eventId}`,
        createdAt,
        updatedAt: new Date().toISOString(),
        date: createdAt.slice(0, 10),
        myFactionId: '',
        result: resultFromScores(myScore, opponentScore),
        myScore,
        opponentScore,
        ...link,
      } as BattleRecord
      // The app may be killed while it reports the game: the report may still arrive, but the app gets no answer.
      const isKilled = device.line === 'good' && chance.oneIn(8)
      const over = isKilled ? chance.oneOf<Connection>(['none', 'deaf']) : device.line
      await keep(league, device, battle, over)
      isHeardOf ||= over !== 'none'
    }
    if (isHeardOf && !link.roomCode && chance.oneIn(3)) league.open.push({ game, close })
    else await close()
  }
  return `game ${game.number} ends ${game.scores.join(':')}`
}

const closeLate: CourseMove<League> = async ({ open }, chance) => {
  if (!open.length) return
  const [tracker] = open.splice(chance.below(open.length), 1)
  await tracker!.close()
  return `a tracker of game ${tracker!.game.number} is closed late`
}

const loseConnection: CourseMove<League> = ({ devices }, chance) => {
  const device = chance.oneOf(devices)
  device.line = chance.oneOf(['none', 'deaf'])
  return `a device of ${device.owner} ${device.line === 'none' ? 'goes offline' : 'gets no answers'}`
}

const openApp: CourseMove<League> = async (league, chance) => {
  const device = chance.oneOf(league.devices)
  await comeBack(league, device)
  return `a device of ${device.owner} goes online and opens the app`
}

const openEvent: CourseMove<League> = async (league, chance) => {
  const device = chance.oneOf(league.devices)
  await look(league, device)
  return `${device.owner} opens the event’s page`
}

const correctLog: CourseMove<League> = async (league, chance) => {
  const device = chance.oneOf(league.devices)
  sync(league, device)
  if (!device.log.length) return
  const { id, myScore: before } = chance.oneOf(device.log)
  const game = league.games[numberOf(before) - 1]!
  const [myScore, opponentScore] = scoresOf(game, chance)
  await change(league, device, id, {
    myScore,
    opponentScore,
    result: resultFromScores(myScore, opponentScore),
  })
  return `${device.owner} corrects game ${game.number} in the log: ${myScore}:${opponentScore}`
}

/** A player types in the result of a game that the event doesn't know of, or corrects a known result. */
const typeIn: CourseMove<League> = async (league, chance) => {
  const device = chance.oneOf(league.devices)
  const own = league.games.filter(({ sides, scores }) => scores && sides.includes(device.owner))
  if (!own.length) return
  // Let an hour pass: a result typed in sooner would be taken for that of the game that has just ended.
  pass(60)
  return await typeResult(league, device, chance.oneOf(own), chance)
}

async function typeResult(league: League, device: Device, game: Game, chance: RandomSource) {
  const { id: eventId, entries, games } = league
  if (device.line !== 'good') return
  await look(league, device)
  const { pairings } = device.page
  const player = entries[device.owner]
  const target = rowOf(device.page, game)
  // Whether the player tracked the game on a device. If so, the player waits for that device to report the result
  // instead of typing it in.
  const isTracked = game.trackers.some((tracker) => tracker.device.owner === device.owner)
  if (target ? !canCorrect(target, player, true) : isTracked) return
  const opponent = entries[game.sides.find((name) => name !== device.owner)!]
  const meant = target ?? gameToReport(pairings, player, opponent)
  // Stop if this pairing already has the result of another game. A real player would see that on the sheet.
  if (meant && numbersIn(meant).some((number) => number !== game.number)) return
  // Stop if another game was tracked for this pairing: its report would contradict this result.
  const isOfRound = ({ trackers }: Game) => trackers.some(({ link }) => link.eventPairingId === meant?.id)
  if (meant && games.some((other) => other !== game && isOfRound(other))) return
  const typed = scoresOf(game, chance)
  const scores = turned(typed, device.owner === game.sides[0])
  const report = { eventId, player, opponent, scores, pairings, target, key: `hand-${Math.random()}` }
  expect(await on(device, () => reportGameByHand(report))).toMatchObject({ error: null })
  game.isTold = game.isTyped = true
  for (const [{ id }, patch] of meant ? typedScoreCorrections(device.log, meant, player, scores) : [])
    await change(league, device, id, patch)
  return `${device.owner} enters the result of game ${game.number}: ${typed.join(':')}`
}

const wait: CourseMove<League> = (_, chance) => {
  const hours = chance.oneOf([1, 5, 25])
  pass(hours * 60)
  return `${hours} hours pass`
}

// ---- What the organizer does ----

const pairRound: CourseMove<League> = async ({ id, code }) => {
  const page = await pageFor(code)
  const { round, pairs } = planRound(page.event, page)
  await got(host, () => createRoundPairings(id, round, pairs))
  return `round ${round} is paired`
}

const takeBack: CourseMove<League> = async ({ id, code }, chance) => {
  const rounds = organizerRounds((await pageFor(code)).pairings)
  if (!rounds.length) return
  const { round } = chance.oneOf(rounds)
  await got(host, () => deleteOrganizerRound(id, round))
  return `round ${round} is deleted`
}

async function setResult(row: string, [p1Score, p2Score]: Scores, rulings: League['rulings']) {
  const result = seatResultFromScores(p1Score, p2Score)
  await got(host, () => updatePairing(row, { p1Score, p2Score, result, status: 'complete' }))
  rulings.set(row, [p1Score, p2Score])
}

const rule: CourseMove<League> = async ({ code, games, rulings }, chance) => {
  const told = (await pageFor(code)).pairings.filter(({ p1Report, p2Report }) => p1Report ?? p2Report)
  if (!told.length) return
  const row = chance.oneOf(told)
  const game = games[numbersIn(row)[0]! - 1]!
  const scores = scoresOf(game, chance)
  await setResult(row.id, scores, rulings)
  return `the organizer rules on game ${game.number}: ${scores.join(':')}`
}

/**
 * The organizer enters a game that the event doesn't know of yet. If the two players still have a round to play against
 * each other, the game counts for that round.
 */
const enterGame: CourseMove<League> = async ({ id, code, games, entries, rulings }, chance) => {
  const page = await pageFor(code)
  const unknown = games.filter((game) => game.scores && !rowOf(page, game))
  if (!unknown.length) return
  const game = chance.oneOf(unknown)
  const [first, second] = game.sides.map((name) => entries[name]) as [string, string]
  const round = unplayedRoundsOf(page.pairings, first).find(({ opponentId }) => opponentId === second)
  if (round) {
    const isFirst = page.pairings.find((row) => row.id === round.id)!.p1 === first
    const { mine: p1Score, theirs: p2Score } = turned(game.scores!, isFirst)
    await setResult(round.id, [p1Score, p2Score], rulings)
  } else {
    const { data, error } = await asPlayer(host, () => recordLeagueGame(id, 1, [first, second], game.scores!))
    expect(error).toBeNull()
    rulings.set(data!, game.scores!)
  }
  game.isTold = true
  return `the organizer enters game ${game.number}${round ? ` for round ${round.round}` : ''}: ${game.scores!.join(':')}`
}

playRandomCourses<League>(
  'each league game counts once, with the result last reported or set by the organizer',
  {
    times: 6,
    length: 40,
    toFake: ['Date'],

    async begin(chance) {
      vi.spyOn(console, 'warn').mockReturnValue()
      const kind = { kind: 'league', pairing: 'open' }
      const { id, code, ...event } = await createRunningEvent(host, kind, Object.values(players))
      const [ann, bob, eve] = [...event.entries.keys()] as [string, string, string]
      const entries = { ann, bob, eve }
      const page = await pageFor(code)
      const devices = [...NAMES, ...NAMES].map((name) => newDevice(name, page, chance.oneOf([0, 0, -5, 5])))
      const logs = { ann: [], bob: [], eve: [] }
      return { id, code, entries, logs, devices, games: [], open: [], rulings: new Map() }
    },

    moves: [
      [8, sitDown],
      [8, finish],
      [3, closeLate],
      [3, wait],
      [3, loseConnection],
      [4, openApp],
      [4, openEvent],
      [2, correctLog],
      [4, typeIn],
      [3, pairRound],
      [1, takeBack],
      [2, rule],
      [2, enterGame],
    ],
    always: () => pass(2),

    async end(league) {
      const { code, devices, games, open, entries, rulings } = league
      for (const { close } of open) await close()
      for (const device of devices) await comeBack(league, device)
      for (const device of devices.slice(0, NAMES.length)) await look(league, device)
      for (const device of devices) sync(league, device)
      const rows = (await pageFor(code)).pairings.filter((row) => numbersIn(row).length)
      const told = games.filter(({ isTold }) => isTold).map(({ number }) => number)
      expect(rows.flatMap(numbersIn).sort((a, b) => a - b)).toEqual(told)
      for (const row of rows) {
        const [number] = numbersIn(row)
        const ruling = rulings.get(row.id)
        if (ruling) expect([row.p1Score, row.p2Score]).toEqual(ruling)
        for (const { owner, log } of devices) {
          const battle = log.find(({ myScore }) => numberOf(myScore) === number)
          if (!battle || (!ruling && games[number! - 1]!.isTyped)) continue
          const logged = { mine: battle.myScore, theirs: battle.opponentScore }
          const counts = ruling
            ? turned(ruling, row.p1 === entries[owner])
            : reportBy(row, entries[owner], 'mine')
          expect(logged, `${owner}’s log of game ${number}`).toEqual(counts)
        }
      }
    },
  },
)
