/*
 * Keeps a stored list of the ids of battles still to be reported, so that a report outlives a
 * closed app. `tell` notes the battle, sends it and strikes it off once `tellService` returns
 * true. `tellAgain` goes through the ids that are left and takes each battle from the log, so a
 * retry sends its current scores.
 */
import { isListOf, isNumber, isText, rowOf } from '@/basics/readers'
import type { TextStore } from '@/platform/textStore'
import type { BattleRecord } from '../records'
import { tellService } from './tellService'

/** Battles that end without a connection: the service hears of them later. */

const KEY = 'quorvel.untoldBattles.v1'
const KEPT_MS = 7 * 86_400_000

interface Untold {
  id: string
  since: number
}

const isUntold = isListOf(rowOf({ id: isText, since: isNumber }))

/**
 * Missing, unparsable or misshapen text counts as an empty list, and the next `change` then
 * overwrites it.
 */
function readUntold(text: string | null): Untold[] {
  try {
    const rows: unknown = JSON.parse(text ?? '[]')
    return isUntold(rows) ? (rows as Untold[]).filter(({ since }) => Date.now() - since < KEPT_MS) : []
  } catch {
    return []
  }
}

export function createTeller(storage: TextStore, log: () => readonly BattleRecord[]) {
  // A failed edit is only logged, so `tell` still sends a battle that it couldn't note.
  const change = (next: (untold: Untold[]) => Untold[]) =>
    storage
      .edit([KEY], ([text = null]) => {
        const rows = next(readUntold(text))
        return [[KEY, rows.length ? JSON.stringify(rows) : null]]
      })
      .catch((error) => console.warn('Battles to tell of later were not noted', error))
  const others = (battle: BattleRecord, untold: Untold[]) => untold.filter(({ id }) => id !== battle.id)

  async function tell(battle: BattleRecord): Promise<void> {
    const since = Date.now()
    let again = false
    // First, since the app may be closed before the service answers.
    await change((untold) => {
      again = untold.some(({ id }) => id === battle.id)
      // Replacing the entry keeps one for each battle and restarts its seven days.
      return [...others(battle, untold), { id: battle.id, since }]
    })
    if (await tellService(battle, again ? log() : undefined)) await change((untold) => others(battle, untold))
  }

  let running = false
  /** Tells again of each battle that the service has not heard of. */
  async function tellAgain(): Promise<void> {
    if (running) return
    running = true
    try {
      // Each strike reads the list afresh, so battles that `tell` notes during this loop aren't
      // lost.
      for (const { id } of readUntold(await storage.get(KEY))) {
        // The entry of a battle deleted from the log stays until it expires.
        const battle = log().find((logged) => logged.id === id)
        if (battle && (await tellService(battle, log()))) await change((untold) => others(battle, untold))
      }
    } catch (error) {
      console.warn('Battles to tell of could not be read', error)
    } finally {
      running = false
    }
  }
  return { tell, tellAgain }
}
