import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { button, holding, PHONE, startProduct } from './harness'
import { heresyDevice } from './heresyDevice'

const product = startProduct()

const press = (page: Page, name: string | RegExp) => button(page, name).click()
const pressInPicker = (page: Page, name: string) =>
  page.getByTestId('picker').getByRole('button', { name }).click()
const goBack = (page: Page) => page.evaluate(() => history.back())

test.each([
  ['the battle setup', '/battle/start', [/^Next · /, /^Select a list/], /Fresh Box.*Tap to change army/],
  ['their army', '/battle/start', [/^Next · /, 'Choose From My Lists'], 'CLEAR'],
  ['the battle log', '/battle/new', [/^Select a list/], /^Fresh Box/],
])('who has no list makes the first one, and is back with it: %s', async (_, path, way, chosen) => {
  const { page, seed, open, errors } = await product.device(PHONE)
  await seed(holding([]))
  await open(path)
  for (const step of way) await press(page, step)
  await pressInPicker(page, 'New List')
  await page.getByPlaceholder('List name').fill('Fresh Box')
  await press(page, /^Necrons/)
  await page.getByTestId('muster').getByRole('button', { name: 'Create List' }).click()
  await button(page, 'Rename List').waitFor()
  await goBack(page)
  await button(page, chosen).waitFor()
  expect(errors).toEqual([])
})

test.each([
  ['the battle log', '/hh3/record/new', /^Space Wolves Force/],
  ['the battle setup', '/hh3/battle/setup', /^Space Wolves Force, .*, Chosen, Side One$/],
])('the same for a force of the Horus Heresy: %s', async (_, path, chosen) => {
  const { page, open, errors } = await heresyDevice(product)
  await open(path)
  if (path.endsWith('new')) {
    await press(page, /^Select a force.+/)
    await pressInPicker(page, 'New Force')
  } else await button(page, 'New Force').first().click()
  await press(page, 'Space Wolves')
  await press(page, 'Muster The Force')
  await page.getByRole('heading', { name: 'Space Wolves Force' }).waitFor()
  await goBack(page)
  await button(page, chosen).waitFor()
  expect(errors).toEqual([])
})
