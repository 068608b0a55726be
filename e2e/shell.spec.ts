/*
 * Tests the frame around the pages: first start, addresses and Back, loading and failures, work
 * without a network, and how taps and the colour mode are handled. Many tests block or hold back a
 * file, look at what the app shows, and then let the file through. Others measure inside the page,
 * because what they look for lasts only a frame or happens within one tap. The server is started
 * with `pagesAhead`, on which the tests about fetching in advance depend.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { testForce } from '../src/hh3/testing/forces'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { testGang } from '../src/necromunda/testing'
import { entry, list } from '../src/w40k/lists/testing'
import { readStoredTexts } from './deviceTexts'
import {
  button,
  deviceStorageWithLists,
  FIRST_START_DONE,
  IPHONE,
  PHONE,
  startServerAndBrowser,
  TABLET,
} from './harness'

const product = startServerAndBrowser({ pagesAhead: true })

test('the first start asks for the game system, then for the look, and never again', async () => {
  const { page, open, shot, errors } = await product.device()
  await open()
  await page.getByText('Choose Your Game System').waitFor()
  await shot('shell/first-start')
  // The two questions come one after the other, so the second must not be there yet.
  expect(await page.getByText('Choose Your Look').count()).toBe(0)
  await page.getByRole('button', { name: 'Switch to 11th Edition' }).last().click()
  await page.getByText('Choose Your Look').waitFor()
  await page.getByText('Minimalist', { exact: true }).click()
  await shot('shell/look')
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Choose Your Look').waitFor({ state: 'hidden' })
  await page.reload()
  await page.getByText('Forge New List').waitFor()
  // Leaves time for a question that comes late; right after the start its absence would prove
  // little.
  await page.waitForTimeout(1000)
  expect(await page.getByText(/Choose Your/).count()).toBe(0)
  await shot('shell/hq-minimalist')
  expect(errors).toEqual([])
})

// The stored system redirects only the bare address: “/” becomes “/killteam”, while “/rules”
// stays. The fourth case stores a value that is no system, and the last has an address in another
// form, which is turned into the current one.
test.each([
  ['killteam', '/', '/killteam'],
  ['killteam', '/rules', '/rules'],
  ['w40k-10e', '/missions', '/missions'],
  ['no system', '/', '/'],
  ['w40k-11e', '/D/Necrons/Warriors/', '/unit/warriors'],
])('with “%s” stored as the last game system, an app opened at %s shows %s', async (system, at, path) => {
  const { page, open, seed } = await product.device()
  await seed({ ...FIRST_START_DONE, 'quorvel.gameSystem.v1': system })
  await open(at)
  // Polled, since the address may be replaced only after the app has started.
  await expect.poll(() => new URL(page.url()).pathname).toBe(path)
})

test('a link to an unknown page shows a Back button that leads to the HQ', async () => {
  const { page, open, seed } = await product.device()
  await seed(FIRST_START_DONE)
  await open('/no/such/page')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByText('Forge New List').waitFor()
})

// A page opened by its address has no earlier page of the app in the history, so Back has to know
// the home of the game system.
test.each([
  ['/killteam/log', '/killteam'],
  ['/hh3/threat', '/hh3'],
])('Back leads from %s to %s if the page was opened by its address', async (at, home) => {
  const { page, open, seed } = await product.device()
  await seed(FIRST_START_DONE)
  await open(at)
  await page.getByRole('button', { name: 'Back' }).click()
  await expect.poll(() => new URL(page.url()).pathname).toBe(home)
})

test('Back still works on a page that was reopened with the browser’s Forward button', async () => {
  const { page, open, seed } = await product.device()
  await seed(FIRST_START_DONE)
  await open()
  await page.getByText('Units, rules, stratagems').click()
  const field = page.getByRole('textbox', { name: 'Search' })
  await field.fill('land raider')
  const hit = page.getByText('Land Raider', { exact: true })
  await hit.click()
  await page.waitForURL(/\/unit\/land-raider/)
  await page.goBack()
  // A trial click presses nothing; it waits until the hit could be pressed, which shows that the
  // search page is really back.
  await hit.click({ trial: true })
  await page.goForward()
  await page.waitForURL(/\/unit\/land-raider/)
  // The last match is taken, as more than one button may be called Back.
  await button(page, 'Back').last().click()
  await page.waitForURL(/\/search/)
  // The search has to come back with its query, not as a fresh page.
  expect(await field.inputValue()).toBe('land raider')
})

test('going back to a page focuses what was last pressed on it, with a focus ring only after keyboard use', async () => {
  const { page, open, seed } = await product.device()
  await seed(FIRST_START_DONE)
  await open()
  // Reads the focused element and whether an outline is drawn around it; only the style of the
  // outline matters here, not its colour or width.
  const focus = () =>
    page.evaluate(() => {
      const place = document.activeElement!
      return { text: place.textContent, ring: getComputedStyle(place).outlineStyle !== 'none' }
    })
  // Polled, because the focus is set some time after the page has changed.
  const comesBackTo = (text: string, ring: boolean) =>
    expect.poll(focus).toEqual({ text: expect.stringContaining(text), ring })
  await page.getByText('Units, rules, stratagems').click()
  const field = page.getByRole('textbox', { name: 'Search' })
  await field.fill('land raider')
  await page.getByText('Land Raider', { exact: true }).click()
  await page.waitForURL(/\/unit\/land-raider/)
  await button(page, 'Back').last().click()
  await comesBackTo('Land Raider', false)
  // Typing in a field doesn't count as keyboard navigation.
  await field.press('s')
  await page.goBack()
  await comesBackTo('Units, rules, stratagems', false)
  // Moves the focus away and back to the same tile. That counts as keyboard use, so pressing Enter
  // and going back must now show the ring.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Enter')
  await field.waitFor()
  await page.goBack()
  await comesBackTo('Units, rules, stratagems', true)
})

test('a browser that is too old for the code says so, and doesn’t run it', async () => {
  // The locale also shows that the message is translated, although the app itself doesn't run.
  const { page } = await product.device(PHONE, { locale: 'de-DE' })
  // Runs before any script of the page, so the browser looks like one that lacks this method.
  await page.addInitScript('delete Array.prototype.findLast')
  // Waits only for the start of the response, as the app will not finish loading in the usual way.
  await page.goto('/', { waitUntil: 'commit' })
  await page.getByText('Dieser Browser ist zu alt für Quorvel').waitFor()
  // The app's root element must be missing, which shows that the message stands in place of the
  // app.
  expect(await page.locator('#root').count()).toBe(0)
})

test('a spinner and the app’s name are shown while the code loads, and disappear once the app starts', async () => {
  const { page, seed } = await product.device()
  await seed(FIRST_START_DONE)
  // As long as `send` isn't called, the request for the app's code stays open, and the page can be
  // looked at in that state.
  let send = () => {}
  const sent = new Promise<void>((resolve) => (send = resolve))
  await page.route('**/entry-*.js', (route) => sent.then(() => route.continue()))
  await page.goto('/', { waitUntil: 'commit' })
  // The spinner is a pseudo-element, which no locator can find, so its computed style is read.
  const ring = () => page.evaluate(() => getComputedStyle(document.body, '::before').opacity)
  await expect.poll(ring).toBe('1')
  // The computed value of `content` includes the quotation marks.
  expect(await page.evaluate(() => getComputedStyle(document.body, '::after').content)).toBe('"Quorvel"')
  send()
  await page.getByText('Forge New List').waitFor()
  expect(await page.locator('#start').count()).toBe(0)
})

