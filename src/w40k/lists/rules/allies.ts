/*
 * Holds which factions may fight beside an army and answers questions about those allies for a
 * list. Allies come in two ways: through the army's family of factions, or through a rule of a
 * detachment or of the army itself. The tables map a faction and then the name of the rule's
 * source to an `AllyRule`, one set for each edition. `detachmentAllyRule` picks the single rule
 * that a list uses, and `admittedAllies` and `detachmentAllyTally` apply it to datasheets and to
 * the units taken. Both remember their result by roster record, so rosters must not be changed in
 * place.
 */
import { codexBaseName } from '@/w40k/data/codex'
import type { Bans, Datasheet, EditionId } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import { datasheetOf, unitPointsInRoster } from '../loadout/points'
import { memoByRecord } from '../memo'
import type { Roster } from '../records'
import { cardKeywords } from './cardKeywords'
import { BATTLE_SIZES, type BattleSize, battleSizeFor, rosterBattleSize, TENTH_BATTLE_SIZES } from './sizes'

/** Points at Combat Patrol, Incursion, Strike Force and Onslaught. */
export type SizeCaps = readonly [number, number, number, number]

/**
 * What one rule admits and on which conditions. A datasheet gets in through `all`, its name or one
 * of its keywords, and an exclusion outweighs all three.
 */
export interface AllyRule {
  /** The faction that the rule admits. */
  factionId: string
  label: string
  caps: SizeCaps
  /**
   * Names are compared exactly, including case. An empty list admits nothing by name and leaves it
   * to `all` or `keywords`.
   */
  units: readonly string[]
  /** Admits every datasheet of the faction. */
  all?: true
  keywords?: readonly string[]
  excludeKeywords?: readonly string[]
  excludeUnits?: readonly string[]
  /** The army's own datasheets that may not stand beside these allies. */
  bans?: Bans
  warlordFromOwnFaction?: true
  /** Whoever's attached unit has the keyword takes Enhancements from this rule's detachment only. */
  enhancementsFromThisDetachmentOnly?: { keyword: string }
  enhancementsBanned?: true
  counting?: {
    /** Own units attached to allies count towards the cap. */
    attachedCharacters?: true
    /**
     * Allies with one of these keywords cost nothing towards the cap.
     */
    exemptKeywords?: readonly string[]
    /**
     * Names that count towards the cap even if they have an exempt keyword.
     */
    exemptExcept?: readonly string[]
  }
}

/** A rule as a list has it: under the name of what brings it in. */
export interface ListAllyRule extends AllyRule {
  /**
   * For a rule of the army itself, this holds the name of that army rule instead, and
   * `fromArmyRule` is set.
   */
  detachment: string
  fromArmyRule?: true
}

// ---- Factions that a family always admits ----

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
 * A faction that is missing here has no family, and so gets allies only through a rule.
 */
export const FACTION_FAMILIES: ReadonlyMap<string, Family> = new Map([
  ...IMPERIUM.map((id): [string, Family] => [id, 'imperium']),
  ...CHAOS.map((id): [string, Family] => [id, 'chaos']),
  ['aeldari', 'aeldari'],
  ['drukhari', 'aeldari'],
])

/**
 * These lists are filtered for each army before use, since an army can't be its own ally and Chaos
 * Daemons join only some armies.
 */
export const FAMILY_ALLIES: Readonly<Record<Family, readonly string[]>> = {
  imperium: ['imperial-agents', 'imperial-knights'],
  chaos: ['chaos-knights', 'chaos-daemons'],
  aeldari: [],
  xenos: [],
}

/** The only armies that take Chaos Daemons as allies. */
export const DAEMONIC_PACT_ARMIES: readonly string[] = ['chaos-space-marines', 'chaos-knights']

export const allyAdmitsArmy = (alliedFactionId: string, armyFactionId: string): boolean =>
  alliedFactionId !== 'chaos-daemons' || DAEMONIC_PACT_ARMIES.includes(armyFactionId)

/**
 * Chaos Knights get only Chaos Daemons, since their own faction is dropped. Death Guard get only
 * Chaos Knights, since the daemons don't join them. A faction without a family gets an empty list.
 */
