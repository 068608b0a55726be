/*
 * Holds the tables that say which factions an army may take as allies, which of their units, and
 * up to how many points. Broad alliances go by family, with a further restriction on Chaos
 * Daemons. Narrower ones are looked up by faction and then by detachment or army rule, with
 * separate tables for the 10th edition that reuse the same rule objects and override parts of
 * them. Two last maps cap units that a faction fields from its own datasheets, so those units are
 * not treated as allies.
 */
import type { UnitBans } from '@/w40k/data/records'

/** Points caps for Combat Patrol, Incursion, Strike Force and Onslaught. */
export type SizeCaps = readonly [number, number, number, number]

/**
 * A rule in these tables admits units by name, by keyword, or with `all`, and the exclude lists
 * then narrow that down. The flags are typed `true`, so leaving one out is the way to switch it
 * off.
 */
export interface AllyRule {
  /** The faction that the rule admits. */
  factionId: string
  label: string
  caps: SizeCaps
  /**
   * An empty list admits nothing by name; such rules rely on `keywords` or `all`.
   */
  units: readonly string[]
  /** Admits every datasheet of the faction. */
  all?: true
  keywords?: readonly string[]
  excludeKeywords?: readonly string[]
  excludeUnits?: readonly string[]
  /** Keywords that the allies gain, such as "Summoned", so that the army's rules apply to them. */
  ownKeywords?: readonly string[]
  /** Datasheets of the army itself that can't be in a list with these allies. */
  bans?: UnitBans
  /**
   * When set, an ally chosen as Warlord is reported as an issue.
   */
  warlordFromOwnFaction?: true
  /** Attached units with this keyword may only have Enhancements from this rule's detachment. */
  enhancementsFromThisDetachmentOnly?: { keyword: string }
  enhancementsBanned?: true
  /** Own units attached to allies count towards the cap. */
  countsAttached?: true
}

/**
 * The two factions that FAMILY_ALLIES offers to this family are also members of it, so the tables
 * alone don't stop Imperial Knights from being offered to themselves.
 */
const IMPERIUM = [
  'space-marines',
  'blood-angels',
  'dark-angels',
  'space-wolves',
  'black-templars',
  'deathwatch',
  'grey-knights',
  'adepta-sororitas',
  'adeptus-custodes',
  'adeptus-mechanicus',
  'astra-militarum',
  'imperial-agents',
  'imperial-knights',
]
const CHAOS = [
  'chaos-space-marines',
  'death-guard',
  'thousand-sons',
  'world-eaters',
  'emperors-children',
  'chaos-daemons',
  'chaos-knights',
]

type Family = 'imperium' | 'chaos' | 'aeldari' | 'xenos'

/**
 * A faction in no family, such as 'tyranids', gives undefined here, which callers must treat as
 * having no family allies.
 */
export const FACTION_FAMILIES: ReadonlyMap<string, Family> = new Map([
  ...IMPERIUM.map((id): [string, Family] => [id, 'imperium']),
  ...CHAOS.map((id): [string, Family] => [id, 'chaos']),
  ['aeldari', 'aeldari'],
  ['drukhari', 'aeldari'],
])

/**
 * The order within each list shows in the results: the tests expect 'chaos-knights' before
 * 'chaos-daemons' among an army's sources.
 */
export const FAMILY_ALLIES: Readonly<Record<Family, readonly string[]>> = {
  imperium: ['imperial-agents', 'imperial-knights'],
  chaos: ['chaos-knights', 'chaos-daemons'],
  aeldari: [],
  xenos: [],
}

/** The only armies that take Chaos Daemons as allies. */
export const DAEMONIC_PACT_ARMIES: readonly string[] = ['chaos-space-marines', 'chaos-knights']

/**
 * Only daemons are restricted by army. For 'death-guard' this gives false for 'chaos-daemons' but
 * true for 'chaos-knights', although both are allies of the chaos family.
 */
export const allyAdmitsArmy = (alliedFactionId: string, armyFactionId: string): boolean =>
  alliedFactionId !== 'chaos-daemons' || DAEMONIC_PACT_ARMIES.includes(armyFactionId)

/** Ally rules by faction, then by detachment or army rule. */
export type AllyTable = ReadonlyMap<string, ReadonlyMap<string, AllyRule>>

/**
 * Groups flat rows into nested maps. A faction may have several rows, as 'genestealer-cults' does,
 * but a repeated pair of faction and source would silently replace the earlier rule.
 */
const table = (rows: readonly [faction: string, source: string, rule: AllyRule][]): AllyTable => {
  const factions = new Map<string, Map<string, AllyRule>>()
  for (const [faction, source, rule] of rows) {
    // Map.set returns the map itself, so the inner map, found or newly made, is extended and
    // stored back in one step.
    factions.set(faction, (factions.get(faction) ?? new Map()).set(source, rule))
  }
  return factions
}

const FLAT: SizeCaps = [500, 500, 500, 500]
/**
 * A true quarter from Incursion upwards: 250 of 1000, 500 of 2000, 750 of 3000. At Combat Patrol,
 * 250 is half of a 500-point list.
 */
