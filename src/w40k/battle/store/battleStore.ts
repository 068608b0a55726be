import { createStore } from 'zustand/vanilla'
import { withFields } from '@/basics/fields'
import { memoize } from '@/basics/memoize'
import { clockTotals } from '@/battle/clock'
import { currentClock, pauseClock } from '@/battle/clockStore'
import { createRunningBattle } from '@/battle/runningBattle'
import { createSignal } from '@/platform/signal'
import type { TextStore } from '@/platform/textStore'
import { createSyncedStore, type ItemCloud } from '@/sync/syncedStore'
import { editTimeLaterThan } from '@/sync/times'
import type { Roster } from '@/w40k/lists/records'
import type { BattleRecord, BattleSession, SessionPatch } from '../records'
import { applySessionPatch, type SessionChange } from '../rules/sessionPatch'
import {
  correctedScores,
  fieldsKeptFromRecord,
  genBattleId,
  listAsPlayed,
  type NewBattleRecord,
  recordFromSession,
} from './battleRecord'
import { createEndedBattle } from './endedBattle'
import { BATTLE_ITEM_KIND, battleCloud } from './savedBattles'
import { BATTLE_STORE_CONFIG } from './sessionText'
import { clearSetupDraft, getSetupDraft } from './setupDraft'

export type BattleStore = ReturnType<typeof createBattleStore>
export type BattlesState = ReturnType<BattleStore['data']['getState']>

const newestFirst = memoize((records: BattleRecord[]) =>
  [...records].sort((a, b) => {
    const [later, earlier] = [b.date + b.createdAt, a.date + a.createdAt]
    return later === earlier ? 0 : later > earlier ? 1 : -1
  }),
)

/** Whether the patch sets the scores. After that, the other phone no longer changes them. */
const settlesScores = (patch: Partial<BattleRecord>): boolean =>
  (['myScore', 'opponentScore', 'result'] as const).some((field) => field in patch)

const isNoted = (patch: Partial<BattleRecord>): boolean => 'notes' in patch || 'title' in patch

const isNewNote = ({ notes }: BattleRecord, patch: Partial<BattleRecord>): boolean =>
  'notes' in patch && patch.notes !== notes

