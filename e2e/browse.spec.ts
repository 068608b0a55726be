/*
 * Follows a player who looks up rules outside a game: factions, datasheets, detachments, search
 * and the Battle Sheets tab. Several tests also cover pages that are built while a finger still
 * rests on a link: they must appear early, vanish if the touch leads nowhere, and change nothing
 * stored. `opened` prepares a device and its first page. For the early pages, `comes` watches for
 * a text and `touched` keeps pressing a tile until that text has been seen, leaving the press for
 * the test to end.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PRERENDER_KEPT_MS } from '../src/ui/prerenderOnTouch'
import { entry, list } from '../src/w40k/lists/testing'
import { readStoredTexts } from './deviceTexts'
import { greenTideBattle } from './greenTide'
import {
  button,
  deviceStorageWithLists,
  FIRST_START_DONE,
  PHONE,
  RUNNING_BATTLE_KEY,
  startServerAndBrowser,
  TABLET,
  typeOnceFocused,
} from './harness'

const product = startServerAndBrowser()

/**
 * Seeds before opening, so the page starts past the first-start steps. Entries in `texts` replace
 * those of the same key.
 */
async function opened(path: string, viewport = PHONE, texts: Record<string, string> = {}) {
  const device = await product.device(viewport)
  device.page.setDefaultTimeout(10_000)
  await device.seed({ ...FIRST_START_DONE, ...texts })
  await device.open(path)
  return device
}

async function search(page: Page, text: string) {
  const field = page.getByRole('textbox', { name: 'Search' })
  await field.scrollIntoViewIfNeeded()
  // Wait until the page has stopped moving, as a player would before typing.
  await page.waitForTimeout(200)
  // `fill` replaces what the field holds, so a second search does not add to the first.
  await field.fill(text)
}

test('a new player reads a unit and a stratagem of any faction, three taps from the start', async () => {
  const { page, shot, errors } = await opened('/')
  await button(page, /^Browse Forces/).click()
  await page.getByText('Active Allegiance').waitFor()
  await shot('browse/forces')
  await button(page, 'Orks').click()
  await button(page, /^Boss Snikrot/).waitFor()
  await shot('browse/faction')

  await search(page, 'kustom force')
  await page.getByText(/^Showing \d+ of \d+$/).waitFor()
  await page.getByText('Kustom Force Field').first().waitFor()
  // A search without matching datasheets must still leave the detachments within reach, as the
  // next tap on War Horde shows.
  await search(page, 'submarine')
  await page.getByText('No datasheets match “submarine”.').waitFor()
  await button(page, /^War Horde/).click()
  await page.getByText('Stratagems · 6').waitFor()
  await button(page, /^Fungus-fuel Injection/).click()
  await page.getByText('Effect', { exact: true }).waitFor()
  await shot('browse/detachment')

  await search(page, 'snikrot')
  await button(page, /^Boss Snikrot/).click()
  await page.waitForURL(/\/unit\/boss-snikrot\?faction=orks$/)
  await page.goBack()
  // Going back must bring the search back too: the list is still narrowed to one unit.
  await page.getByText(/^Showing 1 of \d+$/).waitFor()
  expect(errors).toEqual([])
})

test('on a tablet the datasheet opens beside the list, and the next one replaces it', async () => {
  const { page, shot, errors } = await opened('/faction/tyranids', TABLET)
  await page.getByText('Pick a unit from the list and its datasheet opens here, beside it.').waitFor()
  await button(page, /^Deathleaper/).click()
  await page.getByText('Profile', { exact: true }).waitFor()
  await button(page, /^Old One Eye/).click()
  // The name stands once in the list and, when the datasheet has opened, a second time beside it.
  // `nth(1)` waits for that second one.
  await page.getByText('Old One Eye').nth(1).waitFor()
  expect(await button(page, /^Old One Eye/).getAttribute('aria-pressed')).toBe('true')
  await shot('browse/tablet')
  // The datasheet opens inside the page here, so the address stays that of the faction, unlike on
  // a phone.
  expect(page.url()).toMatch(/\/faction\/tyranids$/)
  expect(errors).toEqual([])
})

/**
 * Watches the page for a text. The returned promise `coming` resolves as soon as the page contains it, even if hidden
 * or only for a moment.
 */
const comes = (page: Page, text: string) =>
  page.evaluateHandle(
    ([text, keptMs]) => {
      // Compares whole text nodes, visible or not. The text is put between double quotes in the
      // XPath, so it must not contain any itself.
      const isThere = () => document.evaluate(`//*[text()="${text}"]`, document).iterateNext() !== null
      // The observer reacts to added or removed nodes, not to what is already there, so `comes`
      // has to be called before the touch that builds the page.
      const coming = new Promise<void>((resolve) => {
        new MutationObserver((_, observer) => {
          if (!isThere()) return
          observer.disconnect()
          resolve()
        }).observe(document.body, { childList: true, subtree: true })
      })
      // The app drops a prebuilt page after `PRERENDER_KEPT_MS`. Start that timeout only once `text` has appeared,
      // since a slow machine may take longer to build the page.
      const wait = setTimeout
      // Timers are recognised by their delay alone: one of exactly `PRERENDER_KEPT_MS` starts
      // after `coming` has resolved, while others go straight to the original function.
      const waitOnceThere = (...given: Parameters<typeof wait>) =>
        given[1] === keptMs ? void coming.then(() => wait(...given)) : wait(...given)
      Object.assign(window, { setTimeout: waitOnceThere })
      // Wrapped in an object, since `evaluateHandle` would otherwise wait for the promise.
      return { coming }
    },
    [text, PRERENDER_KEPT_MS] as const,
  )

