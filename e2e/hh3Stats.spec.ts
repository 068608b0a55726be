/*
 * Checks the statistics computed from stored battles, and the marking of destroyed units during a
 * running one. The first test seeds four games whose results are chosen so that averages and win
 * rate need rounding, then deletes one and expects the count to follow. The second starts a battle
 * through the setup page and moves between datasheets and the battle, which have to agree on a
 * unit's state.
 */
import { expect, test } from 'vitest'
import type { HH3BattleRecord } from '../src/hh3/battle/records'
import { testForce, withUnits } from '../src/hh3/testing/forces'
import { button, startServerAndBrowser } from './harness'
import { heresyDevice } from './heresyDevice'

const product = startServerAndBrowser()

const LOG = 'quorvel.hh3battles.v1'
/**
 * `mySide: 0` makes the first score the player's own. `more` is spread last so that it can
 * override any default, such as `completed`, and the id in the opponent's name lets a test pick
 * out one game's button.
 */
const game = (id: string, vp: [number, number], more: Partial<HH3BattleRecord> = {}): HH3BattleRecord => ({
  id,
  createdAt: '2026-05-01T10:00:00.000Z',
  date: '2026-05-01',
  pointsLimit: 3000,
  missionId: 'crossing',
  vp,
  mySide: 0,
  myForceName: 'Pack',
  theirForceName: `Forge ${id}`,
  completed: true,
  ...more,
})

test('the statistics count the games on this device, open each of them, and lead to logging new ones', async () => {
  // One draw, one win and two losses, with unfinished games counted as well. Own points are 24 / 4
  // = 6.0 and the opponents' 27 / 4 = 6.75, shown as 6.8. The win rate is (1 + 0.5) / 4 = 37.5%,
  // shown as 38%.
  const games = [
    game('a', [10, 10], { myLegion: 'space-wolves', firstTurn: 'me' }),
    game('b', [12, 3], { myLegion: 'space-wolves', theirLegion: 'mechanicum' }),
    game('c', [2, 9], { completed: false }),
    game('d', [0, 5], { completed: false, suddenDeath: true }),
  ]
  const { page, open, shot, errors } = await heresyDevice(product, [], { [LOG]: JSON.stringify(games) })
  await open('/hh3')
  await button(page, /^Statistics/).click()
  await page.getByText('4 games recorded, on this device only.').waitFor()
  await page.getByText('Average victory points 6.0 against 6.8. A draw counts as half a win.').waitFor()
  await page.getByText('38%').first().waitFor()
  await page.getByText('Going first', { exact: true }).waitFor()
  // None of the games states an allegiance, so that breakdown has to be left out.
  expect(await page.getByText('By Allegiance').count()).toBe(0)
  expect(await page.getByText(/Sudden Death$/).count()).toBe(1)
  await shot('hh3/stats')
  await button(page, /^Pack vs Forge b/).click()
  await page.getByText('12:3').waitFor()
  await button(page, 'Delete').click()
  await button(page, 'Delete').last().click()
  await page.getByText('3 games recorded, on this device only.').waitFor()
  await button(page, 'Log a Game Played Elsewhere').click()
  await page.getByText('Log Battle').first().waitFor()
  expect(errors).toEqual([])
})

test('a unit marked as destroyed on its datasheet moves to the end of the sheets, and can be restored', async () => {
  const wolves = withUnits(testForce({ id: 'a', name: 'Wolves' }), {
    'primary/Command#0': 'Wolf Captain',
    'primary/Troops#0': 'Grey Pack',
  })
  const machines = testForce({ id: 'b', name: 'Machines', legion: 'mechanicum' })
  const { page, open, shot, errors } = await heresyDevice(product, [wolves, machines])
  await open('/hh3/battle/setup')
  await button(page, /^Wolves/)
    .first()
    .click()
  // `nth` counts from zero, so this takes the second button whose name starts with Machines,
  // whereas Wolves was taken from the first match.
  await button(page, /^Machines/)
    .nth(1)
    .click()
  await page.getByRole('radio', { name: /^The Crossing/ }).click()
  await button(page, 'Begin The Battle').click()
  await page.getByRole('heading', { name: 'Wolves Acts' }).waitFor()

  await open('/hh3/datasheets')
  await button(page, /^Wolf Captain/).click()
  await button(page, 'MARK DESTROYED').click()
  await button(page, 'DESTROYED - TAP TO RESTORE').waitFor()
  await shot('hh3/sheet-destroyed')
  await button(page, 'Back').last().click()
  await button(page, /^Destroyed Units, 1 unit/).waitFor()
  await shot('hh3/sheets-destroyed')
  await button(page, /^Wolf Captain/).click()
  await button(page, 'DESTROYED - TAP TO RESTORE').click()
  await button(page, 'Back').last().click()
  // The whole group has to disappear with its last unit, not stay behind empty.
  await button(page, /^Destroyed Units/).waitFor({ state: 'detached' })
  await open('/hh3/battle/round')
  // Restoring on the datasheet also has to reach the battle, which reports it on its own page.
  await page.getByText('Wolf Captain returns to play.').waitFor()
  expect(errors).toEqual([])
})
