/*
 * Plays random courses of captain and organizer actions on a team event with a mocked backend,
 * then checks that the pairing can still be finished. The moves share no page: each reads the
 * event afresh, acts through the service functions and returns a sentence about what it did. At
 * the end, the matches that still lack games are played out through the same `chooseFor` that the
 * random moves use.
 */
import { expect, vi } from 'vitest'
import { shuffle } from '@/basics/shuffle'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import type { EventPage, TeamMatch } from '../records'
import { type RitualBid, ritualState, TERRAIN_LAYOUTS } from '../ritual'
import { captainOf } from '../teams'
import { updatePlayer } from './entries'
import { eventPage } from './reads'
import {
  assignPlayerToTeam,
  clearRitual,
  clearRitualStep,
  createTeamMatches,
  deleteMatchGames,
  fetchRitualBids,
  placeRitualBid,
  updateTeam,
} from './rounds'
import { createRunningEvent, got, type Player, signUpPlayers } from './testing'

// Vitest hoists this call above the imports, so the factory has to load the mock with a dynamic
// import.
vi.mock('@/backend/client', async () => (await import('./testing')).backendClientMock)

const { host, ...players } = signUpPlayers('host', 'ann', 'bob', 'eve', 'kim')

interface Match {
  code: string
  /** By entry id; undefined for guests, who have no account. */
  players: Map<string, Player | undefined>
}

type Side = 't1' | 't2'

const pageOf = async ({ code }: Match) => (await got(host, () => eventPage(code)))!
/**
 * A match is open while no pairing refers to it, so its first game takes it off this list.
 */
const openMatches = ({ matches, pairings }: EventPage) =>
  matches.filter(({ id }) => !pairings.some(({ matchId }) => matchId === id))

/**
 * The team's players who still need a game. A player who has come from another team may already have one, and is left
 * out.
 */
const membersOf = (page: EventPage, team: string | null) =>
  page.players
    .filter(
      ({ id, teamId, dropped }) =>
        teamId === team && !dropped && !page.pairings.some(({ p1, p2 }) => p1 === id || p2 === id),
    )
    .map(({ id }) => id)

/**
 * Makes a team's next choice as its captain, or as the organizer if the captain has no account. Does nothing while the
 * two teams differ in size.
 */
async function chooseFor(side: Side, match: TeamMatch, page: EventPage, table: Match, chance: RandomSource) {
  const { id, t1, t2, round } = match
  const teams = { t1, t2: t2! }
  const members = { t1: membersOf(page, t1), t2: membersOf(page, t2) }
  const teamSize = members.t1.length
  // Matches with fewer than three unpaired players a side get no choice either, and `end` skips
  // the same ones.
  if (teamSize !== members.t2.length || teamSize < 3) return
  const captain = captainOf(
    page.teams.find((team) => team.id === teams[side]),
    page.players,
  )
  const chooser = (captain && table.players.get(captain.id)) ?? host
  const bids = await got(chooser, () => fetchRitualBids(id))
  const { step, moduleIndex, awaiting, available } = ritualState({ teamSize, teams, members, bids, round })
  if (!awaiting[side]) return
  // In the `choice` step a team picks from what the other team has offered, so the pool is the
  // other team's `attackers` bid for the same module.
  const isOffer = (bid: RitualBid) =>
    bid.teamId !== teams[side] && bid.moduleIndex === moduleIndex && bid.step === 'attackers'
  const options = {
    defender: available[side],
    attackers: available[side],
    choice: bids.find(isOffer)?.value,
    layout: TERRAIN_LAYOUTS,
  }[step!]!
  // The shuffle draws from `chance`, as fractions from 0 to 0.99, so that the course's own random
  // source decides it. Attackers are offered in twos; the other steps take a single value.
  const value = shuffle(options, () => chance.below(100) / 100).slice(0, step === 'attackers' ? 2 : 1)
  await got(chooser, () => placeRitualBid(id, { teamId: teams[side], moduleIndex, step: step!, value }))
  return `a team makes its choice: ${step} ${moduleIndex + 1}`
}

const choose: CourseMove<Match> = async (table, chance) => {
  const page = await pageOf(table)
  const matches = openMatches(page)
  if (!matches.length) return
  return await chooseFor(chance.oneOf(['t1', 't2']), chance.oneOf(matches), page, table, chance)
}