export function alliedFactionIds(factionId: string): string[] {
  const family = FACTION_FAMILIES.get(factionId)
  return (family ? FAMILY_ALLIES[family] : []).filter(
    (ally) => ally !== factionId && allyAdmitsArmy(ally, factionId),
  )
}

// ---- Rules of detachments and armies ----

type AllyTable = ReadonlyMap<string, ReadonlyMap<string, AllyRule>>

/**
 * Groups the rows by faction, keeping their order. If a faction has two rows with the same source,
 * the later one replaces the earlier.
 */
const table = (rows: readonly [faction: string, source: string, rule: AllyRule][]): AllyTable => {
  const factions = new Map<string, Map<string, AllyRule>>()
  for (const [faction, source, rule] of rows) {
    // The inner map is reused if the faction already has one, so that its second row, such as
    // Final Day for the Genestealer Cults, is added to the first.
    factions.set(faction, (factions.get(faction) ?? new Map()).set(source, rule))
  }
  return factions
}

const FLAT: SizeCaps = [500, 500, 500, 500]
/**
 * Read by place, not by points: the third number is the cap at Strike Force, here 500.
 */
const QUARTER: SizeCaps = [250, 250, 500, 750]
const HALF: SizeCaps = [500, 500, 1000, 1500]

/**
 * Admits the whole faction. Dedicated Transports are free of the cap, except the Corvus Blackstar,
 * while own units attached to these allies use it up.
 */
const deathwatchSupport: AllyRule = {
  factionId: 'deathwatch',
  label: 'Deathwatch Allies',
  caps: FLAT,
  units: [],
  all: true,
  warlordFromOwnFaction: true,
  enhancementsFromThisDetachmentOnly: { keyword: 'Kill Team' },
  counting: {
    attachedCharacters: true,
    exemptKeywords: ['Dedicated Transport'],
    exemptExcept: ['Corvus Blackstar'],
  },
}

/**
 * Admits the named datasheets and also those with the Damned keyword. The bans are about the
 * army's own datasheets: Epic Heroes may not be taken beside these allies, except Be'lakor.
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
 * Starts from the whole faction and takes away by keyword and by name, so that a datasheet new to
 * the faction is admitted unless an exclusion covers it.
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

/**
 * The two excluded names stay out even if they have the admitted keyword, because exclusions are
 * checked first.
 */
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
 * The five Space Marine factions share one rule object, so a change to it reaches them all.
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
 * Only the named daemons are admitted, as the rule has neither keywords nor `all`.
 */
const daemonLegion = (label: string, units: readonly string[]): AllyRule => ({
  factionId: 'chaos-daemons',
  label,
  caps: HALF,
  units,
  warlordFromOwnFaction: true,
})

/**
 * Several rows spread an 11th-edition rule and override some fields, so a change to the shared
 * rule also reaches this edition wherever it isn't overridden. An overridden array replaces the
 * old one as a whole: the Brood Brothers row has to repeat the four keywords it keeps to add
 * Commissar.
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
 * Serves both as the key of the table and as the label, so that the two stay equal.
 */
const CORSAIRS = 'Corsairs and Travelling Players'

/**
 * Applies only if none of the list's detachments brings a rule. Drukhari with Reaper's Wager
 * therefore get its Harlequins at half the points, not these allies at a quarter.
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
 * The same table object as for the 11th edition, so an edit to one changes both.
 */
export const TENTH_ARMY_RULE_ALLIES: AllyTable = ARMY_RULE_ALLIES

// ---- Daemons of an army's own, and units it borrows ----

export interface SummonedContingent {
  label: string
  /**
   * Compared exactly with the names in the roster, without the codex base name as a second try.
   */
  detachment: string
  caps: SizeCaps
}

/** Armies whose own "Summoned" datasheets come through one detachment only. */
export const SUMMONED_CONTINGENT: ReadonlyMap<string, SummonedContingent> = new Map([
  ['death-guard', { label: 'Plague Legions', detachment: 'Tallyband Summoners', caps: HALF }],
  ['thousand-sons', { label: 'Scintillating Legions', detachment: 'Changehost of Deceit', caps: HALF }],
  ['world-eaters', { label: 'Blood Legions', detachment: 'Khorne Daemonkin', caps: HALF }],
  ['emperors-children', { label: 'Legions of Excess', detachment: 'Carnival of Excess', caps: HALF }],
])

