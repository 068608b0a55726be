/*
 * Edits an army list in the browser and checks the page, the stored list or both. Most of the
 * tests build a list with `orks`, hand it to `editor`, which seeds a fresh device and opens the
 * list, and then work with the returned page. Units are addressed by uid, which follows from their
 * position in the seeded array. Changes reach storage with a delay, so stored values are mostly
 * polled. Several tests measure positions on the screen, because the editor must not move what the
 * player is touching.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { readStoredTexts } from './deviceTexts'
import {
  button,
  deviceStorageWithLists,
  PHONE,
  restart,
  SAVED_LISTS_KEY,
  startServerAndBrowser,
  TABLET,
  typeOnceFocused,
} from './harness'

const product = startServerAndBrowser()

/**
 * An old, fixed time, so that a test can tell from updatedAt whether the list has been written
 * again.
 */
const TIME = '2026-01-01T00:00:00.000Z'
/**
 * Points that a unit has in the seeded list, unless its entry says otherwise; a unit that isn't
 * named here gets 0.
 */
const PRICES: Record<string, number> = { boyz: 75, warboss: 85, painboy: 90, nobz: 105, stompa: 600 }

/** A unit of an Ork list: only its datasheet's id, or an object with further fields. */
type Entry = string | { unitId: string; [field: string]: unknown }

/**
 * `more` can replace the fields above it but not the units, which come last. In the same way, an
 * object entry can replace the uid, name or points derived for it. The second entry gets the uid
 * u1, for example.
 */
const orks = (units: Entry[], more: object = {}) => ({
  id: 'waaagh',
  name: 'Da Green Wave',
  factionId: 'orks',
  factionName: 'Orks',
  detachmentNames: [],
  dpLimit: 3,
  pointsLimit: 2000,
  createdAt: TIME,
  updatedAt: TIME,
  ...more,
  units: units.map((entry, at) => {
    const fields = typeof entry === 'string' ? { unitId: entry } : entry
    // The name is the id with a capital first letter, so “warboss” becomes “Warboss”.
    const name = fields.unitId.replace(/^./, (letter) => letter.toUpperCase())
    return { uid: `u${at}`, name, tierIndex: 0, points: PRICES[fields.unitId] ?? 0, ...fields }
  }),
})

/**
 * Returns once the list is on the page, so that tests can act at once. The address is fixed, so
 * the list has to keep the id “waaagh”.
 */
async function editor(list: object, viewport = PHONE) {
  const device = await product.device(viewport)
  await device.seed(deviceStorageWithLists([list]))
  await device.open('/roster/waaagh')
  await device.page.getByRole('button', { name: 'Rename List' }).waitFor()
  return device
}

/** Expands the detachments panel, which is collapsed when a list with detachments is opened. */
const openDetachments = (page: Page) => button(page, 'Detachments').click()
const issues = (page: Page) => page.getByTestId('issues')
const unit = (page: Page, uid: string) => page.getByTestId(`unit-${uid}`)

/**
 * Takes the first stored list, which suits a device that was seeded with a single one.
 */
const storedList = async (page: Page): Promise<Record<string, unknown>> =>
  JSON.parse((await page.evaluate(readStoredTexts))[SAVED_LISTS_KEY]!)[0]

