// `npx tsx tools/benchmarks/settings.ts`: measures changing settings that re-render the open pages, on a processor that
// is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { type BenchmarkRun, benchmarkPageActions, storedList, timeTap } from './taps'

const settings = (page: Page) => page.getByRole('button', { name: 'Settings' })

const measure = async ({ page, note }: BenchmarkRun) => {
  await settings(page).click()
  for (const name of ['Light appearance', 'Largest text size']) {
    const choice = page.getByRole('radio', { name })
    await choice.waitFor()
    await page.waitForTimeout(1500)
    const chosen = `//*[@aria-label="${name}"][@aria-checked="true"]`
    note(name, await timeTap(page, chosen, choice))
  }
}

void benchmarkPageActions(
  storedList(() => []),
  settings,
  measure,
  { path: '/' },
)
