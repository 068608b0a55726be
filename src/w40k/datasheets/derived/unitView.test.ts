/*
 * Tests the derived view of a unit against a small invented army that is stubbed in as one
 * faction. Each test opens a datasheet either from a roster or on its own, and compares the
 * resulting rows, weapons, stats or notes. Many datasheets carry rules as plain text, so the tests
 * also cover how wording is turned into abilities, keywords and saves. Because the fixtures are
 * shared, a changed name, ability or weapon in them can alter the expected rows of several tests.
 */
import { expect, test } from 'vitest'
import type { Datasheet, Enhancement, WeaponProfile } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { group, model, option, unit, weapon } from '@/w40k/data/testing'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { army, sheet, stubFaction } from '@/w40k/lists/rules/testing'
import { invulnFromRows } from '@/w40k/lists/stats/saves'
import { crusadeCard } from '@/w40k/lists/testing'
import { grantNotePlacement } from './grantNotes'
import type { UnitView, UnitViewInput } from './records'
import { deriveUnitView } from './unitView'

// ---- A small army ----

const gun: WeaponProfile = { ...weapon('Rifle'), range: '24"' }
const blade = weapon('Blade', 'melee')
/**
 * The base values behind later results: M 6" becomes 8" with a bonus of 2, and OC 1 becomes 2 with
 * a bonus of 1.
 */
const stats = { label: '', M: '6"', T: '4', Sv: '3+', W: '2', Ld: '6+', OC: '1', base: '' }
const ability = (name: string, description = '') => ({ name, description })

/**
 * Each card affects its bearer in another way: all ranged weapons, just one weapon, an added
 * weapon, an ability that depends on being attached, and an ability for the whole unit.
 */
const cards: Enhancement[] = [
  {
    name: 'Relic Rifle',
    text: 'Better.',
    statMods: [{ weaponDelta: { s: 1 }, weaponScope: { kind: 'ranged' } }],
  },
  {
    name: 'Tuned',
    text: 'One of them.',
    statMods: [{ weaponDelta: { d: 1 }, oneWeapon: true, weaponScope: { kind: 'ranged' } }],
  },
  { name: 'Old Pistol', text: 'A pistol.', grantsWeapon: [weapon('Old pistol')] },
  {
    name: 'Ranger Cloak',
    text: 'While the equipped model is attached to a unit, it has the Stealth ability.',
  },
  {
    name: 'Beacon',
    text: "Models in the equipped model's unit have the Deep Strike ability.",
    grants: [{ name: 'Deep Strike', description: '' }],
  },
]
/**
 * Everything except the name and the effect is fixed, so two stratagems made here are duplicates
 * exactly when those two match.
 */
const strike = (name: string, effect: string) => ({
  name,
  cost: 1,
  category: '',
  when: 'Fight phase.',
  target: 'A unit.',
  effect,
})

/**
 * The datasheet lists four profiles, but its models carry only the weapons passed in. That is what
 * separates a sheet opened on its own, which shows them all, from a unit in a list. The focused
 * profile belongs to the same weapon as the plain Rifle.
 */
const armed = (...fixedWeapons: WeaponProfile[]) => ({
  statlines: [stats],
  weapons: [gun, { ...gun, name: 'Rifle – focused' }, weapon('Spare'), blade],
  composition: unit([model('Trooper', [], { fill: true, fixedWeapons })]),
})

/**
 * Names are repeated across these sheets on purpose: Oath and Rank are also army rules, March is
 * also a detachment rule, and Steady is printed by both Squad and Captain. The tests rely on these
 * overlaps to see which rows are tagged, merged or left out.
 */
