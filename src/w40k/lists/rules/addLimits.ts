import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { codexBaseName } from '@/w40k/data/codex'
import type { AgentAllowance as AllowanceRow, Bans, Datasheet, EditionId, Faction } from '@/w40k/data/records'
import { armyRulesFor, getFactionData, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import type { BattleSize } from '../editions/records'
import { CRUCIBLE_MAX_PER_ARMY, isCrucibleId } from '../formats/crucibleIds'
import { isKotc } from '../formats/kotc'
import { kotcAddBar } from '../formats/kotcAddBar'
import { isPatrol } from '../formats/patrolLists'
import { addedAt, asItComes, rosterPoints, unitAsAdded, unitPointsInRoster } from '../loadout/points'
import { memoByRecord } from '../memo'
import { playOf, sizeAt } from '../play'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import { allyAdmitsArmy } from './allies'
import { cardKeywords } from './cardKeywords'
import { detachmentAllyRule, detachmentAllyTally, summonedDetachmentMissing } from './listAllies'
import { chapterBarring, isOpenPlay } from './openPlay'
import { hasRole, isBattleline, type RoleContext, rosterDetachments } from './roles'
import { rosterBattleSize } from './sizes'
import {
  armyExclusions,
  liftedMaxCopies,
  phrasesOfFaction,
  rosterWarlord,
  spelledBy,
  subjectNamesUnit,
  subjectTokens,
} from './warlord'

/** Whether one more copy of a datasheet may go into a list. */
export interface AddLimit {
  atMax: boolean
  /** Never in this list in its present form, as against a cap that is merely full. */
  barred?: true
  /** Why, in a few translated words. */
  label?: string
}

const OPEN: AddLimit = { atMax: false }
const full = (label: string): AddLimit => ({ atMax: true, label })
const barred = (label: string): AddLimit => ({ atMax: true, barred: true, label })

// ---- Copies of a datasheet ----

/** What of a list decides how many copies of a datasheet it may hold. */
export interface CopyContext extends RoleContext {
  pointsLimit: number
  detachmentNames: readonly string[]
  gameType?: Roster['gameType']
}

export function datasheetMax(datasheet: Datasheet | undefined, context: CopyContext): number {
  if (hasRole(datasheet, 'Epic Hero')) return 1
  const { battleline, other } = sizeAt(playOf(context), context.pointsLimit)
  const many =
    isBattleline(datasheet, context.detachmentNames, context) || hasRole(datasheet, 'Dedicated Transport')
  return many ? battleline : other
}

/** For the datasheets of the list's own faction. */
export const ownContext = memoByRecord(
  (roster: Roster): CopyContext => ({
    factionId: roster.factionId,
    edition: rosterEdition(roster),
    gameType: roster.gameType,
    pointsLimit: roster.pointsLimit,
    detachmentNames: roster.detachmentNames,
    warlord: rosterWarlord(roster),
  }),
)

/** For allies, whom the list's detachments and Warlord give no role. */
export const allyContext = (roster: Roster, factionId: string): CopyContext => ({
  ...ownContext(roster),
  factionId,
  detachmentNames: [],
  warlord: null,
})

const copyKey = (unitId: string, alliedFactionId = '') => `${alliedFactionId}|${unitId}`

const copies = memoByRecord((roster: Roster) => {
  const counts = new Map<string, number>()
  for (const { unitId, alliedFactionId } of roster.units) {
    const key = copyKey(unitId, alliedFactionId)
    counts.set(key, (counts.get(key) ?? 0) + 1)
  }
  return counts
})

const copiesOf = (roster: Roster, datasheet: Datasheet, alliedFactionId?: string) =>
  copies(roster).get(copyKey(datasheet.id, alliedFactionId)) ?? 0

const maxLabel = (max: number) => tr('max {max}', { max })

/** The Enhancements and Upgrades that chosen detachments grant for free. */
export const grantedEnhancementNames = memoByRecord(
  (roster: Roster): ReadonlySet<string> =>
    new Set(
      rosterDetachments(roster)
        .flatMap((detachment) => [...(detachment.enhancements ?? []), ...(detachment.upgrades ?? [])])
        .filter((item) => item.granted)
        .map((item) => item.name),
    ),
)

// ---- Allied Knights ----

export const KNIGHT_ALLY_FACTIONS: readonly string[] = ['imperial-knights', 'chaos-knights']
export const SMALL_KNIGHTS_MAX = 3

const isSmallKnight = (datasheet: Datasheet | undefined): boolean =>
  Boolean(datasheet?.keywords.includes('Armiger') || datasheet?.keywords.includes('War Dog'))

export function knightTally(roster: Roster, factionId: string): { big: number; small: number } {
  const knights = roster.units.filter((unit) => unit.alliedFactionId === factionId)
  const small = knights.filter((unit) => isSmallKnight(unitData(roster, unit))).length
  return { big: knights.length - small, small }
}

export const smallKnightName = (factionId: string): string =>
  factionId === 'chaos-knights' ? tg('War Dog') : tg('Armiger')

function knightLimit(roster: Roster, datasheet: Datasheet, factionId: string): AddLimit {
  const { big, small } = knightTally(roster, factionId)
  if (!isSmallKnight(datasheet)) return big + small > 0 ? full(tr('1 Titanic max')) : OPEN
  if (big > 0) return full(tr('1 Titanic taken'))
  if (small < SMALL_KNIGHTS_MAX) return OPEN
  return full(tr('max 3 {small3}', { small3: smallKnightName(factionId) }))
}

// ---- Allied Agents of the Imperium ----

export type AgentCategory = AllowanceRow['category']

/** For each unit that spells the enabler, one Agent that spells the exempt phrase does not count. */
export interface AgentAllowance extends AllowanceRow {
  unitId: string
}

export const AGENT_CATEGORIES: readonly {
  category: AgentCategory
  name: 'Retinue' | 'Character' | 'Requisitioned'
  cap: (size: BattleSize) => number
}[] = [
  { category: 'ret', name: 'Retinue', cap: (size) => size.agentRet },
  { category: 'char', name: 'Character', cap: (size) => size.agentChar },
  { category: 'req', name: 'Requisitioned', cap: (size) => size.agentReq },
]

const AGENTS = 'imperial-agents'

function agentCategory(datasheet: Datasheet | undefined): AgentCategory | undefined {
  if (!datasheet) return 'ret'
  const has = (keyword: string) => datasheet.keywords.includes(keyword)
  if (has('Requisitioned')) return 'req'
  if (has('Character')) return 'char'
  if (has('Retinue')) return 'ret'
  return datasheet.role === 'Dedicated Transport' || has('Vehicle') || has('Aircraft') ? undefined : 'ret'
}

const PHRASE = '([A-Z][A-Z -]*?)'
const ALLOWANCE = new RegExp(
  `for each ${PHRASE} unit in your army you can include one ${PHRASE} unit that does not count towards the number of (RETINUE|CHARACTER|REQUISITIONED) units`,
)

function allowancesOf(datasheet: Datasheet): AllowanceRow[] {
  if (datasheet.agentAllowances?.length) return datasheet.agentAllowances
  return datasheet.abilities.flatMap((ability) => {
    const [, enabler, exempt, kind] = ALLOWANCE.exec(ability.description ?? '') ?? []
    const category = AGENT_CATEGORIES.find(({ name }) => name.toUpperCase() === kind)?.category
    return enabler && exempt && category ? [{ enabler, exempt, category }] : []
  })
}

const allowancesIn = memoByRecord((faction: Faction): AgentAllowance[] =>
  faction.units.flatMap((datasheet) =>
    allowancesOf(datasheet).map((row) => ({ ...row, unitId: datasheet.id })),
  ),
)

function agentAllowances(edition: EditionId): AgentAllowance[] {
  const faction = getFactionData(edition, AGENTS)
  return faction ? allowancesIn(faction) : []
}

const spaced = (text: string) => text.toLowerCase().split(/\s+/).filter(Boolean)

/** Whole keywords in any order make up the phrase: "INFANTRY ADEPTUS ASTARTES", but not "ASTARTES". */
export const keywordsSpell = (keywords: readonly string[], phrase: string): boolean =>
  spelledBy(
    spaced(phrase),
    keywords.map(spaced).filter((words) => words.length > 0),
  )

const agentReading = memoByRecord((roster: Roster) => {
  const units = roster.units.map((unit) => ({
    agent: unit.alliedFactionId === AGENTS,
    datasheet: unitData(roster, unit),
  }))
  const agents = units.filter((unit) => unit.agent)
  const spelling = (among: typeof units, phrase: string) =>
    among.filter(({ datasheet }) => datasheet && keywordsSpell(cardKeywords(datasheet), phrase)).length
  return {
    taken: agents.map((unit) => agentCategory(unit.datasheet)),
    allowances: agentAllowances(rosterEdition(roster)).map((allowance) => ({
      ...allowance,
      exempted: spelling(agents, allowance.exempt),
      enabled: spelling(units, allowance.enabler),
    })),
  }
})

/** How many Agents of the category do not count. */
export const agentExempt = (roster: Roster, category: AgentCategory): number =>
  agentReading(roster)
    .allowances.filter((allowance) => allowance.category === category)
    .reduce((sum, { exempted, enabled }) => sum + Math.min(exempted, enabled), 0)

const agentAllowanceOpen = (roster: Roster, datasheet: Datasheet): boolean =>
  agentReading(roster).allowances.some(
    ({ exempt, exempted, enabled }) => exempted < enabled && keywordsSpell(cardKeywords(datasheet), exempt),
  )

/** The Agents of the category that count. */
export const agentsCounted = (roster: Roster, category: AgentCategory): number =>
  agentReading(roster).taken.filter((taken) => taken === category).length - agentExempt(roster, category)

function agentLimit(roster: Roster, datasheet: Datasheet): AddLimit {
  const category = agentCategory(datasheet)
  const row = AGENT_CATEGORIES.find((entry) => entry.category === category)
  if (!row || agentAllowanceOpen(roster, datasheet)) return OPEN
  const cap = row.cap(rosterBattleSize(roster))
  if (agentsCounted(roster, row.category) < cap) return OPEN
  return full(tr('{label} max {cap}', { label: tg(row.name), cap }))
}

// ---- What may not stand beside a datasheet ----

const excludesAny = (datasheet: Datasheet | undefined) => {
  const { notWith, notWithKinds } = armyExclusions(datasheet)
  return notWith.length + notWithKinds.length > 0
}

/** Whether what a datasheet excludes covers another one, of the given faction. */
function excludes(
  edition: EditionId,
  datasheet: Datasheet,
  { other, factionId }: { other: Datasheet; factionId: string },
): boolean {
  const { notWith, notWithKinds } = armyExclusions(datasheet)
  const name = norm(other.name)
  if (name === norm(datasheet.name)) return false
  if (notWith.some((excluded) => norm(excluded) === name)) return true
  if (!notWithKinds.length) return false
  const tokens = subjectTokens(other, phrasesOfFaction(edition, factionId))
  return notWithKinds.some(
    ({ phrase, except }) =>
      subjectNamesUnit(phrase, tokens) && !(except !== undefined && subjectNamesUnit(except, tokens)),
  )
}

/** The list's own units whose cards exclude others. */
const excluders = memoByRecord((roster: Roster) =>
  roster.units.filter((unit) => !unit.alliedFactionId && excludesAny(unitData(roster, unit))),
)

/** The unit of the list that cannot stand beside the datasheet. An ally's own exclusions never count. */
function exclusionBarring(
  roster: Roster,
  datasheet: Datasheet,
  alliedFactionId?: string,
): string | undefined {
  const excluding = !alliedFactionId && excludesAny(datasheet)
  const barring = new Set(excluders(roster))
  if (!excluding && !barring.size) return undefined
  const edition = rosterEdition(roster)
  const factionId = alliedFactionId ?? roster.factionId
  return roster.units.find((unit) => {
    const other = unitData(roster, unit)
    if (!other) return false
    return (
      (excluding &&
        excludes(edition, datasheet, { other, factionId: unit.alliedFactionId ?? roster.factionId })) ||
      (barring.has(unit) && excludes(edition, other, { other: datasheet, factionId }))
    )
  })?.name
}

const asPrinted = (keyword: string) => keyword

export function bans(list: Bans | undefined, datasheet: Datasheet, fold = asPrinted): boolean {
  if (!list) return false
  const name = norm(codexBaseName(datasheet.name))
  const named = (names: readonly string[] | undefined) =>
    names?.some((entry) => norm(codexBaseName(entry)) === name)
  if (named(list.except)) return false
  const keywords = datasheet.keywords.map(fold)
  return Boolean(named(list.units) || list.keywords?.some((keyword) => keywords.includes(fold(keyword))))
}

/** The chosen detachment that bans the datasheet, by its own bans or by those of the allies it brings. */
export function detachmentBanning(
  roster: Roster,
  datasheet: Datasheet,
  { allyRules = true }: { allyRules?: boolean } = {},
): string | undefined {
  const edition = rosterEdition(roster)
  const chosen = rosterDetachments(roster)
  return roster.detachmentNames.find((name) => {
    const own = chosen.find((detachment) => detachment.name === name)?.bans
    const rule = own || !allyRules ? undefined : detachmentAllyRule(roster.factionId, [name], edition)
    return bans(own ?? (rule?.fromArmyRule ? undefined : rule?.bans), datasheet)
  })
}

const rulesInForce = memoByRecord((roster: Roster) =>
  armyRulesFor(rosterFaction(roster), roster.detachmentNames),
)

export const armyRuleBanning = (roster: Roster, datasheet: Datasheet): string | undefined =>
  rulesInForce(roster).find((rule) => bans(rule.bans, datasheet, (keyword) => keyword.toLowerCase()))?.name

// ---- The answer ----

/** The datasheet as it would stand in the list, and the list with it. */
function trialAddition(roster: Roster, datasheet: Datasheet, alliedFactionId?: string) {
  const unit: RosterUnit = {
    ...unitAsAdded(datasheet, alliedFactionId, addedAt(roster, alliedFactionId)),
    uid: 'trial',
  }
  return unitPointsInRoster({ ...roster, units: [...roster.units, unit] }, unit)
}

const crucibleCount = (roster: Roster) => roster.units.filter((unit) => isCrucibleId(unit.unitId)).length

const isTitanicCharacter = (datasheet: Datasheet | undefined) =>
  Boolean(datasheet?.keywords.includes('Titanic') && datasheet.keywords.includes('Character'))

export const titanicCharacters = memoByRecord((roster: Roster) =>
  roster.units.filter((unit) => isTitanicCharacter(unitData(roster, unit))),
)

/** Allied daemons come by an army's family, unless a rule of the list's own brings them in. */
function daemonLimit(roster: Roster): AddLimit | undefined {
  const rule = detachmentAllyRule(roster.factionId, roster.detachmentNames, rosterEdition(roster))
  if (rule?.factionId === 'chaos-daemons') return undefined
  return allyAdmitsArmy('chaos-daemons', roster.factionId) ? OPEN : full(tr('Not in this army'))
}

function barredBy(roster: Roster, datasheet: Datasheet, alliedFactionId?: string): AddLimit | undefined {
  const notWith = (name: string) => barred(tr('not with {detachment}', { detachment: tg(name) }))
  if (!alliedFactionId) {
    const detachment = detachmentBanning(roster, datasheet)
    if (detachment) return notWith(detachment)
    const rule = armyRuleBanning(roster, datasheet)
    if (rule) return barred(tr('barred by {rule}', { rule: tg(rule) }))
    const chapter = chapterBarring(roster, datasheet)
    if (chapter) return notWith(chapter)
  }
  const unit = exclusionBarring(roster, datasheet, alliedFactionId)
  return unit === undefined ? undefined : notWith(unit)
}

function allyPointsLimit(
  roster: Roster,
  datasheet: Datasheet,
  alliedFactionId: string,
): AddLimit | undefined {
  const tally = detachmentAllyTally(roster)
  if (tally?.rule.factionId !== alliedFactionId || !tally.counts(datasheet)) return undefined
  if (tally.pts + trialAddition(roster, datasheet, alliedFactionId) <= tally.limit) return undefined
  return full(tr('{label} max {limit} pts', { label: tg(tally.rule.label), limit: tally.limit }))
}

/** May one more copy go in? With a faction id, as an ally from there. */
export function addLimitFor(roster: Roster, datasheet: Datasheet, alliedFactionId?: string): AddLimit {
  if (isPatrol(roster)) return barred(tr('A Combat Patrol keeps the units in its box.'))
  if (isOpenPlay(roster)) return OPEN
  if (isKotc(roster)) {
    const bar = kotcAddBar(roster, datasheet)
    if (bar) return bar
    if (alliedFactionId) {
      const max = datasheetMax(datasheet, allyContext(roster, alliedFactionId))
      if (copiesOf(roster, datasheet, alliedFactionId) >= max) return full(maxLabel(max))
    }
  }
  if (alliedFactionId && KNIGHT_ALLY_FACTIONS.includes(alliedFactionId)) {
    return knightLimit(roster, datasheet, alliedFactionId)
  }
  if (alliedFactionId === AGENTS) return agentLimit(roster, datasheet)
  if (alliedFactionId === 'chaos-daemons') {
    const limit = daemonLimit(roster)
    if (limit) return limit
  }
  const admitting = summonedDetachmentMissing(roster, datasheet)
  if (admitting) return full(tr('{admitting} only', { admitting }))
  if (isCrucibleId(datasheet.id) && crucibleCount(roster) >= CRUCIBLE_MAX_PER_ARMY) {
    return full(tr('max {CRUCIBLE_MAX_PER_ARMY} Crucible', { CRUCIBLE_MAX_PER_ARMY }))
  }
  const bar = barredBy(roster, datasheet, alliedFactionId)
  if (bar) return bar
  const { titanicCharacters: max } = rosterBattleSize(roster)
  if (max !== undefined && isTitanicCharacter(datasheet) && titanicCharacters(roster).length >= max) {
    return full(tr('Titanic Character max {max}', { max }))
  }
  if (alliedFactionId) {
    // Allies other than these have no cap on copies.
    return allyPointsLimit(roster, datasheet, alliedFactionId) ?? OPEN
  }
  const printed = liftedMaxCopies(roster, datasheet) ?? Number.POSITIVE_INFINITY
  const most = Math.min(datasheetMax(datasheet, ownContext(roster)), printed)
  return copiesOf(roster, datasheet) >= most ? full(maxLabel(most)) : OPEN
}

/** Whether a datasheet may be added and its price is still there. */
export function stillFits(roster: Roster): (datasheet: Datasheet, alliedFactionId?: string) => boolean {
  const left = roster.pointsLimit - rosterPoints(roster)
  return (datasheet, alliedFactionId) =>
    !addLimitFor(roster, datasheet, alliedFactionId).atMax &&
    trialAddition(roster, datasheet, alliedFactionId) <= left
}

export const crucibleStillFits = (roster: Roster, points: number): boolean =>
  crucibleCount(roster) < CRUCIBLE_MAX_PER_ARMY && points <= roster.pointsLimit - rosterPoints(roster)

// ---- The order of the add screen ----

const lastWhen = <T>(items: readonly T[], goesLast: (item: T) => boolean): T[] => [
  ...items.filter((item) => !goesLast(item)),
  ...items.filter(goesLast),
]

/** In King of the Colosseum what the format bars stands last. */
export const addOrder = <T>(roster: Roster, items: readonly T[], limitOf: (item: T) => AddLimit): T[] =>
  isKotc(roster) ? lastWhen(items, (item) => limitOf(item).barred === true) : [...items]

export const addSectionOrder = <S, T>(
  roster: Roster,
  sections: readonly S[],
  { itemsOf, limitOf }: { itemsOf: (section: S) => readonly T[]; limitOf: (item: T) => AddLimit },
): S[] =>
  isKotc(roster)
    ? lastWhen(sections, (section) => {
        const items = itemsOf(section)
        return items.length > 0 && items.every((item) => limitOf(item).barred)
      })
    : [...sections]

export function byAddPrice<T>(
  roster: Roster,
  items: readonly T[],
  offerOf: (item: T) => { datasheet: Datasheet; ally?: string },
): T[] {
  return items
    .map((item) => {
      const { datasheet, ally } = offerOf(item)
      const price = asItComes(datasheet, Boolean(ally), addedAt(roster, ally)).total
      return { item, price, name: datasheet.name }
    })
    .sort((a, b) => a.price - b.price || a.name.localeCompare(b.name))
    .map(({ item }) => item)
}
