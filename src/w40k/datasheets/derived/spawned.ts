/*
 * Links units and detachments to the datasheets that they create or turn into during a battle, and
 * reads one fixed table in both directions. From a roster it collects the created units with the
 * entries responsible for each, and from a created unit it collects everything that can produce
 * it. Both directions build their sources with the same helpers and merge repeats through one
 * function. A reference found this way can then be turned into a view without points.
 */
import { norm } from '@/basics/names'
import { entryForEdition } from '@/w40k/data/editionIds'
import type { Datasheet, EditionId } from '@/w40k/data/records'
import { editionReady, getFactionData, getUnit, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import type { Roster } from '@/w40k/lists/records'
import type { SpawnedUnitRef, SpawnSource } from '../spawnedUnits'
import type { UnitView } from './records'
import { deriveUnitView } from './unitView'

// Datasheets that a list needn't buy: other units, detachments and stratagems create them in a battle.

interface SpawnedSheet {
  factionId: string
  unitId: string
}

interface FromUnit extends SpawnedSheet {
  ability: string
}

/**
 * `rule` and `stratagem` are alternatives for what does the creating. Code tells this type from
 * FromUnit by testing for `unitId` or `detachment`, so neither type can take over the other's
 * field.
 */
interface FromDetachment {
  factionId: string
  detachment: string
  rule?: string
  stratagem?: string
}

export interface SpawnLink {
  relation: SpawnedUnitRef['relation']
  from: FromUnit | FromDetachment
  to: SpawnedSheet
}

/**
 * The created unit takes the faction of its source, so a link made here can't cross factions.
 */
const link = (relation: SpawnLink['relation'], from: SpawnLink['from'], unitId: string): SpawnLink => ({
  relation,
  from,
  to: { factionId: from.factionId, unitId },
})
const tyranid = (unitId: string, ability: string): FromUnit => ({ factionId: 'tyranids', unitId, ability })
/**
 * The faction is part of every match, so a datasheet found in two factions needs one link for
 * each.
 */
const pinkHorrors = (factionId: string): SpawnLink =>
  link(
    'becomes',
    {
      factionId,
      unitId: 'pink-horrors',
      ability: 'Horrors are Pink. Horrors are Blue. Where once there was one, now there are two.',
    },
    'blue-horrors',
  )

const LINKS: readonly SpawnLink[] = [
  link('creates', tyranid('biovores', 'Seed Spore Mines'), 'spore-mines'),
  link('creates', tyranid('harpy', 'Spore Mine Cysts'), 'spore-mines'),
  link('creates', tyranid('sporocyst', 'Seed Mucolids'), 'mucolid-spores'),
  link('creates', tyranid('parasite-of-mortrex', 'Parasitic Infection'), 'ripper-swarms'),
  link(
    'creates',
    { factionId: 'death-guard', detachment: 'Shamblerot Vectorium', rule: 'Numberless Horde' },
    'poxwalkers',
  ),
  link(
    'creates',
    { factionId: 'thousand-sons', detachment: 'Warpmeld Pact', stratagem: 'Gift of Change' },
    'chaos-spawn',
  ),
  pinkHorrors('chaos-daemons'),
  pinkHorrors('thousand-sons'),
]

/**
 * Editions may share a table, because a link leads to nothing when the edition's data has no
 * datasheet for its target.
 */
export const SPAWN_LINKS: Readonly<Record<EditionId, readonly SpawnLink[]>> = {
  '11e': LINKS,
  '10e': LINKS,
}

/** Adds a source, but lists no unit or detachment twice. A unit's `uids` are merged. */
function addSource(sources: SpawnSource[], source: SpawnSource): void {
  for (const known of sources) {
    if (known.kind === 'unit' && source.kind === 'unit') {
      if (known.factionId !== source.factionId || known.unitId !== source.unitId) continue
      // This changes the known source in place, so each source must own its `uids` array. Merging
      // ['c'] into ['a'] gives ['a', 'c'], and a uid already there is not repeated.
      known.uids.push(...source.uids.filter((uid) => !known.uids.includes(uid)))
      return
    }
    if (known.kind === 'detachment' && source.kind === 'detachment') {
      // Detachments are compared by name alone, and the first one stays as it is. A second link
      // from the same detachment to the same unit would therefore not show its own rule.
      if (norm(known.detachment) === norm(source.detachment)) return
    }
  }
  sources.push(source)
}

const unitSource = (from: FromUnit, { id, name }: Datasheet, uids: string[]): SpawnSource => ({
  kind: 'unit',
  factionId: from.factionId,
  unitId: id,
  name,
  ability: from.ability,
  uids,
})

const detachmentSource = (from: FromDetachment, detachment: string): SpawnSource => ({
  kind: 'detachment',
  factionId: from.factionId,
  detachment,
  rule: from.rule ?? from.stratagem ?? '',
})

/** The units that the list can create in a battle, sorted by name. */
export function spawnedReferences(roster: Roster): SpawnedUnitRef[] {
  const edition = rosterEdition(roster)
  const links = entryForEdition(SPAWN_LINKS, edition)
  if (!links.length || !editionReady(edition)) return []
  const found = new Map<string, SpawnedUnitRef>()
  const add = ({ relation, to }: SpawnLink, source: SpawnSource) => {
    // The target's faction is in the key, so units with the same id in two factions stay apart, as
    // in '11e:tyranids/spore-mines'.
    const key = `${edition}:${to.factionId}/${to.unitId}`
    const datasheet = getUnit(edition, to.factionId, to.unitId)
    if (!datasheet) return
    // The first link to reach a target sets its relation; later links only add sources.
    const ref = found.get(key) ?? { key, edition, ...to, data: datasheet, relation, sources: [] }
    found.set(key, ref)
    addSource(ref.sources, source)
  }

  for (const { uid, unitId, alliedFactionId } of roster.units) {
    const factionId = alliedFactionId ?? roster.factionId
    const datasheet = unitId ? getUnit(edition, factionId, unitId) : undefined
    for (const entry of links) {
      const { from } = entry
      // The comparison uses the id of the datasheet that was found, so an entry without a
      // datasheet matches no link.
      if ('unitId' in from && from.factionId === factionId && from.unitId === datasheet?.id) {
        add(entry, unitSource(from, datasheet, [uid]))
      }
    }
  }
  const chosen = new Set(roster.detachmentNames.map(norm))
  // Going through the faction's detachments, not the chosen names, skips names that the faction
  // doesn't offer and gives the source the data's spelling.
  for (const { name, offeredFrom } of rosterFaction(roster)?.detachments ?? []) {
    if (!chosen.has(norm(name))) continue
    for (const entry of links) {
      const { from } = entry
      if (!('detachment' in from) || norm(from.detachment) !== norm(name)) continue
      // A detachment borrowed from another faction matches the links of the faction that offers
      // it.
      if (from.factionId === roster.factionId || from.factionId === offeredFrom) {
        add(entry, detachmentSource(from, name))
      }
    }
  }
  return [...found.values()].sort((a, b) =>
    a.data.name < b.data.name ? -1 : a.data.name > b.data.name ? 1 : 0,
  )
}

/** All units and detachments that can create this unit in a battle. */
export function spawnSourcesFor(edition: EditionId, factionId: string, unitId: string): SpawnSource[] {
  const target = editionReady(edition) ? getUnit(edition, factionId, unitId) : undefined
  const sources: SpawnSource[] = []
  for (const { from, to } of entryForEdition(SPAWN_LINKS, edition)) {
    // When the edition isn't ready or the unit is unknown, `target` is undefined and no link
    // passes, so the result is empty.
    if (to.factionId !== factionId || to.unitId !== target?.id) continue
    if ('unitId' in from) {
      const source = getUnit(edition, from.factionId, from.unitId)
      // There is no list here, so the source has no uids.
      if (source) addSource(sources, unitSource(from, source, []))
    } else {
      const { detachments = [] } = getFactionData(edition, from.factionId) ?? {}
      const source = detachments.find(({ name }) => norm(name) === norm(from.detachment))
      if (source) addSource(sources, detachmentSource(from, source.name))
    }
  }
  return sources
}

/** The datasheet of a unit that is created in a battle. It shows one model of each kind, and costs no points. */
export function spawnedView({
  edition,
  factionId,
  data,
}: Pick<SpawnedUnitRef, 'edition' | 'factionId' | 'data'>): UnitView {
  const view = deriveUnitView({ edition, factionId, unit: data, settled: true })
  // Replaces every count with 1 in copied groups. It is needed twice below, because the view and
  // each member's state hold loadouts of their own.
  const single = (loadouts: UnitView['modelLoadouts']) => loadouts.map((group) => ({ ...group, count: 1 }))
  return {
    ...view,
    totalPoints: 0,
    members: view.members.map((member) => ({
      ...member,
      points: 0,
      state: { ...member.state, modelLoadouts: single(member.state.modelLoadouts) },
    })),
    modelLoadouts: single(view.modelLoadouts),
  }
}

/** Whether the unit screen was opened for a unit that a rule creates in battle. */
export const isReferenceRoute = ({ spawned }: { spawned?: string | string[] }): boolean => spawned === '1'
