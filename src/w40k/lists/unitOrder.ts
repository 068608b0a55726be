import { withFields } from '@/basics/fields'
import { stampEdit } from '@/lists/stamps'
import { groupRosterByRole, rosterItems, unitWithAttachmentsKey } from './listItems'
import type { Roster } from './records'
import { clusterByAttachment } from './rules/attachment/attachment'

export const isMyOrder = (roster: Roster): boolean => Array.isArray(roster.unitOrder)

/**
 * The uid of the squad that the unit is attached to, directly or through another unit; its own uid if it isn't
 * attached.
 */
export const anchorOf = (roster: Roster, uid: string): string =>
  clusterByAttachment(roster, roster.units)
    .find((family) => family.some((unit) => unit.uid === uid))
    ?.at(-1)?.uid ?? uid

/** The `unitWithAttachmentsKey` of each unit or group of attached units, in the order in which the list shows them. */
export const shownOrder = (roster: Roster): string[] =>
  groupRosterByRole(roster, rosterItems(roster)).flatMap(([, families]) =>
    families.map(unitWithAttachmentsKey),
  )

export function setMyOrderTx(roster: Roster, on: boolean, time: string): Roster {
  if (on === isMyOrder(roster)) return roster
  return stampEdit(withFields(roster, { unitOrder: on ? shownOrder(roster) : undefined }), time)
}

const sameOrder = (a: readonly string[] | undefined, b: readonly string[]): boolean =>
  a?.length === b.length && a.every((uid, place) => uid === b[place])

/** Moves the unit, together with its attached units, to another position. This gives the list a custom order. */
export function moveUnitTx(
  roster: Roster,
  { uid, place }: { uid: string; place: number },
  time: string,
): Roster {
  const anchor = anchorOf(roster, uid)
  if (!roster.units.some((unit) => unit.uid === anchor)) return roster
  const order = shownOrder(roster).filter((other) => other !== anchor)
  order.splice(Math.max(0, Math.min(Math.round(place), order.length)), 0, anchor)
  return sameOrder(roster.unitOrder, order) ? roster : stampEdit({ ...roster, unitOrder: order }, time)
}
