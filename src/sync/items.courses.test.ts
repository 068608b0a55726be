/*
 * Plays random courses of adding, renaming and removing for each kind of item, mixed with the
 * moves that the test account brings along. The edits record the names they expect to survive in
 * `wanted`, and the end of a course compares these with the items that are left once the account
 * has come to rest.
 */
import { expect } from 'vitest'
import { playRandomCourses } from '@/platform/testing/courses'
import type { createSyncedStore } from './syncedStore'
import { setUpTestAccount } from './testing/devices'
import { type EditedAccount, editMovesOf, editNameOf, noEdits } from './testing/edits'
import { ITEM_KINDS } from './testing/kinds'

type Item = ReturnType<(typeof ITEM_KINDS)[number]['make']>
type Store = ReturnType<typeof createSyncedStore<Item, string>>

for (const [at, { title, make }] of ITEM_KINDS.entries()) {
  // The kind is looked up by its index in the modules that the loader imports, so that it comes
  // from the same import as the store.
  const account = await setUpTestAccount(
    async () => ({ ...(await import('./syncedStore')), ...(await import('./testing/kinds')) }),
    ({ createSyncedStore, ITEM_KINDS: KINDS }, storage, cloud): Store =>
      createSyncedStore<Item, string>(storage, KINDS[at]!.kind, cloud),
  )

  playRandomCourses<EditedAccount<Store>>(`no edit of ${title} is lost, wherever it was made`, {
    times: 50,
    length: 70,
    begin: async (chance) => ({ ...(await account.begin(chance)), ...noEdits() }),
    moves: [
      ...account.moves,
      ...editMovesOf<Store, EditedAccount<Store>>({
        items: ({ data }) => data.getState().items,
        add({ data, change }, id, name) {
          const now = new Date().toISOString()
          change({ items: [make({ id, name, createdAt: now, updatedAt: now }), ...data.getState().items] })
        },
        rename: ({ replace }, id, name) => replace(id, (item, updatedAt) => ({ ...item, name, updatedAt })),
        remove: ({ get, remove }, id) => remove(get(id)!),
      }),
    ],
    async end(table) {
      const there = (await account.rest(table, ({ data }) => data.getState().items)).map(editNameOf)
      // Further names may be present; only a missing one fails here.
      expect(there).toEqual(expect.arrayContaining([...table.wanted]))
      // A name that occurs twice makes the set smaller than the list, so an edit kept in two items
      // fails too.
      expect(new Set(there).size, `${there}`).toBe(there.length)
    },
    clear: account.clear,
  })
}
