/*
 * Checks the pages around army lists: sorting, folders, copying, deleting, creating, choosing the
 * active list and rearranging sections by touch. Most tests seed a device with lists through
 * listsTab and then compare the names in the order they have on the screen. The lists get fixed
 * dates, so the expected order doesn't depend on when the tests run. Changes show up a moment
 * after a tap, so results are mostly polled; where nothing should happen, the test waits a fixed
 * time or compares positions.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Roster } from '../src/w40k/lists/records'
import { list as emptyList } from '../src/w40k/lists/testing'
import { deviceStorageWithLists, FIRST_START_DONE, restart, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser()

/**
 * A higher number is a later day of the same month. UTC keeps the result independent of the time
 * zone.
 */
const day = (date: number) => new Date(Date.UTC(2026, 0, date)).toISOString()

const list = (id: string, name: string, date: number, more: Partial<Roster> = {}) =>
  emptyList([], { id, name, createdAt: day(date), updatedAt: day(date), ...more })

/** Opens the Lists tab of a device that holds these lists. */
async function listsTab(lists: object[], prefs: Record<string, string> = {}, viewport?: typeof TABLET) {
  const device = await product.device(viewport)
  // The preferences come last, so a test can replace a text that the lists bring along.
  await device.seed({ ...deviceStorageWithLists(lists), ...prefs })
  await device.open('/rosters')
  await device.page.getByRole('button', { name: 'New List', exact: true }).waitFor()
  return device
}

/** The names of the lists shown, from top to bottom. */
async function shownNames(page: Page): Promise<string[]> {
  // The order of the cards in the document need not be the order on the screen, since cards are
  // reused while scrolling. So the names are sorted by the top edge of their cards. A card without
  // a box counts as being at the top.
  const cards = await page.getByTestId('list-card').all()
  const placed = await Promise.all(
    cards.map(async (card) => ({
      top: (await card.boundingBox())?.y ?? 0,
      name: (await card.getByTestId('list-name').innerText()).trim(),
    })),
  )
  return placed.sort((a, b) => a.top - b.top).map(({ name }) => name)
}

/**
 * Finds a control on the card of one list. The name must match exactly, or "Green Tide" would also
 * find "Green Tide (copy)".
 */
const chip = (page: Page, name: string, label: string) =>
  page
    .getByTestId('list-card')
    .filter({ has: page.getByText(name, { exact: true }) })
    .getByLabel(label, { exact: true })

test('if all lists are in the other edition, the page says so and leads there', async () => {
  const { page, shot } = await listsTab(
    [1, 2, 3].map((n) => list(`l${n}`, `Old ${n}`, n, { edition: '10e' })),
  )
  await page.getByText('Your 3 lists are in 10th Edition.').waitFor()
  await shot('lists/elsewhere')
  await page.getByRole('button', { name: 'Go to 10th Edition' }).click()
  await page.getByText('No lists yet').waitFor({ state: 'detached' })
})

test('locking, unlocking or moving a list to a folder doesn’t count as an edit when lists are sorted by their last edit', async () => {
  // The dates run backwards, so sorting by the last edit gives First, Second, Third. If one of the
  // steps below counted as an edit of "Third", it would rise above the others.
  const lists = [list('a', 'First', 3), list('b', 'Second', 2), list('c', 'Third', 1)]
  const { page, errors } = await listsTab(lists, { 'quorvel.prefs.rosterSort': 'edited' })
  await expect.poll(() => shownNames(page)).toEqual(['First', 'Second', 'Third'])
  const lock = chip(page, 'Third', 'Lock list')
  await lock.click()
  await expect.poll(() => lock.getAttribute('aria-checked')).toBe('true')
  // Deleting a locked list leads to an offer to unlock it; the list itself stays.
  await chip(page, 'Third', 'Delete list').click()
  await page.getByText('Unlock “Third” to delete it.').waitFor()
  await page.getByRole('button', { name: 'Unlock' }).click()
  await expect.poll(() => lock.getAttribute('aria-checked')).toBe('false')

  // The same folder name is entered twice. The second time must add to the folder that is already
  // there, which is why one folder with two lists is expected below.
  for (const name of ['Third', 'First']) {
    await chip(page, name, 'Move to Folder').click()
    await page.getByLabel('New folder name').fill('  Club   night ')
    await page.getByRole('button', { name: 'Create' }).click()
    await page.getByTestId('folder-sheet').waitFor({ state: 'detached' })
  }
  await page.getByRole('button', { name: 'Club night, 2 lists, expanded' }).waitFor()
  // "Third" was moved first, yet "First" is above it: within the folder, too, the last edit
  // decides. "Second" has no folder and comes after it.
  await expect.poll(() => shownNames(page)).toEqual(['First', 'Third', 'Second'])
  for (const name of ['Third', 'First']) {
    await chip(page, name, 'Move to Folder').click()
    await page.getByRole('button', { name: 'No Folder' }).click()
    await page.getByTestId('folder-sheet').waitFor({ state: 'detached' })
  }
  await expect.poll(() => shownNames(page)).toEqual(['First', 'Second', 'Third'])
  expect(errors).toEqual([])
})

