// Measures taps in the combat simulator. First build the app with `node tools/workshop/buildWeb.mjs --test`.
import type { Page } from 'playwright-core'
import { type BenchmarkRun, benchmarkPageActions, timeTap } from './taps'
import { THREAT_LISTS } from './threatLists'

const side = (rosterId: string) => ({
  source: 'roster',
  rosterId,
  unitUid: 'squad',
  activeStrats: [],
  disabledWeapons: [],
  enabledWeapons: [],
  customFx: [],
  showLoadout: false,
})
/**
 * With `customFx` and `situation` empty, no switch is stored as on. Otherwise `on` could hold
 * before the tap, and the time would mean nothing.
 */
const last = {
  attacker: side('space-marines'),
  defender: side('orks'),
  phase: 'shooting',
  situation: {},
  others: [],
  attackerAt: 0,
}

/**
 * Needs an element whose own text is exactly the label, so a label must not contain a double
 * quote.
 */
const text = (label: string) => `count(//*[text()="${label}"]) > 0`
const on = (label: string) => `count(//*[@role="switch"][@aria-checked="true"][.//*[text()="${label}"]]) > 0`
/**
 * Playwright finds a plain string anywhere in the accessible name, so several switches may match;
 * the first one is taken.
 */
const switchOf = (page: Page, name: string | RegExp) => page.getByRole('switch', { name }).first()

async function taps({ page, note }: BenchmarkRun) {
  const banner = page.getByRole('button', { name: /^Threat Range/ })
  note('the screen opens', await timeTap(page, text('Wipe'), banner))
  await page.waitForTimeout(2000)
  for (const name of ['Half Range', '+1 To Hit', 'Lethal Hits', 'Stationary']) {
    // Scrolling and settling come before the timing starts, so they don't count. Each switch stays
    // on while the next ones are tapped.
    const target = switchOf(page, name)
    await target.scrollIntoViewIfNeeded()
    await page.waitForTimeout(700)
    note('a switch, with all figures', await timeTap(page, on(name), target))
  }
  await page.goto('/threat-range?df=astra-militarum')
  const field = page.getByTestId('defender').getByRole('button', { name: /^Unit/ })
  await field.scrollIntoViewIfNeeded()
  await page.waitForTimeout(2500)
  // Waits for more than five matching texts inside the picker, not just for the picker itself, so
  // the time includes drawing its rows.
  const row = 'count(//*[@data-testid="picker"]//*[contains(text(), " model")]) > 5'
  note('the unit picker', await timeTap(page, row, field))
}

void benchmarkPageActions(
  THREAT_LISTS[0]!,
  (page) => page.getByRole('button', { name: /^Threat Range/ }),
  taps,
  {
    path: '/',
    texts: {
      'quorvel.rosters.v1:anon': JSON.stringify(THREAT_LISTS),
      'quorvel.prefs.threatRange': JSON.stringify({ favourites: [], last }),
    },
  },
)
