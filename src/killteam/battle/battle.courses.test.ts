/*
 * Plays random courses of taps against a Kill Team battle and checks the app's state against a
 * separately kept account of what it should be. A move changes the battle through the app's own
 * functions and then updates `table.truth` with plain arithmetic, so an error in a rule shows up
 * as a difference between the two. After the moves, `agree` compares both and remembers the state.
 * A move that doesn't apply returns undefined without touching either side; otherwise it returns a
 * sentence that describes the tap. Battle and truth must change together, which is why `begin`
 * replaces both at once.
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
import { ktTeamRules } from '../data/rules'
import { ktTeam } from '../data/teams'
import { recordGame, removeGame } from '../lists/games'
import type { KTBattle, KTBattleStep, KTRoster, KTSideName } from '../lists/records'
import { ROSTER_STORE_CONFIG } from '../lists/savedRosters'
import { testRoster } from '../testing'
import {
  activate,
  cancelActivation,
  changeWounds,
  endActivation,
  fallingEnemyHadActivated,
  firefightDone,
  ourReady,
  recordEnemyFall,
  theirReady,
  theyActivated,
  toggleExpended,
  toggleOut,
  turnOf,
  undoEnemyFall,
} from './firefight'
import { cardsPlayedNow, isCardForLater, playCard, setInitiative, setRollOff } from './initiative'
import { type BattleMoment, reach } from './moments'
import { ploysUsed, spentNow, toggleSpent, unusePloy, usePloy } from './ruleState'
import {
  changeCp,
  changeOpTotal,
  changeTurningPointScore,
  currentTurningPointScore,
  gameOf,
  scores,
} from './scoring'
import { startBattle } from './startBattle'
import {
  endTurningPoint,
  isLastTurningPoint,
  leaveStep,
  mayActivate,
  startFirefight,
  stepOf,
  undoLastStep,
} from './steps'

// Vitest hoists these mocks above the imports, so the modules under test load with an empty
// backend and an app that reports itself as active.
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))

const shelves = await inTwoWindows(
  async () => (await import('@/lists/skirmishGameStore')).createSkirmishGameStore,
)

const SIDES = ['us', 'them'] as const
type Points = Record<'crit' | 'tac', number>

/**
 * The expected state, which the moves work out without asking the app for the result. Command
 * points, wounds and victory points are running values; what must be taken back with a turning
 * point is kept in `points`.
 */
interface KTTruth extends ExpectedBattle {
  cp: Record<KTSideName, number>
  /** For each turning point: command points gained, ploys and rules used, and cards gained less cards played. */
  points: {
    /**
     * What the current choice of initiative gave to each side. A corrected choice subtracts this
     * before adding the new gain.
     */
    gained: Record<KTSideName, number>
    ploys: Map<string, number>
    isSpent: boolean
    cards: number
  }[]
  /**
   * Not capped: scoring in the scoring step can push an op to 7 or more. The cap of 6 is applied
   * where values are compared or totalled.
   */
  vp: Record<KTSideName, Points>
  wounds: Record<string, number>
  /** Wounds of operatives when they were marked as incapacitated. */
  woundsBefore: Record<string, number>
  /** Ids of the games that the roster remembers, newest first. */
  games: string[]
}

type KTTable = BattleTable<KTRoster, KTBattle, KTTruth>
type KTMove = CourseMove<KTTable>

/**
 * A function rather than a constant, because each turning point needs its own Map and its own
 * `gained` object.
 */
const newPoint = () => ({ gained: { us: 0, them: 0 }, ploys: new Map(), isSpent: false, cards: 0 })

/**
 * Starts a battle with one to five enemies and resets the truth to match. The roster `mine` must
 * already be on the shelf. `games` is passed in because recorded games belong to the roster and
 * outlast the battle.
 */
