/*
 * Drives the Threat Range page in a browser, from the first choice of units to the saved state
 * after a restart. Each test takes a device from the shared `product`, fills its storage, and only
 * then opens an address whose query can preselect lists, factions or units. From there it acts as
 * a player would: pick in a sheet, flip a switch, read the summary. Figures are mostly judged by
 * comparing the summary's text before and after a change, so a reading has to be taken before the
 * step that alters it.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { army, battle } from '../src/w40k/battle/testing'
import { entry, list } from '../src/w40k/lists/testing'
import { button, deviceStorageWithLists, PHONE, restart, startServerAndBrowser } from './harness'
import { dismissSheets } from './popups'

const product = startServerAndBrowser()

/**
 * The uids tie this list to the links in the tests. `attachedToUid: 'u2'` joins the Captain to the
 * squad, which is why the first test expects “with Captain · 11 models” on the squad's side. The
 * Lieutenant is attached to nobody and carries an Enhancement, so that `auid=u3` opens an attacker
 * with an Enhancement to switch off.
 */
const LIST = list(
  [
    entry('u0', {
      unitId: 'captain',
      name: 'Captain',
      points: 80,
      attachedToUid: 'u2',
      enhancementName: 'Artificer Armour',
      enhancementDetachment: 'Gladius Task Force',
    }),
    entry('u2', { unitId: 'intercessor-squad', name: 'Intercessor Squad', tierIndex: 1, points: 150 }),
    entry('u3', {
      unitId: 'lieutenant',
      name: 'Lieutenant',
      points: 65,
      enhancementName: 'Adept of the Codex',
      enhancementDetachment: 'Gladius Task Force',
    }),
  ],
  {
    id: 'strike',
    name: 'Strike Force',
    factionId: 'space-marines',
    factionName: 'Space Marines',
    detachmentNames: ['Gladius Task Force'],
  },
)

/**
 * Returns the whole text, not one number. Tests keep it as a baseline and ask whether it changed
 * or came back, so they needn't know the exact damage figures.
 */
const summary = (page: Page) => page.getByTestId('summary').innerText()
/**
 * The exact match keeps a short name from hitting a longer one that contains it. `first()` is
 * needed because Playwright refuses to click a locator that matches several elements. The picker
 * must already be open.
 */
const picked = (page: Page, name: string) =>
  page.getByTestId('picker').getByText(name, { exact: true }).first().click()

/**
 * Storage is filled before the page opens, so the app finds the list when it starts. `texts` is
 * spread last: an entry with the same key replaces the one made from `LIST`, which lets a test
 * bring a running battle or its own preferences.
 */
async function opened(path: string, viewport = PHONE, texts: Record<string, string> = {}) {
  const device = await product.device(viewport)
  await device.seed({ ...deviceStorageWithLists([LIST]), ...texts })
  await device.open(path)
  return device
}

