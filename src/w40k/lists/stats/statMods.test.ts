/*
 * Checks how changes of characteristics are found for a unit and then applied to its printed line.
 * The first tests call the arithmetic and its bounds directly on a plain line. The later ones
 * build a list with stub datasheets, ask activeMods which changes hold for one unit, and mostly
 * compare only the names of their sources. stubFaction and installEdition write to the registry
 * that getFactionData reads, so they have to run before the calls that depend on them. The last
 * table passes a loadout straight to pairedWeaponMods, because the number of weapons on each model
 * decides the result there.
 */
import { expect, test } from 'vitest'
import type { Datasheet, Detachment, Faction, StatMod } from '@/w40k/data/records'
import { getFactionData, installEdition } from '@/w40k/data/registry'
import { group, model, option, unit, weapon } from '@/w40k/data/testing'
import type { Roster } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { applyStatDelta, boostDir, boundCharacteristic, bump } from './characteristics'
import { pairedWeaponMods } from './pairedWeapons'
import { activeMods, type StatModOptions } from './statMods'
import { tenthPrintsAlike } from './tenthRules'

// Whatever surrounds the number, such as a plus or an inch sign, has to survive the change. bump
// has no lower limit of its own, since '0' becomes '-1'; the limits are tested below through
// applyStatDelta and boundCharacteristic.
test.each([
  ['3+', -1, '2+'],
  ['6"', 2, '8"'],
  ['-1', -1, '-2'],
  ['0', -1, '-1'],
  ['2D6', 1, '2D6'],
  ['12D6', 1, '12D6'],
  ['Melee', 1, 'Melee'],
  [undefined, 1, undefined],
])('a characteristic of %s can be changed by %s, unless it is dice or a word', (text, step, result) => {
  expect(bump(text, step)).toBe(result)
})

/**
 * The printed line that the next tests start from. Expected results are spread over it, so a case
 * lists only the characteristics that differ.
 */
const line = { label: 'Squad', M: '6"', T: '4', Sv: '3+', W: '1', Ld: '6+', OC: '1', base: '' }

// Each row gives a change, the characteristics that should differ, their marks, and whether the
// source is noted. Leadership 6+ improved by 2 would be 4+ but stops at 5+, and Objective Control
// 1 less 2 stops at 0. Wounds are already at 1, so nothing changes and no source is noted. A set
// Save may worsen 3+ to 4+ unless it is unitWide, in which case the worse value is ignored.
test.each<[string, StatMod, object, object, boolean]>([
  ['Leadership stops at 5', { statDelta: { Ld: -2 } }, { Ld: '5+' }, { Ld: 'improve' }, true],
  ['Objective Control stops at 0', { statDelta: { OC: -2 } }, { OC: '0' }, { OC: 'down' }, true],
  ['Wounds stop at 1', { statDelta: { W: -3 } }, { W: '1' }, {}, false],
  ['a set Save', { statSet: { Sv: 2 } }, { Sv: '2+' }, { Sv: 'improve' }, true],
  ['a worse set Save', { statSet: { Sv: 4 } }, { Sv: '4+' }, { Sv: 'down' }, true],
  ["a whole unit's worse Save", { statSet: { Sv: 4 }, unitWide: true }, {}, {}, false],
])('a change stays within the bounds of its characteristic: %s', (_, mod, stats, boosts, noted) => {
  const changed = applyStatDelta(line, [{ source: 'Rule', ...mod }], '11e')
  expect(changed).toEqual({ stats: { ...line, ...stats }, boosts, notes: noted ? ['Rule'] : [] })
})

test('a rule isn’t named as a source of changes if the only characteristic that it improves is already at its limit', () => {
  const best = { ...line, Sv: '2+' }
  // Armour has nothing left to improve at 2+, so its name is dropped. Wings fails on the Save too,
  // but it stays in the notes because it also takes Move from 6" to 8".
  const changed = applyStatDelta(
    best,
    [
      { source: 'Armour', statDelta: { Sv: -1 } },
      { source: 'Wings', statDelta: { Sv: -1, M: 2 } },
    ],
    '11e',
  )
  expect(changed).toEqual({ stats: { ...best, M: '8"' }, boosts: { M: 'up' }, notes: ['Wings'] })
})

