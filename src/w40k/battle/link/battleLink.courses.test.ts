import { expect, vi } from 'vitest'
import { flip, type Side } from '@/battle/sides'
import { RELIABLE_DELIVERY, unreliableDelivery, withShiftedTimes } from '@/battle/testing/channels'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { type AppInWindow, appInTwoWindows } from '@/platform/testing/windows'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import type { BattleRecord, BattleSession } from '../records'
import { createLinkedPhones, lists, newList, type Phone, sideOf } from './testing'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
// Not replaced by a spy, which would keep every logged line in memory.
console.log = () => {}

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** The app on a phone, where it is always in front, or in a browser window. */
type App = Phone & Partial<AppInWindow<Phone>>

const openings = await appInTwoWindows(async () => (await import('./testing')).createPhone)

interface Player {
  name: 'ana' | 'bo'
  phone: Phone
  /** Two if the battle is open in two browser windows. The one in front comes first. */
  apps: App[]
  lists: Roster[]
  /** Primary mission points by round. */
  primary: number[]
}

const newPlayer = (name: Player['name'], apps: App[]): Player => ({
  name,
  phone: apps[0]!,
  apps,
  lists: [lists[name], { ...newList, id: `${name}’s new one` }],
  primary: [],
})

const playedList = ({ phone, lists }: Player) => lists.find(({ id }) => id === phone.session.rosterId)!

const MINUTE = 60_000

const WAYS: Partial<BattleSession>[] = [
  {},
  { primaryMission: 'Unstoppable Force', opponentPrimaryMission: 'Immovable Object' },
  { secondaryMode: 'fixed', secondaries: ['Assassination', 'Bring it Down'], deck: undefined },
  { manualDraws: true },
  { tracking: 'manual' },
]

async function begin(chance: RandomSource) {
  // In some games, the phones may hear nothing of each other until one of them has ended the battle.
  const isSilent = chance.oneIn(5)
  const way = { ...chance.oneOf(WAYS), myBattleReady: true }
  const { channels, ana, bo } = await createLinkedPhones(wait, way, isSilent ? () => [] : RELIABLE_DELIVERY)
  // With manual tracking, the phones can tell this battle from the next one only by its log entries. So save an entry
  // on each phone before an app can be killed.
  if (way.tracking) for (const phone of [ana, bo]) phone.now.adjustCp('me', 1)
  await Promise.all([ana, bo].map(({ store }) => store.saved()))
  bo.online(!isSilent)
  ana.device.ahead = chance.oneOf([0, 0, 0, -5, 5, -60, 60]) * MINUTE
  // Phones without contact can tell this battle from the next one in the room only by its earlier start. So it must
  // last longer than the difference between their clocks, which is up to an hour.
  if (isSilent) await wait(90 * MINUTE)
  const anas: App[] = [ana]
  if (chance.oneIn(3)) {
    ana.stop()
    for (const [at, open] of openings.entries())
      anas[at] = await open(channels, [lists.ana, newList], wait, ana.device)
    anas[1]!.turn!('background')
  }
  const players = [newPlayer('ana', anas), newPlayer('bo', [bo])]
  for (const player of players) for (const app of player.apps) app.setLists(player.lists)
  channels.weather = unreliableDelivery(chance)
  return { channels, players }
}

type Table = Awaited<ReturnType<typeof begin>>
type Act = (player: Player, chance: RandomSource) => string | undefined | Promise<string | undefined>

/** Lets a random player act, then waits for a random time. */
const byOne =
  (act: Act): CourseMove<Table> =>
  async ({ players }, chance) => {
    const player = chance.oneOf(players)
    const did = await act(player, chance)
    await wait(chance.oneIn(4) ? chance.below(90_000) : chance.below(50))
    return did && `${player.name} ${did}`
  }

const inBattle = (act: Act) =>
  byOne((player, chance) => (player.phone.session ? act(player, chance) : undefined))

