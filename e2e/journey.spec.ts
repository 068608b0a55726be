/*
 * Walks through the whole start of a new player, on a phone and on a tablet: choosing the game and
 * the look, creating a list, filling it up to its limit, and making it legal. Each step depends on
 * the state left by the one before, so the order can't be changed and a failure stops the rest. At
 * the end the app is opened again, to show that the finished list was saved with its Warlord and
 * attached units.
 */
import { expect, test } from 'vitest'
import { PHONE, scrollUntilRendered, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser({ pagesAhead: true })

const NAME = 'Green Tide'
/** Together 1000 points. */
const ARMY = [
  'Warboss',
  'Boyz',
  'Boyz',
  'Boyz',
  'Kommandos',
  'Meganobz',
  'Nobz',
  'Stormboyz',
  'Warbikers',
  'Deff Dread',
  'Trukk',
]

test.each([
  ['phone', PHONE],
  ['tablet', TABLET],
])('a new player can create a legal list of 1000 points, on a %s', async (size, viewport) => {
  const device = await product.device(viewport)
  const { page, open, errors } = device
  // Applies to each wait separately, not to the journey as a whole.
  page.setDefaultTimeout(30_000)
  let step = 0
  // Numbers the screenshots in the order they are taken, for example
  // `journey/phone-01-first-start`, so that they sort as a story. A new one in the middle shifts
  // the numbers of those after it.
  const shot = async (name: string) => {
    // Wait for animations to finish.
    await page.waitForTimeout(350)
    step += 1
    await device.shot(`journey/${size}-${String(step).padStart(2, '0')}-${name}`)
  }
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const issues = page.getByTestId('issues')

  await open()
  await page.getByText('Choose Your Game System').waitFor()
  await shot('first-start')
  await button('Switch to 11th Edition').last().click()
  await page.getByText('Choose Your Look').waitFor()
  await shot('look')
  await button('Continue').click()
  // Continues once the dialog is gone, so that it can't cover the tab pressed next.
  await page.getByText('Choose Your Look').waitFor({ state: 'hidden' })
  await page.getByRole('tab', { name: /^Lists/ }).click()
  await button('New List').waitFor()
  await shot('lists')

  await button('New List').click()
  await page.getByLabel('List name').fill(NAME)
  await page.getByText('1000', { exact: true }).click()
  await shot('new-list')
  await button('Orks').click()
  await page.getByText('11e · 1000 pts').waitFor()
  await shot('muster')
  await button('Create List').click()
  await button('+ ADD UNIT').waitFor()
  await shot('empty-list')

  await button('+ ADD UNIT').click()
  await button('Add Beastboss').waitFor()
  await shot('catalog')
  // The catalog stays open between units, and a name that is repeated adds another copy, as with
  // the three Boyz.
  for (const name of ARMY) {
    await scrollUntilRendered(button(`Add ${name}`))
    await button(`Add ${name}`).click()
  }
  // Nothing left means that the units cost exactly the 1000 points chosen above, so a change in
  // their costs requires another `ARMY`.
  await page.getByText('0 LEFT', { exact: true }).waitFor()
  await shot('army')
  await button('Back').last().click()
  await page.getByText(`Units · ${ARMY.length}`).waitFor()
  await issues.getByText('No Warlord chosen').waitFor()
  await shot('units')

  await page.getByRole('checkbox', { name: /^Bully Boyz/ }).click()
  await shot('detachment')
  await button('Warboss').click()
  await page.getByRole('switch', { name: 'Set as Warlord' }).click()
  await shot('warlord')
  // Looks for the target inside the panel that offers attaching, as the units' own rows show the
  // same names. The exact match keeps Stormboyz from counting as Boyz.
  await page
    .getByTestId(/^unit-/)
    .filter({ hasText: 'Attach to Unit' })
    .getByText('Boyz', { exact: true })
    .first()
    .click()
  await page.getByText('Attached Units · 2').waitFor()
  await shot('attached')
  // The Warlord was the open issue, so the issues element has to vanish altogether, not just
  // become empty.
  await expect.poll(() => issues.count()).toBe(0)

  await open('/rosters')
  // Clicks near the card's top left corner; by default the click would land in its center.
  await button(NAME).click({ position: { x: 60, y: 20 } })
  const leader = page
    .getByTestId(/^unit-/)
    .filter({ hasText: 'Warboss' })
    .first()
  await leader.getByText('Warlord', { exact: true }).waitFor()
  await page.getByText('Attached Units · 2').waitFor()
  await page.getByText(`Units · ${ARMY.length}`).waitFor()
  expect(await issues.count()).toBe(0)
  await shot('restarted')
  expect(errors).toEqual([])
})
