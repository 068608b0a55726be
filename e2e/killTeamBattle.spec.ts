/*
 * Plays Kill Team battles in the tracker and checks its steps, scores, reminders and records. Two
 * tests start a battle through the setup page. The others store one made by `testBattle` that is
 * already at the step in question, and open the battle page directly. The stored roster and the
 * battles are tied together by the roster's id, and the operatives by their `opId` in the team's
 * data. Because taps may come twice or by mistake, several tests tap twice, undo a step or cancel,
 * and then check that nothing was counted twice.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { ktTeam } from '@/killteam/data/teams'
import { newRoster } from '@/killteam/lists/roster'
import { testBattle } from '@/killteam/testing'
import de from '../src/i18n/catalogs/de.json'
import {
  button,
  expectAnnouncement,
  FIRST_START_DONE,
  PHONE,
  restart,
  startServerAndBrowser,
  TABLET,
} from './harness'

const product = startServerAndBrowser()

const angels = ktTeam('angels-of-death')!
const roster = newRoster('kt-1', angels, 'Blades of Baal', '2026-05-01T10:00:00.000Z')
/**
 * Looks up an operative's id by name, so that the tests don't depend on the ids. If the data no
 * longer has the name, this throws while the file loads.
 */
const cardOf = (name: string) => angels.operatives.find((op) => op.name === name)!.id
/**
 * The two Warriors share a datacard but have their own uids, “o1” and “o2”. Reminders that open
 * once per datacard can only be tested with such a pair.
 */
const ops = [
  'Space Marine Captain',
  'Assault Intercessor Warrior',
  'Assault Intercessor Warrior',
  'Eliminator Sniper',
].map((name, at) => ({ uid: `o${at}`, opId: cardOf(name) }))

const device = {
  ...FIRST_START_DONE,
  'quorvel.killteam.rosters.v1': JSON.stringify([{ ...roster, ops }]),
}

