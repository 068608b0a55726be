import { expect, test } from 'vitest'
import { list } from '../src/w40k/lists/testing'
import { createAccount, fill, press, signIn } from './accounts'
import { type Device, holding, SETTLED, startProduct } from './harness'

const product = startProduct()

const raiders = list([], { id: 'made-signed-out', name: 'Riverside Raiders' })
const SIGNED_OUT = holding([raiders])

test('a list made signed out reaches a second device, and what both do to it at once is kept', async () => {
  const first = await product.device()
  await first.seed(SIGNED_OUT)
  await first.open()
  await first.page.getByText(raiders.name).first().waitFor()
  await createAccount(product, first.page, 'lists@example.com')
  await first.page.getByText('Your Army Came With You').waitFor()
  await press(first.page, 'Got It')
  await fill(first.page, 'Your name', 'Lia')
  await press(first.page, 'Continue')
  await first.open()
  await first.page.getByText(raiders.name).first().waitFor()

  const second = await product.device()
  await second.seed(SETTLED)
  await signIn(second, 'lists@example.com')
  await second.open()
  await second.page.getByText(raiders.name).first().waitFor()

  const choose = ({ page }: Device, detachment: string) =>
    page.getByRole('checkbox', { name: new RegExp(`^${detachment}`) }).click()
  for (const { open } of [first, second]) await open(`/roster/${raiders.id}`)
  await choose(first, 'War Horde')
  const chosen = second.page.getByRole('checkbox', { name: /^War Horde/, checked: true })
  // The first choice folds the panel, on the second device too.
  await second.page.getByRole('checkbox', { name: /^War Horde/ }).waitFor({ state: 'hidden' })
  await second.page.getByRole('button', { name: 'Detachments', exact: true }).click()
  await chosen.waitFor()

  await second.context.setOffline(true)
  await choose(second, 'War Horde')
  const sent = first.page.waitForResponse(
    (answer) => answer.url().includes('/rosters') && answer.request().method() === 'PATCH',
  )
  await first.page.getByRole('switch', { name: 'Lock list' }).click()
  await sent
  expect([...first.errors, ...second.errors.filter((error) => !error.includes('INTERNET'))]).toEqual([])
  await second.context.setOffline(false)
  await second.page.getByText('Changed On Two Devices').waitFor()
  await second.page.getByText(`${raiders.name} (from another device)`).first().waitFor()
  await press(second.page, 'Got It')
})