test.each<[string, number[], object]>([
  ['back to what is printed', [1, -1], {}],
  ['still better than printed', [2, -1], { M: 'up' }],
])(
  'a characteristic is marked as changed only if its final value differs from the printed one: %s',
  (_, steps, boosts) => {
    // Each step becomes a separate rule named after its number. With 1 and -1 Move goes from 6" to
    // 7" and back, yet both names are expected in the notes, because each rule did change
    // something when it was applied.
    const mods = steps.map((M) => ({ source: `${M}`, statDelta: { M } }))
    expect(applyStatDelta(line, mods, '11e')).toMatchObject({
      boosts,
      notes: mods.map(({ source }) => source),
    })
  },
)

test('a Ballistic Skill or Weapon Skill can be worse than 6+ only in the 10th edition', () => {
  // The better limit is 2+, as '1+' shows. The worse limit depends on the edition: '7+' stands in
  // the 10th but becomes '6+' in the 11th.
  expect(boundCharacteristic('skill', '7+', '10e')).toBe('7+')
  expect(boundCharacteristic('skill', '7+', '11e')).toBe('6+')
  expect(boundCharacteristic('skill', '1+', '10e')).toBe('2+')
  // A skill is a roll to reach, so a higher number is worse and a step of +1 counts as 'down'.
  expect(boostDir('skill', 1)).toBe('down')
})

// ---- Changes that apply to a unit in a list ----

const detachment = (name: string, more: Partial<Detachment> = {}): Detachment => ({ name, ...more })
// Spurs has neither unitWide nor whenLeading, so its change stays with the bearer. Banner yields
// two changes: Objective Control from statMods, for a whole unit of the led kind, and [LANCE] from
// its text, for the bearer's weapons. Its ledScope 'Riders' matches the sheet 'Rider' below
// because a final "s" is ignored.
stubFaction('space-marines', {
  units: [sheet('Squad')],
  detachments: [
    detachment('Stormlance Task Force', {
      enhancements: [
        { name: 'Spurs', text: '', statMods: [{ statDelta: { M: 1 } }] },
        {
          name: 'Banner',
          text: "The equipped model's melee weapons have [LANCE].",
          statMods: [{ statDelta: { OC: 1 }, unitWide: true, whenLeading: true, ledScope: 'Riders' }],
        },
      ],
    }),
  ],
})
// A Move change of 9 can't be confused with the range change of 6 that the app's own table holds
// for this Enhancement, so a result shows which of the two was read.
stubFaction('necrons', {
  detachments: [
    detachment('Hypercrypt Legion', {
      enhancements: [{ name: 'Gauntlet of Compression', statMods: [{ statDelta: { M: 9 } }] }],
    }),
  ],
})

const riders = sheet('Rider', ['Mounted'])
const stormlance = { detachmentNames: ['Stormlance Task Force'] }
/**
 * Reduces the changes to their sources, in the order in which activeMods returns them. The suffix
 * keeps a change for the bearer alone apart from one of the same name for the unit.
 */
const named = (list: Roster, data: Datasheet, options: StatModOptions = {}) =>
  activeMods(list, data, options).map(({ source, bearerOnly }) =>
    bearerOnly ? `${source} (bearer)` : source,
  )

test('a detachment rule for Mounted units applies only during play, also to a squad that a Mounted unit has joined', () => {
  const list = army([], stormlance)
  const rule = 'Lightning-fast Strike'
  expect(named(list, riders)).toEqual([rule])
  // listTime and alliedFactionId each make activeMods leave out all detachment rules, whatever the
  // keywords of the unit.
  expect(named(list, riders, { listTime: true })).toEqual([])
  expect(named(list, riders, { alliedFactionId: 'orks' })).toEqual([])
  expect(named(list, sheet('Squad'))).toEqual([])
  // The squad has no Mounted keyword itself. It qualifies through the keywords of the other
  // members, which count when a rule's scope is the whole attached unit.
  expect(named(list, sheet('Squad'), { family: { units: [riders] } })).toEqual([rule])
})