test('an app that cannot fetch the armies of its lists says so, and starts once it can', async () => {
  const { page, seed } = await product.device()
  await seed(
    deviceStorageWithLists([list([entry('boyz', { name: 'Boyz', points: 80 })], { name: 'Waaagh' })]),
  )
  // The star after “.js” also covers a repeated request with something added to the address.
  await page.route('**/orks-*.js*', (route) => route.abort())
  await page.goto(product.url)
  await page.getByText('Something went wrong').waitFor()
  await page.unroute('**/orks-*.js*')
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('Waaagh').first().waitFor()
})

/** Waits a moment, goes offline, and expects a page to open that was never opened before. */
async function needsNoNetwork(page: Page) {
  // The pages are fetched ahead in the background; this leaves time for that to finish before the
  // network goes.
  await page.waitForTimeout(2000)
  await page.context().setOffline(true)
  // Changes the address without loading the document, which would fail offline. pushState fires no
  // event of its own, so popstate is sent by hand to make the router look at the new address.
  await page.evaluate(() => {
    history.pushState(null, '', '/faction/necrons')
    dispatchEvent(new PopStateEvent('popstate'))
  })
  await page.getByText('Illuminor Szeras').first().waitFor()
}

test('without lists, the app starts without any army’s data; a page that can’t be fetched says so, and opens once it can', async () => {
  const { page, context, open, seed, shot } = await product.device()
  await seed(FIRST_START_DONE)
  // Set on the context, and before the app is opened, so that even the first request for this data
  // fails.
  await context.route('**/necrons-*.js*', (route) => route.abort())
  await open()
  await page.getByRole('tab', { name: /Lists/ }).click()
  await page.getByText('This page could not be loaded.').waitFor()
  await shot('shell/page-not-loaded')
  await context.unroute('**/necrons-*.js*')
  // Either text proves that the page of lists is open; which one appears makes no difference.
  const lists = page.getByText('No lists yet').or(button(page, 'New List')).first()
  // The page may appear before the button is pressed, since all pages are fetched ahead.
  await Promise.race([button(page, 'Try Again').click(), lists.waitFor()])
  // The race may have been won by the click, so the page itself still has to be waited for.
  await lists.waitFor()
  // From now on the app needs no network, also for pages that were never opened.
  await needsNoNetwork(page)
})

