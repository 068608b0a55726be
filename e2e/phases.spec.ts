/*
 * Plays battles in the tracker and checks its phases, headings, sections and clock at several
 * screen sizes. Each test seeds a device with a list and a running battle before opening the
 * tracker, then works through visible buttons and texts. The battle test also restarts the page
 * and reads the stored session, to show that what was tapped has been saved. The seeded battle is
 * a shared constant, which tests vary by spreading it into a new object.
 */
import { expect, test } from 'vitest'
import type { BattleSession } from '../src/w40k/battle/records'
import { entry, list } from '../src/w40k/lists/testing'
import { readStoredTexts } from './deviceTexts'
import { greenTideBattle } from './greenTide'
import {
  type Device,
  deviceStorageWithLists,
  expectAnnouncement,
  RUNNING_BATTLE_KEY,
  restart,
  startServerAndBrowser,
  TABLET,
} from './harness'
import { dismissSheets } from './popups'

const product = startServerAndBrowser()

const LIST = list(
  [
    entry('u1', { unitId: 'warboss', name: 'Warboss', points: 85, warlord: true }),
    entry('u2', { unitId: 'boyz', name: 'Boyz', points: 75 }),
  ],
  { id: 'mine', name: 'Green Tide', factionId: 'orks', detachmentNames: ['War Horde'] },
)

/**
 * Both sides start with 3 CP, and the log holds a matching entry of 3 for each, so totals and log
 * agree from the beginning.
 */
const RUNNING = greenTideBattle({
  me: { primary: 0, secondary: 0, cp: 3 },
  opponent: { primary: 0, secondary: 0, cp: 3 },
  cpLog: (['me', 'opponent'] as const).map((side) => ({
    id: side,
    at: '2026-03-01T10:00:00.000Z',
    undone: false,
    side,
    delta: 3,
    reason: 'Start',
    kind: 'manual',
    round: 1,
  })),
})

/**
 * Seeding has to precede opening, since the tracker needs a stored battle to show. Waiting for the
 * turn text makes sure that the page is drawn before sheets are dismissed.
 */
async function tracker(size?: { width: number; height: number }) {
  const device = await product.device(size)
  await device.seed(deviceStorageWithLists([LIST], RUNNING))
  await device.open('/battle/track')
  await device.page.getByText('Your Turn').first().waitFor()
  await dismissSheets(device.page)
  return device
}

/**
 * Takes the first match where several buttons share a name. With a regular expression Playwright
 * ignores the exact option.
 */
const press = ({ page }: Device, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).first().click()

test('a battle can be played through its phases, with stratagems and destroyed units, up to its report', async () => {
  const device = await tracker()
  const { page, shot, errors } = device
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  await page.waitForTimeout(500)
  await shot('phases/command')
  // A double tap skips no phase.
  await expectAnnouncement(page, () => button('Next Phase').dblclick(), 'Movement Phase, Your Turn, Round 1')
  await dismissSheets(page)
  // The double tap above ended in the Movement Phase, so this single press must lead to Shooting.
  await press(device, 'Next Phase')
  await dismissSheets(page)
  await page.getByText('ANA · Shooting Phase').waitFor()

  // Ana pays for a stratagem, which can't be used twice in the phase, and then undoes that.
  const explosives = page.getByTestId('trigger-row').filter({ hasText: 'Explosives' })
  await explosives.getByRole('button', { name: 'SPEND' }).click()
  await explosives.getByText('USED').waitFor()
  await shot('phases/shooting')
  // The undo must return the points and also make the stratagem available again. With a price of
  // 1, the CP go 3, 2, 3, 2, which fits the stored 2 checked below; without the refund they would
  // end at 1.
  await button('Undo the last action').click()
  await explosives.getByRole('button', { name: 'SPEND' }).click()

  // Go back to an earlier phase, and forward again.
  await button('Go to the Movement Phase').click()
  await page.getByText('ANA · Movement Phase').waitFor()
  await dismissSheets(page)
  // Moving between phases must not change the points either, since the stored totals are compared
  // after this detour.
  await button('Go to the Shooting Phase').click()
  await dismissSheets(page)

  // Mark two units as destroyed. The second tap of a double tap must not hit the row that moves up.
  await page.getByRole('heading', { name: 'Destroyed Units' }).getByRole('button').scrollIntoViewIfNeeded()
  const destroyed = page.getByText('DESTROYED', { exact: true })
  await button('YOU, Boyz, IN PLAY').dblclick()
  // Waiting on a locator with several matches fails, so a second unit already marked by the double
  // tap would be noticed here.
  await destroyed.waitFor()
  await page.getByTestId('destroyed-row').filter({ hasText: 'Necron Warriors' }).click()
  // Counting starts at zero: this waits for the second mark, the one on the opponent's unit.
  await destroyed.nth(1).waitFor()
  await shot('phases/destroyed')
  // From here on the page has only what was saved, so the phase and the destroyed units must come
  // back from storage.
  await restart(page)
  await dismissSheets(page)
  await page.getByText('ANA · Shooting Phase').waitFor()
  // A missing battle becomes an empty object, so the comparison below fails with a readable
  // difference instead of a parsing error.
  const stored = JSON.parse(
    (await page.evaluate(readStoredTexts))[RUNNING_BATTLE_KEY] ?? '{}',
  ) as BattleSession
  expect(stored).toMatchObject({ phase: 'shooting', me: { cp: 2 }, opponent: { cp: 3 } })
  expect([stored.deadCpUnits?.me?.length, stored.deadCpUnits?.opponent?.length]).toEqual([1, 1])

  // The battle ends early, and its report takes the tracker's place.
  await button('End Battle').click()
  await button('End at the Current Scores').click()
  await page.getByText('END BATTLE EARLY?').waitFor()
  // Searched inside the dialog only, because the button that began this carries the same words.
  await page.getByTestId('confirm').getByText('End Battle', { exact: true }).click()
  await page.getByText('Battle Summary').waitFor()
  await page.goBack()
  await page.waitForTimeout(600)
  expect(new URL(page.url()).pathname).not.toMatch(/round/)
  expect(errors).toEqual([])
})

