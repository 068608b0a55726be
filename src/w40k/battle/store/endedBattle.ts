import { asRecord, asText } from '@/basics/readers'
import type { TextQueue } from '@/platform/textQueue'
import type { BattleSession } from '../records'
import { readBattle, sessionText } from './sessionText'
import type { SetupDraft } from './setupDraft'

/** The battle that ended last, as it was before, for a player who takes the end back. */

interface EndedBattle {
  /** Of its record. */
  id: string
  session: BattleSession
  /** For the next battle, before this one was gone on with. */
  prepared?: SetupDraft
}

const keyOf = (identity: string) => `quorvel.endedBattle.v1:${identity}`

function readEnded(text: string | null | undefined): EndedBattle | undefined {
  const stored = asRecord(JSON.parse(text ?? 'null'))
  const [id, battle] = [asText(stored?.id), asText(stored?.battle)]
  const session = battle && readBattle(battle, null)?.session
  return id && session ? { id, session, prepared: asRecord(stored?.prepared) } : undefined
}

export function createEndedBattle(queue: TextQueue, onRead: () => void) {
  let ended: EndedBattle | undefined
  let key = ''
  return {
    get: () => ended,
    keep(next: EndedBattle | undefined): void {
      ended = next
      const text = ({ session, ...others }: EndedBattle) =>
        JSON.stringify({ ...others, battle: sessionText(session) })
      queue.put(key, next ? () => text(next) : null)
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
