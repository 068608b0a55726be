/*
 * Lists the rules that give command points, in one table for the abilities of units and one for
 * Enhancements and Upgrades. The rows are written by rule, each naming the units that have it
 * under their factions. `byFaction` turns this around, so that a lookup goes from edition to
 * faction to normalised name and finds the abilities there. Both tables are built once when the
 * module loads and depend on nothing in the battle.
 */
import { CHAPTERS } from '@/w40k/data/chapters'
import { EDITION_IDS } from '@/w40k/data/editionIds'
import type { PhaseWindow } from '@/w40k/data/phases'
import type { EditionId } from '@/w40k/data/records'
import { markKey } from '@/w40k/lists/unitMarks'

/** An ability, Enhancement or Upgrade that gives command points. The game data doesn't mark them as such. */
export interface CpAbility {
  /** Name of the unit, Enhancement or Upgrade that has the ability. */
  unit: string
  /**
   * For an Enhancement or Upgrade, this is the same name as `unit`.
   */
  ability: string
  /**
   * It is 1 for all entries of the tables below, since rows have no field for it and `byFaction`
   * fills it in.
   */
  amount: number
  /** When the points are added automatically. If absent, the player claims them. */
  timing?: 'command-phase' | 'round-start'
  /** Only for the army's Warlord. */
  warlord?: true
  /** The phases in which the player can claim the command points; if absent, they are read from the rule's text. */
  windows?: readonly PhaseWindow[]
}

/** Abilities by edition, faction and `markKey` of the unit's, Enhancement's or Upgrade's name. */
export type CpTable = ReadonlyMap<EditionId, ReadonlyMap<string, ReadonlyMap<string, readonly CpAbility[]>>>

/**
 * One rule as it is written in the lists below, for all units that share it. `unit` and `amount`
 * are absent because `byFaction` adds them for each name.
 */
interface Row extends Partial<Pick<CpAbility, 'timing' | 'warlord' | 'windows'>> {
  ability: string
  /** Names of the units, Enhancements or Upgrades with the ability, by faction. */
  on: Record<string, readonly string[]>
}

/**
 * Regroups rows from "rule, then who has it" to "who, then which rules". For example, the row of
 * One Head Looks Forward names Kairos Fateweaver under two factions, which results in one entry in
 * the map of each faction.
 */
function byFaction(rows: readonly Row[]) {
  const factions = new Map<string, Map<string, CpAbility[]>>()
  // `on` is split off so that the entries carry just the ability and its optional `timing`,
  // `warlord` and `windows`.
  for (const { on, ...row } of rows) {
    for (const [factionId, names] of Object.entries(on)) {
      // Several rows can name the same faction, so its map is reused. Starting a new one for each
      // row would drop the units of earlier rows.
      const abilities = factions.get(factionId) ?? new Map<string, CpAbility[]>()
      factions.set(factionId, abilities)
      for (const unit of names) {
        // Names that differ only in ways that `markKey` ignores share one key, so lookups must
        // also pass their name through `markKey`.
        const known = abilities.get(markKey(unit)) ?? []
        // Appends instead of replacing, so a unit named by two rows keeps both abilities, in the
        // order of the rows. `unit` keeps the spelling of the row for display, while the key is
        // normalised.
        abilities.set(markKey(unit), [...known, { ...row, unit, amount: 1 }])
      }
    }
  }
  return factions
}

/**
 * Each edition gets a map, even if it is empty, so an edition without rows is still found in the
 * table.
 */
const tableOf = (editions: Readonly<Record<EditionId, readonly Row[]>>): CpTable =>
  new Map(EDITION_IDS.map((edition) => [edition, byFaction(editions[edition])]))

/** For rules triggered by the opponent gaining command points: that happens mostly in Command phases. */
const OPPONENT_GAINS_CP: readonly PhaseWindow[] = [{ phase: 'command', turn: 'either' }]