/** The battle log of the present user and the battle that is being played. */
export function createBattleStore(storage: TextStore, cloud: ItemCloud<BattleRecord> = battleCloud) {
  const log = createSyncedStore(storage, BATTLE_ITEM_KIND, cloud)
  const logged = createSignal<BattleRecord>()
  const rescored = createSignal<BattleRecord>()
  const running = createRunningBattle(BATTLE_STORE_CONFIG, storage, log.queue, (session) =>
    keepRecord(session, recordOf(session)),
  )
  const ended = createEndedBattle(log.queue, () => show())
  /** Battle records as they were before another device changed or deleted them just now. */
  let overtaken: readonly BattleRecord[] = []

  const recordOf = (session: BattleSession, roster?: Roster): NewBattleRecord => ({
    ...recordFromSession(session),
    clock: clockTotals(currentClock(), session.startedAt, Date.now()),
    ...listAsPlayed(roster),
  })

  /** Adds a record. `former` is the id of an earlier record of the same battle that is no longer in the log. */
  function addBattle(fields: NewBattleRecord, former?: string, id = former ?? genBattleId()): string {
    const now = new Date().toISOString()
    // A record that replaces a deleted one needs a later time than the deletion, or it would be deleted too.
    const { items, pending, seen } = log.data.getState()
    const gone = pending.find((deletion) => deletion.id === former)?.at
    const updatedAt = former ? editTimeLaterThan(editTimeLaterThan(gone ?? seen.get(former)?.version)) : now
    const scoredAt = former && updatedAt
    const record = withFields<BattleRecord>({ ...fields, scoredAt, id, createdAt: now, updatedAt })
    log.change({ items: [record, ...items] })
    logged.emit(record)
    return record.id
  }

  /**
   * Adds the battle to the log, or updates its record. A resumed battle keeps its id, even if its record was deleted.
   */
  function keepRecord({ endedAs, recordId }: BattleSession, fields: NewBattleRecord): string {
    const id = endedAs ?? recordId
    const known = id && log.get(id)
    if (!known) return addBattle(fields, endedAs, id)
    const last = ended.get()
    operations.updateBattle(known.id, {
      ...fields,
      ...fieldsKeptFromRecord(known, fields),
      ...(last?.id === known.id && correctedScores(known, fields, last.session)),
    })
    return known.id
  }

  /**
   * Restores a record that another device has deleted while the player was editing it on this one: the edit is later.
   */
  function bringBack(id: string): void {
    const deleted = overtaken.find((record) => record.id === id)
    if (!deleted) return
    const { items, seen } = log.data.getState()
    log.change({ items: [{ ...deleted, updatedAt: editTimeLaterThan(seen.get(id)?.version) }, ...items] })
  }

  /** Stops the clock of a battle that is over or has to wait. */
  function stopClock({ startedAt }: BattleSession): void {
    if (currentClock()?.battle === startedAt) pauseClock(startedAt)
  }

  function close(): void {
    const { prepared } = running.data.getState().session ?? {}
    running.close()
    clearSetupDraft(prepared)
  }

  /**
   * Ends the battle and logs it, in one write. Returns the record's id. If no record can be made, the battle goes on.
   */
  function endSession(patch: SessionPatch = {}, roster?: Roster): string | undefined {
    running.catchUp()
    const { session } = running.data.getState()
    if (!session) return undefined
    try {
      const id = keepRecord(session, recordOf(applySessionPatch(session, patch), roster))
      stopClock(session)
      const steps = running.steps()
      close()
      // Keep a copy of the list with the battle: the list itself may be deleted later.
      const played = roster ? { ...session, keptList: roster } : session
      // A linked battle can't be resumed: the other phone has heard of its end.
      ended.keep(session.roomCode === undefined ? { id, session: played, steps } : undefined)
      return id
    } catch (error) {
      console.warn('No record could be made of the battle', error)
      return undefined
    }
  }

  const operations = {
    getBattle: log.get,
    /** Moves games logged while signed out to the account, or leaves them where they are. */
    answerOffer: log.answerOffer,
    addBattle,
    updateBattle(id: string, patch: Partial<BattleRecord>): void {
      if (isNoted(patch) && !log.get(id)) bringBack(id)
      log.replace(id, (record, updatedAt) =>
        withFields(record, {
          ...(settlesScores(patch) && {
            awaitsOpponent: undefined,
            followsOpponent: undefined,
            scoredAt: updatedAt,
          }),
          ...(isNewNote(record, patch) && { noteEdits: [...(record.noteEdits ?? []), updatedAt] }),
          ...patch,
          id,
          updatedAt,
        }),
      )
      const record = log.get(id)
      if (record && settlesScores(patch)) rescored.emit(record)
    },
    deleteBattle(id: string): void {
      const record = log.get(id)
      overtaken = []
      if (record) log.remove(record)
    },
    startSession: (session: BattleSession, steps?: readonly BattleSession[]): void =>
      running.start({ ...session, recordId: genBattleId() }, steps),
    /** Pass false for `isStep` if the change isn't one that the player would undo. */
    updateSession: (change: SessionChange, isStep?: boolean) =>
      running.update((session) => applySessionPatch(session, change), isStep),
    /** Applies a change to every unfinished battle except the current one. */
    updateWaiting: (change: SessionChange) =>
      running.updateWaiting((session) => applySessionPatch(session, change)),
    undoSession: running.undo,
    endSession,
    /** Whether the battle behind this record can be resumed. */
    canReopen: (id: string): boolean => running.data.getState().session === null && ended.get()?.id === id,
    reopenBattle(id: string): void {
      const battle = operations.canReopen(id) && ended.get()
      if (!battle) return
      const prepared = getSetupDraft() ?? undefined
      clearSetupDraft()
      const { keptList } = battle.session
      const asEnded = (session: BattleSession) => ({ ...session, keptList, endedAs: id, prepared })
      running.start(asEnded(battle.session), battle.steps.map(asEnded))
    },
    cancelSession: close,
    takeUpBattle(next: Parameters<typeof running.takeUp>[0]): void {
      const { session } = running.data.getState()
      if (session) stopClock(session)
      // The choices for the next battle. While a battle is running, they are kept with it.
      const prepared = session ? session.prepared : (getSetupDraft() ?? undefined)
      clearSetupDraft()
      running.takeUp(next, (waited) => ({ ...waited, prepared }))
    },
    /**
     * Closes the battle because a teammate tracks it. This phone returns to the setup, from which the player can follow
     * the teammate's battle.
     */
    giveWay: running.close,
  }

  const view = () => {
    const { items, trouble, loaded, offer } = log.data.getState()
    const { session, waiting, canUndo, readings, loaded: read } = running.data.getState()
    const battles = newestFirst(items)
    return {
      ...operations,
      battles,
      session,
      waiting,
      canUndo,
      readings,
      trouble,
      offer,
      loaded: loaded && read,
    }
  }
  const data = createStore(view)
  const show = () => data.setState(view())
  const ends = [
    ended.stop,
    log.data.subscribe(show),
    running.data.subscribe(show),
    // Switch to another user only after the log: otherwise, a battle could be added to the wrong user's log.
    log.on((event) => {
      overtaken = event.type === 'overtaken' ? event.items : []
      const { identity } = log.data.getState()
      if (event.type !== 'opened' || !identity) return
      running.follow(identity)
      void ended.follow(identity)
    }),
  ]

  return {
    data,
    ...operations,
    follow: log.follow,
    /** Subscribes to battles that this device adds to the log. */
    onLogged: logged.on,
    /** Subscribes to logged battles whose final scores arrive, or change later. */
    onRescored: rescored.on,
    onPulled: log.onPulled,
    /** Resolves when all changes so far are on the device, or were refused. */
    saved: log.saved,
    stop(): void {
      for (const end of ends) end()
      running.stop()
      log.stop()
    },
  }
}