test('in headings a long name is shortened, not the words beside it', async () => {
  const { page, seed, open, shot } = await product.device({ width: 360, height: 780 })
  const opponentName = 'Green Is Best Waaagh (copy)'
  await seed(deviceStorageWithLists([LIST], { ...RUNNING, opponentName, activeTurn: 'opponent' }))
  await open('/battle/track')
  await dismissSheets(page)
  await page.getByRole('heading', { name: `${opponentName}’s Turn` }).waitFor()
  for (const words of ['’s Turn', '· Command Phase']) {
    // Measured in the page: first the space between the end of the words and the end of their
    // line, negative if they stick out, then the width of text that is cut off.
    const [right, cut] = await page.getByText(words, { exact: true }).evaluate((text) => {
      const line = text.parentElement as HTMLElement
      return [
        line.getBoundingClientRect().right - text.getBoundingClientRect().right,
        text.scrollWidth - text.clientWidth,
      ]
    })
    // One pixel of tolerance absorbs rounding. Words ending 0.4 pixels past the line give -0.4 and
    // pass; 6 pixels past give -6 and fail. Nothing may be cut off.
    expect([right! >= -1, cut]).toEqual([true, 0])
  }
  await shot('phases/long-name')
})

test('a section can be hidden for the opponent’s turn only, and hidden rows stay so after a restart', async () => {
  const device = await tracker(TABLET)
  const { page, shot } = device
  await page.waitForTimeout(500)
  await shot('phases/tablet')
  await press(device, 'Show or Hide Sections')
  // Separate orders are switched on first; the tab then selects the opponent's turn, so that the
  // switches after it concern that turn alone.
  await page.getByRole('switch', { name: 'Each Turn Its Own Order' }).click()
  await page.getByRole('tab', { name: 'THEIR TURN' }).click()
  await page.getByRole('switch', { name: 'Hide Scores' }).click()
  await page.getByRole('switch', { name: 'Priorities' }).click()
  await page.waitForTimeout(300)
  await shot('phases/arrange')
  await press(device, 'Done')
  await page.waitForTimeout(600)
  const boards = page.getByText('Primary', { exact: true })
  // It is still the player's own turn, so the scores hidden for the opponent's turn must remain
  // here.
  expect(await boards.count()).toBeGreaterThan(0)

  await page.getByText('Insane Bravery', { exact: true }).first().click()
  await page.getByRole('button', { name: 'Hide Insane Bravery' }).click()
  await restart(page)
  await dismissSheets(page)
  // The count appears after the restart, which shows that the hidden row was stored. Opening it
  // offers the way to bring the row back.
  await press(device, '1 HIDDEN')
  await page.getByRole('button', { name: 'Show Insane Bravery' }).click()
  await page.getByText('Insane Bravery', { exact: true }).first().waitFor()
})

test('the clock stays beside the name of the player whose move it is, even if that takes two lines', async () => {
  const { page, seed, open } = await product.device({ width: 360, height: 640 })
  const theirs = {
    ...RUNNING,
    roomCode: 'ABCD',
    activeTurn: 'opponent',
    opponentName: 'Maximilian der Große',
  }
  await seed(deviceStorageWithLists([LIST], theirs))
  await open('/battle/track')
  // Middles are compared because the two buttons may differ in height. A name at y 100 with height
  // 48 and a clock at y 104 with height 40 both have their middle at 124.
  const middleOf = async (name: string) => {
    const { y, height } = (await page.getByRole('button', { name, exact: true }).boundingBox())!
    return y + height / 2
  }
  // With zero decimal places, the middles may differ by less than half a pixel.
  expect(await middleOf('Show the game clock')).toBeCloseTo(await middleOf('Maximilian der Große’s Move'), 0)
})