test('fetching pages ahead is retried after a failure, so that they need no network later', async () => {
  const { page, context, open, seed } = await product.device()
  await seed(FIRST_START_DONE)
  await context.route('**/pages-*.js*', (route) => route.abort())
  // Both waits are set up before the app is opened, or the events could be over before anyone
  // listens. The pattern accepts only an address ending in “.js”, so `url` is free of additions.
  const request = page.waitForEvent('requestfailed', (one) => /\/pages-[^/]+\.js$/.test(one.url()))
  const givenUp = page.waitForEvent('console', (line) => line.text().includes('could not be fetched'))
  await open()
  const url = (await request).url()
  // The file is let through only after the app has reported its failure; otherwise no retry might
  // be needed.
  await givenUp
  await context.unroute('**/pages-*.js*')
  // Compares just the beginning, because a retry may add something to the address.
  await page.waitForEvent('requestfinished', (one) => one.url().startsWith(url))
  await needsNoNetwork(page)
})

test('if the HQ can’t fetch the army of a list created in another window, it says so, and shows the list once it can', async () => {
  const { page, context, open, seed } = await product.device()
  await seed(FIRST_START_DONE)
  let asked = 0
  // Blocks the file in this window only. The other window belongs to the same context and shares
  // its storage, but can fetch the army and create the list.
  await page.route('**/orks-*.js*', (route) => {
    asked++
    return route.abort()
  })
  await open()
  await page.getByText('Forge New List').waitFor()
  const other = await context.newPage()
  await other.goto('/roster/new')
  await button(other, 'Orks').click()
  await button(other, 'Create List').click()
  await other.getByText('+ Add Unit').click()
  await button(other, 'Add Beastboss').click()
  await page.getByText('Something went wrong').waitFor()
  await page.waitForTimeout(1000)
  // Repeated attempts are fine, but within a second there must be fewer than ten: an app that asks
  // again after every failure would soon exceed that.
  expect(asked).toBeLessThan(10)
  await page.unroute('**/orks-*.js*')
  await button(page, 'Try again').click()
  await button(page, 'Edit List').waitFor()
})

/**
 * The data of the 10th Edition is the server's own file; its hash is computed below and stored
 * beside it, so that the two agree.
 */
const TENTH = readFileSync(join(import.meta.dirname, '../server/files/data/10e.json'), 'utf8')
const gang = testGang('gang', { name: 'Ash Cats' })

// Each case has an address, the stored texts, a text that must appear and one that must not be
// seen even briefly, such as “0 gangs” while the gang is still being read.
test.each([
  [
    '/',
    deviceStorageWithLists([list([entry('boyz', { name: 'Boyz', points: 80 })], { name: 'Waaagh' })]),
    'Waaagh',
    '0 / 2000',
  ],
  [
    '/',
    {
      ...FIRST_START_DONE,
      'quorvel.gameSystem.v1': 'w40k-10e',
      'file:tenth-data.json': TENTH,
      'file:tenth-meta.json': JSON.stringify({ sha256: createHash('sha256').update(TENTH).digest('hex') }),
    },
    'Forge New List',
    'Fetching',
  ],
  [
    '/necromunda',
    { ...FIRST_START_DONE, 'quorvel.necromunda.gangs.v1': JSON.stringify([gang]) },
    'Ash Cats',
    '0 gangs',
  ],
  [
    '/hh3',
    {
      ...FIRST_START_DONE,
      'file:hh3-data.json': JSON.stringify(TEST_PACK),
      'file:hh3-meta.json': JSON.stringify({ sha256: 'invented' }),
      'quorvel.hh3rosters.v1': JSON.stringify([testForce({ name: 'Wolves' })]),
    },
    'Wolves',
    'Downloading',
  ],
])(
  'the HQ at %s shows what is stored on the device from the first frame, never an empty or loading state',
  async (at, texts, held, wrong) => {
    const { page, open, seed } = await product.device()
    await seed(texts)
    // Notes the text of the page after every batch of changes, so a state that is gone a moment
    // later is still found. It watches the whole document because the root may not exist yet when
    // this runs.
    await page.addInitScript(() => {
      const seen: string[] = []
      Object.assign(window, { seen })
      new MutationObserver(() => {
        seen.push(document.getElementById('root')?.textContent ?? '')
      }).observe(document, { childList: true, subtree: true, characterData: true })
    })
    await open(at)
    await page.getByText(held).first().waitFor()
    const seen = await page.evaluate(() => (window as unknown as { seen: string[] }).seen)
    // Shows that the recorder was working; with an empty record the next check would pass for no
    // reason.
    expect(seen.at(-1)).toContain(held)
    expect(seen.filter((text) => text.includes(wrong))).toEqual([])
  },
)

