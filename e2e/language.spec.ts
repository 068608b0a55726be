/*
 * Checks which language the app shows, with German as the example. The tests either choose it in
 * the app or start a browser with a German locale, and some hold back or abort the requests for
 * the i18n files to see what is shown meanwhile and what is kept on the device.
 */
import { expect, test } from 'vitest'
import { entry, list } from '../src/w40k/lists/testing'
import { readStoredTexts, writeStoredTexts } from './deviceTexts'
import { createEvent, players } from './eventDevices'
import { deviceStorageWithLists, FIRST_START_DONE, PHONE, startServerAndBrowser } from './harness'

const product = startServerAndBrowser({ pagesAhead: true })

test('when a player chooses German, the app is shown in German and all other settings stay as they were', async () => {
  const { page, open, errors } = await product.device()
  await open('/account')
  const before = {
    'quorvel.gameSystem.v1': 'w40k-11e',
    'quorvel.prefs.lookChosen': '1',
    'quorvel.prefs.look': 'minimalist',
  }
  await page.evaluate(writeStoredTexts, before)
  // The values were written straight into the storage, so the app is opened again to start with
  // them.
  await open('/account')
  await page.getByText('Deutsch', { exact: true }).first().click()
  await page.getByText('Sprache der App').waitFor()
  await page.getByText('Einheitennamen').first().waitFor()
  expect(await page.locator('html').getAttribute('lang')).toBe('de')
  const after = await page.evaluate(readStoredTexts)
  expect(after).toMatchObject({ ...before, 'quorvel.prefs.language': 'de' })
  // The downloaded texts are kept on the device. If the file is missing, the empty object makes
  // this fail for want of t rather than while parsing.
  expect(JSON.parse(after['file:i18n-content-de.json'] ?? '{}')).toHaveProperty('t')
  expect(errors).toEqual([])
})

const DATASHEET = '/unit/warboss?faction=orks'
const GERMAN = /^Machte diese Einheit in diesem Zug eine Angriffsbewegung/
const ENGLISH = 'melee attacks'

/** Sets `window.seen` if this text ever appears on the page, even for a moment. */
const watchFor = (text: string) => {
  Object.assign(window, { seen: false })
  // The script runs before the page has a body, so the whole document is watched.
  new MutationObserver(() => {
    if (document.body?.textContent?.includes(text)) Object.assign(window, { seen: true })
  }).observe(document, { subtree: true, childList: true, characterData: true })
}

test('German rules load after the first tab is shown; a datasheet waits for them, and later needs no network for them', async () => {
  const { page, context, open, seed } = await product.device(PHONE, { locale: 'de-DE' })
  await seed(FIRST_START_DONE)
  await context.addInitScript(watchFor, ENGLISH)
  let send = () => {}
  const sent = new Promise<void>((resolve) => (send = resolve))
  // Requests for the rules wait until send() is called; after that the promise is settled and they
  // go straight through.
  await context.route('**/i18n/de-rules.json', (route) => sent.then(() => route.continue()))
  await open()
  await page.getByRole('tab', { name: /^Listen/ }).waitFor()

  await open(DATASHEET)
  await page.getByRole('progressbar').waitFor()
  send()
  await page.getByText(GERMAN).waitFor()
  expect(await page.evaluate('seen')).toBe(false)

  // A newer route is asked before an older one, so requests for i18n files now fail, and the
  // German text has to come from the device.
  await context.route('**/i18n/**', (route) => route.abort())
  await open(DATASHEET)
  await page.getByText(GERMAN).waitFor()
  expect(await page.evaluate('seen')).toBe(false)
})

test.each([
  ['the rules on a datasheet', DATASHEET, ENGLISH, GERMAN],
  ['the weapons on a datasheet', DATASHEET, 'Kustom Choppa', 'Aufgemotzta Spalta'],
  ['the rows of a list', '/roster/mine', '9× Shoota', '9× Wumme'],
])(
  'if the German texts can’t be fetched on the first visit, English ones are shown until they can: %s',
  async (_, path, english, german) => {
    const { page, context, open, seed } = await product.device(PHONE, { locale: 'de-DE' })
    await seed(deviceStorageWithLists([list([entry('boyz')], { id: 'mine' })]))
    await context.route('**/i18n/**', (route) => route.abort())
    await open(path)
    await page.getByText(english).first().waitFor()
    // The page isn't opened again: it has to try once more by itself and replace the English text.
    await context.unroute('**/i18n/**')
    await page.getByText(german).first().waitFor()
    expect(await page.getByText(english).count()).toBe(0)
  },
)

test('an event keeps the name that its organizer typed, whatever the reader’s language', async () => {
  const [host] = await players(product, 'Holly Host')
  const { code } = await createEvent(host!, { name: 'Spring GT' })
  const { page, open } = await product.device(PHONE, { locale: 'de-DE' })
  await open(`/events/${code}`)
  // This German label shows that the page around the name is translated.
  await page.getByText('Event teilen').waitFor()
  expect(await page.getByRole('heading').first().textContent()).toBe('Spring GT')
})