const units: Datasheet[] = [
  sheet('Squad', ['Infantry', 'Battleline'], {
    ...armed(gun, blade),
    abilities: [ability('Oath'), ability('Steady', 'Holds.'), ability('Invulnerable Save', '5+')],
  }),
  sheet('Captain', ['Infantry', 'Character'], {
    ...armed(blade),
    pricing: [{ models: 1, points: 80 }],
    attachTo: ['Squad'],
    abilities: [
      ability('Oath'),
      ability('Steady', 'Holds.'),
      ability('Leader', 'Only once.\n• Old'),
      ability(
        'Rites',
        'While this model leads a unit, melee weapons equipped by models in that unit have [LANCE].',
      ),
      ability('Shield', 'While this model leads a unit, models in that unit have a 4+ invulnerable save.'),
    ],
  }),
  sheet('Ancient', ['Infantry', 'Character'], {
    ...armed(blade),
    pricing: [{ models: 1, points: 50 }],
    attachTo: ['Squad'],
    support: true,
    abilities: [ability('Oath')],
  }),
  sheet('Judge', ['Infantry', 'Character'], {
    ...armed(blade),
    attachTo: ['Squad'],
    abilities: [
      ability('Rank'),
      ability('Fights First'),
      ability('Tempo', 'This unit has the Fights First ability.'),
      ability('Hood', 'This unit has the Feel No Pain 4+ ability against psychic attacks.'),
    ],
  }),
  sheet('Staff', ['Infantry', 'Character'], {
    ...armed(gun),
    attachTo: ['Squad'],
    abilities: [ability('Drill', 'Ranged attacks made by this unit have [HEAVY].')],
  }),
  sheet('Shield Bearer', ['Infantry', 'Character'], { ...armed(gun), attachTo: ['Staff'] }),
  sheet('Scout Captain', ['Infantry', 'Character'], {
    attachTo: ['Squad', 'Staff', 'Rangers'],
    abilities: [
      ability(
        'Old Comrade',
        'When this model joins a BATTLELINE unit in the Declare Battle Formations step, it has the Infiltrators and Scouts 6" abilities for the whole battle.',
      ),
    ],
  }),
  sheet('Rangers', ['Infantry'], {
    ...armed(gun),
    abilities: [
      ability(
        'Pathfinders',
        'A CAPTAIN or CHARACTER model that joins this unit in the Declare Battle Formations step has the Scouts 7" ability for the whole battle.',
      ),
    ],
  }),
  sheet('Standard Bearers', ['Infantry'], {
    ...armed(gun),
    abilities: [ability('Standard', 'This unit has +1 OC.')],
  }),
  sheet('Helmsman', ['Infantry'], {
    ...armed(gun),
    composition: unit([
      model('Helmsman', [], {
        fill: true,
        fixedAbilities: [
          { name: 'Helm', text: 'Shines.' },
          { name: 'Icon', text: 'Waves.' },
        ],
      }),
    ]),
    abilities: [ability('Helm', 'Shines.'), { ...ability('Icon', 'Waves.'), wargearConditional: true }],
  }),
  sheet('Giant', ['Vehicle', 'Towering'], {
    weapons: [gun],
    abilities: [{ ...ability('Plates', 'Thick.'), wargearConditional: true }, ability('March')],
  }),
]
// Detachment E repeats the Strike of D in other capitals and spacing, which tests the removal of
// duplicates. Its last two stratagems exclude the Squad in two ways, by keyword and by unit.
stubFaction('space-marines', {
  units,
  armyRules: [
    { name: 'Oath', description: 'Pick one enemy unit.' },
    { name: 'Rank', description: 'Its bearer can be your Warlord.' },
  ],
  detachments: [
    {
      name: 'D',
      enhancements: cards,
      rules: [
        { name: 'March', description: 'Ranged attacks made by friendly INFANTRY units have [ASSAULT].' },
        { name: 'Keywords', description: 'When you muster, pick units that gain the Character keyword.' },
        { name: 'Charge', description: 'x', appliesTo: { keywords: ['Character'] } },
      ],
      stratagems: [strike('Strike', 'Hit  hard.')],
    },
    {
      name: 'E',
      stratagems: [
        strike('STRIKE', 'hit hard.'),
        strike('Alarm', 'Run.'),
        { ...strike('Not for squads', 'Hide.'), appliesTo: { excludeKeywords: ['Squad'] } },
        { ...strike('For the faction', 'Hide.'), appliesTo: { excludeUnits: ['Squad'] } },
      ],
    },
  ],
})

/**
 * Opens a unit as an entry of a roster. The datasheet comes from the registry, so the faction must
 * be stubbed first, and an entry without a datasheet throws. `more` is spread last and can
 * override any input.
 */
const listed = (roster: Roster, uid: string, more: Partial<UnitViewInput> = {}): UnitView => {
  const rosterUnit = roster.units.find((entry) => entry.uid === uid)
  const data = getFactionData('11e', 'space-marines')?.units.find((entry) => entry.id === rosterUnit?.unitId)
  if (!data) throw new Error(`no unit ${uid}`)
  return deriveUnitView({
    edition: '11e',
    factionId: 'space-marines',
    unit: data,
    roster,
    rosterUnit,
    ...more,
  })
}
/**
 * Opens a datasheet without a roster. A test can pass its own `unit` in `more`, which then
 * replaces the one found by name.
 */
