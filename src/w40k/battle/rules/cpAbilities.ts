/*
 * Builds two lookup tables of what can earn a player command points, one keyed by unit name and
 * one by item name. Both are written as rows, an ability with the factions and names that have it,
 * and `tableOf` turns these around while the module loads, so a lookup goes from edition to
 * faction to folded name and ends at a list of abilities. Nothing here rolls dice or pays:
 * conditions are prose in `text`, while `kind`, `timing`, `warlord` and `windows` tell the caller
 * when to pay or to offer a claim.
 */
import { CHAPTERS } from '@/w40k/data/chapters'
import type { PhaseWindow } from '@/w40k/data/phases'
import type { EditionId } from '@/w40k/data/records'
import { markKey } from '@/w40k/lists/unitMarks'

/** Abilities, Enhancements and Upgrades that give command points. The game data doesn't mark them as such. */
export interface CpAbility {
  /** The unit, or of an item its own name. */
  unit: string
  /**
   * Kept exactly as the row spells it. Only the key of the table is folded, so this name and
   * `unit` stay fit for display.
   */
  ability: string
  /**
   * `tableOf` always writes 1 here, and `Row` has no such field, so an ability worth more needs a
   * change in both.
   */
  amount: number
  /** Paid without asking when its time comes, or claimed by the player. */
  kind: 'auto' | 'triggered'
  /**
   * Independent of `kind`: "Fiery Conviction" has its time in the Command phase, yet it is claimed
   * by the player because it depends on a test or a discarded dice. Rows that name no time get
   * 'other'.
   */
  timing: 'command-phase' | 'round-start' | 'other'
  /** Only for the army's Warlord. */
  warlord?: true
  /**
   * Dice rolls, ranges and other conditions exist only in this sentence. No field repeats them, so
   * code can't check whether a claim is justified.
   */
  text: string
  /** When a claim is offered; where absent, the text tells. */
  windows?: readonly PhaseWindow[]
}

/** By edition, faction and folded name. */
export type CpTable = ReadonlyMap<EditionId, ReadonlyMap<string, ReadonlyMap<string, readonly CpAbility[]>>>

/**
 * The form in which the tables are written: one ability with all its owners, so that a shared text
 * stands only once. `kind` and `timing` may be left out because `tableOf` has defaults for them;
 * `unit` and `amount` can't be given because it fills them in itself.
 */
interface Row extends Partial<Pick<CpAbility, 'kind' | 'timing' | 'warlord' | 'windows'>> {
  ability: string
  text: string
  /** The names of those that have it, by faction. */
  on: Record<string, readonly string[]>
}

/**
 * Turns rows by ability into a table by owner. A row with two factions of three names each yields
 * six entries, each with its own `unit`. Names are folded with `markKey` on the way in, so a
 * lookup must fold its name in the same way or it finds nothing.
 */
function tableOf(rows: readonly Row[]): CpTable {
  const factions = new Map<string, Map<string, CpAbility[]>>()
  // Takes `on` out of the row, so the list of owners isn't copied into every ability by the spread
  // below.
  for (const { on, ...row } of rows) {
    for (const [factionId, names] of Object.entries(on)) {
      // Many rows name the same faction, so the map of an earlier row is extended. Starting with a
      // new map each time would lose all units entered before.
      const abilities = factions.get(factionId) ?? new Map<string, CpAbility[]>()
      // Needed for a faction's first row. For later rows it puts the same map back, which changes
      // nothing.
      factions.set(factionId, abilities)
      for (const unit of names) {
        // A unit may have several abilities, from different rows or from names that fold to the
        // same key. They are collected in the order of the rows, and none replaces another.
        const known = abilities.get(markKey(unit)) ?? []
        // The order of the spread matters. The defaults come first, so a row can override them;
        // `unit` and `amount` come last, so a row can't. The row for "Gretchin", which sets
        // neither `kind` nor `timing`, becomes a triggered ability with the timing 'other', worth
        // 1CP.
        abilities.set(markKey(unit), [
          ...known,
          { kind: 'triggered', timing: 'other', ...row, unit, amount: 1 },
        ])
      }
    }
  }
  // All rows belong to this one edition. For any other, the outer map has no entry, so callers
  // must expect undefined at the first step already.
  return new Map([['11e', factions]])
}