test('a list can be copied and deleted, and unfinished lists can be hidden', async () => {
  const { page, shot } = await listsTab([list('a', 'Green Tide', 1)], {}, TABLET)
  // A single list brings no filter. It is there further down, once there are three lists.
  expect(await page.getByText('Hide unfinished lists').count()).toBe(0)
  await chip(page, 'Green Tide', 'Duplicate list').click()
  await expect.poll(() => shownNames(page)).toEqual(['Green Tide (copy)', 'Green Tide'])
  await chip(page, 'Green Tide', 'Duplicate list').click()
  // The names are sorted as plain text, so this step says nothing about the order on the screen.
  // "(copy 2)" comes before "(copy)" because a space sorts before a closing bracket.
  await expect
    .poll(async () => (await shownNames(page)).sort())
    .toEqual(['Green Tide', 'Green Tide (copy 2)', 'Green Tide (copy)'])
  await shot('lists/copies')

  await page.getByRole('checkbox', { name: 'Hide unfinished lists' }).click()
  await page.getByText('3 unfinished lists hidden: no units yet, or a rule they break.').waitFor()
  // None of the three lists has a unit, so the filter leaves nothing.
  expect(await shownNames(page)).toEqual([])
  await page.getByRole('checkbox', { name: 'Hide unfinished lists' }).click()

  await chip(page, 'Green Tide (copy 2)', 'Delete list').click()
  await page.getByText("Delete “Green Tide (copy 2)”? This can't be undone.").waitFor()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect.poll(async () => (await shownNames(page)).length).toBe(2)
  // The count is checked again after a restart, because a list that is gone from the page could
  // still be in storage.
  await restart(page)
  await expect.poll(async () => (await shownNames(page)).length).toBe(2)
})

test('scrolling reuses the existing cards for further lists', async () => {
  const { page } = await listsTab(Array.from({ length: 60 }, (_, n) => list(`l${n}`, `List ${n}`, 1)))
  const cards = page.getByTestId('list-card')
  await cards.first().waitFor()
  // Marks the card elements that exist now. A mark stays on its element when that is given another
  // list, but an element created later has none.
  await cards.evaluateAll((shown) => {
    for (const card of shown) card.setAttribute('data-seen', '')
  })
  const { width, height } = page.viewportSize()!
  // The wheel scrolls what is under the pointer, so the pointer goes to the middle of the page
  // first.
  await page.mouse.move(width / 2, height / 2)
  // Scrolls 12 × 300 = 3600 pixels, with short pauses in which the page can fill the cards again.
  for (let step = 0; step < 12; step++) {
    await page.mouse.wheel(0, 300)
    await page.waitForTimeout(60)
  }
  await page.getByText('List 40', { exact: true }).waitFor()
  const seen = await cards.evaluateAll(
    (shown) => shown.filter((card) => card.hasAttribute('data-seen')).length,
  )
  // If scrolling replaced the cards by new ones, hardly any marks would be left at this point.
  expect(seen).toBeGreaterThan(5)
})

test('a new list without a name is given one, and two quick taps create only one list', async () => {
  const { page, shot } = await listsTab([])
  await page.getByRole('button', { name: 'New List', exact: true }).click()
  await page.getByRole('radio', { name: 'Custom' }).click()
  await page.getByLabel('Custom game size in points').fill('750')
  // A name of spaces counts as no name. The list is then called after its faction and size: "Orks
  // 750".
  await page.getByLabel('List name').fill('   ')
  await shot('lists/new')
  await page.getByRole('button', { name: 'Orks' }).click()
  await page.getByText('11e · 750 pts').waitFor()
  await page.waitForTimeout(400)
  await shot('lists/muster')
  // Both clicks happen within one call in the page, so nothing can be loaded or awaited between
  // them. Two separate clicks by the test would leave time for the page to change.
  await page.getByRole('button', { name: 'Create List' }).evaluate((button) => {
    ;(button as HTMLElement).click()
    ;(button as HTMLElement).click()
  })
  await expect.poll(() => new URL(page.url()).pathname).toMatch(/^\/roster\/.+/)
  // Going back to the tab shows how many lists were made: a second one would add a name.
  await page.goBack()
  await expect.poll(() => new URL(page.url()).pathname).toBe('/rosters')
  await expect.poll(() => shownNames(page)).toEqual(['Orks 750'])
})

test('a new Combat Patrol list comes with the units of its box', async () => {
  const device = await product.device()
  const { page } = device
  await device.seed(FIRST_START_DONE)
  await device.open('/roster/new?size=combat-patrol')
  await page.getByRole('button', { name: 'Orks' }).click()
  await page.getByText('In The Box').waitFor()
  await page.waitForTimeout(400)
  await device.shot('lists/box')
  await page.getByRole('button', { name: 'Create List' }).click()
  await expect.poll(() => new URL(page.url()).pathname).toMatch(/^\/roster\/.+/)
  await device.open('/rosters')
  await page.getByText('Combat Patrol').waitFor()
  // At least one unit is required: "0 units" doesn't match.
  expect(await page.getByTestId('list-card').innerText()).toMatch(/[1-9]\d* units/)
})

