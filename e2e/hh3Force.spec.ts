/*
 * Drives the force editor in a real browser, from forging a force to filling, searching,
 * configuring and removing its units and detachments. Most tests build a force in memory, seed it
 * into a fresh device, open its page and then check what is shown or what was stored. One started
 * server and browser serves them all. The stored forces are read back through polling, because
 * saving may finish after the screen has changed.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { HH3Data } from '../src/hh3/data/records'
import { addDetachment } from '../src/hh3/lists/detachments'
import { setFillConfig } from '../src/hh3/lists/force'
import { setOaths } from '../src/hh3/lists/muster'
import type { HH3Roster } from '../src/hh3/lists/records'
import { testForce, withUnits } from '../src/hh3/testing/forces'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { group, weapon } from '../src/hh3/testing/records'
import { readStoredTexts } from './deviceTexts'
import { button, startServerAndBrowser, TABLET } from './harness'
import { HERESY_FORCES_KEY, heresyDevice } from './heresyDevice'

const product = startServerAndBrowser()

const FORCE = '/hh3/force/f'
/**
 * The given fields are spread last, so they win over the defaults. The id has to stay the same as
 * the last part of the FORCE path, or the page would open on a different force than the seeded
 * one.
 */
const force = (fields: Partial<HH3Roster> = {}) => testForce({ id: 'f', name: 'Pack', ...fields })
const slots = (page: Page) => page.getByTestId('slot')
/**
 * Text filters ignore case and match parts of words, so “Command” also finds a “High Command” row.
 * Callers pick with first or nth for that reason, and the match moves on when a row's text
 * changes.
 */
const rowOf = (page: Page, text: string) => slots(page).filter({ hasText: text })
/**
 * Returns the whole saved list, parsed afresh on each call. The exclamation mark checks nothing at
 * run time: before anything is saved under the key, JSON.parse throws.
 */
const stored = async (page: Page): Promise<HH3Roster[]> =>
  JSON.parse((await page.evaluate(readStoredTexts))[HERESY_FORCES_KEY]!)

test('a player forges a force, fills slots and adds the detachments that its units earn', async () => {
  const { page, open, shot, errors } = await heresyDevice(product)
  await open('/hh3')
  await button(page, 'Forge New Force').click()
  await button(page, 'Space Wolves').click()
  // The double click tests that a hasty player still gets a single force, which the stored count
  // of 1 confirms.
  await button(page, 'Muster The Force').dblclick()
  await page.getByRole('heading', { name: 'Space Wolves Force' }).waitFor()
  await expect.poll(async () => (await stored(page)).length).toBe(1)

  await page.getByText('Traitor allegiance only').waitFor()
  await page.getByRole('radio', { name: 'Traitor', exact: true }).click()
  await page.getByText('Traitor allegiance only').waitFor({ state: 'detached' })
  await page.getByText('0 aux · 0 apex earned').waitFor()
  await rowOf(page, 'Command').nth(1).getByRole('button').first().click()
  // The spaces and capitals are deliberate: the search has to trim its input and ignore case to
  // find Centurion.
  await page.getByRole('textbox', { name: 'Search' }).fill(' CENT ')
  await button(page, /^Centurion/).click()
  // The Centurion raises the auxiliary count from 0 to 2. Adding the Armoured Fist further down
  // spends one of them, which leaves 1.
  await page.getByText('2 aux · 0 apex earned').waitFor()
  await shot('hh3/editor')

  // Wait until the closed sheet has left the browser's history. If that happened later, it would close the next sheet.
  await page.waitForURL(/force\/hh3-[^?]*$/)
  await button(page, 'Add Detachment').click()
  await page.getByText('Officer Cadre · needs 1 apex').waitFor()
  await shot('hh3/add-detachment')
  await button(page, /^Allied Detachment/).click()
  await page.getByText('Choose The Allied Legion').waitFor()
  // The player's own legion must not be offered as an ally. The search stays inside the sheet
  // because the page behind it also shows the name. Counting does not wait, so the heading is
  // awaited first.
  expect(await page.getByTestId('add-detachment').getByText('Space Wolves').count()).toBe(0)
  await page.keyboard.press('Escape')
  await page.getByTestId('add-detachment').waitFor({ state: 'detached' })
  await button(page, 'Add Detachment').click()
  await button(page, /^Armoured Fist/).click()
  await page.getByText('1 aux · 0 apex earned').waitFor()
  await rowOf(page, 'Predator or Vindicator Only').first().getByRole('button').first().click()
  await page.getByText('2 eligible units · Predator or Vindicator Only').waitFor()

  await button(page, 'Back').last().click()
  await button(page, 'Back').last().click()
  await page.getByText('Active Force').waitFor()
  expect(errors).toEqual([])
})

