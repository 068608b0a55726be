import { asRecord, asText } from '@/basics/readers'
import type { TextQueue } from '@/platform/textQueue'
import type { BattleSession } from '../records'
import { readBattle, sessionText } from './sessionText'

/** The battle that ended last, as it was before, for a player who takes the end back. */

interface EndedBattle {
  /** Of its record. */
  id: string
  session: BattleSession
}

const keyOf = (identity: string) => `quorvel.endedBattle.v1:${identity}`

function readEnded(text: string | null | undefined): EndedBattle | undefined {
  const stored = asRecord(JSON.parse(text ?? 'null'))
  const [id, battle] = [asText(stored?.id), asText(stored?.battle)]
  const session = battle && readBattle(battle, null)?.session
  return id && session ? { id, session } : undefined
}

export function createEndedBattle(queue: TextQueue, onRead: () => void) {
  let ended: EndedBattle | undefined
  let key = ''
  return {
    get: () => ended,
    keep(next: EndedBattle | undefined): void {
      ended = next
      queue.put(key, next ? () => JSON.stringify({ id: next.id, battle: sessionText(next.session) }) : null)
    },
    /** Takes up that of a user. */
    async follow(identity: string): Promise<void> {
      const own = keyOf(identity)
      key = own
      ended = undefined
      try {
        const [text] = await queue.read([own])
        if (key !== own || ended) return
        ended = readEnded(text)
        onRead()
      } catch (error) {
        console.warn('The last battle could not be read', error)
      }
    },
  }
}
