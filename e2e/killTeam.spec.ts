/*
 * Checks the reference part of Kill Team: the search for teams, the datacards, the rules page, and
 * the pages of ids that don't exist. Each test starts on a new device with the first start already
 * done, and follows links or opens a path directly. Most waits are for texts of the game data, so
 * a change to that data can require a change here.
 */
import { expect, test } from 'vitest'
import { button, FIRST_START_DONE, PHONE, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser()

test('from the HQ a player opens Kill Team, finds a team by an operative, and reads its datacard', async () => {
  const { page, seed, open, shot, errors } = await product.device()
  await seed(FIRST_START_DONE)
  await open()
  await button(page, 'Switch to Kill Team').click()
  await page.waitForURL(/\/killteam$/)
  await page.getByRole('tab', { name: 'Rosters' }).click()
  const field = page.getByRole('textbox', { name: 'Search' })
  // The spaces and capitals are deliberate: the search has to ignore both.
  await field.fill('  SAPPER ')
  await page.getByText(/^Showing 3 of \d+$/).waitFor()
  // Reading the texts doesn't wait for the results, so the line with the number of matches is
  // awaited first.
  expect(await page.getByRole('button', { name: /datacard/ }).allTextContents()).toEqual([
    expect.stringContaining('Death Korps'),
    expect.stringContaining('Inquisitorial Agents'),
    expect.stringContaining('Brood Brothers'),
  ])
  await shot('killteam/search')
  await field.fill(' Xyz ')
  // The message shows the search without its spaces but with its capital letter.
  await page.getByText('No kill team or operative matches “Xyz”.').waitFor()
  await field.fill('angels')
  await page.getByRole('button', { name: /^Angels of Death/ }).click()
  await page.getByText('Operatives', { exact: true }).first().waitFor()
  await shot('killteam/team')
  await page.getByRole('button', { name: /^Space Marine Captain/ }).click()
  await page.getByText('Plasma pistol (supercharge)').waitFor()
  // The card explains each weapon rule once, even if several weapons have it.
  await page.getByText('Range 8"', { exact: true }).last().waitFor()
  await shot('killteam/operative')
  await button(page, 'Back').last().click()
  await page.getByText('Composition').waitFor()
  expect(errors).toEqual([])
})

test('the page of an unknown operative or team says so, and Back leads to the Kill Team HQ', async () => {
  const { page, seed, open, errors } = await product.device()
  await seed(FIRST_START_DONE)
  // “constructor” is a name that plain JavaScript objects inherit. A lookup by id in such an
  // object would find a function instead of nothing, and the page would treat it as an entry.
  await open('/killteam/operative?team=kommandos&op=constructor')
  await page.getByText('This operative is not in Quorvel’s list.').waitFor()
  await open('/killteam/team/constructor')
  await page.getByText('This kill team is not in Quorvel’s list.').waitFor()
  // The HQ hasn't been visited in this test, so Back needs a destination of its own.
  await button(page, 'Back').click()
  await page.waitForURL(/\/killteam$/)
  expect(errors).toEqual([])
})

test.each([
  ['phone', PHONE, 'dark'],
  ['tablet', TABLET, 'light'],
])(
  'with the largest text, the rules page isn’t wider than the screen, even with its sections expanded: %s',
  async (size, viewport, mode) => {
    const { page, seed, open, shot, errors } = await product.device(viewport)
    await seed({ ...FIRST_START_DONE, 'quorvel.prefs.mode': mode, 'quorvel.prefs.textScale': 'largest' })
    await open('/killteam/rules')
    await page.getByText('A battle is 4 turning points. Each player starts with 2CP.').waitFor()
    // The sections start closed. So the same text appearing later proves that the clicks expanded
    // them.
    expect(await page.getByText('Kill Grades').count()).toBe(0)
    for (const name of ['The Turning Point', 'Scoring', 'Weapon Rules', 'Actions'])
      await button(page, name).click()
    await page.getByText('Kill Grades').waitFor()
    await shot(`killteam/rules-${size}`)
    // The number of pixels by which the page is wider than the screen: content of 400 pixels on a
    // screen of 390 gives 10. Zero or less means that nothing sticks out.
    const wide = await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)
    expect(wide).toBeLessThanOrEqual(0)
    expect(errors).toEqual([])
  },
)
