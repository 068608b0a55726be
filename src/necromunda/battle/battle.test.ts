/*
 * Checks the rules of a battle on small, hand-made battles: whose turn it is, what an undo
 * restores, and who counts as fallen or able to act. The functions take a battle and return the
 * one that follows, so the tests chain them and compare a result with an earlier battle. Where
 * `toBe` is used on a battle, the very same object has to come back, which shows that the call
 * changed nothing. An activation needs `activateFighter` before `endActivation`, and an undo takes
 * back one of these at a time.
 */
import { expect, test } from 'vitest'
import { withLastFallenActivated } from '@/battle/activations'
import type { NecroBattle } from '../lists/records'
import { readBattle } from '../lists/savedGangs'
import { testBattle, testFighter, testGang } from '../testing'
import {
  ammoState,
  canBottleOut,
  changeWounds,
  cycleAmmo,
  fallenThisRound,
  fighterForBottleCheck,
  fightersById,
  fightersOnTable,
  setStatus,
  startingCrew,
  toggleActivated,
  toggleFled,
} from './crew'
import {
  actionDone,
  activateFighter,
  activeFighter,
  beginAction,
  endActivation,
  fallingEnemyHadActivated,
  mayActivate,
  nextRound,
  ourToActivate,
  setPriority,
  setStep,
  theirFighterArrives,
  theirFighterFalls,
  theirToActivate,
  theyActivated,
  toggleTactic,
  turnOf,
  undoLastStep,
} from './rounds'
import { startBattle, toggleCrew } from './startBattle'

/**
 * The fighters are named f0, f1 and so on in the order of the gang, which is how the tests refer
 * to them.
 */
const gangOf = (count: number) =>
  testGang('g', { fighters: Array.from({ length: count }, (_, at) => testFighter(`f${at}`)) })

const battleOf = (count: number, more: Partial<NecroBattle> = {}) => testBattle(gangOf(count), more)

const entryOf = (battle: NecroBattle, at = 0) => battle.crew[at]!

test('a battle begins with the chosen crew in the order of the gang', () => {
  const plan = { id: 'b', startedAt: '', opponent: ' Ann ', scenario: '  ', theirCrew: 0 }
  // The ids come in the wrong order, and one of them belongs to nobody in the gang. It is dropped
  // without an error.
  const battle = startBattle(gangOf(3), { ...plan, crew: ['f2', 'gone', 'f0'] })
  expect(battle.crew.map(({ fighterId }) => fighterId)).toEqual(['f0', 'f2'])
  // The opponent's name is trimmed, and a scenario that consists of spaces is left out altogether
  // instead of being stored as an empty text.
  expect(battle).toMatchObject({ opponent: 'Ann', step: 'setup', round: 1 })
  expect(Object.keys(battle)).not.toEqual(expect.arrayContaining(['scenario']))
  expect(startBattle(gangOf(1), { ...plan, crew: [], tracking: 'manual' })).not.toHaveProperty('step')
})

// Three against two, with the enemy first: after four activations the enemy has nobody left, so we
// take the fifth straight after the fourth. The last value is undefined, because then nobody has a
// turn.
test.each([
  [3, 2, 'them', ['them', 'us', 'them', 'us', 'us', undefined]],
  [3, 3, 'us', ['us', 'them', 'us', 'them', 'us', 'them', undefined]],
] as const)('the sides take turns: %i of our fighters against %i', (ours, theirs, first, turns) => {
  // The priority has to be set first, since the side that has it gets the first turn when the
  // action begins.
  let battle = beginAction(setPriority(battleOf(ours, { step: 'priority', theirCrew: theirs }), first))
  const seen: unknown[] = [battle.turn]
  while (battle.turn) {
    battle =
      battle.turn === 'them'
        ? theyActivated(battle)
        : endActivation(activateFighter(battle, ourToActivate(battle)[0]!.fighterId))
    seen.push(battle.turn)
  }
  expect([seen, actionDone(battle)]).toEqual([turns, true])
})

