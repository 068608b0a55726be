/*
 * Runs the app's real reporting code against one started server, with several simulated phones in
 * the same process. The mocked `backend` forwards to whichever client `session` holds, so a phone
 * acts only after its client has been put there, and actions of different phones must be awaited
 * one after another. `newPhone` ties a battle log, its claims and its submissions together, and
 * `counted` reads back what the public statistics hold. The last tests replace the client with
 * fakes that fail, to follow battles through the outbox and the backfill.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { timeoutError } from '@/backend/boundedFetch'
import { fetchGameStats, postGameClaim, submitGameStats } from '@/events/service/gameStats'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { type ArchivedList, archiveRoster } from '@/w40k/lists/archive'
import { entry, list } from '@/w40k/lists/testing'
import { startServer } from '../../../../server/server'
import { connect, signUp } from '../../../../server/testing'
import type { BattleRecord } from '../records'
import { createBattleStore } from '../store/battleStore'
import { browseBattles, browseBattlesSummary, publishList } from './archive'
import { reportMissedBattles, sendOlderGames } from './backfill'
import { createClaimStore } from './claimStore'
import { fetchMetaFactionStats } from './mirror'
import { createOutbox } from './outbox'
import { toStatsRow } from './publicGame'
import { submitBattle } from './submitBattle'

/**
 * Vitest moves `vi.mock` above the imports, so the object its factory refers to has to be hoisted
 * as well. The client stays null until a phone or a test sets it.
 */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
vi.mock('@/backend/client', () => ({
  backend: {
    // Looks up the client at each call. Binding `session.client.from` once would fix the null
    // client, and later switches between phones would have no effect.
    from: (table: string) => session.client.from(table),
    rpc: (name: string, args: object) => session.client.rpc(name, args),
  },
}))

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())
// Only these two tables are emptied. Accounts, events and army lists stay for the following tests,
// while room codes can be used again.
beforeEach(async () => {
  await server.db.exec('delete from public.game_stats; delete from public.game_claims')
})

const armyOf = (factionId: string): ArchivedList =>
  archiveRoster(
    list([entry('1', { name: 'Boyz', unitId: 'boyz', warlord: true })], {
      factionId,
      detachmentNames: ['War Horde'],
    }),
    85,
  )

type Game = Omit<BattleRecord, 'id' | 'createdAt' | 'updatedAt'>

/**
 * Has no room code, so each battle logged from it is a game of its own, keyed by its id. Tests
 * that link two phones add the same `roomCode` to this and to `THEIRS`.
 */
const GAME: Game = {
  date: '2026-12-20',
  startedOn: '2026-12-20',
  opponentName: 'Bob',
  myName: 'Ann',
  rosterName: 'Horde',
  myFactionId: 'orks',
  opponentFactionId: 'aeldari',
  myDetachments: ['War Horde'],
  result: 'win',
  myScore: 60,
  opponentScore: 50,
  primaryMission: 'Take and Hold',
  secondaryMission: '',
}

/** Bob's view of the game that Ann sees as `GAME`. */
const THEIRS: Game = {
  ...GAME,
  myName: 'Bob',
  opponentName: 'Ann',
  myFactionId: 'aeldari',
  opponentFactionId: 'orks',
  myDetachments: ['Warhost'],
  result: 'loss',
  myScore: 50,
  opponentScore: 60,
}

/**
 * Never reset between tests, because the accounts live on in the shared server and each sign-up
 * needs a new address.
 */
let phones = 0

