/*
 * Supplies the tables of army-wide choices as two exported arrays, one entry for each faction's
 * system, with its label, its limits and its options. An option pairs a text for the player with
 * optional fields that state part of the same effect as data, so a change to one usually calls for
 * a change to the other. Some options are written out, while others are built when the module
 * loads, from short rows or from the shared list of Legions. That building joins LEGION_LISTS with
 * ROMAN by position and with ARMY_LISTS and SURVIVOR_RULES by id, so a change to the Legions
 * touches all of them.
 */
import type { HH3OathSystem, HH3SubFactionSystem } from '@/hh3/data/records'
import { ARMY_LISTS, LEGION_LISTS, type ListId } from './lists.ts'

// Choices that an army makes for all its units: provenances, doctrines, paradigms, and the oaths of a warband.

const ROMAN = [
  'I',
  'III',
  'IV',
  'V',
  'VI',
  'VII',
  'VIII',
  'IX',
  'X',
  'XII',
  'XIII',
  'XIV',
  'XV',
  'XVI',
  'XVII',
  'XVIII',
  'XIX',
  'XX',
]

/**
 * The Militia's options are rows of name, effect and side, which the map at their end turns into
 * objects. A third entry of 'traitor' becomes allegiance: 'traitor', as for Tainted Flesh; a row
 * without it gets no allegiance field, and any other word there would be dropped without an error.
 * The other systems write their objects out and can also name a detachment that the option doubles
 * or unlocks. Names of options serve as keys: provenanceBreaches in check.ts compares them exactly
 * with the subFactionGate of units and upgrades, so renaming an option means changing its gates as
 * well.
 */