test('a Suppressed fighter becomes Active as its activation ends, unless it only became Suppressed during that activation', () => {
  const suppressed = setStatus(battleOf(1), 'f0', 'suppressed')
  // The fighter was already Suppressed when it began, so the end of the activation lifts the
  // status. Below, the same two calls are made in the other order, and the status stays.
  expect(entryOf(endActivation(activateFighter(suppressed, 'f0')))).toMatchObject({
    status: 'active',
    activated: true,
  })
  const during = setStatus(activateFighter(battleOf(1), 'f0'), 'f0', 'suppressed')
  expect(entryOf(endActivation(during)).status).toBe('suppressed')
  // Nobody is activating here, so there is nothing to end.
  expect(endActivation(suppressed)).toBe(suppressed)
})

test('undoing an activation that has only begun leaves the battle as it was before', () => {
  const battle = setStatus(battleOf(2, { turn: 'us' }), 'f0', 'suppressed')
  // The whole battle is compared, so neither the turn nor the status may keep a trace of the
  // activation.
  expect(undoLastStep(activateFighter(battle, 'f0'))).toEqual(battle)
})

// The first value is the status before the activation, the second the one that it gets while
// activating, if any. The third case would fail if an undo simply made the fighter Suppressed
// again.
test.each([
  ['suppressed', undefined],
  ['active', 'suppressed'],
  ['suppressed', 'active'],
] as const)('undoing the end of an activation that began %s restores it as it was', (before, during) => {
  // `acted` starts as an empty list because that is what the undo leaves behind, and `toEqual`
  // tells an empty list from a missing one.
  const begun = activateFighter(setStatus(battleOf(2, { turn: 'us', acted: [] }), 'f0', before), 'f0')
  const battle = during ? setStatus(begun, 'f0', during) : begun
  // One undo takes back the end only: the fighter is activating again, with the status that it had
  // at that moment.
  expect(undoLastStep(endActivation(battle))).toEqual(battle)
})

test('one of our fighters can activate in the enemy’s turn, as in a Group Activation; after an undo, it is still the enemy’s turn', () => {
  const gang = gangOf(3)
  const led = endActivation(activateFighter(battleOf(3, { turn: 'us', theirCrew: 2 }), 'f0'))
  const fighters = fightersById(gang.fighters)
  // After f0 has acted, it is the enemy's turn, but f1 may activate all the same.
  expect([led.turn, mayActivate(led, entryOf(led, 1), fighters)]).toEqual(['them', true])
  const begun = activateFighter(led, 'f1')
  expect(undoLastStep(begun)).toEqual(led)
  expect(endActivation(begun)).toMatchObject({ turn: 'them', acted: ['f0', 'f1'] })
  // The first undo reopens the activation of f1, and the second takes back its beginning. The turn
  // is then the enemy's, as before, and not that of the side whose activation was undone.
  expect(undoLastStep(undoLastStep(endActivation(begun)))).toMatchObject({ turn: 'them', acted: ['f0'] })
})

test('undoing an activation that the enemy took in our turn gives us the turn back', () => {
  const ours = battleOf(2, { turn: 'us', priority: 'us', theirCrew: 2, acted: [] })
  expect(undoLastStep(theyActivated(ours)).turn).toBe('us')
})

