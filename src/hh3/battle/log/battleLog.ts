import { withFields } from '@/basics/fields'
import { genId } from '@/basics/ids'
import type { TextStore } from '@/platform/textStore'
import { createDeviceStore } from '@/sync/deviceStore'
import type { ItemKind } from '@/sync/itemKind'
import { ANON } from '@/sync/signedOut'
import type { GameNotes } from '@/ui/notesPatch'
import type { HH3BattleRecord, HH3BattleSession, HH3NewBattleRecord, HH3Side } from '../records'
import { capHH3Detail, readRecord, recordFromSide, withFinalBattleState } from './records'

/** The log belongs to the device, whoever is signed in. */
const RECORDS: ItemKind<HH3BattleRecord, never> = {
  name: 'quorvel.hh3battles',
  read: readRecord,
  keys: () => ({ items: 'quorvel.hh3battles.v1', extras: {} }),
}

export type HH3BattleLog = ReturnType<typeof createBattleLog>

/** All battles that are over, the latest recorded first. */
export function createBattleLog(storage: TextStore) {
  let refused = false
  const device = createDeviceStore(
    {
      ...storage,
      async setMany(entries) {
        refused = true
        await storage.setMany(entries)
        refused = false
      },
    },
    RECORDS,
  )
  // Records added before this call would not be saved.
  device.follow(ANON)
  const { data, get } = device

  return {
    data,
    get,
    /**
     * Resolves with the record's id once it is saved, and rejects if the device refuses it. Replaces an earlier record
     * with the same id, but keeps its title and notes.
     */
    async record(entry: HH3NewBattleRecord, id = genId()): Promise<string> {
      const known = get(id)
      const record = withFields<HH3BattleRecord>({
        ...entry,
        id,
        createdAt: known?.createdAt ?? new Date().toISOString(),
        title: known?.title ?? entry.title,
        notes: known?.notes ?? entry.notes,
      })
      const before = data.getState().items
      const after = [...capHH3Detail([record, ...before.filter((each) => each !== known)])]
      device.change({ items: after })
      await device.saved()
      if (!refused) return record.id
      const { items } = data.getState()
      const without = () => items.flatMap((each) => (each.id === id ? (known ?? []) : each))
      device.change({ items: items === after ? before : without() })
      throw new Error('The device refused the record')
    },
    remove(id: string): void {
      const record = get(id)
      if (record) device.remove(record)
    },
    /** Adds changes that the other player's phone only sent after the end of the battle. */
    amend: (id: string, session: HH3BattleSession) =>
      device.replace(id, (record) => withFinalBattleState(record, session)),
    /** A field with an empty value in the patch is removed. */
    update: (id: string, patch: GameNotes) =>
      device.replace(id, (record, updatedAt) => {
        const named = (['title', 'notes'] as const).filter((field) => field in patch)
        const fields = Object.fromEntries(named.map((field) => [field, patch[field] || undefined]))
        return named.length ? withFields(record, { ...fields, updatedAt }) : record
      }),
    /** Corrects which side the player was on. */
    takeSide: (id: string, side: HH3Side) =>
      device.replace(id, (record, updatedAt) =>
        record.mySide === side ? record : { ...recordFromSide(record, side), updatedAt },
      ),
    saved: device.saved,
    stop: device.stop,
  }
}
