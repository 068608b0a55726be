// `npx tsx tools/benchmarks/linkTap.ts`: measures the time from a tap until the other phone shows its effect, in round
// 5 of a linked battle with 300 ledger rows a player. Run it on the built app (`node tools/workshop/buildWeb.mjs
// --test`).
import { fileURLToPath } from 'node:url'
import { type Browser, chromium } from 'playwright-core'
import { FIRST_START_DONE, writeStoredTexts } from '../../e2e/deviceTexts'
import { linkedPhoneStorage } from '../../e2e/linkedBattle'
import { startServer } from '../../server/server'
import type { Side } from '../../src/battle/sides'
import type { CpLogEntry } from '../../src/w40k/battle/records'
import { findChromium } from '../workshop/chromium.mjs'

const TAPS = 10
const webDir = fileURLToPath(new URL('../../dist/test', import.meta.url))

/**
 * The deltas alternate between 1 and -1, so the 300 rows cancel out to 0. `at % 5` spreads them
 * evenly: 60 rows for each of the rounds 1 to 5. The player's name in the id keeps the two ledgers
 * apart.
 */
const rows = (player: string): CpLogEntry[] =>
  Array.from({ length: 300 }, (_, at) => ({
    id: `${player}${at}`,
    at: '2026-03-01T10:00:00.000Z',
    undone: false,
    side: 'me',
    delta: at % 2 ? -1 : 1,
    reason: 'Stratagem: Command Re-roll',
    kind: 'stratagem',
    round: 1 + (at % 5),
    turn: 'me',
    phase: 'shooting',
  }))

async function join(browser: Browser, baseURL: string, name: string, other: string, firstTurn: Side) {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    baseURL,
    serviceWorkers: 'block',
  })
  const page = await context.newPage()
  // Storage belongs to an origin, so a page of the server must be open before anything can be
  // written. The icon serves for this without starting the app, which then finds the texts in
  // place when it opens.
  await page.goto('/favicon.ico')
  await page.evaluate(writeStoredTexts, {
    ...FIRST_START_DONE,
    ...linkedPhoneStorage(name, other, firstTurn, { round: 5, cpLog: rows(name) }),
  })
  // Functions sent to the page may call `__name`, which a page doesn't have, so this defines one
  // that returns its argument. It applies to pages opened afterwards and so must come before the
  // next `goto`.
  await page.addInitScript('globalThis.__name = (named) => named')
  await page.goto('/battle/track')
  return page
}

async function measure() {
  const server = await startServer({ port: 0, webDir })
  const browser = await chromium.launch({ executablePath: findChromium() })
  // Both phones describe the same battle: "me" on Ana's and "opponent" on Bo's both mean that Ana
  // has the first turn.
  const ana = await join(browser, server.url, 'Ana', 'Bo', 'me')
  const bo = await join(browser, server.url, 'Bo', 'Ana', 'opponent')
  // Without this wait, the first time could include connecting.
  for (const page of [ana, bo]) await page.getByText('● LIVE').waitFor()
  const more = ana.getByTestId('side-me').getByRole('button', { name: 'CP Gained up' })
  const score = bo.getByRole('button', { name: 'View round 5' }).last()
  const times: number[] = []
  for (let tap = 0; tap < TAPS; tap++) {
    await ana.waitForTimeout(500)
    // Deliberately not awaited here: the observer must be watching before the tap. The first
    // change in the row settles the promise, and later ones have no effect.
    const shown = score.evaluate(
      (row) =>
        new Promise<number>((resolve) => {
          const watch = { subtree: true, childList: true, characterData: true }
          new MutationObserver(() => resolve(Date.now())).observe(row, watch)
        }),
    )
    // `capture` takes the time before the button's own handlers run, and `once` removes the
    // listener, so none pile up over the ten taps.
    const tapped = more.evaluate(
      (button) =>
        new Promise<number>((resolve) => {
          button.addEventListener('click', () => resolve(Date.now()), { capture: true, once: true })
        }),
    )
    // Gives both `evaluate` calls time to set up their listeners in the pages. A tap that came
    // sooner could be missed, and the promises would stay open.
    await ana.waitForTimeout(100)
    await more.click()
    // `Date.now` can be compared between the two pages because they run on the same machine.
    times.push((await shown) - (await tapped))
  }
  // The comparison is needed because `sort` orders numbers as text by default, with 100 before 20.
  console.log(`from a tap to the other phone: ${times.sort((a, b) => a - b).join(' ')} ms`)
  await browser.close()
  await server.close()
}

void measure()
