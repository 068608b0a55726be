/*
 * Checks the setup of a battle as a whole: how choices are filled in, what still blocks the start,
 * which battle comes out, and how setup and running battle stay in step. Most tests begin from one
 * small player list and one complete set of choices, change a few fields, and compare the result
 * of the setup functions. The shared records are spread into new ones, so the tests don't depend
 * on each other's order. Opponent details come from the real game data, which must be readable as
 * soon as the module loads.
 */
import { expect, test } from 'vitest'
import { detachmentObjectives } from '@/w40k/data/missions'
import { getFactionData } from '@/w40k/data/registry'
import { patrolsFor } from '@/w40k/lists/formats/patrols'
import type { Roster } from '@/w40k/lists/records'
import { entry, list } from '@/w40k/lists/testing'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { army, battle, ledgerSummary } from '../testing'
import { battleFromSetup } from './begin'
import { initialChoices, type SetupChoices, withList, withOpponentArmy } from './choices'
import { consistentChoices, withMissingListReplaced } from './consistentChoices'
import { formListAfterBattleChange, takeBattleSetup } from './followBattle'
import { primaryMissions } from './missions'
import { opponentArmyAtBegin, opponentDetachmentOffers, toggledOpponentDetachments } from './opponent'
import { beginNeed, missingOpponentDetails, stepDone } from './readiness'
import { IDLE_ROOM, type Setup } from './setup'
import { stepOrNextAvailableStep, stepsFor } from './steps'

/**
 * The detachment and the disposition are set because beginNeed would otherwise stop at the
 * player's own list, before it reaches the blockers that the tests are about. The id comes back as
 * the battle's rosterId.
 */
const mine = list([entry('boyz')], {
  id: 'mine',
  detachmentNames: ['War Horde'],
  disposition: 'Take and Hold',
})

/**
 * Read while the module loads: if the faction had no detachments, the destructuring would throw
 * and no test would run. Name and disposition in the complete choices both come from this one
 * record, so the disposition is one that the chosen detachment offers.
 */
const [theirs] = getFactionData('11e', 'necrons')!.detachments!

/** Complete choices, with which a battle can begin. */
const whole: Partial<SetupChoices> = {
  opponentName: 'Ana',
  opponentFactionId: 'necrons',
  opponentDetachments: [theirs!.name],
  opponentDisposition: detachmentObjectives(theirs!)[0],
  firstTurn: 'me',
  defender: 'opponent',
}

/**
 * Choices that are passed in replace the complete ones and aren't added to them, so a test that
 * changes one field of a complete setup spreads `whole` itself. `more` comes last and can replace
 * the list or the room, but the initial choices are still made from `mine`.
 */
const setup = (choices: Partial<SetupChoices> = whole, more: Partial<Setup> = {}): Setup => ({
  choices: { ...initialChoices(null, mine), ...choices },
  list: mine,
  battle: null,
  room: IDLE_ROOM,
  usual: { tracking: 'automatic', battlePoints: false, manualDraws: false, oppManualDraws: false },
  ...more,
})
/**
 * Unlike `setup`, adds the complete choices itself, so a test names only what differs. The list is
 * `mine` in each case, and the fixed time keeps the result the same on every run.
 */
const begun = (choices: Partial<SetupChoices>) =>
  battleFromSetup(setup({ ...whole, ...choices }), '2026-03-01T10:00:00.000Z')!

// ---- Beginning a battle ----

test.each([
  ['me', { hand: 2, deck: 16, oppHand: 0, oppDeck: 18 }],
  ['opponent', { hand: 0, deck: 18, oppHand: 2, oppDeck: 16 }],
] as const)(
  'only the side that goes first holds cards, and both sides have their first command point: %s',
  (firstTurn, expected) => {
    const session = begun({ firstTurn })
    // Hand and deck add up to 18 on both sides: whoever goes first has drawn 2 and has 16 left,
    // while the other side still has its full 18.
    expect({
      hand: session.secondaries?.length,
      deck: session.deck?.length,
      oppHand: session.oppSecondaries?.length,
      oppDeck: session.oppDeck?.length,
    }).toEqual(expected)
    // Two events, one for each card drawn, both for the starting side in round 1. The other side
    // leaves no event, because it hasn't drawn yet.
    expect(session.secondaryEvents.map(({ side, roundDrawn }) => [side, roundDrawn])).toEqual([
      [firstTurn, 1],
      [firstTurn, 1],
    ])
    expect(ledgerSummary(session.cpLog)).toBe('me +1, opponent +1')
    expect(session).toMatchObject({ round: 1, phase: 'command', activeTurn: firstTurn, rosterId: 'mine' })
  },
)

