// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/room.ts`: measures the time from joining a room by its code
// until both armies are there, each of 30 units with its loadouts, on a processor that is 4 times slower. Run it on the
// built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { FIRST_START_DONE, writeStoredTexts } from '../../e2e/deviceTexts'
import type { Datasheet } from '../../src/w40k/data/records'
import { unitAsAdded } from '../../src/w40k/lists/loadout/initialLoadout'
import { benchmarkPageActions, storedList, timeTap } from './taps'

const UNITS = 30
const place = { edition: '11e', factionId: 'space-marines' } as const
let sheets: readonly Datasheet[] = []
const plain = storedList((units) => {
  sheets = units.slice(0, UNITS)
  return [...sheets]
})
const list = {
  ...plain,
  edition: place.edition,
  units: sheets.map((sheet, at) => ({ uid: `u${at}`, ...unitAsAdded(sheet, undefined, place) })),
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()
const press = (page: Page, name: string) => button(page, name).click()

/** Opens another phone with the same list and returns the code of its room. */
async function openRoom(page: Page) {
  const context = await page
    .context()
    .browser()!
    .newContext({ baseURL: new URL(page.url()).origin, serviceWorkers: 'block' })
  const other = await context.newPage()
  await other.goto('/favicon.ico')
  await other.evaluate(writeStoredTexts, {
    ...FIRST_START_DONE,
    'quorvel.rosters.v1:anon': JSON.stringify([list]),
  })
  await other.goto('/battle/start')
  await press(other, 'Next · Armies')
  await press(other, 'Auto Sync')
  return { code: await other.getByTestId('room-code').innerText(), close: () => context.close() }
}

void benchmarkPageActions(
  list,
  (page) => page.getByRole('button', { name: 'Next · Armies' }),
  async ({ page, note }) => {
    const room = await openRoom(page)
    const sent: string[] = []
    page.on('websocket', (socket) =>
      socket.on('framesent', ({ payload }) => {
        if (String(payload).includes('quorvel-room-')) sent.push(String(payload))
      }),
    )
    await press(page, 'Next · Armies')
    await press(page, 'Scan QR')
    await page.getByLabel('ROOM CODE').fill(room.code)
    await page.waitForTimeout(1500)
    const synced = 'count(//*[text()="✓ Synced"]) > 0'
    note('from the code to "✓ Synced"', await timeTap(page, synced, button(page, 'Join')))
    await page.waitForTimeout(3000)
    const armies = sent.filter((text) => text.includes('"units"'))
    console.log(
      `an army: ${Math.max(...armies.map(({ length }) => length))} bytes, sent ${armies.length} times`,
    )
    const before = sent.length
    await press(page, 'Done')
    await press(page, 'SHOW ALL')
    await page.waitForTimeout(3000)
    console.log(`messages after a redraw: ${sent.length - before}`)
    await room.close()
  },
  { path: '/battle/start' },
)
