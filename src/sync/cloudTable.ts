import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { readAllPages } from '@/backend/readAllPages'
import { withSessionRetry } from '@/backend/session'
import type { PulledRow, SyncedItem } from './records'
import { createRefusals, pushOneByOne } from './refusals'
import type { ItemCloud } from './syncedStore'
import { instant } from './times'

/** How a table of the cloud holds one kind of item: one row each, with the whole item in `data`. */
interface TableForm<T> {
  table: string
  /** The columns that name a row, where that isn't `id` alone. */
  key?: string
  /** What further columns hold in all rows of this kind, such as the game system. */
  columns?: Record<string, string>
  /** Hears of items that have reached the cloud. */
  onLanded?(userId: string, items: T[]): void
}

const columnTime = (time: string | undefined): string | undefined =>
  time && !Number.isNaN(Date.parse(time)) ? time : undefined

/** The newest version of each id; in one request the cloud takes an id once. */
function newestOfEach<T extends SyncedItem>(items: readonly T[]): T[] {
  const newest = new Map<string, T>()
  for (const item of items) {
    const known = newest.get(item.id)
    if (!known || (instant(item.updatedAt) || 0) >= (instant(known.updatedAt) || 0)) newest.set(item.id, item)
  }
  return [...newest.values()]
}

export function createCloudTable<T extends SyncedItem>({ table, key, columns, onLanded }: TableForm<T>) {
  const refusals = createRefusals()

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

  /** Writes over the version that the device has seen, and over no newer one. */
  const replace = (row: Row, seen: string) =>
    backend
      .from(table)
      .update(row)
      .match({ ...columns, user_id: row.user_id, id: row.id })
      .lte('updated_at', seen)
      .select('id')

  const cloud: ItemCloud<T> = {
    async pull(userId) {
      try {
        const readPage = (from: number, to: number, first: boolean) =>
          backend
            .from(table)
            .select('id, data, updated_at, deleted', first ? { count: 'exact' } : {})
            .match({ ...columns, user_id: userId })
            .order('id')
            .range(from, to)
        // Where the clock is behind, the client takes a token that has run out for a good one.
        const { data, error } = await withSessionRetry(backend, () => readAllPages<PulledRow>(readPage))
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
      const together =
        added.length > 1 &&
        (await upsert(added).then(
          ({ error }) => !error,
          () => false,
        ))
      const outcome = await pushOneByOne(
        together ? rows.filter((row) => seenOf(row)) : rows,
        sendOne,
        together ? added[0] : accepted && rowOf(userId, accepted),
      )
      const landed = together ? [...added, ...outcome.landed] : outcome.landed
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
