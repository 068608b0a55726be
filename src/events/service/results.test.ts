/*
 * Checks how the results that two players and an organizer send for a game end up in one stored
 * pairing, and when they make a second one. Most tests build a fresh running event, send reports
 * as Ann, Bob or the host, then read the event's pairings back and compare each side's report, the
 * settled score and the dispute flag. Reports come in two forms: typed scores, and scores with a
 * tracked battle, whose start and end times help to find its game. Many tests therefore depend on
 * the order in which reports are sent and on the clock, which some of them move by hand.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { resultFromScores } from '@/basics/gameResult'
import { isReportedFromBattle } from '../handReports'
import type { Event, Pairing } from '../records'
import { STALE_WRITE } from './answers'
import { joinEvent } from './entries'
import { createEvent, type NewEvent, updateEvent } from './organizing'
import { eventPage, getEventBundle } from './reads'
import {
  fetchEventAudit,
  fetchRecentEventGames,
  type ReportedBattle,
  recordLeagueGame,
  reportLeagueGame,
  reportPairingResult,
  updatePairing,
} from './results'
import { reportGameByHand } from './sendReport'
import { asPlayer, got, type Player, refused, signUpPlayers } from './testing'

// Vitest hoists this call above the imports, so the factory loads the helper module itself instead
// of using the names imported at the top.
vi.mock('@/backend/client', async () => (await import('./testing')).backendClientMock)

/**
 * The host creates and runs the events, Ann and Bob enter them, and Eve never joins one, so she
 * stands for an outsider.
 */
const { host, ann, bob, eve } = signUpPlayers('host', 'ann', 'bob', 'eve')
// Some tests replace the clock. Without this, their shifted date would leak into the tests that
// follow.
afterEach(() => vi.useRealTimers())

/** A running event with an entry for Ann and one for Bob. */
async function newEvent(more: Partial<NewEvent> = {}) {
  const event: Event = await got(host, () =>
    createEvent(host.id, {
      name: 'Open',
      kind: 'league',
      pairing: 'open',
      pointsLimit: 2000,
      rounds: 3,
      ...more,
    }),
  )
  const entries: string[] = []
  for (const { player, name } of [
    { player: ann, name: 'Ann' },
    { player: bob, name: 'Bob' },
  ]) {
    await got(player, () => eventPage(event.code))
    entries.push((await got(player, () => joinEvent(event.id, player.id, { name }))).id)
  }
  // Reports are refused while an event is not active, so the event has to be started before a test
  // can send one.
  await got(host, () => updateEvent(event.id, { status: 'active' }))
  // The loop above enters Ann first, so index 0 is hers. These are the ids of entries in this
  // event, not of the players' accounts: reports name the opponent by entry id.
  return { id: event.id, ann: entries[0]!, bob: entries[1]! }
}

/**
 * Reads as the host, who also sees the games of a private event.
 */
const games = async (eventId: string) => (await got(host, () => getEventBundle(eventId))).pairings

/**
 * Writes the row directly, as an organizer's paired round would look before anyone reports. Ann is
 * p1 here, so in such a game p1Score is hers and p2Score is Bob's.
 */
async function newPairing(event: Awaited<ReturnType<typeof newEvent>>, round = 1): Promise<string> {
  const row = { event_id: event.id, round, stage: 'swiss', p1: event.ann, p2: event.bob }
  const { data, error } = await host.client.from('event_pairings').insert(row).select('id').single()
  expect(error).toBeNull()
  return data!.id
}

/**
 * Has no start or end time. Tests that depend on time add startedAt and createdAt, and tests that
 * send several battles also replace the id.
 */
const BATTLE: ReportedBattle = {
  id: 'b1',
  result: 'win',
  myFactionId: 'orks',
  opponentFactionId: 'aeldari',
  rosterName: 'Horde',
}