/** A phone with its battle log, which reports its games to the service as the app does. */
async function newPhone(signedIn = true) {
  const client = connect(server)
  const userId = signedIn ? await signUp(server, client, `phone${phones++}@example.com`) : null
  const store = createBattleStore(createMemoryStore())
  store.follow(userId ?? 'anon', null)
  await vi.waitFor(() => expect(store.data.getState().loaded).toBe(true))
  const claims = createClaimStore(store)
  // The log's callbacks give the test nothing to wait for, so the latest submission is kept here
  // for `by` to await.
  let told: Promise<unknown> = Promise.resolve()
  const tell = (battle: BattleRecord) => {
    told = submitBattle(battle)
  }
  store.onLogged(tell)
  store.onRescored(tell)
  // Makes this phone the current one, does the work, then waits for the report that the work may
  // have set off. Without the second wait a test could read the statistics before the report has
  // arrived. The client stays in place afterwards, so `counted` reads as the phone that acted
  // last.
  const by = async <T>(work: () => T): Promise<Awaited<T>> => {
    session.client = client
    const result = await work()
    await told
    return result
  }
  await by(() => claims.follow(userId ?? 'anon', userId))
  return {
    client,
    userId,
    end: (battle: Game) => by(() => store.addBattle(battle)),
    change: (id: string, patch: Partial<BattleRecord>) => by(() => store.updateBattle(id, patch)),
    accept: (id: string) => by(() => claims.accept(id)),
    dismiss: (id: string) => by(() => claims.dismiss(id)),
    // Fetches the other phone's results anew, then gives the disputed scores as this phone's
    // player sees them, own score first. If Bob logged 50:55, Ann is asked about `55:50`.
    asked: async () => {
      await by(() => claims.refresh(true))
      return claims.data.getState().pending.map(({ myScore, opponentScore }) => `${myScore}:${opponentScore}`)
    },
    // Looks at the claims as they stand, without fetching, to show what an action has changed
    // locally.
    isAsked: () => claims.data.getState().pending.length > 0,
    by,
  }
}

/**
 * Gives undefined if no data came back, so a failed read can't pass for empty statistics.
 */
const counted = async () =>
  (await fetchGameStats()).data?.map(({ factionA, scoreA, scoreB }) => `${factionA} ${scoreA}:${scoreB}`)

test('a linked game counts once, and not at all while its two phones disagree', async () => {
  const [ann, bob, eve] = [await newPhone(), await newPhone(), await newPhone()]
  // Both phones derive the key `room:ABCDEF:2026-12-20` from this code and the shared start date,
  // which makes their reports one game.
  const roomCode = 'ABCDEF'
  await ann.end({ ...GAME, roomCode, myList: armyOf('orks') })
  // A linked game counts as soon as one phone has reported it, since the other phone may never do so.
  expect(await counted()).toEqual(['orks 60:50'])
  const id = await bob.end({
    ...THEIRS,
    roomCode,
    opponentScore: 55,
    conceded: 'me',
    myList: armyOf('aeldari'),
  })
  // Bob's 50:55 is 55:50 from Ann's side, against her 60:50, so the row that had counted is
  // withdrawn.
  expect(await counted()).toEqual([])
  expect([await ann.asked(), await bob.asked()]).toEqual([['55:50'], ['50:60']])
  // Changing the score hides the dispute until the other phone's result has been fetched again.
  for (const opponentScore of [60, 55]) {
    // The first pass brings Bob into line with Ann and the second restores his 55, so the dispute
    // is back once he fetches again.
    await bob.change(id, { opponentScore })
    expect(bob.isAsked()).toBe(false)
  }
  expect(await bob.asked()).toEqual(['50:60'])
  // A stranger who knows the key changes nothing, and reads nothing.
  await eve.end({ ...THEIRS, roomCode })
  // Eve's scores agree with Ann's. Had her report been taken for Bob's, the dispute would have
  // ended and the game would count as 60:50.
  expect([await counted(), await eve.asked()]).toEqual([[], []])

  await bob.accept(id)
  expect(await counted()).toEqual(['orks 60:50'])
  expect([await ann.asked(), await bob.asked()]).toEqual([[], []])
  const { data } = await browseBattles()
  expect(data).toMatchObject([
    {
      listA: { faction: 'orks', units: [{ name: 'Boyz' }] },
      listB: { faction: 'aeldari' },
      playedOn: GAME.date,
    },
  ])
  // Needs its own check, since `toMatchObject` ignores extra properties. The log does hold both
  // names, but this isn't an event game.
  expect(data![0]).not.toHaveProperty('playerA')
})