const QUARTER: SizeCaps = [250, 250, 500, 750]
/**
 * Half of the list from Incursion upwards, but at Combat Patrol the cap of 500 equals the whole
 * list.
 */
const HALF: SizeCaps = [500, 500, 1000, 1500]

const deathwatchSupport: AllyRule = {
  factionId: 'deathwatch',
  label: 'Deathwatch Allies',
  caps: FLAT,
  units: [],
  // Admits only the Deathwatch's own datasheets, not those that all Chapters share.
  keywords: ['Deathwatch'],
  warlordFromOwnFaction: true,
  enhancementsFromThisDetachmentOnly: { keyword: 'Kill Team' },
  countsAttached: true,
}

/**
 * Units come in by name or through the Damned keyword. The bans work the other way, on the daemon
 * army's own datasheets: a daemon with Epic Hero is reported even when the list has no thralls.
 */
const shadowLegion: AllyRule = {
  factionId: 'chaos-space-marines',
  label: 'Thralls of the First Prince',
  caps: HALF,
  units: [
    'Chaos Lord',
    'Chaos Lord in Terminator Armour',
    'Chaos Lord with Jump Pack',
    'Chaos Terminator Squad',
    'Chosen',
    'Dark Apostle',
    'Havocs',
    'Legionaries',
    'Master of Possession',
    'Possessed',
    'Raptors',
    'Sorcerer',
    'Sorcerer in Terminator Armour',
    'Warp Talons',
  ],
  keywords: ['Damned'],
  bans: {
    units: ['Daemon Prince of Chaos', 'Daemon Prince of Chaos with Wings'],
    keywords: ['Epic Hero'],
    except: ["Be'lakor"],
  },
}

const iconoclastFiefdom: AllyRule = {
  factionId: 'chaos-space-marines',
  label: 'Wretched Thralls',
  caps: FLAT,
  units: [],
  keywords: ['Damned'],
}

const questorForgepact: AllyRule = {
  factionId: 'adeptus-mechanicus',
  label: 'Mechanicus Allies',
  caps: FLAT,
  units: [
    'Tech-Priest Dominus',
    'Tech-Priest Manipulus',
    'Skitarii Marshal',
    'Skitarii Rangers',
    'Skitarii Vanguard',
  ],
}

/**
 * Starts from the whole faction and takes away. The names cover datasheets to be refused whatever
 * their keywords: a Commissar with no keywords at all is still turned down.
 */
const broodBrothers: AllyRule = {
  factionId: 'astra-militarum',
  label: 'Brood Brothers',
  caps: HALF,
  units: [],
  all: true,
  excludeKeywords: ['Aircraft', 'Epic Hero', 'Militarum Tempestus', 'Ogryn'],
  excludeUnits: [
    'Commissar',
    'Commissar Graves',
    'Commissar Graves on Foot',
    'Commissar Yarrick',
    'Death Rider Commissar',
    'Ratlings',
    'Tech-Priest Enginseer',
    'Ministorum Priest',
  ],
  warlordFromOwnFaction: true,
}

const finalDay: AllyRule = {
  factionId: 'tyranids',
  label: "The Star Children's Blessings",
  caps: HALF,
  units: [],
  keywords: ['Vanguard Invader'],
  excludeKeywords: ['Aircraft'],
  excludeUnits: ['Broodlord', 'Genestealers'],
  warlordFromOwnFaction: true,
}

const reapersWager: AllyRule = {
  factionId: 'aeldari',
  label: 'Harlequins',
  caps: HALF,
  units: [],
  keywords: ['Harlequins'],
  warlordFromOwnFaction: true,
}

/**
 * The inner keys are detachment names, so they must follow the names in the edition's data. The
 * five Chapters share one rule object, and a change to it reaches them all. The tuple annotation
 * keeps the mapped rows from widening to plain arrays.
 */
export const DETACHMENT_ALLIES: AllyTable = table([
  ...['space-marines', 'blood-angels', 'dark-angels', 'space-wolves', 'black-templars'].map(
    (faction): [string, string, AllyRule] => [faction, 'Deathwatch Support', deathwatchSupport],
  ),
  ['chaos-daemons', 'Shadow Legion', shadowLegion],
  ['chaos-knights', 'Iconoclast Fiefdom', iconoclastFiefdom],
  ['imperial-knights', 'Questor Forgepact', questorForgepact],
  ['genestealer-cults', 'Brood Brothers Auxilia', broodBrothers],
  ['genestealer-cults', 'Final Day', finalDay],
  ['drukhari', "Reaper's Wager", reapersWager],
])

/**
 * The label doubles as a keyword that the allies gain: 'Blood Legions' yields 'Summoned' and
 * 'Blood Legions'. Rewording a label therefore also changes which army rules can apply to the
 * units.
 */
const daemonLegion = (label: string, units: readonly string[]): AllyRule => ({
  factionId: 'chaos-daemons',
  label,
  caps: HALF,
  units,
  ownKeywords: ['Summoned', label],
  warlordFromOwnFaction: true,
})