test('a squad’s damage against a chosen target is shown, with and without optional rules', async () => {
  // `roster=strike` and `uid=u2` name the list and the entry in it, not just a kind of unit.
  // Without them the page couldn't know about the attached Captain.
  const { page, shot, errors } = await opened(
    '/unit/intercessor-squad?faction=space-marines&edition=11e&roster=strike&uid=u2',
  )
  await button(page, /THREAT RANGE/i).click()
  const attacker = page.getByTestId('attacker')
  const defender = page.getByTestId('defender')
  await attacker.getByText('with Captain · 11 models', { exact: false }).waitFor()
  await shot('threat/attacker')

  await defender.getByRole('button', { name: /^Faction/ }).click()
  await picked(page, 'Orks')
  await defender.getByRole('button', { name: /^Unit/ }).click()
  await page.getByTestId('picker').getByLabel('Search').fill('boy')
  await picked(page, 'Boyz')
  await page.getByTestId('summary').waitFor()
  // Choosing a target adds switches for weapons and rules above it, so the page scrolls to keep the target in view.
  await expect.poll(async () => (await defender.boundingBox())?.y).toBeGreaterThan(0)
  // `boundingBox` measures from the top of the viewport, so the two polls together demand that the
  // target's upper edge lies in the top half of the screen. While there is no box the value is
  // undefined, the check fails, and the poll tries again.
  await expect.poll(async () => (await defender.boundingBox())?.y).toBeLessThan(PHONE.height / 2)
  await shot('threat/result')
  // The baseline for the rest of the test: it must come back after the switch is flipped twice,
  // and again after both rules were only read.
  const plain = await summary(page)

  // A switch changes the figures at once, and they stay in view.
  await attacker.getByRole('switch', { name: '+1 To Hit' }).click()
  await expect.poll(() => summary(page)).not.toBe(plain)
  await attacker.getByRole('switch', { name: '+1 To Hit' }).click()
  await expect.poll(() => summary(page)).toBe(plain)
  await shot('threat/switches')

  // A long press on a switch shows its rule. For a rule that isn't part of the calculation, a tap does.
  await attacker.getByRole('button', { name: /^Codex Discipline/ }).click()
  const rule = page.getByTestId('rule')
  await rule.getByText('Reference only: this one is not folded into the math.').waitFor()
  await shot('threat/rule')
  await rule.getByRole('button', { name: 'Close', exact: true }).click()
  // `delay` is the time between pressing and releasing the mouse button, which turns this click
  // into a long press. The summary is compared with `plain` afterwards, because a long press must
  // not also flip the switch.
  await attacker.getByRole('switch', { name: /^Bolter Discipline/ }).click({ delay: 800 })
  await rule.getByText('Datasheet Ability').waitFor()
  await rule.getByRole('button', { name: 'Close', exact: true }).click()
  await rule.waitFor({ state: 'detached' })
  expect(await summary(page)).toBe(plain)

  await button(page, 'Show the Math').click()
  await page
    .getByText(/average 1\.0 attacks per weapon/)
    .first()
    .waitFor()
  await page.getByRole('radio', { name: '500' }).click()
  const rolled = page.getByText(/^500 rolls/)
  // `innerText` waits until the line for 500 rolls exists, so `first` belongs to a finished run. A
  // different text after “Roll Again” proves that new dice were rolled.
  const first = await rolled.innerText()
  await button(page, 'Roll Again').click()
  await expect.poll(() => rolled.innerText()).not.toBe(first)
  await shot('threat/rolls')

  await attacker.getByRole('button', { name: /^Loadout/ }).click()
  await attacker.getByRole('button', { name: /^Loadout/ }).scrollIntoViewIfNeeded()
  await shot('threat/loadout')
  await page.getByRole('radio', { name: 'Fight' }).click()
  // `count()` answers at once without waiting, so it is polled until the page has redrawn itself
  // for the Fight phase, where Overwatch isn't offered.
  await expect.poll(() => attacker.getByRole('switch', { name: 'Overwatch' }).count()).toBe(0)
  await restart(page)
  // The attribute below is read right after the radio is found. Waiting for the summary first
  // makes sure that the saved attacker, target and phase are back on the page.
  await page.getByTestId('summary').waitFor()
  expect(await page.getByRole('radio', { name: 'Fight' }).getAttribute('aria-checked')).toBe('true')
  await attacker.getByText('with Captain', { exact: false }).waitFor()
  await defender.getByText('Boyz', { exact: true }).first().waitFor()
  expect(errors).toEqual([])
})

test('an attacker’s Enhancement can be switched off, until the unit is picked again', async () => {
  const { page, errors } = await opened('/threat-range?ar=strike&auid=u3')
  // The button's name starts with the label and goes on with the chosen value. Matching only the
  // start lets the same locator work for “Adept of the Codex” and for “None”, also after a
  // restart, since a locator searches anew each time it is used.
  const field = page.getByTestId('attacker').getByRole('button', { name: /^Enhancement/ })
  await field.getByText('Adept of the Codex').waitFor()
  await field.click()
  await picked(page, 'None')
  await field.getByText('None').waitFor()
  await restart(page)
  await field.getByText('None').waitFor()
  await page.goto('/')
  await page.getByRole('button', { name: /^Threat Range/ }).click()
  await field.getByText('None').waitFor()
  // Picking the Lieutenant again, though already chosen, is what ends the “None”: the Enhancement
  // from the list returns. Neither the restart nor the way through the start page may do that.
  await page.getByTestId('attacker').getByRole('button', { name: /^Unit/ }).click()
  await picked(page, 'Lieutenant')
  await field.getByText('Adept of the Codex').waitFor()
  expect(errors).toEqual([])
})

