/*
 * The tests run the event service's own functions against a server that is started once for the
 * whole file, with a separately signed-in client for each player. The mocked backend passes its
 * calls on to `session.client`, so whichever client was set last decides as whom the service acts.
 * `by` sets it, `got` expects success and returns the data, and `refused` returns the error.
 * Players and rows stay on the server from one test to the next, so tests create their own events
 * and check lists only for what they added. The last test swaps in a fake client that fails as
 * told.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { cleanListName } from '@/lists/listNames'
import { startServer } from '../../../server/server'
import { befriend, connect, signUp } from '../../../server/testing'
import type { Event } from '../records'
import { listMyRegistrations } from '../registrations'
import { type EventServiceResult, STALE_WRITE } from './answers'
import { addGuest, claimGuestEntry, joinEvent, removePlayer, renameMyEntries, updatePlayer } from './entries'
import { subscribeEvent, subscribeEventAdjustments, subscribeEventAdmins } from './live'
import {
  addEventAdjustment,
  addEventAdmin,
  createEvent,
  deleteEvent,
  handOverEvent,
  invitePlayer,
  type NewEvent,
  removeEventAdmin,
  resetEventCode,
  updateEvent,
} from './organizing'
import {
  eventCodeDeleted,
  eventPage,
  getEventBundle,
  getEventByCode,
  getEventById,
  hasInvite,
  listEventAdjustments,
  listEventRunners,
  listGuestCodes,
  listMyEvents,
  listPublicEvents,
} from './reads'
import { fetchRecentEventGames, reportLeagueGame } from './results'
import { createRoundPairings } from './rounds'

/**
 * Vitest moves `vi.mock` above the imports, so its factory can only use variables that are hoisted
 * with it. The client stays null until a test sets one.
 */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
// Each method looks up `session.client` when it is called, not when the module is loaded. That is
// how one imported service can act for several players in turn.
vi.mock('@/backend/client', () => ({
  backend: {
    from: (table: string) => session.client.from(table),
    rpc: (name: string, args: object) => session.client.rpc(name, args),
    channel: (name: string) => session.client.channel(name),
    getChannels: () => session.client.getChannels(),
    removeChannel: (channel: never) => session.client.removeChannel(channel),
  },
}))

interface Player {
  id: string
  client: SupabaseClient
}

/**
 * Set once in `beforeAll` and shared by the tests below. What a test changes on these accounts,
 * such as friendships or Ann's entries, is still there in later tests.
 */
let server: Awaited<ReturnType<typeof startServer>>
let host: Player
let ann: Player
let bob: Player
let eve: Player

/**
 * Each player gets a client of their own, so that signing one in doesn't sign another out. The
 * username must be new in this file, because the sign-up address is built from it and the server
 * is kept. The display name is the username in capitals: 'host' becomes 'HOST', which a test below
 * looks for.
 */
async function newPlayer(username: string): Promise<Player> {
  const client = connect(server)
  const id = await signUp(server, client, `${username}@example.com`)
  const row = { id, username, display_name: username.toUpperCase(), discoverable: false }
  expect((await client.from('my_profile').upsert(row, { onConflict: 'id' })).error).toBeNull()
  return { id, client }
}

beforeAll(async () => {
  server = await startServer()
  host = await newPlayer('host')
  ann = await newPlayer('ann')
  bob = await newPlayer('bob')
  eve = await newPlayer('eve')
})
afterAll(() => server.close())

/** Runs an operation as the given player. */
function by<T>(player: { client: SupabaseClient }, operation: () => Promise<T>): Promise<T> {
  // The client is set just before the operation starts and isn't set back afterwards. Any request
  // that an operation makes after an await goes through the client that is current by then. Calls
  // that bypass this helper, such as closing a subscription, have to set the client themselves.
  session.client = player.client
  return operation()
}

/**
 * Use this where the operation must succeed. An error is thrown with the service's own message, so
 * a failed setup step is reported where it happens and not as a puzzling mismatch later.
 */
async function got<T>(
  player: { client: SupabaseClient },
  operation: () => Promise<EventServiceResult<T>>,
): Promise<T> {
  const { data, error } = await by(player, operation)
  if (error !== null) throw new Error(error)
  return data
}

/**
 * Returns null if the operation succeeded, so `toBeNull()` on the result means that the player was
 * allowed to do it.
 */
const refused = async (player: Player, operation: () => Promise<EventServiceResult<unknown>>) =>
  (await by(player, operation)).error

/**
 * The host is always the organizer, and `more` overrides the defaults. Calling this leaves the
 * host's client set.
 */
const newEvent = (more: Partial<NewEvent> = {}): Promise<Event> =>
  got(host, () =>
    createEvent(host.id, {
      name: 'Open',
      kind: 'tournament',
      pairing: 'swiss',
      pointsLimit: 2000,
      rounds: 3,
      ...more,
    }),
  )

/**
 * Returns a function instead of joining at once, so that `got` or `refused` can set the player's
 * client first. Without an army name, neither army nor faction is sent. With one, a player who has
 * already joined changes their entry by joining again.
 */