export const SUB_FACTIONS: HH3SubFactionSystem[] = [
  {
    faction: 'imperialis-militia',
    label: 'Provenance of War',
    note: 'Where the army comes from changes its Irregulars, and opens weapons to it. With a Force Commander it may have two provenances.',
    placeholder: '[Provenance]',
    secondWith: 'Force Commander',
    options: [
      [
        'Abhuman Muster',
        'Irregulars: +1 Strength, -1 Ballistic Skill and Impact (LD). Assault shields are open to the army.',
      ],
      [
        'Alchem-jackers',
        'For units of Irregulars alone, Leadership and Cool Checks ignore what Panic, Pinning, Stun and Suppressive take off. Their Infantry may have Frenzon.',
      ],
      [
        'Armoury of Old Night',
        'Infantry Irregulars: an armour save better by one step, though never 2+, and Slow and Purposeful. Volkite weapons are open to the army.',
      ],
      [
        'Arms of the Omnissiah',
        'Infantry Irregulars have Implacable Advance. Las-locks and arc rifles are open to the army, and so are the Triaros and the Krios, with -1 Ballistic Skill and Third-Line.',
      ],
      [
        'Augmented Levy',
        'Infantry Irregulars have the Rite of Pure Thought. Models of a Command Troop may have Repair Automata.',
      ],
      [
        'Cyber-augmetics',
        'Infantry Irregulars: +1 Intelligence and Eternal Warrior (1). Their Command models and Sergeants may have rad grenades.',
      ],
      [
        'Debased Rabble',
        'Traitors only. Irregulars: +1 Cool and -1 Intelligence. Tainted implements are open to the army.',
        'traitor',
      ],
      [
        'Feral Warriors',
        'Irregulars have Impact (WS). A unit with Irregulars that could charge, with an enemy within 8" as the Charge sub-phase starts, makes an Intelligence Check; if it fails, it must charge. Paired close combat weapons are open to the army.',
      ],
      [
        'Gene-crafted',
        'Infantry Irregulars gain the Light sub-type; those with the Heavy sub-type lose that instead. Needle weapons are open to the army.',
      ],
      [
        'Imperialis Provosts',
        'In a combat with Irregulars that are not Expendable, the player gains 2 Combat Resolution Points if an enemy in it has a tactical status. Shock mauls and webbers are open to the army.',
      ],
      [
        'Industrial Levy',
        'Irregulars have Move Through Cover. Mining lasers, seismic cannon and heavy industrial weapons are open to the army.',
      ],
      [
        'Kinfolk Helots',
        'Infantry Irregulars: +1 Toughness, -1 Initiative and Movement. One Grenadier Troop of each detachment can become Exo-riggers.',
      ],
      [
        'Legacy of the Great Crusade',
        'Irregulars that are not Expendable: +1 Ballistic Skill. Lasrifles and rotor cannon are open to the army.',
      ],
      [
        'Ogryn Conscripts',
        'Ogryn Brutes are not Heedless while a model with Instill Order is in their unit. Their assault shields may become boarding shields.',
      ],
      [
        'Survivors of the Dark Age',
        'Vehicles of the Militia have Auto-Repair (5+). Rhinos, Termites and Land Raider Carriers are open to the army, with -1 Ballistic Skill and Third-Line.',
      ],
      [
        'Tainted Flesh',
        'Traitors only. Irregulars have Aflame (1) and Impact (I). A Rogue Psyker may have two psychic disciplines.',
        'traitor',
      ],
      [
        'Unending Horde',
        'Infantry Troops and Levy Troops have Endless Horde (4+). Models of Command Troops and Infantry Troops may have Expendable (1).',
      ],
      [
        'Voidbourne',
        'Irregulars that are neither Bulky nor Expendable have Infiltrate (18). A Reconnaissance Troop or Command Troop can become Voidjumpers. Paired pistols are open to the army.',
      ],
      [
        'Warrior Elite',
        'Irregulars: +1 Leadership, to 9 at most. A Militia vexilla may be an auxilia vexilla instead.',
      ],
    ].map(([name, effect, side]) => ({
      name: name!,
      effect: effect!,
      ...(side === 'traitor' && { allegiance: side }),
    })),
  },
  {
    faction: 'solar-auxilia',
    label: 'Cohort Doctrine',
    placeholder: '[Cohort Doctrine]',
    options: [
      {
        name: 'Ultima Pattern Cohort',
        effect:
          'In each Movement, Shooting and Assault phase one Lasrifle Section can react for 1 reaction point less. Infantry Tercios cost half, and each Line Command Section opens two.',
        doublesDetachment: 'Infantry Tercio',
      },
      {
        name: 'Solar Pattern Cohort',
        effect:
          'Units with the Vanguard Special Rule that leave a Dracosan charge in good order. Veletaris Tercios cost half, and each Veletaris Command Section opens two.',
        doublesDetachment: 'Veletaris Tercio',
      },
      {
        name: 'Reconnaissance Pattern Cohort',
        effect:
          'Cavalry can hold objectives and moves further when it evades. Scout Tercios cost half, and each Hermes Command Section opens two.',
        doublesDetachment: 'Scout Tercio',
      },
      {
        name: 'Mechanised Pattern Cohort',
        effect:
          'After a move of up to 4", vehicles count as stationary for the Heavy Special Rule; not Flyers, and not after a Rush. Armour Tercios cost half, and each Armoured Command Section opens two.',
        doublesDetachment: 'Armour Tercio',
      },
      {
        name: 'Iron Pattern Cohort',
        effect:
          'Lasrifle Sections have Expendable (1). The army may have Iron Tercios, whose units can hold and contest objectives if they have both a Tech-Priest and Automata.',
        unlocksDetachment: 'Iron Tercio',
      },
      {
        name: 'Siege Pattern Cohort',
        effect:
          'The value of Pinning on weapons with the Barrage Special Rule is higher by 1. Artillery Tercios cost half, and each Artillery Command Section opens two.',
        doublesDetachment: 'Artillery Tercio',
      },
      {
        name: 'Oblitum Pattern Cohort',
        allegiance: 'loyalist',
        effect:
          'Units are Talons of the Emperor, and the army has no Legiones Auxilia designation. Nothing lowers their Leadership, but they make a Willpower Check before they react or score an objective; if it fails, they are Stunned and do neither. Each Veletaris Tercio can have a Helot Tercio of Militia beside it, at no cost.',
        unlocksDetachment: 'Helot Tercio',
        undesignated: true,
      },
      {
        name: 'Fateweaver Cohort',
        allegiance: 'traitor',
        effect:
          'Units serve Tzeentch and are Convocators. Command models are Psykers with Fateweaving and no other discipline. Each Infantry Tercio can have an Ætheric Incursion Detachment of daemons beside it, at no cost.',
        unlocksDetachment: 'Ætheric Incursion Detachment',
      },
      {
        name: 'Sublime Cohort',
        allegiance: 'traitor',
        effect:
          'Units serve Slaanesh and have Fast (1). Command models are Psykers with Enraptura and no other discipline. Each Infantry Tercio can have an Antemasque Detachment of daemons beside it, at no cost.',
        unlocksDetachment: 'Antemasque Detachment',
      },
    ],
  },
  {
    faction: 'questoris-familia',
    label: 'Household Paradigm',
    placeholder: '[Questoris Familia]',
    options: [
      {
        name: 'Questoris Imperialis',
        effect:
          'The army may have one Yeomanry Mesnie without a Lord Scion, and as many Lord Scions as it wants. Its knights have the reaction Rallying Cry.',
        unlocksDetachment: 'Yeomanry Mesnie',
      },
      {
        name: 'Questoris Mechanicum',
        effect:
          'The army may have one Automata Talon without a Preceptor, and as many Preceptors as it wants. Its knights have the reaction Rad Purge.',
        unlocksDetachment: 'Automata Talon',
      },
      {
        name: 'Questoris Mendicant',
        effect:
          'The army may have one Armiger Talon without a Scion Aspirant. Knights of a Lord of War Detachment may each have a household rank. Its knights have the reaction Valorous End.',
        unlocksDetachment: 'Armiger Talon',
      },
    ],
  },
]

