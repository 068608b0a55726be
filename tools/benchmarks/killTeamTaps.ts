// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/killTeamTaps.ts`: measures taps in the editor of a roster of
// 13 operatives and in its battle, beside 40 rosters with 30 games each, on a processor that is 4 times slower. Run it
// on the built app (`node tools/workshop/buildWeb.mjs --test`).
import type { Locator } from 'playwright-core'
import { startBattle } from '@/killteam/battle/startBattle'
import { ktTeamRules } from '@/killteam/data/rules'
import { ktTeam } from '@/killteam/data/teams'
import { GAMES_MAX } from '@/killteam/lists/records'
import { addOperative, newRoster } from '@/killteam/lists/roster'
import { testGame } from '@/killteam/testing'
import { type BenchmarkRun, benchmarkPageActions, IS_VISIBLE_XPATH, timeTap } from './taps'

const team = ktTeam('blooded')!
/** All operatives except the Ogryn and the Enforcer, which take up two places each in a team. */
const operatives = team.operatives.filter(({ cats }) => !cats.includes('Four of'))
const trooper = operatives.find(({ id }) => id === 'traitor-trooper')!
const TIME = '2026-05-01T10:00:00.000Z'
const split = { us: [3, 3, 2, 1], them: [2, 2, 2, 1] } as const
/**
 * Each game gets its own clone of `split`, so no two share the arrays. The cast is needed because
 * `as const` makes them readonly.
 */
const games = Array.from({ length: GAMES_MAX }, (_, at) =>
  testGame(`game-${at}`, { critOp: 'Secure', killzone: 'Volkus', split: structuredClone(split) as never }),
)
const SIZE = 13
/**
 * The roster takes each of the `operatives` once and fills the remaining places with troopers. One
 * trooper is already among the `operatives`, hence the 1: with 10 of them, 3 places are filled up
 * and the roster has 4 troopers. This holds while there are no more than 13.
 */
const troopers = SIZE - operatives.length + 1
/**
 * Past the end of `operatives` the index gives undefined, and the trooper steps in. The ids carry
 * the roster's id, so they differ across rosters. The rosters share one `games` array in memory,
 * but the stored text contains it once per roster.
 */
const rosterOf = (id: string) => {
  let roster = newRoster(id, team, `Roster ${id}`, TIME)
  for (let size = 0; size < SIZE; size++)
    roster = addOperative(roster, operatives[size] ?? trooper, `${id}-${size}`)
  return { ...roster, games }
}
const rosters = Array.from({ length: 40 }, (_, at) => rosterOf(`r${at}`))
/**
 * The fields after the spread override those of a new battle and put it in the middle of a
 * firefight on our turn, which the taps in `tracker` start from.
 */
const battle = {
  ...startBattle(rosters[0]!, team, {
    id: 'battle',
    startedAt: TIME,
    opponent: 'Ann',
    enemyStart: 10,
    rules: ktTeamRules(team.id),
  }),
  tp: 4,
  step: 'firefight',
  phase: 'firefight',
  initiative: 'us',
  turn: 'us',
}
const texts = {
  'quorvel.rosters.v1:anon': '[]',
  'quorvel.killteam.rosters.v1': JSON.stringify(rosters),
  'quorvel.prefs.trackerFolds': JSON.stringify({ ktPloys: true }),
}
/** A battle just before its last turning point, with all reminders seen and all operatives expended. */
const passing = {
  ...battle,
  tp: 3,
  step: 'initiative',
  phase: 'strategy',
  ops: battle.ops.map((op) => ({ ...op, expended: true })),
  enemyDown: 10,
  seen: ['gambits', 'firefight-start', 'firefight-end'].map((moment) => `3|${moment}`),
}

/**
 * Binds a run to a function that measures one tap. Scrolling and a pause come before the clock
 * starts, so that neither they nor leftover work count. The pause afterwards lets the effects
 * settle before the next tap.
 */
const tapper =
  ({ page, note }: BenchmarkRun) =>
  async (what: string, done: string, target: Locator) => {
    await target.scrollIntoViewIfNeeded()
    await page.waitForTimeout(1500)
    note(what, await timeTap(page, done, target))
    await page.waitForTimeout(1000)
  }
/**
 * Matches a text node as a whole, so "USED" doesn't match "UNUSED". The text must not contain
 * double quotes, which would end the XPath string early.
 */
const shows = (text: string) => `count(//*[text()="${text}"]) > 0`

