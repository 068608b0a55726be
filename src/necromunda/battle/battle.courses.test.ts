/*
 * Plays random battles of a small gang through the app's own functions and keeps a plain tally of
 * what should be true beside them. A move changes the stored gang or battle and then the tally in
 * `table.truth`, mostly by its own arithmetic, so that a mistake in the app's rules shows up as a
 * difference when `agree` compares the two. `begin` has to run before any move of a battle, since
 * it fills the crew in the tally. A move that finds nobody or nothing to act on returns nothing
 * and leaves both sides as they are.
 */
import { expect, vi } from 'vitest'
import { newId } from '@/basics/ids'
import { withLastFallenActivated } from '@/battle/activations'
import { createDevice } from '@/battle/testing/device'
import {
  type BattleTable,
  createBattleTable,
  type ExpectedBattle,
  newExpectedBattle,
  newRound,
  skirmishMoves,
} from '@/battle/testing/skirmish'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import { inTwoWindows } from '@/platform/testing/windows'
import { isManualTracking } from '@/prefs/trackingMode'
import { BATTLE_STATUSES } from '../data/statuses'
import {
  changeFighter,
  dropBattle,
  newFighter,
  newGang,
  pricePaidFor,
  recruit,
  removeFighter,
  settleBattle,
  undoRecruit,
} from '../lists/gang'
import type { NecroBattle, NecroGang } from '../lists/records'
import { GANG_STORE_CONFIG } from '../lists/savedGangs'
import {
  changeWounds,
  fallenThisRound,
  fightersById,
  isOutOfAction,
  setStatus,
  toggleActivated,
  toggleFled,
  totalFallen,
} from './crew'
import { reach } from './moments'
import type { NecroBattleMoment } from './reminders'
import {
  actionDone,
  activateFighter,
  activeFighter,
  beginAction,
  endActivation,
  fallingEnemyHadActivated,
  mayActivate,
  type NecroBattleStep,
  nextRound,
  ourToActivate,
  setPriority,
  setStep,
  stepOf,
  theirFighterArrives,
  theirFighterFalls,
  theirToActivate,
  theyActivated,
  turnOf,
  undoLastStep,
} from './rounds'
import { startBattle, toggleCrew } from './startBattle'

// Vitest lifts these mocks above the imports, so they are in place before any module asks for the
// real ones. The backend is an empty object: calling a method on it would throw.
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))

/**
 * The store's module is imported inside the callback, not at the top, so the helper decides when
 * it is loaded. The result is shared by all courses, while each course creates its own device from
 * it.
 */
const shelves = await inTwoWindows(
  async () => (await import('@/lists/skirmishGameStore')).createSkirmishGameStore,
)

/**
 * All fighters have the same price and the same maximum of wounds, so the tally can work with two
 * constants instead of reading profiles.
 */
const COST = 50
const WOUNDS = 2

interface NecroTruth extends ExpectedBattle {
  credits: number
  /**
   * Counts everybody who has ever joined and is never lowered, so the id of a fighter that has
   * left is not given out again.
   */
  joined: number
  /** The gang's fighters by their ids. */
  fighters: Record<string, { xp: number; injuries: number; paid: number }>
  /** The crew: each fighter's wounds, the round in which it went Out of Action, and whether it has fled. */
  crew: Record<string, { wounds: number; fell?: number; fled?: boolean }>
  /** Credits that each logged battle has brought. */
  games: Record<string, number>
}

type NecroTable = BattleTable<NecroGang, NecroBattle, NecroTruth>
type NecroMove = CourseMove<NecroTable>

/**
 * Reads the gang anew at each call, because an edit puts the gang that its function returns in
 * place of the old one. A gang kept in a variable would be out of date after the next edit.
 */
const gangOf = ({ shelf }: NecroTable) => shelf.get('mine')!
const fightersOf = (table: NecroTable) => fightersById(gangOf(table).fighters)
const now = () => new Date().toISOString()

