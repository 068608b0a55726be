/*
 * Expands hand-written tables of rule reminders into one flat list, built once when the module
 * loads. The tables are grouped by the moment at which a reminder matters, so that a phase can be
 * written and read as a block. `triggersOf` then turns each row into a self-contained trigger that
 * carries its own phase and sub-phase. Three tables feed the list: the general rules, the rules of
 * a Shattered Legions force, and the rules of the first battle turn, which also get a flag.
 * Nothing here looks at a battle or a roster: whoever reads the list has to match rule, window and
 * turn.
 */
import type { HH3Window } from '../data/records'

// When the special rules of units come into play, and what their player has to do then.

export interface HH3Trigger {
  /** The name of the rule without its value, as `ruleStem` returns it. */
  rule: string
  /**
   * The moment of the reminder, taken from the key of the table and not from the row. A rule that
   * matters at several moments has one trigger for each of them, so `rule` alone doesn't identify
   * a trigger. For example, Limited Autonomy has three, for movement/move, shooting/attack and
   * assault/charge, each with its own text about moving, shooting or charging. A lookup by name
   * must therefore compare the window as well, or it shows the player a text for the wrong
   * sub-phase.
   */
  window: HH3Window
  /** Whether the rule matters for units of the active player, of the reactive player, or of both. */
  turn: 'active' | 'reactive' | 'any'
  /**
   * What the reminder asks for. With 'mandatory' something has to be done or rolled, with 'choice'
   * the player may decide, 'constraint' marks a limit or a drawback, and 'applies' an effect that
   * holds without a decision of his. The value belongs to the moment and not to the rule: Titan
   * Void Shield Array is 'applies' in setup/deploy, where the shields are just there, but
   * 'mandatory' in end/effects, where a die is rolled for each fallen one. So don't derive it from
   * the name of the rule.
   */
  prompt: 'mandatory' | 'choice' | 'constraint' | 'applies'
  /**
   * A complete sentence for the player, in which "you" is the owner of the unit, also in rows for
   * the reactive player. Since `rule` has no value, one text serves all values of a rule, and says
   * "the rule's value" where the number matters, as for Doomed Heroics. The texts of the first
   * battle turn name that turn themselves, so they stay correct when shown without a look at
   * `firstTurn`.
   */
  text: string
  /** Set if the rule only matters in the first battle turn. */
  firstTurn?: true
}

/**
 * A trigger without its window, which the key of the table supplies. The order is that of the
 * tuple, not of the fields in `HH3Trigger`, and `triggersOf` unpacks it by position. The types of
 * `turn` and `prompt` come from the interface, so a new value has to be added only there. Their
 * values don't overlap, so the compiler notices if the two are swapped. It can't notice a swapped
 * rule and text, as both are plain strings.
 */
type Row = [rule: string, turn: HH3Trigger['turn'], prompt: HH3Trigger['prompt'], text: string]

/** Rows by when they are shown: "movement/move", or several such moments with commas between them. */
type Table = Record<string, Row[]>

/**
 * The general rules. `turn` is seen from the owner of the unit: Primal Terror is 'active' in
 * movement/move, where the enemy would react, but 'reactive' in assault/charge, where the enemy
 * charges. A key with two moments only suits rows whose turn, prompt and text are the same at
 * both. That is why Promethean Endurance stands twice with one text: it is 'reactive' in
 * shooting/attack, but 'any' in assault/fight. Keys are plain strings to the compiler, so a
 * misspelt moment still makes triggers, but with a window of that spelling, which no lookup for
 * the right sub-phase finds.
 */
