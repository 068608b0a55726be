/*
 * Checks the start page of the app and the notes that a player writes on units and lists. Each
 * test seeds a device with the same small list before opening the app, and several restart the
 * page to tell what was saved from what was only on screen. The last two tests are about timing:
 * content that arrives late must not push the rest of the page around, so one collects the
 * browser's layout shifts and the other compares a button's position before and after.
 */
import { expect, test } from 'vitest'
import { entry, list } from '../src/w40k/lists/testing'
import { greenTideBattle } from './greenTide'
import {
  button,
  deviceStorageWithLists,
  IPHONE,
  PHONE,
  restart,
  startServerAndBrowser,
  TABLET,
} from './harness'

const product = startServerAndBrowser()

const dynasty = list(
  ['immortals', 'overlord'].map((id) =>
    entry(id, { name: id === 'overlord' ? 'Overlord' : 'Immortals', points: 65 }),
  ),
  { id: 'n', name: 'Dynasty', factionId: 'necrons', factionName: 'Necrons' },
)
const WITH_LIST = deviceStorageWithLists([dynasty])

test.each([
  ['phone', PHONE, 'dark'],
  ['tablet', TABLET, 'light'],
])(
  'a tile can be hidden, and the latest update leads to a changed unit: %s',
  async (size, viewport, mode) => {
    const { page, seed, open, shot, errors } = await product.device(viewport)
    // The mode comes after the spread so that it wins over any mode the seeded storage might
    // already contain.
    await seed({ ...WITH_LIST, 'quorvel.prefs.mode': mode })
    await open()
    const search = page.getByRole('button', { name: /^Search/ })
    await search.waitFor()
    await page.getByText('Show or Hide Tiles').click()
    const sheet = page.getByTestId('arrange-sheet')
    await sheet.getByRole('switch', { name: 'Hide Search' }).click()
    await page.waitForTimeout(400)
    await shot(`hq/arranging-${size}`)
    await sheet.getByRole('button', { name: 'Done' }).click()
    await search.waitFor({ state: 'detached' })
    await restart(page)
    const update = page.getByRole('button', { name: /^Latest Update/ })
    await update.scrollIntoViewIfNeeded()
    await shot(`hq/tiles-${size}`)
    // Checked after the update tile has appeared, because right after a restart the search tile
    // would be missing even if it hadn't been hidden.
    expect(await search.count()).toBe(0)

    await update.click()
    await page.getByRole('button', { name: 'Necrons, expanded' }).waitFor()
    await shot(`hq/update-${size}`)
    await button(page, /^Open /)
      .first()
      .click()
    const box = page.getByRole('button', { name: 'Open the latest update' })
    await box
      .getByText(/\d pts/)
      .first()
      .waitFor()
    await shot(`hq/datasheet-${size}`)
    expect(errors).toEqual([])
  },
)

test('notes typed for a unit stay with that unit when another one is chosen from the list beside them', async () => {
  const { page, seed, open, shot, errors } = await product.device(TABLET)
  await seed(WITH_LIST)
  await open('/datasheets')
  const notes = page.getByRole('textbox', { name: 'Unit Notes' })
  /** Chooses a unit, and waits for a rule that only its own datasheet has. */
  const choose = async (name: string, rule: string) => {
    // The name may occur several times on the page, so the first match is clicked; the rule then
    // proves that the datasheet beside the list has really changed before the notes are read.
    await page.getByText(name, { exact: true }).first().click()
    await page.getByText(rule).waitFor()
  }
  await choose('Immortals', 'Implacable Eradication')
  // Sends the keys one by one, so the field has to keep its contents through a series of small
  // changes, which `fill` would turn into a single one.
  await notes.pressSequentially('Hold the middle')
  await shot('hq/unit-notes')
  await choose('Overlord', 'My Will Be Done')
  // An empty field here shows that the Immortals' text wasn't carried over to the Overlord.
  await expect.poll(() => notes.inputValue()).toBe('')
  await choose('Immortals', 'Implacable Eradication')
  await expect.poll(() => notes.inputValue()).toBe('Hold the middle')

  await open('/roster/n')
  // A locator is looked up anew on each use, so this one still works after the restart below.
  const own = page.getByRole('textbox', { name: 'List Notes' })
  await own.fill('For Saturday')
  // `fill` leaves the focus in the field; taking it away ends the edit before the restart.
  await own.blur()
  await shot('hq/list-notes')
  await restart(page)
  await expect.poll(() => own.inputValue()).toBe('For Saturday')
  expect(errors).toEqual([])
})

test('the layout of the HQ doesn’t shift when some of its contents arrive late', async () => {
  // Tall enough to show the whole HQ.
  const { page, seed, open, shot } = await product.device({ width: 800, height: 1800 }, { userAgent: IPHONE })
  const time = '2026-03-07T12:00:00.000Z'
  const game = { id: 'g', date: '2026-03-06', createdAt: time, updatedAt: time, opponentName: 'Bo' }
  // Seeds everything that adds a notice or a row: a running battle, a second one that is waiting,
  // and a finished game. Each of them could push down what is below it if it came late.
  await seed({
    ...deviceStorageWithLists([dynasty], greenTideBattle()),
    'quorvel.battleSession.waiting.v1.w:anon': JSON.stringify(greenTideBattle({ opponentName: 'Kim' })),
    'quorvel.battles.v1:anon': JSON.stringify([game]),
  })
  // Init scripts run on every page load before the page's own scripts, so `moved` starts empty
  // again after the restart and holds nothing from the first visit.
  await page.addInitScript(() => {
    const moved: string[] = []
    Object.assign(window, { moved })
    new PerformanceObserver((seen) => {
      // Keeps the text of each moved element instead of a count, so that a failure tells what has
      // moved. A node that is already gone adds an empty string, which still fails the comparison.
      for (const shift of seen.getEntries() as (PerformanceEntry & { sources: { node?: Node }[] })[])
        moved.push(...shift.sources.map(({ node }) => node?.textContent ?? ''))
    }).observe({ type: 'layout-shift', buffered: true })
  })
  await open()
  await button(page, 'Install App').waitFor()
  // Load the fonts first: on a first visit, they may arrive after the app has stopped waiting for them.
  await page.evaluate(() => document.fonts.ready)
  await restart(page)
  await button(page, 'Install App').waitFor()
  await page.getByText('Battle against Kim').waitFor()
  await page.getByText('vs Bo').waitFor()
  await shot('hq/notices')
  expect(await page.evaluate(() => (window as unknown as { moved: string[] }).moved)).toEqual([])
})

test('an install offer that arrives late is only shown once the player returns to the HQ', async () => {
  const { page, seed, open } = await product.device()
  await seed(WITH_LIST)
  await open()
  const top = async () => (await button(page, 'Edit List').boundingBox())!.y
  // Wait until the app has everything that it fetches by itself.
  await page.waitForLoadState('networkidle')
  const before = await top()
  // The first frame callback runs before the next paint and the second one a frame later, so
  // anything that the event adds has been laid out by the time the position is measured again.
  await page.evaluate(() => {
    dispatchEvent(new Event('beforeinstallprompt'))
    return new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))
  })
  // An offer inserted above the list would have pushed this button down.
  expect(await top()).toBe(before)
  await page.getByRole('tab', { name: 'Lists' }).click()
  // Waits until the other tab is really shown; otherwise the page might not be left at all before
  // the return.
  await button(page, 'Duplicate list').waitFor()
  await page.getByRole('tab', { name: 'HQ' }).click()
  await button(page, 'Install App').waitFor()
})