const join: NecroMove = ({ shelf, truth }, chance) => {
  // Each fighter needs its own joining time, by which its log entry is found.
  vi.advanceTimersByTime(1)
  const fighter = newFighter({
    id: `f${truth.joined++}`,
    role: 'ganger',
    type: 'Ganger',
    cost: COST,
    time: now(),
  })
  // Has to be set before the fighter is recruited: the tally expects it to enter each battle with
  // this many wounds.
  fighter.profile.W = WOUNDS
  // A fighter that pays takes 1000 credits to 950 and is noted with 50 paid; one that joins for
  // free leaves them at 1000 and is noted with 0. `leave` relies on that note for the refund.
  const pays = !chance.oneIn(3)
  shelf.edit('mine', (gang) => recruit(gang, fighter, pays, { id: newId('ev'), at: now() }))
  truth.fighters[fighter.id] = { xp: fighter.xp, injuries: 0, paid: pays ? COST : 0 }
  truth.credits -= pays ? COST : 0
  return `${fighter.id} joins the gang`
}

function begin(table: NecroTable, chance: RandomSource): void {
  const { shelf, truth } = table
  const isManual = chance.oneIn(4)
  // A counted enemy crew has 1 to 4 fighters. With manual tracking, the enemy is not counted at
  // all.
  const foes = isManual ? 0 : 1 + chance.below(4)
  // Set all fighters to ready again, even those that were injured or captured in the last battle.
  for (const { id, state } of gangOf(table).fighters)
    if (state !== 'ready')
      shelf.edit('mine', (gang) => changeFighter(gang, id, (fighter) => ({ ...fighter, state: 'ready' })))
  // The first fighter always takes part, so the crew can't be empty as long as the gang has
  // anybody. `leave` makes sure that it has.
  const crew = Object.keys(truth.fighters).filter((_, at) => !at || !chance.oneIn(4))
  shelf.setBattle(
    startBattle(gangOf(table), {
      id: newId('battle'),
      startedAt: now(),
      crew,
      opponent: 'Ann',
      theirCrew: foes,
      ...(isManual && { tracking: 'manual' }),
    }),
  )
  // Later spreads win: the rounds and enemies of the last battle are replaced, while credits,
  // fighters and logged battles stay. This is a new object, so a `truth` taken from the table
  // earlier is no longer the current one.
  table.truth = {
    ...truth,
    ...newExpectedBattle(foes),
    crew: Object.fromEntries(crew.map((id) => [id, { wounds: WOUNDS }])),
  }
}

// ---- The course of the battle ----

type Change = (stored: NecroBattle) => NecroBattle

/**
 * Builds a change instead of applying it. The fighters are looked up when the change runs, so it
 * sees the gang as it is then.
 */
const reaching =
  (table: NecroTable, moment: NecroBattleMoment, change: Change, who?: string): Change =>
  (before) =>
    reach(before, change, moment, fightersOf(table), who).battle

/**
 * Steps named 'leads on' leave the tally's rounds and its lists of activated fighters alone. Those
 * named 'activates' and 'begins a round' are each followed by an addition to them.
 */
const lead = (table: NecroTable, ...to: [moment: NecroBattleMoment, change: Change, who?: string]) =>
  table.step('leads on', reaching(table, ...to))

/**
 * The number of rounds in the tally stands for the current round, so `agree` fails if only one of
 * the two moves on.
 */
const endRound: NecroMove = (table) => {
  table.step('begins a round', reaching(table, 'priority', nextRound))
  table.truth.rounds.push(newRound())
  return 'the next round begins'
}

const fight: NecroMove = (table, chance) => {
  const { battle, step, round } = table
  const fighters = fightersOf(table)
  const active = activeFighter(battle, fighters)
  // An activation takes two moves, one to begin it and one to end it. Only the second enters the
  // fighter in `acted`, so an activation that is still open is not counted yet.
  if (active) {
    const end: Change = (stored) => endActivation(stored, fighters)
    step('activates', reaching(table, 'activation-end', end, active.id))
    round.acted.push(active.id)
    return `${active.id} has activated`
  }
  // Asked before a side is chosen: with nobody left on either side, there would be no fighter to
  // pick below.
  if (actionDone(battle, fighters))
    return table.endFight(reaching(table, 'end', (stored) => setStep(stored, 'end')))
  const able = ourToActivate(battle, fighters).filter((entry) => mayActivate(battle, entry, fighters))
  // In the enemy's turn, a miss of the one-in-nine chance gives true !== false, and they activate;
  // a hit gives true !== true, and we do. In our turn it is the other way round. A side with
  // nobody left gives way to the other, whoever's turn it is.
  const isTheirs = turnOf(battle, fighters) === 'them'
  // Now and then a side activates out of turn, as in a Group Activation.
  if (theirToActivate(battle) && (!able.length || isTheirs !== chance.oneIn(9)))
    return table.theyActivate(chance)
  const { fighterId } = chance.oneOf(able)
  lead(table, 'activation', (stored) => activateFighter(stored, fighterId), fighterId)
  return `${fighterId} activates`
}