// Each player gives their own score first, so 85:70 from Ann and 70:85 from Bob agree. In the
// second case both say that Ann won with 90, but Bob's score is 20 in her report and 30 in his,
// and that is enough for a dispute.
test.each<[string, [number, number], [number, number], object]>([
  ['equal', [85, 70], [70, 85], { status: 'complete', result: 'p1', p1Score: 85, disputed: false }],
  ['different', [90, 20], [30, 90], { status: 'pending', disputed: true }],
])(
  'equal reports of both players settle a game, different ones leave it disputed: %s',
  async (_, mine, theirs, found) => {
    const event = await newEvent()
    const game = await newPairing(event)
    await got(ann, () => reportPairingResult(game, ...mine))
    // A single report already completes the game. The second one can only confirm or dispute it.
    expect(await games(event.id)).toMatchObject([{ status: 'complete', result: 'p1' }])
    await got(bob, () => reportPairingResult(game, ...theirs))
    const [row] = await games(event.id)
    expect(row).toMatchObject(found)
    // A dispute takes back the result and score that Ann's report alone had set, so no side's
    // numbers are shown as final.
    if (row!.disputed) expect([row!.result, row!.p1Score]).toEqual([undefined, undefined])
    // Correcting a report settles the dispute.
    await got(bob, () => reportPairingResult(game, mine[1], mine[0]))
    expect(await games(event.id)).toMatchObject([{ status: 'complete', result: 'p1', disputed: false }])
  },
)

test('a player who concedes loses even with the higher score, and the opponent can confirm that by typing the same scores', async () => {
  const event = await newEvent()
  const game = await newPairing(event)
  // Bob's scores would make him the winner, 40 to 20, but the battle's result says he lost, and
  // that decides.
  await got(bob, () => reportPairingResult(game, 40, 20, { ...BATTLE, result: 'loss' }))
  // Ann sends no battle, and 20:40 alone would read as a loss for her. Since the scores equal
  // Bob's, her report counts as agreement and his concession stands.
  await got(ann, () => reportPairingResult(game, 20, 40))
  expect(await games(event.id)).toMatchObject([{ result: 'p1', p1Score: 20, p2Score: 40, disputed: false }])
})

test('after the organizer’s ruling nobody can report, and recent games show the ruled scores', async () => {
  const event = await newEvent({ name: 'Ruled' })
  const game = await newPairing(event)
  await got(bob, () => reportPairingResult(game, 50, 60, BATTLE))
  const ruling = { p1Score: 80, p2Score: 75, result: 'p1', status: 'complete' } as const
  // A player's attempt to write a ruling is answered like a stale write and changes nothing, which
  // the single audit entry below confirms.
  expect(await refused(ann, () => updatePairing(game, ruling))).toBe(STALE_WRITE)
  await got(host, () => updatePairing(game, ruling))
  // This refusal concerns typed scores. Other tests here send a tracked battle after a ruling, and
  // that is accepted without changing the ruled score.
  expect(await refused(ann, () => reportPairingResult(game, 1, 2))).toMatch('The organizer has ruled')
  // Eve is no member but can read this event's games. The battle is told from the side of Bob, who
  // sent it: as p2 he gets the ruled 75 as his own score, not the 50 he reported.
  const [recent] = await got(eve, () => fetchRecentEventGames(1))
  expect(recent).toMatchObject({ eventName: 'Ruled', eventKind: 'league' })
  expect(recent!.battle).toEqual({
    myName: 'Bob',
    opponentName: 'Ann',
    myFactionId: 'orks',
    opponentFactionId: 'aeldari',
    rosterName: 'Horde',
    myScore: 75,
    opponentScore: 80,
  })
  // Matching an array also checks its length, so the ruling is the only entry: Bob's report and
  // Ann's refused attempt leave none. A player who asks for the audit gets an empty list, not an
  // error.
  expect(await got(host, () => fetchEventAudit(event.id))).toMatchObject([
    { actorId: host.id, subject: 'event_pairings', subjectId: game, changes: { p1_score: 80 } },
  ])
  expect(await got(ann, () => fetchEventAudit(event.id))).toEqual([])
})

