import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { withSessionRetry } from '@/backend/session'
import { editTimeLaterThan, instantOf } from '@/sync/times'
import type { CollectionCloud } from './collectionStore'

/** Stores the collection as one row per user, so that a shared link can read it as a whole. */
export const collectionCloud: CollectionCloud = {
  async pull(userId) {
    try {
      const { data, error } = await withSessionRetry(backend, () =>
        backend.from('collections').select('data, updated_at').eq('user_id', userId).maybeSingle(),
      )
      if (error) throw error
      return { data: data?.data, version: data?.updated_at ?? null }
    } catch (error) {
      console.warn('reading the collection failed', messageOf(error))
      return null
    }
  },

  async version(userId) {
    try {
      const row = backend.from('collections').select('updated_at').eq('user_id', userId)
      return (await row.maybeSingle()).data?.updated_at ?? null
    } catch {
      return null
    }
  },

  async push(userId, collection, over) {
    const { updatedAt } = collection
    // The row's time must increase with each write. A merged collection can have an earlier time.
    const isLater = instantOf(updatedAt) > instantOf(over)
    const row = {
      user_id: userId,
      data: collection,
      updated_at: isLater ? updatedAt : editTimeLaterThan(over ?? undefined),
    }
    const table = backend.from('collections')
    try {
      const write = over ? table.update(row).match({ user_id: userId, updated_at: over }) : table.insert(row)
      const { data, error } = await write.select('updated_at')
      if (error) throw error
      return data[0]?.updated_at ?? null
    } catch (error) {
      console.warn('sending the collection failed', messageOf(error))
      return null
    }
  },
}
