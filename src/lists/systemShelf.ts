import { remember } from '@/basics/remember'
import type { TextStore } from '@/platform/textStore'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { createCloudTable } from '@/sync/cloudTable'
import type { StoreData } from '@/sync/deviceStore'
import type { ItemKind, ShelfKeys } from '@/sync/itemKind'
import type { SyncedItem } from '@/sync/records'
import { ANON, type AnonOffer } from '@/sync/signedOut'
import { createSyncedStore } from '@/sync/syncedStore'
import { instant } from '@/sync/times'

/** A roster or gang of one of the smaller games. */
export interface ShelfItem extends SyncedItem {
  name: string
  createdAt: string
  updatedAt: string
}

export interface ShelfForm<T extends ShelfItem, B>
  extends Pick<ItemKind<T, string>, 'read' | 'setApart' | 'withRest'> {
  system: 'killteam' | 'necromunda'
  /** How its keys call the items. */
  items: 'rosters' | 'gangs'
  /** The running battle in a stored record; nothing for what is none. */
  readBattle(value: unknown): B | undefined
  /** The id of the item that a battle is played with. */
  playedWith(battle: B): string
}

type Extra = 'battle' | 'active'

/** Tells the other windows of a change to the running battle. */
interface BattleMessage {
  store: string
  identity: string | null
  battle: string | null
}

/** What the pages of a game see. */
export interface ShelfState<T, B> {
  /** The newest first. */
  items: readonly T[]
  /** Counts only while the item exists that it is played with. */
  battle: B | null
  /** The chosen item, else the first. */
  active: T | undefined
  /** True once the stored items have been read, or could not be. */
  loaded: boolean
  trouble: StoreData<T, Extra>['trouble']
  /** Items made signed out that the account may take in. */
  offer: AnonOffer | null
  /** Names of items that keep what another device did, until the player has been told. */
  setApart: readonly string[]
}

/** Signed out, the keys name no user. */
function keysOf(system: string, items: string, identity: string): ShelfKeys<Extra> {
  const key = (name: string) => `quorvel.${system}.${name}.v1`
  if (identity === ANON)
    return { items: key(items), extras: { battle: key('battle'), active: key('active') } }
  const own = (name: string) => `${name}:${identity}`
  return {
    items: own(key(items)),
    extras: { battle: own(key('battle')), active: own(key('active')) },
    deleted: own(`${key(items)}.deleted`),
    seen: own(`${key(items)}.seen`),
    declined: own(`${key(items)}.declined`),
  }
}

export type SystemShelf<T extends ShelfItem, B> = ReturnType<typeof createSystemShelf<T, B>>

/** The player's items of one game, the one in use and the running battle, on the device and in the account. */
export function createSystemShelf<T extends ShelfItem, B>(storage: TextStore, form: ShelfForm<T, B>) {
  const { read, setApart, withRest, system } = form
  const kind: ItemKind<T, Extra> = {
    // Not as its keys begin: what waits under this name names its user, signed in or not.
    name: `quorvel.shelf.${system}`,
    read,
    setApart,
    withRest,
    keys: (identity) => keysOf(system, form.items, identity),
  }
  const cloud = createCloudTable<T>({
    table: 'system_shelves',
    key: 'user_id,system,id',
    columns: { system },
  })
  const store = createSyncedStore(storage, kind, cloud)
  const { data, get, change } = store

  /** The battle as it was stored last, so that what a tap leaves as it was stays the same record. */
  let known: { text: string | null; battle: B | null } = { text: null, battle: null }

  function battleIn(text: string | null): B | null {
    if (text === known.text) return known.battle
    let battle: B | undefined
    try {
      battle = text ? form.readBattle(JSON.parse(text)) : undefined
    } catch {
      console.warn(`The stored battle of ${system} cannot be read`)
    }
    known = { text, battle: battle ?? null }
    return known.battle
  }

  const newestFirst = remember((items: readonly T[]) =>
    [...items].sort((a, b) => (instant(b.createdAt) || 0) - (instant(a.createdAt) || 0)),
  )

  const viewOf = remember((state: StoreData<T, Extra>): ShelfState<T, B> => {
    const { extras, loaded, trouble, offer } = state
    const items = newestFirst(state.items)
    const battle = battleIn(extras.battle)
    return {
      items,
      battle: battle && items.some(({ id }) => id === form.playedWith(battle)) ? battle : null,
      active: items.find(({ id }) => id === extras.active) ?? items[0],
      loaded,
      trouble,
      offer,
      setApart: state.setApart,
    }
  })

  const view = () => viewOf(data.getState())
  const extrasWith = (next: Partial<Record<Extra, string | null>>) => ({
    extras: { ...data.getState().extras, ...next },
  })

  const battleStore = `${kind.name}.battle`

  function setBattle(battle: B | null): void {
    const text = battle && JSON.stringify(battle)
    known = { text, battle }
    change(extrasWith({ battle: text }))
    const message: BattleMessage = {
      store: battleStore,
      identity: data.getState().identity,
      battle: text,
    }
    tellOtherWindows(message)
  }

  const endWindows = onOtherWindow((message) => {
    const { store: from, identity, battle } = message as BattleMessage
    // The window that tells it has stored it, too.
    if (from === battleStore && identity === data.getState().identity) data.setState(extrasWith({ battle }))
  })

  return {
    data,
    viewOf,
    view,
    get,
    follow: store.follow,
    saved: store.saved,
    stop(): void {
      endWindows()
      store.stop()
    },
    /** While an item is open, what other devices do to it arrives within seconds. */
    watch: store.watch,
    /** Changes the item as it is stored now. The very same record changes nothing. */
    edit: (id: string, next: (item: T) => T) =>
      store.replace(id, (item, updatedAt) => {
        const after = next(item)
        return after === item ? item : { ...after, updatedAt }
      }),
    /** A new item comes into use at once. */
    add: (item: T) => change({ items: [item, ...data.getState().items], ...extrasWith({ active: item.id }) }),
    /** Its battle ends with it. */
    remove(id: string): void {
      const item = get(id)
      const { extras } = data.getState()
      const battle = battleIn(extras.battle)
      if (!item) return
      store.remove(
        item,
        extrasWith({
          active: extras.active === id ? null : extras.active,
          battle: battle && form.playedWith(battle) === id ? null : extras.battle,
        }),
      )
    },
    setActive: (id: string | null) => change(extrasWith({ active: id })),
    setBattle,
    /** Changes the running battle as it is stored now: of two quick taps, both count. */
    editBattle(next: (battle: B) => B): void {
      const { battle } = view()
      const after = battle && next(battle)
      if (after && after !== battle) setBattle(after)
    },
    answerOffer: (yes: boolean) => void store.answerOffer(yes),
    ackSetApart: () => change({ setApart: [] }),
  }
}
