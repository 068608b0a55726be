/*
 * Plays out a conflict between two devices of one account: the tablet edits a list offline while
 * an event registration locks the same list on the phone. After both have synced, each must hold
 * the locked list without the edit, and a renamed copy that has the edit and no lock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { accountWith, CALM, sync } from '@/sync/testing/devices'
import { list } from './testing'

const account = await accountWith(
  async () => ({ ...(await import('./listStore')), ...(await import('./operations')) }),
  ({ createListStore, listOperations }, storage, cloud) => {
    const store = createListStore(storage, cloud)
    return { ...store, ...listOperations(store) }
  },
)

const at = (clock: string) => vi.setSystemTime(new Date(`2026-03-01T${clock}:00.000Z`))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a list that an event holds stays as it was handed in; what a device without a connection makes of it is kept apart', async () => {
  at('10:00')
  const { apps } = await account.begin(CALM)
  const [phone, tablet] = apps as [(typeof apps)[number], (typeof apps)[number]]
  phone.store.change({ items: [list([], { id: 'i', name: 'Host' })] })
  // Both devices need the same list before the tablet goes offline, or there would be nothing to
  // disagree about.
  for (const app of [phone, tablet]) await sync(app)
  tablet.device.isOnline = false
  const registration = { eventId: 'e', event: 'Open', locked: true, armyName: 'Host', factionId: null }
  phone.store.syncSubmissions([registration])
  await sync(phone)
  // The offline edit is the later one, so this also shows that a newer time doesn't override the
  // lock.
  at('10:20')
  tablet.store.setNotes('i', 'changed')
  tablet.device.isOnline = true
  // The tablet syncs first, so that the phone can then fetch the copy.
  for (const app of [tablet, phone]) await sync(app)
  for (const { store } of [phone, tablet]) {
    expect(store.getRoster('i')).toMatchObject({ locked: true, submittedTo: [{ eventId: 'e' }] })
    expect(store.getRoster('i')?.notes).toBeUndefined()
    const apart = store.data.getState().items.find(({ id }) => id !== 'i')
    expect(apart).toMatchObject({ name: 'Host (from another device)', notes: 'changed' })
    expect(apart?.locked).toBeUndefined()
  }
  account.clear({ apps })
})
