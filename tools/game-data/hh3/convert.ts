import type { HH3Data, HH3Faction, HH3Unit } from '@/hh3/data/records'
import { PRIME_ADVANTAGES } from './advantages.ts'
import { armyIds } from './armies.ts'
import { battleRulesOf } from './battle.ts'
import { deadLinks, type HeresySources } from './catalogues.ts'
import { SUB_FACTIONS, WARBAND_OATHS } from './choices.ts'
import { conditionsOf, modifiersOf } from './conditionContext.ts'
import { forceChartOf } from './detachments.ts'
import { unitIds } from './ids.ts'
import { ARMY_LISTS, LIST_IDS } from './lists.ts'
import { readRuleTexts, withTexts } from './texts.ts'
import { type UnitEntry, unitEntriesOf, unitOf } from './units.ts'
import { lockDetachmentsByRole } from './unlocks.ts'

export const SCHEMA_VERSION = 4

export interface ConvertedHeresyData {
  data: HH3Data
  ids: ReadonlyMap<string, string>
  problems: string[]
  /** Faults that must stop the pack from being written. */
  breaches: string[]
}

/** Whether the sources show or hide a unit depending on the army's allegiance. */
const dependsOnAllegiance = ({ tree }: HeresySources, { node, links }: UnitEntry): boolean =>
  [node, ...links]
    .flatMap((each) => modifiersOf(each))
    .filter(({ modifier }) => modifier.field === 'hidden')
    .flatMap(({ holders }) => holders.flatMap(conditionsOf))
    .some(({ childId }) => /^(?:Traitor|Loyalist)$/.test(tree.target(childId)?.name ?? ''))

export function convertHeresy(sources: HeresySources): ConvertedHeresyData {
  const armies = armyIds(sources)
  const entries = LIST_IDS.flatMap((list) => unitEntriesOf(sources, list))
  const ids = unitIds(entries)
  const chart = forceChartOf(sources, armies, entries)
  const problems = sources.mended.map((id) => `the slip at ${id} changes nothing any more`)
  const units = new Map<UnitEntry, HH3Unit>()
  for (const entry of entries) {
    const tell = (text: string) => problems.push(`${entry.list}/${entry.node.name?.trim()}: ${text}`)
    units.set(entry, unitOf(sources, armies, entry, ids.get(entry.node.id)!, tell))
  }
  const locked = lockDetachmentsByRole(sources, chart, units)
  const factions = [...ARMY_LISTS].map(
    ([id, name]): HH3Faction => ({
      id,
      name,
      units: entries.filter(({ list }) => list === id).map((entry) => units.get(entry)!),
    }),
  )
  const books = readRuleTexts()
  const { data, open } = withTexts(
    {
      id: 'hh3',
      schemaVersion: SCHEMA_VERSION,
      factions,
      forceSystem: {
        detachments: locked,
        primeAdvantages: PRIME_ADVANTAGES,
        subFactions: SUB_FACTIONS,
        oaths: WARBAND_OATHS,
      },
      battle: battleRulesOf(factions, books),
    },
    books,
  )
  const breaches = entries
    .filter((entry) => !units.get(entry)!.allegiance && dependsOnAllegiance(sources, entry))
    .map(({ list, node }) => `${list}/${node.name?.trim()} has no allegiance`)
  problems.push(...open.map((name) => `no text: ${name}`))
  return { data, ids, problems, breaches: [...deadLinks(sources), ...breaches] }
}
