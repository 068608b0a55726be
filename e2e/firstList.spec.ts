/*
 * Covers players who have no list yet: they must be able to create one at the place that asks for
 * it, and come back there. The two tests with tables use devices that aren't signed in, and expect
 * the new 40k list or Horus Heresy force to be chosen already. The two tests with a signed-in
 * player expect it to be offered, and then pick it themselves.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createEvent, enterEvent } from './eventDevices'
import { button, deviceStorageWithLists, PHONE, startServerAndBrowser } from './harness'
import { heresyDevice } from './heresyDevice'
import { player, signedInDevice } from './players'

const product = startServerAndBrowser()

const press = (page: Page, name: string | RegExp) => button(page, name).click()
const pressInPicker = (page: Page, name: string) =>
  page.getByTestId('picker').getByRole('button', { name }).click()
/**
 * Steps back in the page's own history and doesn't wait for the result; the callers wait for what
 * must then appear.
 */
const goBack = (page: Page) => page.evaluate(() => history.back())

/**
 * Starts on the form for a new list and ends on the page from which the form was opened. Rename
 * List shows that the list has been created; going back before that could leave the form too
 * early.
 */
async function makeList(page: Page) {
  await page.getByPlaceholder('List name').fill('Fresh Box')
  await press(page, /^Necrons/)
  await page.getByTestId('muster').getByRole('button', { name: 'Create List' }).click()
  await button(page, 'Rename List').waitFor()
  await goBack(page)
}

// Each row gives the path, the buttons that lead to the picker, in order, and the button that
// proves the new list is chosen.
test.each([
  ['the battle setup', '/battle/start', [/^Next · /, /^Select a list/], /Fresh Box.*Tap to change army/],
  ['their army', '/battle/start', [/^Next · /, 'Choose From My Lists'], 'CLEAR'],
  ['the battle log', '/battle/new', [/^Select a list/], /^Fresh Box/],
])(
  'a player without lists can create the first one where a list is needed, and returns with it chosen: %s',
  async (_, path, way, chosen) => {
    const { page, seed, open, errors } = await product.device(PHONE)
    await seed(deviceStorageWithLists([]))
    await open(path)
    for (const step of way) await press(page, step)
    await pressInPicker(page, 'New List')
    await makeList(page)
    await button(page, chosen).waitFor()
    expect(errors).toEqual([])
  },
)

// The setup needs a force for either side, so its row has two entries and the loop creates two
// forces.
test.each([
  ['the battle log', '/hh3/record/new', [/^Space Wolves Force/]],
  ['the battle setup', '/hh3/battle/setup', [/, Chosen, Side One$/, /, Chosen, Side Two$/]],
])(
  'a first Horus Heresy force can be created where one is needed, and is then chosen: %s',
  async (_, path, chosen) => {
    const { page, open, errors } = await heresyDevice(product)
    await open(path)
    for (const made of chosen) {
      // The battle log offers New Force inside a picker, which has to be opened first; the setup
      // has the button on the page itself.
      if (path.endsWith('new')) {
        await press(page, /^Select a force.+/)
        await pressInPicker(page, 'New Force')
      } else await button(page, 'New Force').first().click()
      await press(page, 'Space Wolves')
      await press(page, 'Muster The Force')
      await page.getByRole('heading', { name: 'Space Wolves Force' }).waitFor()
      await goBack(page)
      await button(page, made).waitFor()
    }
    expect(errors).toEqual([])
  },
)

test('a first list created from an event is offered there, but not entered until the player picks it', async () => {
  const [host, ann] = [await player(product, 'Host'), await player(product, 'Ann')]
  const event = await createEvent(host)
  await enterEvent(event, ann, 'Ann')
  const { page, open, errors } = await signedInDevice(product, ann)
  await open(`/events/${event.code}`)
  await press(page, 'Choose My List')
  await press(page, 'New List')
  await makeList(page)
  await page.getByRole('radio', { name: /^Fresh Box/ }).click()
  await page.getByText('Playing Fresh Box.').waitFor()
  expect(errors).toEqual([])
})

test('a first list created from a club is offered there, but not added until the player picks it', async () => {
  const ann = await player(product, 'Ann')
  const club = { handle: `first_${Date.now().toString(36)}`, name: 'Dojo', kind: 'club', join_code: 'FIRSTX' }
  await ann.client
    .from('clubs')
    .insert({ ...club, join_policy: 'approval', created_by: ann.id })
    .throwOnError()
  const { page, open, errors } = await signedInDevice(product, ann)
  await open(`/community/club/${club.handle}`)
  await page.getByRole('tab', { name: 'ARMIES 0' }).click()
  await press(page, 'New List')
  await makeList(page)
  await press(page, /^Fresh Box/)
  // The tab counted 0 armies before; picking the list must raise that to 1.
  await page.getByRole('tab', { name: 'ARMIES 1' }).waitFor()
  expect(errors).toEqual([])
})
