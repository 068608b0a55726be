/*
 * Browser tests of the statistics pages: win rates, archived games, disputed results and mirrored
 * tournament data. The tests share one server, so rows stored by one are still there for the next,
 * and the test of empty statistics has to run first. Games get there in three ways: published
 * through a player's client, claimed by two players under one key, or finished in the app on
 * linked phones. Tournament data comes from canned answers to the browser's requests. Each test
 * ends by checking that no errors were collected.
 */
import { expect, test } from 'vitest'
import { connect } from '../server/testing'
import { type GameStatsRow, toStatsDbRow } from '../src/events/gameStats'
import type { TourneyPlacing } from '../src/w40k/battle/public/mirror'
import { type ArchivedList, archiveRoster } from '../src/w40k/lists/archive'
import { entry, list } from '../src/w40k/lists/testing'
import { press } from './accounts'
import { readStoredTexts } from './deviceTexts'
import { waitForText } from './eventDevices'
import {
  button,
  deviceStorageWithLists,
  FIRST_START_DONE,
  PHONE,
  SAVED_LISTS_KEY,
  scrollUntilRendered,
  startServerAndBrowser,
  TABLET,
} from './harness'
import { linkedPhoneStorage, MISSION } from './linkedBattle'
import { game, type Player, player, saveBattleRecord, signedInDevice } from './players'

const product = startServerAndBrowser()

/**
 * Archives a list with a single 85-point unit. The unit's id is derived from its name: 'Necron
 * Warriors' becomes 'necron-warriors'. The total is passed separately, so both numbers 85 have to
 * change together.
 */
const armyOf = (factionId: string, factionName: string, detachment: string, unit: string): ArchivedList =>
  archiveRoster(
    list(
      [
        entry('1', {
          name: unit,
          unitId: unit.toLowerCase().replaceAll(' ', '-'),
          points: 85,
          warlord: true,
        }),
      ],
      { factionId, factionName, detachmentNames: [detachment] },
    ),
    85,
  )

const ORKS = armyOf('orks', 'Orks', 'War Horde', 'Boyz')
const NECRONS = armyOf('necrons', 'Necrons', 'Awakened Dynasty', 'Necron Warriors')

/**
 * An Orks win of 84-61, unless `more`, which is spread last, replaces some fields. The random key
 * is drawn at each call, so rows built in a loop count as separate games; two reports of the same
 * game need an explicit gameKey.
 */
const row = (more: Partial<GameStatsRow> = {}): GameStatsRow => ({
  source: 'personal',
  edition: '11e',
  pointsLimit: 2000,
  factionA: 'orks',
  detachmentsA: ['War Horde'],
  factionB: 'necrons',
  detachmentsB: ['Awakened Dynasty'],
  scoreA: 84,
  scoreB: 61,
  missionA: 'Immovable Object',
  missionB: 'Immovable Object',
  result: 'a',
  playedOn: '2026-12-20',
  gameKey: `solo:${Math.random()}`,
  completed: true,
  roundsPlayed: 5,
  ...more,
})

/**
 * Stores both lists before the games that refer to them by id. Database errors are thrown, so a
 * test fails here and not at a later wait for text.
 */
async function publish({ client }: Player, rows: GameStatsRow[]) {
  for (const { id, units, ...army } of [ORKS, NECRONS]) {
    const { faction, detachments, points } = army
    const known = {
      id,
      edition: army.edition ?? null,
      faction,
      faction_name: army.factionName,
      detachments,
      points,
    }
    const more = { points_limit: army.pointsLimit, disposition: army.disposition ?? null, units }
    // A list whose id is already stored is skipped, so publishing again on the shared server is no
    // conflict.
    await client
      .from('army_lists')
      .upsert({ ...known, ...more }, { onConflict: 'id', ignoreDuplicates: true })
      .throwOnError()
  }
  await client.rpc('submit_game_stats', { in_rows: rows.map(toStatsDbRow) }).throwOnError()
}

test('the statistics of a new server are empty, and credit no other website for their data', async () => {
  const { page, open, seed, shot, errors } = await product.device()
  await seed(FIRST_START_DONE)
  await open('/stats')
  await waitForText(page, 'No games match these filters yet.')
  await shot('stats/empty')
  // count() doesn't wait, so a zero only means something once the message above has appeared.
  expect(await page.getByText(/Warp Friends|Listhammer|Browse Tournaments/).count()).toBe(0)
  await press(page, 'Battles')
  await waitForText(page, 'No battles here yet.')
  await open('/tournaments')
  await waitForText(page, 'No results yet.')
  expect(await page.getByText(/daily|40kstats/).count()).toBe(0)
  expect(errors).toEqual([])
})

