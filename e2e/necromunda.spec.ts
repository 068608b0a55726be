/*
 * Takes gangs through their life in the app: founding, recruiting, growth, sharing, importing and
 * the statistics of their battles. The first test is one long story that runs on a phone and on a
 * tablet, where later steps rely on the values entered before; the others start from seeded gangs
 * and look at one behaviour each. What the page shows is compared with the stored gangs at the
 * points where saving matters. Sheets cover the page while they are open, so the steps wait for
 * them to go before they continue.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { testFighter, testGang } from '@/necromunda/testing'
import { button, FIRST_START_DONE, PHONE, restart, startServerAndBrowser, TABLET } from './harness'
import { storedGangs, storedTextsWithGangs } from './necromundaDevice'

const product = startServerAndBrowser()

/**
 * The exact match is needed because "Name" would otherwise also find "Gang name" and "Weapon
 * name".
 */
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
const sheetGone = (page: Page) => page.getByRole('dialog').waitFor({ state: 'detached' })

test.each([
  ['phone', PHONE, 'dark'],
  ['tablet', TABLET, 'light'],
])(
  'a gang can be founded, recruit, grow, and be shared and imported again: %s',
  async (size, viewport, mode) => {
    // Without these permissions, the test couldn't read back the text that Share Gang copies.
    const permissions = ['clipboard-read', 'clipboard-write']
    const { page, seed, open, shot, errors } = await product.device(viewport, { permissions })
    await seed({ ...FIRST_START_DONE, 'quorvel.prefs.mode': mode })
    const picture = async (name: string) => {
      // Wait for sheets to fade in or out.
      await page.waitForTimeout(300)
      await shot(`necromunda/${name}-${size}`)
    }
    await open('/necromunda')
    await page.getByText('No Gang Yet').waitFor()
    await picture('hq-empty')
    // A sheet that was cancelled can be opened again.
    for (let time = 0; time < 2; time++) {
      await button(page, 'Found a Gang').click()
      await field(page, 'Gang name').waitFor()
      await button(page, 'Cancel').click()
      await sheetGone(page)
      // Returning to the HQ gives the second pass the same starting point as the first.
      await page.getByRole('tab', { name: 'HQ' }).click()
      await page.waitForURL('**/necromunda')
    }
    // With this address, the page opens with the sheet for a new gang already showing.
    await open('/necromunda/gangs?found=1')
    await field(page, 'Gang name').fill('  Rust Kin ')
    await button(page, 'Starting Credits up').dblclick()
    await picture('found')
    await page.getByRole('radio', { name: 'House Escher' }).click()
    await button(page, 'Found').click()
    await page.getByText('No fighters yet.', { exact: false }).waitFor()
    await picture('gang-new')

    await button(page, 'Recruit a Fighter').click()
    await field(page, 'Fighter Type').fill('Matriarch')
    await button(page, 'Champion').click()
    // The delay keeps the mouse button down for 900 ms, which tries a long press on the stepper.
    // The double click above makes two short presses instead.
    await button(page, 'Value up').click({ delay: 900 })
    await picture('recruit')
    await button(page, 'Recruit').click()
    await page.getByText('Recruited at 37 XP').waitFor()
    await picture('fighter-new')

    await field(page, 'Name').fill('Hanna')
    await button(page, 'EDIT: Profile').click()
    await button(page, 'Weapon Skill up').dblclick()
    await picture('profile')
    await button(page, 'DONE: Profile').click()
    await button(page, 'Add a Weapon').click()
    await field(page, 'Weapon name').fill('Plasma pistol')
    await field(page, 'Short').fill('6"')
    await field(page, 'Ammo').fill('5+')
    await picture('weapon')
    await button(page, 'Save').click()
    await page.getByText('Rng 6" / - · Ammo 5+').waitFor()
    await field(page, 'Wargear').fill('Mesh armour')
    // Enter adds the text to the list. The territories below also try the other way, which is
    // leaving the field.
    await page.keyboard.press('Enter')
    await button(page, 'Remove Mesh armour').waitFor()
    await button(page, 'Add a Skill').click()
    await picture('skills')
    await page.getByRole('button', { name: /^Sprint/ }).click()
    await sheetGone(page)
    // Twelve single presses bring the fighter from 37 to 49 XP, where one advance is owed.
    for (let point = 0; point < 12; point++) await button(page, 'XP up').click()
    await button(page, 'Take an Advance (1 owed)').click()
    await button(page, 'First Dice: 5').click()
    await button(page, 'Second Dice: 2').click()
    // This roll leads to a choice of skills. The test looks at them and closes the sheet without
    // choosing.
    await button(page, 'A Skill').first().click()
    await page.getByRole('button', { name: /^Dodge/ }).waitFor()
    await button(page, 'Close').last().click()
    await sheetGone(page)
    // The advance wasn't taken, since no skill was chosen.
    await button(page, 'Take an Advance (1 owed)').click()
    await button(page, 'First Dice: 5').click()
    // Another roll for the same advance, since the first attempt used nothing up. This time it
    // offers a better save.
    await button(page, 'Second Dice: 6').click()
    await picture('advance')
    expect(await button(page, '+1 SV').isDisabled()).toBe(false)
    await button(page, '+1 SV').click()
    await sheetGone(page)
    await button(page, 'Record a Lasting Injury').click()
    // The two dice are read as tens and units, so this is a roll of 34. It puts the fighter into
    // recovery.
    await button(page, 'Tens: 3').click()
    await button(page, 'Units: 4').click()
    await picture('injury')
    await button(page, 'Record').click()
    await page.getByRole('button', { name: 'In Recovery', pressed: true }).waitFor()
    // The field still has the focus when Back is pressed below, so leaving the page itself has to
    // save the text.
    await field(page, 'Fighter Notes').fill('Never forgets')
    await page.mouse.wheel(0, 600)
    await picture('fighter')
    // Text is saved even if the player leaves with the Back button.
    await button(page, 'Back').last().click()
    await button(page, /^Hanna/).waitFor()

    await field(page, 'Territories').fill('Old Ruins')
    await page.keyboard.press('Enter')
    await button(page, 'Remove Old Ruins').waitFor()
    await field(page, 'Territories').fill('Old Ruins')
    // Moving the focus away adds the territory without Enter. The same name may be in the list
    // twice, so there are two buttons to remove it.
    await field(page, 'Stash').focus()
    await expect.poll(() => button(page, 'Remove Old Ruins').count()).toBe(2)
    // Removing one of two equal entries must leave the other, and the stored gang is expected to
    // have exactly one.
    await button(page, 'Remove Old Ruins').last().click()
    await field(page, 'Gang Tactics').fill('Trap')
    await button(page, 'Add').last().click()
    await page.getByText('Credits', { exact: true }).last().click()
    await button(page, 'Credits down').click({ delay: 900 })
    await picture('move')
    await button(page, 'Apply').click()
    await sheetGone(page)
    await button(page, 'Next Cycle').click()
    // The confirmation repeats the name of the button on the page, so the search is limited to it.
    await page.getByTestId('confirm').getByRole('button', { name: 'Next Cycle' }).click()
    await page.getByText('Cycle 2 began').waitFor()
    await picture('gang')
    await page.getByText('Gang Log').scrollIntoViewIfNeeded()
    await picture('gang-log')
    const [gang] = await storedGangs(page)
    expect(gang).toMatchObject({ name: 'Rust Kin', credits: 950, cycle: 2, territories: ['Old Ruins'] })
    // "Sprint" is the one skill picked above; "Inspiring" is there without being picked. "Dodge"
    // must be missing, because its sheet was closed without a choice.
    expect(gang!.fighters[0]).toMatchObject({
      name: 'Hanna',
      notes: 'Never forgets',
      profile: { WS: 2, Sv: 5 },
      wargear: ['Mesh armour'],
      skills: ['inspiring', 'sprint'],
    })
    // Focusing a field without typing changes nothing.
    await field(page, 'Gang Notes').focus()
    await field(page, 'Stash').focus()
    expect((await storedGangs(page))[0]!.updatedAt).toBe(gang!.updatedAt)

    await button(page, 'Share Gang').click()
    await button(page, 'OK').click()
    // The copied text is kept for the import further down, so sharing and importing are tested
    // against each other.
    const text = await page.evaluate(() => navigator.clipboard.readText())
    expect(text).toContain('Hanna (Matriarch): Plasma pistol, Mesh armour · Inspiring, Sprint')
    await restart(page)
    await open('/necromunda/gangs')
    await button(page, 'Import Gang').click()
    // A text that is no gang must give a message, after which the same field accepts the real one.
    await field(page, 'Shared Gang').fill('Hello')
    await page.getByText('That is not a Necromunda gang code.').waitFor()
    await field(page, 'Shared Gang').fill(text)
    await picture('import')
    // A double click must import once. The gang is still on the device, so two entries are
    // expected: the original and one copy, which doesn't replace it.
    await button(page, 'Add to My Gangs').dblclick()
    await button(page, /^Hanna/).waitFor()
    await button(page, 'Back').last().click()
    await expect.poll(() => button(page, /^Rust Kin/).count()).toBe(2)
    await picture('gangs')
    await page.getByRole('tab', { name: 'HQ' }).click()
    await button(page, 'Open Gang').waitFor()
    await picture('hq')
    // The difference is above zero if something is wider than the window, which would make the
    // page scroll sideways.
    const wide = await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)
    expect(wide).toBeLessThanOrEqual(0)
    expect(errors).toEqual([])
  },
)

