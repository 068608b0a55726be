/*
 * Tests sharing an army list and opening what was shared. On the sender's device the browser's
 * share menu is replaced by a recorder, so the test can read which texts and files would have gone
 * out. The link from there is then opened on a second device that has no lists. The last test
 * builds its link by hand, to hold back one data file and catch the loading message.
 */
import { deflateRawSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { entry, list } from '../src/w40k/lists/testing'
import { deviceStorageWithLists, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

const UNITS = ['Boyz', 'Nobz', 'Gretchin', 'Meganobz', 'Deff Dread']
/**
 * Padding for the names: it makes the list long without needing more kinds of unit.
 */
const CAMP = 'of the great camp beyond the burning hills, as their scribe has it'
/**
 * The id is made from the name: “Deff Dread” becomes “deff-dread”. Only the first space is
 * replaced, which is enough for the names above.
 */
const unit = (name: string, uid: string) =>
  entry(uid, { unitId: name.toLowerCase().replace(' ', '-'), name: `${name} ${CAMP}`, points: 80 })
/** Too long for one Discord message, and large enough for a very dense QR code. */
const horde = list(
  Array.from({ length: 25 }, (_, at) => unit(UNITS[at % 5]!, `u${at}`)),
  { id: 'horde', name: 'The Horde' },
)

type Shared = { text?: string; files?: string[] }

/** Replaces the browser's share menu, and records what is shared. */
function noteShares() {
  // This function runs inside the page, where nothing else from here exists, so all it needs must
  // be within it. The window holds this very array, so shares that are pushed later can be read
  // there too.
  const shared: Shared[] = []
  const share = async ({ text, files }: ShareData) => {
    shared.push({ text, files: files?.map((file) => file.name) })
  }
  Object.assign(window, { shared })
  Object.defineProperty(navigator, 'share', { value: share })
  // Without this the app could conclude that files can't be shared, and take another way.
  Object.defineProperty(navigator, 'canShare', { value: () => true })
}
const sharesOf = (page: Page) => page.evaluate(() => (window as unknown as { shared: Shared[] }).shared)

test('each row of the share sheet shares the list once, in its own format; the link opens the list on any device', async () => {
  const { page, context, seed, open, shot, errors } = await product.device()
  await context.addInitScript(noteShares)
  await seed(deviceStorageWithLists([horde]))
  await open('/roster/horde')
  const press = async (row: string) => {
    await page.getByRole('button', { name: 'Share Army List', exact: true }).click()
    await page.getByRole('button', { name: row, exact: true }).click()
    await page.getByTestId('share-sheet').waitFor({ state: 'hidden' })
  }
  const rows = ['Quorvel', 'Simple', 'Official app', 'New Recruit (WTC)', 'ListForge', 'Yellowscribe (.ros)']
  // The count must rise by exactly one per row: after the third row it is 3. A row that shared
  // twice would give 4 and fail.
  for (const [at, row] of [...rows, 'Web link'].entries()) {
    await press(row)
    await expect.poll(async () => (await sharesOf(page)).length, { timeout: 5000 }).toBe(at + 1)
  }
  const shares = await sharesOf(page)
  // The shares are in the order of the rows, counted from 0: 5 is the last of `rows`, 6 the web
  // link.
  expect(shares[5]?.files).toEqual(['The Horde.ros'])
  const link = shares[6]!.text!
  expect(link).toMatch(/\/l\/[A-Z2-9]{10}$/)

  await press('Discord')
  await page.getByText('Part 1 of 2').waitFor()
  await shot('share/discord')
  await page.getByRole('button', { name: 'Done' }).click()
  await press('Quorvel QR code')
  await page.getByTestId('qr-code').waitFor()
  await shot('share/qr')
  expect(errors).toEqual([])

  const stranger = await product.device()
  // The same code has to work in both forms of address; it is the last ten characters of the link.
  for (const address of [link, `/builder/#/pretty?l=${link.slice(-10)}`]) {
    await stranger.open(address)
    // The list is drawn in a frame of its own, so its heading has to be looked for inside it.
    const sheet = stranger.page.getByTestId('shared-list').contentFrame()
    await expect.poll(() => sheet.locator('h1').innerText()).toBe('The Horde')
  }
  await stranger.shot('share/page')
  // Two taps import only one list.
  await stranger.page.getByRole('button', { name: 'Import This List' }).evaluate((button) => {
    ;(button as HTMLElement).click()
    ;(button as HTMLElement).click()
  })
  await stranger.page.getByText('Units · 25', { exact: true }).first().waitFor()
  await stranger.open('/rosters')
  await stranger.page.getByTestId('list-card').first().waitFor()
  expect(await stranger.page.getByTestId('list-card').count()).toBe(1)
  // Cuts off the service to bring up the error page; it is restored before “Try Again” is pressed.
  await stranger.page.route('**/rest/v1/**', (route) => route.abort())
  await stranger.open(link)
  const again = stranger.page.getByRole('button', { name: 'Try Again' })
  await again.waitFor()
  await stranger.page.unroute('**/rest/v1/**')
  await again.click()
  await stranger.page.getByRole('button', { name: 'Import This List' }).waitFor()
  // This code has the right form, but belongs to no list, so the answer differs from that for a
  // failed request.
  await stranger.open('/l/BBBBBBBBBB')
  await stranger.page.getByText('This link does not open a list.').waitFor()
})

test('the page of a shared list shows a loading message while it fetches another army’s data that the list needs', async () => {
  const { page, open } = await product.device()
  // Lets the test decide when the file arrives: the request waits for `sent`, and calling `send`
  // releases it.
  let send = () => {}
  const sent = new Promise<void>((resolve) => (send = resolve))
  await page.route(/\/aeldari-[^/]+\.js$/, (route) => sent.then(() => route.continue()))
  const coterie = JSON.stringify({
    f: 'drukhari',
    d: ['Covenite Coterie'],
    u: [{ i: 'archon', t: 0, en: 'Master Artisan' }],
  })
  // The list travels in the address itself, compressed. Base64 can contain “+”, “/” and “=”, which
  // would be misread there unless encoded.
  await open(`/builder/#/pretty?c=QVR1${encodeURIComponent(deflateRawSync(coterie).toString('base64'))}`)
  await page.getByText('Loading Datasheets').waitFor()
  send()
  await page.getByTestId('shared-list').waitFor()
})