test('a league game that both phones report is stored as one game, even if their keys or scores differ', async () => {
  const event = await newEvent({ private: true, name: 'Hidden' })
  const tell = (player: Player, scores: [number, number], key: string) => {
    // The id holds both player and key. Two phones that share a key still send different battles,
    // while a phone that repeats its key sends the same battle again.
    const battle = { ...BATTLE, id: `${player.id} ${key}`, result: player === ann ? 'win' : 'loss' } as const
    const opponent = player === ann ? event.bob : event.ann
    return got(player, () => reportLeagueGame(event.id, opponent, ...scores, key, battle))
  }
  const reports = (key: string, theirKey = key) => [tell(ann, [70, 60], key), tell(bob, [60, 70], theirKey)]
  // Both calls run at once with one shared key, so neither can count on finding the other's game
  // already stored. Both must still return the same id.
  const linked = await Promise.all(reports('room:ABCDEF:2026-12-01'))
  expect(linked[0]).toBe(linked[1])
  // The keys differ now, so the game has to be recognized by other means. The scores equal those
  // of the first game, yet this must become a second one, because both players have already
  // reported the first.
  const [one, other] = await Promise.all(reports('solo:1', 'solo:2'))
  expect(one).toBe(other)
  // Ann's phone sends its report again, as it does after a lost answer.
  await tell(ann, [70, 60], 'solo:1')
  // Two rows, not three: the repeated report was recognized.
  expect(await games(event.id)).toMatchObject([{ status: 'complete' }, { status: 'complete' }])
  // Ann and Bob report different scores, since one of them has miscounted.
  await tell(ann, [80, 60], 'solo:3')
  await tell(bob, [65, 80], 'solo:4')
  // Ann's 80:60 and Bob's 65:80 share one game, so there are three games in all, and only the last
  // is disputed.
  expect((await games(event.id)).map(({ disputed }) => disputed).sort()).toEqual([false, false, true])
  const hears = async (player: Player) =>
    (await got(player, () => fetchRecentEventGames())).some(({ eventName }) => eventName === 'Hidden')
  // Recent games of a private event reach its members but not outsiders.
  expect([await hears(bob), await hears(eve)]).toEqual([true, false])
})

