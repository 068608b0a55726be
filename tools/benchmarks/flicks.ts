// `npx tsx tools/benchmarks/flicks.ts`: measures the main-thread time of ten flicks through 20 lists. It includes
// rendering the editor of the touched list, which the app starts at the touch. Run it on the built app (`node
// tools/workshop/buildWeb.mjs --test`); with AGAINST=name it compares the time to that of another test build.
import type { Page } from 'playwright-core'
import { benchmarkPageActions, storedList } from './taps'

const FLICKS = 10
/** The distance that the finger has moved, in pixels, at each touch event. A phone sends 120 of them a second. */
const WAY = [0, 2, 7, 15, 26, 40, 56, 74, 94, 116, 140, 166]
const REPORT_MS = 8

const lists = Array.from({ length: 20 }, (_, id) => ({
  ...storedList((units) => units.slice(id, id + 25)),
  id: `list-${id}`,
  name: `List ${id}`,
}))

async function flick(page: Page, upwards: boolean) {
  const finger = await page.context().newCDPSession(page)
  const at = (way: number) => [{ x: 120, y: upwards ? 600 - way : 300 + way }]
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0) })
  for (const way of WAY) {
    await page.waitForTimeout(REPORT_MS)
    void finger.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(way) })
  }
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  // Wait until the scrolling has ended, and the editor that was rendered ahead has been removed.
  await page.waitForTimeout(2000)
  await finger.detach()
}

void benchmarkPageActions(
  lists[0]!,
  (page) => page.getByText('List 1', { exact: true }),
  async ({ page, note }) => {
    const inspector = await page.context().newCDPSession(page)
    await inspector.send('Performance.enable', { timeDomain: 'threadTicks' })
    const worked = async () => {
      const { metrics } = await inspector.send('Performance.getMetrics')
      return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
    }
    const before = await worked()
    for (let turn = 0; turn < FLICKS; turn++) await flick(page, turn % 4 < 2)
    note('ten flicks', (await worked()) - before)
  },
  { path: '/rosters', texts: { 'quorvel.rosters.v1:anon': JSON.stringify(lists) } },
)
