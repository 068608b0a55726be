/*
 * Checks how imported army lists are matched with the game data, from the choice of faction down
 * to the loadout of a squad. Input takes one of two routes: a hand-made `ParsedArmy`, mostly
 * through `match`, or list text that goes through `parseArmy` first. Both end in `matchArmy`,
 * whose result is checked directly, through the reports of unread and surplus names, or as a
 * finished roster. Two tests skip all this and give `buildLoadout` a small made-up datasheet. The
 * other expectations name real units, detachments and points, so they have to agree with the game
 * data.
 */
import { expect, test } from 'vitest'
import { datasheet, group, model, stubTenthEdition, unit, weapon } from '@/w40k/data/testing'
import { buildImportedRoster } from './importedRoster'
import { buildLoadout } from './loadout/buildLoadout'
import { matchArmy, surplusWargear, unrecognisedNames } from './matchArmy'
import { parseArmy } from './parseArmy'
import { emptyArmy, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { addWeaponTokens } from './weaponTokens'

/**
 * `more` is spread last, so a test can replace the Orks with another faction. The edition is
 * fixed: a test for another one has to call `matchArmy` itself.
 */
const match = (more: Partial<ParsedArmy>, ...units: ParsedUnit[]) =>
  matchArmy({ ...emptyArmy(), factionName: 'Orks', units, ...more }, '11e')

// The first two rows keep `factionName: 'Orks'` from `match`, so they also show that candidates
// are tried before that name. An exact faction name wins; without one, the candidates are tried
// from last to first, which takes "Adeptus Astartes" before "Imperium".
test.each([
  [{ factionCandidates: ['Imperium', 'Adeptus Astartes', 'Blood Angels'] }, 'blood-angels'],
  [{ factionCandidates: ['Imperium', 'Adeptus Astartes'] }, 'space-marines'],
  [{ factionName: 'T’au Empire' }, 'tau-empire'],
  [{ factionName: 'Necron' }, 'necrons'],
  [{ factionName: 'Ork' }, undefined],
  [{ factionName: 'The' }, undefined],
])('the faction of %j is %s', (army, id) => {
  expect(match({ ...army }).factionId).toBe(id)
})

// A declared limit is only clamped, so 2003 becomes 2005 and 25000 becomes 20000. An undeclared
// one snaps to a usual size: 1850 to 2000, 750 to 500, and a missing one to 2000. The game type
// `kotc` has its own fixed limit, whatever the list says.
test.each([
  [{ pointsLimit: 2003, pointsLimitDeclared: true as const }, 2005],
  [{ pointsLimit: 25000, pointsLimitDeclared: true as const }, 20000],
  [{ pointsLimit: 1850 }, 2000],
  [{ pointsLimit: 750 }, 500],
  [{}, 2000],
  [{ gameType: 'kotc' as const, pointsLimit: 2000 }, 600],
])('a list with %j is imported with a points limit of %d', (army, limit) => {
  expect(match(army).pointsLimit).toBe(limit)
})

test('names that were split at a comma are joined again', () => {
  // Each name is tried together with the next one before it is tried alone. "Alien Hunters" would
  // also match by itself as a short form, but then "Ordo Xenos" would be left over.
  const agents = { factionName: 'Imperial Agents', detachments: ['Ordo Xenos', 'Alien Hunters'] }
  expect(match(agents).detachmentNames).toEqual(['Ordo Xenos, Alien Hunters'])
  const sisters = match(
    { factionName: 'Adepta Sororitas' },
    { name: 'Canoness', enhancement: 'Through Suffering, Strength (+20 pts)' },
  )
  expect(sisters.units[0]?.enhancementName).toBe('Through Suffering, Strength')
})

test('daemons of a legion are its own units, even if the list has them among its allies', () => {
  stubTenthEdition('world-eaters', 'chaos-daemons')
  const units = [{ name: 'Bloodletters', points: 90, allied: true as const }]
  // `matchArmy` is called directly because `match` is tied to the 11th edition.
  const army = { ...emptyArmy(), factionName: 'World Eaters', detachments: ['Khorne Daemonkin'], units }
  const [found] = matchArmy(army, '10e').units
  expect([found?.points, found?.alliedFactionId]).toEqual([90, undefined])
})

test('an Enhancement among the wargear is found, even if the same list is matched again', () => {
  const army: ParsedArmy = {
    ...emptyArmy(),
    factionName: 'Orks',
    detachments: ['War Horde'],
    units: [{ name: 'Warboss', points: 125, weapons: [{ name: 'Follow Me Ladz', count: 1, line: 1 }] }],
  }
  const first = matchArmy(army, '11e')
  // The listed 125 points include the Enhancement, so 100 remain for the Warboss himself.
  expect(first.units[0]).toMatchObject({ enhancementName: 'Follow Me Ladz', points: 100 })
  // Matching must leave its input as it was. If it took the Enhancement out of `weapons` in place,
  // the second run would no longer find it there.
  expect(matchArmy(army, '11e')).toEqual(first)
})

test('a weapon that shares its name with an Enhancement stays a weapon', () => {
  const weapons = [{ name: 'Storm of Whispers', count: 1, line: 1 }]
  // The detachment is given because Enhancements are looked up by detachment. The name could
  // therefore be read either way, and the unit's own weapon has to win.
  const { units } = match(
    { factionName: 'Aeldari', detachments: ['Devoted of Ynnead'] },
    { name: 'Yvraine', weapons },
  )
  expect(units[0]?.enhancementName).toBeUndefined()
})

// Both rows have the same 120 points, so only the number of rifles can make the difference: three
// mean the first size, six the second.
test.each([
  ['Space Marines', 'Outrider Squad', 120, '3x Twin bolt rifle', 0],
  ['Space Marines', 'Outrider Squad', 120, '6x Twin bolt rifle', 1],
])(
  '%s: if the points are misleading, the listed wargear decides the size of a %s',
  (factionName, name, points, gear, tierIndex) => {
    const unit: ParsedUnit = { name, points }
    // This adds the wargear to `unit` itself, so it has to run before the unit is matched.
    addWeaponTokens(unit, gear)
    expect(match({ factionName }, unit).units[0]?.tierIndex).toBe(tierIndex)
  },
)

test('only units that no faction has are reported as unmatched', () => {
  const { units, unmatched } = match(
    {},
    { name: 'Boyz' },
    { name: 'Nobody' },
    { name: 'The' },
    { name: 'Canoness' },
    {
      name: 'Big Stompy',
      weapons: ['Deffstorm mega-shoota', 'Klaw of Gork'].map((name) => ({ name, count: 1 })),
    },
  )
  // Unmatched units keep their place, with no name, so the indexes still follow the input. "Big
  // Stompy" matches no datasheet by name and is identified by its two weapons.
  expect(units.map((unit) => unit.unitName)).toEqual(['Boyz', undefined, undefined, 'Canoness', 'Gorkanaut'])
  // The Canoness isn't an Ork unit, but is still found in her own faction and marked as coming
  // from there.
  expect(units[3]?.alliedFactionId).toBe('adepta-sororitas')
  expect(unmatched).toEqual(['Nobody', 'The'])
})

test('models that differ by their weapons are counted as in the list', () => {
  const army = (text: string) => matchArmy(parseArmy(text).army, '11e').units[0]?.comp?.counts
  const warriors = `+ FACTION KEYWORD: Necrons
20x Necron Warriors (190 pts)
• 12x Necron Warrior with gauss flayer: 12 with Close combat weapon, Gauss flayer
• 8x Necron Warrior with gauss reaper: 8 with Close combat weapon, Gauss reaper`
  expect(army(warriors)).toEqual({ 'Warrior w/ gauss flayer': 12, 'Warrior w/ gauss reaper': 8 })
  // The eviscerator and the plasma pistol belong to two different models.
  const berzerkers = `+ FACTION KEYWORD: World Eaters
10x Khorne Berzerkers (170 pts)
• 1x Khorne Berzerker Champion: Chainblade, Bolt pistol
• 7x Khorne Berzerker: Chainblade, Bolt pistol
• 1x Khorne Berzerker: Khornate eviscerator, Bolt pistol
• 1x Khorne Berzerker: Chainblade, Plasma pistol`
  // Added up, the list has 9 chainblades, 9 bolt pistols, 1 eviscerator and 1 plasma pistol. Those
  // totals would also fit a single model with both special weapons, so the counts have to come
  // from the separate lines. The Champion's count isn't checked here.
  expect(army(berzerkers)).toMatchObject({
    'Khorne Berzerker': 7,
    'Khorne Berzerker w/ eviscerator and bolt pistol': 1,
    'Khorne Berzerker w/ chainblade and plasma pistol': 1,
  })
})

test('misspelt detachments and Enhancements are found, and unknown ones are reported', () => {
  const read = (lines: string, pick: string) => {
    const text = `Steel (1000 points)\n\nSpace Marines\nUltramarines\n${lines}\n\nCaptain (80 points)\n• Enhancement: ${pick}`
    const matched = matchArmy(parseArmy(text).army, '11e')
    const { detachmentNames, units } = matched
    return { detachmentNames, pick: units[0]?.enhancementName, unread: unrecognisedNames(matched) }
  }
  // "Strike Force" gives the size of the game and "Ultramarines" stands for the faction, so
  // neither is reported as unread.
  expect(read('Strike Force (2000 points)\nGladius Taskforce', 'Artificer Armor')).toEqual({
    detachmentNames: ['Gladius Task Force'],
    pick: 'Artificer Armour',
    unread: [],
  })
  // Names from the header come before those of units. A unit's unread names lose their points and
  // get the unit's name in brackets.
  expect(read('Shiny Host (3 Detachment Points)\nMy remark', 'Sword of Nothing (+10 pts)')).toEqual({
    detachmentNames: [],
    pick: undefined,
    unread: ['Shiny Host', 'My remark', 'Sword of Nothing (Captain)'],
  })
})

// Such lines are kept from the search for misspelt names only. An exact detachment name is looked
// up first, so it is found in any case.
test.each([
  ['Chaos\nChaos Daemons\nBlood Legion', ['Blood Legion']],
  ['Orks\nWar Horde\n2x Boyz', ['War Horde']],
])('a line of the header that means something else isn’t taken for a detachment: %j', (head, detachments) => {
  const text = `Mine (1000 points)\n\n${head}\n\nBATTLELINE\n\nBoyz (80 points)`
  expect(matchArmy(parseArmy(text).army, '11e').detachmentNames).toEqual(detachments)
})

// "Green Tide" is also a detachment. It counts as the list's name only if the faction follows it
// and another detachment is found below. Otherwise it stays a detachment, and the name is made up
// from the faction and the first detachment: "Orks · Green Tide".
test.each([
  ['Green Tide\nOrks - War Horde', 'Green Tide', ['War Horde']],
  ['Green Tide\nOrks - War Horde (2000 points)', 'Green Tide', ['War Horde']],
  ['Green Tide\nOrks\nWar Horde\nStrike Force (2000 points)', 'Green Tide', ['War Horde']],
  ['Green Tide\nOrks', 'Orks · Green Tide', ['Green Tide']],
  ['Orks\nGreen Tide\nWar Horde', 'Orks · Green Tide', ['Green Tide', 'War Horde']],
  ['Monsters (2000 points)\nOrks\nWar Horde', 'Monsters', ['War Horde']],
  ['Green + Tide\nOrks\nWar Horde', 'Green + Tide', ['War Horde']],
  ['Green – Tide - Orks - War Horde (2000 points)', 'Green – Tide', ['War Horde']],
])('a list may be named like a detachment or a heading: %j', (head, name, detachmentNames) => {
  const matched = matchArmy(parseArmy(`${head}\n\nBoyz (80 points)\n\nNobz (100 points)`).army, '11e')
  // The empty `unmatched` shows that no part of the header was taken for a unit.
  expect(matched).toMatchObject({ name, factionId: 'orks', detachmentNames, unmatched: [] })
})

test('only one unit is the Warlord, and leaders join the squad that they can lead', () => {
  // Every member claims to be the Warlord and is in the same group, so the roster has to settle
  // both questions.
  const member = (name: string, attachKind: ParsedUnit['attachKind']): ParsedUnit => ({
    name,
    attachKind,
    groupId: 1,
    warlord: true,
  })
  const matched = match(
    {},
    member('Nobody', 'leader'),
    member('Warboss', 'leader'),
    member('Boyz', 'bodyguard'),
  )
  // "Nobody" has no datasheet and is left out of the roster, so the Warboss comes first and is the
  // one who stays Warlord.
  const [boss, boyz] = buildImportedRoster(matched)!.units
  expect(boss).toMatchObject({ warlord: true, attachedToUid: boyz!.uid })
  expect(boyz?.warlord).toBeUndefined()
  // Without a known faction there is no roster at all.
  expect(buildImportedRoster(match({ factionName: 'Nobody' }))).toBeUndefined()
})

test('if a list leaves out the pistols that all models have, the sergeant’s isn’t replaced by an unlisted gun', () => {
  const composition = unit([
    model('Sergeant', [group('Gun', ['Pistol', 'Rifle'])], { min: 1, max: 1 }),
    model('Trooper', [], { fill: true, fixedWeapons: [weapon('Pistol')] }),
  ])
  // Three models would carry three pistols, but the list names one. If the two Troopers' fixed
  // pistols used it up, none would be left for the Sergeant, and he would get the rifle that
  // nobody listed.
  const built = buildLoadout(datasheet('x', { composition }), { weapons: [{ name: 'Pistol', count: 1 }] }, 3)
  expect(built?.comp.weapons).toEqual({ Sergeant: { Pistol: 1 } })
})

test('a shield that the champion always has isn’t taken for a choice of the veterans', () => {
  const arms = group('Arms', ['Shield', 'Boltgun', 'Power fist'])
  const composition = unit([
    model('Champion', [], { min: 1, max: 1, fixedAbilities: [{ name: 'Shield', text: 'Saves.' }] }),
    model('Veteran', [arms], { fill: true }),
  ])
  const weapons = ['Shield', 'Boltgun', 'Power fist'].map((name) => ({ name, count: 1 }))
  // The Champion accounts for the one listed shield. That leaves two weapons for the two Veterans;
  // a shield among their choices would push one of them out.
  const built = buildLoadout(datasheet('x', { composition }), { weapons }, 3)
  expect(built?.comp.weapons).toEqual({ Veteran: { Boltgun: 1, 'Power fist': 1 } })
})

test('an Overlord gets the Resurrection Orb that the list names as his only wargear', () => {
  const overlord = { name: 'Overlord', weapons: [{ name: 'Resurrection Orb', count: 1 }] }
  // The Orb would show up in one of the two reports if it were unknown or not allowed, so both
  // have to be empty.
  const matched = match({ factionName: 'Necrons' }, overlord)
  expect([...unrecognisedNames(matched), ...surplusWargear(matched)]).toEqual([])
})

test('wargear that is listed more often than the unit can have it is reported as surplus, not as unknown', () => {
  const weapons = [
    { name: 'Kustom mega-blasta', count: 3 },
    { name: 'Shiny thing', count: 1 },
  ]
  const matched = match({ factionName: 'Orks' }, { name: 'Deffkoptas', weapons })
  // Of the three listed blastas the squad can have one, so two are surplus. A name that the game
  // data doesn't know goes only to the unread names.
  expect([unrecognisedNames(matched), surplusWargear(matched)]).toEqual([
    ['Shiny thing (Deffkoptas)'],
    ['2× Kustom mega-blasta (Deffkoptas)'],
  ])
})

test('a squad that is listed with one boltgun too few doesn’t get a shotgun instead', () => {
  const weapons = [
    { name: 'Boltgun', count: 3 },
    { name: 'Missile Launcher', count: 1 },
  ]
  const [scouts] = match({ factionName: 'Space Marines' }, { name: 'Scout Squad', models: 5, weapons }).units
  // Four weapons are listed for five models. The gap is filled with a fourth boltgun, one for the
  // Sergeant and three for the Scouts, rather than with a gun that isn't in the list.
  expect(scouts?.comp?.weapons).toMatchObject({
    'Scout Sergeant': { Boltgun: 1 },
    Scout: { Boltgun: 3, 'Missile launcher': 1 },
  })
})