test('reports of league games from two trackers are matched by when the games ended, not when they arrive', async () => {
  const event = await newEvent()
  const time = (hoursAgo: number) => new Date(Date.now() - hoursAgo * 3_600_000).toISOString()
  const tell = (player: Player, scores: [number, number], hoursAgo: number) => {
    const id = `${player.id} ${scores}`
    const opponent = player === ann ? event.bob : event.ann
    const battle: ReportedBattle = {
      ...BATTLE,
      id,
      createdAt: time(hoursAgo),
      result: scores[0] > scores[1] ? 'win' : 'loss',
    }
    // Returns the whole answer with data and error, unlike got, so callers below read the game's
    // id from data.
    return asPlayer(player, () => reportLeagueGame(event.id, opponent, ...scores, `solo:${id}`, battle))
  }
  // Lists p1's score as each side reported it. A game that no round provided has its first
  // reporter as p1, so the number is Bob's in games he reported first and Ann's in hers.
  const told = async () =>
    (await games(event.id)).map(({ p1Report, p2Report }) => [p1Report?.p1, p2Report?.p1]).sort()
  // Of three games, Bob tracked the second and third. Ann's phone was offline all evening, and reports the first two
  // late.
  await tell(bob, [50, 60], 3)
  await tell(bob, [80, 70], 0)
  // Ended three hours before the nearest game of Bob's, so it must open a game of its own although
  // his are still waiting for her report.
  await tell(ann, [40, 30], 6)
  // Ended six minutes before Bob's 50:60 and joins it, although Ann counted 62 for herself and Bob
  // counted 60 for her.
  await tell(ann, [62, 50], 3.1)
  // Each game is dated by when it ended, not by when it was reported.
  const oldest = (await games(event.id)).map(({ createdAt }) => createdAt!).sort()[0]!
  expect(Math.abs(Date.parse(oldest) - Date.parse(time(6)))).toBeLessThan(600_000)
  expect(await told()).toEqual([
    [40, undefined],
    [50, 50],
    [80, undefined],
  ])
  // No extra game is created if the organizer pairs a round while Ann and Bob play, or rules on the game before the
  // second phone reports it.
  const round = await newPairing(event)
  await tell(bob, [10, 20], 9)
  // Ann's score differs, 22 against Bob's 20, but both battles ended at the same time, so her
  // report lands in the organizer's round too.
  expect((await tell(ann, [22, 10], 9)).data).toBe(round)
  await got(host, () => updatePairing(round, { p1Score: 20, p2Score: 10, result: 'p1' }))
  await tell(bob, [11, 21], 12)
  // Bob opened this game, so he is p1 and his 11 identifies it. The ruling below therefore gives
  // p2, Ann, the win.
  const ruled = (await games(event.id)).find(({ p1Report }) => p1Report?.p1 === 11)!
  await got(host, () => updatePairing(ruled.id, { p1Score: 11, p2Score: 22, result: 'p2' }))
  await tell(ann, [23, 11], 12)
  // The ruling stays, and Ann's late report links the game to the battle in her log.
  const late = (await games(event.id)).find(({ id }) => id === ruled.id)!
  expect(late).toMatchObject({ p1Score: 11, p2Score: 22, result: 'p2', organizerRuled: true })
  expect(isReportedFromBattle(late, event.ann, `${ann.id} 23,11`)).toBe(true)
  // Ann closes her tracker 48 minutes after Bob. Both report the same scores, so her report joins his game, even after
  // the organizer's correction.
  const corrected = (await tell(bob, [13, 24], 20)).data!
  // The ruling changes Ann's score from 24 to 25, so her later 24:13 equals only what Bob
  // reported, not the corrected score.
  await got(host, () => updatePairing(corrected, { p1Score: 13, p2Score: 25, result: 'p2' }))
  expect((await tell(ann, [24, 13], 19.2)).data).toBe(corrected)
  // The organizer enters the result before either phone reports the game.
  await asPlayer(host, () => recordLeagueGame(event.id, 1, [event.ann, event.bob], [90, 33]))
  // The two trackers closed 54 minutes apart, and both reports must join the game that the
  // organizer entered.
  await tell(ann, [90, 33], 0.9)
  await tell(bob, [33, 90], 0)
  // Three games from the first evening, the paired round, the ruled game, the corrected one and
  // the one the organizer entered make seven.
  expect(await games(event.id)).toHaveLength(7)
  // Bob's phone reports the game for round 2, which Ann's phone doesn't know of yet.
  const next = await newPairing(event, 2)
  await got(bob, () => reportPairingResult(next, 45, 55, { ...BATTLE, createdAt: time(15) }))
  // Ann names no round, and her 57 differs from the 55 Bob gave her. The end times, six minutes
  // apart, lead her report to round 2.
  expect((await tell(ann, [57, 45], 15.1)).data).toBe(next)
})

test('a league game counts once even if its result is typed in while a tracker is still open', async () => {
  const event = await newEvent()
  // One minute ahead, so each tracked battle ends after the results typed in below.
  const createdAt = new Date(Date.now() + 60_000).toISOString()
  const [reported, ruled] = [await newPairing(event, 1), await newPairing(event, 2)]
  await got(bob, () => reportPairingResult(reported, 50, 62))
  await got(host, () => updatePairing(ruled, { p1Score: 92, p2Score: 50, result: 'p1' }))
  const free = await got(bob, () => reportLeagueGame(event.id, event.ann, 50, 82, 'typed'))
  const battle = (id: string) => ({ ...BATTLE, id, createdAt })
  // Two games hold only a report from Bob at this point: round 1 with 62 for Ann, and this one
  // with 82. Her 80:50 must go to the latter, leaving round 1 for her next report.
  await got(ann, () => reportLeagueGame(event.id, event.bob, 80, 50, 'tracked', battle('free')))
  await got(ann, () => reportPairingResult(reported, 60, 50, battle('reported')))
  // The tracked battle is accepted after the ruling, but the ruled 92 stays and no dispute arises
  // from Ann's 70.
  await got(ann, () => reportPairingResult(ruled, 70, 50, battle('ruled')))
  const told = (await games(event.id)).map(({ id, disputed, p1Score }) => [id, disputed, p1Score])
  expect(told.sort()).toEqual(
    [
      [reported, true, undefined],
      [ruled, false, 92],
      [free, true, undefined],
    ].sort(),
  )
})