const join = (player: Player, event: Event, armyName?: string) => () =>
  joinEvent(event.id, player.id, { name: 'Entrant', ...(armyName && { armyName, factionId: 'orks' }) })

/**
 * Some tests compare these sentences in full, so they must match the service's wording exactly.
 */
const FULL = 'This event is full. Ask the organizer about the wait list.'
const CLOSED = 'Registration is closed. If a spot opens up, the organizer can add you directly.'
const GONE = 'This event is no longer available.'
const LOCKED = 'The organizer has locked the lists, so yours stays as you submitted it.'

test('an event that is sent again after a lost answer is created once, and its code isn’t given to somebody else’s event', async () => {
  const event = await newEvent({ code: 'SUMMER' })
  // Same organizer and same code: this counts as a repeat, and the answer must equal the first
  // event in every field, including its id.
  expect(await newEvent({ code: 'SUMMER' })).toEqual(event)
  const { id, kind, pairing, pointsLimit, rounds } = event
  // Bob sends the same code from another account. He must get an event of his own, not the host's.
  const theirs = { name: 'Bob’s', kind, pairing, pointsLimit, rounds, code: 'SUMMER' }
  expect((await got(bob, () => createEvent(bob.id, theirs))).id).not.toBe(id)
})

test('joining twice creates one entry, and two players can’t both get the last place', async () => {
  const event = await newEvent({ maxPlayers: 2 })
  const first = await got(ann, join(ann, event))
  // 300 characters before cleaning. The cleaned name must come back unchanged, so the server has
  // to accept whatever length `cleanListName` lets through.
  const armyName = cleanListName('Horde '.repeat(50))
  expect(await got(ann, join(ann, event, armyName))).toMatchObject({ id: first.id, armyName })
  // Ann holds one of the two places, and Bob and Eve ask for the other at the same time. Exactly
  // one of them must be told that the event is full, but which one may differ from run to run.
  const taken = await Promise.all([refused(bob, join(bob, event)), refused(eve, join(eve, event))])
  expect(taken.filter((error) => error === FULL)).toHaveLength(1)
  expect(await got(ann, () => getEventBundle(event.id))).toMatchObject({ players: { length: 2 } })
  // A dropped player no longer takes up a place. The event then has three entries with a limit of
  // two, and the player refused above can still get in.
  await got(host, () => updatePlayer(first.id, { dropped: true }))
  const late = taken[0] === FULL ? bob : eve
  expect(await refused(late, join(late, event))).toBeNull()
})

test.each([
  ['closed', { registrationOpen: false }],
  ['over', { status: 'complete' as const }],
])(
  'an event that is %s takes no new players, but those who are in can still change their entry',
  async (_, patch) => {
    const event = await newEvent()
    await got(ann, join(ann, event))
    await got(host, () => updateEvent(event.id, patch))
    expect(await refused(bob, join(bob, event))).toBe(CLOSED)
    // Joining again acts as a change to Ann's existing entry, so the closed registration doesn't
    // stop it.
    expect(await refused(ann, join(ann, event, 'Late'))).toBeNull()
    // Ann plays in the event but doesn't run it. Her change must be reported as an error, not as a
    // success that stored nothing.
    expect(await refused(ann, () => updateEvent(event.id, { name: 'Mine' }))).toBe(STALE_WRITE)
  },
)

test('a locked list can’t be swapped for another army, but the player’s name can still change', async () => {
  const event = await newEvent({ kind: 'league', pairing: 'open', league: { lockLists: true } })
  const entry = await got(ann, join(ann, event))
  // The lock doesn't prevent a first choice: the entry has no army yet. Only the next change, to
  // 'Other', is refused.
  await got(ann, () => updatePlayer(entry.id, { armyName: 'Horde', factionId: 'orks' }))
  expect(await refused(ann, () => updatePlayer(entry.id, { armyName: 'Other' }))).toBe(LOCKED)
  // Leaving is refused, too: the player could join again with another army.
  expect(await refused(ann, () => removePlayer(entry.id))).toBe(STALE_WRITE)
  // Ann also has entries from earlier tests, so the exact number isn't fixed. The second call must
  // return 0, since only entries whose name really changes are counted.
  expect(await got(ann, () => renameMyEntries(ann.id, 'Annie'))).toBeGreaterThan(0)
  expect(await got(ann, () => renameMyEntries(ann.id, 'Annie'))).toBe(0)
  expect(await got(ann, () => listMyRegistrations(ann.id))).toContainEqual({
    eventId: event.id,
    event: 'Open',
    locked: true,
    armyName: 'Horde',
    factionId: 'orks',
  })
  // Replaces the league settings with empty ones, which lifts the lock. The same change that was
  // refused above now goes through.
  await got(host, () => updateEvent(event.id, { league: {} }))
  await got(ann, () => updatePlayer(entry.id, { armyName: 'Other' }))
})

