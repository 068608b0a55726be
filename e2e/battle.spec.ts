/*
 * Plays one battle through the user interface and then checks the single record it leaves in the
 * stored log. The steps share one device and build on one another: `setUp` leads from the HQ to
 * round 1, the test scores, spends and ends turns, and the scores checked last follow from those
 * clicks. `look` takes pictures at the stops on the way. Skipping or reordering a step therefore
 * changes what the later waits and the final comparison find.
 */
import { expect, test } from 'vitest'
import { entry, list } from '../src/w40k/lists/testing'
import { press } from './accounts'
import { readStoredTexts } from './deviceTexts'
import { button, type Device, deviceStorageWithLists, PHONE, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser()

/**
 * The id `green` has to match the active roster seeded in the test, which is how the HQ knows
 * which list to play.
 */
const LIST = list(
  [
    entry('boss', { unitId: 'warboss', name: 'Warboss', points: 75, warlord: true }),
    entry('boyz', { unitId: 'boyz', name: 'Boyz', points: 80 }),
  ],
  { id: 'green', name: 'Da Green Wave', detachmentNames: ['War Horde'], disposition: 'Take and Hold' },
)

/** Takes a screenshot in light mode and one in dark mode. */
async function look({ page, shot }: Device, name: string) {
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme })
    await page.waitForTimeout(300)
    await shot(`battle-road/${name}-${colorScheme}`)
  }
}

/** Sets up a battle, from the HQ (40k's home page) to the first turn. The opponent's army is entered by hand. */
async function setUp(device: Device) {
  const { page } = device
  const next = () => button(page, /^Next · /).click()
  const pick = async (field: string, choice: RegExp) => {
    await button(page, field).click()
    // Some patterns match several choices, and Playwright refuses to click when a locator finds
    // more than one element, hence `first()`.
    await page.getByTestId('picker').getByRole('button', { name: choice }).first().click()
  }
  await button(page, /Start Battle/).click()
  await next()
  await page.getByPlaceholder('Enter name').fill('Bo')
  await pick('Select opponent faction', /^Necrons/)
  await pick('Select detachment(s)', /Awakened Dynasty/)
  // The detachment picker is closed by hand here; after the other two picks the test goes straight
  // on.
  await page.keyboard.press('Escape')
  await pick('Select disposition', /Priority Assets/)
  await look(device, 'armies')
  for (let step = 0; step < 3; step++) await next()
  await page.getByRole('radio', { name: 'Opponent' }).click()
  await next()
  await next()
  await page.getByRole('radio', { name: 'You' }).click()
  await look(device, 'begin')
  await page.getByTestId('begin-battle').click()
  await page.waitForURL('**/battle/round/1')
}

// Pauses alone take 6 seconds: ten calls of `look`, with two colour schemes of 300 ms each.
test('a whole battle can be played, from the HQ to the battle log', { timeout: 180_000 }, async () => {
  const device = await product.device()
  const { page, open, seed, errors } = device
  await seed({
    ...deviceStorageWithLists([LIST]),
    'quorvel.prefs.mode': 'auto',
    'quorvel.prefs.battleTracking': 'manual',
    'quorvel.activeRoster.v1:anon': 'green',
  })
  await open()
  await page.getByText('Edit List').waitFor()
  await look(device, 'hq')
  await setUp(device)

  const me = page.getByTestId('side-me')
  await me
    .getByRole('button', { name: /: score this round$/ })
    .first()
    .click()
  await page.getByRole('checkbox').first().click()
  await look(device, 'score')
  await press(page, 'Done')
  await me.getByText('4 VP this round').waitFor()
  await look(device, 'round')

  // Look up a Stratagem, then gain a CP and spend it.
  await button(page, /^Stratagems/).click()
  await page.getByText('Fungus-fuel Injection').scrollIntoViewIfNeeded()
  await look(device, 'stratagems')
  await me.getByRole('button', { name: 'CP Gained up' }).click()
  await me.getByRole('button', { name: 'CP Spent up' }).click()

  // A unit marked as destroyed on its datasheet is listed as such on the army sheet.
  const army = page.getByTestId('army-sheet')
  await button(page, /Da Green Wave/).click()
  await army.getByRole('button', { name: /Boyz/ }).click()
  await press(page, 'MARK DESTROYED')
  await look(device, 'destroyed')
  await page.evaluate(() => history.back())
  await army.getByText('Destroyed Units').waitFor()
  await look(device, 'army')
  await page.keyboard.press('Escape')
  // The sheet has to be gone before the turn buttons beneath it are pressed.
  await army.waitFor({ state: 'detached' })

  // A round consists of two turns, one for each player, so two presses lead from round 1 to round
  // 2.
  for (let turn = 0; turn < 2; turn++) await press(page, 'End Turn')
  await page.getByText('Round 2', { exact: true }).waitFor()
  await page.setViewportSize(TABLET)
  await look(device, 'tablet')
  await page.setViewportSize(PHONE)

  // With the two turns above, nine have now ended. The tenth, the last of round 5, is closed by
  // End Battle instead.
  for (let turn = 0; turn < 7; turn++) await press(page, 'End Turn')
  await press(page, 'End Battle')
  await look(device, 'end')
  await press(page, 'End at the Current Scores')
  // The pattern wants a last path segment of at least eight characters, so `/battle/round/5` does
  // not match.
  await page.waitForURL(/\/battle\/[\w-]{8,}$/)

  await open()
  await button(page, /Start Battle/).waitFor()
  const texts = await page.evaluate(readStoredTexts)
  // `toMatchObject` ignores further fields but compares the length of the array, so a second
  // record would fail here. Of the 14 points, 4 come from the box ticked in round 1.
  expect(JSON.parse(texts['quorvel.battles.v1:anon'] ?? '[]')).toMatchObject([
    {
      rosterName: 'Da Green Wave',
      opponentName: 'Bo',
      myScore: 14,
      opponentScore: 10,
      result: 'win',
      roundsPlayed: 5,
    },
  ])
  expect(errors).toEqual([])
})
