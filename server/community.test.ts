import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServer } from './server.ts'
import { befriend, connect, signUp } from './testing.ts'

// What somebody with a self-made client can read and change.

let server: Awaited<ReturnType<typeof startServer>>
let owner: SupabaseClient
let member: SupabaseClient
let stranger: SupabaseClient
const nobody = () => connect(server)
const ids: Record<'owner' | 'member' | 'stranger' | 'club' | 'venue' | 'home' | 'game', string> = {
  owner: '',
  member: '',
  stranger: '',
  club: '',
  venue: '',
  home: '',
  game: '',
}

const newClub = (handle: string, code: string) => ({
  handle,
  name: 'Dojo',
  kind: 'club',
  join_policy: 'open',
  join_code: code,
  created_by: ids.owner,
})

const newVenue = (name: string, visibility: string) => ({
  name,
  kind: 'store',
  visibility,
  created_by: ids.owner,
})

beforeAll(async () => {
  server = await startServer()
  ;[owner, member, stranger] = [connect(server), connect(server), connect(server)]
  const players = { owner, member, stranger }
  for (const name of ['owner', 'member', 'stranger'] as const) {
    ids[name] = await signUp(server, players[name], `${name}@example.com`)
    const row = { id: ids[name], username: name, bio: `secret of ${name}` }
    const { error } = await players[name].from('my_profile').upsert(row, { onConflict: 'id' })
    expect(error).toBeNull()
  }
  const idOf = async (request: PromiseLike<{ data: { id: string } | null; error: unknown }>) => {
    const { data, error } = await request
    expect(error).toBeNull()
    return data!.id
  }
  ids.club = await idOf(owner.from('clubs').insert(newClub('dojo', 'AAAAAA')).select('id').single())
  ids.venue = await idOf(owner.from('venues').insert(newVenue('Hall', 'public')).select('id').single())
  ids.home = await idOf(owner.from('venues').insert(newVenue('Home', 'private')).select('id').single())
  await member.rpc('join_club', { p_code: 'AAAAAA' })
  const battle = {
    id: 'b1',
    user_id: ids.owner,
    updated_at: new Date(),
    data: { myName: 'Ann', twist: 'Night', notes: 'mine', roomCode: 'R', myList: {}, clock: {}, title: 't' },
  }
  await owner.from('battles').insert(battle)
  const card = { p_game_key: 'b1', p_visibility: 'club', p_club: ids.club, p_payload: { gameKey: 'b1' } }
  ids.game = await idOf(owner.rpc('share_game', card).single<{ id: string }>())
})
afterAll(() => server.close())

test.each<[string, () => PromiseLike<{ error: { code: string } | null }>]>([
  [
    'a member’s own role',
    () => member.from('club_members').update({ role: 'owner' }).eq('club_id', ids.club),
  ],
  ['a membership', () => stranger.from('club_members').insert({ club_id: ids.club, user_id: ids.stranger })],
  ['a club in another’s name', () => stranger.from('clubs').insert(newClub('fake', 'BBBBBB'))],
  [
    'a club’s handle directly, without the wait between changes',
    () => owner.from('clubs').update({ handle: 'dojo2' }).eq('id', ids.club),
  ],
  [
    'the club that runs a venue',
    () => owner.from('venues').update({ claimed_by_club: ids.club }).eq('id', ids.venue),
  ],
  [
    'a private venue made public',
    () => owner.from('venues').update({ visibility: 'public' }).eq('id', ids.home),
  ],
  [
    'a private venue on a club’s list',
    () => owner.from('club_venues').insert({ club_id: ids.club, venue_id: ids.home }),
  ],
  [
    'a venue on the list of a club that the player doesn’t run',
    () => member.from('club_venues').insert({ club_id: ids.club, venue_id: ids.venue }),
  ],
  ['an invitation', () => owner.from('club_invites').insert({ club_id: ids.club, user_id: ids.stranger })],
  [
    'a friendship',
    () => stranger.from('friendships').insert({ requester: ids.stranger, addressee: ids.owner }),
  ],
  [
    'a feed card in another’s name',
    () => stranger.from('feed_items').insert({ author_id: ids.owner, visibility: 'public', payload: {} }),
  ],
  [
    'another player’s private venue as a home base',
    () => stranger.from('profile_homes').insert({ user_id: ids.stranger, venue_id: ids.home }),
  ],
  ['another player’s settings', () => stranger.from('community_settings').insert({ user_id: ids.owner })],
  [
    'another player’s profile',
    () => stranger.from('my_profile').upsert({ id: ids.owner, bio: 'x' }, { onConflict: 'id' }),
  ],
  [
    'another player’s display name',
    () => stranger.from('profiles').upsert({ id: ids.owner, display_name: 'x' }),
  ],
  [
    'another player’s profile by claiming the username',
    () =>
      stranger.from('my_profile').upsert({ id: ids.stranger, username: 'owner' }, { onConflict: 'username' }),
  ],
])('no client can write %s', async (_, write) => {
  const { error } = await write()
  expect(error?.code).toMatch(/^(42501|44000|55000|23505)$/)
})