test('a tap on a tab or on Back shows the page before the router is updated; after several quick taps, the last one wins', async () => {
  const { page, seed, open } = await product.device(PHONE)
  await seed(deviceStorageWithLists([list([entry('captain')])]))
  await open()
  const hq = page.getByText('Edit List')
  await hq.waitFor()
  const tab = (name: string) => page.getByRole('tab', { name, exact: true })
  await tab('Lists').click()
  await button(page, 'Duplicate list').waitFor()
  await tab('HQ').click()
  await hq.waitFor()
  // Elements are fetched in advance, so that both can be clicked in one go, with no trip to the
  // test in between.
  const tabs = await Promise.all(['Lists', 'HQ'].map((name) => tab(name).elementHandle()))
  await page.evaluate((pressed) => {
    for (const button of pressed) (button as HTMLElement).click()
  }, tabs)
  // Wait long enough for the router to follow the taps, which takes it up to a tenth of a second.
  await page.waitForTimeout(300)
  expect(await tab('HQ').getAttribute('aria-selected')).toBe('true')

  await button(page, 'SIGN IN').click()
  await page.waitForURL('**/account*')
  await page.getByText('Welcome back').waitFor()
  const back = await button(page, 'Back').elementHandle()
  // The click and the check run in the same task, so the router has no chance to act between them.
  // The page of the HQ must therefore be made visible by the click itself.
  const shows = await hq.evaluate((text, pressed) => {
    ;(pressed as HTMLElement).click()
    return text.checkVisibility()
  }, back)
  expect(shows).toBe(true)
})

test('without a list, the Battle Sheets tab can’t be opened, but the other tabs can', async () => {
  const { page, open, seed, shot } = await product.device(TABLET)
  await seed(FIRST_START_DONE)
  await open()
  // The click is forced, as Playwright would otherwise wait for a disabled tab to become enabled.
  await page.getByRole('tab', { name: /^Battle Sheets, unavailable/ }).click({ force: true })
  expect(new URL(page.url()).pathname).toBe('/')
  await page.getByRole('tab', { name: /Lists/ }).click()
  await expect.poll(() => new URL(page.url()).pathname).toBe('/rosters')
  await shot('shell/lists-tablet')
})

test('a page that fails to render shows an error with a link to the HQ, 40k’s home page', async () => {
  const { page, open, seed, shot } = await product.device()
  await seed(FIRST_START_DONE)
  await open('/rosters?gallery=crash')
  await page.getByText('Something went wrong').waitFor()
  await page.getByText('A page that cannot be drawn').waitFor()
  await shot('shell/error')
  // The page fails again when it is drawn again, so the error has to return instead of leaving an
  // empty screen.
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('Something went wrong').waitFor()
  await page.getByRole('link', { name: 'Back to HQ' }).click()
  await page.getByText('Forge New List').waitFor()
  expect(new URL(page.url()).pathname).toBe('/')
})