async function editor(run: BenchmarkRun) {
  const { page } = run
  const tap = tapper(run)
  // `exact` applies to names given as strings. Playwright ignores it for regular expressions, so
  // those need their own anchors.
  const named = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  await tap('equipment on', 'count(//*[@aria-pressed="true"]) > 0', named('Mines'))
  await tap('an operative opens', shows('Carries'), named(/^Traitor Gunner/).first())
  await tap(
    'a loadout',
    '//*[@role="radio" and @aria-checked="true"]',
    page.getByRole('radio', { checked: false }).first(),
  )
  // The opened operative has to be closed before the button behind it can be tapped. The last
  // match is taken because more than one Close button may be present.
  await named('Close').last().click()
  // Asks for more than one match, since the roster itself may already show the name once.
  await tap('the datacards', 'count(//*[text()="Traitor Butcher"]) > 1', named('Add Operative').first())
  // The count must be one higher than `rosterOf` made it. With 4 troopers, "5" or a text beginning
  // with "5/" ends the measurement, while "50" doesn't.
  await tap(
    'one more',
    `//*[@role="dialog"]//*[text()="${troopers + 1}" or starts-with(text(), "${troopers + 1}/")]`,
    page.getByRole('dialog').getByRole('button', { name: /Trooper/ }),
  )
}

async function tracker(run: BenchmarkRun) {
  const { page } = run
  const tap = tapper(run)
  const named = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  await tap('a wound', shows('WOUNDED'), named(/: Wounds down$/).first())
  await tap('a command point', '//*[text()="3CP left"]', named('You: CP up'))
  await tap('a ploy', shows('USED'), named(/^Use: /).first())
  // The expected text depends on the battle's `enemyStart` of 10 and on no enemy having fallen
  // before.
  await tap('an enemy falls', shows('Kill grade 0. 1 more for the next.'), named('Incapacitated up'))
  await tap(
    'an order',
    'count(//*[@role="radio" and @aria-checked="true" and .="ENGAGE"]) > 0',
    page.getByRole('radio', { name: 'ENGAGE' }).first(),
  )
  await tap('a datacard', shows('APL Change'), named(/^Traitor Gunner/).first())
  await named('Close').last().click()
  await tap(
    'an activation',
    `count(//*[@role="dialog"][${IS_VISIBLE_XPATH}]) > 0`,
    named(/^Activate: /).first(),
  )
  // Closes the dialog that the activation opened, so that the button for ending it can be reached.
  await page.keyboard.press('Escape')
  // These two taps must follow the activation in this order: ending ours passes the turn to the
  // opponent, and their activation passes it back.
  await tap('the end of an activation', shows('Their Turn to Activate'), named('End Activation'))
  await tap('their activation', shows('Your Turn to Activate'), named('They Activated'))
}

/**
 * Taps through a battle, from the gambits to the next turning point. All reminders are marked as seen, since their
 * sheet would cover the page.
 */
async function steps(run: BenchmarkRun) {
  const { page } = run
  const tap = tapper(run)
  const named = (name: string) => page.getByRole('button', { name, exact: true })
  // Each tap ends on the screen with the button for the next one, so the order is fixed. `passing`
  // starts in turning point 3, which is why the last tap waits for 4.
  await tap('to the gambits', shows('Gambits'), named('Next · Gambits'))
  await tap('to the firefight', shows('Firefight Phase'), named('Start Firefight'))
  await tap('to the scores', shows('End of the Turning Point'), named('End Firefight Phase'))
  await tap('to the next turning point', shows('Turning Point 4'), named('Next Turning Point'))
}

const first = rosters[0]!
/**
 * Adds the given battle to the common stored texts, so each run starts from its own state and not
 * from where another one ended.
 */
const inBattle = (act: (run: BenchmarkRun) => Promise<void>, now: object) =>
  benchmarkPageActions(first, (page) => page.getByText('Victory Points'), act, {
    path: '/killteam/battle',
    texts: { ...texts, 'quorvel.killteam.battle.v1': JSON.stringify(now) },
  })

async function main() {
  await benchmarkPageActions(first, (page) => page.getByText('Composition'), editor, {
    path: `/killteam/roster/${first.id}`,
    texts,
  })
  // The runs wait for one another, since running side by side they would share the processor and
  // distort the times.
  await inBattle(tracker, battle)
  await inBattle(steps, passing)
}

void main()