function begin(table: KTTable, chance: RandomSource, games: string[] = []): void {
  const team = ktTeam('legionaries')!
  const foes = 1 + chance.below(5)
  const battle = startBattle(table.shelf.get('mine')!, team, {
    id: newId('battle'),
    startedAt: new Date().toISOString(),
    opponent: 'Ann',
    enemyStart: foes,
    rules: ktTeamRules(team.id),
    ...(chance.oneIn(4) && { tracking: 'manual' }),
  })
  table.shelf.setBattle(battle)
  table.truth = {
    ...newExpectedBattle(foes),
    cp: { us: 2, them: 2 },
    points: [newPoint()],
    vp: { us: { crit: 0, tac: 0 }, them: { crit: 0, tac: 0 } },
    wounds: Object.fromEntries(battle.ops.map(({ uid, maxWounds }) => [uid, maxWounds])),
    woundsBefore: {},
    games,
  }
}

// ---- The course of the battle ----

const reaching = (moment: BattleMoment, change: (now: KTBattle) => KTBattle) => (now: KTBattle) =>
  reach(now, change, moment).battle

/**
 * Makes a move that applies `change` through `reach`, the function that also deals with the
 * reminders for a moment, and records it as a step rather than as a mere change.
 */
const leadOn =
  (moment: BattleMoment, change: (now: KTBattle) => KTBattle): KTMove =>
  (table) => {
    table.step('leads on', reaching(moment, change))
    return `the battle goes on to: ${moment}`
  }

/**
 * Chooses or corrects the initiative. In turning point 2, “us” first gives us 1 and them 2 command
 * points; correcting it to “them” takes those back and gives us 2 and them 1.
 */
const chooseInitiative: KTMove = ({ battle, truth, round, note }, chance) => {
  const { tp, initiative, rollOff } = battle
  // Battles with manual tracking have no steps, so for them the phase decides whether the
  // initiative can still be chosen.
  if (isManualTracking(battle) ? battle.phase !== 'strategy' : stepOf(battle) !== 'initiative') return
  const side = chance.oneOf(SIDES)
  const isRoll = tp > 1 && chance.oneIn(2)
  // Skips a tap that would repeat the present choice. A roll-off counts only if it belongs to this
  // turning point, since an older result stays on the battle.
  if (side === (isRoll ? rollOff?.tp === tp && rollOff.winner : initiative)) return
  note((now) => (isRoll ? setRollOff(now, side) : setInitiative(now, side)))
  // The side without the initiative gets a card, except in the last turning point.
  const point = truth.points.at(-1)!
  // Only the first choice in a round adds a card. A correction moves the card to the other side,
  // which leaves the number of cards as it was.
  if (!round.first && tp < 4) point.cards += 1
  round.first = side
  const { gained } = point
  for (const each of SIDES) {
    const gain = tp > 1 && each !== side ? 2 : 1
    // The limit applies to the sum, not to the subtraction alone: with 0 points left, a gain of 1
    // taken back and a gain of 1 given make 0, not 1.
    truth.cp[each] = Math.max(0, truth.cp[each] - gained[each] + gain)
    gained[each] = gain
  }
  return `${side} ${isRoll ? 'won the roll-off' : 'have the initiative'}`
}

const nextTurningPoint: KTMove = ({ battle, truth, step }) => {
  if (isLastTurningPoint(battle)) return
  // `rounds` and `points` must grow together with the battle's turning point: `agree` expects `tp`
  // to equal the number of rounds and reads the last entry of `points`.
  step('begins a round', reaching('initiative', endTurningPoint))
  truth.rounds.push(newRound())
  truth.points.push(newPoint())
  return 'the next turning point begins'
}

/**
 * One tap in the firefight. An operative that is activating finishes first; then the step ends if
 * nobody is left; otherwise one side begins an activation.
 */
const fight: KTMove = (table, chance) => {
  const { battle, step, round } = table
  const { activeUid } = battle
  if (activeUid !== undefined) {
    step('activates', endActivation)
    round.acted.push(activeUid)
    return `${activeUid} has activated`
  }
  if (firefightDone(battle)) return table.endFight(reaching('firefight-end', leaveStep('firefight')))
  const able = battle.ops.filter((op) => mayActivate(battle, op))
  const isTheirs = turnOf(battle) === 'them'
  // Now and then a side activates out of turn, as in a Group Activation.
  if (theirReady(battle) && (!able.length || isTheirs !== chance.oneIn(9))) return table.theyActivate(chance)
  const { uid } = chance.oneOf(able)
  step(
    'leads on',
    reaching('activation', (now) => activate(now, uid)),
  )
  return `${uid} activates`
}

