// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/firstVisit.ts`: measures what is downloaded over a slow
// connection when somebody without the app opens a link, until its page is shown. Run it on the built app (`npm run
// build:web`), or name a folder in dist.
import { fileURLToPath } from 'node:url'
import { type Browser, chromium } from 'playwright-core'
import { startServer } from '../../server/server'
import { connect, signUp } from '../../server/testing'
import { encodeRosterShare } from '../../src/w40k/lists/shareCode'
import { findChromium } from '../workshop/chromium.mjs'
import { startSlowProxy } from './slowLine'
import { storedList } from './taps'

const LINE = { mbit: 1.6, latencyMs: 150 }
/** Files from this size on, in bytes, are listed by name. */
const LARGE = 20_000

type Server = Awaited<ReturnType<typeof startServer>>

const GAME = {
  date: '2026-05-03',
  result: 'win',
  myScore: 84,
  opponentScore: 61,
  rosterName: 'Green Tide',
  primaryMission: 'Immovable Object',
  pointsLimit: 2000,
  myFactionId: 'orks',
  opponentFactionId: 'necrons',
  opponentName: 'Kim',
}

/** Stores what the pages need. Returns each page's name, its address and a text that it shows. */
async function fill(server: Server): Promise<[name: string, path: string, shown: string][]> {
  const client = connect(server)
  const host = await signUp(server, client, 'host@example.com')
  await server.db.query(
    `insert into public.profiles (id, username, display_name) values ($1, 'host', 'Host')
    on conflict (id) do update set username = excluded.username, display_name = excluded.display_name`,
    [host],
  )
  const army = storedList((units) => units.slice(0, 12))
  const { data: list } = await client
    .rpc('create_list_link', { p_share: encodeRosterShare(army as never) })
    .throwOnError()
  const { data: game } = await client
    .rpc('share_game', { p_game_key: 'game', p_visibility: 'public', p_payload: GAME })
    .throwOnError()
  await server.db.query(
    `with event as (insert into public.events
      (code, name, kind, status, organizer_id, points_limit, rounds, pairing)
    values ('GTGTGT', 'Spring GT', 'tournament', 'active', $1, 2000, 6, 'swiss') returning id)
  insert into public.event_players (event_id, name) select id, 'Player ' || n from event, generate_series(1, 16) n`,
    [host],
  )
  return [
    ['the HQ', '/', 'Active Force'],
    ['a shared list', `/l/${list}`, 'Battle-legal|issue'],
    ['an event', '/events/GTGTGT', 'Spring GT'],
    ['a shared battle', `/community/game/${(game as { id: string }).id}`, 'Immovable Object'],
  ]
}

/** Whether the page, or a frame in it, shows a text. */
const stands = (shown: string) =>
  [document, ...[...document.querySelectorAll('iframe')].map((frame) => frame.contentDocument)].some((page) =>
    new RegExp(shown, 'i').test(page?.body?.textContent ?? ''),
  )

async function visit(browser: Browser, { url }: Server, name: string, path: string, shown: string) {
  const line = await startSlowProxy(url, LINE)
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } })
  const page = await context.newPage()
  const start = performance.now()
  await page.goto(line.url + path, { waitUntil: 'commit' })
  await page.waitForFunction(stands, shown, { timeout: 60_000 })
  const seconds = (performance.now() - start) / 1000
  const files = [...line.take()].sort(([, one], [, other]) => other - one)
  const sum = (rows: typeof files) => rows.reduce((all, [, bytes]) => all + bytes, 0)
  const told = (bytes: number) => `${(bytes / 1000).toFixed(0).padStart(6)} kB`
  console.log(`${name}: ${(sum(files) / 1e6).toFixed(2)} MB, ${seconds.toFixed(1)} s`)
  for (const [file, bytes] of files)
    if (bytes >= LARGE) console.log(`${told(bytes)}  ${file.replace(/.*\//, '')}`)
  const small = files.filter(([, bytes]) => bytes < LARGE)
  console.log(`${told(sum(small))}  ${small.length} smaller ones`)
  await context.close()
  line.close()
}

async function main() {
  const [name = 'web'] = process.argv.slice(2)
  const webDir = fileURLToPath(new URL(`../../dist/${name}`, import.meta.url))
  const server = await startServer({ port: 0, webDir })
  const browser = await chromium.launch({ executablePath: findChromium() })
  for (const page of await fill(server)) await visit(browser, server, ...page)
  await browser.close()
  await server.close()
}

void main()
