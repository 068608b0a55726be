import type { QueuedText, TextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { anonDecision, declinedIds, dropPending, type PendingDelete, readPending } from '@/sync/cloudSync'
import type { EditionId } from '@/w40k/data/records'
import type { Roster } from './records'
import { changeRows, mergeRosters } from './rosterSync'
import { readSavedShelf, type SavedShelf, savedText, sideKey } from './savedLists'

/** The active list of each edition. */
type ActiveIds = Readonly<Record<EditionId, string | null>>

/** All that the device keeps for one user. */
export interface Shelf {
  rosters: Roster[]
  active: ActiveIds
  pending: PendingDelete[]
  /** Lists made signed out, which the account may take in. */
  offer: { count: number; names: string[] } | null
  /** How many of them it has just taken in unasked. */
  adopted: number
}

export const ANON = 'anon'
export const EDITIONS = ['11e', '10e'] as const
export const EMPTY_SHELF: Shelf = {
  rosters: [],
  active: { '11e': null, '10e': null },
  pending: [],
  offer: null,
  adopted: 0,
}

/** Before lists were kept for each user. */
const OLD_LISTS = 'quorvel.rosters.v1'
const OLD_ACTIVE = 'quorvel.activeRoster.v1'
const LATE_LISTS = 'quorvel.rosters.late.v1.'

export const shelfKeys = (identity: string) => ({
  lists: `${OLD_LISTS}:${identity}`,
  active: {
    '11e': `${OLD_ACTIVE}:${identity}`,
    '10e': `${OLD_ACTIVE}:${identity}@10e`,
  } satisfies Record<EditionId, string>,
  deleted: `quorvel.rosters.deleted.v1:${identity}`,
  declined: `quorvel.anonAdoptAsked.v1:${identity}`,
})

/** Where lists wait that were made while the stored ones could not be read; each time has a key of its own. */
export const lateKey = (identity: string, time: string): string => `${LATE_LISTS}${time}:${identity}`

interface OpenedShelf extends Shelf {
  /** What has to be stored, all or nothing. */
  changes: [key: string, text: QueuedText][]
}

/** Joins what was done while the stored lists could not be read, by the rules of any other device's changes. */
function withLate(stored: Shelf, late: readonly Roster[], deleted: readonly PendingDelete[]): Shelf {
  const joined = mergeRosters(stored.rosters, changeRows(late, deleted), stored.pending)
  const known = new Set(stored.rosters.map(({ id }) => id))
  const rosters = [...joined.filter(({ id }) => !known.has(id)), ...joined.filter(({ id }) => known.has(id))]
  const ids = deleted.map(({ id }) => id)
  return { ...stored, rosters, pending: [...dropPending(stored.pending, ids), ...deleted] }
}

/** What a store has done since it found that the stored lists cannot be read. */
interface Meanwhile extends Pick<Shelf, 'active' | 'pending'> {
  /** The key under which it keeps its lists. */
  key: string
}

/**
 * Reads what the device keeps for a user. Throws where that cannot be read; nothing may be written over it then.
 */
export async function openShelf(
  identity: string,
  storage: Pick<TextStore, 'keys'>,
  queue: Pick<TextQueue, 'read'>,
  meanwhile?: Meanwhile,
): Promise<OpenedShelf> {
  const keys = shelfKeys(identity)
  const anonKeys = shelfKeys(ANON)
  const signedIn = identity !== ANON
  const storedLate = await storage.keys(LATE_LISTS)
  const lateKeys = [...new Set(meanwhile ? [...storedLate, meanwhile.key] : storedLate)]
  const deleted = meanwhile?.pending ?? []
  const wanted = [
    keys.lists,
    keys.active['11e'],
    keys.active['10e'],
    keys.deleted,
    keys.declined,
    OLD_LISTS,
    OLD_ACTIVE,
    anonKeys.lists,
    anonKeys.active['11e'],
    anonKeys.active['10e'],
    ...lateKeys,
  ]
  const texts = await queue.read(wanted)
  const textAt = new Map(wanted.map((key, index) => [key, texts[index] || null]))
  const text = (key: string) => textAt.get(key) ?? null
  const changes: OpenedShelf['changes'] = []

  const moved = text(keys.lists) === null && text(OLD_LISTS) !== null
  const listsText = text(moved ? OLD_LISTS : keys.lists)
  if (moved) changes.push([OLD_LISTS, null], [OLD_ACTIVE, null])
  const saved = readSavedShelf(listsText)
  if (saved.needsSideCopy) changes.push([sideKey(keys.lists), listsText])

  let shelf: Shelf = {
    ...EMPTY_SHELF,
    rosters: saved.rosters,
    active: {
      '11e':
        text(keys.active['11e']) ?? (moved ? text(OLD_ACTIVE) : null) ?? meanwhile?.active['11e'] ?? null,
      '10e': text(keys.active['10e']) ?? meanwhile?.active['10e'] ?? null,
    },
    pending: signedIn ? readPending(text(keys.deleted)) : [],
  }
  /** The late lists of a user, which from now on are kept with the others. */
  const takeLate = (owner: string): Roster[] =>
    lateKeys.flatMap((key) => {
      if (!text(key) || !key.endsWith(`:${owner}`)) return []
      const { rosters, needsSideCopy } = readSavedShelf(text(key))
      if (needsSideCopy) changes.push([sideKey(key), text(key)])
      changes.push([key, null])
      return rosters
    })
  const late = takeLate(identity)
  if (late.length || deleted.length) shelf = withLate(shelf, late, deleted)

  if (signedIn) {
    const anon = readSavedShelf(text(anonKeys.lists))
    const lateAnon = takeLate(ANON)
    if (lateAnon.length) {
      anon.rosters = withLate({ ...EMPTY_SHELF, rosters: anon.rosters }, lateAnon, []).rosters
      changes.push(...leftWithAnon(anon, text(anonKeys.lists), anon.rosters))
    }
    const decision = anonDecision(shelf.rosters.length, anon.rosters, declinedIds(text(keys.declined)))
    if (decision.kind === 'offer') shelf = { ...shelf, offer: decision.offer }
    if (decision.kind === 'adopt') {
      const active = {
        '11e': shelf.active['11e'] ?? text(anonKeys.active['11e']),
        '10e': shelf.active['10e'] ?? text(anonKeys.active['10e']),
      }
      shelf = { ...shelf, rosters: decision.take, active, adopted: decision.take.length }
      changes.push(...leftWithAnon(anon, text(anonKeys.lists), decision.stay))
    }
  }

  const { rosters, active, pending } = shelf
  if (moved || !saved.current || rosters !== saved.rosters)
    changes.push([keys.lists, () => savedText(rosters)])
  for (const edition of EDITIONS) {
    if (active[edition] !== text(keys.active[edition])) changes.push([keys.active[edition], active[edition]])
  }
  if (deleted.length) changes.push([keys.deleted, pendingText(pending)])
  return { ...shelf, changes }
}

export const pendingText = (pending: readonly PendingDelete[]): string | null =>
  pending.length ? JSON.stringify(pending) : null

/** What stays for the signed-out user once an account has taken lists out of `anon`, read from `text`. */
export function leftWithAnon(
  anon: SavedShelf,
  text: string | null,
  stay: readonly Roster[],
): OpenedShelf['changes'] {
  const { lists, active } = shelfKeys(ANON)
  const changes: OpenedShelf['changes'] = [[lists, stay.length ? savedText(stay) : null]]
  if (anon.needsSideCopy) changes.push([sideKey(lists), text])
  if (!stay.length) changes.push([active['11e'], null], [active['10e'], null])
  return changes
}
