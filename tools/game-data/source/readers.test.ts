import { expect, test } from 'vitest'
import { parseCatalogue } from './catalogue.ts'
import { fold, normalizedSpelling, printedTitle, slug, wordKey } from './names.ts'
import { pointsOf } from './points.ts'
import { weaponKeyword } from './profiles.ts'
import { indexTables } from './tables.ts'
import { factsFromAbilityTexts } from './wordings.ts'

test('an XML catalogue reads like a JSON one', () => {
  const xml = `<catalogue id="007" name="A &amp; B"><selectionEntries>
    <selectionEntry id="1e5" name="Gun" hidden="false"><constraints><constraint id="c" type="max" value="2" field="selections" scope="parent"/></constraints>
    <profiles><profile id="p" name="Gun"><characteristics><characteristic name="Range">24"</characteristic><characteristic name="BS"/></characteristics></profile></profiles>
    </selectionEntry></selectionEntries></catalogue>`
  const json = {
    id: '007',
    name: 'A & B',
    selectionEntries: [
      {
        id: '1e5',
        name: 'Gun',
        hidden: false,
        constraints: [{ id: 'c', type: 'max', value: 2, field: 'selections', scope: 'parent' }],
        profiles: [
          {
            id: 'p',
            name: 'Gun',
            characteristics: [
              { name: 'Range', $text: '24"' },
              { name: 'BS', $text: '' },
            ],
          },
        ],
      },
    ],
  }
  expect(parseCatalogue(xml)).toEqual(json)
  expect(parseCatalogue(JSON.stringify({ catalogue: json }))).toEqual(json)
})

test('names are recognised in different spellings', () => {
  expect(fold('Big Mek In Mega Armor [Legends]')).toBe(fold('Big Mek in Mega Armour'))
  expect(['C’tan Shard & Co', 'Dêlve [Legends]'].map(slug)).toEqual(['ctan-shard-co', 'delve'])
  expect(["Serpent'S Brood", 'Bastions Of Tyranny'].map(printedTitle)).toEqual([
    "Serpent's Brood",
    'Bastions of Tyranny',
  ])
  expect(
    ['Anti-INFANTRY 4+', 'anti-fly 2', 'TWIN-LINKED', 'rapid fire D3', 'CLEAVE 1'].map(weaponKeyword),
  ).toEqual(['Anti-Infantry 4+', 'Anti-Fly 2+', 'Twin-linked', 'Rapid Fire D3', 'Cleave 1'])
  expect(
    ['Anti-non-MONSTER/VEHICLE 2+', 'Lethal Hits: MONSTER/VEHICLE', 'Lance: non-Psyker'].map(weaponKeyword),
  ).toEqual(['Anti-non-Monster/Vehicle 2+', 'Lethal Hits: Monster/Vehicle', 'Lance: non-Psyker'])
  expect(wordKey('Ordo Xenos, Alien Hunters')).toBe(wordKey('Alien Hunter (Ordo Xenos)'))
  const weapons = ['Bolt pistol', 'Bolt pistol', 'Bolt Pistol'].map((name) => ({ name }))
  const { spelled } = indexTables([], [], weapons)
  expect(['➤ Bolt Pistol – focused', '➤ Bolt pistol- focused'].map(spelled)).toEqual(
    Array(2).fill('➤ Bolt pistol - focused'),
  )
  expect(['Eldrad Ultran', 'Beserk Fury', 'Cthonian Beserks'].map(normalizedSpelling)).toEqual([
    'Eldrad Ulthran',
    'Berserk Fury',
    'Cthonian Beserks',
  ])
})

