/*
 * Checks how weapon keywords are read from their labels and what they change on a weapon. Most
 * cases start from one plain ranged weapon, and the last test runs the reader over the weapons of
 * a whole edition.
 */
import { expect, test } from 'vitest'
import type { WeaponProfile } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { constant, mean, parseDice } from './dice/distributions'
import { analyzeKeywords, applyKeywords, type KeywordSituation } from './keywords'
import type { WeaponInput } from './records'

/**
 * Fixed values keep the results easy to work out: Rapid Fire 1 turns 2 attacks into 3, and Melta 2
 * turns damage 1 into 3.
 */
const gun: WeaponInput = {
  name: 'gun',
  count: 1,
  attacks: constant(2),
  skill: 3,
  strength: 4,
  ap: 0,
  damage: constant(1),
  kind: 'ranged',
}

/**
 * The spotter lets Heavy count without `stationary`, and lowers the bound for Indirect Fire misses
 * from 5 to 3.
 */
const SPOTTED = { noLineOfSight: true, indirectSpotter: true }

// Rows give labels, situation, target keywords and expected changes. Blast and Cleave 1 add up to
// 2 attacks per five models, so 10 models turn 2 attacks into 6; 4 models are less than one group
// of five and add none.
test.each<[string[], KeywordSituation, string[], Partial<WeaponInput>]>([
  [['Rapid Fire 1'], { halfRange: true }, [], { attacks: constant(3) }],
  [['Rapid Fire 1'], {}, [], {}],
  [['Melta 2'], { halfRange: true }, [], { damage: constant(3) }],
  [['Blast', 'Cleave 1'], { defenderModels: 10 }, [], { attacks: constant(6) }],
  [['Blast 2'], { defenderModels: 4 }, [], {}],
  [['Anti-Infantry 4+', 'Anti-Vehicle 2+'], {}, ['INFANTRY'], { critWoundOn: 4 }],
  [['Anti-non-Vehicle 3+'], {}, ['Infantry'], { critWoundOn: 3 }],
  [['Torrent'], {}, [], { skill: null }],
  [['Twin-linked', 'Heavy'], { stationary: true }, [], { rerollWound: 'failed', hitMod: 1 }],
  [['Heavy'], { stationary: true, engaged: true }, [], {}],
  [['Heavy'], SPOTTED, [], { hitMod: 1 }],
  [['Conversion', 'Lance'], { beyond12: true, charged: true }, [], { critHitOn: 4, woundMod: 1 }],
  [['Indirect Fire'], SPOTTED, [], { forcesCover: true, rerollHit: 'none', missOnUnmodBelow: 3 }],
  [['Lethal Hits (non-Vehicle)'], {}, ['Infantry'], { lethal: true }],
  [['Lethal Hits (non-Vehicle)'], {}, ['Vehicle'], {}],
  [['Devastating Wounds: MONSTER/VEHICLE'], {}, ['Monster'], { devastating: true }],
])(
  'keywords change a weapon only in the right situation: %j, with %j against %j',
  (labels, situation, target, change) => {
    // Compares the whole weapon, so a change that the row doesn't list fails too.
    expect(applyKeywords(gun, analyzeKeywords(labels), situation, target)).toEqual({ ...gun, ...change })
  },
)

test('of two Sustained Hits keywords, the better one counts', () => {
  const better = { ...gun, sustained: parseDice('D3') }
  const after = applyKeywords(better, analyzeKeywords(['Sustained Hits 1']), {}, [])
  // A D3 averages 2 and beats the fixed 1.
  expect(mean(after.sustained!)).toBeCloseTo(2, 12)
})

test('unknown keywords, and those that change nothing, are listed separately', () => {
  // 'constructor' must be unknown: a lookup in a plain object would find an inherited property
  // under that name.
  const found = analyzeKeywords(['Assault', 'Linked Fire', 'Wobbly', 'Wobbly (Monster)', 'constructor'])
  expect(found).toEqual({
    assault: true,
    tags: ['Assault'],
    notModelled: ['Linked Fire'],
    unknown: ['Wobbly', 'Wobbly (Monster)', 'constructor'],
  })
  const hunter = analyzeKeywords(['Hunter (Monster/Vehicle)', 'Hunter (non-Titanic)'])
  expect(hunter).toMatchObject({ hunterVs: ['monster', 'vehicle'], hunterNotVs: ['titanic'] })
})

test('every weapon of the game data has keywords and dice that the simulator reads', () => {
  const factions = getEditionFactions('11e')
  const granted = factions.flatMap((faction) =>
    (faction.detachments ?? []).flatMap((row) => [...(row.enhancements ?? []), ...(row.upgrades ?? [])]),
  )
  const weapons: WeaponProfile[] = [
    ...factions.flatMap((faction) => faction.units.flatMap((unit) => unit.weapons)),
    ...granted.flatMap((item) => item.grantsWeapon ?? []),
  ]
  // Without this, missing data would leave the next check nothing to test, and it would pass.
  expect(weapons.length).toBeGreaterThan(5000)
  expect([...new Set(weapons.flatMap((row) => analyzeKeywords(row.keywords).unknown))]).toEqual([])
})
