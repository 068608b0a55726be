import { expect, test } from 'vitest'
import { PHONE, SETTLED, startProduct, TABLET } from './harness'

const product = startProduct()

test('the first start asks for the game system, then for the look, and never again', async () => {
  const { page, open, shot, errors } = await product.device()
  await open()
  await page.getByText('Choose Your Game System').waitFor()
  await shot('shell/first-start')
  expect(await page.getByText('Choose Your Look').count()).toBe(0)
  await page.getByRole('button', { name: 'Switch to 11th Edition' }).last().click()
  await page.getByText('Choose Your Look').waitFor()
  await page.getByText('Minimalist', { exact: true }).click()
  await shot('shell/look')
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Choose Your Look').waitFor({ state: 'hidden' })
  await page.reload()
  await page.getByText('Forge New List').waitFor()
  await page.waitForTimeout(1000)
  expect(await page.getByText(/Choose Your/).count()).toBe(0)
  await shot('shell/hq-minimalist')
  expect(errors).toEqual([])
})

test.each([
  ['killteam', '/', '/killteam'],
  ['killteam', '/rules', '/rules'],
  ['w40k-10e', '/missions', '/missions'],
  ['no system', '/', '/'],
])('with the last system %s, an app opened at %s stands at %s', async (system, at, path) => {
  const { page, open, seed } = await product.device()
  await seed({ ...SETTLED, 'quorvel.gameSystem.v1': system })
  await open(at)
  await expect.poll(() => new URL(page.url()).pathname).toBe(path)
})

test('nobody is stuck in a game system that has nothing yet', async () => {
  const { page, open, seed } = await product.device()
  await seed({ ...SETTLED, 'quorvel.gameSystem.v1': 'w40k-10e' })
  await open()
  await page.getByText('Datasheets Unavailable').waitFor()
  await page.getByRole('button', { name: 'Back to 11th Edition' }).click()
  await page.getByText('Forge New List').waitFor()
  await page.reload()
  await page.getByText('Forge New List').waitFor()
  await open('/necromunda/gangs')
  await page.getByRole('button', { name: 'Back to 11th Edition' }).click()
  await page.getByText('Forge New List').waitFor()
})

test('without a list, Battle Sheets stays closed and the other tabs open', async () => {
  const { page, open, seed, shot } = await product.device(TABLET)
  await seed(SETTLED)
  await open()
  await page.getByRole('tab', { name: /^Battle Sheets, unavailable/ }).click({ force: true })
  expect(new URL(page.url()).pathname).toBe('/')
  await page.getByRole('tab', { name: /Lists/ }).click()
  await expect.poll(() => new URL(page.url()).pathname).toBe('/rosters')
  await shot('shell/lists-tablet')
})

test('an open page follows a change of the colour mode wholly', async () => {
  const pictureOf = async (first: 'dark' | 'light', then?: 'dark' | 'light') => {
    const { page, open, seed, context } = await product.device(PHONE, { colorScheme: first })
    await seed({ ...SETTLED, 'quorvel.prefs.mode': 'auto' })
    await open()
    await page.getByText('Forge New List').waitFor()
    await page.waitForTimeout(700)
    if (then) {
      await page.emulateMedia({ colorScheme: then })
      await page.waitForTimeout(700)
    }
    const picture = await page.screenshot()
    await context.close()
    return picture
  }
  const [changed, fresh] = [await pictureOf('dark', 'light'), await pictureOf('light')]
  expect(changed.equals(fresh)).toBe(true)
})
