import { fileURLToPath } from 'node:url'
import { type Browser, chromium, type Locator, type Page } from 'playwright-core'
import { FIRST_START_DONE, writeStoredTexts } from '../../e2e/deviceTexts'
import { startServer } from '../../server/server'
import type { Datasheet } from '../../src/w40k/data/records'
import { getFactionData } from '../../src/w40k/data/registry'
import { findChromium } from '../workshop/chromium.mjs'

const { TEST_BUILD, AGAINST, RUNS = AGAINST ? 5 : 3, BUSY } = process.env
const SLOWED = 4
/** Turns microseconds of work into milliseconds on a processor that is 4 times slower. */
const WORK_TIMES = SLOWED / 1000
/** How long a person's finger rests during a tap. */
const REST_MS = 80
/** With AGAINST=name, both builds take turns at the same taps, and the ratios of their times are printed. */
const builds = [TEST_BUILD || 'test', ...(AGAINST ? [AGAINST] : [])]

/** Notes when an event reaches the page and when the frame with its effect is painted. */
function watchPage() {
  const page = window as unknown as Watched
  window.addEventListener('pointerdown', () => console.timeStamp('down'), { capture: true })
  window.addEventListener('pointerup', () => console.timeStamp('up'), { capture: true })
  page.effect = (type, done) =>
    new Promise((resolve) => {
      window.addEventListener(
        type,
        ({ timeStamp }) => {
          console.timeStamp('start')
          const look = () => {
            const start = performance.now()
            console.timeStamp('look')
            const isDone = document.evaluate(done, document, null, XPathResult.BOOLEAN_TYPE).booleanValue
            console.timeStamp('looked')
            if (!isDone) {
              requestAnimationFrame(look)
              return
            }
            // The time taken by searching the page for the effect. It is subtracted, since a player doesn't wait for
            // the search.
            const looked = performance.now() - start
            // Ends the measurement. Scheduled to run right after this frame, before any other waiting task.
            const end = () => {
              console.timeStamp('end')
              resolve(performance.now() - timeStamp - looked)
            }
            void scheduler.postTask(end, { priority: 'user-blocking' })
          }
          requestAnimationFrame(look)
        },
        { capture: true, once: true },
      )
    })
}

interface Watched {
  effect: (type: string, done: string) => Promise<number>
  latest: Promise<number>
}

/**
 * The milliseconds from an event to the frame that shows its effect. `done`: an XPath condition that is true once the
 * effect is visible.
 */
export async function timeFromEventToFrame(
  page: Page,
  type: string,
  done: string,
  act: () => Promise<void>,
): Promise<number> {
  // Start watching for the event, but don't wait for the result here: the event is only sent after this call has ended.
  await page.evaluate(
    ([event, sign]) => {
      const watched = window as unknown as Watched
      watched.latest = watched.effect(event!, sign!)
      return true
    },
    [type, done],
  )
  const end = () => page.evaluate(() => (window as unknown as Watched).latest)
  if (BUSY) return busyTime(page, () => act().then(end))
  await act()
  return end()
}

interface TraceEvent {
  name: string
  tid: number
  args: { data?: { message?: string; type?: string } }
  /**
   * The processor time that the thread had used when this event began, in microseconds. `tdur`: the processor time that
   * the event itself took.
   */
  tts: number
  tdur?: number
}

/** Milliseconds that the page worked between two moments, by kind of work: "Layout" or "click", for example. */
function workOf(events: TraceEvent[], from: number, to: number): Record<string, number> {
  const work: Record<string, number> = {}
  const around: { name: string; end: number }[] = []
  const add = (name: string, time: number) => {
    work[name] = (work[name] ?? 0) + time * WORK_TIMES
  }
  for (const { name, tts, tdur = 0, args } of events.toSorted((one, other) => one.tts - other.tts)) {
    const time = Math.min(tts + tdur, to) - Math.max(tts, from)
    if (time <= 0) continue
    while (around.length && around.at(-1)!.end <= tts) around.pop()
    const outer = around.at(-1)?.name
    // Count the time of a script under the name of what runs it, such as the event "click".
    const own = name === 'EventDispatch' ? args.data!.type! : name === 'FunctionCall' && outer ? outer : name
    if (outer) add(outer, -time)
    add(own, time)
    around.push({ name: own, end: tts + tdur })
  }
  return work
}

