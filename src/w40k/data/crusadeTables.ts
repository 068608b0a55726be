/*
 * Holds the campaign rules as constant tables, along with two finders that return a row of
 * whichever table they are given. Tables refer to one another by id: a relic names its tier, and a
 * tier can name the rank that it requires. Nothing here applies a rule. Effects are prose for the
 * player, and only fields such as `from`, `points` and `roll` hold numbers that code can calculate
 * with, so a change to a rule may have to be made in both the prose and the numbers.
 */
import { trk } from '@/i18n/tr'

// The rules of Crusade campaigns: the core ones and those of the Tyrannic War. Lists store only names and ids, and all
// texts are shown through `tg`.

export interface CrusadeRule {
  /**
   * Serves as the key of the rule in saved lists as well as its title. If it is reworded, a list
   * that holds the old wording no longer finds its row.
   */
  name: string
  /**
   * Can be reworded without harm to saved lists, since they do not store it.
   */
  text: string
}

/** A rule that is picked by rolling a D6. */
export interface RolledRule extends CrusadeRule {
  /**
   * From 1 to 6. Each table of traits, weapon modifications and scars has every result exactly
   * once and in rising order, so a D6 always hits one row. The type is a plain number and does not
   * enforce this, so check it when you add or move a row.
   */
  roll: number
}

/**
 * Compares names exactly, including capitals and apostrophes, and returns the first match. The
 * result is undefined if a saved name is no longer in the table, so callers must handle that. The
 * row keeps its full type: a search in `CRUSADE_RELICS` gives a row with its `tier`.
 */
export const ruleNamed = <T extends { name: string }>(rows: readonly T[], name: string): T | undefined =>
  rows.find((row) => row.name === name)

/**
 * Works on any table whose rows have an `id`, such as ranks, trait tables, relic tiers and
 * Requisitions. Ids are unique only within one table: `legendary` is a rank that starts at 51 XP
 * in `CRUSADE_RANKS`, but a tier worth 3 points in `RELIC_TIERS`.
 */
export const rowWithId = <T extends { id: string }>(rows: readonly T[], id: string): T | undefined =>
  rows.find((row) => row.id === id)

// ---- Experience ----

interface CrusadeRank {
  /**
   * `RELIC_TIERS` refers to ranks by this id through a plain string, so the compiler does not
   * notice if the two drift apart.
   */
  id: string
  name: string
  /** The XP that a unit needs for the rank. */
  from: number
}

/**
 * Sorted by rising XP, and a unit holds the last rank whose `from` it has reached: 15 XP is still
 * Blooded, 16 XP is Battle-hardened. The first rank starts at 0, so a new unit has a rank, too.
 * The limit of 30 XP in the Requisition Legendary Veterans is one short of Heroic, so a change to
 * that threshold affects the text there.
 */
export const CRUSADE_RANKS: readonly CrusadeRank[] = [
  { id: 'battle-ready', name: trk('Battle-ready'), from: 0 },
  { id: 'blooded', name: trk('Blooded'), from: 6 },
  { id: 'battle-hardened', name: trk('Battle-hardened'), from: 16 },
  { id: 'heroic', name: trk('Heroic'), from: 31 },
  { id: 'legendary', name: trk('Legendary'), from: 51 },
]

/**
 * Keyed by source rather than listed, so that a single rule can be picked directly. The key type
 * is any string, so a misspelt key compiles and gives undefined. The kills are counted over all
 * battles, not for each one: two kills in one battle and two in the next make four, which is 1 XP,
 * with one kill left towards the next.
 */
export const XP_SOURCES: Readonly<Record<string, CrusadeRule>> = {
  battle: {
    name: trk('Battle Experience'),
    text: trk('Each unit that fought in the battle gains 1 XP.'),
  },
  kills: {
    name: trk('Dealers of Death'),
    text: trk('A unit gains 1 XP for every third enemy unit that it destroys, counted over all its battles.'),
  },
  marked: {
    name: trk('Marked for Greatness'),
    text: trk('After the battle, pick one of your units: it gains 3 XP.'),
  },
  agendas: {
    name: trk('Agendas'),
    text: trk('Agendas and missions give XP of their own.'),
  },
}

