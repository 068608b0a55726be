import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PHONE, SETTLED, startProduct } from './harness'

const product = startProduct()

const TIME = '2026-01-01T00:00:00.000Z'
const squad = { unitId: 'intercessor-squad', name: 'Intercessor Squad', tierIndex: 0, points: 80 }
const LIST = {
  id: 'strike',
  name: 'Strike Force',
  factionId: 'space-marines',
  factionName: 'Space Marines',
  detachmentNames: ['Gladius Task Force'],
  dpLimit: 3,
  pointsLimit: 2000,
  createdAt: TIME,
  updatedAt: TIME,
  units: [
    { uid: 'captain', unitId: 'captain', name: 'Captain', tierIndex: 0, points: 80, attachedToUid: 'led' },
    { ...squad, uid: 'led' },
    { ...squad, uid: 'alone' },
  ],
}
const points = {
  id: 'cp',
  at: TIME,
  undone: false,
  side: 'me',
  delta: 3,
  reason: 'Command phase',
  kind: 'turn',
  round: 2,
}
const score = { primary: 0, secondary: 0, cp: 0 }
const THEIRS = {
  app: 'quorvel',
  v: 1,
  name: 'Green Tide',
  faction: 'orks',
  factionName: 'Orks',
  points: 140,
  limit: 2000,
  detachments: ['War Horde'],
  units: [
    { uid: 'a', unitId: 'boyz', name: 'Boyz', points: 80 },
    { uid: 'b', unitId: 'constructor', name: 'Unheard Of', points: 60 },
  ],
}
/** My Movement phase of the second round. */
const BATTLE = {
  startedAt: TIME,
  rosterId: 'strike',
  myName: 'Anna',
  opponentName: 'Ben',
  opponentArmy: THEIRS,
  myFactionId: 'space-marines',
  myDetachments: ['Gladius Task Force'],
  round: 2,
  activeTurn: 'me',
  firstTurn: 'me',
  phase: 'movement',
  pointsLimit: 2000,
  secondaryEvents: [],
  dismissedTriggers: [],
  me: { ...score, cp: 3 },
  opponent: score,
  primaryByRound: { me: [], opponent: [] },
  cpLog: [points],
}

async function battle(path: string) {
  const device = await product.device(PHONE)
  await device.seed({
    ...SETTLED,
    'quorvel.rosters.v1:anon': JSON.stringify([LIST]),
    'quorvel.battleSession.v1:anon': JSON.stringify(BATTLE),
  })
  await device.open(path)
  return device
}

const sheetOf = (uid: string) =>
  `/unit/intercessor-squad?faction=space-marines&edition=11e&roster=strike&uid=${uid}&battle=1`
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

test('models are lost one by one until the squad is destroyed, and come back; also after a restart', async () => {
  const { page, open, shot, errors } = await battle(sheetOf('alone'))
  const lose = button(page, 'One Intercessor destroyed')
  await lose.click()
  await page.getByText('4/5').waitFor()
  await page.getByText('3/4').waitFor()
  await page.getByText('3× Intercessor Squad').waitFor()
  await page.getByText('×4', { exact: true }).first().waitFor()
  expect(await page.getByText('×5', { exact: true }).count()).toBe(0)
  await shot('battle/loss')

  for (const _ of [1, 2, 3]) await lose.click()
  await button(page, 'One Intercessor Sergeant destroyed').click()
  await button(page, 'DESTROYED - TAP TO RESTORE').waitFor()
  await page.waitForTimeout(500)
  await open('/battle/sheets')
  await page.getByText('Destroyed Units · 1').waitFor()
  await shot('battle/sheets')

  await open(sheetOf('alone'))
  await button(page, 'Bring back one Intercessor').click()
  await page.getByText('1/5').waitFor()
  await button(page, 'MARK DESTROYED').waitFor()
  expect(errors).toEqual([])
})

test('a stratagem that was forgotten is paid for, and entered where it was used', async () => {
  const { page, shot, errors } = await battle(sheetOf('alone'))
  await button(page, 'Stratagems').click()
  await button(page, /^Choose a phase already played/).click()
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
  await page.getByText('· 2 available').waitFor()
  expect(errors).toEqual([])
})

test('the sheets of both armies lie over their battle', async () => {
  const { page, shot, errors } = await battle('/?gallery=armies')
  const sheet = page.getByTestId('army-sheet')
  await button(page, /^Anna/).click()
  await sheet.getByText(/^PTS · 2 UNITS$/).waitFor()
  await sheet.getByText('ATTACHED UNIT', { exact: true }).waitFor()
  await shot('battle/mine')
  await button(page, 'Gladius Task Force').click()
  await page.getByTestId('keyword-card').waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await sheet.waitFor({ state: 'detached' })

  await button(page, /^Ben/).click()
  await sheet.getByText('Green Tide').waitFor()
  expect(await sheet.getByRole('button', { name: /Unheard Of/ }).count()).toBe(0)
  await shot('battle/theirs')
  await page.getByTestId('sheet-backdrop').click({ position: { x: 5, y: 5 } })
  await sheet.waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})
