// `npx tsx tools/benchmarks/hh3Sheets.ts`: measures searching for and opening datasheets of the Horus Heresy, on a
// processor that is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import { readFileSync } from 'node:fs'
import type { HH3Data } from '@/hh3/data/records'
import { bigForce } from './bigForce'
import { benchmarkPageActions, timeFromEventToFrame, timeTap } from './taps'

/**
 * The path is resolved from the module's own place, so the working directory doesn't matter for
 * the data.
 */
const data: HH3Data = JSON.parse(
  readFileSync(new URL('../../server/files/data/hh3.json', import.meta.url), 'utf8'),
)
const force = { ...bigForce(data), id: 'force' }
const texts = { 'quorvel.rosters.v1:anon': '[]', 'quorvel.hh3rosters.v1': JSON.stringify([force]) }

async function measure() {
  await benchmarkPageActions(
    { id: 'none' },
    (page) => page.getByText('Armistos'),
    async ({ page, note }) => {
      const search = page.getByRole('textbox', { name: 'Search' })
      await search.focus()
      // The last letter alone is pressed, since the field keeps what was typed before: the first
      // turn types "p", the second adds "r", which makes "pr".
      for (const letters of ['p', 'pr']) {
        note(
          `search "${letters}"`,
          await timeFromEventToFrame(page, 'keydown', '//body', () => page.keyboard.press(letters.at(-1)!)),
        )
        // Lets the work for one letter end, so that it isn't counted in the next measurement.
        await page.waitForTimeout(500)
      }
      // The `\b` also lets longer names such as "Praetor in Armour" match, but not "Praetorian".
      // Of several matches the first is tapped.
      const praetor = page.getByRole('button', { name: /^Praetor\b/ }).first()
      // The tap counts as done once an element with the unit's points exists, which must not be so
      // before the tap.
      const opened = 'count(//*[@data-testid="unit-points"]) > 0'
      note('the datasheet with the most options', await timeTap(page, opened, praetor))
    },
    { path: '/hh3/faction/legiones-astartes', texts },
  )
  await benchmarkPageActions(
    { id: 'none' },
    (page) => page.getByText('Chaplain').first(),
    async ({ page, note }) => {
      const unit = page.getByRole('button', { name: /^Chaplain/ }).first()
      const opened = 'count(//*[@data-testid="unit-points"]) > 0'
      note('the datasheet of a unit in its force', await timeTap(page, opened, unit))
    },
    { path: '/hh3/datasheets', texts },
  )
}

void measure()
