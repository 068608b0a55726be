import { asRecord, asText } from '@/basics/readers'
import { saveUndo, sessionHead } from '@/battle/undoHistory'
import { afterNextPaint } from '@/platform/afterNextPaint'
import type { TextQueue } from '@/platform/textQueue'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { ANON } from '@/sync/signedOut'
import type { BattleSession } from '../records'
import { readBattle, serializeSession } from './sessionText'

// The last ended battle as it was before it ended, so that the player can resume it.

interface EndedBattle {
  /** Id of the battle's record. */
  id: string
  session: BattleSession
  /** The battle's undo history. */
  steps: readonly BattleSession[]
}

const keyOf = (identity: string) => `quorvel.endedBattle.v1:${identity}`

function readEnded(text: string): EndedBattle | undefined {
  try {
    const stored = asRecord(JSON.parse(text))
    const [id, battle] = [asText(stored?.id), asText(stored?.battle)]
    const kept = battle && readBattle(battle, asText(stored?.undo) ?? null)
    return id && kept ? { id, ...kept } : undefined
  } catch {
    return undefined
  }
}

function endedText({ session, steps, ...others }: EndedBattle): string {
  const battle = serializeSession(session)
  return JSON.stringify({ ...others, battle, undo: saveUndo(steps, session, sessionHead(battle)) })
}

export function createEndedBattle(queue: TextQueue, onRead: () => void) {
  let ended: EndedBattle | undefined
  /** The stored text, parsed only when a page asks for it: most starts of the app don't need it. */
  let unread: string | null | undefined
  let key = ''

  /** Loads the user's last battle. If there is none, takes over the one that ended while signed out. */
  async function read(): Promise<void> {
    const own = key
    ended = undefined
    unread = undefined
    try {
      const [text, signedOut] = await queue.read([own, keyOf(ANON)])
      if (key !== own || ended) return
      unread = text || signedOut
      if (!text && signedOut) {
        queue.put(own, signedOut)
        queue.put(keyOf(ANON), null)
      }
      onRead()
    } catch (error) {
      console.warn('The last battle could not be read', error)
    }
  }

  return {
    /** Reads the last battle again when another window has ended one, until `stop` is called. */
    stop: onOtherWindow((message) => {
      if ((message as { store: string }).store === key) void read()
    }),
    get(): EndedBattle | undefined {
      const text = unread
      unread = undefined
      if (text) ended = readEnded(text)
      return ended
    },
    keep(next: EndedBattle | undefined): void {
      ended = next
      unread = undefined
      const store = key
      queue.put(store, next ? () => endedText(next) : null)
      afterNextPaint(() => void queue.flush().then(() => tellOtherWindows({ store })))
    },
    /** Switches to the last battle of another user. */
    follow(identity: string): Promise<void> {
      key = keyOf(identity)
      return read()
    },
  }
}
