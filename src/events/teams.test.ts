/*
 * Checks team events from scoring to line-up. The first tests turn game scores into battle points,
 * match totals into team points, and matches plus games into standings, from which the next round
 * is paired. The ritual tests replay a list of bids through `ritualState`, which derives the whole
 * state from them, and pass that state to `validateBid`. The last test checks line-ups by the
 * messages they produce. Fixtures are plain objects with only the fields that the functions read,
 * and expected tables depend on the sort order of the standings.
 */
import { expect, test } from 'vitest'
import { type RitualBid, type RitualStep, ritualState, roundLayout, validateBid } from './ritual'
import {
  battlePoints,
  computeTeamStandings,
  currentMatchOf,
  pairTeamRound,
  teamMatchOutcome,
  teamRosters,
  validateTeamMuster,
} from './teams'

// A lead of up to 5 is even at 10 each, and each further 5 points or part of them moves one battle
// point. So 60 to 40 gives ceil((20 - 5) / 5) = 3 steps, or 13 to 7. Fractions are cut off, not
// rounded: 64.9 counts as 64, a lead of 6 and one step, where 65 would leave the game even. At 80
// to 20, 11 steps are capped at 20 points.
test.each([
  [60, 40, 13, 7],
  [70, 64.9, 11, 9],
  [20, 15, 10, 10],
  [15, 21, 9, 11],
  [80, 20, 20, 0],
])('scores of %s to %s are %s and %s battle points', (own, other, mine, theirs) => {
  expect(battlePoints(own, other)).toEqual({ mine, theirs })
})

// A lead equal to the margin wins: teams of 5 need 6, so 56 to 50 is a win and 50 to 55 a draw.
// Sizes outside 3 to 8 use the nearest limit: size 2 needs 4, and size 9 needs 12, so a lead of 11
// is a draw.
test.each([
  [5, 56, 50, 'p1', 3, 1],
  [5, 50, 55, 'draw', 2, 2],
  [2, 50, 54, 'p2', 1, 3],
  [9, 61, 50, 'draw', 2, 2],
])(
  'a match between teams of %s at %s to %s is decided by the lead that teams of this size need',
  (size, first, second, result, t1Tp, t2Tp) => {
    expect(teamMatchOutcome(first, second, size)).toEqual({ result, t1Tp, t2Tp })
  },
)

const team = (id: string, dropped = false) => ({ id, dropped })
const member = (id: string, teamId?: string) => ({ id, teamId })

test('a team’s current match is the one that it still has to play, and a bye is over once the team has a later match', () => {
  const bye = { round: 1, t1: 'a', t2: null, status: 'pending' as const }
  const second = { round: 2, t1: 'b', t2: 'a', status: 'complete' as const }
  expect(currentMatchOf([bye], 'a')).toBe(bye)
  // Matches are searched latest first. The completed second match is skipped, and the pending bye
  // doesn't count because it is no longer the latest, so the fallback is the latest match.
  expect(currentMatchOf([bye, second], 'a')).toBe(second)
  const open = { ...second, status: 'pending' as const }
  expect(currentMatchOf([open, { ...bye, round: 3 }], 'a')).toMatchObject({ round: 3 })
  expect(currentMatchOf([open, { ...second, round: 3 }], 'a')).toBe(open)
})

test('team standings include byes, stored team points and the games of the members', () => {
  const teams = [team('a'), team('b'), team('c'), team('d')]
  const rosters = teamRosters([member('a1', 'a'), member('b1', 'b'), member('x')])
  const match = { round: 1, tableNo: 1 }
  // The stored 0 for b replaces the usual 1 team point for a loss. Match 3 has no result, so d has
  // played nothing.
  const matches = [
    { ...match, id: '1', t1: 'a', t2: 'b', result: 'p1' as const, t2Tp: 0 },
    { ...match, id: '2', t1: 'c', t2: null },
    { ...match, id: '3', round: 2, t1: 'c', t2: 'd' },
  ]
  // Without a `matchId`, each game counts for the teams in the rosters. Player a1 earns 7 and 20
  // battle points, hence 27 for a, while x has no team and adds to no row.
  const games = [
    { p1: 'b1', p2: 'a1', p1Score: 60, p2Score: 40, result: 'p1' as const },
    { p1: 'a1', p2: 'x', p1Score: 51, p2Score: 0, result: 'p1' as const },
  ]
  const table = computeTeamStandings(teams, matches, games, rosters)
  expect(
    table.map(({ teamId, teamPoints, individualWins, battlePoints, played }) => [
      teamId,
      teamPoints,
      individualWins,
      battlePoints,
      played,
    ]),
  ).toEqual([
    ['a', 3, 1, 27, 1],
    ['c', 3, 0, 0, 1],
    ['b', 0, 1, 13, 1],
    ['d', 0, 0, 0, 0],
  ])
  // With five teams, one gets a bye, and a and b aren't paired, since they have already met.
  const next = pairTeamRound([...teams, team('e')], matches, games, rosters, () => 0)
  expect(next).toHaveLength(3)
  expect(next.at(-1)).toMatchObject({ p2: null })
  expect(next).not.toContainEqual({ p1: 'a', p2: 'b' })
})