/**
 * Has two more names than an ordinary rule, for the two outcomes of a failed roll: `blow` for the
 * loss of a Battle Honour and `scar` for taking a Battle Scar. A unit that is already Battle-weary
 * subtracts 1 from this roll, so its 2 counts as 1 and fails.
 */
export const OUT_OF_ACTION = {
  name: trk('Out of Action'),
  text: trk(
    'Roll one D6 for each of your units that was destroyed. On a 2+, it recovers in full. On a 1, it loses a Battle Honour or takes a Battle Scar.',
  ),
  blow: trk('Devastating Blow'),
  scar: trk('Battle Scar'),
} as const

// ---- Battle Honours ----

interface BattleTraitTable {
  /**
   * Identifies the table apart from its title, which is a text for display.
   */
  id: string
  name: string
  /** Which units roll on this table. */
  note: string
  /**
   * Six rows, one for each result of the D6.
   */
  rows: readonly RolledRule[]
}

/**
 * The groups can overlap: an INFANTRY CHARACTER unit fits both the first and the third table.
 * Names are unique across all the tables, even where two traits have the same effect, as with Born
 * Hunter and Vanguard Espionage. A trait can therefore be found by its name alone, without its
 * table; keep new names distinct for that reason.
 */
export const BATTLE_TRAIT_TABLES: readonly BattleTraitTable[] = [
  {
    id: 'character',
    name: trk('Character Units'),
    note: trk('For CHARACTER units that are neither MONSTER nor VEHICLE units.'),
    rows: [
      {
        roll: 1,
        name: trk('Deadly Combatant'),
        text: trk('Melee weapons equipped by CHARACTER models in this unit have [SUSTAINED HITS 1].'),
      },
      { roll: 2, name: trk('Born Hunter'), text: trk('This unit has the Scouts 9" ability.') },
      {
        roll: 3,
        name: trk('Bio-acid Burns'),
        text: trk('CHARACTER models in this unit have the Feel No Pain 5+ ability.'),
      },
      {
        roll: 4,
        name: trk('Natural Leader'),
        text: trk('You can re-roll Battle-shock and Leadership tests taken for this unit.'),
      },
      { roll: 5, name: trk('Shadow Stalker'), text: trk('This unit has the Stealth ability.') },
      {
        roll: 6,
        name: trk('Death Incarnate'),
        text: trk(
          'Aura: While an enemy unit is within 6" of this unit, worsen the Leadership characteristic of its models by 1.',
        ),
      },
    ],
  },
  {
    id: 'vehicle',
    name: trk('Vehicle Units'),
    note: trk('For VEHICLE units that aren’t WALKER units.'),
    rows: [
      { roll: 1, name: trk('Blessed Hull'), text: trk('A 5+ invulnerable save protects this unit.') },
      {
        roll: 2,
        name: trk('Focused Gunners'),
        text: trk(
          'Enemy units within Engagement Range of this unit do not worsen the Hit rolls of its ranged attacks.',
        ),
      },
      {
        roll: 3,
        name: trk('Reinforced Superstructure'),
        text: trk(
          'Each time an attack with a Strength of 7 or less targets this unit, worsen the Armour Penetration of that attack by 1.',
        ),
      },
      {
        roll: 4,
        name: trk('Elite Crew'),
        text: trk('Re-roll Hit rolls of 1 for attacks made by this unit.'),
      },
      {
        roll: 5,
        name: trk('Archeotech Power Cell'),
        text: trk('Add 2" to the Move characteristic of models in this unit.'),
      },
      {
        roll: 6,
        name: trk('Auto-repair Nodes'),
        text: trk('At the start of your Command phase, one model in this unit regains 1 lost wound.'),
      },
    ],
  },
  {
    id: 'infantry',
    name: trk('Infantry Units'),
    note: trk('For INFANTRY units.'),
    rows: [
      {
        roll: 1,
        name: trk('Battle-scarred Resistance'),
        text: trk('This unit has the Feel No Pain 6+ ability.'),
      },
      { roll: 2, name: trk('Vanguard Espionage'), text: trk('This unit has the Scouts 9" ability.') },
      {
        roll: 3,
        name: trk('Obdurate Obedience'),
        text: trk('Add 1 to the Objective Control characteristic of models in this unit.'),
      },
      {
        roll: 4,
        name: trk('Resolute Veterans'),
        text: trk('Add 1 to Battle-shock, Leadership and Desperate Escape tests taken for this unit.'),
      },
      {
        roll: 5,
        name: trk('Only The Swift Survive'),
        text: trk('Add 1 to Advance and Charge rolls made for this unit.'),
      },
      {
        roll: 6,
        name: trk('Headhunters'),
        text: trk(
          'At the start of the first battle round, pick one enemy unit: it is the same one for all your units with this trait. Re-roll Hit and Wound rolls of 1 for attacks that this unit makes against it.',
        ),
      },
    ],
  },
  {
    id: 'mounted',
    name: trk('Mounted Units'),
    note: trk('For MOUNTED units.'),
    rows: [
      {
        roll: 1,
        name: trk("Hunter's Celerity"),
        text: trk('Add 2" to the Move characteristic of models in this unit.'),
      },
      {
        roll: 2,
        name: trk('High-speed Gunnery'),
        text: trk('In a turn in which this unit Advances, its ranged weapons have [ASSAULT].'),
      },
      {
        roll: 3,
        name: trk('Predatory Urge'),
        text: trk('You can re-roll Charge rolls made for this unit.'),
      },
      {
        roll: 4,
        name: trk('Mounted Guerrillas'),
        text: trk('This unit can declare a charge in a turn in which it Fell Back.'),
      },
      {
        roll: 5,
        name: trk('Encircling Raptors'),
        text: trk('While this unit is in Strategic Reserves, the battle round counts as one later for it.'),
      },
      {
        roll: 6,
        name: trk('Tireless Raiders'),
        text: trk(
          'This unit can shoot at enemy units within Engagement Range of it, even while other units of yours are engaged with them.',
        ),
      },
    ],
  },
]

