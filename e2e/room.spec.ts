import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { deflateRawSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { battle } from '../src/w40k/battle/testing'
import { crusadeForce, entry, list } from '../src/w40k/lists/testing'
import { encodeRoom } from '../src/w40k/sharing/sharedArmy'
import { press } from './accounts'
import { qrCodeFilm } from './cameraFilm'
import {
  type Device,
  deviceStorageWithLists,
  FIRST_START_DONE,
  PHONE,
  restart,
  startServerAndBrowser,
} from './harness'
import { game } from './players'
import { dismissSheets } from './popups'

const film = join(mkdtempSync(join(tmpdir(), 'camera-')), 'code.y4m')
afterAll(() => rmSync(dirname(film), { recursive: true, force: true }))

const product = startServerAndBrowser({
  browserArgs: [
    '--use-fake-ui-for-media-stream',
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-video-capture=${film}`,
  ],
})

const LISTS = {
  green: list([entry('u1', { unitId: 'boyz', name: 'Boyz', points: 80 })], {
    id: 'green',
    name: 'Da Green Wave',
    detachmentNames: ['War Horde'],
    disposition: 'Take and Hold',
  }),
  red: list([entry('u1', { unitId: 'boyz', name: 'Boyz', points: 80 })], {
    id: 'red',
    name: 'Da Red Wave',
    detachmentNames: ['War Horde'],
    disposition: 'Take and Hold',
  }),
  tomb: list([entry('u2', { unitId: 'flayed-ones', name: 'Flayed Ones', points: 90 })], {
    id: 'tomb',
    name: 'Tomb Guard',
    factionId: 'necrons',
    factionName: 'Necrons',
    detachmentNames: ['Awakened Dynasty'],
    disposition: 'Take and Hold',
  }),
  crypt: list([entry('u3', { unitId: 'flayed-ones', name: 'Flayed Ones', points: 90 })], {
    id: 'crypt',
    name: 'Crypt Guard',
    factionId: 'necrons',
    factionName: 'Necrons',
    detachmentNames: ['Awakened Dynasty'],
    disposition: 'Take and Hold',
  }),
  /** A Crusade force, and the army that was mustered from it. */
  dynasty: list([], { id: 'dynasty', name: 'Dynasty', factionId: 'necrons', crusade: crusadeForce() }),
  mustered: list([entry('u4', { unitId: 'flayed-ones', name: 'Flayed Ones', points: 90 })], {
    id: 'mustered',
    name: 'Dynasty · Incursion',
    factionId: 'necrons',
    factionName: 'Necrons',
    detachmentNames: ['Awakened Dynasty'],
    disposition: 'Take and Hold',
    crusadeArmyOf: 'dynasty',
  }),
  empty: list([], {
    id: 'empty',
    name: 'Nothing Yet',
    factionId: 'necrons',
    factionName: 'Necrons',
    detachmentNames: ['Awakened Dynasty'],
    disposition: 'Take and Hold',
  }),
}

/** A phone in its battle setup, where the armies are chosen. */
async function atSetup(id: keyof typeof LISTS, doubles = false, others: (keyof typeof LISTS)[] = []) {
  const device = await product.device(PHONE, { permissions: ['camera'] })
  device.page.setDefaultTimeout(20_000)
  await device.seed({
    ...deviceStorageWithLists([id, ...others].map((one) => LISTS[one])),
    'quorvel.activeRoster.v1:anon': id,
  })
  await device.open('/battle/start')
  if (doubles) await device.page.getByRole('radio', { name: 'Doubles 2v2' }).click()
  await press(device.page, 'Next · Armies')
  return device
}

/** Takes a picture once everything has finished opening. */
async function look({ page, shot }: Device, name: string) {
  await page.waitForTimeout(1000)
  await shot(`room/${name}`)
}

/** Joins the room with this code. `seat` is the button that chooses a side, such as “I’m their teammate”. */
async function typeCode(device: Device, code: string, seat?: string) {
  await press(device.page, 'Scan QR')
  await device.page.getByLabel('ROOM CODE').fill(` ${code.toLowerCase()} `)
  await press(device.page, 'Join')
  if (seat) await press(device.page, seat)
}

const NO_ROOM = qrCodeFilm('https://example.org')

/** Settles who defends and who goes first, and asks the others to begin. */
async function propose(page: Page) {
  const next = () => page.getByRole('button', { name: /^Next · / }).click()
  for (let step = 0; step < 3; step++) await next()
  await page.getByRole('radio', { name: 'Opponent' }).click()
  for (let step = 0; step < 2; step++) await next()
  await page.getByRole('radio', { name: 'You' }).click()
  await page.getByTestId('begin-battle').click()
}

/** Ticks the moves that have to be made before the first turn. */
const tickMoves = (page: Page) =>
  page
    .getByTestId('proposal')
    .getByRole('checkbox', { name: /^Flayed Ones/ })
    .click()

async function confirm(page: Page) {
  await tickMoves(page)
  await press(page, 'That’s Right: Begin')
}

const synced = (page: Page) => page.getByText('✓ Synced').waitFor()

test('two phones: one scans the other’s code, and both begin the same battle', async () => {
  const ana = await atSetup('green')
  await press(ana.page, 'Auto Sync')
  const code = await ana.page.getByTestId('room-code').innerText()
  await look(ana, 'code')
  writeFileSync(film, qrCodeFilm(encodeRoom(code)))

  const bo = await atSetup('mustered', false, ['dynasty'])
  await press(bo.page, 'Scan QR')
  for (const { page } of [ana, bo]) await synced(page)
  await look(bo, 'synced')
  for (const { page } of [ana, bo]) await press(page, 'Done')
  await bo.page.getByText('Da Green Wave').first().waitFor()
  await look(bo, 'opponent')
  // After a restart, Bo's phone goes back to the room.
  await restart(bo.page)
  await press(bo.page, 'Next · Armies')
  await bo.page.getByText('Da Green Wave').first().waitFor()
  await bo.page.getByText(/^Reconnecting to room/).waitFor({ state: 'hidden' })

  await propose(ana.page)
  await bo.page.getByText('That’s Right: Begin').waitFor()
  await ana.page.getByText(/has the details/).waitFor()
  await look(ana, 'waiting')
  await look(bo, 'proposal')
  // Ana's list has no Crusade points: Bo types them, and can correct them.
  const points = bo.page.getByRole('textbox', { name: "Opponent's Crusade points" })
  for (const typed of ['1', '12']) {
    await points.fill(typed)
    await points.blur()
  }
  await bo.page.getByText('You are the Underdog: take 2 Crusade Blessings.').waitFor()
  await bo.page.getByRole('checkbox', { name: 'Critical Objectives' }).click()
  // Ticking a box moves nothing on the page, so the next tap still hits the button.
  const begin = bo.page.getByText('That’s Right: Begin')
  const place = await begin.boundingBox()
  await tickMoves(bo.page)
  expect(await begin.boundingBox()).toEqual(place)
  // The note on what is missing is hidden now.
  expect(await bo.page.getByText('Before you can confirm').locator('..').getAttribute('aria-hidden')).toBe(
    'true',
  )
  await begin.click()
  for (const { page } of [ana, bo]) {
    await page.waitForURL('**/battle/round/1')
    await page.getByText('● LIVE').waitFor()
  }
  await look(bo, 'round')
  // The battle has the Crusade agenda that Bo ticked before confirming Ana's proposal.
  await bo.page.getByText('Critical Objectives').first().waitFor()
  expect([ana.errors, bo.errors]).toEqual([[], []])
})

test('if both players have tapped Auto Sync, one can still join with the other’s room code, and sees how their table settings differ', async () => {
  writeFileSync(film, NO_ROOM)
  const ana = await atSetup('green')
  await press(ana.page, 'Auto Sync')
  const code = await ana.page.getByTestId('room-code').innerText()

  const bo = await atSetup('tomb')
  // Browsers that opened the app over http have no access to a camera.
  await bo.page.evaluate(() => Reflect.deleteProperty(Navigator.prototype, 'mediaDevices'))
  await press(bo.page, 'Scan QR')
  await bo.page.getByText(/^Browsers only allow the camera on/).waitFor()
  await look(bo, 'no-camera')
  expect(await bo.page.getByRole('button', { name: 'Grant Camera Access' }).count()).toBe(0)
  await press(bo.page, 'CANCEL')
  await press(bo.page, 'Auto Sync')
  await look(bo, 'two-codes')
  await bo.page.getByLabel('ROOM CODE').fill(code)
  await press(bo.page, 'Join')
  for (const { page } of [ana, bo]) {
    await synced(page)
    await press(page, 'Done')
  }

  await ana.page.getByRole('button', { name: /^Next · / }).click()
  await press(ana.page, 'Draw')
  await ana.page.getByRole('button', { name: /^Next · / }).click()
  await ana.page.getByRole('radio', { name: 'Layout B' }).click()
  const notes = bo.page.getByTestId('table-notes')
  await notes.getByText(/set to Layout B, this one to Layout A/).waitFor()
  await notes.getByText(/this one to No Twist/).waitFor()
  await look(bo, 'table-notes')
  for (const left of [1, 0]) {
    await notes.getByRole('button').first().click()
    await expect.poll(() => notes.getByRole('button').count()).toBe(left)
  }
  await ana.page.getByTestId('table-notes').waitFor({ state: 'hidden' })
  expect([ana.errors, bo.errors]).toEqual([[], []])
})

test.each([
  ['joins by code', 'joins'],
  ['has created the room', 'creates'],
])(
  'a player who %s without a list gets the other’s army, and is linked once they have made a list',
  async (_, how) => {
    writeFileSync(film, NO_ROOM)
    const ana = await atSetup('green')
    const bo = await product.device()
    await bo.seed(FIRST_START_DONE)
    await bo.open('/battle/start')
    await press(bo.page, 'Next · Armies')
    const [host, guest] = how === 'joins' ? [ana, bo] : [bo, ana]
    await press(host.page, 'Auto Sync')
    await typeCode(guest, await host.page.getByTestId('room-code').innerText())
    await press(bo.page, 'Done')
    await bo.page.getByText('Da Green Wave').first().waitFor()
    await bo.page.getByText('Pick your army first to swap both ways.').first().waitFor()
    await bo.page.getByRole('button', { name: /^Select a list/ }).click()
    await press(bo.page, 'New List')
    await bo.page.getByRole('button', { name: 'Orks' }).click()
    await press(bo.page, 'Create List')
    await bo.page.getByText('Blitz Brigade').waitFor()
    await press(bo.page, 'Back')
    await synced(ana.page)
    expect([ana.errors, bo.errors]).toEqual([[], []])
  },
)

test('in a running battle Auto Sync fetches the opponent’s army, which can be applied to the battle', async () => {
  writeFileSync(film, NO_ROOM)
  const session = battle({ rosterId: 'green', rosterName: 'Da Green Wave', myFactionId: 'orks' })
  const ana = await product.device(PHONE)
  await ana.seed(deviceStorageWithLists([LISTS.green], session))
  await ana.open('/battle/start')
  await press(ana.page, 'Auto Sync')
  const code = await ana.page.getByTestId('room-code').innerText()
  const bo = await atSetup('tomb')
  await typeCode(bo, code)
  await synced(ana.page)
  await press(ana.page, 'Done')
  await ana.page.getByText(/^• Your opponent's army becomes Tomb Guard/).waitFor()
  expect(await ana.page.getByLabel('Opponent Name').inputValue()).toBe('Tomb Guard')
  await look(ana, 'running-battle')
  await press(ana.page, 'Apply to This Battle')
  await ana.page.getByText('Tomb Guard').first().waitFor()
  expect([ana.errors, bo.errors]).toEqual([[], []])
})

test('a phone set to another game type can adopt the opponent’s, and an army without units can be replaced before confirming', async () => {
  writeFileSync(film, NO_ROOM)
  const ana = await atSetup('green')
  await press(ana.page, 'Auto Sync')
  const code = await ana.page.getByTestId('room-code').innerText()
  const bo = await atSetup('empty', true, ['tomb'])
  await typeCode(bo, code, 'We’re the opposing pair')
  const clash = /^The other device is set to /
  for (const { page } of [ana, bo]) await page.getByText(clash).waitFor()
  await bo.shot('room/clash')
  await press(bo.page, 'Play 1v1')
  for (const { page } of [ana, bo]) {
    await synced(page)
    await press(page, 'Done')
  }

  await propose(ana.page)
  await bo.page.getByText('Before you can confirm: Your army has no units').waitFor()
  await bo.shot('room/missing')
  await press(bo.page, 'Set What Is Missing')
  await bo.page
    .getByRole('button', { name: /Nothing Yet/ })
    .first()
    .click()
  await bo.page
    .getByTestId('picker')
    .getByRole('button', { name: /Tomb Guard/ })
    .click()
  await ana.page.getByText(/has the details/).waitFor()
  await bo.shot('room/put-aside')
  await press(bo.page, 'Back to the Confirmation')
  await confirm(bo.page)
  for (const { page } of [ana, bo]) {
    await page.waitForURL('**/battle/round/1')
    await page.getByText('● LIVE').waitFor()
  }
  expect([ana.errors, bo.errors]).toEqual([[], []])
})

test('both opponents of a doubles battle confirm at the same moment: one tracks, and the other watches', async () => {
  writeFileSync(film, NO_ROOM)
  const ana = await atSetup('green', true)
  await press(ana.page, 'Auto Sync')
  const code = await ana.page.getByTestId('room-code').innerText()
  const [ash, bo, bea] = [
    await atSetup('red', true),
    await atSetup('tomb', true),
    await atSetup('crypt', true),
  ]
  await typeCode(ash, code, 'I’m their teammate')
  for (const phone of [bo, bea]) await typeCode(phone, code, 'We’re the opposing pair')
  for (const { page } of [ana, ash, bo, bea]) {
    await synced(page)
    await press(page, 'Done')
  }
  await propose(ana.page)
  await Promise.all([bo, bea].map(({ page }) => tickMoves(page)))
  const offered = (page: Page) => page.getByRole('button', { name: 'Watch the Battle Live' })
  // Bo and Bea confirm at the same time. Whoever is slower may already be offered to watch the battle instead.
  await Promise.all(
    [bo, bea].map(({ page }) => Promise.any([press(page, 'That’s Right: Begin'), offered(page).waitFor()])),
  )

  const watches = await Promise.any(
    [bo, bea].map(async (phone) => {
      await offered(phone.page).waitFor()
      return phone
    }),
  )
  const tracks = watches === bo ? bea : bo
  for (const { page } of [ana, tracks]) await page.getByText('● LIVE').waitFor()
  await press(watches.page, 'Watch the Battle Live')
  await watches.page.getByText('Linked to both trackers.').waitFor()
})

test('a player who types the code of a room whose battle is over is told so, and can open a new room', async () => {
  writeFileSync(film, NO_ROOM)
  const bo = await atSetup('tomb')
  await bo.seed({ 'quorvel.battles.v1:anon': JSON.stringify([game('played', { roomCode: 'ABCDEF' })]) })
  await bo.open('/battle/start')
  await press(bo.page, 'Next · Armies')
  await typeCode(bo, 'ABCDEF')
  await bo.page.getByText(/was played in room ABCDEF/).waitFor()
  await press(bo.page, 'OK')
  await press(bo.page, 'Auto Sync')
  await bo.page.getByTestId('room-code').waitFor()
})

const LADS = { app: 'quorvel', v: 1, name: 'Da Lads', faction: 'orks', units: [{ name: 'Boyz' }] }
const LADS_SHARED = deflateRawSync(JSON.stringify({ n: 'Da Lads', f: 'orks', u: [{ i: 'boyz' }] }))

test.each([
  ['an army', JSON.stringify(LADS)],
  ['a list’s share code', `QVR1${LADS_SHARED.toString('base64')}`],
])(
  '%s can be scanned without a room, and this phone then shows the code of its own army',
  async (_, code) => {
    writeFileSync(film, qrCodeFilm(code))
    const bo = await atSetup('tomb')
    await press(bo.page, 'Scan QR')
    await bo.page.getByText('✓ Imported Da Lads').waitFor()
    await bo.page.getByTestId('qr-code').waitFor()
    await look(bo, 'own-army')
    await press(bo.page, 'Done')
    await look(bo, 'scanned')
    expect(await bo.page.getByLabel('Opponent Name').inputValue()).toBe('Da Lads')
  },
)

test('three phones in doubles: two track, and the third watches and plays its stratagems', async () => {
  // The fake camera shows a QR code that isn't a room's, so the players type the code.
  writeFileSync(film, qrCodeFilm('https://example.org'))
  const ana = await atSetup('green', true)
  await press(ana.page, 'Auto Sync')
  const code = await ana.page.getByTestId('room-code').innerText()

  const comes = async (id: keyof typeof LISTS, seat: string) => {
    const device = await atSetup(id, true)
    await press(device.page, 'Scan QR')
    await look(device, 'typed')
    await device.page.getByLabel('ROOM CODE').fill(` ${code.toLowerCase()} `)
    await press(device.page, 'Join')
    await look(device, 'seat-choice')
    await press(device.page, seat)
    return device
  }
  const ash = await comes('red', 'I’m their teammate')
  await ana.page.getByText('Your teammate: Da Red Wave').waitFor()
  await look(ana, 'seats')
  const bo = await comes('tomb', 'Just me against them')
  const phones = [ana, ash, bo]
  for (const { page } of phones) await synced(page)
  await look(ana, 'three-synced')
  await press(ana.page, 'Done')
  await press(ash.page, 'Done')
  await look(ash, 'armies')

  // Bo's phone still shows the message that the armies are synced, and gets the proposal all the same.
  await propose(ana.page)
  await look(bo, 'doubles-proposal')
  await confirm(bo.page)
  for (const { page } of [ana, bo]) await page.waitForURL('**/battle/round/1')
  await look(ash, 'teammate')
  await press(ash.page, 'Watch the Battle Live')
  await ash.page.getByText('Linked to both trackers.').waitFor()
  await look(ash, 'watch')

  const bravery = (state: string) => ash.page.getByRole('button', { name: `Insane Bravery: ${state}` })
  await bravery('1 CP').click()
  await bravery('SPENT').waitFor()
  // After a restart, the phone goes on watching the battle.
  await restart(ash.page)
  await ash.page.getByText('Your pair: Da Red Wave & Da Green Wave').waitFor()
  await bravery('SPENT').waitFor()
  // A card that Ana has drawn may ask Bo for a choice.
  await dismissSheets(bo.page)
  await bo.page
    .getByRole('button', { name: /, CP up$/ })
    .last()
    .click()
  await ash.page.getByTestId('pair-opponent').getByText('2', { exact: true }).waitFor()
  await look(ash, 'watch-again')
  // Even on a phone that has none of the armies, the link shows who is playing.
  const guest = await product.device()
  await guest.seed(deviceStorageWithLists([]))
  await guest.open(ash.page.url())
  for (const pair of ['Your pair: Da Green Wave', 'Their pair: Tomb Guard'])
    await guest.page.getByText(pair).waitFor()

  await dismissSheets(ana.page)
  await press(ana.page, 'ABANDON')
  await press(ana.page, 'Abandon')
  await ash.page.getByText('The battle has ended.').waitFor()
  await press(ash.page, 'Back to Setup')
  await press(ash.page, 'Next · Armies')
  await ash.page.getByRole('button', { name: 'Auto Sync' }).waitFor()
  expect(phones.flatMap(({ errors }) => errors)).toEqual([])
})