test('win rates are shown by faction, matchup, detachment and mission; lists of archived games can be opened, saved and copied', async () => {
  const ann = await player(product, 'Ann')
  // Every fourth game from n = 0 is lost with 40 points: 9 of 33, which leaves 24 wins, shown as
  // 24-0-9. The average is (24 × 84 + 9 × 40) / 33 = 72 VP. Another number of games or another
  // remainder would change these texts below.
  const games = Array.from({ length: 33 }, (_, n) =>
    row({
      listA: ORKS.id,
      listB: n % 3 ? NECRONS.id : undefined,
      ...(n % 4 === 0 && { result: 'b', scoreA: 40 }),
      ...(n % 5 === 0 && { factionB: 'aeldari', detachmentsB: ['Warhost'], missionB: 'Hidden Supplies' }),
    }),
  )
  // The doubles game is sent along, but the totals expected below stay at 33, so it must not be
  // counted in them.
  await publish(ann, [...games, row({ source: 'doubles' })])
  for (const [name, size] of [
    ['', PHONE],
    ['-wide', TABLET],
  ] as const) {
    const { page, open, seed, shot } = await product.device(size)
    await seed(FIRST_START_DONE)
    await open('/stats')
    await waitForText(page, '33g · 24-0-9')
    await page.waitForTimeout(500)
    await shot(`stats/factions${name}`)
    await page.getByRole('button', { name: /^Orks, 33g/ }).click()
    await waitForText(page, 'Averages 72 VP')
    await page.waitForTimeout(500)
    await shot(`stats/faction${name}`)
    await page.keyboard.press('Escape')
    for (const view of ['Matchups', 'Detachments', 'Missions']) {
      await press(page, view)
      await page.waitForTimeout(500)
      await shot(`stats/${view.toLowerCase()}${name}`)
    }
    await page.getByRole('button', { name: /^Date range/ }).click()
    await page.getByRole('radio', { name: 'Custom Range' }).click()
    await page.waitForTimeout(500)
    await shot(`stats/dates${name}`)
    await press(page, 'Clear')
    await press(page, 'Battles')
    await waitForText(page, '33 battles')
    await page.getByTestId('archived-game').first().click()
    await page.waitForTimeout(500)
    await shot(`stats/battles${name}`)
  }
  // This device starts without saved lists, so the first saved list read below can only be the
  // copy.
  const { page, open, seed, shot, errors } = await product.device()
  await seed(deviceStorageWithLists([]))
  await open('/stats')
  await press(page, 'Battles')
  await page.getByTestId('archived-game').first().click()
  await page.getByText('1 unit · scored').first().click()
  await waitForText(page, 'Copy to My Lists')
  await page.waitForTimeout(500)
  await shot('stats/list')
  // Listens before the press, since a download that starts earlier than the listener would be
  // missed.
  const download = page.waitForEvent('download')
  await press(page, 'Export')
  expect((await download).suggestedFilename()).toBe('orks-war-horde.txt')
  await press(page, 'Copy to My Lists')
  await waitForText(page, 'It is now your active force.')
  await page.waitForTimeout(300)
  await shot('stats/copied')
  await press(page, 'OK')
  const uid = async () =>
    JSON.parse((await page.evaluate(readStoredTexts))[SAVED_LISTS_KEY] ?? '[]')[0]?.units[0].uid
  // Waits until the copy is stored. Otherwise an undefined id would also pass the check that it
  // isn't 'arc-0'.
  await expect.poll(uid).toBeTruthy()
  // The copy's units get new ids, so that each copy can have pictures of its own.
  expect(await uid()).not.toBe('arc-0')
  await scrollUntilRendered(button(page, 'Load more'))
  await press(page, 'Load more')
  await expect.poll(() => button(page, 'Load more').count()).toBe(0)
  expect(errors).toEqual([])
})

