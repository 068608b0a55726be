import { backend } from '@/backend/client'
import { withSessionRetry } from '@/backend/session'
import { createSignal } from '@/platform/signal'
import {
  deleteMayRemove,
  heldBy,
  instant,
  type PendingDelete,
  type PulledRow,
  stampAfter,
} from '@/sync/cloudSync'
import { refreshSharedLists } from './friendShares'
import { stampAside } from './ids'
import { asRecord } from './readers'
import type { Roster } from './records'
import { readRoster } from './savedLists'

const PAGE_ROWS = 1000
const REFUSED_RETRY_MS = 300_000
const TRANSIENT_AFTER = 3

interface BackendError {
  message: string
  code?: string | null
}

const messageOf = (error: unknown): string => (error as Partial<Error> | null)?.message || String(error)

// ---- Reading ----

interface Page<Row> {
  data: Row[] | null
  error: BackendError | null
  count?: number | null
}

/** All rows behind a page reader, each once; also where the backend answers fewer rows than asked. */
export async function readAllPages<Row extends { id: string }>(
  readPage: (from: number, to: number, first: boolean) => PromiseLike<Page<Row>>,
  pageSize = PAGE_ROWS,
): Promise<{ data: Row[]; error: null } | { data: null; error: BackendError }> {
  const rows = new Map<string, Row>()
  let total: number | null | undefined
  for (let from = 0; ; ) {
    const page = await readPage(from, from + pageSize - 1, from === 0)
    if (page.error) return { data: null, error: page.error }
    if (from === 0) total = page.count
    const read = page.data ?? []
    for (const row of read) if (!rows.has(row.id)) rows.set(row.id, row)
    from += read.length
    const last = typeof total === 'number' ? rows.size >= total : read.length < pageSize
    if (last || !read.length) return { data: [...rows.values()], error: null }
  }
}

/** The user's rows, or null when the backend cannot be read. */
export async function pullRosters(userId: string): Promise<PulledRow[] | null> {
  try {
    const readPage = (from: number, to: number, first: boolean) =>
      backend
        .from('rosters')
        .select('id, data, updated_at, deleted', first ? { count: 'exact' } : {})
        .eq('user_id', userId)
        .order('id')
        .range(from, to)
    // Where the clock is behind, the client takes a token that has run out for a good one.
    const { data, error } = await withSessionRetry(backend, () => readAllPages<PulledRow>(readPage))
    if (error) console.warn('pullRosters failed', error.message)
    return data
  } catch (error) {
    console.warn('pullRosters offline', messageOf(error))
    return null
  }
}

// ---- Merging ----

/** The time of the version that a row holds. */
export function versionOf({ data, deleted, updated_at }: PulledRow): string {
  const version = deleted ? undefined : asRecord(data)?.updatedAt
  return typeof version === 'string' ? version : updated_at
}

/** Changes that were made elsewhere, but not in the cloud, in the form in which the cloud tells them. */
export const changeRows = (changed: readonly Roster[], deleted: readonly PendingDelete[]): PulledRow[] => [
  ...changed.map((data) => ({ id: data.id, data, updated_at: data.updatedAt, deleted: false })),
  ...deleted.map(({ id, at, from }) => ({ id, data: { from }, updated_at: at, deleted: true })),
]

/** What a deletion elsewhere leaves of a list here. */
function afterDeletion(mine: Roster, row: PulledRow): Roster | undefined {
  if (!(instant(row.updated_at) >= instant(mine.updatedAt))) return mine
  const from = asRecord(row.data)?.from
  if (deleteMayRemove(mine, typeof from === 'string' ? from : undefined)) return undefined
  // Stamped anew, a locked list goes out again and outlives the deletion on the other devices too.
  return stampAside(mine, stampAfter(row.updated_at))
}

