import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Side } from '../src/battle/sides'
import type { BattleSession, SecondaryEvent } from '../src/w40k/battle/records'
import { army, battle } from '../src/w40k/battle/testing'
import { entry, list } from '../src/w40k/lists/testing'
import { press } from './accounts'
import { deviceStorageWithLists, PHONE, restart, startServerAndBrowser } from './harness'
import { dismissSheets } from './popups'

const product = startServerAndBrowser()

const drawn = (name: string, side: Side = 'me'): SecondaryEvent => ({
  id: `${side}-${name}`,
  side,
  name,
  roundDrawn: 1,
})

const CARDS = ['Beacon', 'Burden of Trust', 'A Tempting Target']

const playing = (fields: Partial<BattleSession>) =>
  battle({
    rosterId: 'mine',
    rosterName: 'Vow-sworn',
    myName: 'Ana',
    myFactionId: 'black-templars',
    myDetachments: ['Vow-Sworn Crusaders'],
    opponentName: 'Bo',
    opponentFactionId: 'orks',
    defender: 'me',
    secondaryMode: 'tactical',
    deck: [],
    secondaries: CARDS,
    oppSecondaryMode: 'fixed',
    oppSecondaries: [],
    secondaryEvents: CARDS.map((name) => drawn(name)),
    ...fields,
  })

async function play(fields: Partial<BattleSession>) {
  const device = await product.device(PHONE)
  const units = [
    entry('hero', { name: 'Lieutenant', attachedToUid: 'squad' }),
    entry('squad', { name: 'Intercessor Squad' }),
    entry('tank', { name: 'Land Raider' }),
  ]
  const roster = list(units, { id: 'mine', name: 'Vow-sworn', factionId: 'black-templars' })
  await device.seed({
    ...deviceStorageWithLists([roster], playing(fields)),
    'quorvel.prefs.rowPriorities': JSON.stringify({ on: true }),
  })
  await device.open('/battle/track')
  return device
}

const sheet = (page: Page, id: string) => page.getByTestId(id)
const marker = (page: Page, state: string) =>
  sheet(page, 'card-choice').getByRole('button', { name: `Objective marker, ${state}` })

const LAYOUT = { myDisposition: 'Take and Hold', opponentDisposition: 'Purge the Foe' }

const DATASHEET_RULES: Partial<Record<string, string[]>> = {
  layout: ['Fated Hero'],
  arena: ['Triarch Abilities'],
}

test.each<[string, Partial<BattleSession>]>([
  ['layout', { ...LAYOUT, opponentArmy: army('aeldari', [{ name: 'Wraithlord' }]) }],
  ['arena', { gameType: 'kotc', opponentArmy: army('necrons', [{ name: 'The Silent King' }]) }],
  ['plain', {}],
])('the tracker asks for one choice after the other: %s', async (board, fields) => {
  const { page, shot, errors } = await play(fields)

  await sheet(page, 'card-choice').getByText('Beacon', { exact: true }).waitFor()
  await shot(`choices-${board}-unit`)
  await press(page, 'Lieutenant + Intercessor Squad')

  await sheet(page, 'card-choice').getByText('Burden of Trust', { exact: true }).waitFor()
  await marker(page, 'Not chosen').first().click()
  await press(page, 'Land Raider')
  await marker(page, '1').waitFor()
  await marker(page, 'Not chosen').first().click()
  expect(await page.getByRole('button', { name: 'Land Raider', exact: true }).count()).toBe(0)
  // Escape and the button both lead back to the map.
  if (board === 'plain') await page.keyboard.press('Escape')
  else await page.getByText('BACK TO MAP').click()
  await shot(`choices-${board}-guards`)
  await press(page, 'Done')

  await sheet(page, 'card-choice').getByText('A Tempting Target', { exact: true }).waitFor()
  if (board !== 'arena') await press(page, 'Flip the map')
  await marker(page, 'Not chosen').nth(2).click()
  await marker(page, 'Chosen').waitFor()
  await shot(`choices-${board}-objective`)
  await press(page, 'Done')

  // The Doctrine and the vow, then the choices that the opponent's datasheet offers before the battle or in a round.
  const rules = ['COMBAT DOCTRINES', 'TEMPLAR VOWS', ...(DATASHEET_RULES[board] ?? [])]
  for (const rule of rules) {
    const choice = sheet(page, 'army-choice').filter({ hasText: new RegExp(rule, 'i') })
    await choice.waitFor()
    await page.waitForTimeout(300)
    await shot(`choices-${board}-${rule.toLowerCase().replace(' ', '-')}`)
    await choice.getByRole('button').nth(0).click()
    await choice.getByText(/^1\/\d chosen/).waitFor()
    await press(page, 'Done')
  }
  if (board === 'layout') {
    await sheet(page, 'reminders').waitFor()
    await press(page, 'LATER')
  }
  await press(page, 'Burden of Trust')
  await page.getByText('1. ').scrollIntoViewIfNeeded()
  await page.waitForTimeout(300)
  await shot(`choices-${board}-page`)
  expect(errors).toEqual([])
})

