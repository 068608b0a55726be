/*
 * Plays battles on the tracker page with manual scoring and checks what is shown, stored and
 * announced. `play` puts a battle made by `playing` into a device's storage and opens the tracker;
 * a test passes only the fields in which its battle differs. Many tests then open the page again
 * in mid-battle, because scores, ticked lines and the clock must come back from storage. Tests
 * that finish a battle follow it to its report and may read the saved record.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BattleSession } from '../src/w40k/battle/records'
import { army } from '../src/w40k/battle/testing'
import { list } from '../src/w40k/lists/testing'
import { press } from './accounts'
import { readStoredTexts } from './deviceTexts'
import { greenTideBattle } from './greenTide'
import {
  button,
  deviceStorageWithLists,
  expectAnnouncement,
  PHONE,
  restart,
  startServerAndBrowser,
  TABLET,
} from './harness'

const product = startServerAndBrowser()

/**
 * `fields` comes last, so a test can replace any default, including the deck and the modes of the
 * secondary cards. Ana, the player of this device, draws tactical cards, while Bo has fixed ones.
 */
const playing = (fields: Partial<BattleSession>) =>
  greenTideBattle({
    tracking: 'manual',
    opponentArmy: undefined,
    myDisposition: 'Take and Hold',
    opponentDisposition: 'Purge the Foe',
    opponentPrimaryMission: 'Unstoppable Force',
    secondaryMode: 'tactical',
    deck: ['Assassination', 'Beacon', 'Cleanse', 'No Prisoners', 'Outflank', 'Plunder'],
    secondaries: [],
    oppSecondaryMode: 'fixed',
    oppSecondaries: [],
    ...fields,
  })

/**
 * Returns only when “Manual Tracking” is visible, so tests can use the tracker's buttons at once.
 */
async function play(fields: Partial<BattleSession>, viewport = PHONE) {
  const device = await product.device(viewport)
  const roster = list([], { id: 'mine', name: 'Green Tide', detachmentNames: ['War Horde'] })
  await device.seed(deviceStorageWithLists([roster], playing(fields)))
  await device.open('/battle/track')
  await device.page.getByText('Manual Tracking').waitFor()
  return device
}

const side = (page: Page, name: 'me' | 'opponent') => page.getByTestId(`side-${name}`)

/** A round's row on the score sheet, with the points of both players. */
const row = (page: Page, round: number) => page.getByRole('button', { name: `Round ${round}. ` })

const dialog = (page: Page) => page.getByRole('dialog')