/**
 * The turn is 'either' because units also fight in the opponent's turn, so a claim limited to the
 * player's own turn would come too late.
 */
const FIGHT: readonly PhaseWindow[] = [{ phase: 'fight', turn: 'either' }]
/**
 * For abilities that reward destroying enemies at range or in melee: the player's own Shooting
 * phase, and the Fight phase of both turns.
 */
const KILLS: readonly PhaseWindow[] = [{ phase: 'shooting', turn: 'your' }, ...FIGHT]

/**
 * Spread into rows whose ability pays only for the army's Warlord. `as const` keeps the literal
 * types: without it, 'auto' and 'round-start' would widen to plain strings and no longer fit
 * `Row`.
 */
const WARLORD = {
  kind: 'auto',
  timing: 'round-start',
  warlord: true,
  text: 'At the start of the battle round, gain 1CP if your WARLORD carries this ability.',
} as const
/**
 * For abilities that pay without a roll or a test. A row can spread this and then replace parts of
 * it, as "Master Tactician" does with its own `text` and `warlord`; those fields must stand after
 * the spread, or the shared text would win.
 */
const EACH_TURN = {
  kind: 'auto',
  timing: 'command-phase',
  text: 'At the start of your Command phase, you gain 1CP while this model is on the battlefield.',
} as const
/**
 * Stops after the needed roll on purpose, so that each text below can finish the sentence, with or
 * without an exception for that roll.
 */
const TARGETED = "Whenever the bearer's unit is picked as a Stratagem's target, one D6 is rolled, and a 5+"
/**
 * Sets no `windows`, since a Stratagem can target a unit in many phases; the text has to tell when
 * to claim.
 */
const SQUAD_RADIO = { text: `${TARGETED} means you gain 1CP.` }
/**
 * Puts the better roll near an officer between "a 5+" and "means", which is why the shared
 * beginning can't include the end of the sentence.
 */
const VOX = { text: `${TARGETED} (4+ with a friendly OFFICER model within 6") means you gain 1CP.` }
/**
 * Written out in full because the trigger differs: any friendly unit near the bearer counts, not
 * just the bearer's own.
 */
const ARMY_RADIO = {
  text: 'Whenever a friendly unit within 6" of the bearer is picked as a Stratagem\'s target, one D6 is rolled, and a 5+ means you gain 1CP.',
}
/**
 * Here `windows` can be given, because models are destroyed in known phases. One CP is due per
 * model, so the same ability can be claimed more than once in a phase.
 */
const CHARACTER_KILLS = {
  windows: KILLS,
  text: 'You gain 1CP for each enemy CHARACTER model that this model destroys.',
}

/**
 * Datasheets that several chapters share. Each chapter's row spreads them next to its own
 * characters, or uses the list as it is; `tableOf` only reads it, so sharing one array has no side
 * effects.
 */
const CAPTAINS = [
  'Captain',
  'Captain in Gravis Armour',
  'Captain in Phobos Armour',
  'Captain in Terminator Armour',
  'Captain on Bike',
  'Captain with Jump Pack',
]

/**
 * Abilities printed on datasheets, keyed by unit. A unit that several factions can field must be
 * listed under each of them, as "Kairos Fateweaver" is, because a lookup never looks beyond the
 * faction it was given. Names that differ only in capitals, such as the two spellings of the
 * data-tether, have separate rows so that each unit shows its own. The table is built as soon as
 * the module loads, so any constant that a row spreads must be declared above it.
 */