test('removing an ally also removes the detachments that it has earned, after listing them', async () => {
  let allied = addDetachment(TEST_PACK, force(), 'allied', { legion: 'mechanicum' })
  // A key names the detachment, then the slot and its index. The ally just added is known as
  // allied-1, and the linked detachments below refer to it by that same key.
  allied = withUnits(allied, {
    'allied-1/Command#0': 'Thallax Magos',
    'allied-1/Command#1': 'Automata Magos',
  })
  for (let copies = 0; copies < 2; copies++) {
    allied = addDetachment(TEST_PACK, allied, 'armoured-fist', { linkedTo: 'allied-1' })
  }
  const { page, open, shot, errors } = await heresyDevice(product, [allied])
  await open(FORCE)
  await button(page, 'Remove Allied Detachment').click()
  await page
    .getByText(
      '2 mustered units are removed with it, including 2 linked detachments its Command fills funded (Armoured Fist, Armoured Fist). This cannot be undone.',
    )
    .waitFor()
  await shot('hh3/remove-ally')
  // last() takes the match that comes latest in the document, which has to be the button in the
  // confirmation rather than one on the page behind it.
  await button(page, 'Remove').last().click()
  // Three detachments go together: the ally and its two linked ones. The two that stay are those
  // the force had before the ally was added.
  await expect.poll(async () => (await stored(page))[0]!.detachments.length).toBe(2)
  expect(errors).toEqual([])
})

test('a force of 8 or more units can be searched', async () => {
  // Seven units are one short of the threshold, so no search box may appear yet. Duplicating a
  // Grey Pack makes the eighth.
  const seven = withUnits(force(), {
    'primary/High Command#0': 'Siege Marshal',
    'primary/Command#0': 'Centurion',
    'primary/Command#1': 'Wolf Captain',
    'primary/Troops#0': 'Line Squad',
    'primary/Troops#1': 'Grey Pack',
    'primary/Troops#2': 'Grey Pack',
    'primary/Transport#0': 'Armoured Carrier',
  })
  const { page, open, errors } = await heresyDevice(product, [seven])
  await open(FORCE)
  // Counting does not wait for the page. Without this line, the zero below would also pass on a
  // page that has not drawn its list.
  await slots(page).first().waitFor()
  const search = page.getByRole('textbox', { name: 'Search' })
  expect(await search.count()).toBe(0)
  await button(page, 'Duplicate Grey Pack').first().click()
  // Blank input has to act as no filter. More than 8 rows remain because empty slots are listed
  // beside the 8 units.
  await search.fill('   ')
  expect(await slots(page).count()).toBeGreaterThan(8)
  // Every word has to match, in any order and case, and the role counts as well as the name. Line
  // Squad is also in Troops but lacks “pack”, so the three Grey Packs are what is left.
  await search.fill('pack TRO')
  await page.getByText('Showing 3 of 8').waitFor()
  await expect.poll(() => slots(page).count()).toBe(3)
  await search.fill('xyz')
  await page.getByText('No units match “xyz”.').waitFor()
  expect(errors).toEqual([])
})