test('each issue of a list disappears once it is fixed, and undo brings it back', async () => {
  const { page, shot, errors } = await editor(orks(['boyz', 'warboss', 'painboy']))
  const open = () => issues(page).innerText()
  /** Separates undo steps: edits in quick succession are undone together. */
  const pause = () => page.waitForTimeout(900)
  await shot('editor/issues')

  await page.getByRole('checkbox', { name: /^Bully Boyz/ }).click()
  await expect.poll(open).not.toContain('No detachment selected')
  // The detachment's only disposition is chosen automatically, and not as an undo step of its own.
  expect(await open()).not.toContain('No Force Disposition chosen')
  // Without this, the detachment and the Warlord could end up in one undo step, and the three
  // undos below would no longer match the three fixes.
  await pause()

  await button(page, 'Warboss').click()
  await shot('editor/unit-open')
  await unit(page, 'u1').getByRole('switch', { name: 'Set as Warlord' }).click()
  await expect.poll(open).not.toContain('No Warlord chosen')
  await pause()

  await button(page, 'Painboy').click()
  await unit(page, 'u2').getByText('Boyz', { exact: true }).click()
  // With its last issue fixed, the whole panel goes, so there is no text left to read.
  await expect.poll(() => issues(page).count()).toBe(0)
  await shot('editor/mended')

  // The reverse order of the fixes. A separate undo step for the automatic disposition would make
  // the last of these three undos fall short.
  for (const back of ['Painboy (Support) must be attached', 'No Warlord chosen', 'No detachment selected']) {
    await button(page, 'Undo').click()
    await expect.poll(open).toContain(back)
  }
  expect(errors).toEqual([])
})

test('a smaller game size shows only the errors that it would add, and removes nothing', async () => {
  const { page, shot } = await editor(
    orks(['stompa', 'stompa', 'boyz', 'warboss', 'warboss'], { pointsLimit: 2000 }),
  )
  await button(page, 'Game size, 2000 points. Change it.').click()
  await page.getByText('500', { exact: true }).click()
  await expect
    .poll(() => page.getByTestId('size-caption').innerText())
    .toBe('Combat Patrol · 1 DP · no Enhancements')
  const errors = page.getByTestId('new-errors')
  // Wait until the errors are shown, since they move the size buttons.
  await errors.waitFor()
  await page.getByText('1000', { exact: true }).click()
  // The excess is read from the page and then looked for in the list's heading, so preview and
  // result must agree. If the text doesn't match, the search is for “+undefined OVER”, and the
  // test fails.
  const told =
    /^AT 1000 PTS THIS LIST WOULD BE ILLEGAL\s+Over points limit by (\d+)\s+Nothing is removed/.exec(
      // The errors for 500 points may still be shown.
      await errors.filter({ hasText: '1000' }).innerText(),
    )
  await shot('editor/game-size')
  await button(page, 'Set Game Size').click()
  await page.getByText(`+${told?.[1]} OVER`).first().waitFor()
  // The list is too large now, but its five units are still there.
  expect(await page.getByText('Units · 5').count()).toBe(1)

  // An error that the list already has isn't listed as a new one.
  await button(page, 'Game size, 1000 points. Change it.').click()
  await page.getByText('500', { exact: true }).click()
  await page.getByText(/^Combat Patrol · 1 DP/).waitFor()
  // The errors are updated a moment after the size.
  await page.waitForTimeout(1000)
  expect(await errors.count()).toBe(0)
})

test('one tap on “Set Game Size” applies a number that is still being typed, reduced to the largest size allowed', async () => {
  const { page } = await editor(orks(['stompa', 'stompa'], { pointsLimit: 500 }))
  await button(page, 'Game size, 500 points. Change it.').click()
  await page.getByRole('radio', { name: 'Custom' }).click()
  const size = page.getByRole('textbox', { name: 'Custom game size in points' })
  await size.focus()
  // Wait until the field's text is selected, so that typing replaces it.
  const marked = () => size.evaluate((field: HTMLInputElement) => field.selectionEnd! - field.selectionStart!)
  // The field holds “500”, so a full selection is three characters long.
  await expect.poll(marked).toBe(3)
  await page.keyboard.type('99999')
  // Wait until the button has stopped moving, as a player would.
  const place = async () => (await button(page, 'Set Game Size').boundingBox())!
  let { x, y, width, height } = await place()
  // Measures again after 600 ms until two heights agree. NaN equals nothing, so there is at least
  // one comparison. With y going from 700 to 640 and staying there, the first round sees a change
  // and the second ends the loop.
  for (let before = Number.NaN; before !== y; { x, y, width, height } = await place()) {
    before = y
    await page.waitForTimeout(600)
  }
  // A press of 80 ms at a fixed point. Pressing takes the focus from the field; if that moved the
  // button, the release would miss it and the size would not be set.
  await page.mouse.click(x + width / 2, y + height / 2, { delay: 80 })
  await button(page, 'Game size, 20000 points. Change it.').waitFor()
})