/** Own datasheets that share one points cap. */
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

/**
 * Returns the name of the detachment that the list still needs, or undefined if nothing is in the
 * way. World Eaters without Khorne Daemonkin get that name for a Summoned datasheet. An unknown
 * datasheet passes.
 */
export function summonedDetachmentMissing(
  roster: Pick<Roster, 'factionId' | 'detachmentNames'>,
  datasheet: Datasheet | undefined,
): string | undefined {
  const contingent = SUMMONED_CONTINGENT.get(roster.factionId)
  if (!contingent || !datasheet?.keywords.includes('Summoned')) return undefined
  return roster.detachmentNames.includes(contingent.detachment) ? undefined : contingent.detachment
}

// ---- Look-ups ----

export function allyRuleOfDetachment(
  factionId: string,
  detachmentName: string,
  edition: EditionId = '11e',
): AllyRule | undefined {
  const rules = (edition === '10e' ? TENTH_DETACHMENT_ALLIES : DETACHMENT_ALLIES).get(factionId)
  // The exact name goes first, so that an entry of its own wins over the one for the codex base
  // name.
  return rules?.get(detachmentName) ?? rules?.get(codexBaseName(detachmentName))
}

/** The ally rule of a list: that of the detachment chosen first, else that of its army rule. */
export function detachmentAllyRule(
  factionId: string,
  detachmentNames: readonly string[],
  edition: EditionId = '11e',
): ListAllyRule | undefined {
  // The order of the names matters: the first detachment with a rule decides, and the rules of
  // later ones are ignored. Detachments without a rule are skipped.
  for (const detachment of detachmentNames) {
    const rule = allyRuleOfDetachment(factionId, detachment, edition)
    if (rule) return { ...rule, detachment }
  }
  const armyRules = (edition === '10e' ? TENTH_ARMY_RULE_ALLIES : ARMY_RULE_ALLIES).get(factionId)
  // The loop returns in its first round, and so takes the first army rule of the faction. Without
  // a table entry it has no rounds, and the result is undefined.
  for (const [detachment, rule] of armyRules ?? []) return { ...rule, detachment, fromArmyRule: true }
  return undefined
}

export function allyRuleAdmits(rule: AllyRule, datasheet: Datasheet): boolean {
  const { name } = datasheet
  const keywords = cardKeywords(datasheet)
  const has = (keyword: string) => keywords.includes(keyword)
  // Exclusions come first because a later match would otherwise let the datasheet in: a Broodlord
  // with the Vanguard Invader keyword must still be refused by Final Day.
  if (rule.excludeKeywords?.some(has) || rule.excludeUnits?.includes(name)) return false
  return rule.all === true || rule.units.includes(name) || Boolean(rule.keywords?.some(has))
}

/** The datasheets that the list's ally rule admits. */
export const admittedAllies = memoByRecord((roster: Roster): Datasheet[] => {
  const edition = rosterEdition(roster)
  const rule = detachmentAllyRule(roster.factionId, roster.detachmentNames, edition)
  // Without a rule, or without data for its faction, the result is an empty list rather than an
  // error.
  const units = rule && getFactionData(edition, rule.factionId)?.units
  return (units ?? []).filter((datasheet) => rule && allyRuleAdmits(rule, datasheet))
})

export interface AllySource {
  /**
   * A family ally comes without a rule, while an ally of a detachment or army rule brings it
   * along.
   */
  factionId: string
  /** Only what the rule admits is offered. */
  rule?: ListAllyRule
}

export function alliedUnitSources(
  factionId: string,
  detachmentNames: readonly string[],
  edition: EditionId = '11e',
): AllySource[] {
  const family = alliedFactionIds(factionId)
  // Chaos Knights with Iconoclast Fiefdom get Chaos Daemons through the family, and then Chaos
  // Space Marines with the rule. A faction already in the family isn't listed a second time.
  const rule = detachmentAllyRule(factionId, detachmentNames, edition)
  return [
    ...family.map((ally) => ({ factionId: ally })),
    ...(rule && !family.includes(rule.factionId) ? [{ factionId: rule.factionId, rule }] : []),
  ]
}

