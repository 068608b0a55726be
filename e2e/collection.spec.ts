import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { collectionOf, owned } from '../src/collection/testing'
import { entry, list } from '../src/w40k/lists/testing'
import {
  button,
  deviceStorageWithLists,
  FIRST_START_DONE,
  PHONE,
  restart,
  scrollUntilRendered,
  startServerAndBrowser,
  TABLET,
} from './harness'
import { player, signedInDevice } from './players'

const product = startServerAndBrowser()

const COLLECTION = 'quorvel.collection.v1:anon'
const boyz = (uid: string) => entry(uid, { unitId: 'boyz', name: 'Boyz', tierIndex: 1, points: 170 })
const waaagh = list([boyz('one'), boyz('two'), entry('boss', { unitId: 'warboss', name: 'Warboss' })], {
  id: 'waaagh',
  name: 'Da Green Wave',
})
const shelf = collectionOf(
  owned('boyz', 30, { name: 'Boyz', hobby: { painted: 12, built: 8 }, label: 'Da Red Ones' }),
  owned('nobz', 5, { name: 'Nobz' }),
  owned('meganobz', 7, { name: 'Meganobz', want: 3 }),
  owned('intercessor-squad', 10, { factionId: 'space-marines', name: 'Intercessor Squad' }),
  owned('gretchin', 10, { factionId: 'orks~display', name: 'Gretchin' }),
  { ...owned('~name', 0, { factionId: 'orks~display' }), name: 'Display Case' },
)

/** Waits until a sheet has faded in. */
const settled = (page: Page) => page.waitForTimeout(400)

test('boxes can be added to an empty collection, and are still there after a restart', async () => {
  const { page, seed, open, shot, errors } = await product.device(PHONE)
  await seed(FIRST_START_DONE)
  await open('/')
  await page.getByText('Your models', { exact: true }).click()
  await page.getByText('Nothing Shelved Yet').waitFor()
  await settled(page)
  await shot('collection/empty')
  await button(page, 'Add Models').click()
  await page.getByText('Choose the faction whose models you are shelving.').waitFor()
  await settled(page)
  await shot('collection/factions')
  await button(page, 'Orks').click()
  await page.getByRole('textbox', { name: 'Search' }).fill('boyz')
  const row = page.getByTestId('shelve-boyz')
  await row.getByText('+ adds a box of 10').waitFor()
  await row.getByRole('button', { name: 'One more' }).click()
  await row.getByRole('textbox', { name: 'Boyz models owned' }).waitFor()
  expect(await row.getByRole('textbox').inputValue()).toBe('10')
  await row.getByRole('button', { name: 'Boyz wishlist' }).click()
  await row.getByText('WISHED ×10').waitFor()
  await settled(page)
  await shot('collection/add')
  await button(page, 'UNITS').click()
  await settled(page)
  await shot('collection/addUnits')
  await button(page, 'MODELS').click()
  await restart(page)
  await open('/collection')
  await page.getByTestId('shelved-boyz').waitFor()
  await settled(page)
  await shot('collection/first')
  expect(errors).toEqual([])
})

test('a shelf can be added, filled with a moved unit, locked, and turned into a list', async () => {
  const { page, seed, open, shot, errors } = await product.device(PHONE)
  await seed({ ...deviceStorageWithLists([waaagh]), [COLLECTION]: JSON.stringify(shelf) })
  await open('/collection')
  const nobz = page.getByTestId('shelved-nobz')
  await scrollUntilRendered(nobz)
  await nobz.getByRole('button', { name: 'Hobby progress' }).click()
  await nobz.getByRole('button', { name: 'ALL PAINTED' }).click()
  await nobz.getByRole('textbox', { name: 'Name for Nobz' }).fill('Da  Boss’s Own')
  await nobz.getByRole('button', { name: 'Add datasheet' }).click()
  await page.getByRole('textbox', { name: 'Search' }).fill('meganob')
  await settled(page)
  await shot('collection/alsoAs')
  await page.getByTestId('picker').getByText('Meganobz').click()
  await nobz.getByRole('button', { name: 'Remove Meganobz' }).waitFor()
  await settled(page)
  await nobz.scrollIntoViewIfNeeded()
  await shot('collection/open')
  await nobz.getByText('MOVE TO ANOTHER SHELF').click()
  await settled(page)
  await shot('collection/move')
  await button(page, 'To Display Case').click()
  await page.getByText('DISPLAY CASE · 15').waitFor()

  const fields = page.getByRole('button', { name: /^Fields up to/ }).first()
  await scrollUntilRendered(fields)
  await fields.click()
  await fields.scrollIntoViewIfNeeded()
  await shot('collection/fields')
  await button(page, 'Start a List From These').click()
  await settled(page)
  await shot('collection/start')
  await button(page, 'Create the List').click()
  await page.getByText('Orks Shelf').first().waitFor()
  await page.waitForTimeout(800)
  await shot('collection/startedList')
  await page.goBack()
  await button(page, 'Lock collection').click()
  await settled(page)
  await shot('collection/locked')
  expect(await page.getByRole('button', { name: 'One more' }).count()).toBe(0)
  await button(page, 'Unlock collection').click()
  await button(page, 'ARRANGE').click()
  await settled(page)
  await shot('collection/arrange')
  expect(errors).toEqual([])
})