test('a reminder that is switched on or off stays so after a restart; an army can have its own order of rows', async () => {
  const { page, shot, errors } = await play({
    phase: 'movement',
    secondaries: [],
    secondaryEvents: [],
  })
  const remind = page.getByRole('switch', { name: /^Remind me of/ }).first()
  const openRow = () => page.getByTestId('trigger-row').first().getByRole('button').first().click()
  await openRow()
  await remind.click()
  await restart(page)
  await sheet(page, 'reminders').waitFor()
  await page.waitForTimeout(300)
  await shot('choices-reminders')
  await page
    .getByRole('button', { name: /^Stop .* popping up/ })
    .first()
    .click()
  await sheet(page, 'reminders').waitFor({ state: 'hidden' })
  await restart(page)
  await openRow()
  await remind.waitFor()
  await page.waitForTimeout(600)
  expect(await sheet(page, 'reminders').count()).toBe(0)

  await press(page, 'All Phases')
  await page.getByRole('radio', { name: 'Orks' }).click()
  await shot('choices-priorities')
  await page
    .getByRole('switch', { name: /^Hide / })
    .first()
    .click()
  await page.getByRole('radio', { name: '● Orks' }).waitFor()
  await page.getByText('Use My Usual Order').waitFor()
  await shot('choices-priorities-own')
  expect(errors).toEqual([])
})

test('a unit name typed by hand is undone in one step; in a linked battle, the app waits for the other phone’s choice', async () => {
  const { page } = await play({
    activeTurn: 'opponent',
    secondaries: [],
    oppSecondaryMode: 'tactical',
    oppSecondaries: ['Beacon'],
    secondaryEvents: [drawn('Beacon', 'opponent')],
  })
  await page.getByLabel('Unit name').click()
  // The on-screen keyboard covers half of the screen.
  await page.setViewportSize({ ...PHONE, height: 400 })
  await page.waitForTimeout(300)
  await page.keyboard.type('Big Mek')
  await page.setViewportSize(PHONE)
  await press(page, 'Done')
  await dismissSheets(page)
  await press(page, 'Beacon')
  await page.getByText('• Big Mek').waitFor()
  await press(page, 'Undo the last action')
  await page.getByText('• Big Mek').waitFor({ state: 'hidden' })
  await page.getByText('UNDO', { exact: true }).waitFor({ state: 'hidden' })

  const linked = await play({
    roomCode: 'ROOM',
    myDetachments: [],
    secondaries: ['A Tempting Target'],
    secondaryEvents: [drawn('A Tempting Target')],
  })
  await dismissSheets(linked.page)
  await press(linked.page, 'A Tempting Target')
  await linked.page.getByText('Waiting for Bo to choose the tempting target…').waitFor()
})