test('if both players accept each other’s tally, only the first acceptance counts', async () => {
  const [ann, bob] = [await newPhone(), await newPhone()]
  const roomCode = 'GHJKLM'
  const ids = [
    await ann.end({ ...GAME, roomCode }),
    await bob.end({ ...THEIRS, opponentScore: 55, roomCode }),
  ] as const
  // Both phones must fetch the dispute before either accepts, so that Bob's acceptance rests on a
  // tally that is already outdated.
  expect([await ann.asked(), await bob.asked()]).toEqual([['55:50'], ['50:60']])
  // Ann takes over 55:50. If Bob then took over her former 60:50, the two would have swapped
  // tallies and still disagree.
  await ann.accept(ids[0])
  expect(await bob.accept(ids[1])).toBe(true)
  expect([bob.isAsked(), await ann.asked(), await bob.asked()]).toEqual([false, [], []])
})

test('points that arrive from the other phone after the end are counted', async () => {
  const [ann, bob] = [await newPhone(), await newPhone()]
  const id = await ann.end({ ...GAME, roomCode: 'BCDEFG', opponentScore: 45, awaitsOpponent: true })
  await bob.end({ ...THEIRS, roomCode: 'BCDEFG' })
  // Ann's log still gives Bob 45 points where his own says 50, so the two reports conflict until
  // she gets the rest.
  expect(await counted()).toEqual([])
  await ann.change(id, { opponentScore: 50, result: 'win' })
  expect(await counted()).toEqual(['orks 60:50'])
})

test('equal scores with different results are a dispute, and a player who keeps their own isn’t asked again', async () => {
  const [ann, bob] = [await newPhone(), await newPhone()]
  const id = await ann.end({ ...GAME, roomCode: 'GHJKLM' })
  // The scores mirror Ann's exactly, but both players claim the win. She is therefore asked about
  // `60:50`, the same numbers as her own.
  await bob.end({ ...THEIRS, roomCode: 'GHJKLM', result: 'win', conceded: 'opponent' })
  expect([await counted(), await ann.asked()]).toEqual([[], ['60:50']])
  await ann.dismiss(id)
  // `asked` fetches again, so this shows that the dismissal outlasts a refresh.
  expect(await ann.asked()).toEqual([])
})

test('linked phones also learn of each other’s result in the 10th edition', async () => {
  const [ann, bob] = [await newPhone(), await newPhone()]
  const old = (factionId: string) => ({ ...armyOf(factionId), edition: '10e' as const })
  await ann.end({ ...GAME, roomCode: 'HJKLMN', myList: old('orks') })
  expect((await fetchGameStats()).data?.map(({ edition }) => edition)).toEqual(['10e'])
  await bob.end({ ...THEIRS, roomCode: 'HJKLMN', opponentScore: 55, myList: old('aeldari') })
  expect(await ann.asked()).toEqual(['55:50'])
})

test.each([
  ['signed in', true],
  ['signed out', false],
])('an unlinked game counts with its corrected scores if the player is %s', async (_, signedIn) => {
  const ann = await newPhone(signedIn)
  const id = await ann.end({ ...GAME, myList: armyOf('orks') })
  // The key is built from the battle's id, which a correction leaves alone. Matching a one-element
  // array also proves that 45:50 replaced the first row and wasn't added beside it.
  await ann.change(id, { myScore: 45, result: 'loss' })
  expect((await browseBattles()).data).toMatchObject([
    { scoreA: 45, result: 'b', listA: { faction: 'orks' } },
  ])
})

