/*
 * Operates the app by keyboard, and in places by mouse or tap, and checks where the focus goes,
 * what the page scrolls to and what screen readers are told. Most tests call the local `open`,
 * which stores one Orks list and opens a path on a device of its own. They then press keys and
 * compare the focused element with the expected one. The focus often moves a moment after the key
 * press, so many checks poll instead of reading once. Where a test reads only once, an earlier
 * wait has to make sure that the page is ready.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Roster } from '../src/w40k/lists/records'
import { entry, list } from '../src/w40k/lists/testing'
import {
  button,
  deviceStorageWithLists,
  FIRST_START_DONE,
  IPHONE,
  PHONE,
  startServerAndBrowser,
  TABLET,
  waitForDialogFocus,
} from './harness'

const product = startServerAndBrowser()

/**
 * Opens a path on a new device that holds a single list with the id “waaagh”. `more` is spread
 * last, so it replaces the defaults: `{ units: MOBS }` gives a list with Boyz and Ladz instead of
 * Boyz and Painboy.
 */
async function open(path: string, more: Partial<Roster> = {}, viewport = PHONE) {
  const device = await product.device(viewport)
  const units = [entry('boyz', { uid: 'u0', name: 'Boyz' }), entry('painboy', { uid: 'u1', name: 'Painboy' })]
  const orks = list(units, { id: 'waaagh', name: 'Waaagh', factionId: 'orks', factionName: 'Orks', ...more })
  await device.seed(deviceStorageWithLists([orks]))
  await device.open(path)
  return device
}

test('the space bar ticks a box once per press, and doesn’t scroll the page', async () => {
  const { page } = await open('/roster/waaagh', { detachmentNames: ['Madcap Meks'] })
  await page.getByRole('button', { name: 'Detachments', exact: true }).click()
  const box = page.getByRole('checkbox', { name: /^Taktikal Brigade/ })
  // Returns the tick and the distance from the top together, so that one comparison shows that the
  // box was ticked and that the page didn't move.
  const state = async () => [await box.getAttribute('aria-checked'), (await box.boundingBox())!.y]
  await box.focus()
  // Measure only after `focus`, which may itself scroll the box into view.
  const [, top] = await state()
  // Two keydowns and one keyup make a single press. A box that toggled at each keydown would be
  // ticked, then unticked, and end as “false”.
  await page.keyboard.down(' ')
  // A held key repeats its keydown event.
  await page.keyboard.down(' ')
  await page.keyboard.up(' ')
  await expect.poll(state).toEqual(['true', top])
})

test('the Tab key skips the controls of the tab that was left', async () => {
  const { page } = await open('/')
  // The controls of the first tab must exist before it is left, or there would be nothing for the
  // Tab key to skip.
  await page.getByRole('button', { name: 'Edit List' }).waitFor()
  await page.getByRole('tab', { name: 'Lists' }).click()
  await page.getByRole('button', { name: 'New List' }).last().waitFor()
  const reached: string[] = []
  // 25 presses must be enough to get into the list's controls. “Duplicate list” below proves that
  // they were, so that the absence of “Edit List” means something.
  for (let step = 0; step < 25; step++) {
    await page.keyboard.press('Tab')
    reached.push(
      await page.evaluate(() => {
        const { ariaLabel, textContent } = document.activeElement!
        return ariaLabel ?? textContent ?? ''
      }),
    )
  }
  expect(reached).toContain('Duplicate list')
  expect(reached).not.toContain('Edit List')
})

test('only the visible page is the main landmark, even if other pages are kept or built ahead', async () => {
  const { page } = await open('/')
  const main = page.getByRole('main')
  // The first number counts the main landmarks, the second those that contain the given control.
  // Queries by role ignore elements hidden from screen readers, so a hidden page doesn't count,
  // and [1, 1] means that the visible page is the only landmark.
  const shows = (place: Locator) =>
    expect.poll(async () => [await main.count(), await main.filter({ has: place }).count()]).toEqual([1, 1])
  await shows(button(page, 'Edit List'))
  await page.getByRole('tab', { name: 'Lists' }).click()
  await shows(button(page, 'New List').last())
  await page.getByRole('tab', { name: 'HQ' }).click()
  await button(page, 'Edit List').click()
  await shows(button(page, 'Rename List'))
})

