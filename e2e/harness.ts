import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { type Browser, type BrowserContext, chromium, type Locator, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished } from 'vitest'
import { startServer } from '../server/server'
import { findHeadlessChromium } from '../tools/workshop/chromium.mjs'
import { FIRST_START_DONE, writeStoredTexts } from './deviceTexts'

export { FIRST_START_DONE }

export const PHONE = { width: 390, height: 844 }
export const TABLET = { width: 1024, height: 768 }

/** User agent of an iPhone's browser. */
export const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X) AppleWebKit/605.1.15 Version/18.5 Mobile/15E148 Safari/604.1'

export const WEB_DIR = join(import.meta.dirname, '..', 'dist', process.env.TEST_BUILD || 'test')
const SHOTS = join(import.meta.dirname, 'shots')
const QUIET = [
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // Optimising a page's code isn't worthwhile: the page is soon closed, and the next one can't reuse the result.
  '--js-flags=--no-maglev --no-turbofan --no-script-streaming',
]

export const SAVED_LISTS_KEY = 'quorvel.rosters.v1:anon'
export const RUNNING_BATTLE_KEY = 'quorvel.battleSession.v1:anon'

/** What the app has stored on a device with these lists. `battle` is the running battle. */
export const deviceStorageWithLists = (
  lists: readonly unknown[],
  battle?: unknown,
): Record<string, string> => ({
  ...FIRST_START_DONE,
  [SAVED_LISTS_KEY]: JSON.stringify(lists),
  ...(battle !== undefined && { [RUNNING_BATTLE_KEY]: JSON.stringify(battle) }),
})

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** Waits until the field has taken the focus by itself, then types into it. */
export async function typeOnceFocused(field: Locator, text: string): Promise<void> {
  await expect.poll(() => field.evaluate((place) => place === document.activeElement)).toBe(true)
  await field.page().keyboard.type(text)
}

/** Waits until the focus has moved into the dialog around the element. */
export const waitForDialogFocus = (inWindow: Locator) =>
  expect
    .poll(() =>
      inWindow.evaluate((place) => place.closest('[aria-modal="true"]')?.contains(document.activeElement)),
    )
    .toBe(true)

export interface Device {
  page: Page
  context: BrowserContext
  /** Opens a path of the app and waits until it has started. */
  open(path?: string): Promise<void>
  /** Puts texts into the device's store before the app is opened. */
  seed(texts: Record<string, string>): Promise<void>
  /** Saves a screenshot in e2e/shots, for people to look at. `npm test` takes none. */
  shot(name: string): Promise<void>
  /** Exceptions and console errors since the page was opened. */
  errors: string[]
}

/** Waits until even a busy machine has written the last change, then reloads the app. */
export async function restart(page: Page): Promise<void> {
  await page.waitForTimeout(500)
  await page.reload()
}

/**
 * Expects `press` to change the text of the existing live region to `place`: screen readers don't announce the text of
 * a region that has only just been added.
 */
export async function expectAnnouncement(page: Page, press: () => Promise<unknown>, place: string) {
  const region = await page.getByTestId('place').elementHandle()
  await press()
  await expect.poll(() => region?.textContent()).toBe(place)
}

const SCROLLS = 40

/** Scrolls down, and up again, until the target appears: only rows near the viewport are rendered. */
export async function scrollUntilRendered(target: Locator) {
  const page = target.page()
  for (let step = 0; step < 3 * SCROLLS && !(await target.count()); step++) {
    await page.mouse.wheel(0, step < SCROLLS ? 200 : -200)
    await page.waitForTimeout(100)
    // Wait until the rows are rendered, which takes longer on a busy page.
    await page.evaluate(
      () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
    )
  }
}

export interface ServerAndBrowser {
  url: string
  browser: Browser
  dataDir: string
  /** A new device with an empty storage of its own. */
  device(
    viewport?: { width: number; height: number },
    options?: Parameters<Browser['newContext']>[0],
  ): Promise<Device>
}

interface ProductOptions {
  browserArgs?: readonly string[]
  program?: string
  /**
   * Lets the app fetch all pages in the background once the first one is shown, as it does for players. For tests of
   * what then works offline.
   */
  pagesAhead?: boolean
}

/** Starts the embedded backend with the built app, and a browser, for the tests of one file. */
export function startServerAndBrowser({
  browserArgs = [],
  program = findHeadlessChromium(),
  pagesAhead = false,
}: ProductOptions = {}): ServerAndBrowser {
  const product = {} as ServerAndBrowser
  let stop: () => Promise<void> = async () => {}

  beforeAll(async () => {
    const dataDir = mkdtempSync(join(tmpdir(), 'quorvel-'))
    const server = await startServer({ port: 0, dataDir, webDir: WEB_DIR })
    const browser = await chromium.launch({
      executablePath: program,
      args: [...QUIET, ...browserArgs],
    })
    stop = async () => {
      await browser.close()
      await server.close()
      rmSync(dataDir, { recursive: true, force: true })
    }
    Object.assign(product, {
      url: server.url,
      browser,
      dataDir,
      async device(...args: Parameters<ServerAndBrowser['device']>) {
        const made = await device(product, ...args)
        if (!pagesAhead)
          await made.context.addInitScript(() => Object.assign(globalThis, { pagesOnDemand: true }))
        return made
      },
    })
  })
  afterAll(() => stop())
  return product
}

/** Removes newer built-in methods: the app must run in browsers of early 2022 (tools/workshop/oldBrowsers.mjs). */
function forgetNewerCalls() {
  const forget = (owner: object, names: string[]) => names.map((name) => Reflect.deleteProperty(owner, name))
  forget(Array.prototype, ['toReversed', 'toSorted', 'toSpliced', 'with'])
  forget(Object, ['groupBy'])
  forget(Promise, ['withResolvers', 'try'])
  const steps = Object.getPrototypeOf(Object.getPrototypeOf([].values()))
  forget(steps, Object.getOwnPropertyNames(steps))
}

async function device(
  { browser, url }: ServerAndBrowser,
  viewport = PHONE,
  options: Parameters<Browser['newContext']>[0] = {},
): Promise<Device> {
  const context = await browser.newContext({
    viewport,
    baseURL: url,
    hasTouch: true,
    locale: 'en-GB',
    reducedMotion: 'no-preference',
    // Requests that a service worker answers can't be intercepted.
    serviceWorkers: 'block',
    ...options,
  })
  // On a busy machine, a page can take long to render.
  context.setDefaultTimeout(60_000)
  // Close the pages after each test: on a small machine, they would slow down the next ones.
  onTestFinished(async () => {
    if (context.isClosed()) return
    // Some routes may still be holding back an answer.
    for (const routed of [context, ...context.pages()]) await routed.unrouteAll({ behavior: 'ignoreErrors' })
    await context.close()
  })
  await context.addInitScript(forgetNewerCalls)
  const page = await context.newPage()
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(message.text())
  })
  return {
    page,
    context,
    errors,
    async open(path = '/') {
      await page.goto(path)
      await page.waitForSelector('#root > * *')
    },
    async seed(texts) {
      // Any file of the same origin gives access to the store without starting the app.
      await page.goto('/favicon.ico')
      await page.evaluate(writeStoredTexts, texts)
    },
    async shot(name) {
      if (process.env.NO_SHOTS) return
      const path = join(SHOTS, `${name}.png`)
      mkdirSync(dirname(path), { recursive: true })
      await page.screenshot({ path })
    },
  }
}