test('Command Protocols reach a squad and the character that leads it, neither of them alone', () => {
  const list = army([], { factionId: 'necrons', detachmentNames: ['Awakened Dynasty'] })
  const [hero, squad] = [sheet('Hero', ['Character']), sheet('Squad')]
  expect([named(list, hero), named(list, squad)]).toEqual([[], []])
  // Each member is asked about separately, with the other one in family.units. activeMods treats
  // those units as the led ones whichever side is asked, so the rule is found from both.
  const together = [
    named(list, hero, { family: { units: [squad] } }),
    named(list, squad, { family: { units: [hero] } }),
  ]
  expect(together).toEqual([['Command Protocols'], ['Command Protocols']])
})

test('one Character model makes its whole unit and the squad that it leads a Character unit', () => {
  const list = army([], { factionId: 'adepta-sororitas', detachmentNames: ['Sanctified Orators'] })
  // The keyword belongs to one model and is absent from the sheet's own keywords. activeMods adds
  // modelKeywords only to the keywords of the whole attached unit, so that is the set this rule
  // has to be tested against.
  const saint = { ...sheet('Saint'), modelKeywords: [{ keyword: 'Character', models: ['Saint'] }] }
  expect(named(list, saint)).toEqual(['Hymns of Battle'])
  expect(named(list, sheet('Squad'), { family: { units: [saint] } })).toEqual(['Hymns of Battle'])
})

test('Relentless Rage is for World Eaters, not for the daemons of an Open Play list', () => {
  const list = army([], { factionId: 'world-eaters', detachmentNames: ['Berzerker Warband'] })
  // Both sheets are in the same World Eaters list with the same detachment, so only the keyword of
  // the unit can make the difference.
  const rules = ['World Eaters', 'Blood Legions'].map((keyword) => named(list, sheet('Squad', [keyword])))
  expect(rules).toEqual([['Relentless Rage'], []])
})

test('an Enhancement changes its bearer’s characteristics, and those of the unit that the bearer leads only if the Enhancement is for that kind of unit', () => {
  const list = army([], stormlance)
  const hero = sheet('Hero')
  expect(named(list, hero, { enhancementName: 'Spurs' })).toEqual(['Spurs (bearer)'])
  // With nobody led, the Objective Control change fails its whenLeading condition. What remains
  // under the name Banner is the [LANCE] change.
  expect(named(list, hero, { enhancementName: 'Banner' })).toEqual(['Banner (bearer)'])
  // listTime keeps Lightning-fast Strike out of the result, which the Mounted riders would
  // otherwise bring in. It has no effect on Enhancements.
  const leading = { enhancementName: 'Banner', listTime: true, family: { units: [riders] } }
  expect(named(list, hero, leading)).toEqual(['Banner', 'Banner (bearer)'])
  // Seen from the led unit, only unitWide changes are passed on. Spurs and the [LANCE] part of
  // Banner are therefore missing here.
  expect(named(list, riders, { listTime: true, family: { enhancements: ['Banner', 'Spurs'] } })).toEqual([
    'Banner',
  ])
  expect(named(list, sheet('Squad'), { family: { enhancements: ['Banner'] } })).toEqual([])
})

test('only in the 11th edition, the app’s own table of changes takes precedence over the change in an Enhancement’s data', () => {
  const necrons = { factionId: 'necrons', detachmentNames: ['Hypercrypt Legion'] }
  const options = { enhancementName: 'Gauntlet of Compression' }
  expect(activeMods(army([], necrons), riders, options)).toMatchObject([{ weaponDelta: { range: 6 } }])
  // Copies the stub into the 10th edition, so both lists find the same Enhancement data and differ
  // only in which source takes precedence.
  installEdition({
    id: '10e',
    label: '',
    source: '',
    factions: [{ ...(getFactionData('11e', 'necrons') as Faction), edition: '10e' }],
  })
  expect(activeMods(army([], { ...necrons, edition: '10e' }), riders, options)).toMatchObject([
    { statDelta: { M: 9 } },
  ])
})

