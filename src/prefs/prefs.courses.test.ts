/*
 * Plays random courses of choices and syncs on three devices that share one account, and checks
 * that they end up with the same value. `begin` gives the devices empty stores and a common table
 * of rows in place of the backend. The moves then change one device's stored text, or sync one
 * device over a line that may fail. Finally `end` repairs the line and syncs them all before
 * comparing.
 */
import { expect, vi } from 'vitest'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import type { PrefRow } from './prefsSync'

/**
 * `vi.mock` is moved above the imports, so what its factory uses must be hoisted as well. `begin`
 * replaces `from` for each course.
 */
const service = vi.hoisted(() => ({ from: (): unknown => undefined }))
vi.mock('@/backend/client', () => ({ backend: { from: () => service.from() } }))

const KEY = 'quorvel.prefs.unitSort'
const MINUTE = 60_000

/** Each device has its own instance of the module. */
const modules: [name: string, typeof import('./prefsSync')][] = []
for (const name of ['phone', 'tablet', 'browser']) {
  vi.resetModules()
  modules.push([name, await import('./prefsSync')])
}

interface Device {
  name: string
  storage: MemoryStore
  sync(): Promise<void>
}

interface Table {
  devices: Device[]
  line: { isOnline: boolean; hears: boolean }
  changes: number
  /** The values that no device has replaced by another choice. */
  wanted: Set<string>
}

function begin(chance: RandomSource): Table {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const rows = new Map<string, PrefRow>()
  const line = { isOnline: true, hears: true }
  const lost = { data: null, error: { message: 'offline' } }
  service.from = () => ({
    select: () => ({ eq: async () => (line.isOnline ? { data: [...rows.values()], error: null } : lost) }),
    async upsert(sent: PrefRow[]) {
      if (!line.isOnline) return lost
      // A row gives way unless it is newer than the one sent. If `hears` is false, the rows are
      // stored although the device is told of a failure.
      for (const row of sent)
        if (!((rows.get(row.key)?.updated_at ?? '') > row.updated_at)) rows.set(row.key, row)
      return line.hears ? { error: null } : lost
    },
  })
  let now = Date.now()
  const devices = modules.map(([name, prefs]) => {
    const storage = createMemoryStore()
    const ahead = chance.oneOf([0, 0, -5, 5, -60, 60]) * MINUTE
    return {
      name,
      storage,
      async sync() {
        // Time is common to the devices and moves on a minute with each sync; `ahead` puts a
        // device's clock up to an hour off.
        now += MINUTE
        vi.setSystemTime(now + ahead)
        prefs.installPrefsCloud(storage)
        prefs.setPrefsUser('ann')
        await prefs.syncPrefs('test')
        await vi.advanceTimersByTimeAsync(1)
      },
    }
  })
  return { devices, line, changes: 0, wanted: new Set() }
}

const chooses: CourseMove<Table> = (table, chance) => {
  const { name, storage } = chance.oneOf(table.devices)
  const value = `v${++table.changes}`
  table.wanted.delete(storage.texts.get(KEY) ?? '')
  table.wanted.add(value)
  storage.texts.set(KEY, value)
  return `${name} chooses ${value}`
}

const syncs: CourseMove<Table> = async ({ devices, line }, chance) => {
  Object.assign(line, { isOnline: !chance.oneIn(4), hears: !chance.oneIn(4) })
  const { name, sync } = chance.oneOf(devices)
  await sync()
  return `${name} syncs${line.isOnline ? '' : ' while offline'}${line.hears ? '' : ' and gets no answer'}`
}

playRandomCourses<Table>('devices agree on a setting, and never return to a value that was changed since', {
  times: 200,
  length: 30,
  begin,
  moves: [
    [1, chooses],
    [1, syncs],
  ],
  async end({ devices, line, wanted }) {
    Object.assign(line, { isOnline: true, hears: true })
    // Two rounds are needed: in the first, the phone syncs before the tablet and the browser have
    // sent their choices.
    for (const { sync } of [...devices, ...devices]) await sync()
    const values = new Set(devices.map(({ storage }) => storage.texts.get(KEY)))
    expect(values.size).toBe(1)
    for (const value of values) if (value !== undefined) expect([...wanted]).toContain(value)
  },
})
