// `npx tsx tools/benchmarks/hh3Editor.ts`: measures taps in a Horus Heresy force of 25 units, on a processor that is 4
// times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import type { HH3Data } from '@/hh3/data/records'
import { addDetachment } from '@/hh3/lists/detachments'
import { LEGIONS_SHARED_LIST } from '@/hh3/lists/pack'
import { clearSlot, fillSlot } from '@/hh3/lists/slotFilling'
import { bigForce } from './bigForce'
import { benchmarkPageActions, IS_VISIBLE_XPATH, timeFromEventToFrame, timeTap } from './taps'

const data: HH3Data = JSON.parse(
  readFileSync(new URL('../../server/files/data/hh3.json', import.meta.url), 'utf8'),
)
const HIGH = 'High Command#0'
/**
 * The slot is emptied first, so that a praetor from the shared list takes the place of the unit
 * that bigForce chose. No options are set for him, unlike for the other units.
 */
const led = fillSlot(
  data,
  clearSlot(bigForce(data), 'primary', HIGH),
  'primary',
  HIGH,
  LEGIONS_SHARED_LIST,
  'praetor',
)
/**
 * The added detachment is left unfilled, so its row still opens a picker. The id has to match the
 * last part of the path at the end.
 */
const force = { ...addDetachment(data, led, 'lord-of-war'), id: 'force' }

const slots = (page: Page) => page.getByTestId('slot')
const texts = { 'quorvel.rosters.v1:anon': '[]', 'quorvel.hh3rosters.v1': JSON.stringify([force]) }

void benchmarkPageActions(
  force,
  (page) => slots(page).first(),
  async ({ page, note }) => {
    // Scrolls and waits before the tap, so that only the response to the tap itself is measured.
    const tap = async (what: string, done: string, target: ReturnType<Page['locator']>) => {
      await target.scrollIntoViewIfNeeded()
      await page.waitForTimeout(800)
      note(what, await timeTap(page, done, target))
    }
    const row = (text: string) => slots(page).filter({ hasText: text }).getByRole('button').first()
    await tap(
      'open the unit with the most options',
      `count(//*[@data-testid="unit-points"][${IS_VISIBLE_XPATH}]) > 0`,
      slots(page).getByRole('button').first(),
    )
    // Only unchecked options are considered, because tapping a chosen one might change nothing.
    // The measurement also needs an option that changes the points.
    const option = page.getByRole('radio', { checked: false }).nth(2)
    const points = await page.getByTestId('unit-points').innerText()
    await tap(
      'take an option',
      `not(//*[@data-testid="unit-points"][.="${points.replace(/\s/g, '')}"])`,
      option,
    )
    // Returns to the force, because the row of the Lord of War is on that page and not in the
    // unit.
    await page.goBack()
    await tap(
      'open the Lord of War picker',
      `count(//*[starts-with(text(), "Choose Lord of War")][${IS_VISIBLE_XPATH}]) > 0`,
      row('Lord of War'),
    )
    await page.waitForTimeout(500)
    const search = page.getByRole('textbox', { name: 'Search' })
    await search.focus()
    const typed = 'count(//*[@aria-label="Clear search"]) > 0'
    // Measures from the key press to the frame in which the button for clearing appears, which
    // shows that the field has taken the letter. The results may follow later.
    note(
      'a letter of the search',
      await timeFromEventToFrame(page, 'keydown', typed, () => search.press('k')),
    )
    await page.waitForTimeout(1000)
    // Read after the pause, so that it is the count for the first letter. The second letter has to
    // change this count, since the measurement ends when the old text is gone.
    const shown = await page.getByText(/eligible units?$/).innerText()
    const other = `not(//*[.="${shown}"])`
    note(
      'what the next one finds',
      await timeFromEventToFrame(page, 'keydown', other, () => search.press('n')),
    )
  },
  { path: '/hh3/force/force', texts },
)
