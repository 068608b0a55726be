// `npx tsx tools/benchmarks/editor.ts`: taps in the editor of a list of 25 units, on a processor that is 4 times
// slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { IN_SIGHT, measureList, storedList, timedTap } from './taps'

const SQUADS = [
  'intercessor-squad',
  'hellblaster-squad',
  'eradicator-squad-with-melta-rifles',
  'redemptor-dreadnought',
]

const ids = ['captain', ...Array.from({ length: 24 }, (_, at) => SQUADS[at % SQUADS.length]!)]
const list = {
  ...storedList((units) => ids.map((wanted) => units.find(({ id }) => id === wanted)!)),
  openPlay: true,
}

const captain = (page: Page) => page.getByTestId('unit-u0')
const inCaptain = (sign: string) => `count(//*[@data-testid="unit-u0"]//*${sign}[${IN_SIGHT}]) > 0`

void measureList(list, captain, async ({ page, note }) => {
  const tap = async (what: string, done: string, target = captain(page)) => {
    await target.scrollIntoViewIfNeeded()
    await page.waitForTimeout(800)
    note(what, await timedTap(page, done, target))
  }
  const summary = captain(page).getByRole('button').first()
  await tap('open a unit', inCaptain('[@role="switch"]'), summary)
  await tap('Warlord', inCaptain('[@role="switch"][.="Warlord"]'), captain(page).getByRole('switch').first())
  const squad = captain(page).getByText('Intercessor Squad', { exact: true }).first()
  await tap('attach', 'count(//*[starts-with(text(), "Attached Units")]) > 0', squad)
  // Folded while one is chosen.
  await page.getByRole('button', { name: 'Detachments', exact: true }).click()
  const box = page.getByRole('checkbox', { name: /^Ceramite/ })
  await tap('tick a detachment', 'count(//*[@role="checkbox" and @aria-checked="true"]) > 1', box)
  const points = await page.getByTestId('points-used').innerText()
  const undone = 'count(//*[@role="checkbox" and @aria-checked="true"]) = 1'
  await tap('undo', undone, page.getByRole('button', { name: 'Undo', exact: true }))
  const copy = page.getByRole('button', { name: 'Duplicate Captain', exact: true })
  await tap('duplicate', `not(//*[@data-testid="points-used"][.="${points}"])`, copy)
})
