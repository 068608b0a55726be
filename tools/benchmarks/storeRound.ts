// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/storeRound.ts`: measures how long an organiser waits until a
// round of 64 games is stored, with a room for each, while two phones watch the event. Run it on the built app (`node
// tools/workshop/buildWeb.mjs --test`).
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { FIRST_START_DONE, writeStoredTexts } from '../../e2e/deviceTexts'
import { startServer } from '../../server/server'
import { connect, signUp } from '../../server/testing'
import { findChromium } from '../workshop/chromium.mjs'

/**
 * Plays an organiser at a desk who draws and saves rounds, against a real server with a freshly
 * filled event. Each round yields two times from one start: until the plan has left the desk's
 * page, and until both phones show the new round. The phones are opened before the first draw and
 * never reloaded, so the round has to reach them while they are open.
 */
const RUNS = 3
const GAMES = 64
const EMAIL = 'host@example.com'
const webDir = fileURLToPath(new URL(`../../dist/${process.env.TEST_BUILD || 'test'}`, import.meta.url))

async function measure() {
  const server = await startServer({ port: 0, webDir })
  const host = await signUp(server, connect(server), EMAIL)
  await server.db.query(
    `insert into public.profiles (id, username, display_name) values ($1, 'host', 'Host')
    on conflict (id) do update set username = excluded.username, display_name = excluded.display_name`,
    [host],
  )
  // One statement creates the event and its players, passing the new id on through the with
  // clause. 64 games need 128 players, two for each.
  await server.db.query(
    `with event as (insert into public.events
      (code, name, kind, status, organizer_id, points_limit, rounds, pairing)
    values ('GTGTGT', 'GT', 'tournament', 'active', $1, 2000, 6, 'swiss') returning id)
  insert into public.event_players (event_id, name) select id, 'Player ' || n from event, generate_series(1, $2::int) n`,
    [host, 2 * GAMES],
  )

  const browser = await chromium.launch({ executablePath: findChromium() })
  // Each call gets a context of its own, so the desk's sign-in doesn't carry over to the phones.
  // The icon's address gives access to the origin's storage before the app itself starts.
  async function open(signsIn = false) {
    const context = await browser.newContext({ baseURL: server.url, serviceWorkers: 'block' })
    const page = await context.newPage()
    await page.goto('/favicon.ico')
    await page.evaluate(writeStoredTexts, FIRST_START_DONE)
    if (signsIn) {
      await page.goto('/account')
      await page.getByLabel('Email', { exact: true }).fill(EMAIL)
      await page.getByLabel('Password', { exact: true }).fill('secret-1')
      await page.getByRole('button', { name: 'Sign In', exact: true }).last().click()
      await page.getByText('Save Profile').waitFor()
    }
    await page.goto('/events/GTGTGT')
    await page.getByText(/^Tournament/).waitFor()
    return page
  }

  const desk = await open(true)
  const phones = [await open(), await open()]
  const press = (name: string) => desk.getByRole('button', { name, exact: true }).click()
  await desk.getByRole('tab', { name: 'ROUNDS' }).click()
  // The run number is also the round number the phones wait for, so RUNS can't exceed the event's
  // 6 rounds.
  for (let run = 1; run <= RUNS; run++) {
    await press('Draw the Next Round')
    // The clock starts only once the plan is there, which keeps the drawing out of both times.
    await desk.getByTestId('plan').waitFor()
    const start = Date.now()
    await press('Save This Round')
    await desk.getByTestId('plan').waitFor({ state: 'detached' })
    // Taken before waiting for the phones, whose time includes this one.
    const stored = Date.now() - start
    await Promise.all(phones.map((page) => page.getByText(`Round ${run}`, { exact: true }).first().waitFor()))
    console.log(`stored after ${stored} ms, on both phones after ${Date.now() - start} ms`)
  }
  await browser.close()
  await server.close()
}

void measure()