/** In the order of the dice results. */
export const WEAPON_MODIFICATIONS: readonly RolledRule[] = [
  {
    roll: 1,
    name: trk('Finely Balanced'),
    text: trk('Improve the Ballistic Skill or Weapon Skill of this weapon by 1.'),
  },
  { roll: 2, name: trk('Brutal'), text: trk('Add 1 to the Strength of this weapon.') },
  {
    roll: 3,
    name: trk('Armour Piercing'),
    text: trk('Improve the Armour Penetration of this weapon by 1.'),
  },
  { roll: 4, name: trk('Master-worked'), text: trk('Add 1 to the Damage of this weapon.') },
  { roll: 5, name: trk('Heirloom'), text: trk('Add 1 to the Attacks of this weapon.') },
  {
    roll: 6,
    name: trk('Precise'),
    text: trk('Attacks with this weapon that score a Critical Wound have [PRECISION].'),
  },
]

/**
 * Limits the tier of a relic to these three. The compiler does not check that `RELIC_TIERS` has a
 * row for each, so a new tier must be added there as well.
 */
export type RelicTierId = 'artificer' | 'antiquity' | 'legendary'

interface RelicTier {
  id: RelicTierId
  name: string
  /** What a relic of this tier is worth, in Crusade points. */
  points: number
  /** The lowest rank at which a unit can carry a relic of this tier; absent if units of any rank can. */
  rank?: string
}

/**
 * Ordered from the least to the most valuable tier. A `rank` is an id from `CRUSADE_RANKS` and
 * sets a minimum: a unit with 31 XP is Heroic and can carry Artificer and Antiquity Relics, but
 * needs 51 XP for a Legendary one. The points rise by one with each tier.
 */
export const RELIC_TIERS: readonly RelicTier[] = [
  { id: 'artificer', name: trk('Artificer Relics'), points: 1 },
  { id: 'antiquity', name: trk('Antiquity Relics'), points: 2, rank: 'heroic' },
  { id: 'legendary', name: trk('Legendary Relics'), points: 3, rank: 'legendary' },
]

