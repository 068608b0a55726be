// `npx tsx tools/benchmarks/start.ts`: measures the time to the first tab on a slow processor, the size of what the
// start loads, and the cost of a theme change. Run it on the built app (`npm run build:web`). Add a folder name to
// measure the build in dist/NAME instead; with two names, the builds take turns, and the ratio of their fastest starts
// is printed.
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { startServer } from '../../server/server'
import { buildWeb } from '../workshop/buildWeb.mjs'
import { findChromium } from '../workshop/chromium.mjs'
import { type BarePage, startBareBrowser } from './bareBrowser'

const RUNS = 7
const MBIT = 1e6 / 8
const GAMES = ['hh3', 'killteam', 'necromunda']
const folderOf = (name: string) => fileURLToPath(new URL(`../../dist/${name}`, import.meta.url))
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

/** Notes when the first tab is shown, and what has been loaded by then. */
const WATCH = `{
  const look = () => {
    if (!document.querySelector('[role=tab]')) return requestAnimationFrame(look)
    const files = performance.getEntriesByType('resource')
    window.firstTab = {
      ms: performance.now(),
      bytes: files.reduce((sum, { transferSize }) => sum + transferSize, 0),
      modules: window.modules && Object.fromEntries(window.modules),
    }
  }
  requestAnimationFrame(look)
}`

/** Notes the size of each module that is loaded, and whether it has run. */
const COUNT = `{
  window.modules = new Map()
  let define
  const counting = (factory, name, ...rest) => {
    const module = { size: String(factory).length, ran: 0 }
    modules.set(name, module)
    return define((...args) => {
      module.ran = 1
      return factory(...args)
    }, name, ...rest)
  }
  Object.defineProperty(window, '__d', { get: () => define && counting, set: (given) => void (define = given) })
}`

interface FirstTab {
  ms: number
  bytes: number
  modules?: Record<string, { size: number; ran: number }>
}

async function untilFirstTab(page: BarePage, url: string): Promise<FirstTab> {
  await page.send('Page.navigate', { url })
  for (let tries = 0; tries < 200; tries++) {
    await wait(300)
    const found = await page.ask('window.firstTab')
    if (found) return found as FirstTab
  }
  throw new Error('no tab has come')
}

type Browser = Awaited<ReturnType<typeof startBareBrowser>>

/** Measures a player's first visit, and the next one, which uses the cache. */
async function visit(browser: Browser, url: string, mbit?: number): Promise<[FirstTab, FirstTab]> {
  const page = await browser.page()
  await page.send('Page.enable')
  await page.send('Page.addScriptToEvaluateOnNewDocument', { source: WATCH })
  await page.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  if (mbit) {
    await page.send('Network.enable')
    const rate = { downloadThroughput: mbit * MBIT, uploadThroughput: mbit * MBIT }
    await page.send('Network.emulateNetworkConditions', { offline: false, latency: 2, ...rate })
  }
  const first = await untilFirstTab(page, url)
  // Let the app load and cache the rest in the background, so that this doesn't slow down the next visit.
  await wait(3000)
  const again = await untilFirstTab(page, url)
  await wait(3000)
  await page.close()
  return [first, again]
}

async function times(browser: Browser, url: string, mbit?: number) {
  const first: FirstTab[] = []
  const again: FirstTab[] = []
  for (let run = 0; run < RUNS; run++) {
    const [one, other] = await visit(browser, url, mbit)
    first.push(one)
    again.push(other)
  }
  const ms = (visits: FirstTab[]) => median(visits.map((visit) => visit.ms)).toFixed(0)
  const name = mbit ? `at ${mbit} Mbit/s` : 'on the same machine'
  console.log(`first tab ${name}, processor 4x slower: ${ms(first)} ms, from the cache ${ms(again)} ms`)
  return median(first.map(({ bytes }) => bytes))
}

/** Prints the size and number of modules for each folder of src. Modules only have names in a build made for this. */
async function weigh(browser: Browser) {
  const server = await startServer({ port: 0, webDir: await buildWeb({ named: true }) })
  const page = await browser.page()
  await page.send('Page.enable')
  await page.send('Page.addScriptToEvaluateOnNewDocument', { source: COUNT + WATCH })
  const { modules = {} } = await untilFirstTab(page, server.url)
  const folders = new Map(['all', ...GAMES].map((name) => [name, { size: 0, count: 0, ran: 0 }]))
  for (const [path, { size, ran }] of Object.entries(modules)) {
    const folder =
      /^src\/((?:w40k\/)?[^/]+)/.exec(path)?.[1] ?? (path.startsWith('app/') ? 'app' : 'packages')
    for (const name of ['all', folder]) {
      const sum = folders.get(name) ?? { size: 0, count: 0, ran: 0 }
      folders.set(name, { size: sum.size + size, count: sum.count + 1, ran: sum.ran + ran })
    }
  }
  console.log('the start, by folder of src:')
  for (const [name, { size, count, ran }] of [...folders].sort(([, a], [, b]) => b.size - a.size)) {
    const kilobytes = (size / 1000).toFixed(0).padStart(6)
    console.log(
      `${kilobytes} kB ${String(ran).padStart(5)} of ${String(count).padStart(4)} modules run  ${name}`,
    )
  }
  await page.close()
  await server.close()
}

async function lookChange(url: string) {
  const browser = await chromium.launch({ executablePath: findChromium() })
  const costs: number[] = []
  for (let run = 0; run < 5; run++) {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, colorScheme: 'dark' })
    const page = await context.newPage()
    const slow = await context.newCDPSession(page)
    await slow.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    await slow.send('Performance.enable')
    const worked = async () => {
      const { metrics } = await slow.send('Performance.getMetrics')
      return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
    }
    await page.goto(url)
    await page.getByRole('button', { name: 'Switch to 11th Edition' }).last().click()
    await page.getByText('Minimalist', { exact: true }).waitFor()
    await page.waitForTimeout(4000)
    const before = await worked()
    await page.getByText('Minimalist', { exact: true }).click()
    await page.waitForTimeout(1000)
    costs.push((await worked()) - before)
    await context.close()
  }
  console.log(`a change of look on the open HQ: ${median(costs).toFixed(0)} ms of work`)
  await browser.close()
}

async function compare(names: readonly string[]) {
  const servers = await Promise.all(names.map((name) => startServer({ port: 0, webDir: folderOf(name) })))
  const browser = await startBareBrowser()
  const quickest = names.map(() => [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY])
  for (let run = 0; run < RUNS; run++)
    for (const [at, { url }] of servers.entries()) {
      const visits = await visit(browser, url)
      quickest[at] = quickest[at]!.map((ms, nth) => Math.min(ms, visits[nth]!.ms))
    }
  const [own, other] = quickest as [number[], number[]]
  const [first, again] = own.map((ms, nth) => (ms / other[nth]!).toFixed(2))
  console.log(`first tab of ${names[0]}: ${first} of ${names[1]}, from the cache ${again}`, quickest)
  await browser.close()
  await Promise.all(servers.map((server) => server.close()))
}

async function main() {
  const [name = 'web', against] = process.argv.slice(2)
  if (against) return compare([name, against])
  const server = await startServer({ port: 0, webDir: folderOf(name) })
  const browser = await startBareBrowser()
  await times(browser, server.url)
  const bytes = await times(browser, server.url, 30)
  console.log(`fetched until then: ${(bytes / 1e6).toFixed(2)} MB`)
  if (name === 'web') await weigh(browser)
  await browser.close()
  await lookChange(server.url)
  await server.close()
}

void main()
