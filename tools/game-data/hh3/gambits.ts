/*
 * Builds the table of challenge gambits as plain records, each with a name, the text of its effect
 * and, where one applies, the legion, discipline or unit it belongs to. Small helper functions
 * turn short argument lists into rows, and rows that fit none of them are written out as object
 * literals. When the module loads, the rows are flattened once, in table order, into the exported
 * list. On the way, a row that names several units grows into its own record plus one more for
 * each of those units. Nothing checks for duplicates, so a row entered twice comes out twice.
 */
import type { HH3GambitRecord } from '@/hh3/data/records'

/**
 * A row is an exported record with two differences: `effect` is always a plain string here, and
 * `units` exists only in this table. The flattening step takes `units` off before it emits the
 * row, so the field never reaches the exported records. Don't confuse it with `unit`, which stays
 * on the record and ties it to a single unit. A row with `units` still yields its own record
 * without a unit, whereas a row with `unit` yields just the one record for that unit.
 */
type Row = Omit<HH3GambitRecord, 'effect'> & { effect: string; units?: string[] }

/**
 * Ties a gambit to one unit and sets neither legion nor discipline. The unit comes first here,
 * while `rite` and `custodes` start with the gambit's name. As all three arguments are strings,
 * the type checker accepts a swapped pair, and the gambit would then be filed under the wrong name
 * and unit.
 */
const only = (unit: string, name: string, effect: string): Row => ({ name, unit, effect })

/**
 * Gives several units the same gambit by making one separate row for each, all with the same name
 * and effect. The three units of Blissful Pain, for example, become three rows. It returns an
 * array, so the table has to spread the result, and an empty list of units adds no rows. Unlike a
 * row with `units`, it makes no extra record without a unit. Use it where the gambit belongs to
 * these units alone, and `units` where a discipline has it as well.
 */
const each = (units: string[], name: string, effect: string): Row[] =>
  units.map((unit) => only(unit, name, effect))

/**
 * Creates a gambit that only one rite of a Legion gives. It has no `legion`, since the rite refers to the gambit by
 * name.
 */
const rite = (name: string, effect: string): Row => ({ name, effect })

/**
 * Sets the legion but no unit, so the gambit isn't tied to any particular unit of that legion. A
 * gambit for a single unit goes through `only` instead, which leaves the legion out.
 */
const custodes = (name: string, effect: string): Row => ({ name, legion: 'legio-custodes', effect })

/**
 * Three rows share this text: two that `each` makes for named units, and one that carries a
 * discipline instead of a unit. Keeping it in one constant means that a change of wording reaches
 * all of them. It has to be declared above the table, because the table is evaluated as soon as
 * the module loads and reading a `const` before its declaration throws. The same goes for the
 * helper functions.
 */
const OF_LORD_OF_CHANGE =
  'In the Strike step the model can fight with the Weapon Skill, the Strength and the weapons of a Lord of Change.'

/**
 * The order of the rows is the order of the exported list, and the copies for `units` come
 * directly after their own row. The Myrmidon's Path, with two units, gives three records: first
 * one with the discipline Myrmidax and no unit, then one for each Myrmidon host. Those copies
 * carry only name, unit and effect, so a legion, a discipline or any field added to a row later
 * doesn't pass to them. Names aren't unique: Master of Fates occurs three times, so a lookup by
 * name alone can match several records. Effects are display text, and one of them contains line
 * breaks and bullets.
 */
