import { expect, test, vi } from 'vitest'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { ArmyRule, Detachment, Edition, Faction } from '@/w40k/data/records'
import {
  armyRulesFor,
  armyRulesInForce,
  editionReady,
  findUnit,
  getEdition,
  getFactionData,
  getUnit,
  installEdition,
  listsElsewhere,
  pricingFor,
  provideCrucible,
  providePatrols,
  subscribeEditions,
} from '@/w40k/data/registry'
import { enhancementCardKey } from './codex'
import { datasheet as unit } from './testing'

const faction = (more: Partial<Faction>): Faction => ({
  id: 'f',
  name: 'F',
  edition: '10e',
  hasDatasheets: true,
  units: [],
  ...more,
})

test('a unit is found by its id before an alias, and by an alias before an earlier id', () => {
  const units = [
    unit('a', { codexAlias: 'x', legacyIds: ['y', 'old'] }),
    unit('b', { codexAlias: 'y' }),
    unit('x'),
  ]
  const f = faction({ units })
  expect(['x', 'y', 'old', 'OLD', 'none'].map((id) => findUnit(f, id)?.id)).toEqual([
    'x',
    'b',
    'a',
    undefined,
    undefined,
  ])
})

test('only the 10th edition’s data can be installed while the app runs, and subscribers are notified of it', () => {
  const next: Edition = { id: '10e', label: '', source: '', factions: [faction({ units: [unit('u')] })] }
  const tell = vi.fn()
  const stop = subscribeEditions(tell)
  const builtIn = getEdition('11e')
  expect(() => installEdition({ ...next, id: '11e' })).toThrow(/not 11e$/)
  expect(getEdition('11e')).toBe(builtIn)
  expect([editionReady('10e'), tell.mock.calls.length]).toEqual([false, 0])
  installEdition(next)
  stop()
  installEdition(next)
  expect([editionReady('10e'), tell.mock.calls.length]).toEqual([true, 1])
  expect(getUnit('10e', 'f', 'u')?.id).toBe('u')
})

test('Combat Patrol boxes are added to a built-in faction when it is read, and are found only in their own faction', () => {
  const early = getFactionData('11e', 'orks')!
  const before = early.detachments?.length ?? 0
  const install = vi.fn((f: Faction) => {
    f.detachments = [...(f.detachments ?? []), { name: 'Box', combatPatrol: 'box' }]
  })
  const box = { id: 'box', factionId: 'orks' }
  providePatrols({
    installInto: install,
    isPatrolUnitId: (id) => id.startsWith('patrol11:'),
    patrolOfUnit: () => box,
    patrolUnit: (_, id) => unit(id),
    patrolInSelection: (_, id, names) => (id === 'orks' && names.includes('Box') ? box : undefined),
    patrolArmyRules: () => [{ name: 'Rule of the box', description: '' }],
  })
  provideCrucible({
    isCrucibleId: (id) => id.startsWith('crucible:'),
    crucibleUnit: (_, id, all) => unit(`${id}${all.length}`),
  })
  const late = getFactionData('11e', 'necrons')!
  expect(late.detachments?.at(-1)?.name).toBe('Box')
  expect(late.units.length).toBe(late.unitCount)
  expect(early.detachments?.length).toBe(before + 1)
  expect(install).toHaveBeenCalledTimes(2)
  expect(findUnit(early, 'patrol11:box:boy')?.id).toBe('patrol11:box:boy')
  expect(findUnit(late, 'patrol11:box:boy')).toBeUndefined()
  expect(findUnit(late, 'crucible:a')?.id).toBe('crucible:a28')
  expect(armyRulesInForce(early, ['Box']).map((rule) => rule.name)).toEqual(['Rule of the box'])
})

test.each<[string, string[], string[]]>([
  ['without a preview detachment', ['Old Host'], ['Pact', 'Gift', 'Stays']],
  ['with one, spelled in other letter case', [' new HOST '], ['Stays', 'Pact', 'New (Codex) Gift']],
])('the army rules of a new Codex apply only with one of its detachments: %s', (_, chosen, names) => {
  const armyRules: ArmyRule[] = [
    { name: 'Pact', description: '' },
    { name: 'Gift', description: '' },
    { name: 'Stays', description: '' },
    { name: 'Pact (Codex)', description: '', codexPreview: 'Book' },
    { name: 'New (Codex) Gift', description: '', codexPreview: 'Book', codexReplaces: ['gift'] },
  ]
  const detachments = [{ name: 'Old Host' }, { name: 'New Host', codexPreview: 'Book' }]
  expect(armyRulesFor(faction({ armyRules, detachments }), chosen).map((rule) => rule.name)).toEqual(names)
})

test.each<[string, string[], string, 'Enhancement' | 'Upgrade', string | undefined, unknown]>([
  ['an Enhancement if no Upgrade has that name', ['a'], 'Blade', 'Upgrade', undefined, [1, 'Enhancement']],
  ['the card of a chosen detachment first', ['B '], 'Blade', 'Enhancement', undefined, [2, 'Enhancement']],
  ['the card of the named detachment first', ['B'], 'Blade', 'Enhancement', 'A', [1, 'Enhancement']],
  ['no card of a Combat Patrol for other armies', ['A'], 'Boxed', 'Enhancement', undefined, undefined],
  ['a card of a Combat Patrol if that is named', ['A'], 'Boxed', 'Enhancement', 'Box', [3, 'Enhancement']],
  ['no other cards for a Combat Patrol', ['Box'], 'Blade', 'Enhancement', undefined, undefined],
])('looking up an Enhancement by its name finds %s', (_, chosen, name, kind, holder, result) => {
  const detachments: Detachment[] = [
    { name: 'A', enhancements: [{ name: 'Blade', points: 1 }] },
    { name: 'B', enhancements: [{ name: 'Blade', points: 2 }] },
    { name: 'Box', combatPatrol: 'box', enhancements: [{ name: 'Boxed', points: 3 }] },
  ]
  const found = findEnhancementFor(faction({ detachments }), chosen, name, kind, holder)
  expect(found && [found.item.points, found.kind]).toEqual(result)
})

test('allies without their own prices cost the usual points, and lists of another edition are counted for a player who has none in this one', () => {
  const pricing = [{ models: 1, points: 5 }]
  expect(pricingFor(unit('u', { pricing, alliedPricing: [] }), true)).toBe(pricing)
  expect(enhancementCardKey({ name: 'N', text: ' t ' })).toBe('N\u0001\u0001t')
  expect(listsElsewhere([{}, {}, { edition: '11e' }], '10e')).toEqual({ edition: '11e', count: 3 })
  expect(listsElsewhere([{}, { edition: '10e' }], '10e')).toBeUndefined()
})