test('if two linked phones end a battle and one goes on scoring, the statistics count one game, with the last score', async () => {
  const join = async (...seat: Parameters<typeof linkedPhoneStorage>) => {
    const device = await product.device()
    await device.seed(linkedPhoneStorage(...seat))
    await device.open('/battle/track')
    await device.page.getByText('● LIVE').waitFor()
    return device
  }
  const roomCode = 'ZYXW'
  // Bo's phone has the same battle from the other side: his own faction is Necrons, and Ana's is
  // Orks.
  const bos = { roomCode, myFactionId: 'necrons', opponentFactionId: 'orks' }
  const [ana, bo] = await Promise.all([
    join('Ana', 'Bo', 'me', { roomCode }),
    join('Bo', 'Ana', 'opponent', bos),
  ])
  const end = async ({ page }: typeof ana) => {
    await press(page, 'End Battle')
    await press(page, 'End at the Current Scores')
    // Waits for the page of the finished battle. The pattern can't match the tracker's own
    // address, because 'track' has only five characters and at least eight are required.
    await page.waitForURL(/\/battle\/[\w-]{8,}$/)
  }
  // Bo has to end first. Ana then dismisses a message and scores once more before she ends, and
  // that extra score is what tells her report from his.
  await end(bo)
  await press(ana.page, 'OK')
  await button(ana.page, `${MISSION}: score this round`).first().click()
  await ana.page.getByRole('checkbox').first().click()
  await press(ana.page, 'Done')
  await end(ana)
  const counted = async () => {
    const columns = 'faction_a,score_a,score_b'
    const { data } = await connect(product as never)
      .from('game_stats')
      .select(columns)
      .eq('points_limit', 2000)
    // Leaves out the games published by the earlier test, which have 61 points on side B. If the
    // query fails, data is null and the result undefined, so the poll tries again.
    return data?.filter(({ score_b }) => score_b !== 61)
  }
  const last = await ana.page.evaluate(readStoredTexts)
  const { myScore, opponentScore } = JSON.parse(last['quorvel.battles.v1:anon']!)[0]
  expect(myScore).toBeGreaterThan(opponentScore)
  // The row is expected from the side of the Necrons, so Ana's own score is in score_b. Comparing
  // the whole array also fails if the two phones left two rows.
  await expect
    .poll(counted, { timeout: 10_000 })
    .toEqual([{ faction_a: 'necrons', score_a: opponentScore, score_b: myScore }])
  expect([ana.errors, bo.errors]).toEqual([[], []])
})

test('if two linked phones report different results of a game, one of the players can settle it', async () => {
  const [ann, bob] = [await player(product, 'Ann'), await player(product, 'Bob')]
  const battle = game('linked', { roomCode: 'ABCDEF', date: '2026-12-23', startedOn: '2026-12-23' })
  await saveBattleRecord(ann, battle)
  const gameKey = 'room:ABCDEF:2026-12-23'
  const mine = row({ gameKey })
  // Bob reports from his own side, with factions and scores swapped. Both reports have the Orks
  // winning with 84 points; only the Necrons' score differs, 61 against 70. That is why Ann is
  // offered 84-70 below.
  const theirs = row({ gameKey, factionA: 'necrons', factionB: 'orks', scoreA: 70, scoreB: 84, result: 'b' })
  for (const [{ client }, claim] of [
    [ann, mine],
    [bob, theirs],
  ] as const)
    await client.rpc('post_game_claim', { in_key: gameKey, in_claim: toStatsDbRow(claim) }).throwOnError()
  const { page, open, shot, errors } = await signedInDevice(product, ann, PHONE)
  await open('/stats')
  await waitForText(page, 'One of your linked games has two different reported results')
  await shot('stats/conflict')
  await open('/battle/log')
  await waitForText(page, '⚠')
  await page.getByTestId('battle-row').click()
  await waitForText(page, 'Opponent Reports a Different Result')
  await page.waitForTimeout(500)
  await shot('stats/claim')
  await press(page, 'Accept Their Tally (84-70)')
  await waitForText(page, 'Result confirmed: you accepted')
  // single() gives data only if it finds exactly one row, so the two claims have to share one
  // under their key.
  const claimed = () => ann.client.from('game_claims').select('status').eq('game_key', gameKey).single()
  await expect.poll(async () => (await claimed()).data?.status).toBe('agreed')

  // Bob changes his report: the scores stay the same, but now Ann has conceded.
  const corrected = toStatsDbRow({ ...theirs, result: 'a', conceded: 'b' })
  // A new claim reopens the settled result. In Bob's row the Orks are side B, so conceded 'b'
  // turns the same 84-70 into a defeat for Ann.
  await bob.client.rpc('post_game_claim', { in_key: gameKey, in_claim: corrected }).throwOnError()
  await page.reload()
  await waitForText(page, '84-70 · Defeat')
  await shot('stats/claim-again')
  expect(await page.getByText(/^Result confirmed/).count()).toBe(0)
  await press(page, 'Keep My Result')
  await press(page, 'Keep Mine')
  await waitForText(page, 'Result disputed: Kim reported a different final score.')
  expect(errors).toEqual([])
})

