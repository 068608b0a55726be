/*
 * Runs the community services against a real test server, so that the rules of the database and
 * the wording of its refusals are checked together. The mocked backend forwards each call to the
 * client in `session`, and `as` decides which player that is. Most tests therefore create players,
 * switch to one, call a service, and unwrap the result with `got` or its error with `problem`. The
 * server is shared by the whole file and its data outlives each test, so usernames and handles
 * must not repeat between tests.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/server'
import { connect, signUp } from '../../../server/testing'
import type { Club, Venue } from '../records'
import { wasPlayedNear } from '../sharedGames'
import type { CommunityResult } from './answers'
import {
  changeClubHandle,
  clubHandleFree,
  createClub,
  deleteClub,
  getClubByCode,
  getClubByHandle,
  listMyClubs,
  searchClubs,
  transferClubOwnership,
  updateClub,
} from './clubs'
import { fetchFeed, fetchNearby, getSharedGame, listMyShares, shareGame, unshareGame } from './feed'
import { answerFriend, getPublicProfile, listFriends, requestFriend, searchPlayers } from './friends'
import { listClubEvents } from './hostedEvents'
import {
  answerClubInvite,
  answerClubMember,
  inviteToClub,
  joinClub,
  leaveClub,
  listClubInvites,
  listClubMembers,
  listMyClubInvites,
  setClubRole,
  takeBackClubInvite,
} from './members'
import {
  addHome,
  getCommunitySettings,
  getMyProfileExtras,
  listHomes,
  listHomeVenues,
  shareEachGameOn,
  updateCommunitySettings,
  updateMyProfileExtras,
} from './profiles'
import { listChangeRequests, requestChange, withdrawChangeRequest } from './suggestions'
import {
  addClubVenue,
  claimVenue,
  createVenue,
  deleteVenue,
  getVenue,
  listClubsAtVenue,
  listClubVenues,
  releaseVenue,
  removeClubVenue,
  searchVenues,
  updateVenue,
} from './venues'

/**
 * `vi.mock` is moved above the imports, so its factory can only use variables that exist by then;
 * `vi.hoisted` creates this one early enough. The client stays null until a test picks a player.
 */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
vi.mock('@/backend/client', () => ({
  backend: {
    // Looks the client up at the time of each call. Storing `session.client.from` once would tie
    // the services to whoever was active first, and `as` would have no effect.
    from: (table: string) => session.client.from(table),
    rpc: (name: string, args: object) => session.client.rpc(name, args),
    auth: { getSession: () => session.client.auth.getSession() },
  },
}))

/**
 * Stands for several refusals at once: a change that the reader's rights don't allow, and one
 * whose row no longer exists.
 */
const NOT_ALLOWED = 'Not allowed. Someone may have changed the club: reload it and try again.'
const OWNER_ONLY = 'Only the club’s owner can do that.'

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

interface Player {
  id: string
  client: SupabaseClient
}

/**
 * Signs up a player with a client of their own, so several stay signed in side by side. The
 * display name is the username in capitals, which lets a test tell which of the two was shown.
 * Doesn't make the new player the active one; call `as` for that.
 */
async function player(username: string): Promise<Player> {
  const client = connect(server)
  const id = await signUp(server, client, `${username}@example.com`)
  await client.from('profiles').upsert({ id, username, display_name: username.toUpperCase() })
  return { id, client }
}

/**
 * Makes a player the one on whose behalf the services act. Await earlier calls before switching,
 * or they may run as the wrong player.
 */
const as = ({ client }: { client: SupabaseClient }) => {
  session.client = client
}

/**
 * Unwraps a result and fails the test with the service's own message if there was an error. It
 * tests `error` and not `data`, because null is a valid answer, as for a profile that is hidden.
 */
async function got<T>(result: Promise<CommunityResult<T>>): Promise<T> {
  const { data, error } = await result
  if (error !== null) throw new Error(error)
  return data
}

const problem = async (result: Promise<CommunityResult<unknown>>) => (await result).error

/**
 * Founds a club whose name equals its handle. The owner remains the active player afterwards,
 * which several tests rely on.
 */
const found = (owner: Player, handle: string, joinPolicy: Club['joinPolicy'] = 'open') => {
  as(owner)
  return got(createClub(owner.id, { name: handle, handle, kind: 'club', joinPolicy }))
}

/**
 * Adds a venue and leaves its owner active. `more` is spread last, so it can replace the default
 * kind, for example with 'home'.
 */
