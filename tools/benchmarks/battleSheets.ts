// `npx tsx tools/benchmarks/battleSheets.ts`: measures opening and using army sheets and datasheets in a battle of two
// lists of 30 units, on a processor that is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs
// --test`).
import { bigList, button, showsText, storedBattleTexts } from './battleDevice'
import { benchmarkPageActions, timeTap } from './taps'

/**
 * The shooting phase of round 2, which both measurements below start from.
 */
const texts = storedBattleTexts({ round: 2, phase: 'shooting' })

/**
 * The two parts run one after the other, since two browsers at once would compete for the
 * processor and spoil the times.
 */
async function measure() {
  await benchmarkPageActions(
    bigList,
    (page) => button(page, /^Anna/),
    async ({ page, note }) => {
      for (const name of ['Anna', 'Ben']) {
        const army = button(page, new RegExp(`^${name}`))
        // The first opening is timed until the sheet itself exists, not until its contents are
        // complete.
        note(`the sheet of ${name}`, await timeTap(page, 'count(//*[@data-testid="army-sheet"]) > 0', army))
        await page.waitForTimeout(2500)
        await page.keyboard.press('Escape')
        // The old sheet has to be gone before the next tap, or its contents would fulfil the next
        // condition at once.
        await page.getByTestId('army-sheet').waitFor({ state: 'detached' })
        // This time the end is the "Battleline" text inside the sheet, so the two numbers do not
        // mark the same moment.
        note(`… again`, await timeTap(page, showsText('Battleline'), army))
        await page.waitForTimeout(1000)
        await page.keyboard.press('Escape')
        await page.getByTestId('army-sheet').waitFor({ state: 'detached' })
      }
    },
    { path: '/?gallery=armies', texts },
  )
  await benchmarkPageActions(
    bigList,
    (page) => button(page, /^Intercessor Squad/),
    async ({ page, note }) => {
      const tap = async (what: string, done: string, name: string | RegExp) => {
        // Scrolling and settling come before the timed tap, so they are not part of its result.
        await button(page, name).scrollIntoViewIfNeeded()
        await page.waitForTimeout(1500)
        note(what, await timeTap(page, done, button(page, name)))
      }
      await tap('a datasheet', showsText('MODELS LEFT'), /^Intercessor Squad/)
      // Relies on the datasheet opened by the tap before: one of its five models is lost, so the
      // counter must show 4/5.
      await tap('one lost model', showsText('4/5'), 'One Intercessor destroyed')
      // Returns to the list, where the captain's button is.
      await page.goBack()
      await tap('the datasheet of a captain', showsText('MARK DESTROYED'), /^Captain/)
      // The pattern accepts the name of any ability, and the button helper takes the first that
      // fits.
      await tap('one tick', showsText('USED - TAP TO RESTORE'), /^Mark .* used$/)
    },
    { path: '/battle/sheets', texts },
  )
}

void measure()
