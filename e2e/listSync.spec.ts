/*
 * Follows one list from a signed-out device into a new account, then to a second device that signs
 * in to it. With the list open on both, a change on the first must show on the second; then both
 * change it while the second is offline, and neither change may be lost. The steps build on each
 * other, so their order can't be changed.
 */
import { expect, test } from 'vitest'
import { list } from '../src/w40k/lists/testing'
import { createAccount, enterDisplayName, press, signIn, unusedEmailAddress } from './accounts'
import { type Device, deviceStorageWithLists, FIRST_START_DONE, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

const raiders = list([], { id: 'made-signed-out', name: 'Riverside Raiders' })
const SIGNED_OUT = deviceStorageWithLists([raiders])

test('a list made signed out reaches a second device, and simultaneous changes on both are kept', async () => {
  const email = unusedEmailAddress('lists')
  const first = await product.device()
  await first.seed(SIGNED_OUT)
  await first.open()
  await first.page.getByText(raiders.name).first().waitFor()
  await createAccount(product, first.page, email)
  await first.page.getByText('Your Army Came With You').waitFor()
  await press(first.page, 'Got It')
  await enterDisplayName(first.page, 'Lia')
  await first.open()
  await first.page.getByText(raiders.name).first().waitFor()

  const second = await product.device()
  await second.seed(FIRST_START_DONE)
  await signIn(second, email)
  // The list may take a moment to arrive: if it is missing, open the page again.
  const arrived = () =>
    second.page
      .getByText(raiders.name)
      .first()
      .waitFor({ timeout: 10_000 })
      .then(
        () => true,
        () => false,
      )
  // A wait that times out after ten seconds gives false instead of failing, so the page is opened
  // again until the list is there. The time limit of the test is what ends this loop if it never
  // comes.
  do await second.open()
  while (!(await arrived()))

  const warHorde = ({ page }: Device) => page.getByRole('checkbox', { name: /^War Horde/ })
  for (const device of [first, second]) {
    // Both devices open the list before anything changes, so the second one has to receive the
    // change on an open page.
    await device.open(`/roster/${raiders.id}`)
    await warHorde(device).waitFor()
  }
  await warHorde(first).click()
  // War Horde takes up all Detachment Points, so choosing it collapses the panel, on the second device, too.
  await warHorde(second).waitFor({ state: 'hidden' })
  await second.page.getByRole('button', { name: 'Detachments', exact: true }).click()
  await second.page.getByRole('checkbox', { name: /^War Horde/, checked: true }).waitFor()

  // The second device changes the list first but can't send it. The first device's change must
  // reach the server before the second is back online, or there would be no conflict to resolve.
  await second.context.setOffline(true)
  await warHorde(second).click()
  // Start listening before the click, or a quick answer could be missed.
  const sent = first.page.waitForResponse(
    (answer) => answer.url().includes('/rosters') && answer.request().method() === 'PATCH',
  )
  await first.page.getByRole('switch', { name: 'Lock list' }).click()
  await sent
  // Failed requests are expected on the offline device, so its errors that mention "INTERNET" are
  // left out.
  expect([...first.errors, ...second.errors.filter((error) => !error.includes('INTERNET'))]).toEqual([])
  await second.context.setOffline(false)
  await second.page.getByText('Changed On Two Devices').waitFor()
  await second.page.getByText(`${raiders.name} (other version)`).first().waitFor()
  await press(second.page, 'Got It')
})