test('totals stay right when earlier rounds are corrected, with tactical and with fixed cards', async () => {
  const { page, open, shot, errors } = await play({})
  const [me, them] = [side(page, 'me'), side(page, 'opponent')]

  // Add two cards that were drawn at the table.
  await me.getByText('Add Secondary').click()
  await shot('tracker-add-card')
  await press(page, 'No Prisoners')
  await press(page, 'Outflank')
  await page.getByTestId('add-card').waitFor({ state: 'hidden' })

  // Score a card that gives points for each unit, up to its cap.
  await press(page, 'No Prisoners: score this round')
  for (let unit = 0; unit < 3; unit++) await page.getByRole('button', { name: /^More / }).click()
  await page.waitForTimeout(300)
  await shot('tracker-card')
  await press(page, 'Done')
  await me.getByText('5 VP this round').waitFor()

  // Discards the card Outflank with the button named `way`. “Discard for 1 CP” gains a CP, which “UNDO” takes back.
  const discard = async (way: string) => {
    await press(page, 'Outflank: score this round')
    await press(page, 'Discard')
    await press(page, way)
  }
  await discard('Discard for 1 CP')
  // The row's text is the round, then primary, secondary and CP for Ana, then the same three for
  // Bo. Here that is round 1 with 0, 5 and 1 for Ana, and zeros for Bo.
  await expect.poll(() => row(page, 1).innerText()).toBe('1\n0\n5\n1\n0\n0\n0')
  await me.getByRole('button', { name: 'UNDO' }).click()
  await expect.poll(() => row(page, 1).innerText()).toBe('1\n0\n5\n0\n0\n0\n0')
  // The undo left Ana with 0 CP, so one is added for the redraw to spend: 0 + 1 - 1 = 0. That is
  // her CP in the row of round 3 further down.
  await me.getByRole('button', { name: 'CP Gained up' }).click()
  await discard('New Orders: Redraw for 1 CP')
  await press(page, 'Plunder')
  await me.getByRole('button', { name: 'Plunder: score this round' }).waitFor()

  // Bo's fixed cards can be chosen only once.
  await them.getByText('Add Secondary').click()
  await press(page, 'Assassination')
  await press(page, 'Engage on All Fronts')
  expect(await them.getByText('Add Secondary').count()).toBe(0)

  // A round has two turns, so four of them lead from the start of round 1 to the start of round 3.
  for (let turn = 0; turn < 4; turn++) await press(page, 'End Turn')
  await page.getByText('Round 3', { exact: true }).waitFor()

  // A CP that was forgotten in round 1 is added to the totals of all later rounds.
  await row(page, 1).click()
  await page.getByText('Round Complete', { exact: true }).waitFor()
  await them.getByRole('button', { name: 'CP Gained up' }).click()
  // Points are listed for each round alone, but CP as a running total: Ana's 5 VP from round 1 are
  // missing here, while Bo's late CP appears as the last 1.
  await expect.poll(() => row(page, 3).innerText()).toBe('3\n0\n0\n0\n0\n0\n1')
  await shot('tracker-earlier-round')

  // Reload the page while it shows round 1: it must show round 1 again, although the battle is in round 3.
  await open(page.url())
  await page.getByText('Round Complete', { exact: true }).waitFor()
  await press(page, 'Back to Round 3')
  await expectAnnouncement(page, () => press(page, 'End Turn'), 'Bo’s Turn, Round 3')
  // It is Bo's turn in round 3. Four more turns pass through Ana's and Bo's in round 4 and Ana's
  // in round 5, and stop at Bo's, the last one.
  for (let turn = 0; turn < 4; turn++) await press(page, 'End Turn')
  await page.getByText('The last turn of the battle.').waitFor()

  await press(page, 'End Battle')
  const end = dialog(page).getByText('End at the Current Scores')
  await shot('tracker-end')
  // A double click must not save the battle twice. The check of the log below would notice, since
  // `toMatchObject` also compares the length of an array.
  await end.dblclick()
  // The id needs at least eight characters, so the address of the tracker itself, `/battle/track`,
  // can't match.
  await page.waitForURL(/\/battle\/[\w-]{8,}$/)
  const texts = await page.evaluate(readStoredTexts)
  const log = JSON.parse(texts['quorvel.battles.v1:anon'] ?? '[]')
  // Ana's 5 VP are those of No Prisoners. Bo scored nothing during the test; the 10 are for a
  // Battle Ready army.
  expect(log).toMatchObject([{ myScore: 5, opponentScore: 10, completed: true, roundsPlayed: 5 }])
  expect(page.url()).toContain(log[0].id)
  expect(errors).toEqual([])
})

/**
 * `layoutRoll` and `terrainLayout` belong together: the page reports them as “Rolled 4: Layout B”,
 * a text that two tests wait for. The empty deck replaces the default one, as these boxes are
 * played without secondary cards.
 */
const BOXES: Partial<BattleSession> = {
  gameType: 'combat-patrol',
  patrols: { me: 'ardmob', opponent: 'sanctuary-guardians' },
  opponentFactionId: 'adepta-sororitas',
  primaryMission: 'On Holy Ground',
  opponentPrimaryMission: 'Complete Annihilation',
  terrainLayout: 'B',
  layoutRoll: 4,
  round: 2,
  deck: [],
}

test('two Combat Patrol boxes are scored line by line; ticked lines survive a restart, and are unticked if their points are undone', async () => {
  const { page, open, shot, errors } = await play(BOXES, TABLET)
  const me = side(page, 'me')
  const score = () => press(page, 'On Holy Ground: score this round')
  const lines = page.getByRole('checkbox')
  const ticked = () => page.getByRole('checkbox', { checked: true }).count()
  await page.getByText('Rolled 4: Layout B').waitFor()
  await score()
  await lines.nth(0).click()
  await lines.nth(1).click()
  await page.waitForTimeout(300)
  await shot('tracker-patrol')
  await press(page, 'Done')
  await me.getByText('10 VP this round').waitFor()

  await open(page.url())
  await score()
  await expect.poll(ticked).toBe(2)
  await lines.nth(2).click()
  await press(page, 'Done')
  await me.getByText('15 VP this round').waitFor()
  // Each line is worth 5 VP: two make 10, the third 15. It was entered after the restart, so one
  // undo takes back this line alone, and its tick must go with its points.
  await press(page, 'Undo the last action')
  await me.getByText('10 VP this round').waitFor()
  await score()
  await expect.poll(ticked).toBe(2)
  expect(await page.getByText('Secondary Missions').count()).toBe(0)
  expect(errors).toEqual([])
})

