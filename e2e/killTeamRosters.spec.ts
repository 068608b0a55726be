/*
 * Walks through the Kill Team roster screens in a real browser, as a player would. One test builds
 * a roster by hand, copies it to the clipboard, imports it as a second roster and starts a battle;
 * its steps form one chain, so each relies on the state left by those before it. The other test
 * uses two devices with one account to see what becomes of rosters that were stored before signing
 * in.
 */
import { expect, test } from 'vitest'
import { testRoster } from '@/killteam/testing'
import { signIn, signUp, unusedEmailAddress } from './accounts'
import { button, FIRST_START_DONE, PHONE, restart, startServerAndBrowser, TABLET } from './harness'

const product = startServerAndBrowser()

/**
 * Rosters are seeded under this key as a JSON array, even when there is just one.
 */
const ROSTERS = 'quorvel.killteam.rosters.v1'
const rosterNamed = (name: string) => testRoster(name, { name, teamId: 'death-korps' })

test.each([
  ['phone', PHONE, 'dark'],
  ['tablet', TABLET, 'light'],
])(
  'a roster can be built from a team, checked, shared, and imported again: %s',
  async (size, viewport, mode) => {
    // The test reads the shared text back from the clipboard, which the browser refuses without
    // these permissions.
    const permissions = ['clipboard-read', 'clipboard-write']
    const { page, seed, open, shot, errors } = await product.device(viewport, { permissions })
    await seed({ ...FIRST_START_DONE, 'quorvel.prefs.mode': mode })
    await open('/killteam')
    // The name ends in the device's size, as in pick-phone, so that the two runs don't overwrite
    // each other's pictures.
    const picture = async (name: string) => {
      // Wait for sheets to fade in or out.
      await page.waitForTimeout(300)
      await shot(`killteam/${name}-${size}`)
    }
    const closeSheet = async () => {
      await button(page, 'Close').last().click()
      await page.getByRole('dialog').waitFor({ state: 'detached' })
    }
    await page.getByText('No Roster Yet').waitFor()
    await picture('hq-empty')
    await button(page, 'Build a Roster').click()
    await page.getByText('Choose the kill team for your new roster.').waitFor()
    await page.getByRole('textbox', { name: 'Search' }).fill('death korps')
    await picture('pick')
    await button(page, /^Death Korps/).click()
    await picture('team')
    await button(page, 'Build a Roster').last().click()
    await page.getByText('CHECK', { exact: true }).waitFor()
    await picture('roster-new')

    await button(page, 'Add Operative').first().click()
    // A locator is looked up anew at each use, so this one also stands for the operative's sheet
    // that opens after this sheet is closed.
    const sheet = page.getByRole('dialog')
    await sheet.getByRole('button', { name: /Trooper/ }).waitFor()
    for (const name of [/Sniper/, /Medic/, /Gunner/])
      await sheet.getByRole('button', { name }).first().click()
    // Three specialists and six Troopers make nine presses, yet the HQ later counts 10 operatives:
    // one is in the roster without being added here.
    for (let more = 0; more < 6; more++) await sheet.getByRole('button', { name: /Trooper/ }).click()
    await picture('add')
    await closeSheet()
    await page.getByText('READY', { exact: true }).waitFor()

    await button(page, /^Death Korps Gunner/).click()
    await picture('operative')
    await sheet.getByRole('textbox', { name: 'Name' }).fill('Old Hanna')
    await sheet.getByRole('radio', { name: /Meltagun/ }).click()
    await picture('operative-melta')
    await closeSheet()
    await button(page, /^Old Hanna/).waitFor()
    for (const name of ['Ammo Cache', 'Mines']) await button(page, name).click()
    // Typed with spaces around it; the later steps look for the name without them.
    await page.getByRole('textbox', { name: 'Roster Name' }).fill('  Siege of Vraks ')
    await page.getByRole('textbox', { name: 'Roster Notes' }).fill('Hold the line')
    await picture('roster')
    // Text is saved even if the player leaves with the Back button.
    await button(page, 'Back').last().click()
    await button(page, 'Back').last().click()
    await page.getByText('My Rosters').waitFor()
    await picture('rosters')
    await restart(page)
    await button(page, /^Siege of Vraks/).click()
    await page.getByText('Hold the line').waitFor()

    await button(page, 'Share Roster').click()
    await button(page, 'OK').click()
    const text = await page.evaluate(() => navigator.clipboard.readText())
    expect(text).toContain('Old Hanna (Death Korps Gunner)')
    await button(page, 'Back').last().click()
    await button(page, 'Import Roster').click()
    await page.getByRole('textbox', { name: 'Shared Roster' }).fill('Hello')
    await page.getByText('That is not a Kill Team roster code.').waitFor()
    await page.getByRole('textbox', { name: 'Shared Roster' }).fill(text)
    await picture('import')
    // A double press must import just one copy: the poll below expects 2, the original and the
    // import, and a second import would make 3.
    await button(page, 'Add to My Rosters').dblclick()
    await page.getByText('READY', { exact: true }).last().waitFor()
    await button(page, 'Back').last().click()
    await expect.poll(() => button(page, /^Siege of Vraks/).count()).toBe(2)
    await page.getByRole('tab', { name: 'HQ' }).click()
    // The same text can also be in a hidden part of the document, and first() alone might then
    // wait for that one.
    await page.getByText('Death Korps · 10 operatives').filter({ visible: true }).first().waitFor()
    await picture('hq')
    await button(page, 'Open Roster').click()
    await button(page, 'Start Battle').last().click()
    await page.waitForURL(/\/killteam\/battle$/)
    await page.getByRole('radio', { name: /^Siege of Vraks/, checked: true }).waitFor()
    // Above zero if the page is wider than the window, for example 400 − 390 = 10, and could be
    // scrolled sideways.
    const wide = await page.evaluate(() => document.documentElement.scrollWidth - innerWidth)
    expect(wide).toBeLessThanOrEqual(0)
    expect(errors).toEqual([])
  },
)

test('rosters created while signed out can be added to the account, and then appear on its other devices', async () => {
  // The account has to be new: the first two rosters are expected to be added without a question.
  const email = unusedEmailAddress('killteam')
  const first = await product.device()
  await first.seed({ ...FIRST_START_DONE, [ROSTERS]: JSON.stringify([rosterNamed('First')]) })
  await signUp(product, first.page, email, 'Lia')
  await first.open('/killteam/rosters')
  await button(first.page, /^First/).waitFor()

  const second = await product.device()
  await second.seed({ ...FIRST_START_DONE, [ROSTERS]: JSON.stringify([rosterNamed('Second')]) })
  await signIn(second, email)
  await second.open('/killteam/rosters')
  await button(second.page, /^First/).waitFor()
  // “Second” was added to the account without asking, since the account is new, and had no rosters on the second device
  // yet.
  await button(second.page, /^Second/).waitFor()
  // The account has rosters by now, so this one isn't added silently like the two before; it has
  // to wait for the player's answer.
  await second.seed({ [ROSTERS]: JSON.stringify([rosterNamed('Third')]) })
  await second.open('/killteam/rosters')
  await second.page.getByText('Keep Your Roster?').waitFor()
  await second.shot('killteam/offer')
  await button(second.page, 'Add It To My Account').click()
  await button(second.page, /^Third/).waitFor()
  await second.page.getByText('Keep Your Roster?').waitFor({ state: 'detached' })
  expect([...first.errors, ...second.errors]).toEqual([])
})
