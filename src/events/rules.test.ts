/*
 * Tests the rules of events: codes, reading of stored rows, Swiss rounds and cuts, leagues,
 * reported results and the notices about them. Most cases build their games with `game`, from a
 * short text such as "A-B 80:60", and their players with `entries`, from a string of one-letter
 * ids. Pairings that involve chance are run with seeded random numbers, so their outcomes can be
 * repeated. The installed translation catalog is shared state: a test that changes it has to put
 * the English one back, because others compare English texts.
 */
import { describe, expect, test } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'
import { installCatalog } from '@/i18n/tr'
import {
  EVENT_CREATE_URL,
  encodeEventJoin,
  eventJoinUrl,
  genEventCode,
  normalizeGuestCode,
  pairingRoomCode,
  parseEventCode,
  parseEventScan,
} from './codes'
import {
  gameToReport,
  handReportRefusal,
  opponentReportsKey,
  readScore,
  reportEffect,
  reportHint,
} from './handReports'
import type { EventStatus } from './kinds'
import {
  awaitsResult,
  computeLeagueStandings,
  countingGames,
  currentGameFor,
  escalationSummary,
  leagueConfig,
  leaguePointsOn,
  leagueSummary,
  pairLeagueRound,
  pickEventOpponent,
  sitOutCounts,
  sitsOutLatestRound,
  unplayedRoundsOf,
} from './league'
import { pairingNotice, playerNotices, teamMatchNotice } from './notices'
import { type Pairing, toEvent, toPairing, toPlayer } from './records'
import { registrationOf } from './registrations'
import {
  computeStandings,
  cutRoundLabel,
  matchAvoidingRematches,
  pairNextCutRound,
  pairSwissRound,
  playedSet,
  seedCutPairings,
} from './swiss'

/**
 * Gives one active entry per letter, so "ABC" makes the players A, B and C.
 */
const entries = (ids: string) => [...ids].map((id) => ({ id, dropped: false }))

/**
 * Counts over the whole file, so ids are unique. Padding to four digits makes their text order the
 * order of creation.
 */
let made = 0
/** A game as "A-B 80:60"; without a score it is unplayed, and "A" alone is a bye. */
function game(text: string, more: Partial<Pairing> = {}): Pairing {
  // "A-B 80:60" gives A, B and "80:60", while "E" leaves the opponent and the score undefined. A
  // text that doesn't match makes the destructuring throw, so a typing error in a test shows at
  // once.
  const [, p1 = '', p2, score] = /^(\w+)(?:-(\w+))?(?: (\d+:\d+))?$/.exec(text)!
  const [first, second] = score?.split(':').map(Number) ?? []
  // A bye has no score, so it gets no result and stays pending. The Swiss tests rely on it
  // counting as a win all the same.
  const result = score ? (first! > second! ? 'p1' : first! < second! ? 'p2' : 'draw') : undefined
  made += 1
  return {
    id: `g${String(made).padStart(4, '0')}`,
    eventId: 'e',
    round: 1,
    p1,
    p2: p2 ?? null,
    ...(score && { p1Score: first, p2Score: second, result }),
    status: score ? 'complete' : 'pending',
    disputed: false,
    organizerRuled: false,
    ...more,
  }
}