test('the battle stores for each side whether it draws physical cards, even if only the player does', () => {
  expect(begun({ manualDraws: true, oppManualDraws: false })).toMatchObject({
    manualDraws: true,
    oppManualDraws: false,
    secondaries: [],
  })
  const byHand = begun({ tracking: 'manual', firstTurn: 'opponent' })
  expect(byHand).toMatchObject({ tracking: 'manual', secondaryEvents: [], cpLog: [] })
  // `in` tells a field that is absent from one that is stored as undefined.
  expect('manualDraws' in byHand).toBe(false)
})

test('a battle begins with the chosen Fixed missions, and the opponent may play Tactical ones instead', () => {
  const session = begun({ mode: 'fixed', fixed: ['Assassination'], oppMode: 'tactical' })
  expect(session).toMatchObject({
    secondaryMode: 'fixed',
    secondaries: ['Assassination'],
    deck: [],
    oppSecondaryMode: 'tactical',
  })
  // The player goes first here, so the opponent's Tactical deck is still untouched at 18 cards,
  // while the player's own deck is empty because of the Fixed missions.
  expect(session.oppDeck).toHaveLength(18)
})

test('a linked battle stores no cards of the opponent, and a game at an event doesn’t count for the player’s own tournament run', () => {
  const tournament = { id: 't', name: 'Cup', rounds: 3, round: 1 }
  const session = begun({ linkedCode: 'R', oppMode: 'fixed', eventId: 'e', tournament })
  expect(session).toMatchObject({ roomCode: 'R', linkRoomCode: 'R', eventId: 'e' })
  // The choices include a Fixed mode for the opponent and a tournament, so these fields would have
  // something to store. They must be absent altogether, not just undefined.
  for (const field of ['oppSecondaries', 'oppDeck', 'oppSecondaryMode', 'oppManualDraws', 'tournament'])
    expect(field in session).toBe(false)
})

// ---- What keeps a battle from beginning ----

test.each<[string, Partial<SetupChoices>, Partial<Setup>, string, string]>([
  [
    'a clash over the first turn comes first',
    { firstTurn: 'me' },
    { list: undefined },
    'Resolve First Turn',
    'first-turn',
  ],
  ['no list', {}, { list: undefined }, 'Select an army', 'muster'],
  [
    'only the opponent’s name and faction',
    { opponentDetachments: [], opponentDisposition: '' },
    {},
    'Pick the opponent’s detachment',
    'muster',
  ],
  ['no defender', { defender: undefined }, {}, 'Pick the defender', 'attacker'],
  [
    'no shared mission, though the Twist needs one',
    { twist: 'Mirrored World' },
    {},
    'Pick the shared mission',
    'mission',
  ],
  ['no Twist', { gameType: 'kotc' }, {}, 'Choose the Twist', 'mission'],
  ['no fixed missions for the opponent', { oppMode: 'fixed' }, {}, 'Pick a secondary', 'secondaries'],
])(
  'the setup names the first thing that keeps the battle from beginning: %s',
  (title, choices, more, label, step) => {
    // The rows have no column for the room, so the title selects it: only a title with the word
    // "clash" gets a connected room, and renaming that row would break its test. Each phone says
    // "me" for its own player, so two phones that both say "me" disagree. That row also lacks a
    // list, which proves that the clash is reported before it.
    const room = title.includes('clash') ? { phase: 'connected', theirFirstTurn: 'me' } : IDLE_ROOM
    const now = setup({ ...whole, ...choices }, { room: room as Setup['room'], ...more })
    expect(beginNeed(now)).toMatchObject({ label, step })
  },
)