const store = (owner: Player, name: string, more: Partial<Venue> = {}) => {
  as(owner)
  return got(createVenue(owner.id, { name, kind: 'store', ...more }))
}

test('a club is founded, joined by its code, run by its admins and handed on', async () => {
  const [ann, bob, cem] = [await player('ann'), await player('bob'), await player('cem')]
  as(ann)
  const hall = await store(ann, 'The Hall')
  const club = await got(
    createClub(ann.id, {
      name: ' Dice Dojo ',
      handle: '@Dice_Dojo ',
      kind: 'club',
      joinPolicy: 'approval',
      homeVenueId: hall.id,
    }),
  )
  expect(club).toMatchObject({ handle: 'dice_dojo', name: 'Dice Dojo', homeVenueId: hall.id })
  expect(await got(listMyClubs(ann.id))).toMatchObject([{ club, role: 'owner', status: 'active' }])
  expect(await got(listClubVenues(club.id))).toMatchObject([{ id: hall.id }])
  // A member who enters the club's own code keeps their role.
  expect(await got(joinClub(club.joinCode!))).toMatchObject({ role: 'owner' })

  as(bob)
  expect(await problem(joinClub('ZZZZZZ'))).toBe('No club has that code.')
  // The code is accepted in lower case. The club's policy is 'approval', so the new member has to
  // wait, and can't let himself in.
  expect(await got(joinClub(club.joinCode!.toLowerCase()))).toMatchObject({ status: 'pending' })
  expect(await problem(answerClubMember(club.id, bob.id, true))).toBe(NOT_ALLOWED)
  // A waiting player sees the owner and his own pending row. The next player hasn't joined yet and
  // sees only the owner, so the pending row is hidden from him.
  expect(await got(listClubMembers(club.id))).toHaveLength(2)
  as(cem)
  expect(await got(listClubMembers(club.id))).toHaveLength(1)
  await joinClub(club.joinCode!)
  as(ann)
  for (const { id } of [bob, cem]) expect(await got(answerClubMember(club.id, id, true))).toBe(true)
  // A request can be answered once. Declining after it was accepted is refused and doesn't remove
  // the member.
  expect(await problem(answerClubMember(club.id, bob.id, false))).toMatch('already answered')
  for (const { id } of [bob, cem]) await got(setClubRole(club.id, id, 'admin'))

  as(bob)
  expect(await problem(setClubRole(club.id, cem.id, 'member'))).toBe(OWNER_ONLY)
  // The cast gets a role past the type check that the signature forbids, so that the refusal comes
  // from the server.
  expect(await problem(setClubRole(club.id, cem.id, 'owner' as 'admin'))).toBe(NOT_ALLOWED)
  expect(await problem(leaveClub(club.id, cem.id))).toBe(NOT_ALLOWED)
  expect(await problem(transferClubOwnership(club.id, bob.id))).toBe(OWNER_ONLY)
  expect(await problem(deleteClub(club.id))).toBe('Only the club’s owner can delete it.')
  // Admins may edit the club even though they can't change roles or delete it. The name of 100
  // letters is cut to 80 instead of being refused.
  expect(await got(updateClub(club.id, { name: 'x'.repeat(100), description: ' ' }))).toMatchObject({
    name: 'x'.repeat(80),
  })
  as(ann)
  // An owner can't simply leave, as the club would have none. After the handover the former owner
  // is an admin, and may go.
  expect(await problem(leaveClub(club.id, ann.id))).toBe(NOT_ALLOWED)
  await got(transferClubOwnership(club.id, bob.id))
  // The owner comes first by rank; the two admins tie and are sorted by name, ANN before CEM.
  expect((await got(listClubMembers(club.id))).map(({ username, role }) => [username, role])).toEqual([
    ['bob', 'owner'],
    ['ann', 'admin'],
    ['cem', 'admin'],
  ])
  await got(leaveClub(club.id, ann.id))

  // Deleting the founder's account leaves the club with its new owner; deleting the owner's passes it to the last
  // admin.
  await ann.client.functions.invoke('delete-account', { method: 'POST' })
  // The remaining admin has to be active from here on, since the other two accounts are deleted.
  as(cem)
  // Looks at the error alone: null means that the lookup went through after the founder's account
  // was deleted.
  expect(await problem(getClubByHandle('dice_dojo'))).toBeNull()
  await bob.client.functions.invoke('delete-account', { method: 'POST' })
  expect(await got(listClubMembers(club.id))).toMatchObject([{ username: 'cem', role: 'owner' }])
})

