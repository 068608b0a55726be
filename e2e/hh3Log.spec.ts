/*
 * Checks in a browser how finished battles are kept and shown: first one that the player enters by
 * hand, then one that was tracked while it was played. The first test fills in the form and reads
 * the saved record straight from the device's storage, so that what the page shows and what is
 * kept are checked separately. The second works the other way round and puts a record into storage
 * before the page opens. Both use the same storage key and end by expecting the device's list of
 * errors to be empty.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { HH3BattleRecord, HH3RecordUnit } from '../src/hh3/battle/records'
import { testForce } from '../src/hh3/testing/forces'
import { readStoredTexts } from './deviceTexts'
import { button, restart, startServerAndBrowser, TABLET } from './harness'
import { heresyDevice } from './heresyDevice'

const product = startServerAndBrowser()

const LOG = 'quorvel.hh3battles.v1'
/**
 * A missing key reads as an empty list, so the check after the deletion passes whether the app
 * drops the key or stores an empty array.
 */
const stored = async (page: Page): Promise<HH3BattleRecord[]> =>
  JSON.parse((await page.evaluate(readStoredTexts))[LOG] ?? '[]')

test('a game played elsewhere can be logged, named and deleted, and the opponent defaults to the other allegiance', async () => {
  const force = testForce({ id: 'f', name: 'Pack', allegiance: 'traitor', pointsLimit: 2000 })
  const { page, open, shot, errors } = await heresyDevice(product, [force])
  await open('/hh3/record/new')
  await page.getByText('Space Wolves · Traitor').waitFor()
  expect(await page.getByRole('radio', { name: 'Loyalist' }).getAttribute('aria-checked')).toBe('true')
  expect(await button(page, 'Choose a mission').isDisabled()).toBe(true)
  await shot('hh3/log-game')
  await page.getByRole('radio', { name: /^The Crossing/ }).click()
  // The field keeps three digits, so 1234 is saved as 123. That leads while the other score is
  // still blank, hence Victory, and loses as soon as 200 is entered.
  await page.getByLabel('Your VP').fill('1234')
  await page.getByText('Victory', { exact: true }).waitFor()
  await page.getByLabel('Their VP').fill('200')
  await page.getByText('Defeat', { exact: true }).waitFor()
  await shot('hh3/log-game-points')
  await button(page, 'Log Battle').click()
  // The record may be written a moment after the click, so storage is polled; `?.` makes an early
  // attempt yield undefined instead of throwing.
  await expect.poll(async () => (await stored(page))[0]?.vp).toEqual([123, 200])

  const [record] = await stored(page)
  expect(record).toMatchObject({ theirForceName: 'Opponent', theirAllegiance: 'loyalist', pointsLimit: 2000 })
  await open(`/hh3/record/${record!.id}`)
  await page.getByText('2000 pts · logged after the game').waitFor()
  await page.getByLabel('Name this game').fill('A sad day')
  await shot('hh3/record-logged')
  await restart(page)
  await expect.poll(() => page.getByLabel('Name this game').inputValue()).toBe('A sad day')
  await button(page, 'Delete').click()
  await button(page, 'Delete').last().click()
  await expect.poll(() => stored(page)).toEqual([])
  await page.getByText('Active Force').waitFor()
  expect(errors).toEqual([])
})

const unit = (name: string, destroyed?: true): HH3RecordUnit => ({
  name,
  points: 100,
  factionId: 'space-wolves',
  unitId: 'x',
  ...(destroyed && { destroyed }),
})

test('a tracked battle shows both armies and its log, and is shared as a picture', async () => {
  // Scores and armies are both ordered by side, and `mySide: 1` makes the second entry the
  // player's own. From [9, 14] the page therefore shows 14:9 first, and 9:14 once Forge is chosen.
  const record: HH3BattleRecord = {
    id: 'b',
    createdAt: '2026-05-01T10:00:00.000Z',
    date: '2026-05-01',
    pointsLimit: 3000,
    missionId: 'crossing',
    vp: [9, 14],
    mySide: 1,
    myForceName: 'Pack',
    myLegion: 'space-wolves',
    theirForceName: 'Forge',
    theirLegion: 'mechanicum',
    completed: true,
    firstTurn: 'them',
    clock: { me: 3_600_000, opponent: 2_700_000 },
    turn: { reached: 4, of: 4 },
    armies: [[unit('Thrall Band', true)], [unit('Wolf Captain'), unit('Grey Pack', true)]],
    log: [{ at: '2026-05-01T10:00:00.000Z', text: 'It begins.' }],
  }
  for (const viewport of [undefined, TABLET]) {
    const { page, open, shot, errors } = await heresyDevice(
      product,
      [],
      { [LOG]: JSON.stringify([record]) },
      viewport,
    )
    await open('/hh3/record/b')
    await page.getByText('14:9').waitFor()
    await page.getByText('3000 pts · Battle Turn 4 of 4 · First turn: Forge').waitFor()
    await page.getByText('It begins.').waitFor()
    await page.getByRole('radio', { name: 'Forge' }).click()
    await page.getByText('9:14').waitFor()
    await page.getByRole('radio', { name: 'Pack' }).click()
    await page.getByText('14:9').waitFor()
    await shot(viewport ? 'hh3/record-wide' : 'hh3/record')
    // The wait has to start before the click, or a quick download could be missed; awaiting it
    // here would block, because nothing has been clicked yet.
    const download = page.waitForEvent('download')
    await button(page, 'Export as Image').click()
    const file = await download
    expect(file.suggestedFilename()).toBe('quorvel-heresy-battle-b.png')
    await file.saveAs('e2e/shots/hh3/record-picture.png')
    expect(errors).toEqual([])
  }
})
