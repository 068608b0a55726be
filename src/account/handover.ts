import { storage } from '@/platform/storage'
import { LAST_SYNCED_PREFS_KEY } from '@/prefs/syncedKeys'
import type { UserItemStorageKeys } from '@/sync/itemKind'
import { readArray } from '@/sync/savedItems'
import { ANON } from '@/sync/signedOut'
import { signedOutKey, waitingBattlesKeyOf } from '@/sync/skirmishGameStorageKeys'
import { newWaitingBattleKey } from '@/sync/userItemData'

/** Storage keys that only make sense for an account, so their data isn't moved to the signed-out user. */
const ACCOUNT_STATE_KEYS: Record<Exclude<keyof UserItemStorageKeys<never>, 'items' | 'extras'>, RegExp> = {
  deleted: /\.deleted/,
  seen: /\.seen/,
  declined: /\.declined|anonAdoptAsked/,
}
const ACCOUNT_ONLY = [...Object.values(ACCOUNT_STATE_KEYS), /collection\.taken/, /statsBackfill/, /\.profile/]

const BATTLE = 'quorvel.battleSession'

const read = (text: string | null): unknown => {
  try {
    return JSON.parse(text ?? '')
  } catch {
    return undefined
  }
}
const entriesOf = (stored: unknown): unknown[] | undefined => {
  const { entries } = Object(stored)
  return Array.isArray(entries) ? entries : undefined
}

/**
 * Merges a value stored for an account with the one stored while signed out. Lists and collections are joined, with the
 * account's entries first; of anything else, only the account's value is kept. If a collection then has a unit twice,
 * `readCollection` keeps the newer entry.
 */
function joined(account: string, anon: string | null): string {
  const [own, others] = [read(account), read(anon)]
  const [entries, more] = [entriesOf(own), entriesOf(others)]
  if (entries && more) return JSON.stringify({ ...(own as object), entries: [...entries, ...more] })
  if (!Array.isArray(own) || !Array.isArray(others)) return account
  const ids = new Set(own.map((item) => item?.id))
  return JSON.stringify([...own, ...others.filter((item) => !ids.has(item?.id))])
}

/**
 * Moves an account's data on this device to the signed-out user. `signInKeys` are removed in the same write, so that
 * the app can't start with the emptied account.
 */
export async function moveDataToSignedOut(userId: string, signInKeys: readonly string[]): Promise<void> {
  const owned = `:${userId}`
  const keys = (await storage.keys('')).filter((key) => key.replace(/@\w+$/, '').endsWith(owned))
  const targets = keys.map((key) => signedOutKey(key, userId))
  const texts = await storage.getMany([...keys, ...targets])
  const changes = new Map<string, string | null>([...signInKeys, ...keys].map((key) => [key, null]))
  const both: [target: string, anon: string][] = []
  keys.forEach((key, index) => {
    const [account, target, anon = null] = [texts[index], targets[index]!, texts[keys.length + index]]
    if (!account || ACCOUNT_ONLY.some((only) => only.test(key))) return
    changes.set(target, joined(account, anon))
    if (anon) both.push([target, anon])
  })
  // If the signed-out user already has a running battle, store it as a waiting battle. The account's battle continues.
  for (const [target, battle] of both) {
    if (target === `${BATTLE}.v1:${ANON}`) changes.set(newWaitingBattleKey(BATTLE, ANON), battle)
    const waiting = waitingBattlesKeyOf(target)
    if (!waiting) continue
    const others = readArray(changes.get(waiting) ?? (await storage.get(waiting)))
    changes.set(waiting, JSON.stringify([...others, read(battle)]))
  }
  // Remove the record of the synced preferences, too: otherwise, the next account would treat them as another player's.
  if ((await storage.get(LAST_SYNCED_PREFS_KEY))?.includes(userId)) changes.set(LAST_SYNCED_PREFS_KEY, null)
  await storage.setMany([...changes])
}