test('wargear changes its own unit’s characteristics in both editions, and those of attached units only if it is for the whole unit', () => {
  const list = army([], { factionId: 'adeptus-custodes' })
  const vexilla = new Set(['vexilla'])
  expect(named(list, riders, { wargearOptions: vexilla })).toEqual(['Vexilla'])
  expect(named({ ...list, edition: '10e' }, riders, { wargearOptions: vexilla })).toEqual(['Vexilla'])
  expect(named(list, riders, { family: { wargear: vexilla } })).toEqual(['Vexilla'])
  // The unit and an attached one both carry a vexilla, but the change counts once: wargear that
  // the unit has itself is skipped when that of the family is read.
  expect(named(list, riders, { wargearOptions: vexilla, family: { wargear: vexilla } })).toEqual(['Vexilla'])
  const hover = army([], { factionId: 'tau-empire' })
  // The drone's change isn't unitWide, so it doesn't pass from its carrier to the attached unit.
  expect(named(hover, riders, { family: { wargear: new Set(['hover drone']) } })).toEqual([])
})

test('a character gets extra Move while attached to the kind of unit that its datasheet names', () => {
  const text =
    'While this model is attached to a MOUNTED unit, it has +4" Move and loses the INFANTRY keyword.'
  const hero = sheet('Hero', ['Infantry'], {}, text)
  // Asks for the hero's changes while the given unit is the other member of its attached unit. The
  // text names MOUNTED, so the Infantry squad gives none.
  const beside = (unit: Datasheet) => activeMods(army(), hero, { family: { units: [unit] } })
  expect(beside(riders)).toEqual([{ source: 'Ability 1', statDelta: { M: 4 } }])
  expect(beside(sheet('Squad', ['Infantry']))).toEqual([])
})

test.each([
  [3, ['Shieldvanes']],
  [2, []],
])(
  'wargear that changes only its bearer affects the unit’s characteristics if every model has it: %s of three',
  (n, sources) => {
    const vanes = group('Vanes', [option('Shieldvanes', { grantsAbility: ['Shieldvanes'] })], {
      kind: 'optional',
    })
    const composition = unit([model('Blade', [vanes], { fill: true })])
    // Counts cover the whole unit: n of the three Blades carry Shieldvanes. The bearers must reach
    // the loadout's size, so 3 of 3 passes and 2 of 3 doesn't.
    const comp = { counts: { Blade: 3 }, weapons: { Blade: { Shieldvanes: n } } }
    const options = { wargearOptions: new Set(['shieldvanes']), loadout: { comp, size: 3, composition } }
    expect(named(army([], { factionId: 'necrons' }), riders, options)).toEqual(sources)
  },
)

test('a change of characteristics caused by a chosen keyword names its source as in “Mark: Khorne”', () => {
  // Only Khorne has changes, so Nurgle is a valid choice that yields an empty list. The player's
  // choice is matched regardless of case, while the source shows the spelling in options.
  const mods = { Khorne: [{ statDelta: { T: 1 } }] }
  const marked = { ...riders, keywordChoice: { name: 'Mark', options: ['Khorne', 'Nurgle'], mods } }
  expect(named(army(), marked, { keywordChoice: 'khorne' })).toEqual(['Mark: Khorne'])
  expect(named(army(), marked, { keywordChoice: 'Nurgle' })).toEqual([])
})