test('the 10th edition has its own game sizes, but no Detachment Points and no King of the Colosseum', async () => {
  const { page } = await editor(orks([], { edition: '10e' }))
  await button(page, 'Game size, 2000 points. Change it.').click()
  const sizes = page.getByRole('radio')
  // Reading the texts of several elements doesn't wait for them, so the first one has to be there
  // before.
  await sizes.first().waitFor()
  expect(await sizes.allInnerTexts()).toEqual(['1000', '2000', '3000', 'Custom'])
  expect(await page.getByTestId('size-caption').innerText()).toBe('Strike Force · up to 3 Enhancements')
})

test('ticking a detachment doesn’t move it, even if a notice appears or disappears above it', async () => {
  const { page } = await editor(orks(['boyz'], { detachmentNames: ['Green Tide'] }))
  await openDetachments(page)
  const row = page.getByRole('checkbox', { name: /^Dread Mob/ })
  const top = async () => Math.round((await row.boundingBox())!.y)
  const before = await top()
  const notice = issues(page).getByText('No Force Disposition chosen')
  // The first click ticks the detachment and brings up the notice; the second unticks it and the
  // notice goes. The row must be at its old height after both.
  for (const state of ['visible', 'hidden'] as const) {
    await row.click()
    await notice.waitFor({ state })
    // Polled, because the position may be corrected shortly after the notice has changed the
    // layout.
    await expect.poll(top).toBe(before)
  }
})

test('the list of detachments stays open until all Detachment Points are spent', async () => {
  const { page } = await editor(orks(['boyz'], { detachmentNames: ['Old Ladz'] }))
  const row = (name: string) => page.getByRole('checkbox', { name: new RegExp(`^${name}`) })
  // Unticking the seeded detachment frees its points, so that the three ticked next can use up the
  // budget of 3.
  await row('Old Ladz').click()
  for (const name of ['Bully Boyz', 'Dread Mob']) {
    await row(name).click()
    // The row has to be both present and ticked: present, because the panel must still be open,
    // and ticked, so that the next click counts with the points already spent.
    await row(name)
      .and(page.getByRole('checkbox', { checked: true }))
      .waitFor()
  }
  await row('Kult of Speed').click()
  // The third detachment spends the last point. The panel then closes and the names are summed up
  // in one line.
  await row('Kult of Speed').waitFor({ state: 'hidden' })
  await page.getByText('Bully Boyz · Dread Mob · Kult of Speed').waitFor()
})

test('a detachment that exceeds the Detachment Points needs a confirmation, and is then listed as an issue', async () => {
  const marines = { factionId: 'space-marines', factionName: 'Space Marines' }
  const { page, shot } = await editor(orks([], { ...marines, detachmentNames: ['Shadowmark Talon'] }))
  await openDetachments(page)
  const row = (name: string) => page.getByRole('checkbox', { name: new RegExp(`^${name}`) })
  // The row warns in advance that there are no points for it, but it can still be tapped.
  expect(await row("Medusa's Wrath").innerText()).toContain('NO DP')
  await row("Medusa's Wrath").click()
  await page.getByText(/takes this list past its 3 Detachment Points/).waitFor()
  await shot('editor/beyond-points')
  await button(page, 'Take It Anyway').click()
  await issues(page).getByText('Detachments cost 4 DP, over the 3 DP budget').waitFor()

  // The list is already over budget, so this one needs a confirmation too. It also clashes with
  // Shadowmark Talon, and the mark must appear on both.
  await row('Phobos Shadow Force').click()
  await button(page, 'Take It Anyway').click()
  await expect.poll(() => row('Shadowmark Talon').innerText()).toMatch(/PHOBOS ✕$/)
  expect(await row('Phobos Shadow Force').innerText()).toMatch(/PHOBOS ✕$/)
  await issues(page).getByText("Detachments can't be combined (Phobos)").waitFor()
})