// Entered match scores count until every game has a result. For pairs, 32 to 28 is a lead of only
// 4, so it converts to 10 each.
test.each([
  ['of a match whose games nobody entered', false, [], [32, 28]],
  ['of two pairs, who share the points of their game', true, [], [10, 10]],
  ['of a match whose games were entered', false, ['p1'], [13, 7]],
  ['of a match with one result missing', false, ['p1', undefined], [32, 28]],
] as const)('battle points %s', (_, ofPairs, results, points) => {
  const match = { id: '1', round: 1, t1: 'a', t2: 'b', t1Score: 32, t2Score: 28, result: 'p1' as const }
  const games = results.map((result) => ({
    p1: 'a1',
    p2: 'b1',
    p1Score: 60,
    p2Score: 40,
    result,
    matchId: '1',
  }))
  // Both players have changed teams since, but their points still count for their former teams.
  const rosters = teamRosters([member('a1', 'b'), member('b1', 'b')])
  // The match gives a 3 team points and b 1, which keeps a in the first row whatever the battle
  // points are.
  const table = computeTeamStandings([team('a'), team('b')], [match], games, rosters, ofPairs)
  expect(table.map((row) => row.battlePoints)).toEqual(points)
})

// ---- The pairing ritual ----

const names = (side: string, size: number) => Array.from({ length: size }, (_, at) => `${side}${at + 1}`)

/**
 * Builds the choices with which two teams pair their players. Both choose players at the same positions in their teams,
 * counted from 1.
 */
function ritual(size: number, modules: [defender: number, attackers: [number, number]][], round = 1) {
  const members = { t1: names('a', size), t2: names('b', size) }
  const bids = modules.flatMap(([defender, attackers], moduleIndex) =>
    (['t1', 't2'] as const).flatMap((side): RitualBid[] => {
      const [own, other] = side === 't1' ? [members.t1, members.t2] : [members.t2, members.t1]
      const bid = (step: RitualStep, ...value: string[]) => ({ teamId: side, moduleIndex, step, value })
      // Each side picks the first attacker that the other side offers. With `[1, [2, 3]]`, a1
      // therefore meets b2 and a2 meets b1, while a3 and b3 stay free for later.
      return [
        bid('defender', own[defender - 1]!),
        bid('attackers', own[attackers[0] - 1]!, own[attackers[1] - 1]!),
        bid('choice', other[attackers[0] - 1]!),
        bid('layout', 'C'),
      ]
    }),
  )
  // The team ids equal the side names, so `teamId: side` in the bids matches them.
  return { teamSize: size, teams: { t1: 't1', t2: 't2' }, members, bids, round }
}

const played = ({ games }: ReturnType<typeof ritualState>) =>
  games.map(({ role, t1Player, t2Player, layout }) => [role, t1Player, t2Player, layout].join(' '))

test('in a match of teams of five, the two games of the skirmish module are paired first, then the three of the main module, and each player plays once', () => {
  const state = ritualState(
    ritual(5, [
      [1, [2, 3]],
      [3, [4, 5]],
    ]),
  )
  expect(state.complete).toBe(true)
  expect(played(state)).toEqual([
    'skirmish a1 b2 C',
    'skirmish a2 b1 C',
    'main a3 b4 C',
    'main a4 b3 C',
    'refused a5 b5 A',
  ])
})

