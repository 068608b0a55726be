/*
 * Creates accounts for the tests and acts for them, either through a database client or through a
 * browser device. `player` comes first, as the other helpers need the client, id or address that
 * it returns. The database calls use `throwOnError` because the client otherwise reports a failure
 * in its result, and a test would go on without its data.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import type { Page } from 'playwright-core'
import { connect } from '../server/testing'
import type { SharedGamePayload } from '../src/community/sharedGames'
import type { BattleRecord } from '../src/w40k/battle/records'
import { signIn } from './accounts'
import { type Device, FIRST_START_DONE, type ServerAndBrowser } from './harness'

// Players with accounts. Each has a client that sends what the player's other phones would send.

export interface Player {
  /**
   * The id of the account, which is also the key of its profile and the owner of its battles.
   */
  id: string
  email: string
  handle: string
  client: SupabaseClient
}

export async function player(product: ServerAndBrowser, name: string): Promise<Player> {
  // Joins the first word of the name, in lower case, to the current milliseconds in base 36. 'Kim
  // Lee' gives `kim_` and that number, so repeated runs on one database get different handles.
  const handle = `${name.split(' ')[0]!.toLowerCase()}_${Date.now().toString(36)}`
  const email = `${handle}@example.com`
  const client = connect(product as unknown as Parameters<typeof connect>[0])
  await client.auth.signUp({ email, password: 'secret-1' })
  const outbox = await (await fetch(`${product.url}/outbox`)).text()
  // Takes the first bold number after this address in the outbox. The dot doesn't match a line
  // break, so address and code must stand on the same line.
  const token = new RegExp(`${email}.*?<b>(\\d+)</b>`).exec(outbox)![1]!
  const { data } = await client.auth.verifyOtp({ email, token, type: 'signup' })
  const id = data.user!.id
  await client
    .from('my_profile')
    .upsert({ id, username: handle, display_name: name }, { onConflict: 'id' })
    .throwOnError()
  return { id, email, handle, client }
}

export async function befriend(one: Player, other: Player): Promise<void> {
  // Each player asks for the other, so no separate call accepts a request.
  await one.client.rpc('request_friend', { p_handle: other.handle }).throwOnError()
  await other.client.rpc('request_friend', { p_handle: one.handle }).throwOnError()
}

/** A new device on which the player is signed in. */
export async function signedInDevice(
  product: ServerAndBrowser,
  { email }: Player,
  ...options: Parameters<ServerAndBrowser['device']>
): Promise<Device> {
  const device = await product.device(...options)
  // Must precede signing in, so that the questions of a first start are out of the way.
  await device.seed(FIRST_START_DONE)
  await signIn(device, email)
  return device
}

/** Holds back the service's answers until the returned function is called. */
export async function holdResponses(page: Page): Promise<() => void> {
  let letGo = () => {}
  const held = new Promise<void>((resolve) => {
    letGo = resolve
  })
  await page.route('**/rest/v1/**', async (route) => {
    // The request itself waits here, so the service doesn't see it, and a write has no effect
    // there, until the release. Afterwards the promise stays resolved and later requests pass at
    // once.
    await held
    await route.continue()
  })
  return letGo
}

/**
 * A complete win, 84 to 61; fields in `more` replace these defaults.
 */
export const game = (id: string, more: Partial<BattleRecord> = {}): BattleRecord => ({
  id,
  date: '2026-05-03',
  createdAt: '2026-05-03T12:00:00.000Z',
  updatedAt: '2026-05-03T12:00:00.000Z',
  opponentName: 'Kim',
  opponentFactionId: 'necrons',
  rosterName: 'Green Tide',
  myFactionId: 'orks',
  primaryMission: 'Immovable Object',
  secondaryMission: '',
  result: 'win',
  myScore: 84,
  opponentScore: 61,
  pointsLimit: 2000,
  ...more,
})

export async function saveBattleRecord({ id, client }: Player, battle: BattleRecord): Promise<void> {
  // The row repeats the record's own `updatedAt`, so both always carry the same time.
  const row = { user_id: id, id: battle.id, data: battle, updated_at: battle.updatedAt }
  await client.from('battles').upsert(row).throwOnError()
}

/** Shares a game on the feed; returns the card's id. */
export async function shareGame(
  { client }: Player,
  battle: BattleRecord,
  visibility: 'friends' | 'public' = 'friends',
  card: Partial<SharedGamePayload> = {},
): Promise<string> {
  const {
    id: gameKey,
    date,
    result,
    myScore,
    opponentScore,
    rosterName,
    primaryMission,
    pointsLimit,
  } = battle
  // Copies only the named fields, with the battle's id as `gameKey`, so the rest of the record
  // isn't shared. `card` comes last and can replace any of them.
  const payload = {
    ...{ gameKey, date, result, myScore, opponentScore, rosterName, primaryMission, pointsLimit },
    myFactionId: battle.myFactionId,
    opponentFactionId: battle.opponentFactionId,
    opponentName: battle.opponentName,
    ...card,
  }
  const args = { p_game_key: gameKey, p_visibility: visibility, p_payload: payload }
  const { data } = await client.rpc('share_game', args).throwOnError()
  return (data as { id: string }).id
}
