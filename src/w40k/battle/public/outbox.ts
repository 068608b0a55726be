import { isListOf, isNumber, isText, rowOf } from '@/basics/readers'
import type { TextStore } from '@/platform/textStore'
import type { BattleRecord } from '../records'
import { submitBattle } from './submitBattle'

// Keeps track of battles that ended offline, to report them later.

const KEPT_MS = 7 * 86_400_000

interface UnsentBattle {
  id: string
  since: number
}

const isUnsentBattles = isListOf(rowOf({ id: isText, since: isNumber }))

function readUnsent(text: string | null): UnsentBattle[] {
  try {
    const rows: unknown = JSON.parse(text ?? '[]')
    return isUnsentBattles(rows)
      ? (rows as UnsentBattle[]).filter(({ since }) => Date.now() - since < KEPT_MS)
      : []
  } catch {
    return []
  }
}

/** `send` returns whether the service has received the battle. Battles still to be sent are stored under `key`. */
export function createOutbox(
  storage: TextStore,
  log: () => readonly BattleRecord[],
  send: typeof submitBattle = submitBattle,
  key = 'quorvel.untoldBattles.v1',
) {
  const change = (next: (untold: UnsentBattle[]) => UnsentBattle[]) =>
    storage
      .edit([key], ([text = null]) => {
        const rows = next(readUnsent(text))
        return [[key, rows.length ? JSON.stringify(rows) : null]]
      })
      .catch((error) => console.warn('Battles to tell of later were not noted', error))
  const others = (battle: BattleRecord, untold: UnsentBattle[]) => untold.filter(({ id }) => id !== battle.id)

  async function tell(battle: BattleRecord): Promise<void> {
    const since = Date.now()
    // Store the id first: the app may be closed before the service answers.
    await change((untold) => [...others(battle, untold), { id: battle.id, since }])
    if (await send(battle)) await change((untold) => others(battle, untold))
  }

  async function tellOfEach(): Promise<ReadonlySet<string>> {
    const left = new Set<string>()
    try {
      for (const { id } of readUnsent(await storage.get(key))) {
        const battle = log().find((logged) => logged.id === id)
        if (battle && (await send(battle))) await change((untold) => others(battle, untold))
        else left.add(id)
      }
    } catch (error) {
      console.warn('Battles to tell of could not be read', error)
    }
    return left
  }

  let running: Promise<ReadonlySet<string>> | undefined
  /** Sends every battle that the service hasn't received yet. Returns the ids of those that still have to be sent. */
  function tellAgain(): Promise<ReadonlySet<string>> {
    running ??= tellOfEach().finally(() => {
      running = undefined
    })
    return running
  }
  return { tell, tellAgain }
}
