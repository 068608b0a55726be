import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { portionsOf } from '@/backend/portions'
import { readAllPages } from '@/backend/readAllPages'
import { withSessionRetry } from '@/backend/session'
import type { PulledRow, SyncedItem, VersionRow } from './records'
import { createRefusedItemTracker, pushOneByOne, TRANSIENT_STATUSES } from './refusals'
import type { LocalRowFinder } from './seen'
import type { ItemCloud } from './syncedStore'
import { instantOf } from './times'

/** The cloud table for one kind of item: one row per item, with the whole item in `data`. */
interface CloudTableConfig<T> {
  table: string
  /** Columns of the table's unique key, if that isn't `id` alone. */
  key?: string
  /** Extra columns with the same value in every row of this kind, such as the game system. */
  columns?: Record<string, string>
  /** Called with the items that have reached the cloud. */
  onLanded?(userId: string, items: T[]): void
}

/** Ids per request: they are part of the URL, which mustn't get too long. */
const IDS_AT_ONCE = 100

/**
 * Rows per answer if they include the items' full data: a thousand logged games would be too much for a small server.
 */
const ITEMS_AT_ONCE = 250

/** Characters of new items per request: few enough for a slow connection to upload before the client times out. */
const LETTERS_AT_ONCE = 500_000

const columnTime = (time: string | undefined): string | undefined =>
  time && !Number.isNaN(Date.parse(time)) ? time : undefined

/** The newest version of each id: the cloud accepts an id only once per request. */
function newestOfEach<T extends SyncedItem>(items: readonly T[]): T[] {
  const newest = new Map<string, T>()
  for (const item of items) {
    const known = newest.get(item.id)
    if (!known || (instantOf(item.updatedAt) || 0) >= (instantOf(known.updatedAt) || 0))
      newest.set(item.id, item)
  }
  return [...newest.values()]
}