/** The lists of the device with those of the cloud: the newer version wins. The very same ones when all stay. */
export function mergeRosters(
  rosters: Roster[],
  rows: readonly PulledRow[],
  pending: readonly PendingDelete[] = [],
): Roster[] {
  const merged = new Map(rosters.map((roster) => [roster.id, roster]))
  for (const row of rows) {
    const mine = merged.get(row.id)
    if (row.deleted) {
      const left = mine && afterDeletion(mine, row)
      if (left) merged.set(row.id, left)
      else merged.delete(row.id)
      continue
    }
    const copy = asRecord(row.data) ?? {}
    const taken = mine
      ? instant(copy.updatedAt as string) > instant(mine.updatedAt)
      : !heldBy(pending, { ...row, data: copy })
    const theirs = taken && readRoster(copy.id === row.id ? copy : { ...copy, id: row.id })
    if (theirs) merged.set(row.id, theirs)
  }
  const result = [...merged.values()]
  const same = result.length === rosters.length && result.every((roster, at) => roster === rosters[at])
  return same ? rosters : result
}

// ---- Writing ----

export interface RosterRow {
  id: string
  user_id: string
  data: Roster
  updated_at: string
  deleted: false
}

export const columnTime = (value: unknown, fallback: string): string =>
  typeof value === 'string' && value && !Number.isNaN(Date.parse(value)) ? value : fallback

export const rosterRow = (userId: string, roster: Roster, now = new Date().toISOString()): RosterRow => ({
  id: roster.id,
  user_id: userId,
  data: roster,
  updated_at: columnTime(roster.updatedAt, now),
  deleted: false,
})

/** One row for each id, of its newest version. */
export function pushRows(
  userId: string,
  rosters: readonly (Roster | null | undefined)[],
  now?: string,
): RosterRow[] {
  const newest = new Map<string, Roster>()
  for (const roster of rosters) {
    if (!roster?.id || typeof roster.id !== 'string') continue
    const known = newest.get(roster.id)
    if (!known || (instant(roster.updatedAt) || 0) >= (instant(known.updatedAt) || 0))
      newest.set(roster.id, roster)
  }
  return [...newest.values()].map((roster) => rosterRow(userId, roster, now))
}

/** A list that the backend refused. */
export interface RefusedList {
  id: string
  name: string
  message: string
  code: string | null
  at: number
}

const refused = new Map<string, RefusedList>()
const refusedChange = createSignal()
let refusedSnapshot: readonly RefusedList[] = []
let refusedListener: ((entries: readonly RefusedList[]) => void) | null = null

/** The same array until the refused lists change. */
export const refusedLists = (): readonly RefusedList[] => refusedSnapshot
export const subscribeRefused = refusedChange.on
export function setRefusedListener(listener: typeof refusedListener): void {
  refusedListener = listener
}

function changeRefused(gone: readonly string[], added: readonly RefusedList[] = []) {
  const dropped = gone.filter((id) => refused.delete(id))
  for (const entry of added) refused.set(entry.id, entry)
  if (!dropped.length && !added.length) return
  refusedSnapshot = [...refused.values()]
  refusedChange.emit()
}

/** Nothing more is said of refused lists that are no longer among these. */
export function keepRefused(rosters: readonly Roster[]): void {
  if (!refused.size) return
  const ids = new Set(rosters.map(({ id }) => id))
  changeRefused([...refused.keys()].filter((id) => !ids.has(id)))
}

export function splitHeld(
  rows: readonly RosterRow[],
  registry: ReadonlyMap<string, RefusedList>,
  now: number,
): { send: RosterRow[]; held: RosterRow[] } {
  const isHeld = ({ id }: RosterRow) => now - (registry.get(id)?.at ?? -Infinity) < REFUSED_RETRY_MS
  return { send: rows.filter((row) => !isHeld(row)), held: rows.filter(isHeld) }
}

/** Whether a fault lies with the connection or the session, and not with what was sent. */
export const sessionLike = ({ code, message }: BackendError): boolean =>
  !code || /^PGRST30\d$/.test(code) || /\bjwt\b|token/i.test(message)