test('a change of the colour mode restyles an open page completely', async () => {
  // Opens the HQ on a new device in the given scheme; 'auto' makes the app follow it.
  const standing = async (colorScheme: 'dark' | 'light') => {
    const device = await product.device(PHONE, { colorScheme })
    await device.seed({ ...FIRST_START_DONE, 'quorvel.prefs.mode': 'auto' })
    await device.open()
    await device.page.getByText('Forge New List').waitFor()
    return device.page
  }
  // Gives one text per element, in document order, so that two pages can be compared entry by
  // entry.
  const colours = (page: Page) =>
    page.evaluate(() =>
      Array.from(document.querySelectorAll('#root *'), (element) => {
        const style = getComputedStyle(element)
        return `${style.color} ${style.backgroundColor} ${style.backgroundImage} ${style.borderColor}`
      }),
    )
  // The second page was light from the start and serves as the model for the one that is switched.
  const [changed, fresh] = [await standing('dark'), await standing('light')]
  await changed.emulateMedia({ colorScheme: 'light' })
  const differing = async () => {
    const [one, other] = await Promise.all([colours(changed), colours(fresh)])
    // With different numbers of elements the comparison by index would be meaningless, so the
    // numbers are reported instead.
    if (one.length !== other.length) return [`${one.length} elements, not ${other.length}`]
    return one.filter((colour, at) => colour !== other[at])
  }
  // Parts of a page may be restyled later than others, so the comparison is repeated until nothing
  // differs.
  await expect.poll(differing, { timeout: 15_000 }).toEqual([])
})

test.each(['mouse', 'finger', 'finger on an iPhone'])(
  'the second tap of a %s doesn’t hit what the first one opened',
  async (by) => {
    const onIphone = by.endsWith('iPhone')
    const { page, open, seed } = await product.device(PHONE, onIphone ? { userAgent: IPHONE } : {})
    // An iPhone doesn't count taps: `detail` is always 1.
    if (onIphone)
      await page.addInitScript(() => Object.defineProperty(UIEvent.prototype, 'detail', { value: 1 }))
    await seed(FIRST_START_DONE)
    await open('/roster/new')
    const tile = page.getByText('Chaos Knights')
    await tile.waitFor()
    // The place is measured before the first tap, since the tile may be covered afterwards.
    const { x, y } = (await tile.boundingBox())!
    if (by === 'mouse') await page.mouse.dblclick(x, y)
    // Send both taps at once: a finger doesn't wait until a busy page has answered the first one.
    else await Promise.all([page.touchscreen.tap(x, y), page.touchscreen.tap(x, y)])
    const question = page.getByText('Muster This Army?')
    await question.waitFor()
    // The question must still be open after half a second; a second tap that got through would
    // have hit the backdrop and closed it.
    await page.waitForTimeout(500)
    expect(await question.isVisible()).toBe(true)
    // A later tap in the same place hits the backdrop, and closes “Muster This Army?”.
    await page.mouse.click(x, y)
    await question.waitFor({ state: 'hidden' })
  },
)

test('a finger that only rests on a link sends no request and stores nothing', async () => {
  const { page, open, seed } = await product.device()
  await seed(deviceStorageWithLists([list([entry('boyz')], { name: 'Horde' })]))
  const asked: string[] = []
  page.on('request', (request) => {
    // Ignore the service's settings, which are fetched once in any case.
    if (/\/(rest|auth)\/v1\/(?!app_config)/.test(request.url())) asked.push(request.url())
  })
  // Playwright's own tap goes down and up at once. To let a finger rest, the touch events are sent
  // directly to the browser.
  const finger = await page.context().newCDPSession(page)
  // Each case has a starting page, the name of the button and the beginning of the id of the page
  // it leads to.
  for (const [at, way, built] of [
    ['/', 'SIGN IN', 'account'],
    ['/', /^Community/, 'community'],
    ['/', /^Events/, 'events'],
    ['/', /^Start Battle/, 'battle/start'],
    ['/', /^Statistics/, 'stats'],
    ['/rosters', /^Horde/, 'roster/'],
  ] as const) {
    await open(at)
    const target = page.getByRole('button', { name: way }).first()
    // Waits until the button could be pressed, without touching it, so the storage is read from a
    // page that is ready.
    await target.click({ trial: true })
    const before = await page.evaluate(readStoredTexts)
    const { x, y, width, height } = (await target.boundingBox())!
    const touchPoints = [{ x: x + width / 2, y: y + height / 2 }]
    await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
    // The resting finger makes the app build the next page in advance. Waiting for it matters:
    // before that, the page had no chance to send or store anything.
    await page.locator(`[id^="${built}"]`).waitFor({ state: 'attached' })
    // Cancelled rather than lifted, so that the touch doesn't become a tap and open the page.
    await finger.send('Input.dispatchTouchEvent', { type: 'touchCancel', touchPoints: [] })
    // `way` is compared with itself only so that a failure names the button. `asked` is shared by
    // all the cases and has to stay empty throughout.
    expect([way, asked, await page.evaluate(readStoredTexts)]).toEqual([way, [], before])
  }
})
