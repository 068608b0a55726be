/*
 * Drives the search page in a real browser, with one stored list whose faction decides where a hit
 * leads. A single test types four queries into the same field, so each step starts from the state
 * the previous one left. It ends by checking the address of the opened unit and that the page
 * logged no errors.
 */
import { expect, test } from 'vitest'
import { list } from '../src/w40k/lists/testing'
import { deviceStorageWithLists, startServerAndBrowser, typeOnceFocused } from './harness'

const product = startServerAndBrowser()

test('in a search over all armies, a rule can be expanded, and “Land Raider” opens as a unit of the active list’s faction', async () => {
  const { page, seed, open, shot, errors } = await product.device()
  // The search covers many armies, so the faction in the final address can only come from this
  // active list.
  const wolves = { ...list([], { id: 'w', name: 'Wolves' }), factionId: 'space-wolves' }
  await seed(deviceStorageWithLists([wolves]))
  await open()
  await page.getByText('Units, rules, stratagems').click()
  await page.getByText('All Armies').waitFor()
  const field = page.getByRole('textbox', { name: 'Search' })
  await typeOnceFocused(field, 'land raider')
  await page.getByText('Space Wolves · Black Templars · +5 more').first().waitFor()
  await shot('search-units')

  await field.fill(',,')
  await page.getByText('Nothing matches “,,”.').waitFor()

  await field.fill('fly')
  const more = page.getByRole('button', { name: /^Show All/ }).first()
  // The button is looked up again by its exact text. The /^Show All/ locator would move on to the
  // next such button after the click, and waiting for it to be hidden could then fail.
  const showAll = page.getByText((await more.textContent()) ?? '', { exact: true })
  await showAll.click()
  await showAll.waitFor({ state: 'hidden' })
  // Put the mouse over the list to scroll it: the last row is rendered only when it comes near the viewport.
  await page.mouse.move(200, 500)
  const last = page.getByRole('button', { name: 'Fly', exact: true })
  await expect
    .poll(async () => {
      // Scroll again on every poll, because rows added on the way make the list longer.
      await page.mouse.wheel(0, 5000)
      return last.isVisible()
    })
    .toBe(true)

  await field.fill('reanimation protocols')
  const rule = page.getByRole('button', { name: /^Reanimation Protocols/ }).first()
  await rule.click()
  await expect.poll(() => rule.getAttribute('aria-expanded')).toBe('true')
  await shot('search-rule')

  await field.fill('land raider')
  await page.getByText('Land Raider', { exact: true }).click()
  await page.waitForURL(/\/unit\/land-raider\?.*faction=space-wolves/)
  expect(errors).toEqual([])
})
