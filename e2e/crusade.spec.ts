/*
 * Plays through a Crusade in the browser: founding a force from a list, buying, mustering,
 * settling a battle, and claiming honours and scars. Apart from the first test, which founds its
 * force by hand, the tests seed the device's storage with a ready-made force, and where needed
 * with a battle or a running session, and then open the page in question. The shared constants
 * belong together through the id “waaagh”: the list, the force made from it and the battle record
 * all use it. Changing that id in one place would break the link between them.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BattleRecord } from '../src/w40k/battle/records'
import { battle as runningBattle } from '../src/w40k/battle/testing'
import { crusadeCard, crusadeForce, entry, list } from '../src/w40k/lists/testing'
import { readStoredTexts } from './deviceTexts'
import {
  button,
  deviceStorageWithLists,
  PHONE,
  restart,
  SAVED_LISTS_KEY,
  startServerAndBrowser,
  TABLET,
} from './harness'

const product = startServerAndBrowser()

const BATTLES = 'quorvel.battles.v1:anon'
/**
 * The datasheet's id doubles as the uid, so a unit can be found as unit-warboss or by uid=warboss
 * in an address. Several units of one datasheet need a uid of their own in `more`.
 */
const unit = (unitId: string, name: string, more: object = {}) => entry(unitId, { unitId, name, ...more })
const warboss = unit('warboss', 'Warboss')
const boyz = unit('boyz', 'Boyz')
const gorkanaut = unit('gorkanaut', 'Gorkanaut')

const waaagh = list([warboss, boyz, gorkanaut, unit('stompa', 'Stompa')], {
  id: 'waaagh',
  name: 'Da Green Wave',
  detachmentNames: ['War Horde'],
  tournament: true,
})

/** Waits until a sheet has faded in. */
const shownIn = (page: Page) => page.waitForTimeout(400)

/**
 * The function passed to evaluate is sent to the page as source text, so it can use nothing from
 * outside its own body. That is why picking the list by its id happens out here.
 */
const stored = async (page: Page, id: string) =>
  JSON.parse((await page.evaluate(readStoredTexts))[SAVED_LISTS_KEY]!).find(
    (row: { id: string }) => row.id === id,
  )

test('a list becomes a Crusade force, buys supply and musters an army that starts its battle', async () => {
  const { page, seed, open, shot, errors } = await product.device(PHONE)
  await seed(deviceStorageWithLists([waaagh]))
  await open('/crusade')
  await button(page, 'Start a Crusade').click()
  await shownIn(page)
  await shot('crusade/start')
  await page.getByRole('radio', { name: 'Da Green Wave' }).click()
  await button(page, 'Begin').click()
  await page.getByText('so it is over supply until you raise the limit').waitFor()
  await shownIn(page)
  await shot('crusade/begin')
  // The sheet and its confirmation both have a “Begin” button, so the search is limited to the
  // confirmation.
  await page.getByTestId('confirm').getByRole('button', { name: 'Begin' }).click()
  await page.getByText('Over the Supply Limit by').waitFor()
  await shot('crusade/force')

  await button(page, 'Requisitions').click()
  await shownIn(page)
  await shot('crusade/requisitions')
  // Exact, because a loose match would also take a button whose name merely contains “Buy”.
  await page.getByRole('button', { name: 'Buy', exact: true }).click()
  await page.getByTestId('confirm').getByRole('button', { name: 'Buy' }).click()
  await page.getByText('CRUSADE · 4 RP').waitFor()
  await page.getByText('Close', { exact: true }).click()
  // The purchase has two effects: 4 RP are left, and the Supply Limit now reads 1200.
  await page.getByText(' / 1200').waitFor()

  // Leaving with the Back button keeps the name just typed.
  await page.getByRole('textbox', { name: 'Campaign name' }).fill('  The  Long War ')
  await button(page, 'Back').click()
  await page.getByText('The Long War · Orks').waitFor()
  await shot('crusade/index')
  await page.getByText('Da Green Wave').click()

  await button(page, 'Muster an Army').click()
  await page.getByRole('button', { name: /^Custom/ }).click()
  const size = page.getByRole('textbox', { name: 'Custom game size in points' })
  // The size is applied when the field is left, not while typing: the page still says 1000 at
  // first, and then 1500, because 1502 is rounded.
  await size.fill('1502')
  expect(await page.getByText(' / 1000 pts').count()).toBe(1)
  await size.blur()
  await page.getByText(' / 1500 pts').waitFor()
  await shot('crusade/muster')
  await button(page, 'Muster').click()
  await shownIn(page)
  await shot('crusade/mustered')
  await button(page, 'Start Battle').click()
  await button(page, 'SHOW ALL').click()
  await page.getByText('Your army has 0 Crusade points.').waitFor()
  await page.getByText('Da Green Wave · Strike Force').first().waitFor()
  const points = page.getByRole('textbox', { name: "Opponent's Crusade points" })
  // The player has 0 Crusade points and the opponent gets 12, which makes the player the Underdog
  // with 2 Blessings.
  await points.fill('12')
  await points.blur()
  await page.getByText('You are the Underdog: take 2 Crusade Blessings.').waitFor()
  await points.scrollIntoViewIfNeeded()
  await shot('crusade/setup')
  // Read from storage, because text matching on the page ignores surplus spaces. It couldn't tell
  // “The Long War” from the name as it was typed, with spaces around it and two in the middle.
  expect((await stored(page, 'waaagh')).crusade.campaign).toBe('The Long War')
  expect(errors).toEqual([])
})