test('a private event can only be found, read and joined with its current code', async () => {
  const event = await newEvent({ private: true })
  expect(event.code).toHaveLength(8)
  // Knowing the event's id isn't enough. Ann hasn't used the code yet, so she gets the same answer
  // as for an event that no longer exists.
  expect(await refused(ann, join(ann, event))).toBe(GONE)
  // What a player can see without giving a code: the event's id, the number of its players, and
  // whether it is in the public list. A stranger gets undefined, 0 and false.
  const seen = async (player: { client: SupabaseClient }) => [
    (await got(player, () => getEventById(event.id)))?.id,
    (await got(player, () => getEventBundle(event.id))).players.length,
    (await got(player, listPublicEvents)).some(({ id }) => id === event.id),
  ]
  // Puts one player into the event, so that the 0 which Ann sees next means that the entry is
  // hidden, not that there is none.
  const guest = await got(host, () => addGuest(event.id, { name: 'Guest' }))
  expect(await seen(ann)).toEqual([undefined, 0, false])

  expect(await got(ann, () => getEventByCode(event.code.toLowerCase()))).toMatchObject({ private: true })
  expect(await got(ann, () => getEventBundle(event.id, event.code))).toMatchObject({ players: [guest] })
  // `event.code` still holds the old code after this, which is why the next two lines use it to
  // check that it no longer works.
  const code = await got(host, () => resetEventCode(event.id))
  expect(await refused(ann, join(ann, event))).toBe(GONE)
  expect(await got(ann, () => getEventByCode(event.code))).toBeNull()
  // Opening the page with the current code is what lets Ann join: the same call was refused two
  // lines earlier.
  await got(ann, () => eventPage(code))
  const entry = await got(ann, join(ann, event))
  // As a player, Ann can now read the event without its code. The two players are the guest and
  // Ann herself. The event still isn't in the public list.
  expect(await seen(ann)).toEqual([event.id, 2, false])
  // A client that never signed in must see as little as Ann did at the start.
  expect(await seen({ client: connect(server) })).toEqual([undefined, 0, false])

  const cat = await newPlayer('cat')
  await got(host, () => invitePlayer(event.id, cat.id, host.id))
  // Inviting somebody twice must neither fail nor list the event twice: the next check expects
  // exactly one invitation.
  await got(host, () => invitePlayer(event.id, cat.id, host.id))
  expect((await got(cat, () => listMyEvents(cat.id))).invited).toMatchObject([{ id: event.id }])
  // Somebody who is only invited learns who runs the event by id and role, but not by display
  // name. Once Cat has joined, the name 'HOST' is included, and the invitation is used up.
  expect(await by(cat, () => listEventRunners(event.id, host.id))).toEqual({
    data: [{ userId: host.id, role: 'organizer' }],
    error: null,
  })
  await got(cat, join(cat, event))
  expect(await by(cat, () => hasInvite(event.id, cat.id))).toBe(false)
  expect((await by(cat, () => listEventRunners(event.id, host.id))).data).toMatchObject([
    { displayName: 'HOST' },
  ])
  expect(await refused(cat, () => updatePlayer(entry.id, { name: 'Rude' }))).toBe(STALE_WRITE)

  await got(host, () => removePlayer(entry.id))
  // Ann had opened the page with this code, but being removed by the organizer also takes away
  // that access. Otherwise she could simply join again.
  expect(await refused(ann, join(ann, event))).toBe(GONE)
})

// With no campaign given, default alliances apply. Both cases must also offer 'Raiders', because
// the test switches to it at the end.
test.each([
  [{ alliances: ['Wardens', 'Raiders'] }, 'Wardens'],
  [undefined, 'Defenders'],
])(
  'in the campaign %j a player can join one of its alliances, but not add one',
  async (campaign, offered) => {
    const event = await newEvent({ kind: 'crusade', pairing: 'open', campaign })
    const joinAs = (alliance: string) => () => joinEvent(event.id, ann.id, { name: 'Ann', alliance })
    expect(await refused(ann, joinAs('Rude'))).toMatch('no such alliance')
    const { id } = await got(ann, joinAs(offered))
    expect(await refused(ann, () => updatePlayer(id, { alliance: 'Rude' }))).toMatch('no such alliance')
    await got(ann, () => updatePlayer(id, { alliance: 'Raiders' }))
  },
)

