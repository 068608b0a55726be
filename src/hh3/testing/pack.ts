/*
 * Builds the lists of units and detachments first, then joins them with the battle rules into a
 * single pack. Records refer to each other by exact text, sometimes by id and sometimes by name:
 * gates use faction ids, while `unlocksDetachment` and `requiredWarlord` use names. The `unit`
 * helper derives each id from the name, so "Great Tank" becomes "great-tank", and a renamed unit
 * also changes its id.
 */
import type { HH3Data, HH3DetachmentDef, HH3Unit } from '../data/records'
import { TEST_BATTLE } from './battle'
import { deepFreeze, group, model, unit, weapon } from './records'

// Game data for tests, with one example of each mechanism. All names are invented, except those that the code refers
// to. The data is frozen.

const ASTARTES = '[Legiones Astartes]'

/**
 * The fields after the spread replace what `unit` filled in, so they must stay below it. Points
 * are 0 instead of the default 100 because the models carry the cost: one sergeant at 20 and four
 * troopers at 10 add up to 60, and nineteen troopers make it 210. The exchange group repeats the
 * name "Bolter" from the fixed weapons, and its default must match one of its options. One upgrade
 * has a flat price, the other is marked as priced per model.
 */
const LINE_SQUAD: HH3Unit = {
  ...unit('Line Squad', ['Troops', 'Prime Troops'], { rules: [ASTARTES, 'Line (2)'] }),
  points: 0,
  models: [
    model('Line Sergeant', { points: 20 }),
    model('Line Trooper', {
      min: 4,
      max: 19,
      points: 10,
      fixedWeapons: [weapon('Bolter'), weapon('Bolt pistol')],
      weaponGroups: [
        group(
          'May exchange bolter for:',
          ['Bolter', { name: 'Flamer', points: 5, weapon: weapon('Flamer') }],
          {
            default: 'Bolter',
            unitPer: 5,
          },
        ),
      ],
    }),
  ],
  upgrades: [
    { name: 'Vox', points: 10 },
    { name: 'Trench Tools', points: 1, perModel: true },
  ],
}

/** Loaders and marksmen share a size limit, with one marksman for every five models. */
const GUN_TEAM: HH3Unit = {
  ...unit('Gun Team', 'Support', { rules: [ASTARTES] }),
  models: [
    model('Loader', { min: 0, max: 15, points: 10 }),
    model('Marksman', { min: 1, max: 5, points: 15 }),
  ],
  modelPools: [
    {
      models: ['Loader', 'Marksman'],
      min: 5,
      max: 15,
      sizeCaps: [{ model: 'Marksman', base: 1, every: 5 }],
    },
  ],
  subUnits: [
    {
      name: 'Field Gun',
      min: 0,
      max: 2,
      points: 40,
      models: [
        model('Gunner', {
          min: 2,
          max: 2,
          weaponGroups: [group('Shells', [{ name: 'Flare shells', points: 5 }], { max: 1 })],
        }),
      ],
    },
  ],
}

/**
 * Units without a `type` get a model of type Infantry; the others pass theirs on to the statline
 * of their model. Several entries exist for a reference elsewhere: "Master of Sieges" is the rule
 * that the Siege Park requires, and "Old Guard" is named in the unit lock of an oath. The Armour
 * slot of the Armoured Fist names Predator and Vindicator, and the Sicaran shares their role
 * without being named.
 */
const SHARED: HH3Unit[] = [
  unit('Centurion', 'Command', { rules: [ASTARTES, 'Officer of the Line (2)'], type: 'Infantry (Command)' }),
  unit('Line Champion', 'Command', { rules: [ASTARTES] }),
  unit('First Herald', 'Command', { rules: [ASTARTES, 'Consul-Delegatus'] }),
  unit('Second Herald', 'Command', { rules: [ASTARTES, 'Consul-Delegatus'] }),
  unit('Siege Marshal', 'High Command', { rules: [ASTARTES, 'Master of Sieges'] }),
  unit('Captain Varro', 'High Command', {
    rules: [ASTARTES],
    type: 'Infantry (Unique, Command)',
    allegiance: 'loyalist',
    maxPerArmy: 1,
  }),
  LINE_SQUAD,
  GUN_TEAM,
  unit('Old Guard', 'Prime Elites', { rules: [ASTARTES] }),
  unit('Predator Squadron', 'Armour', { type: 'Vehicle' }),
  unit('Vindicator Squadron', 'Armour', { type: 'Vehicle' }),
  unit('Sicaran Battle Tank', 'Armour', { type: 'Vehicle' }),
  unit('Armoured Carrier', 'Transport', { type: 'Vehicle (Transport)' }),
  unit('Great Tank', 'Lord of War', { type: 'Vehicle (Super-heavy)', points: 500 }),
]

