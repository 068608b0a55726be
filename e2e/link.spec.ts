import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { BattleRecord } from '../src/w40k/battle/records'
import { press } from './accounts'
import { readTexts } from './deviceTexts'
import { restart, startProduct } from './harness'
import { linkedPhone, MISSION } from './linkedBattle'

const product = startProduct()

async function join(...seat: Parameters<typeof linkedPhone>) {
  const device = await product.device()
  await device.page.clock.install()
  await device.seed(linkedPhone(...seat))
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
  await page.waitForURL(/\/battle\/[\w-]{8,}$/)
  const texts = await page.evaluate(readTexts)
  return JSON.parse(texts['quorvel.battles.v1:anon'] ?? '[]')[0]
}

test('two phones play five rounds, though one loses the network and is started anew', async () => {
  const ana = await join('Ana', 'Bo', 'me')
  const bo = await join('Bo', 'Ana', 'opponent')
  const phones = [ana, bo]
  for (const { page } of phones) await isLive(page)

  for (let round = 1; round <= 5; round++) {
    for (const { page } of phones) {
      const title = page.getByText('Your Turn', { exact: true })
      await title.waitFor()
      await page.getByText(`Round ${round} / 5`).waitFor()
      if (round === 2 && page === bo.page) {
        await bo.context.setOffline(true)
        for (const phone of phones) await phone.page.clock.fastForward(60_000)
        await ana.page.getByText('● BO OFFLINE · TAP FOR OPTIONS').waitFor()
      }
      if (round > (page === bo.page ? 1 : 2)) await score(page)
      if (round === 2 && page === bo.page) {
        expect(await ana.page.getByText('● LIVE').count()).toBe(0)
        await bo.context.setOffline(false)
        for (const phone of phones) await isLive(phone.page)
      }
      if (round === 3 && page === ana.page) {
        await restart(bo.page)
        await isLive(bo.page)
      }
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
  expect([mine.myScore, mine.opponentScore]).toEqual([theirs.opponentScore, theirs.myScore])
  expect(mine.primaryByRound).toEqual({
    me: theirs.primaryByRound?.opponent,
    opponent: theirs.primaryByRound?.me,
  })
}, 180_000)
