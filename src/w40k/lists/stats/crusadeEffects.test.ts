/*
 * Pins down what a Crusade card does to a unit: the changes to its characteristics and weapons,
 * its saves, the abilities listed for it and the prompts in the tracker. Most tests build a small
 * card by hand and compare the complete result, so the order of entries counts as well. Two
 * distinctions recur: printed rules against effects written by the player, and effects for the
 * unit itself against those shared with attached units.
 */
import { expect, test } from 'vitest'
import {
  AGENDAS,
  BATTLE_SCARS,
  BATTLE_TRAIT_TABLES,
  CRUSADE_BLESSINGS,
  CRUSADE_RELICS,
  WEAPON_MODIFICATIONS,
} from '@/w40k/data/crusadeTables'
import { datasheet, unit, weapon } from '@/w40k/data/testing'
import {
  bestSaveFromCrusade,
  crusadeAbilityExtras,
  crusadeFamilyMods,
  crusadeFamilySaves,
  crusadeScouts,
  crusadeStatMods,
  crusadeUnitWindows,
  crusadeWeapons,
} from './crusadeEffects'
import { CRUSADE_EFFECTS, CRUSADE_GAME_WINDOWS, WEAPON_MODIFICATION_STEPS } from './crusadeTable'
import { type CustomEffect, cleanEffect } from './customEffect'

// The effect tables are keyed by name, so a misspelt key would never match a card. Effects and
// weapon modifications are checked against what cards can hold, game windows against Agendas and
// blessings.
test('every Crusade rule that has an effect is in the printed tables', () => {
  const named = (...tables: readonly { name: string }[][]) => new Set(tables.flat().map(({ name }) => name))
  const onCards = named(
    BATTLE_TRAIT_TABLES.flatMap(({ rows }) => rows),
    [...CRUSADE_RELICS],
    [...BATTLE_SCARS],
  )
  const inBattle = named([...AGENDAS], [...CRUSADE_BLESSINGS])
  const mods = named([...WEAPON_MODIFICATIONS])
  // Collects the names instead of a count, so that a failure shows which keys are wrong.
  const missing = [
    ...[...CRUSADE_EFFECTS.keys()].filter((name) => !onCards.has(name)),
    ...[...CRUSADE_GAME_WINDOWS.keys()].filter((name) => !inBattle.has(name)),
    ...[...WEAPON_MODIFICATION_STEPS.keys()].filter((name) => !mods.has(name)),
  ]
  expect(missing).toEqual([])
})

/**
 * A card with one honour written by the player, always named "Own"; `text` is undefined unless
 * given.
 */
const custom = (effect: CustomEffect, text?: string) => ({
  honours: [{ kind: 'custom', name: 'Own', text, effect }],
})

// Steps are cut to at most 3 either way, so M 5 becomes 3 and Ld -9.7 becomes -3, and zeros
// disappear. Saves out of range are dropped, not moved to the nearest limit. Moments are sorted
// and lose duplicates, and an effect with nothing left becomes undefined.
test.each<[string, CustomEffect, CustomEffect | undefined]>([
  [
    'steps and saves beyond the limits',
    { stats: { M: 5, Ld: -9.7, T: 0 }, invuln: 2, fnp: 3 },
    { stats: { M: 3, Ld: -3 } },
  ],
  ['a turn for the start of the battle', { moments: ['battle'], turn: 'opponent' }, { moments: ['battle'] }],
  [
    'moments out of order',
    { moments: ['fight', 'command', 'fight'], turn: 'either' },
    { moments: ['command', 'fight'], turn: 'either' },
  ],
  ['nothing but zeros', { stats: { M: 0 }, invuln: 7 }, undefined],
])('an effect written by the player is cleaned of %s', (_, effect, clean) => {
  expect(cleanEffect(effect)).toEqual(clean)
})

test('printed honours and scars affect the whole attached unit, those written by the player only their own unit', () => {
  const printed = { honours: [{ name: 'Obdurate Obedience' }], scars: [{ name: 'Crippling Damage' }] }
  expect(crusadeFamilyMods(printed).map((mod) => mod.statDelta)).toEqual([{ OC: 1 }, { M: -1 }])
  // The player writes improvements as positive steps. For Sv lower is better, so +1 comes out as a
  // delta of -1, which turns 3+ into 2+.
  const written = custom({ stats: { OC: 1, Sv: 1 } })
  expect(crusadeStatMods(written)).toEqual([{ source: 'Own', statDelta: { OC: 1, Sv: -1 }, crusade: true }])
  expect(crusadeFamilyMods(written)).toEqual([])
})

test('effects that are only for Characters don’t change a squad in which one model is a Character', () => {
  const card = { honours: [{ name: 'Deadly Combatant' }, { name: 'Bio-acid Burns' }] }
  // Only one model has the Character keyword here, while the plain "boss" datasheet names no model
  // keywords at all.
  const squad = datasheet('squad', { modelKeywords: [{ keyword: 'Character', models: ['Ancient'] }] })
  const changes = [datasheet('boss'), squad].map((sheet) => [
    crusadeStatMods(card, sheet).length,
    bestSaveFromCrusade(card, 'fnp', sheet),
    crusadeAbilityExtras(card, sheet).map(({ name }) => name),
  ])
  // The squad loses the stat change and the 5+ Feel No Pain, but both card entries stay listed by
  // name.
  expect(changes).toEqual([
    [1, 5, ['Deadly Combatant', 'Bio-acid Burns', 'Feel No Pain']],
    [0, undefined, ['Deadly Combatant', 'Bio-acid Burns']],
  ])
})

