import type { HH3PrimeAdvantage, HH3StatMod } from '@/hh3/data/records'
import { LEGION_LISTS } from './lists.ts'

// The prime advantages: who may take each one, and what it does. The catalogues only state this in sentences, and in
// conditions for a roster program.

const NO_COMMAND = ['High Command', 'Command', 'Warlord', 'Lord of War']

const EVERY_OTHER_ROLE = [
  ...NO_COMMAND,
  'Retinue',
  'Elites',
  'War-engine',
  'Troops',
  'Support',
  'Heavy Assault',
  'Armour',
  'Recon',
  'Fast Attack',
]

const KNIGHTS = { legionGate: ['questoris-familia'], subTypeGate: 'Knight' }
const VAGUS = { detachmentGate: 'Cohorts Vagus Detachment' }
const CORRUPTED = [{ name: 'Cortex Corruption' }, { name: 'Expendable (1)' }]
const SPEARHEAD = { detachmentGate: 'Armoured Command Squadron Detachment' }
export const CENTURIONS = ['Centurion', 'Centurion in Terminator Armour']
const TERMINATORS = [
  'Centurion in Terminator Armour',
  'Cataphractii Terminator Command Squad',
  'Tartaros Terminator Command Squad',
  'Cataphractii Terminator Squad',
  'Tartaros Terminator Squad',
]

const OF_LEGIONS = { legionGate: [...LEGION_LISTS, 'blackshields', 'shattered-legions'] }

/** Makes a Sergeant a Champion, with better characteristics. */
const PROMOTED: HH3StatMod[] = [
  ...['A', 'WS', 'LD'].map((stat) => ({ stat, scope: 'sergeant', add: 1 })),
  { stat: 'Type', scope: 'sergeant', gains: 'Champion' },
]