test('games played elsewhere can be logged and appear in the statistics, and rules can be looked up', async () => {
  const { page, seed, open, shot, errors } = await product.device()
  await seed(
    storedTextsWithGangs(testGang('Ash Hand'), testGang('Rust Kin', { fighters: [testFighter('Hanna')] })),
  )
  await open('/necromunda/stats')
  await page.getByText('No Battles Yet').waitFor()
  await button(page, 'Log a Game Played Elsewhere').click()
  await page.getByRole('radio', { name: /^Rust Kin/ }).click()
  await field(page, 'Opponent').fill('Bob')
  // A scenario of spaces counts as empty: the log entry is just "Bob", with nothing about a
  // scenario.
  await field(page, 'Scenario').fill('   ')
  await button(page, 'Lost').click()
  await button(page, 'Credits down').dblclick()
  // Restarting with unsaved entries checks that the draft keeps them all, including the credits.
  await restart(page)
  await page.getByText('You filled this in earlier, but didn’t finish.').waitFor()
  await shot('necromunda/log')
  // The double click must save one battle, as the "1 battle" below shows.
  await button(page, 'Save to Gang').dblclick()
  await page.getByText('vs Bob', { exact: true }).waitFor()
  await page.getByText('1 battle', { exact: true }).waitFor()
  await page.getByText('0%').first().waitFor()
  await page.waitForTimeout(300)
  await shot('necromunda/stats')
  // "Rust Kin" was seeded second, so it is at index 1. Two presses took 10 credits from its 100,
  // which leaves 90, and the log notes the same −10.
  expect((await storedGangs(page))[1]).toMatchObject({ credits: 90, log: [{ text: 'Bob', credits: -10 }] })

  await open('/necromunda/rules')
  await page.getByText('Seriously Injured', { exact: true }).waitFor()
  // The sections start closed, so their rules can't be found until they are opened below.
  expect(await page.getByText('Coup de Grace').count()).toBe(0)
  await shot('necromunda/rules')
  for (const section of ['Statuses', 'Actions', 'Advances', 'Skills']) await button(page, section).click()
  await page.getByText('Hit & Run').waitFor()
  await button(page, 'Actions').scrollIntoViewIfNeeded()
  await shot('necromunda/rules-open')
  expect(errors).toEqual([])
})

