import { type BackendError, messageOf } from '@/backend/errors'
import { isRecent } from '@/basics/isRecent'
import { createSignal } from '@/platform/signal'

const REFUSED_RETRY_MS = 300_000
const TRANSIENT_AFTER = 3

/** An item that the cloud has refused because of its content. */
export interface RefusedItem {
  id: string
  name: string
  message: string
  code: string | null
  at: number
}

/** Keeps track of the refused items of one kind, so that they aren't resent for a while and screens can list them. */
export function createRefusedItemTracker() {
  const refused = new Map<string, RefusedItem>()
  const { on, emit } = createSignal()
  let entries: readonly RefusedItem[] = []

  function update(gone: readonly string[], added: readonly RefusedItem[] = []) {
    const dropped = gone.filter((id) => refused.delete(id))
    for (const entry of added) refused.set(entry.id, entry)
    if (!dropped.length && !added.length) return
    entries = [...refused.values()]
    emit()
  }

  return {
    on,
    update,
    /** The same array until the refused items change. */
    entries: () => entries,
    isHeld: (id: string, now: number): boolean =>
      isRecent(refused.get(id)?.at ?? -Infinity, REFUSED_RETRY_MS, now),
    /** Forgets refused items that are not among these. */
    keep(items: readonly { id: string }[]) {
      if (!refused.size) return
      const ids = new Set(items.map(({ id }) => id))
      update([...refused.keys()].filter((id) => !ids.has(id)))
    },
  }
}

/** Whether an error comes from the connection or the session, not from the data sent. */
const sessionLike = ({ code, message }: BackendError): boolean =>
  !code || /^PGRST30\d$/.test(code) || /\bjwt\b|token/i.test(message)

/**
 * Statuses of an interruption: no answer, not authorised at present, too many requests, or no server behind the
 * gateway.
 */
export const TRANSIENT_STATUSES = [0, 401, 408, 429, 502, 503, 504]

export interface RowPushAnswer {
  error: BackendError | null
  status: number
  /** The rows that were written, if the answer includes them. */
  data?: readonly unknown[] | null
}

interface OneByOne<Row> {
  landed: Row[]
  refused: { row: Row; error: BackendError }[]
  /** False if some row was neither accepted nor refused. */
  settled: boolean
}

/**
 * Sends rows one by one. If all are refused, sends `accepted` again: if this row fails, too, the others aren't to
 * blame.
 */
export async function pushOneByOne<Row>(
  rows: readonly Row[],
  send: (row: Row) => PromiseLike<RowPushAnswer>,
  accepted?: Row,
): Promise<OneByOne<Row>> {
  const outcome: OneByOne<Row> = { landed: [], refused: [], settled: true }
  const trySend = async (row: Row): Promise<RowPushAnswer> => {
    try {
      return await send(row)
    } catch (thrown) {
      return { error: { message: messageOf(thrown) }, status: 0 }
    }
  }
  let faults = 0
  for (const row of rows) {
    const { error, status, data } = await trySend(row)
    if (error && TRANSIENT_STATUSES.includes(status)) return { ...outcome, settled: false }
    if (error) {
      outcome.refused.push({ row, error })
      faults = sessionLike(error) ? faults + 1 : 0
      if (!outcome.landed.length && faults === TRANSIENT_AFTER) break
      continue
    }
    faults = 0
    if (data?.length === 0) outcome.settled = false
    else outcome.landed.push(row)
  }
  if (!outcome.refused.length || outcome.landed.length) return outcome
  // No row was accepted: resend one that was accepted before, to find out whether the content of the refused rows is to
  // blame.
  const fit = accepted && !(await trySend(accepted)).error
  return fit ? outcome : { ...outcome, refused: [], settled: false }
}