/** An action that players take only while their phones are linked. */
const linked = (act: Act) =>
  inBattle((player, chance) => (player.phone.now.linked ? act(player, chance) : undefined))

const recordOf = ({ phone }: Player): BattleRecord | undefined => phone.store.data.getState().battles[0]

// ---- What players do ----

const playsOn = linked(({ phone }) => {
  phone.now.advancePhase()
  return 'goes to the next phase'
})

const endsTurn = linked(({ phone }) => {
  phone.now.endTurn()
  return 'ends the turn'
})

const goesBack = linked(({ phone }) => {
  phone.now.goToPhase('command')
  return 'asks to go back to the Command phase'
})

const answers = linked(({ phone }, chance) => {
  if (!phone.now.incomingRequest) return undefined
  const approved = !chance.oneIn(3)
  phone.now.answerRequest(approved)
  return approved ? 'approves the other player’s request' : 'declines the other player’s request'
})

const waitsNoLonger = linked(({ phone }) => {
  if (!phone.now.outgoingRequest) return undefined
  phone.now.clearOutgoing()
  return 'stops waiting for an answer'
})

const scoresPrimary = inBattle(({ phone, primary }, chance) => {
  const round = 1 + chance.below(phone.session.round)
  const points = chance.below(10)
  phone.now.scorePrimary(points, round, 'me')
  primary[round - 1] = points
  return `has ${points} primary points in round ${round}`
})

const scoresCard = linked(({ phone }, chance) => {
  const card = phone.session.secondaries?.[chance.below(2)]
  if (!card) return undefined
  phone.now.scoreSecondary(card, 1 + chance.below(5))
  return `scores ${card}`
})

const clearsCard = linked(({ phone }) => {
  const card = phone.session.secondaryEvents.findLast(({ side, points }) => side === 'me' && points)
  if (!card) return undefined
  phone.now.unscoreSecondary(card.name)
  return `removes the points of ${card.name}`
})

const discards = linked(({ phone }) => {
  const [card] = phone.session.secondaries ?? []
  if (!card) return undefined
  phone.now.discardSecondary(card, true)
  return `discards ${card}`
})

const takesDiscardBack = linked(({ phone }) => {
  const card = phone.session.secondaryEvents.findLast(({ side, discarded }) => side === 'me' && discarded)
  if (!card) return undefined
  phone.now.undiscardSecondary(card.name)
  return `undoes the discard of ${card.name}`
})

const swaps = linked(({ phone }) => {
  const [card] = phone.session.secondaries ?? []
  if (!card) return undefined
  phone.now.swapSecondary(card)
  return `swaps ${card}`
})

const picksForTheirCard = linked(({ phone }, chance) => {
  const card = phone.session.secondaryEvents.findLast(({ side }) => side === 'opponent')
  if (!card) return undefined
  const pick = `objective ${chance.below(5)}`
  phone.now.setSecondaryChoice(card.name, pick, 'opponent')
  return `picks ${pick} for ${card.name}`
})

const usesStratagem = linked(({ phone }, chance) => {
  const name = chance.oneOf(['Smokescreen', 'Grenade', 'Command Re-roll'])
  phone.now.spendStratagem(name, 1, true)
  return `uses ${name}`
})

const takesStratagemBack = linked(({ phone }) => {
  const spent = phone.session.cpLog.findLast(({ side, kind }) => side === 'me' && kind === 'stratagem')
  if (!spent) return undefined
  phone.now.undoCp(spent.id)
  return `undoes “${spent.reason}”`
})

const losesUnit = linked((player, chance) => {
  const unit = chance.oneOf(playedList(player).units)
  player.phone.now.toggleUnitDestroyed('me', unit.name)
  return `marks ${unit.name} as destroyed, or as alive again`
})