const ROWS: Row[] = [
  rite(
    'Sword of the Order',
    'With a paragon blade, any chainsword, power sword or force sword, or a weapon of the Sword of the Order trait: 1 attack less, and Critical Hit (6+), or a Critical Hit better by 1.',
  ),
  rite('Paragon of Excellence', 'Only in the first Face-Off. 2 more on the Focus roll.'),
  rite(
    'The Broken Mirror',
    'Outside Support counts double on the Focus roll. 1 more if the unit is Stupefied.',
  ),
  rite(
    'Spiteful Demise',
    'If the model loses its last Wound in the next Strike step, you can have it hit its opponent once: Strength 6, AP 4, damage 2, with Breaching (5+).',
  ),
  rite(
    'The Path of the Warrior',
    'Before the Focus roll say whether the die will show 1 to 3 or 4 to 6. If you are right, nothing is taken off the roll.',
  ),
  rite(
    'A Saga Woven of Glory',
    'If the model wins and its opponent falls, its unit has 1 more Attacks in the following Fight sub-phase.',
  ),
  {
    name: 'No Prey Escapes',
    legion: 'space-wolves',
    effect: "The opponent can't end the challenge before one of the two has fallen.",
  },
  rite(
    'A Wall Unyielding',
    "Combat Initiative isn't added to the Focus roll. The model has Eternal Warrior (1) in the Strike step.",
  ),
  rite(
    'Nostraman Courage',
    "Once in a challenge, as the Focus step starts: the model can go back to its unit, and any other model of the unit takes its place, even one that couldn't fight a challenge.",
  ),
  rite(
    'Thrall of the Red Thirst',
    "Lost Wounds don't lower the Focus roll, but Outside Support doesn't raise it either. Each wound on the opponent does 1 more damage.",
  ),
  rite(
    'Legion of One',
    'Your Outside Support counts double on the Focus roll, that of your opponent 2 at most.',
  ),
  rite(
    'Violent Overkill',
    'If the opponent falls in the Strike step, the wounds that are left go to other enemies in the combat.',
  ),
  rite(
    'Brutal Dismemberment',
    'If the opponent falls in the Strike step, you gain 2 more Combat Resolution points in the Glory step.',
  ),
  rite(
    'Aegis of Wisdom',
    'No Outside Support on the Focus roll, but 1 more for each other Command model of the Ultramarines on the table.',
  ),
  rite(
    'Steadfast Resilience',
    'In the next Strike step the model has as much Toughness as its opponent has Weapon Skill on the profile.',
  ),
  rite('Prophetic Duellist', "After the Focus roll you can put the model's Willpower in place of its total."),
  rite(
    'Merciless Strike',
    "Only in the first Face-Off. The model's weapon has Phage (T) in this Strike step.",
  ),
  rite(
    'Beseech the Gods',
    'Only in the first Face-Off. Make a Willpower Check. Passed: 1 more Strength and Attacks in this challenge. Failed: the model takes a wound with damage 1 that nothing saves.',
  ),
  rite(
    'Duty is Sacrifice',
    "Add 1, 2 or 3 to the Focus roll. In the opponent's Strike step the model takes as many wounds with AP 5 and damage 1, which can be saved, though not by cover.",
  ),
  rite(
    'Decapitation Strike',
    'Once in a challenge. There is no Focus roll: the model makes one attack at the end of the Focus step. If it hits and wounds, the rest of its attacks follow in the Strike step. If not, it makes no more in that step.',
  ),
  rite(
    'I Am Alpharius',
    'Only in the first Face-Off. The opponent has Combat Initiative 1 until the Strike step ends.',
  ),
  {
    name: 'Beholden to None',
    legion: 'blackshields',
    effect:
      'Only against Unique models and Paragons. If your model falls in the Strike step, its opponent takes D3 wounds after the Glory step, with the damage and AP of the weapon that your model fought with.',
  },
  {
    name: 'Spiteful Strike',
    legion: 'shattered-legions',
    effect:
      'Only for a model that has lost Wounds. In place of the Focus roll it makes one melee attack, with 1 more on the rolls to hit and to wound. If the opponent survives it, your model falls. Either way the Glory step follows.',
  },

  custodes(
    "Heaven's Strike",
    'A weapon with Critical Hit (6+) has Critical Hit (5+) in this Strike step, and the model half of its Attacks.',
  ),
  custodes(
    "Raptor's Surge",
    'If the opponent has more Outside Support, the model has as many more Attacks in the next Strike step, 3 at most.',
  ),
  custodes(
    "Stone's Aegis",
    'Only with the Shield trait. In the Strike step the model has 1 more Toughness, but its own unmodified rolls of 1 and 2 never wound.',
  ),
  custodes(
    "World Serpent's Bane",
    'The model makes a single attack in the next Strike step. It does as much damage as the model has Wounds left.',
  ),
  {
    name: 'Contemptuous Volley',
    legion: 'solar-auxilia',
    effect:
      'The model shoots at its opponent with one Pistol weapon. If he falls, the Glory step follows. If not, you make no Focus roll and he has the Challenge Advantage.',
  },
  {
    name: 'Power of the Machine Spirit',
    discipline: 'Malagra',
    effect:
      'Before the Focus roll make an Intelligence Check. Passed: share out the value of the Battlesmith Special Rule among Weapon Skill, Strength, Attacks and Initiative, 2 at most for each, until the model has made its attacks. After the blows the model suffers Cybertheurgic Feedback.',
  },
  {
    name: "The Myrmidon's Path",
    discipline: 'Myrmidax',
    units: ['Myrmidon Destructor Host', 'Myrmidon Secutor Host'],
    effect:
      'Roll one more die in the Focus step and drop the highest. In the Strike step the model first shoots at its opponent from 1" away, with one weapon that is neither Blast, Template nor Barrage.',
  },
  {
    name: 'Every Strike Foreseen',
    discipline: 'Divination',
    effect:
      'Make a Willpower Check, without Perils of the Warp. Passed: the model hits on a 2+ in the Strike step.',
  },

  only(
    "Lion El'Johnson",
    "The Lion's Choler",
    "With 2 Wounds or fewer left: 2 more on the Focus roll, and lost Wounds don't lower it.",
  ),
  only(
    'Saul Tarvitz',
    'Bite of the Betrayed',
    "Only in the first Face-Off, against an enemy of the Emperor's Children, World Eaters, Sons of Horus or Death Guard. 1 more Weapon Skill, Strength and Toughness until the challenge ends.",
  ),
  only(
    'Perturabo',
    'The Breaker',
    'Only in the first Face-Off. He makes no attacks in the Strike step. In their place one unit of Iron Warriors outside combat, within 12" of an enemy of this combat, shoots at his opponent with snap shots. No Blast or Template weapons.',
  ),
  only(
    'Jaghatai Khan',
    'Death by a Thousand Cuts',
    'An opponent who has lost Wounds has 1 less Strength in his attacks, but at least 1.',
  ),
  only(
    'Hibou Khan',
    'Seeker of Atonement',
    'If he loses his last Wound in the Strike step, roll a die. On a 4+ he stays with 1 Wound and gains the Challenge Advantage.',
  ),
  only(
    'Leman Russ',
    'Howl of the Death Wolf',
    "Once a battle. 5 more on every Focus roll of this challenge, until a Strike step passes in which he causes no unsaved wound. He can't choose another gambit meanwhile.",
  ),
  only('Hvarl Red-Blade', 'Head-taker', 'His opponent has no Outside Support in the Focus step.'),
  only(
    'Rogal Dorn',
    'Bulwark of the Imperium',
    'Unmodified rolls of 1 to 4 never wound him, whatever the Strength or the rules of the weapon.',
  ),
  only('Sigismund', "Death's Champion", 'His attacks have Critical Hit (5+) in the next Strike step.'),
  only(
    'Alexis Polux',
    'Hammerblow',
    'In the Strike step he fights with the profile Hammerblow and no other weapon.',
  ),
  only(
    'Fafnir Rann',
    "Executioner's Tax",
    'Roll one more die in the Focus step and drop the highest. His attacks have Critical Hit (6+) in the Strike step.',
  ),
  only('Camba Diaz', 'The Line Unbroken', 'Without the Challenge Advantage he has 2 more Attacks.'),
  only(
    'Konrad Curze',
    'A Death Long Foreseen',
    'Roll a die: on a 5+ he can choose this gambit. Make a Willpower Check for each of these, until the next Face-Off:\n• Feel No Pain (5+)\n• 1 more Attacks\n• Mercy and Forgiveness have an Initiative modifier of +2',
  ),
  only(
    'Sevatar',
    'Dirty Fighter',
    'Only in the first Face-Off. As the Focus step starts, he makes one attack. Then the Focus rolls follow.',
  ),
  only(
    'Sanguinius',
    'Angelic Descent',
    "Only before the first Focus roll, and if he has charged in this phase. Add the value of the opponent's Bulky Special Rule to the roll.",
  ),
  only(
    'Chapter Master Raldoron',
    'Archein of Wisdom',
    'Add as much to the Focus roll as his opponent has scored hits in the last Strike step of this challenge.',
  ),
  only('Ferrus Manus', 'Tempered by War', 'He has Toughness 8 in the next Strike step.'),
  only(
    'Angron',
    'Lord of the Red Sands',
    "If he issued the challenge: before the Glory step you can have him issue another one, to an enemy who hasn't fought one in this sub-phase. The Glory step then counts all of them.",
  ),
  only(
    'Roboute Guilliman',
    'Calculating Swordsman',
    'Add the number of the battle turn to the Focus roll, 4 at most.',
  ),
  only(
    'Calas Typhon',
    'Witchblood',
    'Once a battle. As the Focus step starts, you can make a Willpower Check. Passed: 2 more Attacks and Strength in the Strike step. Failed: a wound with AP 2 and damage 1 that only invulnerable saves can stop. If it kills him, the challenge ends.',
  ),
  only(
    'Magnus the Red',
    'Battle of the Wills',
    'Add as much to the Focus roll as his Willpower exceeds that of his opponent, both as on the profile.',
  ),
  only(
    'Vulkan',
    'The Undying Fire',
    "Nothing is added to the Focus roll. If he survives the Strike step, he regains D3 Wounds. The opponent's wounds still count for Combat Resolution.",
  ),
  only(
    'Corvus Corax',
    'The Shadowed Lord',
    "He fights with Talionis, and lost Wounds don't lower the Focus roll. If you are the active player and he has hit, you can move on to the Glory step after the blows, even without the Challenge Advantage.",
  ),
  only(
    'Endryd Haar',
    'The Riven Hound',
    'He makes a single attack in the Strike step, with 4 more Strength and 2 more damage.',
  ),
  only(
    'Archmagos Draykavac',
    'Liquifractor Onslaught',
    'Roll one more die in the Focus step and drop the highest. In the Strike step he first shoots at his opponent with the profile Liquifractor Onslaught.',
  ),
  only(
    'Jenetia Krole',
    'Abyssal Strike',
    'Add as much to the Focus roll as her Willpower exceeds that of her opponent.',
  ),
  only(
    'Eversor Assassin',
    'Biological Overload',
    '3 more on the Focus roll and 3 more Attacks in the next Strike step. Each unmodified 1 to hit costs the assassin a wound with AP 2 and damage 1 at the end of that step.',
  ),
  only(
    'Infernus Abomination',
    'Osmeotic Regeneration',
    'Nothing is added to the Focus roll. If the abomination survives the next Strike step and has cost its opponent a Wound there, it regains one that it has lost.',
  ),
  ...each(['Ascendant Lord of Tzeentch', 'Herald of Tzeentch'], 'Master of Fates', OF_LORD_OF_CHANGE),
  // Officers of a Fateweaver Cohort have this gambit through a rule of the same name.
  { name: 'Master of Fates', discipline: 'Master of Fates', effect: OF_LORD_OF_CHANGE },
  ...each(
    ['Ascendant Lord of Slaanesh', 'Herald of Slaanesh', 'Keeper of Secrets'],
    'Blissful Pain',
    'Once in a challenge. There is no Focus roll, and the opponent gains the Challenge Advantage. For each of his attacks that wounds in the Strike step, saved or not, the model has 2 more Attacks in that step.',
  ),
  only(
    'Adamus Assassin',
    'Mirror-form',
    'The assassin hits on a 4+ in the next Strike step. If it falls in that step without the Challenge Advantage, it still makes its attacks.',
  ),
]

/** If some units always have a gambit, it is listed again for each of them. */
export const GAMBITS: HH3GambitRecord[] = ROWS.flatMap(({ units = [], ...row }) => [
  row,
  ...units.map((unit) => ({ name: row.name, unit, effect: row.effect })),
])