/** The result of `workOf` for the latest tap. `allWork` has the sums by the tap's name. */
let latestWork: Record<string, number> = {}
const allWork: Record<string, Record<string, number>> = {}

function tallyWork(what: string) {
  allWork[what] ??= {}
  const all = allWork[what]
  for (const [name, time] of Object.entries(latestWork)) all[name] = (all[name] ?? 0) + time
}

function tellWork(what: string, times: number) {
  const parts = Object.entries(allWork[what]!)
    .map(([name, time]) => ({ name, ms: time / times }))
    .filter(({ ms }) => ms >= 1)
    .sort((one, other) => other.ms - one.ms)
  console.log(`  ${parts.map(({ name, ms }) => `${name} ${ms.toFixed(0)}`).join(', ')}`)
}

/** For BUSY=1: how long the page's thread works on the response to an event, without waiting times. */
async function busyTime(page: Page, act: () => Promise<unknown>): Promise<number> {
  const inspector = await page.context().newCDPSession(page)
  const events: TraceEvent[] = []
  inspector.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
  await inspector.send('Tracing.start', { categories: 'devtools.timeline', transferMode: 'ReportEvents' })
  await act()
  const told = new Promise((resolve) => inspector.once('Tracing.tracingComplete', resolve))
  await inspector.send('Tracing.end')
  await told
  await inspector.detach()
  const marks = events.filter(({ name }) => name === 'TimeStamp')
  const sum = (mark: string) =>
    marks.reduce((all, { args, tts }) => all + (args.data?.message === mark ? tts : 0), 0)
  const worked = (from: string, to: string) => (sum(to) - sum(from)) * WORK_TIMES
  const start = sum('up') ? 'up' : 'start'
  const main = events.filter(({ tid, tdur }) => tdur && tid === marks[0]!.tid)
  latestWork = workOf(main, sum(start), sum('end'))
  // If handling the start of the touch takes longer than the finger rests, the end of the touch has to wait for that.
  const late = sum('down') ? Math.max(0, worked('down', 'up') - REST_MS) : 0
  return late + worked(start, 'end') - worked('look', 'looked')
}

/**
 * Like `timeFromEventToFrame`, but for a tap, from the moment the finger is lifted: handling the start of the touch is done by then.
 */
export async function timeTap(
  page: Page,
  done: string,
  target: Locator,
  position?: TapPosition,
): Promise<number> {
  await target.click({ trial: true, position })
  const box = (await target.boundingBox())!
  const point = { x: box.x + (position?.x ?? box.width / 2), y: box.y + (position?.y ?? box.height / 2) }
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: TapPosition[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints })
  const time = await timeFromEventToFrame(page, 'click', done, async () => {
    await touch('touchStart', [point])
    await page.waitForTimeout(REST_MS)
    await touch('touchEnd', [])
  })
  await finger.detach()
  return time
}

/**
 * XPath condition: the element is visible. Pages and dialogs that are hidden, or built ahead, have elements in the
 * document, too.
 */
export const IS_VISIBLE_XPATH =
  'not(ancestor::*[contains(@style, "visibility: hidden") or contains(@style, "display: none")])'