test('at most five people run a club, even if several are made admins at once', async () => {
  const owner = await player('cap_owner')
  const club = await found(owner, 'full_house')
  const members = []
  for (let n = 0; n < 5; n++) {
    const member = await player(`cap_${n}`)
    as(member)
    await got(joinClub(club.joinCode!))
    members.push(member)
  }
  as(owner)
  // All five requests are sent without waiting for each other. The owner takes one of the five
  // places, so four can succeed and one has to fail, whichever it is. Sent one after another, they
  // wouldn't show whether the limit holds under simultaneous changes.
  const results = await Promise.all(members.map(({ id }) => setClubRole(club.id, id, 'admin')))
  // `error ?? []` drops the null of each success, so the list holds the refusals only.
  expect(results.flatMap(({ error }) => error ?? [])).toEqual([
    'A club is run by 5 people at most, its owner included. Make an admin a member first to free a place.',
  ])
})

test('a club can change its handle every 30 days, and is still found by the old one', async () => {
  const [owner, other] = [await player('mover'), await player('squatter')]
  const club = await found(owner, 'old_name')
  expect(await got(changeClubHandle(club.id, '@New_Name'))).toMatchObject({ handle: 'new_name' })
  // The old handle still leads to the club, and `movedFrom` tells the caller that it was reached
  // by a former one. The new handle carries no such mark.
  expect(await got(getClubByHandle('old_name'))).toMatchObject({ id: club.id, movedFrom: 'old_name' })
  expect(await got(getClubByHandle('new_name'))).not.toHaveProperty('movedFrom')
  // The message names the day on which the 30 days end. It is formatted in UTC here, so the
  // expected text doesn't depend on the time zone of the machine.
  const again = new Date(Date.now() + 30 * 86_400_000)
  const day = again.toLocaleDateString('en-GB', {
    day: 'numeric',
    month: 'long',
    year: 'numeric',
    timeZone: 'UTC',
  })
  expect(await problem(changeClubHandle(club.id, 'third'))).toBe(`The handle can change again on ${day}.`)

  as(other)
  const taken = createClub(other.id, { name: 'Dojo', handle: 'old_name', kind: 'club', joinPolicy: 'open' })
  expect(await problem(taken)).toBe('That handle is taken.')
  // The second argument is the club that wants the handle. A former handle is blocked for others,
  // for whom 'x' stands in, but free for the club that gave it up.
  expect([await clubHandleFree('old_name', 'x'), await clubHandleFree('old_name', club.id)]).toEqual([
    false,
    true,
  ])
  // 'no' has two characters and a handle needs three, so the answer is null: neither free nor
  // taken.
  expect([await clubHandleFree('unheard_of', 'x'), await clubHandleFree('no', 'x')]).toEqual([true, null])
  expect(await problem(changeClubHandle(club.id, 'mine'))).toBe(OWNER_ONLY)
})

test('a club that is founded again after a lost answer is created once', async () => {
  const owner = await player('patient')
  const club = await found(owner, 'patient_club')
  // The same owner, name and handle count as a repeated attempt. The club comes back unchanged
  // except for the policy, which takes the newer value.
  expect(await found(owner, 'patient_club', 'approval')).toEqual({ ...club, joinPolicy: 'approval' })
  // A different name makes it a new club and not a repetition, so even the same owner is refused
  // the handle.
  const second = createClub(owner.id, {
    name: 'Second',
    handle: 'patient_club',
    kind: 'club',
    joinPolicy: 'open',
  })
  expect(await problem(second)).toBe('That handle is taken.')
})

