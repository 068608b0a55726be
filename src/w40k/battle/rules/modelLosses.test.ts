/*
 * Checks how lost models reduce the copies of a weapon and the model counts of stat blocks, using
 * small hand-made loadouts, groups and loss rows.
 */
import { expect, test } from 'vitest'
import type { ModelGroup } from '@/w40k/lists/loadout/instances'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import { loadoutKey, modelsLeftByStatBlock, weaponsLeft } from './modelLosses'

test('a lost model’s weapons are subtracted, one that is both ranged and melee only once', () => {
  const guard = { name: 'Guard', count: 3, ranged: ['2× Pistol', 'Spear'], melee: ['Spear'], gear: [] }
  // One of three models is lost. Spear is in both weapon lists but counts once, so 3 - 1 = 2
  // remain; each model has two Pistols, so 6 - 2 = 4.
  const rows = [{ key: loadoutKey(guard), count: 3, lost: 1, left: 2 }]
  expect([weaponsLeft(3, 'Spear', [guard], rows), weaponsLeft(6, 'Pistol', [guard], rows)]).toEqual([2, 4])
})

test('a lost model lowers the model count of the datasheet row with its name and number of wounds', () => {
  const row = (W: string, models: StatBlock['models']) => ({ models, stats: { W } as StatBlock['stats'] })
  const blocks = [row('4', { Sergeant: 1 }), row('4', { Guard: 2 }), row('3', { Guard: 3, Gunner: 1 })]
  const group = (model: string, wounds: number) => ({ inst: { model, wounds } }) as ModelGroup
  const groups = [group('Sergeant', 1), group('Guard', 0), group('Guard', 1), group('Gunner', 0)]
  const left = (...lost: number[]) =>
    modelsLeftByStatBlock(
      blocks,
      groups,
      lost.map((models) => ({ key: '', count: 0, lost: models, left: 0 })),
    )
  // The two Guard groups differ in extra wounds: 0 picks the block with W 3, and 1 picks the block
  // with W 4. The last case empties all blocks.
  expect([left(0, 1, 0, 0), left(0, 0, 1, 0), left(0, 0, 0, 1), left(1, 3, 2, 1)]).toEqual([
    [1, 2, 3],
    [1, 1, 4],
    [1, 2, 3],
    [0, 0, 0],
  ])
})
