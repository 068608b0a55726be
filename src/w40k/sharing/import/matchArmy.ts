import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { clampPointsLimit } from '@/basics/pointsLimit'
import { tr } from '@/i18n/tr'
import { canonDisposition, offeredDispositions } from '@/w40k/data/missions'
import type { Datasheet, Detachment, EditionId, Faction } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { type CombatPatrol, offeredDetachments, PATROL_TYPE, patrolUnits } from '@/w40k/lists/formats/patrols'
import { patrolFromLine, readPatrolPicks } from '@/w40k/lists/formats/patrolText'
import type { Roster } from '@/w40k/lists/records'
import { alliedUnitSources } from '@/w40k/lists/rules/allies/listAllies'
import { snapPointsLimit } from '@/w40k/lists/rules/sizes'
import { gearKeysOf, withDetailsFromUnitName } from './detailsFromUnitName'
import { isEnhancementName, nameWithoutNotes } from './enhancements'
import { CONTINUES_UNIT_ABOVE } from './findUnitLines'
import { matchFaction, resolveOwnOrAlliedUnit, unitNamed, unitNamesOf } from './findUnits'
import { knownNames } from './knownNames'
import { SMALLEST_LIST_POINTS, titlePieces } from './listLines'
import { singularKey, withoutNumber } from './loadout/keys'
import { isModelName, type MatchedUnit, matchUnitsInSteps, unmatchedUnit } from './matchUnits'
import { namesWithin, wordsKey } from './namesWithin'
import { ENDS_LIKE_GREETING } from './officialApp'
import { ALLIANCES, nameKey, type ParsedArmy, type ParsedUnit, type WeaponToken } from './parsedArmy'
import { titleCaseName } from './titleCase'
import { addWeaponTokens, numberedName } from './weaponTokens'

/** A parsed list, matched with the game data. */
export interface MatchedArmy {
  name: string
  factionId?: string
  factionName?: string
  factionMatched: boolean
  edition: EditionId
  detachmentNames: string[]
  pointsLimit: number
  gameType?: Roster['gameType']
  patrolId?: string
  openPlay?: true
  disposition?: string
  units: MatchedUnit[]
  /** The names of units without a datasheet. */
  unmatched: string[]
  /**
   * Names that weren't recognised or can't be used, such as a detachment's. Unknown units are in `unmatched`, unknown
   * wargear and Enhancements in `units`.
   */
  unread: string[]
}

// ---- Faction and detachments ----

const isFactionName = (name: string, factions: readonly Faction[]): boolean =>
  factions.some((faction) => nameKey(faction.name) === nameKey(name))

export function factionOf(army: ParsedArmy, factions: readonly Faction[]): Faction | undefined {
  const { factionCandidates: candidates = [], factionName } = army
  // Look for exact names first: "Blood Angels Captain" and "Deathwatch Support" may be among the names, but don't mean
  // the list's faction.
  const named = [...titlePieces(army.title ?? army.name ?? ''), ...candidates].findLast((name) =>
    isFactionName(name, factions),
  )
  if (named) return matchFaction(named, factions)
  for (const name of [...candidates].reverse()) {
    const faction = matchFaction(name, factions)
    if (faction) return faction
  }
  // Some lists name their faction only in the title: "Orks (2000 points)", "Ultramarines - Gladius Task Force (2000
  // points)".
  const title = army.title ?? army.name ?? ''
  for (const name of [factionName, title, ...titlePieces(title)]) {
    const faction = matchFaction(name, factions)
    if (faction) return faction
  }
  return undefined
}

const withoutNote = (name: string): string => name.replace(/\s*\([^()]*\)$/, '')

/**
 * Finds detachments by the different ways in which lists write their names: "Gladius" for "Gladius Task Force". Cached,
 * since each part of a title is looked up.
 */
const detachmentForms = memoize((offered: readonly Detachment[]) => {
  const under = (keyOf: (text: string) => string, formOf = (name: string) => name) =>
    groupBy(
      offered.map((row) => row.name),
      (name) => keyOf(formOf(name)) || undefined,
    )
  return {
    whole: under(nameKey),
    bare: under(nameKey, (name) => (name.endsWith(')') ? withoutNote(name) : '')),
    within: under(wordsKey, withoutNote),
    // Short names: "Gladius" for "Gladius Task Force", "Alien Hunters" for "Ordo Xenos, Alien Hunters".
    short: under(nameKey, (name) => name.replace(/^.*,\s*|\stask force$/gi, '')),
  }
})

