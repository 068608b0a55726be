/*
 * Checks the community's rules as plain functions, without a screen or a server: reading scanned
 * codes, changing handles, managing clubs and venues, showing distances, and correcting and
 * opening shared games. Rules that depend on time get a fixed `NOW`, so the results don't vary
 * with the day of the run. Small builders supply valid members and feed items, and each test
 * overrides just the fields that matter to it. The games remembered as opened are the exception to
 * this independence, since they stay in the module's memory between calls.
 */
import { expect, test } from 'vitest'
import { handleSaveAllowed, nextHandleChange, parseCommunityScan } from './handles'
import { invitablePlayers, inviteHolds, mayClaimVenue, mayDeleteVenue, memberActions } from './permissions'
import { distanceLabel, nearbyClubHandle, venueMapUrl } from './places'
import type { ClubInvite, ClubMember, FeedItem, Venue } from './records'
import {
  arrangeFeed,
  feedGameTarget,
  openedGame,
  readGamePayload,
  rememberOpenedGame,
  settleSharedGame,
} from './sharedGames'

const NOW = new Date('2026-12-24T12:00:00Z')
/**
 * The extra millisecond puts the moment just past the full number of days, so `daysAgo(30)` is
 * already outside a waiting time of 30 days.
 */
const daysAgo = (days: number) => new Date(NOW.getTime() - days * 86_400_000 - 1).toISOString()

// A bare name is rejected, since only the "@" marks a player. Codes of six characters lose their
// hyphens and become upper case, so "abc-123" gives "ABC123", but a dot makes the text invalid,
// and so does a code of five characters in a link. In JSON, a `handle` of the wrong type rejects
// the whole text even if a valid `player` follows.
test.each([
  [' @Some_Player ', { kind: 'player', handle: 'some_player' }],
  ['Some_Player', undefined],
  ['abc-123', { kind: 'club', code: 'ABC123' }],
  ['abc.123', undefined],
  ['https://x.example/builder/#/community/join/abc12z?from=qr', { kind: 'club', code: 'ABC12Z' }],
  ['https://x.example/builder/#/community/join/abc12', undefined],
  ['https://x.example/builder/#/community/clubs/Dice_Dojo', { kind: 'clubHandle', handle: 'dice_dojo' }],
  ['https://x.example/builder/#/u/@Kim', { kind: 'player', handle: 'kim' }],
  ['{"code":"ab-cd-12"}', { kind: 'club', code: 'ABCD12' }],
  ['{"handle":7,"player":"kim"}', undefined],
  ['{"player":"kim"}', { kind: 'player', handle: 'kim' }],
  ['{abc123', undefined],
  [undefined, undefined],
])('the scanned or typed text %s is read as %j', (text, expected) => {
  expect(parseCommunityScan(text)).toEqual(expected)
})

test('a handle can’t be changed again for 30 days', () => {
  const club = { handle: 'dojo', handleChangedAt: daysAgo(30) }
  expect(nextHandleChange(club, NOW)).toBeUndefined()
  // An unreadable date must not lock the handle for good, so it counts as no waiting time.
  expect(nextHandleChange({ handleChangedAt: 'soon' }, NOW)).toBeUndefined()
  const changed = { ...club, handleChangedAt: daysAgo(1) }
  // The change was made on 23 December, and 30 days later is 22 January.
  expect(nextHandleChange(changed, NOW)?.toISOString().slice(0, 10)).toBe('2027-01-22')
  expect([
    handleSaveAllowed('@Dojo_2', club, undefined, NOW),
    handleSaveAllowed('@Dojo', club, true, NOW),
    handleSaveAllowed('dojo_2', club, false, NOW),
    handleSaveAllowed('dojo_2', changed, true, NOW),
  ]).toEqual([true, false, false, false])
})

const member = (userId: string, role: ClubMember['role'], status: ClubMember['status'] = 'active') =>
  ({ userId, role, status, clubId: 'c', joinedAt: '' }) satisfies ClubMember