export const PRIME_ADVANTAGES: HH3PrimeAdvantage[] = [
  {
    name: 'Combat Veterans',
    description: 'All models: +1 Leadership, Cool, Willpower and Intelligence, to 10 at most.',
    ruleText:
      'The models of this unit have +1 Leadership, Cool, Willpower and Intelligence, to a maximum of 10. Models that join the unit later gain nothing.',
    statMods: ['LD', 'CL', 'WP', 'IN'].map((stat) => ({ stat, scope: 'all', add: 1, max: 10 })),
  },
  {
    name: 'Master Sergeant',
    description: 'One Sergeant: +1 Attacks, Weapon Skill and Leadership, and the Champion sub-type.',
    ruleText:
      'One model with the Sergeant sub-type has +1 Attacks, Weapon Skill and Leadership and becomes a Champion. A Sergeant who is a Champion already has +1 Leadership more instead. Once for each detachment.',
    subTypeGate: 'Sergeant',
    oncePerDetachment: true,
    statMods: PROMOTED,
  },
  {
    name: 'Paragon of Battle',
    description: 'One Command model: +1 Attacks, Weapon Skill and Ballistic Skill.',
    ruleText: 'One model with the Command sub-type has +1 Attacks, Weapon Skill and Ballistic Skill.',
    subTypeGate: 'Command',
    statMods: ['A', 'WS', 'BS'].map((stat) => ({ stat, scope: 'command', add: 1 })),
  },
  {
    name: 'Special Assignment',
    description:
      'A High Command unit holds this Command slot. The slot earns no detachment, whatever rules the unit has.',
    slotRole: 'Command',
  },
  {
    name: 'Logistical Benefit',
    description:
      'This detachment has one more slot, of any role but High Command, Command, Warlord and Lord of War. Once for each detachment.',
    oncePerDetachment: true,
    grantsSlotChoice: { count: 1, excludeRoles: NO_COMMAND },
  },
  {
    name: 'Clade Operative',
    description:
      'This detachment has three more Support slots, for assassins of the Divisio Assassinorum. Only for one slot of the primary detachment.',
    allegiance: 'loyalist',
    primaryOnly: true,
    oncePerArmy: true,
    grantsSlots: { count: 3, role: 'Support', factionOnly: 'divisio-assassinorum' },
  },
  {
    name: 'Cult Operative',
    description:
      'This detachment has one more Support slot, for a unit of the Cults Abominatio. Only for one slot of the primary detachment.',
    allegiance: 'traitor',
    primaryOnly: true,
    oncePerArmy: true,
    grantsSlots: { count: 1, role: 'Support', factionOnly: 'cults-abominatio' },
  },
  {
    name: 'Hardened Systems',
    description: 'You can make repair tests for this model in your Start phase and in your End phase.',
    ruleText: 'You can make repair tests for this model in your Start phase and in your End phase.',
    ...SPEARHEAD,
  },
  {
    name: 'Suspensor Web Stabilisers',
    description: 'For the Heavy Special Rule this model counts as stationary, however it has moved.',
    ruleText: 'For the Heavy Special Rule this model counts as stationary, however it has moved.',
    ...SPEARHEAD,
  },
  {
    name: 'Ancient of War',
    description: 'A Walker without the Malefic sub-type: Eternal Warrior (1).',
    detachmentGate: 'Fury of the Ancients',
    modelTypeGate: ['Walker'],
    subTypeBan: 'Malefic',
    oathBan: 'In Disgrace all are Equal',
    grants: [{ name: 'Eternal Warrior (1)' }],
  },
  {
    name: 'Skilled Riders',
    description: 'Cavalry gain Shrouded (6+) and Move Through Cover.',
    detachmentGate: 'Sky-Hunter Phalanx',
    modelTypeGate: ['Cavalry'],
    oathBan: 'In Disgrace all are Equal',
    grants: [{ name: 'Shrouded (6+)' }, { name: 'Move Through Cover' }],
  },
  {
    name: 'Battlefield Orphans',
    description:
      'The unit waits in Reserves, hits better and endures less, and is lost when the battle ends.',
    ruleText:
      'The unit begins the battle in Reserves. On the table its models have +1 Weapon Skill and Ballistic Skill, to a maximum of 4, and -1 Toughness. They are removed as casualties at the end of the last battle turn.',
    ...VAGUS,
    grants: CORRUPTED,
    statMods: [
      { stat: 'WS', scope: 'all', add: 1, max: 4 },
      { stat: 'BS', scope: 'all', add: 1, max: 4 },
      { stat: 'T', scope: 'all', add: -1 },
    ],
  },
  {
    name: 'Misplaced Reinforcements',
    description: 'The unit infiltrates, and learns to fight again as the battle goes on.',
    ruleText:
      'The unit has to infiltrate, or else begins in Reserves. If all its models are set up more than 12" from every enemy, each begins with one wound less. Weapon Skill and Ballistic Skill are 2 when it comes into play, and 1 more after each of your Start phases, up to 4.',
    ...VAGUS,
    grants: [...CORRUPTED, { name: 'Infiltrate (9)' }],
  },
  {
    name: 'Corrupted Programming',
    description: 'The unit frightens, explodes more easily and harms itself while it has no enemy to fight.',
    ruleText:
      "In the charge step of either player's Assault phase, the unit suffers Cybertheurgic Feedback, unless it is locked in combat or has a charge declared for it.",
    ...VAGUS,
    grants: [...CORRUPTED, { name: 'Fear (1)' }],
  },
  {
    name: 'Malign Influence',
    description:
      'The unit hates all that is alive, can shoot at friends and harms itself when it stays idle.',
    ruleText:
      'The unit can shoot at friendly units, with all its weapons. Those can make no reaction, and nobody scores for it. If the unit made no attack in your Shooting and Assault phases, it suffers Cybertheurgic Feedback in the End phase of that turn.',
    ...VAGUS,
    grants: [...CORRUPTED, { name: 'Hatred (all but Automata)' }],
  },
  {
    name: 'True Believers',
    description: 'All models gain the Malefic sub-type.',
    ruleText: 'The models of this unit have the Malefic sub-type.',
    statMods: [{ stat: 'Type', scope: 'all', gains: 'Malefic' }],
    allegiance: 'traitor',
    ...OF_LEGIONS,
    modelTypeBan: ['Vehicle'],
    oathBan: 'In Disgrace all are Equal',
  },
  {
    name: 'Interdiction Cadres',
    description: 'The unit gains Expendable (1). It can wait in Reserves and ambush an enemy who moves past.',
    ...OF_LEGIONS,
    unitGate: ['Tactical Squad', 'Despoiler Squad'],
    grants: [{ name: 'Concealed Positions' }, { name: 'Expendable (1)' }],
    oathBan: 'In Disgrace all are Equal',
  },
  {
    name: 'Petty Warlord',
    description:
      'One Sergeant: +1 Attacks, Weapon Skill and Leadership, and the Champion sub-type. In a primary or allied detachment the unit earns an auxiliary one, as a Command choice does.',
    ruleText:
      'One model with the Sergeant sub-type has +1 Attacks, Weapon Skill and Leadership and becomes a Champion; one who is a Champion already has +1 Leadership more instead.',
    legionGate: ['blackshields'],
    oathGate: 'In Disgrace all are Equal',
    modelTypeBan: ['Vehicle'],
    subTypeGate: 'Sergeant',
    statMods: PROMOTED,
  },
  {
    name: 'Paladin of the Hekatonystika',
    description:
      'A Centurion of the Order: +1 Weapon Skill and a Terranic greatsword in place of the bolter, or of the power weapon in Terminator armour.',
    ruleText:
      'One model has +1 Weapon Skill, carries a Terranic greatsword in place of its bolter, or of its power weapon in Terminator armour, and belongs to an Order of the Hekatonystika. Once for each army.',
    legionGate: ['dark-angels'],
    unitGate: CENTURIONS,
    oncePerArmy: true,
    statMods: [{ stat: 'WS', scope: 'command', add: 1 }],
    grants: [{ name: 'Order Exemplars' }],
    grantsWeaponSwap: {
      from: 'Bolter',
      elseFrom: 'Power sword',
      to: ['Terranic greatsword'],
      inPlaceOfUsual: true,
    },
  },
  {
    name: 'Phoenix Warden',
    description:
      'In Tartaros armour: a Phoenix power spear in place of the combi-bolter and the power weapon.',
    legionGate: ['emperors-children'],
    unitGate: ['Centurion in Terminator Armour'],
    optionGate: 'Tartaros',
    grants: [{ name: 'Skill Unmatched' }],
  },
  {
    name: 'The Unfavoured',
    description: 'The unit gains Expendable (1).',
    legionGate: ['iron-warriors'],
    modelTypeGate: ['Infantry'],
    grants: [{ name: 'Expendable (1)' }],
  },
  {
    name: 'Sagyar Mazan',
    description: 'The unit gains Expendable (2).',
    legionGate: ['white-scars'],
    modelTypeGate: ['Infantry', 'Cavalry'],
    grants: [{ name: 'Expendable (2)' }],
  },
  {
    name: 'Pack Thegn',
    description: '+1 Attacks and Weapon Skill, and a frost weapon may take the place of the power sword.',
    ruleText: 'This model has +1 Attacks and Weapon Skill.',
    legionGate: ['space-wolves'],
    unitGate: ['Optae'],
    statMods: ['A', 'WS'].map((stat) => ({ stat, add: 1 })),
  },
  {
    name: 'Castellan',
    description:
      'A Centurion on foot: an augury scanner, and a heavy weapon in place of bolter and bolt pistol.',
    legionGate: ['imperial-fists'],
    unitGate: ['Centurion'],
    grantsWeaponSwap: {
      from: 'Bolter',
      alsoFrom: ['Bolt pistol'],
      to: ['Heavy bolter', 'Autocannon', 'Iliastus Assault Cannon'],
    },
  },
  {
    name: 'Atramentar',
    description: 'The unit gains Deep Strike and Impact (I).',
    legionGate: ['night-lords'],
    unitGate: TERMINATORS,
    grants: [{ name: 'Deep Strike' }, { name: 'Impact (I)' }],
  },
  {
    name: 'Revenants',
    description: 'The unit gains Fear (1).',
    legionGate: ['blood-angels'],
    grants: [{ name: 'Fear (1)' }],
  },
  {
    name: 'The Iron-clad',
    description:
      'This detachment has one more War-engine slot; the unit in it is a Champion. Once for each army.',
    legionGate: ['iron-hands'],
    slotRole: 'Command',
    oncePerArmy: true,
    grantsSlots: { count: 1, role: 'War-engine' },
    seated: { statMods: [{ stat: 'Type', gains: 'Champion' }] },
  },
  {
    name: 'Chain-bonded',
    description:
      'A model of this unit and one of another Command unit fight better side by side. Once for each army.',
    ruleText:
      'Pick another Command unit of World Eaters in the army. One model of it and one of this unit gain Chain-brothers.',
    legionGate: ['world-eaters'],
    slotRole: 'Command',
    oncePerArmy: true,
    grants: [{ name: 'Chain-brothers' }],
  },
  {
    name: 'Butcher Surgeon',
    description: 'The Apothecary drives his unit into a frenzy, and nobody else can join him.',
    legionGate: ['world-eaters'],
    unitGate: ['Apothecary'],
    grants: [{ name: 'Ravening Madmen' }, { name: 'Exhortation of Butchery' }],
  },
  {
    name: 'Logisticae',
    description:
      'This detachment has one more slot for a Transport or a Heavy Transport, whose capacity grows by 2.',
    legionGate: ['ultramarines'],
    slotRole: 'Command',
    grantsSlotChoice: { count: 1, excludeRoles: EVERY_OTHER_ROLE },
    seated: { statMods: [{ stat: 'Transport Capacity', add: 2 }] },
  },
  {
    name: 'Unnatural Resilience',
    description: 'A Centurion: +1 Wounds and Eternal Warrior (2). Once for each army.',
    ruleText: 'This model has +1 Wounds.',
    legionGate: ['death-guard'],
    unitGate: CENTURIONS,
    oncePerArmy: true,
    statMods: [{ stat: 'W', add: 1 }],
    grants: [{ name: 'Eternal Warrior (2)' }],
  },
  {
    name: 'Telekine Shift',
    description: 'When it rushes, the unit can try to glide over what lies in its way.',
    legionGate: ['thousand-sons'],
    slotRole: 'Troops',
    ruleText:
      'When this unit is to Rush, its player may make a Willpower Check for it. Passed: until the Movement phase ends it has the Antigrav sub-type and Move Through Cover. Failed: it stays where it is this phase.',
  },
  {
    name: 'Martial Supremacy',
    description: "One model becomes a Champion with Duellist's Edge (1).",
    ruleText: 'One model of this unit has the Champion sub-type.',
    legionGate: ['sons-of-horus'],
    slotRole: 'Elites',
    statMods: [{ stat: 'Type', gains: 'Champion' }],
    grants: [{ name: "Duellist's Edge (1)" }],
  },
  {
    name: 'Zealous Assault',
    description: 'The unit gains Impact (S).',
    legionGate: ['word-bearers'],
    slotRole: 'Troops',
    grants: [{ name: 'Impact (S)' }],
  },
  {
    name: 'Duty Before Death',
    description: 'The unit gains Feel No Pain (6+). Only in the primary detachment.',
    legionGate: ['salamanders'],
    slotRole: 'Troops',
    primaryOnly: true,
    grants: [{ name: 'Feel No Pain (6+)' }],
  },
  {
    name: 'Wraiths',
    description: 'After a Rush the unit can try to fade from sight, so that charges at it go astray.',
    legionGate: ['raven-guard'],
    slotRole: 'Troops',
    ruleText:
      "After this unit has made a Rush, its player may make a Willpower Check for it. Passed: every charge at the unit in the next player turn's Assault phase is Disordered. Failed: the unit is Stunned.",
  },
  {
    name: 'Rewards of Treachery',
    description:
      "This detachment has one more slot, of any role but High Command, Command, Warlord and Lord of War, for another Legion's unit without unique models. Its models count as Alpha Legion in place of their own Legion.",
    legionGate: ['alpha-legion'],
    slotRole: 'Command',
    grantsSlotChoice: {
      count: 1,
      excludeRoles: NO_COMMAND,
      fillFactions: LEGION_LISTS.filter((legion) => legion !== 'alpha-legion'),
      noUnique: true,
    },
  },
  {
    name: 'Exemplars of the Legions',
    description:
      "This detachment has one more slot, of any role but High Command, Command, Warlord and Lord of War, for a unit without unique models from this unit's own Legion. Its models count as Shattered Legions; of Mutable Tactics they only have what their own Legion brings.",
    legionGate: ['shattered-legions'],
    slotRole: 'Command',
    grantsSlotChoice: {
      count: 1,
      excludeRoles: NO_COMMAND,
      fillFactions: [...LEGION_LISTS],
      ofSurvivors: true,
      noUnique: true,
    },
    seated: { grants: [{ name: 'Legion Specialists' }] },
  },
  {
    name: 'Prefect',
    description: 'A Shield Captain: +1 Wounds and Officer of the Line (2).',
    ruleText: 'This model has +1 Wounds.',
    legionGate: ['legio-custodes'],
    unitGate: ['Shield Captain'],
    statMods: [{ stat: 'W', scope: 'all', add: 1 }],
    grants: [{ name: 'Officer of the Line (2)' }],
  },
  {
    name: 'Hetaeron Guard',
    description:
      'Eternal Warrior (2) in place of a lower value. Once for each army, and once more for each Golden Exemplar in it.',
    ruleText:
      'Infantry and Cavalry of the Legio Custodes in this unit that have the Eternal Warrior Special Rule have it with a value of 2.',
    legionGate: ['legio-custodes'],
    modelTypeGate: ['Infantry', 'Cavalry'],
    onceBut: { moreFor: 'Golden Exemplar' },
  },
  {
    name: 'Paragon of Metal',
    description: 'One automaton leads the others, with a mind of its own.',
    ruleText:
      'One model of this unit has +4 Leadership, Intelligence and Willpower, +1 Initiative and Weapon Skill and the Sergeant sub-type. The unit can hold and contest objectives.',
    legionGate: ['mechanicum'],
    allModelTypeGate: 'Automata',
    ruleGate: 'Cybernetica',
    statMods: [
      ...['LD', 'IN', 'WP'].map((stat) => ({ stat, add: 4 })),
      ...['I', 'WS'].map((stat) => ({ stat, add: 1 })),
      { stat: 'Type', gains: 'Sergeant' },
    ],
  },
  {
    name: 'Prime Specimens',
    description: 'All models: +2 Strength and +1 Wounds.',
    ruleText: 'The models of this unit have +2 Strength and +1 Wounds.',
    legionGate: ['mechanicum'],
    allModelTypeGate: 'Infantry',
    ruleGate: 'Lacrymaerta',
    statMods: [
      { stat: 'S', scope: 'all', add: 2 },
      { stat: 'W', scope: 'all', add: 1 },
    ],
  },
  {
    name: 'Prime Conveyor',
    description:
      '+1 Front and Side Armour, to 14 at most, and +2 Hull Points; a transport also carries two more.',
    ruleText:
      'This model has +1 Front and Side Armour, to a maximum of 14, and +2 Hull Points. A transport has room for two more models.',
    legionGate: ['mechanicum'],
    allModelTypeGate: 'Vehicle',
    ruleGate: 'Macrotek',
    singleModel: true,
    subTypeBan: 'Super-heavy',
    statMods: [
      { stat: 'Front Armour', scope: 'all', add: 1, max: 14 },
      { stat: 'Side Armour', scope: 'all', add: 1, max: 14 },
      { stat: 'HP', scope: 'all', add: 2 },
      { stat: 'Transport Capacity', scope: 'all', add: 2 },
    ],
  },
  {
    name: 'Thallaxi Principe',
    description: 'All models: an invulnerable save of 5+ and +1 Leadership.',
    ruleText: 'The models of this unit have an invulnerable save of 5+ and +1 Leadership.',
    legionGate: ['mechanicum'],
    unitGate: ['Thallax Cohort'],
    statMods: [
      { stat: 'INV', scope: 'all', set: '5+' },
      { stat: 'LD', scope: 'all', add: 1 },
    ],
  },
  {
    name: 'Paragon of Malevolence',
    description:
      'This detachment has one more Elites or Heavy Assault slot, for a daemon engine of the Mechanicum. Once for each detachment, and never beside Logistical Benefit.',
    legionGate: ['daemons-of-the-ruinstorm'],
    optionGate: 'Malevolent Artifice',
    oncePerDetachment: true,
    neverBeside: 'Logistical Benefit',
    grantsSlotChoice: {
      count: 1,
      excludeRoles: [...EVERY_OTHER_ROLE, 'Transport', 'Heavy Transport'].filter(
        (role) => role !== 'Elites' && role !== 'Heavy Assault',
      ),
      fillFactions: ['mechanicum'],
      units: ['Decimator', 'Blood Slaughterer'],
    },
  },
  {
    name: 'Seneschal',
    description: 'Penetrating hits do 1 less damage. The knight counts as High Command for Slay the Warlord.',
    ruleText:
      'The damage of each penetrating hit on this unit is 1 lower, but at least 1. For Slay the Warlord the unit counts as a High Command choice.',
    ...KNIGHTS,
    oncePerArmy: true,
  },
  {
    name: 'Lord Scion',
    description: 'Two repair tests in each Statuses sub-phase. Brings a Yeomanry Mesnie.',
    ruleText:
      'In each of its own Statuses sub-phases, the player makes two repair tests for each model of this unit.',
    ...KNIGHTS,
    onceBut: { anyUnder: 'Questoris Imperialis' },
    unlocksDetachment: 'Yeomanry Mesnie',
  },
  {
    name: 'Scion Martial',
    description: 'A knight as he stands in the list. Brings a Support Banner.',
    ...KNIGHTS,
    unlocksDetachment: 'Support Banner',
  },
  {
    name: 'Preceptor',
    description: 'Battlesmith (2), with an Intelligence of 8 for its checks. Brings an Automata Talon.',
    ruleText: 'For the checks of the Battlesmith Special Rule this model has an Intelligence of 8.',
    ...KNIGHTS,
    onceBut: { anyUnder: 'Questoris Mechanicum' },
    unlocksDetachment: 'Automata Talon',
    grants: [{ name: 'Battlesmith (2)' }],
  },
  {
    name: 'Scion Aspirant',
    description: 'Expendable (1), and Auto-repair is worse by 1. Brings an Armiger Talon.',
    ruleText: "The value of this unit's Auto-repair Special Rule is worse by 1.",
    legionGate: ['questoris-familia'],
    unlocksDetachment: 'Armiger Talon',
    grants: [{ name: 'Expendable (1)' }],
  },
  {
    name: 'Scion Arbalester',
    description: 'Heavy and Ordnance weapons keep their benefit after half a move.',
    ruleText:
      'After a move of up to half its Movement, this unit still has what the Heavy Special Rule and the Ordnance Special Rule give its weapons.',
    ...KNIGHTS,
    oncePerArmy: true,
  },
  {
    name: 'Aucteller',
    description: 'Melee weapons gain Precision (5+). No vow but that of Execution.',
    ruleText:
      "This unit's melee weapons have Precision (5+). It can make no other vow than the Vow of Execution.",
    ...KNIGHTS,
    oncePerArmy: true,
  },
  {
    name: 'Scion Dolorous',
    description: 'Fear (2). No vow but that of Slaying.',
    ruleText: 'This unit can make no other vow than the Vow of Slaying.',
    ...KNIGHTS,
    oncePerArmy: true,
    grants: [{ name: 'Fear (2)' }],
  },
  {
    name: 'Scion Implacable',
    description: 'Firestorm. No vow but that of Resolve.',
    ruleText: 'This unit can make no other vow than the Vow of Resolve.',
    ...KNIGHTS,
    oncePerArmy: true,
    grants: [{ name: 'Firestorm' }],
  },
  {
    name: 'Scion Uhlan',
    description: 'Fast (2) and Impact (A). No vow but that of Alacrity.',
    ruleText: 'This unit can make no other vow than the Vow of Alacrity.',
    ...KNIGHTS,
    oncePerArmy: true,
    grants: [{ name: 'Fast (2)' }, { name: 'Impact (A)' }],
  },
]
