import { useMemo, useSyncExternalStore } from 'react'
import { useEditionId } from '@/w40k/data/edition'
import type { EditionId } from '@/w40k/data/records'
import { dataVersion, getUnit, subscribeEditions } from '@/w40k/data/registry'
import { isReferenceRoute, spawnedView } from '@/w40k/datasheets/derived/spawned'
import { deriveUnitView } from '@/w40k/datasheets/derived/unitView'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { viewedArmy } from '@/w40k/screens/shared/viewedArmies'
import type { Sheet } from './sheet'

/** What a datasheet is opened with: the parameters of its route. */
export type SheetParams = {
  id?: string
  faction?: string
  /** The edition on the screen, when absent. */
  edition?: EditionId
  /** One of the user's lists, and the unit's entry in it. */
  roster?: string
  uid?: string
  /** "1" for what a list can create during a battle. */
  spawned?: string
  /** The key of another player's army, which then stands in the place of the list. */
  view?: string
}

interface Opened {
  sheet?: Sheet
  /** The list of the user's own. */
  own?: Roster
  /** Another player's army. */
  army?: SharedArmy
}

export function useSheet({ id, faction, edition: asked, roster, uid, spawned, view }: SheetParams): Opened {
  const shown = useEditionId()
  const edition = asked ?? shown
  const version = useSyncExternalStore(subscribeEditions, dataVersion, dataVersion)
  const army = viewedArmy(view)
  const own = useRosters((state) => (roster && !army ? state.getRoster(roster) : undefined))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the data that is read changes with its version
  const sheet = useMemo(() => {
    const unit = id && faction ? getUnit(edition, faction, id) : undefined
    if (!unit || !faction) return undefined
    const list = army ? sharedArmyToRoster(army) : own
    const reference = isReferenceRoute({ spawned })
    const listUnit = reference ? undefined : list?.units.find((entry) => entry.uid === uid)
    const place = { edition, factionId: faction, unit, list, listUnit, reference }
    const derived = reference
      ? spawnedView({ edition, factionId: faction, data: unit })
      : deriveUnitView({ edition, factionId: faction, unit, roster: list, rosterUnit: listUnit })
    return { ...place, view: derived }
  }, [edition, faction, id, uid, spawned, army, own, version])
  return { sheet, own, army }
}