/**
 * The keyword conditions are separate fields, so that code can test them against a datasheet.
 * Conditions that depend on the course of a battle are only in the text.
 */
interface CrusadeRelic extends CrusadeRule {
  /**
   * Leads to the points and the required rank, which are kept in `RELIC_TIERS` and not repeated
   * for each relic.
   */
  tier: RelicTierId
  /** A keyword that the datasheet must have. `bars` is one that it must not have. */
  needs?: string
  /**
   * Independent of `needs`; a relic with neither field is open to any datasheet, as far as
   * keywords go.
   */
  bars?: string
}

/**
 * Grouped by tier, in the order of `RELIC_TIERS`. A relic can have both a rank and a keyword to
 * meet: Archeotech Nano-med is an Antiquity Relic, so its bearer must be at least Heroic and have
 * the Infantry keyword.
 */
export const CRUSADE_RELICS: readonly CrusadeRelic[] = [
  {
    tier: 'artificer',
    name: trk('Crimson Medallion of Bastior'),
    text: trk(
      'At the start of your Command phase, if the bearer is within range of an objective marker that you control, roll one D6: on a 4+, you gain 1CP.',
    ),
  },
  {
    tier: 'artificer',
    name: trk('Master-crafted Armour'),
    text: trk('Add 1 to armour saving throws made for the bearer.'),
  },
  {
    tier: 'artificer',
    name: trk('Artificer Weapon'),
    text: trk(
      'Pick one weapon of the bearer: each Critical Hit scored with it inflicts 1 mortal wound on the target as well.',
    ),
  },
  {
    tier: 'artificer',
    name: trk('Biosplint Gland'),
    text: trk(
      'In your Charge phase, after the bearer’s unit ends a Charge move, pick one enemy unit within Engagement Range of it: until the end of the turn, subtract 1 from Hit rolls for attacks made by that unit.',
    ),
  },
  {
    tier: 'antiquity',
    name: trk('Archeotech Nano-med'),
    needs: trk('Infantry'),
    text: trk(
      'The first time the bearer is destroyed, roll one D6 at the end of the phase: on a 4+, it returns to the battlefield with D3 wounds remaining.',
    ),
  },
  {
    tier: 'antiquity',
    name: trk('Sigil of Sol'),
    text: trk(
      'Once per battle round, you can use one Strategic Ploy Stratagem on the bearer’s unit for 0CP.',
    ),
  },
  {
    tier: 'antiquity',
    name: trk('Cranium Obscura'),
    bars: trk('Psyker'),
    text: trk('Subtract 1 from Hit rolls for Psychic Attacks that target the bearer’s unit.'),
  },
  {
    tier: 'antiquity',
    name: trk('Shadesplinter Cloak'),
    text: trk('Unless the bearer starts the battle attached to a unit, it has the Lone Operative ability.'),
  },
  {
    tier: 'antiquity',
    name: trk('Lantern of Detestation'),
    text: trk(
      'At the start of your opponent’s Movement phase, roll one D6 for each enemy unit within Engagement Range of the bearer that has neither the IMPERIUM nor the CHAOS keyword: on a 4+, it cannot Fall Back this phase.',
    ),
  },
  {
    tier: 'antiquity',
    name: trk('Shard of Dying Light'),
    needs: trk('Psyker'),
    text: trk('Add 1 to Wound rolls for Psychic Attacks made by the bearer.'),
  },
  {
    tier: 'legendary',
    name: trk('Gheist Prism Field'),
    text: trk(
      'In your Movement phase, the bearer can move through models and terrain. Then pick one enemy unit that it moved across and roll one D6: on a 2+, that unit suffers D3 mortal wounds.',
    ),
  },
  {
    tier: 'legendary',
    name: trk('Vortex Grenade'),
    text: trk(
      'The bearer has this weapon for a single shot. A hit inflicts 3D3 mortal wounds on the target; then roll one D6 for each other unit within 6" of it: on a 4+, that unit suffers D3 mortal wounds.',
    ),
  },
  {
    tier: 'legendary',
    name: trk('Null-field Disruptor'),
    text: trk('Invulnerable saves cannot be taken against melee attacks made by the bearer.'),
  },
  {
    tier: 'legendary',
    name: trk('Vertebrax of Vodun'),
    text: trk(
      'At the start of your Command phase, pick one Aura ability of another friendly model: the bearer has it, too, until the start of your next Command phase.',
    ),
  },
]

