/*
 * Tests the catalog from which units are added to a list: prices and limits, search, grouping,
 * scrolling and locked lists. Most tests open it through `catalog`, which stores one list on a
 * fresh device and goes straight to its address. They then find rows and buttons through the small
 * helpers below, which look anew at each use, so they stay right while rows come and go. Checks
 * that read a value once, such as `count`, follow a wait for something that shows the page is up
 * to date.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Roster } from '../src/w40k/lists/records'
import { list as emptyList } from '../src/w40k/lists/testing'
import { deviceStorageWithLists, PHONE, restart, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser()

/** Opens the catalog for a list. */
async function catalog(more: Partial<Roster>, viewport = PHONE, prefs: Record<string, string> = {}) {
  const device = await product.device(viewport)
  device.page.setDefaultTimeout(30_000)
  // `more` can replace any field, but the id has to stay "raid", since the address below names it.
  const list = emptyList([], { id: 'raid', name: 'Raid', ...more })
  await device.seed({ ...deviceStorageWithLists([list]), ...prefs })
  await device.open('/roster/add?id=raid')
  // The points display tells that the catalog is ready for the test's first step.
  await device.page.getByTestId('add-points').waitFor()
  return device
}

const drukhari = { factionId: 'drukhari', factionName: 'Drukhari' }
const orks = { factionId: 'orks', factionName: 'Orks' }

/**
 * The points display has the test id `add-points`, so whatever collects all ids that begin with
 * "add-" finds it too.
 */
const row = (page: Page, id: string) => page.getByTestId(`add-${id}`)
const plus = (page: Page, name: string) => page.getByRole('button', { name: `Add ${name}`, exact: true })
const search = (page: Page, text: string) => page.getByRole('textbox', { name: 'Search' }).fill(text)
/**
 * A group's button is named after the group, a comma and more text, which is left open here.
 */