/** The next move in each step, as offered at the top of the page. */
const STEPS: Record<KTBattleStep, KTMove> = {
  setup: leadOn('initiative', leaveStep('setup')),
  // The same step offers two moves: the initiative has to be chosen before the battle can go on to
  // the gambits.
  initiative: (table, chance) =>
    (table.battle.initiative ? leadOn('gambits', leaveStep('initiative')) : chooseInitiative)(table, chance),
  gambits: leadOn('firefight-start', startFirefight),
  firefight: fight,
  scoring: nextTurningPoint,
}

/**
 * The counterpart of `STEPS` for manual tracking, where only the phase is known. Operatives are
 * marked as expended directly, and the turning point may end while some are still ready.
 */
const byHand: KTMove = (table, chance) => {
  const { battle, note } = table
  if (battle.phase === 'strategy') return STEPS[battle.initiative ? 'gambits' : 'initiative'](table, chance)
  const ready = ourReady(battle)
  if (!ready.length || chance.oneIn(4)) return nextTurningPoint(table, chance)
  const { uid } = chance.oneOf(ready)
  note((now) => toggleExpended(now, uid))
  return `${uid} is expended`
}

const goOn: KTMove = (table, chance) =>
  (isManualTracking(table.battle) ? byHand : STEPS[stepOf(table.battle)])(table, chance)

// ---- Changes between the steps ----

const hurt: KTMove = ({ battle, truth, note }, chance) => {
  const { uid, wounds, maxWounds } = chance.oneOf(battle.ops)
  const by = chance.oneOf([-5, -1, 1])
  note((now) => changeWounds(now, uid, by))
  // Wounds stay between 0 and the maximum: 3 wounds less 5 make 0, and a gain at full wounds
  // changes nothing.
  truth.wounds[uid] = Math.min(maxWounds, Math.max(0, wounds + by))
  // A manual change makes the remembered wounds obsolete. An operative taken out with 7 wounds and
  // then changed by -1 stays at 0, and comes back with 1 instead of 7.
  delete truth.woundsBefore[uid]
  return `${uid} has ${truth.wounds[uid]} wounds`
}

const takeOut: KTMove = ({ battle, truth, note }, chance) => {
  const { uid } = chance.oneOf(battle.ops)
  const { wounds, woundsBefore } = truth
  note(reaching('incapacitated', (now) => toggleOut(now, uid)))
  // Has to run before the next line sets the wounds to 0, or there would be nothing to restore.
  if (wounds[uid]) woundsBefore[uid] = wounds[uid]
  wounds[uid] = wounds[uid] ? 0 : (woundsBefore[uid] ?? 1)
  return `${uid} is ${wounds[uid] ? 'back' : 'out'}`
}

const countCp: KTMove = ({ truth, note }, chance) => {
  const side = chance.oneOf(SIDES)
  // Takes a point away only if the side has one, so the expected number can't drop below zero.
  const by = truth.cp[side] && chance.oneIn(2) ? -1 : 1
  note((now) => changeCp(now, side, by))
  truth.cp[side] += by
  return `the command points of “${side}” change by ${by}`
}

const playPloy: KTMove = ({ truth, note }, chance) => {
  const { ploys } = truth.points.at(-1)!
  const name = chance.oneOf(['Rush', 'Hold', 'Strike'])
  const paid = ploys.get(name)
  // Compares with undefined because a ploy may have been used for 0 points, and such a ploy must
  // be undone as well.
  if (paid !== undefined) {
    note((now) => unusePloy(now, name))
    ploys.delete(name)
    truth.cp.us += paid
    return `${name} is undone`
  }
  const cost = chance.below(3)
  if (truth.cp.us < cost) return
  note((now) => usePloy(now, name, cost))
  ploys.set(name, cost)
  truth.cp.us -= cost
  return `${name} is used for ${cost}CP`
}