/** Waits for the sheet of reminders with this title, then closes it. */
async function closeMoment(page: Page, title: string) {
  await page.getByRole('dialog').getByText(title, { exact: true }).waitFor()
  await button(page, 'Close').last().click()
  // The sheet must be gone before the next step, or it could still cover the button that is
  // clicked then.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

test.each([
  ['phone', PHONE, 'dark'],
  ['tablet', TABLET, 'light'],
])('the tracker leads through a battle step by step and records it: %s', async (size, viewport, mode) => {
  const { page, seed, open, shot, errors } = await product.device(viewport)
  await seed({ ...device, 'quorvel.prefs.mode': mode })
  const picture = async (name: string) => {
    // Wait for sheets to fade in or out.
    await page.waitForTimeout(300)
    await shot(`killteam/${name}-${size}`)
  }
  await open('/killteam')
  await button(page, /^Start Battle/)
    .first()
    .click()
  await page.getByRole('textbox', { name: 'Opponent' }).fill('Ann')
  await button(page, /^Their Kill Team/).click()
  await picture('team-picker')
  await page.getByRole('radio', { name: 'Kommandos' }).click()
  await button(page, '1. Secure').click()
  await picture('setup')
  await button(page, 'Start Battle').last().click()
  await page.getByRole('heading', { name: 'Turning Point 1' }).waitFor()
  await picture('moment')
  // This sheet opens by itself, and the page behind it can't be used until it is closed.
  await closeMoment(page, 'Before the Battle')
  await picture('before')
  await button(page, 'Start Turning Point 1').click()
  await button(page, 'You').click()
  await page.getByText(/^Ready: you gained 1CP/).waitFor()
  await picture('initiative')
  await button(page, 'Next · Gambits').click()
  await closeMoment(page, 'Gambits')
  await button(page, 'Crit Op').click()
  await button(page, 'Use: Combat Doctrine').first().click()
  await page.getByText('Picked This Turning Point').waitFor()
  await picture('gambits')
  await button(page, 'Start Firefight').click()

  // The locator is evaluated at each use. At first it matches both Warriors, hence `first`. After
  // one has been activated it matches only the other, so the later click works without it.
  const warrior = page.getByRole('button', { name: 'Activate: Assault Intercessor Warrior' })
  await warrior.first().click()
  await closeMoment(page, 'Activation')
  await picture('activating')
  await button(page, 'End Activation').click()
  // The roster has four operatives and one has been activated, which leaves 3.
  const ours = 'Firefight Phase, Your Turn to Activate, 3 yours · 10 theirs left, Turning Point 1'
  await expectAnnouncement(page, () => button(page, 'They Activated').click(), ours)
  // The reminders don't open again for a second operative with the same datacard, nor after a restart.
  await warrior.click()
  await button(page, 'End Activation').click()
  await restart(page)
  await page.getByText('Their Turn to Activate', { exact: true }).waitFor()
  // This also holds if no sheet has ever opened, which is what is expected here.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // An activation ended by mistake can be resumed.
  await button(page, 'Undo').click()
  // The restart came before this undo, so the earlier state must have been stored with the battle
  // and not just held in memory.
  await page.getByText('Assault Intercessor Warrior Activating', { exact: true }).waitFor()
  await button(page, 'End Activation').click()

  const minus = button(page, 'Eliminator Sniper: Wounds down')
  await minus.dblclick()
  await button(page, 'Eliminator Sniper: Wounds up').waitFor()
  await page.getByText('WOUNDED', { exact: true }).waitFor()
  await minus.click({ delay: 900 })
  await page.getByText('INJURED', { exact: true }).waitFor()
  await button(page, /^Eliminator Sniper/)
    .first()
    .click()
  await page.getByText('Injured: 2" less Move and Hit 1 worse.').waitFor()
  // Two quick taps took two wounds, the long one five.
  await page.getByText('5/12').waitFor()
  await picture('datacard')
  await button(page, 'Close').last().click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // The second long press takes the last five wounds: 12 − 2 − 5 − 5 = 0. The labels follow these
  // steps: WOUNDED at 10, INJURED at 5, INCAPACITATED at 0.
  await minus.click({ delay: 900 })
  await page.getByText('INCAPACITATED', { exact: true }).waitFor()
  await picture('cards')
  // If the players have to stop early, the score can be kept.
  await button(page, 'ABANDON').click()
  await picture('abandon')
  await button(page, 'End Battle').click()
  await page.getByRole('dialog').getByText('Final Score').waitFor()
  expect(errors).toEqual([])
})

test('points scored in the last turning point count, and the battle is recorded only once', async () => {
  const { page, seed, open, shot, errors } = await product.device()
  // The battle begins at the scoring step of turning point 4, so that only the last points and the
  // end have to be played. `slice(1, 3)` picks the two Warriors. They take their remaining fields
  // from a test operative, whose uid and card are overwritten.
  const battle = testBattle(2, {
    rosterId: roster.id,
    teamId: angels.id,
    tp: 4,
    step: 'scoring',
    phase: 'firefight',
    initiative: 'us',
    critOp: 'Secure',
    opponentTeamId: 'kommandos',
    enemyDown: 2,
    ops: ops.slice(1, 3).map((op) => ({ ...testBattle(1).ops[0]!, ...op, name: 'Warrior' })),
  })
  await seed({ ...device, 'quorvel.killteam.battle.v1': JSON.stringify(battle) })
  await open('/killteam/battle')
  for (let point = 0; point < 3; point++) await button(page, 'Crit Op up').first().click()
  await button(page, 'End Battle').click()
  const sheet = page.getByRole('dialog')
  await sheet.getByText('You win').waitFor()
  // Cancelling must leave the battle and its points as they were. The second “End Battle” then has
  // to show the same score.
  await button(page, 'Cancel').click()
  await sheet.waitFor({ state: 'detached' })
  await button(page, 'End Battle').click()
  // The three taps appear as Crit 3. No primary op has been chosen yet, so it adds nothing.
  await sheet.getByText('Crit 3 · Tac 0 · Kill 3 · Primary (None) +0').waitFor()
  await sheet.getByRole('button', { name: 'Crit Op' }).first().click()
  await shot('killteam/end')
  // The second tap must not save the battle again: the statistics would then show two wins instead
  // of 1-0-0.
  await button(page, 'Save to Roster').dblclick()
  await page.getByText('Their Operatives').waitFor()
  await open('/killteam/stats')
  await page.getByText('1-0-0').first().waitFor()
  await button(page, 'Log a Game Played Elsewhere').click()
  await page.getByRole('textbox', { name: 'Opponent' }).fill('Bob')
  // The button carries the name that was just entered. One point for Bob makes this game a loss,
  // so 1-0-0 becomes 1-0-1.
  await button(page, 'Bob up').click()
  await shot('killteam/log')
  await button(page, 'Save to Roster').dblclick()
  await page.getByText('1-0-1').first().waitFor()
  await page.getByText('2 games').waitFor()
  await shot('killteam/stats')
  expect(errors).toEqual([])
})

/**
 * `as const` keeps the exact values as types. Without it they would widen to `string`, which a
 * field that allows only certain steps doesn't accept.
 */
const THEIR_TURN = { step: 'firefight', phase: 'firefight', initiative: 'them', turn: 'them' } as const

test('a double tap counts as one activation, and an enemy activation can be undone even in our turn', async () => {
  const { page, seed, open } = await product.device()
  const battle = testBattle(3, {
    rosterId: roster.id,
    teamId: 'kasrkin',
    ...THEIR_TURN,
    enemyStart: 5,
  })
  await seed({ ...device, 'quorvel.killteam.battle.v1': JSON.stringify(battle) })
  await open('/killteam/battle')
  // The first tap ends the opponent's turn, so the second one hits whatever is there in the player's own turn.
  await button(page, 'They Activated').dblclick()
  await page.getByText('Your Turn to Activate', { exact: true }).waitFor()
  // A double tap counted as two activations would show 2 here.
  await page.getByText('1 of their 5 operatives have activated.').waitFor()
  // One undo takes back both effects of the tap: the count goes from 1 to 0, and the turn returns
  // to the opponent.
  await button(page, 'Undo').click()
  await page.getByText('0 of their 5 operatives have activated.').waitFor()
  await page.getByText('Their Turn to Activate', { exact: true }).waitFor()
  // Both explanations are awaited after both taps, so opening the second must not close the first.
  for (const skill of ['Strike Fast', 'For Cadia!']) await button(page, skill).click()
  await page.getByText(/^For Cadia!: ./).waitFor()
  await page.getByText(/^Strike Fast: ./).waitFor()
})

test('a battle opened during an enemy activation shows the wounds without scrolling, however many rules apply', async () => {
  const { page, seed, open } = await product.device()
  const battle = testBattle(1, {
    rosterId: roster.id,
    teamId: 'nemesis-claw',
    opponentTeamId: 'kasrkin',
    ...THEIR_TURN,
  })
  await seed({ ...device, 'quorvel.killteam.battle.v1': JSON.stringify(battle) })
  await open('/killteam/battle')
  const tabs = (await page.getByRole('tablist').boundingBox())!
  // The lower edge of the button. The pattern has to match exactly one button, as Playwright
  // refuses to measure several, so the battle is made with a single operative.
  const woundsEnd = async () => {
    const { y, height } = (await button(page, /: Wounds down$/).boundingBox())!
    return y + height
  }
  // Check this before the click below, which scrolls the page. The button must end above the upper
  // edge of the tab bar.
  await expect.poll(woundsEnd).toBeLessThanOrEqual(tabs.y)
  // The click scrolls to this rule, which is the last one in its row.
  await button(page, 'Command Re-roll').click()
  await page.getByText('Re-roll one of your attack or defence dice.').waitFor()
})

test('a battle tracked by hand has no steps and opens no sheets by itself', async () => {
  const { page, seed, open, shot, errors } = await product.device()
  await seed({ ...device, 'quorvel.prefs.battleTracking': 'manual' })
  await open('/killteam/battle')
  await button(page, 'Start Battle').last().click()
  await page.getByText('Manual Tracking').waitFor()
  await button(page, 'You').click()
  // The firefight starts straight from the roll-off: the steps for initiative and gambits, which
  // the guided battle goes through, are left out.
  await button(page, 'Start Firefight').click()
  await shot('killteam/manual')
  await button(page, 'Activation').click()
  await button(page, 'End Turning Point').click()
  // The next turning point starts with the roll-off again, and no sheet of reminders may have
  // opened.
  await page.getByText('Roll-off Won By').waitFor()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await button(page, 'ABANDON').click()
  // The first button only opens the question, and this one confirms it.
  await button(page, 'Abandon').click()
  await page.getByText('Their Operatives').waitFor()
  expect(errors).toEqual([])
})

test('with the largest text on a small phone, labels fit their buttons, and sheets are usable in landscape', async () => {
  const { page, seed, open, shot } = await product.device({ width: 320, height: 568 })
  const battle = testBattle(1, {
    rosterId: roster.id,
    phase: 'firefight',
    step: 'firefight',
    initiative: 'us',
  })
  // Everyone has acted: the only enemy is down and each operative is expended. That leaves the end
  // of the phase as the next step, whose button has a long label in German.
  const done = {
    ...battle,
    enemyStart: 1,
    enemyDown: 1,
    ops: battle.ops.map((op) => ({ ...op, expended: true })),
  }
  await seed({
    ...device,
    'quorvel.killteam.battle.v1': JSON.stringify(done),
    'quorvel.prefs.textScale': 'largest',
    'quorvel.prefs.language': 'de',
  })
  await open('/killteam/battle')
  const onward = button(page, de['End Firefight Phase'])
  // Compares the button with the text inside it. A centred label that is too wide begins to the
  // left of its button, so `inner.x` would be smaller than `outer.x`.
  const [outer, inner] = await Promise.all([onward, onward.getByText(/./)].map((one) => one.boundingBox()))
  expect(inner!.x).toBeGreaterThanOrEqual(outer!.x)
  await shot('killteam/small')

  // Turning the phone leaves a height of 320 pixels, the hardest case for a sheet with large text.
  await page.setViewportSize({ width: 568, height: 320 })
  await button(page, de.ABANDON).click()
  // A trial click does all the checks of a real one without clicking. It fails if the text can't
  // be scrolled into view or is covered by something else.
  const question = page.getByTestId('confirm')
  await question
    .getByText(
      de[
        'If you end it, it’s saved to the roster with the score so far. If you abandon it, nothing is saved.'
      ],
    )
    .click({ trial: true })
  await question.getByRole('button', { name: de['End Battle'] }).click()
  const pill = page.getByRole('dialog').getByRole('button', { name: 'Crit Op' }).first()
  await pill.waitFor()
  await shot('killteam/small-sideways')
  // Goes up from the button to the nearest element that scrolls, and returns the height of its
  // visible part. If no such element exists, the loop runs out of parents and throws, which fails
  // the test too.
  const room = await pill.evaluate((element) => {
    let list = element
    while (getComputedStyle(list).overflowY !== 'auto') list = list.parentElement!
    return list.clientHeight
  })
  // Of the 320 pixels, more than 120 must remain for the scrolling part beside whatever stays
  // fixed in the sheet.
  expect(room).toBeGreaterThan(120)
})
