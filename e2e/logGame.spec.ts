/*
 * Logs a game by hand as part of a tournament and follows the result through the tournament page
 * and the statistics. On the way, the page is restarted twice: once with a half-filled form, which
 * must come back as a draft, and once after logging, when the stored game must still count. The
 * running record, such as "1-0-0 · VP 71:64", is what shows that the game was counted once and for
 * the right side.
 */
import { expect, test } from 'vitest'
import { entry, list } from '../src/w40k/lists/testing'
import { readStoredTexts } from './deviceTexts'
import { deviceStorageWithLists, restart, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

const boyz = entry('u1', { unitId: 'boyz', name: 'Boyz', points: 75 })
const roster = list([boyz], { id: 'r1', name: 'Green Tide', detachmentNames: ['War Horde'] })

test('a tournament is started, one of its games logged, and both are there after a restart', async () => {
  const { page, open, seed, shot, errors } = await product.device()
  await seed({
    ...deviceStorageWithLists([roster]),
    'quorvel.rosters.active.v1:anon': 'r1',
  })
  await open('/battle-stats')
  // Takes the last match, because a sheet can have a button with the same name as the page below
  // it.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  await press('Start a Tournament')
  await page.getByRole('textbox', { name: 'Tournament name' }).fill(' Spring GT ')
  await page.waitForTimeout(400)
  await shot('log-game/start')
  await press('Start')
  await page.getByText('0-0-0 · VP 0:0').waitFor()
  await shot('log-game/tournament')

  await press('Log Round 1')
  await page.getByText('Spring GT · Round 1 of 3').waitFor()
  await page.getByRole('textbox', { name: 'Opponent name' }).fill('Ana')
  await press('Select opponent faction')
  await page.getByRole('button', { name: 'Necrons' }).click()
  await page.getByRole('textbox', { name: 'Your score' }).fill('71')
  await page.getByRole('textbox', { name: 'Opponent', exact: true }).fill('64')
  // The browser unloads the page while the player looks something up.
  await restart(page)
  await page.getByText('You filled this in earlier, but didn’t finish.').waitFor()
  await shot('log-game/form')
  // Two quick taps log only one game.
  await page
    .getByRole('button', { name: 'Log Battle', exact: true })
    .last()
    .evaluate((button) => {
      ;(button as HTMLElement).click()
      ;(button as HTMLElement).click()
    })
  await page.getByText('1-0-0 · VP 71:64').waitFor()
  // Pages that were left can still be in the document, so only visible rows are counted.
  await expect.poll(() => page.getByTestId('battle-row').filter({ visible: true }).count()).toBe(1)
  await page.getByRole('button', { name: 'Play Round 2' }).waitFor()
  // Logging the game must also remove its draft, or the next form would open with the old entries.
  expect((await page.evaluate(readStoredTexts))['quorvel.prefs.drafts']).toBe('{}')

  await restart(page)
  await page.getByText('1-0-0 · VP 71:64').waitFor()
  await open('/battle-stats')
  await page.getByText('vs Necrons').waitFor()
  // One of three games is played, so the tournament now stands at round 2.
  await page.getByText('Round 2 of 3 · 1-0-0').waitFor()
  await page.waitForTimeout(400)
  await shot('log-game/stats')
  expect(errors).toEqual([])
})
