import { withFields } from '@/basics/fields'
import { createCloudTable } from '@/sync/cloudTable'
import type { ItemKind } from '@/sync/itemKind'
import type { BattleRecord } from '../records'
import { migrateBattleRecord } from './battleRecord'

/** Two devices wrote to a game without knowing of each other: both texts, where neither holds the other. */
function bothNotes(notes = '', gone = ''): string {
  if (notes.includes(gone)) return notes
  return gone.includes(notes) ? gone : `${notes}\n\n${gone}`
}

/** What players add to a logged game outlives the version that it was added to. */
function withAdditions(record: BattleRecord, gone: BattleRecord): BattleRecord {
  const { opponentList, opponentListPrivate, opponentListAdded, opponentFactionId, opponentDetachments } =
    gone
  const notes = bothNotes(record.notes, gone.notes)
  const additions: Partial<BattleRecord> = {
    ...(!record.title && gone.title && { title: gone.title }),
    ...(notes !== (record.notes ?? '') && { notes }),
    ...(!record.opponentList &&
      opponentListAdded && {
        opponentList,
        opponentListPrivate,
        opponentListAdded,
        opponentFactionId,
        opponentDetachments,
      }),
  }
  return Object.keys(additions).length ? withFields(record, additions) : record
}

/** The battle log as the device keeps it. What is played signed out stays there. */
export const BATTLES: ItemKind<BattleRecord, never> = {
  name: 'quorvel.battles',
  read: migrateBattleRecord,
  withRest: withAdditions,
  keys: (identity) => ({
    items: `quorvel.battles.v1:${identity}`,
    extras: {},
    deleted: `quorvel.battles.deleted.v1:${identity}`,
    seen: `quorvel.battles.seen.v1:${identity}`,
  }),
  oldKeys: { items: 'quorvel.battles.v1', extras: {} },
}

/** The battle log in the cloud. */
export const battleCloud = createCloudTable<BattleRecord>({ table: 'battles', key: 'user_id,id' })
