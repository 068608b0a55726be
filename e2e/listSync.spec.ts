import { expect, test } from 'vitest'
import { createAccount, fill, press } from './accounts'
import { SETTLED, startProduct } from './harness'

const product = startProduct()

const list = {
  id: 'made-signed-out',
  name: 'Riverside Raiders',
  edition: '11e',
  factionId: 'orks',
  factionName: 'Orks',
  detachmentNames: ['War Horde'],
  dpLimit: 3,
  pointsLimit: 2000,
  units: [],
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
}
const SIGNED_OUT = { ...SETTLED, 'quorvel.rosters.v1:anon': JSON.stringify([list]) }

test('a list made signed out comes into the new account, and from there to a second device', async () => {
  const first = await product.device()
  await first.seed(SIGNED_OUT)
  await first.open()
  await first.page.getByText(list.name).first().waitFor()
  await createAccount(product, first.page, 'lists@example.com')
  await first.page.getByText('Your Army Came With You').waitFor()
  await press(first.page, 'Got It')
  await fill(first.page, 'Your name', 'Lia')
  await press(first.page, 'Continue')
  await first.open()
  await first.page.getByText(list.name).first().waitFor()

  const second = await product.device()
  await second.seed(SETTLED)
  await second.open('/account')
  await fill(second.page, 'Email', 'lists@example.com')
  await fill(second.page, 'Password', 'secret-1')
  await press(second.page, 'Sign In')
  await second.page.getByText('Save Profile').waitFor()
  await second.open()
  await second.page.getByText(list.name).first().waitFor()
  expect([...first.errors, ...second.errors]).toEqual([])
})