/**
 * Opens the effect of three oaths: The Spoils of Victory, The Blade of the Just and Reapers of
 * Lives, each of which excludes the other two. It ends with a full stop but no space, so the
 * templates add the space themselves. The sentences after it begin with "They" or "Their" and rely
 * on the models being named here. It has to stay above WARBAND_OATHS, whose templates read it
 * while the array is being built; a const that is read before its declaration throws.
 */
const LOST_LINE =
  "Its models lose the Line Special Rule and the Vanguard Special Rule and can't gain them again."

/** The rule that each Legion gives to all models of a Shattered Legions force. */
const SURVIVOR_RULES: Partial<Record<ListId, string>> = {
  'dark-angels': 'Children of Old Night: the Fear Special Rule only affects them within 6", in place of 12".',
  'emperors-children': 'Unparalleled Skill: in melee they always hit on a 4+.',
  'iron-warriors':
    'Accustomed to Devastation: in the Morale sub-phase they pass Leadership Checks on a 9 or less.',
  'white-scars':
    'Swift of Action: a unit of them that rushes or makes a Set-up Move has 1 more Initiative until the sub-phase ends.',
  'space-wolves': 'Spirit of Fenris: their Set-up Moves can be 1" longer, up to 6".',
  'imperial-fists': 'Devastating Volleys: they can fire bolters in volleys.',
  'night-lords':
    'Murderous Reputation: if their unit has killed an enemy model, you gain 1 more Combat Resolution Point in that combat.',
  'blood-angels':
    'Vengeful Blows: once their unit has lost a model in the phase, they add 1 to their rolls to wound in melee.',
  'iron-hands': 'Iron Resolve: they have Feel No Pain (4+) against volleys.',
  'world-eaters': 'Frenzied Pursuit: their unit can pursue 2" further.',
  ultramarines: 'Methodical Fighters: enemies who shoot at their unit in a reaction fire snap shots.',
  'death-guard':
    "Children of Barbarus: difficult and dangerous terrain doesn't hinder them, and they pass every Dangerous Terrain Test.",
  'thousand-sons': 'Conjured Illusions: when their unit falls back from a combat, no enemy can pursue.',
  'sons-of-horus':
    'Brutal Tradition: they add 1 to their rolls to hit in a combat in which you have fewer models than the enemy. Bulky models count with the value of their rule.',
  'word-bearers': 'Zealous Devotion: their unit rolls one more die for its charge and drops the two lowest.',
  salamanders: 'Scions of the Flame: the Panic Special Rule of Flame weapons has no effect on their unit.',
  'raven-guard':
    'Masters of Obfuscation: if they moved in your Movement phase, they have Shrouded (6+) until your next turn.',
  'alpha-legion': 'Assassination Tactics: their volleys have Precision (6+).',
}

/**
 * Exclusions are listed by name on both sides, so a renamed oath has to be changed in the lists of
 * its rivals too. Roles in bansChoices, onlyChoices and slotSwap must also appear in the effect
 * with the same spelling, which is what oathBreaches in check.ts looks for. A slotSwap covers only
 * the kinds it lists: Pride is our Armour turns Troops into Elites in primary and allied
 * detachments, while its ban on Troops has no such limit. For Panoply of Old, place 0 gets "I" and
 * place 1 gets "III", as ROMAN skips II and XI; LEGION_LISTS must keep that order, and a place
 * beyond the 18 numerals would read "undefined".
 */
