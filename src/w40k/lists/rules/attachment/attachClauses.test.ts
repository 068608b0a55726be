/*
 * Pins down how sentences printed on datasheets become structured attachment rules, and how Leader
 * texts are rewritten for display. Each table pairs a rule text with the clause expected from it,
 * including texts that must yield nothing. The later tests cover precedence between datasheet
 * fields and texts, and the replacing or removing of bullet lists.
 */
import { expect, test } from 'vitest'
import { sheet } from '../testing'
import {
  attachAllowanceOf,
  canAttach,
  joinClauseOf,
  joinFor,
  leaderCapOf,
  proxyClauseOf,
} from './attachClauses'
import { canLeadNoteText, leaderTextFor, settledAttachText } from './leaderText'

// The last row breaks the phrase across two lines; it is then not read as a permission for two,
// and the default of one Leader applies.
test.each([
  [
    'This unit can have up to two Leader units attached to it, provided one of them is a CAPTAIN unit.',
    { max: 2, requiresKeyword: 'CAPTAIN' },
  ],
  [
    'If this unit has a Starting Strength of 20, two Leader units can be attached if they are not duplicates and no more than one of them is a WARBOSS unit.',
    { max: 2, minModels: 20, noDuplicates: true, maxOneWithKeyword: 'WARBOSS' },
  ],
  ['This unit can have up to two\nLeader units attached to it.', { max: 1 }],
])('the number of Leaders that can be attached to a unit is read from "%s"', (text, cap) => {
  // `toEqual` ignores properties that are undefined, so the expected objects list only the fields
  // that are set.
  expect(leaderCapOf(sheet('Squad', [], {}, '', text))).toEqual(cap)
})

const EVERYBODY = Number.POSITIVE_INFINITY
// "One or more" gives no upper limit, while "one CAPTAIN or CHAPTER MASTER" gives a `maxOthers` of
// 1 for both phrases together. A text without a permission gives undefined, not an empty
// allowance.
test.each([
  [
    'You can attach this model to a unit even if one or more CHARACTER units have already been attached to it.',
    { alongside: [], maxOthers: EVERYBODY },
  ],
  [
    'This model can be attached to a unit even if one CAPTAIN or CHAPTER MASTER model has already been attached to it. No unit can have more than one Lieutenant model attached.',
    { alongside: ['CAPTAIN', 'CHAPTER MASTER'], maxOthers: 1, uniqueName: 'Lieutenant' },
  ],
  [
    'This unit can join one INFANTRY unit, and then counts as part of that unit.',
    { joins: true, alongside: [], maxOthers: EVERYBODY },
  ],
  ['This model leads.', undefined],
])('the permission to be attached alongside other characters is read from "%s"', (text, allowance) => {
  expect(attachAllowanceOf(sheet('Attacher', [], {}, text))).toEqual(allowance)
})

// The last two rows mark the limits: a reference to "the units below" names no target, and a join
// without the words about counting as part of the unit is not taken as a clause.
test.each([
  [
    'This unit can join one INFANTRY unit from your army that is being led by a TECHMARINE model, and then counts as part of it.',
    { targets: ['INFANTRY'], ledBy: 'TECHMARINE' },
  ],
  [
    'This unit must join one Boyz or Nobz unit from your army (it counts as part of that unit). A unit cannot have both a MEK and a RUNTHERD unit joined to it.',
    { targets: ['Boyz', 'Nobz'], mandatory: true, exclusivePair: ['MEK', 'RUNTHERD'] },
  ],
  ['This unit can join one of the units below and counts as part of it.', undefined],
  ['This unit can join one INFANTRY unit.', undefined],
])('the units that a unit can join are read from "%s"', (text, clause) => {
  expect(joinClauseOf(sheet('Joiner', [], {}, text))).toEqual(clause)
})

