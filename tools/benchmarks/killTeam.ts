// `npx tsx tools/benchmarks/killTeam.ts`: measures the first opening of the Kill Team section and its search, on a
// processor that is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { benchmarkPageActions, storedList, timeFromEventToFrame, timeTap } from './taps'

const card = (page: Page) => page.getByRole('button', { name: 'Switch to Kill Team' })

void benchmarkPageActions(
  storedList(() => []),
  card,
  async ({ page, note }) => {
    note('opening', await timeTap(page, '//*[text()="Build a Roster"]', card(page)))
    await page.waitForTimeout(1500)
    const tab = page.getByRole('tab', { name: 'Rosters' })
    note('the teams', await timeTap(page, '//*[text()="Angels of Death"]', tab))
    await page.waitForTimeout(1500)
    const field = page.getByRole('textbox', { name: 'Search' })
    await field.focus()
    await page.waitForTimeout(500)
    for (const letter of ['s', 'a', 'p']) {
      note(
        `letter "${letter}"`,
        await timeFromEventToFrame(page, 'keydown', '//body', () => page.keyboard.press(letter)),
      )
      await page.waitForTimeout(800)
    }
    const team = page.getByRole('button', { name: /datacard/ }).first()
    note('a team', await timeTap(page, '//*[text()="Composition"]', team))
  },
  { path: '/' },
)
