/*
 * Tests the rules of a Kill Team battle as functions that take a battle and return the next one. A
 * turning point runs from `setInitiative` through `startFirefight`, the activations of both sides
 * and `leaveStep('firefight')` to `endTurningPoint`; `undoLastStep` walks the same path backwards.
 * Many tests compare an undone battle with the earlier object, so they also show what undoing must
 * leave alone, such as wounds and the log. Where an action isn't allowed, the tests often use
 * `toBe`: the very same object has to come back. The first argument of `testBattle` sets the
 * number of our operatives and, unless overridden, of the enemies.
 */
import { expect, test } from 'vitest'
import { theirActivatedCount, withLastFallenActivated } from '@/battle/activations'
import { ktTeamRules } from '../data/rules'
import { ktTeam } from '../data/teams'
import type { KTBattle } from '../lists/records'
import { addOperative, newRoster, pickOption } from '../lists/roster'
import { readBattle } from '../lists/savedRosters'
import { testBattle } from '../testing'
import {
  activate,
  addEnemyOutsideKillOp,
  allExpended,
  canCounteract,
  cancelActivation,
  changeOperativeForm,
  changeWounds,
  endActivation,
  enemyCounteractsConcealed,
  fallingEnemyHadActivated,
  firefightDone,
  nextActivationText,
  ourActivations,
  ourReady,
  recordEnemyFall,
  recordFallOutsideKillOp,
  setEnemyStart,
  setOrder,
  theirReady,
  theyActivated,
  toggleCounteract,
  toggleExpended,
  toggleOut,
  turnOf,
  undoEnemyFall,
  undoLastActivation,
  withLostActivations,
} from './firefight'
import { playCard, setInitiative, setRollOff, unplayCard } from './initiative'
import { markUsedReminders, reach } from './moments'
import { type KTPloy, pricesOf } from './ployPrices'
import { choicesInEffect, rerollCount, spentNow, toggleSpent, unusePloy, usePloy } from './ruleState'
import {
  changeCp,
  changeOpTotal,
  changeTurningPointScore,
  currentTurningPointScore,
  gameOf,
  scores,
  scoreTurningPoint,
} from './scoring'
import { startBattle, usualEnemyCounts } from './startBattle'
import { endTurningPoint, leaveStep, mayActivate, startFirefight, undoLastStep } from './steps'

/**
 * Command points as a pair, ours first.
 */
const cpOf = ({ us, them }: ReturnType<typeof testBattle>) => [us.cp, them.cp]

test('the side without the initiative gets a card; changing the initiative moves the card and the command points', () => {
  // In the first turning point both sides gain one command point, so the change of initiative
  // moves only the card.
  const ours = setInitiative(testBattle(2), 'us')
  expect([cpOf(ours), ours.cards?.them]).toEqual([[3, 3], ['reroll']])
  const theirs = setInitiative(ours, 'them')
  expect([cpOf(theirs), theirs.cards?.us, theirs.cards?.them]).toEqual([[3, 3], ['reroll'], []])

  // From 3 points each, the side with the initiative gains 1 and the other 2, which makes 4 and 5.
  // After the roll-off is given to them, the gains are swapped: 5 and 4.
  const second = endTurningPoint(ours)
  expect(cpOf(setInitiative(second, 'us'))).toEqual([4, 5])
  const lost = setRollOff(setInitiative(second, 'us'), 'them')
  expect([cpOf(lost), lost.initiative, lost.cards?.us]).toEqual([[5, 4], 'them', ['mod2']])
  // We have 4 points and spend 3. The correction takes back our gain of 1 and gives 2 instead, so
  // 1 becomes 2; theirs goes from 5 to 4.
  expect(cpOf(setInitiative(changeCp(setInitiative(second, 'us'), 'us', -3), 'them'))).toEqual([2, 4])
  // Command points already spent don't come back when the initiative is chosen again.
  expect(setRollOff(changeCp(setInitiative(second, 'us'), 'us', -4), 'us').us.cp).toBe(0)
})

test('in the second turning point, the initiative card goes to the side that ends up without the initiative', () => {
  const second = endTurningPoint(setInitiative(testBattle(1), 'us'))
  const theirs = setInitiative(second, 'them')
  // They already hold the card from the first turning point, so a correction adds the second card
  // to that one. Only the card of the current turning point may move.
  expect([theirs.cards?.us, setInitiative(theirs, 'us').cards?.them]).toEqual([['mod2'], ['reroll', 'mod2']])
})

test('undoing a step that was begun too early keeps what was recorded since', () => {
  const initiative = setInitiative(testBattle(1), 'us')
  const gambits = leaveStep('initiative')(initiative)
  // Nothing has happened since, so undoing must give back exactly the battle from before the step.
  expect(undoLastStep(gambits)).toEqual(initiative)
  const firefight = startFirefight(gambits)
  const hurt = changeWounds(firefight, 'op0', -1)
  // The step goes back to the gambits, but the lost wound stays: 8 less 1 is 7.
  expect(undoLastStep(hurt)).toMatchObject({ phase: 'strategy', step: 'gambits', ops: [{ wounds: 7 }] })
  const fought = endActivation(activate(theyActivated(firefight), 'op0'))
  const scored = changeTurningPointScore(leaveStep('firefight')(fought), 'us', 'crit', 2)
  expect(undoLastStep(scored).step).toBe('firefight')
  const next = endTurningPoint(scored)
  // Undoing reaches back across the turning point, to its last step. The score of 2 for the crit
  // op is still attached to turning point 1.
  expect(undoLastStep(next)).toMatchObject({ tp: 1, step: 'scoring', phase: 'firefight', initiative: 'us' })
  expect(currentTurningPointScore(undoLastStep(next)).us).toEqual([2, 0])
})

