import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { entry, list } from '../src/w40k/lists/testing'
import { encodeRoom } from '../src/w40k/sharing/sharedArmy'
import { press } from './accounts'
import { filmOf } from './cameraFilm'
import { PHONE, restart, SETTLED, startProduct } from './harness'

const film = join(mkdtempSync(join(tmpdir(), 'camera-')), 'code.y4m')
afterAll(() => rmSync(dirname(film), { recursive: true, force: true }))

const product = startProduct([
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-video-capture=${film}`,
])

const LISTS = {
  green: list([entry('u1', { unitId: 'boyz', name: 'Boyz', points: 80 })], {
    id: 'green',
    name: 'Da Green Wave',
    detachmentNames: ['War Horde'],
    disposition: 'Take and Hold',
  }),
  tomb: list([entry('u2', { unitId: 'necron-warriors', name: 'Necron Warriors', points: 90 })], {
    id: 'tomb',
    name: 'Tomb Guard',
    factionId: 'necrons',
    factionName: 'Necrons',
    detachmentNames: ['Awakened Dynasty'],
    disposition: 'Take and Hold',
  }),
}

/** A phone in its battle setup, where the armies are chosen. */
async function atSetup(id: keyof typeof LISTS, options = {}) {
  const device = await product.device(PHONE, options)
  device.page.setDefaultTimeout(20_000)
  await device.seed({
    ...SETTLED,
    'quorvel.rosters.v1:anon': JSON.stringify([LISTS[id]]),
    'quorvel.activeRoster.v1:anon': id,
  })
  await device.open('/battle/start')
  await press(device.page, 'Next · Armies')
  return device
}

const synced = (page: Page) => page.getByText('✓ Synced').waitFor()

test('two phones: one scans the other’s code, and both begin the same battle', async () => {
  const ana = await atSetup('green')
  await press(ana.page, 'Auto Sync')
  const code = await ana.page.getByTestId('room-code').innerText()
  await ana.shot('room/code')
  writeFileSync(film, filmOf(encodeRoom(code)))

  const bo = await atSetup('tomb', { permissions: ['camera'] })
  await press(bo.page, 'Scan QR')
  for (const { page } of [ana, bo]) await synced(page)
  await bo.shot('room/synced')
  for (const { page } of [ana, bo]) await press(page, 'Done')
  await bo.page.getByText('Da Green Wave').first().waitFor()
  await bo.shot('room/opponent')
  // Started anew, Bo's phone goes back to the room.
  await restart(bo.page)
  await press(bo.page, 'Next · Armies')
  await bo.page.getByText('Da Green Wave').first().waitFor()
  await bo.page.getByText(/^Reconnecting to room/).waitFor({ state: 'hidden' })

  for (let step = 0; step < 3; step++) await ana.page.getByRole('button', { name: /^Next · / }).click()
  await ana.page.getByRole('radio', { name: 'Opponent' }).click()
  for (let step = 0; step < 2; step++) await ana.page.getByRole('button', { name: /^Next · / }).click()
  await ana.page.getByRole('radio', { name: 'You' }).click()
  await ana.page.getByTestId('begin-battle').click()
  await bo.page.getByText('That’s Right: Begin').waitFor()
  await ana.page.getByText(/has the details/).waitFor()
  await ana.shot('room/waiting')
  await bo.shot('room/proposal')
  await press(bo.page, 'That’s Right: Begin')
  for (const { page } of [ana, bo]) {
    await page.waitForURL('**/battle/round/1')
    await page.getByText('● LIVE').waitFor()
  }
  await bo.shot('room/round')
  expect([ana.errors, bo.errors]).toEqual([[], []])
}, 120_000)