/**
 * The captain's models are replaced to give him fixed weapons, while his points stay at the
 * default 100. Of the two Warlords, only the Wolf Lord is the `requiredWarlord` of the Wolf Court
 * and limited to one per army, so the Regent serves as the contrasting case.
 */
const WOLVES: HH3Unit[] = [
  {
    ...unit('Wolf Captain', 'Command', { rules: [ASTARTES] }),
    models: [model('Wolf Captain', { fixedWeapons: [weapon('Power sword'), weapon('Bolt pistol')] })],
  },
  unit('Grey Pack', 'Troops', { rules: [ASTARTES] }),
  unit('Wolf Lord', 'Warlord', { type: 'Paragon (Unique)', points: 450, maxPerArmy: 1, rules: [ASTARTES] }),
  unit('Wolf Regent', 'Warlord', { type: 'Paragon', points: 400, rules: [ASTARTES] }),
  unit('Fenris Walker', 'Lord of War', { type: 'Vehicle', points: 300 }),
]

/**
 * No rule here starts with a square bracket, so `unit` turns each into a described rule and none
 * into a trait. The units are linked by shared rules: "Reductor" joins the Thallax Magos to the
 * Cohort, and "Cybernetica" the Automata Magos to the Thrall Band.
 */
const MECHANICUM: HH3Unit[] = [
  unit('Thallax Magos', 'Command', { rules: ['Legiones Thallaxes', 'Reductor'] }),
  unit('Automata Magos', 'Command', { rules: ['Master of Automata', 'Cybernetica'] }),
  unit('Thallax Cohort', 'Troops', { rules: ['Reductor', 'Aegis of Pain', 'Stubborn'] }),
  unit('Castellax Battle Maniple', 'War-engine', { rules: ['Stubborn'], type: 'Automata' }),
  unit('Thrall Band', 'Troops', { rules: ['Cybernetica'] }),
]

/**
 * Both weapon groups belong to the same model and default to "Bolter", so they differ in their
 * alternatives and in the gate. The text of `oathGate` must equal the name of the oath option in
 * the pack.
 */
const BLACKSHIELDS: HH3Unit[] = [
  unit('Reaver Lord', 'Command', { rules: [ASTARTES] }),
  {
    ...unit('Reaver Band', 'Troops', { rules: [ASTARTES] }),
    models: [
      model('Reaver', {
        min: 5,
        max: 10,
        fixedWeapons: [weapon('Bolter')],
        weaponGroups: [
          group('May exchange bolter for:', ['Bolter', 'Chainblade'], { default: 'Bolter' }),
          group('Reclaimed arms', ['Bolter', 'Trench gun'], {
            default: 'Bolter',
            oathGate: 'The Weapons of Desperation',
          }),
        ],
      }),
    ],
  },
]

/**
 * A role can appear twice in a detachment, once plain and once prime, as Command and Troops do in
 * the primary one, so a role alone doesn't identify a slot. The Wolf Court combines a legion gate,
 * a rite gate and a required Warlord, whereas the Dark Brotherhood has the rite gate alone.
 * "Pioneer Company" is disabled by default and is what two `unlocksDetachment` fields name, so its
 * name must match theirs; its id "pioneers" differs.
 */