test('undoing a turning point that was begun too early also undoes its initiative and ploys, and restores the previous one', () => {
  // Uses a ploy at the usual price of 1 and uses up a rule for the turning point, so that both
  // turning points have something to undo.
  const spend = (battle: KTBattle) => toggleSpent(usePloy(battle, 'a'), 'rule', 'tp')
  const first = spend(startFirefight(setInitiative(testBattle(2, { enemyStart: 1 }), 'us')))
  const acted = endActivation(activate(theyActivated(endActivation(activate(first, 'op0'))), 'op1'))
  const done = leaveStep('firefight')(acted)
  // They win the roll-off, so we gain 2 and go from 2 points to 4. The ploys a, b, c and d then
  // use up all of them.
  const next = leaveStep('initiative')(setRollOff(endTurningPoint(done), 'them'))
  const spent = ['b', 'c', 'd'].reduce((now, name) => usePloy(now, name), spend(next))
  expect(spent.us.cp).toBe(0)
  // A stored `lastTp` may have no `spent` entry. Undoing must still find the rule that was used up
  // in the first turning point.
  const { spent: _, ...ofAnEarlierApp } = next.lastTp!
  expect(spentNow(undoLastStep(undoLastStep({ ...next, lastTp: ofAnEarlierApp })))).toEqual({ rule: 'tp' })
  // What is needed for undoing is part of the battle itself, so it has to survive being written as
  // JSON and read again.
  const stored = readBattle(JSON.parse(JSON.stringify(changeWounds(spent, 'op0', -1))))!
  // The first undo returns from the gambits to the initiative, the second one to the scoring step
  // of turning point 1.
  const again = undoLastStep(undoLastStep(stored))
  // The wound lost in the second turning point and the log are kept. Everything else is as it was
  // when the first one was done.
  expect(again).toEqual({ ...changeWounds(done, 'op0', -1), choices: {}, log: spent.log })
  // Undoing goes on from there: first back into the firefight, then into the activation of op1,
  // which was the last one.
  expect(undoLastStep(undoLastStep(again))).toMatchObject({ step: 'firefight', activeUid: 'op1' })
  // Beginning the turning point again gives the same points and cards as the first time, so
  // nothing is gained twice.
  expect(setRollOff(endTurningPoint(again), 'them')).toMatchObject({
    us: next.us,
    them: next.them,
    cards: next.cards,
  })
})

test('options picked for one turning point are cleared at its end, and restored if the next one is undone', () => {
  // Ends a turning point in which the given options were already picked.
  const over = (teamId: string, choices: Record<string, string[]>) =>
    endTurningPoint(setInitiative(testBattle(1, { teamId, choices }), 'us'))
  const skills = { 'Skill at Arms': ['Strike Fast'] }
  const next = over('kasrkin', skills)
  expect(next.choices).toEqual({})
  expect(undoLastStep(next).choices).toEqual(skills)
  const tactics = { 'Chapter Tactics': ['Hardy', 'Mobile'] }
  // Not all options end with the turning point: Chapter Tactics stay, while the Combat Doctrine
  // picked beside them is dropped.
  expect(over('angels-of-death', { ...tactics, 'Combat Doctrine': ['Assault'] }).choices).toEqual(tactics)
  const allegory = { Saedath: ['Epic'] }
  expect(over('void-dancer-troupe', allegory).choices).toEqual(allegory)
})

test('a second operative can act before the opponent does, as in a Group Activation', () => {
  // op0 is expended and can't act again. The other two may, although it is the enemy's turn.
  const first = endActivation(activate(startFirefight(setInitiative(testBattle(3), 'us')), 'op0'))
  expect([turnOf(first), ...first.ops.map((op) => mayActivate(first, op))]).toEqual([
    'them',
    false,
    true,
    true,
  ])
  const second = activate(first, 'op1')
  // The second activation in a row doesn't hand the turn back to us. No enemy has activated yet,
  // so one that falls now can't have done so either.
  expect([turnOf(endActivation(second)), fallingEnemyHadActivated(second)]).toEqual(['them', false])
})

test('with manual tracking, a phase can be undone until an operative has activated', () => {
  // Manual tracking leaves `step` undefined, so undoing has only the phases to go by.
  const strategy = setInitiative(testBattle(1, { tracking: 'manual', step: undefined }), 'us')
  const firefight = startFirefight(strategy)
  expect(undoLastStep(firefight)).toEqual(strategy)
  const fought = toggleExpended(firefight, 'op0')
  // The start of the firefight can't be undone once an operative is expended, so the battle comes
  // back as the same object. Ending the turning point can still be undone.
  expect(undoLastStep(fought)).toBe(fought)
  expect(undoLastStep(endTurningPoint(fought))).toMatchObject({ tp: 1, phase: 'firefight', initiative: 'us' })
})