const correctsSetup = linked((player, chance) => {
  const pointsLimit = chance.oneOf([1000, 1500, 2000])
  const firstTurn = chance.oneIn(3) ? chance.oneOf<Side>(['me', 'opponent']) : undefined
  const change = { patch: { pointsLimit }, list: playedList(player), ...(firstTurn && { firstTurn }) }
  player.phone.now.changeSetup(change)
  return `corrects the game to ${pointsLimit} points${firstTurn ? `, first turn: ${firstTurn}` : ''}`
})

const changesList = linked((player) => {
  const list = player.lists.find((one) => one !== playedList(player))!
  const { id: rosterId, name: rosterName, factionId: myFactionId, detachmentNames: myDetachments } = list
  player.phone.now.changeSetup({ patch: { rosterId, rosterName, myFactionId, myDetachments }, list })
  return `asks to play the list ${rosterName}`
})

/** Edits any of the player's lists, not just the one being played. An edit on another device arrives the same way. */
const editsList = linked((player, chance) => {
  const list = chance.oneOf(player.lists)
  const [unit] = list.units as [RosterUnit]
  const units = chance.oneIn(2)
    ? [{ ...unit, uid: `more${Date.now()}` }, ...list.units]
    : [...list.units].reverse()
  const edited = { ...list, units, name: `${list.name}+`, updatedAt: new Date().toISOString() }
  player.lists = player.lists.map((one) => (one === list ? edited : one))
  for (const app of player.apps) app.setLists(player.lists)
  return `edits the list ${list.name}, which has ${units.length} units`
})

const changesConnection = byOne(({ apps }, chance) => {
  const isOnline = !chance.oneIn(3)
  for (const app of apps) app.online(isOnline)
  return isOnline ? 'is online' : 'is offline'
})

const startsAnew = byOne(async ({ phone }) => {
  await phone.restart()
  return 'restarts the app'
})

/** Switches to the player's other window, which must already have everything that was done in the first one. */
const changesWindow = byOne(async (player, chance) => {
  const [front, other] = player.apps
  if (!front || !other) return undefined
  await wait(100)
  expect(other.session?.primaryByRound.me).toEqual(front.session?.primaryByRound.me)
  front.turn?.('background')
  // Sometimes leave both windows in the background for a while.
  if (chance.oneIn(2)) await wait(chance.below(90_000))
  other.turn?.('active')
  player.apps = [other, front]
  player.phone = other
  await wait(100)
  if (chance.oneIn(2)) return 'switches to the other window'
  await front.restart()
  return 'switches to the other window, and reloads the first one'
})

/** Kills the app. Unsaved changes may be lost, so the expected points are read back from what was saved. */
const isKilled = byOne(async (player) => {
  await player.phone.kill()
  player.primary = [...(player.phone.session ?? recordOf(player)).primaryByRound!.me]
  return 'has the app killed'
})

const ends = inBattle(({ phone }, chance) => {
  phone.now.endBattle({ complete: chance.oneIn(2) })
  return 'ends the battle'
})

/** Nobody can concede once the other player has. */
const concedes: CourseMove<Table> = (table, chance) =>
  table.players.some((player) => recordOf(player)?.conceded)
    ? undefined
    : inBattle(({ phone }) => {
        phone.now.endBattle({ conceded: 'me' })
        return 'concedes'
      })(table, chance)

const goesOn = byOne((player) => {
  const { store } = player.phone
  const { id = '' } = recordOf(player) ?? {}
  if (!store.canReopen(id)) return undefined
  store.reopenBattle(id)
  return 'resumes the battle that had ended'
})

// ---- Checks after the random moves: both phones must agree ----

/** Each player gets one command point for every turn that the battle has reached. */
const turnPoints = ({ cpLog }: BattleSession) =>
  cpLog.filter(({ side, kind }) => side === 'me' && kind === 'turn').length
const turnsReached = ({
  round,
  activeTurn,
  firstTurn,
  maxRound = round,
  maxTurn = activeTurn,
}: BattleSession) => maxRound * 2 - (maxTurn === firstTurn ? 1 : 0)

const sum = (points: readonly number[] = []) => points.reduce((total, vp = 0) => total + vp, 0)