test('in teams of four, the last two players meet in the champion’s game, on the round’s layout', () => {
  expect([1, 2, 3, 4].map(roundLayout)).toEqual(['A', 'B', 'C', 'A'])
  expect(played(ritualState(ritual(4, [[1, [2, 3]]], 4)))).toContain('champion a4 b4 A')
  // One team has lost a player, so nobody can play the champion's game.
  const short = { ...ritual(4, [[1, [2, 3]]]), members: { t1: names('a', 3), t2: names('b', 4) } }
  const state = ritualState(short)
  expect(state).toMatchObject({ complete: false, moduleIndex: 1 })
  expect(validateBid(state, 't1', 'defender', ['a1'])).toBe('Waiting on the next step, not defender.')
})

test('in the pairing ritual, a team can only make a choice that is valid in the current step', () => {
  const whole = ritual(3, [[1, [2, 3]]])
  // Keeps both teams' bids for the first `count` steps. The first team's defender is always kept,
  // so `at(0)` is a state in which only the second team has yet to choose.
  const at = (count: number) =>
    ritualState({
      ...whole,
      bids: whole.bids.filter(
        ({ step, teamId }) =>
          ['defender', 'attackers', 'choice', 'layout'].indexOf(step) < count ||
          (step === 'defender' && teamId === 't1'),
      ),
    })
  expect(at(0)).toMatchObject({ step: 'defender', awaiting: { t1: false, t2: true } })
  const attackers = at(1)
  expect(attackers.available.t1).toEqual(['a2', 'a3'])
  const say = (step: RitualStep, ...value: string[]) => validateBid(attackers, 't1', step, value)
  expect(say('attackers', 'a2', 'a3')).toBeNull()
  expect(say('attackers', 'a2', 'a2')).toBe('Pick two different players.')
  expect(say('attackers', 'a1', 'a2')).toBe('Your Defender already plays. Pick two others.')
  expect(say('attackers', 'a2', 'b1')).toBe('Those players are already in a game this round.')
  expect(say('defender', 'a2')).toBe('Waiting on the attackers step, not defender.')
  // The last argument lists the attackers on offer, and b1 is not among them.
  expect(validateBid(at(2), 't1', 'choice', ['b1'], ['b2', 'b3'])).toBe(
    'That player is not one of the offered Attackers.',
  )
  expect(validateBid(at(3), 't1', 'layout', ['D'])).toBe('Pick layout A, B or C.')
  expect(validateBid(at(4), 't1', 'layout', ['A'])).toBe('The pairing ritual is already finished.')
})

// ---- Line-ups ----

const TAKE = ['Take', 'Hold', 'Purge']
const five = (...dispositions: (string | undefined)[]) =>
  dispositions.map((disposition, at) => ({ name: `P${at + 1}`, disposition }))

// Five players and three dispositions allow at most ceil(5 / 3) = 2 of each and require floor(5 /
// 3) = 1. The minimum is checked only once everybody has chosen, so an undefined entry suppresses
// the message about Purge. For two players the minimum is 0, which leaves only the message about
// size.
test.each([
  ['two players share a disposition', five('Take', 'Take', 'Hold', 'Hold', 'Purge'), []],
  [
    'three players share a disposition',
    five('Take', 'Take', 'Take', undefined),
    ['3 players share the Take disposition. At most 2 may.'],
  ],
  [
    'all have chosen, and a disposition is left over',
    five('Take', 'Take', 'Hold', 'Hold', 'Hold'),
    ['3 players share the Hold disposition. At most 2 may.', 'Purge must be taken by at least 1 player.'],
  ],
  ['one has not chosen', five('Take', 'Take', 'Hold', 'Hold', undefined), []],
  ['only two players', five('Take', 'Hold'), ['A team needs at least 3 players.']],
  [
    'one faction for three',
    five('Take', 'Hold', 'Purge').map((each) => ({ ...each, factionId: 'orks' })),
    [
      'P1 and P2 and P3 share orks. Only one member may use a given faction keyword unless an ally rule changes it.',
    ],
  ],
])('a team’s line-up is checked for its size, dispositions and factions: %s', (_, members, messages) => {
  expect(validateTeamMuster(members, TAKE).map(({ message }) => message)).toEqual(messages)
})