test('a stranger who knows the key of another player’s game can’t replace it', async () => {
  const [ann, eve] = [await newPhone(), await newPhone()]
  const id = await ann.end(GAME)
  // Carries Ann's battle id and thus her game key, with a loss at 0 points. Eve tries it both as a
  // claim and as a plain statistics row.
  const row = toStatsRow({ ...GAME, id, createdAt: '', updatedAt: '', myScore: 0, result: 'loss' })
  expect(await eve.by(() => postGameClaim(row))).toBe(false)
  await eve.by(() => submitGameStats([row]))
  expect(await counted()).toEqual(['orks 60:50'])
})

test('if the players are signed out, their phones are told apart by their factions', async () => {
  const [ann, bob] = [await newPhone(false), await newPhone(false)]
  const hers = await ann.end({ ...GAME, roomCode: 'NPQRST' })
  // Comes from the same faction as the first report, so it must correct that one and not count as
  // the second phone's.
  await ann.change(hers, { myScore: 61 })
  expect(await counted()).toEqual(['orks 61:50'])
  const id = await bob.end({ ...THEIRS, roomCode: 'NPQRST' })
  expect([await counted(), await ann.asked(), await bob.asked()]).toEqual([[], ['60:50'], ['50:61']])
  await bob.accept(id)
  expect([await counted(), await ann.asked(), await bob.asked()]).toEqual([['orks 61:50'], [], []])
})

test('players are named only in a public event in which the sender plays, and only if they have entered it', async () => {
  const ann = await newPhone()
  // Ann is entered with her account, Bob by name alone. The second event differs in being private.
  for (const [name, hidden] of [
    ['Cup', false],
    ['Secret', true],
  ])
    await server.db.query(
      `with e as (insert into public.events (code, name, kind, points_limit, rounds, pairing, private)
         values ($3, $1, 'league', 2000, 3, 'open', $2) returning id)
       insert into public.event_players (event_id, user_id, name)
         select e.id, player.* from e, (values ($4::uuid, 'Ann'), (null, 'Bob')) player (id, name)`,
      [name, hidden, hidden ? 'ABCDEFGH' : 'ABCDEF', ann.userId],
    )
  // An event kind takes precedence over `doubles`, so these games are expected under `league`.
  const played = { ...GAME, myList: armyOf('orks'), eventKind: 'league', doubles: true } as const
  for (const eventName of ['Cup', 'Secret', 'Made Up']) await ann.end({ ...played, eventName })
  await ann.end({ ...played, eventName: 'Cup', myName: 'Zog', opponentName: 'A stranger' })
  // Without an event kind the game is `personal`, and the event's name isn't passed on either.
  await ann.end({ ...GAME, myList: armyOf('orks'), eventName: 'Cup' })
  const { data } = await browseBattles()
  // Newest first, so the rows run against the order of logging. The second was sent under the name
  // Zog but shows Ann, the name under which her account entered the event.
  expect(
    data!.map(({ source, playerA, playerB, eventName }) => [source, playerA, playerB, eventName]),
  ).toEqual([
    ['personal', undefined, undefined, undefined],
    ['league', 'Ann', undefined, 'Cup'],
    ['league', undefined, undefined, undefined],
    ['league', undefined, undefined, undefined],
    ['league', 'Ann', 'Bob', 'Cup'],
  ])
  // The time of the second row is itself excluded, which leaves the three league games logged
  // before it.
  expect((await browseBattles({ source: 'league', before: data![1]!.createdAt })).data).toHaveLength(3)
})

test('King of the Colosseum games, and the opponent’s private list, are not published', async () => {
  const ann = await newPhone()
  // Lists from earlier tests would otherwise be in the count that has to be 0 below.
  await server.db.exec('truncate public.army_lists cascade')
  await ann.end({ ...GAME, gameType: 'kotc', myList: armyOf('orks') })
  await ann.end({ ...GAME, opponentList: armyOf('aeldari'), opponentListPrivate: true })
  expect(await counted()).toEqual(['orks 60:50'])
  expect((await browseBattlesSummary()).lists).toBe(0)
  for (const table of ['game_claims', 'game_stats'])
    expect((await ann.client.from(table).insert({ game_key: 'k' })).error).not.toBeNull()
  expect((await ann.client.from('game_stats').select('game_key')).error).not.toBeNull()
})

