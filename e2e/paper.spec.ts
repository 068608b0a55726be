/*
 * Checks how lists and pages leave the app as a picture or on paper: the list picture with its QR
 * code, the battle reference, and a page laid out for print. The tests share one server with its
 * browser and one list of 25 units, but each takes a device of its own. In the picture tests a
 * script inside the page stands in for the share menu and keeps the pictures on the window, from
 * where the test fetches them and decodes the code in Node. That script has to be registered
 * before the page opens, and the scanner prepared before the first test.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { entry, list } from '../src/w40k/lists/testing'
import { findChromium } from '../tools/workshop/chromium.mjs'
import { deviceStorageWithLists, PHONE, startServerAndBrowser } from './harness'

const product = startServerAndBrowser({ program: findChromium() })

beforeAll(() => {
  const program = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm')
  // The scanner gets its WebAssembly bytes from the installed package, so it doesn't have to
  // locate or download them. Copying into a new Uint8Array gives an ArrayBuffer with exactly the
  // bytes of the file.
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(program)).buffer } })
})

/**
 * Quotes, an apostrophe and a tag in one name: the sheet's heading must show them literally,
 * neither interpreted as markup nor escaped twice.
 */
const NAME = `Gorbad's "Green" Tide <b>`
const UNITS = ['boyz', 'nobz', 'gretchin', 'meganobz', 'deff-dread']
const tide = list(
  Array.from({ length: 25 }, (_, at) => {
    // The ids repeat every five entries, so each unit occurs five times. Gretchin, for instance,
    // is at 2, 7, 12, 17 and 22, which the battle reference later combines into "gretchin ×5".
    const unitId = UNITS[at % UNITS.length]!
    // Pasted names may contain invisible characters.
    const name = at === 3 ? 'Mega\u0007nobz' : unitId
    // Only entry 0 gets a nickname, because 0 is falsy. The sheet therefore has a single nickname
    // to look up.
    return entry(`u${at}`, { unitId, name, nickname: at ? undefined : `The Boss's "Own"` })
  }),
  { id: 'tide', name: NAME },
)

/** Replaces the browser's share menu: refuses the first picture, and keeps those that follow. */
function keepPictures() {
  // The function is sent to the page as text, so it can't use anything from this module. The
  // window holds this same array, which makes later pushes visible to the test.
  const pictures: string[] = []
  Object.assign(window, { pictures, refuse: true })
  const share = async ({ files }: ShareData) => {
    const state = window as unknown as { refuse: boolean }
    if (state.refuse) {
      // Cleared before throwing, so that just one share fails. Nothing has been read at this
      // point, and a refused picture is never counted.
      state.refuse = false
      throw new Error('The share menu is closed.')
    }
    const reader = new FileReader()
    // The picture arrives after the share has already succeeded, which is why the reader of this
    // array has to poll.
    reader.onload = () => pictures.push(String(reader.result))
    reader.readAsDataURL(files![0]!)
  }
  Object.defineProperty(navigator, 'share', { value: share })
  Object.defineProperty(navigator, 'canShare', { value: () => true })
}
const picturesOf = (page: Page) => page.evaluate(() => (window as unknown as { pictures: string[] }).pictures)

/** The text that a scanner reads from the shared picture. */
async function scannedText(page: Page): Promise<string | undefined> {
  // Exactly one picture is expected: a refused attempt leaves none, and a second one would make
  // the code below ambiguous.
  await expect.poll(async () => (await picturesOf(page)).length).toBe(1)
  const [picture = ''] = await picturesOf(page)
  // A data URL has its base64 part after the first comma; "data:image/png;base64,iVBO" becomes
  // "iVBO".
  const png = Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64')
  const [code] = await readBarcodes(new Uint8Array(png), { formats: ['QRCode'] })
  return code?.text
}

async function openRow(page: Page, name: string) {
  await page.getByRole('button', { name: 'Share Army List', exact: true }).click()
  await page.getByRole('button', { name, exact: true }).click()
}

test('the picture of a list can be scanned by another phone; a refused share is reported and can be repeated', async () => {
  const { page, context, seed, open } = await product.device()
  // Init scripts run at each page load before the page's own code, so this must come before the
  // page is opened.
  await context.addInitScript(keepPictures)
  await seed(deviceStorageWithLists([tide]))
  await open('/roster/tide')
  // Delay the link for the QR code, so that the progress message can be seen.
  await page.route('**/rpc/list_link', (route) => setTimeout(() => void route.continue(), 1000))
  await openRow(page, 'Pretty sheet')
  const pill = await page.getByText('Drawing your list…').boundingBox()
  // The top edge of the message has to lie within the screen, visible without scrolling. A missing
  // box gives undefined and fails as well.
  expect(pill?.y).toBeLessThan(PHONE.height)
  await page.getByText('The share menu is closed.').waitFor()
  expect(await page.getByText('Drawing your list…').count()).toBe(0)
  await page.getByRole('button', { name: 'OK', exact: true }).click()

  await openRow(page, 'Pretty sheet')
  const link = await scannedText(page)
  expect(link).toMatch(/\/l\/[A-Z2-9]{10}$/)

  // This device is seeded with nothing, so the list it shows can only have come through the link.
  const stranger = await product.device()
  await stranger.open(link!)
  const sheet = stranger.page.getByTestId('shared-list').contentFrame()
  await expect.poll(() => sheet.locator('h1').innerText()).toBe(NAME)
  expect(await sheet.locator('.nick').innerText()).toBe(`The Boss's "Own"`)
  await stranger.shot('share/sheet')
  expect(stranger.errors).toEqual([])
})

test('the picture of a list can be drawn without a network; its QR code then contains the whole list', async () => {
  const { page, context, seed, open } = await product.device()
  await context.addInitScript(keepPictures)
  await seed(deviceStorageWithLists([tide]))
  await open('/roster/tide')
  await page.getByRole('button', { name: 'Share Army List', exact: true }).waitFor()
  // This test wants no refusal. The flag can be cleared only after loading, because the init
  // script sets it to true again on each load.
  await page.evaluate(() => Object.assign(window, { refuse: false }))
  await context.setOffline(true)
  await openRow(page, 'Pretty sheet')
  expect(await scannedText(page)).toMatch(/^QVR1/)
})

test('the battle reference is printed from a page of its own', async () => {
  const { page, seed, open, shot, errors } = await product.device()
  await seed(deviceStorageWithLists([tide]))
  await open('/roster/tide')
  await openRow(page, 'Battle reference PDF')
  await page.getByRole('switch', { name: 'Colour' }).click()
  await page.getByText('Printing in colour').waitFor()
  await page.getByRole('switch', { name: 'Combine Identical Units' }).click()
  await shot('share/reference')
  await page.getByRole('button', { name: 'Compact', exact: true }).click()
  const printed = page.locator('iframe').contentFrame()
  await expect.poll(() => printed.locator('.rname').innerText()).toBe(NAME)
  expect(await printed.locator('.sname').allInnerTexts()).toContain('gretchin ×5')
  expect(errors).toEqual([])
})

test('a page printed from the browser isn’t cut off after the first sheet of paper', async () => {
  const { page, open } = await product.device()
  await open('/unit/boyz?faction=orks')
  await page.getByText('Faction Keywords').waitFor()
  await page.emulateMedia({ media: 'print' })
  // The full height of the content, not of the window. A layout confined to one screen would
  // measure about one phone height and miss the factor of 1.5.
  const onPaper = await page.evaluate(() => document.documentElement.scrollHeight)
  expect(onPaper).toBeGreaterThan(PHONE.height * 1.5)
})