// Each case tells the same result, 60 for Ann and 50 for Bob, in a different way: from a tracked
// battle, typed in, or as a ruling.
test.each<[string, (round: string) => Promise<unknown>]>([
  [
    'the opponent’s tracker',
    (round) => got(bob, () => reportPairingResult(round, 50, 60, { ...BATTLE, result: 'loss' })),
  ],
  ['the opponent', (round) => got(bob, () => reportPairingResult(round, 50, 60))],
  [
    'the organizer',
    (round) => got(host, () => updatePairing(round, { p1Score: 60, p2Score: 50, result: 'p1' })),
  ],
])(
  'a league game that %s has already reported counts only once, however late the player closes the tracker',
  async (_, tell) => {
    // Only Date is faked. Real timers keep running, so awaited calls that use them can still
    // finish.
    vi.useFakeTimers({ toFake: ['Date'] })
    const event = await newEvent()
    const pass = (hours: number) => vi.setSystemTime(Date.now() + hours * 3_600_000)
    // Moves the clock between the start and the end of the battle, so its times span hoursOpen.
    // The round's id serves as battle id and so differs for each round.
    const track = async (round: string, mine: number, hoursOpen: number) => {
      const startedAt = new Date().toISOString()
      pass(hoursOpen)
      const battle = { ...BATTLE, id: round, startedAt, createdAt: new Date().toISOString() }
      await got(ann, () => reportPairingResult(round, mine, 50, battle))
    }
    const first = await newPairing(event)
    pass(3)
    await tell(first)
    // The clock goes back so that Ann's battle begins before the other report and ends after it:
    // she plays from hour 0 to 5, and the report came at hour 3. Her 62 against the reported 60
    // must not open a second game.
    pass(-3)
    await track(first, 62, 5)
    expect(await games(event.id)).toMatchObject([{ id: first, p1Report: { p1: 62 } }])
    // Bob or the organizer reports round 2, but Ann doesn't. Ann later reports the same scores for round 3: her report
    // must count for round 3.
    const second = await newPairing(event, 2)
    await tell(second)
    pass(100)
    const third = await newPairing(event, 3)
    // This 60:50 equals what was told for round 2, but the battle began 100 hours after that
    // report, so it can't be the same game.
    await track(third, 60, 3)
    expect((await games(event.id)).map(({ id, p1Report }) => [id, p1Report?.p1])).toEqual([
      [first, 62],
      [second, undefined],
      [third, 60],
    ])
  },
)

test('a league game counts once even if the organizer entered a result days before and removed it again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const event = await newEvent()
  const round = await newPairing(event)
  await got(host, () => updatePairing(round, { p1Score: 60, p2Score: 50, result: 'p1', status: 'complete' }))
  // Taking the result back must also end the ruling. Otherwise the round would keep an old result
  // that the battles played 72 hours later don't fit, and they could end up in another game.
  await got(host, () =>
    updatePairing(round, { p1Score: null, p2Score: null, result: null, status: 'pending' }),
  )
  vi.setSystemTime(Date.now() + 72 * 3_600_000)
  const battle = { ...BATTLE, createdAt: new Date().toISOString() }
  await got(ann, () => reportPairingResult(round, 85, 20, battle))
  await got(bob, () => reportPairingResult(round, 20, 85, { ...battle, id: 'b2', result: 'loss' }))
  expect(await games(event.id)).toMatchObject([{ id: round, p1Score: 85, disputed: false }])
})

