import { clampPointsLimit } from '@/basics/pointsLimit'
import { remember } from '@/basics/remember'
import { tr } from '@/i18n/tr'
import { canonDisposition, offeredDispositions } from '@/w40k/data/missions'
import type { Datasheet, Detachment, EditionId, Faction } from '@/w40k/data/records'
import { findUnit, getEditionFactions, pricingFor } from '@/w40k/data/registry'
import { asCharacter, crucibleArchetypes } from '@/w40k/lists/crucible/builds'
import { crucibleFromList, tellsArchetype } from '@/w40k/lists/crucible/fromList'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { type CombatPatrol, offeredDetachments, PATROL_TYPE, patrolUnits } from '@/w40k/lists/formats/patrols'
import { patrolFromLine, readPatrolPicks } from '@/w40k/lists/formats/patrolText'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import type { Roster, UnitComp } from '@/w40k/lists/records'
import { rosterDatasheet } from '@/w40k/lists/rules/chosenKeyword'
import { alliedUnitSources } from '@/w40k/lists/rules/listAllies'
import { snapPointsLimit } from '@/w40k/lists/rules/sizes'
import { enhancementOf } from './enhancements'
import { factionNames, matchFaction, resolveNearby, resolveUnit, unitNamed } from './findUnits'
import { knownNames } from './knownNames'
import { withoutAddedPoints } from './listLines'
import { type BuiltLoadout, buildLoadout } from './loadout/buildLoadout'
import { ALLIANCES, nameKey, type ParsedArmy, type ParsedUnit } from './parsedArmy'
import { titleCaseName } from './titleCase'

/** A parsed list with what the game's data knows of it. */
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
  /** What may be a detachment or an Enhancement that the game does not know. */
  unread: string[]
}

export interface MatchedUnit {
  parsed: ParsedUnit
  matched: boolean
  unitId?: string
  unitName?: string
  alliedFactionId?: string
  tierIndex: number
  /** Without the Enhancement or Upgrade. */
  points: number
  enhancementName?: string
  enhancementPoints?: number
  upgradeName?: string
  upgradePoints?: number
  comp?: UnitComp
  wargearPoints?: number
  keywordChoice?: string
}

// ---- Faction and detachments ----

function factionOf(army: ParsedArmy, factions: readonly Faction[]): Faction | undefined {
  const { factionCandidates: candidates = [], factionName } = army
  for (const name of [...candidates].reverse()) {
    const faction = matchFaction(name, factions)
    if (faction) return faction
  }
  // Some lists tell it in their title alone: "Orks (2000 points)".
  return matchFaction(factionName, factions) ?? matchFaction(army.name, factions)
}

function detachmentNamed(name: string, offered: readonly Detachment[]): string | undefined {
  const named = (wanted: string, nameOf = (row: Detachment) => row.name) => {
    const key = nameKey(wanted)
    return key ? offered.find((row) => nameKey(nameOf(row)) === key)?.name : undefined
  }
  return (
    named(name) ??
    named(name.replace(/ \(codex\)$/i, '')) ??
    named(name, (row) => (row.name.endsWith(')') ? row.name.replace(/\s*\([^()]*\)$/, '') : ''))
  )
}

/**
 * The faction's detachments among the names, and the rest. Names with a comma or "and" arrive in pieces. What means
 * something else is no misspelt detachment.
 */
function readDetachments(
  names: readonly string[],
  offered: readonly Detachment[],
  meansElse: (name: string) => boolean = () => false,
) {
  const known = knownNames(offered.map((row) => [row.name, row.name] as const))
  const found = new Map<string, string>()
  const unread: string[] = []
  for (let at = 0; at < names.length; at++) {
    const [name = '', next] = names.slice(at)
    const whole =
      next === undefined
        ? undefined
        : (detachmentNamed(`${name} ${next}`, offered) ?? detachmentNamed(`${name} and ${next}`, offered))
    const sure = whole ?? detachmentNamed(name, offered) ?? known.same(name)
    const match = sure ?? (meansElse(name) ? undefined : known.misspelt(name))
    if (whole) at++
    if (match) found.set(match, name)
    else unread.push(name)
  }
  // Titles with dashes are offered from several places on.
  const read = [...found.values(), ...unread]
  return {
    names: [...found.keys()],
    unread: unread.filter((name) => !read.some((other) => other !== name && name.includes(other))),
  }
}

const keywordsOf = remember(
  ({ units }: Faction) =>
    new Set(
      units.flatMap(({ keywords, cardFactionKeywords = [] }) =>
        [...keywords, ...cardFactionKeywords].map(nameKey),
      ),
    ),
)

/** "Imperium", "Adeptus Astartes", "Ultramarines": these tell the faction. */
function tellsFaction(name: string, faction: Faction | undefined, factions: readonly Faction[]): boolean {
  const key = nameKey(name)
  const ofFaction = faction !== undefined && keywordsOf(faction).has(key)
  return ofFaction || ALLIANCES.includes(key) || matchFaction(name, factions) !== undefined
}