test('the points document’s prices are read for later copies of a unit, allies, fixed compositions and additional models', () => {
  const { units, detachments } = pointsOf(`
name: F
version: "1"
firstSeen: 2026-01-01
units:
  - { name: Boyz, pricing: [{ range: "[1,2]", costs: [{ models: 10, points: 80 }] }, { range: "[3,)", costs: [{ models: 10, points: 90 }] }] }
  - { name: Agent, pricing: [{ costs: [{ models: 1, points: 50 }] }] }
  - { name: Agent, groupTitle: Every Model Has The Imperium Keyword, pricing: [{ costs: [{ models: 1, points: 65 }] }, { costs: [{ models: 1, points: 75 }] }] }
  - { name: Bikes, pricing: [{ costs: [{ models: 3, points: 70 }, { models: 1, points: 60, desc: ATV, addon: true }] }] }
  - { name: Grots, pricing: [{ costs: [{ models: 10, points: 40, desc: 10 Grots }, { models: 11, points: 45, desc: "1 Herder, 10 Grots" }] }] }
detachments:
  - { name: Serpent’S Brood, dp: 1, objective: TAKE AND HOLD, unique: Snakes, enhancements: [{ name: Fang (Upgrade), points: 10 }] }
`)
  const [boyz, agent, bikes, grots] = units
  expect(units).toHaveLength(4)
  expect(boyz?.later).toEqual({ from: 3, tiers: [{ models: 10, points: 90 }] })
  expect([agent?.tiers, agent?.allied, agent?.alliedLater].map((tiers) => tiers?.[0]?.points)).toEqual([
    50, 65, 75,
  ])
  expect([bikes?.tiers.length, bikes?.addons]).toEqual([1, [{ name: 'ATV', models: 1, points: 60 }]])
  expect(grots?.tiers.map((tier) => tier.parts?.length)).toEqual([1, 2])
  expect(detachments[0]).toMatchObject({
    name: "Serpent's Brood",
    objective: 'Take and Hold',
    tag: 'Snakes',
    items: [{ name: 'Fang', upgrade: true }],
  })
})

// Invented sentences in the forms that the sources use.
test.each<[string, object]>([
  [
    'If this unit has a Starting Strength of 20, you can attach up to two Leader units to it instead of one (but only if one of those is a **CHIEF** unit).',
    { leaderCap: { max: 2, requiresKeyword: 'Chief', minModels: 20 } },
  ],
  [
    'This unit can have up to two Leader units attached to it, provided no more than one of those units is a Staff unit.',
    { leaderCap: { max: 2, maxOneWithKeyword: 'Staff' } },
  ],
  [
    'If a CHARACTER unit from your army with the Leader ability (excluding EPIC HEROES) can be attached to a RED SQUAD or BLUE SQUAD, it can instead be attached to this unit.',
    { attachProxy: { proxyOf: ['Red Squad', 'Blue Squad'], excluding: 'Epic Hero' } },
  ],
  [
    'If a Priest model from your army can be attached to a Red Squad unit, it can be attached to this unit instead.',
    { attachProxy: { proxyOf: ['Red Squad'], subject: ['Priest'] } },
  ],
  [
    'This unit can join one other unit from your army that is being led by a SMITH model (a unit cannot have more than one DRONES unit joined to it and cannot have both a Drones and a Servants unit joined to it). Every model in this unit counts as being part of that unit.',
    {
      attachJoin: { targets: [], ledBy: 'Smith', exclusivePair: ['Drones', 'Servants'] },
      attachAllowance: { joins: true, alongside: [], uniqueName: 'Drones' },
    },
  ],
  [
    'You can attach this model to one of the above units even if one CAPTAIN or MARSHAL model has already been attached to it.',
    { attachAllowance: { alongside: ['Captain', 'Marshal'], maxOthers: 1 } },
  ],
  [
    'This model can be attached to the following units:\nRed Squad\nThis model can be attached to a Red Squad, even if one MARSHAL or Ann Ember unit has already been attached to it (you cannot attach more than one of the same Leader to it).',
    {
      attachAllowance: {
        alongside: ['Marshal', 'Ann Ember'],
        maxOthers: 1,
        bodyguards: ['Red Squad'],
        noDuplicates: true,
      },
    },
  ],
  [
    'This unit can be split into two units, each containing five models.',
    { ownSplit: { ability: 'Rule', by: 'each', n: 5 } },
  ],
  [
    'For each unique pairing of 1 AGENTS unit and 1 BEAST unit occurring in your army, increase the maximum number of RETINUE units permitted by 1.',
    { agentAllowances: [{ enabler: 'AGENTS', exempt: 'BEAST', category: 'ret' }] },
  ],
  ['Each time this unit is attached to a plan, nothing follows.', {}],
])('rules on leading, joining and mustering are read from a sentence: %s', (text, facts) => {
  expect(factsFromAbilityTexts([{ name: 'Rule', text }])).toEqual(facts)
})
