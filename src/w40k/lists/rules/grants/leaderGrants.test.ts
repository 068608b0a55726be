/*
 * Checks the whole path from the text of an ability to the grants of a unit: normalising the
 * lead-in, splitting effects, reading each kind of grant, replacing some by hand-written entries
 * and combining several characters. Most cases are rows of tables that run one ability text
 * through all five leader functions and compare the combined result. Two kinds of datasheet recur,
 * one that can lead and one that can't, because rules about "this unit" are read only on the
 * first. The readers cache by text for the whole run, so expectations that reuse a text also check
 * that the cache keeps different situations apart.
 */
import { expect, test } from 'vitest'
import { sheet } from '../testing'
import { effectClauses, foldLead } from './grantClauses'
import {
  donorAsEquipped,
  donorWithEnhancement,
  familySaveGrants,
  familyStatGrants,
  grantHoldsFor,
  leaderAbilityGrants,
  leaderKeywordGrants,
  leaderSaveGrants,
  leaderStatGrants,
  leaderWeaponGrants,
  ownUnitGrants,
} from './leaderGrants'

const lead = 'While this model leads a unit, '
/**
 * The Character keyword together with `attachTo` makes confersAsUnit true, so rules about "this
 * unit" are read. A squad has neither, and only its rules about leading count.
 */
const leader = (...texts: string[]) => sheet('Captain', ['Character'], { attachTo: ['Squad'] }, ...texts)
const squad = (...texts: string[]) => sheet('Squad', ['Infantry'], {}, ...texts)

/** All grants of a datasheet, without `source`, `from` and `text`. */
const given = (datasheet: Parameters<typeof leaderStatGrants>[0]) =>
  [
    leaderWeaponGrants(datasheet),
    leaderAbilityGrants(datasheet),
    leaderKeywordGrants(datasheet),
    leaderSaveGrants(datasheet),
    leaderStatGrants(datasheet),
  ]
    .flat()
    .map(({ source, from, ...grant }) => {
      // Only saves carry `text`. The rest pattern has already made a new object, so deleting the
      // field doesn't touch the grant that the reader keeps in its cache.
      if ('text' in grant) Reflect.deleteProperty(grant, 'text')
      return grant
    })

// Columns: the name of the case, the sentence, its normalised text and the name of the led unit.
// The last is undefined where no particular unit is named, and also where lower-case words such as
// "ember guard" aren't taken for a name. In that case the sentence stays exactly as it was.
test.each<[string, string, string, string | undefined]>([
  [
    'the name of the led unit is taken out',
    'While this unit is leading an Ember-Guard Veteran’s Squad unit, it has X.',
    `${lead}it has X.`,
    "Ember-Guard Veteran's Squad",
  ],
  [
    'lower-case words aren’t taken for the name of a unit',
    'While this model leads an ember guard unit, X.',
    'While this model leads an ember guard unit, X.',
    undefined,
  ],
  [
    'the unit this model leads',
    'Models in the unit this model leads have the Stealth ability.',
    `${lead}models in that unit have the Stealth ability.`,
    undefined,
  ],
  [
    'a sentence about “more Move” keeps its wording',
    'Models in the unit this model leads have 2" more Move.',
    'Models in the unit this model leads have 2" more Move.',
    undefined,
  ],
  [
    'an ability that belongs to every model',
    'The Feel No Pain 5+ ability, against Psychic Attacks, and mortal wounds, belongs to every model in a unit this model leads.',
    `${lead}every model in that unit has the Feel No Pain 5+ ability against Psychic Attacks and mortal wounds.`,
    undefined,
  ],
  ['the bearer of wargear', 'While the bearer leads a unit, X.', `${lead}X.`, undefined],
])('the beginning of a rule about leading is normalised: %s', (_, sentence, text, leads) => {
  // `leads` is left out of the expected object instead of being set to undefined, as the readers
  // do with their optional fields.
  expect(foldLead(sentence)).toEqual({ text, ...(leads ? { leads } : {}) })
})