export function createCloudTable<T extends SyncedItem>({
  table,
  key,
  columns,
  onLanded,
}: CloudTableConfig<T>) {
  const refusals = createRefusedItemTracker()

  const rowOf = (userId: string, item: T) => ({
    ...columns,
    id: item.id,
    user_id: userId,
    data: item,
    updated_at: columnTime(item.updatedAt) ?? new Date().toISOString(),
    deleted: false,
  })
  type Row = ReturnType<typeof rowOf>

  const upsert = (rows: Row | Row[]) => backend.from(table).upsert(rows as Row[], { onConflict: key })

  /** Overwrites the row only if it is no newer than the version that this device has seen. */
  const replace = (row: Row, seen: string) =>
    backend
      .from(table)
      .update(row)
      .match({ ...columns, user_id: row.user_id, id: row.id })
      .lte('updated_at', seen)
      .select('id')

  const readRows = <R extends VersionRow>(userId: string, names: string, atOnce?: number) =>
    readAllPages<R>(
      (from, to, first) =>
        backend
          .from(table)
          .select(names, first ? { count: 'exact' } : {})
          .match({ ...columns, user_id: userId })
          .order('id')
          .range(from, to)
          .overrideTypes<R[], { merge: false }>(),
      { atOnce },
    )

  const readWhole = (userId: string) =>
    readRows<PulledRow>(userId, 'id, data, updated_at, deleted', ITEMS_AT_ONCE)

  /** The rows with these ids, or null if any of them is missing from the answer. */
  async function readSome(userId: string, ids: readonly string[]): Promise<Map<string, PulledRow> | null> {
    const rows = new Map<string, PulledRow>()
    for (let from = 0; from < ids.length; from += IDS_AT_ONCE) {
      const wanted = ids.slice(from, from + IDS_AT_ONCE)
      const { data } = await backend
        .from(table)
        .select('id, data, updated_at, deleted')
        .match({ ...columns, user_id: userId })
        .in('id', wanted)
      for (const row of data ?? []) rows.set(row.id, row)
      if (!wanted.every((id) => rows.has(id))) return null
    }
    return rows
  }

  /** All rows of the user. For items that the device already holds, only the version is fetched. */
  async function readNews(userId: string, held: LocalRowFinder) {
    const versions = await readRows<VersionRow>(userId, 'id, updated_at, deleted')
    if (versions.error) return versions
    const known = new Map(versions.data.flatMap((row) => held(row) ?? []).map((row) => [row.id, row]))
    const missing = versions.data.filter(({ id }) => !known.has(id)).map(({ id }) => id)
    const news = await readSome(userId, missing)
    if (!news) return readWhole(userId)
    return { data: versions.data.map(({ id }) => (known.get(id) ?? news.get(id))!), error: null }
  }

  const cloud: ItemCloud<T> = {
    async pull(userId, held) {
      try {
        // Retry with a fresh token if needed: a client whose clock is behind doesn't notice that its token has expired.
        const { data, error } = await withSessionRetry(backend, () =>
          held ? readNews(userId, held) : readWhole(userId),
        )
        if (error) console.warn(`reading ${table} failed`, error.message)
        return data
      } catch (error) {
        console.warn(`reading ${table}: offline`, messageOf(error))
        return null
      }
    },

    async version(userId, id) {
      try {
        const row = backend
          .from(table)
          .select('updated_at')
          .match({ ...columns, user_id: userId, id })
        return (await row.maybeSingle()).data?.updated_at ?? null
      } catch {
        return null
      }
    },

    async push(userId, items, seen = new Map(), accepted) {
      const now = Date.now()
      const send = newestOfEach(items).filter(({ id }) => id && !refusals.isHeld(id, now))
      if (!send.length) return { landed: [], settled: true }
      const seenOf = (row: Row) => columnTime(seen.get(row.id)?.version)
      const sendOne = (row: Row) => {
        const known = seenOf(row)
        return known ? replace(row, known) : upsert(row)
      }
      const rows = send.map((item) => rowOf(userId, item))
      const added = rows.filter((row) => !seenOf(row))
      const together: Row[] = []
      for (const portion of added.length > 1 ? portionsOf(added, LETTERS_AT_ONCE) : []) {
        const { error, status } = await upsert(portion).then(
          (answer) => answer,
          () => ({ error: true, status: 0 }),
        )
        if (!error) together.push(...portion)
        else if (TRANSIENT_STATUSES.includes(status)) break
      }
      const sent = new Set(together)
      const outcome = await pushOneByOne(
        rows.filter((row) => !sent.has(row)),
        sendOne,
        together[0] ?? (accepted && rowOf(userId, accepted)),
      )
      const landed = [...together, ...outcome.landed]
      const refused = outcome.refused.map(({ row: { data }, error: { message, code } }) => {
        console.warn(`${table}: the cloud refused ${data.id} (${data.name}): ${code ?? ''} ${message}`)
        return { id: data.id, name: data.name ?? '', message, code: code ?? null, at: Date.now() }
      })
      const ids = landed.map((row) => row.id)
      refusals.update(ids, refused)
      const taken = landed.map((row) => row.data)
      if (taken.length) onLanded?.(userId, taken)
      return { landed: ids, settled: outcome.settled }
    },

    async softDelete(userId, { id, at, from }, upTo = from) {
      try {
        const tombstone = { deleted: true, data: from ? { from } : {}, updated_at: at }
        const query = backend
          .from(table)
          .update(tombstone)
          .match({ ...columns, user_id: userId, id })
        const known = columnTime(upTo)
        const { data, error } = await (known ? query.lte('updated_at', known) : query).select('id')
        if (error) console.warn(`deleting from ${table} failed`, error.message)
        return Boolean(data?.length)
      } catch (error) {
        console.warn(`deleting from ${table}: offline`, messageOf(error))
        return false
      }
    },

    keepRefused: refusals.keep,
  }

  return { ...cloud, refusals }
}