test('league games aren’t mixed up even if the tracker of one game is closed after the next game has begun or ended', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const event = await newEvent()
  const passed = (minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000)
    return new Date().toISOString()
  }
  const close = (player: Player, scores: [number, number], startedAt: string) => {
    // The battle ends at the current fake time, so when close is called matters as much as the
    // start time it is given.
    const battle = { ...BATTLE, id: `${scores}`, startedAt, createdAt: passed(0) }
    const opponent = player === ann ? event.bob : event.ann
    return got(player, () => reportLeagueGame(event.id, opponent, ...scores, battle.id, battle))
  }
  // In minutes from here, the first game begins at 0 and the second at 120. Bob closes the first
  // at 165, Ann closes the second at 240, and the third runs from 250 to 370.
  const [first, second] = [passed(0), passed(120)]
  passed(45)
  await close(bob, [60, 50], first)
  passed(75)
  await close(ann, [85, 20], second)
  const third = passed(10)
  passed(120)
  await close(bob, [30, 90], third)
  // Ann's tracker ran from 0 to 370, across all three games, and closes just when Bob's third
  // does. Only its start ties it to Bob's first game.
  await close(ann, [52, 60], first)
  const told = (await games(event.id)).map(({ p1Report, p2Report }) => [p1Report?.p1, p2Report?.p1])
  expect(told.sort()).toEqual([
    [30, undefined],
    [60, 60],
    [85, undefined],
  ])
})

/** A battle that Ann or Bob tracked: the scores with Ann's first, and how many hours ago it began and ended. */
type Tracked = [player: 'ann' | 'bob', scores: [number, number], begun: number, ended: number]

// In the second case the scores are equal, but one battle ended half an hour before the other
// began, so they are two games. In the third, Bob's tracker closed half an hour before the second
// game ended and two hours after the first did. It still belongs to the first, which began at the
// same time, even though Ann has 95 there and Bob gives her 60.
test.each<[string, Tracked[], (number | undefined)[][]]>([
  [
    'both players report both games',
    [
      ['bob', [60, 50], 6, 4],
      ['bob', [62, 50], 3.5, 1.5],
      ['ann', [61, 50], 6, 4],
      ['ann', [62, 50], 3.5, 1.5],
    ],
    [
      [61, 60],
      [62, 62],
    ],
  ],
  [
    'each player reports only one of them',
    [
      ['bob', [60, 50], 3.5, 1.5],
      ['ann', [60, 50], 6, 4],
    ],
    [
      [undefined, 60],
      [60, undefined],
    ],
  ],
  [
    'a tracker of the first stays open during the second, with other scores',
    [
      ['ann', [95, 50], 6, 4],
      ['bob', [60, 50], 6, 2],
      ['ann', [62, 50], 3.5, 1.5],
    ],
    [
      [62, undefined],
      [95, 60],
    ],
  ],
])('two league games of one evening are distinguished by their times: %s', async (_, battles, found) => {
  const event = await newEvent()
  const time = (hoursAgo: number) => new Date(Date.now() - hoursAgo * 3_600_000).toISOString()
  // The list order is the order of arrival, so in the first case both of Bob's reports are stored
  // before Ann's first one comes in.
  for (const [name, [first, second], begun, ended] of battles) {
    const battle = { ...BATTLE, id: `${name} ${begun}`, startedAt: time(begun), createdAt: time(ended) }
    const report =
      name === 'ann'
        ? () => reportLeagueGame(event.id, event.bob, first, second, battle.id, battle)
        : () => reportLeagueGame(event.id, event.ann, second, first, battle.id, { ...battle, result: 'loss' })
    await got({ ann, bob }[name], report)
  }
  // Ann's score, as reported by Ann and by Bob.
  const scores = ({ p1, p1Report, p2Report }: Pairing) =>
    p1 === event.ann ? [p1Report?.p1, p2Report?.p1] : [p2Report?.p2, p1Report?.p2]
  // An undefined score sorts as empty text, before any number, which is why such rows come first
  // in the expected lists.
  expect((await games(event.id)).map(scores).sort()).toEqual(found)
})

