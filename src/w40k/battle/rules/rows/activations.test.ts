/*
 * Checks how often a rule or ability may be used, as read from its English text, and whether
 * logged uses have spent it. The first tables go from a text to a limit. The later tests build log
 * entries with one helper and pass them on together with the current round and turn. Some of them
 * also pass an allowance, which raises the number of uses because of a unit's pieces or its
 * detachment.
 */
import { expect, test } from 'vitest'
import type { CpLogEntry } from '../../records'
import {
  abilitiesUsableTwice,
  abilityAllowanceOf,
  abilityLimitOf,
  activationKindOf,
  unitRowSpent,
  usedActivation,
} from './activations'

// Null stands for a text that sets no limit for the army as a whole: the words are not at the
// start, or they limit each unit, each model or each option separately.
test.each([
  ['Once per battle, at the start of your Command phase, you can call a Waaagh!.', 'battle'],
  ['Once per battle round, you can name a new target.', 'round'],
  ['(Once per turn, per army) Pick one unit.', 'turn'],
  ['Pick one unit once per turn, as you wish.', null],
  ['Once per battle, per unit, it can shoot again.', null],
  ['Once per battle, each unit can shoot again.', null],
  ['Once per battle round, each of your Old Chief and HERO models can give one order.', null],
  ['Choose one of the following, each only once per battle.', null],
  ['Once per battle for each unit, it can choose anew.', null],
  ['Once per battle round for each of your HERO units, it costs 1CP less.', null],
])('the limit of an army’s rule is read from its text: %s', (text, limit) => {
  expect(activationKindOf(text)).toBe(limit)
})

// perArmy is true if one use counts for all units with the ability, as in "one unit from your army
// with this ability". It stays false if the text picks some other friendly unit. oneATurn marks a
// second limit beside the one per battle: only one unit may use the ability in a turn.
test.each([
  ['Once per turn. Shoot again.', null],
  ['Once per turn, shoot again.', { kind: 'turn', perArmy: false }],
  [
    'Once per battle round, one unit from your army with this ability can use it.',
    { kind: 'round', perArmy: true },
  ],
  ['Once per battle round for your army, pick one unit.', { kind: 'round', perArmy: true }],
  ['Once per battle round, a model with this ability can help.', { kind: 'round', perArmy: true }],
  [
    'Once per turn, in your Shooting phase, one unit with this ability can seed.',
    { kind: 'turn', perArmy: true },
  ],
  [
    'Once per turn, after a model with this ability has shot, pick one unit.',
    { kind: 'turn', perArmy: true },
  ],
  ['Once per turn, one friendly PSYKER that has this ability rolls a D6.', { kind: 'turn', perArmy: true }],
  ['Once per turn, one friendly unit can embark in this model.', { kind: 'turn', perArmy: false }],
  ['Twice per battle, but once per turn, roll a D6.', { kind: 'battle', perArmy: false }],
  [
    'Once per battle. You can resurrect one unit per turn.',
    { kind: 'battle', perArmy: false, oneATurn: true },
  ],
  [
    'Once per battle for each model with this ability, but one model per Fight phase, it fights first.',
    { kind: 'battle', perArmy: false, oneATurn: true },
  ],
  [
    'Once per battle, drop a bomb. Only one model from your army can use this ability in each turn.',
    { kind: 'battle', perArmy: false, oneATurn: true },
  ],
])('the limit of a unit’s ability is read from its text: %s', (text, limit) => {
  expect(abilityLimitOf('Ability', text)).toEqual(limit)
})

/**
 * By default, an entry is a use of Finest Hour by unit u1 in the player's own turn of round 2. The
 * tests change only the fields that matter to them.
 */
const use = (fields: Partial<CpLogEntry> = {}): CpLogEntry => ({
  id: 'u',
  at: '',
  undone: false,
  side: 'me',
  delta: 0,
  reason: 'Used: Finest Hour',
  kind: 'ability',
  round: 2,
  turn: 'me',
  uid: 'u1',
  ...fields,
})

