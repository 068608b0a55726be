/*
 * Measures in a browser whether texts and buttons fit on a small screen, above all with the
 * largest text. The tests seed a device with a list, often a battle, a text size and a language,
 * then open a page and look for labels taken from the translation catalogs, where the English text
 * is the key. Labels go through isWhole(), which waits until a text is on one line, uncut and
 * within its container; the last two tests check the place and reach of buttons instead.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import de from '../src/i18n/catalogs/de.json'
import es from '../src/i18n/catalogs/es.json'
import fr from '../src/i18n/catalogs/fr.json'
import it from '../src/i18n/catalogs/it.json'
import pl from '../src/i18n/catalogs/pl.json'
import { entry, list } from '../src/w40k/lists/testing'
import { greenTideBattle } from './greenTide'
import { deviceStorageWithLists, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

/**
 * 85 + 14 × 80 = 1205 points, a figure of four digits, as the HQ tests expect. The ids run from u1
 * to u15.
 */
const LIST = list(
  [
    entry('u1', { unitId: 'warboss', name: 'Warboss', points: 85, warlord: true }),
    ...Array.from({ length: 14 }, (_, at) =>
      entry(`u${at + 2}`, { unitId: 'boyz', name: 'Boyz', points: 80 }),
    ),
  ],
  { id: 'mine', name: 'Green Tide', factionId: 'orks', factionName: 'Orks', detachmentNames: ['War Horde'] },
)
const RUNNING = greenTideBattle()
/**
 * The clock has been running for 83 minutes when this is evaluated, so it stands at 1:23:00 and
 * counts on. The pattern in the test holds until 1:29:59, which leaves almost seven minutes to get
 * there.
 */
const away = 83 * 60_000
const clock = {
  battle: RUNNING.startedAt,
  used: { me: 0, opponent: 4_000_000 },
  running: 'me',
  since: Date.now() - away,
}

const LANGUAGES = { de, es, fr, it, pl }
const NARROW = { width: 360, height: 740 }
/**
 * Tests spread this first and add their own keys after it, because the later value wins.
 */
const DEVICE = {
  ...deviceStorageWithLists([LIST], RUNNING),
  'quorvel.prefs.textScale': 'largest',
  'quorvel.activeRoster.v1:anon': 'mine',
  'quorvel.battleClock.v1': JSON.stringify(clock),
}

/** Expects a text to fit on one line, uncut and within its container. */
async function isWhole(text: Locator) {
  await text.waitFor()
  // Names what is wrong, so that a failed poll tells the kind of fault; an empty list means none.
  // Polling measures again until the layout has settled.
  const faults = () =>
    text.evaluate((element) => {
      // A range gives the box of the words themselves, which can stick out of the element's own
      // box.
      const words = document.createRange()
      words.selectNodeContents(element)
      // The container is the element's grandparent, so the text must sit at least two levels deep.
      const [inner, outer] = [words, element.parentElement!.parentElement!].map((one) =>
        one.getBoundingClientRect(),
      )
      // Each line yields boxes with their own top: 100 and 124 count as two lines, while several
      // boxes at 100 are one.
      const lines = new Set([...words.getClientRects()].map(({ top }) => Math.round(top))).size
      // Both widths are rounded to whole pixels, so a difference of 1 isn't taken for a cut.
      return [
        lines > 1 && 'broken',
        element.scrollWidth > element.clientWidth + 1 && 'cut',
        (inner!.left < outer!.left || inner!.right > outer!.right) && 'spilled',
      ].filter(Boolean)
    })
  await expect.poll(faults).toEqual([])
}