/**
 * For abilities that work only for the Warlord and pay at the start of the round. `as const` keeps
 * the literal types; without it, `timing` would widen to string and the rows that spread this
 * wouldn't fit `Row`.
 */
const WARLORD = { timing: 'round-start', warlord: true } as const
/**
 * For abilities that pay automatically in the Command phase, whether or not the unit is the
 * Warlord.
 */
const EACH_TURN = { timing: 'command-phase' } as const

/**
 * Spread into all six factions of the Transhuman Strategist row, so a name added here applies to
 * each of them. Captains of a single faction belong in that faction's own list.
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
 * Rows without `timing` have to be claimed by the player. Such a row needs `windows` if the phase
 * can't be read from the rule's text. A unit that occurs in several factions must be named under
 * each, because the lookup starts from one faction.
 */
const ABILITIES: readonly Row[] = [
  { ability: 'Fiery Conviction', on: { 'adepta-sororitas': ['Junith Eruita'] } },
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
    on: {
      'adeptus-mechanicus': ['Archaeopter Fusilave', 'Archaeopter Stratoraptor', 'Archaeopter Transvector'],
    },
  },
  {
    ability: 'Broad Spectrum Data-tether',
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
    on: { 'adeptus-mechanicus': ['Onager Dunecrawler', 'Skorpius Disintegrator', 'Skorpius Dunerider'] },
  },
  {
    ability: 'Enhanced data-tether',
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
    on: {
      'astra-militarum': [
        'Cadian Recon Squad',
        'Death Korps Grenadier Squad',
        'Cadian Shock Troops',
        'Catachan Jungle Fighters',
        'Death Korps of Krieg',
        "Drayden's Lance Kasrkin",
        'Kasrkin',
        'Tempestus Scions',
      ],
    },
  },
  { ability: 'The Lord Solar', ...EACH_TURN, on: { 'astra-militarum': ['Lord Solar Leontus'] } },
  {
    ability: 'Orbital Comms Array',
    on: {
      ...Object.fromEntries(CHAPTERS.map((id) => [id, ['Rhino Primaris']])),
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
      'space-marines': [
        ...CAPTAINS,
        'Adrax Agatone',
        'Aethon Shaan',
        'Caanok Var',
        'Captain Titus',
        'Cato Sicarius',
        'Chief Librarian Tigurius',
        'Darnath Lysander',
        'Iron Father Feirros',
        'Kayvaan Shrike',
        "Kor'sarro Khan",
        'Marneus Calgar',
        'Roboute Guilliman',
        'Suboden Khan',
        'Tor Garadon',
        "Vulkan He'stan",
      ],
      'space-wolves': [...CAPTAINS, 'Logan Grimnar', 'Ragnar Blackmane'],
    },
  },
  { ability: 'Infiltrator Comms Array', on: { 'imperial-agents': ['Spectrus Kill Team'] } },
  { ability: 'Tally of Pestilence', on: { 'chaos-daemons': ['Epidemius'] } },
  {
    ability: 'One Head Looks Forward',
    on: { 'chaos-daemons': ['Kairos Fateweaver'], 'thousand-sons': ['Kairos Fateweaver'] },
  },
  {
    ability: 'Skulls for Khorne',
    // Only in the Fight phase, since Skulltaker has no ranged weapons.
    windows: [{ phase: 'fight', turn: 'either' }],
    on: { 'chaos-daemons': ['Skulltaker'] },
  },
  { ability: 'Dark Destiny', on: { 'chaos-space-marines': ['Abaddon the Despoiler'] } },
  { ability: 'Trophy Taker', on: { 'chaos-space-marines': ['Master of Executions'] } },
  { ability: 'Choice Samples', on: { 'chaos-space-marines': ['Masters of the Maelstrom'] } },
  { ability: 'Seven-fold Chant', on: { 'death-guard': ['Tallyman'] } },
  { ability: 'Bloody Spectacle', on: { drukhari: ['Succubus'] } },
  {
    ability: 'Icon of Excess',
    on: { 'emperors-children': ['Callous Blades Infractors', 'Infractors', 'Tormentors'] },
  },
  {
    ability: 'Claimed for the Cult',
    on: { 'genestealer-cults': ['Acolyte Hybrids with Autopistols'] },
  },
  { ability: 'Inspiring Exemplar', on: { 'grey-knights': ['Brotherhood Champion'] } },
  {
    ability: 'Power of the Rosette',
    on: { 'imperial-agents': ['Inquisitor', 'Inquisitor in Terminator Armour'] },
  },
  { ability: 'Spy Network', windows: OPPONENT_GAINS_CP, on: { 'imperial-agents': ['Inquisitor Coteaz'] } },
  { ability: 'Multiwave Comms Array', on: { 'leagues-of-votann': ['Hernkyn Pioneers'] } },
  { ability: 'Grand Strategist', ...EACH_TURN, on: { necrons: ['Imotekh the Stormlord'] } },
  {
    ability: 'Da Boss',
    ...WARLORD,
    on: {
      orks: [
        'Beastboss',
        'Beastboss on Squigosaur',
        'Deffkilla Wartrike',
        'Ghazghkull Thraka',
        'Nazdreg',
        'Warboss',
        'Warboss in Mega Armour',
        'Warboss on Warbike',
      ],
    },
  },
  { ability: 'The Great Wolf', on: { 'space-wolves': ['Logan Grimnar on Stormrider'] } },
  { ability: 'Command-link Drone', on: { 'tau-empire': ['Commander Shadowsun'] } },
  { ability: 'Coordinated Leadership', on: { 'tau-empire': ['Ethereal'] } },
  { ability: 'Feeder Tendrils', on: { tyranids: ['Deathleaper', 'Lictor', 'Neurolictor'] } },
  { ability: 'Hive Commander', ...EACH_TURN, on: { tyranids: ['The Swarmlord'] } },
  {
    ability: 'A Worthy Skull',
    on: { 'world-eaters': ['Frenzied Reavers Master of Executions', 'Master of Executions'] },
  },
]

