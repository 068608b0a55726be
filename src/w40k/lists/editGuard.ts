import { isLocked } from '@/lists/locks'
import { type EditRefusal, editRefused } from '@/lists/refusals'
import { patrolEditAllowed } from './formats/patrolLists'
import { isSubmitted, submissionsOf } from './heldLists'
import type { Roster } from './records'
import { changedFields } from './undo'

/** Whether a list may be changed, and the word to the player when it may not. */

const BATTLE_FIELDS: readonly (keyof Roster)[] = [
  'disposition',
  'dispositionAuto',
  'battleReady',
  'updatedAt',
  'editedAt',
]

/** An army mustered from a Crusade is locked, but is still made ready for its battle. */
const battleEditOfMusteredArmy = (before: Roster, after: Roster): boolean =>
  Boolean(before.crusadeArmyOf) &&
  changedFields(before, after).every((field) => BATTLE_FIELDS.includes(field))

/** Why a list may not become another version of itself; nothing when it may. */
export function refusalReason(before: Roster, after: Roster): EditRefusal['reason'] {
  if (isSubmitted(before)) return 'submitted'
  if (isLocked(before) && !battleEditOfMusteredArmy(before, after)) return 'locked'
  return patrolEditAllowed(before, after) ? undefined : 'patrol'
}

export const refuseHeld = (roster: Roster): void =>
  editRefused({
    name: roster.name,
    kind: 'roster',
    reason: 'submitted',
    events: submissionsOf(roster),
  })