/** The next move in each step, as offered at the top of the page. */
const STEPS: Record<NecroBattleStep, NecroMove> = {
  setup(table) {
    lead(table, 'priority', (stored) => setStep(stored, 'priority'))
    return 'the battle begins'
  },
  priority({ battle, note, step, round }, chance) {
    // This step takes two moves: the first chooses the side, and the second finds it chosen and
    // starts the fight.
    if (battle.priority) {
      step('leads on', beginAction)
      return 'the fight begins'
    }
    const side = chance.oneOf(['us', 'them'] as const)
    note((stored) => setPriority(stored, side))
    round.first = side
    return `${side} have priority`
  },
  action: fight,
  end: endRound,
}

const byHand: NecroMove = (table, chance) => {
  const able = ourToActivate(table.battle, fightersOf(table))
  // The round ends when nobody is left to activate, but at times also earlier, since manual
  // tracking doesn't demand that everybody has acted.
  if (!able.length || chance.oneIn(3)) return endRound(table, chance)
  const { fighterId } = chance.oneOf(able)
  table.note((stored) => toggleActivated(stored, fighterId))
  return `${fighterId} has activated`
}

/**
 * The kind of tracking is asked first, because a battle that is tracked by hand has no step to
 * look up.
 */
const goOn: NecroMove = (table, chance) =>
  (isManualTracking(table.battle) ? byHand : STEPS[stepOf(table.battle)])(table, chance)

// ---- Changes between the steps ----

const oneOfCrew = ({ truth }: NecroTable, chance: RandomSource) =>
  chance.oneOf(Object.keys(truth.crew).filter((id) => truth.fighters[id]))

const hurt: NecroMove = (table, chance) => {
  const id = oneOfCrew(table, chance)
  if (!id) return
  const entry = table.truth.crew[id]!
  const by = chance.oneOf([-1, 1])
  table.note((stored) => changeWounds(stored, id, by, WOUNDS))
  // Stays within the same limits as the app: a third wound on top of 2 remains 2, and losing one
  // at 0 remains 0.
  entry.wounds = Math.min(WOUNDS, Math.max(0, entry.wounds + by))
  return `${id} has ${entry.wounds} wounds`
}

const changeStatus: NecroMove = (table, chance) => {
  const id = oneOfCrew(table, chance)
  if (!id) return
  const entry = table.truth.crew[id]!
  // Out of Action comes up at least half of the time, however many other statuses the list has.
  const status = chance.oneIn(2) ? 'ooa' : chance.oneOf(BATTLE_STATUSES).id
  table.note(reaching(table, 'casualty', (stored) => setStatus(stored, id, status), id))
  // The first fall counts: a fighter that fell in round 2 and is set Out of Action again in round
  // 3 keeps the 2. Any other status clears the round, so a later fall is dated afresh.
  entry.fell = status === 'ooa' ? (entry.fell ?? table.truth.rounds.length) : undefined
  return `${id} is ${status}`
}

const flee: NecroMove = (table, chance) => {
  const id = oneOfCrew(table, chance)
  if (!id) return
  const entry = table.truth.crew[id]!
  table.note((stored) => toggleFled(stored, id))
  entry.fled = !entry.fled
  return `${id} ${entry.fled ? 'flees' : 'comes back'}`
}

const reinforce: NecroMove = (table, chance) => {
  const { truth, note } = table
  // Only fighters outside the crew are offered, since `toggleCrew` can also take somebody out
  // again. If all of them are in the battle, there is nothing to choose, and the move is skipped.
  const fighter = chance.oneOf(gangOf(table).fighters.filter(({ id }) => !truth.crew[id]))
  if (!fighter) return
  note((stored) => toggleCrew(stored, fighter))
  truth.crew[fighter.id] = { wounds: WOUNDS }
  return `${fighter.id} joins the battle`
}