// ---- Units ----

/** Those of the candidates that differ least. */
function nearest<T>(candidates: readonly T[], difference: (candidate: T) => number): T[] {
  const differences = candidates.map(difference)
  const least = Math.min(...differences)
  return candidates.filter((_, at) => differences[at] === least)
}

/** How well the listed wargear fits a size, and what it adds to the price there. */
type KitAt = (tierIndex: number) => { distance: number; wargearPoints: number } | undefined

/** The size at which a unit was bought: by its number of models, else by its points. */
export function matchTier(
  datasheet: Datasheet,
  points?: number,
  size?: number,
  allied = false,
  kitAt: KitAt = () => undefined,
): { tierIndex: number; points: number } {
  const rows = pricingFor(datasheet, allied)
  if (!rows?.length) return { tierIndex: 0, points: datasheet.points ?? 0 }
  const bestArmed = (tiers: readonly number[]) =>
    tiers.length > 1 ? nearest(tiers, (at) => kitAt(at)?.distance ?? 0) : tiers
  let tiers: readonly number[] = rows.map((_, at) => at)
  if (size) tiers = bestArmed(nearest(tiers, (at) => Math.abs((rows[at]!.models ?? 0) - size)))
  if (points !== undefined) {
    const bare = !datasheet.wargear?.length || tiers.some((at) => rows[at]!.points === points)
    const priceOf = (at: number) => rows[at]!.points + (bare ? 0 : (kitAt(at)?.wargearPoints ?? 0))
    tiers = bestArmed(nearest(tiers, (at) => Math.abs(priceOf(at) - points)))
  }
  const [tierIndex = 0] = tiers
  return { tierIndex, points: rows[tierIndex]!.points }
}

interface Sources {
  edition: EditionId
  faction: Faction
  factions: readonly Faction[]
  allies: readonly Faction[]
  detachmentNames: string[]
}

const unmatchedUnit = (parsed: ParsedUnit): MatchedUnit => ({
  parsed,
  matched: false,
  tierIndex: 0,
  points: parsed.points ?? 0,
})

/** A character that the sender built, of which the list tells the archetype and the picks by name. */
function builtCharacter(parsed: ParsedUnit, sources: Sources): MatchedUnit | undefined {
  const { faction, allies, detachmentNames: detachments } = sources
  if (!parsed.weapons?.some(tellsArchetype)) return undefined
  for (const owner of [faction, ...allies]) {
    const archetypes = crucibleArchetypes(owner.id)
    const unitId = crucibleFromList(archetypes, parsed.name, parsed.weapons, { detachments })
    const datasheet = unitId && findUnit(owner, unitId)
    if (!datasheet) continue
    const { name: unitName, ...fields } = asCharacter(datasheet)
    const ally = owner !== faction && { alliedFactionId: owner.id }
    return { parsed, matched: true, unitName, ...fields, ...ally }
  }
  return undefined
}

function matchedUnit(parsed: ParsedUnit, sources: Sources): MatchedUnit {
  const { faction, factions, allies, detachmentNames } = sources
  const character = builtCharacter(parsed, sources)
  if (character) return character
  const resolved = resolveUnit(parsed, faction, factions, allies)
  if (!resolved) return unmatchedUnit(parsed)
  const { unit: datasheet, alliedFactionId } = resolved
  const allied = alliedFactionId !== undefined
  const { found, weapons } = allied
    ? { found: undefined, weapons: parsed.weapons }
    : enhancementOf(parsed, datasheet, faction, detachmentNames)
  const built = new Map<number, BuiltLoadout | undefined>()
  const loadoutAt = (tierIndex: number) => {
    if (!built.has(tierIndex)) {
      const { composition, size } = rosterShape(datasheet, tierIndex, allied)
      built.set(tierIndex, buildLoadout(datasheet, { weapons }, size, composition))
    }
    return built.get(tierIndex)
  }
  const ownPoints = parsed.points === undefined ? undefined : parsed.points - (found?.points ?? 0)
  const tier = matchTier(datasheet, ownPoints, parsed.size, allied, loadoutAt)
  const loadout = loadoutAt(tier.tierIndex)
  return {
    parsed,
    matched: true,
    unitId: datasheet.id,
    unitName: datasheet.name,
    alliedFactionId,
    ...tier,
    ...(found?.kind === 'enhancement' && { enhancementName: found.name, enhancementPoints: found.points }),
    ...(found?.kind === 'upgrade' && { upgradeName: found.name, upgradePoints: found.points }),
    comp: loadout?.comp,
    wargearPoints: loadout?.wargearPoints,
    keywordChoice:
      parsed.keywordChoice && keywordChoiceOf(parsed.keywordChoice, datasheet.id, alliedFactionId, sources),
  }
}