test.each([
  ['exactly at its limit', 500, '0 LEFT'],
  ['one point over it', 499, '+1 OVER'],
])('the points left or over the limit are shown for a force %s', async (_, pointsLimit, told) => {
  // These five units cost 500 points together. A limit of 500 therefore leaves 0, and a limit of
  // 499 is exceeded by 1, which pins down both sides of the boundary.
  const full = withUnits(force({ pointsLimit }), {
    'primary/High Command#0': 'Siege Marshal',
    'primary/Command#0': 'Centurion',
    'primary/Command#1': 'Line Champion',
    'primary/Troops#1': 'Grey Pack',
    'primary/Troops#2': 'Grey Pack',
  })
  const { page, open, shot } = await heresyDevice(product, [full])
  await open(FORCE)
  await slots(page).first().waitFor()
  // Wheel events go to whatever lies under the pointer, so the mouse is placed over the page
  // before it scrolls.
  await page.mouse.move(200, 500)
  await page.mouse.wheel(0, 700)
  await page.getByTestId('points-pill').getByText(told).waitFor()
  await shot('hh3/pill')
})

// The two widths sit on either side of the breakpoint: 768 is the first that shows the slot beside
// the list, and 767 still gives the unit a page of its own.
test.each([
  [768, true],
  [767, false],
])('in a window %i pixels wide, a slot opens beside the list: %s', async (width, beside) => {
  const { page, open, shot, errors } = await heresyDevice(product, [force()], {}, { ...TABLET, width })
  await open(FORCE)
  await rowOf(page, 'Troops').first().getByRole('button').click()
  await button(page, /^Line Squad/).click()
  // In the narrow window, choosing a unit does not lead to its page. The row has to be pressed
  // again, and the changed address proves that a separate page opened.
  if (!beside) {
    await rowOf(page, 'Line Squad').getByRole('button').first().click()
    await page.waitForURL(/force\/unit/)
    return
  }
  await page.getByText('Squad Size').waitFor()
  // Two quick clicks must add two models, and the points have to follow. A lost click would leave
  // the total short of 80.
  await button(page, 'More Line Trooper').dblclick()
  await expect.poll(() => page.getByTestId('unit-points').innerText()).toContain('80')
  await shot('hh3/beside')
  await button(page, 'Duplicate This Unit').click()
  await expect.poll(() => rowOf(page, 'Line Squad').count()).toBe(2)
  await button(page, 'Remove This Unit').click()
  await button(page, 'Remove').last().click()
  // Once the unit is gone, the pane beside the list offers the choices for the emptied slot
  // instead of closing.
  await page.getByRole('heading', { name: 'Choose Troops' }).waitFor()
  expect(errors).toEqual([])
})

test('a traitor force can take the corrupted rite and drop it again, but not while the force is locked', async () => {
  const { page, open, errors } = await heresyDevice(product, [force({ allegiance: 'traitor' })])
  await open(FORCE)
  const corrupted = page.getByRole('radio', { name: /^Legiones Hereticus Space Wolves/ })
  await corrupted.click()
  await expect.poll(async () => (await stored(page))[0]!.ritePackage).toBe('hereticus')
  // Only the corrupted rite allows the Wolf Court.
  await button(page, 'Fight under Wolf Court').click()
  await button(page, 'Fight under Warlord Detachment').waitFor()
  await page.getByRole('radio', { name: /^Legiones Astartes Space Wolves/ }).click()
  // The uncorrupted rite is stored as an absent field, not as a value of its own, so dropping the
  // corrupted one has to delete the entry.
  await expect.poll(async () => (await stored(page))[0]!.ritePackage).toBeUndefined()

  await button(page, 'Lock This Force').click()
  // The choice can still be pressed on a locked force, but it leads to a question about unlocking.
  // Cancelling has to leave the rite unselected.
  await corrupted.click()
  await page.getByText('Unlock “Pack” to change it.').waitFor()
  await button(page, 'Cancel').last().click()
  expect(await corrupted.getAttribute('aria-checked')).toBe('false')
  expect(errors).toEqual([])
})