export const WARBAND_OATHS: HH3OathSystem[] = [
  {
    faction: 'blackshields',
    label: 'Oaths of Moment',
    note: 'A primary detachment swears up to two oaths, an allied one a single one. The detachments that go with it fight under the same.',
    max: 2,
    alliedMax: 1,
    options: [
      {
        name: 'The Eternal Vendetta',
        effect:
          'Against an army with any Legion, all models have Hatred (Legiones Astartes); if its primary detachment is a Legion, that rule also adds 1 to their rolls to hit. A unit that starts the Assault phase within 12" of a Legion model must charge that unit, even out of reach.',
      },
      {
        name: 'Panoply of Old',
        effect:
          "Name a Legion: the detachment may take the weapons and wargear of that Legion's armoury, though neither its rites, its prime advantages nor the extras of its officers and vehicles.",
        needsLegion: true,
        legions: LEGION_LISTS.map((legion, place) => `${ROMAN[place]} – ${ARMY_LISTS.get(legion)}`),
      },
      {
        name: 'Only in Death does Duty End',
        effect:
          'In your End phase you may rid a Routed unit of that status. It then suffers D3+1 wounds with damage 1 and no AP.',
      },
      {
        name: 'The Spoils of Victory',
        effect: `${LOST_LINE} They have Loot the Dead in their place: with the same value for Line, half of it for Vanguard. Their units neither hold nor contest objectives.`,
        excludes: ['Reapers of Lives', 'The Blade of the Just'],
      },
      {
        name: 'An Eternity of War',
        effect:
          'When a unit falls back in the Movement phase, it may go in any direction. If that brings it into contact with an enemy, it is no longer Routed. From the second battle turn on, a unit that is out of combat in your End phase makes a Cool Check, and is Routed if it fails.',
      },
      {
        name: 'The Flesh is Weak',
        effect:
          'Infantry becomes Automata and has Linked Cogitator Units in place of Bastard Sons of Fate. Transports have an Augmetic Transport Bay.',
      },
      {
        name: 'The Legacy of Nikaea',
        effect:
          'Sergeants, Champions, Specialists and Command models are Psykers with the Malignant discipline, beside those that they have already.',
      },
      {
        name: 'The Broken Helix',
        effect:
          'Choose Clone or Aberrant: units that would have the Line Special Rule or the Vanguard Special Rule have that rule instead, and lose Fury of the Legion for good.',
        choices: ['Clone', 'Aberrant'],
      },
      {
        name: 'In Disgrace all are Equal',
        effect:
          'No Command and no High Command choices. All other slots are prime slots, with Petty Warlord as their only advantage, and none for vehicles.',
        bansChoices: ['Command', 'High Command'],
        onlyAdvantage: 'Petty Warlord',
      },
      {
        name: 'Pride is our Armour',
        effect:
          'In a primary or allied detachment the Troops slots are Elites slots. No detachment of this oath has Troops choices.',
        bansChoices: ['Troops'],
        slotSwap: { from: 'Troops', to: 'Elites', kinds: ['primary', 'allied'] },
      },
      {
        name: 'The Taint of the Xenos',
        effect:
          'Deathlocks and doomlocks join the special weapons that the models can choose, and halo blades the wargear of officers.',
      },
      {
        name: 'The Weapons of Desperation',
        effect:
          'Every bolter and bolt pistol has to be exchanged, free of charge, for a reclaimed weapon, and for nothing else. One model in three may have a heavy stubber, and one in three a melee weapon.',
      },
      {
        name: 'The Blade of the Just',
        effect: `${LOST_LINE} They have Doomed Heroics with twice that value in their place; models that had neither, and are not Heedless, have Doomed Heroics (3).`,
        excludes: ['Reapers of Lives', 'The Spoils of Victory'],
      },
      {
        name: 'Reapers of Lives',
        effect: `${LOST_LINE} Their units neither hold nor contest objectives, nor score for any. Instead you score D3 Victory Points for each enemy unit that they wipe out by shooting or in combat: 1 if it was done by a vehicle, and less by the value of the victim's Expendable Special Rule.`,
        excludes: ['The Spoils of Victory', 'The Blade of the Just'],
      },
      {
        name: 'Alone and Forgotten',
        effect:
          'Only Command choices: Troops slots are Command slots, and only Centurions, on foot or in Terminator armour, may fill them. Each has +1 Wounds, +1 to Willpower, Cool or Intelligence, and the rules Heedless and To Fight and Die Alone.',
        onlyChoices: ['Command'],
        slotSwap: { from: 'Troops', to: 'Command', kinds: ['primary', 'allied', 'auxiliary'] },
        unitLock: { role: 'Command', units: ['Centurion', 'Centurion in Terminator Armour'] },
      },
    ],
  },
  {
    faction: 'shattered-legions',
    label: 'Legions of the Force',
    note: 'Choose two or three Legions whose survivors fight here. Each model takes its wargear from the armoury of one of them, and has what every one of them brings.',
    min: 2,
    max: 3,
    alliedMax: 3,
    options: LEGION_LISTS.map((legion) => {
      // The exclamation mark only satisfies the type checker. An id in LEGION_LISTS that
      // ARMY_LISTS lacks would still give undefined here, both as the option's name and inside its
      // text. Panoply of Old looks its Legions up in the same way, so the two systems call a
      // Legion by the same name, though the other one puts a numeral before it.
      const name = ARMY_LISTS.get(legion)!
      // The effect ends with the Legion's entry in SURVIVOR_RULES, which brings its own full stop:
      // for 'iron-hands' it closes with "All models gain Iron Resolve: they have Feel No Pain (4+)
      // against volleys." New entries should therefore begin with the name of the rule and end as
      // a whole sentence. The record is Partial, so the compiler doesn't notice a Legion without
      // an entry, and the text would then read "All models gain undefined".
      return {
        name,
        effect: `Survivors of the ${name} are part of the force, with their armoury. All models gain ${SURVIVOR_RULES[legion]}`,
      }
    }),
  },
]