test('a list is stored once, under its own hash', async () => {
  const [ann, bob] = [await newPhone(false), await newPhone()]
  const army = armyOf('orks')
  expect([await ann.by(() => publishList(army)), await bob.by(() => publishList(army))]).toEqual([
    army.id,
    army.id,
  ])
  const { data } = await ann.client.from('army_lists').select('id').eq('id', army.id)
  expect(data).toHaveLength(1)
  // The points were changed but the id kept, so the id no longer fits the content and the list is
  // refused.
  expect(await ann.by(() => publishList({ ...army, points: 10 }))).toBeUndefined()
  // Holds what the small army lacks: typographic quotes, a weapon name with spaces and `~`, a tier
  // of 0, and detachments out of alphabetical order. Its id must still be accepted.
  const full: ArchivedList = archiveRoster(
    list(
      [
        entry('1', {
          name: 'Nob “Zog”',
          unitId: 'nob',
          tierIndex: 0,
          enhancementName: 'Headwoppa',
          comp: { counts: { nob: 5 }, weapons: { nob: { 'Big ~ choppa': 1, Slugga: 2 } } },
        }),
        entry('2', { name: 'Boyz', alliedFactionId: 'orks' }),
      ],
      { factionId: 'orks', detachmentNames: ['B', 'A'], disposition: 'Take and Hold' },
    ),
    2000,
  )
  expect(await ann.by(() => publishList(full))).toBe(full.id)
})

test('a signed-out phone sends its 500 older games to the public statistics once, and doesn’t change games that are already there', async () => {
  const phone = await newPhone(false)
  const cards = (side: 'me' | 'opponent') =>
    Array.from({ length: 10 }, (_, n) => ({
      id: `${n}`,
      side,
      name: 'Bring It Down',
      roundDrawn: 1,
      roundScored: 1,
      points: 5,
    }))
  // Battle 0 has the impossible score and battle 1 shares its room with a game of Ann's. The
  // others score 70, which tells them from her 60.
  const battles = Array.from(
    { length: 500 },
    (_, n): BattleRecord => ({
      ...GAME,
      id: `b${n}`,
      createdAt: '',
      updatedAt: '',
      myScore: n === 0 ? 1000 : 70,
      secondaryEvents: [...cards('me'), ...cards('opponent')],
      ...(n === 1 && { roomCode: 'UVWXYZ' }),
    }),
  )
  const ann = await newPhone()
  // Has to be sent before the phone's older games, so that its key is taken when battle 1 arrives.
  await ann.end({ ...GAME, roomCode: 'UVWXYZ' })
  await ann.end(GAME)
  const storage = createMemoryStore()
  await phone.by(() => sendOlderGames(storage, 'anon', battles))
  const { data } = await fetchGameStats()
  // Ann's two games and 498 of the phone's 500: one has an impossible score, and one is already there.
  expect(data).toHaveLength(500)
  expect(data!.filter(({ scoreA }) => scoreA === 60)).toHaveLength(2)
  // Browsing continues from a row's `createdAt`, so rows sent together still need times of their
  // own.
  const times = await server.db.query('select distinct created_at from public.game_stats')
  expect(times.rows).toHaveLength(500)
  // With the rows gone, a second sending would show up. Only the note in `storage` can hold it
  // back.
  await server.db.exec('delete from public.game_stats')
  await phone.by(() => sendOlderGames(storage, 'anon', battles))
  expect(await counted()).toEqual([])
})

