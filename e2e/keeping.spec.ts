/*
 * Runs the app in a browser and checks that a player's data isn't lost when an account is created,
 * when two battles meet at sign-in, when the storage is full, or when an iPhone's browser may
 * delete it. The tests share one server and browser, but each asks for its own device, fills that
 * device's storage, and only then opens the page to be checked. Results are read from the page
 * where the player would see them, and from the stored texts where the page can't prove them. The
 * records below refer to each other by id and name, so change them together.
 */
import { expect, test } from 'vitest'
import { testRoster } from '../src/killteam/testing'
import { battle } from '../src/w40k/battle/testing'
import { entry, list } from '../src/w40k/lists/testing'
import { createAccount, enterDisplayName, press, signIn, unusedEmailAddress } from './accounts'
import { readStoredTexts } from './deviceTexts'
import {
  button,
  deviceStorageWithLists,
  FIRST_START_DONE,
  IPHONE,
  PHONE,
  RUNNING_BATTLE_KEY,
  restart,
  SAVED_LISTS_KEY,
  startServerAndBrowser,
} from './harness'

const product = startServerAndBrowser()

const LIST = list([entry('u1', { unitId: 'boyz', name: 'Boyz', points: 80 })], {
  id: 'green',
  name: 'Green Tide',
  detachmentNames: ['War Horde'],
})
const TIME = '2026-03-07T12:00:00.000Z'
/**
 * The opponent and the round identify this battle later: Ana and round 2 here, Bo and round 1 in
 * the battle that competes with it.
 */
const RUNNING = battle({
  tracking: 'manual',
  rosterId: 'green',
  rosterName: 'Green Tide',
  myFactionId: 'orks',
  opponentName: 'Ana',
  opponentFactionId: 'necrons',
  round: 2,
  maxRound: 2,
})
/**
 * The opponent isn't Ana, so that the name Bo on the home page can come only from the log, not
 * from the running battle.
 */
const GAME = {
  id: 'g1',
  date: '2026-03-06',
  createdAt: TIME,
  updatedAt: TIME,
  opponentName: 'Bo',
  opponentFactionId: 'necrons',
  rosterName: 'Green Tide',
  myFactionId: 'orks',
  primaryMission: '',
  secondaryMission: '',
  result: 'win',
  myScore: 75,
  opponentScore: 60,
  pointsLimit: 2000,
}
const CUP = {
  id: 'tr-1',
  name: 'Winter Cup',
  date: '2026-03-06',
  rounds: 3,
  pointsLimit: 2000,
  createdAt: TIME,
}

test('an account created during a battle takes over the battle, the log and the tournaments, and signing out leaves none of them on the device', async () => {
  const { page, open, seed, shot, errors } = await product.device()
  await seed({
    ...deviceStorageWithLists([LIST], RUNNING),
    'quorvel.battles.v1:anon': JSON.stringify([GAME]),
    'quorvel.tournaments.v1:anon': JSON.stringify([CUP]),
  })
  await createAccount(product, page, unusedEmailAddress('kim'))
  await press(page, 'Got It')
  await enterDisplayName(page, 'Kim')
  await open('/')
  await button(page, /Resume Battle/).waitFor()
  // The word boundaries keep the pattern from matching “Boyz”, the unit in the seeded list.
  await page
    .getByText(/\bBo\b/)
    .first()
    .waitFor()
  await shot('keeping/hq')
  await open('/battle-stats')
  await page.getByText('Winter Cup').first().waitFor()

  await open('/account')
  await press(page, 'Sign Out')
  // Wait until signing out is done, because loading another page earlier could interrupt it.
  await page.getByText('Welcome back').waitFor()
  await open('/')
  await button(page, /Start Battle/).waitFor()
  const texts = await page.evaluate(readStoredTexts)
  const left = [RUNNING_BATTLE_KEY, SAVED_LISTS_KEY, 'quorvel.battles.v1:anon', 'quorvel.tournaments.v1:anon']
  // A key that is gone and a key that holds an empty array both count as empty. Any other text
  // fails, and the position in the array tells which key it was.
  expect(left.map((key) => texts[key] ?? '[]')).toEqual(['[]', '[]', '[]', '[]'])
  expect(errors).toEqual([])
})

test('a battle begun while signed out is put on hold if the account already has a battle, and either can be resumed', async () => {
  const { page, open, seed, shot } = await product.device()
  await seed(deviceStorageWithLists([LIST], RUNNING))
  const email = unusedEmailAddress('lea')
  await createAccount(product, page, email)
  await press(page, 'Got It')
  await enterDisplayName(page, 'Lea')
  await open('/account')
  await press(page, 'Sign Out')
  await page.getByText('Welcome back').waitFor()
  // Only the opponent and the rounds differ from the battle that the account has. `maxRound` is
  // lowered with `round`, as a battle in round 1 hasn't reached round 2.
  await seed({
    [RUNNING_BATTLE_KEY]: JSON.stringify({ ...RUNNING, opponentName: 'Bo', round: 1, maxRound: 1 }),
  })
  await signIn({ page, open }, email)
  await open('/')
  await page.getByText('Battle on Hold').waitFor()
  await shot('keeping/waiting')
  await page.getByRole('button', { name: /Battle against Bo/ }).click()
  // Round 1 proves that the battle against Bo was opened: the one against Ana would lead to round
  // 2.
  await page.waitForURL(/battle\/round\/1/)
  await open('/')
  // The two battles have changed places, so now the one against Ana is offered.
  await page.getByRole('button', { name: /Battle against Ana/ }).waitFor()
})