test('a card for losing a roll-off can only be played in a later roll-off, and changes sides if the winner is corrected', () => {
  // We hold two cards at this point: one from the first turning point and `mod2` for the roll-off
  // just lost.
  const lost = setRollOff(endTurningPoint(setInitiative(testBattle(1), 'them')), 'them')
  expect(playCard(lost, 'us', 'mod2')).toBe(lost)
  // As `mod2` couldn't be played, it is still in our hand and can move to the other side when the
  // winner is corrected. The older card stays with us.
  expect(setRollOff(playCard(lost, 'us', 'mod2'), 'us').cards).toMatchObject({
    us: ['reroll'],
    them: ['mod2'],
  })
  expect(playCard(endTurningPoint(lost), 'us', 'mod2').cardsPlayed?.us).toEqual(['mod2'])
})

test('a card is played from the hand and can be taken back in the same turning point only', () => {
  const won = setRollOff(endTurningPoint(setInitiative(testBattle(1), 'them')), 'them')
  expect(won.cards?.us).toEqual(['reroll', 'mod2'])
  const played = playCard(won, 'us', 'reroll')
  expect([played.cards?.us, played.cardsPlayed?.us]).toEqual([['mod2'], ['reroll']])
  expect(playCard(played, 'us', 'reroll')).toBe(played)
  // A card that is taken back goes to the end of the hand, so the order differs from before.
  expect(unplayCard(played, 'us', 'reroll').cards?.us).toEqual(['mod2', 'reroll'])
  // Undoing the turning point removes the card gained in it and returns the one played in it,
  // which leaves the hand of turning point 1.
  expect(undoLastStep(played).cards?.us).toEqual(['reroll'])
  const later = endTurningPoint(played)
  // The play belongs to an earlier turning point by now, so taking it back has no effect.
  expect(unplayCard(later, 'us', 'reroll')).toBe(later)
})

test('activations pass between the sides until nobody is left', () => {
  let battle = startFirefight(setInitiative(testBattle(2, { enemyStart: 1 }), 'us'))
  battle = endActivation(activate(battle, 'op0'))
  expect(battle.turn).toBe('them')
  battle = theyActivated(battle)
  // The only enemy has already activated. A second tap must not count another activation.
  expect([battle.turn, theyActivated(battle).theirActivations]).toEqual(['us', 1])
  battle = endActivation(activate(battle, 'op1'))
  // With nobody left on either side, the turn is undefined rather than pointing to a side that
  // can't act.
  expect([battle.turn, firefightDone(battle)]).toEqual([undefined, true])
})

test('undo takes back the last activation, whichever side it was', () => {
  const begun = startFirefight(setInitiative(testBattle(2, { enemyStart: 3 }), 'them'))
  const theirs = theyActivated(begun)
  const acting = activate(theirs, 'op0')
  const ours = endActivation(acting)
  // `undoLastActivation` has to know which side acted last. After an enemy's activation it lowers
  // their count; after ours, op0 is in the middle of its activation again.
  expect(undoLastActivation(theyActivated(ours))).toEqual(ours)
  expect(undoLastActivation(ours)).toEqual(acting)
  expect(undoLastActivation(theirs)).toMatchObject({ turn: 'them', theirActivations: 0 })
})

test('undoing an activation that the enemy took in our turn gives us the turn back', () => {
  const begun = startFirefight(setInitiative(testBattle(3), 'us'))
  // The enemy acted although it was our turn. The turn has to be restored, not just passed to the
  // side whose activation was undone.
  expect(undoLastActivation(theyActivated(begun)).turn).toBe('us')
  const ours = theyActivated(endActivation(activate(begun, 'op0')))
  expect(undoLastActivation(theyActivated(ours)).turn).toBe('us')
})

test('once the player confirms that a fallen enemy had activated, the other enemies keep all their activations', () => {
  const begun = startFirefight(setInitiative(testBattle(3), 'them'))
  const acting = activate(theyActivated(begun), 'op0')
  // Undefined means that the battle alone can't tell and the player has to answer. The answer is a
  // plain false only in the last case, where no enemy has activated and it is our turn.
  expect(
    [acting, begun, startFirefight(setInitiative(testBattle(3), 'us'))].map(fallingEnemyHadActivated),
  ).toEqual([undefined, undefined, false])
  const fallen = recordEnemyFall(acting)
  // Three enemies, one of which has activated. If a ready one fell, one is left to activate; if it
  // was the one that had activated, the other two still can.
  expect([theirReady(fallen), theirReady(withLastFallenActivated(fallen))]).toEqual([1, 2])
  // Bringing the enemy back also removes the record of its activation; otherwise that would be
  // applied to the next one that falls.
  expect(undoEnemyFall(withLastFallenActivated(fallen))).toMatchObject({ enemyDown: 0, theirFallen: [] })
})

test('enemy activations are counted and undone only for operatives that still stand', () => {
  // Three activations are recorded, but only two enemies stand, so two count. Undoing starts from
  // those two: one enemy is ready again, whereas lowering the recorded 3 to 2 would have changed
  // nothing.
  const battle = testBattle(1, { enemyStart: 4, enemyDown: 2, theirActivations: 3 })
  expect([theirActivatedCount(battle, 2), theirReady(battle)]).toEqual([2, 0])
  expect(theirReady(undoLastActivation(battle))).toBe(1)
})

