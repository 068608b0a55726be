import { isLocked } from '@/lists/locks'
import { type EditRefusal, editRefused } from '@/lists/refusals'
import { patrolEditAllowed } from './formats/patrolLists'
import type { Roster } from './records'
import { isSubmitted, submissionsOf } from './submittedLists'
import { changedFields } from './undo'

// Decides whether a list may be changed, and tells the player if it may not.

const BATTLE_FIELDS: readonly (keyof Roster)[] = [
  'disposition',
  'dispositionAuto',
  'battleReady',
  'updatedAt',
  'editedAt',
]

/** Whether the change only prepares a Crusade army for its battle. That is allowed even if the army is locked. */
const battleEditOfMusteredArmy = (before: Roster, after: Roster): boolean =>
  Boolean(before.crusadeArmyOf) &&
  changedFields(before, after).every((field) => BATTLE_FIELDS.includes(field))

/** Why the change from `before` to `after` is not allowed; undefined if it is. */
export function editRefusalReason(before: Roster, after: Roster): EditRefusal['reason'] {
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
