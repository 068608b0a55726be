import { canonDisposition, type Disposition, offeredDispositions } from '@/w40k/data/missions'
import { detachmentsOfferedTo } from '@/w40k/lists/formats/patrols'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { canAttachUnit, isSupportUnit } from '@/w40k/lists/rules/attachment/attachment'
import { eligibleBodyguards } from '@/w40k/lists/rules/attachment/attachTargets'
import { updateUnitTx } from '@/w40k/lists/transactions'
import type { ListFormat } from '@/w40k/sharing/import/parsedArmy'

// What an imported text may leave open: which units are attached, and the Force Disposition.

export const attachableUnits = (roster: Roster): RosterUnit[] =>
  roster.units.filter((unit) => canAttachUnit(roster, unit))

/** Attaches every Support unit that can join only one unit of the list. */
export function withForcedAttachments(imported: Roster): Roster {
  let roster = imported
  for (const unit of attachableUnits(imported)) {
    if (unit.attachedToUid || !isSupportUnit(roster, unit)) continue
    // `roster` already has the earlier attachments, so a unit without room for another Support unit isn't chosen again.
    const [only, ...others] = eligibleBodyguards(roster, unit)
    if (only && !others.length) roster = updateUnitTx(roster, unit.uid, { attachedToUid: only.uid })
  }
  return roster
}

/** Formats that list attachments, so that a Leader without one really isn't attached. */
const FORMATS_WITH_ATTACHMENTS: readonly ListFormat[] = ['gw', 'quorvel', 'discord']

export const unitsToAttach = (roster: Roster, format: ListFormat): RosterUnit[] =>
  attachableUnits(roster).filter(
    (unit) =>
      !unit.attachedToUid &&
      (!FORMATS_WITH_ATTACHMENTS.includes(format) || isSupportUnit(roster, unit)) &&
      eligibleBodyguards(roster, unit).length > 0,
  )

/** The dispositions to choose from, if the list names none and its detachments offer several. */
export function dispositionsToChoose(roster: Roster): Disposition[] {
  const offered = offeredDispositions(detachmentsOfferedTo(roster), roster.detachmentNames)
  return canonDisposition(roster.disposition) || offered.length < 2 ? [] : offered
}
