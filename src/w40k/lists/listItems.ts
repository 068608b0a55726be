/*
 * Arranges units, lists and datasheets into the headed groups in which they are shown. A list's
 * units are first paired with their datasheets, then gathered into families of attached units,
 * which are sorted under role headings or, if the player has set an order, under a single one. A
 * further step can move destroyed families to the end. Headings for units and for datasheets
 * follow the same ranking.
 */
import { groupBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { trk } from '@/i18n/tr'
import { sortRosters } from '@/lists/listSort'
import type { RosterSort } from '@/prefs/rosterSort'
import type { Datasheet } from '@/w40k/data/records'
import { rosterPoints } from './loadout/points'
import type { Roster, RosterUnit } from './records'
import { type AttachRole, attachRoleOf, clusterByAttachment } from './rules/attachment/attachment'
import { rosterRole } from './rules/roles'
import { unitData } from './unitData'

/**
 * `data` is left out altogether when no datasheet is found. For an allied unit, `factionId` is the
 * ally's faction, not the list's.
 */
export interface RosterItem {
  ru: RosterUnit
  factionId: string
  data?: Datasheet
}

/** Items shown together: the attached characters first, the unit that they are attached to last. */
export type UnitWithAttachments = RosterItem[]
export type Section = [label: string, families: UnitWithAttachments[]]

const ATTACHED_ROLE = trk('Attached Units')
export const MY_ORDER = trk('My Order')
const DESTROYED_ROLE = 'Destroyed Units'
export const SECTION_WORDS: readonly string[] = [trk('Swarm'), trk('Other'), trk('Allied'), trk('Legends')]
/**
 * A role's index is its rank. Adding or moving a role near the top also changes which roles the
 * attached units, fixed at 1.5, fall between.
 */
const ROLE_ORDER: readonly string[] = [
  trk('Epic Hero'),
  trk('Character'),
  trk('Battleline'),
  trk('Infantry'),
  trk('Mounted'),
  trk('Beast'),
  trk('Monster'),
  trk('Vehicle'),
  trk('Dedicated Transport'),
  trk('Fortification'),
]

export const rosterItems = (roster: Roster): RosterItem[] =>
  roster.units.map((ru) => {
    const datasheet = unitData(roster, ru)
    return { ru, factionId: ru.alliedFactionId ?? roster.factionId, ...(datasheet && { data: datasheet }) }
  })

/**
 * Relies on the family not being empty and on the unit that the others are attached to being last.
 */
const anchorOfFamily = (family: UnitWithAttachments): RosterItem => family[family.length - 1]!
/** Identifies a unit and everything attached to it by the uid of that unit. */
export const unitWithAttachmentsKey = (family: UnitWithAttachments): string => anchorOfFamily(family).ru.uid
const nameOf = (item: RosterItem): string => norm(item.ru.name)

const ATTACH_RANK: Record<AttachRole, number> = { Leader: 0, Support: 1, Joined: 2 }

/** The name by which a unit is sorted: its Leader's, else that of another attached unit, else its own. */
function familySortName(roster: Roster, family: UnitWithAttachments): string {
  // Leaves out the last unit, which the others are attached to, unless it is alone. In a family of
  // Support, Leader and squad, the Leader's name is used.
  const [first, ...others] = family.length > 1 ? family.slice(0, -1) : family
  if (!first) return ''
  const rank = (item: RosterItem): number => ATTACH_RANK[attachRoleOf(roster, item.ru)]
  let foremost = first
  // The strict comparison keeps the earlier of two units with equal rank.
  for (const item of others) if (rank(item) < rank(foremost)) foremost = item
  return nameOf(foremost)
}

/** Sort position of a section, be it a role or another heading. */
export function sectionRank(label: string): number {
  // Falls between Character (1) and Battleline (2). With ten roles in the order, unknown ones get
  // 10 and allies 11, so allies come after them.
  if (label === ATTACHED_ROLE) return 1.5
  if (label === 'Allied') return ROLE_ORDER.length + 1
  const rank = ROLE_ORDER.indexOf(label)
  return rank < 0 ? ROLE_ORDER.length : rank
}

export function groupRosterByRole(roster: Roster, items: readonly RosterItem[]): Section[] {
  // Clustering works on bare units, so this leads back from each uid to its item. Each unit in a
  // cluster must be among `items`.
  const byUid = new Map(items.map((item) => [item.ru.uid, item]))
  const families = clusterByAttachment(
    roster,
    items.map((item) => item.ru),
  ).map((units) => units.map((unit) => byUid.get(unit.uid)!))
  const sectionOf = (family: UnitWithAttachments): string => {
    const { ru, data } = anchorOfFamily(family)
    // A character with a squad goes under the attached units, whatever its role; alone, it goes
    // under its own.
    return family.length > 1 ? ATTACHED_ROLE : rosterRole(roster, ru, data)
  }
  const sections = [...groupBy(families, sectionOf)]
    .sort(([a], [b]) => sectionRank(a) - sectionRank(b))
    .map(([label, members]): Section => {
      // Names are worked out once per family, not in each comparison. The second name separates
      // squads whose leaders are called the same.
      const keyed = members.map((family) => ({
        family,
        name: familySortName(roster, family),
        anchor: nameOf(anchorOfFamily(family)),
      }))
      keyed.sort((a, b) => a.name.localeCompare(b.name) || a.anchor.localeCompare(b.anchor))
      return [label, keyed.map(({ family }) => family)]
    })
  // Even an empty array counts as a custom order and replaces the role headings.
  if (!Array.isArray(roster.unitOrder)) return sections

  const places = new Map(roster.unitOrder.map((uid, place) => [uid, place]))
  // Units missing from the stored order, such as newly added ones, share the place after its end.
  // As sorting is stable, they keep their order by role: with only 'tank' stored, it gets 0 and
  // the others 1.
  const placeOf = (family: UnitWithAttachments): number =>
    places.get(unitWithAttachmentsKey(family)) ?? roster.unitOrder!.length
  const ordered = sections.flatMap(([, members]) => members).sort((a, b) => placeOf(a) - placeOf(b))
  return ordered.length ? [[MY_ORDER, ordered]] : []
}

/**
 * Moves destroyed units into a last section. Units that are attached to each other move only once all of them are
 * destroyed.
 */
export function sinkDestroyed(
  sections: readonly Section[],
  isDestroyed: (item: RosterItem) => boolean,
): Section[] {
  // `every` is true for an empty array, so without the length check an empty family would count as
  // destroyed.
  const gone = (family: UnitWithAttachments): boolean => family.length > 0 && family.every(isDestroyed)
  const destroyed = sections.flatMap(([, families]) => families.filter(gone))
  const left = sections
    .map(([label, families]): Section => [label, families.filter((family) => !gone(family))])
    .filter(([, families]) => families.length)
  return destroyed.length ? [...left, [DESTROYED_ROLE, destroyed]] : left
}

export interface FactionGroup {
  factionId: string
  factionName: string
  rosters: Roster[]
}

/**
 * Lists keep their sorted order within each group, or the given one without `sort`. If
 * `firstFactionId` is null or matches no list, the groups are simply in order of faction name.
 */
export function groupRostersByFaction(
  rosters: readonly Roster[],
  firstFactionId: string | null | undefined,
  sort?: RosterSort,
): FactionGroup[] {
  const sorted = sort ? sortRosters(rosters, sort, rosterPoints) : rosters
  const isFirst = (group: FactionGroup): number => (group.factionId === firstFactionId ? 0 : 1)
  return [...groupBy(sorted, (roster) => roster.factionId)]
    .map(([factionId, members]) => ({ factionId, factionName: members[0]!.factionName, rosters: members }))
    .sort((a, b) => isFirst(a) - isFirst(b) || a.factionName.localeCompare(b.factionName))
}

/** A leader and its bodyguard count as one. */
export const unitCount = (roster: Roster): number => roster.units.filter((unit) => !unit.attachedToUid).length

/** Datasheets by role, in the order of the roles. */
export function groupByRole(
  datasheets: readonly Datasheet[],
  roleOf?: (datasheet: Datasheet) => string | undefined,
): [role: string, datasheets: Datasheet[]][] {
  // With `||`, an empty role also falls through to the next choice, which `??` would let stand as
  // a blank heading.
  const groups = groupBy(datasheets, (datasheet) => roleOf?.(datasheet) || datasheet.role || 'Other')
  return [...groups].sort(([a], [b]) => sectionRank(a) - sectionRank(b))
}
