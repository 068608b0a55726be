/*
 * Follows bug reports from the form to the answer that comes back to the player, and checks who
 * gets to see the news of a release. The server's `/reports` page serves both ways: the tests read
 * from it what arrived and post answers to it. The notices are checked on two devices of one
 * player, where dismissing on one has to reach the other. Fixed pauses come before checks that
 * something is absent.
 */
import { expect, test } from 'vitest'
import { PATCH_NOTES } from '../src/app-services/news/patchNotes'
import { ANNOUNCEMENT_SEEN_KEY } from '../src/app-services/news/whatsNew'
import { list } from '../src/w40k/lists/testing'
import { signIn, signUp, unusedEmailAddress } from './accounts'
import {
  button,
  type Device,
  deviceStorageWithLists,
  FIRST_START_DONE,
  startServerAndBrowser,
  TABLET,
} from './harness'

const product = startServerAndBrowser()

const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)
/**
 * Gives the same bytes under any name, so that an uploaded picture can be compared with `PNG`
 * later.
 */
const shot = (name: string) => ({ name, mimeType: 'image/png', buffer: PNG })
/** A JPEG without pixels whose metadata says “home”. */
const PHOTO = {
  name: 'a.jpg',
  mimeType: 'image/jpeg',
  buffer: Buffer.from('ffd8fffe0006686f6d65ffda0002ffd9', 'hex'),
}

async function write({ page }: Device, message: string) {
  await page.getByLabel('What happened?').fill(message)
}

/** Answers the newest report with this message, as whoever runs the server would. */
async function answer(message: string, fields: Record<string, string>) {
  // Cuts the page at each form, takes the first part that contains the message and reads the
  // report's id from it. The message must therefore have been sent already and be distinctive;
  // without a match this throws.
  const page = await (await fetch(`${product.url}/reports`)).text()
  const form = page.split('<form').find((part) => part.includes(message))!
  const id = /name="id" value="([^"]+)"/.exec(form)![1]!
  await fetch(`${product.url}/reports`, { method: 'POST', body: new URLSearchParams({ id, ...fields }) })
}

test('the report form keeps its text and screenshots until the report has been sent, without the metadata of photos', async () => {
  const device = await product.device()
  const { page, open, seed, context } = device
  await seed(FIRST_START_DONE)
  await open()
  await button(page, 'Report a bug').click()
  await page.getByText('Data issue').click()
  // Nine characters, but only four without the spaces around them, so the form refuses the text as
  // too short.
  await write(device, '   four  ')
  await button(page, 'Send Report').click()
  await page.getByText('Tell us a little more, a few words at least.').waitFor()
  await device.shot('reports/form')

  await write(device, 'Boyz cost too much')
  const choosing = page.waitForEvent('filechooser')
  await button(page, '+ Screenshots').click()
  await (await choosing).setFiles([PHOTO, shot('b.png')])
  await page.getByRole('img', { name: 'b.png' }).waitFor()
  // Builds the file inside the page, since a `File` can't be passed in from the test; the bytes
  // travel as base64. The event then imitates pasting a picture from the clipboard.
  await page.evaluate((base64) => {
    const bytes = Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([bytes], 'image.png', { type: 'image/png' }))
    document.dispatchEvent(new ClipboardEvent('paste', { clipboardData }))
  }, PNG.toString('base64'))
  // The pasted picture gets a name from its position, third after the two chosen files. With three
  // the form is full, so the button for adding more is gone.
  await page.getByRole('img', { name: 'screenshot-3.jpg' }).waitFor()
  expect(await button(page, '+ Screenshots').count()).toBe(0)

  await context.setOffline(true)
  await button(page, 'Send Report').click()
  await page.getByText('Could not send the report. Check your connection and try again.').waitFor()
  await device.shot('reports/offline')
  await context.setOffline(false)
  // Sends again without filling in anything, so the three attached screenshots must have survived
  // the failed attempt.
  await button(page, 'Send Report').click()
  await page.getByText('3 screenshots attached.').waitFor()
  await device.shot('reports/sent')

  const reports = await (await fetch(`${product.url}/reports`)).text()
  const pictures = [...reports.matchAll(/src="([^"]+)"/g)].map(async ([, path]) =>
    Buffer.from(await (await fetch(product.url + path)).arrayBuffer()),
  )
  // Takes the first two of the three pictures, in the order in which they were chosen: the photo,
  // then `b.png`.
  const [photo, picture] = await Promise.all(pictures)
  // The photo has lost the word in its metadata, while the PNG arrives byte for byte.
  expect([photo!.includes('home'), picture!.equals(PNG)]).toEqual([false, true])
})