test('the chosen Force Disposition is kept as long as one of the detachments offers it', async () => {
  const { page } = await editor(orks(['boyz'], { detachmentNames: ['Madcap Meks'] }))
  await openDetachments(page)
  const disposition = async () => (await storedList(page)).disposition
  const toggle = (name: string) => page.getByRole('checkbox', { name: new RegExp(`^${name}`) }).click()
  // The only disposition is chosen automatically, and a tap does not clear it.
  await button(page, 'Disruption').click()
  await toggle('Kult of Speed')
  // Two detachments now offer different dispositions, so the player's choice matters.
  await button(page, 'Reconnaissance').click()
  await expect.poll(disposition).toBe('Reconnaissance')
  await toggle('Madcap Meks')
  // A poll would succeed at once with the old value. The pause gives a wrong change time to reach
  // storage.
  await page.waitForTimeout(300)
  expect(await disposition()).toBe('Reconnaissance')
  await toggle('Kult of Speed')
  // No detachment is left to offer it, so the choice is dropped.
  await expect.poll(disposition).toBe(undefined)
})

test('a locked list can’t be changed, but its copy can', async () => {
  const { page, shot } = await editor(orks(['boyz', 'nobz'], { unitOrder: ['u1', 'u0'] }))
  // Creates an undo step before the list is locked. Undo being disabled afterwards is then due to
  // the lock and not to an empty history.
  await button(page, 'Duplicate Nobz').click()
  await page.getByText('Units · 3').waitFor()
  await page.getByRole('switch', { name: 'Lock list' }).click()
  await page.getByText('Unlock it to make changes.').waitFor()
  await shot('editor/locked')
  expect(await button(page, 'Undo').isDisabled()).toBe(true)
  expect(await button(page, 'Redo').count()).toBe(0)

  // The button still reacts, but with an offer to unlock the list instead of a second copy of the
  // unit.
  await button(page, 'Duplicate Boyz').click()
  await page.getByText('Unlock “Da Green Wave” to change it.').waitFor()
  await button(page, 'Cancel').click()

  await button(page, 'Duplicate list').click()
  await page.getByText('Da Green Wave (copy)').first().waitFor()
  // The copy opens under an id of its own, and doesn't take over the lock.
  expect(new URL(page.url()).pathname).not.toBe('/roster/waaagh')
  expect(await page.getByRole('switch', { name: 'Lock list' }).isChecked()).toBe(false)
})

test('the colour sheet changes the list only if a colour is chosen', async () => {
  const { page, shot } = await editor(orks(['boyz']))
  const colour = async () => (await storedList(page)).colour
  await button(page, 'List Colour').click()
  await page.getByText('Legion Colours').waitFor()
  await shot('editor/colour')
  await button(page, 'Done').click()
  await page.getByText('Legion Colours').waitFor({ state: 'detached' })
  expect(await colour()).toBe(undefined)
  // An unchanged time shows that opening and closing the sheet didn't write the list at all.
  expect((await storedList(page)).updatedAt).toBe(TIME)

  await button(page, 'List Colour').click()
  // Switching to “Custom” already counts as choosing: a colour is stored without a further tap.
  await button(page, 'Custom').click()
  await button(page, 'Done').click()
  await expect.poll(colour).toBe('#6FAE2F')
})

test('the browser’s Back leads from the Battle Sheets to the page from which the list was opened', async () => {
  const { page, open } = await editor(orks(['boyz']))
  // The list is opened from the home page this time, and one step back from the Battle Sheets must
  // lead there, past the editor.
  await open('/')
  await page.getByText('Edit List').click()
  await button(page, 'Open in Battle Sheets').click()
  await page.waitForURL('**/datasheets')
  await page.goBack()
  await page.getByText('Edit List').waitFor()
})