test('several attackers are calculated one by one and all together', async () => {
  // No list is named here, so the attacker comes from its faction and unit alone. The defender has
  // only a faction, so its unit must be picked before there is a summary to read.
  const { page, shot, errors } = await opened('/threat-range?af=space-marines&au=intercessor-squad&df=orks')
  const defender = page.getByTestId('defender')
  await defender.getByRole('button', { name: /^Unit/ }).click()
  await picked(page, 'Battlewagon')
  await page.getByTestId('summary').waitFor()
  // Attacker 1's own figures. They must be the same when it is selected again, whatever was added
  // after it.
  const alone = await summary(page)
  // A new attacker asks for its unit at once.
  await button(page, 'Add Attacker').click()
  await page.getByTestId('picker').getByLabel('Search').fill('terminator')
  await picked(page, 'Terminator Squad')
  // The digit after the comma matters: it appears in the label once the second attacker has a
  // result. Reading the summary sooner could catch it before the calculation.
  await page.getByRole('radio', { name: /^Attacker 2: Terminator Squad, \d/ }).waitFor()
  const edited = await summary(page)
  await page.getByRole('radio', { name: /^All Together/ }).click()
  await expect.poll(() => summary(page)).not.toBe(edited)
  await shot('threat/together')
  await page.getByRole('radio', { name: /^Attacker 1/ }).click()
  await expect.poll(() => summary(page)).toBe(alone)
  // Two attackers exist already, so the loop adds eight more, numbers 3 to 10. Each new one opens
  // the picker, which is closed without a choice, leaving for example “Attacker 3: Choose a Unit”.
  for (let count = 3; count <= 10; count++) {
    await button(page, 'Add Attacker').click()
    // Playwright clicks the middle of an element by default, where the sheet itself can lie over
    // the backdrop. The corner is free.
    await page.getByTestId('sheet-backdrop').click({ position: { x: 5, y: 5 } })
    await page.getByRole('radio', { name: `Attacker ${count}: Choose a Unit` }).waitFor()
  }
  await page.getByText('Up to 10 attackers.').waitFor()
  expect(await button(page, 'Add Attacker').getAttribute('aria-disabled')).toBe('true')
  await shot('threat/ten')
  expect(errors).toEqual([])
})

test('the Threat Range page opened from a battle has both lists chosen, and “Start Over” keeps them', async () => {
  const theirs = { ...army('orks', [{ name: 'Boyz', unitId: 'boyz' }]), name: 'Red Tide' }
  // `rosterId` has to equal the id of `LIST`, as this is how the battle finds the player's own
  // list. The opponent's list exists only inside the battle record.
  const running = battle({
    rosterId: 'strike',
    myFactionId: 'space-marines',
    opponentFactionId: 'orks',
    opponentArmy: theirs,
  })
  const { page, shot, errors } = await opened('/battle/track', PHONE, deviceStorageWithLists([LIST], running))
  await page.getByText('Your Turn').first().waitFor()
  await dismissSheets(page)
  await button(page, /^THREAT RANGE/i).click()
  const defender = page.getByTestId('defender')
  await defender.getByText('Red Tide').first().waitFor()
  expect(await page.getByRole('radio', { name: 'Build' }).count()).toBe(0)
  await defender.getByRole('button', { name: /^Defender/ }).click()
  await picked(page, 'Boyz')
  await page
    .getByTestId('attacker')
    .getByRole('button', { name: /^Attacker/ })
    .click()
  await shot('threat/listUnits')
  await page.getByTestId('picker').getByRole('button', { name: 'Details of Intercessor Squad' }).click()
  // Artificer Armour belongs to the Captain, not to the squad. Finding it in the squad's preview
  // shows that attached leaders are included.
  await page.getByTestId('preview').getByText('Artificer Armour', { exact: true }).waitFor()
  await shot('threat/preview')
  await page.getByTestId('preview').getByRole('button', { name: 'Close', exact: true }).click()
  await picked(page, 'Intercessor Squad')
  await page.getByTestId('summary').waitFor()
  await button(page, 'Start Over').click()
  await defender.getByText('Red Tide').first().waitFor()
  await page.getByTestId('attacker').getByText('Strike Force').first().waitFor()
  // The summary goes away because the units are cleared, while the names of both lists stay.
  expect(await page.getByTestId('summary').count()).toBe(0)
  await page.reload()
  await defender.getByText('Red Tide').first().waitFor()
  // Without a link from the battle, the page doesn't know the opponent's list, and asks for one.
  await page.goto('/threat-range')
  await defender.getByText('Choose a List').waitFor()
  expect(errors).toEqual([])
})