// All cases are judged for unit u1 in round 2. Uses by u2 do not count against a limit per battle,
// but they do where the text also allows just one unit per turn.
test.each([
  ['by the same unit', use(), 'Once per battle.', true],
  ['by another unit with the same name', use({ uid: 'u2' }), 'Once per battle.', false],
  ['undone', use({ undone: true }), 'Once per battle.', false],
  ['logged with another spelling', use({ reason: 'Used: finest-hour' }), 'Once per battle.', true],
  ['in the round before', use({ round: 1 }), 'Once per battle round.', false],
  [
    'by another unit in this turn',
    use({ uid: 'u2' }),
    'Once per battle. You can resurrect one unit per turn.',
    true,
  ],
])(
  'an earlier use spends a unit’s ability only if the ability’s limit says so: %s',
  (_, entry, text, spent) => {
    const state = { log: [entry], side: 'me', round: 2, turn: 'me' } as const
    expect(unitRowSpent(state, 'u1', 'Finest Hour', text)).toBe(spent)
  },
)

test('each token of a unit can be used once', () => {
  const token = { name: 'Token', text: 'Once per battle for each token, turn one roll into a 6.' }
  // The unit has two tokens and the text grants a use for each, so the first use leaves one and
  // the second spends the ability.
  const times = abilityAllowanceOf({ pieces: { token: 2 } }, token)
  const spent = (uses: number) => {
    const log = Array.from({ length: uses }, () => use({ reason: 'Used: Token' }))
    return unitRowSpent({ log, side: 'me', round: 2 }, 'u1', token.name, token.text, times)
  }
  expect([spent(1), spent(2)]).toEqual([false, true])
  // The same two tokens give a single use if the text does not say that it is for each token.
  expect(abilityAllowanceOf({ pieces: { token: 2 } }, { ...token, text: 'Once per battle.' })).toEqual({
    times: 1,
  })
})

/**
 * The detachment's text names several abilities in one sentence and adds a condition: the second
 * use must be in another battle round.
 */
const TWICE_BY_DETACHMENT = abilitiesUsableTwice([
  {
    description:
      'Your HERO units can use Great Roar, Last Stand and Finest Hour twice in the battle instead of once, though not twice in one battle round.',
  },
])

// The numbers are the rounds of earlier uses, while the current round is 2. One use in round 2 can
// therefore spend the ability for now although a second use remains, whereas uses in rounds 0 and
// 1 spend it because both are gone.
test.each([
  ['once', 'Twice per battle, roar.', [], [1], false],
  ['twice', 'Twice per battle, roar.', [], [1, 1], true],
  ['once in this round', 'Twice per battle, but not twice in one battle round, roar.', [], [2], true],
  ['once in this turn', 'Twice per battle, but once per turn, roar.', [], [2], true],
  [
    'once in an earlier round, and its detachment allows it twice',
    'Once per battle, roar.',
    TWICE_BY_DETACHMENT,
    [1],
    false,
  ],
  [
    'once in this round, though its detachment allows it twice',
    'Once per battle, roar.',
    TWICE_BY_DETACHMENT,
    [2],
    true,
  ],
  ['twice, as its detachment allows', 'Once per battle, roar.', TWICE_BY_DETACHMENT, [0, 1], true],
])(
  'an ability with several uses is spent only if none is left: used %s',
  (_, text, usedTwice, rounds, spent) => {
    const state = { log: rounds.map((round) => use({ round })), side: 'me', round: 2, turn: 'me' } as const
    // The allowance is made from the ability's own text and the detachment's list; with an empty
    // list, the text alone decides.
    const allowance = abilityAllowanceOf({ usedTwice }, { name: 'Finest Hour', text })
    expect(unitRowSpent(state, 'u1', 'Finest Hour', text, allowance)).toBe(spent)
  },
)

test('a rule used once per turn can be used again in the other player’s turn', () => {
  // The use of an army's rule has no unit, so the entry's uid is cleared.
  const battle = { cpLog: [use({ uid: undefined })] }
  expect(usedActivation(battle, 'Finest Hour', 'turn', 2, 'me', 'me')).toBeDefined()
  // Round and side are the same as above; only the turn differs, and that alone makes the rule
  // available again.
  expect(usedActivation(battle, 'Finest Hour', 'turn', 2, 'me', 'opponent')).toBeUndefined()
})