test('a player who accepts a club’s invitation is a member at once; one who declines can’t be invited again for 30 days', async () => {
  const [owner, lee, kim] = [await player('host'), await player('lee'), await player('kim')]
  const club = await found(owner, 'private_club', 'invite')
  expect(await problem(inviteToClub(club.id, { handle: 'nobody_here' }))).toBe(
    'No player goes by @nobody_here.',
  )
  expect(await problem(inviteToClub(club.id, { handle: '@Host' }))).toBe('That’s you.')
  await got(inviteToClub(club.id, { handle: '@Lee' }))
  // With an id present, the handle isn't sent to the procedure for the lookup, only kept as
  // context for a refusal.
  await got(inviteToClub(club.id, { userId: kim.id, handle: 'kim' }))
  // The latest invitation comes first, so kim precedes lee. The inviter appears under the display
  // name, not the handle.
  expect(await got(listClubInvites(club.id))).toMatchObject([
    { username: 'kim', status: 'open', invitedByName: 'HOST' },
    { username: 'lee', status: 'open' },
  ])

  as(kim)
  // Two invitations are open, but an invited player sees only their own. Once she is a plain
  // member, the list is empty for her.
  expect(await got(listClubInvites(club.id))).toHaveLength(1)
  expect(await got(listMyClubInvites(kim.id))).toMatchObject([{ club: { handle: 'private_club' } }])
  await got(answerClubInvite(club.id, true))
  expect(await got(listMyClubs(kim.id))).toMatchObject([{ status: 'active', role: 'member' }])
  expect(await got(listClubInvites(club.id))).toEqual([])
  expect(await problem(answerClubInvite(club.id, false))).toMatch('already answered')

  as(lee)
  await got(answerClubInvite(club.id, false))
  // Knowing the code doesn't help here: with the policy 'invite' nobody can join by it.
  expect(await problem(joinClub(club.joinCode!))).toMatch('adds its members itself')
  as(owner)
  expect(await problem(inviteToClub(club.id, { handle: 'lee' }))).toBe(
    '@lee said no to an invite in the last 30 days.',
  )
  expect(await problem(inviteToClub(club.id, { userId: kim.id, handle: 'kim' }))).toBe(
    '@kim is already a member.',
  )
  // Only open invitations can be taken back, so the declined one stays and keeps its 30 days
  // running.
  expect(await problem(takeBackClubInvite(club.id, lee.id))).toMatch('already answered')
  // Moves the answers 31 days into the past, straight in the database, so that the 30 days are
  // over without waiting.
  await server.db.exec(`update public.club_invites set answered_at = now() - interval '31 days'`)
  await got(inviteToClub(club.id, { handle: 'lee' }))

  // Invitations that were taken back still count towards the 50 a day.
  for (let sent = 3; sent < 50; sent++) {
    // Three invitations have gone through so far: one to kim and two to lee. The loop runs from 3
    // to 49 and adds 47, which makes 50, so the next one after it must fail. Each has to be taken
    // back first because lee can have one open invitation at a time.
    await got(takeBackClubInvite(club.id, lee.id))
    await got(inviteToClub(club.id, { handle: 'lee' }))
  }
  await got(takeBackClubInvite(club.id, lee.id))
  expect(await problem(inviteToClub(club.id, { handle: 'lee' }))).toMatch('Too many invites today')
})

test('only one club can claim a venue, and removing the venue from that club’s list gives up the claim', async () => {
  const [ann, bob] = [await player('keeper'), await player('rival')]
  const venue = await store(ann, 'Bunker 100%', { city: 'Ulm', website: ' ' })
  const club = await found(ann, 'keepers')
  const rivals = await found(bob, 'rivals')
  // `found` has left the second player active. He runs a club, but didn't add the venue, and so
  // can neither claim nor edit it.
  expect(await problem(claimVenue(venue.id, rivals.id))).toMatch('Whoever added this venue')
  expect(await problem(updateVenue(venue.id, { name: 'Mine' }))).toMatch('Only whoever added this venue')
  as(ann)
  await got(claimVenue(venue.id, club.id))
  // Sets the venue as the club's home too, so that the removal further down can be seen to clear
  // both the claim and the home.
  await got(updateClub(club.id, { homeVenueId: venue.id }))
  expect(await got(listClubsAtVenue(venue.id))).toMatchObject([{ handle: 'keepers' }])
  as(bob)
  expect(await problem(claimVenue(venue.id, rivals.id))).toBe('Another club keeps this venue.')
  await got(addClubVenue(rivals.id, venue.id))
  // Listing a venue twice succeeds without a change, so a repeated tap or a retry does no harm.
  // Listing it for a club that the player doesn't run is refused.
  expect(await got(addClubVenue(rivals.id, venue.id))).toBe(true)
  expect(await problem(addClubVenue(club.id, venue.id))).toBe(NOT_ALLOWED)
  as(ann)
  expect(await problem(deleteVenue(venue.id))).toMatch('only while no other club lists it')
  // Taking the venue off the list has two further effects: the claim ends, and the club loses its
  // home venue. Both fields are then absent rather than null.
  await got(removeClubVenue(club.id, venue.id))
  expect(await got(getVenue(venue.id))).not.toHaveProperty('claimedByClub')
  expect(await got(getClubByHandle('keepers'))).not.toHaveProperty('homeVenueId')
  // Unlike adding, removing a second time is an error, because there is no row left to delete.
  expect(await problem(removeClubVenue(club.id, venue.id))).toBe(NOT_ALLOWED)
  expect(await problem(releaseVenue(venue.id, club.id))).toBe(NOT_ALLOWED)
  as(bob)
  // The last club that listed the venue lets go of it, which is what allows its creator to delete
  // it.
  await got(removeClubVenue(rivals.id, venue.id))
  as(ann)
  expect(await got(deleteVenue(venue.id))).toBe(true)
  expect(await problem(getVenue(venue.id))).toBe('No such venue.')
})

