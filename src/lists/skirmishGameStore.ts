import { memoize } from '@/basics/memoize'
import { afterNextPaint } from '@/platform/afterNextPaint'
import type { TextStore } from '@/platform/textStore'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { createCloudTable } from '@/sync/cloudTable'
import type { StoreData } from '@/sync/deviceStore'
import type { ItemKind } from '@/sync/itemKind'
import type { SyncedItem } from '@/sync/records'
import { readArray } from '@/sync/savedItems'
import { isConflictCopyId, isConflictCopyOf, isSameTime } from '@/sync/seen'
import type { SignedOutItemsOffer } from '@/sync/signedOut'
import {
  type SkirmishGameExtraTextName,
  type SkirmishGameId,
  skirmishGameStorageKeys,
} from '@/sync/skirmishGameStorageKeys'
import { createSyncedStore, type ItemCloud } from '@/sync/syncedStore'
import { instantOf } from '@/sync/times'
import { whenLoaded } from '@/sync/whenLoaded'
import { stampEdit, withNonEditChangeTime } from './stamps'

/** A roster or gang of a skirmish game: Kill Team or Necromunda. */
export interface ShelfItem extends SyncedItem {
  name: string
  createdAt: string
  updatedAt: string
  /** Time of the player's last edit. Absent if it is the same as `updatedAt`. */
  editedAt?: string
  /** When this roster or gang was last kept although another device had deleted it. */
  returnedAt?: string
}

export interface SkirmishGameBattle {
  startedAt: string
}

export interface SkirmishGameStoreConfig<T extends ShelfItem, B extends SkirmishGameBattle>
  extends Pick<ItemKind<T, string>, 'read' | 'setApart' | 'withRest'> {
  system: SkirmishGameId
  /** The word for the items in storage keys. */
  items: 'rosters' | 'gangs'
  /** Reads the running battle from a stored record; undefined if it isn't valid. */
  readBattle(value: unknown): B | undefined
  /** Id of the roster or gang that the battle is played with. */
  playedWith(battle: B): string
  /**
   * Changes which gang the battle is played with. Only needed for Necromunda, where sync conflicts create copies of
   * gangs.
   */
  playedOnWith?(battle: B, id: string): B
}

type Battles = Record<'battle' | 'waiting', string | null>

/**
 * Sent to the other windows when the battles change, and again once they are stored. The second message contains no
 * battles.
 */
interface BattleMessage extends Partial<Battles> {
  store: string
  identity: string | null
}

/** The state that the pages of a game read. */
export interface SkirmishGameState<T, B> {
  /** Newest first. */
  items: readonly T[]
  /** The running battle; null if there is none, or if its roster or gang no longer exists. */
  battle: B | null
  /** The roster or gang that the running battle is played with. */
  played: T | undefined
  /** Unfinished battles that the player can resume instead of the running one. */
  waiting: readonly B[]
  /** The item in use: the one that the player chose, or else the first. */
  active: T | undefined
  /** True once the stored items have been read, or could not be. */
  loaded: boolean
  trouble: StoreData<T, SkirmishGameExtraTextName>['trouble']
  /** Items made while signed out, which the account can take over. */
  offer: SignedOutItemsOffer | null
  /** Names of the copies that keep another device's conflicting edits; cleared once the player has been told. */
  setApart: readonly string[]
}

const serializeBattles = (battles: readonly unknown[]): string | null =>
  battles.length ? JSON.stringify(battles) : null

/** If both the account and the signed-out user have a running battle, the account's goes on and the other one waits. */
const joinExtras: ItemKind<never, SkirmishGameExtraTextName>['joinExtras'] = (own, signedOut) => ({
  battle: own.battle ?? signedOut.battle,
  active: own.active ?? signedOut.active,
  waiting: serializeBattles([
    ...readArray(own.waiting),
    ...(own.battle && signedOut.battle ? readArray(`[${signedOut.battle}]`) : []),
    ...readArray(signedOut.waiting),
  ]),
})

export type SkirmishGameStore<T extends ShelfItem, B extends SkirmishGameBattle> = ReturnType<
  typeof createSkirmishGameStore<T, B>
>

/**
 * Creates the store of one game: the player's rosters or gangs, which of them is in use, and unfinished battles. Only
 * the rosters and gangs are synced with the account.
 */
