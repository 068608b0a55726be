import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BattleSession } from '../src/w40k/battle/records'
import { list } from '../src/w40k/lists/testing'
import { press } from './accounts'
import { readStoredTexts } from './deviceTexts'
import {
  type Device,
  deviceStorageWithLists,
  PHONE,
  RUNNING_BATTLE_KEY,
  restart,
  startServerAndBrowser,
} from './harness'
import { dismissSheets } from './popups'

const product = startServerAndBrowser()

const OPENING = ['Centre Ground', 'Outflank']

const nothing = { primary: 0, secondary: 0, cp: 0 }

const session: BattleSession = {
  startedAt: '2026-03-01T10:00:00.000Z',
  round: 1,
  activeTurn: 'me',
  firstTurn: 'me',
  phase: 'command',
  pointsLimit: 2000,
  rosterId: 'mine',
  myName: 'Ana',
  myFactionId: 'orks',
  opponentName: 'Bo',
  opponentFactionId: 'necrons',
  primaryMission: 'Immovable Object',
  opponentPrimaryMission: 'Unstoppable Force',
  secondaryMode: 'tactical',
  secondaries: OPENING,
  secondaryEvents: OPENING.map((name) => ({ id: name, side: 'me', name, roundDrawn: 1 })),
  deck: ['No Prisoners', 'Beacon', 'Cleanse', 'Assassination', 'Defend Stronghold', 'Display of Might'],
  oppDeck: ['Engage on All Fronts', 'No Prisoners', 'Forward Position', 'Cleanse', 'Centre Ground', 'Beacon'],
  dismissedTriggers: [],
  me: { ...nothing, cp: 2 },
  opponent: nothing,
  primaryByRound: { me: [], opponent: [] },
  cpLog: [
    {
      id: 'c',
      side: 'me',
      delta: 2,
      reason: 'Start',
      kind: 'turn',
      undone: false,
      round: 1,
      at: '2026-03-01T10:00:00.000Z',
    },
  ],
}

/** Answers each sheet that opens, and adds up the points that it shows. */
function scorer({ page, shot }: Device) {
  const said = { Ana: 0, Bo: 0 }
  const sheet = page.getByTestId('side-sheet')
  const has = (name: string | RegExp) => sheet.getByRole('button', { name }).first().isVisible()
  const note = async (points: string) => {
    const player = (await sheet.innerText()).includes('· ANA') ? 'Ana' : 'Bo'
    said[player] += Number(/\d+/.exec(points)?.[0])
  }

  async function score() {
    if (await sheet.getByText('Tap the result that applies.').isVisible()) {
      const result = sheet.getByRole('button', { name: / VP$/ }).last()
      await note(/\d+ VP$/.exec(await result.innerText())![0])
      return result.click()
    }
    const line = sheet
      .getByRole('checkbox')
      .or(sheet.getByRole('radio'))
      .or(sheet.getByRole('button', { name: /^More / }))
    await line.first().click()
    const button = sheet.getByRole('button', { name: /^Score [1-9]\d* VP$/ })
    await note(await button.innerText())
    return button.click()
  }

  return {
    said,
    /** Answers sheets until no more come. */
    async answer() {
      for (;;) {
        await page.waitForTimeout(600)
        if (!(await sheet.isVisible())) {
          await dismissSheets(page)
          if (!(await sheet.isVisible())) return
        }
        if (await has('KEEP CARD')) await press(page, 'KEEP CARD')
        else {
          if (await has('Keep (Roll Over)')) await shot('scores-due-card')
          await score()
        }
      }
    },
  }
}

test('with tactical cards on both sides, each total is the sum of the points that the scoring sheets showed', async () => {
  const device = await product.device(PHONE)
  const { page, open, seed, shot, errors } = device
  const roster = list([], { id: 'mine', name: 'Green Tide' })
  await seed(deviceStorageWithLists([roster], session))
  await open('/battle/track')
  await page.getByText('DECK 6').first().waitFor()
  await dismissSheets(page)
  await shot('scores-page')
  const sheets = scorer(device)
  const endTurn = async () => {
    while (await page.getByRole('button', { name: 'Next Phase' }).isVisible()) {
      await press(page, 'Next Phase')
      await sheets.answer()
    }
  }
  const mine = page.getByTestId('cards-me')

  // Undo a discard, swap a card for a chosen one, and replace another card with New Orders.
  await press(page, 'Discard Outflank')
  await press(page, 'Discard for 1 CP')
  await mine.getByRole('button', { name: 'UNDISCARD' }).click()
  await press(page, 'Swap Outflank')
  await press(page, 'Choose Another Card')
  await page.waitForTimeout(300)
  await shot('scores-swap')
  await press(page, 'Beacon')
  await dismissSheets(page)
  await press(page, 'Use New Orders')
  await page.waitForTimeout(300)
  await shot('scores-new-orders')
  await press(page, 'Centre Ground')
  await page.getByText('CARD DRAWN').waitFor()
  await shot('scores-drawn')
  await press(page, 'OK')
  await page.getByTestId('side-sheet').waitFor({ state: 'hidden' })
  await page.getByText('Already used this battle.').waitFor()

  await endTurn()
  await press(page, 'Next Turn')
  await sheets.answer()
  await endTurn()
  await press(page, 'Next Round')
  await sheets.answer()
  await endTurn()
  await shot('scores-end-of-turn')

  const texts = await page.evaluate(readStoredTexts)
  const { me, opponent } = JSON.parse(texts[RUNNING_BATTLE_KEY] ?? '')
  expect(sheets.said.Ana).toBeGreaterThan(9)
  expect({ Ana: me.primary + me.secondary, Bo: opponent.primary + opponent.secondary }).toEqual(sheets.said)
  expect(errors).toEqual([])
})