const BY_MOMENT: Table = {
  'setup/deploy': [
    [
      'Among the Ranks',
      'any',
      'applies',
      'Each of these models is a unit of its own from deployment on, for victory points as well.',
    ],
    [
      'Arae-shrike',
      'any',
      'choice',
      'In Reserves the model can join a unit of the Legio Custodes, which then has Deep Strike.',
    ],
    ['Battlefield Orphans', 'any', 'mandatory', 'The unit begins the battle in Reserves.'],
    [
      'Deep Strike',
      'any',
      'choice',
      'The unit can wait in Reserves and appear anywhere, from battle turn 2 on.',
    ],
    [
      'Everywhere and Nowhere',
      'any',
      'choice',
      'Once all are deployed, the model can be set up anew in your own deployment zone, also in another unit or a transport with room for it.',
    ],
    [
      'Fangs of the Emperor',
      'any',
      'choice',
      'With no other High Command choice in the primary detachment, its Blackshields infantry that isn’t Bulky has Infiltrate (12).',
    ],
    [
      'Harrowmaster',
      'any',
      'choice',
      "If nobody in the model's unit is Bulky, the whole unit has Infiltrate (12).",
    ],
    [
      'Herald of Unreality',
      'any',
      'choice',
      'As Reserves are declared, each such model gives another daemonic unit Deep Strike and the Warp Rift trait.',
    ],
    [
      'Independent Sentries',
      'any',
      'applies',
      'Each of these models is deployed as a unit of its own, and counts as one for victory points.',
    ],
    [
      'Infiltrate',
      'any',
      'choice',
      "The unit can be set up outside the enemy's deployment zone, as many inches from every enemy as the rule's value says. From outside your own zone it can't charge in battle turn 1.",
    ],
    [
      'Marked for Death',
      'any',
      'mandatory',
      'Once the Reserves are declared, mark one enemy unit: Vanguard pays more against it.',
    ],
    [
      'Master of Descent',
      'any',
      'choice',
      'A unit of Antigrav Infantry with this model can wait in Reserves and arrive by Deep Strike as early as battle turn 1.',
    ],
    [
      'Master of the Justaerin',
      'any',
      'choice',
      'Justaerin that the model joins in Reserves have Deep Strike.',
    ],
    [
      'Medicae Support',
      'any',
      'applies',
      'Each of these models is a unit of its own from deployment on, for victory points as well.',
    ],
    [
      'Misplaced Reinforcements',
      'any',
      'mandatory',
      'The unit has to infiltrate, or else begins in Reserves. More than 12" from every enemy, each of its models begins with one wound less.',
    ],
    [
      'Outflank',
      'any',
      'choice',
      "The unit can wait in Reserves and enter from any table edge outside the enemy's deployment zone.",
    ],
    [
      'Titan Void Shield Array',
      'any',
      'applies',
      "The Titan begins with as many void shields as the rule's value says.",
    ],
    ['Void Commander', 'any', 'choice', 'A Breacher Squad that the model joins in Reserves has Deep Strike.'],
  ],
  'start/effects': [
    [
      'Creed of Brutality',
      'active',
      'choice',
      'A Leadership Check: passed, the unit has Impact (S) until the battle turn ends; failed, it is Stunned.',
    ],
    [
      'Dark Dreams',
      'active',
      'choice',
      'Roll a die for the model. 1: it is a Specialist in place of a Command model. 5 or more: it has Feel No Pain (5+).',
    ],
    [
      'Dark Oratory',
      'active',
      'choice',
      'A unit of Word Bearers within 6" has Hatred (Loyalist), or 2 more Leadership and Cool, until your next Effects sub-phase.',
    ],
    [
      'Instil Order',
      'active',
      'choice',
      'A unit of Irregulars can take D3 wounds without saves, then make a check to lose a status.',
    ],
    ['Level-headed', 'active', 'choice', "A check on the model's own characteristics can end one status."],
    [
      'Misplaced Reinforcements',
      'active',
      'applies',
      'The unit has 1 more Weapon Skill and Ballistic Skill, up to 4.',
    ],
    [
      'Promulgation',
      'active',
      'choice',
      'A Cool or Leadership Check: passed, a friendly unit with a magisterium vexilla loses a status, which is Routed for Leadership and any other for Cool.',
    ],
    [
      'Repair Crew',
      'active',
      'applies',
      "One profile of the model regains lost Hull Points, up to the rule's value.",
    ],
    [
      'Shadow of the Conqueror',
      'active',
      'choice',
      'An Intelligence Check: passed, help a unit in Aerial Reserves, or have the guns of the Conqueror ready for the enemy’s next Movement phase.',
    ],
    [
      'Swift of Action',
      'active',
      'choice',
      'At the start of your turn you can give these models 2 more Movement for that turn.',
    ],
    [
      'Tides of Change',
      'reactive',
      'mandatory',
      'Roll a D3: you have so many reaction points in place of the usual one. Those shown here are for a 3.',
    ],
  ],
  'movement/reserves': [
    [
      'Chosen of the Khagan',
      'active',
      'choice',
      'Once in the battle: the reserve rolls of one unit of White Scars succeed in this sub-phase.',
    ],
    [
      "Corax's Shame",
      'active',
      'constraint',
      'While Corvus Corax is in Reserves too, the reserve rolls of this unit are 1 lower.',
    ],
    [
      'Deep Strike',
      'active',
      'choice',
      'Arriving, the unit can appear anywhere, 1" from enemies, edges and impassable terrain. One unit a player turn, none in battle turn 1; it can shoot, but neither move nor charge.',
    ],
    [
      'Ephoroi Excelsis',
      'active',
      'choice',
      'In Reserves with a Venatari Sodality, the model lets the reserve rolls of that unit succeed.',
    ],
    [
      'Herald of Unreality',
      'active',
      'choice',
      'One such model outside combat can open a rift: a Warp Rift unit arrives there without a roll and can charge.',
    ],
    [
      'Master of the Golden Legion',
      'active',
      'choice',
      'Add 1 to the reserve roll of a Legio Custodes unit with Deep Strike, which then has to arrive so.',
    ],
    [
      'Outflank',
      'active',
      'choice',
      'Arriving, the unit can enter from any table edge, 7" from every enemy. From outside your own zone it can\'t charge this turn.',
    ],
    [
      'Sire of the Alpha Legion',
      'active',
      'choice',
      'Alpha Legion units that arrive on a 5+ can enter as if they had Outflank.',
    ],
    [
      'Sire of the Blood Angels',
      'active',
      'choice',
      'Once a turn, add 1 to the reserve roll of a unit of Blood Angels with Deep Strike, which then has to arrive so.',
    ],
    [
      'Sire of the Dark Angels',
      'active',
      'applies',
      'Add 1 to the reserve rolls of Outriders and Scimitar Jetbikes of the Dark Angels.',
    ],
  ],
  'movement/move': [
    [
      'Battlesmith',
      'active',
      'choice',
      'An Intelligence Check tends a friendly vehicle, Automaton or Walker within 6": it regains Wounds or Hull Points, or loses statuses.',
    ],
    [
      'Brutal Enforcement',
      'active',
      'choice',
      'At the start: fire the Banestrike bolt cannon at a Routed unit of your own within 12", which is then no longer Routed.',
    ],
    [
      'Impact Reactive Doors',
      'active',
      'mandatory',
      'If the model has just landed, everybody aboard must get out now.',
    ],
    [
      'Incaendius Boost Pack',
      'active',
      'applies',
      'When it rushes, the model is Antigrav until the Movement phase ends.',
    ],
    [
      'Limited Autonomy',
      'active',
      'constraint',
      "Without a Command model or a Sergeant the unit can't move.",
    ],
    [
      'Primal Terror',
      'active',
      'applies',
      'An enemy who is to react against the unit makes a Leadership Check first. Failed: he is Stunned, and keeps his points.',
    ],
    [
      'Remorseless Advance',
      'active',
      'applies',
      'These models can move up to 4", without a Rush, and still use the Heavy Special Rule. Difficult terrain doesn\'t slow them down.',
    ],
  ],
  'movement/rout': [
    [
      'An Eternity of War',
      'active',
      'choice',
      'When a unit falls back in the Movement phase, it may go in any direction. If that brings it into contact with an enemy, it is no longer Routed.',
    ],
    [
      'Certainty and Resolve',
      'active',
      'applies',
      'At the table edge of your own deployment zone the unit is Suppressed in place of Routed.',
    ],
  ],
  'shooting/attack': [
    ['Automated Fire Protocols', 'active', 'constraint', "The model doesn't shoot in your own turn."],
    [
      'Bastard Sons of Fate',
      'reactive',
      'applies',
      'While Pinned, Suppressed or Stunned, these models have 1 more Toughness and Strength; 2 more under several of these statuses.',
    ],
    [
      'Deadshot',
      'active',
      'choice',
      'Give all weapons Murderous (5+), Shred (5+) or Shock (Pinned, Suppressed) for the attack.',
    ],
    [
      'Designated Quarry',
      'active',
      'choice',
      "Once in the battle, if the unit didn't move: name an enemy vehicle unit and have 1 more Ballistic Skill against it.",
    ],
    [
      'False Colours',
      'reactive',
      'applies',
      'Nobody can shoot at the unit until the model has shot or charged.',
    ],
    [
      'Fatal Strike',
      'active',
      'choice',
      "Once in the battle, if the unit didn't move: 2 more Ballistic Skill until the phase ends.",
    ],
    [
      'Ferrum Occularis',
      'active',
      'applies',
      "If its unit didn't move, nobody has cover saves against this model's shots.",
    ],
    [
      'Fire Discipline',
      'active',
      'applies',
      'When a unit of such models shoots, add 1 to hit for Bolt and Auto weapons in fire groups of more than five dice.',
    ],
    [
      'Independent Fire',
      'active',
      'choice',
      'The vehicle can attack several targets without having to fire snap shots.',
    ],
    [
      'Limited Autonomy',
      'active',
      'constraint',
      "Without a Command model or a Sergeant the unit can't shoot.",
    ],
    [
      'Lords of Profligacy',
      'reactive',
      'choice',
      'When a unit of such models has been shot at, you can have it become Stupefied.',
    ],
    [
      'Mechanised Pattern Cohort',
      'active',
      'applies',
      'After a move of up to 4", vehicles count as stationary for the Heavy Special Rule; not Flyers, and not after a Rush.',
    ],
    [
      'Polymorphine',
      'reactive',
      'applies',
      'Nobody can shoot at the unit until the model has shot or charged.',
    ],
    [
      'Promethean Endurance',
      'reactive',
      'applies',
      "Unmodified rolls of 1 and 2 never wound a unit of such models, whatever the Strength or the rules of the weapon. Armour penetration isn't affected.",
    ],
    [
      'Shadow Walkers',
      'reactive',
      'applies',
      'If nobody in the attacking unit is closer than 18", shots at a unit of such models are snap shots.',
    ],
    ['Supporting Fire', 'active', 'applies', "If its unit didn't move, this model's shots have Pinning (0)."],
    [
      "The Gorgon's Scales",
      'reactive',
      'applies',
      'Shots at a unit of such models wound with 1 less Strength.',
    ],
    [
      'Vengeful Rage',
      'active',
      'mandatory',
      'With 4 wounds or fewer left, the model shoots at the nearest unit in its sight, friend or foe.',
    ],
  ],
  'shooting/attack, assault/charge': [
    [
      'Lies and Obfuscation',
      'reactive',
      'applies',
      'For the shooting, charges and reactions of enemies, these models count as 2" further away than they are.',
    ],
  ],
  'shooting/morale': [
    [
      'Alchem-jackers',
      'any',
      'applies',
      'For units of Irregulars alone, Leadership and Cool Checks ignore what Panic, Pinning, Stun and Suppressive take off.',
    ],
    [
      'Barbaran Resilience',
      'any',
      'applies',
      'The unit makes no Leadership Check for models lost to shooting.',
    ],
    [
      'Blood of Fire',
      'any',
      'applies',
      'The Panic Special Rule of Flame weapons has no effect on a unit of such models.',
    ],
    [
      'Perfection Embodied',
      'any',
      'applies',
      'For each check to avoid a status roll one more die and discard the highest.',
    ],
    [
      'Rite of Pure Thought',
      'any',
      'applies',
      'A unit made up mostly of such models makes no Leadership Check for losses from shooting, except for Panic.',
    ],
    [
      'Surgical Suite',
      'any',
      'choice',
      'Outside combat, one Recovery Test before the check of its unit: if it succeeds, take 2 off the roll of the check.',
    ],
    [
      'The Bitter End',
      'any',
      'applies',
      'If most of a unit are such models, the rules Panic, Pinning, Stun and Suppressive take nothing off its Cool and Leadership.',
    ],
    [
      'Unchained Conviction',
      'any',
      'mandatory',
      'When the unit is Pinned, it falls back at once and is then no longer Pinned.',
    ],
  ],
  'shooting/morale, assault/resolution': [
    [
      'The Angel of Death',
      'any',
      'applies',
      'The Leadership of these models is never below 6. The Fear Special Rule takes no more than 1 off their characteristics, whatever its value.',
    ],
    [
      "The Nails' Bite",
      'any',
      'choice',
      'When a unit of such models fails a Leadership Check, you can have it become Lost to the Nails.',
    ],
  ],
  'assault/charge': [
    [
      'Aberrant',
      'active',
      'mandatory',
      'If an enemy was within 12" as the phase began, the unit must charge him, even out of reach.',
    ],
    [
      'Corrupted Programming',
      'any',
      'mandatory',
      'If the unit is in no combat and has no charge declared for it, it suffers Cybertheurgic Feedback.',
    ],
    ['Death Dealers', 'any', 'applies', "The volleys of these models aren't snap shots."],
    [
      'Demolition Vehicle',
      'active',
      'choice',
      'The vehicle can charge. If the charge roll fails, it is lost and explodes.',
    ],
    [
      'Encarmine Fury',
      'active',
      'applies',
      'After a charge these models have 1 more Strength until the turn ends.',
    ],
    [
      'Feral Warriors',
      'active',
      'mandatory',
      'A unit with Irregulars that could charge, with an enemy within 8" as the Charge sub-phase starts, makes an Intelligence Check; if it fails, it must charge.',
    ],
    [
      'Firestorm',
      'active',
      'choice',
      "The model's volleys aren't snap shots. After its volley the unit may forgo the charge roll.",
    ],
    [
      'Flawless Execution',
      'active',
      'applies',
      'After a charge these models have 1 more Combat Initiative until the phase ends.',
    ],
    [
      'Headstrong',
      'active',
      'choice',
      'The unit can charge after a rush. If the charge fails, it is Stunned and Pinned.',
    ],
    [
      'Impact',
      'active',
      'applies',
      'After a successful charge the named characteristic is better by 1 until the phase ends.',
    ],
    [
      'Lightning Blows',
      'active',
      'applies',
      'After a successful charge the melee weapons have Critical Hit (6+) until the phase ends.',
    ],
    [
      'Limited Autonomy',
      'active',
      'constraint',
      "Without a Command model or a Sergeant the unit can't charge.",
    ],
    [
      'Point Defence',
      'reactive',
      'applies',
      'Charged, the model fires a second volley with a pintle weapon.',
    ],
    [
      'Primal Terror',
      'reactive',
      'applies',
      "An enemy who is to charge the unit makes a Leadership Check first. Failed: he is Stunned and can't try again in this phase.",
    ],
    [
      'Reign of Confusion',
      'active',
      'applies',
      'The target of the model’s first charge in the battle is Stunned, if Polymorphine still hides the model.',
    ],
    [
      'Skill Unmatched',
      'any',
      'choice',
      'At the end, in combat: this model hits, or is hit, as if its Weapon Skill were 1 higher.',
    ],
    [
      'Solar Pattern Cohort',
      'active',
      'applies',
      'Units with the Vanguard Special Rule that leave a Dracosan charge in good order.',
    ],
    [
      'The Eternal Vendetta',
      'active',
      'mandatory',
      'A unit that starts the Assault phase within 12" of a Legion model must charge that unit, even out of reach.',
    ],
    [
      "The Hunter's Strike",
      'active',
      'applies',
      'The Set-up Moves of these models are 2" longer, but no longer than 6".',
    ],
    [
      'Violence Incarnate',
      'active',
      'applies',
      'After a charge these models have 1 more Attacks until the phase ends.',
    ],
    [
      'Ymira class stasis bombs',
      'reactive',
      'applies',
      'An enemy who charges the unit discards the higher die of his charge roll.',
    ],
  ],
  'assault/challenge': [
    ['Avatar of Perfection', 'active', 'mandatory', 'When it can, the model must issue a challenge.'],
    ['Broken in Body', 'reactive', 'choice', 'You decide whether the model can take part in a challenge.'],
    [
      'Champion of the Dark Gods',
      'any',
      'mandatory',
      'When it can, the model must issue a challenge or accept one.',
    ],
    [
      'Champion of the Dominion',
      'any',
      'mandatory',
      'When it can, the model must issue a challenge or accept one.',
    ],
    ["Death's Artisan", 'any', 'mandatory', 'In a challenge the model has to choose the gambit Mirror-form.'],
    [
      'Frenzon Rage',
      'any',
      'mandatory',
      'In a challenge the model has to choose the gambit Biological Overload.',
    ],
    ['Never Back Down', 'any', 'mandatory', 'When it can, the model must issue a challenge or accept one.'],
    [
      'Slayer of Kings',
      'active',
      'mandatory',
      'Sigismund must issue the challenge, and you pick his opponent.',
    ],
  ],
  'assault/fight': [
    [
      'A Talent for Murder',
      'any',
      'applies',
      'In a combat with an enemy unit under a tactical status, these models have 1 more Weapon Skill.',
    ],
    [
      'Bastard Sons of Fate',
      'any',
      'applies',
      'While Pinned, Suppressed or Stunned, these models have 1 more Toughness and Strength; 2 more under several of these statuses.',
    ],
    [
      'Death Cloud',
      'any',
      'mandatory',
      'At the start, each enemy unit in the combat takes one hit for each such model: Strength 1, Poisoned (3+), AP 5, damage 1.',
    ],
    [
      'Ex Oblivio',
      'any',
      'mandatory',
      'As the fighting of a combat ends, each unit in it with a Psyker or a Malefic model, friend or foe, suffers a Warp Rupture.',
    ],
    [
      'Promethean Endurance',
      'any',
      'applies',
      "Unmodified rolls of 1 and 2 never wound a unit of such models, whatever the Strength or the rules of the weapon. Armour penetration isn't affected.",
    ],
    ['Ravening Madmen', 'any', 'constraint', "Enemies hit the model's unit as if its Weapon Skill were 3."],
  ],
  'assault/resolution': [
    ['Autonomic Servo-limbs', 'any', 'choice', 'The model can Disengage, whoever has won the combat.'],
    [
      'Bearers of the Blood Hand',
      'any',
      'applies',
      'Your side has 1 Combat Resolution Point more for the unit.',
    ],
    [
      'Doomed Heroics',
      'any',
      'applies',
      "A combat won against the odds pays as many victory points as the rule's value says.",
    ],
    [
      'Exquisite Suffering',
      'any',
      'applies',
      'Your side has 1 Combat Resolution Point more for each 1 that the enemy rolled for Feel No Pain against these models.',
    ],
    [
      'Flesh Harvester',
      'any',
      'applies',
      'When its unit consolidates after a combat with Infantry or Cavalry, the model gains 1 Flesh Harvest Point; 2 if a Paragon died there.',
    ],
    ['Eaters of the Dead', 'any', 'mandatory', 'After a won combat the unit has to choose The Thirst.'],
    [
      'Imperialis Provosts',
      'any',
      'applies',
      'In a combat with Irregulars that are not Expendable, the player gains 2 Combat Resolution Points if an enemy in it has a tactical status.',
    ],
    [
      'Loot the Dead',
      'any',
      'choice',
      'After a won combat without enemies left, the unit can loot: it scores victory points and is Pinned.',
    ],
    [
      'Lordsbane',
      'any',
      'applies',
      'If the Thegn survives a challenge, his side gains 1 Combat Resolution Point in that combat for each Varagyr in his unit, up to 4.',
    ],
    [
      'Only in Death',
      'any',
      'applies',
      "A unit of such models that fails its Panic check in a combat is Stunned in place of Routed. It can't choose to fall back or to disengage, but may disengage if all of them have the Antigrav sub-type.",
    ],
    [
      "Sire of the Emperor's Children",
      'any',
      'applies',
      "A unit of Emperor's Children that stands wholly outside your deployment zone in the Resolution sub-phase gains 1 Combat Resolution Point more.",
    ],
    ['Slow and Purposeful', 'any', 'constraint', "After a won combat the unit can't pursue."],
    [
      'Soporific Musk',
      'any',
      'choice',
      'Before the enemy says what a unit of his does after the combat, you can have it make a Willpower Check. Failed: it has to hold.',
    ],
    ['The Panoply of Flame', 'any', 'applies', 'Your side has 1 Combat Resolution Point more for the unit.'],
    [
      'To Fight and Die Alone',
      'any',
      'applies',
      'While it fights a combat alone for its side, each wound that it loses in a round is worth 1 Combat Resolution Point to its player, and a challenge that it issues or accepts 1 victory point.',
    ],
    [
      'Unscrupulous Murderers',
      'any',
      'choice',
      'After a combat won or drawn, the unit may choose The Art of Murder.',
    ],
    [
      'Unwavering Conviction',
      'any',
      'applies',
      'Your side has 1 Combat Resolution Point more in a combat with Word Bearers.',
    ],
    [
      'Wargear of Heroes',
      'any',
      'applies',
      'Your side has 1 Combat Resolution Point more if these models caused an unsaved wound in the combat this turn.',
    ],
  ],
  'end/effects': [
    [
      'An Eternity of War',
      'active',
      'mandatory',
      'From the second battle turn on, a unit that is out of combat in your End phase makes a Cool Check, and is Routed if it fails.',
    ],
    [
      'Arae-shrike',
      'active',
      'choice',
      "An Intelligence Check: passed, the enemy's first reserve roll of his next turn is 1 lower.",
    ],
    [
      'Battlefield Orphans',
      'any',
      'mandatory',
      'At the end of the last battle turn the unit is removed as casualties.',
    ],
    [
      'Legacy of Cunning',
      'active',
      'choice',
      'Outside combat, a Cool Check: passed, the model leaves the table and nobody scores for it.',
    ],
    [
      'Malign Influence',
      'active',
      'mandatory',
      'If the unit has made no attack in this turn, it suffers Cybertheurgic Feedback.',
    ],
    [
      'Titan Void Shield Array',
      'active',
      'mandatory',
      'Roll a die for each fallen shield. It is restored on a 6 with a Minoris crew, on 5+ with Senioris, on 4+ with Majoris, on 3+ with Ultima.',
    ],
    [
      'Titan War Horn',
      'active',
      'choice',
      'Once in the battle: until your next Start phase units within 24" have less Leadership, Willpower, Cool and Intelligence.',
    ],
  ],
  'end/statuses': [
    [
      'Auto-Repair',
      'active',
      'applies',
      "The Repair Test of the vehicle succeeds on the rule's value in place of a 6.",
    ],
    [
      'Certainty and Resolve',
      'active',
      'applies',
      'For the check to be no longer Routed roll one more die and discard the highest.',
    ],
    [
      'Lords of Ultramar',
      'active',
      'choice',
      'Units within 12" may use the characteristic of this model for their checks.',
    ],
    [
      'Only in Death does Duty End',
      'active',
      'choice',
      'In your End phase you may rid a Routed unit of that status. It then suffers D3+1 wounds with damage 1 and no AP.',
    ],
    [
      'Squadron Tactics',
      'active',
      'applies',
      'With another such vehicle within 6", add 2 to the repair rolls for this one.',
    ],
  ],
  'end/victory': [
    ['Comptroller', 'active', 'applies', 'The unit scores more for an objective that it holds.'],
    [
      'Convocators',
      'any',
      'choice',
      'At the start, a Psyker can make a Willpower Check for a unit, friend or foe. Passed: it has 1 more on its Line and no Vanguard. Failed: 1 less, and the Psyker takes D3 wounds.',
    ],
    [
      'Desecrators',
      'any',
      'choice',
      'At the start, a Willpower Check: passed, the unit has Line (1), with a margin of 2 Line (2), of 3 or more Line (3). Failed: Perils of the Warp.',
    ],
    [
      'Flesh Harvester',
      'any',
      'applies',
      'As the battle ends, one of your models with this rule scores a victory point for each of its Flesh Harvest Points.',
    ],
    [
      'Hedonists',
      'active',
      'choice',
      'At the start, one unit has 1 more on its Line, and no Vanguard, for each tactical status of enemies within 18" and in sight.',
    ],
    ['Heedless', 'any', 'constraint', 'The unit can neither hold nor contest objectives.'],
    ['Line', 'active', 'applies', 'The unit scores more for an objective that it holds.'],
    [
      'Magisterium Vexilla',
      'reactive',
      'applies',
      'An enemy unit within 8" makes a Leadership Check before it scores. Failed: it scores 1 victory point there.',
    ],
    [
      'Ogryn Conscripts',
      'any',
      'applies',
      'Ogryn Brutes are not Heedless while a model with Instill Order is in their unit.',
    ],
    [
      'Psycho-Conditioned',
      'active',
      'mandatory',
      'Before the unit scores an objective, it makes a Willpower Check. Failed: it is Stunned and scores nothing.',
    ],
    [
      'Reapers of Lives',
      'any',
      'constraint',
      "The unit can neither hold nor contest objectives. Instead you score D3 Victory Points for each enemy unit that it wipes out by shooting or in combat: 1 if a vehicle does it, and less by the value of the victim's Expendable Special Rule.",
    ],
    [
      'Reconnaissance Pattern Cohort',
      'active',
      'applies',
      'Cavalry can hold objectives and moves further when it evades.',
    ],
    [
      'Support Unit',
      'active',
      'constraint',
      "The unit scores no more for an objective than the rule's value says.",
    ],
    ['The Spoils of Victory', 'any', 'constraint', 'The unit can neither hold nor contest objectives.'],
    ['Vanguard', 'active', 'constraint', 'The unit scores no more than 1 victory point for an objective.'],
  ],
}