// The first string of a row is the sentence, and the others are the clauses expected from it, in
// order.
test.each([
  [
    'models in that unit have the Stealth ability and have a 5+ invulnerable save.',
    'models in that unit have the Stealth ability.',
    'models in that unit have a 5+ invulnerable save.',
  ],
  [
    'add 1 to the Toughness characteristic of models in that unit and models in that unit have the Stealth ability.',
    'add 1 to the Toughness characteristic of models in that unit.',
    'models in that unit have the Stealth ability.',
  ],
  [
    'weapons equipped by models in that unit have [LANCE], and improve by 1 the Damage characteristic of weapons equipped by models in that unit.',
    'weapons equipped by models in that unit have [LANCE].',
    'improve by 1 the Damage characteristic of weapons equipped by models in that unit.',
  ],
])('a sentence with two effects is split into two clauses: %s', (text, ...clauses) => {
  // The lead-in goes before the sentence and before each expected clause. Every clause must repeat
  // it, since the readers look at one clause at a time and would otherwise not know that the
  // second effect is about a led unit.
  expect(effectClauses(lead + text)).toEqual(clauses.map((clause) => lead + clause))
})

// Rows with an empty list are as important as the others: they show wording that must not be half
// read, such as keywords joined by a comma, a list with one unknown ability, or a keyword in lower
// case. Deltas are signed by the printed number, not by whether it helps: improving Leadership by
// 1 gives Ld -1, a bonus of 1 to Hit gives skill -1, and better Armour Penetration gives ap -1,
// while Objective Control rises by +1.
test.each<[string, object[]]>([
  [
    `${lead}weapons equipped by models in that unit have the [LETHAL HITS] and [SUSTAINED HITS 1] abilities.`,
    [{ keyword: 'Lethal Hits' }, { keyword: 'Sustained Hits 1' }],
  ],
  [`${lead}weapons equipped by models in that unit have [LETHAL HITS], [LANCE].`, []],
  [
    `${lead}ranged weapons equipped by models in that unit have [IGNORES COVER].`,
    [{ keyword: 'Ignores Cover', kind: 'ranged' }],
  ],
  [
    'While this model leads an Ember Guard unit, models in that unit have the Fights First and Scouts 6" abilities.',
    [
      { ability: 'Fights First', leads: 'Ember Guard' },
      { ability: 'Scouts 6"', leads: 'Ember Guard' },
    ],
  ],
  [`${lead}each model in that unit has the Oath Of Moment ability.`, [{ ability: 'Oath Of Moment' }]],
  [`${lead}models in that unit have the Stealth and Oath abilities.`, []],
  [`${lead}models in that unit have the FLY keyword.`, [{ keyword: 'Fly' }]],
  [`${lead}models in that unit have the fly keyword.`, []],
  [`${lead}models in that unit have the GRAVIS keyword.`, []],
  [
    `${lead}models in that unit have a save characteristic of 3+ and a 4+ invulnerable save.`,
    [{ save: 'invuln', value: 4 }, { statSet: { Sv: 3 } }],
  ],
  [`${lead}models in that unit have a Save characteristic of 2+.`, [{ statSet: { Sv: 2 } }]],
  [`${lead}models in that unit have a Move of 10" and move through terrain.`, [{ statSet: { M: 10 } }]],
  [
    `${lead}models in that unit have a 5+ invulnerable save against ranged attacks.`,
    [{ save: 'invuln', value: 5, scope: 'ranged', qualified: true }],
  ],
  [
    `${lead}models in that unit have the Feel No Pain 5+ ability, or the Feel No Pain 4+ ability instead if that unit has the Gravis keyword.`,
    [
      { save: 'fnp', value: 5 },
      { save: 'fnp', value: 4, leads: 'Gravis' },
    ],
  ],
  [
    `${lead}models in that unit have the Feel No Pain 4+ ability against psychic attacks and mortal wounds.`,
    [{ save: 'fnp', value: 4, qualified: true, against: ['psychic', 'mortal'] }],
  ],
  [
    `${lead}models in that unit have the Feel No Pain 4+ ability against ranged attacks.`,
    [{ save: 'fnp', value: 4, qualified: true }],
  ],
  [`${lead}add 1 to the Toughness characteristic of models in that unit.`, [{ statDelta: { T: 1 } }]],
  [`${lead}add 1 to the Leadership characteristic of models in that unit.`, []],
  [
    `${lead}improve the Leadership and Objective Control characteristics of models in that unit by 1.`,
    [{ statDelta: { Ld: -1, OC: 1 } }],
  ],
  [
    `${lead}add 1 to the Hit roll each time a model in that unit makes a melee attack.`,
    [{ weaponDelta: { skill: -1 }, weaponScope: { kind: 'melee' } }],
  ],
  [
    `${lead}add 1 to the Strength and Attacks characteristics of Melta weapons equipped by models in that unit.`,
    [{ weaponDelta: { s: 1, a: 1 }, weaponScope: { keywords: ['Melta'] } }],
  ],
  [
    `${lead}add 1 to the Attacks characteristic of Storm Bolter weapons equipped by models in that unit.`,
    [{ weaponDelta: { a: 1 }, weaponScope: { names: ['Storm Bolter'] } }],
  ],
  [`${lead}add 1 to the Attacks characteristic of heavy weapons equipped by models in that unit.`, []],
  [
    `${lead}improve by 1 the Armour Penetration characteristic of melee weapons equipped by models in that unit.`,
    [{ weaponDelta: { ap: -1 }, weaponScope: { kind: 'melee' } }],
  ],
  [
    `${lead}ranged weapons equipped by models in that unit add 1 to the Attacks characteristic.`,
    [{ weaponDelta: { a: 1 }, weaponScope: { kind: 'ranged' } }],
  ],
  [
    `${lead}melee attacks made by that unit have +1 AP.`,
    [{ weaponDelta: { ap: -1 }, weaponScope: { kind: 'melee' } }],
  ],
  ['Models in the unit this model leads have 2" more Move.', [{ statDelta: { M: 2 } }]],
  [
    `${lead}add 2" to the Move characteristic of models in that unit, and that unit can shoot after it Advanced.`,
    [{ statDelta: { M: 2 } }],
  ],
  [
    `${lead}add 2" to the Move characteristic of models in that unit, and it shoots better each time it moves.`,
    [],
  ],
  [
    `${lead}add 1 to the Toughness characteristic of bodyguard models in that unit.`,
    [{ bodyguardOnly: true, statDelta: { T: 1 } }],
  ],
  [
    'If this model was attached to a unit at the start of the battle, for the rest of the battle, add 1 to the Wounds characteristic of models in that unit.',
    [{ wholeBattle: true, statDelta: { W: 1 } }],
  ],
])('rules about leading are read on any datasheet: %s', (text, grants) => {
  // A squad can't lead, which shows that rules with a leading phrase don't depend on the
  // datasheet. The grants are compared in the order in which `given` joins the kinds, not in that
  // of the text: the row with a 3+ Save and a 4+ invulnerable save expects the invulnerable save
  // first, since saves come before stats.
  expect(given(squad(text))).toEqual(grants)
})