// ---- Battle Scars ----

export const BATTLE_SCARS: readonly RolledRule[] = [
  {
    roll: 1,
    name: trk('Battle-weary'),
    text: trk(
      'Subtract 1 from Battle-shock, Leadership, Desperate Escape and Out of Action tests taken for this unit.',
    ),
  },
  {
    roll: 2,
    name: trk('Crippling Damage'),
    text: trk('This unit cannot Advance. Subtract 1" from the Move characteristic of its models.'),
  },
  {
    roll: 3,
    name: trk('Deep Scars'),
    text: trk('A Critical Hit scored against this unit wounds it without a Wound roll.'),
  },
  {
    roll: 4,
    name: trk('Disgraced'),
    text: trk('You cannot use Stratagems to affect this unit, and it can never be Marked for Greatness.'),
  },
  {
    roll: 5,
    name: trk('Fatigued'),
    text: trk(
      'Subtract 1 from the Objective Control characteristic of models in this unit. It gains no bonus for having charged.',
    ),
  },
  {
    roll: 6,
    name: trk('Mark of Shame'),
    text: trk(
      'This unit can neither join other units nor be joined, is not affected by Aura abilities of friendly units, and can never be Marked for Greatness.',
    ),
  },
]

// ---- Requisitions ----

export type RequisitionId = 'supply' | 'renowned' | 'veterans' | 'rearm' | 'repair' | 'recruits'

/**
 * Both `cost` and `when` are wording for the player. Neither can be used to calculate a price or
 * to decide whether the purchase is allowed at the moment.
 */
export interface Requisition extends CrusadeRule {
  /**
   * A closed set of ids, so code that handles each Requisition separately can be checked by the
   * compiler, whatever the displayed name is.
   */
  id: RequisitionId
  /** The cost as text; the actual cost is calculated from the unit. */
  cost: string
  /** When the Requisition may be bought. */
  when: string
}

/**
 * Where the cost is a range, the text says how it grows, and the top of the range is a cap.
 * Renowned Heroes costs 1 RP, 2 RP with one other Enhancement in the force, and 3 RP with two or
 * more. Repair and Recuperate costs 3 RP for a unit with two Battle Honours and stays at 5 RP from
 * four upwards. Fresh Recruits rounds up: three Battle Honours add 2 RP, for 3 RP in total, and
 * five add 3 RP, which reaches the cap of 4 RP.
 */
export const REQUISITIONS: readonly Requisition[] = [
  {
    id: 'supply',
    name: trk('Increase Supply Limit'),
    cost: trk('1 RP'),
    when: trk('Between battles.'),
    text: trk('The Supply Limit of the force rises by 200 points.'),
  },
  {
    id: 'renowned',
    name: trk('Renowned Heroes'),
    cost: trk('1 to 3 RP'),
    when: trk('As the force is first made, or when a CHARACTER gains a rank.'),
    text: trk(
      'The unit takes one Enhancement. Once the force has fought a battle, the unit gets it instead of the Battle Honour for its new rank. Each other unit with an Enhancement makes it 1 RP dearer, up to 3 RP.',
    ),
  },
  {
    id: 'veterans',
    name: trk('Legendary Veterans'),
    cost: trk('3 RP'),
    when: trk('When a unit that isn’t a CHARACTER has 30 XP.'),
    text: trk('The unit can rise past 30 XP and hold up to six Battle Honours.'),
  },
  {
    id: 'rearm',
    name: trk('Rearm and Resupply'),
    cost: trk('1 RP'),
    when: trk('Between battles.'),
    text: trk('The unit changes its wargear.'),
  },
  {
    id: 'repair',
    name: trk('Repair and Recuperate'),
    cost: trk('1 to 5 RP'),
    when: trk('After a battle.'),
    text: trk('The unit loses one Battle Scar. Each of its Battle Honours makes it 1 RP dearer, up to 5 RP.'),
  },
  {
    id: 'recruits',
    name: trk('Fresh Recruits'),
    cost: trk('1 to 4 RP'),
    when: trk('Between battles.'),
    text: trk(
      'The unit grows, up to the largest size of its datasheet. This costs 1 RP more for every two of its Battle Honours (rounded up), up to 4 RP.',
    ),
  },
]

