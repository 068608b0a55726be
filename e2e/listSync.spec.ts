import { expect, test } from 'vitest'
import { list } from '../src/w40k/lists/testing'
import { createAccount, fill, press } from './accounts'
import { SETTLED, startProduct } from './harness'

const product = startProduct()

const raiders = list([], { id: 'made-signed-out', name: 'Riverside Raiders' })
const SIGNED_OUT = { ...SETTLED, 'quorvel.rosters.v1:anon': JSON.stringify([raiders]) }

test('a list made signed out comes into the new account, and from there to a second device', async () => {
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
  await second.open('/account')
  await fill(second.page, 'Email', 'lists@example.com')
  await fill(second.page, 'Password', 'secret-1')
  await press(second.page, 'Sign In')
  await second.page.getByText('Save Profile').waitFor()
  await second.open()
  await second.page.getByText(raiders.name).first().waitFor()
  expect([...first.errors, ...second.errors]).toEqual([])
})
