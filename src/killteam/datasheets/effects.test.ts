/*
 * Checks how rules change a datacard, from single helpers up to whole teams. `sourcesFor` gathers
 * the effects in force, `effectiveCard` applies them, and `fxWords` describes one. Most cases use
 * the small card and rules built here, so their figures can be worked out by hand; the later ones
 * on equipment and grenades use the real team data.
 */
import { expect, test } from 'vitest'
import type { KTEffect, KTOperative, KTTeamRules } from '../data/records'
import { ktTeamRules, ktUniversalEquipmentRules } from '../data/rules'
import { ktOperative, ktTeam } from '../data/teams'
import { addRules, applyWeaponFx, effectiveCard, fxWords, improveTarget, sourcesFor } from './effects'

const rifle = {
  id: 'a',
  name: 'Bolt rifle',
  melee: false,
  atk: '4',
  hit: '3+',
  dmg: '3/5',
  wr: 'Accurate 1, Hot',
}
/**
 * Its hit of 6+ is already the worst possible, so tests about worse hits need another weapon.
 */
const fist = { id: 'b', name: 'Power fist', melee: true, atk: '3', hit: '6+', dmg: '5/7', wr: '' }
/**
 * With 15 wounds, the card counts as injured at 7. Its abilities share their names with the
 * options of "Tactics" below, which lets a pick rule one out.
 */
const card: KTOperative = {
  id: 'sergeant',
  name: 'Sergeant',
  keywords: ['Leader'],
  cats: ['Leader'],
  apl: 3,
  move: '6"',
  save: '3+',
  wounds: 15,
  weapons: [rifle, fist],
  abilities: ['Stealthy', 'Mobile'],
}
/**
 * Without a state, the operative has all its wounds and no change to its APL.
 */
const after = (fx: KTEffect[], state = {}) => effectiveCard(card, [{ name: 'Rule', fx }], state)

// Two equal "Accurate 1" add up to 2, the most that this rule can reach. For Lethal and Range the
// lower figure wins, for other rules the higher one. Kinds are compared without regard to case,
// and "Piercing Crits" is a kind apart from "Piercing". If the figures are equal, the longer text
// wins, as with the 2" in front of Devastating.
test.each([
  ['Accurate 1, Hot', 'Accurate 1', 'Accurate 2, Hot'],
  ['Accurate 1, Hot', 'hot', 'Accurate 1, Hot'],
  ['', 'Rending', 'Rending'],
  ['Ceaseless, Torrent 1"', 'Torrent 2"', 'Ceaseless, Torrent 2"'],
  ['Lethal 4+, Piercing 2', 'Lethal 5+', 'Lethal 4+, Piercing 2'],
  ['Piercing 1', 'Piercing Crits 1', 'Piercing 1, Piercing Crits 1'],
  ['Devastating 2, Hot', '2" Devastating 2', '2" Devastating 2, Hot'],
  ['Range 8", Seek Light', 'Range 6", Seek Light', 'Range 6", Seek Light'],
])('of two rules of a kind, a weapon keeps the better one: %s and %s', (had, more, both) => {
  // The order counts as well: a better rule takes the place of the one it replaces, and a new kind
  // goes to the end.
  expect(addRules(had, more)).toBe(both)
})

// A `crit` takes precedence over `dmg` for critical damage: 3/5 with `dmg` 1 and `crit` 2 becomes
// 4/7. The maximum applies to each half, so 3/5 with 1 more and a maximum of 5 is 4/5.
test.each<[string, KTEffect, Partial<typeof rifle>]>([
  ['critical and normal damage apart', { crit: 2, dmg: 1 }, { dmg: '4/7' }],
  ['normal damage alone', { normal: 1 }, { dmg: '4/5' }],
  ['no more attacks than the maximum', { atk: 1, max: 4 }, { atk: '4' }],
  ['no more damage than the maximum', { dmg: 1, max: 5 }, { dmg: '4/5' }],
  ['a better hit', { hit: 1 }, { hit: '2+' }],
])('an effect changes the figures of a weapon: %s', (_, fx, changed) => {
  expect(applyWeaponFx(rifle, fx)).toEqual({ ...rifle, ...changed })
})

test('a target such as 3+ can’t get better than 2+ or worse than 6+', () => {
  // A dash has no number to improve and is returned as it is.
  expect([improveTarget('2+', 1), improveTarget('6+', -1), improveTarget('-', 1)]).toEqual(['2+', '6+', '-'])
})