test('a datasheet is built while the finger is still down, and dropped if the finger moves on', async () => {
  const { page, open, errors } = await opened('/')
  // Run idle callbacks at once: the app loads the code of further pages in them, and a busy browser may never be idle.
  await page.addInitScript(() => Object.assign(window, { requestIdleCallback: setTimeout }))
  await open('/faction/tyranids')
  const row = button(page, /^Deathleaper/)
  const sheet = page.getByText('Profile', { exact: true })
  await row.waitFor()
  const built = await comes(page, 'Profile')
  // A press without a release, so no click follows and the datasheet can come only from the touch
  // itself.
  await row.dispatchEvent('pointerdown', { isPrimary: true, button: 0 })
  // Inside the page the promise can be taken out of its wrapper and returned, and `evaluate` then
  // waits for it.
  await built.evaluate(({ coming }) => coming)
  // Browsers send this event when a touch turns into something else, such as scrolling. The
  // prebuilt datasheet has to go and the address must not have changed.
  await row.dispatchEvent('pointercancel')
  await sheet.waitFor({ state: 'detached' })
  expect(page.url()).toMatch(/\/faction\/tyranids$/)

  // A dropped page must not stand in the way of a real tap: the same row still opens its
  // datasheet, and going back removes it.
  await row.click()
  await page.waitForURL(/\/unit\/deathleaper/)
  await sheet.waitFor()
  await page.goBack()
  await sheet.waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})

/** Rests a finger on a tile of the HQ until the page behind it is built. */
async function touched(tile: RegExp, text: string, texts?: Record<string, string>) {
  // The first visit gives a page to add the script to; the second `open` loads the HQ with it in
  // effect.
  const device = await opened('/', PHONE, texts)
  const { page, open } = device
  await page.addInitScript(() => Object.assign(window, { requestIdleCallback: setTimeout }))
  await open('/')
  const built = await comes(page, text)
  // Started once, outside the loop, so a page that is built between two touches is not missed. It
  // resolves to `true`, whereas the five-second pause resolves to nothing and leads to another
  // touch.
  const isBuilt = built.evaluate(({ coming }) => coming.then(() => true))
  // Touch the tile until its page has been built: on a busy machine, the page's code may only arrive after the first
  // touch.
  do {
    // Moves away before letting go, so ending the previous touch does not count as a tap on the
    // tile. The last touch is not released: the caller decides whether it becomes a tap.
    await page.mouse.move(5, 5)
    await page.mouse.up()
    await button(page, tile).hover()
    await page.mouse.down()
  } while (!(await Promise.race([isBuilt, page.waitForTimeout(5000)])))
  return device
}

test('the search field has the focus even if its page was built before the tap ended', async () => {
  const { page, errors } = await touched(/^Search/, 'All Armies')
  // Releasing over the tile completes the tap on a page that has already been built.
  await page.mouse.up()
  const field = page.getByRole('textbox', { name: 'Search' })
  await typeOnceFocused(field, 'snikrot')
  await expect.poll(() => field.inputValue()).toBe('snikrot')
  expect(errors).toEqual([])
})

test('touching a battle without opening it changes nothing in it', async () => {
  const battle = greenTideBattle({ unaskedFrom: { round: 1, activeTurn: 'me', phase: 'command', hand: [] } })
  const { page, errors } = await touched(/^Resume Battle/, 'Your Turn', deviceStorageWithLists([], battle))
  const tracker = page.getByTestId('place')
  // The mouse leaves the tile before the button is released, so no tap happens and the prebuilt
  // battle is dropped again.
  await page.mouse.move(5, 5, { steps: 5 })
  await page.mouse.up()
  await tracker.waitFor({ state: 'detached' })
  // The field was seeded with the battle. If building the page early had altered the stored
  // battle, it could be missing here.
  expect(JSON.parse((await page.evaluate(readStoredTexts))[RUNNING_BATTLE_KEY]!)).toHaveProperty(
    'unaskedFrom',
  )
  expect(errors).toEqual([])
})

const unit = (uid: string, unitId: string, name: string, more = {}) => entry(uid, { unitId, name, ...more })
/**
 * The Warboss is attached to the Boyz, which is why the tab labels them Leader and Bodyguard. The
 * four entries are the total in `Showing 1 of 4`.
 */
const horde = list(
  [
    unit('u1', 'warboss', 'Warboss', { attachedToUid: 'u2' }),
    unit('u2', 'boyz', 'Boyz'),
    unit('u3', 'deff-dread', 'Deff Dread'),
    unit('u4', 'gretchin', 'Gretchin'),
  ],
  { id: 'horde', name: 'Green Tide', detachmentNames: ['War Horde'] },
)
test('the Battle Sheets tab shows the units, rules and Stratagems of the active list', async () => {
  const { page, shot, errors } = await opened('/', PHONE, deviceStorageWithLists([horde]))
  await page.getByRole('tab', { name: 'Battle Sheets' }).click()
  await button(page, /^Warboss Leader/).waitFor()
  await button(page, /^Boyz Bodyguard/).waitFor()
  await shot('browse/sheets')

  await button(page, /^Rules · 1/).click()
  await page.getByText('Get Stuck In').nth(0).waitFor()
  await button(page, 'Together').click()
  await page.getByText('Detachment Stratagems · 6').waitFor()
  await button(page, /^Core Stratagems · 10/).click()
  await page.getByText('Insane Bravery').waitFor()
  await shot('browse/together')

  await search(page, 'dread')
  await page.getByText('Showing 1 of 4').waitFor()
  await button(page, /^Deff Dread/).click()
  // The link carries the `uid` of the entry, so the datasheet belongs to this unit of the list and
  // not just to its kind.
  await page.waitForURL(/\/unit\/deff-dread\?.*uid=u3/)
  expect(errors).toEqual([])
})