test.each([
  ['their last one fell in their turn', { turn: 'them', enemyDown: 3 }, 'us'],
  [
    'one fell that had activated',
    { turn: 'them', enemyDown: 1, theirActivations: 2, theirFallen: [true] },
    'them',
  ],
  ['the last one fell before it could activate', { turn: 'them', enemyDown: 1, theirActivations: 2 }, 'us'],
  ['one of ours came back after the last activation', { theirActivations: 3 }, 'us'],
  ['their last one came back after our activation', { turn: 'us', acted: ['op0'] }, 'them'],
  [
    'their last one came back before anybody had acted',
    { initiative: 'them', turn: 'us', acted: [] },
    'them',
  ],
  ['our last one fell in our turn', { turn: 'us', ops: [] }, 'them'],
] as const)('whose turn it is: %s', (_, more, side) => {
  // The stored `turn` is not the final word, because casualties and returning operatives change
  // who can act. For example, with three enemies, one down and two activations, the other two are
  // done unless the fallen one accounts for one of them.
  expect(turnOf(testBattle(1, { enemyStart: 3, ...(more as Partial<KTBattle>) }))).toBe(side)
})

test('an expended operative on Engage can counteract while only the enemy has operatives left to activate', () => {
  const spent = { expended: true, order: 'engage' } as const
  const battle = testBattle(2, { enemyStart: 1 })
  const both = { ...battle, ops: battle.ops.map((op) => ({ ...op, ...spent })) }
  expect(allExpended(both)).toBe(true)
  const once = toggleCounteract(both, 'op0')
  expect(once.ops[0]!.counteracted).toBe(true)
  // The last enemy has now activated, so counteracting is no longer possible for op1, even though
  // it is expended and on Engage.
  expect(toggleCounteract(theyActivated(once), 'op1').ops[1]!.counteracted).toBe(false)
  expect(toggleCounteract(setOrder(both, 'op1', 'conceal'), 'op1').ops[1]!.counteracted).toBe(false)
  // Removing the mark is still allowed after the enemies are done, so a mistaken tap can be
  // corrected.
  expect(toggleCounteract(theyActivated(once), 'op0').ops[0]!.counteracted).toBe(false)
})

test.each([
  ['legionaries', 'legionary-warrior', true],
  ['scout-squad', 'scout-sergeant', true],
  ['scout-squad', 'scout-warrior', false],
  ['warpcoven', 'tzaangor-warrior', false],
  ['kommandos', 'kommando-boy', false],
])('counteracting on a Conceal order needs a rule that allows it: %s, %s', (teamId, opId, can) => {
  // The team and the datacard both matter: in the Scout Squad the sergeant may counteract, but the
  // warrior may not.
  const { ops, ...battle } = testBattle(1, { teamId })
  const concealed = { ...battle, ops: ops.map((op) => ({ ...op, opId, expended: true })) }
  expect(toggleCounteract(concealed, 'op0').ops[0]!.counteracted).toBe(can)
})

test.each([
  ['wolf-scouts', true],
  ['scout-squad', true],
  ['kommandos', false],
])(
  'enemies can only counteract on a Conceal order if a rule of their team allows it: %s',
  (opponentTeamId, can) => {
    // Individual enemies have no datacards here, so the answer depends on the opponent's team
    // alone.
    expect(enemyCounteractsConcealed(testBattle(1, { opponentTeamId }))).toBe(can)
  },
)

test.each([
  ['a ploy', 'goremonger', 'impaler', { ploys: { tp: 1, used: ['Gorethirst'], rerolls: 0 } }],
  ['equipment', 'xv26-battlesuits', 'xv26-lodestar', { equipment: ['Hardwired Target Locks'] }],
])('%s lets a concealed operative counteract once it is in force', (_, teamId, opId, inForce) => {
  // Asks about the same expended operative twice, first without the ploy or equipment and then
  // with it, so nothing else can explain the difference.
  const can = (more: Partial<KTBattle>) => {
    const { ops, ...battle } = testBattle(1, { teamId, ...more })
    const op = { ...ops[0]!, opId, expended: true }
    return canCounteract({ ...battle, ops: [op] }, op)
  }
  expect([can({}), can(inForce)]).toEqual([false, true])
})

test('a Servitor’s network lets it counteract even before its own activation; other operatives can’t', () => {
  const { ops, ...battle } = testBattle(2, { teamId: 'battleclade' })
  // Neither operative is marked as expended, which would normally rule out counteracting.
  const all = ['gun-servitor', 'technoarcheologist'].map((opId, at) => ({ ...ops[at]!, opId }))
  expect(all.map((op) => canCounteract({ ...battle, ops: all }, op))).toEqual([true, false])
})