test('a complete setup lets the battle begin, and the setup of a running battle is complete without a twist', () => {
  expect(beginNeed(setup())).toBeUndefined()
  // Without the running battle, the same choices would be stopped at "Choose the Twist", as the
  // table above shows.
  expect(beginNeed(setup({ ...whole, gameType: 'kotc' }, { battle: battle() }))).toBeUndefined()
  expect(stepsFor(undefined).every(({ key }) => stepDone(setup(), key))).toBe(true)
  // Only the name is given here, so the rest of the opponent's details are missing. The spaces
  // around the name don't matter, since it is trimmed before the check. The words come in the
  // order of OPPONENT_LACKS.
  expect(missingOpponentDetails(setup({ opponentName: ' Ana ' }))).toEqual([
    'faction',
    'detachment(s)',
    'disposition',
  ])
})

test('a twist that was chosen before the game became a Combat Patrol is ignored', () => {
  const boxes = { ...whole, gameType: 'combat-patrol', twist: 'Mirrored World' } as const
  // The list needs a box of its own, or beginNeed would stop at "Pick a Combat Patrol list". For
  // the opponent the faction is enough, because opponentPatrolBox falls back to the faction's
  // first box.
  const list = { ...mine, gameType: 'combat-patrol', patrolId: patrolsFor('11e', 'orks')[0]!.id } as const
  expect(beginNeed(setup(boxes, { list }))).toBeUndefined()
  expect(begun(boxes).twist).toBeUndefined()
})

test('a game type is ignored if the list’s edition doesn’t have it', () => {
  const old = { ...mine, edition: '10e' as const }
  // If the game type counted, the missing Twist would be reported here.
  expect(beginNeed(setup({ ...whole, gameType: 'kotc' }, { list: old }))).toBeUndefined()
})

test('if a game has no secondaries step, the next step is shown instead', () => {
  const steps = stepsFor('combat-patrol')
  expect([steps.length, stepOrNextAvailableStep(steps, 'secondaries').key, steps[2]!.panels]).toEqual([
    6,
    'first-turn',
    ['primary'],
  ])
})

// ---- The opponent ----

test('the first detachment may cost anything, the budget counts from the second on', () => {
  const offered = getFactionData('11e', 'necrons')!.detachments!.filter((each) => !each.combatPatrol)
  // Throws if the game data has no detachment of that cost, so the test relies on the faction
  // having one for 2 and one for 3 points.
  const costing = (dp: number) => offered.find((each) => each.dp === dp)!.name
  const offers = (opponentDetachments: string[], more = {}) =>
    opponentDetachmentOffers(setup({ ...whole, pointsLimit: 1000, opponentDetachments, ...more }))
  expect(offers([]).offers.every(({ locked }) => !locked)).toBe(true)

  const two = offers([costing(2)])
  expect(two.used).toBe(2)
  // The 2 points used exhaust the budget of a 1000-point game, so an unchosen detachment that
  // costs anything is locked, and one without a cost stays open. The name is in both arrays only
  // so that a failure shows which detachment it was.
  for (const { detachment, chosen, locked } of two.offers)
    expect([detachment.name, locked]).toEqual([detachment.name, !chosen && Boolean(detachment.dp)])

  // This game type allows a single detachment, so choosing the one for 3 points replaces the one
  // for 2 instead of joining it, and the budget plays no part.
  const colosseum = { ...whole, gameType: 'kotc' as const, opponentDetachments: [costing(2)] }
  expect(toggledOpponentDetachments(setup(colosseum), costing(3))).toEqual([costing(3)])
})

test('the battle begins with the opponent’s chosen army, and with the name and disposition entered for the opponent', () => {
  const theirs = { ...army('orks', [{ name: 'Boyz' }]), detachments: ['War Horde'], battleReady: false }
  const taken = withOpponentArmy(initialChoices({ opponentName: 'Ana' }, mine), theirs)
  expect(taken).toMatchObject({ opponentName: 'Ana', opponentFactionId: 'orks', opponentBattleReady: false })
  const picked = setup({ ...taken, opponentName: ' Ben ', opponentDisposition: 'Disruption' })
  expect(opponentArmyAtBegin(picked)).toMatchObject({
    displayName: 'Ben',
    disposition: 'Disruption',
    battleReady: false,
    units: theirs.units,
  })
  const linked = { ...picked, choices: { ...picked.choices, linkedCode: 'R' } }
  // The typed name " Ben " is still in the choices, but a linked setup ignores it, and this army
  // brings no display name of its own.
  expect(opponentArmyAtBegin(linked)?.displayName).toBeUndefined()
})