export const CP_ABILITIES = tableOf([
  {
    ability: 'Fiery Conviction',
    timing: 'command-phase',
    text: 'At the start of your Command phase, this model takes a Leadership test, or you discard 1 Miracle dice: if it passes, or for the dice, you gain 1CP.',
    on: { 'adepta-sororitas': ['Junith Eruita'] },
  },
  {
    ability: 'Aquila Commander',
    ...WARLORD,
    on: {
      'adeptus-custodes': [
        'Shield-Captain',
        'Shield-Captain in Allarus Terminator Armour',
        'Shield-Captain on Dawneagle Jetbike',
        'Trajann Valoris',
        'Valerian',
      ],
    },
  },
  {
    ability: 'Command Uplink',
    ...SQUAD_RADIO,
    on: {
      'adeptus-mechanicus': ['Archaeopter Fusilave', 'Archaeopter Stratoraptor', 'Archaeopter Transvector'],
    },
  },
  {
    ability: 'Broad Spectrum Data-tether',
    ...SQUAD_RADIO,
    on: {
      'adeptus-mechanicus': [
        'Ironstrider Ballistarii',
        'Sydonian Dragoons with Radium Jezzails',
        'Sydonian Dragoons with Taser Lances',
      ],
    },
  },
  {
    ability: 'Broad spectrum data-tether',
    ...SQUAD_RADIO,
    on: { 'adeptus-mechanicus': ['Onager Dunecrawler', 'Skorpius Disintegrator', 'Skorpius Dunerider'] },
  },
  {
    ability: 'Enhanced data-tether',
    ...SQUAD_RADIO,
    on: {
      'adeptus-mechanicus': [
        'Secutarii Hoplites',
        'Secutarii Peltasts',
        'Serberys Raiders',
        'Skitarii Rangers',
        'Skitarii Vanguard',
      ],
    },
  },
  { ability: 'Diviner of Futures', ...EACH_TURN, on: { aeldari: ['Eldrad Ulthran'] } },
  {
    ability: 'Vox-caster',
    ...VOX,
    on: {
      'astra-militarum': [
        'Cadian Recon Squad',
        'Death Korps Grenadier Squad',
        'Cadian Shock Troops',
        'Catachan Jungle Fighters',
        'Death Korps of Krieg',
        'Kasrkin',
        'Tempestus Scions',
      ],
    },
  },
  { ability: 'The Lord Solar', ...EACH_TURN, on: { 'astra-militarum': ['Lord Solar Leontus'] } },
  {
    ability: 'Gene Seed Recovery',
    text: 'When the Bodyguard unit that this model leads is destroyed, one D6 is rolled, and a 2+ means you gain 1CP.',
    on: {
      'black-templars': ['Apothecary on Bike', 'Apothecary'],
      'blood-angels': ['Apothecary on Bike', 'Apothecary'],
      'dark-angels': ['Apothecary on Bike', 'Apothecary'],
      deathwatch: ['Apothecary on Bike', 'Apothecary'],
      'space-marines': ['Apothecary on Bike', 'Apothecary'],
    },
  },
  {
    ability: 'Orbital Comms Array',
    ...ARMY_RADIO,
    on: {
      'black-templars': ['Rhino Primaris', 'Impulsor'],
      'blood-angels': ['Rhino Primaris', 'Impulsor'],
      'dark-angels': ['Rhino Primaris', 'Impulsor'],
      deathwatch: ['Rhino Primaris', 'Impulsor'],
      'space-marines': ['Rhino Primaris', 'Impulsor'],
      'space-wolves': ['Impulsor'],
      'tau-empire': ['Remote Sensor Tower'],
    },
  },
  {
    ability: 'Transhuman Strategist',
    ...WARLORD,
    on: {
      'black-templars': [...CAPTAINS, 'High Marshal Helbrecht', 'Marshal'],
      'blood-angels': [...CAPTAINS, 'Blood Angels Captain', 'Chief Librarian Mephiston', 'Commander Dante'],
      'dark-angels': [...CAPTAINS, 'Asmodai', 'Azrael', 'Belial', 'Lazarus', "Lion El'Jonson", 'Sammael'],
      deathwatch: [...CAPTAINS, 'Watch Captain Artemis', 'Watch Master'],
      'space-marines': CAPTAINS,
      'space-wolves': CAPTAINS,
    },
  },
  {
    ability: 'Infiltrator Comms Array',
    ...SQUAD_RADIO,
    on: {
      'black-templars': ['Infiltrator Squad'],
      'blood-angels': ['Infiltrator Squad'],
      'dark-angels': ['Infiltrator Squad'],
      deathwatch: ['Infiltrator Squad', 'Spectrus Kill Team'],
      'imperial-agents': ['Spectrus Kill Team'],
      'space-marines': ['Infiltrator Squad'],
      'space-wolves': ['Infiltrator Squad'],
    },
  },
  {
    ability: 'Prioritised Eradication',
    windows: FIGHT,
    text: 'Whenever melee attacks of this unit destroy an enemy unit, one D6 is rolled, and a 4+ means you gain 1CP.',
    on: { 'black-templars': ['Castellan'] },
  },
  {
    ability: 'Tally of Pestilence',
    timing: 'command-phase',
    text: 'At the start of your Command phase, once your NURGLE LEGIONES DAEMONICA models have destroyed 7 enemy models since the last time, you gain 1CP.',
    on: { 'chaos-daemons': ['Epidemius'] },
  },
  {
    ability: 'One Head Looks Forward',
    text: 'At the end of your Command phase, this model takes a Leadership test: if it passes, you gain 1CP.',
    on: { 'chaos-daemons': ['Kairos Fateweaver'], 'thousand-sons': ['Kairos Fateweaver'] },
  },
  {
    ability: 'Skulls for Khorne',
    windows: FIGHT,
    text: 'Whenever this model destroys an enemy CHARACTER unit, you gain 1CP.',
    on: { 'chaos-daemons': ['Skulltaker'] },
  },
  {
    ability: 'Dark Destiny',
    text: 'When this model makes a Dark Pact and passes its Leadership test with a 7+, you gain 1CP.',
    on: { 'chaos-space-marines': ['Abaddon the Despoiler'] },
  },
  {
    ability: 'Trophy Taker',
    ...CHARACTER_KILLS,
    on: { 'chaos-space-marines': ['Master of Executions'], 'space-marines': ["Kor'sarro Khan"] },
  },
  {
    ability: 'Choice Samples',
    text: 'In your Command phase, if a HERETIC ASTARTES INFANTRY unit from your army within 3" is below its Starting Strength, you can choose to gain 1CP.',
    on: { 'chaos-space-marines': ['Masters of the Maelstrom'] },
  },
  {
    ability: 'Sevenfold Chant',
    text: 'In your Command phase, with this model on the battlefield, 2D6 are rolled, and a 7+ means you gain 1CP.',
    on: { 'death-guard': ['Tallyman'] },
  },
  { ability: 'Bloody Spectacle', ...CHARACTER_KILLS, on: { drukhari: ['Succubus'] } },
  {
    ability: 'Icon of Excess',
    windows: KILLS,
    text: "At the end of a phase in which the bearer's unit destroyed an enemy unit, it takes a Leadership test: if it passes, you gain 1CP.",
    on: { 'emperors-children': ['Infractors', 'Tormentors'] },
  },
  {
    ability: 'Claimed for the Cult',
    timing: 'command-phase',
    text: 'At the start of your Command phase, one D6 is rolled for each objective marker that you control with a unit with this ability in range. If any is a 4+, you gain 1CP.',
    on: { 'genestealer-cults': ['Acolyte Hybrids with Autopistols'] },
  },
  {
    ability: 'Inspiring Exemplar',
    windows: FIGHT,
    text: 'When this model destroys a CHARACTER model in the Fight phase, you gain 1CP.',
    on: { 'grey-knights': ['Brotherhood Champion'] },
  },
  {
    ability: 'Power of the Rosette',
    text: "Whenever this unit is picked as a Stratagem's target, one D6 is rolled, and a 3+ means you gain 1CP.",
    on: { 'imperial-agents': ['Inquisitor', 'Inquisitor in Terminator Armour'] },
  },
  {
    ability: 'Spy Network',
    text: 'Whenever your opponent gains CP from an ability, one D6 is rolled, and a 2+ means you gain 1CP too.',
    on: { 'imperial-agents': ['Inquisitor Coteaz'] },
  },
  { ability: 'Multiwave Comms Array', ...SQUAD_RADIO, on: { 'leagues-of-votann': ['Hernkyn Pioneers'] } },
  { ability: 'Grand Strategist', ...EACH_TURN, on: { necrons: ['Imotekh the Stormlord'] } },
  {
    ability: "Thievin' Scavengers",
    text: 'At the start of your Movement phase, one D6 is rolled for each objective marker that you control with a unit with this ability in range. If any is a 4+, you gain 1CP.',
    on: { orks: ['Gretchin'] },
  },
  {
    ability: 'Master Tactician',
    ...EACH_TURN,
    warlord: true,
    text: 'At the start of your Command phase, you gain 1CP while this model is your WARLORD and on the battlefield.',
    on: { 'space-marines': ['Marneus Calgar in Armour of Antilochus'] },
  },
  { ability: 'Ancient Tactician', ...EACH_TURN, on: { 'space-wolves': ['Bjorn the Fell-Handed'] } },
  {
    ability: 'The Great Wolf',
    windows: KILLS,
    text: 'Whenever this model destroys an enemy unit, you gain 1CP.',
    on: { 'space-wolves': ['Logan Grimnar on Stormrider'] },
  },
  { ability: 'Command-link Drone', ...ARMY_RADIO, on: { 'tau-empire': ['Commander Shadowsun'] } },
  {
    ability: 'Coordinated Leadership',
    timing: 'command-phase',
    text: 'In your Command phase, one D6 is rolled, and a 4+ means you gain 1CP.',
    on: { 'tau-empire': ['Ethereal'] },
  },
  {
    ability: 'Feeder Tendrils',
    ...CHARACTER_KILLS,
    on: { tyranids: ['Deathleaper', 'Lictor', 'Neurolictor'] },
  },
  { ability: 'Hive Commander', ...EACH_TURN, on: { tyranids: ['The Swarmlord'] } },
  { ability: 'A Worthy Skull', ...CHARACTER_KILLS, on: { 'world-eaters': ['Master of Executions'] } },
])

