// `npx tsx tools/benchmarks/search.ts`: measures the search over all armies, on a processor that is 4 times slower. Run
// it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { type BenchmarkRun, benchmarkPageActions, storedList, timeFromEventToFrame, timeTap } from './taps'

const tile = (page: Page) => page.getByText('Units, rules, stratagems')

const measure = async ({ page, note }: BenchmarkRun) => {
  const field = page.getByRole('textbox', { name: 'Search' })
  const units = page.getByText(/^Units · /)
  // The key press is what starts the clock, and the XPath condition stops it.
  const type = (letter: string, done: string) =>
    timeFromEventToFrame(page, 'keydown', done, () => page.keyboard.press(letter))

  await tile(page).click()
  await field.waitFor()
  await page.keyboard.press('l')
  // Starts after the "l" and before the "a", so the second result includes the time of the first.
  // The "a" is done when the field shows "la"; the hits may come later.
  const opened = performance.now()
  note('first letter that searches, right after opening', await type('a', '//input[@value="la"]'))
  await units.waitFor()
  note('until the texts are read and its hits are there', performance.now() - opened)

  await field.fill('fl')
  await page.waitForTimeout(1500)
  // The heading for "fl" serves as the sign: the hits for "fly" are there once this text is gone,
  // so the two headings must differ.
  const before = await units.textContent()
  note('a later letter, with its hits', await type('y', `not(//*[text()="${before}"])`))
  await page.waitForTimeout(1500)
  const showAll = page.getByText(/^Show All/).first()
  const folded = `not(//*[text()="${await showAll.textContent()}"])`
  note('"Show All" for "fly"', await timeTap(page, folded, showAll))
}

void benchmarkPageActions(
  storedList(() => []),
  tile,
  measure,
  { path: '/' },
)