test('a rule changes characteristics in the 10th edition as in the 11th only if its 10th-edition text is known to mean the same', () => {
  // Installs a 10th edition with the given text and asks whether it is known. Every call makes a
  // new faction object, and answers are remembered by faction, so an earlier answer isn't reused.
  // The rule's title differs in case from the one asked for, which must not matter.
  const prints = (description: string) => {
    const rules = [{ name: 'Moritoi ancients', description }]
    const faction = { id: 'adeptus-custodes', detachments: [{ name: 'Solar Spearhead', rules }] }
    installEdition({ id: '10e', label: '', source: '', factions: [faction as Faction] })
    return tenthPrintsAlike('adeptus-custodes', 'Solar Spearhead', 'Moritoi Ancients')
  }
  // The 11th edition must have the faction, or the answer is false at once. It has no such
  // detachment here, so a match can come only from the wording kept in tenthRules.ts.
  stubFaction('adeptus-custodes', { detachments: [] })
  // The line break and the extra space must be collapsed before the texts are compared.
  const words = 'Friendly ADEPTUS CUSTODES WALKER units have +2" Move and\n +1 to Advance and Charge rolls.'
  expect([prints(words), prints(words.replace('+2', '+3')), prints('')]).toEqual([true, false, false])
})

test('a change that exists only in the 10th edition doesn’t apply to other lists', () => {
  const cadre = { factionId: 'tau-empire', detachmentNames: ['Experimental Prototype Cadre'] }
  expect(named(army([], cadre), riders)).toEqual([])
  expect(named(army([], { ...cadre, edition: '10e' }), riders)).toEqual(['Superior Craftsmanship'])
})

test('the god that a player picks for a Daemon Prince changes its characteristics', () => {
  const { units } = getFactionData('11e', 'chaos-daemons')!
  const prince = units.find(({ name }) => name === 'Daemon Prince of Chaos')!
  // The change names its own source, so it isn't labelled with the choice and the option as in the
  // Khorne case above.
  expect(activeMods(army(), prince, { keywordChoice: 'nurgle' })).toEqual([
    { source: 'Daemonic Allegiance', statDelta: { T: 1 } },
  ])
})

const MORE_ATTACKS =
  'While equipped with two melee weapons alongside its close combat weapon, add 1 to the Attacks characteristic of those weapons.'
const TWINNED =
  'While equipped with two melee weapons alongside its close combat weapon, those weapons have [TWIN-LINKED].'
/**
 * The part that the expected results share. The names limit the change to the claws and leave out
 * the close combat weapon, which is a melee weapon too.
 */
const CLAWS = { source: 'Ability 1', weaponScope: { kind: 'melee', names: ['Claw'] } }

// n is the total for the unit. Four claws on two models make two each, while two claws on two
// models make no pair, and three on one model are not a pair either. "Its melee weapons" widens
// the scope by dropping the names. A sentence about tail weapons, which the beast lacks, must not
// hide the one that follows it.
test.each([
  [1, 1, MORE_ATTACKS, []],
  [2, 1, MORE_ATTACKS, [{ ...CLAWS, weaponDelta: { a: 1 } }]],
  [2, 1, TWINNED, [{ ...CLAWS, weaponKeywords: ['Twin-Linked'] }]],
  [
    2,
    1,
    MORE_ATTACKS.replace('those weapons', 'its melee weapons'),
    [{ ...CLAWS, weaponScope: { kind: 'melee' }, weaponDelta: { a: 1 } }],
  ],
  [3, 1, MORE_ATTACKS, []],
  [
    2,
    1,
    `While equipped with two tail weapons, those weapons have [LANCE]. ${TWINNED}`,
    [{ ...CLAWS, weaponKeywords: ['Twin-Linked'] }],
  ],
  [4, 2, TWINNED, [{ ...CLAWS, weaponKeywords: ['Twin-Linked'] }]],
  [2, 2, TWINNED, []],
])(
  '%s weapons of a kind on %s models count as a pair only if each model has two: %s',
  (n, size, text, mods) => {
    const fists = weapon('Close combat weapon', 'melee')
    const claws = group('Claws', [option('Claw', { weapons: [weapon('Claw', 'melee')] })], {
      kind: 'multi',
      max: 3,
    })
    const composition = unit([model('Beast', [claws], { fill: true, fixedWeapons: [fists] })])
    const beast = sheet('Beast', [], { weapons: [weapon('Claw', 'melee'), fists], composition }, text)
    const comp = { counts: { Beast: size }, weapons: { Beast: { Claw: n } } }
    expect(pairedWeaponMods(beast, { comp, size, composition })).toEqual(mods)
  },
)