const ofUnit = { unitScoped: true }

// Each grant here must carry `unitScoped`, which says that it also holds while the character is
// alone. The row that begins "Whether or not this model leads a unit" belongs here too, as its
// condition is none.
test.each<[string, object[]]>([
  [
    'Ranged attacks made by this unit have [LETHAL HITS] and [LANCE].',
    [
      { keyword: 'Lethal Hits', kind: 'ranged', ...ofUnit },
      { keyword: 'Lance', kind: 'ranged', ...ofUnit },
    ],
  ],
  [
    'This unit has the Stealth and Deep Strike abilities.',
    [
      { ability: 'Stealth', ...ofUnit },
      { ability: 'Deep Strike', ...ofUnit },
    ],
  ],
  [
    'This unit has:\n• Stealth.\n• Deep Strike.',
    [
      { ability: 'Stealth', ...ofUnit },
      { ability: 'Deep Strike', ...ofUnit },
    ],
  ],
  ['This unit has the FLY keyword.', [{ keyword: 'Fly', ...ofUnit }]],
  ['A 4+ invulnerable save protects this unit.', [{ save: 'invuln', value: 4, ...ofUnit }]],
  [
    'Against mortal wounds, this unit has Feel No Pain 5+.',
    [{ save: 'fnp', value: 5, qualified: true, against: ['mortal'], ...ofUnit }],
  ],
  ['This unit has +1 Sv.', [{ statDelta: { Sv: -1 }, ...ofUnit }]],
  [
    'Melee attacks made by this unit have +1 AP.',
    [{ weaponDelta: { ap: -1 }, weaponScope: { kind: 'melee' }, ...ofUnit }],
  ],
  [
    'Whether or not this model leads a unit, add 1 to the Strength characteristic of ranged weapons equipped by models in this unit.',
    [{ weaponDelta: { s: 1 }, weaponScope: { kind: 'ranged' }, ...ofUnit }],
  ],
])('rules about "this unit" are read only on a datasheet that can lead: %s', (text, grants) => {
  expect(given(leader(text))).toEqual(grants)
  // The same text is read a second time with `unitRules` off. This would return the grants found
  // just before if the reader's cache key didn't include that flag.
  expect(given(squad(text))).toEqual([])
})