const PAIRS = { doubles: true, myPartnerName: 'Cy', opponentPartnerName: 'Di' } as const

test.each([
  ['two pairs', PAIRS, 'Doubles 2v2'],
  ['two Combat Patrol boxes', BOXES, 'Rolled 4: Layout B'],
])('%s: the battle survives a restart, and its report opens', async (_, fields, told) => {
  const { page, open, errors } = await play(fields)
  await press(page, 'End Turn')
  await restart(page)
  // Fits both cases, “Bo’s Turn” and the turn of a pair, where the partner's name stands between.
  await page.getByText(/^Bo.*’s Turn$/).waitFor()
  await press(page, 'End Battle')
  await press(page, 'End at the Current Scores')
  await page.waitForURL(/\/battle\/[\w-]{8,}$/)
  await page.getByText(told).waitFor()
  // Opening the report by its address shows that it is built from the saved record, not from what
  // the tracker still held in memory.
  await open(page.url())
  await page.getByText(told).waitFor()
  expect(errors).toEqual([])
})

test('in the Colosseum the clock runs on while the app is closed, and a player who concedes has lost', async () => {
  const away = 10 * 60_000
  const clock = { battle: '2026-03-01T10:00:00.000Z', used: { me: 0, opponent: 0 }, running: 'me' }
  const { page, seed, open, shot, errors } = await play({ gameType: 'kotc', twist: 'Ruinscape' })
  // The clock claims to have been running for Ana since ten minutes ago, with no time used before.
  // It is stored after `play` has opened the tracker, so the page must be opened once more to read
  // it.
  await seed({ 'quorvel.battleClock.v1': JSON.stringify({ ...clock, since: Date.now() - away }) })
  // There is no round 9, so the current round is shown.
  await open('/battle/round/9')
  await page.getByText(/^10:\d\d$/).waitFor()
  await press(page, 'Pass the clock to Bo')
  await press(page, 'Set a time limit for each player')
  await page.getByText('60 minutes each').click()
  // What is left is the limit minus the time used: 60 - 10 = 50 minutes. The seconds the test
  // itself takes count too, so 10:05 used would show 49:55.
  await page.getByText(/^(50:00|49:\d\d)$/).waitFor()
  // When the dialog closes, the page scrolls to the button that opened it. Wait for that before scrolling elsewhere.
  await page.getByTestId('clock-limit').waitFor({ state: 'hidden' })
  await page.waitForTimeout(500)
  await page.getByText('Layout Key').scrollIntoViewIfNeeded()
  await page.waitForTimeout(300)
  await shot('tracker-kotc')

  await press(page, 'End Battle')
  await press(page, 'I Concede: I Take the Loss')
  // Going back must leave the battle running, so the same choice is then made a second time and
  // confirmed.
  await press(page, 'Back')
  await press(page, 'I Concede: I Take the Loss')
  await press(page, 'Concede')
  await page.waitForURL(/\/battle\/[\w-]{8,}$/)
  const texts = await page.evaluate(readStoredTexts)
  const [record] = JSON.parse(texts['quorvel.battles.v1:anon'] ?? '[]')
  expect(record).toMatchObject({ result: 'loss', conceded: 'me', completed: false })
  // Times are in milliseconds. The ten minutes during which the app was closed must be part of
  // Ana's time in the record.
  expect(record.clock.me).toBeGreaterThanOrEqual(away)
  expect(errors).toEqual([])
})

