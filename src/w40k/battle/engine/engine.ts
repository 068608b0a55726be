import { createStore } from 'zustand/vanilla'
import { memoize } from '@/basics/memoize'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import type { Roster } from '@/w40k/lists/records'
import { isCrusadeList } from '@/w40k/lists/rules/openPlay'
import type { BattleSession, SessionPatch } from '../records'
import { LAST_ROUND } from '../rules/positions'
import type { RowPriorities } from '../rules/rows/rowPriorities'
import type { BattleStore } from '../store/battleStore'
import { type Battle, type BattleChange, isLinked, NO_SESSION } from './battle'
import { randomCard, recordDraw } from './cards'
import { keepSecondary } from './discards'
import { BATTLE_OPERATIONS, BATTLE_QUERIES } from './features'
import { type BattleLink, IDLE_LINK, opponentAnsweredPatch, unlinkPatch } from './link'
import { CHANGE_PROPOSALS, type ChangeProposal, type LinkOutcome, pendingSetupRequest } from './proposals'

/** What the engine needs from the rest of the app. */
export interface EngineInputs {
  getRoster(id: string): Roster | undefined
  link: BattleLink
  priorities?: RowPriorities
  notify(title: string, message: string): void
}

type Operations = {
  [Name in keyof typeof BATTLE_OPERATIONS]: (typeof BATTLE_OPERATIONS)[Name] extends (
    battle: Battle,
    ...args: infer Args
  ) => BattleChange
    ? (...args: Args) => void
    : never
}
type Queries = { readonly [Name in keyof typeof BATTLE_QUERIES]: ReturnType<(typeof BATTLE_QUERIES)[Name]> }

export interface BattleEngine extends Operations, Queries, ReturnType<typeof actionsOf> {
  session: BattleSession | null
  /** Whether `undoLast` has anything to undo. */
  canUndo: boolean
  /** Increases whenever another window has changed the battle. */
  readings: number
}

/** Actions on the battle as a whole, which do more than change its session. */
function actionsOf(store: BattleStore, battle: () => Battle, notify: EngineInputs['notify']) {
  return {
    endBattle({ conceded, complete }: { conceded?: Side; complete?: boolean } = {}): string | undefined {
      const { session, roster, link } = battle()
      if (!store.data.getState().session) return undefined
      const patch: SessionPatch = { ...(conceded && { conceded }) }
      const { round, activeTurn, firstTurn } = session
      if (complete && round >= LAST_ROUND && activeTurn !== firstTurn)
        Object.assign(patch, { phase: 'end', maxRound: round, maxTurn: activeTurn, maxPhase: 'end' })
      const linked = isLinked(session)
      const id = store.endSession(patch, roster)
      if (id === undefined) {
        notify(
          tr('The battle is still open'),
          tr('It couldn’t be saved to your Battle Log. Nothing is lost: you can play on and end it later.'),
        )
        return undefined
      }
      if (linked && conceded === 'me') link.notifyConcede()
      if (linked) link.notifyEnd()
      return id
    },
    abandonBattle(): void {
      const { session, link } = battle()
      if (isLinked(session)) link.notifyEnd(true)
      store.cancelSession()
    },
    undoLast: (): boolean => !isLinked(battle().session) && store.undoSession(),
    goSolo(): void {
      const { session, link } = battle()
      if (!isLinked(session)) return
      link.notifySolo()
      // If the other phone is connected, the opponent has entered their scores there, so don't ask for them again. If
      // it was away, some may be missing.
      store.updateSession((now) => ({
        ...unlinkPatch(now),
        ...(link.connected && opponentAnsweredPatch(now)),
      }))
    },
    /** Records that a scoring form has been answered, even if it gave no points. */
    noteAnswer: (form: string): void =>
      store.updateSession(({ ticks }) => ({ ticks: { [form]: {}, ...ticks } }), false),
    /** Declines the swap that a drawn card offers. */
    keepSecondary: (name: string, side?: Side): void =>
      store.updateSession(() => keepSecondary(battle(), name, side), false),
    /**
     * Call this once the player has been asked for all scores that fell due while the other phone moved the battle on.
     */
    noteAsked: (): void => store.updateSession({ unaskedFrom: undefined }, false),
    reconnect: () => battle().link.reconnect(),
    answerRequest: (approved: boolean) => battle().link.answerRequest(approved),
    clearOutgoing: () => battle().link.clearOutgoing(),
    /** Draws a card for a side that uses physical cards. Returns the card, or null if there is none to draw. */
    drawRandomSecondary(side?: Side): string | null {
      const name = randomCard(battle(), side)
      if (name !== null) store.updateSession(() => recordDraw(battle(), name, side))
      return name
    },
  }
}

export type RunningEngine = ReturnType<typeof createBattleEngine>