/**
 * Makes a row for an Enhancement or Upgrade, which is its own owner: the ability's name is also
 * the only name under `on`, and so becomes both `unit` and the key. A single faction is wrapped in
 * an array and `flat` leaves it at that, while a list such as `CHAPTERS` is unpacked, giving the
 * item to every faction in it. `more` is spread last and can therefore set a timing or windows, or
 * even replace the text.
 */
const item = (
  factions: string | readonly string[],
  ability: string,
  text: string,
  more: Partial<Row> = {},
): Row => ({
  ability,
  text,
  on: Object.fromEntries([factions].flat().map((factionId) => [factionId, [ability]])),
  ...more,
})

/**
 * Changes the time alone. The item stays 'triggered' by default, so the player still claims the
 * point after rolling.
 */
const COMMAND = { timing: 'command-phase' } as const
/**
 * Ends before any modifier, so that each item can add its own bonus and the roll it needs: ", and
 * a 4+ means you gain 1CP."
 */
const TARGET = "Whenever the equipped model's unit is picked as a Stratagem's target, one D6 is rolled"

/**
 * Enhancements and Upgrades, found by the name of the item instead of the unit that carries it. No
 * row sets `kind`, so all of them are claimed by the player and none is paid automatically. They
 * are kept apart from `CP_ABILITIES` so that the name of an item is never looked up among the
 * units.
 */