test('after a dispute about a round’s game, only a battle begun since then counts as a replay of it', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const event = await newEvent()
  const round = await newPairing(event)
  // Every battle lasts two hours and ended hoursAgo before the current fake time.
  const track = (player: Player, mine: number, theirs: number, hoursAgo: number) => {
    const time = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
    const times = { startedAt: time(hoursAgo + 2), createdAt: time(hoursAgo) }
    const battle = { ...BATTLE, ...times, id: `${mine}:${theirs}`, result: resultFromScores(mine, theirs) }
    return got(player, () => reportPairingResult(round, mine, theirs, battle))
  }
  await got(bob, () => reportPairingResult(round, 50, 63))
  // Back online at home, Ann's phone reports two battles for the same game of the round.
  await track(ann, 60, 50, 3)
  // Began two and a half hours ago, before the dispute arose, so it can't be a replay. It gets a
  // game of its own instead of replacing Ann's 60.
  await track(ann, 30, 80, 0.5)
  const told = async () =>
    (await games(event.id)).map(({ id, p1Report }) => [id === round, p1Report?.p1]).sort()
  expect(await told()).toEqual([
    [false, 30],
    [true, 60],
  ])
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  // Began 22 hours after the dispute, so it replaces Ann's 60 in the round. Bob's matching report
  // then replaces his typed one and settles the game.
  await track(ann, 90, 20, 0)
  await track(bob, 20, 90, 0)
  expect(await told()).toEqual([
    [false, 30],
    [true, 90],
  ])
  expect((await games(event.id)).find(({ id }) => id === round)).toMatchObject({
    disputed: false,
    p1Score: 90,
  })
})

test('a late report from a phone that was offline joins the game that others have reported', async () => {
  const event = await newEvent()
  const [first, second] = [await newPairing(event, 1), await newPairing(event, 2)]
  const battle = (scores: string, hoursAgo: number): ReportedBattle => {
    const createdAt = new Date(Date.now() - hoursAgo * 3_600_000).toISOString()
    return { ...BATTLE, id: scores, createdAt, result: 'win' }
  }
  // Bob types in the result of round 1. Ann's phone reports the same game for round 2, but her report joins round 1.
  await got(bob, () => reportPairingResult(first, 50, 62))
  // The round named in a call is not binding: round 1 already holds Bob's report of nearly the
  // same scores, 62:50 from Ann's side, and hers goes there.
  await got(ann, () => reportPairingResult(second, 60, 50, battle('60:50', 5)))
  // Bob's report joins the game of round 3, since his battle ended at about the same time as Ann's.
  const ruled = await newPairing(event, 3)
  await got(host, () => updatePairing(ruled, { p1Score: 30, p2Score: 20, result: 'p1' }))
  await got(ann, () => reportPairingResult(ruled, 30, 20, battle('30:20', 9)))
  // Bob names no round and claims a win, as Ann does. Their battles ended six minutes apart, so he
  // still joins round 3, and the ruling stands over both.
  await got(bob, () => reportLeagueGame(event.id, event.ann, 40, 30, 'solo:1', battle('40:30', 9.1)))
  const told = (await games(event.id)).map(({ id, p1Report, p2Report }) => [id, p1Report?.p1, p2Report?.p1])
  expect(told.sort()).toEqual(
    [
      [first, 60, 62],
      [second, undefined, undefined],
      [ruled, 30, 30],
    ].sort(),
  )
})

test('a battle belongs to the round for which it was begun, even if a later round is open', async () => {
  const event = await newEvent()
  const [first, second] = [await newPairing(event, 1), await newPairing(event, 2)]
  // Neither round has a report yet, so nothing draws the battle away from the round that the call
  // names.
  await got(ann, () => reportPairingResult(first, 70, 20, BATTLE))
  const told = (await games(event.id)).map(({ id, p1Report }) => [id, p1Report?.p1])
  expect(new Map(told as [string, number][])).toEqual(
    new Map([
      [first, 70],
      [second, undefined],
    ]),
  )
})

