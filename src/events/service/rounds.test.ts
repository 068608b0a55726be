/*
 * Runs the event service's functions as three accounts, a host and two players, with the backend
 * client replaced by the mock from the test helpers. Most of the tests share no events: each
 * creates its own, changes it through the service, then reads it back to check what was stored
 * rather than what a write returned. An operation goes through `got` when it must succeed and
 * through `refused` when its error is the point. The helpers `newEvent`, `newMatch` and `choose`
 * build on each other: an event with entries, a match of two guest teams in it, then the pairing
 * choices of both teams, step by step.
 */
import { expect, test, vi } from 'vitest'
import { campaignConfig, closePhase, withPhaseClosed } from '../campaign'
import { pairingRoomCode } from '../codes'
import { EVENT_KIND_LABEL, type EventKind, pairingForKind, teamFormatFor } from '../kinds'
import { planRound } from '../nextRound'
import { type RitualStep, ritualState } from '../ritual'
import { computeStandings } from '../swiss'
import { computeTeamStandings, teamRosters } from '../teams'
import { type EventServiceResult, STALE_WRITE } from './answers'
import { addGuest, joinEvent, updatePlayer } from './entries'
import { createEvent, type NewEvent, resetEventCode, updateEvent } from './organizing'
import { eventPage, getEventBundle, getEventById } from './reads'
import {
  reportLeagueGame,
  reportPairingResult,
  reportTeamMatch,
  updatePairing,
  updateTeamMatch,
} from './results'
import {
  assignPlayerToTeam,
  clearRitual,
  clearRitualStep,
  createRitualGames,
  createRoundPairings,
  createTeam,
  createTeamMatches,
  deleteMatchGames,
  deleteOrganizerRound,
  deleteTeamMatches,
  fetchRitualBids,
  placeRitualBid,
  removeTeam,
  setPlayerMuster,
  updateTeam,
} from './rounds'
import { asPlayer, got, refused, signUpPlayers } from './testing'

// Vitest moves this call above the imports, so the factory can't use what the file imports and has
// to load the mock itself.
vi.mock('@/backend/client', async () => (await import('./testing')).backendClientMock)

/**
 * Every test uses these three accounts. The host runs each event that `newEvent` creates; Ann and
 * Bob are ordinary players in it.
 */
const { host, ann, bob } = signUpPlayers('host', 'ann', 'bob')

/** A running event with Ann, Bob and guests. */
async function newEvent(more: Partial<NewEvent> = {}, guests = 0) {
  // `more` is spread last, so a test can replace any of these defaults, such as the kind or the
  // number of rounds.
  const event = await got(host, () =>
    createEvent(host.id, {
      name: 'GT',
      kind: 'tournament',
      pairing: 'swiss',
      pointsLimit: 2000,
      rounds: 3,
      ...more,
    }),
  )
  await got(host, () => updateEvent(event.id, { status: 'active' }))
  // Ids of entries, not of accounts, in an order the tests rely on: Ann at 0, Bob at 1, guests
  // from 2. Adding them one after another keeps that order.
  const entries: string[] = []
  for (const [player, name] of [
    [ann, 'Ann'],
    [bob, 'Bob'],
  ] as const) {
    await got(player, () => eventPage(event.code))
    // Joining runs as the player, so the entry belongs to that account and the player can report
    // with it later. Guests are added by the host and have no account.
    entries.push((await got(player, () => joinEvent(event.id, player.id, { name }))).id)
  }
  for (let at = 1; at <= guests; at++)
    entries.push((await got(host, () => addGuest(event.id, { name: `Guest ${at}` }))).id)
  return { id: event.id, entries }
}

/**
 * Reads as the host, so what a captain or player isn't shown can't make a check of the stored
 * state fail.
 */
const bundle = (eventId: string) => got(host, () => getEventBundle(eventId))

