/*
 * Checks that changes to a battle made on two phones can be merged, and taken back later. A change
 * is a function from one session to the next; `stepBetween` turns the sessions before and after it
 * into a step, `reapplyStep` plays that step on another session, and `undoStep` takes it out of
 * one. Most tests start from `begun` and look at how points, hull points, statuses and log lines
 * come out. An undo gives a new session, so it can be sent as a step as well.
 */
import { expect, test, vi } from 'vitest'
import { testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { model, unit } from '../testing/records'
import { readHH3Session } from './readSession'
import { type HH3BattleSession, hh3LogLine, hh3LogText } from './records'
import {
  advance,
  correctVictoryPoints,
  declare,
  endEarly,
  logged,
  newSession,
  refund,
  scoreObjectives,
  scoreSecondaryObjective,
  setCondition,
  setMarkerControl,
  setSortie,
  suddenDeath,
  takeBackSecondary,
  withoutRepeatedCorrections,
} from './session'
import { reapplyStep, reapplySteps, stepBetween, undoStep, withoutUndoneSteps } from './steps'
import { unitConditionOf } from './units'
import { hullPointsLeft, loseHullPoints } from './vehicles'

type Change = (session: HH3BattleSession) => HH3BattleSession

const PACK = '0:primary:Troops#0'
const wolves = withUnits(testForce({ id: 'a', name: 'Wolves' }), { 'primary/Troops#0': 'Grey Pack' })
const machines = testForce({ id: 'b', name: 'Machines', legion: 'mechanicum' })
const { reactions, missions } = TEST_PACK.battle!
const shootBack = reactions!.find(({ name }) => name === 'Shoot Back')!
/**
 * The common starting point: side 0 holds m1, so the first score is worth 3 VP, and Grey Pack has
 * a sortie. The log already has one line, which is why expected logs start with {} and other tests
 * skip a line with slice(1).
 */
const begun = setSortie(PACK, { tn: 3, assignment: 'strike' })(
  setMarkerControl('m1', 0)(newSession(TEST_PACK, [wolves, machines], 0, missions![0]!)),
)

const next = advance(TEST_PACK)
/**
 * Thirteen advances lead from `begun` to step 0 of the other side's player turn.
 */
const turn: Change[] = Array(13).fill(next)
const score = scoreObjectives(TEST_PACK)
const warlord = scoreSecondaryObjective(TEST_PACK, 0, 'slayTheWarlord', 'Wolves')
/**
 * Only supplies the maximum of 4 hull points. Its condition is stored under PACK, although the
 * roster has Grey Pack in that slot.
 */
const tank = { ...unit('Tank', 'Armour'), models: [model('Tank', { vehicle: { HP: '4' } })] }
/** Takes `by` hull points from the tank, or gives them back if `by` is negative, and logs what is left. */
const hull =
  (by: number): Change =>
  (session) => {
    // Reads the condition from the session it is given, so hits in a row add up.
    const condition = loseHullPoints(tank, unitConditionOf(session, PACK), by)
    // `left` and `max` are kept as values beside the text, so a merge can correct the number: two
    // phones that each logged 3 of 4 end with "2 of 4 left."
    const line = { key: '{left} of {max} left.', vars: { left: hullPointsLeft(tank, condition), max: 4 } }
    return logged(line)(setCondition(PACK, condition)(session))
  }
const hit = hull(1)
const mend = hull(-1)
const land: Change = (session) => logged({ key: 'It returns.' })(setSortie(PACK, { tn: 4 })(session))
/** Undoes everything since `begun`, which is read again as after a restart. */
const undo: Change = () => readHH3Session(JSON.parse(JSON.stringify(begun)), true)!

// Each row has a name, the changes of the other phone, the changes of this phone and the part of
// the merged session that matters. Merged points and hull points add up within their limits: 3 VP
// with corrections of -2, -1 and -1 stop at 0, and three hits plus two stop at 4 lost. Scoring the
// same player turn twice pays once, so both phones scoring leaves 3 VP and not 6.
test.each<[string, Change[], Change[], object]>([
  [
    'the phones mark different objectives',
    [setMarkerControl('m2', 0)],
    [setMarkerControl('m3', 1)],
    { mission: { control: { m1: 0, m2: 0, m3: 1 } } },
  ],
  ['a player turn that both phones score pays once', [score], [score], { mission: { vp: [3, 0] } }],
  [
    'one phone scores two player turns, and the other only the first of them',
    [score, ...turn, setMarkerControl('m2', 1), score],
    [score],
    { mission: { vp: [3, 3] } },
  ],
  [
    'a phone scores a player turn that the other phone has already left',
    [...turn, setMarkerControl('m2', 1), score],
    [score],
    { mission: { vp: [3, 3] } },
  ],
  [
    'one phone ends a player turn, and the other scores it before ending it',
    turn,
    [...turn.slice(1), (session) => next(score(session))],
    {
      turn: { activeSide: 1, step: 0 },
      mission: { vp: [3, 0] },
      log: [{}, {}, { text: 'Wolves scores 3 VP (3 : 0).' }],
    },
  ],
  ['both phones score the same secondary objective', [warlord], [warlord], { mission: { vp: [3, 0] } }],
  [
    'two corrections of the same score share one log line',
    [score],
    [correctVictoryPoints(0, 1, 'Wolves'), correctVictoryPoints(0, 1, 'Wolves')],
    {
      mission: { vp: [5, 0] },
      log: [{}, { text: 'Wolves scores 3 VP (3 : 0).' }, { text: 'Wolves has 5 VP by the book (5 : 0).' }],
    },
  ],
  [
    'both phones take points back',
    [score, correctVictoryPoints(0, -2, 'Wolves')],
    [score, correctVictoryPoints(0, -1, 'Wolves'), correctVictoryPoints(0, -1, 'Wolves')],
    { mission: { vp: [0, 0] }, log: [{}, {}, { text: 'Wolves has 0 VP by the book (0 : 0).' }] },
  ],
  [
    'one phone ends the battle early, while the other moves on',
    [next],
    [endEarly],
    { turn: { step: 1, over: true }, mission: { vp: [0, 0] } },
  ],
  [
    'one phone moves on by two steps and the other by three, which makes three',
    [next, next],
    [next, next, next],
    { turn: { step: 3 } },
  ],
  [
    'one phone declares Sudden Death, while the other moves on',
    [next],
    [suddenDeath(1)],
    { turn: { step: 1, over: true }, mission: { vp: [3, 0] } },
  ],
  [
    'two marks on one unit',
    [setCondition(PACK, { statuses: ['pinned'] })],
    [setCondition(PACK, { statuses: ['stunned'], destroyed: true })],
    { conditions: { [PACK]: { statuses: ['pinned', 'stunned'], destroyed: true } } },
  ],
  [
    'two hits on one vehicle',
    [hit],
    [hit],
    { conditions: { [PACK]: { hullPointsLost: 2 } }, log: [{}, {}, { text: '2 of 4 left.' }] },
  ],
  [
    'a vehicle loses no more hull points than it has',
    [hit, hit, hit],
    [hit, hit],
    {
      conditions: { [PACK]: { hullPointsLost: 4, destroyed: true } },
      log: [{}, {}, {}, {}, { text: '0 of 4 left.' }],
    },
  ],
  [
    'a flyer back in its reserves',
    [land],
    [land],
    { sorties: { [PACK]: { tn: 4 } }, log: [{}, { text: 'It returns.' }] },
  ],
  [
    'two reactions',
    [declare(shootBack, '1:a', 'A')],
    [declare(shootBack, '1:b', 'B')],
    { ledgers: [{}, { pool: 0, unitReacted: { '1:a': true, '1:b': true } }] },
  ],
  [
    'a reaction costs nothing if the other phone has already ended its player turn',
    [...turn, ...turn],
    [declare(shootBack, '1:b', 'B')],
    { ledgers: [{}, { pool: 2, unitReacted: {} }] },
  ],
  [
    'an undo only takes back the phone’s own step',
    [setMarkerControl('m2', 0)],
    [score, undo],
    { mission: { vp: [0, 0], control: { m1: 0, m2: 0 } }, log: [{}] },
  ],
  [
    'both phones score, and one takes it back',
    [score],
    [score, undo],
    { mission: { vp: [3, 0] }, lastScored: '1:0' },
  ],
  ['both phones end a sub-phase, and one takes it back', [next], [next, undo], { turn: { step: 1 } }],
  [
    'one phone ends the battle by mistake, while the other moves on',
    [next],
    [endEarly, undo],
    { turn: { step: 1, over: false }, log: [{}] },
  ],
])('changes made on both phones are merged: %s', (_, ones, twos, expected) => {
  // Both phones start from the same session and know nothing of each other's changes until the
  // merge.
  const theirs = ones.reduce((session, change) => change(session), begun)
  let mine = begun
  const steps = twos.map((change) => {
    // Kept because a step needs the session on either side of a single change.
    const before = mine
    mine = change(before)
    // The round trip through JSON treats the step as data that is stored or sent: undefined fields
    // disappear, and no object is shared with the sessions it came from.
    return JSON.parse(JSON.stringify(stepBetween(before, mine)))
  })
  // A step and its undo are dropped together before the replay. Otherwise, if both phones had
  // scored, taking back one score could also remove the points the other phone still counts.
  const both = withoutUndoneSteps(steps).reduce(reapplyStep, theirs)
  const log = withoutRepeatedCorrections(both.log)
  // Compares only the fields named in the row, but arrays must have the same length, so {} stands
  // for a log line whose text doesn't matter.
  expect({ ...both, log }).toMatchObject(expected)
  // No text may appear twice in the merged log, which would show that one event was noted by both
  // phones.
  expect(new Set(log.map(hh3LogText)).size).toBe(log.length)
})

// The objective adds 3 VP and the correction takes them away; the reaction spends a point and the
// refund returns it. Each step has to be replayed in order for the sums to end at 0 VP and a pool
// of 2.
test('points that a phone adds and takes away again while offline don’t change the total', () => {
  const [declared, failed] = [declare, refund].map((change) => change(shootBack, '1:a', 'A'))
  const states = [begun]
  for (const change of [warlord, correctVictoryPoints(0, -3, 'Wolves'), declared!, failed!])
    states.push(change(states.at(-1)!))
  // slice(1) shifts the index by one, so states[at] is the session just before `after`.
  const steps = states.slice(1).map((after, at) => stepBetween(states[at]!, after))
  // The other phone has marked m2 meanwhile, so the steps aren't replayed on the session they were
  // made on.
  const { session } = reapplySteps(setMarkerControl('m2', 0)(begun), steps, states.at(-1)!)
  expect(session).toMatchObject({ mission: { vp: [0, 0] }, ledgers: [{}, { pool: 2 }] })
})

// The objective is worth 3 VP and the correction 4, which makes 7, and taking the objective back
// leaves 4. Replaying that step where the objective is already gone must stay at 4 and not fall to
// 1.
test('if both phones remove the same scored secondary objective, its points are subtracted only once', () => {
  const scored = correctVictoryPoints(0, 4, 'Wolves')(warlord(begun))
  const without = takeBackSecondary(TEST_PACK, 0, 'slayTheWarlord', 'Wolves')(scored)
  expect(reapplyStep(without, stepBetween(scored, without)).mission).toMatchObject({
    vp: [4, 0],
    secondaries: [[], []],
  })
})

test('undoing a secondary objective removes its points on both phones, even if the log has identical lines after it', () => {
  const scored = warlord(begun)
  // Adds two lines with the same text, which differ only in the second argument, so lines can't be
  // told apart by their text.
  const now = ['1', '2'].reduce((session, at) => logged({ key: 'It goes on.' }, at)(session), scored)
  const without = undoStep(now, stepBetween(begun, scored))!
  // The undo is itself turned into a step and replayed on the session that still has the
  // objective, as the other phone would do it.
  expect(reapplyStep(now, stepBetween(now, without)).mission).toMatchObject({
    vp: [0, 0],
    secondaries: [[], []],
  })
})

test('a log line that was undone is gone on both phones, even after a vehicle was hit, repaired and hit again', () => {
  // Hit, repair and hit log 3, 4 and 3 hull points left, so the same text occurs twice before the
  // line that is undone.
  const before = [hit, mend, hit].reduce((session, change) => change(session), begun)
  const now = logged({ key: 'It holds.' })(before)
  const without = undoStep(now, stepBetween(before, now))!
  // The whole log is compared, so neither of the two equal lines may vanish with the undone one.
  expect(reapplyStep(now, stepBetween(now, without)).log).toEqual(before.log)
})

test('the end of the battle can be undone even if the other phone had moved on to another sub-phase', () => {
  const ending = stepBetween(begun, endEarly(begun))
  const both = reapplyStep(next(begun), ending)
  expect(both.turn).toMatchObject({ step: 1, over: true })
  // Undoing only reopens the battle and removes its log line; the sub-phase reached by the other
  // phone stays at 1.
  expect(undoStep(both, ending)).toMatchObject({ turn: { step: 1, over: false }, log: [{}] })
})

test('after an undo, log lines of the other phone no longer include the undone points', () => {
  const scored = score(begun)
  // Logged while the score was 3 : 2, so this line has to be rewritten once the 3 VP are gone.
  const both = scoreSecondaryObjective(TEST_PACK, 1, 'giantKiller', 'Machines')(scored)
  expect(undoStep(both, stepBetween(begun, scored))!.log.map(hh3LogText).slice(1)).toEqual([
    'Machines scores 2 VP for Giant Killer (0 : 2).',
  ])
})

test('undoing a points correction, one tap at a time, also updates the score shown in later log lines', () => {
  vi.useFakeTimers()
  const correct: Change = (session) => {
    // Moves the fake clock on by a millisecond, so the two corrections aren't made at the same
    // moment.
    vi.advanceTimersByTime(1)
    return correctVictoryPoints(0, 1, 'Wolves')(session)
  }
  const once = correct(begun)
  const twice = correct(once)
  const both = scoreSecondaryObjective(TEST_PACK, 1, 'giantKiller', 'Machines')(twice)
  // Takes back only the second tap: 2 VP become 1, and the later line of the Machines changes from
  // 2 : 2 to 1 : 2. Undoing the first tap then gives 0 : 2.
  const less = undoStep(both, stepBetween(once, twice))!
  expect(
    [less, undoStep(less, stepBetween(begun, once))!].map(({ log }) => log.slice(1).map(hh3LogText)),
  ).toEqual([
    ['Wolves has 1 VP by the book (1 : 0).', 'Machines scores 2 VP for Giant Killer (1 : 2).'],
    ['Machines scores 2 VP for Giant Killer (0 : 2).'],
  ])
  // Gives the following tests the real clock again.
  vi.useRealTimers()
})

test('a vehicle that gets a hull point back is no longer a wreck, even if the other phone was the last to hit it', () => {
  const once = hit(begun)
  const twice = hit(once)
  const thrice = hit(twice)
  // The fourth hit makes the vehicle a wreck. Undoing the second leaves 3 hull points lost, so the
  // mark set by the fourth must go too, and the remaining log lines count down without a gap.
  const now = undoStep(hit(thrice), stepBetween(once, twice))!
  const { hullPointsLost, destroyed } = unitConditionOf(now, PACK)
  expect([hullPointsLost, destroyed]).toEqual([3, undefined])
  expect(now.log.map(hh3LogText).slice(1)).toEqual(['3 of 4 left.', '2 of 4 left.', '1 of 4 left.'])
  // The last hit was made at 3 lost and wrecked the vehicle there. After the repair it lands on 2
  // lost, which makes 3, so the destroyed mark must not be copied from the step.
  const both = unitConditionOf(reapplyStep(mend(thrice), stepBetween(thrice, hit(thrice))), PACK)
  expect([both.hullPointsLost, both.destroyed]).toEqual([3, undefined])
})

test('a vehicle is a wreck once both phones’ hits have used up its hull points, even if an earlier hit was undone', () => {
  const struck = hit(begun)
  // Replays only the second hit on the undamaged vehicle, which leaves 1 hull point lost.
  const withoutFirst = reapplyStep(begun, stepBetween(struck, hit(struck)))
  const theirs = [hit, hit, hit].reduce((session, change) => change(session), begun)
  // Three hits and this one make 4. Neither phone had a wreck of its own, so the mark has to
  // follow from the merged total.
  const both = reapplyStep(theirs, stepBetween(begun, withoutFirst))
  expect(unitConditionOf(both, PACK)).toMatchObject({ hullPointsLost: 4, destroyed: true })
})

// Each row gives the changes before the hit and those the other phone makes after it. In the last
// row a new hit brings the loss back to 1, so the number alone can't show whether the old hit is
// still there.
test.each<[string, Change[], Change[]]>([
  ['on an undamaged vehicle', [], [mend]],
  ['on one that was hit before', [hit], [mend]],
  ['even if the other phone then notes a new hit', [], [mend, hit]],
])('a hit that the other phone has repaired isn’t repaired again: %s', (_, earlier, later) => {
  const before = earlier.reduce((session, change) => change(session), begun)
  const struck = hit(before)
  const now = later.reduce((session, change) => change(session), struck)
  // `toBe` asks for the very same session: there is nothing left to undo.
  expect(undoStep(now, stepBetween(before, struck))).toBe(now)
  // The same holds for a second repair of that hit, which would otherwise give back a hull point
  // too many.
  expect(reapplyStep(now, stepBetween(struck, mend(struck)))).toBe(now)
})

test('undoing a hit doesn’t change log lines about another vehicle', () => {
  const line = (unit: string, left: number) =>
    hh3LogLine({ key: '{unit} has {left} of {max}.', vars: { unit, left, max: 4 } }, unit)
  // The hull points of the walker appear only in the log here, while PACK holds the condition of
  // the tank.
  const before = { ...begun, log: [line('Walker', 4)] }
  // The other phone has also hit the walker, so its line changes from 4 hull points to 3.
  const struck = { ...hit(begun), log: [line('Walker', 3), line('Tank', 3)] }
  // A later line about the walker, which a correction meant for the tank could wrongly raise by
  // one.
  const now = { ...struck, log: [...struck.log, line('Walker', 1)] }
  // Only the tank's line goes. The walker keeps 3 and 1, although the undone step also spans its
  // change from 4 to 3.
  expect(undoStep(now, stepBetween(before, struck))!.log.map(hh3LogText)).toEqual([
    'Walker has 3 of 4.',
    'Walker has 1 of 4.',
  ])
})

test('undoing a unit’s status keeps what the other phone has marked on it', () => {
  const pinned = setCondition(PACK, { statuses: ['pinned'] })(begun)
  const both = setCondition(PACK, { statuses: ['pinned', 'stunned'], lockedInCombat: true })(pinned)
  // Only the pinned status came with the undone step, so stunned and the lock in combat survive.
  expect(undoStep(both, stepBetween(begun, pinned))!.conditions).toEqual({
    [PACK]: { statuses: ['stunned'], lockedInCombat: true },
  })
})

test('if scoring removes an objective marker, undoing the score restores it, but not a marker that the other side’s score has removed since', () => {
  const breach = missions!.find(({ specialRules }) => specialRules?.length)!
  const fresh = newSession(TEST_PACK, [wolves, machines], 0, breach)
  // With a value of 1, a marker is used up by a single score.
  const worn = { ...fresh.mission, markers: fresh.mission.markers.map((marker) => ({ ...marker, value: 1 })) }
  // Each side holds one marker, so the two scores remove different ones.
  const held = setMarkerControl('m2', 1)(setMarkerControl('m1', 0)({ ...fresh, mission: worn }))
  const scored = score(held)
  // Ends the player turn, so that the next score goes to side 1 for m2.
  const both = turn.reduce((session, change) => change(session), scored)
  // The earlier of the two scores is undone. Side 0 loses its point and m1 comes back, while side
  // 1 keeps its point and m2 stays away.
  const { mission } = undoStep(score(both), stepBetween(held, scored))!
  expect(mission).toMatchObject({ vp: [0, 1], control: { m1: 0 } })
  // Comparing the ids as a list also checks that m1 returns to its old place in the order.
  expect(mission.markers.map(({ id }) => id)).toEqual(
    worn.markers.map(({ id }) => id).filter((id) => id !== 'm2'),
  )
})

test('undoing a reaction refunds no point if the points have been refilled since', () => {
  const declared = declare(shootBack, '1:a', 'A')(begun)
  // Puts back the ledgers from before the reaction, as a refill would.
  const refilled = { ...declared, ledgers: begun.ledgers }
  // From 1 point the undo returns to 2; from the refilled 2 it must stay there instead of rising
  // to 3.
  expect(
    [declared, refilled].map((now) => undoStep(now, stepBetween(begun, declared))!.ledgers[1].pool),
  ).toEqual([2, 2])
})