test('the units to join are read from the ability that names them, not from one that refers to a printed list', () => {
  const joiner = sheet(
    'Joiner',
    [],
    {},
    'It can join one of the units below; it counts as part of it.',
    'It can join one BIKER unit; it counts as part of it.',
  )
  expect(joinClauseOf(joiner)?.targets).toEqual(['BIKER'])
  const leader = { ...joiner, attachTo: ['Squad'] }
  // Once a datasheet has its own `attachTo` list, `joinFor` no longer reports the join clause,
  // although the unit can still be attached.
  expect([joinFor(joiner), joinFor(leader)]).toEqual([joinClauseOf(joiner), undefined])
  expect(canAttach(leader)).toBe(true)
})

// The general "CHARACTER model with the Leader ability" adds no `subject`, whereas CAPTAIN narrows
// the clause to that keyword.
test.each([
  [
    'If a CHARACTER model from your army with the Leader ability can be attached to an INTERCESSOR SQUAD unit, it can instead be attached to this unit.',
    { proxyOf: ['INTERCESSOR SQUAD'] },
  ],
  [
    'If a CAPTAIN model from your army (excluding EPIC HERO) can be attached to a Tactical Squad, it can also be attached to this unit.',
    { proxyOf: ['Tactical Squad'], subject: ['CAPTAIN'], excluding: 'EPIC HERO' },
  ],
])('a bodyguard’s permission to accept the leaders of another unit is read from "%s"', (text, clause) => {
  expect(proxyClauseOf(sheet('Bodyguard', [], {}, text))).toEqual(clause)
})

test('fields of a datasheet override what its texts say, and are returned as copies', () => {
  const text =
    'If a model can be attached to a Mob, it can also be attached to this unit. Up to two Leader units.'
  // The text allows two Leaders but the field says 3, and the field wins. The empty `proxyOf` does
  // not: the names are then taken from the text, giving Mob.
  const squad = sheet('Squad', [], { leaderCap: { max: 3 }, attachProxy: { proxyOf: [] } }, text)
  expect(leaderCapOf(squad)).toEqual({ max: 3 })
  // A separate object means that a caller changing the result leaves the datasheet as it was.
  expect(leaderCapOf(squad)).not.toBe(squad.leaderCap)
  expect(proxyClauseOf(squad)?.proxyOf).toEqual(['Mob'])
  const joiner = sheet('J', [], { attachAllowance: { alongside: ['X'] }, attachJoin: { targets: ['Y'] } })
  // A field that omits `maxOthers` is filled up with the unlimited value.
  expect(attachAllowanceOf(joiner)).toEqual({ alongside: ['X'], maxOthers: EVERYBODY })
  expect(joinClauseOf(joiner)?.targets).not.toBe(joiner.attachJoin?.targets)
})

test('the printed list in a Leader text is replaced by the units that the character can lead', () => {
  const targets = { names: ['A'], phrases: ['Any B unit'] }
  const heading = 'This model can lead any one of these units:'
  expect(leaderTextFor('Leads.', targets)).toBe(`Leads.\n${heading}\n• A\n• Any B unit`)
  expect(leaderTextFor(undefined, targets)).toBe(`${heading}\n• A\n• Any B unit`)
  // The new list takes the place of the first old one. The second list and the line between them
  // disappear, the closing text stays, and no heading is added because the text has its own
  // lead-in.
  expect(leaderTextFor('Before:\n• Old\nbetween\n- Older\nAfter.', targets)).toBe(
    'Before:\n• A\n• Any B unit\nAfter.',
  )
})

test('the Leader text of an attached character is shown without its list of units', () => {
  const text = 'Can lead:\n• Squad\nNote:\n- stays'
  // Only the first list goes, together with the line introducing it; the later list under "Note:"
  // is kept.
  expect(settledAttachText(text)).toBe('Note:\n- stays')
  const standard =
    'This unit can be attached to one eligible Bodyguard unit; together they form an Attached unit that is treated as a single unit for rules purposes.'
  // The standard sentence and the blank line after it are dropped, leaving just what is particular
  // to this character.
  expect(canLeadNoteText(`${standard}\n \nOnly once.`)).toBe('Only once.')
})