test('mounted Dragon Masters activate twice in a turning point, on both sides', () => {
  const team = ktTeam('exodite-dragon-masters')!
  const { enemyStart } = usualEnemyCounts(team.id, 1)
  const plan = { id: 'b', startedAt: '', opponent: 'Ann', opponentTeamId: team.id, enemyStart }
  const begun = startBattle(newRoster('a', team, 'Clan', ''), team, plan)
  let battle = startFirefight(setInitiative(begun, 'us'))
  // Five operatives make eight activations: the three mounted ones have two each, the other two
  // have one each.
  expect([enemyStart, ourActivations(battle), theirReady(battle)]).toEqual([5, 8, 8])
  const acted: string[] = []
  const told: (string | undefined)[] = []
  while (!firefightDone(battle)) {
    const [next] = ourReady(battle)
    // Both sides have eight activations and one of each is spent per pass, so it is our turn
    // whenever the loop comes round.
    expect(turnOf(battle)).toBe('us')
    acted.push(next!.name.replace('Dragon Master ', ''))
    told.push(nextActivationText(battle, next!))
    const ended = endActivation(activate(battle, next!.uid))
    // Undoing one of two activations must not reset the other: the operatives have to look as they
    // did just before this one began.
    expect(undoLastActivation(ended)).toMatchObject({ activeUid: next!.uid, ops: battle.ops })
    battle = theyActivated(ended)
  }
  const mounted = ['Clanblade', 'Leystalker', 'Stonesinger']
  // An operative with an activation left stays first among the ready ones, so the mounted ones act
  // twice in a row. The two entries for Drakolithe are two operatives, and for a single activation
  // there is no count to show.
  expect(acted).toEqual([...mounted.flatMap((name) => [name, name]), 'Drakolithe', 'Drakolithe'])
  expect(told).toEqual(['1/2', '2/2', '1/2', '2/2', '1/2', '2/2', undefined, undefined])
  expect(ourActivations(setInitiative(endTurningPoint(battle), 'us'))).toBe(8)
  // Enemies with a single activation are assumed to fall first.
  const fallen = [1, 2, 3].map((enemyDown) => theirReady({ ...begun, enemyDown }))
  // The first two casualties cost one activation each, 8 to 7 to 6. The third must be a mounted
  // one and costs two, which leaves 4.
  expect(fallen).toEqual([7, 6, 4])
  // The enemy's remaining activations after its first and its third casualty, if the fallen operative itself had 0, 1
  // or 2 left.
  const leftAfter = [0, 2].map((enemyDown) => {
    const fallen = recordEnemyFall(
      theyActivated(startFirefight(setInitiative({ ...begun, enemyDown }, 'them'))),
    )
    return [0, 1, 2].map((left) => theirReady(withLostActivations(left)(fallen)))
  })
  // One enemy has activated before the fall. After the first casualty, 8 less 1 leaves 7, from
  // which the 0, 1 or 2 lost activations are taken. With two already down, the count starts at 6
  // less 1, or 5.
  expect(leftAfter).toEqual([
    [7, 6, 5],
    [5, 4, 3],
  ])
  // All five enemies are down, which gives 5 points and one more for the higher grade.
  expect(scores({ ...battle, enemyDown: 5 }, true).us.kill).toBe(6)
})

test('undoing an activation or a casualty restores the operative exactly', () => {
  const battle = startFirefight(setInitiative(testBattle(2), 'us'))
  expect(cancelActivation(activate(battle, 'op0'))).toEqual(battle)
  // Taking an operative out sets its wounds to 0, so the earlier number has to be remembered for
  // its return, and no trace of it may remain afterwards.
  expect(toggleOut(toggleOut(battle, 'op0'), 'op0')).toEqual(battle)
})

test.each([
  ['legionaries', 'Legionary Butcher', 5],
  ['hierotek-circle', 'Deathmark', 1],
  ['canoptek-circle', 'Macrocyte Warrior', 7],
])(
  'an operative restored in a later turning point has its earlier state, unless a rule revives it: %s',
  (teamId, name, wounds) => {
    const { id } = ktTeam(teamId)!.operatives.find((op) => op.name === name)!
    const { ops, ...rest } = testBattle(2, { teamId })
    // With 5 of 7 wounds, the three results can be told apart: 5 is the earlier state, 1 and 7
    // come from rules that revive an operative.
    const battle = { ...rest, ops: ops.map((op) => ({ ...op, opId: id, maxWounds: 7, wounds: 5 })) }
    const fallen = toggleOut(startFirefight(setInitiative(battle, 'us')), 'op0')
    // The operative fell in turning point 1 and returns in turning point 2, so what is remembered
    // about it has to outlast the end of a turning point.
    const [op] = toggleOut(setInitiative(endTurningPoint(fallen), 'them'), 'op0').ops
    expect(op).toMatchObject({ out: false, wounds })
  },
)

test('reminders for one operative name no other, and show which rules have been used since', () => {
  const names = ['legionary-warrior', 'legionary-butcher']
  const { ops, ...rest } = testBattle(2, { teamId: 'legionaries', equipment: ['Tainted Rounds'] })
  const battle = { ...rest, ops: ops.map((op, at) => ({ ...op, opId: names[at]! })) }
  const { reminders = [] } = reach(battle, (now) => activate(now, 'op0'), 'activation', names[0])
  // The reminders were collected before the equipment was used. Their state is looked up in the
  // later battle, where the equipment is marked as spent under a key made of its source and name.
  const now = markUsedReminders(reminders, toggleSpent(battle, 'equipment:Tainted Rounds', 'tp'))
  const named = (name: string) => now.find((reminder) => reminder.name === name)
  expect(named('Wrathful Onslaught')?.who).toEqual(['op0'])
  expect(named('Tainted Rounds')?.spent).toBe(true)
})

test('an operative without wounds is incapacitated, and comes back with one wound', () => {
  // 8 wounds less 4 leave 4; taking 5 more stops at 0 and marks the operative as out.
  const fallen = changeWounds(changeWounds(testBattle(1), 'op0', -4), 'op0', -5)
  expect(fallen.ops[0]).toMatchObject({ wounds: 0, out: true })
  expect(toggleOut(fallen, 'op0').ops[0]).toMatchObject({ wounds: 1, out: false })
  // Nine enemies are corrected to three while five are down, so the number of casualties is
  // lowered as well. It can't exceed the number of enemies.
  expect(setEnemyStart(testBattle(9, { enemyDown: 5 }), 3)).toMatchObject({ enemyStart: 3, enemyDown: 3 })
})

