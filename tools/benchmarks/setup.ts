// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/setup.ts`: measures the way through the battle setup, with
// 20 lists of 30 units, on a processor that is 4 times slower. Run it on the built app (`node
// tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { bigList, button } from './battleDevice'
import { type BenchmarkRun, benchmarkPageActions, IS_VISIBLE_XPATH, timeTap } from './taps'

const lists = Array.from({ length: 20 }, (_, n) => ({
  ...bigList,
  id: `list-${n}`,
  name: `Army ${n}`,
  disposition: n % 2 ? 'Take and Hold' : 'Disruption',
}))

const seen = (text: string) => `count(//*[text()="${text}"][${IS_VISIBLE_XPATH}]) > 0`
const radio = (page: Page, name: string) => page.getByRole('radio', { name, exact: true })
const checked = (name: string) =>
  `count(//*[@role="radio" and @aria-checked="true"][.//*[text()="${name}"]]) > 0`
const SHEET = `count(//*[@role="dialog"][${IS_VISIBLE_XPATH}]) > 0`
/** XPath condition: the picker has begun to close. */
const LEAVING = `not(//*[@data-testid="picker"][contains(@style, "translateY(0px)")])`

async function way({ page, note }: BenchmarkRun) {
  const tap = async (what: string, target: ReturnType<typeof button>, done: string) => {
    await target.scrollIntoViewIfNeeded()
    await page.waitForTimeout(1200)
    note(what, await timeTap(page, done, target))
  }
  const choose = (name: string) => tap(`choose "${name}"`, radio(page, name).first(), checked(name))
  let step = 1
  const stands = () => seen(`BATTLE SETUP · STEP ${step} OF 7`)
  /**
   * Opens the next step of the battle setup twice, to measure how long its title takes to appear, and how long its
   * sections take.
   */
  async function next(to: string, sign: string) {
    step++
    await tap(`to "${to}"`, button(page, `Next · ${to}`), stands())
    await page.getByRole('button', { name: /^Back to/ }).click()
    await tap(`to "${to}", its sections`, button(page, `Next · ${to}`), seen(sign))
  }
  const picked = (name: RegExp) => page.getByTestId('picker').getByRole('button', { name })

  await choose('Doubles 2v2')
  await choose('1v1')
  await next('Armies', 'Display Name')
  await tap('open my lists', page.getByRole('button', { name: /change army/ }), SHEET)
  await tap('my list', picked(/^Army 3 /), LEAVING)
  await tap('open their lists', button(page, 'Choose From My Lists'), SHEET)
  await tap('their list', picked(/^Army 4 /), LEAVING)
  await next('Mission', 'Primary Mission')
  await next('Battlefield', 'Terrain Layout')
  await choose('Layout B')
  await next('Defender', 'Who Is Defender?')
  await choose('Opponent')
  await next('Secondaries', 'Tactical')
  await choose('Fixed')
  await next('Deploy', 'First Turn')
  await choose('You')
}

void benchmarkPageActions(lists[0]!, (page) => button(page, 'Next · Armies'), way, {
  path: '/battle/start',
  texts: {
    'quorvel.rosters.v1:anon': JSON.stringify(lists),
    'quorvel.activeRoster.v1:anon': 'list-0',
  },
})