test('a player can change their own entry, but not its team, seat, event or account', async () => {
  const event = await newEvent()
  const other = await newEvent()
  const entry = await got(ann, join(ann, event))
  // Writes straight to the table, past the service, to check that the database itself enforces
  // these rules. Selecting the id shows how many rows were changed, since an update that matches
  // nothing isn't an error.
  const write = (client: SupabaseClient, row: object) =>
    client.from('event_players').update(row).eq('id', entry.id).select('id')
  // 42501 is PostgreSQL's code for insufficient privilege. Each column is tried in a write of its
  // own, so that one refusal can't hide that another column is open.
  for (const row of [{ seat: 1 }, { event_id: other.id }, { user_id: bob.id }])
    expect((await write(ann.client, row)).error, JSON.stringify(row)).toMatchObject({ code: '42501' })
  expect((await write(host.client, { seat: 1 })).data).toHaveLength(1)
  // Running the event allows the host to set seats, but not to move an entry to another account.
  expect((await write(host.client, { user_id: bob.id })).error).not.toBeNull()

  const rows = host.client.from('event_players')
  // An organizer can't enter somebody else's account in the event either. Giving the event away by
  // a plain update, below, is refused in the same way.
  const added = await rows.insert({ event_id: event.id, user_id: bob.id, name: 'Bob' })
  expect(added.error).toMatchObject({ code: '42501' })
  const stolen = await host.client.from('events').update({ organizer_id: bob.id }).eq('id', event.id)
  expect(stolen.error).toMatchObject({ code: '42501' })

  // The host runs both events, so permission isn't the question here. The adjustment must be
  // refused because the entry belongs to one event and the given id to the other.
  const mixed = { eventId: other.id, playerId: entry.id, points: 1, reason: 'not theirs', key: 'k' }
  expect(await refused(host, () => addEventAdjustment(mixed))).toMatch('since changed')
  const pairing = { event_id: event.id, round: 1, p1: entry.id }
  expect((await ann.client.from('event_pairings').insert(pairing)).error).toMatchObject({ code: '42501' })
  // This pairing has no second player, but it is enough to count the entry as paired, so it can no
  // longer be removed.
  expect((await host.client.from('event_pairings').insert(pairing)).error).toBeNull()
  expect(await refused(host, () => removePlayer(entry.id))).toMatch('already been paired')
  // The database also refuses to delete a paired player, even without the app's own check.
  expect((await host.client.from('event_players').delete().eq('id', entry.id)).error).not.toBeNull()
})

test('a player can leave an event, but once paired can only drop out, until the organizer lets them back', async () => {
  const event = await newEvent()
  const bobs = await got(bob, join(bob, event))
  const { id } = await got(ann, join(ann, event))
  expect(await refused(ann, () => removePlayer(bobs.id))).toBe(STALE_WRITE)
  // Ann isn't paired yet, so her entry can go completely. She then joins again, and the pairing
  // below has to use the id of the new entry.
  await got(ann, () => removePlayer(id))
  const again = await got(ann, join(ann, event))
  const pairing = { event_id: event.id, round: 1, p1: again.id, p2: bobs.id }
  expect((await host.client.from('event_pairings').insert(pairing)).error).toBeNull()
  expect(await refused(ann, () => removePlayer(again.id))).toMatch('already been paired')
  await got(ann, () => updatePlayer(again.id, { dropped: true }))
  // Dropping out works in one direction only for the player. Only somebody who runs the event can
  // undo it, as the host does at the end.
  expect(await refused(ann, () => updatePlayer(again.id, { dropped: false }))).toMatch('run this event')
  expect(await refused(ann, () => updatePlayer(bobs.id, { dropped: true }))).toBe(STALE_WRITE)
  await got(host, () => updatePlayer(again.id, { dropped: false }))
})

test('if an adjustment of a player’s league points is sent again, it counts only once, with the latest value', async () => {
  const event = await newEvent({ kind: 'league', pairing: 'open' })
  const { id: playerId } = await got(ann, join(ann, event))
  const add = (key: string, points: number) => () =>
    addEventAdjustment({ eventId: event.id, playerId, points, reason: 'Painted', key })
  // The key decides what is a repeat, not the points. Key 'a' is sent three times and ends up as
  // one adjustment of 6. Key 'b' has the same 5 points as the first one, but counts separately,
  // which gives [6, 5].
  for (const [key, points] of [
    ['a', 5],
    ['a', 5],
    ['a', 6],
    ['b', 5],
  ] as const)
    await got(host, add(key, points))
  const kept = await got(host, () => listEventAdjustments(event.id))
  expect(kept.map(({ points }) => points)).toEqual([6, 5])
  // The player can't get rid of adjustments by leaving and joining again.
  expect(await refused(ann, () => removePlayer(playerId))).toBe(STALE_WRITE)
  // Dropping out stays possible, because it keeps the entry and with it the adjustments.
  await got(ann, () => updatePlayer(playerId, { dropped: true }))
})