test('kill grades are scored automatically; the end adds a point for the higher grade and half the primary op’s points', () => {
  const battle = testBattle(10, { enemyDown: 6 })
  // Six of ten enemies down make grade 3 for us, five of our ten make grade 2 for them. Only the
  // final score adds the point for the higher grade, which makes 4.
  const halved = { ...battle, ops: battle.ops.map((op, at) => ({ ...op, out: at < 5 })) }
  expect(scores(halved)).toMatchObject({ us: { grade: 3, kill: 3 }, them: { grade: 2, kill: 2 } })
  expect(scores(halved, true).us.kill).toBe(4)

  const best = testBattle(5, { enemyDown: 5, us: { cp: 0, crit: 6, tac: 6, primary: 'crit' } })
  // During the battle, 6 + 6 + 5 make 17. At the end, the kill op rises to 6 and half of the 6
  // points for the primary op are added: 18 + 3 = 21.
  expect([scores(best).us.total, scores(best, true).us.total]).toEqual([17, 21])
  expect(gameOf(best, 'now')).toMatchObject({
    id: 'battle-1',
    us: 21,
    them: 0,
    result: 'win',
    split: { us: [6, 6, 6, 3] },
  })
})

test.each([
  ['xv26-battlesuits', 5, 2],
  ['canoptek-circle', 5, 3],
  ['wrecka-krew', 6, 2],
  ['kommandos', 10, 1],
  ['inquisitorial-agents', 11, 1],
  ['imperial-navy-breachers', 10, 2],
  ['legionaries', 6, 0],
])('%s: %i operatives count for the kill op, the others only activate', (id, enemyStart, enemyOthers) => {
  const usual = usualEnemyCounts(id, 9)
  expect(usual).toEqual({ enemyStart, enemyOthers })
  const begun = startFirefight(setInitiative(testBattle(1, usual), 'us'))
  // Enemies that don't count for the kill op still activate, so both numbers add up here. The full
  // 6 points need only the counted ones to fall.
  expect(theirReady(begun)).toBe(enemyStart + enemyOthers)
  expect(scores({ ...begun, enemyDown: enemyStart }, true).us.kill).toBe(6)
})

test('an enemy that never counts for the kill op scores nothing when it falls, and can come back', () => {
  const begun = startFirefight(setInitiative(testBattle(5, { enemyOthers: 1 }), 'us'))
  const fallen = recordFallOutsideKillOp(begun)
  expect([theirReady(begun), theirReady(fallen), scores(fallen).us.kill]).toEqual([6, 5, 0])
  // There was only one such enemy, so a second fall changes nothing.
  expect(recordFallOutsideKillOp(fallen)).toBe(fallen)
  expect(theirReady(addEnemyOutsideKillOp(fallen))).toBe(6)
  // An enemy activates and falls. The player then adds one that was missing from the setup: it can still activate.
  const later = withLastFallenActivated(recordEnemyFall(theyActivated(begun)))
  // Six enemies stand and one activates, then falls; the five others are still ready. The added
  // one makes six, because the past activation belongs to the fallen enemy and must not be charged
  // to the new one.
  expect([later, addEnemyOutsideKillOp(later)].map(theirReady)).toEqual([5, 6])
})

test('scoring a turning point again replaces its earlier score', () => {
  // Our tac op shows the replacement: the same point is scored twice for turning point 1 and
  // remains 1. For the crit op, 4 and 5 points make 9, limited to 6.
  const first = scoreTurningPoint(testBattle(1), { us: [3, 1], them: [0, 2] })
  const again = scoreTurningPoint(first, { us: [4, 1], them: [0, 2] })
  const second = scoreTurningPoint({ ...again, tp: 2 }, { us: [5, 0], them: [0, 0] })
  expect([second.us, second.them]).toMatchObject([
    { crit: 6, tac: 1 },
    { crit: 0, tac: 2 },
  ])
  // A turning point that has no score yet reads as zeros.
  expect([currentTurningPointScore(second).us, currentTurningPointScore({ ...second, tp: 3 }).us]).toEqual([
    [5, 0],
    [0, 0],
  ])
})

test('a corrected total is kept when later turning points are scored', () => {
  const first = changeOpTotal(testBattle(1), 'us', 'crit', 2)
  expect(currentTurningPointScore(first).us).toEqual([2, 0])
  const second = changeTurningPointScore({ ...first, tp: 2 }, 'us', 'crit', 1)
  // The total goes from 3 to 1, but only one point was scored in this turning point. Its own score
  // stops at 0 instead of becoming negative.
  const corrected = changeOpTotal(changeOpTotal(second, 'us', 'crit', -1), 'us', 'crit', -1)
  expect(currentTurningPointScore(corrected).us).toEqual([0, 0])
  // Scoring the other op must not work out the crit total again from the turning points, which
  // would undo the correction.
  expect(changeTurningPointScore(corrected, 'us', 'tac', 1).us).toMatchObject({ crit: 1, tac: 1 })
  // The side scored 2 + 6 points for its crit op, but the total is limited to 6. Lowering this total by one must make
  // it 5.
  const most = scoreTurningPoint({ ...first, tp: 2 }, { us: [6, 0], them: [0, 0] })
  expect(changeTurningPointScore(changeOpTotal(most, 'us', 'crit', -1), 'us', 'tac', 1).us.crit).toBe(5)
})

