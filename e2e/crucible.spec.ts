/*
 * Builds characters in the Crucible page and follows them into the army list. The first test goes
 * through the whole path by hand: catalog, options, name, list, later change, restart. The second
 * starts from a seeded list that already has three such characters, to check the limit and the
 * editing of an existing one. Both seed the device's storage before opening a page, since the app
 * reads its lists from there.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { list as emptyList, entry } from '../src/w40k/lists/testing'
import { deviceStorageWithLists, restart, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const option = (page: Page, key: string) => page.getByTestId(`option-${key}`)

test('a character created from "Add Unit" can be changed in the list, and is still there after a restart', async () => {
  const { page, shot, errors, seed, open } = await product.device()
  page.setDefaultTimeout(30_000)
  const list = emptyList([], { id: 'raid', name: 'Raid' })
  await seed(deviceStorageWithLists([list]))
  await open('/roster/raid')
  await button(page, 'Add Unit').last().click()
  await page.getByRole('textbox', { name: 'Search' }).fill('hordeboss')
  await shot('crucible/add')
  await page.getByTestId('archetype-hordeboss').click()

  const points = page.getByTestId('character-points')
  await points.getByText('75').waitFor()
  await shot('crucible/empty')
  const add = button(page, 'Add to army')
  // Nothing has been chosen yet, so the character can't be added.
  expect(await add.isDisabled()).toBe(true)
  await option(page, 'might-is-right').click()
  await option(page, 'doks-toolz').click()
  await option(page, 'choppa').click()
  await option(page, 'warbike').click()
  // The warbike adds 10 to the initial 75; taking it off again further down leads back to 75.
  await points.getByText('85').waitFor()
  await page.getByText('Twin dakkagun').last().waitFor()
  // The colon must not survive: the list shows “Käl Rex”. In a character's unitId, as in the next
  // test, colons separate the parts and the name comes last.
  await page.getByRole('textbox').fill('Käl: Rex')
  await shot('crucible/built')
  await page.getByText('Datasheet').last().scrollIntoViewIfNeeded()
  await shot('crucible/datasheet')
  await add.click()

  // The app returns to the catalog, and Back leads from there to the list.
  await page.getByTestId('add-points').getByText('85').waitFor()
  await page.getByText('(1 in this list)').waitFor()
  await button(page, 'Back').last().click()
  await page.getByText('Käl Rex').last().waitFor()
  await shot('crucible/list')

  await button(page, 'Edit Käl  Rex').click()
  await option(page, 'warbike').click()
  await points.getByText('75').waitFor()
  await button(page, 'Save character').click()
  const unit = page.getByTestId(/^unit-/)
  // Looked up inside the unit, since other places on the page can show the same number.
  await unit.getByText('75', { exact: true }).waitFor()
  await unit.getByRole('button', { name: 'Käl' }).first().click()
  await shot('crucible/changed')

  await restart(page)
  await page
    .getByTestId(/^unit-/)
    .getByText('75', { exact: true })
    .waitFor()
  expect(errors).toEqual([])
})

test('a fourth character is refused; an existing one can be changed, and keeps its name and stays the Warlord', async () => {
  const { page, shot, errors, seed, open } = await product.device()
  page.setDefaultTimeout(30_000)
  const hero = (name: string, more = {}) =>
    entry(name, { unitId: `crucible:hordeboss:choppa+might-is-right:${name}`, name, points: 75, ...more })
  const boyz = entry('boyz', { unitId: 'boyz', name: 'Boyz' })
  const marks = { warlord: true, nickname: 'Da Boss', attachedToUid: 'boyz' }
  const list = emptyList([boyz, hero('Ann', marks), hero('Bob'), hero('Cid')], { id: 'raid', name: 'Raid' })
  await seed(deviceStorageWithLists([list]))

  const creator = '/roster/crucible?id=raid&archetype=hordeboss'
  await open(creator)
  await option(page, 'might-is-right').click()
  await option(page, 'choppa').click()
  await page.getByText('3 Crucible characters are already in this army').waitFor()
  await shot('crucible/full')
  expect(await button(page, 'Add to army').isDisabled()).toBe(true)

  // With a uid the same page edits that character instead of adding one, so having three already
  // is no obstacle.
  await open(`${creator}&uid=Ann`)
  await option(page, 'rokkit-pack').click()
  // Shows that the new option has taken effect before the character is saved.
  await page.getByText('Stormboyz').last().waitFor()
  await button(page, 'Save character').click()
  await open('/roster/raid')
  const ann = page.getByTestId('unit-Ann')
  // These belong to the list entry and not to the options, so rebuilding the character must carry
  // them over.
  for (const mark of ['Ann', 'Da Boss', 'Warlord']) await ann.getByText(mark, { exact: true }).waitFor()
  await ann.scrollIntoViewIfNeeded()
  await shot('crucible/edited')
  expect(errors).toEqual([])
})