test('an oath changes the slots; units that no longer fit are reported, not removed', async () => {
  const warband = withUnits(force({ legion: 'blackshields' }), { 'primary/Troops#0': 'Reaver Band' })
  const { page, open, shot, errors } = await heresyDevice(product, [warband])
  await open(FORCE)
  await button(page, 'Oaths of Moment').click()
  await page.getByRole('checkbox', { name: /^Only the Strong/ }).click()
  await page
    .getByText('Reaver Band: its slot is now a Elites slot and Reaver Band is not a Elites choice')
    .waitFor()
  await shot('hh3/oaths')
  // The unit stays in the same slot while the slot's role changes from Troops to Elites, so its
  // row is still found by name and now carries the new role.
  await rowOf(page, 'Reaver Band').getByText('Elites').waitFor()
  expect(errors).toEqual([])
})

test('the Logistical Benefit adds a slot of the player’s choice; choosing another slot asks before a unit is removed', async () => {
  const prime = withUnits(force(), { 'primary/Troops+#0': 'Line Squad' })
  const { page, open, shot, errors } = await heresyDevice(product, [prime], {}, TABLET)
  await open(FORCE)
  await rowOf(page, 'Line Squad').getByRole('button').first().click()
  await button(page, 'Prime Advantage').click()
  await page.getByRole('radio', { name: /^Logistical Benefit/ }).click()
  // Counted after the benefit is picked but before a role is, so the difference of 1 belongs to
  // the chosen slot alone.
  const before = await slots(page).count()
  await page.getByRole('radio', { name: 'Armour', exact: true }).click()
  await expect.poll(() => slots(page).count()).toBe(before + 1)
  await shot('hh3/advantage')
  await rowOf(page, 'Armour').getByRole('button').click()
  await button(page, /^Predator Squadron/).click()
  await rowOf(page, 'Line Squad').getByRole('button').first().click()
  await button(page, 'Prime Advantage').click()
  // Changing from Armour to Support takes away the slot that holds the Predator Squadron. The
  // player has to confirm, because the unit goes with it.
  await page.getByRole('radio', { name: 'Support', exact: true }).click()
  await page.getByText('1 mustered unit loses its slot with this choice').waitFor()
  await button(page, 'Remove').last().click()
  await expect.poll(() => rowOf(page, 'Predator Squadron').count()).toBe(0)
  await rowOf(page, 'Support').waitFor()
  expect(errors).toEqual([])
})

test('a reduced squad keeps its options and reports the excess; options no longer offered can be removed', async () => {
  let warband = withUnits(force({ legion: 'blackshields' }), {
    'primary/Troops#0': 'Reaver Band',
    'primary/Troops#1': 'Line Squad',
  })
  // This saved choice is one that the squad is not offered, so the editor lists it under its own
  // heading. Clearing the checkbox removes the choice, and the heading disappears with it.
  warband = setFillConfig(warband, 'primary', 'Troops#0', { choices: { 'Reaver#1': { 'Trench gun': 1 } } })
  // With 19 troopers the squad may carry 4 flamers. Taking one trooper away lowers the limit to 3,
  // yet the 4 flamers stay, so the editor shows “4 of 3” and reports an issue instead of dropping
  // a weapon.
  warband = setFillConfig(warband, 'primary', 'Troops#1', {
    modelCounts: { 'Line Trooper': 19 },
    choices: { 'Line Trooper#0': { Flamer: 4 } },
  })
  const { page, open, shot, errors } = await heresyDevice(product, [setOaths(warband)], {}, TABLET)
  await open(FORCE)
  await rowOf(page, 'Line Squad').getByRole('button').first().click()
  await page.getByText('4 of 4').waitFor()
  await button(page, 'Fewer Line Trooper').click()
  await page.getByText('4 of 3').waitFor()
  await page.getByTestId('unit-issues').waitFor()
  await shot('hh3/too-many')
  await rowOf(page, 'Reaver Band').getByRole('button').first().click()
  await page.getByText('No Longer Offered').waitFor()
  await page.getByRole('checkbox', { name: 'Trench gun' }).click()
  await page.getByText('No Longer Offered').waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})