test('a guest’s code is shown only to those who run the event, claims that guest’s entry once, and can’t be guessed', async () => {
  const event = await newEvent()
  const [guest, second] = [
    await got(host, () => addGuest(event.id, { name: 'Guest' })),
    await got(host, () => addGuest(event.id, { name: 'Second' })),
  ]
  // Ann gets an empty map instead of an error. The next line reads the table directly, to check
  // that the rows are hidden by the database and not just by the service.
  expect((await got(ann, () => listGuestCodes(event.id))).size).toBe(0)
  expect((await ann.client.from('event_guest_claims').select('*')).data).toEqual([])
  const codes = await got(host, () => listGuestCodes(event.id))
  const code = codes.get(guest.id)!
  expect(code).toMatch(/^[A-Z]{6}$/)

  // Codes consist of letters only, so anything else that is typed can be ignored. ABCDEF would be
  // typed here as 'abc-4 DEF' and must still be found.
  const typed = `${code.slice(0, 3).toLowerCase()}-4 ${code.slice(3)}`
  expect(await got(ann, () => claimGuestEntry(typed))).toEqual({ eventCode: event.code, eventName: 'Open' })
  expect(await refused(ann, () => claimGuestEntry(code))).toBe('Those games are already on your account.')
  expect(await refused(bob, () => claimGuestEntry(code))).toMatch('another account')
  // The code is valid, but Ann already has an entry in this event through the first guest. A
  // second one would put the same account in the event twice.
  expect(await refused(ann, () => claimGuestEntry(codes.get(second.id)!))).toMatch(
    'already play in that event',
  )
  // These guesses have the right form but belong to no guest. All ten get the normal answer, which
  // doesn't reveal that a limit is near.
  const wrong = Array.from({ length: 10 }, () => refused(eve, () => claimGuestEntry('AAAAAA')))
  expect(new Set(await Promise.all(wrong))).toEqual(
    new Set(['No guest has that code. Check it with the organizer.']),
  )
  // This code is real and still unclaimed, since Ann's attempt was refused. Eve is turned away
  // only because of her ten wrong guesses, so a correct guess after them doesn't help her.
  expect(await refused(eve, () => claimGuestEntry(codes.get(second.id)!))).toMatch('Try again in an hour')
})

test('an organizer can share an event with people they know, hand it over, and delete it by its code', async () => {
  const event = await newEvent()
  expect(await refused(host, () => addEventAdmin(event.id, eve.id))).toMatch('Add a friend')
  await befriend(server, host.id, eve.id)
  await got(host, () => addEventAdmin(event.id, eve.id))
  expect(await refused(host, () => addEventAdmin(event.id, eve.id))).toMatch('already runs')
  // Eve runs the event too and knows its code, but deleting is left to the organizer alone.
  expect(await refused(eve, () => deleteEvent(event.id, event.code))).toMatch('Only the event’s organizer')
  expect(await refused(host, () => handOverEvent(event.id, bob.id))).toMatch('co-organizers')
  await got(host, () => handOverEvent(event.id, eve.id))
  expect((await got(eve, () => listMyEvents(eve.id))).organizing).toMatchObject([{ organizerId: eve.id }])
  // Handing the event over swaps the roles: the former organizer stays as a co-organizer until Eve
  // removes them.
  expect((await by(ann, () => listEventRunners(event.id, eve.id))).data).toMatchObject([
    { role: 'organizer', userId: eve.id },
    { role: 'co-organizer', userId: host.id },
  ])
  await got(eve, () => removeEventAdmin(event.id, host.id))
  // The first removal took the only matching row, so repeating it must be reported and not pass as
  // a success.
  expect(await refused(eve, () => removeEventAdmin(event.id, host.id))).toBe('Nothing was removed.')

  await got(ann, join(ann, event))
  expect(await refused(eve, () => deleteEvent(event.id, 'ABCDEF'))).toMatch('Nothing was deleted')
  // Nothing has been deleted so far, because the code was wrong. The same question is asked again
  // after the deletion, in lower case, and must then be answered with true.
  expect(await by(ann, () => eventCodeDeleted(event.code))).toBe(false)
  expect(await got(eve, () => deleteEvent(event.id, event.code))).toEqual({ players: 1, games: 0 })
  expect(await by(ann, () => eventCodeDeleted(event.code.toLowerCase()))).toBe(true)
  expect(await refused(ann, join(ann, event))).toBe(GONE)
})

test('co-organizers who were removed can’t read a private event, even if they invited themselves or each other', async () => {
  const event = await newEvent({ private: true })
  const [max, mia] = [await newPlayer('max_helps'), await newPlayer('mia_helps')]
  for (const { id } of [max, mia]) {
    await befriend(server, host.id, id)
    await got(host, () => addEventAdmin(event.id, id))
  }
  // While they are still co-organizers, Max invites himself and Mia. These invitations must not
  // outlast their roles, or both could go on reading the event after being removed.
  await got(max, () => invitePlayer(event.id, max.id, max.id))
  await got(max, () => invitePlayer(event.id, mia.id, max.id))
  await got(host, () => removeEventAdmin(event.id, max.id))
  await got(host, () => removeEventAdmin(event.id, mia.id))
  // The two know the old code. With a new one, nothing but the invitations could still let them
  // in.
  await got(host, () => resetEventCode(event.id))
  for (const removed of [max, mia]) expect(await got(removed, () => getEventById(event.id))).toBeNull()
})

