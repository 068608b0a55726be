/*
 * Writes lists, events and entries straight to the server's tables, so that a test can set up a
 * scene without clicking through pages. Each write goes through the `client` of the player passed
 * in, and `throwOnError` makes a refused write fail the test at once. A test makes its players
 * first, then an event; the row that `createEvent` returns carries the id and code that later
 * calls and page addresses need.
 */
import type { Page } from 'playwright-core'
import type { Event } from '../src/events/records'
import type { Roster } from '../src/w40k/lists/records'
import { list } from '../src/w40k/lists/testing'
import type { ServerAndBrowser } from './harness'
import { type Player, player } from './players'

// Helpers that create and run events directly on the server, as organizers would from other devices.

export async function createListFor(owner: Player, name: string): Promise<Roster> {
  const updatedAt = new Date().toISOString()
  // The id is built from handle and name alone, so a repeated call for the same owner and name
  // yields the same id.
  const roster = list([], { id: `${owner.handle}-${name}`, name, updatedAt })
  const row = { id: roster.id, user_id: owner.id, data: roster, updated_at: updatedAt }
  await owner.client.from('rosters').upsert(row).throwOnError()
  return roster
}

const CODES = 'ABCDEFGHJKLMNPQRSTUVWXYZ'
const newCode = (length = 6) =>
  Array.from({ length }, () => CODES[Math.floor(Math.random() * CODES.length)]).join('')

interface Row {
  id: string
  code: string
}

/**
 * Without `more` this is a public three-round Swiss tournament; `more` is spread last, so it can
 * replace any default, even the code.
 */
export async function createEvent(host: Player, more: Record<string, unknown> = {}): Promise<Row> {
  const row = {
    code: newCode(more.private ? 8 : 6),
    name: 'Spring GT',
    kind: 'tournament' satisfies Event['kind'],
    pairing: 'swiss',
    points_limit: 2000,
    rounds: 3,
    organizer_id: host.id,
    ...more,
  }
  const { data } = await host.client.from('events').insert(row).select('id, code').single().throwOnError()
  return data as Row
}

export const updateEvent = (host: Player, event: Row, row: Record<string, unknown>) =>
  host.client.from('events').update(row).eq('id', event.id).throwOnError()

/** Enters a player into an event; returns the entry's id. */
export async function enterEvent(
  event: Row,
  { id, client }: Player,
  name: string,
  more: object = {},
): Promise<string> {
  const row = { event_id: event.id, user_id: id, name, ...more }
  const { data } = await client.from('event_players').insert(row).select('id').single().throwOnError()
  return (data as { id: string }).id
}

/**
 * Guests carry no `user_id`. Callers match the returned ids to `names` by position.
 */
export async function addGuests(host: Player, event: Row, names: readonly string[]): Promise<string[]> {
  const rows = names.map((name) => ({ event_id: event.id, name, faction_id: 'orks' }))
  const { data } = await host.client.from('event_players').insert(rows).select('id').throwOnError()
  return (data as { id: string }[]).map(({ id }) => id)
}

export const players = async (product: ServerAndBrowser, ...names: string[]): Promise<Player[]> => {
  const made: Player[] = []
  // Players are made one after another, so the result has the order of `names`.
  for (const name of names) made.push(await player(product, name))
  return made
}

/**
 * `first()` is needed because Playwright refuses to wait on a locator that matches several
 * elements.
 */
export const waitForText = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()