test('a missing choice of weapons is listed as an issue that leads to it', async () => {
  // The pack is copied in depth because the turret group is written into it below. Changing
  // TEST_PACK itself would carry over into the other tests here.
  const pack: HH3Data = JSON.parse(JSON.stringify(TEST_PACK))
  const tank = pack.factions[0]!.units.find(({ name }) => name === 'Great Tank')!
  const guns = ['Great cannon', 'Great mortar'].map((name) => ({ name, weapon: weapon(name) }))
  // A minimum and maximum of 1 demand exactly one gun. The force is saved without a choice, so the
  // issue is there from the start.
  tank.models[0]!.weaponGroups = [group('Turret', guns, { min: 1, max: 1 })]
  const armed = withUnits(addDetachment(TEST_PACK, force(), 'lord-of-war'), {
    'lord-of-war-1/Lord of War#0': 'Great Tank',
  })
  // The device gets the changed pack as its data file, while the force was built from the
  // unchanged one. The two fit together because only the tank's weapon groups differ.
  const texts = { 'file:hh3-data.json': JSON.stringify(pack) }
  const { page, open, errors } = await heresyDevice(product, [armed], texts)
  await open(FORCE)
  await page.getByRole('button', { name: 'Great Tank: Turret: choose 1' }).click()
  await page.getByText('Great mortar').click()
  await page.getByTestId('unit-issues').waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})

test('units and detachments that the data no longer has can still be removed', async () => {
  // The list of detachments replaces the default one entirely. The names expected below, such as
  // Old Pack for old-pack and Gone for gone, follow from the ids, since the data has no entry to
  // take a name from.
  const lost = force({
    detachments: [
      {
        key: 'primary',
        defId: 'primary',
        fills: [
          {
            slotKey: 'Troops#0',
            role: 'Troops',
            prime: false,
            factionId: 'space-wolves',
            unitId: 'old-pack',
          },
          {
            slotKey: 'Beasts#9',
            role: 'Beasts',
            prime: false,
            factionId: 'space-wolves',
            unitId: 'old-beast',
          },
        ],
      },
      { key: 'gone-1', defId: 'gone', fills: [] },
    ],
  })
  const { page, open, shot, errors } = await heresyDevice(product, [lost])
  await open(FORCE)
  await shot('hh3/lost')
  for (const name of ['Old Pack', 'Old Beast']) {
    await rowOf(page, name).getByRole('button').click()
    await button(page, 'Remove This Unit').click()
    await button(page, 'Remove').last().click()
    // Waiting for the row to go makes sure that the first removal is finished before the next unit
    // is opened.
    await rowOf(page, name).waitFor({ state: 'detached' })
  }
  await button(page, 'Remove Gone').click()
  await button(page, 'Remove').last().click()
  // Removing units empties the primary detachment but keeps it, while the unknown detachment
  // disappears completely.
  await expect
    .poll(async () => (await stored(page))[0]!.detachments.map(({ key, fills }) => [key, fills.length]))
    .toEqual([['primary', 0]])
  expect(errors).toEqual([])
})

test('after a unit is duplicated on its own page, Back leads to the force', async () => {
  const one = withUnits(force(), { 'primary/Command#0': 'Line Champion' })
  const { page, open, errors } = await heresyDevice(product, [one])
  await open(FORCE)
  await rowOf(page, 'Line Champion').getByRole('button').first().click()
  await page.getByText('Fixed Loadout').waitFor()
  await button(page, 'Duplicate This Unit').click()
  // %23 is the encoded form of #, so this waits for the page of the copy, which took slot
  // Command#1.
  await page.waitForURL(/Command%231/)
  await button(page, 'Back').last().click()
  await expect.poll(() => rowOf(page, 'Line Champion').count()).toBe(2)
  // A single Back has to reach the force. Stopping at the first champion's page would mean that
  // duplicating had added a step to the history.
  await page.waitForURL(/force\/f$/)
  expect(errors).toEqual([])
})