describe('codes of events, rooms and guests', () => {
  const link = 'https://quorvel.example/builder/#/events/'
  // The columns are the text, the code found when it is typed, and the code found when it is
  // scanned. A bare code is accepted only when typed; a link or the text from `encodeEventJoin`
  // works both ways.
  test.each<[string, string | null, string | null]>([
    [' ab2c3d ', 'AB2C3D', null],
    [`Spring GT: ${link}ab2c3d`, 'AB2C3D', 'AB2C3D'],
    [`${link}new`, null, null],
    ['abc', null, null],
    ['abcdefghijk', null, null],
    ['ab-12', null, null],
    [encodeEventJoin('xy'), 'XY', 'XY'],
    ['{"app":"Quorvel","event":"ABCDEF"}', null, null],
    ['{"app":"quorvel","event":7}', null, null],
  ])('an event’s code is only found in a text that has one: %s', (text, typed, scanned) => {
    expect([parseEventCode(text), parseEventScan(text)]).toEqual([typed, scanned])
  })

  test('event links, room codes, random codes and guests’ codes have the expected format', () => {
    // Pins the exact code for this id, so a change in how it is derived fails here.
    expect(pairingRoomCode('abc')).toBe('MJTR8F')
    expect([eventJoinUrl('AB2C3D'), EVENT_CREATE_URL]).toEqual([
      expect.stringMatching(/\/builder\/#\/events\/AB2C3D$/),
      expect.stringMatching(/\/builder\/#\/events\/new$/),
    ])
    // The pattern leaves out I, O, 0 and 1. The length is 6 unless another is given.
    expect([genEventCode(), genEventCode(8)]).toEqual([
      expect.stringMatching(/^[A-HJ-NP-Z2-9]{6}$/),
      expect.stringMatching(/^[A-HJ-NP-Z2-9]{8}$/),
    ])
    expect(normalizeGuestCode(' abc-1 Def ')).toBe('ABCDEF')
  })
})

describe('records read from the service’s rows', () => {
  test('the name “Player” is translated for a deleted account only', () => {
    installCatalog('de', new Map([['Player', 'Spieler']]))
    // The first two rows have no `user_id` and so count as deleted accounts or guests. The third
    // has one, so its name must stay as stored.
    const rows = [{ name: 'Player' }, { name: 'Ann' }, { name: 'Player', user_id: 'bo' }]
    const names = rows.map((row) => toPlayer(row).name)
    // Runs before the assertion, so that a failure doesn't leave the German catalog installed for
    // later tests.
    installCatalog('en', new Map())
    expect(names).toEqual(['Spieler', 'Ann', 'Player'])
  })

  test('damaged fields written by organizers’ and players’ clients are dropped, and the rest is kept', () => {
    // Three of these fields are damaged: `maxGames` is no number, the escalation step is no
    // record, and `seasonStart` is no text.
    const league = { maxGames: 'many', lockLists: true, winPoints: 2, escalation: [7], seasonStart: 5 }
    const row = { registration_open: null, private: false, league, campaign: 'x', max_players: null }
    // Only an explicit false closes registration, so null leaves it open. `toEqual` ignores keys
    // that are undefined.
    expect(toEvent(row)).toEqual({ registrationOpen: true, league: { winPoints: 2, lockLists: true } })
    const player = { detachments: 'x', crusade: { v: 1, rosterId: 'r' }, user_id: null, created_at: 't' }
    expect(toPlayer(player)).toEqual({ userId: null, detachments: [], joinedAt: 't' })
    // One unreadable score discards the whole report, since half a report can't be compared with
    // the other side's.
    const report = { p1: 80, p2: 'x' }
    expect(toPairing({ p2: null, disputed: null, p1_report: report, p2_report: { p1: 1, p2: 2 } })).toEqual({
      p2: null,
      disputed: false,
      organizerRuled: false,
      p2Report: { p1: 1, p2: 2 },
    })
  })

  // After the description come the event's status, whether the league locks lists, whether the
  // player has dropped out, and the expected lock.
  test.each<[string, EventStatus, boolean, boolean, boolean]>([
    ['a running league that locks lists', 'active', true, false, true],
    ['a league that is over', 'complete', true, false, false],
    ['a league that does not lock lists', 'setup', false, false, false],
    ['a player who has left', 'active', true, true, false],
  ])('whether an entered list is locked, given %s: %5$s', (_, status, lock, dropped, locked) => {
    const event = { id: '1', name: 'Open', status, league: lock ? { lockLists: true as const } : {} }
    expect(registrationOf(event, { armyName: 'Horde', dropped }).locked).toBe(locked)
  })
})

describe('Swiss rounds', () => {
  const five = entries('ABCDE')
  // Two rounds for five players, so each round has a bye: E in the first and B in the second.
  const played = [
    game('A-B 80:60'),
    game('C-D 50:50'),
    game('E'),
    game('A-C 70:40', { round: 2 }),
    game('E-D 90:10', { round: 2 }),
    game('B', { round: 2 }),
  ]

  test('a bye is a win without victory points, and adds to the strength of schedule of the player’s opponents', () => {
    // The expected `sos` values equal the average of the opponents' wins, with a draw as half. A
    // met B, who has 1 from the bye, and C, who has 0.5 from the draw: (1 + 0.5) / 2 = 0.75. C and
    // D tie on points and `sos`, and C's 90 victory points against 60 put C first.
    const rows = computeStandings(five, played)
    expect(
      rows.map(({ playerId, matchPoints, sos, vp, path }) => [playerId, matchPoints, sos, vp, path]),
    ).toEqual([
      ['A', 6, 0.75, 150, 'WW'],
      ['E', 6, 0.5, 90, 'WW'],
      ['B', 3, 2, 60, 'LW'],
      ['C', 1, 1.25, 90, 'DL'],
      ['D', 1, 1.25, 60, 'DL'],
    ])
  })

  test('the same random numbers give the same pairings; the bye goes to one of the lowest-ranked players, preferably one who hasn’t had any', () => {
    const round = (seed: number) => pairSwissRound(five, played, seededRandom(seed))
    expect(round(7)).toEqual(round(7))
    // The bye is the last pairing of a round. Twenty seeds are tried so that both C and D, who are
    // level on 1 point, turn up.
    const byes = Array.from({ length: 20 }, (_, seed) => round(seed).at(-1)!)
    expect(new Set(byes.map(({ p1, p2 }) => `${p1}${p2}`))).toEqual(new Set(['Cnull', 'Dnull']))
    // Once C and D have had a bye too, only the leader A is without one. The test asks just that
    // somebody still gets the bye.
    const later = [...played, ...['C', 'D'].map((id) => game(id, { round: 3 }))]
    expect(pairSwissRound(five, later, seededRandom(1)).at(-1)?.p2).toBeNull()
  })

  test('a player who has dropped out is not paired, but still counts as an opponent', () => {
    const players = five.map((player) => ({ ...player, dropped: player.id === 'A' }))
    const round = pairSwissRound(players, played, seededRandom(3))
    // Four players remain, so there is no bye and no null in the list.
    expect(round.flatMap(({ p1, p2 }) => [p1, p2]).sort()).toEqual(['B', 'C', 'D', 'E'])
    // A is B's only opponent and has two wins, so the value stays 2 although A has dropped out.
    expect(computeStandings(players, played).find(({ playerId }) => playerId === 'B')?.sos).toBe(2)
    expect(pairSwissRound(entries('A'), [])).toEqual([{ p1: 'A', p2: null }])
  })

  test('a rematch is proposed only if it can’t be avoided, and is marked as one', () => {
    // A can't meet B again and gets C, which leaves B and D, who haven't met either.
    const met = playedSet([game('A-B'), game('C-D')])
    expect(matchAvoidingRematches([...'ABCD'], met)).toEqual({
      matched: [
        ['A', 'C'],
        ['B', 'D'],
      ],
    })
    // A has met everyone, so a rematch is unavoidable. Only the two players of that game are
    // marked; C and D are new to each other.
    const all = playedSet([game('A-B'), game('A-C'), game('A-D')])
    expect(matchAvoidingRematches([...'ABCD'], all)).toEqual({
      matched: [
        ['A', 'B'],
        ['C', 'D'],
      ],
      rematchIds: new Set(['A', 'B']),
    })
    // With an odd number of players, the last one is left over.
    expect(matchAvoidingRematches([...'ABC'], new Set()).matched).toEqual([['A', 'B']])
  })

  test('a cut of six gives the two best a bye, and a drawn game holds up the next round', () => {
    // Seeds 7 to 9 miss the cut. The order matters for the next round, which pairs the winners of
    // neighbouring tables: 1 meets the winner of 4 and 5, and 2 the winner of 3 and 6.
    expect(seedCutPairings([...'123456789'], 6).map(({ p1, p2 }) => `${p1}${p2 ?? ''}`)).toEqual([
      '1',
      '45',
      '2',
      '36',
    ])
    const cut = (text: string, tableNo: number) => game(text, { stage: 'cut', round: 4, tableNo })
    // Belongs to an earlier cut round, so its winner must not appear in the next pairing.
    const older = game('9-8 1:0', { stage: 'cut', round: 3 })
    // Table 2 is given before table 1, yet the winner of table 1 comes first in the result.
    expect(pairNextCutRound([older, cut('3-4 1:0', 2), cut('1-2 1:0', 1)])).toEqual([{ p1: '1', p2: '3' }])
    expect(pairNextCutRound([cut('1-2 5:5', 1), cut('3-4 1:0', 2)])).toEqual([])
    // A single decided game leaves one winner, so there is nobody left to pair.
    expect(pairNextCutRound([cut('1-2 1:0', 1)])).toEqual([])
    expect(pairNextCutRound([])).toEqual([])
    expect([0, 2, 3, 4, 8].map(cutRoundLabel)).toEqual([
      'Final',
      'Semi-finals',
      'Top 6',
      'Quarter-finals',
      'Top 16',
    ])
  })
})

describe('leagues', () => {
  // Noon UTC falls on the same date in nearly all time zones, so these games don't depend on where
  // the tests run.
  const on = (text: string, day: string, more: Partial<Pairing> = {}) =>
    game(text, { createdAt: `2025-03-${day}T12:00:00+00:00`, ...more })
  const points = (
    settings: object,
    games: Pairing[],
    adjustments: { playerId: string; points: number }[] = [],
  ) =>
    Object.fromEntries(
      computeLeagueStandings(entries('ABC'), games, settings, adjustments).map((row) => [row.playerId, row]),
    )

  test('with a limit of two games, a player’s third game counts only for the opponent', () => {
    // The games are not in order of date. A's limit is used up by days 1 and 2, one win and one
    // loss, which gives 3 points and 9 + 1 = 10 victory points. The win over C on day 3 is
    // recorded but not counted for A, while C still gets the loss.
    const games = [on('A-C 9:1', '03'), on('A-B 9:1', '01'), on('A-B 1:9', '02')]
    const rows = points({ maxGames: 2 }, games)
    expect(rows.A).toMatchObject({ played: 2, recorded: 3, wins: 1, losses: 1, points: 3, vp: 10 })
    expect(rows.C).toMatchObject({ played: 1, losses: 1, opponents: ['A'] })
  })

  test('the limit of games per opponent holds whichever player is named first, and games outside the season don’t count', () => {
    // The second game has the same two players in swapped seats, and the third is after the end of
    // the season. Only the first counts, but all three stay in A's `recorded`.
    const games = [on('A-B 9:1', '01'), on('B-A 9:1', '02'), on('A-C 9:1', '20')]
    const settings = { maxGamesPerOpponent: 1, seasonEnd: '2025-03-10' }
    expect(countingGames(games, settings).counted).toEqual([games[0]])
    expect(points(settings, games).A).toMatchObject({ played: 1, recorded: 3 })
  })

  test('the last day of the season ends at midnight in the player’s time zone', () => {
    // At this moment it is still 10 March in zones more than two hours behind UTC, so the outcome
    // depends on the time zone that the tests run in.
    const late = game('A-B 9:1', { createdAt: '2025-03-11T02:00:00+00:00' })
    expect(countingGames([late], { seasonEnd: '2025-03-10' }).counted).toEqual([late])
  })

  test('a ladder ranks by win rate and ignores adjustments; players with too few games have no place', () => {
    const games = [on('A-B 9:1', '01'), on('A-B 1:9', '02'), on('B-C 9:1', '03')]
    const given = [{ playerId: 'A', points: 50 }]
    // Writes each row as id and points, with "?" for a player without a place.
    const order = (settings: object) =>
      computeLeagueStandings(entries('ABC'), games, settings, given).map(
        (row) => `${row.playerId}${row.points}${row.ranked ? '' : '?'}`,
      )
    // A has 3 points from one win and 50 from the adjustment. On the ladder the 50 are gone, and
    // B's two wins in three games beat A's one in two.
    expect(order({})).toEqual(['A53', 'B6', 'C0'])
    expect(order({ ranking: 'ladder' })).toEqual(['B6', 'A3', 'C0'])
    // Only B has played three games. A keeps the 53 points but is listed below B.
    expect(order({ minGames: 3 })).toEqual(['B6', 'A53?', 'C0?'])
  })

  test.each([
    ['2025-03-01', 500],
    ['2025-03-16', 500],
    ['2025-03-17', 1000],
    ['2025-04-06', 1000],
    ['2025-04-07', 2000],
    ['soon', 1500],
  ])('on %s the points limit is %i', (day, limit) => {
    const escalation = [
      { points: 500, weeks: 2 },
      { points: 1000, weeks: 3 },
      { points: 2000, weeks: 0 },
    ]
    // The first step covers 3 to 16 March and the second 17 March to 6 April; the last is
    // open-ended, so its 0 weeks don't matter. A day before the start gets the first step, and an
    // unreadable day the event's own limit.
    const league = { seasonStart: '2025-03-03', escalation }
    expect(leaguePointsOn({ league, pointsLimit: 1500 }, day)).toBe(limit)
    expect(escalationSummary(escalation)).toBe(
      '500 pts for 2 weeks, then 1000 pts for 3 weeks, then 2000 pts',
    )
    // The 3/1/0 comes from the defaults of `leagueConfig`, and the missing start of the season is
    // shown as "…".
    expect(leagueSummary(leagueConfig({ seasonEnd: '2025-05-01', maxGames: 3, lockLists: true }))).toBe(
      '3/1/0 W/D/L · … to 1 May 2025 · first 3 games count · points table · lists locked',
    )
  })

  const stage = 'swiss'
  const rounds = [
    on('A-B', '01', { stage }),
    on('C', '01', { stage }),
    on('C-A', '08', { stage, round: 2 }),
    on('B', '08', { stage, round: 2 }),
  ]

  test('a player’s current game is in the newest round, and choosing an opponent also selects the round to be played against them', () => {
    // Has no stage, as its players logged it themselves. An "open" event skips it in favour of
    // round 2, but a "swiss" one takes it as the newest round.
    const logged = on('A-B', '09', { round: 9 })
    expect(currentGameFor('open', [...rounds, logged], 'A')).toBe(rounds[2])
    expect(currentGameFor('swiss', [...rounds, logged], 'A')).toBe(logged)
    expect(currentGameFor('swiss', rounds, 'B')).toBe(rounds[3])
    // The byes stay pending. C's bye in round 1 must not become the current game once the newest
    // round is done.
    const played = rounds.map((each) => (each.p2 === null ? each : { ...each, status: 'complete' as const }))
    expect(currentGameFor('swiss', played, 'C')).toBeUndefined()
    // B has the bye in round 2, and D is in no game at all; both count as sitting out.
    expect(['A', 'B', 'D'].map((id) => sitsOutLatestRound(rounds, id))).toEqual([false, true, true])
    const open = unplayedRoundsOf(rounds, 'A')
    expect(open.map(({ round, opponentId }) => [round, opponentId])).toEqual([
      [2, 'C'],
      [1, 'B'],
    ])
    // B was A's opponent in round 1, so that game is selected although round 2 is newer.
    expect(pickEventOpponent('B', open)).toEqual({ eventOpponentId: 'B', eventPairingId: rounds[0]!.id })
    expect(pickEventOpponent('X', open).eventPairingId).toBeUndefined()
    // Battle setup no longer offers a game that one player has reported. The other player can still report it, and both
    // can after a dispute.
    const reported: Pairing = { ...rounds[2]!, p2Report: { p1: 1, p2: 2 }, result: 'p2' }
    const disputed: Pairing = { ...reported, result: undefined, disputed: true }
    for (const game of [reported, disputed])
      for (const player of ['A', 'C']) expect(unplayedRoundsOf([game], player)).toEqual([])
    // This game is C against A, so `p2Report` is A's own report and only C still has to send one.
    expect(['A', 'C'].map((player) => awaitsResult(reported, player))).toEqual([false, true])
    expect(awaitsResult(disputed, 'A')).toBe(true)
  })

  test('the player who has sat out the fewest rounds sits out next, and rounds before a player joined don’t count', () => {
    // D joined after round 1 was created on 1 March, so only round 2 counts as sat out.
    const players = [...entries('ABC'), { id: 'D', dropped: false, joinedAt: '2025-03-05T00:00:00Z' }]
    expect([...sitOutCounts(players, rounds)]).toEqual([
      ['A', 0],
      ['B', 1],
      ['C', 1],
      ['D', 1],
    ])
    const plans = Array.from({ length: 9 }, (_, seed) =>
      pairLeagueRound(entries('ABC'), rounds, seededRandom(seed)),
    )
    // A is the only one who hasn't sat out yet, so chance has no say. That leaves B and C, who
    // haven't met, and so no rematch.
    expect(new Set(plans.map(({ sitsOut }) => sitsOut))).toEqual(new Set(['A']))
    expect(plans[0]).toMatchObject({ rematch: false, pairs: [{}] })
  })
})

describe('reported results', () => {
  // Surrounding spaces and leading zeros are fine, and 100 is the highest score. "1e2" is refused
  // although `Number` would read it as 100.
  test.each([
    [' 007 ', 7],
    ['100', 100],
    ['101', undefined],
    ['1e2', undefined],
    ['-1', undefined],
    ['7.5', undefined],
    ['', undefined],
  ])('a score typed as "%s" is %s', (typed, score) => expect(readScore(typed)).toBe(score))

  // The opponent reports 70 for themselves and 85 for the player.
  const theirs = game('A-B', { p2Report: { p1: 85, p2: 70 }, createdAt: '2' })

  test('a report is added to the newest game that only the opponent has reported', () => {
    const older = { ...theirs, id: 'old', createdAt: '1' }
    // Newest of the three, but A has already reported it, so `theirs` must be chosen. B has
    // reported all three and gets none.
    const done = { ...theirs, id: 'done', createdAt: '3', p1Report: { p1: 1, p2: 2 } }
    expect(gameToReport([older, theirs, done], 'A', 'B')).toBe(theirs)
    expect(gameToReport([older, theirs, done], 'B', 'A')).toBeUndefined()
  })

  test('a report with the same scores as the opponent’s report confirms it, and one with the two scores swapped disputes it', () => {
    // `mine` and `theirs` are seen from A, the first seat, so 85 and 70 match B's report of `p1`
    // 85 and `p2` 70.
    expect(reportEffect(theirs, 'A', { mine: 85, theirs: 70 })).toBe('confirms')
    const swapped = { mine: 70, theirs: 85 }
    expect(reportEffect(theirs, 'A', swapped)).toBe('disputes')
    // The scores passed here are the opponent's report as the reader sees it: `mine` is what Bob
    // gave the reader.
    expect(reportHint('disputes', 'Bob', { mine: 85, theirs: 70 })).toContain(
      'Bob reported 70 for them and 85 for you',
    )
    // A ruling takes precedence over the comparison of reports. With no report from the opponent
    // there is nothing to confirm or dispute, so the result is simply set.
    expect(reportEffect({ ...theirs, organizerRuled: true }, 'A', swapped)).toBe('ruled')
    expect(reportEffect({ ...theirs, p2Report: undefined }, 'A', swapped)).toBe('sets')
    expect(handReportRefusal('The EVENT is NOT ACTIVE.')).toMatch('not running')
  })

  test('the message about a player’s report stays until the opponent reports, the organizer rules or a new round begins', () => {
    const round = { stage: 'swiss', round: 1 } as const
    const before = opponentReportsKey([game('A-B', round)], 'A')
    const own = game('A-B', { ...round, p1Report: { p1: 60, p2: 50 }, result: 'p1' })
    // A game between two other players must not change A's key, even if it is ruled.
    const others = game('C-D', { ...round, p1Report: { p1: 1, p2: 2 }, organizerRuled: true })
    expect(opponentReportsKey([own, others], 'A')).toBe(before)
    // Each list makes just one of the three changes, so each must change the key by itself.
    for (const later of [
      [{ ...own, p2Report: { p1: 60, p2: 50 } }],
      [{ ...own, organizerRuled: true }],
      [own, game('A-C', { ...round, round: 2 })],
    ])
      expect(opponentReportsKey(later, 'A')).not.toBe(before)
  })

  test('notices about a result give the reader’s own score first', () => {
    // Each player claims 70 for themselves and 85 for the other, so both read the same two texts
    // although their seats differ.
    const disputed = { ...theirs, disputed: true, p1Report: { p1: 70, p2: 85 } }
    expect(pairingNotice(disputed, 'A')).toMatchObject({ kind: 'disputed', mine: '70-85', theirs: '85-70' })
    expect(pairingNotice(disputed, 'B')).toMatchObject({ mine: '70-85', theirs: '85-70' })
    const ruled = { ...disputed, disputed: false, organizerRuled: true, p1Score: 80, p2Score: 75 }
    expect(['A', 'B'].map((id) => pairingNotice(ruled, id)?.title)).toEqual([
      'Round 1: the organizer recorded 80-75',
      'Round 1: the organizer recorded 75-80',
    ])
    expect(pairingNotice(ruled, 'C')).toBeNull()
    const match = { ...ruled, t1: 'T', t2: 'U', t1Score: 3, t2Score: 1 }
    expect(['T', 'U'].map((id) => teamMatchNotice(match, id)?.title)).toEqual([
      'Round 1: the organizer recorded 3-1',
      'Round 1: the organizer recorded 1-3',
    ])
  })

  test('notices come newest round first, and name the opponent of games that players logged themselves', () => {
    const ruled = { organizerRuled: true, p1Score: 1, p2Score: 0 }
    // A sits second in the newer game, so its 1:0 reads "0-1". It has a stage and is therefore
    // named by its round, although a name function is given.
    const games = [game('A-B', ruled), game('C-A', { ...ruled, round: 2, stage: 'swiss' })]
    const titles = playerNotices(games, [], { id: 'A' }, (id) => `<${id}>`).map(({ title }) => title)
    expect(titles).toEqual([
      'Round 2: the organizer recorded 0-1',
      'Your game against <B>: the organizer recorded 1-0',
    ])
  })
})