const browsed = (name: string, more: Partial<UnitViewInput> = {}) => {
  const data = units.find((entry) => entry.name === name)
  if (!data) throw new Error(`no unit ${name}`)
  return deriveUnitView({ edition: '11e', factionId: 'space-marines', unit: data, ...more })
}
/**
 * The list order is Ancient, Captain, Squad, which differs from the order of roles in the view, so
 * the tests can tell that members are sorted by role.
 */
const led = army(
  [{ uid: 'Ancient', attachedToUid: 'Squad' }, { uid: 'Captain', attachedToUid: 'Squad' }, 'Squad'],
  {
    detachmentNames: ['D', 'E'],
  },
)
/**
 * Writes each row as its tag, name and members, leaving out what is missing: 'Army Oath' has no
 * members and 'Rites Captain' has no tag.
 */
const rowsOf = (view: UnitView) =>
  view.abilityRows.map((row) =>
    [row.tag, row.name, row.memberName ?? row.memberNames?.join('+')].filter(Boolean).join(' '),
  )
/**
 * Writes each weapon as its badge, name, strength, damage and keywords, with ranged weapons first.
 * The values are read after `buffWeapon`, so bonuses are included, as in '5 Blade S4 D1 Lance'.
 * `at` picks the member.
 */
const weaponsOf = (view: UnitView, at = 0) => {
  const { ranged, melee, badge, buffWeapon } = view.members[at]!.state
  return [...ranged, ...melee].map((row) => {
    const { weapon: shown } = buffWeapon(row)
    return `${badge(row) ?? '-'} ${shown.name} S${shown.s} D${shown.d} ${shown.keywords}`.trim()
  })
}

// ---- Datasheets opened outside a list ----

test('a datasheet opened outside a list shows all its weapons, but no rules or stratagems of a detachment', () => {
  const squad = browsed('Squad')
  expect(squad.members[0]?.state.ranged.map(({ name }) => name)).toEqual([
    'Rifle',
    'Rifle – focused',
    'Spare',
  ])
  // Profiles are rows, but weapons are counted once: three rows come from two weapons, because
  // both Rifle profiles belong to one.
  expect(squad.members[0]?.state.rangedCount).toEqual(new Set(['Rifle', 'Spare']))
  expect(rowsOf(squad)).toEqual(['Steady', 'Invulnerable Save', 'Army Oath'])
  expect(squad.detStratagems).toEqual([])
  // March has no text of its own and is named after a detachment rule, so it is missing here.
  // Plunging Fire is shown although the sheet doesn't print it, and the next line expects it to be
  // absent in 10e.
  expect(rowsOf(browsed('Giant'))).toEqual(['Plunging Fire', 'Wargear Plates'])
  expect(rowsOf(browsed('Giant', { edition: '10e' }))).not.toContain('Plunging Fire')
})

test('the units that a character can lead are shown as a note until it is attached or on the battlefield', () => {
  // The note keeps the text before the bullet list, so 'Only once.\n• Old' gives 'Only once.'
  expect(browsed('Captain').canLeadNote).toBe('Only once.')
  expect(rowsOf(browsed('Captain'))).not.toContain('Leader')
  expect(browsed('Ancient').canLeadNote).toContain('can never fight as a separate unit')
  // `settled` stands for a unit on the battlefield, where the same text moves from the note to a
  // row.
  const fielded = browsed('Captain', { settled: true })
  expect(fielded.abilityRows.find((row) => row.name === 'Leader')?.description).toBe('Only once.')
})

// ---- An attached unit ----

test.each([
  ['Squad', ['Infiltrators Scout Captain', 'Scouts 6" Scout Captain']],
  ['Staff', []],
  ['Rangers', ['Scouts 7" Scout Captain']],
])('some abilities of a character depend on the unit that it joins: %s', (host, abilities) => {
  // Squad is Battleline, so the character's own ability applies and gives Infiltrators and Scouts
  // 6". Staff is not, so nothing is added. Rangers isn't either, but its own ability gives Scouts
  // 7" to a character that joins it.
  const view = listed(army([{ uid: 'Scout Captain', attachedToUid: host }, host]), host)
  expect(rowsOf(view).filter((row) => /^(?:Infiltrators|Scouts)/.test(row))).toEqual(abilities)
})

