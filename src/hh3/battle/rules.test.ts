/*
 * Checks the rules of a battle through small examples: turns, statuses, reactions, missions,
 * psychic powers, challenges, vehicles, reminders and forces that fight as one side. Most tests
 * call one rule function with a hand-made unit or condition and compare the result or the wording
 * of a refusal, where undefined means that nothing stands against it. Others run a whole session
 * through a chain of changes, or build forces from the shared test pack, so they depend on the
 * names and values in it. The helpers at the top make units with just the values that a test is
 * about.
 */
import { expect, test } from 'vitest'
import type { HH3BattleRules, HH3Model, HH3Unit } from '../data/records'
import { addDetachment } from '../lists/detachments'
import { testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { unit } from '../testing/records'
import { challengeRefusal, championModels, gambitsFor, panicCheckTarget } from './challenges'
import { forcesNotYetInSide, mergeForces, mergeRefusal } from './doubles'
import {
  applySuddenDeath,
  canDeclareCounterOffensive,
  newMissionState,
  scoreSecondary,
  scoreVictory,
} from './missions'
import { focusWillpower, powersFor, resistanceTarget, warpRuptureWounds } from './psychic'
import {
  armyReactionCards,
  cortexControllerReminder,
  declareReaction,
  newLedger,
  refusalFor,
  resetForPlayerTurn,
  riteRefusal,
  unitReactionRefusal,
} from './reactions'
import type { HH3MissionState, HH3UnitCondition } from './records'
import { dueHH3Reminders, remindersSummary } from './reminders'
import { advance, declare, mayDeclareCounterOffensive, newSession, refund, scoreObjectives } from './session'
import {
  applyRefusal,
  applyStatus,
  canControlObjective,
  canMove,
  canReact,
  mustSnapShoot,
  removalCheckFor,
} from './statuses'
import { advanceTurn, newTurnState, position, reactiveSide, sequenceIndex } from './turns'
import { isVehicleUnit } from './unitModels'
import { battleUnits, unitsOfBothSides } from './units'
import {
  applyDamageRoll,
  armourProfiles,
  assignmentRefusal,
  loseHullPoints,
  newSortie,
  returnToReserves,
  totalHullPoints,
} from './vehicles'

/**
 * The cast drops the possibility that a pack has no battle rules, so the tests can read them
 * without a check each time.
 */
const { battle } = TEST_PACK as { battle: HH3BattleRules }

/**
 * A model without a statline gets no such key at all, as for vehicles. What is passed as more
 * comes last and can replace the counts of one.
 */
const model = (name: string, statline: HH3Model['statline'], more: Partial<HH3Model> = {}): HH3Model => ({
  name,
  min: 1,
  max: 1,
  ...(statline && { statline }),
  ...more,
})
const squad = (...models: HH3Model[]): HH3Unit => ({ ...unit('Squad', 'Troops'), models })
/**
 * Three hull points unless the caller gives others, a number on which the tests of damage below
 * rely.
 */
const tank = (Type: string, vehicle: HH3Model['vehicle'] = {}): HH3Unit =>
  squad(model('Tank', undefined, { vehicle: { Type, HP: '3', ...vehicle } }))

test('a battle has eight player turns of 13 steps, and nothing happens after the last one', () => {
  let turn = newTurnState(1)
  expect(reactiveSide(turn)).toBe(0)
  const turns: string[] = []
  // Eight turns of 13 steps are 104 advances. A side is noted at every thirteenth step, so a turn
  // that were one step longer or shorter would shift the list.
  for (let step = 0; !turn.over; step++) {
    if (step % 13 === 0) turns.push(`${turn.battleTurn}:${turn.activeSide}`)
    turn = advanceTurn(turn).state
  }
  expect(turns).toEqual(['1:1', '1:0', '2:1', '2:0', '3:1', '3:0', '4:1', '4:0'])
  expect(position(turn)).toMatchObject({ phase: 'end', subPhase: 'victory' })
  // Advancing a finished battle must change nothing and report no end of a turn, or callers would
  // react to the same end twice.
  expect(advanceTurn(turn)).toEqual({ state: turn, playerTurnEnded: false, battleTurnEnded: false })
})

// The last column lists what remains allowed, in the order react, control, move, aim. An empty
// string means that nothing does.
test.each<[string, HH3UnitCondition, string]>([
  ['unharmed', { statuses: [] }, 'react control move aim'],
  ['pinned', { statuses: ['pinned'] }, 'react aim'],
  ['suppressed', { statuses: ['suppressed'] }, 'react move'],
  ['stunned', { statuses: ['stunned'] }, 'move aim'],
  ['routed', { statuses: ['routed'] }, ''],
  ['disgraced', { statuses: ['disgraced'] }, 'react move aim'],
  ['in combat', { statuses: [], lockedInCombat: true }, 'move aim'],
  ['stupefied', { statuses: [], legionState: 'stupefied' }, 'control move'],
])(
  'a unit that is %s can react, control objectives, move and aim only as its condition allows',
  (_, condition, allowed) => {
    const rules = {
      react: canReact(condition),
      control: canControlObjective(condition),
      move: canMove(condition),
      aim: !mustSnapShoot(condition),
    }
    // The names are joined in the order of the keys above, so reordering that object would break
    // the comparison with the table.
    expect(
      Object.entries(rules)
        .flatMap(([name, may]) => (may ? [name] : []))
        .join(' '),
    ).toBe(allowed)
  },
)

/**
 * A name that the test pack doesn't have gives undefined despite the assertion, so renaming a
 * reaction there breaks the tests that use it.
 */
const reaction = (name: string) => battle.reactions!.find((row) => row.name === name)!

test('a reaction that a side can’t afford is refused, and a once-per-battle one stays used after the points refill', () => {
  const ledger = newLedger(1)
  expect(refusalFor(ledger, reaction('Great Volley'), 'u')).toBe('needs 2 reaction points, 1 left')
  // Three points leave enough for a second reaction, so the refusal that follows comes from the
  // unit having reacted and not from the cost.
  const used = declareReaction(newLedger(3), reaction('Last Stand'), 'u')
  expect(refusalFor(used, reaction('Shoot Back'), 'u')).toBe('that unit has already reacted this turn')
  const refilled = resetForPlayerTurn(used, 3)
  expect(refusalFor(refilled, reaction('Shoot Back'), 'u')).toBeUndefined()
  // Another unit, "v", asks here. The refusal can therefore come just from the record of the
  // battle, which the refill must leave alone.
  expect(refusalFor(refilled, reaction('Last Stand'), 'v')).toBe('already used this battle')
})

test('a reaction granted by a discipline or a unit is refused to units without it', () => {
  // Two sources are set at once, and either of them is enough. A unit with neither is told of the
  // discipline.
  const raise = { ...reaction('Shoot Back'), discipline: 'Thaumaturgy', source: 'Lodge Priest' }
  const refusal = (...gifts: string[]) =>
    unitReactionRefusal(raise, { condition: { statuses: [] }, gifts: new Set(gifts) })
  expect(['Thaumaturgy', 'Lodge Priest', 'Rhino'].map((gift) => refusal(gift))).toEqual([
    undefined,
    undefined,
    'needs Thaumaturgy',
  ])
})

test('a reaction for one kind of unit is refused to all others, and isn’t offered to an army without such a unit', () => {
  // The gate names what a unit must be, the ban what it must not be. A unit that is both Infantry
  // and Bulky passes the gate and is still refused.
  const foot = { modelGate: ['Infantry'], modelBan: ['Bulky'] }
  const refusal = (...gifts: string[]) =>
    unitReactionRefusal(
      { ...reaction('Shoot Back'), ...foot },
      { condition: { statuses: [] }, gifts: new Set(gifts) },
    )
  expect([refusal('Infantry'), refusal('Infantry', 'Bulky'), refusal('Vehicle')]).toEqual([
    undefined,
    'never a Bulky unit',
    'Infantry units only',
  ])
  const tactics = { ...reaction('Pack Tactics'), ...foot }
  // With a single reaction in the pack, the number of cards is 1 or 0 and tells directly whether
  // it was offered.
  const data = { ...TEST_PACK, battle: { ...battle, reactions: [tactics] } }
  const offered = (place: string, name: string) =>
    armyReactionCards(data, withUnits(testForce(), { [place]: name })).length
  expect([
    offered('primary/Troops#0', 'Grey Pack'),
    offered('primary/Transport#0', 'Armoured Carrier'),
  ]).toEqual([1, 0])
})

test('automata can’t react in an army without a cortex controller, and are otherwise reminded that their unit needs one', () => {
  const refusal = (controller: boolean, ...gifts: string[]) =>
    unitReactionRefusal(reaction('Shoot Back'), {
      condition: { statuses: [] },
      gifts: new Set(gifts),
      controller,
    })
  // The controller matters to automata alone: the last case has none either, but its Infantry unit
  // may react.
  expect([refusal(true, 'Automata'), refusal(false, 'Automata'), refusal(false, 'Infantry')]).toEqual([
    undefined,
    'needs Cortex controller',
    undefined,
  ])
  expect(cortexControllerReminder({ gifts: new Set(['Automata']) })).toBe('needs Cortex controller')
})

test('some special rules forbid a unit all reactions, or all but a few', () => {
  const names = ['Overwatch', 'Return Fire']
  // Returns the names that are refused. Both reactions are copies of one and differ in name only,
  // so a difference in the result comes from the name.
  const refused = (rule: string) =>
    names.filter((name) =>
      unitReactionRefusal(
        { ...reaction('Shoot Back'), name },
        { condition: { statuses: [] }, gifts: new Set([rule]) },
      ),
    )
  expect(refused('Rite of Pure Thought')).toEqual(names)
  expect(refused('Automated Fire Protocols')).toEqual(['Return Fire'])
})

test('only a unit with a champion can intervene in a challenge', () => {
  // One matching gift is enough: Command lets an Infantry unit intervene, while Infantry on its
  // own doesn't.
  const refusal = (...gifts: string[]) =>
    unitReactionRefusal(
      { ...reaction('Shoot Back'), name: 'Heroic Intervention' },
      { condition: { statuses: [] }, gifts: new Set(gifts) },
    )
  expect([refusal('Infantry', 'Command'), refusal('Infantry')]).toEqual([
    undefined,
    'no Paragon, Command or Champion model',
  ])
})

test('a unit locked in combat can only make reactions that belong to combat', () => {
  const shootBack = reaction('Shoot Back')
  // The copy differs from the original in its window alone, which shows that the phase of the
  // reaction decides for a locked unit.
  const intervene = { ...shootBack, window: { phase: 'assault', subPhase: 'challenge' } }
  const condition: HH3UnitCondition = { statuses: [], lockedInCombat: true }
  expect(unitReactionRefusal(shootBack, { condition })).toBe('a unit locked in combat cannot react')
  expect(unitReactionRefusal(intervene, { condition })).toBeUndefined()
})

test('a reaction is paid by its unit’s side, and refunded to it, even if another phone has already begun the next turn', () => {
  const shootBack = reaction('Shoot Back')
  // The key "1:a" belongs to side 1, so the second pool pays: it goes from 2 to 1.
  const declared = declare(shootBack, '1:a', 'A')
  const failed = refund(shootBack, '1:a', 'A')
  // Thirteen advances make one player turn, which lets the other phone's progress be placed
  // before, between or after the two changes.
  const turn = Array(13).fill(advance(TEST_PACK))
  const begun = newSession(TEST_PACK, [testForce(), testForce()], 0, battle.missions![0]!)
  const points = (...changes: (typeof declared)[]) =>
    changes.reduce((session, change) => change(session), begun).ledgers.map(({ pool }) => pool)
  expect(points(declared)).toEqual([2, 1])
  // The refund must find side 1 although the active side has changed in between, and it brings the
  // pool back from 1 to 2.
  expect(points(declared, ...turn, failed)).toEqual([2, 2])
  expect(points(...turn, declared)).toEqual([2, 1])
  // Two player turns later, Side Two's reaction points have been refilled, so nothing is refunded.
  expect(points(declared, ...turn, ...turn, failed)).toEqual([2, 2])
  const told = (...changes: (typeof declared)[]) =>
    changes.reduce((session, change) => change(session), begun).log.at(-1)?.text
  // The last line of the log must agree with the pools: it tells of a returned point where one was
  // refunded, and of the failed check alone where the pool had been refilled.
  expect(told(declared, failed)).toMatch(/; the point returns\.$/)
  expect(told(declared, ...turn, ...turn, failed)).toMatch(/failed its Manifestation Check\.$/)
})

test('an army has the reactions of its legions under their rite, and empty detachments add none', () => {
  // Core reactions are left out, as every army has them and they would hide what the legions add.
  const own = (force: Parameters<typeof armyReactionCards>[1]) =>
    armyReactionCards(TEST_PACK, force).flatMap(({ reaction: { name }, via }) =>
      via === 'core' ? [] : `${name} (${via})`,
    )
  const wolves = withUnits(testForce(), { 'primary/Troops#0': 'Grey Pack' })
  // The test force has a legion but no units yet, and that isn't enough to bring in the legion's
  // reactions.
  expect(own(testForce())).toEqual([])
  expect(own(wolves)).toEqual(['Pack Tactics (legion)'])
  expect(own({ ...wolves, ritePackage: 'hereticus' })).toEqual(['Bestial Charge (legion)'])
  const { legion } = wolves
  const refusal = (name: string, rite?: 'hereticus') => riteRefusal(battle, reaction(name), { legion, rite })
  // The expression is undefined only if neither reaction is refused, so one assertion covers both
  // rites.
  expect(refusal('Pack Tactics') ?? refusal('Bestial Charge', 'hereticus')).toBeUndefined()
  expect(refusal('Bestial Charge')).toBe('Legiones Hereticus units only')
  expect(refusal('Pack Tactics', 'hereticus')).toBe('Legiones Astartes units only')
  const allied = addDetachment(TEST_PACK, wolves, 'allied', { legion: 'mechanicum' })
  // The allied detachment has a list but no unit here, so it adds nothing. The same detachment
  // with one unit adds its reaction in the next check.
  expect(own(allied)).toEqual(['Pack Tactics (legion)'])
  expect(own(withUnits(allied, { 'allied-1/Command#0': 'Thallax Magos' }))).toEqual([
    'Pack Tactics (legion)',
    'Machine Spite (legion)',
  ])
})

test('a routed unit has no other status, vehicles never rout, and checks use the lowest Cool', () => {
  const pinned = applyStatus({ statuses: [] }, 'pinned')
  const routed = applyStatus(pinned, 'routed')
  expect(routed.statuses).toEqual(['routed'])
  // Compares by identity: a status that has no effect must give back the same condition, not an
  // equal copy.
  expect(applyStatus(routed, 'pinned')).toBe(routed)
  expect(applyRefusal(pinned, 'routed', true)).toBe('vehicles never rout')
  // Neither model has a usable Leadership, as one has "-" and the other none. The rout check below
  // still expects a target of 7, which is also the lower of the two Cool values.
  const men = squad(model('One', { CL: '8', LD: '-' }), model('Two', { CL: '7' }))
  const target = (condition: HH3UnitCondition, status: 'pinned' | 'routed' = 'pinned') =>
    removalCheckFor(men, status, condition)
  expect(target(pinned)).toMatchObject({ statName: 'Cool', target: 7 })
  expect(target({ ...pinned, legionState: 'lost-to-the-nails' })).toMatchObject({ target: 10 })
  expect(target(routed, 'routed')).toMatchObject({ statName: 'Leadership', target: 7 })
  const repair = (...rules: string[]) => removalCheckFor(tank('Vehicle'), 'stunned', undefined, rules)
  // Without special rules a repair needs a 6. Auto-Repair (5+) lowers that to 5, and Scion
  // Aspirant brings it back to 6 even beside Auto-Repair.
  expect(repair()).toEqual({ kind: 'repair', target: 6 })
  expect(repair('Auto-Repair (5+)')).toMatchObject({ target: 5 })
  expect(repair('Auto-Repair (5+)', 'Scion Aspirant')).toMatchObject({ target: 6 })
})

/**
 * The tests expect these two missions at the front of the test pack, in this order. The type never
 * lets the second one be passed wherever a mission is wanted.
 */
const [crossing, breach] = battle.missions! as [NonNullable<HH3BattleRules['missions']>[0], never]
const last = { battleTurn: 4, totalTurns: 4 }

test('a side with at most half of the other’s points can declare a Counter Offensive in the last turn, which doubles its objectives', () => {
  const at = (vp: [number, number]): HH3MissionState => ({ ...newMissionState(crossing), vp })
  // Half of 7 is 3.5, so 3 points are few enough and 4 are too many. The same 3 points don't count
  // one battle turn earlier.
  expect(canDeclareCounterOffensive(at([3, 7]), 0, last)).toBe(true)
  expect(canDeclareCounterOffensive(at([4, 7]), 0, last)).toBe(false)
  expect(canDeclareCounterOffensive(at([3, 7]), 0, { ...last, battleTurn: 3 })).toBe(false)
  const held = { ...at([3, 7]), control: { m1: 0 as const }, counterOffensive: 0 as const }
  // The held marker is worth 3 points and pays double: 3 × 2 = 6, and 3 + 6 = 9. In battle turn 3
  // it pays its plain 3, although the Counter Offensive is set.
  expect(scoreVictory(held, crossing, 0, last)).toMatchObject({ scored: 6, state: { vp: [9, 7] } })
  expect(scoreVictory(held, crossing, 0, { ...last, battleTurn: 3 }).scored).toBe(3)
})

test('a Counter Offensive is only offered to a side that can still score', () => {
  const end = sequenceIndex('end', 'victory')
  const begun = newSession(TEST_PACK, [testForce(), testForce()], 0, crossing)
  const mission = { ...begun.mission, vp: [0, 9] as [number, number], control: { m1: 0 as const } }
  // Puts the battle directly at the victory step of its last battle turn, during the player turn
  // of side 0, without playing the steps before.
  const session = { ...begun, mission, turn: { ...begun.turn, battleTurn: 4, step: end } }
  expect(mayDeclareCounterOffensive(session, 0)).toBe(true)
  // Once side 0 has scored its objectives, doubling them would come too late, so the offer ends.
  // Leaving the step without scoring ends it too, as the last check shows.
  expect(mayDeclareCounterOffensive(scoreObjectives(TEST_PACK)(session), 0)).toBe(false)
  const ahead = { ...session, mission: { ...mission, vp: [9, 0] as [number, number] } }
  // The points are swapped here, so side 1 is behind. It holds no marker, but its own player turn
  // is still to come.
  expect(mayDeclareCounterOffensive(ahead, 1)).toBe(true)
  const passed = advance(TEST_PACK)(session)
  expect(mayDeclareCounterOffensive(passed, 0)).toBe(false)
})

test('markers that wear down are gone once they are worth nothing', () => {
  const held = { ...newMissionState(breach), control: { m1: 1 as const, m2: null } }
  // The marker m1 pays its last point and must be missing from the list, as toMatchObject compares
  // the length of arrays. The marker m2, held by nobody, keeps its value.
  expect(scoreVictory(held, breach, 1, last)).toMatchObject({
    scored: 1,
    state: { vp: [0, 1], markers: [{ id: 'm2', value: 1 }], control: { m2: null } },
  })
})

// The columns are the objective, the battle turn, whether the battle is over, the points paid and
// the refusal. Both objectives appear once at the right moment and once at a wrong one.
test.each([
  ['firstStrike', 1, false, 1, undefined],
  ['firstStrike', 2, false, 0, 'only in your first player turn'],
  ['lastManStanding', 4, false, 0, 'scored when the battle ends'],
  ['lastManStanding', 4, true, 4, undefined],
] as const)('%s in battle turn %i, over: %s, pays %i', (key, battleTurn, battleOver, scored, refusal) => {
  const moment = { battleTurn, battleOver }
  const result = scoreSecondary(newMissionState(crossing), crossing, 1, key, moment)
  expect(result).toMatchObject({ scored })
  expect(result.refusal).toBe(refusal)
})

test('a secondary objective without a value in the mission is never scored, nor is Last Man Standing after Sudden Death', () => {
  const moment = { battleTurn: 1, battleOver: true }
  const state = newMissionState(breach)
  // The mission gives this objective no value, so the state must come back unchanged, although the
  // moment itself would allow scoring.
  expect(scoreSecondary(state, breach, 0, 'giantKiller', moment)).toMatchObject({ state, scored: 0 })
  const sudden = applySuddenDeath({ ...newMissionState(crossing), vp: [5, 2] }, 0)
  expect(sudden.vp).toEqual([8, 2])
  // Sudden Death adds 3 points once, from 5 to 8. A second call, even for the other side, returns
  // the same object.
  expect(applySuddenDeath(sudden, 1)).toBe(sudden)
  // The moment says that the battle is over, which would otherwise allow this objective. The zero
  // therefore comes from the Sudden Death before it.
  expect(scoreSecondary(sudden, crossing, 0, 'lastManStanding', moment).scored).toBe(0)
})

test('a unit manifests psychic powers with its best Willpower, and resists them with its leader’s', () => {
  const men = [model('One', { WP: '7' }), model('Two', { WP: '8' })]
  const led = squad(...men, model('Sergeant', { WP: '9', Type: 'Infantry (Sergeant, Heavy)' }))
  // The sergeant has the best Willpower, 9, and is the leader as well, so both values agree. The
  // next check leaves him out: focus takes the 8, while resistance falls to 7.
  expect([focusWillpower(led), resistanceTarget(led), warpRuptureWounds(led)]).toEqual([9, 9, 4])
  expect([focusWillpower(squad(...men)), resistanceTarget(squad(...men))]).toEqual([8, 7])
  // Malignant turns the 4 wounds into 8. A Willpower of "-" gives no number of wounds at all,
  // which callers have to tell apart from zero.
  expect(warpRuptureWounds(led, ['Malignant'])).toBe(8)
  expect(warpRuptureWounds(squad(model('Blank', { WP: '-' })))).toBeUndefined()
})

test('a power granted by two disciplines is listed once, and some powers are for one allegiance only', () => {
  const power = { name: 'Fate', discipline: 'Corvidae', effect: '' }
  // The list holds one case for each filter: a duplicate under a second discipline, a power of a
  // discipline that isn't among the chosen ones, and a power for traitors.
  const rules = {
    psychic: [
      power,
      { ...power, discipline: 'Cabal' },
      { ...power, name: 'Other', discipline: 'X' },
      { ...power, name: 'Breach', allegiance: 'traitor' as const },
    ],
  }
  const namesFor = (side: 'loyalist' | 'traitor') =>
    powersFor(rules, new Set(['Corvidae', 'Cabal']), side).map(({ name }) => name)
  expect([namesFor('loyalist'), namesFor('traitor')]).toEqual([['Fate'], ['Fate', 'Breach']])
})

test('only a unit in combat that has a champion and isn’t routed can fight a challenge', () => {
  // The sergeant is here to show that leading a squad doesn't make a model a champion; the Paragon
  // does count.
  const men = squad(
    model('Hero', { Type: 'Paragon (Unique)' }),
    model('Man', { Type: 'Infantry (Sergeant)' }),
  )
  expect(championModels(men)).toEqual(['Hero'])
  const locked: HH3UnitCondition = { statuses: [], lockedInCombat: true }
  expect(challengeRefusal(men, locked)).toBeUndefined()
  expect(challengeRefusal(men, { statuses: [] })).toBe('not locked in combat')
  // The condition is locked in combat as well as routed, so the refusal can't come from the first
  // reason.
  expect(challengeRefusal(men, { ...locked, statuses: ['routed'] })).toMatch(/Routed/)
  const captain = TEST_PACK.factions
    .flatMap(({ units }) => units)
    .find(({ name }) => name === 'Wolf Captain')!
  const gambits = gambitsFor(TEST_PACK, captain, new Set(), 'space-wolves')
  // Checks the order as well as the sources: core gambits come first, then the legion's, then
  // those of the character.
  expect(gambits.map(({ via }) => via)).toEqual(['core', 'legion', 'character'])
})

test('a panic check uses the Leadership of most models, or that of a better leader', () => {
  const men = squad(
    model('Man', { LD: '7' }, { min: 4 }),
    model('Sergeant', { LD: '8', Type: 'Infantry (Sergeant)' }),
  )
  // Four men have 7, but the sergeant’s 8 is better and is used. A modifier of 2 lowers it to 6,
  // while -1 must not raise it above 8.
  expect([panicCheckTarget(men), panicCheckTarget(men, 2), panicCheckTarget(men, -1)]).toEqual([8, 6, 8])
})

// The tank has 3 hull points. The second case was destroyed by losing all 3, so 2 lost brings it
// back. The third had lost just 1, so its destruction was marked by hand and must stay.
test.each<[string, number, Partial<HH3UnitCondition>, Partial<HH3UnitCondition>]>([
  ['is destroyed with its last hull point', 1, { hullPointsLost: 2 }, { hullPointsLost: 3, destroyed: true }],
  [
    'is no longer destroyed once it gets one back',
    -1,
    { hullPointsLost: 3, destroyed: true },
    { hullPointsLost: 2 },
  ],
  [
    'stays destroyed if a player has marked it so',
    -1,
    { hullPointsLost: 1, destroyed: true },
    { destroyed: true },
  ],
])('when its hull points change, a vehicle %s', (_, by, before, after) => {
  const { hullPointsLost, destroyed } = loseHullPoints(tank('Vehicle'), { statuses: [], ...before }, by)
  // A field that is undefined counts as absent for toEqual. In the last case the number lost falls
  // from 1 to 0, which must therefore be stored as undefined.
  expect({ hullPointsLost, destroyed }).toEqual(after)
})

test('a status that a vehicle already has costs a hull point instead, and so does every damage roll against a flyer', () => {
  const stunned: HH3UnitCondition = { statuses: ['stunned'] }
  // A roll of 6 would stun the vehicle again, so it costs a hull point. A roll of 1 pins it, which
  // is new and is added to the statuses.
  expect(applyDamageRoll(battle, tank('Vehicle'), stunned, 6)).toEqual({
    kind: 'hull-point',
    reason: 'duplicate',
  })
  expect(applyDamageRoll(battle, tank('Vehicle'), stunned, 1)).toMatchObject({
    condition: { statuses: ['stunned', 'pinned'] },
  })
  // The same roll of 1 that pinned the vehicle above costs a flyer a hull point, with another
  // reason.
  expect(applyDamageRoll(battle, tank('Vehicle (Transport (Flyer)'), stunned, 1)).toEqual({
    kind: 'hull-point',
    reason: 'heavy',
  })
})

test('a flyer’s arrival roll gets harder with each return, and only a transport can fly an extraction', () => {
  let sortie = newSortie(battle)
  const targets = [0, 1, 2, 3].map(() => {
    // The sortie gets an assignment before each return, so the undefined one at the end shows that
    // returning clears it. The roll needed rises to 6 and stays there.
    sortie = returnToReserves(battle, { ...sortie, assignment: 'strike' })
    return sortie.tn
  })
  expect([targets, sortie.assignment]).toEqual([[4, 5, 6, 6], undefined])
  const refusal = (capacity: string) =>
    assignmentRefusal(tank('Vehicle (Flyer)', { 'Transport Capacity': capacity }), sortie, 'extraction')
  expect([refusal('-'), refusal('10')]).toEqual(['needs the Transport sub-type', undefined])
})

test('each part of a vehicle has its own armour profile, with "-" where it has no armour', () => {
  // One armour value, as in Primary, stands for front and side alike. The gun on the same model
  // has hull points of its own and becomes a separate profile, which makes three from two models.
  const gun = squad(
    model('Ordinatus', undefined, { vehicle: { Primary: '14', HP: '12' }, gun: { HP: '4' } }),
    model('Knight', undefined, { vehicle: { 'Front Armour': '13', HP: '10', 'Access Points': '-' } }),
  )
  expect(armourProfiles(gun)).toMatchObject([
    { model: 'Ordinatus', front: '14', side: '14', hp: 12 },
    { model: 'Ordinatus (Gun)', front: '-', hp: 4 },
    { model: 'Knight', front: '13', side: '-', hp: 10, accessPoints: '' },
  ])
  expect(isVehicleUnit(gun)).toBe(true)
})

test('units with the same rule share one reminder, which names up to six of them', () => {
  const men = (count: number) =>
    Array.from({ length: count }, (_, at) => ({
      key: `0:${at}`,
      side: 0 as const,
      label: `U${at}`,
      rules: ['Desecrators', 'LINE (2)'],
    }))
  const victory = { phase: 'end', subPhase: 'victory' }
  const due = (count: number, active: 0 | 1 | null = 0, conditions = {}) =>
    dueHH3Reminders(men(count), victory, active, conditions)
  expect(due(6).map(({ trigger, units }) => [trigger.rule, units.length])).toEqual([
    ['Desecrators', 6],
    ['Line', 6],
  ])
  // Seven units are one more than a reminder names, so the names go and the count alone tells how
  // many there are.
  expect(due(7)[0]).toMatchObject({ count: 7, units: [] })
  expect(remindersSummary(due(7))).toBe('1 to choose · 1 in effect')
  // The units belong to side 0. In the turn of side 1 the Line reminder disappears, while that for
  // Desecrators applies in the turns of both.
  expect(due(1, 1).map(({ trigger }) => trigger.rule)).toEqual(['Desecrators'])
  expect(due(1, 0, { '0:0': { statuses: [], destroyed: true } })).toEqual([])
})

test.each([{ rules: ['Aberrant'] }, { rules: [], oaths: ['The Eternal Vendetta'] }])(
  'if a whole army must charge, its vehicles are exempt: %o',
  (bound) => {
    // Both units carry the same rule or oath, and only the vehicle flag sets them apart. The two
    // cases cover both fields in which a unit can be bound.
    const warband = [false, true].map((vehicle, at) => ({
      key: `0:${at}`,
      side: 0 as const,
      label: vehicle ? 'Tank' : 'Men',
      ...bound,
      vehicle,
    }))
    const [due] = dueHH3Reminders(warband, { phase: 'assault', subPhase: 'charge' }, 0)
    expect(due!.units).toEqual(['Men'])
  },
)

test('a rule that only Psykers can use reminds only of them, even if their whole army has it', () => {
  const host = [['Psyker'], []].map((traits, at) => ({
    key: `0:${at}`,
    side: 0 as const,
    label: `U${at}`,
    rules: ['Convocators', ...traits],
  }))
  const due = (units: typeof host) => dueHH3Reminders(units, { phase: 'end', subPhase: 'victory' }, 0)
  expect(due(host).map(({ units }) => units)).toEqual([['U0']])
  // Without a Psyker there must be no reminder at all, not one with a count of zero.
  expect(due(host.slice(1))).toEqual([])
})

test('a unit is shown with the name of its force if another force has the same unit', () => {
  const force = (name: string, troops: string) =>
    withUnits(testForce({ name }), { 'primary/Troops#0': troops })
  const forcesIn = (theirs: string) =>
    unitsOfBothSides(TEST_PACK, [force('Ours', 'Grey Pack'), force('Theirs', theirs)]).map(
      ([row]) => row!.force,
    )
  // Both rows get a force name when they share a unit, so neither side is left ambiguous. With
  // different units the name is absent.
  expect(forcesIn('Grey Pack')).toEqual(['Ours', 'Theirs'])
  expect(forcesIn('Line Squad')).toEqual([undefined, undefined])
  // Two merged forces with the same unit need the names even though the opponent has another one,
  // as both rows stand on one side.
  const pair = mergeForces(force('Ours', 'Grey Pack'), force('Friends', 'Grey Pack'))
  const [ours] = unitsOfBothSides(TEST_PACK, [pair, force('Theirs', 'Line Squad')])
  expect(ours.map((row) => [row.partner, row.force])).toEqual([
    ['Ours', 'Ours'],
    ['Friends', 'Friends'],
  ])
})

test('a unit in battle has the models chosen in its list, and what its prime advantage gives them', () => {
  const hull = { vehicle: { Type: 'Vehicle', HP: '4' } }
  const units: HH3Unit[] = [
    {
      ...squad(model('Man', { CL: '7' }), model('Leader', { CL: '8', Type: 'Infantry (Sergeant)' })),
      id: 'men',
    },
    { ...squad(model('Gunner', { CL: '7' }, { min: 2 }), model('Gun', { CL: '1' })), id: 'guns' },
    {
      ...squad(model('Old Tank', undefined, { ...hull, min: 0 }), model('New Tank', undefined, hull)),
      id: 'tanks',
    },
  ]
  // The first change reaches the whole unit, the second just its sergeant, so the test can tell
  // the two scopes apart.
  const statMods = [
    { stat: 'CL', scope: 'all', add: 1 },
    { stat: 'Type', scope: 'sergeant', gains: 'Champion' },
  ]
  const data = {
    ...TEST_PACK,
    factions: [{ id: 'x', name: 'X', units }],
    forceSystem: {
      ...TEST_PACK.forceSystem!,
      primeAdvantages: [{ name: 'Master Sergeant', subTypeGate: 'Sergeant', statMods }],
    },
  }
  const force = testForce()
  const [primary] = force.detachments
  // The slot with number 0 is the prime one, so the advantage below has to go to the unit placed
  // there.
  const fill = (slot: number, unitId: string, more = {}) => ({
    slotKey: `Troops#${slot}`,
    prime: slot === 0,
    role: 'Troops',
    factionId: 'x',
    unitId,
    ...more,
  })
  const fills = [
    fill(0, 'men', { advantage: 'Master Sergeant' }),
    fill(1, 'guns'),
    fill(2, 'tanks', { config: { modelCounts: { 'New Tank': 2 } } }),
  ]
  const [men, guns, tanks] = battleUnits(data, { ...force, detachments: [{ ...primary!, fills }] }, 0)
  // The leader becomes a champion through the advantage alone; his own type is that of a sergeant.
  expect(championModels(men!.unit)).toEqual(['Leader'])
  // The advantage adds 1 to each Cool: the leader's 8 becomes 9, and without him the man's 7
  // becomes 8.
  expect(removalCheckFor(men!.unit, 'pinned')).toMatchObject({ target: 9, leaderless: 8 })
  // The Cool of the gun, 1, must not count, although it is the lowest in the unit. The crew's 7
  // does.
  expect(removalCheckFor(guns!.unit, 'pinned')).toMatchObject({ target: 7 })
  // Two new tanks with 4 hull points each make 8. The old tank has a minimum of 0 and wasn't
  // chosen, so it adds none.
  expect(totalHullPoints(tanks!.unit)).toBe(8)
})

test('two forces can fight as one side, unless both have the same unique unit or their allegiances differ', () => {
  const one = testForce({ id: 'a', name: 'A', pointsLimit: 2000 })
  const two = testForce({ id: 'b', name: 'B', pointsLimit: 2000, legion: 'mechanicum' })
  const merged = mergeForces(one, addDetachment(TEST_PACK, two, 'allied', { legion: 'blackshields' }))
  // The points limits add up, and the legion is that of the first force. The detachments of the
  // second carry their legion themselves, with a prefix that keeps equal keys apart; an allied one
  // keeps its own.
  expect(merged).toMatchObject({ id: 'a+b', name: 'A & B', pointsLimit: 4000, legion: 'space-wolves' })
  expect(merged.detachments.map(({ key, legion }) => [key, legion])).toEqual([
    ['primary', undefined],
    ['warlord', undefined],
    ['p2-primary', 'mechanicum'],
    ['p2-warlord', 'mechanicum'],
    ['p2-allied-1', 'blackshields'],
  ])
  const led = (force: typeof one) => withUnits(force, { 'warlord/Warlord#0': 'Wolf Lord' })
  // The second force is a copy under another id, so the ids alone would allow the merge and the
  // shared unique warlord is what prevents it.
  expect(mergeRefusal(TEST_PACK, led(one), led({ ...one, id: 'c' }))).toMatch(/both forces field Wolf Lord$/)
  expect(mergeRefusal(TEST_PACK, led(one), two)).toBeUndefined()
  expect(mergeRefusal(TEST_PACK, one, { ...two, allegiance: 'traitor' })).toMatch(/allegiance/)
})

// Each row gives the side's name, the forces to look for and those still missing. Every name in it
// accounts for one force: "A" covers one of two forces called A. A force called "A & B" is matched
// as a whole, which leaves just C.
test.each([
  ['a side without a name', undefined, ['A', 'B'], ['A', 'B']],
  ['both forces, the other way round', 'B & A', ['A', 'B'], []],
  ['one force beside a teammate’s', 'A & C', ['A'], []],
  ['one of two forces with the same name', 'A', ['A', 'A'], ['A']],
  ['both forces with the same name', 'A & A', ['A', 'A'], []],
  ['a force whose own name looks like two', 'A & B', ['A & B', 'C'], ['C']],
])('the name of a doubles side tells which forces it doesn’t include yet: %s', (_, side, names, missing) => {
  const forces = names.map((name) => testForce({ name }))
  expect(forcesNotYetInSide(side, forces).map(({ name }) => name)).toEqual(missing)
})
