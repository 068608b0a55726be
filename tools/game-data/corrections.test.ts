import { expect, test } from 'vitest'
import { datasheet, group, model, option, unit, weapon } from '@/w40k/data/testing'
import { unresolvedPicks } from '@/w40k/lists/loadout/migrate'
import { CORRECTIONS } from './corrections'
import type { SheetFacts } from './source/factions'

test('a saved Rhino keeps its combi-bolter and havoc launcher, although one can now replace the other', () => {
  const name = 'Chaos Rhino'
  const guns = ['Combi-bolter', 'Havoc launcher']
  const second = option('Combi-bolter', { key: 'Pintle weapon: Combi-bolter' })
  const pintle = group('Pintle weapon', [second], { kind: 'optional' })
  const slots = [...guns.map((gun) => group(gun, [gun], { kind: 'optional' })), pintle]
  const composition = unit([model(name, slots)])
  const rhino = datasheet(name, { composition, weapons: guns.map((gun) => weapon(gun)) })
  CORRECTIONS['death-guard/chaos-rhino']!(rhino as SheetFacts)
  const saved = { counts: { [name]: 1 }, weapons: { [name]: { 'Combi-bolter': 1, 'Havoc launcher': 1 } } }
  expect(unresolvedPicks(composition, saved)).toEqual([])
})

test('a correction still finds its models once they are Legends', () => {
  const statlines = [{ label: 'Ratlings [Legends]' }]
  CORRECTIONS.ratlings!({ ...datasheet('Ratlings'), statlines } as SheetFacts)
  expect(statlines[0]).toHaveProperty('base')
})
