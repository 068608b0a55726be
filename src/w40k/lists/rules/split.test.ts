/*
 * Pins which units can split in two, the halves they get and the texts shown when they can't. One
 * stub faction serves all the tests: some sheets are transports that split others, some have a
 * splitting ability of their own, and Plain has neither. Most tests build a roster, compute its
 * plan and compare the plan or the texts made from it.
 */
import { expect, test } from 'vitest'
import { ownSplitRule, splitNameKey, splitPlan, splitShown } from './split'
import { halvesLabel, splitIssues, splitToggleText } from './splitTexts'
import { army, sheet, stubFaction } from './testing'

const CARRIES =
  'At Declare Battle Formations you can split one Boyz, Nobz or Beast Snagga Boyz unit from your army.'
/**
 * `counts` is needed only where a rule divides the unit by model type.
 */
const size = (models: number, counts?: Record<string, number>) => ({
  pricing: [{ models, points: 1, counts }],
})

stubFaction('orks', {
  units: [
    sheet('Boyz', [], size(5)),
    sheet('Nobz', [], size(1)),
    sheet('Trukk', [], size(1), CARRIES),
    sheet('Wagon', [], size(1), CARRIES),
    sheet('Ten', [], size(10), 'This unit can split into two units of five models each.'),
    sheet('Twelve', [], size(12), 'This unit can split into two units of 5 models each.'),
    sheet(
      'Mixed',
      [],
      size(6, { 'Shoota Boy': 4, Burna: 2 }),
      'It may split in two: one unit takes every shoota boy model\nand the other takes every burna model.',
    ),
    sheet('Plain', [], size(5)),
  ],
})
const orks = (units: Parameters<typeof army>[0]) => army(units, { factionId: 'orks' })
/**
 * The curly apostrophe in the name is deliberate test data: the unit must still match “Boyz” in
 * the transport's text.
 */
const boyz = (uid: string, split = true) => ({
  uid,
  unitId: 'Boyz',
  name: 'Boy’z',
  ...(split && { split: true as const }),
})

test('names are compared without plurals and apostrophes', () => {
  expect(splitNameKey("Beast Snagga Boy's  Mobs")).toBe('beast snagga boy mob')
  // “eleven” is not among the number words that the parser knows, so no rule is read.
  expect(
    ownSplitRule(sheet('X', [], {}, 'It can split into two units of eleven models each.')),
  ).toBeUndefined()
})

test('each transport lets one unit split in two: the first in the list that the player has marked for it', () => {
  // “one” comes first but isn't marked, so the only Trukk goes to “two”, whose five models become
  // 3 and 2. Nobz has a single model and is refused for its size before transports are considered.
  const list = orks([boyz('one', false), boyz('two'), boyz('three'), 'Trukk', { uid: 'Nobz', split: true }])
  const plan = splitPlan(list)
  expect(plan.get('two')).toMatchObject({
    source: { kind: 'transport', uid: 'Trukk' },
    halves: { a: 3, b: 2 },
  })
  expect([plan.get('one')?.blocked, plan.get('three')?.blocked, plan.get('Nobz')?.blocked]).toEqual([
    'taken',
    'taken',
    'size',
  ])
  expect(plan.has('Trukk')).toBe(false)
  expect(splitIssues(list).map((issue) => issue.message)).toEqual([
    'Boy’z is marked to split, but every Trukk in this list already splits a unit',
    "Nobz is marked to split, but its rule can't split it at this size",
  ])
  // The marked unit gets the Trukk although an unmarked one stands before it.
  const freed = orks([boyz('two', false), boyz('three'), 'Trukk'])
  expect(splitShown(splitPlan(freed), freed.units[1]!)).toEqual({ a: 3, b: 2 })
})

test('without a transport, the warning names transports that could split the unit', () => {
  // No transport is in the list, so the names come from the faction's sheets. None of them names
  // Plain, so its detail only says how to clear the warning.
  const [boys, plain] = splitIssues(orks([boyz('one'), { uid: 'Plain', split: true }]))
  expect(boys?.detail).toMatch(/^A Trukk or Wagon splits one/)
  expect(plain?.detail).toBe('Turn the split off on the unit to clear this.')
  expect(splitIssues(orks([boyz('one', false)]))).toEqual([])
})

test('units with an ability of their own can split without a transport', () => {
  // Twelve needs exactly 2 × 5 models but fields 12, so it is refused. The rule of Mixed runs over
  // a line break and names its models in lower case, and is still read.
  const plan = splitPlan(orks(['Ten', 'Twelve', 'Mixed']))
  const texts = ['Ten', 'Twelve', 'Mixed'].map((uid) => splitToggleText(false, plan.get(uid)!))
  expect(texts).toEqual([
    'Split into two units: 5 and 5 models',
    'Ability 1: only a unit of 10 models splits',
    'Split into two units: 4 Shoota Boy and 2 Burna',
  ])
  expect(halvesLabel({ a: 2, b: 1 })).toBe('2 and 1 model')
})
