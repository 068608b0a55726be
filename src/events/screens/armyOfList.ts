import { enteredName } from '@/lists/listNames'
import type { EventList } from './game'

/** What an event's entry says of a list. */
export const armyOfList = ({ factionId, detachmentNames, name }: EventList) => ({
  factionId,
  detachments: detachmentNames,
  armyName: enteredName(name),
})
