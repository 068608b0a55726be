import type { Roster } from '@/w40k/lists/records'

/** What an event's entry says of a list. */
export const armyOfList = ({ factionId, detachmentNames, name }: Roster) => ({
  factionId,
  detachments: detachmentNames,
  armyName: name,
})