test('a bye takes up a table number, and deleting a round keeps the games that were played', async () => {
  // Ann, Bob and five guests make seven entries, enough for three games and a bye.
  const { id, entries } = await newEvent({ kind: 'league', pairing: 'open' }, 5)
  const [a, b, c, d, e, f, g] = entries as [string, string, string, string, string, string, string]
  const pairs = [
    { p1: a, p2: b },
    { p1: c, p2: null },
    { p1: d, p2: e },
    { p1: f, p2: g },
  ]
  const games = await got(host, () => createRoundPairings(id, 1, pairs, { layout: 'B' }))
  // An empty object matches any game, so only the first one's details are checked here, along with
  // there being four games.
  expect(games).toMatchObject([{ layout: 'B', stage: 'swiss' }, {}, {}, {}])
  const { pairings } = await bundle(id)
  const rooms = pairings.map(({ id: game, p1, tableNo, roomCode }) => [
    p1,
    tableNo,
    roomCode === pairingRoomCode(game),
  ])
  // The bye at position 2 has neither a table number nor a room code, yet the next game is at
  // table 3, not 2. Both lists are sorted because the order of the games doesn't matter here.
  expect(rooms.sort()).toEqual(
    [
      [a, 1, true],
      [c, undefined, false],
      [d, 3, true],
      [f, 4, true],
    ].sort(),
  )

  // Scores are given from the reporter's side. Ann says 70–60 for herself and Bob says the same
  // for himself, so the reports contradict each other and the game is disputed, without a result.
  await got(ann, () => reportPairingResult(games[0]!.id, 70, 60))
  await got(bob, () => reportPairingResult(games[0]!.id, 70, 60))
  await got(host, () =>
    updatePairing(games[2]!.id, { p1Score: 1, p2Score: 0, result: 'p1', status: 'complete' }),
  )
  // A game that nobody paired. It isn't among the four created above but has to survive the
  // deletion as well.
  await got(ann, () => reportLeagueGame(id, c, 50, 40))
  await got(host, () => deleteOrganizerRound(id, 1))
  const left = (await bundle(id)).pairings
  // Left are the disputed game, the one the host decided and Ann's extra game, which she won
  // 50–40. The bye and the game of `f` and `g` had no result and are gone.
  expect(left.map(({ p1, disputed, result }) => [p1, disputed, result])).toEqual(
    expect.arrayContaining([
      [a, true, undefined],
      [d, false, 'p1'],
      [a, false, 'p1'],
    ]),
  )
  // `arrayContaining` accepts additional games, so the count is what proves that the other two
  // were deleted.
  expect(left).toHaveLength(3)
})

test('a Swiss round can’t be deleted once one of its games has been played', async () => {
  const { id, entries } = await newEvent({}, 2)
  const [a, b, c, d] = entries as [string, string, string, string]
  const pairs = [
    { p1: a, p2: b },
    { p1: c, p2: d },
  ]
  await got(host, () => createRoundPairings(id, 1, pairs))
  // Nothing has been played yet, so the round goes away and the same pairs can be created again
  // under the same number.
  await got(host, () => deleteOrganizerRound(id, 1))
  const [game] = await got(host, () => createRoundPairings(id, 1, pairs))
  // One player's report is enough to count as played; the opponent needn't confirm it.
  await got(ann, () => reportPairingResult(game!.id, 70, 60))
  expect(await refused(host, () => deleteOrganizerRound(id, 1))).toMatch('the round stays')
  // Unlike in the league above, the game that wasn't played stays too: a Swiss round is deleted
  // whole or not at all.
  expect((await bundle(id)).pairings).toHaveLength(2)
})