test('a link can open a list for renaming, but only once; rotating the phone keeps what is typed', async () => {
  const { page, open } = await editor(orks(['boyz']))
  await open('/roster/waaagh?rename=1')
  const name = page.getByRole('textbox', { name: 'List name' })
  await name.fill('  Gorzag’s Ladz ')
  await page.setViewportSize(TABLET)
  // “Your units” appears once the tablet layout is there.
  await page.getByText('Your units').waitFor()
  // The spaces are still there, since the name is trimmed when it is confirmed and not while it is
  // typed.
  expect(await name.inputValue()).toBe('  Gorzag’s Ladz ')
  await name.press('Enter')
  await expect.poll(async () => (await storedList(page)).name).toBe('Gorzag’s Ladz')
  await restart(page)
  await page.getByText('Gorzag’s Ladz').first().waitFor()
  // The restart must not start renaming again, although the list was opened by a link that asked
  // for it.
  expect(await page.getByText('Rename List').count()).toBe(0)
})

test('leaving a list that is over its points limit needs a confirmation, even with the Escape key, but not in Open Play', async () => {
  // The seeded Stompa alone has 600 points, which is more than the limit of 500.
  const strict = await editor(orks(['stompa', 'boyz'], { pointsLimit: 500 }))
  await button(strict.page, 'Back').click()
  await strict.page.getByText('LIST CHECK').waitFor()
  await strict.shot('editor/leave')
  await button(strict.page, 'Keep editing').click()
  // The first sheet must be gone, so that the next check can't mistake it for the one that Escape
  // opens.
  await strict.page.getByText('LIST CHECK').waitFor({ state: 'detached' })
  await strict.page.keyboard.press('Escape')
  await strict.page.getByText('LIST CHECK').waitFor()
  await button(strict.page, 'Leave anyway').click()
  await expect.poll(() => new URL(strict.page.url()).pathname).toBe('/')

  // The same units and limit as above; Open Play is the one difference.
  const free = await editor(orks(['stompa', 'boyz'], { pointsLimit: 500, openPlay: true }))
  await button(free.page, 'Back').click()
  await expect.poll(() => new URL(free.page.url()).pathname).toBe('/')
})

/** Whether the unit is drawn above the others, like an item that is being dragged. */
const isLifted = (page: Page, uid: string) =>
  unit(page, uid).evaluate((entry) => {
    // The raised style may be on a wrapper around the unit, so the ancestors are searched as well.
    // If the search passes the root without finding a z-index of 5, the unit isn't being dragged.
    let at: Element | null = entry
    while (at && getComputedStyle(at).zIndex !== '5') at = at.parentElement
    return at !== null
  })

/** Holds a unit until `held` resolves, then drags it. */
async function holdAndDrag(page: Page, uid: string, down: number, held: () => Promise<unknown>) {
  await unit(page, uid).scrollIntoViewIfNeeded()
  // Measured after scrolling, because the touches use viewport coordinates.
  const box = (await unit(page, uid).boundingBox())!
  // Touches are sent through the DevTools protocol, which takes start, moves and end one by one.
  // The hold between start and first move is what tells a drag from a scroll.
  const touches = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove', by: number) =>
    touches.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: [{ x: box.x + 60, y: box.y + 20 + by }],
    })
  await touch('touchStart', 0)
  await held()
  // Ten small moves, as a finger would make: for a distance of 200, to 20, 40 and so on up to 200.
  for (let step = 1; step <= 10; step++) {
    await touch('touchMove', (down * step) / 10)
    await page.waitForTimeout(20)
  }
  // No points are listed, as the finger has left the screen.
  await touches.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

