/*
 * Checks which scopes reach a unit and which rows a detachment rule yields, in what order.
 */
import { expect, test } from 'vitest'
import type { UnitScope } from '@/data/records'
import { detachmentRuleRows, scopeApplies } from './ruleScopes'

/**
 * Each source of keywords has a word of its own here, so a case can show that this source is read:
 * the name, the card, its faction keywords and a single model.
 */
const rider = {
  name: 'Rider (Codex)',
  keywords: ['Mounted', 'Imperium'],
  cardFactionKeywords: ['Harlequins'],
  modelKeywords: [{ keyword: 'Psyker', models: ['Seer'] }],
}

// Letter case doesn't matter. One match in `units` or `keywords` is enough, while `allKeywords`
// needs all of them. Exclusions win over `anyOf`, and `anyOf` wins over the `units` next to it.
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
])('%j', (scope, applies) => {
  expect(scopeApplies(scope, rider)).toBe(applies)
})

test('a rule shows what it gives, to single models only where asked for', () => {
  const grants = [
    { name: 'Stealth', description: '' },
    { name: 'Aura', description: 'x', modelsOnly: true },
  ]
  const rule = { name: 'Hunters', description: 'They hunt.', grants }
  const kind = 'Detachment'
  const first = { name: 'Hunters', description: 'They hunt.', kind }
  // The second grant brings its `modelsOnly` along, so the row must keep that flag.
  expect(detachmentRuleRows(rule)).toEqual([first, { ...grants[0], kind }, { ...grants[1], kind }])
  expect(detachmentRuleRows(rule, false)).toEqual([first, { ...grants[0], kind }])
})