test('the HQ, 40k’s home page, shows the active list and lets the player choose another one', async () => {
  const { page, open, shot, errors } = await listsTab([
    list('a', 'Green Tide', 2, { detachmentNames: ['War Horde'] }),
    list('b', 'Small Fight', 1, { gameType: 'combat-patrol', pointsLimit: 500 }),
  ])
  await open('/')
  // The test stores no choice of its own. A limit of 2000 shows that "Green Tide" is active, as
  // "Small Fight" has 500.
  await page.getByText('0 / 2000').waitFor()
  await page.getByRole('button', { name: /My Lists \(2\)/ }).click()
  const dialog = page.getByTestId('active-force-dialog')
  await dialog.getByRole('radio', { name: /Green Tide.*0 pts · War Horde/ }).waitFor()
  await shot('lists/active-force')
  await dialog.getByRole('radio', { name: /Small Fight.*Combat Patrol/ }).click()
  await dialog.waitFor({ state: 'detached' })
  await page.getByText('Format').waitFor()
  // A Combat Patrol list shows its format in place of the points.
  expect(await page.getByText('Points', { exact: true }).count()).toBe(0)
  // Opening the page anew proves that the choice was stored.
  await open('/')
  await page.getByRole('button', { name: /^Small Fight/ }).waitFor()
  await page.getByRole('button', { name: 'Edit List' }).click()
  await expect.poll(() => new URL(page.url()).pathname).toBe('/roster/b')
  expect(errors).toEqual([])
})

/** Holds a finger on the element, then drags it down in steps. */
async function holdAndDrag(page: Page, name: string, down: number, hold = 500) {
  const box = (await page.getByText(name, { exact: true }).boundingBox())!
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  // The touches are sent through the browser's debugging protocol, because the finger has to stay
  // down for a chosen time and then move in steps.
  const touches = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove', at: number) =>
    touches.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y: at }] })
  await touch('touchStart', y)
  await page.waitForTimeout(hold)
  // Eight equal steps end exactly at the full distance: for 100 pixels they are 12.5 each. A
  // negative distance drags upwards.
  for (let step = 1; step <= 8; step++) {
    await touch('touchMove', y + (down * step) / 8)
    await page.waitForTimeout(30)
  }
  // The end of a touch must come with an empty list of points, since no finger is left on the
  // screen.
  await touches.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

test('sections can be dragged to another place after a long press, unless the layout is locked', async () => {
  const { page, open, shot, errors } = await product.device()
  await open('/?gallery=arrange')
  const order = page.getByTestId('order')
  await holdAndDrag(page, 'Weapons', 100)
  await expect.poll(() => order.innerText()).toBe('profile abilities weapons keywords points')
  // Reads the heights in the order that the first drag has produced. If they are ascending, the
  // sections really are where the text says. The array is copied before sorting, as sort would
  // otherwise change "settled" itself and the comparison would always succeed.
  const places = async () =>
    Promise.all(
      ['Profile', 'Abilities', 'Weapons', 'Keywords', 'Points'].map(
        async (name) => (await page.getByText(name, { exact: true }).boundingBox())!.y,
      ),
    )
  const settled = await places()
  expect(settled).toEqual([...settled].sort((a, b) => a - b))

  // Nothing moves if the page rejects the new order, or if the drag starts before the long press is over.
  await holdAndDrag(page, 'Points', -200)
  await expect.poll(places).toEqual(settled)
  await holdAndDrag(page, 'Profile', 100, 50)
  await expect.poll(places).toEqual(settled)

  // “Weapons” is still third, where the first drag has moved it.
  await holdAndDrag(page, 'Weapons', -100)
  // This drag restores the original order, which the page may report as "usual" or spell out.
  await expect.poll(() => order.innerText()).toMatch(/^(usual|profile weapons abilities keywords points)$/)

  await page.getByRole('button', { name: 'Show or hide' }).click()
  await page.getByRole('switch', { name: 'Hide Keywords' }).click()
  await page.getByRole('switch', { name: 'Lock Layout' }).last().click()
  await shot('lists/arrange')
  // Reset brings back the usual order, but the lock stays on: the drag below has no effect.
  await page.getByRole('button', { name: 'Reset' }).click()
  await page.getByRole('button', { name: 'Done' }).click()
  await expect.poll(() => order.innerText()).toBe('usual')
  await page.getByTestId('arrange-sheet').waitFor({ state: 'detached' })
  await holdAndDrag(page, 'Weapons', 100)
  // An order that stays the same gives nothing to wait for, so allow time for a wrong move to
  // appear.
  await page.waitForTimeout(400)
  expect(await order.innerText()).toBe('usual')
  expect(errors).toEqual([])
})
