import { getFactionData } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { PATROL, patrolRosterTx } from '@/w40k/lists/formats/patrolLists'
import type { CombatPatrol } from '@/w40k/lists/formats/patrols'
import { rosterToShared } from './sharedArmy'

/** The army of an opponent who plays a Combat Patrol box and has no list in the app. */
export function patrolSharedArmy(box: CombatPatrol, displayName?: string): SharedArmy {
  const empty = {
    id: `patrol:${box.id}`,
    name: box.name,
    edition: PATROL.edition,
    factionId: box.factionId,
    factionName: getFactionData(PATROL.edition, box.factionId)?.name ?? box.factionId,
    detachmentNames: [],
    dpLimit: 1,
    pointsLimit: PATROL.points,
    units: [],
    createdAt: '',
    updatedAt: '',
  }
  let made = 0
  return rosterToShared(
    patrolRosterTx(empty, box, () => `p${made++}`),
    displayName,
  )
}