test('the games of one match can be deleted and drawn again while another match is played', async () => {
  const { id, entries } = await newEvent({ kind: 'teams' }, 6)
  const teams: string[] = []
  for (const at of [0, 1, 2, 3]) {
    const team = await got(host, () => createTeam(id, `Team ${at}`))
    // Two entries in a row form a team: team 0 gets entries 0 and 1, team 3 gets 6 and 7.
    for (const seat of [0, 1])
      await got(host, () => assignPlayerToTeam(entries[2 * at + seat]!, team.id, seat))
    teams.push(team.id)
  }
  const [a, b, c, d] = teams as [string, string, string, string]
  const pairs = [
    { p1: a, p2: b },
    { p1: c, p2: d },
  ]
  const matches = await got(host, () => createTeamMatches(id, 1, pairs))
  const played: string[] = []
  for (const [at, { id: match }] of matches.entries()) {
    // The players in the first seats of the match's two teams: entries 0 and 2 for the first
    // match, 4 and 6 for the second.
    const [t1Player, t2Player] = [entries[4 * at]!, entries[4 * at + 2]!]
    const drawn = [{ role: 'main', moduleIndex: 0, t1Player, t2Player, layout: 'A' } as const]
    const [game] = await got(host, () => createRitualGames(id, match, 1, drawn))
    played.push(game!.id)
  }
  const won = { p1Score: 80, p2Score: 60, result: 'p1', status: 'complete' } as const
  await got(host, () => updatePairing(played[0]!, won))
  // Only the first match has a result, so the second can lose its games although both belong to
  // the same round.
  await got(host, () => deleteMatchGames(matches[1]!.id))
  // The one finished game protects its match, the matches of the whole round and the team that
  // played it.
  expect(await refused(host, () => deleteMatchGames(matches[0]!.id))).toMatch('the round stays')
  expect(await refused(host, () => deleteTeamMatches(id, 1))).toMatch('the round stays')
  expect(await refused(host, () => removeTeam(a))).toMatch('since changed')
  expect((await bundle(id)).pairings).toMatchObject([{ id: played[0] }])
})

/**
 * Taken from the labels, so a kind that is added there is tested without a change here.
 */
const KINDS = Object.keys(EVENT_KIND_LABEL) as EventKind[]

test.each(KINDS)('an event of the kind “%s” is paired, played and finished', async (kind) => {
  const { id, entries } = await newEvent({ kind, pairing: pairingForKind(kind), rounds: 1 }, 2)
  const ofTeams = teamFormatFor(kind) !== 'none'
  // Kinds without teams get an empty list, which skips this setup and leaves four single players.
  for (const at of ofTeams ? [0, 1] : []) {
    const team = await got(host, () => createTeam(id, `Team ${at}`))
    for (const seat of [0, 1])
      await got(host, () => assignPlayerToTeam(entries[2 * at + seat]!, team.id, seat))
  }
  const event = (await got(host, () => getEventById(id)))!
  const { round, stage, pairs } = planRound(event, await bundle(id))
  // Four entries make two games between players, or one match between two teams of two.
  expect(pairs).toHaveLength(ofTeams ? 1 : 2)
  if (ofTeams) {
    const [match] = await got(host, () => createTeamMatches(id, round, pairs))
    // The result is set on the match itself, so the team standings have to work without any games
    // between players.
    const won = { t1Score: 30, t2Score: 10, t1Tp: 3, t2Tp: 1, result: 'p1', status: 'complete' } as const
    await got(host, () => updateTeamMatch(match!.id, won))
  } else
    for (const game of await got(host, () => createRoundPairings(id, round, pairs, { stage })))
      await got(host, () =>
        updatePairing(game.id, { p1Score: 80, p2Score: 60, result: 'p1', status: 'complete' }),
      )
  await got(host, () => updateEvent(id, { currentRound: round, status: 'complete' }))
  const { players, pairings, teams, matches } = await bundle(id)
  const table = ofTeams
    ? computeTeamStandings(teams, matches, pairings, teamRosters(players))
    : computeStandings(players, pairings)
  // The table is sorted with winners first: one win for the first team and none for the second, or
  // two players with a win each ahead of the two who lost.
  expect(table.map(({ wins }) => wins)).toEqual(ofTeams ? [1, 0] : [1, 1, 0, 0])
  expect((await got(host, () => getEventById(id)))?.status).toBe('complete')
})