/** Rules that all models gain in a Shattered Legions force, listed under the name of the Legion that gives them. */
const OF_SURVIVORS: Table = {
  'movement/move': [
    [
      'Death Guard',
      'active',
      'applies',
      "All models gain Children of Barbarus: difficult and dangerous terrain doesn't hinder them, and they pass every Dangerous Terrain Test.",
    ],
  ],
  'movement/move, assault/charge': [
    [
      'White Scars',
      'active',
      'applies',
      'All models gain Swift of Action: a unit of them that rushes or makes a Set-up Move has 1 more Initiative until the sub-phase ends.',
    ],
  ],
  'shooting/attack': [
    [
      'Raven Guard',
      'reactive',
      'applies',
      'All models gain Masters of Obfuscation: if they moved in your Movement phase, they have Shrouded (6+) until your next turn.',
    ],
  ],
  'shooting/attack, assault/charge': [
    [
      'Ultramarines',
      'active',
      'applies',
      'All models gain Methodical Fighters: enemies who shoot at their unit in a reaction fire snap shots.',
    ],
  ],
  'shooting/morale': [
    [
      'Iron Warriors',
      'any',
      'applies',
      'All models gain Accustomed to Devastation: in the Morale sub-phase they pass Leadership Checks on a 9 or less.',
    ],
    [
      'Salamanders',
      'any',
      'applies',
      'All models gain Scions of the Flame: the Panic Special Rule of Flame weapons has no effect on their unit.',
    ],
  ],
  'shooting/morale, assault/resolution': [
    [
      'Dark Angels',
      'any',
      'applies',
      'All models gain Children of Old Night: the Fear Special Rule only affects them within 6", in place of 12".',
    ],
  ],
  'assault/charge': [
    [
      'Alpha Legion',
      'any',
      'applies',
      'All models gain Assassination Tactics: their volleys have Precision (6+).',
    ],
    [
      'Imperial Fists',
      'any',
      'applies',
      'All models gain Devastating Volleys: they can fire bolters in volleys.',
    ],
    [
      'Iron Hands',
      'any',
      'applies',
      'All models gain Iron Resolve: they have Feel No Pain (4+) against volleys.',
    ],
    [
      'Space Wolves',
      'active',
      'applies',
      'All models gain Spirit of Fenris: their Set-up Moves can be 1" longer, up to 6".',
    ],
    [
      'Word Bearers',
      'active',
      'applies',
      'All models gain Zealous Devotion: their unit rolls one more die for its charge and drops the two lowest.',
    ],
  ],
  'assault/fight': [
    [
      'Blood Angels',
      'any',
      'applies',
      'All models gain Vengeful Blows: once their unit has lost a model in the phase, they add 1 to their rolls to wound in melee.',
    ],
    [
      "Emperor's Children",
      'any',
      'applies',
      'All models gain Unparalleled Skill: in melee they always hit on a 4+.',
    ],
    [
      'Sons of Horus',
      'any',
      'applies',
      'All models gain Brutal Tradition: they add 1 to their rolls to hit in a combat in which you have fewer models than the enemy. Bulky models count with the value of their rule.',
    ],
  ],
  'assault/resolution': [
    [
      'Night Lords',
      'any',
      'applies',
      'All models gain Murderous Reputation: if their unit has killed an enemy model, you gain 1 more Combat Resolution Point in that combat.',
    ],
    [
      'Thousand Sons',
      'any',
      'applies',
      'All models gain Conjured Illusions: when their unit falls back from a combat, no enemy can pursue.',
    ],
    ['World Eaters', 'any', 'applies', 'All models gain Frenzied Pursuit: their unit can pursue 2" further.'],
  ],
}

