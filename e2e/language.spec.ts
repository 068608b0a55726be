import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startProduct } from './harness'

const product = startProduct()

/** Reads or writes the device's own store of texts. */
const stored = (page: Page, change: Record<string, string> = {}) =>
  page.evaluate(
    (entries) =>
      new Promise<Record<string, string>>((resolve, reject) => {
        const opening = indexedDB.open('quorvel', 1)
        opening.onerror = () => reject(opening.error)
        opening.onsuccess = () => {
          const transaction = opening.result.transaction('texts', 'readwrite')
          const texts = transaction.objectStore('texts')
          for (const [key, value] of Object.entries(entries)) texts.put(value, key)
          const keys = texts.getAllKeys()
          const values = texts.getAll()
          transaction.oncomplete = () => {
            opening.result.close()
            resolve(Object.fromEntries(keys.result.map((key, i) => [String(key), values.result[i]])))
          }
        }
      }),
    change,
  )

test('a player chooses German: the app comes back in German, and nothing else has changed', async () => {
  const { page, open, errors } = await product.device()
  await open('/account')
  const before = {
    'quorvel.gameSystem.v1': 'w40k-11e',
    'quorvel.prefs.lookChosen': '1',
    'quorvel.prefs.look': 'minimalist',
  }
  await stored(page, before)
  await open('/account')
  await page.getByText('Deutsch', { exact: true }).first().click()
  await page.getByText('Sprache der App').waitFor()
  await page.getByText('Einheitennamen').first().waitFor()
  expect(await page.locator('html').getAttribute('lang')).toBe('de')
  const after = await stored(page)
  expect(after).toMatchObject({ ...before, 'quorvel.prefs.language': 'de' })
  expect(JSON.parse(after['file:i18n-content-de.json'] ?? '{}')).toHaveProperty('t')
  expect(errors).toEqual([])
})