test('an Enhancement can give its bearer an ability only while the bearer is attached to a unit', () => {
  const cloaked = { uid: 'Captain', enhancementName: 'Ranger Cloak' }
  // The same captain is viewed twice, and only the attachment differs, so the ability can only
  // depend on that.
  const [alone, attached] = [cloaked, { ...cloaked, attachedToUid: 'Squad' }].map((captain) =>
    rowsOf(listed(army([captain, 'Squad'], { detachmentNames: ['D'] }), 'Captain')),
  )
  expect(alone).not.toContain('Stealth')
  expect(attached).toContain('Stealth Captain')
})

test('an attached unit has the same view, whichever of its members is opened', () => {
  const view = listed(led, 'Ancient')
  expect(view.members.map(({ role, unit: { name } }) => `${role} ${name}`)).toEqual([
    'Leader Captain',
    'Support Ancient',
    'Bodyguard Squad',
  ])
  // The points of all members are added: 80 for the Captain, 50 for the Ancient and 100 for the
  // Squad make 230.
  expect(view).toMatchObject({ unitName: 'Squad', totalPoints: 230, settled: true })
  // An ability printed by two members becomes one row with both names. The 4+ save from Shield
  // reaches all three members, while the Squad's printed save keeps its own row. The Charge rule
  // needs the Character keyword, which the attached characters bring, and the rule about mustering
  // is left out.
  expect(rowsOf(view)).toEqual([
    'Steady Captain+Squad',
    'Rites Captain',
    'Shield Captain',
    'Leader Invulnerable Save 4+ Captain+Ancient+Squad',
    'Invulnerable Save Squad',
    'Army Oath',
    'Detachment March',
    'Detachment Charge',
    'Leader Captain',
    'Support Ancient',
  ])
  expect(listed(led, 'Squad').abilityRows).toEqual(view.abilityRows)
  // The two copies of Strike leave only the first one, spelled as in detachment D. The stratagem
  // that excludes the Squad by keyword is hidden, but the one that excludes it by unit stays.
  expect(view.detStratagems.map(({ name }) => name)).toEqual(['Alarm', 'For the faction', 'Strike'])
})

test('a character attached to a command squad joins the unit that the squad leads, and has what the squad gives "this unit"', () => {
  const bearer = { uid: 'Shield Bearer', attachedToUid: 'Staff' }
  const rifles = (roster: Roster) => {
    const view = listed(roster, 'Shield Bearer')
    return view.members.map(({ unit: { name } }, at) => `${name}: ${weaponsOf(view, at)[0]}`)
  }
  // Drill on the Staff gives its ranged weapons Heavy, and the rule must reach the bearer as well
  // as the Squad. No detachment is chosen, so Assault doesn't appear.
  const shown = ['Staff: 5 Rifle S4 D1 Heavy', 'Shield Bearer: 5 Rifle S4 D1 Heavy']
  expect(rifles(army([bearer, { uid: 'Staff', attachedToUid: 'Squad' }, 'Squad']))).toEqual([
    ...shown,
    'Squad: 5 Rifle S4 D1 Heavy',
  ])
  // Without the Squad only the two members matter, not their order, so both sides are sorted.
  expect(rifles(army([bearer, 'Staff'])).sort()).toEqual(shown.sort())
})

test('a squad without attached units gets the bonuses that its own abilities give to “this unit”', () => {
  const [bearers] = listed(army(['Standard Bearers']), 'Standard Bearers').members
  // The printed OC of 1 gets 1 from the unit's own Standard ability, without any attached unit.
  expect(bearers?.state.statBlocks.map((block) => block.stats.OC)).toEqual(['2'])
})

test('gear that is also an ability of the unit is listed once', () => {
  const { abilityRows, battlegear } = listed(army(['Helmsman']), 'Helmsman')
  const named = (name: string) => [...abilityRows, ...battlegear].filter((row) => row.name === name)
  // Both pieces of gear are also abilities on the sheet. Icon, whose ability is marked as
  // depending on wargear, is listed as battlegear; Helm stays an ability row.
  expect(battlegear.map(({ name }) => name)).toEqual(['Icon'])
  expect(named('Helm')).toHaveLength(1)
})