test('the re-roll can be used as long as there are command points, any other ploy once per turning point', () => {
  const rich = testBattle(1, { us: { cp: 3, crit: 0, tac: 0 } })
  const REROLL = 'Command Re-roll'
  // Four attempts with 3 command points: the last one can't be paid for and has no effect, so the
  // count stays at 3.
  const three = [1, 2, 3, 4].reduce((battle) => usePloy(battle, REROLL), rich)
  // The count belongs to one turning point and reads as 0 in the next, even without a reset.
  expect([three.us.cp, rerollCount(three), rerollCount({ ...three, tp: 2 })]).toEqual([0, 3, 0])
  expect(unusePloy(three, REROLL).us.cp).toBe(1)
  const once = usePloy(rich, 'Rush')
  expect(usePloy(once, 'Rush')).toBe(once)
  expect(unusePloy(once, 'Rush').us.cp).toBe(3)
  expect(usePloy(endTurningPoint(once), 'Rush').us.cp).toBe(1)
})

test('undoing a ploy refunds what the player paid for it', () => {
  const REROLL = 'Command Re-roll'
  const poor = testBattle(1, { us: { cp: 1, crit: 0, tac: 0 } })
  // The first re-roll costs the only point, the second one is free.
  const both = usePloy(usePloy(poor, REROLL), REROLL, 0)
  const free = usePloy(both, 'Contagion', 0)
  const back = [
    free,
    unusePloy(free, 'Contagion'),
    unusePloy(free, REROLL),
    undoLastStep(endTurningPoint(free)),
  ]
  expect(back.map(({ us }) => us.cp)).toEqual([0, 0, 0, 0])
  // Uses are undone from the latest to the earliest: the free re-roll gives back nothing, the one
  // before it gives back 1.
  expect(unusePloy(unusePloy(free, REROLL), REROLL).us.cp).toBe(1)
  // Battles begun with an earlier version of the app have no recorded prices.
  expect(unusePloy({ ...poor, ploys: { tp: 1, used: ['Rush'], rerolls: 0 } }, 'Rush').us.cp).toBe(2)
})

test.each<[name: string, team: string, ploy: KTPloy, prices: number[], more?: Partial<KTBattle>]>([
  ['no rule makes it free', 'kommandos', { source: 'strategy', name: 'Dakka! Dakka! Dakka!' }, [1]],
  [
    'an operative makes it free until it falls',
    'plague-marines',
    { source: 'strategy', name: 'Contagion' },
    [0, 1],
  ],
  [
    'the equipment that makes it free was not taken',
    'blooded',
    { source: 'firefight', name: 'Reward Earned' },
    [1],
  ],
  [
    'the equipment that makes it free was taken',
    'blooded',
    { source: 'firefight', name: 'Reward Earned' },
    [0, 1],
    { equipment: ['Chaos Sigil'] },
  ],
  [
    'a rule makes all firefight ploys free',
    'angels-of-death',
    { source: 'firefight', name: 'Shock Assault' },
    [0, 1],
  ],
  [
    'the rule for firefight ploys does not include the Command Re-roll',
    'angels-of-death',
    { source: 'universal', name: 'Command Re-roll' },
    [1],
  ],
  ['a rule makes it free for a small team', 'death-korps', { source: 'strategy', name: 'Regroup' }, [0, 1]],
  [
    'it can cost more than usual',
    'inquisitorial-agents',
    { source: 'strategy', name: 'Denounce', dearer: 3 },
    [1, 2, 3, 4],
  ],
])('a ploy is offered at every price that the rules allow: %s', (_, teamId, ploy, prices, more) => {
  // Fields up to 13 operatives of the team, each with its datacard id as uid, so that those whose
  // rules change a price are on the killzone.
  const ops = ktTeam(teamId)!
    .operatives.slice(0, 13)
    .map(({ id }) => ({ ...testBattle(1).ops[0]!, uid: id, opId: id }))
  const battle = testBattle(1, { teamId, ops, ...more })
  expect(pricesOf(battle, ploy)).toEqual(prices)
  // A discount that depends on an operative ends when that operative is out; the usual price is
  // what remains.
  const fallen = ops.map((op) => ({ ...op, out: true }))
  if (teamId === 'plague-marines') expect(pricesOf({ ...battle, ops: fallen }, ploy)).toEqual([1])
})

test('the ploy Adaptive Tactics replaces the second Chapter Tactic until the ploy is undone or the turning point ends', () => {
  const choices = { 'Chapter Tactics': ['Hardy', 'Mobile'], 'Adaptive Tactics': ['Stealthy'] }
  const battle = testBattle(1, { teamId: 'angels-of-death', choices })
  // The picks themselves are not changed. `choicesInEffect` puts the replacement in second place
  // only while the ploy counts as used, so undoing the ploy or ending the turning point is enough
  // to bring Mobile back.
  const swapped = usePloy(battle, 'Adaptive Tactics')
  const unused = unusePloy(swapped, 'Adaptive Tactics')
  const tactics = [battle, swapped, unused, endTurningPoint(swapped)].map(
    (now) => choicesInEffect(now)?.['Chapter Tactics']?.[1],
  )
  expect(tactics).toEqual(['Mobile', 'Stealthy', 'Mobile', 'Mobile'])
  expect(choicesInEffect(swapped)?.['Chapter Tactics']).toEqual(['Hardy', 'Stealthy'])
})

test('a rule used up for the turning point is available in the next one, a rule used up for the battle is not', () => {
  const marked = toggleSpent(toggleSpent(testBattle(1), 'a', 'tp'), 'b', 'battle')
  // Only `tp` is changed here, without ending the turning point: a rule spent for a turning point
  // expires by comparison, not because something clears it.
  expect([spentNow(marked), spentNow({ ...marked, tp: 2 })]).toEqual([
    { a: 'tp', b: 'battle' },
    { b: 'battle' },
  ])
  expect(spentNow(toggleSpent(marked, 'b', 'battle'))).toEqual({ a: 'tp' })
})