test('every step can be undone, from the next round back to the setup', () => {
  const first = setPriority(setStep(battleOf(2, { theirCrew: 1 }), 'priority'), 'us')
  const begun = beginAction(first)
  const acted = theyActivated(endActivation(activateFighter(begun, 'f0')))
  const ended = setStep(endActivation(activateFighter(acted, 'f1')), 'end')
  // The battle is written as JSON and read back before the undo, so whatever an undo needs has to
  // survive being saved.
  const again = undoLastStep(readBattle(JSON.parse(JSON.stringify(nextRound(ended))))!)
  // `seen` is expected to be empty, because the next round clears it and the undo doesn't bring it
  // back.
  expect(again).toEqual(JSON.parse(JSON.stringify({ ...ended, seen: [] })))
  const steps = [again]
  // Each battle is added after its undo, so the list begins with the end of the round and closes
  // with the setup.
  for (let last = again; last.step !== 'setup'; steps.push(last)) last = undoLastStep(last)
  // An activation of ours takes two undos, which is why f1 and f0 each appear once as active. The
  // enemy's takes only one, hence two plain 'action' entries in a row.
  expect(steps.map(({ step, activeId = '' }) => `${step} ${activeId}`.trim())).toEqual([
    'end',
    'action',
    'action f1',
    'action',
    'action',
    'action f0',
    'action',
    'priority',
    'setup',
  ])
})

test('with manual tracking, a round that was ended too early can be resumed', () => {
  // The step is taken out, since a battle with manual tracking has none.
  const { step: _, ...round } = toggleActivated(battleOf(2, { tracking: 'manual' }), 'f0')
  const next = nextRound(round)
  expect(undoLastStep(next)).toMatchObject({ round: 1, crew: round.crew })
  const goesOn = toggleActivated(next, 'f1')
  // As soon as somebody has activated in the new round, going back would lose that activation, so
  // the undo does nothing.
  expect(undoLastStep(goesOn)).toBe(goesOn)
})

test('a fighter added to a running battle can be removed again, but not once it has been wounded', () => {
  const { fighters } = gangOf(2)
  const battle = testBattle(gangOf(1))
  const joined = toggleCrew(battle, fighters[1]!)
  expect(joined.crew.map(({ fighterId, wounds }) => [fighterId, wounds])).toEqual([
    ['f0', 1],
    ['f1', 1],
  ])
  // An untouched newcomer is taken out without a trace. After losing a wound, it stays, and the
  // same call changes nothing.
  expect(toggleCrew(joined, fighters[1]!)).toEqual(battle)
  const hurt = changeWounds(joined, 'f1', -1, 1)
  expect(toggleCrew(hurt, fighters[1]!)).toBe(hurt)
})

test('after a fighter has left the gang, the others can still activate and the action phase can end', () => {
  // Only f0 is in this map, while the battle below still has f0 and f1: this is how f1 has left
  // the gang.
  const fighters = fightersById(gangOf(1).fighters)
  const battle = activateFighter(battleOf(2, { turn: 'us' }), 'f1')
  expect([activeFighter(battle, fighters), mayActivate(battle, entryOf(battle), fighters)]).toEqual([
    undefined,
    true,
  ])
  expect(fightersOnTable(battle, fighters)).toHaveLength(1)
  const done = endActivation(activateFighter(battle, 'f0'), fighters)
  // With the map, f1 is passed over and the action phase is done. Without it, f1 still counts as
  // somebody who has to activate.
  expect([done.turn, actionDone(done, fighters), actionDone(done)]).toEqual([undefined, true, false])
})

test('the remaining enemies keep their activations if the player confirms that the fallen one had already activated', () => {
  // Two enemies, of whom one activates before f0 begins. If one of them falls now, it can't be
  // known which one it was.
  const begun = beginAction(setPriority(battleOf(2, { theirCrew: 2 }), 'them'))
  const acting = activateFighter(theyActivated(begun), 'f0')
  // The answer is undefined where the player has to be asked. It is false if no enemy has
  // activated yet, and also outside the action phase.
  expect(
    [acting, activateFighter(begun, 'f0'), setStep(acting, 'priority')].map(fallingEnemyHadActivated),
  ).toEqual([undefined, false, false])
  const fallen = theirFighterFalls(acting)
  // Without a confirmation, the fallen enemy counts as one that hadn't activated. The one that
  // remains has then used its activation, and the turn stays with us.
  expect(endActivation(fallen).turn).toBe('us')
  // With the confirmation, the activation goes with the fallen enemy: one remains and can still
  // act. This also holds after the next round has begun and been undone.
  const ended = endActivation(withLastFallenActivated(fallen))
  expect([ended.turn, theirToActivate(ended), theirToActivate(undoLastStep(nextRound(ended)))]).toEqual([
    'them',
    1,
    1,
  ])
  expect(readBattle(ended)).toBe(ended)
  // When the enemy returns, its activation returns with it, so the counts are those from before
  // the fall.
  expect(theirFighterArrives(withLastFallenActivated(fallen))).toEqual(acting)
})

