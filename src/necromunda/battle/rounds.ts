import { withFields } from '@/basics/fields'
import {
  type ActingSide,
  canUndo,
  countTheirActivation,
  currentTurn,
  hadActivated,
  passTurn,
  theirActivationsInRound,
  theirReadyCount,
  undoLast,
  withFallenEnemy,
  withLaterFallenEnemies,
  withoutLastFallen,
} from '@/battle/activations'
import { isManualTracking } from '@/prefs/trackingMode'
import type { NecroBattle, NecroCrewEntry } from '../lists/records'
import { changeCrewEntry, type FightersById, isOffTable } from './crew'
import { THEIR_CREW_MAX } from './startBattle'

// A round of a battle: who has priority, and whose turn it is to activate.

export type NecroBattleStep = NonNullable<NecroBattle['step']>

/** The current step. Battles that don't record one are in the action phase. */
export const stepOf = ({ step = 'action' }: NecroBattle): NecroBattleStep => step

export const setStep = (battle: NecroBattle, step: NecroBattleStep): NecroBattle => ({ ...battle, step })

export const setPriority = (battle: NecroBattle, priority: ActingSide): NecroBattle =>
  battle.priority === priority ? battle : { ...battle, priority }

/** Begins the action phase. The side with priority has the first turn. */
export const beginAction = (battle: NecroBattle): NecroBattle =>
  battle.priority
    ? { ...battle, step: 'action', turn: battle.priority, theirActivations: 0, acted: [], theirFallen: [] }
    : battle

/** Starts the next round: readies everybody, and lets the reminders come up again. */
export function nextRound(battle: NecroBattle): NecroBattle {
  const { priority, turn: _, activeId: __, activeStart: ___, ...rest } = battle
  const { theirActivations, acted, theirFallen, seen, crew } = battle
  const activated = crew.flatMap((entry) => (entry.activated ? entry.fighterId : []))
  return {
    ...rest,
    lastRound: withFields({ activated, priority, theirActivations, acted, theirFallen, seen }),
    round: battle.round + 1,
    ...(battle.round === 1 && { first: crew.map(({ fighterId }) => fighterId) }),
    crew: battle.crew.map((entry) => (entry.activated ? { ...entry, activated: false } : entry)),
    theirActivations: 0,
    acted: [],
    theirFallen: [],
    seen: [],
    ...(!isManualTracking(battle) && { step: 'priority' }),
  }
}

/**
 * Goes back to the previous round. Fighters that fell in the current round then count as fallen in the previous one.
 */
function undoRound(battle: NecroBattle): NecroBattle {
  if (!battle.lastRound) return battle
  const { lastRound, priority: _, ...rest } = battle
  const { activated, ...ended } = lastRound
  const round = battle.round - 1
  const goesOn = {
    ...rest,
    ...ended,
    round,
    ...(round === 1 && { first: undefined }),
    crew: battle.crew.map((entry) => ({
      ...entry,
      ...(activated.includes(entry.fighterId) && { activated: true }),
      ...(entry.ooaRound === battle.round && { ooaRound: round }),
    })),
    ...(!isManualTracking(battle) && { step: 'end' as const }),
  }
  return withLaterFallenEnemies(goesOn, battle)
}

/**
 * Takes the battle one step back: undoes the last activation, otherwise the step or round that was begun too early.
 * Returns the same object if there is nothing to undo.
 */
export function undoLastStep(battle: NecroBattle): NecroBattle {
  if (isManualTracking(battle))
    return battle.crew.some(({ activated }) => activated) ? battle : undoRound(battle)
  switch (stepOf(battle)) {
    case 'setup':
      return battle
    case 'priority':
      return battle.round === 1 ? setStep(battle, 'setup') : undoRound(battle)
    case 'action':
      if (battle.activeId !== undefined) return cancelActivation(battle)
      return canUndo(battle, theirActivationTotal(battle))
        ? undoLastActivation(battle)
        : setStep(battle, 'priority')
    case 'end':
      return setStep(battle, 'action')
  }
}

// ---- Activations ----

const isReady = (entry: NecroCrewEntry): boolean => !entry.activated && !isOffTable(entry)

/** Our fighters that can be activated now. With `fighters`, leaves out those that were removed from the gang. */
export const ourToActivate = ({ crew }: NecroBattle, fighters?: FightersById): NecroCrewEntry[] =>
  crew.filter((entry) => isReady(entry) && (!fighters || fighters.has(entry.fighterId)))

/** How many enemy fighters activate this round, including those that fell afterwards. */
export const theirActivationTotal = (battle: NecroBattle): number =>
  theirActivationsInRound(battle, battle.theirCrew ?? 0)

export const theirToActivate = (battle: NecroBattle): number =>
  theirReadyCount(battle, theirActivationTotal(battle))