// The limit is five people running the club. At five, a plain member can neither become an admin
// nor be handed the club, whereas an existing admin can still be handed it. Without support for
// club admins, the limit doesn't stop `makeAdmin`, but handing over isn't offered. Admins can't
// act on other admins or on the owner.
test.each([
  ['owner', 'admin', 5, true, ['makeMember', 'handOver', 'remove']],
  ['owner', 'member', 4, true, ['makeAdmin', 'handOver', 'remove']],
  ['owner', 'member', 5, true, ['remove']],
  ['owner', 'member', 5, false, ['makeAdmin', 'remove']],
  ['admin', 'member', 4, true, ['makeAdmin', 'remove']],
  ['admin', 'member', 5, true, ['remove']],
  ['admin', 'admin', 2, true, []],
  ['admin', 'owner', 2, true, []],
  ['member', 'member', 1, true, []],
] as const)(
  'the %s gets the right actions for a member with the role “%s”, if %i people run the club and club admins are supported: %j',
  (mine, theirs, running, administers, expected) => {
    expect(memberActions(member('me', mine), member('x', theirs), running, administers)).toEqual(expected)
  },
)

test('an admin can step down, and nobody can manage a player who is waiting to join', () => {
  const me = member('me', 'admin')
  expect(memberActions(me, me, 2, true)).toEqual(['stepDown'])
  expect(memberActions(member('me', 'owner'), member('x', 'member', 'pending'), 1, true)).toEqual([])
  expect(memberActions(undefined, me, 1, true)).toEqual([])
})

test('a player who declined an invitation can’t be invited again after 29 days, but can after 31', () => {
  const declined = (userId: string, days: number) =>
    ({
      clubId: 'c',
      userId,
      status: 'declined',
      createdAt: '',
      answeredAt: daysAgo(days),
    }) satisfies ClubInvite
  const invites = [declined('lately', 29), declined('long-ago', 31)]
  expect(invites.map((invite) => inviteHolds(invite, NOW))).toEqual([true, false])
  const players = ['lately', 'long-ago', 'in', 'me', 'new'].map((userId) => ({ userId }))
  // "lately" is held back by the recent refusal, "in" by a membership that is still pending, and
  // "me" because players can't invite themselves.
  const free = invitablePlayers(players, 'me', [member('in', 'member', 'pending')], invites, NOW)
  expect(free.map(({ userId }) => userId)).toEqual(['long-ago', 'new'])
})

test('a venue can be deleted while no other club lists it, and claimed for its creator’s club', () => {
  const venue: Venue = {
    id: 'v',
    name: 'V',
    kind: 'store',
    visibility: 'public',
    createdBy: 'me',
    createdAt: '',
  }
  const kept = { ...venue, claimedByClub: 'c' }
  // The creator may delete the venue until a club lists it or claims it. Once it is claimed for
  // "c", "x" may delete it with "c" in both lists, but no longer when "d" is in them too.
  expect([
    mayDeleteVenue(venue, 'me', [], []),
    mayDeleteVenue(venue, 'me', ['c'], ['c']),
    mayDeleteVenue(kept, 'me', ['c'], []),
    mayDeleteVenue(kept, 'x', ['c'], ['c']),
    mayDeleteVenue(kept, 'x', ['c', 'd'], ['c', 'd']),
  ]).toEqual([true, false, false, true, false])
  // The claim needs the creator "me" among the given users, so "x" alone isn't enough. Private
  // venues and those already claimed are refused, even to their creator.
  expect([
    mayClaimVenue(venue, 'x', ['x', 'me']),
    mayClaimVenue(venue, 'x', ['x']),
    mayClaimVenue({ ...venue, visibility: 'private' }, 'me', []),
    mayClaimVenue(kept, 'me', []),
  ]).toEqual([true, false, false, false])
})

test('distances are rounded, and maps are searched for the address rather than the pin', () => {
  // The number of decimals is chosen before rounding: 9.96 is below 10 and keeps its decimal as
  // "10.0", while 12.5 is rounded to 13.
  expect([0, 3.24, 9.96, 12.5].map((km) => distanceLabel(km, 'km'))).toEqual([
    '0.0 km',
    '3.2 km',
    '10.0 km',
    '13 km',
  ])
  expect(distanceLabel(25, 'mi')).toBe('16 mi')
  expect(venueMapUrl({ name: 'A & B', city: 'Ulm' })).toMatch(/query=A%20%26%20B%2C%20Ulm$/)
  // Latitude 0 is a valid position on the equator, so the pin has to be tested for `undefined` and
  // not for a falsy value.
  expect(venueMapUrl({ name: 'A', lat: 0, lng: 9.5 })).toMatch(/query=0,9\.5$/)
  expect(venueMapUrl({ name: 'A', address: 'Weg 1', lat: 0, lng: 9.5 })).toMatch(/query=A%2C%20Weg%201$/)
  expect(nearbyClubHandle({ kind: 'club', sub: '@dojo' })).toBe('dojo')
  // Text after an "@" isn't necessarily a handle; the comma and the space make this one invalid.
  expect(nearbyClubHandle({ kind: 'club', sub: '@Ulm, Germany' })).toBeUndefined()
})

