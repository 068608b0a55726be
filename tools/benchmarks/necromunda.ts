// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/necromunda.ts`: measures taps on a fighter's page, in a
// battle with a crew of 15 and on the statistics. The device has ten gangs with 100 battles each, and a processor that
// is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Locator } from 'playwright-core'
import { NECRO_SKILLS } from '@/necromunda/data/skills'
import { settleBattle } from '@/necromunda/lists/gang'
import { testBattle, testBattleOutcome, testFighter, testGang } from '@/necromunda/testing'
import { type BenchmarkRun, benchmarkPageActions, IS_VISIBLE_XPATH, timeTap } from './taps'

const skills = NECRO_SKILLS.map(({ id }) => id)
const weapon = { id: 'gun', name: 'Autogun', melee: false, short: '8"', long: '24"', ammo: '4+' }

/**
 * Creates a gang with a long history by settling 100 battles in turn, each on the gang that the
 * previous one returned. The skills of neighbouring fighters overlap by two: Fighter 0 takes
 * places 0 to 3, Fighter 1 takes 2 to 5.
 */
const gangOf = (id: string) => {
  let gang = testGang(id, {
    fighters: Array.from({ length: 15 }, (_, at) =>
      testFighter(`Fighter ${at}`, { skills: skills.slice(at * 2, at * 2 + 4), weapons: [weapon] }),
    ),
  })
  // Gives 1 XP a battle to the first eight fighters. Fighter 0 is among them, so the total
  // expected in `fighter` depends on the number of battles.
  const xp = Object.fromEntries(gang.fighters.slice(0, 8).map((fighter) => [fighter.id, 1]))
  for (let battle = 0; battle < 100; battle++) {
    // `Date.UTC` carries days over into the next month: battle 31 asks for 32 January and gets 1
    // February, so the dates keep rising by one day.
    const at = new Date(Date.UTC(2026, 0, 1 + battle)).toISOString()
    // The counter restarts with each battle, but the battle's number in the id keeps ids apart:
    // "Gang 0-3-0", then "Gang 0-4-0".
    let events = 0
    const newId = () => `${id}-${battle}-${events++}`
    // Replaces the id that `testBattle` sets, so that the battles of a gang differ.
    const played = { ...testBattle(gang), id: `${id}-${battle}` }
    gang = settleBattle(gang, played, testBattleOutcome({ credits: 5, xp }), newId, at)
  }
  return gang
}
const gangs = Array.from({ length: 10 }, (_, at) => gangOf(`Gang ${at}`))
const first = gangs[0]!
const texts = {
  'quorvel.rosters.v1:anon': '[]',
  'quorvel.necromunda.gangs.v1': JSON.stringify(gangs),
  'quorvel.necromunda.battle.v1': JSON.stringify(
    testBattle(first, { round: 5, turn: 'us', priority: 'us', theirCrew: 15 }),
  ),
}

/**
 * Scrolls and waits before `timeTap`, so that only the tap is measured, and waits again so that
 * its late effects don't reach the next one.
 */
const tapper =
  ({ page, note }: BenchmarkRun) =>
  async (what: string, done: string, target: Locator) => {
    await target.scrollIntoViewIfNeeded()
    await page.waitForTimeout(1500)
    note(what, await timeTap(page, done, target))
    await page.waitForTimeout(1000)
  }
/** XPath condition: the sheet of reminders covers the page. */
const SHEET = `count(//*[@role="dialog"][${IS_VISIBLE_XPATH}]) > 0`
const shows = (text: string) => `count(//*[text()="${text}"]) > 0`
const named = ({ page }: BenchmarkRun, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true })

async function fighter(run: BenchmarkRun) {
  const tap = tapper(run)
  // The expected values come from the stored gang plus one tap, so changing the test fighter or
  // the battles means changing them too.
  await tap('value', shows('55 credits'), named(run, 'Value up'))
  await tap('experience', shows('114 XP'), named(run, 'XP up'))
  await tap('a role', '//*[@aria-pressed="true" and .="Pet"]', named(run, 'Pet'))
}

async function battle(run: BenchmarkRun) {
  const tap = tapper(run)
  await tap('a wound', shows('0 / 1'), named(run, 'Fighter 3: Wounds down'))
  await tap('a condition', '//*[@aria-pressed="true" and .="Webbed"]', named(run, 'Webbed').first())
  // Comes last because the sheet it opens covers the page and would block further taps.
  await tap('an activation', SHEET, named(run, 'Activate: Fighter 2'))
}

async function statistics(run: BenchmarkRun) {
  const tap = tapper(run)
  // Ten gangs with 100 battles each make the 1000.
  await tap('the statistics', shows('1000 battles'), named(run, /^Statistics/))
}

async function main() {
  // The ids contain spaces, so they must be encoded: "Gang 0" becomes "Gang%200".
  const page = `/necromunda/fighter?gang=${encodeURIComponent(first.id)}&fighter=${encodeURIComponent('Fighter 0')}`
  await benchmarkPageActions(first, (shown) => shown.getByText('Experience', { exact: true }), fighter, {
    path: page,
    texts,
  })
  await benchmarkPageActions(first, (shown) => shown.getByText('On the Table'), battle, {
    path: '/necromunda/battle',
    texts,
  })
  await benchmarkPageActions(first, (shown) => shown.getByText('Open Gang'), statistics, {
    path: '/necromunda',
    texts,
  })
}

void main()