/** Checks that both phones agree about each player, and have stopped sending. */
async function expectOneBattle({ channels, players }: Table) {
  for (const { phone } of players) {
    phone.now.clearOutgoing()
    phone.now.adjustCp('me', 1)
    await wait(20)
  }
  const [ana, bo] = players.map(({ phone }) => phone.session) as [BattleSession, BattleSession]
  const { ahead } = players[0]!.phone.device
  const told = (session: BattleSession, behind: number) =>
    JSON.parse(withShiftedTimes(JSON.stringify(sideOf(session, 'me')), behind))
  expect(sideOf(bo, 'opponent')).toEqual(told(ana, ahead))
  expect(sideOf(ana, 'opponent')).toEqual(told(bo, -ahead))
  const played = ({ name, units }: { name: string; units: readonly { uid?: string }[] }) =>
    [name, ...units.map(({ uid }) => uid)].sort()
  for (const [session, player] of [
    [bo, players[0]!],
    [ana, players[1]!],
  ] as const)
    if ([undefined, player.phone.session.rosterId].includes(player.phone.session.agreedList))
      expect(played(session.opponentArmy!)).toEqual(played(playedList(player)))
  for (const session of [ana, bo])
    if (!session.tracking) expect(turnPoints(session)).toBe(turnsReached(session))
  const said = () => channels.sent.filter(({ event }) => event !== 'here').length
  const before = said()
  await wait(10_000)
  expect(said()).toBe(before)
}

/** The facts about one player on which both records must agree. */
const toldOf = (record: BattleRecord, side: Side) => ({
  result: side === 'me' ? record.result : { win: 'loss', loss: 'win', draw: 'draw' }[record.result],
  score: side === 'me' ? record.myScore : record.opponentScore,
  hasConceded: record.conceded === side,
  rounds: record.primaryByRound?.[side],
  cards: record.secondaryEvents?.filter((card) => card.side === side && card.points).map(({ id }) => id),
  ledger: record.cpLog?.filter((entry) => entry.side === side).map(({ id }) => id),
})

playRandomCourses('two linked phones show the same battle, and log it with the same result', {
  times: 30,
  length: 150,
  begin,
  moves: [
    [20, playsOn],
    [40, endsTurn],
    [10, goesBack],
    [10, answers],
    [5, waitsNoLonger],
    [15, scoresPrimary],
    [15, scoresCard],
    [5, clearsCard],
    [10, discards],
    [5, takesDiscardBack],
    [5, swaps],
    [10, picksForTheirCard],
    [10, usesStratagem],
    [10, takesStratagemBack],
    [10, losesUnit],
    [5, correctsSetup],
    [5, changesList],
    [5, editsList],
    [25, changesConnection],
    [5, startsAnew],
    [5, isKilled],
    [15, changesWindow],
    [1, ends],
    [1, concedes],
    [10, goesOn],
  ],
  async end(table) {
    const { channels, players } = table
    channels.weather = RELIABLE_DELIVERY
    for (const app of players.flatMap(({ apps }) => apps)) app.online(true)
    await wait(60_000)
    if (players.every(({ phone }) => phone.session && phone.now.linked)) await expectOneBattle(table)

    for (const { phone } of players) {
      if (phone.session) phone.now.endBattle()
      await wait(5000)
    }
    await wait(120_000)
    const [ana, bo] = players.map(({ phone, apps, primary }) => {
      const { battles } = phone.store.data.getState()
      expect(battles).toHaveLength(1)
      for (const { store } of apps) expect(store.data.getState().battles).toEqual(battles)
      expect(sum(battles[0]!.primaryByRound?.me)).toBe(sum(primary))
      return battles[0]!
    }) as [BattleRecord, BattleRecord]
    for (const side of ['me', 'opponent'] as const) expect(toldOf(ana, side)).toEqual(toldOf(bo, flip(side)))
  },
  clear({ players }) {
    for (const app of players.flatMap(({ apps }) => apps)) app.stop()
  },
})