test('an operative that changes form keeps its lost wounds, and its name if the player chose it', () => {
  const cult = ktTeam('chaos-cult')!
  const [devotee, torment] = ['Devotee', 'Torment'].map(
    (kind) => cult.operatives.find(({ keywords }) => keywords.includes(kind))!,
  )
  const battle = startBattle(newRoster('a', cult, 'Cult', ''), cult, {
    id: 'b',
    startedAt: '',
    opponent: 'Ann',
    enemyStart: 10,
  })
  const { uid } = battle.ops.find(({ opId }) => opId === devotee!.id)!
  // Gives the operative a name, changes its form and returns it. By default the name is that of
  // the datacard, as if the player had not chosen one.
  const formOf = (now: KTBattle, name = devotee!.name) => {
    const named = { ...now, ops: now.ops.map((op) => (op.uid === uid ? { ...op, name } : op)) }
    return changeOperativeForm(named, uid, torment!).ops.find((op) => op.uid === uid)
  }
  // Lost wounds are carried over, not remaining ones: 2 lost from a maximum of 13 leave 11. The
  // standard name gives way to that of the new form.
  expect(formOf(changeWounds(battle, uid, -2))).toMatchObject({
    opId: torment!.id,
    name: torment!.name,
    maxWounds: 13,
    wounds: 11,
  })
  expect(formOf(battle, 'Ann')?.name).toBe('Ann')
  // An operative that is out keeps its form.
  expect(formOf(toggleOut(battle, uid))?.opId).toBe(devotee!.id)
  // A Devotee wouldn't survive this damage, so the operative can't change back.
  const hurt = changeWounds(changeOperativeForm(battle, uid, torment!), uid, -8)
  expect(changeOperativeForm(hurt, uid, devotee!)).toEqual(hurt)
})

const korps = ktTeam('death-korps')!

test('activating an operative shows its reminders once per turning point, even if two operatives share a datacard; manual tracking shows none', () => {
  const trooper = korps.operatives.find(({ name }) => name.endsWith('Trooper'))!
  let roster = newRoster('a', korps, 'Siege', '')
  // Two operatives with the same datacard but different uids, to show that reminders are
  // remembered per datacard.
  for (const uid of ['x', 'y']) roster = addOperative(roster, trooper, uid)
  const plan = { id: 'b', startedAt: '', opponent: 'Ann', enemyStart: 10, rules: ktTeamRules(korps.id) }
  const battle = startBattle(roster, korps, plan)
  const first = reach(battle, (now) => activate(now, 'x'), 'activation', trooper.id)
  expect(first.reminders?.length).toBeGreaterThan(0)
  // `first.battle` carries the record that these reminders were shown. Continuing from `battle`
  // instead would show them again.
  expect(reach(first.battle, (now) => activate(now, 'y'), 'activation', trooper.id).reminders).toBeUndefined()
  // In the new turning point that record no longer applies, so the same datacard has reminders
  // again.
  expect(reach(first.battle, endTurningPoint, 'activation', trooper.id).reminders).toBeDefined()
  const manual = startBattle(roster, korps, { ...plan, tracking: 'manual' })
  expect([manual.step, reach(manual, (now) => now, 'activation', trooper.id).reminders]).toEqual([
    undefined,
    undefined,
  ])
})

test('when an operative falls, the rules that its own datacard has for that moment are shown', () => {
  const squig = ktTeam('kommandos')!.operatives.find(({ name }) => name === 'Bomb Squig')!
  const [op] = testBattle(1).ops
  const battle = testBattle(1, { teamId: 'kommandos', ops: [{ ...op!, opId: squig.id }] })
  // No datacard id is passed here, so the rule has to be found through the operative that fell.
  const { reminders } = reach(battle, (now) => toggleOut(now, 'op0'), 'incapacitated')
  expect(reminders?.map(({ name }) => name)).toContain('Boom!')
})

test('a new battle copies the roster’s operatives with their loadouts', () => {
  const gunner = korps.operatives.find(({ name }) => name.endsWith('Gunner'))!
  const { id, options } = gunner.choices![0]!
  // Picks the second option rather than the first, so the loadout in the battle must come from the
  // roster.
  const roster = pickOption(
    addOperative(newRoster('a', korps, 'Siege', ''), gunner, 'g'),
    'g',
    id,
    options[1]!.id,
  )
  // Several edge cases at once: an operative whose datacard is unknown is left out, an opponent
  // with 0 operatives is raised to 1, and a pool without a starting value gets no entry.
  const battle = startBattle({ ...roster, ops: [...roster.ops, { uid: 'z', opId: 'unknown' }] }, korps, {
    id: 'b',
    startedAt: '',
    opponent: 'Ann',
    enemyStart: 0,
    rules: { ...ktTeamRules(korps.id)!, pools: [{ name: 'Rage', start: 1 }, { name: 'Calm' }] },
  })
  expect(battle.pools).toEqual({ Rage: 1 })
  expect(battle).toMatchObject({ tp: 1, step: 'setup', enemyStart: 1, us: { cp: 2 }, them: { cp: 2 } })
  expect(battle.ops.map(({ uid, picks }) => [uid, picks?.[id]])).toEqual([
    ['a-0', undefined],
    ['g', options[1]!.id],
  ])
})