export interface OneByOne {
  landed: RosterRow[]
  refused: { row: RosterRow; error: BackendError }[]
  /** True when the faults are a passing one of the connection or the session. */
  transient: boolean
}

export async function pushOneByOne(
  rows: readonly RosterRow[],
  send: (row: RosterRow) => PromiseLike<{ error: BackendError | null }>,
): Promise<OneByOne> {
  const outcome: OneByOne = { landed: [], refused: [], transient: false }
  let faults = 0
  for (const row of rows) {
    let error: BackendError | null
    try {
      error = (await send(row)).error
    } catch (thrown) {
      error = { message: messageOf(thrown), code: null }
    }
    if (!error) {
      outcome.landed.push(row)
      faults = 0
      continue
    }
    outcome.refused.push({ row, error })
    faults = sessionLike(error) ? faults + 1 : 0
    if (!outcome.landed.length && faults === TRANSIENT_AFTER) break
  }
  // Where nothing at all is accepted, no list is refused for what it holds.
  return outcome.landed.length || !outcome.refused.length
    ? outcome
    : { landed: [], refused: [], transient: true }
}

const upsert = (rows: RosterRow | RosterRow[]) => backend.from('rosters').upsert(rows as RosterRow[])

/**
 * Sends lists, in one request if it can be; answers the ids of those that the backend took. Where they are refused,
 * `accepted`, a list that the backend has taken before, shows whether that is for what they hold.
 */
export async function pushRosters(
  userId: string,
  rosters: readonly Roster[],
  accepted?: Roster,
): Promise<string[]> {
  const { send } = splitHeld(pushRows(userId, rosters), refused, Date.now())
  if (!send.length) return []
  const land = (rows: readonly RosterRow[]) => {
    void refreshSharedLists(
      userId,
      rows.map((row) => row.data),
    )
    return rows.map((row) => row.id)
  }
  try {
    const { error } = await upsert(send)
    if (!error) {
      changeRefused(send.map((row) => row.id))
      return land(send)
    }
    console.warn('pushRosters failed', error.message)
    const outcome = await pushOneByOne(accepted ? [...send, rosterRow(userId, accepted)] : send, upsert)
    const at = Date.now()
    const entries = outcome.refused.map(({ row, error: { message, code } }): RefusedList => {
      const { id, name } = row.data
      console.warn(`pushRosters: the cloud refused the list ${id} (${name}): ${code ?? ''} ${message}`)
      return { id, name: name ?? '', message, code: code ?? null, at }
    })
    changeRefused(
      outcome.landed.map((row) => row.id),
      entries,
    )
    if (entries.length) refusedListener?.(entries)
    return land(outcome.landed)
  } catch (error) {
    console.warn('pushRosters offline', messageOf(error))
    return []
  }
}

/**
 * Marks the row deleted, unless it is newer than `upTo`: whether the deletion outweighs a version that this device
 * has not seen is for the next sync to tell. True when the backend has done it.
 */
export async function softDeleteRoster(
  userId: string,
  { id, at, from }: PendingDelete,
  upTo: string | undefined = from,
): Promise<boolean> {
  try {
    const tombstone = { deleted: true, data: from ? { from } : {}, updated_at: at }
    const query = backend.from('rosters').update(tombstone).eq('user_id', userId).eq('id', id)
    const known = columnTime(upTo, '')
    const { data, error } = await (known ? query.lte('updated_at', known) : query).select('id')
    if (error) console.warn('softDeleteRoster failed', error.message)
    return Boolean(data?.length)
  } catch (error) {
    console.warn('softDeleteRoster offline', messageOf(error))
    return false
  }
}

/** Gives the list a row, for what refers to it; a row that stands is left alone. */
export async function ensureRosterRow(userId: string, roster: Roster): Promise<{ error: string | null }> {
  try {
    const row = rosterRow(userId, roster)
    const { error } = await backend.from('rosters').upsert(row, { onConflict: 'id', ignoreDuplicates: true })
    return { error: error?.message ?? null }
  } catch (error) {
    return { error: messageOf(error) }
  }
}