test("an ability that an Enhancement gives to the whole unit is not shown as its bearer's", () => {
  const roster = army([{ uid: 'Captain', attachedToUid: 'Squad', enhancementName: 'Beacon' }, 'Squad'])
  const view = listed(roster, 'Squad')
  // A grant to the whole unit is kept in `grantedAbilities` with its source, so a row under the
  // Captain would show it twice.
  expect(view.grantedAbilities).toMatchObject([{ ability: 'Deep Strike', source: 'Beacon' }])
  expect(rowsOf(view).filter((row) => row.includes('Deep Strike'))).toEqual([])
})

test('an attached unit shows which of its members have an ability: all of them, or only one', () => {
  const roster = army([{ uid: 'Judge', attachedToUid: 'Squad' }, 'Squad'])
  // The Judge prints Fights First, and Tempo extends it to the whole unit, which gives one row for
  // both members. Hood does the same for Feel No Pain. Rank is an army rule that only the Judge
  // has, so the row names the Judge.
  expect(rowsOf(listed(roster, 'Squad')).filter((row) => /First|Feel|Rank/.test(row))).toEqual([
    'Fights First Judge+Squad',
    'Leader Feel No Pain 4+ Judge+Squad',
    'Army Rank Judge',
  ])
})

test('what a character gives its unit ends when the character is destroyed', () => {
  // Member 2 is the Squad, after the Leader and the Support. Its last row is the Blade, since
  // melee weapons follow ranged ones.
  const melee = (view: UnitView) => weaponsOf(view, 2).at(-1)
  expect(melee(listed(led, 'Squad'))).toBe('5 Blade S4 D1 Lance')
  const fallen = listed(led, 'Squad', { destroyed: ['Captain::Captain'] })
  // The destroyed member stays in the view and is only marked as dead, so the positions of the
  // others don't shift.
  expect(fallen.members.map(({ dead }) => dead)).toEqual([true, false, false])
  expect(melee(fallen)).toBe('5 Blade S4 D1')
  expect(rowsOf(fallen)).not.toContain('Leader Invulnerable Save 4+ Captain+Ancient+Squad')
})

test('a character whose bodyguard is missing from the game data is shown on its own', () => {
  // The roster has an entry for the bodyguard, but no datasheet exists for it. The attachment is
  // then ignored, and the Captain is not treated as settled.
  const roster = army([{ uid: 'Captain', attachedToUid: 'Gone' }, 'Gone'])
  expect(listed(roster, 'Captain')).toMatchObject({ family: false, unitName: 'Captain', settled: false })
})

test('a note on granted keywords is shown with the members that have them', () => {
  const { members, grantedKeywords } = listed(led, 'Squad')
  const [first, ...others] = members
  // A ranged grant that belongs to one member, to contrast with Lance, which Rites gives to melee
  // weapons of the whole unit.
  const own = { keyword: 'Precision', kind: 'ranged' as const, source: 'Relic', from: 'Captain' }
  // The member is copied with the extra grant, and the view itself is left unchanged. `under` is
  // looked up by this same object, so the copy must be the one that is passed in.
  const holder = {
    ...first!,
    state: { ...first!.state, grantedKeywords: [...first!.state.grantedKeywords, own] },
  }
  const notes = (kind: 'ranged' | 'melee') => {
    const { foot, under } = grantNotePlacement([...grantedKeywords, own], [holder, ...others], kind)
    return {
      foot: foot.map(({ keyword }) => keyword),
      under: under.get(holder)?.map(({ keyword }) => keyword),
    }
  }
  // Lance is shared by the unit and goes to the foot. Precision is ranged, so nothing stands under
  // its holder in the melee table; in the ranged table it moves there and leaves the foot empty.
  expect(notes('melee')).toEqual({ foot: ['Lance'], under: undefined })
  expect(notes('ranged')).toEqual({ foot: [], under: ['Precision'] })
})

test('a unit gets no keywords from models that it doesn’t field', () => {
  const data = sheet('Hunters', ['Infantry'], {
    statlines: [stats],
    composition: unit([model('Hunter', [], { fill: true }), model('Wolf', [], { max: 1 })]),
    modelKeywords: [{ keyword: 'Beast', models: ['Wolf'] }],
  })
  // The wolves are optional, and their count is set directly in the composition. With 0 the Beast
  // row disappears, because no model that carries the keyword is fielded.
  const keywordsWith = (wolves: number) => {
    const comp = { counts: { Wolf: wolves }, weapons: {} }
    const roster = army([{ uid: 'Hunters', comp }])
    const input = { edition: '11e' as const, factionId: 'space-marines', unit: data, roster }
    return deriveUnitView({ ...input, rosterUnit: roster.units[0] }).modelKeywords
  }
  expect(keywordsWith(0)).toEqual([])
  expect(keywordsWith(1)).toEqual([{ keyword: 'Beast', models: ['Wolf'] }])
})

