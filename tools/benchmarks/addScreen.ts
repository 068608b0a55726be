// `npx tsx tools/benchmarks/addScreen.ts`: the catalog of the largest faction for a list of 25 units, on a processor
// that is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { writeTexts } from '../../e2e/deviceTexts'
import { startServer } from '../../server/server'
import { getFactionData } from '../../src/data/registry'
import { findChromium } from '../workshop/chromium.mjs'

const RUNS = 3
const UNITS = 25
const webDir = fileURLToPath(new URL('../../dist/test', import.meta.url))

const HEAD = 'count(//*[@data-testid="add-points"]) > 0'
const ROWS = 'count(//*[starts-with(@data-testid,"add-")]) > 5'

/** A list of the faction with the most datasheets. */
function storedList() {
  const { units, detachments } = getFactionData('11e', 'space-marines')!
  return {
    id: 'list',
    name: 'List',
    factionId: 'space-marines',
    factionName: 'Space Marines',
    detachmentNames: [detachments?.[0]?.name],
    dpLimit: 3,
    pointsLimit: 2000,
    units: units
      .slice(50, 50 + UNITS)
      .map(({ id, name, points }, at) => ({ uid: `u${at}`, unitId: id, name, points, tierIndex: 0 })),
    createdAt: '2026-01-01T00:00:00.000Z',
    updatedAt: '2026-01-01T00:00:00.000Z',
  }
}

/** Notes when an event reaches the page and when the frame with its effect is painted. */
function watchPage() {
  const page = window as unknown as Watched
  page.effect = (type, done) =>
    new Promise((resolve) => {
      window.addEventListener(
        type,
        ({ timeStamp }) => {
          const look = () => {
            if (!document.evaluate(done, document, null, XPathResult.BOOLEAN_TYPE).booleanValue) {
              requestAnimationFrame(look)
              return
            }
            const painted = new MessageChannel()
            painted.port1.onmessage = () => resolve(performance.now() - timeStamp)
            requestAnimationFrame(() => painted.port2.postMessage(0))
          }
          look()
        },
        { capture: true, once: true },
      )
    })
}

interface Watched {
  effect: (type: string, done: string) => Promise<number>
  latest: Promise<number>
}

async function timed(page: Page, type: string, done: string, act: () => Promise<void>): Promise<number> {
  // An event would overtake the call that waits for it.
  await page.evaluate(
    ([event, sign]) => {
      const watched = window as unknown as Watched
      watched.latest = watched.effect(event!, sign!)
      return true
    },
    [type, done],
  )
  await act()
  return page.evaluate(() => (window as unknown as Watched).latest)
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

async function main() {
  const server = await startServer({ port: 0, webDir })
  const browser = await chromium.launch({ executablePath: findChromium() })
  const times: Record<string, number[]> = {}
  const note = (what: string, time: number) => {
    times[what] ??= []
    times[what].push(time)
  }
  const list = storedList()
  for (let run = 0; run < RUNS; run++) {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, baseURL: server.url })
    const page = await context.newPage()
    await page.goto('/favicon.ico')
    await page.evaluate(writeTexts, {
      'quorvel.gameSystem.v1': 'w40k-11e',
      'quorvel.prefs.lookChosen': '1',
      'quorvel.rosters.v1:anon': JSON.stringify([list]),
    })
    // The runner wraps named functions in a helper of its own, which the page lacks.
    await page.addInitScript('globalThis.__name = (named) => named')
    await page.addInitScript(watchPage)
    await page.goto(`/roster/${list.id}`)
    const add = page.getByText('+ ADD UNIT')
    await add.waitFor()
    await page.waitForTimeout(500)
    const slow = await context.newCDPSession(page)
    await slow.send('Emulation.setCPUThrottlingRate', { rate: 4 })

    note('opening: the page', await timed(page, 'click', HEAD, () => add.click()))
    await page.waitForTimeout(1500)
    await page.getByRole('button', { name: 'Back' }).last().click()
    await page.waitForTimeout(1500)
    note('opening again: the rows', await timed(page, 'click', ROWS, () => add.click()))
    await page.waitForTimeout(1500)
    for (let copy = 0; copy < 2; copy++) {
      const points = await page.getByTestId('add-points').innerText()
      const changed = `not(//*[@data-testid="add-points"][contains(., "${Number.parseInt(points, 10)}")])`
      const plus = page.locator('[aria-label^="Add "]:not([aria-disabled="true"])').first()
      note('add', await timed(page, 'click', changed, () => plus.click()))
      await page.waitForTimeout(800)
    }
    const field = page.getByRole('textbox', { name: 'Search' })
    await field.focus()
    for (const [what, letter] of [
      ['first letter', 'v'],
      ['second letter', 'e'],
      ['third letter', 't'],
    ] as const) {
      note(what, await timed(page, 'keydown', '//body', () => page.keyboard.press(letter)))
      await page.waitForTimeout(800)
    }
    await context.close()
  }
  for (const [what, all] of Object.entries(times)) {
    console.log(`${what}: ${median(all).toFixed(0)} ms (${all.map((time) => time.toFixed(0)).join(' ')})`)
  }
  await browser.close()
  await server.close()
}

void main()