function detachmentNamed(name: string, offered: readonly Detachment[]): string | undefined {
  const { whole, bare, short } = detachmentForms(offered)
  const key = nameKey(name)
  const bareKey = nameKey(withoutNote(name))
  const found = whole.get(key) ?? bare.get(key) ?? whole.get(bareKey) ?? short.get(bareKey)
  return found?.[0]
}

/**
 * Finds the faction's detachments among the names, and joins names that were split at a comma or "and". `meansElse`:
 * whether a name has another meaning, and so isn't a misspelt detachment.
 */
function readDetachments(
  names: readonly string[],
  offered: readonly Detachment[],
  meansElse: (name: string) => boolean = () => false,
) {
  const known = knownNames(offered.map((row) => [row.name, row.name] as const))
  const found = new Map<string, string>()
  const unread = new Set<string>()
  for (let at = 0; at < names.length; at++) {
    const name = names[at]!
    const next = names[at + 1]
    const whole =
      next === undefined
        ? undefined
        : (detachmentNamed(`${name} ${next}`, offered) ?? detachmentNamed(`${name} and ${next}`, offered))
    const sure = whole ?? detachmentNamed(name, offered) ?? known.same(name)
    const match = sure ?? (meansElse(name) ? undefined : known.misspelt(name))
    if (whole) at++
    if (match) found.set(match, name)
    else unread.add(name)
  }
  // Drop an unknown name if it contains another name. The title "Green Tide - Orks - War Horde - Bully Boyz" gives both
  // "War Horde - Bully Boyz" and "Bully Boyz".
  const read = [...found.values(), ...unread]
  return {
    names: [...found.keys()],
    unread: [...unread].filter((name) => !read.some((other) => other !== name && name.includes(other))),
  }
}

const factionKeywordsOf = memoize(
  ({ units }: Faction) =>
    new Set(units.flatMap(({ cardFactionKeywords = [] }) => cardFactionKeywords.map(nameKey))),
)
const keywordsOf = memoize(
  ({ units }: Faction) => new Set(units.flatMap(({ keywords }) => keywords.map(nameKey))),
)

/** Whether a name only stands for the faction, like "Imperium", "Adeptus Astartes" or "Ultramarines". */
function namesFaction(name: string, faction: Faction | undefined, factions: readonly Faction[]): boolean {
  const key = nameKey(name)
  const ofFaction = faction !== undefined && factionKeywordsOf(faction).has(key)
  return ofFaction || ALLIANCES.includes(key) || matchFaction(name, factions) !== undefined
}

// ---- Boxed forces ----

function matchPatrol(army: ParsedArmy, faction: Faction, box: CombatPatrol): MatchedArmy {
  const sheets = patrolUnits(box)
  const enhancements = (box.detachment.enhancements ?? []).map(({ name }) => name)
  const unitOf = (
    parsed: ParsedUnit,
    datasheet: Datasheet | undefined,
    enhancement?: string,
  ): MatchedUnit => ({
    parsed,
    matched: datasheet !== undefined,
    unitId: datasheet?.id,
    unitName: datasheet?.name,
    tierIndex: 0,
    points: 0,
    ...(enhancement && { enhancementName: enhancement, enhancementPoints: 0 }),
    ...(datasheet &&
      parsed.enhancement &&
      !enhancement && { unread: [nameWithoutNotes(parsed.enhancement)] }),
  })
  const picks = readPatrolPicks(army.rawText ?? '', box)
  const picked = picks.flatMap(({ unitId, enhancement, warlord }) => {
    const datasheet = sheets.find(({ id }) => id === unitId)
    return datasheet
      ? [unitOf({ name: datasheet.name, ...(warlord && { warlord }) }, datasheet, enhancement)]
      : []
  })
  const named = army.units.flatMap((parsed) => {
    const key = nameKey(parsed.name)
    const find = (suits: (sheetKey: string) => boolean) => sheets.find(({ name }) => suits(nameKey(name)))
    const datasheet = key
      ? (find((other) => other === key) ?? find((other) => other.endsWith(key) || key.endsWith(other)))
      : undefined
    // In a boxed force, the Enhancement costs nothing, so files list it among the wargear.
    const given = [parsed.enhancement, ...(parsed.weapons ?? []).map(({ name }) => name)].map((name) =>
      nameKey(nameWithoutNotes(name ?? '')),
    )
    const enhancement = enhancements.find((name) => given.includes(nameKey(name)))
    return parsed.unsure && !datasheet ? [] : [unitOf(parsed, datasheet, datasheet && enhancement)]
  })
  const units = picked.length ? picked : named
  return {
    name: army.name?.trim() || box.name,
    factionId: faction.id,
    factionName: faction.name,
    factionMatched: true,
    edition: PATROL.edition,
    detachmentNames: [box.detachment.name],
    pointsLimit: PATROL.points,
    gameType: PATROL_TYPE,
    patrolId: box.id,
    units,
    unmatched: unmatchedNames(units),
    unread: [],
  }
}