test('a list shows which models the collection lacks, and the collection can add the models of a list', async () => {
  const { page, seed, open, shot, errors } = await product.device(PHONE)
  await seed({ ...deviceStorageWithLists([waaagh]), [COLLECTION]: JSON.stringify(shelf) })
  await open('/roster/waaagh')
  await page.getByText('Need').first().waitFor()
  await settled(page)
  await shot('collection/editor')
  await button(page, 'Collection').scrollIntoViewIfNeeded()
  await button(page, 'Collection').click()
  await settled(page)
  await shot('collection/editorPanel')
  await page.getByText('+ ADD UNIT').click()
  await page.getByRole('switch', { name: 'Only units in your collection' }).click()
  await page.getByText('4 units').waitFor()
  await settled(page)
  await shot('collection/catalog')
  await open('/collection')
  await button(page, 'FROM A LIST').click()
  await settled(page)
  await shot('collection/fromList')
  await button(page, 'Add the models of Da Green Wave to your Collection').click()
  await settled(page)
  await shot('collection/fromListShelf')
  await button(page, 'Add to Orks').click()
  await page.getByText('Already on your shelf').waitFor()
  expect(errors).toEqual([])
})

test('spreadsheet rows can be imported into the collection', async () => {
  const { page, seed, open, shot, errors } = await product.device(PHONE)
  await seed(FIRST_START_DONE)
  await open('/collection/import')
  await settled(page)
  await shot('collection/import')
  await page
    .getByRole('textbox', { name: 'Spreadsheet rows' })
    .fill(
      'Army,Datasheet,Qty,Assembled,Painted,Wish\nOrk,Boys,20,5,10,\nTau,Crisis Team,3,,,\nOrks,Nobz,,,,5',
    )
  await page.getByText('2 rows matched a datasheet').waitFor()
  await settled(page)
  await shot('collection/importRead')
  await button(page, 'Import 2 Rows').click()
  await button(page, 'Back To Collection').click()
  await page.getByTestId('shelved-boyz').waitFor()
  expect(errors).toEqual([])
})

test('a shared link shows anybody the current shelves until sharing is stopped', async () => {
  const ann = await player(product, 'Ann')
  const { page, open, shot, errors } = await signedInDevice(product, ann, PHONE)
  await open('/collection/add?faction=orks')
  const boyzRow = page.getByTestId('shelve-boyz')
  await scrollUntilRendered(boyzRow)
  await boyzRow.getByRole('button', { name: 'One more' }).click()
  await open('/collection')
  await button(page, 'GET A LINK').click()
  await settled(page)
  await shot('collection/share')
  await page.getByText('What I own').click()
  const link = await page.getByText('/builder/#/collection/shared/').innerText()
  await settled(page)
  await shot('collection/shared')
  await page.waitForTimeout(2500)

  const visitor = await product.device(TABLET)
  await visitor.seed(FIRST_START_DONE)
  await visitor.page.goto(link)
  await visitor.page.getByText('10 models').waitFor()
  await settled(visitor.page)
  await visitor.shot('collection/visitor')
  await button(page, 'STOP SHARING').click()
  await button(page, 'Stop sharing').click()
  await button(page, 'GET A LINK').waitFor()
  await visitor.page.reload()
  await visitor.page.getByText('Nothing Shared Here').waitFor()
  expect([errors, visitor.errors]).toEqual([[], []])
})

test('the collection also opens on a tablet', async () => {
  const { page, seed, open, shot } = await product.device(TABLET)
  await seed({ ...deviceStorageWithLists([waaagh]), [COLLECTION]: JSON.stringify(shelf) })
  await open('/collection')
  await page.getByTestId('shelved-boyz').first().waitFor()
  await settled(page)
  await shot('collection/tablet')
  await open('/collection/add?faction=orks')
  await page.getByTestId('shelf-total').waitFor()
  await settled(page)
  await shot('collection/addTablet')
})
