import { createCloudTable } from '@/sync/cloudTable'
import type { ItemKind } from '@/sync/itemKind'
import type { BattleRecord } from '../records'
import { migrateBattleRecord } from './battleRecord'

/** The battle log as the device keeps it. What is played signed out stays there. */
export const BATTLES: ItemKind<BattleRecord, never> = {
  name: 'quorvel.battles',
  read: migrateBattleRecord,
  keys: (identity) => ({
    items: `quorvel.battles.v1:${identity}`,
    extras: {},
    deleted: `quorvel.battles.deleted.v1:${identity}`,
    seen: `quorvel.battles.seen.v1:${identity}`,
  }),
  oldKeys: { items: 'quorvel.battles.v1', extras: {} },
}

/** The battle log in the cloud. */
export const battleCloud = createCloudTable<BattleRecord>({ table: 'battles', key: 'user_id,id' })
