/*
 * Tests shared components on the app's gallery pages, each test on a device of its own. A section
 * is opened and awaited first; the test then uses touch, mouse, keyboard or browser history and
 * reads the outcome from the page. Touch drags and Back presses are sent through the DevTools
 * protocol, which needs a Chromium browser. Fixed pauses let movements end before a position is
 * measured, or give an unwanted reaction time to show itself.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { button, startServerAndBrowser, TABLET, waitForDialogFocus } from './harness'

const product = startServerAndBrowser()

async function gallery(section: string, viewport?: { width: number; height: number }) {
  const device = await product.device(viewport)
  await device.open(`/?gallery=${section}`)
  await device.page.getByRole('heading').first().waitFor()
  return device
}

const FLICK_STEP_MS = 8

/**
 * Drags a finger down from a point, in steps; without pauses it is a flick. The events carry their own times, so
 * that a busy machine does not slow the finger down.
 */
async function drag(page: Page, from: { x: number; y: number }, down: number, pause: number) {
  // Playwright's own touchscreen can only tap, so the drag is sent as raw touch events.
  const touches = await page.context().newCDPSession(page)
  // Five steps of 8 ms are 40 ms. Starting that far in the past keeps the last event of a flick
  // from being dated in the future, though the events are sent one right after another.
  const began = Date.now() - 5 * FLICK_STEP_MS
  // Step 0 is the touch and step 5 the full distance: a drag of 80 passes 16, 32, 48, 64 and 80
  // px. The protocol counts time in seconds, hence the division by 1000.
  const touch = (type: 'touchStart' | 'touchMove', step: number) =>
    touches.send('Input.dispatchTouchEvent', {
      type,
      timestamp: (began + step * (pause || FLICK_STEP_MS)) / 1000,
      touchPoints: [{ x: from.x, y: from.y + (down * step) / 5 }],
    })
  await touch('touchStart', 0)
  for (let step = 1; step <= 5; step++) {
    if (pause) await page.waitForTimeout(pause)
    await touch('touchMove', step)
  }
  await touches.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/**
 * Gives a point 12 px below the middle of the sheet's upper edge. The sheet must be visible, or it
 * has no box and this throws.
 */
const topOf = async (page: Page, sheet: string) => {
  const box = await page.getByTestId(sheet).boundingBox()
  return { x: box!.x + box!.width / 2, y: box!.y + 12 }
}

test('a question can be closed with a flick or a long drag, but not with a short drag', async () => {
  const { page, errors } = await gallery('confirm')
  const ask = async () => {
    await page.getByRole('button', { name: 'Ask', exact: true }).click()
    await page.waitForTimeout(300)
    return topOf(page, 'confirm')
  }
  const log = page.getByTestId('log')
  const grip = await ask()
  // 80 px in half a second is too short and too slow to close the question.
  await drag(page, grip, 80, 100)
  await page.waitForTimeout(600)
  expect(await log.innerText()).toBe('')
  // The old grip is used again, so the question must have returned to its place. 100 px is enough
  // even at this slow pace.
  await drag(page, grip, 100, 100)
  await expect.poll(() => log.innerText()).toBe('cancel end')
  await page.getByTestId('confirm').waitFor({ state: 'detached' })
  // 60 px is less than the 80 that failed before, but takes 40 ms instead of 500, so it is the
  // speed that closes the question. The log keeps its first entry and grows.
  await drag(page, await ask(), 60, 0)
  await expect.poll(() => log.innerText()).toBe('cancel end cancel end')
  expect(errors).toEqual([])
})

test('dragging down closes a sheet only if its list is scrolled to the top', async () => {
  const { page, shot } = await gallery('sheets')
  await page.getByRole('button', { name: 'Open sheet' }).click()
  await page.waitForTimeout(300)
  await shot('kit/sheet')
  const middle = { x: 195, y: 400 }
  // The finger moves up 300 px, which scrolls the list down. The 100 px back down then scroll it
  // only part of the way to the top, and must not close the sheet.
  await drag(page, middle, -300, 20)
  await drag(page, middle, 100, 20)
  await page.waitForTimeout(600)
  expect(await page.getByTestId('closed').innerText()).toBe('0')
  await page.getByTestId('choices').evaluate((list) => list.scrollTo(0, 0))
  await page.waitForTimeout(500)
  await drag(page, middle, 200, 50)
  await expect.poll(() => page.getByTestId('closed').innerText()).toBe('1')
})

test('dialogs open one at a time, and a question asked in one appears above it', async () => {
  const { page, errors } = await gallery('windows')
  await page.getByRole('button', { name: 'Open two windows' }).click()
  const [first, second] = [page.getByTestId('window-first'), page.getByTestId('window-second')]
  await first.waitFor()
  await page.getByRole('button', { name: 'Ask here' }).click()
  await page.getByRole('button', { name: 'Good' }).click()
  await first.getByText('good').waitFor()

  await page.getByRole('button', { name: 'Ask here' }).click()
  await page.getByText('Asked over a window').waitFor()
  await page.keyboard.press('Escape')
  await page.getByText('Asked over a window').waitFor({ state: 'detached' })
  // The second window isn't just hidden behind the first, but absent from the document until its
  // turn comes.
  expect([await first.count(), await second.count()]).toEqual([1, 0])

  await page.keyboard.press('Escape')
  await second.waitFor()
  await first.waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})

test('the Tab key keeps the focus within the open dialog, or within a question asked over it, and closing them returns the focus to the page', async () => {
  const { page } = await gallery('windows')
  const focused = (name: string) =>
    expect
      .poll(() => button(page, name).evaluate((place) => place === document.activeElement), { message: name })
      .toBe(true)
  // Opening from the keyboard makes sure that this button has the focus, which the last step
  // expects back.
  await button(page, 'Open two windows').focus()
  await page.keyboard.press('Enter')
  await waitForDialogFocus(page.getByTestId('window-first'))
  await page.keyboard.press('Shift+Tab')
  await focused('Close first')
  await page.keyboard.press('Shift+Tab')
  await focused('Ask here')
  await page.keyboard.press('Enter')
  await waitForDialogFocus(page.getByText('Asked over a window'))
  await page.keyboard.press('Tab')
  await focused('Good')
  await page.keyboard.press('Shift+Tab')
  await focused('Cancel')
  // Closing the question returns the focus to the button that asked it, not to the page.
  await page.keyboard.press('Escape')
  await focused('Ask here')
  await page.keyboard.press('Escape')
  await waitForDialogFocus(page.getByTestId('window-second'))
  await page.keyboard.press('Escape')
  await focused('Open two windows')
})

/**
 * Presses the browser's own Back button. Don't evaluate anything in the page between presses: that would count as a
 * tap.
 */
async function browserBack(page: Page, times: number) {
  const browser = await page.context().newCDPSession(page)
  for (let press = 0; press < times; press++) {
    // The history is read again before each press, since the app may have changed it in answer to
    // the last one. There must be an earlier entry, or this throws.
    const { entries, currentIndex } = await browser.send('Page.getNavigationHistory')
    await browser.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - 1]!.id })
    await new Promise((resolve) => setTimeout(resolve, 600))
  }
}