export function createSkirmishGameStore<T extends ShelfItem, B extends SkirmishGameBattle>(
  storage: TextStore,
  config: SkirmishGameStoreConfig<T, B>,
  cloud: ItemCloud<T> = createCloudTable({
    table: 'system_shelves',
    key: 'user_id,system,id',
    columns: { system: config.system },
  }),
) {
  const { read, setApart, withRest, system } = config
  const kind: ItemKind<T, SkirmishGameExtraTextName> = {
    // Don't begin this with `quorvel.${system}.`: `signedOutKey` would then convert temporary keys wrongly.
    name: `quorvel.shelf.${system}`,
    read,
    setApart,
    withRest,
    /**
     * Whether an item survives its deletion on another device, which may not have known about a battle or change here.
     */
    outlives({ id, updatedAt, returnedAt }, deleted) {
      const seen = data.getState().seen.get(id)?.version
      const isUnsent = !isSameTime(updatedAt, deleted) && !isSameTime(updatedAt, seen)
      if (!setApart && (isUnsent || instantOf(updatedAt) > instantOf(deleted))) return true
      const isKnown = ({ startedAt }: B) =>
        instantOf(returnedAt) > instantOf(startedAt) && instantOf(deleted) >= instantOf(returnedAt)
      return !battlesWith(id).every(isKnown)
    },
    stampAside: (item, time) => ({ ...withNonEditChangeTime(item, time), returnedAt: time }),
    joinExtras,
    keys: (identity) => skirmishGameStorageKeys(system, config.items, identity),
  }
  const store = createSyncedStore(storage, kind, cloud)
  const { data, get, change } = store

  /** Caches the last battle, so that whatever a tap doesn't change stays the same object. */
  let known: { text: string | null; battle: B | null } = { text: null, battle: null }

  function battleIn(text: string | null): B | null {
    if (text === known.text) return known.battle
    let battle: B | undefined
    try {
      battle = text ? config.readBattle(JSON.parse(text)) : undefined
    } catch {
      console.warn(`The stored battle of ${system} cannot be read`)
    }
    known = { text, battle: battle ?? null }
    return known.battle
  }

  let knownWaiting: { text: string | null; battles: readonly B[] } = { text: null, battles: [] }

  function waitingIn(text: string | null): readonly B[] {
    if (text !== knownWaiting.text)
      knownWaiting = { text, battles: readArray(text).flatMap((battle) => config.readBattle(battle) ?? []) }
    return knownWaiting.battles
  }

  /** Newest first. A copy that keeps a conflicting version comes after its original. */
  const newestFirst = memoize((items: readonly T[]) =>
    [...items].sort(
      (a, b) =>
        (instantOf(b.createdAt) || 0) - (instantOf(a.createdAt) || 0) ||
        Number(isConflictCopyOf(a, b)) - Number(isConflictCopyOf(b, a)),
    ),
  )

  const viewOf = memoize((state: StoreData<T, SkirmishGameExtraTextName>): SkirmishGameState<T, B> => {
    const { extras, loaded, trouble, offer } = state
    const items = newestFirst(state.items)
    const battle = battleIn(extras.battle)
    const playedIn = (one: B) => items.find(({ id }) => id === config.playedWith(one))
    const played = battle ? playedIn(battle) : undefined
    return {
      items,
      battle: played ? battle : null,
      played,
      waiting: waitingIn(extras.waiting).filter(playedIn),
      active: items.find(({ id }) => id === extras.active) ?? items[0],
      loaded,
      trouble,
      offer,
      setApart: state.setApart,
    }
  })

  const view = () => viewOf(data.getState())
  /** The unfinished battles that are played with the roster or gang of this id. */
  function battlesWith(id: string): B[] {
    const { battle, waiting } = view()
    return [battle, ...waiting].flatMap((one) => (one && config.playedWith(one) === id ? one : []))
  }

  const extrasWith = (next: Partial<Record<SkirmishGameExtraTextName, string | null>>) => ({
    extras: { ...data.getState().extras, ...next },
  })

  const replace = (id: string, next: (item: T) => T, stamp: (item: T, time: string) => T) =>
    store.replace(id, (item, time) => {
      const after = next(item)
      return after === item ? item : stamp(after, time)
    })

  const battleStore = `${kind.name}.battle`
  /**
   * The user whose battles are up to date in this window, because it has changed them or received them from another
   * window. `readBattles` then needn't read them again.
   */
  let follows: string | null = null

  function setBattle(battle: B | null, waiting = data.getState().extras.waiting): void {
    const text = battle && JSON.stringify(battle)
    known = { text, battle }
    change(extrasWith({ battle: text, waiting }))
    const message: BattleMessage = { store: battleStore, identity: data.getState().identity }
    follows = message.identity
    tellOtherWindows({ ...message, battle: text, waiting })
    afterNextPaint(() => void store.saved().then(() => tellOtherWindows(message)))
  }

  /** If a sync conflict turns this device's version of a gang into a copy, its battles continue with the copy. */
  const endMoves = data.subscribe(({ items }, before) => {
    const { playedOnWith } = config
    if (items === before.items || !playedOnWith) return
    const { battle, waiting, played, active } = viewOf(before)
    const apartOf = (item: T | undefined) => item && items.find(({ id }) => isConflictCopyId(id, item))
    const moved = (one: B): B => {
      const apart = apartOf(before.items.find(({ id }) => id === config.playedWith(one)))
      return apart ? playedOnWith(one, apart.id) : one
    }
    const next = waiting.map(moved)
    const apart = apartOf(played)
    if (apart || next.some((one, at) => one !== waiting[at]))
      setBattle(battle && moved(battle), serializeBattles(next))
    if (apart && active === played) change(extrasWith({ active: apart.id }))
  })

  /** Reads the stored battles again, since another window may have changed them. */
  async function readBattles(): Promise<void> {
    await whenLoaded(data)
    const { identity, extras, trouble } = data.getState()
    // If reading has failed (`unread`), a retry loads the battles too. Battles read now could then appear twice.
    if (!identity || follows === identity || trouble === 'unread') return
    const keys = kind.keys(identity).extras
    const [battle = null, waiting = null] = await store.queue.read([keys.battle, keys.waiting])
    const isStale = battle !== extras.battle || waiting !== extras.waiting
    if (isStale && data.getState().extras === extras) data.setState(extrasWith({ battle, waiting }))
  }

  const endWindows = onOtherWindow((message) => {
    const { store: from, identity, battle, waiting = null } = message as BattleMessage
    if (from !== battleStore) return
    const { identity: own, loaded, trouble } = data.getState()
    // Read the battles from storage if the other window hasn't sent them, or if loading would overwrite the sent ones.
    if (battle === undefined || !loaded || trouble === 'unread') void readBattles().catch(() => {})
    else if (identity === own) {
      follows = identity
      // Store the other window's battle here too. Otherwise, this window might still write an older one over it.
      change(extrasWith({ battle, waiting }), true)
    }
  })

  return {
    data,
    viewOf,
    view,
    get,
    follow: store.follow,
    saved: store.saved,
    stop(): void {
      endMoves()
      endWindows()
      store.stop()
    },
    /** Makes changes from other devices arrive within seconds, while an item is open. */
    watch: store.watch,
    /** Changes the item as it is stored now. Returning the same object changes nothing. */
    edit: (id: string, next: (item: T) => T) => replace(id, next, stampEdit),
    /** Like `edit`, but for changes that aren't edits of the item itself, such as recording a game. */
    editAside: (id: string, next: (item: T) => T) => replace(id, next, withNonEditChangeTime),
    /** Adds a new item and makes it the one in use. */
    add: (item: T) => change({ items: [item, ...data.getState().items], ...extrasWith({ active: item.id }) }),
    /** Whether the roster or gang has an unfinished battle. */
    isInBattle: (id: string): boolean => battlesWith(id).length > 0,
    /** Deletes an item, and ends its battles. */
    remove(id: string): void {
      const item = get(id)
      if (!item) return
      // End the battles first: an item with a battle in another window would survive its deletion.
      if (battlesWith(id).length) {
        const { battle, waiting } = view()
        const stays = (one: B) => config.playedWith(one) !== id
        setBattle(battle && stays(battle) ? battle : null, serializeBattles(waiting.filter(stays)))
      }
      const { active } = data.getState().extras
      store.remove(item, extrasWith({ active: active === id ? null : active }))
    },
    setActive: (id: string | null) => change(extrasWith({ active: id })),
    setBattle: (battle: B | null) => setBattle(battle),
    /** Resumes a waiting battle; the present one waits in its place. */
    takeUp(next: B): void {
      const { battle, waiting } = view()
      const left = waiting.filter((other) => other !== next)
      if (left.length < waiting.length) setBattle(next, serializeBattles(battle ? [...left, battle] : left))
    },
    /** Changes the running battle as it is stored now, so that two quick taps both count. */
    editBattle(next: (battle: B) => B): void {
      const { battle } = view()
      const after = battle && next(battle)
      if (after && after !== battle) setBattle(after)
    },
    answerOffer: (yes: boolean) => void store.answerOffer(yes),
    ackSetApart: () => change({ setApart: [] }),
  }
}