test('a fighter that comes back after everybody has activated can still be activated', () => {
  // With f1 gone and no enemies counted, f0 alone completes the action phase.
  const fled = toggleFled(battleOf(2), 'f1')
  const over = endActivation(activateFighter(fled, 'f0'))
  expect([over.turn, actionDone(over)]).toEqual([undefined, true])
  const back = toggleFled(over, 'f1')
  const fighters = fightersById(gangOf(2).fighters)
  expect(back.crew.map((entry) => mayActivate(back, entry, fighters))).toEqual([false, true])
})

test('a fighter counts as fallen in the round in which it went Out of Action', () => {
  // One of six has fallen, which is less than a third. The second fall below makes it two of six,
  // and that is enough.
  let battle = setStatus({ ...battleOf(6), round: 2 }, 'f0', 'ooa')
  expect([fallenThisRound(battle), canBottleOut(battle)]).toEqual([1, false])
  battle = setStatus(nextRound(battle), 'f0', 'ooa')
  // Setting the status again in round 3 doesn't move the fall, which still belongs to round 2.
  expect([entryOf(battle).ooaRound, fallenThisRound(battle)]).toEqual([2, 0])
  expect(canBottleOut(setStatus(battle, 'f1', 'ooa'))).toBe(true)
  expect(entryOf(setStatus(battle, 'f0', 'engaged'))).not.toHaveProperty('ooaRound')
  // Undoing a round that was begun too early moves its fallen fighters to the round before.
  const early = setStatus({ ...nextRound(battle), step: 'priority' }, 'f2', 'ooa')
  // Round 4 is undone, so the fall of f2 now counts in round 3. That of f0 stays in round 2 and
  // isn't included.
  expect(fallenThisRound(undoLastStep(early))).toBe(1)
})

test('the gang may bottle out once a third of its starting crew has fallen, however many fighters join later', () => {
  const begun = nextRound(setStatus(battleOf(6), 'f0', 'ooa'))
  const joined = toggleCrew(begun, testFighter('late'))
  // The latecomer joined in round 2, so neither its presence nor its fall changes these numbers.
  expect(startingCrew(setStatus(joined, 'late', 'ooa'))).toEqual({ size: 6, fallen: 1 })
  // Two of the six who started have fallen. Counted against all seven, that would be less than a
  // third.
  expect(canBottleOut(setStatus(joined, 'f1', 'ooa'))).toBe(true)
  // A fighter that was removed by mistake and added again still belongs to the starting crew.
  const last = gangOf(6).fighters[5]!
  expect(startingCrew(toggleCrew(toggleCrew(begun, last), last)).size).toBe(6)
  // After going back to the first round, a fighter that joins belongs to the starting crew, too.
  expect(startingCrew(toggleCrew(undoLastStep(begun), testFighter('forgotten'))).size).toBe(7)
})

test('of the standing fighters with the best Leadership, the first takes the Bottle check', () => {
  // f1 and f2 share the best value, 8, so the order of the crew decides. Once both are gone, f0
  // takes the check with its 7, and after that nobody can.
  const gang = testGang('g', {
    fighters: [7, 8, 8].map((Ld, at) =>
      testFighter(`f${at}`, { profile: { ...testFighter('').profile, Ld } }),
    ),
  })
  const fighters = fightersById(gang.fighters)
  const battle = testBattle(gang)
  expect(fighterForBottleCheck(battle, fighters)?.id).toBe('f1')
  const alone = toggleFled(setStatus(battle, 'f1', 'ooa'), 'f2')
  expect(fighterForBottleCheck(alone, fighters)?.id).toBe('f0')
  expect(fighterForBottleCheck(toggleFled(alone, 'f0'), fighters)).toBeUndefined()
})