// ---- The gang ----

/** Removes a fighter from the gang, but none that is activating or has activated in this battle. */
const leave: NecroMove = ({ shelf, battle, truth, note }, chance) => {
  const ids = Object.keys(truth.fighters).filter(
    (id) => id !== battle.activeId && !truth.rounds.some(({ acted }) => acted.includes(id)),
  )
  // With at least two to choose from, one remains after the removal, and the next battle has
  // somebody to begin with.
  if (ids.length < 2) return
  const id = chance.oneOf(ids)
  const isUndone = chance.oneIn(2)
  shelf.edit('mine', (gang) => {
    // Checked before the removal, while the gang still has the fighter whose price is asked for.
    expect(pricePaidFor(gang, id)).toBe(truth.fighters[id]!.paid)
    return (isUndone ? undoRecruit : removeFighter)(gang, id)
  })
  // Undo doesn't bring this fighter back. `note` keeps the test from expecting the battle to look as before.
  note((stored) => stored)
  // Only an undone recruitment gives money back: 50 for a fighter that paid, 0 for one that came
  // for free.
  truth.credits += isUndone ? truth.fighters[id]!.paid : 0
  // The entry in `truth.crew` stays, because the battle is expected to keep its own entry for the
  // fighter as well. `oneOfCrew` passes over such entries.
  delete truth.fighters[id]
  return `${id} ${isUndone ? 'was recruited by mistake' : 'leaves the gang'}`
}

const save: NecroMove = (table, chance) => {
  const { shelf, battle, truth } = table
  // A fighter that has left the gang during the battle gains nothing from it, so it is taken out
  // here.
  const crew = Object.keys(truth.crew).filter((id) => truth.fighters[id])
  const fallen = battle.crew.filter(isOutOfAction).map(({ fighterId }) => fighterId)
  const credits = chance.oneOf([0, 30, -10])
  const outcome = {
    result: 'win',
    credits,
    reputation: 0,
    xp: Object.fromEntries(crew.map((id) => [id, 1])),
    injuries: Object.fromEntries(fallen.map((id) => [id, chance.oneOf([11, 33, 61])])),
  } as const
  shelf.edit('mine', (gang) => settleBattle(gang, battle, outcome, () => newId('ev'), now()))
  shelf.setBattle(null)
  truth.credits += credits
  // The app is expected to log the battle under this id, which `forgetGame` later uses to remove
  // it.
  truth.games[`ev-${battle.id}`] = credits
  for (const id of crew) {
    const fighter = truth.fighters[id]!
    fighter.xp += 1
    fighter.injuries += truth.crew[id]!.fell ? 1 : 0
  }
  // Has to come after the changes to the tally: `begin` copies it into a new object, and credits
  // added to the old one afterwards would be lost.
  begin(table, chance)
  return 'the battle is won, and the next one begins'
}

const abandon: NecroMove = (table, chance) => {
  // Nothing is settled, so credits, experience and injuries stay as they were and no battle is
  // logged.
  table.shelf.setBattle(null)
  begin(table, chance)
  return 'the battle is abandoned, and a new one begins'
}

const forgetGame: NecroMove = ({ shelf, truth }, chance) => {
  const id = chance.oneOf(Object.keys(truth.games))
  if (!id) return
  shelf.edit('mine', (gang) => dropBattle(gang, id))
  // A battle that cost 10 credits gives them back when it is removed, as its entry is -10. The
  // experience and injuries from it stay with the fighters.
  truth.credits -= truth.games[id]!
  delete truth.games[id]
  return 'a logged battle is removed'
}

// ---- What must always hold ----

/** What a player sees of a battle. */
const shown = (battle: NecroBattle) => ({
  step: battle.step,
  round: battle.round,
  priority: battle.priority,
  activeId: battle.activeId,
  crew: battle.crew.map(({ began, recovered, ...entry }) => entry),
  fight: battle.step === 'action' && [turnOf(battle), theirToActivate(battle)],
})