// The figures are the Move, the rifle's hit and the sword's hit. An effect limited to some weapons
// spares only their hits: even melee and ranged together leave the Move at 4".
test.each<[KTEffect[], string, string, string]>([
  [[], '4"', '4+', '5+'],
  [[{ noInjury: true }], '6"', '3+', '4+'],
  [[{ noInjury: 'move' }], '6"', '4+', '5+'],
  [[{ noInjury: true, on: 'melee' }], '4"', '4+', '4+'],
  [[{ noInjury: true, match: 'rifle' }], '4"', '3+', '5+'],
  [(['melee', 'ranged'] as const).map((on) => ({ noInjury: true, on })), '4"', '3+', '4+'],
])('an injured operative is slower and hits worse, unless a rule ignores it: %o', (fx, ...figures) => {
  // A printed 4+ leaves room for the injury to show as 5+.
  const sword = { ...fist, hit: '4+' }
  const cardAt = (wounds?: number) =>
    effectiveCard({ ...card, weapons: [rifle, sword] }, [{ name: 'Rule', fx }], { wounds })
  const { injured, move, weapons, ...told } = cardAt(7)
  const hits = weapons.map(({ hit }) => hit)
  expect([move, ...hits]).toEqual(figures)
  // `hitsWorse` is expected as soon as one of the two hits differs from its printed value.
  expect([injured, told.isSlower, told.hitsWorse]).toEqual([true, move === '4"', hits.join() !== '3+,4+'])
  // At full wounds, a rule that ignores injuries has nothing to prevent and isn't named as a
  // change.
  expect(cardAt().changedBy).toEqual([])
})

// The first and third effects end up in `conditional`. The second counts as defensive because of
// `dr`, so its weapon rule isn't applied. The last two match no weapon: one changes nothing, and
// the other isn't even listed.
test('conditional and defensive effects are listed separately and leave the card’s figures as they are', () => {
  const { weapons, conditional, defence, changedBy } = after([
    { wr: 'Rending', if: 'In cover' },
    { dr: 1, min: 3, wr: 'Rending' },
    { reroll: 'attack', how: 'one' },
    { wr: 'Rending', match: 'melta' },
    { wr: 'Rending', match: 'melta', if: 'A weapon that it does not carry' },
  ])
  expect(weapons).toEqual(card.weapons)
  expect([conditional.length, defence.length, changedBy]).toEqual([2, 1, []])
})

// Only the rifle is Hot. Its critical damage goes from 5 to 6, and its normal damage stays at 3.
test('an effect on weapons with a certain rule doesn’t change other weapons', () => {
  expect(after([{ has: 'Hot', crit: 1 }]).weapons.map(({ dmg }) => dmg)).toEqual(['3/6', fist.dmg])
})

// The effect comes before the weapon in the sources, so this fails if `effectiveCard` applies them
// in the order given.
test('a weapon from equipment is also changed by effects that were in force before it', () => {
  const { weapons } = effectiveCard(card, [
    { name: 'Waaagh!', fx: [{ on: 'melee', wr: 'Balanced' }] },
    { name: 'Choppas', fx: [{ weapon: { ...fist, name: 'Choppa' } }] },
  ])
  expect(weapons.map(({ wr }) => wr)).toEqual([rifle.wr, 'Balanced', 'Balanced'])
})

// 3 APL less 4 would be -1, which is raised to 0. With 1 more and a cap of 2, the printed 3
// remains, since the cap can't go below it.
test('APL never drops below 0, and a cap never lowers the printed value', () => {
  expect(after([], { aplDelta: -4 }).apl).toBe(0)
  expect(after([{ apl: 1, max: 2 }]).apl).toBe(3)
})

/**
 * Shared by the rules below, because a rule without effects never shows up among the sources.
 */
const fx: KTEffect[] = [{ move: 1 }]
const rules: KTTeamRules = {
  archetypes: [],
  rules: [
    {
      name: 'Tactics',
      when: ['select'],
      line: 'Pick two.',
      picks: 2,
      options: [
        { name: 'Stealthy', line: 'Hides.' },
        { name: 'Mobile', line: 'Moves.', fx },
      ],
    },
  ],
  strategy: [{ name: 'Haste', when: ['gambit'], line: 'Fast.', fx }],
  firefight: [],
  equipment: [{ name: 'Boots', when: ['always'], line: 'Fast.', fx }],
  abilities: { Stealthy: { name: 'Stealthy', when: ['defend'], line: 'Hides.', fx } },
  actions: {},
}

test('the rules in force are the picked options, used ploys, carried equipment and abilities that no pick rules out', () => {
  const names = (force: Parameters<typeof sourcesFor>[2]) =>
    sourcesFor(rules, card, force).map(({ name }) => name)
  // "Tactics" asks for a pick and has none, so it adds nothing. It doesn't rule out the ability
  // "Stealthy" either.
  expect(names({})).toEqual(['Stealthy'])
  // Picking "Mobile" rules out the other option, "Stealthy", and with it the ability of that name.
  // The order is fixed: team rules, ploys, equipment, then abilities.
  expect(names({ choices: { Tactics: ['Mobile'] }, ploys: ['Haste'], equipment: ['Boots'] })).toEqual([
    'Tactics: Mobile',
    'Haste',
    'Boots',
  ])
  expect(sourcesFor(undefined, card, {})).toEqual([])
  // If the player can't pick among a rule's options, all of them apply.
  const [tactics] = rules.rules
  // Neither variant asks for a pick: the first has no moment for picking, and the second has
  // `picks` set to 0. "Stealthy" as an option has no effects, so only "Mobile" is listed.
  for (const open of [{ when: ['incapacitated' as const] }, { when: ['gambit' as const], picks: 0 }]) {
    const gained = sourcesFor({ ...rules, rules: [{ ...tactics!, ...open }] }, card, {})
    expect(gained.map(({ name }) => name)).toEqual(['Tactics: Mobile', 'Stealthy'])
  }
  // Team-wide abilities of other operatives are listed too, and only once if two operatives share one.
  const { Stealthy } = rules.abilities
  // Duplicates are recognised by being the same object, not by their name. An equal copy of
  // "Stealthy" would be listed a second time.
  expect(names({ forTeam: [Stealthy!, Stealthy!, { ...Stealthy!, name: 'Hymn' }] })).toEqual([
    'Stealthy',
    'Hymn',
  ])
})