test('captains can commit each choice only once, and see the other team’s only after their own', async () => {
  const { id, entries } = await newEvent({ kind: 'teams' })
  const [first, second] = [
    await got(host, () => createTeam(id, 'Orcs')),
    await got(host, () => createTeam(id, 'Elves')),
  ]
  // Ann becomes captain of the first team and Bob of the second. A captain is named by entry id,
  // so the entry is put in the team first.
  for (const [at, team] of [first, second].entries()) {
    await got(host, () => assignPlayerToTeam(entries[at]!, team.id, 1))
    await got(host, () => updateTeam(team.id, { captainId: entries[at] }))
  }
  const [match] = await got(host, () =>
    createTeamMatches(id, 1, [{ p1: first.id, p2: second.id }], { withRoomCode: true }),
  )
  const bid = (team: string, value: string[]) => ({
    teamId: team,
    moduleIndex: 0,
    step: 'defender' as const,
    value,
  })
  await got(ann, () => placeRitualBid(match!.id, bid(first.id, [entries[0]!])))
  // A second choice for the same step doesn't replace the first, unlike a second report of a
  // result.
  expect(await refused(ann, () => placeRitualBid(match!.id, bid(first.id, ['x'])))).toBe(
    'That choice has already been committed.',
  )
  expect(await refused(ann, () => placeRitualBid(match!.id, bid(second.id, ['x'])))).not.toBeNull()
  // Ann's choice is already stored. Bob gets an empty list rather than an error, so a client can't
  // take an empty list as proof that the other captain hasn't chosen.
  expect(await got(bob, () => fetchRitualBids(match!.id))).toEqual([])
  await got(bob, () => placeRitualBid(match!.id, bid(second.id, [entries[1]!])))
  expect(await got(bob, () => fetchRitualBids(match!.id))).toHaveLength(2)

  // A captain's attempt to clear the choices gives no error but deletes nothing, which only the
  // next line shows. The host can clear them.
  await got(ann, () => clearRitual(match!.id))
  expect(await got(host, () => fetchRitualBids(match!.id))).toHaveLength(2)
  await got(host, () => clearRitualStep(match!.id, 0))
  expect(await got(host, () => fetchRitualBids(match!.id))).toEqual([])

  const game = {
    role: 'main',
    moduleIndex: 0,
    t1Player: entries[0]!,
    t2Player: entries[1]!,
    layout: 'A',
  } as const
  await got(host, () => createRitualGames(id, match!.id, 1, [game]))
  expect((await bundle(id)).pairings).toMatchObject([{ matchId: match!.id, role: 'main', layout: 'A' }])
  // Deleting the matches of a round takes their games along, so both lists are empty afterwards.
  await got(host, () => deleteTeamMatches(id, 1))
  expect(await bundle(id)).toMatchObject({ pairings: [], matches: [] })
})

/** A match between two teams of `size` guests each, so no captain has an account. */
async function newMatch(size: number, of?: { id: string; entries: string[] }) {
  // With `of`, the match is added to an existing event, which puts two matches into the same
  // round. Ann and Bob are entered but belong to neither team.
  const { id, entries } = of ?? (await newEvent({ kind: 'teams' }))
  const newTeam = async (name: string) => {
    const { id: team } = await got(host, () => createTeam(id, name))
    const members: string[] = []
    for (let seat = 0; seat < size; seat++) {
      members.push((await got(host, () => addGuest(id, { name: `${name} ${seat}` }))).id)
      await got(host, () => assignPlayerToTeam(members[seat]!, team, seat))
    }
    return { team, members }
  }
  const [t1, t2] = [await newTeam('Orcs'), await newTeam('Elves')]
  // `choose` passes the same round number, 2, to `ritualState`, so the two have to be changed
  // together.
  const [match] = await got(host, () => createTeamMatches(id, 2, [{ p1: t1.team, p2: t2.team }]))
  return {
    id,
    entries,
    members: { t1: t1.members, t2: t2.members },
    teams: { t1: t1.team, t2: t2.team },
    match: match!.id,
  }
}

