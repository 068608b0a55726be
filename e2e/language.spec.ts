import { expect, test } from 'vitest'
import { readTexts, writeTexts } from './deviceTexts'
import { PHONE, SETTLED, startProduct } from './harness'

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

test('German rules come after the first tab; a datasheet waits for them, and needs no network for them later', async () => {
  const { page, context, open, seed } = await product.device(PHONE, { locale: 'de-DE' })
  await seed(SETTLED)
  let send = () => {}
  const sent = new Promise<void>((resolve) => (send = resolve))
  await context.route('**/i18n/de-rules.json', (route) => sent.then(() => route.continue()))
  await open()
  await page.getByRole('tab', { name: /^Listen/ }).waitFor()

  const datasheet = '/unit/warboss?faction=orks'
  const german = page.getByText(/^Machte diese Einheit in diesem Zug eine Angriffsbewegung/)
  await open(datasheet)
  await page.waitForTimeout(2000)
  expect(await page.getByText(/melee attacks/).count()).toBe(0)
  send()
  await german.waitFor()

  await context.route('**/i18n/**', (route) => route.abort())
  await open(datasheet)
  await german.waitFor()
  expect(await page.getByText(/melee attacks/).count()).toBe(0)
})