/** Rules that only last for the first battle turn: mostly those that a Primarch gives his Legion. */
const IN_FIRST_TURN: Table = {
  'start/effects': [
    [
      'Sire of the Thousand Sons',
      'active',
      'applies',
      'In the first battle turn, units of Thousand Sons roll three dice for a Manifestation Check and use any two.',
    ],
  ],
  'movement/move': [
    [
      'Sire of the Raven Guard',
      'active',
      'applies',
      'In the first battle turn all Infantry of the Raven Guard has Move Through Cover.',
    ],
    [
      'Sire of the Sons of Horus',
      'active',
      'applies',
      'In the first battle turn all models of the Sons of Horus but vehicles have 1 more Movement.',
    ],
    [
      'Sire of the Space Wolves',
      'active',
      'applies',
      'In the first battle turn all Infantry of the Space Wolves has Move Through Cover.',
    ],
  ],
  'movement/move, assault/charge': [
    [
      'Sire of the White Scars',
      'active',
      'applies',
      'In the first battle turn all Infantry and Paragons of the White Scars have Fast (2).',
    ],
    [
      'Sire of the World Eaters',
      'active',
      'applies',
      'In the first battle turn all Infantry and Paragons of the World Eaters have Fast (2).',
    ],
  ],
  'shooting/attack': [
    [
      'Sire of the Death Guard',
      'active',
      'applies',
      'In the first battle turn, when a unit of Death Guard alone shoots, each Fire Group with a Firepower of 11 or more in all has Pinning (0).',
    ],
    [
      'Sire of the Imperial Fists',
      'reactive',
      'applies',
      'In the first battle turn all Infantry of the Imperial Fists has a cover save of 5+ within your deployment zone.',
    ],
    [
      'Sire of the Iron Hands',
      'reactive',
      'applies',
      'In the first battle turn all Infantry of the Iron Hands has Feel No Pain (6+).',
    ],
    [
      'Treacherous Lure',
      'reactive',
      'constraint',
      'Nobody can shoot at the unit in the first battle turn, except in volleys and reactions.',
    ],
  ],
  'shooting/morale, assault/resolution': [
    [
      'Sire of the Salamanders',
      'any',
      'applies',
      'In the first battle turn nothing lowers the Leadership, Willpower, Cool and Intelligence of your Salamanders.',
    ],
    [
      'Sire of the Word Bearers',
      'any',
      'applies',
      'In the first battle turn, units of Word Bearers alone pass every Leadership Check.',
    ],
  ],
  'end/victory': [
    [
      'Sire of the Iron Warriors',
      'reactive',
      'applies',
      'In the first battle turn all Infantry of the Iron Warriors has Expendable (1); where it is Expendable anyway, the value is 1 higher.',
    ],
    [
      'Sire of the Ultramarines',
      'any',
      'applies',
      'In the first battle turn Infantry of the Ultramarines can hold and contest objectives in spite of tactical statuses.',
    ],
  ],
}

