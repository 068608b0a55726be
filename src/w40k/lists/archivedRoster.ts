import { withFields } from '@/basics/fields'
import { tg } from '@/i18n/content'
import { rosterEdition } from '@/w40k/data/registry'
import type { ArchivedList } from './archive'
import { PATROL_TYPE, patrolInSelection } from './formats/patrols'
import { unitPointsInRoster } from './loadout/points'
import type { Roster, RosterUnit } from './records'

// Turns an archived list back into a list that the screens can show.

const uidAt = (place: number): string => `arc-${place}`
const sum = (numbers: readonly number[]): number => numbers.reduce((total, n) => total + n, 0)

/** A list to view or to copy. Its units have no loadouts; `archivedLoadouts` gives their wargear by name. */
export function archivedListToRoster(
  list: ArchivedList,
  { id, name, now = new Date().toISOString() }: { id: string; name: string; now?: string },
): Roster {
  const units = list.units.map((unit, place) =>
    withFields<RosterUnit>(
      {
        uid: uidAt(place),
        unitId: unit.unitId ?? '',
        name: unit.name,
        tierIndex: unit.tierIndex ?? 0,
        points: unit.points,
      },
      {
        alliedFactionId: unit.alliedFactionId,
        enhancementName: unit.enhancementName,
        upgradeName: unit.upgradeName,
        warlord: unit.warlord,
      },
    ),
  )
  const edition = rosterEdition(list)
  // The archive doesn't store the format, but a Combat Patrol box has a detachment that no other list has.
  const box = patrolInSelection(edition, list.faction, list.detachments)
  const roster = withFields<Roster>(
    {
      id,
      name,
      edition,
      factionId: list.faction,
      factionName: list.factionName,
      detachmentNames: [...list.detachments],
      dpLimit: 0,
      pointsLimit: list.pointsLimit ?? list.points,
      units,
      createdAt: now,
      updatedAt: now,
    },
    {
      disposition: list.disposition,
      battleReady: list.battleReady,
      ...(box && { gameType: PATROL_TYPE, patrolId: box.id }),
    },
  )
  return withListPrices(roster, list.points)
}

/** Units show their archived prices, or today's if only those add up to the archived total. */
function withListPrices(roster: Roster, total: number): Roster {
  if (sum(roster.units.map((unit) => unit.points)) === total) return roster
  const live = roster.units.map((unit) => unitPointsInRoster(roster, unit))
  if (sum(live) !== total) return roster
  return { ...roster, units: roster.units.map((unit, place) => ({ ...unit, points: live[place]! })) }
}

/** The archive doesn't store a list's name, so the label is its faction and detachments, in the reader's language. */
export const archivedListLabel = (list: Pick<ArchivedList, 'factionName' | 'detachments'>): string =>
  [list.factionName, ...list.detachments].map(tg).join(' · ')

/** The wargear names of an archived list's units, by the uids that `archivedListToRoster` gives these units. */
export const archivedLoadouts = (list: Pick<ArchivedList, 'units'>): Map<string, string[]> =>
  new Map(
    list.units.flatMap((unit, place) =>
      unit.wargear?.length ? [[uidAt(place), unit.wargear] as [string, string[]]] : [],
    ),
  )
