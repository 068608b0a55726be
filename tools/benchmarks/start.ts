// `npx tsx tools/benchmarks/start.ts`: size of the web app, time to its first tab on a slow processor, and what a
// theme change costs. Run it on the built app (`npm run build:web`); the figures stand in README.md.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { startServer } from '../../server/server'
import { findChromium } from '../workshop/chromium.mjs'

const RUNS = 5
const webDir = fileURLToPath(new URL('../../dist/web', import.meta.url))

function bundleSize() {
  const folder = join(webDir, '_expo/static/js/web')
  const entry = readdirSync(folder).find((name) => name.startsWith('entry-'))!
  const bytes = readFileSync(join(folder, entry))
  return { raw: bytes.length, packed: gzipSync(bytes).length }
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

async function main() {
  const { raw, packed } = bundleSize()
  console.log(`bundle: ${(raw / 1e6).toFixed(1)} MB, ${(packed / 1e6).toFixed(2)} MB on the wire`)
  const server = await startServer({ port: 0, webDir })
  const browser = await chromium.launch({ executablePath: findChromium() })
  const first: number[] = []
  const again: number[] = []
  const theme: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, colorScheme: 'dark' })
    const page = await context.newPage()
    const slow = await context.newCDPSession(page)
    await slow.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    for (const times of [first, again]) {
      await page.goto(server.url, { waitUntil: 'commit' })
      await page.getByRole('tab').first().waitFor()
      times.push(await page.evaluate(() => performance.now()))
    }
    const before = await slow.send('Performance.enable').then(() => slow.send('Performance.getMetrics'))
    await page.getByRole('button', { name: 'Switch to 11th Edition' }).last().click()
    await page.getByText('Minimalist', { exact: true }).waitFor()
    await page.waitForTimeout(1000)
    const start = await slow.send('Performance.getMetrics')
    await page.getByText('Minimalist', { exact: true }).click()
    await page.waitForTimeout(1000)
    const end = await slow.send('Performance.getMetrics')
    const script = ({ metrics }: typeof before) => metrics.find(({ name }) => name === 'TaskDuration')!.value
    theme.push((script(end) - script(start)) * 1000)
    await context.close()
  }
  console.log(
    `first tab, processor 4x slower: ${median(first).toFixed(0)} ms, from the cache ${median(again).toFixed(0)} ms`,
  )
  console.log(`a change of look on the open HQ: ${median(theme).toFixed(0)} ms of work`)
  await browser.close()
  await server.close()
}

void main()
