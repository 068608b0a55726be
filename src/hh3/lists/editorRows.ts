import type { HH3Data, HH3DetachmentDef } from '../data/records'
import { availableDetachments, warlordDefsFor } from './detachments'
import { canHaveLinkedDetachments, detachmentOf, unitCount } from './force'
import { detachmentDef, factionById } from './pack'
import { type HH3Detachment, type HH3Roster, WARLORD_DETACHMENT_KEY } from './records'
import { facLabel } from './rulesInEffect'
import { detSlots, type HH3Slot } from './slots'

// Works out what the force editor lists, and how many units a change would remove.

/** The slots of a detachment, including those that no longer exist but still contain a unit. */
export function slotsInEditor(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
): readonly HH3Slot[] {
  const slots = detSlots(data, force, detachment)
  const stray = detachment.fills.filter((fill) => !slots.some((slot) => slot.slotKey === fill.slotKey))
  return stray.length
    ? [...slots, ...stray.map(({ slotKey, role, prime }) => ({ slotKey, role, prime }))]
    : slots
}

/** The English name of the detachment, or its id in words if the data lacks it. */
export const detachmentName = (data: HH3Data, { defId }: HH3Detachment): string =>
  detachmentDef(data, defId)?.name ?? facLabel(defId)

export const listName = (data: HH3Data, id: string): string => factionById(data, id)?.name ?? facLabel(id)

/**
 * The slots in words, such as "1 High Command, 2 Command, 1 Prime Command", without those whose number depends on other
 * units.
 */
export const slotsInWords = ({ slots }: HH3DetachmentDef): string =>
  slots
    .filter(({ gated, max, per }) => !gated && !per && max > 0)
    .map(({ max, prime, role }) => `${max} ${prime ? 'Prime ' : ''}${role}`)
    .join(', ')

/** The next warlord court, if the army may choose another one. */
export function nextWarlordCourt(data: HH3Data, force: HH3Roster): HH3DetachmentDef | undefined {
  const courts = warlordDefsFor(data, force)
  const current = detachmentOf(force, WARLORD_DETACHMENT_KEY)?.defId
  const next = courts[(courts.findIndex(({ id }) => id === current) + 1) % courts.length]
  return next?.id === current ? undefined : next
}

export const removedUnitCount = (before: HH3Roster, after: HH3Roster): number =>
  unitCount(before) - unitCount(after)

/** An allied or hired detachment, and the ones that can now be linked to it. */
export interface DetachmentsForAlly {
  ally: HH3Detachment
  defs: readonly HH3DetachmentDef[]
}

export const detachmentsForAllies = (data: HH3Data, force: HH3Roster): DetachmentsForAlly[] =>
  force.detachments
    .filter((detachment) => canHaveLinkedDetachments(data, force, detachment))
    .map((ally) => ({ ally, defs: availableDetachments(data, force, { forAlly: ally.key }) }))
    .filter(({ defs }) => defs.length > 0)
