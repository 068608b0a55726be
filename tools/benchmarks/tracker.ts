// `npx tsx tools/benchmarks/tracker.ts`: measures taps in both trackers, in the last round of a long battle between two
// lists of 30 units, on a processor that is 4 times slower. Run it on the built app (`node tools/workshop/buildWeb.mjs
// --test`).
import type { Locator } from 'playwright-core'
import { bigList, button, showsText, storedBattleTexts } from './battleDevice'
import { type BenchmarkRun, benchmarkPageActions, IS_VISIBLE_XPATH, timeTap } from './taps'

const LEDGER_ROWS = 1000
/**
 * Only the first 20 rows carry a point and the sides alternate, so each side gets 10; one tap on +
 * then gives the 11 that `automatic` waits for. The rows spread evenly over five rounds: row 0
 * falls in round 1, row 200 in round 2 and row 999 in round 5.
 */
const longBattle = {
  primaryMission: 'Immovable Object',
  opponentPrimaryMission: 'Unstoppable Force',
  round: 5,
  phase: 'movement',
  secondaryMode: 'fixed',
  cpLog: Array.from({ length: LEDGER_ROWS }, (_, at) => ({
    id: `row${at}`,
    at: bigList.createdAt,
    undone: false,
    side: at % 2 ? 'me' : 'opponent',
    delta: at < 20 ? 1 : 0,
    reason: 'Adjusted',
    kind: 'manual',
    round: 1 + Math.floor((at * 5) / LEDGER_ROWS),
  })),
}

/** XPath conditions that tell when a tap has taken effect. */
const isOpen = (testId: string) => `count(//*[@data-testid="${testId}"]) > 0`
/**
 * Goes from the "up" button to its parent and looks for the exact number inside it, so the same
 * number elsewhere on the page doesn't count.
 */
const counts = (label: string, value: number) =>
  `count(//*[@aria-label="${label} up"]/../*[text()="${value}"]) > 0`
/**
 * Tests visibility, not mere presence, because a datasheet that was rendered ahead is in the page
 * before anyone sees it.
 */
const DATASHEET = `count(//*[text()="Profile"][${IS_VISIBLE_XPATH}]) > 0 and count(//*[@data-testid="army-sheet"][${IS_VISIBLE_XPATH}]) = 0`
const SHOOTING = 'count(//*[starts-with(@aria-label, "Go to the Shooting")][@aria-pressed="true"]) > 0'
const UNFOLDED = 'count(//*[@data-testid="trigger-row"]//*[@aria-expanded="true"]) > 0'

/** Taps a button, and notes how long the page takes to react. */
const tapper =
  ({ page, note }: BenchmarkRun) =>
  async (what: string, done: string, target: Locator | string) => {
    const tapped = typeof target === 'string' ? button(page, target) : target
    // The pauses on both sides of the measured tap let earlier work finish, so that one tap's
    // leftovers don't slow down the next.
    await tapped.scrollIntoViewIfNeeded()
    await page.waitForTimeout(1500)
    note(what, await timeTap(page, done, tapped))
    await page.waitForTimeout(2000)
  }

function measure(title: string, fields: object, first: string, act: (run: BenchmarkRun) => Promise<void>) {
  console.log(title)
  // `fields` is spread last, so it overrides the values of the shared battle.
  const texts = storedBattleTexts({ ...longBattle, ...fields })
  return benchmarkPageActions(bigList, (page) => button(page, first), act, { path: '/battle/track', texts })
}

/**
 * The order matters, since each step starts from the state that the one before it left: − takes
 * back what + added, and the same row is opened and then closed.
 */
async function automatic(run: BenchmarkRun) {
  const { page } = run
  const tap = tapper(run)
  await tap('"Next Phase"', SHOOTING, 'Next Phase')
  const reminders = page.getByTestId('reminders')
  // `isVisible` answers at once without waiting; the pause at the end of the previous tap gives
  // the reminders time to appear.
  if (await reminders.isVisible()) await reminders.getByRole('button', { name: 'LATER' }).click()
  await tap('+ on command points', counts('Anna, CP', 11), 'Anna, CP up')
  await tap('− on command points', `not(${counts('Anna, CP', 11)})`, 'Anna, CP down')
  await tap('"SPEND"', showsText('USED'), 'SPEND')
  const row = page.getByTestId('trigger-row').first().getByRole('button').first()
  await tap('a row opens', UNFOLDED, row)
  await tap('a row closes', `not(${UNFOLDED})`, row)
  await tap('a destroyed unit', showsText('DESTROYED'), page.getByTestId('destroyed-row').first())
  await tap('a score', isOpen('side-sheet'), 'Immovable Object: score this round')
  await button(page, 'CANCEL').click()
  await tap('another round', showsText('Round Complete'), 'View round 4')
  await tap('the round again', `not(${showsText('Round Complete')})`, 'View round 5')
  // The pattern also fits buttons such as the one for + on command points, so the last match is
  // taken.
  await tap('the army', isOpen('army-sheet'), page.getByRole('button', { name: /^Anna/ }).last())
  // Don't open the topmost unit: its datasheet has already been rendered ahead.
  await tap('a datasheet', DATASHEET, page.getByTestId('army-sheet').getByText('Intercessor').first())
}

async function manual(run: BenchmarkRun) {
  const { page } = run
  const tap = tapper(run)
  await tap('+ on command points', counts('Anna, CP Gained', 1), 'Anna, CP Gained up')
  await tap('a score', isOpen('points-sheet'), 'Immovable Object: score this round')
  await tap('+ on a score', counts('VP', 1), 'VP up')
  await button(page, 'Done').click()
  await tap('"End Turn"', showsText('Ben’s Turn'), 'End Turn')
  await tap('the whole log', isOpen('whole-log'), 'Show the whole event log')
  await button(page, 'CLOSE').click()
  await tap('another round', showsText('Round Complete'), 'View round 4')
}

// The second battle starts only after the first has finished, so the two never compete for the
// processor. If the first fails, the second doesn't run.
void measure('Automatic', {}, 'Next Phase', automatic).then(() =>
  measure('Manual', { tracking: 'manual' }, 'End Turn', manual),
)