const useRule: KTMove = ({ truth, note }) => {
  const point = truth.points.at(-1)!
  note((now) => toggleSpent(now, 'rule', 'tp'))
  point.isSpent = !point.isSpent
  return `a rule is ${point.isSpent ? 'used up' : 'free again'}`
}

const playInitiativeCard: KTMove = ({ battle, truth, note }, chance) => {
  if (battle.phase !== 'strategy') return
  const side = chance.oneOf(SIDES)
  const card = battle.cards?.[side].find((each) => !isCardForLater(battle, each))
  if (!card) return
  note((now) => playCard(now, side, card))
  // Can make the count of this turning point negative if the card was gained in an earlier one.
  // Only the sum over all turning points has to match the cards in hand.
  truth.points.at(-1)!.cards -= 1
  return `${side} play ${card}`
}

/** Scores a point or takes one back. Points above an op's cap are recorded, but don't count. */
const score: KTMove = ({ battle, truth, note }, chance) => {
  const side = chance.oneOf(SIDES)
  const op = chance.oneOf(['crit', 'tac'] as const)
  const by = chance.oneOf([-1, 1, 1])
  // The total as a player sees it. A tap on the total starts from this capped value: with 8 points
  // recorded, taking one back leaves 5, not 7.
  const total = Math.min(6, truth.vp[side][op])
  if (stepOf(battle) === 'scoring' && chance.oneIn(2)) {
    // The score of a single turning point can't go below zero, even if the op has points from
    // earlier ones.
    if (by < 0 && !currentTurningPointScore(battle)[side][op === 'crit' ? 0 : 1]) return
    note((now) => changeTurningPointScore(now, side, op, by))
    truth.vp[side][op] += by
    return `${side} score ${by} for the ${op} op now`
  }
  if (by < 0 ? !total : total === 6) return
  note((now) => changeOpTotal(now, side, op, by))
  truth.vp[side][op] = total + by
  return `${side} have ${total + by} for the ${op} op`
}

// ---- The end ----

const save: KTMove = (table, chance) => {
  const { shelf, battle, truth } = table
  const down = {
    us: truth.foes.filter(({ out }) => out).length,
    them: Object.values(truth.wounds).filter((wounds) => !wounds).length,
  }
  // The kill op is worth the number of fallen opponents plus one for the side with more of them,
  // at most 6: five down against two give 6. A tie gives neither side the extra point.
  const total = (side: KTSideName, other: KTSideName) =>
    Math.min(6, truth.vp[side].crit) +
    Math.min(6, truth.vp[side].tac) +
    Math.min(6, down[side] + (down[side] > down[other] ? 1 : 0))
  // The game is derived from the battle before the battle is cleared, and its id goes to the front
  // of the expected list because the newest game comes first.
  const game = gameOf(battle, new Date().toISOString())
  shelf.editAside('mine', (roster) => recordGame(roster, game))
  shelf.setBattle(null)
  expect([game.us, game.them]).toEqual([total('us', 'them'), total('them', 'us')])
  begin(table, chance, [game.id, ...truth.games])
  return `the battle ends ${game.us} to ${game.them}, and the next battle begins`
}

const abandon: KTMove = (table, chance) => {
  table.shelf.setBattle(null)
  begin(table, chance, table.truth.games)
  return 'the battle is abandoned, and a new one begins'
}

const forgetGame: KTMove = ({ shelf, truth }, chance) => {
  const id = chance.oneOf(truth.games)
  // With no recorded games there is no id to pick, and the move doesn't apply.
  if (!id) return
  shelf.editAside('mine', (roster) => removeGame(roster, id))
  truth.games = truth.games.filter((each) => each !== id)
  return 'a recorded game is removed'
}

/** What a player sees of a battle. */
const shown = (battle: KTBattle) => ({
  step: battle.step,
  phase: battle.phase,
  tp: battle.tp,
  initiative: battle.initiative,
  us: battle.us,
  them: battle.them,
  ops: battle.ops,
  activeUid: battle.activeUid,
  fight: battle.step === 'firefight' && [turnOf(battle), theirReady(battle)],
  cards: SIDES.map((side) => battle.cards?.[side].toSorted() ?? []),
  played: SIDES.map((side) => cardsPlayedNow(battle)[side]),
  ploys: ploysUsed(battle),
  spent: spentNow(battle),
  scored: currentTurningPointScore(battle),
})