// ---- Weapons ----

const withCard = (enhancementName: string, crusade?: RosterUnit['crusade'], ofGuards = [blade]) => {
  // The unit has three models: one Hero and two Guards that fill the rest. Everyone has a Rifle,
  // but only the Hero is a Character and so bears the card. Detachment D adds Assault to the
  // ranged weapons through its March rule.
  const trooper = option('Rifle', { weapons: [gun] })
  const data = sheet('Heroes', ['Infantry', 'Character'], {
    statlines: [stats],
    weapons: [gun, ...new Set([blade, ...ofGuards])],
    pricing: [{ models: 3, points: 100 }],
    composition: unit([
      model('Hero', [group('Arm', [trooper])], { min: 1, max: 1, fixedWeapons: [blade] }),
      model('Guard', [group('Arm', [trooper])], { fill: true, fixedWeapons: ofGuards }),
    ]),
    modelKeywords: [{ keyword: 'Character', models: ['Hero'] }],
  })
  const roster = army([{ uid: 'Heroes', enhancementName, crusade }], { detachmentNames: ['D'] })
  return deriveUnitView({
    edition: '11e',
    factionId: 'space-marines',
    unit: data,
    roster,
    rosterUnit: roster.units[0],
  })
}

// Relic Rifle raises the Hero's strength from 4 to 5, so that rifle leaves the group of three.
// Tuned raises the damage of one rifle from 1 to 2 and labels it with the card's name. Old Pistol
// adds a weapon but changes no rifle, so all three stay together.
test.each([
  ['Relic Rifle', ['2 Rifle S4 D1 Assault', '1 Rifle (Hero) S5 D1 Assault', '3 Blade S4 D1']],
  ['Tuned', ['2 Rifle S4 D1 Assault', '1 Rifle (Tuned) S4 D2 Assault', '3 Blade S4 D1']],
  ['Old Pistol', ['1 Old pistol S4 D1 Assault', '3 Rifle S4 D1 Assault', '3 Blade S4 D1']],
])('the weapons of the bearer of %s are listed separately only if they differ', (name, rows) => {
  expect(weaponsOf(withCard(name))).toEqual(rows)
})

test('a Crusade weapon modification changes only one of a unit’s two mauls', () => {
  const crusade = crusadeCard({ honours: [{ kind: 'weapon-mod', weapon: 'Maul', mods: ['Brutal'] }] })
  // The Guards carry the two mauls and the Hero keeps the Blade. The first two rows, Rifle and
  // Blade, are skipped. Brutal raises one maul from strength 4 to 5, which splits the pair into
  // two rows of one.
  const [, , maul, modified] = weaponsOf(withCard('Beacon', crusade, [weapon('Maul', 'melee')]))
  expect([maul, modified]).toEqual(['1 Maul S4 D1', '1 Maul (Weapon Modifications) S5 D1'])
})

// The first three texts name weapons of the unit without a condition, and the clause about
// Ballistic Skill doesn't get in the way. The fourth limits the keywords to certain targets and
// the fifth to certain weapons, so neither gives anything.
test.each([
  ['Weapons of the unit have [LETHAL HITS].', 'Lethal Hits', 'Lethal Hits'],
  ['Ranged weapons of the unit have [HEAVY] and their Ballistic Skill is improved by 1.', 'Heavy', ''],
  ['Run.\n• Its melee attacks have [LANCE] and [PRECISION].', '', 'Lance,Precision'],
  ["The unit's melee attacks have [PRECISION] and [LANCE] against PSYKER units.", '', ''],
  ['[PSYCHIC] weapons have [LANCE].', '', ''],
])(
  'a choice made in the battle gives keywords only to the weapons that its text names: %s',
  (text, ranged, melee) => {
    const { state } = listed(army(['Squad']), 'Squad', {
      battleChoices: [{ rule: 'Oath', option: 'Fury', text }],
    }).members[0]!
    const [gunRow, bladeRow] = [state.ranged[0]!, state.melee[0]!]
    expect([gunRow, bladeRow].map((row) => state.buffWeapon(row).weapon.keywords.join())).toEqual([
      ranged,
      melee,
    ])
  },
)