// ---- Agendas and blessings ----

/** An agenda or a blessing. Some are only for Tyranids, others only for everyone else. */
export interface AgendaOrBlessing extends CrusadeRule {
  /**
   * If set, only a Tyranids army can take the row. If both fields are absent, it is open to every
   * army.
   */
  needs?: 'Tyranids'
  /**
   * The opposite condition. Both fields accept just this one word, so a misspelt faction does not
   * compile, unlike the free keywords of a relic.
   */
  bars?: 'Tyranids'
}

/**
 * The rules of agendas are in the players' own books. These texts only say when to look there, and the battle shows
 * them at that moment.
 */
export const AGENDAS: readonly AgendaOrBlessing[] = [
  {
    name: trk('Battlefield Survivors'),
    text: trk('Make your choice at the start of the battle. Your book says how it earns XP.'),
  },
  {
    name: trk('Critical Objectives'),
    text: trk('Look it up at the start of the battle. Your book says how it earns XP.'),
  },
  {
    name: trk('Cleanse Infestation'),
    text: trk(
      'Pick the units at the start of your Shooting phase, and check them at the end of your turn. Your book says how it earns XP.',
    ),
  },
  {
    name: trk('Forward Observers'),
    text: trk(
      'Pick the units at the start of your Shooting phase, and check them at the end of your opponent’s turn. Your book says how it earns XP.',
    ),
  },
  {
    name: trk('Recover Mission Archives'),
    text: trk(
      'Pick the units at the start of your Shooting phase, and check them at the end of your turn. Your book says how it earns XP.',
    ),
  },
]

/**
 * Unlike the agendas, some of these texts state the effect in full and say what the app does about
 * it, so they must be kept in step with that behaviour. Others only point to the player's book and
 * the moment to open it. Mass Devouring pays either 1 RP or 3 RP, not both: against seven enemy
 * units, four that are destroyed or Below Half-strength are enough for 1 RP, and all seven give 3
 * RP.
 */
export const CRUSADE_BLESSINGS: readonly AgendaOrBlessing[] = [
  {
    name: trk('High Strategy'),
    text: trk('You gain 2CP in the first battle round. With automatic tracking, the app adds them.'),
  },
  {
    name: trk("What Doesn't Kill You..."),
    text: trk(
      'Each of your units that is still standing after the battle gains 1 XP. The app counts it when you settle the battle.',
    ),
  },
  { name: trk('Secret Orders'), text: trk('You keep a third Agenda for this battle.') },
  {
    name: trk('Mass Devouring'),
    needs: 'Tyranids',
    text: trk(
      'After the battle, you gain 1 RP if at least half of the enemy units are destroyed or Below Half-strength, or 3 RP if all of them are. The app asks for it when you settle the battle.',
    ),
  },
  {
    name: trk('Outmanoeuvre'),
    text: trk('Make your choice at the start of the battle. Your book says what it does.'),
  },
  {
    name: trk('Hellfire Shells'),
    text: trk('Make your choice at the start of the battle. Your book says what they do.'),
  },
  {
    name: trk('Critical Strike'),
    text: trk('Once per battle, at the start of your Charge phase. Your book says what it does.'),
  },
  {
    name: trk('Dedication to the Cause'),
    text: trk('For your Command phase. Your book says what it does.'),
  },
  {
    name: trk('Prepared Positions'),
    text: trk('For your opponent’s Shooting phase in the first battle round. Your book says what it does.'),
  },
]