/**
 * A finished battle that still has to be settled. The forceId ties it to the force below, and the
 * log has the Boyz destroyed in round 2, which is why settling asks for their Out of Action
 * result.
 */
const battle: BattleRecord = {
  id: 'b1',
  date: '2026-12-20',
  createdAt: '2026-12-20T12:00:00.000Z',
  updatedAt: '2026-12-20T12:00:00.000Z',
  opponentName: 'Ana',
  opponentFactionId: 'necrons',
  rosterName: 'Da Green Wave',
  rosterId: 'waaagh',
  myFactionId: 'orks',
  primaryMission: '',
  secondaryMission: '',
  result: 'win',
  myScore: 75,
  opponentScore: 60,
  pointsLimit: 1000,
  crusadeGame: {
    forceId: 'waaagh',
    agendas: ['Battlefield Survivors'],
    blessings: ["What Doesn't Kill You..."],
    points: 2,
  },
  destroyedLog: [
    { side: 'me', name: 'Boyz', uid: 'boyz', dead: true, round: 2, at: '2026-12-20T11:00:00.000Z' },
  ] as BattleRecord['destroyedLog'],
}

/**
 * The list as a force that is already under way. The nickname lets a test pick out the Boyz by
 * text, and the Gorkanaut has no Crusade card in the seeded data. The Warboss starts with 4 XP and
 * one honour, which is also the one Crusade point that a later test expects.
 */
const force = {
  ...waaagh,
  pointsLimit: 1000,
  crusade: crusadeForce({ startedAt: '2026-12-01T10:00:00.000Z' }),
  units: [
    {
      ...warboss,
      crusade: crusadeCard({ xp: 4, honours: [{ name: 'Natural Leader', table: 'character' }] }),
    },
    { ...boyz, nickname: 'Red Skullz', crusade: crusadeCard({ xp: 3 }) },
    gorkanaut,
  ],
}

test('a battle is settled from its report, its honour is claimed, and a scar changes the datasheet', async () => {
  const { page, seed, open, shot, errors } = await product.device(PHONE)
  await seed({ ...deviceStorageWithLists([force]), [BATTLES]: JSON.stringify([battle]) })
  await open('/crusade/waaagh')
  await page.getByText('vs Ana').click()
  await button(page, 'Settle the Battle').click()
  await shownIn(page)
  await shot('crusade/settle')
  const settle = button(page, 'Settle')
  // The destroyed Boyz still lack a result, so the battle can't be settled yet.
  expect(await settle.isDisabled()).toBe(true)
  const squad = page.getByTestId('settle-unit').filter({ hasText: 'Red Skullz' })
  // A 1 fails the test, and the unit has to pay for it. The player first picks the kind of cost,
  // here a Battle Scar, and then the scar itself.
  await squad.getByRole('button', { name: 'Out of Action: 1' }).click()
  await squad.getByRole('button', { name: 'Battle Scar' }).click()
  await squad.scrollIntoViewIfNeeded()
  await shot('crusade/settleFailed')
  await squad.getByRole('button', { name: /Fatigued/ }).click()
  // Closed and reopened, the sheet still has what was entered.
  await button(page, 'Cancel').click()
  // The old sheet must be gone, or the check below could find the text there instead of in the
  // reopened one.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await button(page, 'Settle the Battle').click()
  await squad.getByText('Failed. Choose what it costs the unit.').waitFor()
  const boss = page.getByTestId('settle-unit').filter({ hasText: 'Warboss' })
  // These 3 XP come on top of the Warboss's 4, so he has at least 7 when his next honour is
  // claimed.
  await boss.getByRole('button', { name: 'Marked for Greatness (+3 XP)' }).click()
  // The click waits until the button is enabled, so it also proves that the entries are complete.
  await settle.click()
  await button(page, 'Open the Force').scrollIntoViewIfNeeded()
  await shot('crusade/report')
  await button(page, 'Open the Force').click()
  await page.getByText('1 Battle Honour to claim').first().waitFor()
  await shot('crusade/settled')

  await page.getByText('Warboss').last().click()
  await button(page, 'Add Battle Honour').click()
  await shownIn(page)
  await shot('crusade/honour')
  await page.getByRole('button', { name: 'Crusade Relic' }).click()
  await shot('crusade/relics')
  await page.getByRole('button', { name: 'Weapon Modification' }).click()
  for (const name of ['2. Brutal', '5. Heirloom']) await button(page, name).click()
  await shot('crusade/modifications')
  await button(page, 'Add').click()
  // The test never picked a weapon, so the sheet must have had one selected by itself.
  await page.getByText('Weapon Modifications · Kustom shoota').waitFor()

  await button(page, 'Add Battle Scar').click()
  // A scar of the player's own has no rules text to go by. Its effect is entered instead: a lower
  // Move, and a phase in which the app brings it up.
  await button(page, 'Written by Hand').click()
  await page.getByRole('textbox', { name: 'Scar name' }).fill('Bad Knee')
  await button(page, 'Move: One fewer').click()
  await page.getByRole('button', { name: 'Charge' }).click()
  await shot('crusade/scar')
  await button(page, 'Add').click()
  await page.getByText('Reminds in Charge').waitFor()
  await page.evaluate(() => window.scrollTo(0, 0))
  await shot('crusade/unit')
  await button(page, 'Datasheet').click()
  await page.getByText('Crusade Card').last().waitFor()
  await shot('crusade/datasheet')
  // The scar must also reach the datasheet, not just the unit's Crusade page.
  await page.getByText('Bad Knee').last().scrollIntoViewIfNeeded()
  await shot('crusade/datasheetCard')
  expect(errors).toEqual([])
})

