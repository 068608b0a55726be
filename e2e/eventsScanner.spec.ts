/*
 * Lets the app scan a QR code with a camera that Chromium fakes. A film of the code is written to
 * a temporary folder while this module loads, so it exists before the browser starts with its path
 * as an argument. One device then scans it from the events page and from the battle setup.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, test } from 'vitest'
import { findChromium } from '../tools/workshop/chromium.mjs'
import { press } from './accounts'
import { qrCodeFilm } from './cameraFilm'
import { waitForText } from './eventDevices'
import { FIRST_START_DONE, PHONE, startServerAndBrowser } from './harness'

const film = join(mkdtempSync(join(tmpdir(), 'camera-')), 'code.y4m')
writeFileSync(film, qrCodeFilm('https://example.org/builder/#/events/q7q7q7'))
afterAll(() => rmSync(dirname(film), { recursive: true, force: true }))

const product = startServerAndBrowser({
  browserArgs: ['--use-fake-device-for-media-stream', `--use-file-for-fake-video-capture=${film}`],
  program: findChromium(),
})

test('an event’s QR code can be scanned on the events page and in the battle setup', async () => {
  const { page, open, seed, shot, context } = await product.device(PHONE)
  await context.grantPermissions(['camera'])
  await seed(FIRST_START_DONE)
  await open('/events')
  await press(page, 'Scan Event QR Code')
  // The film has the code in lower case; the message shows it in upper case.
  await waitForText(page, 'No event found for code Q7Q7Q7.')
  await page.goBack()
  await waitForText(page, 'Join an Event')
  // Going back must also take the scanner's hint off the page.
  await page.getByText('Point at the organizer’s').waitFor({ state: 'detached' })
  await open('/battle/start')
  await press(page, 'SHOW ALL')
  await press(page, 'Scan QR')
  await waitForText(page, 'No event found for code Q7Q7Q7.')
  await shot('events/scanned')
})