test('if the device’s storage is full, a running battle shows a warning, and its changes are stored once there is room', async () => {
  const { page, open, seed, shot } = await product.device()
  await seed(deviceStorageWithLists([LIST], RUNNING))
  await open('/battle/round/2')
  const up = button(page, /CP Gained up$/).first()
  await up.waitFor()
  // Storing fails only from here on, after the battle has been loaded. The page's title is the
  // switch, because the test can change it from outside while the replaced `put` reads it at each
  // call.
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype
    // This can't be an arrow function: `this` must be the object store on which `put` was called.
    IDBObjectStore.prototype.put = function (...args) {
      if (document.title === 'full') throw new DOMException('full', 'QuotaExceededError')
      return put.apply(this, args)
    }
    document.title = 'full'
  })
  await up.click()
  const notice = page.getByRole('alert').getByText('Your last changes aren’t saved yet')
  await notice.waitFor({ timeout: 1000 })
  await shot('keeping/full')
  await page.evaluate(() => {
    document.title = ''
  })
  // Nothing is tapped after the storage has room again, so the app has to repeat the write by
  // itself.
  await notice.waitFor({ state: 'detached', timeout: 10_000 })
  const stored = async () =>
    JSON.parse((await page.evaluate(readStoredTexts))[RUNNING_BATTLE_KEY] ?? '{}').cpLog?.length
  // One tap makes one entry. 0 or undefined would mean that the change was lost, and 2 that it was
  // stored twice.
  expect(await stored()).toBe(1)
})

test('without an account, players on iPhones are warned that their browser deletes its data, whether they install the app or not', async () => {
  const onIphone = () => product.device(PHONE, { userAgent: IPHONE })
  const { page, open, seed, shot, context } = await onIphone()
  // Init scripts run before the page's own scripts at each load, so the app can't call the real
  // `persist`. `Object.assign` returns the window, which `Boolean` turns into true, and leaves
  // `isKept` behind as a trace. A reload clears the trace, so it has to be checked before the
  // restart.
  await context.addInitScript(() => {
    navigator.storage.persist = async () => Boolean(Object.assign(window, { isKept: true }))
  })
  const warning = (where: typeof page) =>
    where.getByText(/^After a week without a visit, this browser deletes .* Sign in here, then in the app/)
  // Without a list there is nothing to lose yet, so the install offer must come without the
  // warning.
  await seed(FIRST_START_DONE)
  await open()
  await button(page, 'Install App').waitFor()
  expect(await warning(page).count()).toBe(0)
  await button(page, 'Not now').click()
  await page.waitForTimeout(500)

  // The install offer has been dismissed for good, and the device now has a list that could be lost.
  await seed(deviceStorageWithLists([LIST]))
  await open()
  await warning(page).waitFor()
  await shot('keeping/notice')
  // The app must also have asked for persistent storage, which the browser doesn't delete when the phone is full.
  await expect.poll(() => page.evaluate(() => 'isKept' in window)).toBe(true)
  await button(page, 'Got It').click()
  await restart(page)
  // `count` doesn't wait. Only once the home page is shown does a count of 0 mean that the warning
  // stays away.
  await button(page, 'Edit List').waitFor()
  expect(await warning(page).count()).toBe(0)
  await open('/settings')
  await button(page, /Install App/).click()
  await warning(page).waitFor()
  await shot('keeping/how-to')

  // A player who has read the warning in the install offer isn't warned again.
  const player = await onIphone()
  await player.seed(deviceStorageWithLists([LIST]))
  await player.open()
  await warning(player.page).waitFor()
  await player.shot('keeping/offer')
  await button(player.page, 'Not now').click()
  await restart(player.page)
  await button(player.page, 'Edit List').waitFor()
  expect(await warning(player.page).count()).toBe(0)

  // Players of Kill Team may never see the install offer on 40k's home page. So Kill Team's home page has its own
  // warning that the browser deletes their data.
  const specialist = await onIphone()
  await specialist.seed({
    ...FIRST_START_DONE,
    'quorvel.killteam.rosters.v1': JSON.stringify([testRoster('krieg', { teamId: 'death-korps' })]),
  })
  await specialist.open('/killteam')
  await warning(specialist.page).waitFor()

  // Without https, for example in a home network, the app can't be installed. Players are still warned that the browser
  // deletes their data.
  const guest = await onIphone()
  // This must be in place before the page is opened, as the app may read the value while it
  // starts.
  await guest.context.addInitScript(() => Object.defineProperty(window, 'isSecureContext', { value: false }))
  await guest.seed(deviceStorageWithLists([LIST]))
  await guest.open()
  await guest.page.getByText(/^After a week .* what you have made here\. Sign in, and your lists/).waitFor()
  await guest.shot('keeping/home-network')
})