test('all requested rows of the statistics are read, even over several pages', async () => {
  // Integer division gives 100 factions for each of 30 weeks: n = 250 becomes `Faction 50` in the
  // week of 2026-01-19. The 2100 games exceed the 2000 that `fetchGameStats` is expected to
  // return.
  await server.db.exec(`
    insert into public.game_stats
        (created_at, source, edition, faction_a, score_a, score_b, result, played_on, game_key)
      select now() - n * interval '1 minute', 'personal', '11e', 'orks', 60, 50, 'win', current_date, 'many-' || n
      from generate_series(1, 2100) n;
    insert into public.meta_faction_stats (period_start, faction_raw, disposition, wins, games)
      select date '2026-01-05' + n / 100 * 7, 'Faction ' || n % 100, '', 10, 20 from generate_series(0, 2999) n`)
  expect((await fetchGameStats()).data).toHaveLength(2000)
  expect(await fetchMetaFactionStats()).toHaveLength(3000)
})

/**
 * Supabase reports a failed request as a resolved value with `error` set, so the fakes resolve too
 * and don't throw.
 */
const UNREACHED = { data: null, error: { message: 'TypeError: Failed to fetch' } }
const unreachable = {
  from: () => ({ upsert: async () => UNREACHED }),
  rpc: async () => UNREACHED,
} as unknown as SupabaseClient

test('a battle that ends offline is reported later, even after a restart', async () => {
  const storage = createMemoryStore()
  const battle: BattleRecord = { ...GAME, id: 'offline', createdAt: '', updatedAt: '' }
  session.client = unreachable
  await createOutbox(storage, () => [battle]).tell(battle)
  session.client = connect(server)
  expect(await counted()).toEqual([])
  // A new outbox on the same storage stands for the restart: only the stored id leads back to the
  // battle in the log.
  await createOutbox(storage, () => [battle]).tellAgain()
  expect(await counted()).toEqual(['orks 60:50'])
  // Once the last battle is sent the outbox writes null for its key, so not even an empty list
  // stays behind.
  expect(storage.texts.size).toBe(0)
})

test('a result that an event has not confirmed in time is reported again', async () => {
  const storage = createMemoryStore()
  const eventPairingId = '00000000-0000-4000-8000-000000000001'
  const battle: BattleRecord = { ...GAME, id: 'slow', createdAt: '', updatedAt: '', eventPairingId }
  const error = { code: '', message: `AbortError: ${timeoutError(25_000).message}` }
  // Only the event's report fails; other calls succeed. The battle must stay in the outbox
  // although the rest got through.
  const rpc = vi.fn(async (name: string) => ({
    data: null,
    error: name === 'report_pairing_result' ? error : null,
  }))
  session.client = { rpc } as unknown as SupabaseClient
  await createOutbox(storage, () => [battle]).tell(battle)
  // Forgets the calls of the first attempt but keeps the fake's behaviour, so the check below sees
  // only the repeat.
  rpc.mockClear()
  await createOutbox(storage, () => [battle]).tellAgain()
  expect(rpc.mock.calls.map(([name]) => name)).toContain('report_pairing_result')
})

test('a player’s first battle is published with its army list, even if it ended offline', async () => {
  const storage = createMemoryStore()
  const battle: BattleRecord = {
    ...GAME,
    id: 'first',
    createdAt: '',
    updatedAt: '',
    myList: armyOf('orks'),
  }
  const teller = createOutbox(storage, () => [battle])
  session.client = unreachable
  await teller.tell(battle)
  // This pass fails offline and must not mark the battle as done. The next one has to publish it
  // once, with its list, though both the outbox and the log offer it.
  await reportMissedBattles(storage, 'anon', [battle], teller)
  session.client = connect(server)
  await reportMissedBattles(storage, 'anon', [battle], teller)
  expect((await browseBattles()).data).toMatchObject([{ scoreA: 60, listA: { faction: 'orks' } }])
})