/**
 * The member lists come from the caller, not from the service, so a test whose teams change has to
 * pass the current ones.
 */
type Teams = Pick<Awaited<ReturnType<typeof newMatch>>, 'members' | 'teams' | 'match'>

/**
 * Lets both teams choose until all games are settled, or for at most `most` steps. Returns the games that follow from
 * the choices.
 */
async function choose({ members, teams, match }: Teams, most = Number.POSITIVE_INFINITY) {
  // `made` counts steps that both teams have finished, two choices each. The state is worked out
  // anew from the stored choices every time, so a later call goes on where an earlier one stopped.
  for (let made = 0; ; ) {
    const bids = await got(host, () => fetchRitualBids(match))
    // The size is taken from team 1 alone, so both lists have to be equally long.
    const state = ritualState({ teamSize: members.t1.length, teams, members, round: 2, bids })
    const { step, moduleIndex, available, games } = state
    if (state.complete || made === most) return games
    const offered = bids.filter((bid) => bid.step === 'attackers' && bid.moduleIndex === moduleIndex)
    for (const side of ['t1', 't2'] as const) {
      const others = offered.find(({ teamId }) => teamId !== teams[side])?.value ?? []
      // Builds a value for each kind of step and picks the one that is due. If the other team
      // offers [x, y], team 1 chooses y and team 2 chooses x, so the sides don't act alike.
      const value = {
        defender: available[side].slice(-1),
        attackers: available[side].slice(0, 2),
        choice: others.slice(side === 't1' ? 1 : 0).slice(0, 1),
        layout: [side === 't1' ? 'C' : 'A'],
      }[step!]
      // The host chooses for both teams, which works only while neither captain is an active
      // player with an account.
      await got(host, () => placeRitualBid(match, { teamId: teams[side], moduleIndex, step: step!, value }))
    }
    made += 1
  }
}

test.each([3, 4, 5, 6, 7, 8])(
  'after the last choice of two teams of %i, the match has the games that follow from the choices',
  async (size) => {
    const { id, ...teams } = await newMatch(size)
    const games = await choose(teams)
    const { pairings } = await bundle(id)
    const drawn = pairings.map(({ role, p1, p2, layout, tableNo }) => [tableNo, role, p1, p2, layout])
    // `games` is worked out here from the choices, while `drawn` was stored by the service.
    // Nothing in this test creates games, so they must come from the last choice. Tables are
    // numbered from 1 in the order of the games.
    expect(drawn).toEqual(
      games.map(({ role, t1Player, t2Player, layout }, at) => [at + 1, role, t1Player, t2Player, layout]),
    )
    expect(drawn).toHaveLength(size)
  },
)

test('if two teams each lose a player while pairing, they choose again, and everybody who is left gets a game', async () => {
  const { id, members, ...teams } = await newMatch(5)
  await choose({ members, ...teams }, 5)
  // When a player leaves, both teams begin the pairing again, since its steps depend on their size.
  for (const [leaver] of [members.t1, members.t2])
    await got(host, () => updatePlayer(leaver!, { dropped: true }))
  // The first member of each team has left, so the lists are cut to four to match what the service
  // now expects.
  await choose({ members: { t1: members.t1.slice(1), t2: members.t2.slice(1) }, ...teams })
  expect((await bundle(id)).pairings).toHaveLength(4)
})