/**
 * Overrides must follow the spread to take effect. Spreading is shallow, so `bans` is spread again
 * to keep its keywords and exceptions, and a replaced array has to be given in full. Some
 * detachment names and datasheet spellings differ from the other table on purpose of matching this
 * edition's keys, so don't merge them. QUARTER in place of FLAT lowers the Incursion cap from 500
 * to 250 but raises Onslaught from 500 to 750.
 */
export const TENTH_DETACHMENT_ALLIES: AllyTable = table([
  [
    'chaos-daemons',
    'Shadow Legion',
    {
      ...shadowLegion,
      bans: {
        ...shadowLegion.bans,
        units: ['Daemon Prince of Chaos', 'Daemon Prince of Chaos with wings'],
      },
    },
  ],
  [
    'chaos-knights',
    'Iconoclast Fiefdom',
    { ...iconoclastFiefdom, caps: QUARTER, warlordFromOwnFaction: true },
  ],
  [
    'imperial-knights',
    'Questor Forgepact',
    { ...questorForgepact, label: 'Forge World Allies', caps: QUARTER, warlordFromOwnFaction: true },
  ],
  [
    'genestealer-cults',
    'Brood Brother Auxilia',
    {
      ...broodBrothers,
      excludeKeywords: ['Aircraft', 'Epic Hero', 'Militarum Tempestus', 'Ogryn', 'Commissar'],
      excludeUnits: [
        'Commissar',
        'Death Rider Commissar',
        'Ratlings',
        'Tech-Priest Enginseer',
        'Ministorum Priest',
      ],
    },
  ],
  ['genestealer-cults', 'Final Day', finalDay],
  ['drukhari', "Reaper's Wager", reapersWager],
  [
    'death-guard',
    'Tallyband Summoners',
    daemonLegion('Plague Legions', [
      'Great Unclean One',
      'Rotigus',
      'Plaguebearers',
      'Plague Drones',
      'Beasts of Nurgle',
      'Nurglings',
    ]),
  ],
  [
    'thousand-sons',
    'Changehost of Deceit',
    daemonLegion('Scintillating Legions', [
      'Lord of Change',
      'Kairos Fateweaver',
      'Pink Horrors',
      'Blue Horrors',
      'Flamers',
      'Screamers',
    ]),
  ],
  [
    'world-eaters',
    'Khorne Daemonkin',
    daemonLegion('Blood Legions', [
      'Bloodthirster',
      'Skarbrand',
      'Bloodletters',
      'Bloodcrushers',
      'Flesh Hounds',
    ]),
  ],
  [
    'emperors-children',
    'Carnival of Excess',
    daemonLegion('Legions of Excess', [
      'Keeper of Secrets',
      'Shalaxi Helbane',
      'Daemonettes',
      'Fiends',
      'Seekers',
    ]),
  ],
])

/**
 * Used both as the key in the table and as the label; the lookup also reports it as the detachment
 * when the rule comes from the army rule.
 */
const CORSAIRS = 'Corsairs and Travelling Players'

/**
 * Serves as the fallback: a Drukhari list with Reaper's Wager gets that detachment's rule, and one
 * whose detachments bring no allies gets this one.
 */
export const ARMY_RULE_ALLIES: AllyTable = table([
  [
    'drukhari',
    CORSAIRS,
    {
      factionId: 'aeldari',
      label: CORSAIRS,
      caps: QUARTER,
      units: [],
      keywords: ['Harlequins', 'Anhrathe'],
      warlordFromOwnFaction: true,
      enhancementsBanned: true,
    },
  ],
])

/**
 * The same map under a second name, so an edit to ARMY_RULE_ALLIES changes both editions.
 */
export const TENTH_ARMY_RULE_ALLIES: AllyTable = ARMY_RULE_ALLIES

/**
 * The labels, detachments and caps repeat those of the daemonLegion rows above. Nothing ties the
 * two together, so a change to one needs the same change in the other.
 */
export interface SummonedContingent {
  label: string
  detachment: string
  caps: SizeCaps
}

/** Armies whose own "Summoned" units are only available with one detachment. */
export const SUMMONED_CONTINGENT: ReadonlyMap<string, SummonedContingent> = new Map([
  ['death-guard', { label: 'Plague Legions', detachment: 'Tallyband Summoners', caps: HALF }],
  ['thousand-sons', { label: 'Scintillating Legions', detachment: 'Changehost of Deceit', caps: HALF }],
  ['world-eaters', { label: 'Blood Legions', detachment: 'Khorne Daemonkin', caps: HALF }],
  ['emperors-children', { label: 'Legions of Excess', detachment: 'Carnival of Excess', caps: HALF }],
])

/**
 * Units that a faction borrows from other factions by an army rule, and the points cap that they share. They don't
 * count as allies: the faction has datasheets of its own for them.
 */
export const BORROWED_UNIT_CAPS: ReadonlyMap<
  string,
  { label: string; units: readonly string[]; caps: SizeCaps }
> = new Map([
  [
    'chaos-space-marines',
    {
      label: 'Cult of the Dark Gods',
      units: ['Khorne Berzerkers', 'Rubric Marines', 'Plague Marines', 'Noise Marines'],
      caps: QUARTER,
    },
  ],
])