test('the twist Scrambled Communications swaps the primary missions', () => {
  const plain = primaryMissions(setup())
  expect(primaryMissions(setup({ ...whole, twist: 'Scrambled Communications' }))).toEqual({
    me: plain.opponent,
    opponent: plain.me,
  })
})

// ---- Initial choices, and choices that no longer fit ----

test('a battle setup’s draft that has a game size also decides the game type; otherwise the list decides both', () => {
  const kotc: Roster = { ...mine, gameType: 'kotc', pointsLimit: 600 }
  expect(initialChoices({ pointsLimit: 1234 }, kotc)).toMatchObject({
    pointsLimit: 1235,
    gameType: undefined,
  })
  // A negative size gives the default of 2000, not the list's 600: the draft does have a size,
  // even if an unusable one.
  expect(initialChoices({ pointsLimit: -5 }, kotc).pointsLimit).toBe(2000)
  expect(initialChoices({ opponentName: 'Ana' }, kotc)).toMatchObject({ pointsLimit: 600, gameType: 'kotc' })
  expect(initialChoices({ doubles: true }, mine).pointsLimit).toBe(4000)
})

test('a deleted list is replaced by the active one, with its size and type', () => {
  const active: Roster = { ...mine, id: 'other', gameType: 'kotc', pointsLimit: 600 }
  const choices = withList(setup().choices, mine)
  // Only "other" can be found, so the chosen list "mine" counts as deleted.
  const lists = { getRoster: (id: string) => (id === 'other' ? active : undefined), active }
  expect(withMissingListReplaced(choices, lists, null)).toMatchObject({
    army: { id: 'other' },
    pointsLimit: 600,
    gameType: 'kotc',
  })
  expect(withMissingListReplaced(choices, { ...lists, active: null }, null).army).toBeUndefined()
})

test('a special game type turns off doubles and fixed missions, but never in a running battle', () => {
  const fixed = { ...whole, gameType: 'kotc', doubles: true, mode: 'fixed', oppMode: 'fixed' } as const
  expect(consistentChoices(setup(fixed))).toMatchObject({
    doubles: undefined,
    mode: 'tactical',
    oppMode: undefined,
  })
  const running = setup({ ...fixed, opponentDisposition: '' }, { battle: battle() })
  // Compares identity, not content: when nothing has to change, the very same record must come
  // back.
  expect(consistentChoices(running)).toBe(running.choices)
})

test('removing a detachment also removes the disposition that it offered', () => {
  expect(consistentChoices(setup()).opponentDisposition).toBe(whole.opponentDisposition)
  expect(consistentChoices(setup({ ...whole, opponentDetachments: [] })).opponentDisposition).toBe('')
})

// ---- A running battle ----

test('a field that the player edits in the setup of a running battle keeps its value until the battle changes the same field', () => {
  const now = battle({ opponentName: 'Ana', defender: 'me' })
  const edited = { ...takeBattleSetup(setup().choices, null, now), opponentName: 'Ben' }
  // The battle changes only the defender. Its name for the opponent is "Ana" before and after, so
  // the edited "Ben" stays. In the last step the battle's name goes from "Ana" to "Cy", which
  // overrides the edit.
  const other = takeBattleSetup(edited, now, { ...now, defender: 'opponent' })
  expect(other).toMatchObject({ opponentName: 'Ben', defender: 'opponent' })
  expect(takeBattleSetup(other, now, { ...now, opponentName: 'Cy' }).opponentName).toBe('Cy')
})

test('the battle’s army replaces a different one in the setup, but not a copy of the same list', () => {
  const form = rosterToShared(mine)
  expect(formListAfterBattleChange(form, { ...form })).toBe(form)
  expect(formListAfterBattleChange(form, { ...form, listId: 'x' })?.listId).toBe('x')
  // An army without units doesn't replace the one in the setup, even though its list id differs.
  expect(formListAfterBattleChange(form, { ...form, listId: 'x', units: [] })).toBe(form)
})
