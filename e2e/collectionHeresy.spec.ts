/*
 * Drives the Heresy collection in a browser, with a shelf of models and one force handed to the
 * device at the start. The long test adds a squad, starts a force from the shelf, then visits the
 * stored force and the roster list, with a screenshot at each stop. Its steps build on one
 * another, so their order matters. The second test repeats just the first screen at tablet size.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { collectionOf, owned } from '../src/collection/testing'
import { testForce, withUnits } from '../src/hh3/testing/forces'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { button, scrollUntilRendered, startServerAndBrowser, TABLET } from './harness'
import { heresyDevice } from './heresyDevice'

const product = startServerAndBrowser()

const COLLECTION = 'quorvel.collection.v1:anon'
const SHARED = TEST_PACK.factions[0]!
/**
 * The `!` after `find` means that a name absent from the pack's first faction makes this throw
 * while the file loads, before a test runs.
 */
const own = (name: string, models: number) =>
  owned(SHARED.units.find((unit) => unit.name === name)!.id, models, {
    factionId: SHARED.id,
    name,
    edition: 'hh3',
  })
/**
 * Three entries are marked as hh3 and hold 25 + 1 + 1 = 27 models. The Boyz aren't given that
 * edition, and their 10 models must stay out of the Heresy total checked below.
 */
const shelf = collectionOf(
  own('Line Squad', 25),
  own('Centurion', 1),
  own('Great Tank', 1),
  owned('boyz', 10, { name: 'Boyz' }),
)
/**
 * Line Squad is on the shelf and Grey Pack isn't, so the force has something to report as not
 * owned.
 */
const force = withUnits(testForce({ id: 'wolves', name: 'Wolves' }), {
  'primary/Troops#0': 'Line Squad',
  'primary/Troops#1': 'Grey Pack',
})

/** Waits until a sheet has faded in. */
const settled = (page: Page) => page.waitForTimeout(400)

test('Heresy models can be added as squads, are compared with a force, and can be turned into a force', async () => {
  const { page, open, shot, errors } = await heresyDevice(product, [force], {
    [COLLECTION]: JSON.stringify(shelf),
  })
  await open('/hh3/collection')
  await page.getByText('Fields up to').waitFor()
  await settled(page)
  await shot('collection/heresy')
  await button(page, 'Add Models').click()
  await page.getByText('Whose models are you shelving?').waitFor()
  await settled(page)
  await shot('collection/heresyLists')
  await button(page, 'Space Wolves').click()
  const row = page.getByTestId(/^shelve-.*gun-team/)
  await scrollUntilRendered(row)
  await row.getByText('+ adds a squad of 5').waitFor()
  await row.getByRole('button', { name: 'One more' }).click()
  // The 27 models on the shelf and the added squad of 5 make 32. With the Boyz counted it would be
  // 42.
  expect(await page.getByTestId('shelf-total').innerText()).toContain('32')
  await settled(page)
  await shot('collection/heresyAdd')
  await page.goBack()
  await page.goBack()

  const fields = page.getByRole('button', { name: /^Fields up to/ })
  await scrollUntilRendered(fields)
  await fields.click()
  await button(page, 'Start a Force From These').click()
  await settled(page)
  await page.getByRole('radio', { name: 'Space Wolves' }).waitFor()
  // Mechanicum isn't offered: it can't field units from the legions' shared list.
  expect(await page.getByRole('radio', { name: 'Mechanicum' }).count()).toBe(0)
  await page.getByText('Left out: ').scrollIntoViewIfNeeded()
  await shot('collection/heresyStart')
  await button(page, 'Create the Force').click()
  await page.getByText('Legiones Astartes Shelf').first().waitFor()
  await settled(page)
  await shot('collection/heresyStarted')

  await open('/hh3/force/wolves')
  await page.getByText('Not owned').waitFor()
  await scrollUntilRendered(button(page, 'Collection'))
  await button(page, 'Collection').click()
  await page.getByText('SHARE THE LIST').scrollIntoViewIfNeeded()
  await settled(page)
  await shot('collection/heresyForce')
  await page.getByText('Empty slot').first().click()
  await page.getByRole('switch', { name: 'OWNED' }).click()
  await settled(page)
  await shot('collection/heresyPick')
  await open('/hh3/rosters')
  await page.getByText('army list').waitFor()
  await settled(page)
  await shot('collection/heresyForces')
  // Compared at the end, so that errors gathered on the way through the screens above fail the
  // test.
  expect(errors).toEqual([])
})

test('the Heresy collection also opens on a tablet', async () => {
  const { page, open, shot } = await heresyDevice(
    product,
    [force],
    { [COLLECTION]: JSON.stringify(shelf) },
    TABLET,
  )
  await open('/hh3/collection')
  await page.getByText('Fields up to').waitFor()
  await settled(page)
  await shot('collection/heresyTablet')
})