/** The option as the datasheet has it, or as a detachment offers it to the unit. */
function keywordChoiceOf(
  chosen: string,
  unitId: string,
  alliedFactionId: string | undefined,
  { edition, faction, detachmentNames }: Sources,
): string | undefined {
  const unit = { uid: '', unitId, name: '', tierIndex: 0, points: 0, alliedFactionId }
  const roster = { edition, factionId: faction.id, factionName: faction.name, detachmentNames, units: [unit] }
  const list = { ...roster, id: '', name: '', dpLimit: 0, pointsLimit: 0, createdAt: '', updatedAt: '' }
  const options = rosterDatasheet(list, unit)?.keywordChoice?.options
  return options?.find((option) => option.toLowerCase() === chosen.toLowerCase())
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
    const enhancement = enhancements.find((name) => name === parsed.enhancement?.trim())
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
    unread: units.flatMap(unreadPick),
  }
}

/** An Enhancement that the unit has in the list alone. */
const unreadPick = ({ parsed, matched, unitName, enhancementName, upgradeName }: MatchedUnit): string[] =>
  parsed.enhancement && matched && !enhancementName && !upgradeName
    ? [`${withoutAddedPoints(parsed.enhancement)} (${unitName})`]
    : []

const unmatchedNames = (units: readonly MatchedUnit[]): string[] =>
  units.flatMap((unit) => (unit.matched ? [] : [unit.parsed.name]))

// ---- The list ----

/** Without the headings and remarks that could have been units. */
const unitsAmong = (units: readonly ParsedUnit[], faction: Faction | undefined, allies: readonly Faction[]) =>
  units.filter(
    ({ name, unsure, weapons, enhancement }) =>
      !unsure || weapons || enhancement || (faction && unitNamed(name, [faction, ...allies], ['same'])),
  )

/** Unit by unit, so that a long list need not hold up the screen. */
function* matchedUnits(units: readonly ParsedUnit[], sources: Sources): Generator<void, MatchedUnit[]> {
  const { faction, factions, allies } = sources
  if (!units.every(({ name }) => resolveNearby(name, faction, allies))) {
    for (const other of factions) {
      factionNames(other)
      yield
    }
  }
  const matched: MatchedUnit[] = []
  for (const unit of units) {
    matched.push(matchedUnit(unit, sources))
    yield
  }
  return matched
}

/** `matchArmy` in steps. */
export function* matchingArmy(army: ParsedArmy, edition: EditionId): Generator<void, MatchedArmy> {
  const factions = getEditionFactions(edition)
  const faction = factionOf(army, factions)
  if (faction && army.gameType === PATROL_TYPE && edition === PATROL.edition) {
    const box = patrolFromLine(`Combat Patrol: ${army.patrolName ?? ''}`, faction.id)
    if (box) return matchPatrol(army, faction, box)
  }

  const offered = offeredDetachments(faction, {})
  const labelled = readDetachments(army.detachments, offered)
  const ofFaction = (name: string) => tellsFaction(name, faction, factions)
  const isUnit = (name: string) => faction !== undefined && factionNames(faction).same(name) !== undefined
  const unlabelled = readDetachments(
    army.unlabelled ?? [],
    offered,
    (name) => ofFaction(name) || isUnit(name),
  )
  const detachmentNames = [...new Set([...labelled.names, ...unlabelled.names])]
  const remarks = unlabelled.unread.filter((name) => !ofFaction(name))
  // A title without points is the first line of the head that tells nothing else.
  const title = army.name ?? (remarks[0] === army.unlabelled?.[0] ? remarks.shift() : undefined)
  const allyIds = faction
    ? alliedUnitSources(faction.id, detachmentNames, edition).map((ally) => ally.factionId)
    : []
  const allies = factions.filter((other) => other !== faction && allyIds.includes(other.id))
  const named = unitsAmong(army.units, faction, allies)
  const units = faction
    ? yield* matchedUnits(named, { edition, faction, factions, allies, detachmentNames })
    : named.map(unmatchedUnit)
  const kotc = army.gameType === 'kotc' && edition === KOTC.edition
  const limitOf = army.pointsLimitDeclared ? clampPointsLimit : snapPointsLimit
  const factionName = faction?.name ?? army.factionName
  const disposition = canonDisposition(army.disposition)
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
    disposition:
      disposition && offeredDispositions(offered, detachmentNames).includes(disposition)
        ? disposition
        : undefined,
    units,
    unmatched: unmatchedNames(units),
    unread: faction ? [...labelled.unread, ...remarks, ...units.flatMap(unreadPick)] : [],
  }
}

/** Ties a parsed list to the data of an edition. */
export function matchArmy(army: ParsedArmy, edition: EditionId): MatchedArmy {
  const steps = matchingArmy(army, edition)
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
  }
}