test('the largest text is neither cut nor broken: the HQ’s figures, the clock, how often a stratagem can be used', async () => {
  const { page, seed, open, shot, errors } = await product.device(NARROW)
  await seed({ ...DEVICE, 'quorvel.prefs.language': 'de' })
  await open()
  const figures = [page.getByText(/^\d{4} \/ 2000$/), page.getByText(de.Units, { exact: true }).first()]
  for (const figure of figures) await isWhole(figure)
  const tops = await Promise.all(figures.map(async (figure) => (await figure.boundingBox())!.y))
  // Less than 40 px apart means that the two stand in one row, not wrapped below each other.
  expect(Math.abs(tops[0]! - tops[1]!)).toBeLessThan(40)
  await shot('large-text/hq')
  await open('/battle/track')
  await isWhole(page.getByText(/^1:2\d:\d\d$/))
  await isWhole(page.getByText(de['ONCE PER BATTLE'], { exact: true }).first())
  await shot('large-text/tracker')
  expect(errors).toEqual([])
})

test('“Auto Sync” fits its button in all languages', async () => {
  const { page, seed, open, shot } = await product.device(NARROW)
  // Five languages in two sizes make ten rounds on one device; each seeds its own size and
  // language before opening the page again.
  for (const [language, texts] of Object.entries(LANGUAGES)) {
    for (const textScale of ['default', 'largest']) {
      await seed({
        ...deviceStorageWithLists([LIST]),
        'quorvel.prefs.textScale': textScale,
        'quorvel.prefs.language': language,
      })
      await open('/battle/start')
      await page.getByRole('button', { name: / · / }).last().click()
      await isWhole(
        page.getByRole('button', { name: texts['Auto Sync'], exact: true }).getByText(texts['Auto Sync']),
      )
      await shot(`large-text/sync-${language}-${textScale}`)
    }
  }
})

test('no tab label is cut off in any language', async () => {
  for (const language of ['en', ...Object.keys(LANGUAGES)]) {
    const { page, seed, open, shot, context } = await product.device(NARROW)
    await seed({ ...DEVICE, 'quorvel.prefs.language': language })
    await open('/hh3')
    const labels = page.getByRole('tab').getByText(/../)
    // all() doesn't wait and could return an empty list on a page still loading, which would pass
    // unchecked, so the fourth label is awaited first.
    await labels.nth(3).waitFor()
    for (const label of await labels.all()) await isWhole(label)
    await shot(`large-text/tabs-${language}`)
    await context.close()
  }
})

test('an icon keeps its size beside a text that wraps, and a title of one word stays on its line', async () => {
  const { page, seed, open, shot } = await product.device(NARROW)
  await seed({ ...DEVICE, 'quorvel.prefs.language': 'de' })
  await open('/roster/import')
  const button = page.getByRole('button', { name: de['Scan a Quorvel QR code'] })
  await button.waitFor()
  // Taller than 60 px means that the label wraps; only then does the icon's width below prove
  // anything.
  expect((await button.boundingBox())!.height).toBeGreaterThan(60)
  const icon = button.locator('svg')
  expect((await icon.boundingBox())!.width).toBe(Number(await icon.getAttribute('width')))
  await shot('large-text/import')
  await open('/tournaments')
  await isWhole(page.getByRole('heading', { name: 'Turnierergebnisse' }))
})

test('a stratagem’s name isn’t cut off by the turn and the cost', async () => {
  const { page, seed, open } = await product.device(NARROW)
  await seed({ ...DEVICE, 'quorvel.prefs.language': 'es' })
  await open('/rules/stratagems')
  // The search is given the English name although the app is in Spanish.
  await page.getByRole('textbox').fill('Command Re-roll')
  await isWhole(page.getByText('Repetición de Mando', { exact: true }))
})

test('the headings of the manual tracker aren’t cut off in German and French', async () => {
  for (const [language, texts] of Object.entries({ de, fr })) {
    const { page, seed, open, context } = await product.device(NARROW)
    const manual = deviceStorageWithLists([LIST], greenTideBattle({ tracking: 'manual' }))
    // The manual battle comes after DEVICE, so it replaces the running one while the text size
    // stays.
    await seed({ ...DEVICE, ...manual, 'quorvel.prefs.language': language })
    await open('/battle/track')
    await isWhole(page.getByText(texts['Manual Tracking'], { exact: true }))
    await isWhole(page.getByText(texts['Score Sheet'], { exact: true }))
    await context.close()
  }
})