test('shared games and friends reveal a private event only to those who may read it; a search nearby finds public ones', async () => {
  const [fay, guy] = [await newPlayer('fay'), await newPlayer('guy')]
  await befriend(server, fay.id, guy.id)
  const [open, hidden] = [
    await newEvent({ lat: 50, lng: 9 }),
    await newEvent({ private: true, lat: 50, lng: 9 }),
  ]
  await got(fay, () => eventPage(hidden.code))
  await got(fay, join(fay, hidden))
  await got(fay, join(fay, open))
  const card = { p_game_key: 'g', p_visibility: 'public', p_payload: {}, p_event: hidden.id }
  expect((await fay.client.rpc('share_game', card)).error).toBeNull()
  // Returns the event ids that a player gets from Fay's shared games and from her list of events.
  // In the first list, null means that the game is shown but its event is kept back.
  const told = async ({ client }: Player) => {
    const feed = await client.rpc('community_feed', { p_author: fay.id })
    const events = await client.rpc('friend_events', { p_friend: fay.id })
    return [feed.data, events.data].map((rows: { event_id: string }[] | null) =>
      rows?.map((row) => row.event_id),
    )
  }
  expect(await told(guy)).toEqual([[null], []])
  const settings = { user_id: fay.id, friends_see_events: true }
  expect((await fay.client.from('community_settings').upsert(settings)).error).toBeNull()
  // Fay now lets friends see her events, but that doesn't open a private one: Guy gets the public
  // event only, and the shared game still names none.
  expect(await told(guy)).toEqual([[null], [open.id]])
  await got(host, () => invitePlayer(hidden.id, guy.id, host.id))
  // The invitation gives Guy the right to read the event, so it now appears in both lists. Their
  // order isn't checked.
  expect(await told(guy)).toEqual([[hidden.id], expect.arrayContaining([open.id, hidden.id])])
  // 0.1 degrees of latitude is about 11.1 km, which lies within the 20 km searched. The private
  // event is at the same spot and Guy may even read it, but the search must not return it.
  const near = await guy.client.rpc('nearby', { p_lat: 50.1, p_lng: 9, p_radius_km: 20 })
  expect(near.data).toEqual([
    { kind: 'event', id: open.id, name: 'Open', sub: null, km: expect.closeTo(11.1, 1) },
  ])
})

test('an event takes over the position that is later set for its venue, unless it has a position of its own', async () => {
  const venue = { name: 'The Attic', kind: 'store', visibility: 'public', created_by: host.id }
  const { data } = await host.client.from('venues').insert(venue).select('id').single().throwOnError()
  const pin = { lat: 48.4, lng: 9.99 }
  const held = await newEvent({ venueId: data!.id })
  // This event has its own position, so the pin that is set for the venue below must not replace
  // it.
  const elsewhere = await newEvent({ venueId: data!.id, lat: 50.7, lng: 7.1 })
  await host.client.from('venues').update(pin).eq('id', data!.id).throwOnError()
  expect(await got(host, () => getEventById(held.id))).toMatchObject(pin)
  expect(await got(host, () => getEventById(elsewhere.id))).toMatchObject({ lat: 50.7, lng: 7.1 })
})

test('an event at a private home has no position on the map, whatever the app sends', async () => {
  const pin = { lat: 48.4, lng: 9.99 }
  const venue = { name: 'My Flat', kind: 'home', visibility: 'private', created_by: host.id, ...pin }
  const { data } = await host.client.from('venues').insert(venue).select('id').single().throwOnError()
  const held = await newEvent({ venueId: data!.id, ...pin })
  // This event starts with a public position and moves to the home afterwards, so the position
  // must be removed on an update as well as refused on creation.
  const moved = await newEvent(pin)
  await got(host, () => updateEvent(moved.id, { venueId: data!.id }))
  for (const { id } of [held, moved]) expect(await got(ann, () => getEventById(id))).not.toHaveProperty('lat')
})

test('the results of a deleted account stay, but not its name', async () => {
  const [max, sam, namesake] = [await newPlayer('max'), await newPlayer('sam'), await newPlayer('max3')]
  const [event, another] = [
    await newEvent({ name: 'Spring', kind: 'league', pairing: 'open' }),
    await newEvent({ name: 'Spring' }),
  ]
  const entry = await got(max, join(max, event))
  const { name: other } = await got(sam, () => joinEvent(event.id, sam.id, { name: 'Sam' }))
  // Same player name and same event name, but another account and another event. Later this shows
  // whether names are removed by account or just by matching text.
  await got(namesake, () => joinEvent(another.id, namesake.id, { name: entry.name }))
  const play = async ({ client }: Player, key: string, opponent?: string) => {
    const game = { game_key: key, source: 'app', edition: '11e', faction_a: 'orks', score_a: 50, score_b: 40 }
    const named = { player_a: entry.name, player_b: opponent, event_name: 'Spring' }
    const played = { ...game, ...named, result: 'a', played_on: '2026-03-01' }
    expect((await client.rpc('submit_game_stats', { in_rows: [played] })).error).toBeNull()
  }
  await play(max, 'g', other)
  // Without an opponent, `player_b` is left out of the request and stored as null.
  await play(namesake, 'h')
  await got(host, () => updateEvent(event.id, { status: 'active' }))
  const battle = {
    id: 'b',
    result: 'win',
    myFactionId: 'orks',
    opponentFactionId: 'orks',
    rosterName: '',
  } as const
  await got(sam, () => reportLeagueGame(event.id, entry.id, 40, 50, 'g', battle))
  const names = () =>
    ann.client.from('game_stats').select('player_a, player_b').eq('event_name', 'Spring').order('created_at')
  const foreign = { player_a: entry.name, player_b: null }
  expect((await names()).data).toEqual([{ player_a: entry.name, player_b: other }, foreign])
  await server.db.query('delete from auth.users where id = $1', [max.id])
  // Only the row that belongs to Max changes. The namesake's row holds the same name and must stay
  // as it was.
  expect((await names()).data).toEqual([{ player_a: 'Player', player_b: other }, foreign])
  expect(await got(ann, () => getEventBundle(event.id))).toMatchObject({
    // A player whose account was deleted counts as dropped, so they are no longer paired.
    players: [{ id: entry.id, userId: null, name: 'Player', dropped: true }, { name: other }],
  })
  const [recent] = await got(ann, () => fetchRecentEventGames(1))
  // The report was sent without names. Seen from Sam's side, the opponent must now appear as
  // 'Player', too.
  expect(recent!.battle).toMatchObject({ myName: other, opponentName: 'Player' })
})

