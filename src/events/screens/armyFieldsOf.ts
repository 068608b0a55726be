import { cleanListName } from '@/lists/listNames'
import type { EventList } from './game'

/** The fields of a list that an event's entry stores. */
export const armyFieldsOf = ({ factionId, detachmentNames, name }: EventList) => ({
  factionId,
  detachments: detachmentNames,
  armyName: cleanListName(name),
})
