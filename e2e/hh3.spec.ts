/*
 * Checks what the app does with Horus Heresy forces outside a battle: the first download of the
 * datasheets, the list of forces, the price on a card, and changes made in two windows. The
 * download test starts from a device without any data; the others use heresyDevice, which stores
 * the data pack and the forces before the app opens. Most checks read the page, but the last test
 * also reads the storage, where all forces share one entry.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { setFillConfig } from '../src/hh3/lists/force'
import type { HH3Roster } from '../src/hh3/lists/records'
import { testForce, withUnits } from '../src/hh3/testing/forces'
import { readStoredTexts } from './deviceTexts'
import { button, FIRST_START_DONE, restart, startServerAndBrowser } from './harness'
import { HERESY_FORCES_KEY, heresyDevice } from './heresyDevice'

const product = startServerAndBrowser()

/**
 * The id is also the name, so the tests can find a card by it.
 */
const force = (id: string, fields: Partial<HH3Roster> = {}) => testForce({ id, name: id, ...fields })

/** Names of the forces from top to bottom. Sorted by position, since the list reuses the elements of old rows. */
const names = (page: Page) =>
  page.getByTestId('list-name').evaluateAll((rows) =>
    rows
      .map((row) => ({ name: row.textContent, top: row.getBoundingClientRect().top }))
      .sort((a, b) => a.top - b.top)
      .map(({ name }) => name),
  )

/**
 * Finds a control inside the card of one force. The name must match exactly: otherwise “Alpha”
 * would also find the card of “Alpha (copy)”.
 */
const chip = (page: Page, name: string, label: string) =>
  page
    .getByTestId('list-card')
    .filter({ has: page.getByText(name, { exact: true }) })
    .getByLabel(label, { exact: true })

test('without a network, the first visit shows why the download failed, and offers the other games', async () => {
  const { page, context, seed, open, shot } = await product.device()
  await seed(FIRST_START_DONE)
  // `online` is read at every request for the manifest, so changing it is enough to let the next
  // try through. `arrived` holds back the datasheets until the size of the download has been seen.
  let online = false
  let arrive = () => {}
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve
  })
  await context.route('**/data/hh3-manifest.json', (route) =>
    online
      ? route.fulfill({ json: { schemaVersion: 4, url: '/data/hh3.json', sha256: '0', bytes: 5_767_168 } })
      : route.abort(),
  )
  await context.route('**/data/hh3.json', async (route) => {
    await arrived
    await route.abort()
  })
  await open()
  await button(page, 'Switch to The Horus Heresy').click()
  await page.getByText('Download Failed').waitFor()
  await page.getByText('Couldn’t download the datasheets. Check your connection and try again.').waitFor()
  await shot('hh3/offline')
  online = true
  await button(page, 'Try Again').click()
  // The manifest gives 5,767,168 bytes, which is 5.5 × 1024 × 1024.
  await page.getByText('(5.5 MB)').waitFor()
  await shot('hh3/download')
  // Lets the waiting request go on, and it is then aborted: a download that fails after the
  // manifest has arrived must show the same message.
  arrive()
  await page.getByText('Download Failed').waitFor()
  await button(page, 'Switch to 11th Edition').click()
  await page.getByText('Forge New List').waitFor()
})

test('forces can be copied, locked, deleted and sorted like 40k lists, and are still there after a restart', async () => {
  const forces = [
    force('Alpha', { createdAt: '2026-01-02' }),
    force('Beta', { createdAt: '2026-01-03' }),
    force('Gamma', { legion: 'mechanicum' }),
  ]
  // The newest force is expected first although another sort order is stored. Gamma belongs to
  // another legion, so it is missing from the names until the Mechanicum button is pressed.
  const { page, open, shot, errors } = await heresyDevice(product, forces, {
    'quorvel.prefs.rosterSort': 'disposition',
    'quorvel.gameSystem.v1': 'hh3',
  })
  await open()
  await page.getByRole('tab', { name: /Forces/ }).click()
  await expect.poll(() => names(page)).toEqual(['Beta', 'Alpha'])
  await chip(page, 'Alpha', 'Duplicate force').click()
  await expect.poll(() => names(page)).toEqual(['Alpha (copy)', 'Beta', 'Alpha'])
  await chip(page, 'Alpha (copy)', 'Lock force').click()
  await chip(page, 'Alpha (copy)', 'Delete force').click()
  await page.getByText('Unlock “Alpha (copy)” to delete it.').waitFor()
  await shot('hh3/locked')
  // This takes away the lock and nothing else: the deletion has to be asked for again, and then
  // confirmed.
  await button(page, 'Unlock').click()
  await chip(page, 'Alpha (copy)', 'Delete force').click()
  await button(page, 'Delete').click()
  await expect.poll(() => names(page)).toEqual(['Beta', 'Alpha'])

  // Switch to another game right after a change, and back.
  await button(page, /^Mechanicum, 1/).click()
  await chip(page, 'Gamma', 'Set as active force').click()
  await page.getByRole('tab', { name: /HQ/ }).click()
  await button(page, 'Switch to 11th Edition').click()
  await button(page, 'Switch to The Horus Heresy').click()
  // Checked before and after the restart: first the active force must outlast the change of game,
  // then it must turn out to have been stored.
  await page.getByText('Mechanicum · Loyalist').waitFor()
  await restart(page)
  await page.getByText('Mechanicum · Loyalist').waitFor()
  expect(errors).toEqual([])
})

test('a locked force shows its full price on its card even if the data now spells a model’s name differently', async () => {
  const squad = withUnits(force('Old', { locked: true }), { 'primary/Troops#0': 'Line Squad' })
  const old = setFillConfig(squad, 'primary', 'Troops#0', { modelCounts: { 'line trooper': 9 } })
  const { page, open, errors } = await heresyDevice(product, [old], { 'quorvel.gameSystem.v1': 'hh3' })
  await open()
  await page.getByRole('tab', { name: /Forces/ }).click()
  await page.getByTestId('list-card').getByText('110').waitFor()
  expect(errors).toEqual([])
})

test('two windows change two forces, and both changes stay', async () => {
  const { page, context, open } = await heresyDevice(product, [force('Alpha'), force('Beta')])
  await open('/hh3/rosters')
  // Pages of one context share their storage, so both windows work on the same stored forces.
  const other = await context.newPage()
  await other.goto('/hh3/rosters')
  await other.getByTestId('list-card').first().waitFor()
  await page.getByTestId('list-card').first().waitFor()
  await page.getByRole('switch', { name: 'Lock force' }).first().click()
  // `first` and `last` pick different cards, so neither window touches the force that the other
  // one locks.
  await other.getByRole('switch', { name: 'Lock force' }).last().click()
  // The first window must also show the lock set in the other one. The storage is checked as well:
  // a window that wrote back its old copy of the forces would wipe out the other's lock.
  await expect.poll(() => page.getByRole('switch', { name: 'Lock force', checked: true }).count()).toBe(2)
  await expect
    .poll(async () => {
      const stored: HH3Roster[] = JSON.parse((await page.evaluate(readStoredTexts))[HERESY_FORCES_KEY]!)
      return stored.filter(({ locked }) => locked).length
    })
    .toBe(2)
})