/** The 10th edition has no Combat Patrol, so that its sizes stand one place further on. */
export function capFor(caps: SizeCaps, size: BattleSize, edition: EditionId = '11e'): number {
  // The 10th edition's first size has index 0 and moves to place 1, so `QUARTER` gives 250 there.
  // A place without a cap falls back to the last one.
  const at = edition === '10e' ? TENTH_BATTLE_SIZES.indexOf(size) + 1 : BATTLE_SIZES.indexOf(size)
  return caps[at] ?? caps[3]
}

/**
 * For callers that know only the points limit, from which the battle size is found first.
 */
export const allyCapAt = (caps: SizeCaps, pointsLimit: number, edition: EditionId = '11e'): number =>
  capFor(caps, battleSizeFor(pointsLimit, edition), edition)

// ---- The allies in a list ----

export interface AllyTally {
  rule: ListAllyRule
  size: BattleSize
  limit: number
  /** What counts towards the limit. */
  pts: number
  /** Datasheets in the list that the rule does not admit. */
  notAdmitted: string[]
  /**
   * Names of allied datasheets whose points were left out of `pts`.
   */
  exempted: string[]
  /** Own units that count because they are attached to an ally. */
  attachedCounted: string[]
  /**
   * The units from the rule's faction, including those it doesn't admit or that are exempt.
   */
  alliedUids: Set<string>
  /**
   * Tells whether the points of an allied datasheet count, by the same test that was used for
   * `pts`.
   */
  counts: (datasheet: Datasheet | undefined) => boolean
}

/**
 * Adds up the points that the list spends under its ally rule, and collects the names that need a
 * remark. Undefined means that no rule applies, which differs from a tally of 0 points. Allies
 * from other factions, such as those of the family, are left out.
 */
export const detachmentAllyTally = memoByRecord((roster: Roster): AllyTally | undefined => {
  const edition = rosterEdition(roster)
  const rule = detachmentAllyRule(roster.factionId, roster.detachmentNames, edition)
  if (!rule) return undefined
  const { exemptKeywords, exemptExcept = [], attachedCharacters } = rule.counting ?? {}
  // Both sides are reduced to the codex base name, so that an exception also holds for a datasheet
  // whose name has a codex suffix.
  const counted = new Set(exemptExcept.map(codexBaseName))
  // An unknown datasheet counts, so that a unit with missing data can't slip past the cap. A rule
  // without exempt keywords counts everything.
  const counts = (datasheet: Datasheet | undefined) =>
    !datasheet ||
    counted.has(codexBaseName(datasheet.name)) ||
    !exemptKeywords?.some((keyword) => datasheet.keywords.includes(keyword))

  const allies = roster.units.filter((unit) => unit.alliedFactionId === rule.factionId)
  const alliedUids = new Set(allies.map((unit) => unit.uid))
  // Sets, so that several copies of one datasheet give its name only once.
  const notAdmitted = new Set<string>()
  const exempted = new Set<string>()
  let pts = 0
  for (const unit of allies) {
    const datasheet = datasheetOf(roster, unit)
    if (counts(datasheet)) pts += unitPointsInRoster(roster, unit)
    else if (datasheet) exempted.add(datasheet.name)
    // Separate from the points: a datasheet that the rule doesn't admit still adds its cost above
    // unless it is exempt.
    if (datasheet && !allyRuleAdmits(rule, datasheet)) notAdmitted.add(datasheet.name)
  }
  // Needs the finished `alliedUids`, because an own unit is found through the ally it is attached
  // to. Other rules leave this empty, and own units then cost nothing towards the cap.
  const attached = attachedCharacters
    ? roster.units.filter((unit) => !unit.alliedFactionId && alliedUids.has(unit.attachedToUid ?? ''))
    : []
  // Attached units add their full points without the exemption test. Allies of 300 points with an
  // attached Character of 80 make 380.
  for (const unit of attached) pts += unitPointsInRoster(roster, unit)
  const size = rosterBattleSize(roster)
  return {
    rule,
    size,
    limit: capFor(rule.caps, size, edition),
    pts,
    notAdmitted: [...notAdmitted],
    exempted: [...exempted],
    attachedCounted: attached.map((unit) => unit.name),
    alliedUids,
    counts,
  }
})