test('in the catalog, the Tab key goes to the next row on the screen, even if row elements were reused', async () => {
  const { page } = await open('/roster/add?id=waaagh')
  await page.getByTestId('add-points').waitFor()
  // The wheel scrolls whatever is under the mouse, so the mouse has to be over the rows first.
  await page.mouse.move(195, 500)
  // Scrolls down by 3600 pixels in four steps, then up by 900, so that rows are replaced in both
  // directions. The pauses let the new rows appear.
  for (const way of [700, 700, 700, 1500, -900]) {
    await page.mouse.wheel(0, way)
    await page.waitForTimeout(600)
  }
  // The buttons come in the order of the document, which may differ from the order on the screen
  // once row elements are reused. So they are sorted by position, and those near the upper and
  // lower edges are left out.
  const shown = await page.getByRole('button', { name: /^Add / }).evaluateAll((buttons) =>
    buttons
      .map((button) => ({ name: button.ariaLabel!, top: button.getBoundingClientRect().top }))
      .filter(({ top }) => top > 100 && top < 700)
      .sort((a, b) => a.top - b.top)
      .map(({ name }) => name),
  )
  // With no or few rows, the comparison at the end would prove little or nothing.
  expect(shown.length).toBeGreaterThan(4)
  const reached: string[] = []
  // The last row is left out because the row after it isn't known. Pressing Tab in row 0 should
  // reach row 1, so the result is compared with the names from the second one on.
  for (const name of shown.slice(0, -1)) {
    await page.getByRole('button', { name, exact: true }).focus()
    await page.keyboard.press('Tab')
    reached.push(
      await page.evaluate(() => {
        // Tab may stop at any control of the next row. So look up the row around the focus, and
        // identify it by the label of its add button.
        const row = document.activeElement?.closest('[data-testid^=add-]')
        return row?.querySelector('[aria-label^="Add "]')?.ariaLabel ?? ''
      }),
    )
  }
  // The name is empty if the focus is on a group's heading between two rows, which is fine.
  expect(reached.map((name, at) => name || shown[at + 1])).toEqual(shown.slice(1))
})

test('tapping an issue leads to its unit', async () => {
  const squads = ['boyz', 'nobz', 'gretchin', 'lootas', 'stormboyz', 'kommandos', 'trukk', 'painboy']
  // The uids follow the order, so the Painboy, the eighth unit, gets “u7”. With seven units above
  // it, the page has to scroll to show it near the top.
  const units = squads.map((id, at) => entry(id, { uid: `u${at}`, name: id }))
  const { page, shot } = await open('/roster/waaagh', { units, detachmentNames: ['War Horde'] })
  await page.getByRole('button', { name: /must be attached/ }).click()
  await page.getByTestId('unit-u7').getByText('Attach to Unit').waitFor()
  const top = (await page.getByTestId('unit-u7').boundingBox())!.y
  expect(top).toBeGreaterThan(0)
  expect(top).toBeLessThan(400)
  await shot('editor/finding')
})

test('the focus stays on a game type after it has been chosen', async () => {
  const { page } = await open('/battle/start')
  const size = page.getByRole('radio', { name: /^King of the Colosseum/ })
  await size.focus()
  await page.keyboard.press('Enter')
  await expect.poll(() => size.getAttribute('aria-checked')).toBe('true')
  // Wait for the setup steps of the chosen game type, which are rendered a frame later: they must not take the focus.
  await page.waitForTimeout(300)
  // The locator finds the element anew. If the choice had replaced the radio button, the new one
  // wouldn't have the focus and this would fail.
  expect(await size.evaluate((place) => place === document.activeElement)).toBe(true)
})

/**
 * The same unit twice under different names, so that the label of the focused element tells which
 * of the two it is.
 */
const MOBS = [entry('boyz', { uid: 'u0', name: 'Boyz' }), entry('boyz', { uid: 'u1', name: 'Ladz' })]

const focused = (page: Page) => page.evaluate(() => document.activeElement?.ariaLabel ?? '')

test('a question opened with Enter isn’t answered by pressing Enter again, only by its own buttons', async () => {
  const { page, open, seed } = await product.device()
  await seed(FIRST_START_DONE)
  await open('/roster/new')
  const faction = page.getByRole('button', { name: /Chaos Knights/ }).first()
  await faction.focus()
  await page.keyboard.press('Enter')
  const question = page.getByRole('dialog', { name: 'Muster This Army?' })
  await question.waitFor()
  // If the question put the focus on its confirming button at once, this second press would answer
  // it.
  await page.keyboard.press('Enter')
  await page.waitForTimeout(500)
  expect(await question.isVisible()).toBe(true)
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'hidden' })
  // The focus has to be back on the faction, because the next Enter is pressed without focusing
  // anything first.
  await expect.poll(() => faction.evaluate((row) => row === document.activeElement)).toBe(true)
  await page.keyboard.press('Enter')
  await question.waitFor()
  for (const key of ['Tab', 'Tab', 'Enter']) await page.keyboard.press(key)
  await page.getByRole('button', { name: 'Rename List' }).waitFor()
})

test('after a unit is removed, the focus is on the next one', async () => {
  const { page } = await open('/roster/waaagh', { units: MOBS })
  await button(page, 'Remove Boyz').focus()
  await page.keyboard.press('Enter')
  // Without this wait, the Tab key could still move the focus in the page behind the question.
  await waitForDialogFocus(page.getByRole('dialog', { name: 'Remove Boyz?' }))
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('Ladz')
})