/**
 * The end of the opponent's turn in round 2. One enemy Character was destroyed in the player's own turn, and another
 * one is destroyed now.
 */
const FIXED: BattleSession = {
  ...session,
  round: 2,
  phase: 'fight',
  activeTurn: 'opponent',
  primaryMission: '',
  opponentPrimaryMission: '',
  secondaryMode: 'fixed',
  secondaries: ['Assassination', 'Bring it Down'],
  oppSecondaries: [],
  secondaryEvents: [{ id: 'a', side: 'me', name: 'Assassination', roundDrawn: 2, roundScored: 2, points: 3 }],
  me: { ...nothing, secondary: 3 },
}

/** Closes the sheet that asks for the primary points. Without a primary mission, it asks for a plain number. */
async function skipPrimary(page: Page) {
  const sheet = page.getByTestId('side-sheet')
  await sheet.getByText(/^PRIMARY · /).waitFor()
  await sheet.getByRole('button', { name: 'CANCEL' }).click()
}

test('a Fixed mission can be scored at the end of either player’s turn, and both scores add up', async () => {
  const { page, open, seed, shot } = await product.device({ width: 320, height: 568 })
  await seed(deviceStorageWithLists([list([], { id: 'mine', name: 'Green Tide' })], FIXED))
  await open('/battle/track')
  await press(page, 'Next Phase')
  await skipPrimary(page)
  const sheet = page.getByTestId('side-sheet')
  await sheet.getByText('Assassination', { exact: true }).waitFor()
  await sheet.getByText(/^3 already scored/).waitFor()
  await shot('scores-fixed')
  await sheet.getByRole('button', { name: /^More Per enemy CHARACTER/ }).click()
  await press(page, 'Score 3 VP')
  await sheet.getByText('Bring it Down', { exact: true }).waitFor()
  await press(page, 'Nothing to Score')
  await page.getByRole('button', { name: 'Assassination: score this round' }).getByText('6 VP').waitFor()
})

test('after a reload during the scoring, cards that were already dealt with don’t come up again', async () => {
  const { page, open, seed } = await product.device()
  await seed(
    deviceStorageWithLists([list([], { id: 'mine', name: 'Green Tide' })], { ...session, phase: 'fight' }),
  )
  await open('/battle/track')
  await press(page, 'Next Phase')
  await skipPrimary(page)
  const sheet = page.getByTestId('side-sheet')
  await sheet.getByText('Centre Ground', { exact: true }).waitFor()
  await press(page, 'Keep (Roll Over)')
  await sheet.getByText('Outflank', { exact: true }).waitFor()

  await restart(page)
  await skipPrimary(page)
  await sheet.getByText('Outflank', { exact: true }).waitFor()
  await sheet.getByRole('button', { name: / VP$/ }).last().click()
  await sheet.waitFor({ state: 'hidden' })
  await press(page, 'Next Turn')
  await page.getByText('Bo’s Turn').first().waitFor()
})

test('on the smallest phone, a card’s results are in view above the text of its action', async () => {
  const { page, open, seed, shot } = await product.device({ width: 320, height: 568 })
  const card: BattleSession = {
    ...session,
    round: 2,
    phase: 'fight',
    primaryMission: '',
    opponentPrimaryMission: '',
    secondaries: ['Cleanse'],
    secondaryEvents: [{ id: 'c', side: 'me', name: 'Cleanse', roundDrawn: 2 }],
  }
  await seed(deviceStorageWithLists([list([], { id: 'mine', name: 'Green Tide' })], card))
  await open('/battle/track')
  await press(page, 'Next Phase')
  await skipPrimary(page)
  const sheet = page.getByTestId('side-sheet')
  const result = sheet.getByText('Your army cleansed one objective this turn')
  await result.waitFor()
  await shot('scores-action')
  const action = await sheet.getByText('ACTION:').first().boundingBox()
  const first = await result.boundingBox()
  expect(first!.y + first!.height).toBeLessThan(568)
  expect(first!.y).toBeLessThan(action!.y)
})