test('changes to what belongs to others have no effect', async () => {
  const touched = [
    stranger.from('clubs').update({ name: 'Mine' }).eq('id', ids.club).select(),
    member.from('clubs').update({ name: 'Mine' }).eq('id', ids.club).select(),
    stranger.from('venues').update({ name: 'Mine' }).eq('id', ids.venue).select(),
    stranger.from('venues').delete().eq('id', ids.venue).select(),
    member.from('club_members').delete().eq('user_id', ids.owner).select(),
    owner.from('club_members').delete().eq('user_id', ids.owner).select(),
    stranger.from('feed_items').delete().eq('id', ids.game).select(),
  ]
  for (const { data, error } of await Promise.all(touched))
    expect({ data, error }).toEqual({ data: [], error: null })
})

test('everybody can read a player’s names, but only the player can read the rest of the profile', async () => {
  for (const reader of [nobody(), stranger]) {
    const { data } = await reader.from('profiles').select('username').eq('id', ids.owner)
    expect(data).toEqual([{ username: 'owner' }])
    expect((await reader.from('profiles').select('bio')).error?.code).toBe('42501')
  }
  expect((await stranger.from('my_profile').select('bio')).data).toEqual([{ bio: 'secret of stranger' }])
  // An empty answer would look like an account without a profile.
  expect((await nobody().from('my_profile').select()).error?.code).toBe('42501')
})

test('a name that is hidden from strangers is still shown to friends and members of the same club', async () => {
  await owner.from('my_profile').update({ discoverable: false }).eq('id', ids.owner)
  const reads = (reader: SupabaseClient) =>
    reader
      .from('profiles')
      .select('username')
      .eq('id', ids.owner)
      .then(({ data }) => data?.length)
  expect([await reads(nobody()), await reads(stranger), await reads(member), await reads(owner)]).toEqual([
    0, 0, 1, 1,
  ])
  const data = { myName: 'Owner & Member', cpLog: [{ reason: 'Grenade', by: 'Member' }] }
  await owner.from('battles').insert({ id: 'open', user_id: ids.owner, updated_at: new Date(), data })
  const card = { p_game_key: 'open', p_visibility: 'public', p_payload: data }
  await owner.rpc('share_game', card)
  const author = async () => {
    const { id, author_handle, payload } = (await stranger.rpc('community_feed')).data[0]
    const { data: game } = await stranger.rpc('community_game_record', { p_id: id })
    return [author_handle, payload.myName, game?.myName, game?.cpLog[0].by]
  }
  expect(await author()).toEqual([null, undefined, undefined, undefined])
  await befriend(server, ids.owner, ids.stranger)
  expect([await reads(stranger), await author()]).toEqual([1, ['owner', data.myName, data.myName, 'Member']])
  await server.db.exec('delete from public.friendships')
  await owner.from('my_profile').update({ discoverable: true }).eq('id', ids.owner)
})

test('only players who can see a shared game can read how it went, and its notes stay private', async () => {
  const record = async (reader: SupabaseClient) =>
    (await reader.rpc('community_game_record', { p_id: ids.game })).data
  expect(await record(member)).toEqual({ myName: 'Ann', twist: 'Night' })
  expect([await record(stranger), await record(nobody())]).toEqual([null, null])
})