export const actionDone = (battle: NecroBattle, fighters?: FightersById): boolean =>
  !ourToActivate(battle, fighters).length && !theirToActivate(battle)

/** Whether a fighter of the crew can begin its activation, even on the enemy's turn, as in a Group Activation. */
export const mayActivate = (battle: NecroBattle, entry: NecroCrewEntry, fighters: FightersById): boolean =>
  !isManualTracking(battle) &&
  stepOf(battle) === 'action' &&
  !activeFighter(battle, fighters) &&
  isReady(entry)

/** Our fighter that is activating; undefined if there is none, or if it has left the gang. */
export const activeFighter = ({ activeId }: NecroBattle, fighters: FightersById) =>
  activeId === undefined ? undefined : fighters.get(activeId)

const modelsOf = (battle: NecroBattle, fighters?: FightersById) => ({
  ready: ourToActivate(battle, fighters),
  theirs: theirActivationTotal(battle),
})

/** Whose turn it is. The enemy gets turns even if their fighters aren't counted. */
export const turnOf = (battle: NecroBattle, fighters?: FightersById): ActingSide =>
  currentTurn(battle, battle.priority, {
    ready: ourToActivate(battle, fighters),
    theirs: battle.theirCrew === undefined ? 1 : theirToActivate(battle),
  })

const entryOf = ({ crew }: NecroBattle, id: string) => crew.find(({ fighterId }) => fighterId === id)

export function activateFighter(battle: NecroBattle, fighterId: string): NecroBattle {
  const { activeStart: _, ...rest } = battle
  const status = entryOf(battle, fighterId)?.status
  return { ...rest, activeId: fighterId, ...(status && { activeStart: { status } }) }
}

/** Cancels the current activation; the fighter stays ready. */
function cancelActivation({ activeId: _, activeStart: __, ...battle }: NecroBattle): NecroBattle {
  return battle
}

/** Ends the current activation. A fighter that began it Suppressed, and still is, becomes Active. */
export function endActivation(battle: NecroBattle, fighters?: FightersById): NecroBattle {
  const { activeId, activeStart, ...rest } = battle
  if (activeId === undefined) return battle
  const ended = changeCrewEntry(rest, activeId, (entry) => {
    const recovered = activeStart?.status === 'suppressed' && entry.status === 'suppressed'
    return {
      ...entry,
      activated: true,
      began: activeStart?.status ?? entry.status,
      recovered,
      status: recovered ? 'active' : entry.status,
    }
  })
  return passTurn(ended, activeId, modelsOf(ended, fighters))
}

export const theyActivated = (battle: NecroBattle, fighters?: FightersById): NecroBattle =>
  countTheirActivation(battle, modelsOf(battle, fighters))

/**
 * Undoes the last activation. If it was one of ours, that fighter is activating again, and is Suppressed again if it
 * was until the activation ended.
 */
const undoLastActivation = (battle: NecroBattle): NecroBattle =>
  undoLast(battle, modelsOf(battle), battle.priority, (before, activeId) => {
    const status = entryOf(before, activeId)?.began
    const again = changeCrewEntry(before, activeId, ({ began, recovered, ...entry }) => ({
      ...entry,
      activated: false,
      status:
        (recovered ?? began === 'suppressed') && entry.status === 'active' ? 'suppressed' : entry.status,
    }))
    return { ...activateFighter(again, activeId), ...(status && { activeStart: { status } }) }
  })

// ---- Enemy fighters ----

/** Whether an enemy that falls now had already activated; undefined if only the player can tell. */
export function fallingEnemyHadActivated(battle: NecroBattle): boolean | undefined {
  const step = stepOf(battle)
  if (step === 'setup' || step === 'priority') return false
  const turn = battle.activeId === undefined ? turnOf(battle) : 'us'
  return hadActivated(battle, battle.theirCrew ?? 0, turn)
}

export const theirFighterFalls = (battle: NecroBattle): NecroBattle =>
  battle.theirCrew
    ? { ...withFallenEnemy(battle, fallingEnemyHadActivated(battle)), theirCrew: battle.theirCrew - 1 }
    : battle

/** Adds an enemy fighter that was removed by mistake, or that arrives late. */
export const theirFighterArrives = (battle: NecroBattle): NecroBattle => ({
  ...withoutLastFallen(battle),
  theirCrew: Math.min(THEIR_CREW_MAX, (battle.theirCrew ?? 0) + 1),
})

/** Marks all tactics of this name as played, or as not played. */
export const toggleTactic = (battle: NecroBattle, name: string): NecroBattle => ({
  ...battle,
  tactics: battle.tactics?.map((tactic) => {
    if (tactic.name !== name) return tactic
    const { played, ...inHand } = tactic
    return played === undefined ? { ...inHand, played: battle.round } : inHand
  }),
})
