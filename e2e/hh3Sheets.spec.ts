/*
 * Checks the datasheets as seen from a force, from a link and from a faction's unit list. The
 * tests share a force of three units, built by `pack`, and vary what surrounds it: a chosen
 * weapon, a lock, or changed game data. What a datasheet shows depends on the slot and legion that
 * it is opened with, so some tests open addresses directly to control exactly those.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { HH3Data } from '../src/hh3/data/records'
import { setFillConfig } from '../src/hh3/lists/force'
import type { HH3Roster } from '../src/hh3/lists/records'
import { testForce, withUnits } from '../src/hh3/testing/forces'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { group, weapon } from '../src/hh3/testing/records'
import { readStoredTexts } from './deviceTexts'
import { button, startServerAndBrowser, TABLET } from './harness'
import { HERESY_FORCES_KEY, heresyDevice } from './heresyDevice'

const product = startServerAndBrowser()

/**
 * Fields given by a test override the id and name, while the three slots stay the same; later
 * steps rely on which unit sits in `Troops#0` and `Troops#1`.
 */
const pack = (fields: Partial<HH3Roster> = {}) =>
  withUnits(testForce({ id: 'f', name: 'Pack', ...fields }), {
    'primary/Troops#0': 'Line Squad',
    'primary/Troops#1': 'Grey Pack',
    'primary/Command#0': 'Wolf Captain',
  })
/**
 * Reads the saved force instead of the page. The result is undefined for as long as the unit has
 * no notes, so callers have to poll.
 */
const notes = async (page: Page): Promise<string | undefined> => {
  const [force]: HH3Roster[] = JSON.parse((await page.evaluate(readStoredTexts))[HERESY_FORCES_KEY]!)
  return force!.detachments[0]!.fills.find(({ unitId }) => unitId === 'line-squad')!.notes
}

test('a unit of the force can be found, read with its loadout, and given notes', async () => {
  const armed = setFillConfig(pack(), 'primary', 'Troops#0', { choices: { 'Line Trooper#0': { Flamer: 1 } } })
  const { page, open, shot, errors } = await heresyDevice(product, [armed])
  await open('/hh3/datasheets')
  await button(page, /^Grey Pack/).waitFor()
  // No single phrase of the unit's name matches this: “tro” isn't part of “Line Squad” at all, so
  // the search has to look at more than names.
  await page.getByRole('textbox', { name: 'Search' }).fill('squad tro')
  await page.getByText('Showing 1 of 3').waitFor()
  await shot('hh3/sheets')
  await button(page, 'Line Squad, 65 points').click()
  // Goes four elements up from the heading to the block around it, so that Flamer is looked for in
  // the chosen loadout and not elsewhere on the datasheet. A change in the nesting of that block
  // means adjusting the number.
  const loadout = page.getByText('Chosen Loadout').locator('xpath=ancestor::*[4]')
  await loadout.getByText('Flamer', { exact: true }).waitFor()
  await page.getByRole('textbox', { name: 'Unit Notes' }).fill('Hold the left')
  await shot('hh3/sheet-in-force')
  await button(page, 'Back').last().click()
  await expect.poll(() => notes(page)).toBe('Hold the left')
  expect(errors).toEqual([])
})

test('notes of a locked force can’t be edited, and a slot that now holds another unit shows the plain datasheet', async () => {
  const { page, open, errors } = await heresyDevice(product, [{ ...pack(), locked: true }])
  const slot = 'faction=legiones-astartes&roster=f&det=primary&slot='
  // The slot has to be encoded, since a bare `#` would start the fragment of the address and cut
  // the slot short.
  await open(`/hh3/unit/line-squad?${slot}${encodeURIComponent('Troops#0')}`)
  await page.getByText('No notes. Unlock the force to write some.').waitFor()
  // `Troops#1` holds the Grey Pack, so the slot no longer fits the Line Squad in the path. The
  // absence of notes is checked after two headings have appeared, as an unfinished page would lack
  // them too.
  await open(`/hh3/unit/line-squad?${slot}${encodeURIComponent('Troops#1')}`)
  await page.getByText('Wargear And Options').waitFor()
  await page.getByText('Special Rules').waitFor()
  expect(await page.getByText('Unit Notes').count()).toBe(0)
  expect(errors).toEqual([])
})

test('a legion’s own wargear is only shown for that legion, and on a tablet the datasheet opens beside the list', async () => {
  const gated = { name: 'Frost blade', legionGate: ['space-wolves'], weapon: weapon('Frost blade') }
  // Copies the shared pack down to the Centurion's first model and leaves `TEST_PACK` untouched
  // for the other tests. The new group offers one open weapon and one gated, so Sword proves that
  // the group is drawn while Frost blade is held back.
  const data: HH3Data = {
    ...TEST_PACK,
    factions: TEST_PACK.factions.map((faction) => ({
      ...faction,
      units: faction.units.map((unit) =>
        unit.name === 'Centurion'
          ? { ...unit, models: [{ ...unit.models[0]!, weaponGroups: [group('Blade', ['Sword', gated])] }] }
          : unit,
      ),
    })),
  }
  const texts = { 'file:hh3-data.json': JSON.stringify(data) }
  const { page, open, shot, errors } = await heresyDevice(product, [pack()], texts, TABLET)
  await open('/hh3/faction/legiones-astartes')
  await page.getByText('Pick a unit from the list and its datasheet opens here, beside it.').waitFor()
  await button(page, /^Centurion/).click()
  await page.getByText('Sword', { exact: true }).waitFor()
  expect(await page.getByText('Frost blade').count()).toBe(0)
  await shot('hh3/army-wide')
  // The same unit opened with the legion in the address now has to show the gated weapon.
  await open('/hh3/unit/centurion?faction=legiones-astartes&legion=space-wolves')
  await page.getByText('Frost blade').first().waitFor()
  expect(errors).toEqual([])
})
