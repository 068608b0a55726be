// `npx tsx tools/benchmarks/paper.ts`: measures creating the picture and the printed reference of a list of 30 units,
// on a processor that is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { benchmarkPageActions, storedList, timeTap } from './taps'

const SQUADS = [
  'intercessor-squad',
  'hellblaster-squad',
  'eradicator-squad-with-heavy-bolters',
  'redemptor-dreadnought',
]

const ids = ['captain', ...Array.from({ length: 29 }, (_, at) => SQUADS[at % SQUADS.length]!)]
const list = storedList((units) => ids.map((wanted) => units.find(({ id }) => id === wanted)!))

/** Replaces the browser's share menu, and adds an element to the page for each picture shared. */
function markShares() {
  const share = async () => {
    document.body.append(document.createElement('shared-picture'))
  }
  Object.defineProperty(navigator, 'share', { value: share })
  Object.defineProperty(navigator, 'canShare', { value: () => true })
}

const captain = (page: Page) => page.getByTestId('unit-u0')

void benchmarkPageActions(list, captain, async ({ page, note }) => {
  await page.evaluate(markShares)
  const row = async (name: string) => {
    await page.getByRole('button', { name: 'Share Army List', exact: true }).click()
    await page.waitForTimeout(1500)
    return page.getByRole('button', { name, exact: true })
  }
  const tap = async (what: string, name: string, done: string) => {
    const button = await row(name)
    note(what, await timeTap(page, done, button))
  }
  await tap('the pill', 'Pretty sheet', 'count(//*[text()="Drawing your list…"]) > 0')
  await page.locator('shared-picture').waitFor({ state: 'attached' })
  await page.evaluate(() => document.querySelector('shared-picture')?.remove())
  await tap('an unchanged picture', 'Pretty sheet', 'count(//shared-picture) > 0')
  await page.evaluate(() => document.querySelector('shared-picture')?.remove())
  await page.getByRole('button', { name: 'Duplicate Captain', exact: true }).click()
  await page.waitForTimeout(2000)
  await tap('a changed picture', 'Pretty sheet', 'count(//shared-picture) > 0')

  await (await row('Battle reference PDF')).click()
  await page.waitForTimeout(1500)
  const compact = page.getByRole('button', { name: 'Compact', exact: true })
  note('the printed reference', await timeTap(page, 'count(//iframe) > 0', compact))
})