test('an ability’s rules about "this unit" are ignored if an earlier sentence contains a condition, such as "while"', () => {
  // One ability, one characteristic and one save, so that three different readers are tested with
  // the same text.
  const rules =
    'This unit has the Stealth ability. This unit has +1 OC. A 5+ invulnerable save protects this unit.'
  expect(given(leader(rules))).toHaveLength(3)
  // The added sentence has nothing to do with the rules, but its "while" stands before all three
  // of them, and that is enough for each to be dropped. The readers prefer to miss a rule rather
  // than to apply a conditional one without its condition.
  expect(given(leader(`While it rains, nothing happens. ${rules}`))).toEqual([])
})

test('an Enhancement’s text gives abilities, saves and keywords; changes of characteristics come from the card’s data', () => {
  // The first three sentences are about the equipped model's own unit and give `unitScoped`
  // grants. The last two need the model to lead, so Stealth comes without that flag, and the
  // Toughness bonus must not appear in the result.
  const text =
    "Models in the equipped model's unit have the Thunder keyword. Models in the equipped model's unit have a 5+ invulnerable save. Models in the equipped model's unit have the Infiltrators ability. While the equipped model leads a unit, models in that unit have the Stealth ability. While the equipped model leads a unit, add 1 to the Toughness characteristic of models in that unit."
  const character = donorWithEnhancement(leader(), {
    name: 'Relic',
    text,
    grantsKeywords: ['Thunder'],
  })
  const save = { save: 'invuln', value: 5, ...ofUnit }
  const abilities = [{ ability: 'Infiltrators', ...ofUnit }, { ability: 'Stealth' }]
  expect(given(character)).toEqual([...abilities, { keyword: 'Thunder', ...ofUnit }, save])
  // Without `grantsKeywords`, nothing vouches for Thunder, and the keyword disappears while the
  // other grants stay. The description is the same as before, so this also depends on the card's
  // keywords being part of the cache key.
  expect(given(donorWithEnhancement(leader(), { name: 'Relic', text }))).toEqual([...abilities, save])
})

test('an ability of wargear applies only if the character carries that wargear', () => {
  const plain = leader(`${lead}models in that unit have the Stealth ability.`)
  // `toBe` checks identity: if nothing is left out, the same object comes back and not a copy.
  expect(donorAsEquipped(plain)).toBe(plain)
  const abilities = plain.abilities.map((ability) => ({ ...ability, wargearConditional: true }))
  const armed = { ...plain, abilities }
  // With no set of equipped wargear, every ability marked `wargearConditional` counts as not
  // carried.
  expect(given(donorAsEquipped(armed))).toEqual([])
  // The set holds normalised names, here that of the ability which `sheet` made from the text.
  expect(donorAsEquipped(armed, new Set(['ability 1']))).toBe(armed)
})