/**
 * Lists the unrecognised names (`unread`) or excess wargear (`surplus`) of all units: "Shiny thing (Deffkoptas)".
 * Copies of a unit often give the same text, so duplicates are removed.
 */
const ofUnits = (units: readonly MatchedUnit[], what: 'unread' | 'surplus'): string[] => [
  ...new Set(
    units.flatMap((unit) => (unit[what]?.length ? `${unit[what].join(', ')} (${unit.unitName})` : [])),
  ),
]

/** Everything in the list that wasn't recognised, except for whole units. */
export const unrecognisedNames = ({ unread, units }: MatchedArmy): string[] => [
  ...new Set([...unread, ...ofUnits(units, 'unread')]),
]

/** Listed wargear that the units can't have, or only in smaller numbers. */
export const surplusWargear = ({ units }: MatchedArmy): string[] => ofUnits(units, 'surplus')

const unmatchedNames = (units: readonly MatchedUnit[]): string[] =>
  units.flatMap((unit) => (unit.matched ? [] : [unit.parsed.name]))

// ---- The list ----

/** Whether a line may be a name, and not a tool's own remark such as "Exported with version 1.2". */
const isName = (line: string): boolean =>
  /\p{L}/u.test(line) &&
  !/\d\.\d|:$|:\/\//.test(line) &&
  line.replace(/\s(?:\(|[–—-]\s).*/, '').split(/\s+/).length < 9

/** Whether the datasheet has any of the listed wargear. */
function hasGearOf(datasheet: Datasheet, weapons: readonly WeaponToken[]): boolean {
  const own = gearKeysOf(datasheet)
  return weapons.some(({ name }) => own.has(singularKey(name)))
}

/** Finds the units among a list's lines. `others`: lines that may name a unit, but aren't recognised. */
function* unitsAmong(
  units: readonly ParsedUnit[],
  {
    faction,
    allies,
    detachmentNames,
    read,
  }: {
    faction?: Faction
    allies: readonly Faction[]
    detachmentNames: readonly string[]
    /** Reads a line that doesn't belong to the unit above it. */
    read: (line: ParsedUnit) => ParsedUnit
  },
): Generator<void, { named: ParsedUnit[]; others: string[] }> {
  const isOf = (above: ParsedUnit, gear: ParsedUnit) => {
    const found = faction && !above.weapons && resolveOwnOrAlliedUnit(above.name, faction, allies)
    return found && (!gear.weapons || hasGearOf(found.unit, gear.weapons))
  }
  /** Adds a line without a bullet to the unit above it, if it is an Enhancement or wargear of that unit. */
  const withPicks = (above: ParsedUnit, line: string): ParsedUnit | undefined => {
    const found = faction && resolveOwnOrAlliedUnit(above.name, faction, allies)
    // A second line "Skull Cannon" is another unit, not the weapon of that name.
    if (!found || nameKey(found.unit.name) === nameKey(line)) return undefined
    const name = line.replace(/\s*\(\+\d+\)$/, '')
    if (!above.enhancement && isEnhancementName(name, faction, detachmentNames))
      return { ...above, enhancement: name }
    const gear = gearKeysOf(found.unit)
    // Also try the item with its number: "2 Autocannons" may be the name of an option.
    const areGear = line
      .split(',')
      .every((item) => [item.trim(), withoutNumber(item.trim())].some((name) => gear.has(singularKey(name))))
    // A line such as "10x Termagant" below "Termagants" counts its models.
    const { name: counted, size } = numberedName(line)
    const areModels = size !== undefined && above.size === undefined && isModelName(found.unit, counted)
    if (!areGear && !areModels) return undefined
    const armed = { ...above, weapons: [...(above.weapons ?? [])] }
    addWeaponTokens(armed, line)
    return armed
  }
  const named: ParsedUnit[] = []
  const others: string[] = []
  for (const line of units) {
    const above = named.at(-1)
    const host = line.unsure && above && withPicks(above, line.name)
    const unit = host ? line : read(line)
    const { unsure, ...details } = unit
    if (host) {
      // The line only names wargear, an Enhancement or models of the unit above, so wargear listed below the line
      // belongs to that unit, too.
      const weapons = unit.weapons && [...(host.weapons ?? []), ...unit.weapons]
      named.splice(-1, 1, { ...details, ...host, ...(weapons && { weapons }) })
    } else if (!unsure) named.push(unit)
    else if (!unit.weapons && !unit.enhancement) others.push(unit.name)
    else if (above && isOf(above, unit)) named.splice(-1, 1, { ...details, ...above })
    else named.push(unit)
    yield
  }
  // In a list with points, a line in capitals is a heading. Without points, it may be a unit: "GMNDK".
  const isPriced = units.some(({ points }) => points)
  const isCaption = (line: string) => isPriced && line === line.toUpperCase()
  return { named, others: others.filter((line) => isName(line) && !isCaption(line)) }
}

/**
 * Index of the line that begins a second list, such as "Orks - War Horde - 2000pts"; -1 if there is none. If the points
 * still fit into this list, the line may be a heading above allies: "Imperial Knights (515 pts)".
 */
function nextListAmong(
  { units, pointsLimit }: ParsedArmy,
  factions: readonly Faction[],
  inList: readonly Faction[],
  offered: readonly Detachment[],
): number {
  const most = Math.max(pointsLimit ?? 0, snapPointsLimit(pointsLimit))
  let left = most
  const canJoin = ({ name }: ParsedUnit) => unitNamed(numberedName(name).name, inList, ['same']) !== undefined
  return units.findIndex(({ name, points = 0, unsure }, at) => {
    const pieces = titlePieces(name.replace(/[():]/g, ','))
    const named = factions.filter((other) => pieces.some((piece) => isFactionName(piece, [other])))
    if (named.length && points >= SMALLEST_LIST_POINTS) return at > 0 && (points > left || left === most)
    if (named.length && unsure) {
      const isOther =
        !named.some((faction) => inList.includes(faction)) && !units.slice(at + 1, at + 2).some(canJoin)
      return at > 0 && (isOther || pieces.some((piece) => detachmentNamed(piece, offered)))
    }
    left -= points
    return false
  })
}

/** `matchArmy` as a generator, so that a long list can be matched in steps. */
export function* matchArmyInSteps(army: ParsedArmy, edition: EditionId): Generator<void, MatchedArmy> {
  const factions = getEditionFactions(edition)
  const faction = factionOf(army, factions)
  if (faction && army.gameType === PATROL_TYPE && edition === PATROL.edition) {
    const box = patrolFromLine(`Combat Patrol: ${army.patrolName ?? ''}`, faction.id)
    if (box) return matchPatrol(army, faction, box)
  }

  const offered = offeredDetachments(faction, {})
  const labelled = readDetachments(army.detachments, offered)
  const ofFaction = (name: string) => namesFaction(name, faction, factions)
  /**
   * Whether a text names units, as in "Guardians x10" or "Slaanesh". Such a text isn't taken for a misspelt detachment.
   */
  const tellsUnits = (text: string) => {
    const { name } = numberedName(text)
    return (
      faction !== undefined &&
      (unitNamesOf(faction).same(name) !== undefined || keywordsOf(faction).has(nameKey(name)))
    )
  }
  const readHead = (names: readonly string[]) =>
    readDetachments(names, offered, (name) => ofFaction(name) || tellsUnits(name))
  const head = (army.unlabelled ?? []).filter((name) => !ENDS_LIKE_GREETING.test(name) || ofFaction(name))
  const [first, ...below] = head
  const fromBelow = readHead(below)
  // "Green Tide" above "Orks - War Horde" is the list's name, even though a detachment has the same name.
  const isTitled =
    army.name === undefined &&
    first !== undefined &&
    ofFaction(below[0] ?? '') &&
    !ofFaction(first) &&
    labelled.names.length + fromBelow.names.length > 0
  const unlabelled = isTitled ? fromBelow : readHead(head)
  const told = [...new Set([...labelled.names, ...unlabelled.names])]
  const { within, short } = detachmentForms(offered)
  const inTitle = () =>
    [army.title ?? army.name ?? '', ...(army.unlabelled ?? [])].flatMap((line) => {
      const names = namesWithin(line, (key) => (within.get(key) ?? short.get(key))?.[0])
      // Prefer detachments after the faction's name. What comes before it is the list's name: "Green Tide - Orks - War
      // Horde".
      const [own] = namesWithin(line, (key) => (key === wordsKey(faction?.name ?? '') ? key : undefined))
      const behind = names.filter(({ start }) => own && start > own.start)
      return (behind.length ? behind : names).map(({ found }) => found)
    })
  const detachmentNames = told.length ? told : [...new Set(inTitle())]
  const allyIds = faction
    ? alliedUnitSources(faction.id, detachmentNames, edition).map((ally) => ally.factionId)
    : []
  const allies = factions.filter((other) => other !== faction && allyIds.includes(other.id))
  const readName = (unit: ParsedUnit) =>
    faction ? withDetailsFromUnitName(unit, { faction, allies, detachmentNames }) : unit
  const knownUnit = (name: string) => faction && unitNamed(name, [faction, ...allies], ['same'])?.unit
  /** A line without points is only a unit if it has nothing but a name, with or without a number: "10 Boyz". */
  const readUnsure = (line: ParsedUnit): ParsedUnit => {
    const named = numberedName(line.name)
    const isUnit = !CONTINUES_UNIT_ABOVE.test(line.name) && knownUnit(named.name)
    return isUnit ? { ...line, ...named, unsure: undefined } : line
  }
  const remarks = unlabelled.unread.filter((name) => !ofFaction(name))
  // If no name has been found yet, take the first line of the header, unless it means something else, such as a
  // detachment.
  const title = army.name ?? (isTitled ? first : remarks[0] === first ? remarks.shift() : undefined)
  const nextList = nextListAmong(army, factions, faction ? [faction, ...allies] : factions, offered)
  const { named, others } = yield* unitsAmong(nextList < 0 ? army.units : army.units.slice(0, nextList), {
    faction,
    allies,
    detachmentNames,
    read: (line) => (line.unsure ? readUnsure(line) : readName(line)),
  })
  const units = faction
    ? yield* matchUnitsInSteps(named, { edition, faction, factions, allies, detachmentNames })
    : named.map(unmatchedUnit)
  const kotc = army.gameType === 'kotc' && edition === KOTC.edition
  const limitOf = army.pointsLimitDeclared ? clampPointsLimit : snapPointsLimit
  const factionName = faction?.name ?? army.factionName
  const wanted = canonDisposition(army.disposition)
  const disposition =
    wanted && offeredDispositions(offered, detachmentNames).includes(wanted) ? wanted : undefined
  const unread = [
    ...labelled.unread,
    ...remarks,
    ...(army.disposition && !disposition ? [army.disposition] : []),
    ...(army.leftOver ?? []),
    ...(nextList < 0 ? [] : [army.units[nextList]!.name]),
    ...others,
  ]
  return {
    name:
      titleCaseName(title) ||
      [factionName, detachmentNames[0]].filter(Boolean).join(' · ') ||
      tr('Imported list'),
    factionId: faction?.id,
    factionName,
    factionMatched: faction !== undefined,
    edition,
    detachmentNames,
    pointsLimit: kotc ? KOTC.points : limitOf(army.pointsLimit),
    ...(kotc && { gameType: 'kotc' }),
    ...(army.openPlay && { openPlay: true }),
    disposition,
    units,
    unmatched: unmatchedNames(units),
    unread: faction ? unread : [],
  }
}

/** Matches a parsed list with the game data of an edition. */
export function matchArmy(army: ParsedArmy, edition: EditionId): MatchedArmy {
  const steps = matchArmyInSteps(army, edition)
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
  }
}
