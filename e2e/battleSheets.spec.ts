/*
 * Exercises the unit and army sheets during a running battle: losing and restoring models, playing
 * on without the list, entering a Stratagem late, and opening both armies' sheets. The tests start
 * from the same list and the same battle, which `inBattle` seeds into a new device before opening
 * a path. The expected counts, such as 4/5 models, 2 units or 2 CP, follow from that data, so
 * changing `LIST` or `BATTLE` means recalculating them.
 */
import { expect, test } from 'vitest'
import { pushCp } from '../src/w40k/battle/rules/ledger'
import { army, battle } from '../src/w40k/battle/testing'
import { entry, list } from '../src/w40k/lists/testing'
import { button, deviceStorageWithLists, PHONE, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

/**
 * Used for two entries of the list, so the unit id alone does not tell them apart; the `uid` does.
 */
const squad = { unitId: 'intercessor-squad', name: 'Intercessor Squad', points: 80 }
/**
 * Three entries but two units on the army sheet, since the Captain is attached to `led` and counts
 * with it.
 */
const LIST = list(
  [
    entry('captain', { name: 'Captain', points: 80, attachedToUid: 'led' }),
    entry('led', squad),
    entry('alone', squad),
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
 * `constructor` is a name that every plain JavaScript object inherits, so a careless lookup by
 * unit id would find something. The sheet must leave this unit out.
 */
const THEIRS = {
  ...army('orks', [
    { uid: 'a', unitId: 'boyz', name: 'Boyz', points: 80 },
    { uid: 'b', unitId: 'constructor', name: 'Unheard Of', points: 60 },
  ]),
  name: 'Green Tide',
  detachments: ['War Horde'],
}
/** The player's own Movement phase in round 2. */
const BATTLE = battle({
  rosterId: 'strike',
  myName: 'Anna',
  opponentName: 'Ben',
  opponentArmy: THEIRS,
  myFactionId: 'space-marines',
  myDetachments: ['Gladius Task Force'],
  round: 2,
  phase: 'movement',
  me: { primary: 0, secondary: 0, cp: 3 },
  cpLog: pushCp([], { side: 'me', delta: 3, reason: 'Command phase', kind: 'turn', round: 2 }),
})

async function inBattle(path: string) {
  const device = await product.device(PHONE)
  await device.seed(deviceStorageWithLists([LIST], BATTLE))
  await device.open(path)
  return device
}

/**
 * `roster` and `uid` have to name an entry of `LIST`, and `battle=1` goes with the sheets opened
 * during a battle.
 */
const sheetOf = (uid: string) =>
  `/unit/intercessor-squad?faction=space-marines&edition=11e&roster=strike&uid=${uid}&battle=1`

test('models can be removed one by one until the squad is destroyed, and brought back, even after a restart', async () => {
  const { page, open, shot, errors } = await inBattle(sheetOf('alone'))
  const lose = button(page, 'One Intercessor destroyed')
  // The squad has five models, four Intercessors and a Sergeant. One loss leaves 4/5 models and
  // 3/4 Intercessors, and the weapon count of 5 must disappear with it.
  await lose.click()
  await page.getByText('4/5').waitFor()
  await page.getByText('3/4').waitFor()
  await page.getByText('3× Intercessor').waitFor()
  await page.getByText('×4', { exact: true }).first().waitFor()
  expect(await page.getByText('×5', { exact: true }).count()).toBe(0)
  await shot('battle/loss')

  // Three more losses remove the last Intercessors, and the Sergeant is the fifth model. Then the
  // squad counts as destroyed without being marked by hand.
  for (const _ of [1, 2, 3]) await lose.click()
  await button(page, 'One Intercessor Sergeant destroyed').click()
  await button(page, 'DESTROYED - TAP TO RESTORE').waitFor()
  await page.waitForTimeout(500)
  await open('/battle/sheets')
  await page.getByText('Destroyed Units · 1').waitFor()
  await shot('battle/sheets')

  await open(sheetOf('alone'))
  // One model back is enough to end the destroyed state: 0 becomes 1/5 and the button to mark the
  // unit is offered again.
  await button(page, 'Bring back one Intercessor').click()
  await page.getByText('1/5').waitFor()
  await button(page, 'MARK DESTROYED').waitFor()
  expect(errors).toEqual([])
})

test('a battle can go on after its list has been deleted', async () => {
  const { page, open, shot, errors } = await inBattle('/rosters')
  await button(page, 'Delete list').click()
  await button(page, 'Delete').click()
  await page.getByText('No lists yet').waitFor()
  await page.waitForTimeout(500)
  await open('/battle/round/2')
  // The list is no longer stored, yet the battle still shows its name and its units.
  await button(page, /^Anna\s*Strike Force/).click()
  await shot('battle/deleted')
  await page
    .getByTestId('army-sheet')
    .getByRole('button', { name: /Captain/ })
    .click()
  await button(page, 'MARK DESTROYED').first().waitFor()
  expect(errors).toEqual([])
})

test('a forgotten stratagem can be entered later, in the phase in which it was used', async () => {
  const { page, shot, errors } = await inBattle(sheetOf('alone'))
  await button(page, 'Stratagems').click()
  await button(page, /^Choose a phase already played/).click()
  // The battle stands in the Movement phase, so the Command phase of the same turn is already over
  // and can be chosen.
  await button(page, /Your Command phase/).click()
  await page.getByText(/^Recording for/i).waitFor()
  await button(page, 'CORE').click()
  await shot('battle/late')
  await page
    .getByRole('button', { name: /^SPEND 1 CP/ })
    .first()
    .click()
  await page.getByText('USED THIS PHASE').waitFor()
  await button(page, /^Stop recording/).click()
  await page.getByText('MISSED ONE?').waitFor()
  // The late entry is paid from the current CP: 3 − 1 = 2.
  await page.getByText('· 2 available').waitFor()
  expect(errors).toEqual([])
})

test('the sheets of both armies open on top of the battle', async () => {
  const { page, shot, errors } = await inBattle('/?gallery=armies')
  const sheet = page.getByTestId('army-sheet')
  await button(page, /^Anna/).click()
  await sheet.getByText(/^PTS · 2 UNITS$/).waitFor()
  await sheet.getByText('ATTACHED UNIT', { exact: true }).waitFor()
  await shot('battle/mine')
  await button(page, 'Gladius Task Force').click()
  await page.getByTestId('keyword-card').waitFor()
  // The first Escape closes the card and the second the sheet under it.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await sheet.waitFor({ state: 'detached' })

  await button(page, /^Ben/).click()
  await sheet.getByText('Green Tide').waitFor()
  // Counted after the sheet's title has appeared; before that, a count of 0 would prove nothing.
  expect(await sheet.getByRole('button', { name: /Unheard Of/ }).count()).toBe(0)
  await shot('battle/theirs')
  // A click lands in the middle of an element by default, where the sheet may cover the backdrop,
  // so the corner is used.
  await page.getByTestId('sheet-backdrop').click({ position: { x: 5, y: 5 } })
  await sheet.waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})
