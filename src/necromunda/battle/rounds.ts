import { withFields } from '@/basics/fields'
import {
  type ActingSide,
  canUndo,
  countTheirActivation,
  forgetFall,
  hadActivated,
  noteFall,
  noteFallsSince,
  passTurn,
  theirsActing,
  theirsLeft,
  turnNow,
  undoLast,
} from '@/battle/activations'
import { isManualTracking } from '@/prefs/trackingMode'
import type { NecroBattle, NecroCrewEntry } from '../lists/records'
import { changeEntry, type Fighters, hasLeft } from './crew'
import { THEIR_CREW_MAX } from './startBattle'

/** A round of a battle: who has priority, and whose turn it is to activate. */

export type Step = NonNullable<NecroBattle['step']>

/** A battle that says nothing about it is being fought. */
export const stepOf = ({ step = 'action' }: NecroBattle): Step => step

export const setStep = (battle: NecroBattle, step: Step): NecroBattle => ({ ...battle, step })

export const setPriority = (battle: NecroBattle, priority: ActingSide): NecroBattle =>
  battle.priority === priority ? battle : { ...battle, priority }

/** The side with priority begins. */
export const beginAction = (battle: NecroBattle): NecroBattle =>
  battle.priority
    ? { ...battle, step: 'action', turn: battle.priority, theirActivations: 0, acted: [], theirFallen: [] }
    : battle

/** Everybody is ready again, and nothing has come up yet. */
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

/** Whoever has fallen since the round was begun fell in the one that goes on. */
function roundBack(battle: NecroBattle): NecroBattle {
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
  return noteFallsSince(goesOn, battle)
}

/**
 * Takes back what was last said of the course of the battle: an activation, else the step or the round that was begun
 * too early. The very same battle where there is nothing to take back.
 */
export function takeBack(battle: NecroBattle): NecroBattle {
  if (isManualTracking(battle))
    return battle.crew.some(({ activated }) => activated) ? battle : roundBack(battle)
  switch (stepOf(battle)) {
    case 'setup':
      return battle
    case 'priority':
      return battle.round === 1 ? setStep(battle, 'setup') : roundBack(battle)
    case 'action':
      if (battle.activeId !== undefined) return undoActivate(battle)
      return canUndo(battle, theirActing(battle)) ? undoLastActivation(battle) : setStep(battle, 'priority')
    case 'end':
      return setStep(battle, 'action')
  }
}

// ---- Activations ----

const isReady = (entry: NecroCrewEntry): boolean => !entry.activated && !hasLeft(entry)

/** Who may be activated now. A fighter taken out of the gang can't: with the gang's fighters given, it doesn't count. */
export const ourToActivate = ({ crew }: NecroBattle, fighters?: Fighters): NecroCrewEntry[] =>
  crew.filter((entry) => isReady(entry) && (!fighters || fighters.has(entry.fighterId)))

/** Of theirs, all who activate this round, those included who fell after it. */
export const theirActing = (battle: NecroBattle): number => theirsActing(battle, battle.theirCrew ?? 0)

export const theirToActivate = (battle: NecroBattle): number => theirsLeft(battle, theirActing(battle))

export const actionDone = (battle: NecroBattle, fighters?: Fighters): boolean =>
  !ourToActivate(battle, fighters).length && !theirToActivate(battle)

/** Whether a fighter of the crew can begin its activation; on their turn, too, as in a Group Activation. */
export const mayActivate = (battle: NecroBattle, entry: NecroCrewEntry, fighters: Fighters): boolean =>
  !isManualTracking(battle) &&
  stepOf(battle) === 'action' &&
  !activeFighter(battle, fighters) &&
  isReady(entry)

/** Who is activating; nobody, once that fighter has left the gang. */
export const activeFighter = ({ activeId }: NecroBattle, fighters: Fighters) =>
  activeId === undefined ? undefined : fighters.get(activeId)

const modelsOf = (battle: NecroBattle, fighters?: Fighters) => ({
  ready: ourToActivate(battle, fighters),
  theirs: theirActing(battle),
})

/** Theirs comes, too, in a battle that doesn't count them. */
export const turnOf = (battle: NecroBattle, fighters?: Fighters): ActingSide =>
  turnNow(battle, battle.priority, {
    ready: ourToActivate(battle, fighters),
    theirs: battle.theirCrew === undefined ? 1 : theirToActivate(battle),
  })

const entryOf = ({ crew }: NecroBattle, id: string) => crew.find(({ fighterId }) => fighterId === id)

export function activateFighter(battle: NecroBattle, fighterId: string): NecroBattle {
  const { activeStart: _, ...rest } = battle
  const status = entryOf(battle, fighterId)?.status
  return { ...rest, activeId: fighterId, ...(status && { activeStart: { status } }) }
}

/** Nobody is activating any more, and who was is as ready as before. */
function undoActivate({ activeId: _, activeStart: __, ...battle }: NecroBattle): NecroBattle {
  return battle
}

/** Whoever began Suppressed and still is shakes it off. */
export function endActivation(battle: NecroBattle, fighters?: Fighters): NecroBattle {
  const { activeId, activeStart, ...rest } = battle
  if (activeId === undefined) return battle
  const ended = changeEntry(rest, activeId, (entry) => ({
    ...entry,
    activated: true,
    began: activeStart?.status ?? entry.status,
    status: activeStart?.status === 'suppressed' && entry.status === 'suppressed' ? 'active' : entry.status,
  }))
  return passTurn(ended, activeId, modelsOf(ended, fighters))
}

export const theyActivated = (battle: NecroBattle, fighters?: Fighters): NecroBattle =>
  countTheirActivation(battle, modelsOf(battle, fighters))

/** A fighter of ours is then activating again, as Suppressed as it was. */
const undoLastActivation = (battle: NecroBattle): NecroBattle =>
  undoLast(battle, modelsOf(battle), battle.priority, (before, activeId) => {
    const status = entryOf(before, activeId)?.began
    const again = changeEntry(before, activeId, ({ began, ...entry }) => ({
      ...entry,
      activated: false,
      status: began === 'suppressed' && entry.status === 'active' ? began : entry.status,
    }))
    return { ...activateFighter(again, activeId), ...(status && { activeStart: { status } }) }
  })

// ---- Their fighters ----

/** Whether one of theirs who falls now had its activation; undefined where only the player knows. */
export function fallsActivated(battle: NecroBattle): boolean | undefined {
  const step = stepOf(battle)
  if (step === 'setup' || step === 'priority') return false
  const turn = battle.activeId === undefined ? turnOf(battle) : 'us'
  return hadActivated(battle, battle.theirCrew ?? 0, turn)
}

export const theirFighterFalls = (battle: NecroBattle): NecroBattle =>
  battle.theirCrew ? { ...noteFall(battle, fallsActivated(battle)), theirCrew: battle.theirCrew - 1 } : battle

/** One was taken out by mistake, or comes late. */
export const theirFighterComes = (battle: NecroBattle): NecroBattle => ({
  ...forgetFall(battle),
  theirCrew: Math.min(THEIR_CREW_MAX, (battle.theirCrew ?? 0) + 1),
})

/** Tactics of one name are played, and taken back, together. */
export const toggleTactic = (battle: NecroBattle, name: string): NecroBattle => ({
  ...battle,
  tactics: battle.tactics?.map((tactic) => {
    if (tactic.name !== name) return tactic
    const { played, ...inHand } = tactic
    return played === undefined ? { ...inHand, played: battle.round } : inHand
  }),
})