test('venues are sorted alphabetically before the limit is applied', async () => {
  const dan = await player('sorted_dan')
  // The order of creation matters: 'Zoo hall' is added first, so a limit applied before sorting
  // could keep it. Sorting by character codes would fail as well, as it gives Attic, Zoo, barn and
  // puts É last.
  for (const name of ['Zoo hall', 'barn hall', 'Attic hall', 'Émile’s hall']) await store(dan, name)
  const venues = await got(searchVenues(' hall', 3))
  expect(venues.map(({ name }) => name)).toEqual(['Attic hall', 'barn hall', 'Émile’s hall'])
})

test('wildcards in typed text are taken literally', async () => {
  const ann = await player('text_ann')
  // Each name has a neighbour that a wildcard would catch: '100%' would also match 'Plan 1000',
  // and 'a_b' would match 'axb'. Commas, brackets and quotes are there because they have a meaning
  // in a filter.
  for (const name of ['Plan 100% (A), "B"', 'Plan 1000', 'a_b', 'axb', 'back\\slash']) await store(ann, name)
  const names = async (text: string) => (await got(searchVenues(text))).map(({ name }) => name)
  expect(await names('100%')).toEqual(['Plan 100% (A), "B"'])
  expect(await names('(a), "b"')).toEqual(['Plan 100% (A), "B"'])
  expect(await names('a_b')).toEqual(['a_b'])
  expect(await names('k\\s')).toEqual(['back\\slash'])
  await found(ann, 'text_club')
  expect(await got(searchClubs('@Text_'))).toMatchObject([{ handle: 'text_club' }])
  expect(await got(searchClubs('%'))).toEqual([])
  expect(await got(searchPlayers('@Text_'))).toMatchObject([{ username: 'text_ann' }])
  // Read as a wildcard, the percent sign would let 'te%t' find 'text_ann'.
  expect(await got(searchPlayers('te%t'))).toEqual([])
})

test('a club’s owner sees the changes that players suggest, other players don’t, and a player’s second suggestion replaces the first', async () => {
  const [ann, bob, cem] = [await player('page_ann'), await player('page_bob'), await player('page_cem')]
  const club = await found(ann, 'pages')
  as(bob)
  expect(await problem(requestChange({ clubId: club.id }, ' no '))).toMatch('in a few words')
  await got(requestChange({ clubId: club.id }, 'New night'))
  // The id of the second suggestion is kept, to show that the single entry the owner sees later is
  // this one.
  const { id } = await got(requestChange({ clubId: club.id }, 'New night: Friday'))
  as(cem)
  // Other players get an empty list and no error, so they can't tell that there is a suggestion.
  expect(await got(listChangeRequests({ clubId: club.id }))).toEqual([])
  expect(await problem(withdrawChangeRequest(id))).toMatch('already answered or taken back')
  as(ann)
  expect(await got(listChangeRequests({ clubId: club.id }))).toMatchObject([
    { id, message: 'New night: Friday', authorHandle: 'page_bob', authorName: 'PAGE_BOB' },
  ])
})

test('two players who send each other friend requests are friends at once, in a single row', async () => {
  const [kim, lee] = [await player('ask_kim'), await player('ask_lee')]
  as(lee)
  expect(await got(requestFriend('@Ask_Kim'))).toMatchObject({ status: 'pending' })
  // Asking again while the first request is open changes nothing and isn't an error.
  expect(await got(requestFriend('@Ask_Kim'))).toMatchObject({ status: 'pending' })
  expect(await got(listFriends(lee.id))).toMatchObject({ friends: [], outgoing: [{ username: 'ask_kim' }] })
  as(kim)
  expect(await got(listFriends(kim.id))).toMatchObject({ incoming: [{ username: 'ask_lee' }], outgoing: [] })
  // The request in the other direction meets the open one and accepts it. `since` below is
  // therefore the time of this answer, not of the first request.
  const { id, answeredAt } = await got(requestFriend('ask_lee'))
  expect(await got(listFriends(kim.id))).toEqual({
    friends: [
      { friendshipId: id, userId: lee.id, since: answeredAt, username: 'ask_lee', displayName: 'ASK_LEE' },
    ],
    incoming: [],
    outgoing: [],
  })
  expect(await problem(requestFriend('nobody_at_all'))).toMatch(/no player/i)
  // The friendship counts as answered although nobody called `answerFriend`, so it can't be
  // declined any more.
  expect(await problem(answerFriend(id, false))).toMatch('already answered')
})