test('if the browser doubles the size of all text, figures and tabs aren’t cut off, and “Next Phase” has room for its label', async () => {
  // Chromium heeds text-size-adjust in its mobile layout, hence isMobile.
  const { page, context, seed, open, shot } = await product.device(NARROW, { isMobile: true })
  await context.addInitScript(() => {
    // Doubles the text size as soon as the page has a root element.
    new MutationObserver(() =>
      document.documentElement?.style.setProperty('text-size-adjust', '200%'),
    ).observe(document, { childList: true })
  })
  await seed({ ...DEVICE, 'quorvel.prefs.language': 'de' })
  await open()
  await isWhole(page.getByText(/^\d{4} \/ 2000$/))
  for (const label of await page.getByRole('tab').getByText(/../).all()) await isWhole(label)
  await shot('large-text/zoomed-hq')
  await open('/battle/track')
  const next = page.getByRole('button', { name: de['Next Phase'], exact: true })
  const width = async () => (await next.boundingBox())!.width
  // More than 288 of the 360 px: the button has to take up most of the row.
  await expect.poll(width).toBeGreaterThan(NARROW.width * 0.8)
  await shot('large-text/zoomed-tracker')
})

test('both buttons for a drawn card fit on a small phone’s screen, in German', async () => {
  const { page, seed, open, shot } = await product.device(NARROW)
  const drawn = { id: 'c', side: 'me' as const, name: 'Bring it Down', roundDrawn: 1 }
  const tank = { unitId: 'doomsday-ark', name: 'Doomsday Ark', points: 200 }
  const { opponentArmy } = RUNNING
  // The card is named both among the secondaries and as drawn in round 1; the sheet with its
  // buttons is then expected without a press.
  const battle = greenTideBattle({
    secondaryMode: 'tactical',
    secondaries: [drawn.name],
    secondaryEvents: [drawn],
    opponentArmy: { ...opponentArmy!, units: [tank] },
  })
  for (const textScale of ['default', 'largest']) {
    await seed({
      ...deviceStorageWithLists([LIST], battle),
      'quorvel.prefs.textScale': textScale,
      'quorvel.prefs.language': 'de',
    })
    await open('/battle/track')
    const sheet = page.getByTestId('side-sheet')
    for (const name of [de['Swap card'], de['KEEP CARD']]) {
      // Both edges must be on the screen: a button at x 190 that is 180 wide ends at 370 and
      // fails.
      const { x, width } = (await sheet.getByRole('button', { name, exact: true }).boundingBox())!
      expect([x >= 0, x + width <= NARROW.width]).toEqual([true, true])
    }
    await shot(`large-text/drawn-${textScale}`)
  }
})

test('at the end of a turn, a card’s lines and its buttons can all be reached on a short screen', async () => {
  const { page, seed, open, shot } = await product.device({ width: 640, height: 320 })
  const held = { id: 'c', side: 'me' as const, name: 'Cleanse', roundDrawn: 1 }
  // Starting in the fight phase, one press of Next Phase is enough to bring up the card's sheet.
  const battle = greenTideBattle({
    secondaryMode: 'tactical',
    secondaries: [held.name],
    secondaryEvents: [held],
    phase: 'fight',
  })
  await seed({
    ...deviceStorageWithLists([LIST], battle),
    'quorvel.prefs.textScale': 'largest',
    'quorvel.prefs.language': 'de',
  })
  await open('/battle/track')
  await page.getByRole('button', { name: de['Next Phase'], exact: true }).click()
  const sheet = page.getByTestId('side-sheet')
  await sheet.getByRole('button', { name: de.CANCEL, exact: true }).click()
  await sheet.getByRole('button', { name: de['Keep (Roll Over)'], exact: true }).scrollIntoViewIfNeeded()
  await shot('large-text/low-card')
  // A click scrolls to the button and fails if something covers it, so it also proves that the
  // button can be reached.
  await sheet.getByRole('button', { name: / SP$/ }).first().click()
  await sheet.waitFor({ state: 'hidden' })
})