test('a sheet opens without what was typed in the previous one', async () => {
  const weapons = [{ id: 'gun', name: 'Autogun', melee: false }]
  const gang = testGang('gang', { fighters: [testFighter('Ada', { weapons })] })
  const { page, seed, open, errors } = await product.device(PHONE)
  await seed(storedTextsWithGangs(gang))
  await open('/necromunda/fighter?gang=gang&fighter=Ada')
  const name = page.getByLabel('Weapon name')
  await button(page, /^Autogun/).click()
  await name.fill('Stub gun')
  // Tapping outside the sheet doesn't discard what has been typed.
  const beside = page.getByTestId('sheet-backdrop')
  await beside.click({ position: { x: 5, y: 5 } })
  // Time for the sheet to close, if the tap wrongly did so. The next line could otherwise read a
  // field that is about to vanish.
  await page.waitForTimeout(300)
  expect(await name.inputValue()).toBe('Stub gun')
  await button(page, 'Cancel').click()
  await sheetGone(page)
  await button(page, 'Add a Weapon').click()
  await name.waitFor()
  // The name typed before Cancel must not appear in the sheet for a new weapon, and neither may
  // the button for removing one.
  expect(await name.inputValue()).toBe('')
  expect(await button(page, 'Remove Weapon').count()).toBe(0)
  // Nothing has been typed this time, so the same tap does close the sheet.
  await beside.click({ position: { x: 5, y: 5 } })
  await sheetGone(page)
  expect(errors).toEqual([])
})

