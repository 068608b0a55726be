/*
 * Checks the settings page in a real browser: that choices apply, survive a restart and reach a
 * second device, and that the page stays steady while its look changes. chooseAll presses one
 * option of each setting, and chosen reads the pressed states back in a fixed order, so that a
 * plain array comparison covers all of them. Stored values are seeded before a page is opened,
 * since the app reads them when it starts. Positions and colours are measured in the page itself.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { Factions } from '../src/theme/factionThemes'
import { list } from '../src/w40k/lists/testing'
import { signIn, signUp, unusedEmailAddress } from './accounts'
import { readStoredTexts } from './deviceTexts'
import { deviceStorageWithLists, FIRST_START_DONE, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser()

const SMALL_PHONE = { width: 360, height: 740 }

/** One choice of each setting, by its accessible name. */
const RADIOS = [
  'Light appearance',
  'Largest text size',
  'Lock Layout On',
  'Legends Units Off',
  'Priorities On',
  'Each Turn Its Own Order On',
]
/**
 * These settings are toggle buttons rather than radios, so they are found and read differently.
 * The anchors keep /^Necrons$/ from matching a longer name.
 */
const ROWS = [/^No Art/, /^Necrons$/]

/**
 * Returns only once the page reports every option as chosen, so callers can go straight on to test
 * what is stored.
 */
async function chooseAll(page: Page) {
  for (const name of ROWS) await page.getByRole('button', { name }).click()
  for (const name of RADIOS) await page.getByRole('radio', { name }).click()
  await expect.poll(() => chosen(page)).toEqual(ALL)
}

/**
 * Reads the radios first and the buttons second, the same order as in ALL. Radios report their
 * state in aria-checked and buttons in aria-pressed; a missing attribute gives null, which doesn't
 * equal 'true'.
 */
const chosen = async (page: Page) => [
  ...(await Promise.all(
    RADIOS.map((name) => page.getByRole('radio', { name }).getAttribute('aria-checked')),
  )),
  ...(await Promise.all(ROWS.map((name) => page.getByRole('button', { name }).getAttribute('aria-pressed')))),
]
/**
 * One 'true' per option: six radios and two buttons give eight.
 */
const ALL = [...RADIOS, ...ROWS].map(() => 'true')

test.each([
  ['phone', SMALL_PHONE],
  ['tablet', TABLET],
])('every setting takes effect at once and survives a restart: %s', async (size, viewport) => {
  const { page, seed, open, shot, errors } = await product.device(viewport)
  await seed(FIRST_START_DONE)
  await open('/settings')
  await chooseAll(page)
  // The accent colour is stored with a delay.
  await page.waitForTimeout(500)
  // Opening the page anew drops everything held in memory, so what shows as chosen now was read
  // from storage.
  await open('/settings')
  await expect.poll(() => chosen(page)).toEqual(ALL)
  await shot(`settings-${size}`)
  expect(errors).toEqual([])
})

test('choosing a larger text size doesn’t move the tapped option, even though everything above it grows', async () => {
  const { page, seed, open } = await product.device()
  await seed(FIRST_START_DONE)
  await open('/settings')
  const size = page.getByRole('radio', { name: 'Largest text size' })
  // Rounded, because a fraction of a pixel is not a jump that a reader would see.
  const top = async () => Math.round((await size.boundingBox())!.y)
  const title = page.getByText('Text Size', { exact: true })
  const height = async () => (await title.boundingBox())!.height
  // Both are measured before scrolling; the later checks compare with these numbers.
  const [first, small] = [await top(), await height()]
  await size.hover()
  // At the very top of a page, the browser's scroll anchoring doesn't work.
  await page.mouse.wheel(0, 60)
  // After scrolling by 60 the option has to be 60 higher: from 400 to 340, for example. This also
  // waits until the scrolling is over.
  await expect.poll(top).toBe(first - 60)
  await size.click()
  // The title must have grown before the position is checked. Otherwise the next line could pass
  // before the new size has taken effect.
  await expect.poll(height).toBeGreaterThan(small)
  await expect.poll(top).toBe(first - 60)
})

test('every setting except the text size is synced with the account', async () => {
  const email = unusedEmailAddress('settings')
  // The devices have separate storage, so the second can learn the choices only through the
  // account.
  const [one, two] = [await product.device(), await product.device()]
  await one.seed(FIRST_START_DONE)
  await signUp(product, one.page, email, 'Lia')
  await one.open('/settings')
  await chooseAll(one.page)
  // The accent colour is stored with a delay, and sent a moment later.
  await one.page.waitForTimeout(3000)

  await two.seed(FIRST_START_DONE)
  await signIn(two, email)
  await two.open('/settings')
  // Gives 'false' for the text size and 'true' for the other seven: the second device keeps its
  // own size.
  const followed = [...RADIOS, ...ROWS].map((name) => String(name !== 'Largest text size'))
  await expect.poll(() => chosen(two.page)).toEqual(followed)
  expect([...one.errors, ...two.errors]).toEqual([])
})

