import { createStore } from 'zustand/vanilla'
import type { TextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { sideKey } from '@/sync/savedItems'
import { newLateKey } from '@/sync/shelf'
import { onForeground } from '@/sync/times'
import type { BattleSession } from '../records'
import { readBattle, sessionText } from './sessionText'
import { createUndoHistory, saveUndo, sessionHead } from './undoHistory'

const NAME = 'quorvel.battleSession'
const OLD_KEY = `${NAME}.v1`
const LATE_KEYS = `${NAME}.late.v1.`

const keyOf = (identity: string) => `${OLD_KEY}:${identity}`
const undoKeyOf = (key: string) => key.replace('battleSession', 'battleUndo')

export interface RunningBattle {
  /** Whose battle it is. */
  identity: string | null
  session: BattleSession | null
  canUndo: boolean
  loaded: boolean
}

/**
 * Owns the battle that is being played, with the way back through its changes. `putAside` keeps a battle that has to
 * give way to a newer one.
 */
export function createRunningBattle(
  storage: Pick<TextStore, 'keys'>,
  queue: TextQueue,
  putAside: (session: BattleSession) => void,
) {
  const data = createStore<RunningBattle>(() => ({
    identity: null,
    session: null,
    canUndo: false,
    loaded: false,
  }))
  const history = createUndoHistory<BattleSession>()
  let loads = 0
  /** Where the battle is kept. Until the stored one has been read, that is a key of its own. */
  let key = ''
  const isRead = () => !key.startsWith(LATE_KEYS)

  function show(session: BattleSession | null): void {
    data.setState({ session, canUndo: history.depth() > 0 })
  }

  /** The texts are made when they are written, once for all changes of one event. */
  function put(at: string, session: BattleSession | null): void {
    const steps = history.list()
    queue.put(at, session && (() => sessionText(session)))
    queue.put(undoKeyOf(at), session && (() => saveUndo(steps, session, sessionHead(sessionText(session)))))
  }

  function change(session: BattleSession | null): void {
    const { identity } = data.getState()
    show(session)
    if (!key || !identity) return
    put(key, session)
    if (!isRead()) {
      void load(identity)
      return
    }
    // What another window has stored meanwhile is older.
    loads += 1
    setTimeout(() => void queue.flush().then(() => tellOtherWindows({ store: NAME, identity })))
  }

  /** The battle kept under a key. What cannot be read as one is kept aside. */
  async function read(at: string) {
    const [text = null] = await queue.read([at])
    if (text === null) return []
    // The steps fit this very text alone, so they are no reason to go without the battle.
    const [undoText = null] = await queue.read([undoKeyOf(at)]).catch(() => [])
    const battle = readBattle(text, undoText)
    if (!battle) queue.put(sideKey(at), text)
    return battle ? [{ ...battle, at }] : []
  }

  async function load(identity: string): Promise<void> {
    const own = ++loads
    const home = keyOf(identity)
    try {
      const late = (await storage.keys(LATE_KEYS)).filter((name) => name.endsWith(`:${identity}`))
      if (!isRead()) late.push(key)
      const kept = await read(home)
      if (!kept.length) kept.push(...(await read(OLD_KEY)))
      for (const name of new Set(late)) kept.push(...(await read(name)))
      if (own !== loads) return
      kept.sort((a, b) => b.session.startedAt.localeCompare(a.session.startedAt))
      const [newest, ...others] = kept
      key = home
      history.load(newest?.steps ?? [])
      show(newest?.session ?? null)
      data.setState({ loaded: true })
      // All of this is stored together.
      for (const { session } of others) putAside(session)
      for (const { at } of kept) if (at !== home) put(at, null)
      if (newest && newest.at !== home) put(home, newest.session)
    } catch (error) {
      console.warn('The running battle could not be read', error)
      if (own === loads) data.setState({ loaded: true })
    }
  }

  const readAgain = () => {
    const { identity } = data.getState()
    if (identity && !isRead()) void load(identity)
  }
  const endForeground = onForeground(readAgain)
  const endWindows = onOtherWindow((message) => {
    const { store, identity } = message as { store: string; identity: string }
    if (store === NAME && identity === data.getState().identity) void load(identity)
  })

  return {
    data,
    /** Takes up the battle of a user. */
    follow(identity: string): void {
      if (identity === data.getState().identity) return
      key = newLateKey(NAME, identity)
      history.clear()
      data.setState({ identity, session: null, canUndo: false, loaded: false })
      void load(identity)
    },
    start(session: BattleSession): void {
      history.clear()
      change(session)
    },
    update(next: (session: BattleSession) => BattleSession): void {
      const { session } = data.getState()
      const changed = session && next(session)
      if (!changed || changed === session) return
      // A linked battle has no way back: neither behind what another phone has said, nor to a link that has ended.
      if (session.roomCode === undefined) history.push(session)
      change(changed)
    },
    undo(): boolean {
      const before = history.pop()
      if (before) change(before)
      return before !== undefined
    },
    close(): void {
      history.clear()
      change(null)
    },
    stop(): void {
      endForeground()
      endWindows()
    },
  }
}