function agree(table: NecroTable): void {
  const { battle, truth, expectTurn, remember } = table
  const { credits, fighters, log } = gangOf(table)
  const round = truth.rounds.length
  // Fighters that haven't fallen add nothing to this list. With falls in rounds 1, 2 and 2, it
  // gives 3 in total and, during round 2, 2 for this round.
  const fell = Object.values(truth.crew).flatMap((entry) => entry.fell ?? [])
  // The logged battles are compared as lists, so their order counts too: the log has to keep them
  // in the order in which they were saved.
  expect({
    credits,
    fighters: Object.fromEntries(fighters.map(({ id, xp, injuries }) => [id, [xp, injuries.length]])),
    games: log.filter(({ kind }) => kind === 'battle').map(({ id }) => id),
    round: battle.round,
    theirs: battle.theirCrew ?? 0,
    wounds: Object.fromEntries(battle.crew.map(({ fighterId, wounds }) => [fighterId, wounds])),
    fallen: [totalFallen(battle), fallenThisRound(battle)],
  }).toEqual({
    credits: truth.credits,
    fighters: Object.fromEntries(
      Object.entries(truth.fighters).map(([id, { xp, injuries }]) => [id, [xp, injuries]]),
    ),
    games: Object.keys(truth.games),
    round,
    theirs: truth.foes.filter(({ out }) => !out).length,
    wounds: Object.fromEntries(Object.entries(truth.crew).map(([id, { wounds }]) => [id, wounds])),
    fallen: [fell.length, fell.filter((when) => when === round).length],
  })
  const gang = fightersOf(table)
  if (battle.step === 'action' && !activeFighter(battle, gang))
    expectTurn(
      {
        ours: ourToActivate(battle, gang).length,
        theirs: theirToActivate(battle),
        side: actionDone(battle, gang) ? undefined : turnOf(battle, gang),
      },
      Object.keys(truth.crew).filter((id) => {
        // Those who left, fell or fled can't activate, so the turn is checked against the
        // remaining crew only.
        const { fell, fled } = truth.crew[id]!
        return truth.fighters[id] && !fell && !fled
      }),
    )
  // Reached only if the comparisons above have passed, so the battle agrees with the tally at this
  // point.
  remember()
}

playRandomCourses<NecroTable>('the app shows the true state of a battle and its gang, whatever is tapped', {
  times: 60,
  length: 120,
  async begin(chance) {
    const device = createDevice(GANG_STORE_CONFIG, shelves)
    await device.settle()
    const table: NecroTable = createBattleTable(device, {
      shown,
      takeBack: undoLastStep,
      // `table` is read only when this function is called. A call from within `createBattleTable`
      // would come too early and throw.
      theyActivated: (battle) => theyActivated(battle, fightersOf(table)),
      foeFalls: theirFighterFalls,
      foeReturns: theirFighterArrives,
      fallsActivated: fallingEnemyHadActivated,
      lastFellActivated: withLastFallenActivated,
      // Expects the round to be gone from the tally already: with 2 rounds left, a fall in round 3
      // is moved to round 2, as the app does on undo.
      dropRound(truth) {
        const round = truth.rounds.length
        for (const entry of Object.values(truth.crew))
          if (entry.fell) entry.fell = Math.min(entry.fell, round)
      },
    })
    // The order matters: `join` edits this gang and the tally, and `begin` picks its crew from
    // those who have joined. Both sides start with 1000 credits.
    table.shelf.add(newGang({ id: 'mine', name: 'Kin', factionId: 'escher', credits: 1000, time: now() }))
    table.truth = { ...newExpectedBattle(0), credits: 1000, joined: 0, fighters: {}, crew: {}, games: {} }
    for (let count = 2 + chance.below(3); count; count--) join(table, chance)
    begin(table, chance)
    table.remember()
    await table.settle()
    return table
  },
  moves: [
    ...skirmishMoves,
    [60, goOn],
    [5, hurt],
    [7, changeStatus],
    [2, flee],
    [3, reinforce],
    [1, join],
    [1, leave],
    [3, save],
    [1, abandon],
    [1, forgetGame],
  ],
  always: agree,
  clear: (table) => table.stop(),
})