const item = (id: string, more: Partial<FeedItem> = {}): FeedItem => ({
  id,
  authorId: 'sam',
  kind: 'game',
  visibility: 'public',
  payload: {},
  createdAt: '2026-05-01T10:00:00+00:00',
  ...more,
})

test('only the newest of an author’s shares of a game is shown', () => {
  const payload = { gameKey: 'g' }
  // Shares are duplicates only if both author and `gameKey` match. Kim's share of the same game
  // therefore stays, and so do both items without a key.
  const feed = [
    item('old', { payload }),
    item('new', { payload, createdAt: '2026-05-02T10:00:00+00:00' }),
    item('other', { payload, authorId: 'kim' }),
    item('no-key'),
    item('no-key-2'),
  ]
  expect(arrangeFeed(feed).map(({ id }) => id)).toEqual(['new', 'other', 'no-key', 'no-key-2'])
})

// Numbers in strings count as 0, and scores are kept between 0 and 9999. A valid `result` wins
// over the scores, as in the loss with 9 to 0; otherwise a concession decides, then the scores.
// Names of detachments are trimmed, and blank ones and those that aren't strings are left out.
test.each<[unknown, object]>([
  [undefined, { result: 'draw', myScore: 0, opponentScore: 0, doubles: false }],
  [
    { myScore: '7', conceded: 'opponent' },
    { result: 'win', myScore: 0, opponentScore: 0, conceded: 'opponent' },
  ],
  [
    { myScore: 12345.6, opponentScore: -3, result: 'x' },
    { result: 'win', myScore: 9999, opponentScore: 0 },
  ],
  [
    { myScore: 9, result: 'loss' },
    { result: 'loss', myScore: 9 },
  ],
  [{ myDetachments: ['a ', ' ', 7, 'b', 'c', '', 'd', 'e'] }, { myDetachments: ['a', 'b', 'c', 'd', 'e'] }],
])('the data of a shared game is corrected to valid values: %j', (payload, expected) => {
  expect(readGamePayload(payload)).toMatchObject(expected)
})

test.each([
  ['pointsLimit', 2000.5],
  ['pointsLimit', 100_001],
  ['myFactionId', 'Orks'],
  ['myFactionId', 'x'.repeat(65)],
  ['date', '2026-1-1'],
  ['gameKey', '  '],
])('an invalid field of a shared game is dropped: %s %s', (key, value) => {
  expect(readGamePayload({ [key]: value })).not.toHaveProperty(key)
})

test('tapping one’s own game opens the battle in this phone’s log, if it is there', () => {
  // Both conditions are needed for the player's own battle: Sam is the author, and the log
  // contains "g". If either fails, the shared copy opens instead, and an item that isn't a game
  // has no target.
  const own = item('i', { payload: { gameKey: 'g' } })
  expect(feedGameTarget(own, 'sam', (id) => id === 'g')).toEqual({ kind: 'own', battleId: 'g' })
  const shared = { kind: 'shared', itemId: 'i' }
  expect(feedGameTarget(own, 'sam', () => false)).toEqual(shared)
  expect(feedGameTarget(own, 'kim', () => true)).toEqual(shared)
  expect(feedGameTarget(item('i', { kind: 'club_joined' }), 'sam', () => true)).toBeUndefined()
})

test('the last 20 opened games are kept, separately for each account', () => {
  for (let n = 0; n < 20; n++) rememberOpenedGame(item(`${n}`), 'kim')
  // Opening "0" again makes it the most recent, so "20" pushes out "1" instead.
  rememberOpenedGame(item('0'), 'kim')
  rememberOpenedGame(item('20'), 'kim')
  expect([openedGame('0', 'kim')?.id, openedGame('1', 'kim'), openedGame('0', null)]).toEqual([
    '0',
    undefined,
    undefined,
  ])
})

test('an opened game is still shown if the connection is lost, but not if it was removed', () => {
  const held = item('i')
  const failed = { ok: false, error: 'offline' } as const
  expect(settleSharedGame(held, failed)).toEqual({ status: 'ready', item: held })
  expect(settleSharedGame(undefined, failed).status).toBe('error')
  // A successful answer without an item proves the removal only if it is definitive; otherwise the
  // held copy stays.
  expect(settleSharedGame(held, { ok: true, definitive: true }).status).toBe('missing')
  expect(settleSharedGame(held, { ok: true, definitive: false }).status).toBe('ready')
})