test('the suggested colour is that of the active force, even if the app starts on the settings page', async () => {
  const { page, seed, open } = await product.device()
  await seed(deviceStorageWithLists([list([], { factionId: 'orks', factionName: 'Orks' })]))
  // The app starts right here, without passing the HQ, so the settings page has to find the active
  // force's colour itself.
  await open('/settings')
  await page.getByRole('button', { name: /^Custom/ }).click()
  const chosenTheme = () => page.evaluate(readStoredTexts).then((texts) => texts['quorvel.prefs.theme'])
  await expect.poll(chosenTheme).toBe(`custom:${Factions.orks!.accent}`)
})

test('switching between dark and light changes neither the scroll position nor the focus', async () => {
  const { page, seed, open, shot } = await product.device()
  // With 'auto' the page follows the colour scheme of the browser, which emulateMedia can switch
  // while the page is open.
  await seed({ ...FIRST_START_DONE, 'quorvel.prefs.mode': 'auto' })
  await page.emulateMedia({ colorScheme: 'dark' })
  await open('/settings')
  const control = page.getByRole('radio', { name: 'Legends Units Off' })
  await control.focus()
  const top = async () => Math.round((await control.boundingBox())?.y ?? Number.NaN)
  const before = await top()
  await page.emulateMedia({ colorScheme: 'light' })
  // The text need not be visible, only present: it is the sign that the page has answered the
  // switch, and the position is measured after that.
  await page.getByText('Following this phone: Light').waitFor({ state: 'attached' })
  expect(await top()).toBe(before)
  expect(await control.evaluate((element) => element === document.activeElement)).toBe(true)
  await shot('settings-light')
})

test('“Light” shows as chosen at once; then everything in view changes in one frame, and the rest of the page later', async () => {
  const { page, seed, open } = await product.device()
  await seed({ ...FIRST_START_DONE, 'quorvel.prefs.mode': 'dark' })
  await open('/settings')
  await page.getByRole('radio', { name: 'Light appearance' }).waitFor()
  // Everything is measured inside the page, because calls from the test would take longer than the
  // single frames it has to tell apart.
  const [seen, settled, answer] = await page.evaluate(async () => {
    const light = document.querySelector<HTMLElement>('[aria-label="Light appearance"]')!
    // Texts in inert parts are left out, as they belong to nothing the user can reach at the
    // moment.
    const texts = [...document.querySelectorAll('[dir="auto"]')].filter((text) => !text.closest('[inert]'))
    const colours = () => texts.map((text) => getComputedStyle(text).color)
    // Worked out once, before the click. The result is matched with the colours by index, so
    // `texts` must keep its order and length.
    const inWindow = texts.map((text) => text.getBoundingClientRect().top < innerHeight)
    const seenOnly = (all: string[]) => all.filter((_, at) => inWindow[at])
    const dark = colours()
    // Reads the colours in the next animation frame, so each call gives one step of the change.
    const next = () => new Promise<string[]>((resolve) => requestAnimationFrame(() => resolve(colours())))
    light.click()
    const answer = await next()
    const changed = texts.filter((_, at) => answer[at] !== dark[at])
    let first = answer
    // The first frame shows just the pressed choice. Frames are then skipped until one differs
    // from it; that is the one in which the rest of the view must change together.
    while (`${first}` === `${answer}`) first = await next()
    // Leaves time for the texts further down, which may change later than those in view.
    await new Promise((resolve) => setTimeout(resolve, 1500))
    const last = colours()
    const pale = last.filter((colour) => colour === 'rgb(232, 238, 246)')
    return [
      { first: seenOnly(first), last: seenOnly(last) },
      { texts: last.length, pale },
      changed.map((text) => text.textContent),
    ] as const
  })
  // Just two texts may have changed in the first frame: the choice that was left and the one that
  // was pressed.
  expect(answer).toEqual(['Dark', 'Light'])
  expect(seen.first.length).toBeGreaterThan(20)
  expect(seen.first).toEqual(seen.last)
  // Makes sure that there are texts below the window; without them the check of the rest of the
  // page would prove nothing.
  expect(settled.texts).toBeGreaterThan(seen.first.length)
  expect(settled.pale).toEqual([])
})

test('no choice is cut off, even with long words and large text', async () => {
  const { page, seed, open } = await product.device(SMALL_PHONE, { locale: 'fr' })
  await seed({ ...FIRST_START_DONE, 'quorvel.prefs.textScale': 'largest' })
  await open('/settings')
  const labels = page.getByRole('radio').getByText(/./)
  await labels.filter({ hasText: 'Très grand' }).waitFor()
  const cut = await labels.evaluateAll((texts) =>
    texts.flatMap((text) => {
      // A range measures the width of the words themselves, even where they stick out of their
      // box. One pixel is allowed for rounding: in a box of 80, words of 80.6 pass and words of 82
      // are reported.
      const words = document.createRange()
      words.selectNodeContents(text)
      return words.getBoundingClientRect().width > text.getBoundingClientRect().width + 1
        ? [text.textContent]
        : []
    }),
  )
  expect(cut).toEqual([])
})
