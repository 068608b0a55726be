import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import type { Datasheet, EditionId } from '@/w40k/data/records'

/** What adds a unit to a battle beyond those in the list: another unit's ability, or a detachment. */
export type SpawnSource =
  | { kind: 'unit'; factionId: string; unitId: string; name: string; ability: string; uids: string[] }
  | { kind: 'detachment'; factionId: string; detachment: string; rule: string }

/** A datasheet that a list can create during a battle. */
export interface SpawnedUnitRef {
  key: string
  edition: EditionId
  factionId: string
  unitId: string
  data: Datasheet
  relation: 'creates' | 'becomes'
  sources: SpawnSource[]
}

const sourceNames = (sources: readonly SpawnSource[]): string[] =>
  sources.map((source) => tg(source.kind === 'unit' ? source.name : source.detachment))

export const sourcesLabel = (from: SpawnedUnitRef | readonly SpawnSource[]): string =>
  sourceNames('sources' in from ? from.sources : from).join(', ')

/**
 * The label "From …", with the units and detachments that can add a unit during the battle. Undefined if there are
 * none.
 */
export const fromSourcesLabel = (sources: readonly SpawnSource[]): string | undefined =>
  sources.length ? tr('From {sources}', { sources: sourcesLabel(sources) }) : undefined