function agree({ shelf, battle, truth, expectTurn, remember }: KTTable): void {
  const { tp, us, them, enemyDown, ops } = battle
  // Applied to both sides of the comparison, as either may hold more points than count.
  const capped = ({ crit, tac }: Points) => [Math.min(6, crit), Math.min(6, tac)]
  const now = scores(battle)
  expect({
    tp,
    enemyDown,
    cp: { us: us.cp, them: them.cp },
    wounds: Object.fromEntries(ops.map(({ uid, wounds }) => [uid, wounds])),
    vp: SIDES.map((side) => capped(now[side])),
    cards: SIDES.flatMap((side) => battle.cards?.[side] ?? []).length,
    isSpent: Object.hasOwn(spentNow(battle), 'rule'),
    games: shelf.get('mine')!.games?.map(({ id }) => id) ?? [],
  }).toEqual({
    tp: truth.rounds.length,
    enemyDown: truth.foes.filter(({ out }) => out).length,
    cp: truth.cp,
    wounds: truth.wounds,
    vp: SIDES.map((side) => capped(truth.vp[side])),
    cards: truth.points.reduce((sum, { cards }) => sum + cards, 0),
    isSpent: truth.points.at(-1)!.isSpent,
    games: truth.games,
  })
  // Whose turn it is can be compared only between activations. The last argument lists our
  // operatives that still have wounds.
  if (battle.step === 'firefight' && battle.activeUid === undefined)
    expectTurn(
      {
        ours: ourReady(battle).length,
        theirs: theirReady(battle),
        side: firefightDone(battle) ? undefined : turnOf(battle),
      },
      Object.keys(truth.wounds).filter((uid) => truth.wounds[uid]),
    )
  // Comes last, so that a state which fails the comparison is not remembered.
  remember()
}

playRandomCourses<KTTable>('the app shows the true state of a battle, whatever is tapped', {
  times: 60,
  length: 120,
  async begin(chance) {
    const device = createDevice(ROSTER_STORE_CONFIG, shelves)
    await device.settle()
    const table: KTTable = createBattleTable(device, {
      shown,
      // While an operative is activating, going back cancels that activation; otherwise it undoes
      // the last step.
      takeBack: (now) => (now.activeUid === undefined ? undoLastStep : cancelActivation)(now),
      theyActivated,
      foeFalls: recordEnemyFall,
      foeReturns: undoEnemyFall,
      fallsActivated: fallingEnemyHadActivated,
      lastFellActivated: withLastFallenActivated,
      // Mirrors the undoing of a turning point: ploys are refunded and the gain is returned. With
      // 3 points left after a gain of 2 and a ploy for 1, we are back at 2. Cards gained or played
      // leave the sum together with the entry, while wounds and scores stay.
      dropRound(truth) {
        const { gained, ploys } = truth.points.pop()!
        truth.cp.us = Math.max(
          0,
          truth.cp.us + [...ploys.values()].reduce((sum, cost) => sum + cost, 0) - gained.us,
        )
        truth.cp.them = Math.max(0, truth.cp.them - gained.them)
      },
    })
    // Takes the first two to four operatives of the team, with the ids op0, op1 and so on.
    const { operatives } = ktTeam('legionaries')!
    const ops = operatives.slice(0, 2 + chance.below(3)).map(({ id }, at) => ({ uid: `op${at}`, opId: id }))
    // Has to come before `begin`, which reads this roster from the shelf.
    table.shelf.add(testRoster('mine', { teamId: 'legionaries', ops }))
    begin(table, chance)
    table.remember()
    await table.settle()
    return table
  },
  moves: [
    ...skirmishMoves,
    [60, goOn],
    [5, hurt],
    [3, takeOut],
    [4, countCp],
    [8, playPloy],
    [2, useRule],
    [6, chooseInitiative],
    [3, playInitiativeCard],
    [8, score],
    [1, save],
    [1, abandon],
    [1, forgetGame],
  ],
  always: agree,
  clear: (table) => table.stop(),
})