test('a player whose friend request was declined can’t ask again for a while, but can still be asked', async () => {
  const [kim, lee] = [await player('no_kim'), await player('no_lee')]
  as(lee)
  const { id } = await got(requestFriend('no_kim'))
  as(kim)
  await got(answerFriend(id, false))
  as(lee)
  expect(await problem(requestFriend('no_kim'))).toBe('@no_kim said no to a request in the last 30 days.')
  as(kim)
  // The refusal binds only the player who was declined. The one who declined may ask, and the
  // other's next request then meets an open one and is accepted despite the 30 days.
  expect(await got(requestFriend('no_lee'))).toMatchObject({ status: 'pending' })
  as(lee)
  expect(await got(requestFriend('no_kim'))).toMatchObject({ status: 'accepted' })
})

test('a hidden player is found only by friends and by players to whom they have sent a friend request', async () => {
  const [shy, friend, stranger] = [await player('shy'), await player('shy_friend'), await player('shy_not')]
  as(shy)
  // The space is trimmed before the text is cut, so 280 letters remain of the 300.
  await got(updateMyProfileExtras(shy.id, { discoverable: false, bio: ` ${'x'.repeat(300)}` }))
  expect(await got(getMyProfileExtras(shy.id))).toEqual({
    bio: 'x'.repeat(280),
    shareGames: 'none',
    discoverable: false,
  })
  // The hidden player is still active here and sends the request. It stays unanswered, yet is
  // enough to open the profile to its receiver below.
  await got(requestFriend('shy_friend'))
  const club = await found(stranger, 'strangers')
  // A hidden profile reads as null, and a friend request gets the same words as for a handle that
  // nobody has. Neither confirms that the player exists.
  expect(await got(getPublicProfile('shy'))).toBeNull()
  expect(await problem(requestFriend('shy'))).toBe('No player goes by @shy.')
  expect(await problem(inviteToClub(club.id, { handle: 'shy' }))).toBe('@shy can’t be invited.')
  as(friend)
  expect(await got(getPublicProfile('@Shy'))).toMatchObject({ id: shy.id, friends: 0, clubs: [], homes: [] })
  // Even for this reader the search by text leaves the hidden player out; only the profile opens,
  // by its full handle.
  expect(await got(searchPlayers('shy'))).toMatchObject([{ username: 'shy_friend' }, { username: 'shy_not' }])
})

test('the first change to a player’s profile creates it, and their settings, home venue and home club are stored', async () => {
  // Signs up without the `player` helper, which would create the profile row that has to be
  // missing here.
  const client = connect(server)
  const id = await signUp(server, client, 'bare@example.com')
  as({ client })
  expect(await got(getMyProfileExtras(id))).toEqual({ shareGames: 'none', discoverable: true })
  expect(await got(updateMyProfileExtras(id, { homeCity: ' Ulm ', factionId: '' }))).toMatchObject({
    homeCity: 'Ulm',
  })
  expect(await got(getMyProfileExtras(id))).toMatchObject({ homeCity: 'Ulm' })
  // No settings are stored yet, which counts as false. Undefined would mean that they couldn't be
  // read.
  expect(await shareEachGameOn(id)).toBe(false)
  await got(updateCommunitySettings(id, { friendsSeeEvents: false, shareEachGame: true }))
  expect(await shareEachGameOn(id)).toBe(true)
  expect(await got(getCommunitySettings(id))).toEqual({ friendsSeeEvents: false, shareEachGame: true })

  const bare = { id, client }
  const home = await store(bare, 'My Home', { kind: 'home' })
  const club = await found(bare, 'bare_club')
  await got(addHome(id, { venueId: home.id }))
  // A repeated home base runs into a duplicate key, which `addHome` treats as success.
  expect(await got(addHome(id, { venueId: home.id }))).toBe(true)
  await got(addHome(id, { clubId: club.id }, 1))
  expect(await got(listHomes(id))).toEqual([
    { venueId: home.id, venueName: 'My Home' },
    { clubId: club.id, clubName: 'bare_club' },
  ])
  // The club is left out of this list, and a venue of the kind 'home' is private without being
  // told so.
  expect(await got(listHomeVenues(id))).toMatchObject([{ visibility: 'private' }])
})

