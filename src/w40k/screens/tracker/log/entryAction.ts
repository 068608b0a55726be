import { isCardMove, UNDISCARDED_PREFIX } from '@/w40k/battle/engine/discards'
import type { CpLogEntry, CpLogEntryKind } from '@/w40k/battle/records'

const NEVER_UNDONE: readonly CpLogEntryKind[] = ['primary', 'secondary', 'undo', 'turn', 'change']

/** Whether an entry of the log can be undone or redone. A linked phone can change only its own player's entries. */
export function entryAction(
  entry: CpLogEntry,
  log: readonly CpLogEntry[],
  linked: boolean,
): 'undo' | 'redo' | undefined {
  const { kind, undone, side, refId } = entry
  if (undone || (linked && side !== 'me')) return undefined
  if (kind !== 'undo')
    return NEVER_UNDONE.includes(kind) || entry.reason.startsWith(UNDISCARDED_PREFIX) ? undefined : 'undo'
  const target = log.find(({ id }) => id === refId)
  return target && isCardMove(target) ? undefined : 'redo'
}
