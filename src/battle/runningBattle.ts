import { createStore } from 'zustand/vanilla'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { createSerialQueue } from '@/platform/serialQueue'
import type { TextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { reportDamagedData } from '@/sync/damage'
import { sideKey } from '@/sync/savedItems'
import { ANON, autoAdoptsSignedOutData } from '@/sync/signedOut'
import { onForeground } from '@/sync/times'
import { newTemporaryKey, newWaitingBattleKey, waitingBattleKeyPrefix } from '@/sync/userItemData'
import { createUndoHistory, saveUndo, sessionHead } from './undoHistory'

/** A battle as stored on the device, with its undo steps. */
interface KeptBattle<Session> {
  /** Storage key of the battle. */
  at: string
  session: Session
  steps: readonly Session[]
}

export interface RunningBattleState<Session> {
  /** The user whose battle it is. */
  identity: string | null
  session: Session | null
  /** Other unfinished battles that the player can resume, such as one begun before signing in. */
  waiting: readonly KeptBattle<Session>[]
  canUndo: boolean
  loaded: boolean
  /** Counts how often the battle was read from the device, for example after a change in another window. */
  readings: number
}

/** How a game stores its battles. */
export interface BattleStoreConfig<Session> {
  /**
   * The name of the store, used in messages to other windows and in the storage keys of additional battles, such as
   * those on hold.
   */
  name: string
  keyOf(identity: string): string
  /** Storage key of the undo steps of the battle that is stored under `key`. */
  undoKeyOf(key: string): string
  /** Storage key under which earlier versions kept the battle. */
  oldKey?: string
  /** Reads a stored battle with its earlier states, oldest first; undefined if the text can't be read. */
  read(text: string, undoText: string | null): { session: Session; steps: Session[] } | undefined
  write(session: Session): string
  /** When the battle began. If a user has two battles, the later one stays the current one. */
  startedAt(session: Session): string
  /** Whether the player can undo the change from `before` to `now`. */
  keepsStep(before: Session, now: Session): boolean
}

/** Owns the current battle and its undo history. `putAside` stores a battle that has to give way to a newer one. */
export function createRunningBattle<Session extends object>(
  config: BattleStoreConfig<Session>,
  storage: Pick<TextStore, 'keys'>,
  queue: TextQueue,
  putAside: (session: Session) => void,
) {
  const { name, undoKeyOf } = config
  const lateKeys = `${name}.late.v1.`
  const data = createStore<RunningBattleState<Session>>(() => ({
    identity: null,
    session: null,
    waiting: [],
    canUndo: false,
    loaded: false,
    readings: 0,
  }))
  const history = createUndoHistory<Session>()
  const inTurn = createSerialQueue()
  let loads = 0
  /**
   * Taps made while the stored battle is being read again. They are applied afterwards, since another window may have
   * changed the battle.
   */
  let early: (() => void)[] | undefined
  /** Storage key of the battle: a temporary one until the stored battle has been read. */
  let key = ''
  const isRead = () => !key.startsWith(lateKeys)

  function show(session: Session | null, others: Partial<RunningBattleState<Session>> = {}): void {
    data.setState({ ...others, session, canUndo: history.depth() > 0 })
  }

  /**
   * Queues the battle and its undo steps for storage. They are serialised only when written, once for all changes of
   * one event.
   */
  function put(at: string, session: Session | null, steps = history.list()): void {
    queue.put(at, session && (() => config.write(session)))
    queue.put(undoKeyOf(at), session && (() => saveUndo(steps, session, sessionHead(config.write(session)))))
  }

  function change(session: Session | null): void {
    const { identity } = data.getState()
    show(session)
    if (!key || !identity) return
    put(key, session)
    if (!isRead()) {
      void load(identity)
      return
    }
    // Make any running `load` discard its result, since this change is newer than the stored battle.
    loads += 1
    catchUp()
    afterNextPaint(() => void queue.flush().then(() => tellOtherWindows({ store: name, identity })))
  }

  function catchUp(): void {
    const taps = early ?? []
    early = undefined
    for (const tap of taps) tap()
  }

  function update(next: (session: Session) => Session, isStep = true): void {
    if (early) {
      early.push(() => update(next, isStep))
      return
    }
    const { session } = data.getState()
    const changed = session && next(session)
    if (!changed || changed === session) return
    if (isStep && config.keepsStep(session, changed)) history.push(session)
    change(changed)
  }

  /** The battle stored under a key, if there is one. Unreadable text is moved to another key. */
  async function read(at: string): Promise<KeptBattle<Session>[]> {
    const [text = null] = await queue.read([at])
    if (text === null) return []
    // A battle can do without its undo steps, so a failure to read them is ignored.
    const [undoText = null] = await queue.read([undoKeyOf(at)]).catch(() => [])
    const battle = config.read(text, undoText)
    if (battle) return [{ ...battle, at }]
    queue.put(await sideKey(storage, at), text)
    queue.put(at, null)
    reportDamagedData()
    return []
  }

  /** All battles of a user, the newest first. */
  async function readAll(identity: string) {
    const late = (await storage.keys(lateKeys)).filter((kept) => kept.endsWith(`:${identity}`))
    if (identity === data.getState().identity && !isRead()) late.push(key)
    const kept = await read(config.keyOf(identity))
    if (!kept.length && config.oldKey) kept.push(...(await read(config.oldKey)))
    for (const at of new Set(late)) kept.push(...(await read(at)))
    return kept.sort((a, b) => config.startedAt(b.session).localeCompare(config.startedAt(a.session)))
  }

  async function readWaiting(identity: string) {
    const keys = (await storage.keys(waitingBattleKeyPrefix(name))).filter((kept) =>
      kept.endsWith(`:${identity}`),
    )
    return (await Promise.all(keys.map(read))).flat()
  }

  /**
   * Reads the stored battle again. A window that the browser had frozen gets the messages about all changes at once,
   * and only reads the battle after the last one.
   */
  function load(identity: string): Promise<void> {
    const own = ++loads
    if (isRead()) early ??= []
    return inTurn(async () => {
      if (own === loads) await readStored(identity, own)
      if (own === loads) catchUp()
    })
  }

  async function readStored(identity: string, own: number): Promise<void> {
    const home = config.keyOf(identity)
    try {
      const kept = await readAll(identity)
      const isSignedOut = home === config.keyOf(ANON)
      const signedOut = isSignedOut ? [] : await readAll(ANON)
      // A battle begun before signing in moves to the account, or waits if the account already has a battle.
      if (autoAdoptsSignedOutData(identity, kept.length)) kept.push(...signedOut.splice(0, 1))
      const waiting = [...signedOut, ...(await readWaiting(identity))]
      if (!isSignedOut) waiting.push(...(await readWaiting(ANON)))
      if (own !== loads) return
      const [newest, ...others] = kept
      key = home
      history.load(newest?.steps ?? [])
      show(newest?.session ?? null, { waiting, loaded: true, readings: data.getState().readings + 1 })
      // Queue all these writes in one go, so that they are stored together or not at all.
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
    if (store === name && identity === data.getState().identity) void load(identity)
  })

  return {
    data,
    /** Earlier states of the battle, oldest first. */
    steps: history.list,
    /**
     * Immediately applies taps that are waiting for the stored battle to be read again. Call this before ending the
     * battle, whose record would otherwise lack them.
     */
    catchUp,
    /** Switches to the battle of a user. */
    follow(identity: string): void {
      if (identity === data.getState().identity) return
      key = newTemporaryKey(name, identity)
      history.clear()
      data.setState({ identity, session: null, waiting: [], canUndo: false, loaded: false })
      void load(identity)
    },
    /** Starts a battle, or continues one from the given state. `steps` are then the states before it, oldest first. */
    start(session: Session, steps: readonly Session[] = []): void {
      history.load(steps)
      change(session)
    },
    /** With `isStep` false, the change doesn't become an undo step. */
    update,
    /** Changes all battles on hold, which the player can resume. */
    updateWaiting(next: (session: Session) => Session): void {
      const { waiting } = data.getState()
      const changed = waiting.map((battle) => ({ ...battle, session: next(battle.session) }))
      const isSame = (battle: KeptBattle<Session>, at: number) => battle.session === waiting[at]?.session
      if (changed.every(isSame)) return
      for (const { at, session, steps } of changed) put(at, session, steps)
      data.setState({ waiting: changed })
    },
    /** Undoes the last step. `keep` copies whatever must not be undone into the earlier state. */
    undo(keep = (before: Session, _now: Session): Session => before): boolean {
      const { session } = data.getState()
      const before = history.pop()
      if (before) change(session ? keep(before, session) : before)
      return before !== undefined
    },
    close(): void {
      history.clear()
      change(null)
    },
    /** Resumes a waiting battle, with `changed` applied to all its states; the current one then waits in its place. */
    takeUp(next: KeptBattle<Session>, changed = (waited: Session): Session => waited): void {
      const { identity, session, waiting } = data.getState()
      if (!identity || !isRead() || !waiting.includes(next)) return
      const left = waiting.filter((battle) => battle !== next)
      if (session) {
        const at = newWaitingBattleKey(name, identity)
        left.push({ at, session, steps: history.list() })
        put(at, session)
      }
      put(next.at, null)
      data.setState({ waiting: left })
      history.load(next.steps.map(changed))
      change(changed(next.session))
    },
    stop(): void {
      endForeground()
      endWindows()
    },
  }
}
