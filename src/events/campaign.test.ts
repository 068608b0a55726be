/*
 * Checks how games turn into campaign points, phase wins and strategic points. The tests pass
 * standings into `closePhase` and feed the state it returns into the next standings or the view,
 * as the phases of a campaign follow each other. Small builders make partial records, cast to the
 * full types, with just the fields these calculations need.
 */
import { expect, test } from 'vitest'
import {
  campaignConfig,
  campaignView,
  campaignWinner,
  closePhase,
  computeCampaignStandings,
  highestUnitXp,
  phaseVictor,
  withPhaseClosed,
} from './campaign'
import type { Event, EventPlayer, Pairing } from './records'

const entry = (id: string, alliance?: string, dropped = false) =>
  ({ id, name: id.toUpperCase(), alliance, dropped }) as EventPlayer
/**
 * The status is complete even without a result, and such a game still counts as not over. Swapping
 * the players gives another id, "ab" or "ba".
 */
const game = (p1: string, p2: string, result: Pairing['result'], createdAt = '2026-05-01T10:00:00+00:00') =>
  ({ id: p1 + p2, p1, p2, result, status: 'complete', createdAt }) as Pairing
const eventOf = (pointsLimit: number, campaign?: object) => ({ pointsLimit, campaign }) as Event

test.each([
  [1001, 5],
  [1000, 4],
])(
  'in a %i-point event, a game between two players of one alliance earns points for both',
  (limit, points) => {
    // The winner and the loser both add to X: 4 + 1 = 5 above 1000 points, 3 + 1 = 4 up to 1000.
    // The one game counts twice in `games`, once per player. Y keeps its row although its only
    // player dropped out.
    const players = [entry('a', 'X'), entry('b', 'X'), entry('c', 'Y', true)]
    const games = [game('a', 'b', 'p1'), game('c', 'a', undefined)]
    const rows = computeCampaignStandings(
      eventOf(limit),
      players,
      games,
      campaignConfig({ alliances: ['X', 'Y'] }),
    )
    expect(rows[0]).toEqual({ alliance: 'X', points, wins: 1, games: 2, players: 2, strategic: 0 })
    expect(rows[1]).toMatchObject({ alliance: 'Y', points: 0, players: 0 })
  },
)

test('if one alliance wins phases 1 and 2 and another wins phase 3, both have 3 strategic points and nobody wins the campaign', () => {
  const players = [entry('a', 'X'), entry('b', 'Y')]
  let state = campaignConfig({ alliances: ['X', 'Y'] })
  for (const [phase, result] of (['p1', 'p1', 'p2'] as const).entries()) {
    // Each game starts two hours before its phase is closed and after the previous closing, so it
    // falls into the phase being played.
    const games = [game('a', 'b', result, `2026-05-0${phase + 2}T10:00:00.5+00:00`)]
    const rows = computeCampaignStandings(eventOf(1000), players, games, state)
    expect(phaseVictor(rows)).toBe(result === 'p1' ? 'X' : 'Y')
    state = closePhase(state, rows, games, `2026-05-0${phase + 2}T12:00:00.000Z`)
  }
  // X has 1 + 2 strategic points and Y has 3. Closing a fourth time returns the same object, and
  // the phase number stays at 3.
  const rows = computeCampaignStandings(eventOf(1000), players, [], state)
  expect(rows.map(({ strategic }) => strategic)).toEqual([3, 3])
  expect(campaignWinner(rows, state)).toBeNull()
  expect(closePhase(state, rows, [], 'later')).toBe(state)
  expect(campaignView(eventOf(1000, state), players, [])).toMatchObject({
    over: true,
    phase: 3,
    winner: null,
  })
})

test('only games of the current phase earn campaign points, and damaged fields of a campaign get their defaults', () => {
  const state = campaignConfig({
    alliances: 'x',
    phases: [null, { victor: 5 }],
    phaseStartedAt: '2026-05-01T10:00:00Z',
  })
  expect(state).toMatchObject({ alliances: ['Defenders', 'Invaders', 'Raiders'], phases: [{ victor: null }] })
  // The first game is a fraction of a second too early; the second starts exactly with the phase
  // and counts. Times must be parsed, since "+00:00" and "Z" differ as text. Player a loses that
  // game, which earns 1 point.
  const games = [
    game('a', 'b', 'p1', '2026-05-01T09:59:59.9+00:00'),
    game('b', 'a', 'p1', '2026-05-01T10:00:00+00:00'),
  ]
  const rows = computeCampaignStandings(eventOf(3000), [entry('a', 'Raiders')], games, state)
  expect(rows[0]).toMatchObject({ alliance: 'Raiders', points: 1, games: 1 })
})

test('a game that ends after its campaign phase was closed still counts for that phase, and can change who won it', () => {
  const players = [entry('a', 'X'), entry('b', 'Y')]
  const event = eventOf(1000, { alliances: ['X', 'Y'] })
  const over = game('a', 'b', 'draw')
  const late = { ...game('b', 'a', undefined), status: 'pending' } as Pairing
  // The draw gives both alliances 2 points, so nobody leads. The pending game earns nothing yet,
  // but closing the phase puts its id into `open`.
  const { cfg, rows, leading } = campaignView(event, players, [over, late])
  expect(leading).toBeNull()
  const campaign = withPhaseClosed(
    event.campaign,
    closePhase(cfg, rows, [over, late], '2026-05-02T10:00:00Z'),
  )
  const after = [over, { ...late, status: 'complete', result: 'p1' } as Pairing]
  // The late win adds 3 points to Y and 1 to X: 2 + 3 = 5 against 2 + 1 = 3. It started before
  // phase 2, so the current `games` stays 0.
  expect(campaignView(eventOf(1000, campaign), players, after)).toMatchObject({
    cfg: { phases: [{ victor: 'Y', points: { X: 3, Y: 5 }, wins: { X: 0, Y: 1 } }] },
    rows: [{ alliance: 'Y', strategic: 1, games: 0 }, { alliance: 'X' }],
  })
})

test('closing a campaign phase leaves the other stored fields as they were', () => {
  // `campaignConfig` drops `note` and `own`, so they survive only because the stored object is
  // merged back in.
  const stored = { note: 'x', phases: [{ phase: 1, own: true }] }
  const closed = closePhase(campaignConfig(stored), [], [], '2026-05-01T10:00:00Z')
  expect(withPhaseClosed(stored, closed)).toMatchObject({
    note: 'x',
    phases: [{ phase: 1, own: true }, { phase: 2 }],
  })
  expect(highestUnitXp({ units: [] })).toBe(0)
})