test('dragging one member moves its whole attached unit, and nothing can be dragged during a search', async () => {
  const names = [
    'boyz',
    { unitId: 'warboss', attachedToUid: 'u0' },
    'nobz',
    'trukk',
    'gretchin',
    'lootas',
    'stormboyz',
    'kommandos',
  ]
  // The attached Warboss, u1, is missing here: it goes where its squad u0 goes.
  const order = ['u0', 'u2', 'u3', 'u4', 'u5', 'u6', 'u7']
  const { page, shot } = await editor(orks(names, { unitOrder: order, detachmentNames: ['War Horde'] }))
  const stored = async () => (await storedList(page)).unitOrder
  // The leader is dragged; its squad follows below it and has to pass the next unit.
  await unit(page, 'u1').scrollIntoViewIfNeeded()
  const top = (await unit(page, 'u1').boundingBox())!.y
  const next = (await unit(page, 'u2').boundingBox())!
  // From the top of the leader to 40 pixels below the next unit. With tops at 100 and 300 and a
  // height of 60, that is 300 + 60 - 100 + 40 = 300.
  await holdAndDrag(page, 'u1', next.y + next.height - top + 40, () =>
    expect.poll(() => isLifted(page, 'u1')).toBe(true),
  )
  await shot('editor/my-order')
  await expect.poll(stored).not.toEqual(order)
  const moved = (await stored()) as string[]
  // The Warboss was dragged, but it is the squad's place in the order that has changed.
  expect(moved.indexOf('u0')).toBeGreaterThan(moved.indexOf('u2'))
  // The other units keep their order among themselves.
  expect(moved.filter((uid) => uid !== 'u0')).toEqual(order.slice(1))

  // The search matches all eight units, so the list looks complete and dragging is off because of
  // the search, not because units are hidden.
  await page.getByRole('textbox', { name: 'Search' }).fill('ork')
  await page.getByText('Showing 8 of 8').waitFor()
  await expect.poll(() => button(page, 'My Order').count()).toBe(0)
  // There is no lifting to wait for here, so the finger rests for a fixed time before it moves.
  await holdAndDrag(page, 'u2', 200, () => page.waitForTimeout(600))
  expect(await isLifted(page, 'u2')).toBe(false)
  expect(await stored()).toEqual(moved)
})

test('attaching a unit to another, or detaching it, doesn’t move the option that was tapped', async () => {
  const squads = ['boyz', 'nobz', 'gretchin', 'lootas', 'stormboyz', 'kommandos', 'trukk', 'battlewagon']
  // A low viewport, so that the option can be in view while the unit's heading is far above it.
  const { page } = await editor(orks(['warboss', 'weirdboy', ...squads]), { ...PHONE, height: 500 })
  const warboss = unit(page, 'u0')
  await button(page, 'Warboss').click()
  for (const choice of ['Nobz', 'Fight alone']) {
    const row = warboss.getByText(choice, { exact: true }).first()
    const top = async () => Math.round((await row.boundingBox())!.y)
    // Scroll until the unit's heading is far above the viewport.
    await row.evaluate((drawn) => drawn.scrollIntoView({ block: 'center' }))
    expect((await warboss.boundingBox())!.y).toBeLessThan(-100)
    const before = await top()
    await row.click()
    // The heading of the group shows that the Warboss has moved to another part of the list. This
    // is the moment when the tapped option could jump.
    await button(page, choice === 'Nobz' ? /^Attached Units, 2 / : /^Character, 2 /).waitFor()
    // Wait until the unit's last section has been rendered again.
    await warboss.getByText('Faction Keywords').waitFor()
    await expect.poll(top).toBe(before)
  }
})

