/*
 * Tests the threat pages of two skirmish games. The Kill Team test goes through one visit in
 * order, since each step builds on the state the last one left: a shot, its switches and rules,
 * the chart of wounds, and finally a fight. The Necromunda test uses two devices, one without a
 * gang and one with extreme numbers in its stored gang.
 */
import { expect, test } from 'vitest'
import { testFighter, testGang } from '../src/necromunda/testing'
import { button, FIRST_START_DONE, PHONE, startServerAndBrowser, TABLET } from './harness'
import { storedTextsWithGangs } from './necromundaDevice'

const product = startServerAndBrowser()

test.each([
  ['phone', PHONE],
  ['tablet', TABLET],
])('Kill Team: the Threat Range page calculates a shot, and then a fight: %s', async (size, viewport) => {
  const { page, seed, open, shot, errors } = await product.device(viewport)
  await seed(FIRST_START_DONE)
  await open('/killteam')
  await button(page, /^Threat Range/).click()
  const summary = page.getByTestId('summary')
  await summary.getByText('Incapacitated').waitFor()
  await shot(`threat/kt-shoot-${size}`)
  const before = await summary.innerText()
  await page.getByRole('switch', { name: 'In Cover' }).click()
  await expect.poll(() => summary.innerText()).not.toBe(before)
  const rules = [button(page, /Siege Specialist/), button(page, /Doctrine: Tactical/)]
  for (const rule of rules) await rule.click()
  // Both buttons are polled together, so the test goes on only when the two rules are active at
  // the same time.
  await expect
    .poll(() => Promise.all(rules.map((rule) => rule.getAttribute('aria-pressed'))))
    .toEqual(['true', 'true'])
  await page.mouse.move(200, 500)
  await page.mouse.wheel(0, 700)
  await page.waitForTimeout(300)
  await shot(`threat/kt-shoot2-${size}`)
  await page.mouse.wheel(0, 20_000)
  await page.waitForTimeout(300)
  await shot(`threat/kt-result-${size}`)
  // Eight wounds left: the last of the nine columns stands for every result that incapacitates.
  await expect.poll(() => page.getByTestId('spread-column').count()).toBe(9)
  await page.getByText('8+', { exact: true }).waitFor()
  // The chart now gets 16 columns, some of them without a number. All must stand on the same baseline.
  for (let wound = 8; wound < 15; wound++) await button(page, 'More Wounds').click()
  // Seven clicks raise the wounds from 8 to 15. The chart then has columns for 0 to 14 and one for
  // “15+”, 16 in all.
  await page.getByText('15+', { exact: true }).waitFor()
  const feet = await page
    .getByTestId('spread-column')
    .evaluateAll((columns) => columns.map((each) => each.firstElementChild?.getBoundingClientRect().bottom))
  // The set holds the different heights at which the columns end, so size 1 means one common
  // baseline. Rounding ignores fractions of a pixel, and a column without a child counts as 0,
  // which stands out from the rest.
  expect([feet.length, new Set(feet.map((foot) => Math.round(foot ?? 0))).size]).toEqual([16, 1])

  await button(page, /^Any operative/).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Death Korps' }).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /Trooper/ })
    .click()
  await page.waitForTimeout(400)
  // The last weapon in the first group is a melee one; choosing it turns the shot into a fight,
  // where “In Cover” has no place.
  const blade = page.getByRole('radiogroup').first().getByRole('radio').last()
  await blade.click()
  await page.getByText('It Strikes Back With').waitFor()
  expect(await page.getByRole('switch', { name: 'In Cover' }).count()).toBe(0)
  await shot(`threat/kt-fight-${size}`)
  expect(errors).toEqual([])
})

test('the Necromunda combat simulator works without a gang, and copes with a fighter who has a billion attacks', async () => {
  const { page, seed, open, shot, errors } = await product.device()
  await seed(FIRST_START_DONE)
  await open('/necromunda/threat')
  const summary = page.getByTestId('summary')
  await summary.getByText('51%').waitFor()
  await page.getByText('With no gang yet, set the numbers by hand below.').waitFor()
  await shot('threat/necro-empty')
  await page.getByRole('switch', { name: /^Hatred/ }).click()
  await summary.getByText(/^7\d%/).waitFor()

  // Only the attacks are replaced; the other values come from an ordinary test fighter. The result
  // has to appear within the normal wait, so the time needed must not grow with a billion attacks.
  const fury = testFighter('Fury', { profile: { ...testFighter('x').profile, A: 1_000_000_000 } })
  const weapons = [{ id: 'w', name: 'Chainsword', melee: true, s: 'S+1', l: '99999999' }]
  // A second device keeps the gang out of the first one's storage. The errors of both are checked
  // at the end.
  const other = await product.device()
  await other.seed(
    storedTextsWithGangs(testGang('Roses', { fighters: [{ ...fury, weapons }, testFighter('Ivy')] })),
  )
  await other.open('/necromunda/threat')
  await other.page.getByTestId('summary').getByText('100%').first().waitFor()
  await other.page.getByText('Fury').first().waitFor()
  await other.shot('threat/necro')
  await other.page.mouse.move(200, 500)
  await other.page.mouse.wheel(0, 20_000)
  await other.page.waitForTimeout(300)
  await other.shot('threat/necro2')
  expect([...errors, ...other.errors]).toEqual([])
})
