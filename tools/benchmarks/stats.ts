// `npx tsx tools/benchmarks/stats.ts`: measures the statistics of 2,000 games and of 20,000 weekly results of factions,
// and the search among 500 tournaments, on a processor that is 4 times slower. Run it on the built app (`node
// tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { FactionList } from '../../src/theme/factionThemes'
import { benchmarkPageActions, storedList, timeFromEventToFrame, timeTap } from './taps'

/**
 * Times taps on the statistics page and typing in the tournament search, with made-up rows in
 * place of the database's answers. Rows are computed from their index alone, so repeated runs see
 * the same data. The action passed to benchmarkPageActions has to register the answers before it
 * opens the statistics, and hands each measured time to note under its label.
 */
const FACTIONS = FactionList.map(({ id }) => id)
const faction = (n: number) => FACTIONS[n % FACTIONS.length]!
const SOURCES = ['personal', 'tournament', 'league', 'crusade', 'doubles']

const games = Array.from({ length: 2000 }, (_, n) => ({
  source: SOURCES[n % 5],
  edition: '11e',
  points_limit: 2000,
  faction_a: faction(n),
  detachments_a: [`Detachment ${n % 10}`],
  faction_b: faction(n * 7 + 1),
  detachments_b: [`Detachment ${n % 9}`],
  score_a: 50 + (n % 40),
  score_b: 70,
  mission_a: `Mission ${n % 12}`,
  mission_b: `Mission ${n % 11}`,
  result: n % 2 ? 'a' : 'b',
  played_on: '2026-12-01',
}))
/**
 * Counts back n days from 1 December 2026, as months start at 0: day(7) is 2026-11-24.
 */
const day = (n: number) => new Date(Date.UTC(2026, 11, 1) - n * 86_400_000).toISOString().slice(0, 10)
/**
 * Each week gets 180 rows, so rows 0 to 179 share the first date and the 20,000 rows reach back
 * over 112 weeks, the last with only 20. Every sixth row has an empty disposition.
 */
const weeks = Array.from({ length: 20_000 }, (_, n) => ({
  period_start: day(7 * Math.floor(n / 180)),
  faction_id: faction(n),
  disposition: n % 6 ? `Disposition ${n % 6}` : '',
  wins: 10,
  games: 20,
}))
const tournaments = Array.from({ length: 500 }, (_, n) => ({
  id: `${n}`,
  name: `Grand Open of Town ${n}`,
  event_date: day(n % 30),
  player_count: 64,
  tourney_placings: [1, 2, 3, 4].map((slot) => ({
    slot,
    ranking: slot,
    player_name: `Player ${n * 4 + slot}`,
    faction_raw: faction(n + slot),
    faction_id: faction(n + slot),
    detachments: ['War Horde'],
    parse_status: 'raw',
  })),
}))
const ANSWERS: Record<string, unknown> = {
  app_config: { value: { enabled: true } },
  game_stats: games,
  meta_faction_stats: weeks,
  tourney_events: tournaments,
}

/**
 * As a condition, an XPath that selects elements counts as true once it finds one.
 */
const chosen = (label: string) => `//*[@aria-pressed="true"][.="${label}"]`
const shown = (text: string) => `count(//*[starts-with(text(), "${text}")]) > 0`

async function tap(page: Page, label: string, done: string): Promise<number> {
  const target = page.getByRole('button', { name: label, exact: true })
  // Scrolling and the pause come before the measurement, so that their work isn't counted in the
  // tap.
  await target.scrollIntoViewIfNeeded()
  await page.waitForTimeout(1500)
  return timeTap(page, done, target)
}

void benchmarkPageActions(
  storedList(() => []),
  (page) => page.getByRole('button', { name: /^Statistics/ }),
  async ({ page, note }) => {
    for (const [table, json] of Object.entries(ANSWERS))
      await page.route(`**/rest/v1/${table}?*`, (route) => route.fulfill({ json }))
    await page.getByRole('button', { name: /^Statistics/ }).click()
    await page.getByText('Community To').waitFor({ state: 'attached' })
    await page.waitForTimeout(3000)
    note('choose a source', await tap(page, 'League', chosen('League')))
    // Going back to All makes the sign of the next tap false again; otherwise it would already
    // hold before the tap.
    await tap(page, 'All', chosen('All'))
    // Waits for the figures, not just the pressed button: every fifth of the 2,000 games is a
    // league game, which makes 400.
    note('see its figures', await tap(page, 'League', '//*[text()="400"]'))
    await tap(page, 'All', chosen('All'))
    for (const view of ['Detachments', 'Missions', 'Factions'])
      note(`open ${view}`, await tap(page, view, chosen(view)))
    await page.goto('/tournaments')
    const field = page.getByRole('textbox', { name: 'Search' })
    await field.click()
    await page.waitForTimeout(1500)
    note('first letter', await timeFromEventToFrame(page, 'input', shown('Showing'), () => field.press('t')))
    await page.waitForTimeout(1000)
    note('next letter', await timeFromEventToFrame(page, 'input', shown('Showing'), () => field.press('o')))
  },
  { path: '/' },
)