test.each([
  ['Chromium', {}],
  // Firefox reports each navigation as made by a script.
  ['Firefox', { userInitiated: { value: false } }],
])('the Back button of %s closes what is open over the page before it leaves the page', async (_, told) => {
  const { page, errors } = await gallery('windows')
  // For Chromium the object is empty and nothing changes; for Firefox the event's own getter is
  // replaced by a fixed false. The void keeps evaluate from returning the prototype.
  await page.evaluate((told) => void Object.defineProperties(NavigateEvent.prototype, told), told)
  const open = page.getByRole('button', { name: 'Open two windows' })
  const address = page.url()
  await open.click()
  await page.getByTestId('window-first').waitFor()
  await page.getByRole('button', { name: 'Ask here' }).click()
  await page.waitForTimeout(300)
  // One press each for the question, the first window, and the second window, which opens when the
  // first closes.
  await browserBack(page, 3)
  expect(page.url()).toBe(address)
  for (const text of ['Asked over a window', 'The first window', 'The second window']) {
    expect(await page.getByText(text).count()).toBe(0)
  }
  // The reload also drops the overridden property. A single press must then reach the blank page
  // where the tab began, so no entries left by the windows may lie between.
  await page.reload()
  await open.waitFor()
  await browserBack(page, 1)
  expect(page.url()).toBe('about:blank')
  expect(errors).toEqual([])
})

test('the buttons of a question with a long text stay in view', async () => {
  const { page } = await gallery('confirm', { width: 640, height: 300 })
  await page.getByRole('button', { name: 'Tell much' }).click()
  await page.waitForTimeout(300)
  const answer = (await page.getByRole('button', { name: 'OK' }).boundingBox())!
  expect(answer.y + answer.height).toBeLessThan(300)
})

