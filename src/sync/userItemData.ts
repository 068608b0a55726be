import { genId } from '@/basics/ids'
import type { QueuedText, TextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { extraTextNames, type ItemKind, type UserItemStorageKeys } from './itemKind'
import { changesAsRows, mergeItems } from './merge'
import { addPending, readPending, serializePending } from './pendingDeletes'
import type { PendingDelete, SyncedItem } from './records'
import { readArray, readSavedItems, serializeItems, sideKey } from './savedItems'
import { readSeenVersions, type SeenVersions } from './seen'
import {
  ANON,
  anonDecision,
  autoAdoptsSignedOutData,
  declinedIds,
  type SignedOutItemsOffer,
} from './signedOut'

/** Short texts that a store keeps beside its items, such as the id of the active one. */
export type ExtraTexts<Extra extends string> = Readonly<Record<Extra, string | null>>

/** Everything that the device keeps for one user, of one kind of item. */
export interface UserItemData<T, Extra extends string> {
  items: T[]
  extras: ExtraTexts<Extra>
  pending: PendingDelete[]
  seen: SeenVersions
  /** Names of the copies made of conflicting edits; cleared once the player has been told. */
  setApart: readonly string[]
  /** Items made while signed out, which the account may take in. */
  offer: SignedOutItemsOffer | null
  /** How many items made while signed out were just added to the account without asking. */
  adopted: number
}

/** Writes that have to be stored all or nothing; null removes a key. */
type Changes = (readonly [key: string, text: QueuedText])[]

/** Changes that a store has made since it found that the stored items cannot be read. */
interface Meanwhile {
  /** The temporary key under which the store saves its items until the stored ones can be read. */
  key: string
  pending: PendingDelete[]
}

interface Device {
  storage: Pick<TextStore, 'keys'>
  queue: Pick<TextQueue, 'read'>
  meanwhile?: Meanwhile
}

function extrasBy<Extra extends string>(
  keys: UserItemStorageKeys<Extra>,
  value: (name: Extra) => string | null | undefined,
): ExtraTexts<Extra> {
  return Object.fromEntries(
    extraTextNames(keys).map((name) => [name, value(name) ?? null]),
  ) as ExtraTexts<Extra>
}

export const emptyUserItemData = <T, Extra extends string>(
  keys: UserItemStorageKeys<Extra>,
): UserItemData<T, Extra> => ({
  items: [],
  extras: extrasBy(keys, () => null),
  pending: [],
  seen: new Map(),
  setApart: [],
  offer: null,
  adopted: 0,
})

const lateKeys = (name: string) => `${name}.late.v1.`

/** A new, unique key for items made while the stored ones can't be read. */
export const newTemporaryKey = (name: string, identity: string): string =>
  `${lateKeys(name)}${genId()}:${identity}`

const EXTRAS = '.extras'
/**
 * While the stored items can't be read, new ones are saved under a temporary key (`lateKey`). This is the key for their
 * extra texts, such as the id of the active item.
 */
export const temporaryExtraTextsKey = (lateKey: string): string => lateKey.replace(':', `${EXTRAS}:`)
const isOfExtras = (lateKey: string) => lateKey.includes(`${EXTRAS}:`)

export const waitingBattleKeyPrefix = (name: string) => `${name}.waiting.v1.`

/** A new key for a battle that is set aside while another one is played. */
export const newWaitingBattleKey = (name: string, identity: string): string =>
  `${waitingBattleKeyPrefix(name)}${genId()}:${identity}`

type ItemsAndDeletions<T> = Pick<UserItemData<T, string>, 'items' | 'pending'>

/** Merges what was done while the stored items couldn't be read, by the same rules as changes from another device. */
function withLate<T extends SyncedItem>(
  kind: Pick<ItemKind<T, string>, 'read' | 'stampAside'>,
  stored: ItemsAndDeletions<T>,
  late: ItemsAndDeletions<T>,
): ItemsAndDeletions<T> {
  const joined = mergeItems(kind, stored, changesAsRows(late.items, late.pending))
  const known = new Set(stored.items.map(({ id }) => id))
  const items = [...joined.filter(({ id }) => !known.has(id)), ...joined.filter(({ id }) => known.has(id))]
  return { items, pending: late.pending.reduce(addPending, stored.pending) }
}

/**
 * Storage changes after which the signed-out user has only the items in `stay`, for example because an account has
 * taken over the rest.
 */
export function writesForSignedOutItems<T extends SyncedItem>(
  keys: UserItemStorageKeys<string>,
  stay: readonly T[],
): Changes {
  const changes: Changes = [[keys.items, stay.length ? serializeItems(stay) : null]]
  if (!stay.length) changes.push(...Object.values(keys.extras).map((key) => [key, null] as const))
  return changes
}

/**
 * Merges texts saved while signed out, such as the id of the active item, into the account's. Does nothing if some of
 * the items stay outside the account (`stay`).
 */
export function withSignedOutExtraTexts<Extra extends string>(
  { keys, joinExtras }: Pick<ItemKind<never, Extra>, 'keys' | 'joinExtras'>,
  own: ExtraTexts<Extra>,
  stay: readonly unknown[],
  anon: (name: Extra) => string | null | undefined,
): ExtraTexts<Extra> {
  return stay.length ? own : joinedExtras({ keys, joinExtras }, own, extrasBy(keys(ANON), anon))
}

const joinedExtras = <Extra extends string>(
  { keys, joinExtras }: Pick<ItemKind<never, Extra>, 'keys' | 'joinExtras'>,
  own: ExtraTexts<Extra>,
  others: ExtraTexts<Extra>,
): ExtraTexts<Extra> =>
  joinExtras ? joinExtras(own, others) : extrasBy(keys(ANON), (name) => own[name] ?? others[name])

/** All storage keys in a nested object. */
const keysIn = (keys: object | undefined): string[] =>
  Object.values(keys ?? {}).flatMap((value) => (typeof value === 'string' ? value : keysIn(value)))

/** Reads all keys at once, so that their texts are consistent; an empty text counts as missing. */
async function readTexts(queue: Pick<TextQueue, 'read'>, keys: readonly string[]) {
  const texts = await queue.read(keys)
  const textAt = new Map(keys.map((key, index) => [key, texts[index] || null]))
  return (key: string | undefined) => textAt.get(key ?? '') ?? null
}

/** Reads everything that the device keeps for a user. Throws if that can't be read; nothing may be overwritten then. */
export async function readUserItemData<T extends SyncedItem, Extra extends string>(
  kind: ItemKind<T, Extra>,
  identity: string,
  { storage, queue, meanwhile }: Device,
): Promise<{ shelf: UserItemData<T, Extra>; changes: Changes; damaged: boolean }> {
  const keys = kind.keys(identity)
  const anonKeys = kind.keys(ANON)
  const { oldKeys } = kind
  const storedLate = await storage.keys(lateKeys(kind.name))
  const newLate = meanwhile ? [meanwhile.key, temporaryExtraTextsKey(meanwhile.key)] : []
  const late = [...new Set([...storedLate, ...newLate])]
  const text = await readTexts(queue, [...keysIn({ keys, anonKeys, oldKeys }), ...late])
  const changes: Changes = []
  let damaged = false

  /** Saves a copy of a text that couldn't be fully read, beside the repaired one. */
  async function keepAside(key: string, torn: string | null): Promise<void> {
    damaged = true
    changes.push([await sideKey(storage, key), torn])
  }

  const moved = text(keys.items) === null && text(oldKeys?.items) !== null
  const saved = readSavedItems(text(moved ? oldKeys?.items : keys.items), kind.read)
  if (moved) changes.push(...keysIn(oldKeys).map((key) => [key, null] as const))
  if (saved.needsSideCopy) await keepAside(keys.items, saved.text)
  let shelf: UserItemData<T, Extra> = {
    ...emptyUserItemData(keys),
    items: saved.items,
    extras: withLateExtras(
      identity,
      extrasBy(keys, (name) => text(keys.extras[name]) ?? (moved ? text(oldKeys?.extras[name]) : null)),
    ),
    pending: identity === ANON ? [] : readPending(text(keys.deleted)),
    seen: readSeenVersions(text(keys.seen)),
  }

  /**
   * Adds texts such as the active item's id that were saved while `stored` couldn't be read. Removes their temporary
   * keys.
   */
  function withLateExtras(owner: string, stored: ExtraTexts<Extra>): ExtraTexts<Extra> {
    return late.reduce((extras, key) => {
      const found = text(key)
      if (!found || !isOfExtras(key) || !key.endsWith(`:${owner}`)) return extras
      changes.push([key, null])
      const [waiting] = readArray(`[${found}]`) as Partial<ExtraTexts<Extra>>[]
      return joinedExtras(
        kind,
        extras,
        extrasBy(keys, (name) => waiting?.[name]),
      )
    }, stored)
  }

  function keepExtras(at: UserItemStorageKeys<Extra>, extras: ExtraTexts<Extra>): void {
    for (const name of extraTextNames(at)) {
      const key = at.extras[name]
      if (extras[name] !== text(key)) changes.push([key, extras[name]])
    }
  }

  /** Returns the items that the user made while the stored ones couldn't be read, and removes their temporary keys. */
  async function takeLate(owner: string): Promise<T[]> {
    const taken: T[] = []
    for (const key of late) {
      if (!text(key) || isOfExtras(key) || !key.endsWith(`:${owner}`)) continue
      const { items, needsSideCopy } = readSavedItems(text(key), kind.read)
      if (needsSideCopy) await keepAside(key, text(key))
      changes.push([key, null])
      taken.push(...items)
    }
    return taken
  }
  const own = { items: await takeLate(identity), pending: meanwhile?.pending ?? [] }
  if (own.items.length || own.pending.length) shelf = { ...shelf, ...withLate(kind, shelf, own) }

  if (identity !== ANON && keys.declined) {
    const anon = readSavedItems(text(anonKeys.items), kind.read)
    if (anon.needsSideCopy) await keepAside(anonKeys.items, anon.text)
    const lateAnon = await takeLate(ANON)
    if (lateAnon.length) {
      anon.items = withLate(kind, { ...anon, pending: [] }, { items: lateAnon, pending: [] }).items
      changes.push(...writesForSignedOutItems(anonKeys, anon.items))
    }
    const anonExtras = withLateExtras(
      ANON,
      extrasBy(anonKeys, (name) => text(anonKeys.extras[name])),
    )
    keepExtras(anonKeys, anonExtras)
    const isUnasked = autoAdoptsSignedOutData(identity, shelf.items.length)
    const decision = anonDecision(isUnasked, anon.items, declinedIds(text(keys.declined)))
    if (saved.needsSideCopy || anon.needsSideCopy) {
      // Data was damaged, so the account may only look empty. Add no signed-out items to it before the next launch.
      if (anon.needsSideCopy) changes.push(...writesForSignedOutItems(anonKeys, anon.items))
    } else if (decision.kind === 'offer') {
      const isAll = decision.offer.count === anon.items.length
      const extras = isAll ? anonExtras : undefined
      shelf = { ...shelf, offer: { ...decision.offer, extras, isFirst: !shelf.items.length } }
    } else if (decision.kind === 'adopt') {
      const { take, stay } = decision
      const extras = withSignedOutExtraTexts(kind, shelf.extras, stay, (name) => anonExtras[name])
      shelf = { ...shelf, items: take, extras, adopted: take.length }
      changes.push(...writesForSignedOutItems(anonKeys, stay))
    }
  }

  const { items, extras, pending } = shelf
  if (moved || !saved.current || items !== saved.items)
    changes.push([keys.items, () => serializeItems(items)])
  keepExtras(keys, extras)
  if (own.pending.length && keys.deleted) changes.push([keys.deleted, serializePending(pending)])
  return { shelf, changes, damaged }
}