test('strangers’ games do not push those of friends and clubs out of the feed', async () => {
  await befriend(server, ids.member, ids.stranger)
  await stranger.rpc('share_game', { p_game_key: 'old', p_visibility: 'friends', p_payload: {} })
  await server.db.query(
    `insert into public.feed_items (author_id, game_key, visibility, venue_id, payload, created_at)
    select $1, 'flood' || n, 'public', $2, '{}', now() + interval '1 hour' from generate_series(1, 60) n`,
    [ids.owner, ids.venue],
  )
  await server.db.query('update public.venues set lat = 48, lng = 11 where id = $1', [ids.venue])
  for (const place of [{}, { p_lat: 48, p_lng: 11, p_radius_km: 20 }]) {
    const { data } = await member.rpc('community_feed', place)
    expect(data).toHaveLength(60)
    const last = data.slice(-2).map((card: { author_id: string }) => card.author_id)
    expect(last).toEqual([ids.stranger, ids.owner])
  }
  await server.db.exec(`delete from public.friendships; delete from public.feed_items where game_key <> 'b1'`)
})

test('friends’ games elsewhere do not push nearby games out of the feed', async () => {
  await befriend(server, ids.member, ids.stranger)
  await server.db.query('update public.venues set lat = 48, lng = 11 where id = $1', [ids.venue])
  await server.db.query(
    `insert into public.feed_items (author_id, game_key, visibility, venue_id, payload, created_at)
    select $1::uuid, 'near' || n, 'public', $2::uuid, '{}'::jsonb, now() - interval '1 day' from generate_series(1, 60) n
    union all select $3, 'far' || n, 'friends', null, '{}', now() from generate_series(1, 60) n
    union all select $4, 'own', 'friends', null, '{}', now() + interval '1 minute'`,
    [ids.owner, ids.venue, ids.stranger, ids.member],
  )
  const { data } = await member.rpc('community_feed', { p_lat: 48, p_lng: 11, p_radius_km: 20 })
  expect(data).toHaveLength(60)
  expect(data.at(-1)).toMatchObject({ author_id: ids.owner, venue_id: ids.venue })
  // The feed has the reader's own game, although there are enough games nearby and by friends to fill it.
  expect(data[0]).toMatchObject({ author_id: ids.member })
  await server.db.exec(`delete from public.friendships; delete from public.feed_items where game_key <> 'b1'`)
})

test('signed-out callers can read clubs and public venues, but no private venues', async () => {
  const guest = nobody()
  const count = async (table: string) => (await guest.from(table).select()).data?.length
  expect([await count('clubs'), await count('club_members'), await count('venues')]).toEqual([1, 2, 1])
  expect((await guest.rpc('join_club', { p_code: 'AAAAAA' })).error?.code).toBe('42501')
})

test('a player who leaves a club loses it as a home base', async () => {
  await stranger.rpc('join_club', { p_code: 'AAAAAA' })
  const homes = [{ club_id: ids.club }, { venue_id: ids.venue }]
  for (const home of homes) await stranger.from('profile_homes').insert({ user_id: ids.stranger, ...home })
  await stranger.from('club_members').delete().eq('user_id', ids.stranger)
  expect((await stranger.from('profile_homes').select('club_id')).data).toEqual([{ club_id: null }])
})

test('deleting an account also deletes its private venues, and its club if nobody else is in it', async () => {
  const club = async () => {
    const rows = await server.db.query<{ user_id: string; role: string }>(
      `select user_id, role from public.club_members where club_id = $1 order by role desc`,
      [ids.club],
    )
    return rows.rows.map(({ user_id, role }) => [user_id, role])
  }
  await stranger.rpc('join_club', { p_code: 'AAAAAA' })
  await owner.rpc('set_club_role', { p_club: ids.club, p_user: ids.stranger, p_role: 'admin' })
  await owner.functions.invoke('delete-account', { method: 'POST' })
  const { rows } = await server.db.query('select id, created_by from public.venues')
  expect(rows).toEqual([{ id: ids.venue, created_by: null }])
  // The admin takes over the club, not somebody who has been a member for longer.
  expect(await club()).toEqual([
    [ids.stranger, 'owner'],
    [ids.member, 'member'],
  ])
  await stranger.functions.invoke('delete-account', { method: 'POST' })
  expect(await club()).toEqual([[ids.member, 'owner']])
  await member.functions.invoke('delete-account', { method: 'POST' })
  expect((await server.db.query('select from public.clubs')).rows).toEqual([])
})