/**
 * The typed venue name is a marker: a later test checks that it doesn't reach other players.
 */
const payload = (gameKey: string) => ({ gameKey, myScore: 84, venueName: 'Typed' })

test('a shared game is shown only to its audience, and keeps its id and time if the audience changes', async () => {
  const [sam, friend, mate, stranger] = [
    await player('sam'),
    await player('sam_friend'),
    await player('sam_mate'),
    await player('sam_not'),
  ]
  as(friend)
  // The two requests cross and make the players friends, with no need for an answer.
  await got(requestFriend('sam'))
  as(sam)
  await got(requestFriend('sam_friend'))
  const club = await found(sam, 'sams_club')
  as(mate)
  await got(joinClub(club.joinCode!))

  as(sam)
  // Switches back to the author each time, because `readers` leaves the last reader active. The
  // fixed game key makes each call update the same share instead of adding one.
  const share = (visibility: 'friends' | 'club' | 'public', more = {}) => {
    as(sam)
    return got(shareGame({ gameKey: 'g1', visibility, payload: payload('g1'), ...more }))
  }
  // Returns how many of the author's games each player sees, in the order author, friend, club
  // mate, stranger. For each it also checks that looking the game up by id agrees with the feed.
  // It uses `item`, which is declared below, so it can't be called before the first share.
  const readers = async () => {
    const seen = []
    for (const reader of [sam, friend, mate, stranger]) {
      as(reader)
      const inFeed = (await got(fetchFeed({ authorId: sam.id }))).length
      const lookup = await getSharedGame(item.id)
      expect(lookup).toMatchObject({ ok: true, definitive: true })
      expect(lookup.ok && lookup.item ? 1 : 0).toBe(inFeed)
      seen.push(inFeed)
    }
    return seen
  }
  const item = await share('friends')
  expect(await readers()).toEqual([1, 1, 0, 0])
  // Naming a club doesn't change who can see the game.
  expect(await share('friends', { clubId: club.id })).toMatchObject({ clubId: club.id })
  expect(await readers()).toEqual([1, 1, 0, 0])
  // The audience is replaced, not extended: the club mate gains access and the friend loses it.
  // The id and the creation time stay the same.
  expect(await share('club', { clubId: club.id })).toMatchObject({ id: item.id, createdAt: item.createdAt })
  expect(await readers()).toEqual([1, 0, 1, 0])
  as(mate)
  expect(await got(fetchFeed({ authorId: sam.id }))).toMatchObject([
    { authorName: 'SAM', clubName: 'sams_club' },
  ])
  // Access follows the current membership, so leaving the club hides a game that was visible
  // before.
  await got(leaveClub(club.id, mate.id))
  expect(await readers()).toEqual([1, 0, 0, 0])
  await share('public')
  expect(await readers()).toEqual([1, 1, 1, 1])

  as(stranger)
  expect(await problem(unshareGame(item.id))).toMatch('Sign in again')
  const foreign = shareGame({ gameKey: 'x', visibility: 'club', clubId: club.id, payload: {} })
  expect(await problem(foreign)).toMatch('You’re no longer in that club')
  const large = shareGame({ gameKey: 'x', visibility: 'public', payload: { myName: 'x'.repeat(17_000) } })
  expect(await problem(large)).toBe('Could not share.')

  await share('club', { clubId: club.id })
  await got(shareGame({ gameKey: 'g2', visibility: 'public', clubId: club.id, payload: payload('g2') }))
  // Deleting the club removes the game that was shared with it, but not the public one that merely
  // names it. Hence only 'g2' is left.
  await got(deleteClub(club.id))
  expect([...(await got(listMyShares(sam.id)))]).toMatchObject([['g2', { visibility: 'public' }]])
  const last = await share('public')
  expect((await got(listMyShares(sam.id))).get('g1')).toEqual({ id: last.id, visibility: 'public' })
  expect(await got(unshareGame(last.id))).toBe(true)
  // Withdrawing a share that is already gone succeeds, while withdrawing another player's was
  // refused above.
  expect(await got(unshareGame(last.id))).toBe(true)
})

