/*
 * Checks which units a rule's scope reaches, and which ability rows a rule or an Enhancement adds
 * to a datasheet. The scope tests match hand-written scopes against a unit on its own, then
 * against a squad with an attached character. The row tests compare whole results, so the order of
 * the rows and their `kind` matter too.
 */
import { expect, test } from 'vitest'
import type { UnitScope } from '@/w40k/data/records'
import { detachmentRuleReaches, detachmentRuleRows, enhancementRows, scopeApplies } from './ruleScopes'

/**
 * The scopes below call this unit "rider" or "Rider", so they match only if case and the bracketed
 * suffix are ignored. Each of the three keyword fields holds words of its own, so the rows with
 * Psyker and HARLEQUINS fail if their field is no longer read.
 */
const rider = {
  name: 'Rider (Codex)',
  keywords: ['Mounted', 'Imperium'],
  cardFactionKeywords: ['Harlequins'],
  modelKeywords: [{ keyword: 'Psyker', models: ['Seer'] }],
}

// Exclusions win over everything else, and a non-empty `anyOf` then decides alone: the scope with
// Walker in `anyOf` fails although its `units` names the rider.
test.each<[UnitScope | undefined, boolean]>([
  [undefined, true],
  [{ excludeKeywords: ['Walker'] }, true],
  [{ excludeKeywords: ['MOUNTED'] }, false],
  [{ units: ['rider'] }, true],
  [{ units: ['Walker'], keywords: ['Psyker'] }, true],
  [{ keywords: ['HARLEQUINS'] }, true],
  [{ keywords: ['Rider'] }, true],
  [{ allKeywords: ['Mounted', 'Walker'] }, false],
  [{ anyOf: [{ keywords: ['Mounted'] }], units: ['Walker'] }, true],
  [{ anyOf: [{ keywords: ['Walker'] }], units: ['Rider'] }, false],
  [{ anyOf: [{ keywords: ['Mounted'] }], excludeUnits: ['Rider'] }, false],
])(
  'a scope applies to units with its names or keywords, except those that it excludes: %j',
  (scope, applies) => {
    expect(scopeApplies(scope, rider)).toBe(applies)
  },
)

test('a rule is followed by the abilities that it grants; those for single models can be left out', () => {
  const grants = [
    { name: 'Stealth', description: '' },
    { name: 'Aura', description: 'x', modelsOnly: true },
  ]
  const rule = { name: 'Hunters', description: 'They hunt.', grants }
  const kind = 'Detachment'
  const first = { name: 'Hunters', description: 'They hunt.', kind }
  expect(detachmentRuleRows(rule)).toEqual([first, { ...grants[0], kind }, { ...grants[1], kind }])
  expect(detachmentRuleRows(rule, false)).toEqual([first, { ...grants[0], kind }])
})

test('a rule reaches a unit through those attached to it', () => {
  const squad = { name: 'Squad', keywords: ['Infantry'] }
  const family = [
    { name: 'Captain', keywords: ['Character', 'Psyker'], cardFactionKeywords: ['Blood Angels'] },
  ]
  const reaches = (appliesTo: UnitScope) => detachmentRuleReaches({ appliesTo }, squad, family)
  expect(reaches({ keywords: ['Psyker'] })).toBe(true)
  // Infantry comes from the squad and the other two from the Captain, so this matches only on
  // their pooled keywords.
  expect(reaches({ allKeywords: ['Infantry', 'Psyker', 'Blood Angels'] })).toBe(true)
  expect(reaches({ allKeywords: ['Infantry', 'Mounted'] })).toBe(false)
  expect(detachmentRuleReaches({ appliesTo: { keywords: ['Psyker'] } }, squad)).toBe(false)
})

test('an Enhancement is followed by the abilities that it grants, unless its own text describes them in full', () => {
  const text = 'The bearer has the Stealth ability: ranged attacks at it suffer.'
  // The first grant differs from the end of `text` only in its capital letter, so it gets no row.
  const grants = [
    { name: 'Said', description: 'Ranged attacks at it suffer' },
    { name: 'Scouts 6"', description: 'It may move before the battle.' },
  ]
  const rows = enhancementRows({ name: 'Cloak', text, grants }, 'Upgrade')
  expect(rows.map(({ name, kind }) => `${name} ${kind}`)).toEqual(['Cloak Upgrade', 'Scouts 6" Upgrade'])
})
