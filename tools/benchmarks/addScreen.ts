// `npx tsx tools/benchmarks/addScreen.ts`: measures opening the catalogue of the largest faction for a list of 25
// units, adding units and searching, on a processor that is 4 times slower. Run it on the built app (`node
// tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { benchmarkPageActions, IS_VISIBLE_XPATH, storedList, timeFromEventToFrame, timeTap } from './taps'

const UNITS = 25

/**
 * The screen counts as open once more than five visible elements have a test id that starts with
 * "add-".
 */
const ROWS = `count(//*[starts-with(@data-testid,"add-")][${IS_VISIBLE_XPATH}]) > 5`

/**
 * Takes units 50 to 74 of those offered, which makes 25.
 */
const list = storedList((units) => units.slice(50, 50 + UNITS))
const addButton = (page: Page) => page.getByText('+ ADD UNIT')

void benchmarkPageActions(list, addButton, async ({ page, note }) => {
  const open = async (what: string) => {
    note(what, await timeTap(page, ROWS, addButton(page)))
    // The pause lets work left over from this opening finish before the next measurement.
    await page.waitForTimeout(1500)
  }
  await open('opening')
  await page.getByRole('button', { name: 'Back' }).last().click()
  await page.waitForTimeout(1500)
  await open('opening again')
  for (let copy = 0; copy < 2; copy++) {
    const points = await page.getByTestId('add-points').innerText()
    // Built from the total shown before the tap: if the text starts with 950, the condition holds
    // once "950" no longer appears in it. It must therefore be read anew for each unit added.
    const changed = `not(//*[@data-testid="add-points"][contains(., "${Number.parseInt(points, 10)}")])`
    const plus = page
      .locator('[data-testid^="add-"] [aria-label^="Add "]:not([aria-disabled="true"])')
      .first()
    note('add', await timeTap(page, changed, plus))
    await page.waitForTimeout(800)
  }
  const field = page.getByRole('textbox', { name: 'Search' })
  // The keys go to whatever has the focus, and focusing beforehand keeps that work out of the
  // first letter's time.
  await field.focus()
  await page.waitForTimeout(500)
  for (const [what, letter] of [
    ['first letter', 'v'],
    ['second letter', 'e'],
    ['third letter', 't'],
  ] as const) {
    // The path "//body" matches at once, so this measures the response to the key and does not
    // wait for particular search results.
    note(what, await timeFromEventToFrame(page, 'keydown', '//body', () => page.keyboard.press(letter)))
    await page.waitForTimeout(800)
  }
  // Idle callbacks never run after this, so nothing that waits for idle time is prepared. An init
  // script takes effect only when a page loads, hence the reload before the last opening.
  await page.addInitScript('globalThis.requestIdleCallback = () => {}')
  await page.goBack()
  await page.reload()
  await addButton(page).waitFor()
  await page.waitForTimeout(1500)
  await open('opening before it is built ahead')
})