test('“Next” moves the focus to the heading of the next step, and the Tab key continues from there', async () => {
  const { page } = await open('/battle/start')
  await button(page, 'Next · Armies').focus()
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('Muster Armies')
  await page.keyboard.press('Tab')
  // If the focus were only shown on the heading but not really there, Tab would continue from
  // another place and reach a different control.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Go to Account')
})

test('after the opponent’s army is picked, the focus moves to the next control', async () => {
  const { page } = await open('/battle/start')
  await button(page, 'Next · Armies').click()
  await button(page, 'Choose From My Lists').focus()
  await page.keyboard.press('Enter')
  await page
    .getByTestId('picker')
    .getByRole('button', { name: /^Waaagh/ })
    .focus()
  await page.keyboard.press('Enter')
  await page.getByTestId('picker').waitFor({ state: 'hidden' })
  // “Choose From My Lists” has disappeared, and this is the next control.
  await expect.poll(() => focused(page)).toBe('Back to Game Size')
})

test('on a wide screen the focus moves into the unit that opens, and Shift+Tab returns to its row', async () => {
  const { page } = await open('/roster/waaagh', { units: MOBS }, TABLET)
  const row = button(page, 'Boyz')
  await row.focus()
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('Boyz')
  const pane = page.getByRole('group', { name: 'Boyz' })
  // The row and the open unit can have the same label, so the label alone doesn't prove that the
  // focus has moved into the pane.
  const inPane = () => pane.evaluate((group) => group.contains(document.activeElement))
  expect(await inPane()).toBe(true)
  await page.keyboard.press('Tab')
  expect(await inPane()).toBe(true)
  // One step back from the second place in the pane must reach the row. The place that got the
  // focus when the unit opened is therefore not a stop of its own.
  await page.keyboard.press('Shift+Tab')
  expect(await row.first().evaluate((button) => button === document.activeElement)).toBe(true)

  await button(page, 'Remove Boyz').last().focus()
  await page.keyboard.press('Enter')
  await waitForDialogFocus(page.getByRole('dialog', { name: 'Remove Boyz?' }))
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('Ladz')
})

test('on a wide screen, the focus moves into the datasheet that opens beside a faction’s units', async () => {
  const { page } = await open('/faction/orks', {}, TABLET)
  await button(page, /^Ghazghkull/).focus()
  await page.keyboard.press('Enter')
  await expect.poll(() => focused(page)).toMatch(/^Ghazghkull/)
})

test('screen readers hear what a unit in the editor is, and what each figure of a weapon stands for', async () => {
  const { page } = await open('/roster/waaagh')
  const told = await button(page, 'Boyz').getAttribute('aria-description')
  expect(told).toMatch(/^10 models, \d+ pts, /)
  await page.goto('/unit/boyz?faction=orks')
  // The abbreviation and the figure are read out together as the name of one image, such as “WS
  // 3+”.
  await page
    .getByRole('img', { name: /^WS \d\+$/ })
    .first()
    .waitFor()
})

test('on an iPhone, a field gets the focus during the tap itself: otherwise the keyboard would stay closed', async () => {
  const { page, open, seed, context } = await product.device(PHONE, { userAgent: IPHONE })
  // Marks the time of a tap. The posted message arrives as a task of its own, after the handlers
  // of the click have run. So `tapped` is still true if the app sets the focus within the click,
  // and false if it does so later, for example in a timer.
  await context.addInitScript(() => {
    const { port1, port2 } = new MessageChannel()
    let tapped = false
    port1.onmessage = () => (tapped = false)
    const tap = () => {
      tapped = true
      port2.postMessage(null)
    }
    // Listening in the capture phase sets the mark before the handlers of the controls run.
    addEventListener('click', tap, true)
    addEventListener('focusin', ({ target }) => {
      // The field itself keeps the result, so the test can read it after the tap is over.
      if (target instanceof HTMLInputElement) target.dataset.tapped = String(tapped)
    })
  })
  const withinTap = (name: string) => page.getByRole('textbox', { name }).getAttribute('data-tapped')
  await seed(deviceStorageWithLists([list([], { id: 'waaagh', name: 'Waaagh' })]))
  await open()
  const search = page.getByText('Units, rules, stratagems')
  // Open the page once before the test: on the first visit, its script may still be loading.
  await search.click()
  await page.getByRole('textbox', { name: 'Search' }).waitFor()
  await page.goBack()
  // While a finger rests on a control, the page or sheet that it opens is built ahead.
  await search.click({ delay: 400 })
  // “false” would mean that the focus came too late, and null that the field never got it.
  await expect.poll(() => withinTap('Search')).toBe('true')
  // An iPhone would zoom in on a field with smaller text.
  const field = page.getByRole('textbox', { name: 'Search' })
  expect(await field.evaluate((place) => Number.parseFloat(getComputedStyle(place).fontSize))).toBe(16)
  await open('/roster/waaagh')
  // The same check for a sheet, where the first tap opened a page.
  await button(page, 'Rename List').click({ delay: 400 })
  await expect.poll(() => withinTap('List name')).toBe('true')
})
