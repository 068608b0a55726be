/*
 * Tests a running server from outside, mostly with the client calls that an app would make:
 * accounts, access to rows, compression, live channels, the data folder and sign-in through a
 * provider. One server serves most of the tests, so accounts and rows stay in its database from
 * test to test, and tests keep apart by using their own addresses and list ids. Where a client
 * can't show or set something, they query the database or call fetch. The tests of the data folder
 * and of providers start servers of their own, with other options.
 */
import { mkdtemp, rename, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { startServer } from './server.ts'
import { connect, lastEmailedCode, signUp } from './testing.ts'

type Server = Awaited<ReturnType<typeof startServer>>

/**
 * Fixed times, so that a test decides which of two writes is older, whatever the clock says:
 * time(4) is one minute before time(5).
 */
const time = (minute: number) => new Date(Date.UTC(2026, 0, 1, 10, minute)).toISOString()

const list = (user_id: string, id: string, minute = 0, data: object = { name: id }) => ({
  id,
  user_id,
  data,
  updated_at: time(minute),
  deleted: false,
})

let server: Server
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

describe('accounts', () => {
  test('a new account can sign in only after its code was entered, and an address can sign up only once', async () => {
    const ann = connect(server)
    const account = { email: 'ann@example.com', password: 'first-1' }
    expect((await ann.auth.signUp(account)).data).toMatchObject({
      session: null,
      user: { email: account.email },
    })
    // The password is right here, so only the missing confirmation can be the reason for the
    // refusal.
    expect((await ann.auth.signInWithPassword(account)).error?.code).toBe('email_not_confirmed')
    const token = lastEmailedCode(server, account.email)
    const { data } = await ann.auth.verifyOtp({ email: account.email, token, type: 'signup' })
    // The app needs both times to recognise a new account.
    const times = { email_confirmed_at: expect.any(String), last_sign_in_at: expect.any(String) }
    expect(data.session?.user).toMatchObject(times)
    // A repeated sign-up is recognised by its empty list of identities. The sign-in after it shows
    // that the second password did not replace the first.
    const again = await connect(server).auth.signUp({ ...account, password: 'other-1' })
    expect(again.data.user?.identities).toEqual([])
    const wrong = await connect(server).auth.signInWithPassword({ ...account, password: 'other-1' })
    expect(wrong.error?.code).toBe('invalid_credentials')
  })

  test('a code can be used only once', async () => {
    const client = connect(server)
    const email = 'once@example.com'
    const verify = (token: string) => client.auth.verifyOtp({ email, token, type: 'email' })
    await client.auth.signInWithOtp({ email })
    // A wrong code gets the same error as a used one, and this failed try must not use up the real
    // code, which is entered next.
    expect((await verify('x')).error?.code).toBe('otp_expired')
    expect((await verify(lastEmailedCode(server, email))).error).toBeNull()
    // No new code was requested in between, so this is the one that was just accepted.
    expect((await verify(lastEmailedCode(server, email))).error?.code).toBe('otp_expired')
  })

  test('a phone that missed the answers to a refresh stays signed in; a token from long ago ends its session', async () => {
    const client = connect(server)
    await signUp(server, client, 'missed@example.com')
    const first = (await client.auth.getSession()).data.session!.refresh_token
    // Each call uses a new client, so that nothing but the given token counts. The result is
    // undefined if the server refuses it.
    const refresh = async (refresh_token: string) =>
      (await connect(server).auth.refreshSession({ refresh_token })).data.session?.refresh_token
    // Two answers are thrown away, as if they had never reached the phone. The first token must
    // then work a third time, because none of its successors has been used.
    await refresh(first)
    await refresh(first)
    const second = await refresh(first)
    // Using the second token proves that an answer arrived. From here on the first one counts as
    // old.
    const third = await refresh(second!)
    expect(third).toBeTruthy()
    // Within a minute of the last refresh, an old token is refused, but the session goes on: the request may just have
    // been slow.
    expect(await refresh(first)).toBeUndefined()
    expect(await refresh(third!)).toBeTruthy()
    // There is no condition, so this sets back the sessions of all accounts in the shared
    // database, not just this one.
    await server.db.query(`update auth.sessions set renewed_at = now() - interval '1 hour'`)
    // The same old token that was merely refused above now ends the session. Without that, the
    // third token would still work in the next line, because its successor was never used.
    expect(await refresh(first)).toBeUndefined()
    expect(await refresh(third!)).toBeUndefined()
  })

  test('a phone whose clock is hours ahead keeps using its token', async () => {
    // Only Date is replaced; timers keep running, so requests work as usual.
    vi.useFakeTimers({ toFake: ['Date'] })
    // Registered before anything can fail, so that later tests get the real clock back even if an
    // expectation here throws.
    onTestFinished(() => void vi.useRealTimers())
    const now = Date.now()
    let requests = 0
    // The clock is right while a request is under way and two hours (7,200,000 ms) ahead once the
    // answer is there. So it is the client that sees the wrong time when it judges its token.
    const client = connect(server, async (...request) => {
      requests++
      vi.setSystemTime(now)
      const answer = await fetch(...request)
      vi.setSystemTime(now + 7_200_000)
      return answer
    })
    await signUp(server, client, 'ahead@example.com')
    // Counting starts after the sign-up. If the client took its token for expired, getSession
    // would refresh it and the count would no longer be 0.
    requests = 0
    expect((await client.auth.getSession()).data.session).toBeTruthy()
    expect(requests).toBe(0)
  })

  test('a new password ends the other sessions', async () => {
    const [mine, other] = [connect(server), connect(server)]
    await signUp(server, mine, 'leaked@example.com')
    await other.auth.signInWithPassword({ email: 'leaked@example.com', password: 'secret-1' })
    await mine.auth.updateUser({ password: 'secret-2' })
    expect((await other.auth.refreshSession()).error).not.toBeNull()
    // The session that changed the password goes on, so the user stays signed in on the phone in
    // hand.
    expect((await mine.auth.refreshSession()).error).toBeNull()
  })

  test('a password and a photo key that a stranger chose for an unconfirmed address give no access', async () => {
    const email = 'owner@example.com'
    // The sign-up also stores data with the account, so a value chosen here could wait there for
    // the owner.
    const options = { data: { photo_sync_v1: 'stranger' } }
    await connect(server).auth.signUp({ email, password: 'stranger-1', options })
    const owner = connect(server)
    // The owner proves the address with an emailed code, in the account that the stranger began.
    // This confirmation has to drop both the stored data and the password, which the next checks
    // show one by one.
    await owner.auth.signInWithOtp({ email })
    const { data } = await owner.auth.verifyOtp({
      email,
      token: lastEmailedCode(server, email),
      type: 'email',
    })
    expect(data.user?.user_metadata).toEqual({})
    const stranger = await connect(server).auth.signInWithPassword({ email, password: 'stranger-1' })
    expect(stranger.error?.code).toBe('invalid_credentials')
  })

  test('deleting an account also deletes its rows, and nobody can sign in to it any more', async () => {
    const client = connect(server)
    const id = await signUp(server, client, 'gone@example.com')
    await client.from('rosters').upsert(list(id, 'gone-list'))
    expect((await client.functions.invoke('delete-account', { method: 'POST' })).data).toEqual({})
    // Asked of the database itself, because a client sees only the rows it may read, and a row
    // left behind could stay hidden from it.
    expect((await server.db.query('select from public.rosters where user_id = $1', [id])).rows).toEqual([])
    const back = await client.auth.signInWithPassword({ email: 'gone@example.com', password: 'secret-1' })
    expect(back.error?.code).toBe('invalid_credentials')
    // This refusal arrives as an error field inside data. With a failing status the client would
    // leave data null, and this line would throw.
    const nobody = await connect(server).functions.invoke('delete-account', { method: 'POST' })
    expect(nobody.data.error).toBeTruthy()
  })
})

describe('rows', () => {
  test('every table refuses other users and signed-out callers', async () => {
    // Looks for ordinary tables in the public schema without row level security, so a table added
    // later without it fails here although the loop below doesn't know it.
    const { rows } = await server.db.query<{ name: string }>(
      `select relname as name from pg_class
      where relnamespace = 'public'::regnamespace and relkind = 'r' and not relrowsecurity`,
    )
    expect(rows).toEqual([])

    const [ann, bob, nobody] = [connect(server), connect(server), connect(server)]
    const me = await signUp(server, ann, 'rows-a@example.com')
    await signUp(server, bob, 'rows-b@example.com')
    const share = { roster_id: 'mine', user_id: me, name: 'n', faction_id: 'f', edition: '11e', units: 1 }
    // The order matters: a share is accepted only for an existing list, so the row in rosters has
    // to be written before the one in roster_shares.
    const mine: Record<string, Record<string, unknown>> = {
      rosters: list(me, 'mine'),
      roster_shares: { ...share, points: 5, code: 'QVR1', list_updated_at: time(0) },
      user_prefs: { user_id: me, key: 'k', value: 'v', updated_at: time(0) },
    }
    for (const [table, row] of Object.entries(mine)) {
      expect((await ann.from(table).upsert(row)).error, table).toBeNull()
      for (const other of [bob, nobody]) {
        const read = await other.from(table).select()
        // Signed-out callers get an error: an empty answer would look like an account without data.
        expect(read.error?.code ?? read.data, table).toEqual(other === nobody ? '42501' : [])
        expect((await other.from(table).upsert(row)).error?.code, table).toBe('42501')
        // The first column is filled in each of these rows, so the filter matches whatever the
        // caller can reach. The result isn't checked here: that Ann still finds her row after the
        // loop shows that nothing was deleted.
        await other.from(table).delete().not(Object.keys(row)[0]!, 'is', null)
      }
      expect((await ann.from(table).select()).data, table).toHaveLength(1)
    }
  })

  test('of the procedures that run with the schema’s rights, signed-out callers can run only those meant for everybody', async () => {
    // Functions marked prosecdef run with their owner's rights, so the right to execute them
    // decides who gets in. PostgreSQL gives that right to everybody for a new function unless it
    // is revoked, so a forgotten one turns up in this list. Trigger functions are left out, as
    // they can't be called directly.
    const { rows } = await server.db.query<{ proname: string }>(
      `select proname from pg_proc where pronamespace = 'public'::regnamespace and prosecdef
      and prorettype <> 'trigger'::regtype and has_function_privilege('anon', oid, 'execute') order by proname`,
    )
    // The query sorts by name, so a function that is meant for everybody has to be added at its
    // alphabetical place.
    expect(rows.map(({ proname }) => proname)).toEqual([
      'account_exists',
      'browse_battles',
      'browse_battles_summary',
      'community_feed',
      'community_game',
      'community_game_record',
      'create_list_link',
      'event_code_deleted',
      'event_page',
      'game_claims_of',
      'list_link',
      'nearby',
      'post_game_claim',
      'public_profile',
      'report_name',
      'shared_collection',
      'submit_game_stats',
      'telemetry_event',
      'telemetry_ping',
      'tourney_list',
      'tourney_list_raw',
    ])
  })

  test('everybody can read the app’s settings, and no client can write them', async () => {
    const nobody = connect(server)
    await server.db.query(`insert into public.app_config values ('rules_reference', '{"pdfUrl":""}')`)
    // The value differs from the stored one, so reading the row afterwards also shows that the
    // refused write changed nothing.
    const row = { key: 'rules_reference', value: { pdfUrl: 'x' } }
    const member = connect(server)
    await signUp(server, member, 'settings@example.com')
    for (const client of [nobody, member]) {
      expect((await client.from('app_config').upsert(row)).error?.code).toBe('42501')
      const { data } = await client.from('app_config').select('value').eq('key', row.key).maybeSingle()
      expect(data).toEqual({ value: { pdfUrl: '' } })
    }
  })

  test('2,500 lists can be read completely, page by page', async () => {
    const client = connect(server)
    const me = await signUp(server, client, 'pages@example.com')
    // Padding with zeros makes the order of the texts the order of the numbers: page-0999 comes
    // before page-1000. The ids read back can therefore be compared with this array as it stands.
    const ids = Array.from({ length: 2500 }, (_, n) => `page-${String(n).padStart(4, '0')}`)
    expect((await client.from('rosters').upsert(ids.map((id) => list(me, id)))).error).toBeNull()
    const seen: string[] = []
    // A range includes both its ends, so the pages are 0 to 999, 1000 to 1999 and 2000 to 2999,
    // and the last one brings 500 rows.
    for (const from of [0, 1000, 2000]) {
      // The total is requested with the first page only. The fixed order by id is what keeps rows
      // from being repeated or skipped between the separate requests.
      const query = client.from('rosters').select('id', from ? {} : { count: 'exact' })
      const page = await query
        .eq('user_id', me)
        .order('id')
        .range(from, from + 999)
      if (!from) expect(page.count).toBe(2500)
      seen.push(...page.data!.map((row) => row.id))
    }
    expect(seen).toEqual(ids)
  })

  test('a write with an older time leaves the row as it is and returns no id', async () => {
    const client = connect(server)
    const me = await signUp(server, client, 'older@example.com')
    // Asking for the id tells the client whether its write counted: one row if it did, an empty
    // list if a newer row was already there.
    const write = (minute: number, name: string) =>
      client
        .from('rosters')
        .upsert(list(me, 'raced', minute, { name }))
        .select('id')
    expect((await write(5, 'new')).data).toHaveLength(1)
    expect(await write(4, 'old')).toMatchObject({ data: [], error: null })
    // Equal times count as new enough, so the later of two writes in the same minute replaces the
    // earlier.
    expect((await write(5, 'same time')).data).toHaveLength(1)
    const { data } = await client.from('rosters').select('data').eq('id', 'raced').single()
    expect(data).toEqual({ data: { name: 'same time' } })
  })

  test('a list comes back with its fields in the same order', async () => {
    const client = connect(server)
    const me = await signUp(server, client, 'order@example.com')
    // The keys are out of alphabetical order on purpose. PostgreSQL's jsonb type would put a
    // before zeta, so a list stored that way would come back changed. The text also has quotes, a
    // backslash and letters beyond ASCII.
    const data = { zeta: 1, a: { bb: 'Größe “✓”, \\ "q"', b: null }, units: [] }
    await client.from('rosters').upsert(list(me, 'ordered', 0, data))
    const back = await client.from('rosters').select('data').eq('id', 'ordered').single()
    // Compared as text, because toEqual ignores the order of keys.
    expect(JSON.stringify(back.data!.data)).toBe(JSON.stringify(data))
  })

  test('the record of a shared list contains the digest of its code, and is deleted with the list', async () => {
    const client = connect(server)
    const me = await signUp(server, client, 'share@example.com')
    const row = { roster_id: 'shared', user_id: me, name: 'n', faction_id: 'f', edition: '11e', units: 1 }
    const share = () =>
      client.from('roster_shares').upsert({ ...row, points: 5, code: 'abc', list_updated_at: time(0) })
    await client.from('rosters').upsert(list(me, 'shared'))
    expect((await share()).error).toBeNull()
    // The client sent only the code, so the digest read here was added on the server's side.
    const shares = await client.from('roster_shares').select('code_sha')
    const sha = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'
    expect(shares.data).toEqual([{ code_sha: sha }])
    // Deleting a list means marking its row and emptying its data. The time is a minute after that
    // of the first write, since an older one would leave the row as it is.
    const tombstone = { deleted: true, data: {}, updated_at: time(1) }
    await client.from('rosters').update(tombstone).eq('id', 'shared')
    expect((await client.from('roster_shares').select()).data).toEqual([])
    // The row of the list still exists, but as it is marked deleted, it can't be shared again.
    expect((await share()).error?.code).toBe('42501')
  })

  test('a share code always gets the same id, which anybody can open, but nobody can list the ids', async () => {
    const [ann, nobody] = [connect(server), connect(server)]
    await signUp(server, ann, 'links@example.com')
    const park = (client: typeof ann, p_share: string) => client.rpc('create_list_link', { p_share })
    const { data: id } = await park(ann, 'QVR1abc')
    // Ten characters without I, O, 0 and 1, which are easily confused when someone reads or types
    // an id.
    expect(id).toMatch(/^[A-HJ-NP-Z2-9]{10}$/)
    expect((await park(nobody, 'QVR1abc')).data).toBe(id)
    expect((await park(nobody, 'QVR1abd')).data).not.toBe(id)
    expect((await nobody.rpc('list_link', { p_code: id })).data).toBe('QVR1abc')
    expect((await nobody.rpc('list_link', { p_code: 'AAAAAAAAAA' })).data).toBeNull()
    // The second text begins like an accepted code, so it is refused for its length: 4 + 65,533 =
    // 65,537 characters.
    for (const refused of ['<script>', `QVR1${'x'.repeat(65533)}`])
      expect((await park(ann, refused)).error?.code).toBe('22023')
    // Ann can't read the table either, although she made a link: list_link, which needs the exact
    // id, is the way in.
    for (const client of [ann, nobody])
      expect((await client.from('list_links').select()).error?.code).toBe('42501')
  })

  test('friends can read the lists that are shared with them, and nobody else can', async () => {
    const [ann, bob] = [connect(server), connect(server)]
    const me = await signUp(server, ann, 'friend-ann@example.com')
    const friend = await signUp(server, bob, 'friend-bob@example.com')
    const share = { user_id: me, name: 'n', faction_id: 'f', edition: '11e', units: 1, points: 5 }
    // Each list has its own fate below: the first stays shared, the second is deleted and the
    // third only loses its share.
    for (const id of ['for-friends', 'deleted-later', 'kept-back']) {
      await ann.from('rosters').upsert(list(me, id))
      await ann
        .from('roster_shares')
        .upsert({ ...share, roster_id: id, code: `QVR1${id}`, list_updated_at: time(0) })
    }
    const shown = async () =>
      (await bob.rpc('friend_shared_lists', { p_friend: me })).data.map(
        (row: { roster_id: string }) => row.roster_id,
      )
    // No row means no access, and then the code is undefined. The call fails no differently for a
    // list that doesn't exist.
    const codeOf = async (p_roster: string) =>
      (await bob.rpc('friend_shared_list', { p_roster })).data[0]?.code
    expect(await shown()).toEqual([])
    expect(await codeOf('for-friends')).toBeUndefined()

    // Requests are addressed by username, so Bob needs a profile before Ann can ask him.
    await bob.from('profiles').upsert({ id: friend, username: 'friend_bob' })
    const { data: asked } = await ann.rpc('request_friend', { p_handle: 'friend_bob' })
    // A request alone opens nothing; Bob has to accept it first.
    expect(await shown()).toEqual([])
    await bob.rpc('answer_friend', { p_id: asked.id, p_accept: true })
    expect((await shown()).sort()).toEqual(['deleted-later', 'for-friends', 'kept-back'])
    await ann
      .from('rosters')
      .update({ deleted: true, updated_at: time(1) })
      .eq('id', 'deleted-later')
    await ann.from('roster_shares').delete().eq('roster_id', 'kept-back')
    expect(await shown()).toEqual(['for-friends'])
    expect(await codeOf('for-friends')).toBe('QVR1for-friends')
    expect(await codeOf('kept-back')).toBeUndefined()
    expect((await connect(server).rpc('friend_shared_lists')).error?.code).toBe('42501')
    // The share of the first list is still in place, so it is the end of the friendship alone that
    // hides it.
    await ann.from('friendships').delete().eq('id', asked.id)
    expect(await shown()).toEqual([])
  })

  // The cases depend on their order: the second name is taken only because the first case stored
  // it, with other capitals. Run alone, the second would get no error.
  test.each([
    ['Iron_Marshal', null],
    ['iron_marshal', 'This username is taken.'],
    ['no', 'A username has 3 to 24 letters, digits or underscores.'],
    ['no-dash', 'A username has 3 to 24 letters, digits or underscores.'],
  ])('the error for choosing the username %s is: %s', async (username, message) => {
    const client = connect(server)
    const id = await signUp(server, client, `${crypto.randomUUID()}@example.com`)
    const { error } = await client.from('profiles').upsert({ id, username })
    expect(error?.message ?? null).toBe(message)
  })

  // A star stands for any text, and quotes inside a quoted value are escaped with a backslash. The
  // third case finds nothing because the profile has a display name. In the last one the quote has
  // to stay part of the value: if it ended the text in the query, "or true" would find the
  // profile.
  test.each([
    ['username.ilike."fil*",display_name.eq."x"', 1],
    ['display_name.ilike."*\\"the\\" (first)*"', 1],
    ['and(username.eq.filter_ann,display_name.is.null)', 0],
    ['username.in.(other,"filter_ann")', 1],
    ['username.eq."x\') or true --"', 0],
  ])('number of profiles that the filter %s finds: %i', async (filter, count) => {
    const client = connect(server)
    const email = 'filter@example.com'
    // An emailed code creates the account in the first case and signs in to the same one in the
    // later cases, which a second sign-up with a password could not do.
    await client.auth.signInWithOtp({ email })
    const { data } = await client.auth.verifyOtp({
      email,
      token: lastEmailedCode(server, email),
      type: 'email',
    })
    await client
      .from('profiles')
      .upsert({ id: data.user!.id, username: 'filter_ann', display_name: 'Ann, "the" (first) 100%' })
    expect((await client.from('profiles').select('username').or(filter)).data).toHaveLength(count)
  })

  // The column name contains a quote and a second statement. It has to be refused as a name and
  // never become part of the query.
  test.each([
    ['a table', 'nope', 'id', /Could not find the table/],
    ['a column', 'rosters', 'id"; drop table rosters --', /cannot read|'.*' column/i],
  ])('a request is refused if it contains an unknown name of %s', async (_, table, column, message) => {
    expect((await connect(server).from(table).select(column)).error?.message).toMatch(message)
  })
})

test('a long answer is compressed for clients that accept that, a short one never', async () => {
  const client = connect(server)
  const user = await signUp(server, client, 'packed@example.com')
  await client.from('rosters').insert(list(user, 'long', 0, { text: 'Größe '.repeat(1000) }))
  const { access_token } = (await client.auth.getSession()).data.session!
  // Calls fetch directly to choose the accepted encodings. fetch unpacks the answer itself, so the
  // length is that of the original text and must be equal with and without compression.
  const read = async (columns: string, accepted: string) => {
    const headers = { authorization: `Bearer ${access_token}`, 'accept-encoding': accepted }
    const answer = await fetch(`${server.url}/rest/v1/rosters?select=${columns}`, { headers })
    return [answer.headers.get('content-encoding'), (await answer.text()).length]
  }
  const [, whole] = await read('data', 'identity')
  // The text has six characters, repeated 1,000 times, and the JSON around it adds a few more.
  expect(whole).toBeGreaterThan(6000)
  expect(await read('data', 'gzip, deflate')).toEqual(['gzip', whole])
  // With q=0 a client rules gzip out, so the answer must stay unpacked although the word gzip
  // occurs in the header.
  expect(await read('data', 'br, gzip;q=0')).toEqual([null, whole])
  expect((await read('id', 'gzip'))[0]).toBeNull()
})

test('two phones on one channel receive each other’s messages and see each other’s presence', async () => {
  const [one, two] = [connect(server), connect(server)]
  const heard: unknown[] = []
  // Each message is noted with the key of the phone that received it, so heard shows who got what.
  // With ack, send waits for the server's answer and can return ok.
  const join = (client: typeof one, key: string) => {
    const channel = client.channel('game', { config: { broadcast: { ack: true }, presence: { key } } })
    channel.on('broadcast', { event: 'state' }, ({ payload }) => heard.push([key, payload.text]))
    channel.on('presence', { event: 'sync' }, () => {})
    // Resolves once the channel is joined, so nothing is sent too early. Leaving the channel later
    // may report another status here, but a settled promise ignores it.
    return new Promise<typeof channel>((resolve, reject) => {
      channel.subscribe((status, error) =>
        status === 'SUBSCRIBED' ? resolve(channel) : reject(error ?? status),
      )
    })
  }
  const [a, b] = [await join(one, 'a'), await join(two, 'b')]
  await a.track({ at: 1 })
  await b.track({ at: 2 })
  await expect.poll(() => Object.keys(a.presenceState()).sort()).toEqual(['a', 'b'])
  expect(await a.send({ type: 'broadcast', event: 'state', payload: { text: 'Größe ✓' } })).toBe('ok')
  // The only entry is that of b: the sender doesn't hear its own message.
  await expect.poll(() => heard).toEqual([['b', 'Größe ✓']])
  await two.removeChannel(b)
  await expect.poll(() => Object.keys(a.presenceState())).toEqual(['a'])

  // Leaving the old channel a second time doesn't close the one opened since.
  const again = await join(two, 'again')
  await two.removeChannel(b)
  expect(await again.send({ type: 'broadcast', event: 'state', payload: { text: 'still here' } })).toBe('ok')
  await expect.poll(() => heard.at(-1)).toEqual(['a', 'still here'])
  for (const client of [one, two]) await client.removeAllChannels()
})

test('a data folder keeps its rows, sessions and signing secret when it is moved to a very long path, and only one server can use it', async () => {
  const parent = await mkdtemp(join(tmpdir(), 'quorvel-'))
  const [near, far] = [join(parent, 'data'), join(parent, 'x'.repeat(100))]
  let own = await startServer({ dataDir: near })
  const client = connect(own)
  const id = await signUp(own, client, 'stay@example.com')
  await client.from('rosters').upsert(list(id, 'stays'))
  await expect(startServer({ dataDir: near })).rejects.toThrow('in use')
  // The client keeps using the address it was made with, so the moved server has to listen on the
  // same port.
  const port = Number(new URL(own.url).port)
  await own.close()
  // The folder may be moved only after close, while no server has it open.
  await rename(near, far)
  own = await startServer({ dataDir: far, port })
  await expect(startServer({ dataDir: far })).rejects.toThrow('in use')
  // The client still sends the access token from before the move, which is accepted only if the
  // signing secret moved along. The refresh after it needs the stored session too.
  expect((await client.from('rosters').select('id')).data).toEqual([{ id: 'stays' }])
  expect((await client.auth.refreshSession()).error).toBeNull()
  await own.close()
  await rm(parent, { recursive: true })
})

describe('sign-in through a provider', () => {
  // The provider answers with this object as it is at that moment, so a test can change what is
  // confirmed.
  const user = { email: 'carl@example.com', verified: true }
  // Plays the provider: it hands out a token for any code, and answers other paths with the user.
  const provider = createServer((request, response) => {
    response.end(JSON.stringify(request.url === '/token' ? { access_token: 't' } : user))
  })
  let own: Server
  beforeAll(async () => {
    await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve))
    const at = `http://127.0.0.1:${(provider.address() as AddressInfo).port}`
    // confirmed names the field of the user's answer that tells whether the address is confirmed,
    // here the one called verified above.
    const discord = {
      authorize: `${at}/ask`,
      token: `${at}/token`,
      user: `${at}/me`,
      scope: 's',
      confirmed: 'verified',
    }
    // Google gets no keys, which the last test relies on.
    const providerKeys = { discord: { id: 'i', secret: 's' } }
    own = await startServer({ providers: { discord }, providerKeys, hostNames: ['attic.local'] })
  })
  afterAll(async () => {
    provider.close()
    await own.close()
  })

  // Begins a sign-in as an app would, but stops at the first answer to look at its status and
  // target. The client is returned because it holds the verifier that the code will need. An
  // answer without a target gives the address none:, since new URL would throw on an empty text.
  async function visit(redirectTo = 'quorvel://auth-callback', name: 'discord' | 'google' = 'discord') {
    const client = connect(own)
    const options = { redirectTo, skipBrowserRedirect: true }
    const { data } = await client.auth.signInWithOAuth({ provider: name, options })
    const answer = await fetch(data.url!, { redirect: 'manual' })
    return { client, status: answer.status, location: new URL(answer.headers.get('location') ?? 'none:') }
  }

  // Takes the browser's way back from the provider: it calls the server's own redirect_uri with
  // the state it handed out and a code, and returns the parameters that the server then passes to
  // the app.
  async function comeBack(location: URL) {
    const back = new URL(location.searchParams.get('redirect_uri')!)
    back.search = new URLSearchParams({ state: location.searchParams.get('state')!, code: 'c' }).toString()
    const answer = await fetch(back, { redirect: 'manual' })
    return new URL(answer.headers.get('location') ?? 'none:').searchParams
  }

  test('the code opens a session only with the verifier of the app that began the sign-in', async () => {
    const { client, location } = await visit()
    const code = (await comeBack(location)).get('code')!
    // This client has begun a sign-in too, so it has a verifier, just not the matching one.
    const thief = (await visit()).client
    expect((await thief.auth.exchangeCodeForSession(code)).error).not.toBeNull()
    // The code must not pass for an emailed one either. The cast is needed because the client's
    // types don't allow this kind here.
    const asMailed = { email: 'carl@example.com', token: code, type: 'pkce' as 'email' }
    expect((await thief.auth.verifyOtp(asMailed)).error).not.toBeNull()
    // The refused tries before this have not used up the code.
    expect((await client.auth.exchangeCodeForSession(code)).data.user?.email).toBe('carl@example.com')
  })

  test('an address that the provider has not confirmed signs nobody in', async () => {
    // The change stays for the tests after this one, so a test that completes a sign-in has to
    // come before it.
    user.verified = false
    const { location } = await visit()
    const back = await comeBack(location)
    expect([back.get('code'), back.get('error_description')]).toEqual([
      null,
      expect.stringContaining('confirmed'),
    ])
  })

  test('behind a proxy with https, the provider sends the browser back to an https address', async () => {
    const address = `${own.url}/auth/v1/authorize?provider=discord&redirect_to=quorvel://auth-callback`
    const answer = await fetch(address, { headers: { 'x-forwarded-proto': 'https' }, redirect: 'manual' })
    const { searchParams } = new URL(answer.headers.get('location')!)
    expect(searchParams.get('redirect_uri')).toMatch(/^https:.*callback$/)
  })

  test('only 300 unfinished sign-ins are kept for each network address', async () => {
    const address = `${own.url}/auth/v1/authorize?provider=discord&redirect_to=quorvel://auth-callback`
    // The header stands for the caller's address, so the sign-ins that earlier tests left
    // unfinished don't count towards this one.
    const ask = async (caller: string) =>
      (await fetch(address, { headers: { 'x-forwarded-for': caller }, redirect: 'manual' })).status
    // All 302 requests run at once, so the limit has to hold for simultaneous ones too: 300 are
    // kept and 2 get status 429.
    const answers = await Promise.all(Array.from({ length: 302 }, () => ask('203.0.113.9')))
    expect(answers.filter((status) => status === 429)).toHaveLength(2)
    // Another address has its own count. The 302 here is the status of a redirect, not the number
    // of requests.
    expect(await ask('203.0.113.10')).toBe(302)
  })

  test('codes go only to the app, and a provider without keys is reported as not set up', async () => {
    const statusFor = async (address: string) => (await visit(address)).status
    // Inside this test the name own means these addresses; visit still uses the server of that
    // name.
    const own = ['https://attic.local/auth-callback', 'http://attic.local/auth-callback']
    expect(await Promise.all(own.map(statusFor))).toEqual([302, 302])
    // A foreign host, a host that merely begins with the right name, and the right name with
    // another port: the whole host has to match.
    const foreign = ['https://elsewhere.example/', 'https://attic.local.example/', 'http://attic.local:81/']
    expect(await Promise.all(foreign.map(statusFor))).toEqual([400, 400, 400])
    // Unlike a foreign address, missing keys still lead back to the app, which can then show the
    // reason.
    const { location } = await visit(undefined, 'google')
    expect(location.searchParams.get('error_description')).toContain('not set up')
  })
})