const group = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}, `) })

test('a unit can be added up to its limit, even beyond the points limit; its row shows the price of each size and the number of copies', async () => {
  // Two squads of five Incubi take 180 of the 250 points, so a hero for more than 70 exceeds the
  // limit.
  const { page, shot, errors } = await catalog({ ...drukhari, pointsLimit: 250 })
  await search(page, 'incubi')
  await row(page, 'incubi').getByText('5: 90 · 10: 180').waitFor()
  await plus(page, 'Incubi').click()
  await plus(page, 'Incubi').click()
  await row(page, 'incubi').getByText(' · 2 in list').waitFor()

  await search(page, 'lelith')
  await plus(page, 'Lelith Hesperax').click()
  await row(page, 'lelith-hesperax')
    .getByText(/1 in list · max 1/)
    .waitFor()
  // Being over the limit doesn't disable the button, but having the only copy allowed does.
  expect(await plus(page, 'Lelith Hesperax').isDisabled()).toBe(true)
  // Two squads and a hero exceed the points limit.
  await page
    .getByTestId('add-points')
    .getByText(/^\+\d+ OVER$/)
    .waitFor()
  await shot('add/over')
  expect(errors).toEqual([])
})

test('after a reload, Back leads to the list from which the catalog was opened', async () => {
  // Doesn't use `catalog`, because the way there matters: the catalog has to be opened from the
  // page of the list, so that Back has somewhere to lead.
  const { page, open, seed } = await product.device()
  await seed(deviceStorageWithLists([emptyList([], { id: 'raid', name: 'Raid' })]))
  await open('/roster/raid')
  await page.getByRole('button', { name: 'Add Unit' }).first().click()
  await page.waitForURL('**/roster/add?**')
  await restart(page)
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await page.waitForURL('**/roster/raid')
})

/** Positions of the rows in view. */
const places = (page: Page) =>
  page.getByTestId(/^add-/).evaluateAll((rows) =>
    rows
      .map((row) => ({ id: row.getAttribute('data-testid'), ...row.getBoundingClientRect().toJSON() }))
      .filter(({ top, bottom }) => top > 0 && bottom < window.innerHeight)
      .map(({ id, top, bottom }) => `${id}: ${Math.round(top)} to ${Math.round(bottom)}`)
      .sort(),
  )

test.each([
  ['phone', PHONE],
  ['tablet', TABLET],
])('adding a unit changes what other rows say but moves none of them, on a %s', async (_, viewport) => {
  const { page, errors } = await catalog(
    { factionId: 'chaos-space-marines', factionName: 'Chaos Space Marines' },
    viewport,
  )
  // Each round holds the words to search for, the unit to add and a text that shows up in the rows
  // because of it.
  for (const [words, name, change] of [
    ['abaddon', 'Abaddon the Despoiler', /1 in list · max 1/],
    // Leaders now show that they can lead one unit.
    ['legionaries', 'Legionaries', 'Leads 1'],
    // With a War Dog in the list, Titanic Knights can't join as allies.
    ['war dog', 'War Dog Brigand', /1 Titanic max/],
  ] as const) {
    await search(page, words)
    // A click scrolls its target into view by itself. Doing so before measuring keeps that from
    // looking like rows that moved.
    await plus(page, name).scrollIntoViewIfNeeded()
    const before = await places(page)
    // With fewer than two places in view, the comparison below would prove little.
    expect(before.length).toBeGreaterThan(1)
    await plus(page, name).click()
    // Measures again only after the rows have changed; right after the click, they would still be
    // in their old places anyway.
    await page.getByText(change).first().waitFor()
    expect(await places(page)).toEqual(before)
  }
  expect(errors).toEqual([])
})

test('a search finds units in collapsed groups, shows why each unit matched, and says if there are no matches', async () => {
  const { page, shot } = await catalog(orks)
  // Pressing the heading collapses the group, which removes its rows from the page.
  await group(page, 'Epic Hero').click()
  await row(page, 'boss-snikrot').waitFor({ state: 'detached' })
  await search(page, 'snikrot')
  await row(page, 'boss-snikrot').waitFor()
  await search(page, 'kustom')
  await shot('add/search')
  await search(page, 'submarine')
  await page.getByText('No units match “submarine”.').waitFor()
  await page.getByRole('button', { name: 'Clear search' }).click()
  await group(page, 'Character').waitFor()
  // The group is still collapsed after the search, so its rows are gone again. The wait for
  // another group makes sure that the full list is back.
  expect(await row(page, 'boss-snikrot').count()).toBe(0)
})

test('roles can be hidden one by one, and the sort order survives a restart', async () => {
  const { page, shot } = await catalog(orks, TABLET)
  await page.getByRole('switch', { name: 'Show Epic Hero units' }).click()
  await group(page, 'Epic Hero').waitFor({ state: 'detached' })
  await shot('add/roles')
  await page.getByRole('switch', { name: 'Show all' }).click()
  await group(page, 'Epic Hero').waitFor()
  await page.getByRole('button', { name: 'Points', exact: true }).click()
  // Sorting by points does away with the groups by role, so a missing heading tells which order is
  // in use.
  await group(page, 'Epic Hero').waitFor({ state: 'detached' })
  await shot('add/by-points')
  // The page is at its top, where the cheapest units are listed.
  expect((await page.getByRole('textbox', { name: 'Search' }).boundingBox())?.y).toBeGreaterThan(0)
  await restart(page)
  // The count below would also be 0 on a page that is still loading, so this waits for a row
  // first.
  await plus(page, 'Gretchin').waitFor()
  expect(await group(page, 'Epic Hero').count()).toBe(0)
})

test('the mouse wheel scrolls the row of roles to its end, and then the page', async () => {
  const { page } = await catalog(orks)
  // Matches the switch of each role, but not "Show all".
  const roles = page.getByRole('switch', { name: /^Show .* units$/ })
  const last = async () => (await roles.last().boundingBox())!
  // The height of the row tells whether the page has scrolled: it has to stay the same while the
  // row moves sideways.
  const { y } = await last()
  await roles.first().hover()
  // Turns the wheel much further than the row needs. What is left over must not scroll the page.
  await page.mouse.wheel(0, 2000)
  await expect.poll(async () => (await last()).x).toBeLessThan(PHONE.width)
  expect((await last()).y).toBe(y)
  // The row is at its end now, so this turn moves the page and the row goes up with it.
  await page.mouse.wheel(0, 100)
  await expect.poll(async () => (await last()).y).toBeLessThan(y)
})

test('with "Fits" switched on, a full list offers no units and says so', async () => {
  // Costs as much as the list allows: 85 of 85 points leave 0, and no unit fits.
  const boyz = { uid: 'u1', unitId: 'boyz', name: 'Boyz', tierIndex: 0, points: 85 }
  const { page, shot } = await catalog({ ...orks, pointsLimit: 85, units: [boyz] })
  await page.getByText('0 LEFT', { exact: true }).waitFor()
  await page.getByRole('switch', { name: 'Only units that still fit in this list' }).click()
  await page.getByText('This list has no points left. Turn Fits off to see every unit.').waitFor()
  await shot('add/nothing-fits')
})

// Taps the same spot eight times, about a tenth of a second apart. With "Fits" on, adding a unit
// can remove rows that have become too expensive, so another unit's button may slide under the
// pointer, and it must not take the next tap.
test.each(['mouse', 'finger'])(
  'quick taps of a %s on "+" add only one unit, whatever moves under the pointer',
  async (by) => {
    const { page } = await catalog({ ...orks, pointsLimit: 300 })
    const fits = page.getByRole('switch', { name: 'Only units that still fit in this list' })
    await fits.click()
    // The place is measured once and kept, as a real finger wouldn't follow the button either.
    const first = await page.getByRole('button', { name: /^Add / }).first().boundingBox()
    await page.mouse.move(first!.x + 20, first!.y + 20)
    for (let tap = 1; tap <= 8; tap++) {
      if (by === 'finger') await page.touchscreen.tap(first!.x + 20, first!.y + 20)
      else {
        // The rising count makes the browser see one series of quick clicks, not eight separate
        // ones.
        await page.mouse.down({ clickCount: tap })
        await page.mouse.up({ clickCount: tap })
      }
      await page.waitForTimeout(100)
    }
    // Shows all units again, since the one that was added may no longer fit and would be hidden.
    await fits.click()
    await page
      .getByText(/ · \d in list/)
      .first()
      .waitFor()
    // A single match means that no second row has taken a tap.
    expect(await page.getByText(/ · \d in list/).count()).toBe(1)
  },
)

test('a row never shows the price of another unit, however fast the list is scrolled', async () => {
  const { page } = await catalog({ factionId: 'space-marines', factionName: 'Space Marines' })
  // Looks at the rows in each frame and notes every pair of row and price. The set drops repeats,
  // so a row that keeps its price leaves one entry, while "add-boyz: 75" and "add-boyz: 90" would
  // be two.
  await page.evaluate(() => {
    const seen = new Set<string>()
    // Kept on the window, so that the later `evaluate` can read what was collected.
    Object.assign(window, { seen })
    const look = () => {
      for (const shown of document.querySelectorAll('[data-testid^="add-"]')) {
        const texts = [...shown.querySelectorAll('*')].map(({ textContent }) => textContent)
        const price = texts.find((text) => /^\d+$/.test(text))
        if (price) seen.add(`${shown.getAttribute('data-testid')}: ${price}`)
      }
      requestAnimationFrame(look)
    }
    look()
  })
  await page.mouse.move(PHONE.width / 2, PHONE.height / 2)
  // Scrolls down by 20 × 700 = 14,000 pixels and back up, with little time to draw between the
  // turns.
  for (let turn = 0; turn < 40; turn++) {
    await page.mouse.wheel(0, turn < 20 ? 700 : -700)
    await page.waitForTimeout(40)
  }
  const seen = await page.evaluate(() => [...(window as unknown as { seen: Set<string> }).seen])
  const rowOf = (told: string) => told.split(':')[0]
  // The points display isn't a unit and is left out. Sorting puts the entries of one row next to
  // each other.
  const rows = seen.filter((told) => !told.startsWith('add-points')).sort()
  // Makes sure that the scrolling has really brought many rows into view.
  expect(rows.length).toBeGreaterThan(60)
  // An entry whose neighbor before it belongs to the same row is a second price, so none may be
  // left.
  expect(rows.filter((told, at) => at > 0 && rowOf(told) === rowOf(rows[at - 1]!))).toEqual([])
})

test('a leader’s “Leads” chip lists the units it can lead; its opened row shows the datasheet and can add the leader', async () => {
  // The Boyz are the one unit in the list that the Warboss can lead, hence "Leads 1".
  const boyz = { uid: 'u1', unitId: 'boyz', name: 'Boyz', tierIndex: 0, points: 75 }
  const { page, shot, errors } = await catalog({ ...orks, units: [boyz], detachmentNames: ['War Horde'] })
  await search(page, 'warboss')
  await row(page, 'warboss').getByText('Leads 1').click()
  await page.getByText('In your list now:').waitFor()
  await page.waitForTimeout(300)
  await shot('add/leads')
  await page.keyboard.press('Escape')
  // The sheet has to be gone before the row beneath it can be pressed.
  await page.getByText('In your list now:').waitFor({ state: 'detached' })
  // The exact name picks the row itself, which opens the datasheet, and not the button "Add
  // Warboss".
  await page.getByRole('button', { name: 'Warboss', exact: true }).click()
  await row(page, 'warboss').getByText('Get Stuck In').first().waitFor()
  await shot('add/datasheet')
  await page.getByText('+ ADD TO LIST').click()
  await row(page, 'warboss').getByText(' · 1 in list').waitFor()
  expect(errors).toEqual([])
})

test('nothing can be added to a locked list, and the app says why', async () => {
  const { page } = await catalog({ ...orks, locked: true })
  await plus(page, 'Boss Snikrot').click()
  await page.getByText('Unlock “Raid” to change it.').waitFor()
  // The list began empty, so the full 2000 points show that the press added nothing.
  await page.getByText('2000 LEFT').waitFor()
})