test('when an organizer’s account is deleted, the event passes to a co-organizer, or is cancelled if there is none', async () => {
  const [max, kim] = [await newPlayer('max2'), await newPlayer('kim')]
  await befriend(server, max.id, kim.id)
  const made = (name: string) =>
    got(max, () =>
      createEvent(max.id, { name, kind: 'league', pairing: 'open', pointsLimit: 2000, rounds: 0 }),
    )
  // One event for each outcome: one with a co-organizer to take over, one with nobody, and one
  // that is already complete and must stay so instead of being cancelled.
  const [shared, alone, over] = [await made('Shared'), await made('Alone'), await made('Over')]
  await got(max, () => addEventAdmin(shared.id, kim.id))
  await got(max, () => updateEvent(over.id, { status: 'complete' }))
  // Goes through the server function that Max can call himself, unlike the test above, which
  // deletes the account with SQL.
  await max.client.functions.invoke('delete-account', { method: 'POST' })
  const found = (event: Event) => got(ann, () => getEventById(event.id))
  expect(await found(shared)).toMatchObject({ organizerId: kim.id, status: 'setup' })
  expect([(await found(alone))?.status, (await found(over))?.status]).toEqual(['cancelled', 'complete'])
  // Kim is listed as the organizer, and no longer as a co-organizer too.
  expect((await by(ann, () => listEventRunners(shared.id, kim.id))).data).toHaveLength(1)
})

test('all games of a long league are loaded', async () => {
  const event = await newEvent({ kind: 'league', pairing: 'open' })
  await server.db.query(
    `insert into public.event_players (event_id, name) select $1, 'P' || n from generate_series(1, 2) n`,
    [event.id],
  )
  // The smaller and the larger id pick the two players, and grouping by the generated number
  // repeats that pair 1100 times. That is more than 1000, Supabase's usual limit for one answer,
  // so reading a single page would fall short.
  await server.db.query(
    `insert into public.event_pairings (event_id, round, p1, p2) select $1, 1, min(id::text)::uuid, max(id::text)::uuid
     from public.event_players, generate_series(1, 1100) where event_id = $1 group by generate_series`,
    [event.id],
  )
  expect((await got(ann, () => getEventBundle(event.id))).pairings).toHaveLength(1100)
})

test('a user who follows an event is notified of its changes only, and once if many rows change together', async () => {
  const [event, other] = [await newEvent(), await newEvent()]
  const heard = vi.fn()
  const stop = await by(ann, async () => subscribeEvent(event.id, heard))
  // The listener is also called on connecting, since earlier changes aren't sent.
  await vi.waitFor(() => expect(heard).toHaveBeenCalled())
  // That something does not happen can't be waited for, so this is a fixed pause. It must be
  // longer than a notification takes to arrive, or the check that nothing was heard would pass
  // without proving anything.
  const untilAllIsTold = () => new Promise((resolve) => setTimeout(resolve, 2200))
  await untilAllIsTold()
  heard.mockClear()
  await got(bob, join(bob, other))
  await untilAllIsTold()
  expect(heard).not.toHaveBeenCalled()
  // A second page of the same event subscribes and closes again. The first page must still be notified afterwards.
  const heardAbove = vi.fn()
  const stopAbove = await by(ann, async () => subscribeEvent(event.id, heardAbove))
  await vi.waitFor(() => expect(heardAbove).toHaveBeenCalled())
  // `stopAbove` closes a channel through the current client, so that has to be Ann's, who opened
  // it.
  session.client = ann.client
  stopAbove()
  const [p1, p2] = [(await got(bob, join(bob, event))).id, (await got(eve, join(eve, event))).id]
  // Ten separate requests, and each also stores a room code after inserting its game. The number
  // of notifications depends on timing here, so only their arrival is checked. The single delete
  // below removes all ten games at once and must be heard exactly once.
  for (let round = 1; round <= 10; round++)
    await got(host, () => createRoundPairings(event.id, round, [{ p1, p2 }]))
  await untilAllIsTold()
  expect(heard).toHaveBeenCalled()
  heard.mockClear()
  await host.client.from('event_pairings').delete().eq('event_id', event.id)
  await untilAllIsTold()
  expect(heard).toHaveBeenCalledOnce()
  session.client = ann.client
  stop()
  // Once the last subscription is closed, no channel may be left open on the client.
  await vi.waitFor(() => expect(ann.client.getChannels()).toEqual([]))
})