test('the colour wheel follows a finger, and the bar darkens the colour', async () => {
  const { page } = await gallery('colours')
  const colour = page.getByTestId('colour')
  const wheel = (await page.getByTestId('colour-wheel').boundingBox())!
  await page.mouse.move(wheel.x + wheel.width / 2, wheel.y + wheel.height / 2)
  await page.mouse.down()
  await page.mouse.move(wheel.x + wheel.width - 1, wheel.y + wheel.height / 2)
  // While the mouse is held, the text ends in an ellipsis. At the right edge the colour is almost
  // pure red: E8, with green and blue at 09 or less.
  await expect.poll(() => colour.innerText()).toMatch(/^#E8(0\d){2} …$/)
  await page.mouse.up()
  const bar = (await page.getByTestId('brightness-bar').boundingBox())!
  await page.mouse.click(bar.x + 1, bar.y + 10)
  // The dark end of the bar isn't black: red stays at 40 to 49 in hex, about a quarter of 255.
  await expect.poll(() => colour.innerText()).toMatch(/^#4\d0\d0\d$/)
})

test('arrow keys change hue, saturation and brightness, and the new value is announced', async () => {
  const { page } = await gallery('colours')
  const colour = page.getByTestId('colour')
  const wheel = page.getByRole('slider', { name: 'Colour' })
  const press = async (slider: typeof wheel, key: string, result: string) => {
    await slider.press(key)
    await expect.poll(() => colour.innerText()).toBe(result)
  }
  await press(wheel, 'ArrowRight', '#37B7E8')
  // The hue stays near 197° while the saturation falls from 76 % to 71 %.
  await press(wheel, 'ArrowDown', '#43BAE8')
  expect(await wheel.getAttribute('aria-valuetext')).toBe('#43BAE8')
  const bar = page.getByRole('slider', { name: 'Brightness' })
  // The largest channel falls from E8 to DE, 232 to 222 of 255, so the brightness goes from 91 %
  // to the 87 checked below.
  await press(bar, 'ArrowLeft', '#40B3DE')
  expect(await bar.getAttribute('aria-valuenow')).toBe('87')
})

test('art fills the whole width of a faction’s card', async () => {
  const { page } = await gallery('cards')
  const card = page.getByRole('button', { name: 'Orks' })
  const width = async (of: typeof card) => (await of.boundingBox())!.width
  // Compares the frame around the picture with the card; a precision of -1 lets them differ by
  // less than 5 px.
  expect(await width(card.locator('img').locator('..'))).toBeCloseTo(await width(card), -1)
})

test('on a tablet the chosen item is shown beside its list', async () => {
  const { page, shot } = await gallery('split', TABLET)
  await page.getByRole('button', { name: 'Unit 3', exact: true }).click()
  expect((await page.getByTestId('detail').boundingBox())!.x).toBeGreaterThan(340)
  await shot('kit/split')
})

test('a pinned heading doesn’t block the mouse wheel; a tap collapses its section and scrolls back to it', async () => {
  const { page } = await gallery('sticky')
  await page.mouse.move(195, 400)
  await page.mouse.wheel(0, 500)
  const pinned = page.getByRole('button', { name: 'Collapse Characters' })
  const head = page.getByRole('button', { name: 'Characters', exact: true })
  // The mouse is now over the pinned heading, so the next turn of the wheel has to get past it to
  // scroll the page.
  await pinned.hover()
  const before = (await head.boundingBox())!.y
  await page.mouse.wheel(0, 60)
  await expect.poll(async () => (await head.boundingBox())!.y).toBeLessThan(before - 40)
  await pinned.click()
  await page.getByText('Characters away').waitFor()
  await expect.poll(async () => Math.abs((await head.boundingBox())!.y)).toBeLessThan(5)
})

const SHOWN = [
  'buttons',
  'small-buttons',
  'choices',
  'switches',
  'panels',
  'cards',
  'attach',
  'calendars',
  'home',
  'boards',
]

test('every component renders in light and dark mode and in all looks', async () => {
  const { page, shot, errors } = await gallery('')
  for (const mode of ['dark', 'light']) {
    await page.getByRole('button', { name: mode, exact: true }).click()
    for (const look of ['default', 'classic', 'minimalist']) {
      await page.getByRole('button', { name: look, exact: true }).click()
      // Two modes, three looks and ten sections give 60 pictures. A missing section fails the
      // test, as there is nothing to scroll to.
      for (const section of SHOWN) {
        await page.getByTestId(`section-${section}`).scrollIntoViewIfNeeded()
        await shot(`kit/${mode}-${look}-${section}`)
      }
    }
  }
  expect(errors).toEqual([])
})

test('a number typed in a sheet is kept when Save is pressed', async () => {
  const { page, shot, errors } = await gallery('crusade-sheets')
  await page.getByRole('button', { name: 'Open crusade sheet' }).click()
  await page.getByRole('textbox', { name: 'Kills' }).fill('12')
  // Another button is pressed between typing and saving, and the typed number must survive that
  // too.
  await page.getByRole('button', { name: 'Roll for me' }).click()
  await shot('kit/crusade-sheet')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByTestId('crusade-sheet').waitFor({ state: 'detached' })
  await page.getByTestId('section-crusade-sheets').getByText('12', { exact: true }).waitFor()
  expect(errors).toEqual([])
})