test('buying something for a unit opens the list at that unit', async () => {
  const { page, seed, open, shot, errors } = await product.device(PHONE)
  // Eight equal squads make the list long, and boyz7 is the last of them, so the page has to
  // scroll to show it. They need separate uids because they share a datasheet.
  const squads = Array.from({ length: 8 }, (_, at) => unit('boyz', 'Boyz', { uid: `boyz${at}` }))
  await seed(deviceStorageWithLists([{ ...force, units: [warboss, ...squads, gorkanaut] }]))
  await open('/crusade/unit?force=waaagh&uid=boyz7')
  await button(page, 'Buy Rearm and Resupply').click()
  await page.getByTestId('confirm').getByRole('button', { name: 'Buy' }).click()
  const bought = page.getByTestId('unit-boyz7')
  // Asks for the expanded state, since the purchase should open the unit and not merely show its
  // heading.
  await bought.getByRole('button', { name: 'Boyz', expanded: true }).first().waitFor()
  // Distance in whole pixels from the top of the viewport, or 0 if the part isn't drawn.
  const topOf = async (part: Locator) => Math.round((await part.boundingBox())?.y ?? 0)
  // Polled, because the page may still be scrolling when the unit appears.
  await expect.poll(() => topOf(bought)).toBeLessThan(400)
  await shownIn(page)
  await shot('crusade/bought')

  // The Enhancement options come after all the weapons, so the page has to scroll to them.
  await open('/crusade/unit?force=waaagh&uid=warboss')
  await button(page, 'Buy Renowned Heroes').click()
  await page.getByTestId('confirm').getByRole('button', { name: 'Buy' }).click()
  const choice = page.getByTestId('unit-warboss').getByText('Enhancement', { exact: true })
  await choice.waitFor()
  await expect.poll(() => topOf(choice)).toBeLessThan(400)

  // On a tablet, the unit has a scroll area of its own beside the list.
  await page.setViewportSize(TABLET)
  await open('/roster/waaagh?unit=warboss&part=enhancement')
  await expect.poll(() => topOf(choice)).toBeLessThan(400)
  expect(errors).toEqual([])
})

test('a mustered army goes to battle with the honours that its units have gained since', async () => {
  const { page, seed, open, errors } = await product.device(PHONE)
  // This copy of the Warboss has a blank card, while the one in the force has an honour. The
  // expected 1 point can therefore come from the force alone.
  const army = list([{ ...warboss, crusade: crusadeCard() }], {
    id: 'army',
    crusadeArmyOf: 'waaagh',
    locked: true,
  })
  await seed(deviceStorageWithLists([army, force]))
  await open('/battle/start')
  await button(page, 'SHOW ALL').click()
  await page.getByText('Your army has 1 Crusade point').waitFor()
  expect(errors).toEqual([])
})