test('the matches of a round get separate tables, and a player who changes teams has only one game', async () => {
  const first = await newMatch(3)
  const second = await newMatch(3, first)
  // The second match is finished first and so gets tables 1 to 3; the first match gets 4 to 6.
  await choose(second)
  await choose(first)
  const tables = async () =>
    (await bundle(first.id)).pairings.map(({ matchId, tableNo }) => [matchId, tableNo])
  const both = [second, first].flatMap(({ match }) => [match, match, match])
  expect(await tables()).toEqual(both.map((match, at) => [match, at + 1]))
  // The choices and the games are deleted separately; both have to go before the match can be
  // paired anew. This frees tables 1 to 3.
  await got(host, () => clearRitual(second.match))
  await got(host, () => deleteMatchGames(second.match))
  // This guest still has a game in the first match, so the new team can't use them as Defender.
  const [guest] = first.members.t1
  await got(host, () => assignPlayerToTeam(guest!, second.teams.t1))
  expect(
    await refused(host, () =>
      placeRitualBid(second.match, {
        teamId: second.teams.t1,
        moduleIndex: 0,
        step: 'defender',
        value: [guest!],
      }),
    ),
  ).toBe(STALE_WRITE)
  // `second.members` doesn't include the guest who moved, so the same three players are paired and
  // get the free tables 1 to 3 again.
  await choose(second)
  expect(await tables()).toEqual(both.map((match, at) => [match, at + 1]))
})

test('players of another event can’t be paired in a match', async () => {
  const { match } = await newMatch(3)
  // A separate event, so both its id and its players are foreign to the match.
  const { id, entries } = await newEvent()
  const [t1Player, t2Player] = entries as [string, string]
  const game = { role: 'main', moduleIndex: 0, t1Player, t2Player, layout: 'A' } as const
  expect(await refused(host, () => createRitualGames(id, match, 2, [game]))).not.toBeNull()
})

test('a captain makes the team’s choices in the pairing ritual, or the organizer does if the captain has no account', async () => {
  const { id, entries, members, teams, match } = await newMatch(3)
  const [annEntry, bobEntry] = entries as [string, string]
  await got(host, () => assignPlayerToTeam(annEntry, teams.t1, 4))
  await got(host, () => updateTeam(teams.t1, { captainId: annEntry }))
  // The second team's captain is a guest, so the host may choose for that team but not for Ann's.
  await got(host, () => updateTeam(teams.t2, { captainId: members.t2[0]! }))
  // Returns the operation without starting it, so that the same choice can be tried by several
  // accounts.
  const defend = (teamId: string, value: string[]) => () =>
    placeRitualBid(match, { teamId, moduleIndex: 0, step: 'defender', value })
  const own = defend(teams.t1, [annEntry])
  // Bob isn't the captain, so he can't pick the team's Defender, not even after joining the team.
  expect(await refused(bob, own)).toBe(STALE_WRITE)
  await got(host, () => assignPlayerToTeam(bobEntry, teams.t1, 5))
  expect(await refused(bob, own)).not.toBeNull()
  // Running the event isn't enough: as long as Ann is an active captain, the host can't choose for
  // her team.
  expect(await refused(host, own)).not.toBeNull()
  expect(await refused(ann, defend(teams.t2, [members.t2[0]!]))).not.toBeNull()
  // Ann may choose for her team, but the Defender named here plays for the other one.
  expect(await refused(ann, defend(teams.t1, [members.t2[0]!]))).toBe(STALE_WRITE)
  // None of the refused attempts left a choice behind, so the real ones below are the first.
  expect(await got(host, () => fetchRitualBids(match))).toEqual([])
  await got(ann, own)
  await got(host, defend(teams.t2, [members.t2[0]!]))
  expect(await got(bob, () => fetchRitualBids(match))).toHaveLength(2)
  expect((await bundle(id)).pairings).toEqual([])
  // Ann, the captain, drops out. Now the organizer chooses for her team, and any other member can report the result.
  await got(host, () => updatePlayer(annEntry, { dropped: true }))
  // Dropping out ends both of Ann's rights as captain: choosing for the team and, as checked
  // below, reporting its match.
  expect(await refused(ann, defend(teams.t1, [bobEntry]))).toBe(STALE_WRITE)
  await got(host, defend(teams.t1, [bobEntry]))
  expect(await refused(ann, () => reportTeamMatch(match, 32, 28))).not.toBeNull()
  await got(bob, () => reportTeamMatch(match, 32, 28))
  // If the captain is a guest, who can't report, any other member can.
  await got(host, () => updateTeam(teams.t1, { captainId: members.t1[0]! }))
  await got(bob, () => reportTeamMatch(match, 33, 27))
})