/**
 * Flattens a table in three steps: over its keys, over the moments in each key, and over the rows.
 * The result keeps the order of the table, and for a key with two moments all rows come for the
 * first one before they come again for the second. For example, 'shooting/morale,
 * assault/resolution' in `BY_MOMENT` has two rows and gives four triggers: The Angel of Death and
 * The Nails' Bite for shooting/morale, then both for assault/resolution. The separator must be a
 * comma with one space: without the space the key would stay in one piece and be cut wrongly at
 * its slashes.
 */
const triggersOf = (table: Table): HH3Trigger[] =>
  Object.entries(table).flatMap(([moments, rows]) =>
    moments.split(', ').flatMap((moment) => {
      // 'assault/fight' becomes the phase 'assault' and the sub-phase 'fight'. Each moment in the
      // tables has exactly one slash. The defaults keep both parts strings for a moment without
      // one: 'assault' alone would give an empty sub-phase, not an undefined one. Anything after a
      // second slash would be dropped without an error.
      const [phase = '', subPhase = ''] = moment.split('/')
      // Made once for each moment of a key, so the triggers from its rows share this object, and a
      // change to the window of one would change the others too. The same moment under another key
      // or in another table gets an object of its own: assault/charge, for instance, comes from
      // its own key and from the one that it shares with shooting/attack. Compare `phase` and
      // `subPhase`, therefore, and not the objects themselves.
      const window = { phase, subPhase }
      // Gives the positions of the row their names and adds the window. From the row for Line
      // under 'end/victory' comes a trigger with the rule 'Line', the phase 'end', the sub-phase
      // 'victory', the turn 'active' and the prompt 'applies'. `firstTurn` is left out here, since
      // a row doesn't know its table; the list below adds it for the one table that needs it.
      return rows.map(([rule, turn, prompt, text]) => ({ rule, window, turn, prompt, text }))
    }),
  )

/**
 * The order counts for anyone who filters the list by window: general rules come first, then those
 * of Shattered Legions, then those of the first turn. For movement/move that means Battlesmith and
 * the others, then Death Guard and White Scars, then the Sires. Triggers from `OF_SURVIVORS` carry
 * no mark of their own, and their `rule` is the name of a Legion, so a reader has to look them up
 * by that name, for such a force. `true as const` keeps the type at the literal that `firstTurn`
 * asks for, not boolean. The tables and `triggersOf` must stay above this line, because it runs
 * them as the module loads.
 */
export const HH3_TRIGGERS: readonly HH3Trigger[] = [
  ...triggersOf(BY_MOMENT),
  ...triggersOf(OF_SURVIVORS),
  ...triggersOf(IN_FIRST_TURN).map((trigger) => ({ ...trigger, firstTurn: true as const })),
]
