/*
 * Plays linked battles on two browser devices that share one room, and checks that both keep the
 * same battle seen from opposite sides. A device's storage is seeded with a battle before its page
 * opens, so the tests start at the moment they need instead of going through the setup. From then
 * on, a turn or an ending on one phone has to reach the other by itself. Results are read from the
 * page or from the stored texts, where "me" and "opponent" change places between the phones.
 */
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import type { BattleRecord } from '../src/w40k/battle/records'
import { press } from './accounts'
import { readStoredTexts } from './deviceTexts'
import { restart, startServerAndBrowser } from './harness'
import { linkedPhoneStorage, MISSION } from './linkedBattle'

const product = startServerAndBrowser()

// Close all phones: the tests share one room, and a phone that has ended its battle keeps announcing that for a while.
afterEach(async () => {
  for (const context of product.browser.contexts()) await context.close()
})

async function join(...seat: Parameters<typeof linkedPhoneStorage>) {
  const device = await product.device()
  // The fake clock has to be in place before the page opens, so that the page's timers run on it
  // and the test can jump a minute ahead.
  await device.page.clock.install()
  await device.seed(linkedPhoneStorage(...seat))
  await device.open('/battle/track')
  return device
}

const isLive = (page: Page) => page.getByText('● LIVE').waitFor()

async function score(page: Page) {
  await press(page, `${MISSION}: score this round`)
  await page.getByRole('checkbox').first().click()
  await press(page, 'Done')
}

async function recordOf(page: Page): Promise<BattleRecord> {
  // The address of a finished battle shows that its record exists. Reading the storage earlier
  // could find no record, and the result would be undefined.
  await page.waitForURL(/\/battle\/[\w-]{8,}$/)
  const texts = await page.evaluate(readStoredTexts)
  return JSON.parse(texts['quorvel.battles.v1:anon'] ?? '[]')[0]
}

test('two linked phones can play five rounds, even if one loses the network and is restarted', async () => {
  const ana = await join('Ana', 'Bo', 'me')
  const bo = await join('Bo', 'Ana', 'opponent')
  const phones = [ana, bo]
  for (const { page } of phones) await isLive(page)

  // Ana was seeded with the first turn as "me" and Bo with "opponent", so the inner loop visits
  // the phones in the order of play. A turn title that doesn't appear on the expected phone stops
  // the test here.
  for (let round = 1; round <= 5; round++) {
    for (const { page } of phones) {
      const title = page.getByText('Your Turn', { exact: true })
      await title.waitFor()
      await page.getByText(`Round ${round} / 5`).waitFor()
      if (round === 2 && page === bo.page) {
        await bo.context.setOffline(true)
        // Both clocks jump by a minute, so that Ana's phone notices the silence without a real
        // wait.
        for (const phone of phones) await phone.page.clock.fastForward(60_000)
        await ana.page.getByText('● BO OFFLINE · TAP FOR OPTIONS').waitFor()
      }
      // Bo scores in rounds 2 to 5 and Ana in rounds 3 to 5: four times against three. This
      // difference gives the loss and the win expected at the end. Bo's first score falls into his
      // offline turn, so it must still arrive later.
      if (round > (page === bo.page ? 1 : 2)) await score(page)
      if (round === 2 && page === bo.page) {
        expect(await ana.page.getByText('● LIVE').count()).toBe(0)
        await bo.context.setOffline(false)
        for (const phone of phones) await isLive(phone.page)
      }
      if (round === 3 && page === ana.page) {
        // Bo restarts while Ana is in the middle of her turn: she has scored but not ended it. His
        // phone must rejoin before she presses End Turn.
        await restart(bo.page)
        await isLive(bo.page)
      }
      // Bo's fifth turn is the last of the battle and is not ended here, as the steps below end
      // the battle from it.
      if (round < 5 || page === ana.page) await press(page, 'End Turn')
    }
  }
  await ana.shot('link-last-turn')

  await press(bo.page, 'End Battle')
  await press(bo.page, 'End at the Current Scores')
  const theirs = await recordOf(bo.page)
  await ana.page.getByText('Battle ended').waitFor()
  await press(ana.page, 'OK')
  await press(ana.page, 'End Battle')
  await press(ana.page, 'End at the Current Scores')
  const mine = await recordOf(ana.page)
  expect([mine.result, theirs.result]).toEqual(['loss', 'win'])
  // Each phone stores its own player as "me", so the two scores must match crosswise.
  expect([mine.myScore, mine.opponentScore]).toEqual([theirs.opponentScore, theirs.myScore])
  expect(mine.primaryByRound).toEqual({
    me: theirs.primaryByRound?.opponent,
    opponent: theirs.primaryByRound?.me,
  })
}, 180_000)

