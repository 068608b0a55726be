/*
 * Plays random courses of edits and syncs on several devices that share one account, and checks
 * that they agree in the end. The cloud is a map of rows in memory with the same rule for writes
 * as the real one. Each count is stored under a unique edit name in place of the unit's name,
 * which shows at the end which edit survived.
 */
import { expect } from 'vitest'
import { playRandomCourses } from '@/platform/testing/courses'
import { type Line, moveOnRandomDevice, setUpTestAccount, type TestAccount } from '@/sync/testing/devices'
import { nextEdit } from '@/sync/testing/edits'
import { earliestTimeAfter } from '@/sync/times'
import type { CollectionCloud, createCollectionStore } from './collectionStore'
import { setModels } from './edits'
import { COLLECTION_V, type Collection, entryFor } from './records'

type Store = ReturnType<typeof createCollectionStore>

interface Counted extends TestAccount<Store> {
  made: number
  /**
   * The latest counts of each unit, by names such as "e1001". Devices may count without knowing of each other: one of
   * these counts has to remain in the end.
   */
  wanted: Map<string, Set<string>>
}

const ROW = 'collection'

/** The account's only row. A write succeeds only if it replaces the version that it expects. */
const cloudOf = ({ rows, call }: Line): CollectionCloud => {
  const versionNow = () => rows.get(ROW)?.updated_at ?? null
  return {
    // Data is cloned on the way in and out, so that no device holds an object that is also in the
    // row.
    pull: () => call(async () => structuredClone({ data: rows.get(ROW)?.data, version: versionNow() }), null),
    version: () => call(async () => versionNow(), null),
    push: (_, collection, over) =>
      call(async () => {
        // The row has changed since this device read it. Null makes the push count as not done, so
        // the other device's write isn't overwritten.
        if (versionNow() !== over) return null
        // The version has to differ after each write, even if a merged collection has an earlier
        // `updatedAt` than the row.
        const updated_at = earliestTimeAfter(over ?? undefined, Date.parse(collection.updatedAt))
        rows.set(ROW, {
          id: ROW,
          data: structuredClone({ id: ROW, ...collection }),
          updated_at,
          deleted: false,
        })
        return updated_at
      }, null),
  }
}

const account = await setUpTestAccount(
  () => import('./collectionStore'),
  ({ createCollectionStore }, storage, _, line): Store =>
    createCollectionStore({
      storage,
      cloud: cloudOf(line),
      upgrade: async (collection) => ({ ...collection, v: COLLECTION_V }),
    }),
)

const counts = moveOnRandomDevice<Store, Counted>(({ store }, table, chance) => {
  const unitId = chance.oneOf(['boyz', 'gretchin'])
  const target = { factionId: 'orks', unitId }
  const { collection } = store.data.getState()
  const before = entryFor(collection, target)
  const models = chance.oneIn(4) ? 0 : chance.below(1000)
  // Setting the same count changes nothing in the collection, so its name would never be stored
  // and mustn't be expected.
  if (models === (before?.models ?? 0)) return
  const name = nextEdit(table)
  store.edit((now, at) => setModels(now, { ...target, name }, models, at))
  // Only the count that this device has seen is replaced. If two devices both replace e1001, by
  // e1002 and e1003, both new names stay in the set and either may win.
  const wanted = table.wanted.get(unitId) ?? new Set()
  table.wanted.set(unitId, wanted.add(name))
  if (before) wanted.delete(before.name)
  return `sets ${unitId} to ${models} models: edit ${name} replaces ${before?.name}`
})

playRandomCourses<Counted>('no count of models falls back to an earlier one, wherever it was made', {
  times: 50,
  length: 70,
  begin: async (chance) => ({ ...(await account.begin(chance)), made: 0, wanted: new Map() }),
  moves: [...account.moves, [14, counts]],
  async end(table) {
    const [stored] = await account.calm<Collection>(table)
    for (const { name, store } of table.apps) {
      const { collection } = store.data.getState()
      // Entries are compared by unit, because their order may differ between devices.
      const byUnit = ({ entries }: Collection) => new Map(entries.map((entry) => [entry.unitId, entry]))
      if (stored) expect(byUnit(collection), name).toEqual(byUnit(stored))
      for (const { unitId, name: count } of collection.entries)
        expect([...table.wanted.get(unitId)!], `${name}: ${unitId}`).toContain(count)
    }
  },
  clear: account.clear,
})