test('tournament results from outside sources are credited, and their lists can be opened and copied', async () => {
  // Builds a placing with the server's snake_case names, while `more` has the app's type. Only its
  // parseStatus is used; other fields given there have no effect. Since 8 of 10 units are matched,
  // the page reports 2 that could not be.
  const placing = (slot: number, more: Partial<TourneyPlacing>) => ({
    slot,
    ranking: slot,
    player_name: `Player ${slot}`,
    faction_raw: 'Orks',
    faction_id: 'orks',
    detachments: ['War Horde'],
    record: '5-0',
    parse_status: more.parseStatus,
    parse_matched: 8,
    parse_total: 10,
  })
  const events = Array.from({ length: 7 }, (_, n) => ({
    id: `${n}`,
    name: `Grand Open ${n}`,
    event_date: `2026-12-${20 - n}`,
    rounds: 5,
    player_count: 64,
    source_url: n ? 'javascript:alert(1)' : 'https://example.com',
    tourney_placings: [
      placing(2, { parseStatus: 'raw' }),
      placing(1, { parseStatus: 'partial' }),
      placing(3, { parseStatus: 'none' }),
    ],
  }))
  const army = {
    app: 'quorvel',
    v: 1,
    name: 'Horde',
    faction: 'orks',
    factionName: 'Orks',
    detachments: ['War Horde'],
    points: 85,
    limit: 2000,
    units: [{ name: 'Boyz', unitId: 'boyz', points: 85 }],
  }
  const answers: Record<string, unknown> = {
    'app_config?select=value&key=eq.tournament_results': [{ value: { enabled: true } }],
    meta_faction_stats: [
      { period_start: '2026-12-14', faction_id: 'orks', disposition: '', wins: 60, games: 100 },
      { period_start: '2026-12-14', faction_id: 'orks', disposition: 'Take and Hold', wins: 60, games: 100 },
    ],
    lh_faction_matchups_season: [
      {
        faction_id: 'orks',
        opponent_id: 'necrons',
        wins: 12,
        losses: 8,
        games: 20,
        avg_diff: 2.25,
        gf_wins: 7,
        gf_games: 10,
      },
    ],
    lh_weekends: [{ weekend_end: '2026-12-13' }],
    tourney_events: events,
    'rpc/tourney_list_raw': '++ Boyz ++',
    'rpc/tourney_list': [{ list_shared: army, parse_status: 'partial' }],
  }
  const { page, open, seed, shot, errors } = await product.device()
  await seed(FIRST_START_DONE)
  // Answers are chosen by the start of the path and query, so 'rpc/tourney_list' would also match
  // 'rpc/tourney_list_raw'. Playwright tries the route registered last first, so without the extra
  // condition the shared list would be sent in place of the raw text.
  for (const [path, json] of Object.entries(answers))
    await page.route(
      (url) =>
        `${url.pathname}${url.search}`.startsWith(`/rest/v1/${path}`) &&
        !(path === 'rpc/tourney_list' && url.pathname.endsWith('raw')),
      (route) => route.fulfill({ json }),
    )
  await open('/stats')
  // 50 is half of the 100 games in one row, so the 'Take and Hold' row, which has 100 as well,
  // must not be added to the other.
  await waitForText(page, 'Includes 50 mirrored tournament games. Tournament win rates via Warp Friends.')
  await page.waitForTimeout(500)
  await shot('stats/mirrored')
  await press(page, 'Matchups')
  // Worked out from the one matchup row: avg_diff 2.25 is rounded to +2.3, and 7 of 10 gives 70%.
  await waitForText(page, '20g · 12-8 · +2.3 VP · 1st 70%')
  await page.waitForTimeout(500)
  await shot('stats/mirrored-matchups')
  await scrollUntilRendered(button(page, 'Browse Tournaments'))
  await press(page, 'Browse Tournaments')
  await waitForText(page, 'Grand Open 0')
  await page.getByRole('button', { name: /^Grand Open 0/ }).click()
  await page.waitForTimeout(500)
  await shot('stats/tournaments')
  await page.getByRole('button', { name: /Player 1/ }).click()
  await waitForText(page, '2 unit(s) could not be matched')
  await page.waitForTimeout(500)
  await shot('stats/placing')
  await press(page, 'Copy to My Lists')
  await waitForText(page, 'missing from the copy')
  await press(page, 'OK')
  // This placing has the status 'raw': its text can be read, but there is no list to copy.
  await page.getByRole('button', { name: /Player 2/ }).click()
  await waitForText(page, '++ Boyz ++')
  expect(await button(page, 'Copy to My Lists').count()).toBe(0)
  expect(errors).toEqual([])
})