test('a battle of the 10th edition has no link to the Threat Range page', async () => {
  const { page } = await opened(
    '/battle/track',
    PHONE,
    deviceStorageWithLists([], battle({ edition: '10e' })),
  )
  await page.getByText('Your Turn').first().waitFor()
  await dismissSheets(page)
  // The Event Log is awaited first because `count()` doesn't wait: on a page still loading, a
  // missing link would prove nothing.
  await page.getByText('Event Log').first().waitFor()
  expect(await button(page, /^THREAT RANGE/i).count()).toBe(0)
})

test('if a link names an unknown faction, the Threat Range page asks the player to choose one', async () => {
  // `constructor` and `toString` are names that every plain JavaScript object inherits. Looking
  // them up in a table of factions by key can find a function instead of nothing, so they test
  // more than a random word would.
  const { page, errors } = await opened('/threat-range?df=constructor&af=toString&au=constructor')
  await page.getByTestId('defender').getByText('Choose a Faction').waitFor()
  await page.getByTestId('attacker').getByText('Choose a Faction').waitFor()
  expect(errors).toEqual([])
})

test('the Threat Range page says if the rules of a unit can’t be loaded, and can load them later', async () => {
  const { page, context } = await opened('/threat-range?af=space-marines&au=intercessor-squad&df=tyranids')
  await page.getByTestId('attacker').getByText('Intercessor Squad').first().waitFor()
  // The block is set after the page has opened with Tyranids as the target, so the failure strikes
  // when Orks are picked. It has to be lifted with the same pattern before “Try Again” can
  // succeed.
  await context.route('**/orks-*.js*', (route) => route.abort())
  const defender = page.getByTestId('defender')
  await defender.getByRole('button', { name: /^Faction/ }).click()
  await picked(page, 'Orks')
  await defender.getByRole('button', { name: /^Unit/ }).click()
  await picked(page, 'Battlewagon')
  await page.getByText(/^The rules of these units could not be loaded/).waitFor()
  await context.unroute('**/orks-*.js*')
  await button(page, 'Try Again').click()
  await page.getByTestId('summary').waitFor()
})

test('nothing is cut off with the largest text on a narrow phone', async () => {
  const side = (unitId: string, factionId: string) => ({
    source: 'build',
    factionId,
    unitId,
    activeStrats: [],
    disabledWeapons: [],
    enabledWeapons: [],
    customFx: [],
    showLoadout: false,
  })
  // The state the page saves between visits, written by hand. With both units in it, the page
  // opens with a summary and no clicks are needed.
  const last = {
    attacker: side('intercessor-squad', 'space-marines'),
    defender: side('boyz', 'orks'),
    phase: 'shooting',
    situation: { charged: true },
  }
  const { page, shot } = await opened(
    '/threat-range',
    { width: 360, height: 740 },
    {
      'quorvel.prefs.textScale': 'largest',
      'quorvel.prefs.threatRange': JSON.stringify({ favourites: [], last }),
    },
  )
  await page.getByTestId('summary').waitFor()
  await page.waitForTimeout(1000)
  // Each step scrolls 480 pixels on a screen 740 high, so neighbouring pictures overlap by 260. On
  // a long enough page they start at 0, 480, 960, 1440 and 1920. The mouse must be over the page
  // for the wheel to act on it.
  for (let n = 0; n < 5; n++) {
    await shot(`threat/large${n}`)
    await page.mouse.move(180, 500)
    await page.mouse.wheel(0, 480)
    await page.waitForTimeout(300)
  }
  // Compares right edges with the screen width of 360, plus one pixel for rounding. Scrolling down
  // doesn't change these edges, so elements outside the current view are checked as well. A
  // failure prints the start of each offending element's HTML.
  const wide = await page.evaluate(() =>
    [...document.querySelectorAll('#root *')]
      .filter((node) => node.getBoundingClientRect().right > 361)
      .map((node) => node.outerHTML.slice(0, 300)),
  )
  expect(wide).toEqual([])
})