test('an open event page is notified of a new co-organizer at once, even right after another change', async () => {
  const event = await newEvent({ kind: 'league' })
  const playerId = (await got(bob, join(bob, event))).id
  const [points, runners] = [vi.fn(), vi.fn()]
  const stops = await by(ann, async () => [
    subscribeEventAdjustments(event.id, points),
    subscribeEventAdmins(event.id, runners),
  ])
  // Both listeners are called once on connecting. Waiting for that first makes sure that a second
  // call comes from a change.
  await vi.waitFor(() => expect([points, runners].map((heard) => heard.mock.calls.length)).toEqual([1, 1]))
  const adjustment = { eventId: event.id, playerId, points: 3, reason: 'Painted', key: 'told' }
  await got(host, () => addEventAdjustment(adjustment))
  await vi.waitFor(() => expect(points).toHaveBeenCalledTimes(2), 3000)
  await got(host, () => addEventAdmin(event.id, bob.id))
  // Without a time of its own, `waitFor` gives up after one second, while the adjustment above had
  // three. News of a co-organizer must therefore not be held back by the change just before it.
  await vi.waitFor(() => expect(runners).toHaveBeenCalledTimes(2))
  session.client = ann.client
  for (const stop of stops) stop()
})

// ---- What older services answer ----

/** Installs a client whose writes fail with these errors in turn (null: success). Returns the rows that were sent. */
function answering(errors: (string | null)[]) {
  const sent: Record<string, unknown>[] = []
  const write = (row: Record<string, unknown>) => {
    sent.push(row)
    // Each write uses up one entry. When none are left, a write succeeds, so an attempt too many
    // shows up as an unexpected success.
    const message = errors.shift()
    const answer = Promise.resolve(
      message ? { data: null, error: { message } } : { data: [{ id: '1' }], error: null },
    )
    const select = () => Object.assign(answer, { single: () => answer })
    // The answer is a promise that also carries the query methods, so the service can await it
    // directly or after `select`, `single` or `eq`. All of these lead to the same answer.
    return Object.assign(answer, { select, eq: () => ({ select }) })
  }
  session.client = { from: () => ({ insert: write, update: write }) } as unknown as SupabaseClient
  return sent
}

/**
 * The text always names the 'events' table, even when an adjustment is saved below, so the retry
 * has to go by the column.
 */
const missing = (column: string) => `Could not find the '${column}' column of 'events' in the schema cache`
const plain: NewEvent = { name: 'Open', kind: 'league', pairing: 'open', pointsLimit: 1000, rounds: 0 }

test('saving an event is tried again without columns that an older service lacks, and with a new event code if the code is already in use', async () => {
  let sent = answering([missing('club_id'), null])
  expect((await createEvent('me', plain)).error).toBeNull()
  // The error names only `club_id`, but the second attempt leaves out `lat` as well: one missing
  // column makes the service drop others along with it.
  expect([sent[0], sent[1]].map((row) => 'lat' in row!)).toEqual([true, false])

  // All four attempts hit a code in use, each with a different one. A fifth attempt would have
  // succeeded, so the error shows that the service stops after four.
  sent = answering(Array(4).fill('duplicate key value'))
  expect((await createEvent('me', plain)).error).toBe('could not allocate an event code')
  expect(new Set(sent.map(({ code }) => code)).size).toBe(4)

  sent = answering([missing('cut_size'), null])
  expect(await updateEvent('1', { cutSize: 4, name: 'New', startsOn: '' })).toEqual({
    data: true,
    error: null,
  })
  // Only the unknown column is dropped from this retry. The empty start date is stored as null,
  // which clears it.
  expect(sent[1]).toEqual({ name: 'New', starts_on: null })
  // Without the unknown column, there is nothing left to store, so the update must report the error.
  answering([missing('cut_size')])
  expect((await updateEvent('1', { cutSize: 4 })).error).toBe(missing('cut_size'))

  sent = answering([missing('key'), null])
  const adjustment = { eventId: '1', playerId: '2', points: 5, reason: 'Painted', key: 'k' }
  expect((await addEventAdjustment(adjustment)).error).toBeNull()
  // The adjustment is still saved when the service has no `key` column, just without the key.
  expect(sent.map((row) => 'key' in row)).toEqual([true, false])
})