test('a player whose tracker was closed when a turn ended is still asked to score their card', async () => {
  // An undefined "tracking" still replaces the "manual" that linkedPhoneStorage sets, because
  // these fields are spread last.
  const now = { tracking: undefined, round: 2, phase: 'end', ticks: { '2|me|turn': {} } } as const
  const card = { id: 'card', side: 'me', name: 'Assassination', roundDrawn: 1 } as const
  const cards = { secondaries: [card.name], secondaryEvents: [card], deck: ['Beacon', 'Outflank'] }
  const [ana, bo] = [await product.device(), await product.device()]
  await ana.seed(linkedPhoneStorage('Ana', 'Bo', 'me', now as object))
  // The order of the spreads matters: "fight" comes last and replaces the "end" from the shared
  // fields.
  await bo.seed(linkedPhoneStorage('Bo', 'Ana', 'opponent', { ...now, ...cards, phase: 'fight' } as object))
  await bo.open('/')
  await ana.open('/battle/track')
  await isLive(ana.page)
  await press(ana.page, 'Next Turn')
  // Bo's tracker is closed, so his turn is read from storage. The poll makes sure that the turn
  // has changed before he opens the tracker; otherwise the test would not cover a turn that ended
  // in his absence.
  const turn = async () =>
    JSON.parse((await bo.page.evaluate(readStoredTexts))['quorvel.battleSession.v1:anon'] ?? '{}').activeTurn
  await expect.poll(turn, { timeout: 10_000 }).toBe('me')

  await bo.open('/battle/track')
  const sheet = bo.page.getByTestId('side-sheet')
  await sheet.getByText(card.name, { exact: true }).waitFor()
  await sheet.getByRole('checkbox').first().click()
  // The pattern needs a digit from 1 to 9, so a button that offers zero points doesn't match.
  await sheet.getByRole('button', { name: /^Score [1-9]/ }).click()
  await sheet.waitFor({ state: 'hidden' })
  // A restart shows that the answer was stored: the sheet must not ask for the same card again.
  await restart(bo.page)
  await bo.page.getByText('Your Turn', { exact: true }).first().waitFor()
  expect(await sheet.count()).toBe(0)
})

/** The end of the last turn: both players' missions can still score points for the end of the battle. */
const ENDING = {
  tracking: undefined,
  round: 5,
  phase: 'end',
  activeTurn: 'opponent',
  primaryMission: 'Unstoppable Force',
  opponentPrimaryMission: 'Unstoppable Force',
  me: { primary: 30, secondary: 0, cp: 0 },
  opponent: { primary: 32, secondary: 0, cp: 0 },
  primaryByRound: { me: [0, 10, 10, 10], opponent: [0, 10, 10, 12] },
  // No points were scored in the last turn itself.
  ticks: { '5|me|turn': {}, '5|opponent|turn': {} },
} as const

async function atTheEnd(name: 'Ana' | 'Bo') {
  const device = await product.device()
  const { me, opponent, primaryByRound } = ENDING
  // Bo's phone holds the same battle mirrored: his "me" has the 32 points that Ana's phone lists
  // under "opponent". The lists by round are swapped too, and add up to the same totals: 0 + 10 +
  // 10 + 12 = 32.
  const asBo = {
    activeTurn: 'me',
    me: opponent,
    opponent: me,
    primaryByRound: { me: primaryByRound.opponent, opponent: primaryByRound.me },
  }
  const seat =
    name === 'Ana'
      ? linkedPhoneStorage('Ana', 'Bo', 'me', ENDING as object)
      : linkedPhoneStorage('Bo', 'Ana', 'opponent', { ...ENDING, ...asBo } as object)
  await device.seed(seat)
  await device.open('/battle/track')
  return device
}

/** Ends the battle, and scores the points that the player's own mission gives at its end. */
async function finish(page: Page) {
  await press(page, 'End Battle')
  await press(page, 'End at the Current Scores')
  // The search is limited to the confirmation, since the page behind it has a button with the same
  // text.
  await page.getByTestId('confirm').getByText('End Battle', { exact: true }).click()
  const sheet = page.getByTestId('side-sheet')
  await sheet.getByText(/^End of the battle/).waitFor()
  await sheet.getByRole('checkbox').first().click()
  await sheet.getByRole('button', { name: /^Score [1-9]\d* VP$/ }).click()
  await page.waitForURL(/\/battle\/[\w-]{8,}$/)
}

test.each([
  ['Ana', 'Bo'],
  ['Bo', 'Ana'],
] as const)(
  '%s ends the battle first: both logs have the same scores and the same winner',
  async (...names) => {
    const [first, second] = [await atTheEnd(names[0]), await atTheEnd(names[1])]
    for (const { page } of [first, second]) await isLive(page)
    await finish(first.page)
    await second.page.getByText('Battle ended').waitFor()
    await press(second.page, 'OK')
    await finish(second.page)

    // Both totals grow by 15 from the seeded ones: 30 becomes 45 for Ana and 32 becomes 47 for Bo.
    // The first number is the player's own score.
    const cards = { Ana: ['DEFEAT', '45', '47'], Bo: ['VICTORY', '47', '45'] }
    for (const [at, { page }] of [second, first].entries()) {
      const card = page.getByTestId('score-card')
      // The pages are listed second first, so 1 - at finds the owner's name. With Ana first, index
      // 0 is Bo's page and names[1] is "Bo"; index 1 is Ana's page and names[0] is "Ana".
      for (const text of cards[names[1 - at]!]) await card.getByText(text, { exact: true }).waitFor()
    }
    await first.shot('link-both-logs')
    expect([first.errors, second.errors]).toEqual([[], []])
  },
)