test('both devices of a player show that two bug reports were answered; a question about a third report opens the report form', async () => {
  const email = unusedEmailAddress('reporter')
  const first = await product.device()
  await first.seed(FIRST_START_DONE)
  await signUp(product, first.page, email, 'Ann')
  for (const message of ['The clock stands still', 'A button for everything', 'Something is off']) {
    await first.open('/report-bug')
    await write(first, message)
    await button(first.page, 'Send Report').click()
    await first.page.getByText('You will get a notice in the app').waitFor()
  }
  const second = await product.device(TABLET)
  await second.seed(FIRST_START_DONE)
  await signIn(second, email)
  for (const { open, page } of [first, second]) {
    await open()
    await page.getByText('Forge New List').waitFor()
    // Lets both devices settle with the reports still unanswered, so that the notice has to reach
    // pages that are already open.
    await page.waitForTimeout(3000)
  }
  await answer('The clock stands still', { status: 'fixed', version: '1.2', resolution: 'It runs again.' })
  await answer('A button for everything', { status: 'wontfix' })
  for (const device of [first, second]) {
    await device.page.getByText('2 REPORTS UPDATED').waitFor()
    await device.shot(`reports/notice-${device === first ? 'phone' : 'tablet'}`)
  }
  let noted = 0
  await first.context.route('**/bug_reports?*', async (route) => {
    // Counts only PATCH requests, as the first condition stops the others. For the first one
    // `noted++` yields 0 and it passes at once; from the second on it yields 1 or more and the
    // request waits 1.5 seconds.
    if (route.request().method() === 'PATCH' && noted++) await first.page.waitForTimeout(1500)
    await route.continue()
  })
  await button(first.page, 'Got it').click()
  await first.page.getByText('2 REPORTS UPDATED').waitFor({ state: 'hidden' })
  // By now the service has confirmed only one of the two reports. The notice must not return for the other.
  await first.page.waitForTimeout(700)
  expect(await button(first.page, /^(Got it|Saving…)$/).count()).toBe(0)
  // Nobody touches the second device; its notice goes because the first one dismissed it.
  await second.page.getByText('2 REPORTS UPDATED').waitFor({ state: 'hidden' })

  await answer('Something is off', { status: 'open', resolution: 'Which unit?' })
  await first.page.getByRole('button', { name: /^Answer the question about/ }).click()
  const field = first.page.getByLabel('What happened?')
  // The field starts with eight hexadecimal digits, a colon and a space, such as `0A1B2C3D: `, and
  // nothing after them, so the player can type the answer right away.
  await expect.poll(() => field.inputValue()).toMatch(/^[0-9A-F]{8}: $/)
  await first.page.getByText('3 reports filed').click()
  await first.shot('reports/history')
})

test('a returning player is shown what is new once, and a new player never', async () => {
  // Drops the key that marks the announcement as seen but keeps the saved list, which makes this a
  // returning player who hasn't read the news.
  const { [ANNOUNCEMENT_SEEN_KEY]: _, ...unread } = deviceStorageWithLists([list([], { name: 'Green Tide' })])
  const { page, open, seed, shot } = await product.device()
  await seed(unread)
  // Sets the clock one day, 86,400,000 ms, after the date of the first patch note, so the result
  // doesn't depend on the day on which the test runs.
  const now = Date.parse(PATCH_NOTES[0]!.date) + 86_400_000
  await page.clock.install({ time: now })
  await open()
  await page.getByText('What’s New').waitFor()
  await page.waitForTimeout(500)
  await shot('reports/whats-new')
  await button(page, 'See what changed').click()
  await page.getByText('What’s new in Quorvel.').waitFor()
  await page.waitForTimeout(500)
  await shot('reports/patch-notes')
  await open()
  await page.getByText('Green Tide').first().waitFor()
  // Allows the announcement four seconds to come up again before its absence is checked.
  await page.waitForTimeout(4000)
  expect(await page.getByText('What’s New').count()).toBe(0)

  const newcomer = await product.device()
  // Has answered the first questions but has no lists and no mark for the announcement, unlike the
  // returning player above.
  await newcomer.seed({ 'quorvel.gameSystem.v1': 'w40k-11e', 'quorvel.prefs.lookChosen': '1' })
  await newcomer.page.clock.install({ time: now })
  await newcomer.open()
  await newcomer.page.waitForTimeout(4000)
  expect(await newcomer.page.getByText('What’s New').count()).toBe(0)

  // “What’s New” stays hidden from new players even if they first open a link instead of the HQ.
  const invited = await product.device()
  await invited.seed({ 'quorvel.gameSystem.v1': 'w40k-11e', 'quorvel.prefs.lookChosen': '1' })
  await invited.page.clock.install({ time: now })
  await invited.open('/roster/new')
  // Creating a list leaves this device with one, as a returning player's would be, before it opens
  // the HQ for the first time.
  await invited.page.getByText('Chaos Knights').click()
  await button(invited.page, 'Create List').click()
  await button(invited.page, 'Rename List').waitFor()
  await invited.page.waitForTimeout(500)
  await invited.open()
  await invited.page.waitForTimeout(4000)
  expect(await invited.page.getByText('What’s New').count()).toBe(0)
})
