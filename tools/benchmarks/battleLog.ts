// `npx tsx tools/benchmarks/battleLog.ts`: measures opening a log of 500 games, and the report of one with 1,000 moves,
// on a processor that is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import { benchmarkPageActions, storedList, timeTap } from './taps'

/**
 * Only the first game has 1000 moves. The other 499 have 60 each, so the log holds 30,940 moves in
 * all.
 */
const GAMES = 500
const MOVES = 1000
const PHASES = ['command', 'movement', 'shooting', 'charge', 'fight']

/**
 * Counts minutes back from the start of 7 March 2026, as months begin at 0 in Date.UTC. A negative
 * number goes forwards, so time(-5) is five minutes past midnight.
 */
const time = (minutes: number) => new Date(Date.UTC(2026, 2, 7) - minutes * 60_000).toISOString()

/**
 * The games lie one day (1440 minutes) apart, so game 0 is the newest. Its moves get later times
 * as their number grows, one minute each, and every tenth move is marked as undone.
 */
const game = (at: number) => ({
  id: `g${at}`,
  date: time(at * 1440).slice(0, 10),
  createdAt: time(at * 1440),
  updatedAt: time(at * 1440),
  opponentName: `Player ${at}`,
  opponentFactionId: 'necrons',
  rosterName: 'Green Tide',
  myFactionId: 'orks',
  result: at % 3 ? 'win' : 'loss',
  myScore: 75,
  opponentScore: 60,
  pointsLimit: 2000,
  roundsPlayed: 5,
  primaryByRound: { me: [0, 10, 10, 15, 15], opponent: [0, 5, 10, 10, 15] },
  secondaryEvents: Array.from({ length: 20 }, (_, card) => ({
    id: `s${card}`,
    side: card % 2 ? 'me' : 'opponent',
    name: card % 3 ? 'Assassination' : 'Bring It Down',
    roundDrawn: 1 + (card % 5),
    ...(card % 4 ? { roundScored: 1 + (card % 5), points: 5 } : { discarded: true }),
  })),
  cpLog: Array.from({ length: at ? 60 : MOVES }, (_, move) => ({
    id: `m${move}`,
    at: time(-move),
    undone: move % 10 === 0,
    side: move % 2 ? 'me' : 'opponent',
    delta: -1,
    reason: 'Stratagem: Grenade',
    kind: 'stratagem',
    round: 1 + (move % 5),
    turn: move % 3 ? 'me' : 'opponent',
    phase: PHASES[move % 5],
  })),
  destroyedLog: [],
})

/**
 * The key under which the app finds its battles. The games are stored before the page is measured,
 * not entered through it.
 */
const texts = {
  'quorvel.battles.v1:anon': JSON.stringify(Array.from({ length: GAMES }, (_, at) => game(at))),
}

/**
 * Matches an element whose text begins with these words, so anything that follows them does not
 * matter.
 */
const shown = (text: string) => `count(//*[starts-with(text(), "${text}")]) > 0`

// The list itself is empty, because only the battles count here. The link to all games serves as
// the sign that the start page is ready.
void benchmarkPageActions(
  storedList(() => []),
  (page) => page.getByText(`See All ${GAMES} Games`),
  async ({ page, note }) => {
    const tap = async (what: string, done: string, name: string | RegExp) => {
      const target = page.getByRole('button', { name }).last()
      // Scrolling beforehand, with a pause after it, keeps its cost out of the measured tap.
      await target.scrollIntoViewIfNeeded()
      await page.waitForTimeout(1500)
      note(what, await timeTap(page, done, target))
    }
    await tap('open the log', shown(`${GAMES} GAMES`), `See All ${GAMES} Games`)
    // The text "vs Player 0" fits only the long game, since no other number begins with 0.
    // Searching for "vs Player 1" would also find players 10 and 100.
    const first = page.getByTestId('battle-row').filter({ hasText: 'vs Player 0' }).last()
    await page.waitForTimeout(1500)
    note('open a report', await timeTap(page, shown('Battle Summary'), first))
    // Unfolds the 1000 moves of the report opened just before, so it depends on that step.
    await tap('unfold its moves', shown('Every move the tracker'), 'Full Report')
  },
  { path: '/', texts },
)
