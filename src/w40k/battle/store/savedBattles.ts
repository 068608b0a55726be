import { withFields } from '@/basics/fields'
import { createCloudTable } from '@/sync/cloudTable'
import { type ItemKind, userItemStorageKeys } from '@/sync/itemKind'
import type { BattleRecord } from '../records'
import { fieldsKeptFromRecord, migrateBattleRecord } from './battleRecord'

type Notes = Pick<BattleRecord, 'notes' | 'noteEdits'>

/**
 * Merges the notes of two versions: the newer text, or both texts if two devices wrote without knowing of each other.
 */
function bothNotes(kept: Notes, gone: Notes): string {
  const [one = '', other = ''] = [kept.notes, gone.notes]
  const [edits = [], others = []] = [kept.noteEdits, gone.noteEdits]
  const [isLater, isEarlier] = [
    others.every((edit) => edits.includes(edit)),
    edits.every((edit) => others.includes(edit)),
  ]
  if (isLater !== isEarlier) return isLater ? one : other
  if (one.includes(other)) return one
  return other.includes(one) ? other : `${one}\n\n${other}`
}

/**
 * Returns `record`, unless the version that it replaces (`gone`) has later scores: then `gone`, with the title, notes
 * and other additions of `record`.
 */
function withLastScores(record: BattleRecord, gone: BattleRecord): BattleRecord {
  if (!gone.scoredAt || (record.scoredAt && record.scoredAt >= gone.scoredAt)) return record
  const { title, notes, noteEdits, crusade, disputeDismissedAt } = record
  const kept = { title, notes, noteEdits, crusade, disputeDismissedAt }
  return withFields(gone, { ...kept, ...fieldsKeptFromRecord(record, gone) })
}

/** Keeps what players have added to a logged game, and corrected scores, when another version replaces it. */
function withAdditions(stays: BattleRecord, gone: BattleRecord): BattleRecord {
  const record = withLastScores(stays, gone)
  const { opponentList, opponentListPrivate, opponentListAdded, opponentFactionId, opponentDetachments } =
    gone
  const notes = bothNotes(record, gone)
  const additions: Partial<BattleRecord> = {
    ...(!record.title && gone.title && { title: gone.title }),
    ...(notes !== (record.notes ?? '') && {
      notes,
      noteEdits: [...new Set([...(record.noteEdits ?? []), ...(gone.noteEdits ?? [])])],
    }),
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

/** How the device stores the battle log, and how it reads a stored record. */
export const BATTLE_ITEM_KIND: ItemKind<BattleRecord, never> = {
  name: 'quorvel.battles',
  read: migrateBattleRecord,
  withRest: withAdditions,
  keys: userItemStorageKeys('quorvel.battles'),
  oldKeys: { items: 'quorvel.battles.v1', extras: {} },
}

/** The battle log in the cloud. */
export const battleCloud = createCloudTable<BattleRecord>({ table: 'battles', key: 'user_id,id' })
