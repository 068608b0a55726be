// `npx tsx tools/benchmarks/editor.ts`: measures taps in the editor of a list of 25 units, on a processor that is 4
// times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { benchmarkPageActions, IS_VISIBLE_XPATH, storedList, timeTap } from './taps'

const SQUADS = [
  'intercessor-squad',
  'hellblaster-squad',
  'eradicator-squad-with-melta-rifles',
  'redemptor-dreadnought',
]

/**
 * The captain is unit u0 and the squads follow in a cycle of four, six of each. Position 5 starts
 * the second round, so u5 is an Intercessor Squad, whose size and weapons are changed further
 * down.
 */
const ids = ['captain', ...Array.from({ length: 24 }, (_, at) => SQUADS[at % SQUADS.length]!)]
const list = {
  ...storedList((units) => ids.map((wanted) => units.find(({ id }) => id === wanted)!)),
  openPlay: true,
}

const captain = (page: Page) => page.getByTestId('unit-u0')
/**
 * Demands that the sign is visible as well, since an element can be in the document without being
 * shown.
 */
const inUnit = (uid: string, sign: string) =>
  `count(//*[@data-testid="unit-${uid}"]//*${sign}[${IS_VISIBLE_XPATH}]) > 0`
/**
 * Compares the exact number of units, so one condition serves for both adding and removing.
 */
const listed = (count: number) => `count(//*[starts-with(@data-testid, "unit-")]) = ${count}`

void benchmarkPageActions(list, captain, async ({ page, note }) => {
  // Scrolling and waiting come before the measurement, so that neither counts towards the tap.
  const tap = async (what: string, done: string, target = captain(page)) => {
    await target.scrollIntoViewIfNeeded()
    await page.waitForTimeout(800)
    note(what, await timeTap(page, done, target))
  }
  const summary = captain(page).getByRole('button').first()
  await tap('open a unit', inUnit('u0', '[@role="switch"]'), summary)
  await tap(
    'Warlord',
    inUnit('u0', '[@role="switch"][.="Warlord"]'),
    captain(page).getByRole('switch').first(),
  )
  const squad = captain(page).getByText('Intercessor Squad', { exact: true }).first()
  const attached = inUnit('u0', '[@aria-pressed="true"][starts-with(., "Intercessor Squad")]')
  await tap('attach', attached, squad)
  // Unfold the panel, which is collapsed once a detachment is chosen.
  await page.getByRole('button', { name: 'Detachments', exact: true }).click()
  const box = page.getByRole('checkbox', { name: /^Ceramite/ })
  // One detachment is ticked from the start, so a second one proves that the tap worked, and a
  // count of exactly one proves that it was undone.
  await tap('tick a detachment', 'count(//*[@role="checkbox" and @aria-checked="true"]) > 1', box)
  const undone = 'count(//*[@role="checkbox" and @aria-checked="true"]) = 1'
  await tap('undo', undone, page.getByRole('button', { name: 'Undo', exact: true }))
  // The copy raises the 25 units to 26, and the removal below brings them back to 25.
  await tap('duplicate', listed(26), page.getByRole('button', { name: 'Duplicate Captain', exact: true }))
  // Two captains are listed now, so the first button is taken. This click is not timed: it only
  // brings up the Remove button that the next step measures.
  await page.getByRole('button', { name: 'Remove Captain', exact: true }).first().click()
  await tap('remove', listed(25), page.getByRole('button', { name: 'Remove', exact: true }))
  const troops = page.getByTestId('unit-u5')
  // Opens the squad without timing it, because its size and weapons can only be tapped once they
  // are shown.
  await troops.getByRole('button').first().click()
  await tap('size', inUnit('u5', '[@aria-pressed="true"][starts-with(., "10")]'), troops.getByText(/^10 · /))
  const sword = inUnit('u5', '[@role="radio"][@aria-checked="true"][@aria-label="Chainsword"]')
  await tap('weapon', sword, troops.getByRole('radio', { name: 'Chainsword' }).first())
  const launcher = troops.getByRole('button', { name: 'More Grenade Launcher' })
  // The button for fewer is no longer disabled once at least one launcher is taken, so its state
  // shows that the count has changed.
  await tap(
    'count a weapon',
    inUnit('u5', '[@aria-label="Fewer Grenade Launcher"][not(@aria-disabled="true")]'),
    launcher,
  )
})