test('after a reload, Back leads from a fighter to their gang', async () => {
  const { page, open, seed } = await product.device()
  const gang = testGang('rust', { fighters: [testFighter('Hanna')] })
  // The stored game system makes the app start in the game that the gang belongs to.
  await seed({ ...storedTextsWithGangs(gang), 'quorvel.gameSystem.v1': 'necromunda' })
  await open('/necromunda/gang/rust')
  await page.getByRole('button', { name: /^Hanna/ }).click()
  // Wait for the fighter's address, or the restart could reload the gang's page instead.
  await page.waitForURL('**/necromunda/fighter?**')
  await restart(page)
  await button(page, 'Back').click()
  // Wait for a button of the gang's page. Its address proves nothing: it appears for a moment even if Back leads
  // elsewhere.
  await button(page, 'Recruit a Fighter').waitFor()
})

test('“Try again” after a crash keeps the player in the same game', async () => {
  const { page, open, seed } = await product.device()
  const gang = testGang('rust', { fighters: [testFighter('Hanna')] })
  await seed({ ...storedTextsWithGangs(gang), 'quorvel.gameSystem.v1': 'necromunda' })
  await open()
  await button(page, 'Open Gang').waitFor()
  // Makes drawing fail on purpose. The changed "map" throws if the first item is called Hanna,
  // which stops the gang's page; other arrays go on to the original. That original is kept in a
  // variable and put back by "mend", a global function, so that a later call from the test can
  // reach it.
  await page.evaluate(() => {
    const { map } = Array.prototype
    function broken(this: { name?: string }[], ...args: Parameters<typeof map>) {
      if (this[0]?.name === 'Hanna') throw new Error('This gang cannot be drawn.')
      return map.apply(this, args)
    }
    Object.assign(Array.prototype, { map: broken })
    Object.assign(globalThis, { mend: () => Object.assign(Array.prototype, { map }) })
  })
  await button(page, 'Open Gang').click()
  await page.getByText('Something went wrong').waitFor()
  // Repair "map" before trying again, so that the retry can't run into the same error.
  await page.evaluate('mend()')
  await button(page, 'Try again').click()
  // This button belongs to the gang's game, so it would be missing if the app had started over in
  // another one.
  await button(page, 'Open Gang').waitFor()
})
