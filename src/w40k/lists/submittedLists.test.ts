/*
 * Plays through event submissions on two devices of one account, with a fake clock. Changes reach
 * the other device only through `sync`, so the order of the edits, clock settings and syncs is
 * what each test is about. `begin` has to come first: it puts the same list on both devices.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cleanListName } from '@/lists/listNames'
import { FIXED_RANDOM_SOURCE, setUpTestAccount, sync } from '@/sync/testing/devices'
import { list } from './testing'

const account = await setUpTestAccount(
  async () => ({ ...(await import('./listStore')), ...(await import('./operations')) }),
  ({ createListStore, createListOperations }, storage, cloud) => {
    const store = createListStore(storage, cloud)
    return { ...store, ...createListOperations(store) }
  },
)

/**
 * Works only while the fake timers are on, so it must be called from within a test.
 */
const at = (clock: string) => vi.setSystemTime(new Date(`2026-03-01T${clock}:00.000Z`))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A very long title, as an imported list may have. */
const TITLE = `Host ${'of many names '.repeat(20)}`
/**
 * The registration's name is made from the title without these two leading characters. The list is
 * found only if `cleanListName` gives the same result for both.
 */
const HOST = `\0\ud83d${TITLE}`
const armyName = cleanListName(TITLE)
/**
 * Without a faction, the name alone decides. `locked` is needed, since a registration that isn't
 * locked holds no list.
 */
const registration = { eventId: 'e', event: 'Open', locked: true, armyName, factionId: null }

/** Starts with the list on both devices. */
async function begin() {
  at('10:00')
  const { apps } = await account.begin(FIXED_RANDOM_SOURCE)
  const [phone, tablet] = apps as [(typeof apps)[number], (typeof apps)[number]]
  phone.store.change({ items: [list([], { id: 'i', name: HOST })] })
  for (const app of [phone, tablet]) await sync(app)
  return { apps, phone, tablet }
}

test('a list held by an event stays as it was handed in; edits made offline on another device become a separate list', async () => {
  const { apps, phone, tablet } = await begin()
  tablet.device.isOnline = false
  phone.store.syncSubmissions([registration])
  await sync(phone)
  at('10:20')
  // This edit is later than the submission at 10:00, but must not replace the list that was handed
  // in.
  tablet.store.setNotes('i', 'changed')
  tablet.device.isOnline = true
  // The tablet goes first, so that its edit is there for the phone to receive.
  for (const app of [tablet, phone]) await sync(app)
  for (const { store } of [phone, tablet]) {
    expect(store.getRoster('i')).toMatchObject({ locked: true, submittedTo: [{ eventId: 'e' }] })
    expect(store.getRoster('i')?.notes).toBeUndefined()
    const apart = store.data.getState().items.find(({ id }) => id !== 'i')
    expect(apart).toMatchObject({ name: `${HOST} (other version)`, notes: 'changed' })
    expect(apart?.locked).toBeUndefined()
  }
  account.clear({ apps })
})

test('an edit made after the event survives, even if another device hears that the event is over before it has the edit', async () => {
  const { apps, phone, tablet } = await begin()
  phone.store.syncSubmissions([registration])
  for (const app of [phone, tablet]) await sync(app)
  at('10:10')
  phone.store.syncSubmissions([])
  await sync(phone)
  phone.store.setNotes('i', 'for the next one')
  await sync(phone)
  at('10:20')
  // The tablet frees its copy at 10:20 without knowing of the edit at 10:10. The later time must
  // not let this copy win over the edit.
  tablet.store.syncSubmissions([])
  for (const app of [tablet, phone]) await sync(app)
  for (const { store } of [phone, tablet])
    expect(store.data.getState().items).toMatchObject([{ id: 'i', notes: 'for the next one' }])
  account.clear({ apps })
})

test('if event registrations arrive twice before the player’s lists are synced, the later ones decide whether a list is handed in', async () => {
  const { apps, phone } = await begin()
  for (const present of [[], [registration]]) {
    phone.store.syncSubmissions(present)
    await sync(phone)
    // The opposite state comes first, with no sync in between, so the result shows whether the
    // second call counts.
    phone.store.syncSubmissions(present.length ? [] : [registration])
    phone.store.syncSubmissions(present)
    await sync(phone)
    expect(phone.store.getRoster('i')?.submittedTo ?? []).toHaveLength(present.length)
  }
  account.clear({ apps })
})
