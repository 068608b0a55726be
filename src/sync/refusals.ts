import { type BackendError, messageOf } from '@/backend/errors'
import { createSignal } from '@/platform/signal'

const REFUSED_RETRY_MS = 300_000
const TRANSIENT_AFTER = 3

/** An item that the cloud refused for what it holds. */
export interface RefusedItem {
  id: string
  name: string
  message: string
  code: string | null
  at: number
}

/** The refused items of one kind. They are held back for a while, and screens can tell of them. */
export function createRefusals() {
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
    isHeld: (id: string, now: number): boolean => now - (refused.get(id)?.at ?? -Infinity) < REFUSED_RETRY_MS,
    /** Forgets those that are not among these items. */
    keep(items: readonly { id: string }[]) {
      if (!refused.size) return
      const ids = new Set(items.map(({ id }) => id))
      update([...refused.keys()].filter((id) => !ids.has(id)))
    },
  }
}

/** Whether a fault lies with the connection or the session, and not with what was sent. */
const sessionLike = ({ code, message }: BackendError): boolean =>
  !code || /^PGRST30\d$/.test(code) || /\bjwt\b|token/i.test(message)

interface OneByOne<Row> {
  landed: Row[]
  refused: { row: Row; error: BackendError }[]
}

/** Finds out which rows the cloud refuses, where it did not take them all together. */
export async function pushOneByOne<Row>(
  rows: readonly Row[],
  send: (row: Row) => PromiseLike<{ error: BackendError | null }>,
): Promise<OneByOne<Row>> {
  const outcome: OneByOne<Row> = { landed: [], refused: [] }
  let faults = 0
  for (const row of rows) {
    let error: BackendError | null
    try {
      error = (await send(row)).error
    } catch (thrown) {
      error = { message: messageOf(thrown), code: null }
    }
    if (!error) {
      outcome.landed.push(row)
      faults = 0
      continue
    }
    outcome.refused.push({ row, error })
    faults = sessionLike(error) ? faults + 1 : 0
    if (!outcome.landed.length && faults === TRANSIENT_AFTER) break
  }
  // Where nothing at all is accepted, no item is refused for what it holds.
  return outcome.landed.length ? outcome : { landed: [], refused: [] }
}
