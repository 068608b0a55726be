import { createCloudTable } from '@/sync/cloudTable'
import { fetchFactions } from '@/w40k/data/packedFactions'
import { refreshSharedLists } from './friendShares'
import type { Roster } from './records'

// Syncs the lists with the cloud, and collects the lists that the cloud refuses.

const table = createCloudTable<Roster>({ table: 'rosters', onLanded: refreshSharedLists })

export const rosterCloud: typeof table = {
  ...table,
  async pull(userId, held) {
    const rows = await table.pull(userId, held)
    try {
      // Fetch the factions' data first, because reading a list updates it to that data.
      if (rows?.length) await fetchFactions()
      return rows
    } catch (error) {
      console.warn('The armies of pulled lists could not be fetched', error)
      return null
    }
  },
}

export const { entries: refusedLists, on: subscribeRefused } = rosterCloud.refusals