/**
 * The 10th edition has no rows, so a lookup there finds no abilities for any unit.
 */
export const CP_ABILITIES = tableOf({ '11e': ABILITIES, '10e': [] })

/** An Enhancement or Upgrade, listed under its own name. */
const item = (factions: string | readonly string[], ability: string, more: Partial<Row> = {}): Row => ({
  ability,
  on: Object.fromEntries([factions].flat().map((factionId) => [factionId, [ability]])),
  ...more,
})

/**
 * No item has a `timing`, so the player claims the points of each. `windows` is set for
 * Autodivinator alone; for the others, the phase comes from the rule's text.
 */
const ITEMS: readonly Row[] = [
  item('adepta-sororitas', 'Eyes of the Oracle'),
  item('adeptus-mechanicus', 'Magos'),
  item('aeldari', 'Echoes of Ulthanesh'),
  item('chaos-space-marines', 'Wyredjinn'),
  item('chaos-space-marines', 'Eater of Dread'),
  item('chaos-space-marines', 'Eye of Tzeentch'),
  item('chaos-space-marines', "Despot's Claim"),
  item('chaos-space-marines', 'Soul Harvester'),
  item('chaos-space-marines', 'Eye of Abaddon'),
  item('drukhari', 'Labyrinthine Cunning'),
  item('leagues-of-votann', 'Tactical Alchemy'),
  item('necrons', 'Autodivinator', { windows: OPPONENT_GAINS_CP }),
  item('necrons', 'Quantum Abacus'),
  item('tau-empire', 'Puretide Engram Neurochip'),
  item('world-eaters', 'Killing Clarity'),
]

/**
 * Separate from `CP_ABILITIES` because the faction is chosen differently: an allied unit's
 * abilities are looked up in its own faction, but its Enhancement in the faction of the list.
 */
export const CP_ITEMS = tableOf({ '11e': ITEMS, '10e': [] })