export const CP_ITEMS = tableOf([
  item(
    'adepta-sororitas',
    'Eyes of the Oracle',
    "You gain 1CP for each enemy CHARACTER model that the equipped model's unit destroys.",
  ),
  item(
    'adeptus-mechanicus',
    'Magos',
    'At the end of your Command phase, with the equipped model within range of your Acquisition objective marker, one D6 is rolled, and a 4+ means you gain 1CP.',
  ),
  item(
    'aeldari',
    'Echoes of Ulthanesh',
    "In your Command phase, one D6 is rolled, with 1 added outside your deployment zone, or 2 in your opponent's, and a 5+ means you gain 1CP.",
  ),
  item(
    CHAPTERS,
    'Bombast Omnivox',
    `${TARGET}, with 1 added for a BATTLELINE unit, and a 4+ means you gain 1CP.`,
  ),
  item(
    'chaos-space-marines',
    'Wyredjinn',
    'At the start of your Command phase, one D6 is rolled, with 1 added within range of an objective marker that you control, and a 4+ means you gain 1CP.',
    COMMAND,
  ),
  item(
    'chaos-space-marines',
    'Eater of Dread',
    'At the start of your Command phase, one D6 is rolled, with 1 added for each Battle-shocked enemy unit, and a 5+ means you gain 1CP.',
  ),
  item(
    'chaos-space-marines',
    'Eye of Tzeentch',
    "When the equipped model's unit makes a Dark Pact and passes its Leadership test with an 8 or more, you gain 1CP.",
  ),
  item(
    'chaos-space-marines',
    "Despot's Claim",
    'At the start of your Command phase, one D6 is rolled, with 1 added wholly within 12" of your opponent\'s deployment zone, and a 5+ means you gain 1CP.',
  ),
  item(
    'chaos-space-marines',
    'Soul Harvester',
    'For each enemy unit that is destroyed within 12" of the equipped model, one D6 is rolled, and a 5+ means you gain 1CP.',
  ),
  item(
    'chaos-space-marines',
    'Eye of Abaddon',
    'Each time that the focus of your hatred is destroyed, one D6 is rolled, and a 4+ means you gain 1CP.',
  ),
  item(
    'dark-angels',
    'Eye of the Unseen',
    `${TARGET}, with 1 added within range of your Vowed objective marker, and a 5+ means you gain 1CP.`,
  ),
  item(
    'drukhari',
    'Labyrinthine Cunning',
    'At the start of your Command phase, with the equipped model on the battlefield, one D6 is rolled, and a 4+ means you gain 1CP.',
    COMMAND,
  ),
  item(
    'leagues-of-votann',
    'Tactical Alchemy',
    'In your Command phase, within range of an objective marker that you control outside your deployment zone, you can spend 1YP to roll one D6, and a 4+ means you gain 1CP.',
  ),
  item(
    'necrons',
    'Autodivinator',
    'When an ability earns your opponent a CP, one D6 is rolled, and a 2+ means you gain 1CP too.',
  ),
  item(
    'necrons',
    'Quantum Abacus',
    `${TARGET}, with 1 added within range of an objective marker, and a 4+ means you gain 1CP.`,
  ),
  item(
    'orks',
    "Brutal But Kunnin'",
    'In your Command phase, one D6 is rolled, with 2 added for a unit of 10 or more models, and a 5+ means you gain 1CP.',
  ),
  item(
    'orks',
    'Speed Makes Right',
    'In your Command phase, with the equipped model or its TRANSPORT within 9" of an enemy unit, one D6 is rolled, and a 3+ means you gain 1CP.',
  ),
  item(
    'space-wolves',
    'Skjald',
    'You gain 1CP for each Boast that your SPACE WOLVES CHARACTER units achieve.',
  ),
  item('tau-empire', 'Puretide Engram Neurochip', `${TARGET}, and a 4+ means you gain 1CP.`),
  item(
    'world-eaters',
    'Killing Clarity',
    "For each enemy unit that the equipped model's unit destroys, one D6 is rolled, and a 4+ means you gain 1CP.",
    { windows: KILLS },
  ),
])