test('a search around a place finds strangers’ games by venue, and never reveals a private home', async () => {
  const [ann, bob] = [await player('near_ann'), await player('near_bob')]
  const [near, far] = [
    await store(ann, 'Near', { lat: 48.4, lng: 179.9 }),
    await store(ann, 'Far', { lat: 50, lng: 0 }),
  ]
  const home = await store(ann, 'Secret Home', { kind: 'home', lat: 48.4, lng: 179.9 })
  await got(
    createClub(ann.id, { name: 'C', handle: 'too_short_name', kind: 'club', joinPolicy: 'open' }),
  ).catch((error) => expect(error.message).toBe('Give the club a name.'))
  await got(
    createClub(ann.id, {
      name: 'Near Club',
      handle: 'near_club',
      kind: 'club',
      joinPolicy: 'open',
      homeVenueId: near.id,
    }),
  )
  // Each venue's id doubles as the game key, so the three games stay separate and the one played
  // at home can be found again below.
  for (const { id } of [near, far, home])
    await got(shareGame({ gameKey: id, visibility: 'public', venueId: id, payload: payload(id) }))
  await got(addHome(ann.id, { venueId: home.id }))

  as(bob)
  // The search crosses the 180th meridian.
  const center = { lat: 48.4, lng: -179.9 }
  // The two points are 0.2 degrees of longitude apart, not 359.8. At 48.4 degrees north that is
  // about 0.2 × 111.2 × 0.664 = 14.8 km: within 20 km, but not within the 10 km tried further
  // down. The club has the same distance because it is placed at its home venue.
  expect(await got(fetchNearby(center, 20))).toEqual([
    {
      kind: 'club',
      id: expect.any(String),
      name: 'Near Club',
      sub: '@near_club',
      km: expect.closeTo(14.8, 1),
    },
    { kind: 'venue', id: near.id, name: 'Near', km: expect.closeTo(14.8, 1) },
  ])
  expect(await got(fetchFeed({ center, radiusKm: 20 }))).toMatchObject([
    { venueId: near.id, venueName: 'Near' },
  ])
  expect(await got(fetchFeed({ center, radiusKm: 10 }))).toEqual([])
  const all = await got(fetchFeed({ authorId: ann.id }))
  expect(all).toHaveLength(3)
  // Searches the whole answer as text, so the name of the home would be noticed in whatever field
  // it turned up. The game itself is still listed, only without its venue.
  expect(JSON.stringify([all, await got(getPublicProfile('near_ann'))])).not.toMatch(/Secret|Typed/)
  expect(all.find((item) => item.payload.gameKey === home.id)).not.toHaveProperty('venueId')

  // Friends' games are listed wherever they were played.
  await got(requestFriend('near_ann'))
  as(ann)
  await got(requestFriend('near_bob'))
  as(bob)
  const friends = await got(fetchFeed({ center, radiusKm: 20 }))
  expect(friends).toHaveLength(3)
  // The feed now mixes friends' games from everywhere with those nearby; `wasPlayedNear` picks out
  // the ones inside the radius.
  expect(friends.filter((item) => wasPlayedNear(item, center, 20))).toMatchObject([{ venueName: 'Near' }])
})

test('a lost connection is reported in the app’s own words', async () => {
  const fail = () => Promise.reject(new TypeError('Failed to fetch'))
  // The call rejects instead of returning an error, as a failed `fetch` does.
  session.client = { rpc: fail } as unknown as SupabaseClient
  expect(await problem(joinClub('ABCDEF'))).toBe(
    'Couldn’t reach Quorvel. Check your connection and try again.',
  )
  as({ client: connect(server) })
  expect(await problem(getClubByCode('ABCDEF'))).toBe('No club with that code.')
})

test.each([
  ['column events.private does not exist', null],
  ["Could not find the table 'public.events' in the schema cache", 'Could not find the table'],
])(
  'the error "%s" decides whether events are read again without the private filter',
  async (message, expected) => {
    // Imitates a query that can be chained and awaited at any point. Every step returns the same
    // query, except the filter on `private`, which swaps it for one that answers with the error. A
    // second reading without that filter thus gets the rows.
    const answer = (reply: object): object => {
      const query = Object.assign(Promise.resolve(reply), {
        select: () => query,
        order: () => query,
        limit: () => query,
        eq: (column: string): object => (column === 'private' ? answer({ error: { message } }) : query),
      })
      return query
    }
    const rows = [{ id: 'e', code: 'ABC', starts_on: null }]
    session.client = { from: () => answer({ data: rows }) } as unknown as SupabaseClient
    const { data, error } = await listClubEvents('c')
    // The first message names the missing column, so the events are read again; the null date is
    // then absent from the record. The second concerns the whole table and doesn't mention
    // `private`, so the error is passed on.
    if (expected) expect(error).toMatch(expected)
    else expect(data).toEqual([{ id: 'e', code: 'ABC' }])
  },
)
