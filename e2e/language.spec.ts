import { expect, test } from 'vitest'
import { readTexts, writeTexts } from './deviceTexts'
import { startProduct } from './harness'

const product = startProduct()

test('a player chooses German: the app comes back in German, and nothing else has changed', async () => {
  const { page, open, errors } = await product.device()
  await open('/account')
  const before = {
    'quorvel.gameSystem.v1': 'w40k-11e',
    'quorvel.prefs.lookChosen': '1',
    'quorvel.prefs.look': 'minimalist',
  }
  await page.evaluate(writeTexts, before)
  await open('/account')
  await page.getByText('Deutsch', { exact: true }).first().click()
  await page.getByText('Sprache der App').waitFor()
  await page.getByText('Einheitennamen').first().waitFor()
  expect(await page.locator('html').getAttribute('lang')).toBe('de')
  const after = await page.evaluate(readTexts)
  expect(after).toMatchObject({ ...before, 'quorvel.prefs.language': 'de' })
  expect(JSON.parse(after['file:i18n-content-de.json'] ?? '{}')).toHaveProperty('t')
  expect(errors).toEqual([])
})
