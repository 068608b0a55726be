import { createCloudTable } from '@/sync/cloudTable'
import { refreshSharedLists } from './friendShares'
import type { Roster } from './records'

/** The lists in the cloud, and those that it refuses. */

export const rosterCloud = createCloudTable<Roster>({ table: 'rosters', onLanded: refreshSharedLists })

export const { entries: refusedLists, on: subscribeRefused } = rosterCloud.refusals