const DETACHMENTS: HH3DetachmentDef[] = [
  {
    id: 'primary',
    name: 'Primary Detachment',
    kind: 'primary',
    slots: [
      { role: 'High Command', max: 1 },
      { role: 'Command', max: 2 },
      { role: 'Command', max: 1, prime: true },
      { role: 'Troops', max: 3 },
      { role: 'Troops', max: 1, prime: true },
      { role: 'Transport', max: 1 },
    ],
  },
  {
    id: 'warlord',
    name: 'Warlord Detachment',
    kind: 'warlord',
    slots: [
      { role: 'Warlord', max: 1 },
      { role: 'Elites', max: 1 },
    ],
  },
  {
    id: 'wolf-court',
    name: 'Wolf Court',
    kind: 'warlord',
    slots: [{ role: 'Warlord', max: 1 }],
    gate: { legion: 'space-wolves' },
    riteGate: 'hereticus',
    requiredWarlord: 'Wolf Lord',
  },
  {
    id: 'armoured-fist',
    name: 'Armoured Fist',
    kind: 'auxiliary',
    auxCost: 1,
    slots: [
      { role: 'Armour - Predator or Vindicator Only', max: 2 },
      { role: 'Elites', max: 1, prime: true },
    ],
  },
  {
    id: 'gun-line',
    name: 'Gun Line',
    kind: 'auxiliary',
    auxCost: 2,
    neverAllied: true,
    slots: [{ role: 'Support', max: 2 }],
  },
  {
    id: 'officer-cadre',
    name: 'Officer Cadre',
    kind: 'apex',
    apexCost: 1,
    earnsNoCredits: true,
    slots: [{ role: 'Command', max: 1, prime: true }],
  },
  {
    id: 'dark-brotherhood',
    name: 'Dark Brotherhood',
    kind: 'auxiliary',
    auxCost: 1,
    riteGate: 'hereticus',
    slots: [{ role: 'Elites', max: 2 }],
  },
  {
    id: 'siege-park',
    name: 'Siege Park',
    kind: 'auxiliary',
    auxCost: 1,
    disabledByDefault: true,
    requiresRole: ['Master of Sieges'],
    slots: [{ role: 'Armour', max: 1 }],
  },
  {
    id: 'pioneers',
    name: 'Pioneer Company',
    kind: 'auxiliary',
    disabledByDefault: true,
    slots: [{ role: 'Troops', max: 2 }],
  },
  { id: 'free-company', name: 'Free Company', kind: 'auxiliary', slots: [{ role: 'Troops', max: 1 }] },
  {
    id: 'allied',
    name: 'Allied Detachment',
    kind: 'allied',
    maxPerArmy: 1,
    slots: [
      { role: 'Command', max: 2 },
      { role: 'Troops', max: 2 },
    ],
  },
  {
    id: 'lord-of-war',
    name: 'Lord of War Detachment',
    kind: 'lord-of-war',
    maxPerArmy: 2,
    slots: [{ role: 'Lord of War', max: 2 }],
  },
]

/**
 * Freezing works in place and reaches nested values, so the unit lists, the detachments and
 * `TEST_BATTLE` become read-only too, and a test that needs a variation must copy what it changes.
 * The order of factions matters to `withUnits`, whose fallback takes the first faction with a
 * matching name. "Wolf Cunning" has two gates, and the second repeats the name of the subfaction
 * option. The oath "Panoply of Old" lists its legion as printed text, not as the id
 * "space-wolves", and excludes another option by name.
 */
export const TEST_PACK: HH3Data = deepFreeze<HH3Data>({
  id: 'hh3',
  schemaVersion: 4,
  factions: [
    { id: 'legiones-astartes', name: 'Legiones Astartes', units: SHARED },
    { id: 'space-wolves', name: 'Space Wolves', units: WOLVES },
    { id: 'mechanicum', name: 'Mechanicum', units: MECHANICUM },
    { id: 'blackshields', name: 'Blackshields', units: BLACKSHIELDS },
  ],
  forceSystem: {
    detachments: DETACHMENTS,
    primeAdvantages: [
      { name: 'Special Assignment', slotRole: 'Command' },
      { name: 'Logistical Benefit', oncePerDetachment: true },
      { name: 'Outriders', grantsSlots: { count: 2, role: 'Transport' } },
      { name: 'Veteran Pioneers', unlocksDetachment: 'Pioneer Company' },
      { name: 'Paragon of Battle', oncePerArmy: true, ruleText: 'It fights on.' },
      { name: 'Pack Thegn', legionGate: ['space-wolves'], slotRole: 'Command' },
      { name: 'Wolf Cunning', legionGate: ['space-wolves'], subFactionGate: 'Great Company' },
    ],
    subFactions: [
      {
        faction: 'space-wolves',
        label: 'Company',
        placeholder: '[Company]',
        options: [{ name: 'Great Company', effect: 'It hunts.', unlocksDetachment: 'Pioneer Company' }],
      },
    ],
    oaths: [
      {
        faction: 'blackshields',
        label: 'Oaths of Moment',
        max: 2,
        options: [
          { name: 'The Weapons of Desperation', effect: 'Reclaimed arms.' },
          {
            name: 'Panoply of Old',
            effect: 'An old armoury.',
            needsLegion: true,
            legions: ['VI – Space Wolves'],
            excludes: ['The Weapons of Desperation'],
          },
          {
            name: 'Only the Strong',
            display: 'Only the Strong (Elites)',
            effect: 'The strong go first.',
            slotSwap: { from: 'Troops', to: 'Elites', kinds: ['primary'] },
            unitLock: { role: 'Elites', units: ['Old Guard'] },
          },
          { name: 'On Foot', effect: 'Nobody rides.', bansChoices: ['Transport'] },
          { name: 'Old Grudge', effect: 'A grudge.', choices: ['Traitors', 'Xenos'] },
        ],
      },
    ],
  },
  battle: TEST_BATTLE,
})