test('each of two linked phones enters only its own side’s scores, even in doubles', async () => {
  const { page, shot, errors } = await play({ ...PAIRS, roomCode: 'ABCD', activeTurn: 'opponent' }, TABLET)
  await page.getByText('Bo & Di’s Move').waitFor()
  await shot('tracker-linked')
  const them = side(page, 'opponent')
  await them.getByText('Bo scores on their own device. Their scores arrive live.').waitFor()
  // The one button that remains is all that Bo's side may offer here; a button for scoring would
  // raise the count.
  expect(await them.getByRole('button').count()).toBe(1)
  await page.getByText('● BO OFFLINE · TAP FOR OPTIONS').click()
  await press(page, 'Continue Solo')
  await press(page, 'Continue Solo')
  // This phone can end Bo's turn only after it has gone on alone. The battle started with the
  // opponent's turn, so ending it completes round 1.
  await press(page, 'End Turn')
  await page.getByText('Round 2', { exact: true }).waitFor()
  await press(page, 'ABANDON')
  await press(page, 'Abandon')
  await page.waitForURL((url) => !url.pathname.startsWith('/battle'))
  expect(errors).toEqual([])
})

test('a request from the other phone stays open until it is answered', async () => {
  const { page, open, shot } = await product.device()
  await open('/?gallery=battle-links')
  await press(page, 'Ask')
  await page.waitForTimeout(300)
  await shot('tracker-approval')
  // Escape must not dismiss the request. If it did, there would be no “Approve” to press next.
  await page.keyboard.press('Escape')
  await press(page, 'Approve')
  await page.getByTestId('answer').getByText('approved').waitFor()
})

test.each([
  ['phone', PHONE],
  ['tablet', TABLET],
])('a datasheet opened from an army leads back to its row: %s', async (name, viewport) => {
  // Twelve units of the same name get numbers in the sheet, and the last row lies far enough down
  // that returning to it also tests the scroll position.
  const mobs = Array.from({ length: 12 }, (_, at) => ({ uid: `b${at}`, unitId: 'boyz', name: 'Boyz' }))
  const opponentArmy = { ...army('orks', mobs), name: 'Red Tide' }
  const { page, shot, errors } = await play({ opponentFactionId: 'orks', opponentArmy }, viewport)
  await page.getByRole('button', { name: /Red Tide/ }).click()
  const last = page.getByTestId('army-sheet').getByText('Boyz #12')
  await last.scrollIntoViewIfNeeded()
  await page.waitForTimeout(300)
  await last.click()
  await last.waitFor({ state: 'detached' })
  // Add a button at the end of the page: the Tab key would reach it if focus were still where the closed dialog was.
  await page.evaluate(() => document.body.append(document.createElement('button')))
  await page.keyboard.press('Tab')
  // The first stop of the Tab key must be the Back button of the datasheet, so focus has moved to
  // the new page.
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Back')
  await page.evaluate(() => history.back())
  await last.waitFor()
  // Going forward and back once more checks that the sheet is tied to the browser history, and
  // doesn't return only the first time.
  await page.evaluate(() => history.forward())
  await last.waitFor({ state: 'detached' })
  await page.evaluate(() => history.back())
  await last.waitFor()
  await expect.poll(async () => (await last.boundingBox())?.y).toBeLessThan(viewport.height)
  await shot(`tracker-army-${name}`)
  expect(errors).toEqual([])
})

// Bo's 24 VP include 10 for a Battle Ready army.
test('a screen reader hears both players’ names, totals and command points', async () => {
  const { page } = await play({
    me: { primary: 12, secondary: 5, cp: 3 },
    opponent: { primary: 4, secondary: 10, cp: 1 },
  })
  // Ana's total is 12 + 5 = 17, with no points added for the army.
  const ana = button(page, 'Ana, 17 VP, Primary 12, Secondary 5, CP 3')
  await ana.waitFor()
  await button(page, 'Bo, 24 VP, Primary 4, Secondary 10, CP 1').waitFor()
  expect(await ana.getAttribute('aria-description')).toBe('Show only the score and CP')
  expect(await row(page, 1).getAttribute('aria-label')).toMatch(/^Round 1\. Ana, Primary .+ Bo, Primary /)
  for (const name of ['Ana', 'Bo']) await button(page, `${name}, CP Gained up`).waitFor()
  // An element handle stays with this one DOM node, while a locator would search again. If the
  // page replaced the node instead of changing its text, the old text would remain here and the
  // last check would fail.
  const heard = await page.getByTestId('score-me').elementHandle()
  // An undo button appears after the first click, and must not move this one. The new total counts only the log: these
  // 2 CP, not the 3 from the start.
  await button(page, 'Ana, CP Gained up').dblclick()
  await button(page, 'Ana, 17 VP, Primary 12, Secondary 5, CP 2').waitFor()
  expect(await heard?.textContent()).toBe('Ana, 17 VP, CP 2')
})
