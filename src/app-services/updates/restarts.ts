import { isRecent } from '@/basics/isRecent'
import { asRecord, asText } from '@/basics/readers'
import { kvGet, kvSet } from '@/platform/kv'

/** The last restart that the app asked for. */
export interface RestartRecord {
  at: number
  /** The update that the app was running before the restart; null if it had none. */
  from: string | null
  /** The update that the restart should load. */
  to: string
}

export interface RestartHistory {
  last?: RestartRecord
  /** The update that a restart failed to load, once the player has been told. */
  loopNoted?: string
}

export type Verdict = 'ask' | 'quiet' | 'loop'

export const QUIET_AFTER_RESTART_MS = 12 * 3_600_000
/** Stands for a waiting update that has no id. */
export const UPDATE_WITHOUT_ID = 'pending-update-with-no-id'

const RESTART_KEY = 'quorvel.updateNotice.restart'
const LOOP_KEY = 'quorvel.updateNotice.loopNoted'

function readRecord(text: string | null): RestartRecord | undefined {
  try {
    const record = asRecord(JSON.parse(text ?? 'null'))
    const { at, from, to } = record ?? {}
    if (typeof at !== 'number' || typeof to !== 'string') return undefined
    return { at, from: typeof from === 'string' ? from : null, to }
  } catch {
    return undefined
  }
}

export async function readRepeatState(): Promise<RestartHistory> {
  const [last, noted] = await Promise.all([kvGet(RESTART_KEY), kvGet(LOOP_KEY)])
  return { last: readRecord(last), loopNoted: asText(noted) }
}

export const recordRestart = (record: RestartRecord): Promise<void> =>
  kvSet(RESTART_KEY, JSON.stringify(record))

export const noteLoop = (id: string): Promise<void> => kvSet(LOOP_KEY, id)

/** Whether the last restart was meant to load this update, but didn't. */
export const restartCameBack = (
  pendingId: string,
  runningId: string | null,
  last: RestartRecord | undefined,
): boolean => last?.to === pendingId && runningId !== pendingId

interface RepeatVerdictInput extends RestartHistory {
  pendingId: string
  runningId: string | null
  now: number
}

/**
 * Whether to ask the player to restart into an update, to tell them that the last restart didn't load it, or neither.
 */
export function repeatVerdict({ pendingId, runningId, last, loopNoted, now }: RepeatVerdictInput): Verdict {
  if (!last || pendingId === UPDATE_WITHOUT_ID) return 'ask'
  if (restartCameBack(pendingId, runningId, last)) return loopNoted === pendingId ? 'quiet' : 'loop'
  return isRecent(last.at, QUIET_AFTER_RESTART_MS, now) ? 'quiet' : 'ask'
}