/** Where to tap, in pixels from the target's upper left corner. */
export interface TapPosition {
  x: number
  y: number
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

/** An army list of the faction with the most datasheets. */
export function storedList(choose: (units: readonly Datasheet[]) => Datasheet[]) {
  const { units, detachments } = getFactionData('11e', 'space-marines')!
  return {
    id: 'list',
    name: 'List',
    factionId: 'space-marines',
    factionName: 'Space Marines',
    detachmentNames: [detachments?.[0]?.name],
    dpLimit: 3,
    pointsLimit: 2000,
    units: choose(units).map(({ id, name, points }, at) => ({
      uid: `u${at}`,
      unitId: id,
      name,
      points,
      tierIndex: 0,
    })),
    createdAt: '2026-01-01T00:00:00.000Z',
    updatedAt: '2026-01-01T00:00:00.000Z',
  }
}

export interface BenchmarkRun {
  page: Page
  note: (what: string, time: number) => void
}

interface Surroundings {
  path?: string
  /** Texts to store on the device before the app opens, by key. */
  texts?: Record<string, string>
  /** Stores other data before the app opens, such as pictures. */
  prepare?: (page: Page) => Promise<void>
  /** Adds rows to the server's database. */
  fill?: (server: Awaited<ReturnType<typeof startServer>>) => Promise<void>
}

/** Opens the app once, so that its files are cached: only then does the browser also keep their compiled code. */
async function install(browser: Browser, baseURL: string) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, hasTouch: true, baseURL })
  const page = await context.newPage()
  await page.goto('/')
  await page.waitForFunction(() => navigator.serviceWorker.controller, undefined, { timeout: 120_000 })
  await page.close()
  return context
}

/**
 * Opens a list in its editor or on another page, on a processor that is 4 times slower, repeats the same actions
 * several times and prints the medians.
 */
export async function benchmarkPageActions(
  list: { id: string },
  ready: (page: Page) => Locator,
  act: (run: BenchmarkRun) => Promise<void>,
  { path = `/roster/${list.id}`, texts = {}, prepare, fill }: Surroundings = {},
) {
  const servers = await Promise.all(
    builds.map(async (build) => {
      const webDir = fileURLToPath(new URL(`../../dist/${build}`, import.meta.url))
      const server = await startServer({ port: 0, webDir })
      await fill?.(server)
      return server
    }),
  )
  const browser: Browser = await chromium.launch({ executablePath: findChromium() })
  const phones = await Promise.all(servers.map(({ url }) => install(browser, url)))
  const times: Record<string, number[][]> = {}
  for (let turn = 0; turn < Number(RUNS) * builds.length; turn++) {
    const build = turn % builds.length
    const note = (what: string, time: number) => {
      times[what] ??= builds.map(() => [])
      times[what][build]!.push(time)
      if (BUSY && !build) tallyWork(what)
    }
    const context = phones[build]!
    const page = await context.newPage()
    await page.goto('/favicon.ico')
    const inspector = await context.newCDPSession(page)
    await inspector.send('Storage.clearDataForOrigin', {
      origin: servers[build]!.url,
      storageTypes: 'indexeddb,local_storage',
    })
    await page.evaluate(writeStoredTexts, {
      ...FIRST_START_DONE,
      'quorvel.rosters.v1:anon': JSON.stringify([list]),
      ...texts,
    })
    // Define `__name` in the page: the runner wraps named functions in this helper.
    await page.evaluate('globalThis.__name = (named) => named')
    await page.addInitScript('globalThis.__name = (named) => named')
    await prepare?.(page)
    await page.addInitScript(watchPage)
    await page.goto(path)
    await ready(page).waitFor()
    // Wait for what the app loads later.
    await page.waitForTimeout(4000)
    if (!BUSY) await inspector.send('Emulation.setCPUThrottlingRate', { rate: SLOWED })
    await act({ page, note })
    await page.close()
  }
  for (const [what, [own = [], other]] of Object.entries(times)) {
    tell(what, own, other)
    if (BUSY) tellWork(what, own.length)
  }
  await browser.close()
  await Promise.all(servers.map((server) => server.close()))
}

function tell(what: string, own: number[], other: number[] | undefined) {
  const listed = (all: number[]) => all.map((time) => time.toFixed(0)).join(' ')
  if (!other) {
    console.log(`${what}: ${median(own).toFixed(0)} ms (${listed(own)})`)
    return
  }
  // Compare the fastest times, since other work on the machine can only add to them.
  const ratio = Math.min(...own) / Math.min(...other)
  console.log(`${what}: ${ratio.toFixed(2)} of ${AGAINST} (${listed(own)} | ${listed(other)})`)
}
