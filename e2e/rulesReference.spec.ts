import { expect, test } from 'vitest'
import { FIRST_START_DONE, PHONE, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser()

const PAGES = ['', '/core', '/primary', '/secondaries', '/stratagems', '/glossary']

test.each([
  ['phone', PHONE, 'dark'],
  ['tablet', TABLET, 'light'],
])(
  'with the largest text, no page of the rules reference is wider than the screen: %s',
  async (size, viewport, mode) => {
    const { page, seed, open, shot, errors } = await product.device(viewport)
    await seed({ ...FIRST_START_DONE, 'quorvel.prefs.mode': mode, 'quorvel.prefs.textScale': 'largest' })
    for (const path of PAGES) {
      await open(`/rules${path}`)
      await page.getByRole('button', { name: 'Back' }).first().waitFor()
      if (path === '/secondaries') await page.getByRole('button', { name: /^Assassination/ }).click()
      await page.waitForTimeout(300)
      await shot(`rules/${path.slice(1) || 'hub'}-${size}`)
      const wide = await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)
      expect(wide, path).toBeLessThanOrEqual(0)
    }
    expect(errors).toEqual([])
  },
)

test('a player can look up what a keyword does, and on which page a core rule is printed', async () => {
  const { page, context, seed, open, errors } = await product.device()
  await seed(FIRST_START_DONE)
  await open()
  await page.getByText('What each one does').click()
  const field = page.getByRole('textbox', { name: 'Search' })
  await page.getByText('Weapon abilities').waitFor()
  await field.fill('walls of a ruin')
  await page.getByText('Showing 1 of 29').waitFor()
  expect(await page.getByText('Weapon abilities').count()).toBe(0)
  await field.fill('?!')
  await page.getByText('Showing 29 of 29').waitFor()
  await field.fill('  ')
  await page.getByText('Showing 29 of 29').waitFor({ state: 'detached' })

  await open('/rules/core')
  await field.fill('0802')
  await page.getByText('Showing 1 of 151').waitFor()
  await context.route('**/*.pdf', (route) => route.fulfill({ body: 'The rules.' }))
  const opened = context.waitForEvent('page')
  await page.getByRole('link', { name: /08\.02/ }).click()
  const document = await opened
  await expect.poll(() => document.url()).toMatch(/#page=30$/)
  expect(errors).toEqual([])
})