test('wounds stay between 0 and the fighter’s maximum; a fighter without any is Injured until it regains one', () => {
  const battle = battleOf(1)
  expect(changeWounds(battle, 'f0', 1, 1)).toBe(battle)
  // Losing three wounds from one ends at 0, not at -2, so regaining a single one is enough to get
  // up again.
  const hurt = changeWounds(battle, 'f0', -3, 1)
  expect(entryOf(hurt)).toMatchObject({ wounds: 0, conditions: ['injured'] })
  expect(entryOf(changeWounds(hurt, 'f0', 1, 1))).toMatchObject({ wounds: 1, conditions: [] })
})

test('pressing a weapon’s ammunition changes it from loaded to out, then to jammed, then back to loaded', () => {
  let battle = battleOf(1)
  // Each press works on the result of the last one, because `battle` is replaced inside the
  // callback.
  const states = [1, 2, 3].map(() => {
    battle = cycleAmmo(battle, 'f0', 'gun')
    return ammoState(entryOf(battle), 'gun')
  })
  expect(states).toEqual(['out', 'jammed', 'loaded'])
})

test('a new round begins in the Priority Phase and clears all activations; a battle with manual tracking has no phases', () => {
  // Something is set in each field that a new round has to clear; otherwise, the checks below
  // would prove nothing.
  const busy = activateFighter(battleOf(2, { theirCrew: 2, priority: 'us', seen: ['1|setup'] }), 'f0')
  const next = nextRound(theyActivated(endActivation(busy)))
  expect(next).toMatchObject({ round: 2, step: 'priority', theirActivations: 0, seen: [] })
  expect([next.crew.some(({ activated }) => activated), next.turn, next.priority]).toEqual([
    false,
    undefined,
    undefined,
  ])
  const { step: _, ...manual } = battleOf(1, { tracking: 'manual' })
  expect(nextRound(manual)).not.toHaveProperty('step')
})

test('enemy fighters are counted from 0 to 40, and their activations can be undone', () => {
  const none = battleOf(1, { theirCrew: 0 })
  expect([theirFighterFalls(none), theirFighterArrives(none).theirCrew]).toEqual([none, 1])
  expect(theirFighterArrives(battleOf(1, { theirCrew: 40 })).theirCrew).toBe(40)
  const battle = theyActivated(battleOf(1, { theirCrew: 1 }))
  expect(undoLastStep(battle)).toMatchObject({ theirActivations: 0, turn: 'them' })
  // If the enemy's crew isn't counted, its activations aren't either, and the turn just passes to
  // us.
  expect(theyActivated(battleOf(1))).toMatchObject({ theirActivations: 0, turn: 'us' })
  const uncounted = battleOf(1, { turn: 'them' })
  // An uncounted enemy may always have somebody left, so it keeps its turn. With a count of 0, the
  // turn goes to us.
  expect([turnOf(uncounted), turnOf({ ...uncounted, theirCrew: 0 })]).toEqual(['them', 'us'])
})

test('playing a tactic marks all tactics of that name as played, which can be undone in a later round', () => {
  const tactics = [{ name: 'Trap' }, { name: 'Bait' }, { name: 'Trap' }]
  const played = toggleTactic({ ...battleOf(1), round: 2, tactics }, 'Trap')
  expect(played.tactics).toEqual([{ name: 'Trap', played: 2 }, { name: 'Bait' }, { name: 'Trap', played: 2 }])
  // In round 3, the second press removes the mark from round 2 instead of replacing it with a 3.
  expect(toggleTactic(nextRound(played), 'Trap').tactics).toEqual(tactics)
})