test('captains choose step by step, and can’t choose a player who already has a game', async () => {
  const { id, members, teams, match } = await newMatch(3)
  const [own, others] = [members.t1, members.t2]
  const pick = (side: 't1' | 't2', step: RitualStep, value: string[]) => () =>
    placeRitualBid(match, { teamId: teams[side], moduleIndex: 0, step, value })
  await got(host, pick('t1', 'defender', own.slice(0, 1)))
  const tooEarly = pick('t1', 'attackers', own.slice(1))
  // Attackers can't be offered until both teams have committed their Defenders; team 2 hasn't yet.
  expect(await refused(host, tooEarly)).not.toBeNull()
  await got(host, pick('t2', 'defender', others.slice(0, 1)))
  await got(host, pick('t2', 'attackers', others.slice(1)))
  // Team 1 has to offer its own two Attackers first. Otherwise, it could find out by trial whom team 2 offers.
  expect(await refused(host, pick('t1', 'choice', others.slice(1, 2)))).not.toBeNull()
  const both = [
    { step: 'attackers', value: own.slice(1) },
    { step: 'choice', value: others.slice(1, 2) },
  ].map((row) => ({ match_id: match, team_id: teams.t1, module_index: 0, ...row }))
  // Writes to the table directly, past `placeRitualBid`, so the backend itself has to keep the
  // order. Sending both steps in one insert doesn't get around it.
  expect((await host.client.from('event_ritual_bids').insert(both)).error).not.toBeNull()
  // The first pair includes the team's own Defender, who already has a game; the second names one
  // player twice.
  for (const pair of [own.slice(0, 2), [own[1]!, own[1]!]])
    expect(await refused(host, pick('t1', 'attackers', pair))).not.toBeNull()
  await got(host, () => updateEvent(id, { status: 'complete' }))
  // The same choice would be next in order, so only the event's status stands in its way.
  expect(await refused(host, pick('t1', 'attackers', own.slice(1)))).toBe('This event is not active.')
})

test('captains can go on pairing their players until both have reported the same result of the match, and completing the pairing deletes earlier reports', async () => {
  const { id, entries, members, teams, match } = await newMatch(3)
  for (const [at, side] of (['t1', 't2'] as const).entries()) {
    await got(host, () => assignPlayerToTeam(entries[at]!, teams[side]))
    // Changes the list in place, so that `choose` counts four players in each team, as the service
    // does.
    members[side].push(entries[at]!)
  }
  await got(ann, () => reportTeamMatch(match, 50, 30))
  await choose({ members, teams, match }, 1)
  // Bob reports from his side, so his 30–50 is the same result as Ann's 50–30. Now that they
  // agree, pairing stops.
  await got(bob, () => reportTeamMatch(match, 30, 50))
  await expect(choose({ members, teams, match })).rejects.toThrow(STALE_WRITE)
  // A new report replaces Ann's earlier one. 45–35 no longer agrees with Bob's, so the teams can
  // go on.
  await got(ann, () => reportTeamMatch(match, 45, 35))
  await choose({ members, teams, match })
  const { matches, pairings } = await bundle(id)
  expect(pairings).toHaveLength(4)
  expect(matches).toMatchObject([{ status: 'pending', disputed: false }])
  // The differing reports would otherwise leave a dispute; with the last choice they are dropped
  // and the match is open again.
  expect(matches[0]).not.toHaveProperty('t1Report')
})

