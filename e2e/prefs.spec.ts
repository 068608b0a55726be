/*
 * Checks what follows a user from one browser to another through the account: a sort setting,
 * lists and models kept on the device, and the chosen look. Storage is seeded before the app
 * opens, because that decides which questions the app asks. Where something must not appear, the
 * tests first wait for an event or a fixed time, since an immediate check would pass too early.
 */
import { expect, test } from 'vitest'
import { collectionOf, owned } from '../src/collection/testing'
import { list } from '../src/w40k/lists/testing'
import {
  createAccount,
  enterDisplayName,
  press,
  signIn,
  signUp,
  unusedEmailAddress,
  userId,
} from './accounts'
import { type Device, FIRST_START_DONE, SAVED_LISTS_KEY, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

/**
 * `day` has to be a single digit, as the date puts a zero in front of it.
 */
const named = (name: string, day = 1) =>
  list([], { id: name, name, createdAt: `2026-01-0${day}T00:00:00.000Z` })

test('a setting changed in one browser shows in the other when the user comes back to it', async () => {
  const email = unusedEmailAddress('two')
  const [one, two] = [await product.device(), await product.device()]
  const lists = JSON.stringify([named('Aaa', 1), named('Zzz', 2)])
  await one.seed({ ...FIRST_START_DONE, [SAVED_LISTS_KEY]: lists })
  await createAccount(product, one.page, email)
  await press(one.page, 'Got It')
  await enterDisplayName(one.page, 'Lia')

  await two.seed(FIRST_START_DONE)
  await signIn(two, email)
  // A name that isn't displayed gives NaN. Comparisons with NaN are false, so `newestFirst` is
  // then false as well.
  const topOf = async ({ page }: Device, name: string) =>
    (await page.getByText(name, { exact: true }).last().boundingBox())?.y ?? Number.NaN
  const newestFirst = async (device: Device) => (await topOf(device, 'Zzz')) < (await topOf(device, 'Aaa'))
  for (const { open } of [one, two]) await open('/rosters')
  // Zzz was created a day after Aaa, so it stands on top until the sorting changes to A-Z.
  for (const device of [one, two]) await expect.poll(() => newestFirst(device)).toBe(true)

  // Listens before the click, so that a quick answer isn't missed. Waiting for it ensures that the
  // service has the new setting before the second browser asks.
  const sent = one.page.waitForResponse(
    (answer) => answer.url().includes('/user_prefs') && answer.request().method() === 'POST',
  )
  await one.page.getByText('A-Z', { exact: true }).click()
  await expect.poll(() => newestFirst(one)).toBe(false)
  await sent
  expect(await newestFirst(two)).toBe(true)
  // Stands in for the user returning to the tab. Until then the second browser keeps its old
  // order, as the line above checks.
  await two.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(() => newestFirst(two)).toBe(false)
  expect([...one.errors, ...two.errors]).toEqual([])
})

test('questions that are due at the same time are all asked, one after the other', async () => {
  const email = unusedEmailAddress('asked')
  const { page, seed, open, errors } = await product.device()
  await seed(FIRST_START_DONE)
  await createAccount(product, page, email)
  await page.getByText('Choose A Display Name').waitFor()

  const names = ['One', 'Two', 'Three', 'Four', 'Five', 'Six']
  const [held, ...others] = names.map((name) => named(name))
  const user = await userId(product, email)
  const shelf = (models: number) => JSON.stringify(collectionOf(owned('boyz', models)))
  // The device holds all six lists and 15 models, the account's own copy only the list One and 10
  // models. The difference gives the app something to offer.
  await seed({
    'quorvel.gameSystem.v1': '',
    'quorvel.prefs.lookChosen': '',
    [SAVED_LISTS_KEY]: JSON.stringify([held, ...others]),
    [`quorvel.rosters.v1:${user}`]: JSON.stringify([held]),
    'quorvel.collection.v1:anon': shelf(15),
    [`quorvel.collection.v1:${user}`]: shelf(10),
  })
  await open()

  const answers = new Map([
    ['Choose Your Game System', () => press(page, 'Switch to 11th Edition')],
    ['Choose Your Look', () => press(page, 'Continue')],
    [
      'Choose A Display Name',
      async () => {
        await enterDisplayName(page, 'Lia')
      },
    ],
    [
      'Keep Your Army Lists?',
      async () => {
        const offer = page.getByRole('dialog')
        // Four of the six names are spelled out and the other two only counted. The 5 models are
        // the 15 on the device less the 10 of the account.
        await offer.getByText('and 2 more').waitFor()
        await offer.getByText('5 models').waitFor()
        const shown = names.map((name) => offer.getByText(name, { exact: true }).count())
        expect(await Promise.all(shown)).toEqual([1, 1, 1, 1, 0, 0])
        await press(page, 'Add Them To My Account')
      },
    ],
  ])
  // Returns the titles that are visible at this moment, leaving out questions already answered,
  // since those are deleted from the map.
  const due = async () => {
    const shown: string[] = []
    for (const title of answers.keys()) if (await page.getByText(title).isVisible()) shown.push(title)
    return shown
  }
  // Exactly one question may be visible at a time, but their order is left open. The loop ends
  // only when each has been asked, so a question that never comes fails the poll.
  while (answers.size) {
    await expect.poll(due).toHaveLength(1)
    const [title = ''] = await due()
    await answers.get(title)!()
    await page.getByText(title).waitFor({ state: 'hidden' })
    answers.delete(title)
  }

  await open('/rosters')
  for (const name of names) await page.getByText(name, { exact: true }).first().waitFor()
  expect(errors).toEqual([])
})

test('the app doesn’t ask for a look that was chosen on another device, even if it still asks for the game system', async () => {
  const email = unusedEmailAddress('chosen')
  const first = await product.device()
  await first.seed(FIRST_START_DONE)
  await signUp(product, first.page, email, 'Lia')

  const { page, ...fresh } = await product.device()
  // Has to listen before signing in, which sets off the request. The stored look counts as known
  // only once the whole answer has arrived.
  const taken = page.waitForResponse((answer) => answer.url().includes('/user_prefs'))
  await signIn({ page, ...fresh }, email)
  await (await taken).finished()
  await press(page, 'Back')
  await press(page, 'Switch to 11th Edition')
  await page.getByText('Choose Your Game System').waitFor({ state: 'hidden' })
  // Gives a question about the look time to appear, because `count` looks just once.
  await page.waitForTimeout(1000)
  expect(await page.getByText('Choose Your Look').count()).toBe(0)
})