test('a hand-written entry for an ability replaces everything that is read from its text', () => {
  // The `abilities` written after the spread replace the one from `sheet`, so only First, Kustom
  // Force Field and Third are read. The double space in the name and the capitals in BIG MEK below
  // check that the lookup ignores both.
  const field = (name: string, description: string) => ({
    ...sheet(name, ['Character'], {}, `${lead}models in that unit have the Stealth ability.`),
    abilities: [
      { name: 'First', description: `${lead}models in that unit have a 6+ invulnerable save.` },
      { name: 'Kustom  Force Field', description },
      { name: 'Third', description: `${lead}models in that unit have a 4+ invulnerable save.` },
    ],
  })
  const words = 'Each model in a unit this model is leading has a'
  // The first sentence contains the `forText` of the hand-written entry. The second would be read
  // as Stealth if the entry didn't replace the whole text.
  const text = `${words} 5+ invulnerable save against ranged attacks. ${lead}models in that unit have the Stealth ability.`
  const mek = field('BIG MEK with Kustom Force Field', text)
  // The hand-written 5+ takes the place of its ability in the order, between the parsed 6+ and 4+,
  // instead of being moved to the front or the end.
  expect(leaderSaveGrants(mek).map(({ source, value }) => [source, value])).toEqual([
    ['First', 6],
    ['Kustom  Force Field', 5],
    ['Third', 4],
  ])
  // The entry itself holds no wording, so `text` must have been filled in with the full
  // description of the ability.
  expect(leaderSaveGrants(mek)[1]).toMatchObject({ scope: 'ranged', qualified: true, text, from: mek.name })
  // The entry has no abilities, and that means none: Stealth isn't read from the text as a
  // fallback.
  expect(leaderAbilityGrants(mek)).toEqual([])
  // `forText` is compared with regard to case, so "each" in place of "Each" makes the entry miss.
  // The text is then parsed as usual, and Stealth turns up.
  const other = field('Big Mek with Kustom Force Field', text.replace('Each', 'each'))
  expect(leaderAbilityGrants(other)).toMatchObject([{ ability: 'Stealth' }])
  // This description contains the `forText` of both rows for the Warbike. The row for the equipped
  // model is listed first and wins, so the save is 4+ and not 5+.
  const onBike = field(
    'Big Mek on Warbike',
    `Each model in a unit the equipped model is leading has it. ${text}`,
  )
  expect(leaderSaveGrants(onBike)[1]?.value).toBe(4)
})

test('a grant for a named unit doesn’t apply to any other unit', () => {
  const named = { leads: 'Emperor’s Guard' }
  // A curly apostrophe, capitals, a double space and the ending "(codex)" make no difference to
  // the comparison.
  expect(grantHoldsFor(named, { name: "emperor's  guard (codex)", keywords: [] })).toBe(true)
  // The name may also be one of the bodyguard's keywords.
  expect(grantHoldsFor(named, { name: 'Squad', keywords: ["EMPEROR'S GUARD"] })).toBe(true)
  // The whole name has to be equal. A longer name that begins with it is another unit.
  expect(grantHoldsFor(named, { name: "Emperor's Guard Veterans", keywords: [] })).toBe(false)
  // Without a bodyguard, a grant for a named unit doesn't hold, but one without `leads` does.
  expect(grantHoldsFor(named, undefined)).toBe(false)
  expect(grantHoldsFor({}, undefined)).toBe(true)
  // Capitals are kept in `leads` as printed, which does no harm because grantHoldsFor compares
  // without regard to case.
  const text = 'While the equipped model leads a KILL TEAM unit, that unit has the Deep Strike ability.'
  const beacon = donorWithEnhancement(leader(), { name: 'Beacon', text })
  expect(leaderAbilityGrants(beacon)).toMatchObject([{ ability: 'Deep Strike', leads: 'KILL TEAM' }])
})

test('a bonus applies once if two copies of a character give it, but twice if two different characters do', () => {
  const tough = leader(
    `${lead}add 1 to the Toughness characteristic of models in that unit. ${lead}models in that unit have a 4+ invulnerable save.`,
  )
  // Only the name differs, so `from` is what tells the grants of the two characters apart.
  const twin = { ...tough, name: 'Lieutenant' }
  for (const grants of [familyStatGrants, familySaveGrants]) {
    // The same datasheet twice gives grants with equal keys, of which one is kept. With the
    // Lieutenant the keys differ in `from`, so both stay, and the Toughness bonus counts twice.
    expect(grants([tough, tough], squad())).toHaveLength(1)
    expect(grants([tough, twin], squad())).toHaveLength(2)
  }
})

test('a character on its own keeps only what its rules give to "this unit"', () => {
  const alone = ownUnitGrants(
    leader(`This unit has +1 OC. ${lead}models in that unit have the Stealth ability.`),
  )
  // Stealth depends on leading and isn't a weapon keyword or a characteristic, so only the OC
  // bonus is left. toMatchObject allows for the `source` and `from` that the grant also has.
  expect(alone).toMatchObject({ weapons: [], stats: [{ statDelta: { OC: 1 } }] })
  // A missing datasheet gives empty lists, so callers needn't test for it first.
  expect(ownUnitGrants(undefined)).toEqual({ weapons: [], stats: [] })
})