test('a match reported by a captain is won only with the lead that teams of this size need', async () => {
  const { id, entries, teams, match } = await newMatch(3)
  await got(host, () => assignPlayerToTeam(entries[0]!, teams.t2))
  await got(host, () => updateTeam(teams.t2, { captainId: entries[0] }))
  // Ann plays for team 2, so her score is stored as `t2Score`. For teams of three, a lead of 2
  // (31–29) is still a draw, while a lead of 4 (32–28) wins.
  for (const [mine, theirs, result] of [
    [31, 29, 'draw'],
    [32, 28, 'p2'],
  ] as const) {
    await got(ann, () => reportTeamMatch(match, mine, theirs))
    expect((await bundle(id)).matches).toMatchObject([{ t1Score: theirs, t2Score: mine, result }])
  }
})

test('if two organizers end a phase at once, one is refused, and the next phase begins by the service’s clock', async () => {
  const { id } = await newEvent({ kind: 'crusade', pairing: 'open', campaign: { alliances: ['X', 'Y'] } })
  const { campaign } = (await got(host, () => getEventById(id)))!
  // Both requests start from the same stored campaign, as if two organizers had the same page
  // open. Their times differ by a millisecond, so they aren't the same write twice.
  const ended = (endedAt: string, stored = campaign) =>
    withPhaseClosed(stored, closePhase(campaignConfig(stored), [], [], endedAt))
  const end = (endedAt: string) => updateEvent(id, { campaign: ended(endedAt) })
  const answers = await asPlayer(host, () =>
    Promise.all([end('2036-01-01T10:00:00.000Z'), end('2036-01-01T10:00:00.001Z')]),
  )
  // Either request may come first, so the answers are sorted before they are compared.
  expect(answers.map(({ error }) => error).sort()).toEqual(
    [null, 'This phase was already ended. Look at the campaign again.'].sort(),
  )
  const after = campaignConfig((await got(host, () => getEventById(id)))!.campaign)
  expect(after.phases).toMatchObject([{ phase: 1, endedAt: expect.stringMatching(/^2036/) }])
  // The end keeps the time that was sent, in 2036, but the next phase starts at about the present.
  // The minute allows for a slow run.
  expect(Math.abs(Date.parse(after.phaseStartedAt!) - Date.now())).toBeLessThan(60_000)
  // This campaign leaves out the phase that has ended, so saving it would lose that phase.
  expect(await refused(host, () => updateEvent(id, { campaign: { alliances: ['Z'] } }))).toMatch(
    'already ended',
  )
  // Alliances may still change.
  await got(host, () => updateEvent(id, { campaign: { ...after, alliances: ['Z'] } }))
})

test('a player who doesn’t run the event can’t change its rounds or teams', async () => {
  const { id, entries } = await newEvent({ kind: 'teams' })
  const team = await got(host, () => createTeam(id, 'Orcs'))
  const pairs = [{ p1: entries[0]!, p2: entries[1]! }]
  const [game] = await got(host, () => createRoundPairings(id, 1, pairs))
  const before = await bundle(id)
  // Functions, so that nothing is sent before the loop runs them as Ann. Some concern her own
  // entry, which doesn't give her the right either.
  const tries: (() => Promise<EventServiceResult<unknown>>)[] = [
    () => createRoundPairings(id, 2, pairs),
    () => createTeam(id, 'Elves'),
    () => createTeamMatches(id, 1, [{ p1: team.id, p2: null }]),
    () => updateTeam(team.id, { name: 'Mine' }),
    () => removeTeam(team.id),
    () => assignPlayerToTeam(entries[0]!, team.id),
    () => setPlayerMuster(entries[0]!, { disposition: 'Take' }),
    () => updatePairing(game!.id, { result: 'p1' }),
    () => updateEvent(id, { status: 'complete' }),
    () => resetEventCode(id),
  ]
  for (const operation of tries) expect(await refused(ann, operation)).not.toBeNull()
  expect(await refused(ann, () => updateTeam(team.id, { name: 'Mine' }))).toBe(STALE_WRITE)
  // Deleting a round gives no error to somebody who doesn't run the event, so it can't be in the
  // list above. Only the comparison with `before` shows that nothing was deleted.
  await got(ann, () => deleteOrganizerRound(id, 1))
  expect(await bundle(id)).toEqual(before)
})
