import { type EnhancementKind, findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet, StatMod } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import { familyContextFor } from '@/w40k/lists/stats/familyContext'
import { registryEnhancementMods } from '@/w40k/lists/stats/modTable'
import { unitStatBlocks } from '@/w40k/lists/stats/statBlocks'
import type { FamilyContext } from '@/w40k/lists/stats/statMods'
import type { Roster, RosterUnit } from '../records'
import { fieldedDatasheet } from '../rules/muster'

/** A unit's Toughness as printed and as raised in its list, with the names of what raised it. */
export interface ToughnessBreakdown {
  printed: number
  built: number
  sources: string[]
}

/** The first number of a printed characteristic; 0 without one. */
const toughnessOf = (printed: string): number => Number(/\d+/.exec(printed)?.[0] ?? 0)

/** The highest Toughness of the unit's own profiles; those with a `ref` are shown for reference only. */
export const printedToughness = (datasheet: Datasheet | undefined): number =>
  Math.max(
    0,
    ...(datasheet?.statlines ?? [])
      .filter((profile) => !profile.ref)
      .map((profile) => toughnessOf(profile.T)),
  )

const touchesToughness = ({ statDelta, statSet }: StatMod): boolean =>
  Boolean(statDelta?.T) || statSet?.T !== undefined

/**
 * The effects of attached units on this one. What a character gives its unit doesn't count while the character is
 * alone.
 */
function familyFor(roster: Roster, unit: RosterUnit): FamilyContext {
  const family = familyContextFor(roster, unit)
  return { ...family, conferred: family?.units?.length ? family.conferred : [] }
}

interface BuiltUnit {
  unit: RosterUnit
  datasheet: Datasheet
  family: FamilyContext
}

/** Names of everything that changes the unit's Toughness, as stat blocks show them in their notes. */
function toughnessSources(roster: Roster, { unit, datasheet, family }: BuiltUnit): Set<string> {
  const faction = rosterFaction(roster)
  const touches = (kind: EnhancementKind, name: string, detachment?: string) => {
    const found = findEnhancementFor(faction, roster.detachmentNames, name, kind, detachment)
    const mods = registryEnhancementMods(roster.factionId, name) ?? found?.item.statMods
    return Boolean(mods?.some(touchesToughness))
  }
  const { enhancementName, enhancementDetachment, upgradeName } = unit
  const enhancements = new Map([
    ...(family.enhancements ?? []).map((name) => [name, family.enhancementFrom?.get(name)] as const),
    ...(enhancementName ? [[enhancementName, enhancementDetachment] as const] : []),
  ])
  const upgrades = [...(family.upgrades ?? []), ...(upgradeName ? [upgradeName] : [])]
  const choice = datasheet.keywordChoice
  const chosen = Object.entries(choice?.mods ?? {}).flatMap(([option, mods]) =>
    mods.filter(touchesToughness).map((mod) => mod.source ?? `${choice?.name}: ${option}`),
  )
  return new Set([
    ...(family.conferred ?? []).filter(touchesToughness).map((mod) => mod.source ?? ''),
    ...[...enhancements].filter(([name, from]) => touches('Enhancement', name, from)).map(([name]) => name),
    ...upgrades.filter((name) => touches('Upgrade', name)),
    ...chosen,
  ])
}

/** The Toughness that a unit has once its list is built. */
export function builtToughness(roster: Roster, unit: RosterUnit): ToughnessBreakdown {
  const datasheet = fieldedDatasheet(roster, unit)
  const printed = printedToughness(datasheet)
  const reading: ToughnessBreakdown = { printed, built: printed, sources: [] }
  if (!datasheet) return reading
  const family = familyFor(roster, unit)
  const blocks = unitStatBlocks({ data: datasheet, roster, rosterUnit: unit, family, listTime: true })
  let notes: string[] = []
  for (const block of blocks) {
    const built = toughnessOf(block.stats.T)
    if (built <= reading.built) continue
    reading.built = built
    notes = block.notes
  }
  if (reading.built > printed) {
    const raising = toughnessSources(roster, { unit, datasheet, family })
    const named = notes.filter((note) => raising.has(note))
    reading.sources = named.length ? named : notes
  }
  return reading
}