test('the setup of a resumed battle has the army that fought it, even after another one has been mustered', async () => {
  const { page, seed, open } = await product.device(PHONE)
  const army = list([warboss], { id: 'army', name: 'Da Mob', crusadeArmyOf: 'waaagh', locked: true })
  // The list as it was when the battle began, with two units, whereas the saved list of the same
  // id has one. Telling the two apart by id is impossible, so the count of units at the end
  // decides.
  const keptList = { ...army, units: [warboss, boyz] }
  const session = runningBattle({ rosterId: army.id, rosterName: army.name, keptList, endedAs: 'b1' })
  await seed(deviceStorageWithLists([army, force], session))
  await open('/battle/start')
  // Clearing “Battle Ready” changes the saved list, which has only one unit by now. The army in the battle must keep
  // its two units.
  await page
    .getByRole('checkbox', { name: /^Battle Ready/ })
    .first()
    .click()
  await page.getByText(/You are no longer Battle Ready/).waitFor()
  await page.getByRole('button', { name: /^Your Army/ }).click()
  await page.getByText('2 UNITS').waitFor()
})

test('a player whose teammate tracked the battle is asked to log it for their Crusade until they have done so', async () => {
  // Hides the imported function of the same name within this test.
  const entry = {
    id: 'e1',
    at: new Date().toISOString(),
    side: 'me',
    delta: 1,
    reason: '',
    kind: 'turn',
    round: 1,
  }
  const state = { round: 5, phase: 'fight', activeTurn: 'me', me: {}, log: [entry], secondaryEvents: [] }
  // What the tracking device still has to tell the room: the end of the battle. It stays valid for
  // an hour, 3,600,000 ms from now.
  const left = { room: 'ABCDEF', seat: 'host', state, partings: ['end'], until: Date.now() + 3_600_000 }
  // This device has nothing to tap. Opening the app with the seeded text is enough to pass the end
  // of the battle on to room ABCDEF, which the second device watches.
  const tracker = await product.device(PHONE)
  await tracker.seed({ ...deviceStorageWithLists([]), 'quorvel.battleFarewell.v1': JSON.stringify(left) })
  await tracker.open()

  const { page, seed, open } = await product.device(PHONE)
  // Names the force as the watching player's army, which connects the teammate's battle with this
  // player's Crusade.
  const setup = { army: { id: 'waaagh', name: 'Da Green Wave', factionId: 'orks' }, chosenAt: Date.now() }
  await seed({ ...deviceStorageWithLists([force]), 'quorvel.battleSetup.v1:anon': JSON.stringify(setup) })
  await open('/battle/watch?code=ABCDEF&team=host')
  const request = page.getByText('To settle it in your Crusade, log this battle yourself.')
  await request.waitFor()
  await button(page, 'Log Battle').click()
  // The form's own button has the same name as the one that opens it. Waiting for the heading
  // keeps the second click from landing on the first button.
  await page.getByRole('heading', { name: 'Log Battle' }).waitFor()
  await button(page, 'Log Battle').click()
  await page.getByText('The battle has ended.').waitFor()
  expect(await request.count()).toBe(0)
  // The request must stay away after a restart too, so the answer has to be stored and not just
  // kept in memory.
  await restart(page)
  await page.getByText('The battle has ended.').waitFor()
  // Counting doesn't wait, so a request that came back late would be missed without this pause.
  await shownIn(page)
  expect(await request.count()).toBe(0)
})

test('before a force or one of its units is deleted, the app says which Crusade records will be lost', async () => {
  const { page, seed, open } = await product.device(PHONE)
  await seed(deviceStorageWithLists([force]))
  await open('/rosters')
  await button(page, /^Delete/).click()
  await page.getByText('Its Crusade is lost too').waitFor()
  // The deletion was not confirmed, so the force is still there for the second half.
  await open('/roster/waaagh')
  await button(page, 'Remove Warboss').click()
  await page.getByText('Its Crusade card is lost too').waitFor()
})

test('the Crusade pages also open on a tablet', async () => {
  const { page, seed, open, shot } = await product.device(TABLET)
  await seed({ ...deviceStorageWithLists([force]), [BATTLES]: JSON.stringify([battle]) })
  await open('/crusade/waaagh')
  await page.getByText('vs Ana').waitFor()
  await shot('crusade/forceTablet')
  await button(page, 'Muster an Army').click()
  await shownIn(page)
  await shot('crusade/musterTablet')
  await open('/crusade/unit?force=waaagh&uid=warboss')
  // The honour from the Warboss's seeded card; once it shows, the page has loaded the unit.
  await page.getByText('Natural Leader').waitFor()
  await shot('crusade/unitTablet')
})