/** Applies what players do to the battle in the store, and gives screens the battle as the rules see it. */
export function createBattleEngine(store: BattleStore) {
  let surroundings: EngineInputs = { getRoster: () => undefined, link: IDLE_LINK, notify: () => {} }

  /** The last known version of each list that an unfinished battle uses. */
  const played = new Map<string, Roster>()

  /**
   * The list of a battle, even if it has been deleted since. A Crusade's list changes whenever a battle is settled or
   * an army is mustered, so a resumed Crusade battle uses its own copy, with the units that fought it.
   */
  function rosterOf(id: string | undefined): Roster | undefined {
    if (id === undefined) return undefined
    const { keptList, endedAs } = store.data.getState().session ?? {}
    const kept = keptList?.id === id ? keptList : undefined
    if (kept && endedAs !== undefined && isCrusadeList(kept)) return kept
    const roster = surroundings.getRoster(id) ?? played.get(id) ?? kept
    if (roster) played.set(id, roster)
    return roster
  }

  const battleOf = (session: BattleSession): Battle => ({
    session,
    roster: rosterOf(session.rosterId),
    link: surroundings.link,
    priorities: surroundings.priorities,
  })
  const present = () => battleOf(store.data.getState().session ?? NO_SESSION)

  /** Applies a change to the current battle, and shows its notice if it has one. */
  function carryOut(work: (battle: Battle) => LinkOutcome): void {
    let outcome: LinkOutcome = {}
    store.updateSession((session) => {
      outcome = work(battleOf(session))
      return outcome.patch
    })
    const { notice } = outcome
    if (notice) surroundings.notify(notice.title, notice.message)
  }

  /** Makes a change once the other player has agreed, or at once if their phone isn't connected. */
  function propose({ request, ask, late, outcome }: ChangeProposal): void {
    const { link } = surroundings
    // Refuse even while the other phone is away: its answer to the open request would be applied on top of this change.
    if (link.outgoingRequest) return
    if (!link.connected)
      carryOut((battle) => {
        const { patch, notice } = outcome(battle)
        const changed = { ...patch, ...(late && { unsentSetup: late }) }
        return { patch: { ...changed, setupAsk: pendingSetupRequest(battle.session, changed) }, notice }
      })
    else {
      if (ask) store.updateSession({ setupAsk: ask }, false)
      link.propose(request, (verdict) => carryOut((battle) => outcome(battle, verdict)))
    }
  }

  const operations = Object.fromEntries(
    Object.entries(BATTLE_OPERATIONS).map(([name, operation]) => {
      const change = operation as (battle: Battle, ...args: unknown[]) => BattleChange
      const proposalOf = CHANGE_PROPOSALS[name as keyof typeof CHANGE_PROPOSALS] as
        | ((battle: Battle, ...args: unknown[]) => ChangeProposal | undefined)
        | undefined
      const act = (...args: unknown[]) => {
        if (proposalOf && isLinked(present().session)) {
          const proposal = proposalOf(present(), ...args)
          if (proposal) propose(proposal)
          return
        }
        // Apply the change to the latest session, so that two operations in one event don't overwrite each other.
        store.updateSession((session) => change(battleOf(session), ...args))
      }
      return [name, act]
    }),
  )
  const actions = actionsOf(store, present, (...texts) => surroundings.notify(...texts))

  const members = Object.defineProperties(
    { ...operations, ...actions },
    Object.fromEntries(
      Object.entries(BATTLE_QUERIES).map(([name, query]) => {
        const seen = memoize<Battle, unknown>(query)
        return [
          name,
          {
            get(this: { battle: Battle }) {
              return seen(this.battle)
            },
          },
        ]
      }),
    ),
  )

  function look(): BattleEngine {
    const { session, canUndo, readings } = store.data.getState()
    return Object.assign(Object.create(members), {
      session,
      readings,
      canUndo: canUndo && !(session && isLinked(session)),
      battle: battleOf(session ?? NO_SESSION),
    })
  }

  /**
   * Stores a copy of a deleted army list in each unfinished battle that uses it. Never remove the copy, even if the
   * list seems to exist: this window may not know yet that it was deleted.
   */
  function keepLists(): void {
    const withList = ({ rosterId = '', keptList }: BattleSession): SessionPatch | undefined => {
      const list = rosterOf(rosterId)
      const isSafe = surroundings.getRoster(rosterId) !== undefined || keptList?.id === rosterId
      return isSafe ? undefined : { keptList: list }
    }
    store.updateSession(withList, false)
    store.updateWaiting(withList)
  }

  const data = createStore(look)
  const show = () => {
    data.setState(look(), true)
    queueMicrotask(keepLists)
  }
  const end = store.data.subscribe((now, before) => {
    if (now.session !== before.session || now.canUndo !== before.canUndo) show()
    else if (now.waiting !== before.waiting) queueMicrotask(keepLists)
  })

  return {
    data,
    /**
     * Replaces the given inputs and updates what screens read from the engine. Call it when the player's lists, the
     * link to the other phone or the order of rules has changed.
     */
    surround(next: Partial<EngineInputs>): void {
      surroundings = { ...surroundings, ...next }
      show()
    },
    carryOut,
    rosterOf,
    stop: end,
  }
}