// Keywords of the same kind keep one value: the higher number for Sustained Hits, the lower roll
// for Anti. Anti against another target is a different keyword, so both stay.
test.each([
  ['Sustained Hits 2', '[SUSTAINED HITS 1]', 'Sustained Hits 2'],
  ['Sustained Hits 1', '[SUSTAINED HITS 2]', 'Sustained Hits 2'],
  ['Anti-Infantry 4+', '[ANTI-INFANTRY 2+]', 'Anti-Infantry 2+'],
  ['Anti-Infantry 4+', '[ANTI-PSYKER 2+]', 'Anti-Infantry 4+,Anti-Psyker 2+'],
])('a weapon with %s that is given %s keeps the better value', (printed, given, shown) => {
  // The sheet is made for this test and replaces the Squad. Its Oath ability has the name of the
  // rule that the choice belongs to.
  const { state } = browsed('Squad', {
    unit: sheet('Guns', ['Infantry'], {
      weapons: [{ ...gun, keywords: [printed] }],
      abilities: [ability('Oath')],
    }),
    battleChoices: [{ rule: 'Oath', option: 'Fury', text: `Weapons of the unit have ${given}.` }],
  }).members[0]!
  expect(state.ranged.map(({ keywords }) => keywords.join())).toEqual([shown])
})

// A lower roll is better, so a 6+ leaves the printed 5+ in place. The last text gives its save
// only near an objective, so it isn't counted either. The first two show that a save inside a
// bullet point is found.
test.each([
  ['While it runs:\n• It has a 4+ invulnerable save.\n• It can charge.', '4+'],
  ['It does this for your units:\n• Their models have a 4+ invulnerable save.', '4+'],
  ['This unit has a 6+ invulnerable save.', '5+'],
  ['Models in the unit have a 4+ invulnerable save.', '5+'],
  ['It has a 4+ invulnerable save if it is near an objective.', '5+'],
])('a choice made in the battle can improve an invulnerable save of 5+: %s', (text, save) => {
  const { state } = listed(army(['Squad']), 'Squad', {
    battleChoices: [{ rule: 'Oath', option: 'Fury', text }],
  }).members[0]!
  expect(invulnFromRows(state.abilityRows)).toBe(save)
})

test('weapons and characteristics changed by a twist or a chosen option are shown with its name', () => {
  // Haste and Health are both limited to Battleline, which only the Squad has. `ofUnits` makes the
  // difference: Health then covers the whole attached unit, while Haste stays with the member that
  // has the keyword.
  const view = listed(led, 'Squad', {
    twist: 'Night Fighting',
    battleChoices: [
      { rule: 'Oath', option: 'Fury', text: 'Hit.', weaponDelta: { s: 2 }, weaponScope: { kind: 'ranged' } },
      { rule: 'Other', option: 'Not theirs', text: '' },
      {
        rule: 'Pace',
        option: 'Haste',
        text: 'Run.',
        scoped: true,
        scope: { keywords: ['Battleline'] },
        statDelta: { M: 2 },
      },
      {
        rule: 'Vigour',
        option: 'Health',
        text: 'Live.',
        scoped: true,
        scope: { keywords: ['Battleline'] },
        ofUnits: true,
        statDelta: { T: 3 },
      },
    ],
  })
  const squad = view.members[2]!.state
  // The twist cuts the range from 24" to 18", and Fury raises the strength from 4 to 6. The
  // sources name both, in that order.
  expect(squad.buffWeapon(squad.ranged[0]!)).toMatchObject({
    weapon: { range: '18"', s: '6' },
    boosts: { range: 'down', s: 'up' },
    sources: ['Night Fighting', 'Fury'],
  })
  expect(squad.statBlocks[0]).toMatchObject({ stats: { M: '8"' }, notes: ['Haste', 'Health'] })
  // The Captain keeps the printed 6" because Haste doesn't reach characters without Battleline,
  // but Health is noted.
  expect(view.members[0]!.state.statBlocks[0]).toMatchObject({ stats: { M: '6"' }, notes: ['Health'] })
  // Other rows are allowed here; the check is that each active choice names the members that it
  // reaches.
  expect(rowsOf(view)).toEqual(
    expect.arrayContaining(['Active Fury Captain+Ancient+Squad', 'Active Haste Squad']),
  )
})