test('loadout and Enhancement are chosen in the open unit, priced, and still there after a restart', async () => {
  const { page, shot } = await editor(orks(['warboss', 'boyz'], { detachmentNames: ['War Horde'] }))
  const points = () => page.getByTestId('points-used').innerText()
  await button(page, 'Warboss').click()
  await page.getByRole('radio', { name: 'Power Klaw' }).click()
  await unit(page, 'u0').getByText('Kustom Shoota · Power Klaw', { exact: true }).waitFor()
  // The Enhancement comes from the War Horde detachment that the list was seeded with.
  await unit(page, 'u0').getByText('Follow Me Ladz').click()
  await expect.poll(points).toBe('205')
  await shot('editor/enhancement')

  await button(page, 'Boyz').click()
  await unit(page, 'u1')
    .getByRole('button', { name: /^More Big Shoota/ })
    .click()
  await unit(page, 'u1')
    .getByText(/8×\sShoota/)
    .waitFor()
  // The size is changed after the weapon, and the Big Shoota must still be there after the
  // restart.
  await unit(page, 'u1').getByRole('button', { name: '20 · 170' }).click()
  // The button gives 170 for twenty models, which leaves 120 of the 290 for the Warboss.
  await expect.poll(points).toBe('290')
  await shot('editor/loadout')

  await restart(page)
  await unit(page, 'u0').getByText('Enhancement · Follow Me Ladz').waitFor()
  await unit(page, 'u1')
    .getByText(/Big Shoota/)
    .waitFor()
  expect(await points()).toBe('290')
})

test('a unit and its models can be named, and its loadout saved as the default', async () => {
  const { page, shot } = await editor(orks(['boyz', 'boyz'], { detachmentNames: ['War Horde'] }))
  const boyz = unit(page, 'u0')
  // The first unit of the stored list, which is the squad that gets the names.
  const stored = async () => ((await storedList(page)).units as Record<string, unknown>[])[0]
  await boyz.getByRole('button', { name: 'Boyz', exact: true }).click()
  await boyz.getByRole('button', { name: 'Name Unit' }).click()
  await typeOnceFocused(boyz.getByRole('textbox', { name: 'Unit Name' }), ' Da Red Ladz ')
  await boyz.getByRole('button', { name: 'Name Models' }).click()
  await boyz.getByRole('textbox', { name: 'Name for Nob' }).fill('Gorzag')
  // Closing the unit keeps the name that is still being typed.
  await boyz.getByRole('button', { name: 'Boyz', exact: true }).click()
  // The unit's name is stored without the spaces around it. Names of models are kept as an array
  // under the model's name.
  await expect.poll(stored).toMatchObject({ nickname: 'Da Red Ladz', modelNames: { Nob: ['Gorzag'] } })

  await boyz.getByRole('button', { name: 'Boyz', exact: true }).click()
  await boyz.getByRole('button', { name: 'Name Models, 1 named' }).waitFor()
  await boyz.getByRole('button', { name: '20 · 170' }).click()
  await boyz.getByRole('button', { name: 'Save as my default' }).click()
  await boyz.getByText('My default', { exact: true }).waitFor()
  await shot('editor/names')

  await restart(page)
  // A different squad of the same datasheet. It offers to clear the default too, so the default
  // belongs to the datasheet and not to the unit it was saved from.
  const other = unit(page, 'u1')
  await other.getByRole('button', { name: 'Boyz', exact: true }).click()
  await other.getByRole('button', { name: 'Clear my default' }).click()
  await expect.poll(() => other.getByRole('button', { name: 'Clear my default' }).count()).toBe(0)
})

test('on a tablet the chosen unit opens beside the list', async () => {
  const { page, shot, errors } = await editor(orks(['boyz', 'warboss']), TABLET)
  await page.getByText('Pick a unit from the list and it opens here').waitFor()
  await button(page, 'Warboss').click()
  await page.getByText('Attach to Unit').waitFor()
  await shot('editor/tablet')
  await button(page, 'Remove Warboss').last().click()
  await button(page, 'Remove').click()
  // The open unit is gone, so the space beside the list must return to its hint instead of showing
  // a removed unit.
  await page.getByText('Pick a unit from the list and it opens here').waitFor()
  expect(errors).toEqual([])
})