// Two modifications on one honour give two separate changes, each under its own name instead of
// the honour's "W". `oneWeapon` marks them as changes to a single weapon.
test('each weapon modification changes one weapon and is listed in a row of its own', () => {
  const card = { honours: [{ kind: 'weapon-mod', name: 'W', weapon: 'Axe', mods: ['Brutal', 'Heirloom'] }] }
  expect(crusadeStatMods(card)).toMatchObject([
    { source: 'Brutal', weaponDelta: { s: 1 }, weaponScope: { names: ['Axe'] }, oneWeapon: true },
    { source: 'Heirloom', weaponDelta: { a: 1 }, oneWeapon: true },
  ])
  expect(crusadeAbilityExtras(card)).toEqual([
    { name: 'Brutal', description: 'Add 1 to the Strength of this weapon.', kind: 'Crusade' },
    { name: 'Heirloom', description: 'Add 1 to the Attacks of this weapon.', kind: 'Crusade' },
  ])
})

test('a modification stays with its weapon when the datasheet renames it', () => {
  const card = { honours: [{ kind: 'weapon-mod', name: 'W', weapon: 'Axe', mods: ['Brutal'] }] }
  const renamed = { optionMigrations: [{ from: ['Axe'], to: 'Great axe' }] }
  // The scope has both names once the datasheet carries the new one. While it still has the Axe,
  // the old name stands alone, although the migration is known.
  const namesOn = (name: string) =>
    crusadeStatMods(
      card,
      datasheet('x', { weapons: [weapon(name, 'melee')], composition: unit([], renamed) }),
    )[0]?.weaponScope?.names
  expect([namesOn('Great axe'), namesOn('Axe')]).toEqual([['Axe', 'Great axe'], ['Axe']])
})

// Blessed Hull gives a 5+ invulnerable save and the custom honour 4+, so 4+ is listed. The
// attached unit still gets the 5+: the custom save stays with its own unit, and the Feel No Pain
// from Bio-acid Burns is for Characters only.
test('the best saves from a Crusade card are listed as abilities; attached units share only printed saves that aren’t for Characters', () => {
  const card = {
    honours: [{ name: 'Blessed Hull', text: 'Mine' }, ...custom({ invuln: 4 }).honours],
    scars: [{ name: 'Bio-acid Burns' }],
  }
  expect(crusadeAbilityExtras(card).slice(-2)).toEqual([
    { name: 'Invulnerable Save', description: '4+', kind: '' },
    { name: 'Feel No Pain', description: '5+', kind: 'Crusade' },
  ])
  expect(crusadeFamilySaves(card, 'Tank')).toEqual([
    { save: 'invuln', value: 5, source: 'Blessed Hull', from: 'Tank', text: 'Mine' },
  ])
})

// The text stored with a printed honour is ignored in favour of the rule, and Elite Crew yields no
// prompt. A blank text on a custom honour falls back to its name. The "battle" moment becomes the
// start of round 1 with turn "your", even though the effect says "opponent"; only the charge
// window takes that over.
test('the tracker prompts with the printed rule of a Crusade honour, or with the player’s own words for a custom honour', () => {
  const card = {
    honours: [
      { name: 'Auto-repair Nodes', text: 'other words' },
      { name: 'Elite Crew' },
      ...custom({ moments: ['battle', 'charge'], turn: 'opponent' }, ' ').honours,
    ],
  }
  expect(crusadeUnitWindows(card)).toEqual([
    {
      name: 'Auto-repair Nodes',
      text: 'At the start of your Command phase, one model in this unit regains 1 lost wound.',
      windows: [{ phase: 'command', turn: 'your', timing: 'start', prompt: 'reminder' }],
    },
    {
      name: 'Own',
      text: 'Own',
      windows: [
        { phase: 'round-start', turn: 'your', rounds: [1] },
        { phase: 'charge', turn: 'opponent' },
      ],
    },
  ])
})

test('a malformed card from another phone has no effect and causes no error', () => {
  // Covers a null entry, a bare string, a weapon modification without its `mods` and a number in
  // place of the list of scars.
  const odd = { honours: [null, { kind: 'weapon-mod', name: 'W', weapon: 'Axe' }, 'x'], scars: 7 }
  expect(crusadeStatMods(odd)).toEqual([])
  expect(crusadeAbilityExtras(odd)).toEqual([])
  expect([crusadeScouts({ scars: [{ name: 'Born Hunter' }] }), crusadeScouts(undefined)]).toEqual([
    'Scouts 9"',
    undefined,
  ])
  expect(crusadeWeapons({ honours: [{ name: 'Vortex Grenade' }] })).toHaveLength(1)
})