test('a beast gets no weapon from equipment, but equipment still changes its own weapons', () => {
  const blades = { name: 'Blades', when: [], line: 'Sharp.', fx: [{ weapon: fist }, { dmg: 1 }] }
  const beast = { name: 'Beast', when: [], line: 'Bites.', cardWeapons: true as const }
  // The same restriction, but tied to a category: it holds for operatives in "Vermin", without any
  // ability on their card.
  const vermin = { ...beast, killOpCat: 'Vermin' }
  const fxOf = (op: Partial<KTOperative>) =>
    sourcesFor(
      { ...rules, rules: [vermin], abilities: { Beast: beast } },
      { ...card, abilities: [], ...op },
      { equipment: ['Blades'] },
      [blades],
    ).flatMap((source) => source.fx)
  expect(fxOf({ abilities: ['Beast'] })).toEqual([{ dmg: 1 }])
  expect(fxOf({ cats: ['Vermin'] })).toEqual([{ dmg: 1 }])
  // This card has neither the ability nor the category, so the weapon stays among the effects.
  expect(fxOf({})).toEqual(blades.fx)
})

test.each([
  ['wyrmblade', 'Cult Knives', 'Cult knife', ['Kelermorph', 'Locus', 'Sanctus Sniper', 'Sanctus Talon']],
  ['kommandos', 'Dynamite', 'Dynamite', ['Bomb Squig', 'Kommando Grot']],
  ['legionaries', 'Malefic Blades', 'Malefic blade', []],
  ['scout-squad', 'Combat Blade', 'Combat blade', ['Scout Hunter', 'Scout Warrior']],
])('in %s, the right operatives get the weapon from %s', (id, equipment, weapon, without) => {
  const { operatives } = ktTeam(id)!
  const lacking = operatives.filter((op) => {
    const { weapons } = effectiveCard(op, sourcesFor(ktTeamRules(id), op, { equipment: [equipment] }))
    // The prefix marks weapons added by a rule. An operative with a weapon of that name on its own
    // card counts as lacking it here, since `effectiveCard` skips the added one.
    return !weapons.some(({ id, name }) => id.startsWith('fx-') && name === weapon)
  })
  expect(lacking.map(({ name }) => name)).toEqual(without)
})

test('an operative keeps its own better grenades when the team carries grenades, too', () => {
  const team = ktTeam('plague-marines')
  const grenades = (opId: string, ...equipment: string[]) => {
    const op = ktOperative(team, opId)!
    const sources = sourcesFor(ktTeamRules('plague-marines'), op, { equipment }, ktUniversalEquipmentRules())
    const thrown = effectiveCard(op, sources).weapons.filter(({ name }) => name.endsWith('grenade'))
    return thrown.map(({ name, hit }) => `${name} ${hit}`)
  }
  expect(grenades('plague-marine-bombardier')).toEqual(['Blight grenade 3+', 'Krak grenade 3+'])
  const ofTheTeam = ['Blight Grenades', 'Explosive Grenades']
  // Sorted on both counts of weapons, printed and added, so the check doesn't depend on which came
  // first.
  expect(grenades('plague-marine-bombardier', ...ofTheTeam).sort()).toEqual([
    'Blight grenade 3+',
    'Frag grenade 4+',
    'Krak grenade 3+',
  ])
  // The fighter shows the figures of the team's version, 4+, which must not replace the
  // bombardier's 3+.
  expect(grenades('plague-marine-fighter', ...ofTheTeam)).toContain('Krak grenade 4+')
})

// A maximum isn't mentioned in the words. A plus sign is added to gains only, as a negative number
// brings its own minus.
test.each<[KTEffect, string]>([
  [{ atk: 1, max: 4 }, '+1 Atk'],
  [{ hit: -1 }, 'Hit 1 worse'],
  [{ move: -2 }, '-2" Move'],
  [{ dr: 1, min: 3 }, '1 less damage from 3 or more'],
  [{ reroll: 'defence', how: 'ceaseless' }, 'Re-roll defence dice of one result'],
  [{ weapon: fist }, 'Power fist'],
])('the effect %o is described as “%s”', (effect, words) => {
  expect(fxWords(effect)).toBe(words)
})
