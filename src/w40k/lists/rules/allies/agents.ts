/*
 * Works out how many allied Agents count towards each category limit once exemptions are taken
 * off. The exemptions come from datasheets of the Agents faction in the roster's edition, either
 * as stored rows or parsed from ability text. A single reading of the roster joins the two: it
 * sorts its Agents into categories and counts, for each allowance, the Agents it could exempt and
 * the units that enable it. The exported counts and the check for an open allowance draw on that
 * same reading.
 */
import { norm } from '@/basics/names'
import type { AgentAllowance as AllowanceRow, Datasheet, EditionId, Faction } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { BattleSize } from '../../editions/records'
import { memoByRecord } from '../../memo'
import type { Roster } from '../../records'
import { unitData } from '../../unitData'
import { cardKeywords } from '../cards/cardKeywords'
import { isMadeOfWholePhrases } from '../phrases'

export type AgentCategory = AllowanceRow['category']

/** For each unit with the keywords in `enabler`, one Agent with those in `exempt` doesn't count towards the limit. */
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

export const AGENTS_FACTION_ID = 'imperial-agents'

export function agentCategory(datasheet: Datasheet | undefined): AgentCategory | undefined {
  if (!datasheet) return 'ret'
  // The order of these tests decides between overlapping keywords: a datasheet with both Character
  // and Retinue is 'char', and Requisitioned outranks both.
  const has = (keyword: string) => datasheet.keywords.includes(keyword)
  if (has('Requisitioned')) return 'req'
  if (has('Character')) return 'char'
  if (has('Retinue')) return 'ret'
  // Transports, vehicles and aircraft without any of the three keywords get undefined, so they
  // match no category and use up no limit.
  return datasheet.role === 'Dedicated Transport' || has('Vehicle') || has('Aircraft') ? undefined : 'ret'
}

const PHRASE = '([A-Z][A-Z -]*?)'
const ALLOWANCE = new RegExp(
  `for each ${PHRASE} unit in your army you can include one ${PHRASE} unit that does not count towards the number of (RETINUE|CHARACTER|REQUISITIONED) units`,
)

/**
 * Stored rows win outright; ability text is parsed only when there are none, so an allowance is
 * not counted from both sources.
 */
function allowancesOf(datasheet: Datasheet): AllowanceRow[] {
  if (datasheet.agentAllowances?.length) return datasheet.agentAllowances
  return datasheet.abilities.flatMap((ability) => {
    // Without a match the empty array leaves all three parts undefined, and the ability yields no
    // row.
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
  const faction = getFactionData(edition, AGENTS_FACTION_ID)
  return faction ? allowancesIn(faction) : []
}

const spaced = (text: string) => norm(text).split(/\s+/).filter(Boolean)

/** Whether the phrase consists of whole keywords, in any order: "INFANTRY ADEPTUS ASTARTES", but not "ASTARTES". */
export const keywordsSpell = (keywords: readonly string[], phrase: string): boolean =>
  isMadeOfWholePhrases(
    spaced(phrase),
    keywords.map(spaced).filter((words) => words.length > 0),
  )

const agentReading = memoByRecord((roster: Roster) => {
  const units = roster.units.map((unit) => ({
    agent: unit.alliedFactionId === AGENTS_FACTION_ID,
    datasheet: unitData(roster, unit),
  }))
  const agents = units.filter((unit) => unit.agent)
  // Units without a datasheet spell nothing. The enabler is sought among all units, Agents
  // included, but the exempt phrase among Agents only.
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

/** How many Agents of the category don't count towards its limit. */
export const agentExempt = (roster: Roster, category: AgentCategory): number =>
  agentReading(roster)
    .allowances.filter((allowance) => allowance.category === category)
    .reduce((sum, { exempted, enabled }) => sum + Math.min(exempted, enabled), 0)

/**
 * With two enabling units and one exempted Agent, 1 < 2 leaves room for another matching
 * datasheet; at two of each the allowance is used up.
 */
export const agentAllowanceOpen = (roster: Roster, datasheet: Datasheet): boolean =>
  agentReading(roster).allowances.some(
    ({ exempt, exempted, enabled }) => exempted < enabled && keywordsSpell(cardKeywords(datasheet), exempt),
  )

/** How many Agents of the category count towards its limit. */
export const agentCountForLimit = (roster: Roster, category: AgentCategory): number =>
  agentReading(roster).taken.filter((taken) => taken === category).length - agentExempt(roster, category)
