/*
 * Gives Chromium a film of a QR code as its camera and checks what scanning it opens. The film
 * must be written before the browser starts, because its path is a launch argument; its directory
 * is deleted after the tests. Camera access is missing at first and is granted halfway through.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, test } from 'vitest'
import { findChromium } from '../tools/workshop/chromium.mjs'
import { press } from './accounts'
import { qrCodeFilm } from './cameraFilm'
import { PHONE, startServerAndBrowser } from './harness'
import { player, signedInDevice } from './players'

const film = join(mkdtempSync(join(tmpdir(), 'camera-')), 'code.y4m')
// No such player exists, so the “No player goes by” message proves that the code was followed.
writeFileSync(film, qrCodeFilm('https://example.org/builder/#/u/Nobody_At_All'))
afterAll(() => rmSync(dirname(film), { recursive: true, force: true }))

const product = startServerAndBrowser({
  browserArgs: ['--use-fake-device-for-media-stream', `--use-file-for-fake-video-capture=${film}`],
  program: findChromium(),
})

test('a friend’s scanned code opens their page only once; without camera access, the player can grant it', async () => {
  const { page, open, shot, context } = await signedInDevice(product, await player(product, 'Sam'), PHONE)
  await open('/community?tab=friends')
  await press(page, 'Scan a Friend’s QR Code')
  await page.getByText('Camera access is needed to scan').waitFor()
  await shot('community/scanner-refused')
  await context.grantPermissions(['camera'])
  await press(page, 'Grant Camera Access')
  await page.getByText('No player goes by @nobody_at_all').waitFor()
  // Leaves time for a second scan. That would open the page twice, and one step back would no
  // longer reach the friends tab.
  await page.waitForTimeout(500)
  await page.goBack()
  await page.getByText('Add a Friend', { exact: true }).waitFor()
  await page.getByText('Point at a club’s join code').waitFor({ state: 'detached' })
})