const pairAnew: CourseMove<Match> = async (table, chance) => {
  const page = await pageOf(table)
  const open = openMatches(page)
  // Keeping the first module only makes sense for a match without games, so this variant draws
  // from the open ones. The full restart may hit any match, which is why it deletes the games too.
  const keepsFirst = open.length > 0 && chance.oneIn(2)
  const { id } = chance.oneOf(keepsFirst ? open : page.matches)
  await got(host, () => (keepsFirst ? clearRitualStep(id, 1) : clearRitual(id)))
  if (!keepsFirst) await got(host, () => deleteMatchGames(id))
  return `two teams have to choose again${keepsFirst ? ', except for their first module' : ''}`
}

/**
 * Lets players drop out or return: mostly one of each team in a match, since only teams of the same size can go on
 * pairing.
 */
const leaveOrReturn: CourseMove<Match> = async (table, chance) => {
  const page = await pageOf(table)
  const { t1, t2 } = chance.oneOf(page.matches)
  const dropped = chance.oneIn(2)
  // Usually both teams are changed in the same direction, so equal sizes tend to stay equal. One
  // time in four only the first team is, which can block a match until a later move evens it out.
  const teams = chance.oneIn(4) ? [t1] : [t1, t2]
  for (const team of teams) {
    const member = page.players.find((player) => player.teamId === team && player.dropped !== dropped)
    if (member) await got(host, () => updatePlayer(member.id, { dropped }))
  }
  return `in ${teams.length} of the teams, a player ${dropped ? 'drops out' : 'comes back'}`
}

const swap: CourseMove<Match> = async (table, chance) => {
  const { players } = await pageOf(table)
  // Both draws may give the same player or two of one team. The team ids come from the page read
  // before the first assignment, so the second call still knows where `one` came from.
  const [one, other] = [chance.oneOf(players), chance.oneOf(players)]
  await got(host, () => assignPlayerToTeam(one.id, other.teamId!))
  await got(host, () => assignPlayerToTeam(other.id, one.teamId!))
  return 'two players swap their teams'
}

const nameCaptain: CourseMove<Match> = async (table, chance) => {
  // The draw includes guests. `chooseFor` then acts as the host for that team.
  const { id, teamId } = chance.oneOf((await pageOf(table)).players)
  await got(host, () => updateTeam(teamId!, { captainId: id }))
  return 'a team gets a new captain'
}

playRandomCourses<Match>('captains can always go on pairing, until all who are left have a game', {
  times: 4,
  length: 40,
  toFake: ['Date'],
  async begin(chance) {
    // With the four signed-up players this makes 12, 12, 16, 20 or 24 entries, which is 3 to 6 for
    // each of the four teams when split evenly. Two is listed twice to make the smallest teams
    // likelier.
    const guests = Array<undefined>(4 * chance.oneOf([2, 2, 3, 4, 5]))
    const event = await createRunningEvent(host, { kind: 'teams', teams: 4 }, [
      ...Object.values(players),
      ...guests,
    ])
    const [a, b, c, d] = event.teams as [string, string, string, string]
    const pairs = [
      { p1: a, p2: b },
      { p1: c, p2: d },
    ]
    await got(host, () => createTeamMatches(event.id, 1, pairs, { tables: 3 }))
    return { code: event.code, players: event.entries }
  },
  moves: [
    [20, choose],
    [1, pairAnew],
    [2, leaveOrReturn],
    [1, swap],
    [1, nameCaptain],
  ],
  async end(table, chance) {
    for (const match of openMatches(await pageOf(table))) {
      let page = await pageOf(table)
      // These lists must be taken before the loop below: `membersOf` leaves out players who have a
      // game, so afterwards they would be empty.
      const [first, second] = [membersOf(page, match.t1), membersOf(page, match.t2)]
      if (first.length !== second.length || first.length < 3) continue
      // Teams of 5 or 6, the largest in this test, are paired in 8 steps.
      for (let step = 0; step < 8 && openMatches(page).some(({ id }) => id === match.id); step++) {
        // Both sides can share one page, because `chooseFor` fetches the bids anew and the second
        // side sees what the first has just placed.
        for (const side of ['t1', 't2'] as const) await chooseFor(side, match, page, table, chance)
        page = await pageOf(table)
      }
      const games = page.pairings.filter(({ matchId }) => matchId === match.id)
      // Comparing sorted lists ignores the order of the games, but still fails if a player is
      // missing or has two games in this match.
      expect(games.map(({ p1 }) => p1).sort()).toEqual(first.sort())
      expect(games.map(({ p2 }) => p2).sort()).toEqual(second.sort())
    }
    const { pairings } = await pageOf(table)
    // Player ids and table numbers go into one list, so a player seated twice or a table used
    // twice makes the set smaller than the list.
    const seats = pairings.flatMap(({ p1, p2, tableNo }) => [p1, p2, tableNo])
    expect(new Set(seats).size).toBe(seats.length)
  },
})
