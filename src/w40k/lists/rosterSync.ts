import { createCloudTable } from '@/sync/cloudTable'
import { refreshSharedLists } from './friendShares'
import type { Roster } from './records'

/** The lists in the cloud. */
export const rosterCloud = createCloudTable<Roster>({ table: 'rosters', onLanded: refreshSharedLists })

export const { entries: refusedLists, on: subscribeRefused } = rosterCloud.refusals
