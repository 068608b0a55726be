import type { UserItemStorageKeys } from './itemKind'
import { ANON } from './signedOut'

// Storage keys for the rosters, gangs and battles of Kill Team and Necromunda. The signed-out user's keys contain no
// user id.

const SYSTEMS = ['killteam', 'necromunda'] as const
export type SkirmishGameId = (typeof SYSTEMS)[number]

/** `waiting` holds unfinished battles besides the running one, as an array. */
export type SkirmishGameExtraTextName = 'battle' | 'active' | 'waiting'

const extrasOf = (system: SkirmishGameId): Record<SkirmishGameExtraTextName, string> => ({
  battle: `quorvel.${system}.battle.v1`,
  active: `quorvel.${system}.active.v1`,
  waiting: `quorvel.${system}.waiting.v1`,
})

/** `name`: the part of the keys that names the items, such as "gangs". */
export function skirmishGameStorageKeys(
  system: SkirmishGameId,
  name: string,
  identity: string,
): UserItemStorageKeys<SkirmishGameExtraTextName> {
  const items = `quorvel.${system}.${name}.v1`
  const { battle, active, waiting } = extrasOf(system)
  if (identity === ANON) return { items, extras: { battle, active, waiting } }
  const own = (key: string) => `${key}:${identity}`
  return {
    items: own(items),
    extras: { battle: own(battle), active: own(active), waiting: own(waiting) },
    deleted: own(`${items}.deleted`),
    seen: own(`${items}.seen`),
    declined: own(`${items}.declined`),
  }
}

/** Converts a key of this user into the signed-out user's key for the same data. */
export function signedOutKey(key: string, userId: string): string {
  const isNameless = SYSTEMS.some((system) => key.startsWith(`quorvel.${system}.`))
  return key.replace(`:${userId}`, isNameless ? '' : `:${ANON}`)
}

/**
 * Given the key of the signed-out user's running battle, returns the key of the battles that wait to be resumed;
 * undefined for any other key.
 */
export const waitingBattlesKeyOf = (key: string): string | undefined =>
  SYSTEMS.map(extrasOf).find(({ battle }) => battle === key)?.waiting