test('a result that players type in goes to the round’s game, even if both type it at once', async () => {
  const event = await newEvent()
  const round = await newPairing(event)
  // Each phone uses its own key and sends no battle, so neither key nor times can show that the
  // two reports belong together.
  const report = (key: string) =>
    Promise.all([
      got(ann, () => reportLeagueGame(event.id, event.bob, 70, 60, `${key}-ann`)),
      got(bob, () => reportLeagueGame(event.id, event.ann, 60, 70, `${key}-bob`)),
    ])
  expect(await report('hand')).toEqual([round, round])
  expect(await games(event.id)).toMatchObject([{ status: 'complete', result: 'p1', disputed: false }])
  // The round is settled now, so the same scores typed again mean a further game. Both reports
  // must share that one as well.
  const [another, same] = await report('again')
  expect([another === round, another === same]).toEqual([false, true])
})

test('typing the result of a round again replaces the earlier report, until both players agree', async () => {
  const event = await newEvent()
  const round = await newPairing(event)
  const type = async (player: Player, mine: number, theirs: number) => {
    const [me, opponent] = player === ann ? [event.ann, event.bob] : [event.bob, event.ann]
    // The games are read again before each report, since the choice between replacing a report and
    // adding a game is made from this list.
    const pairings = await games(event.id)
    const scores = { mine, theirs }
    const report = { eventId: event.id, player: me, opponent, scores, pairings, key: `${mine}:${theirs}` }
    expect(await asPlayer(player, () => reportGameByHand(report))).toMatchObject({ error: null })
    return games(event.id)
  }
  await type(ann, 7, 60)
  expect(await type(ann, 70, 60)).toMatchObject([{ id: round, p1Score: 70, p2Score: 60 }])
  expect(await type(bob, 6, 70)).toMatchObject([{ disputed: true }])
  expect(await type(bob, 60, 70)).toMatchObject([{ id: round, p1Score: 70, disputed: false }])
  // Both players have agreed on 70:60, so a new result no longer replaces anything and becomes a
  // second game.
  expect(await type(ann, 50, 40)).toHaveLength(2)
})

test('a player who may not report gets an error that says why', async () => {
  const event = await newEvent()
  const paired = await newEvent({ pairing: 'swiss', kind: 'tournament' })
  const game = await newPairing(event)
  const report = (opponent: string, id = event.id) => reportLeagueGame(id, opponent, 1, 2, 'k')
  expect(await refused(eve, () => reportPairingResult(game, 1, 2))).toMatch('not a player in this pairing')
  expect(await refused(eve, () => report(event.ann))).toMatch('not a member of this event')
  expect(await refused(ann, () => report(event.ann))).toMatch('pick a different opponent')
  // Bob is in both events, but his entry id from the other one doesn't count here.
  expect(await refused(ann, () => report(paired.bob))).toMatch('opponent is not a member')
  expect(await refused(ann, () => report(paired.bob, paired.id))).toMatch('generates its own pairings')
  expect(await refused(ann, () => reportPairingResult(game, -1, 2))).toMatch('from 0 to 999')
  // Comes last because ending the event would block the other reports too.
  await got(host, () => updateEvent(event.id, { status: 'complete' }))
  expect(await refused(ann, () => reportPairingResult(game, 1, 2))).toMatch('event is not active')
})

test('an organizer can enter a draw as the result of a league game', async () => {
  const event = await newEvent()
  // The call gives only scores. The draw follows from 20:20, and the game is complete at once,
  // with no player's report needed.
  expect(await asPlayer(host, () => recordLeagueGame(event.id, 1, [event.ann, event.bob], [20, 20]))).toEqual(
    {
      data: expect.any(String),
      error: null,
    },
  )
  expect(await games(event.id)).toMatchObject([{ result: 'draw', status: 'complete', organizerRuled: true }])
})
