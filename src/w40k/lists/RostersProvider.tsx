import { createContext, type ReactNode, use, useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { subscribeToAccount } from '@/account/identity'
import { memoize } from '@/basics/memoize'
import { onTextsChanged } from '@/i18n/content'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { storage } from '@/platform/storage'
import { isConflictCopyOf } from '@/sync/seen'
import { whenLoaded } from '@/sync/whenLoaded'
import { usePageEffect } from '@/ui/pageOpening'
import { useEditionId } from '@/w40k/data/edition'
import type { EditionId } from '@/w40k/data/records'
import { listsElsewhere, listsOf } from '@/w40k/data/registry'
import { onRosterEvent } from './events'
import { shareNewList } from './friendShares'
import { createListStore, type ListData } from './listStore'
import { createListOperations, type ListOperations } from './operations'
import type { Roster } from './records'

export interface RostersState extends ListOperations {
  /** The lists of the current edition. */
  rosters: Roster[]
  /** The lists of every edition. */
  allRosters: Roster[]
  /** Another edition that has lists, if the current one has none. */
  listsElsewhere: { edition: EditionId; count: number } | undefined
  /** True once the lists of the current identity have been read. */
  loaded: boolean
  trouble: ListData['trouble']
  /** The edition's active list, or else its first one, ignoring conflicting versions that were saved separately. */
  activeRoster: Roster | null
  /** The stored id; its list may have been deleted. */
  activeRosterId: string | null
  anonRostersOffer: ListData['offer']
  anonRostersAdopted: number
  /** Names of the copies that keep another device's conflicting edits; cleared once the player has been told. */
  rostersSetApart: readonly string[]
}

/** Created outside React, so it survives when the screens restart after a crash. */
const lists = createListStore(storage)
subscribeToAccount(lists.follow)
const operations = createListOperations(lists)
onRosterEvent(shareNewList)
// Selected values can contain translated texts, so every subscriber is notified when the texts change.
onTextsChanged(() => lists.data.setState({}))

export const whenListsLoaded = (): Promise<void> => whenLoaded(lists.data)

/** What `useRosters` returns while this edition is chosen. */
function viewOf(data: ListData, edition: EditionId): RostersState {
  const rosters = listsOf(data.items, edition)
  const activeRosterId = data.extras[edition]
  // After a conflict between two devices a list exists twice; skip the version that was saved separately.
  const first = () => rosters.find((roster) => !rosters.some((other) => isConflictCopyOf(roster, other)))
  return {
    ...operations,
    rosters,
    allRosters: data.items,
    listsElsewhere: listsElsewhere(data.items, edition),
    loaded: data.loaded,
    trouble: data.trouble,
    activeRoster: rosters.find(({ id }) => id === activeRosterId) ?? first() ?? null,
    activeRosterId,
    anonRostersOffer: data.offer,
    anonRostersAdopted: data.adopted,
    rostersSetApart: data.setApart,
  }
}

/** Caches the view of each state, because many components read it on every change. */
const views = new WeakMap<ListData, { edition: EditionId; view: RostersState }>()

function sharedView(data: ListData, edition: EditionId): RostersState {
  let entry = views.get(data)
  if (entry?.edition !== edition) {
    entry = { edition, view: viewOf(data, edition) }
    views.set(data, entry)
  }
  return entry.view
}

type ReadableLists = Pick<typeof lists.data, 'getState' | 'getInitialState' | 'subscribe'>

const ListsContext = createContext<ReadableLists | null>(null)

export const RostersProvider = ({ children }: { children: ReactNode }) => (
  <ListsContext value={lists.data}>{children}</ListsContext>
)

/** While a list is open, changes from other devices arrive within seconds. */
export function useLiveRosterSync(id: string): void {
  usePageEffect(() => lists.watch(id), [id])
}

/** Subscribers that are notified after the next paint, so that the control that made the change updates first. */
const deferredListeners = new Set<() => void>()

function notifyDeferred() {
  const all = [...deferredListeners]
  deferredListeners.clear()
  for (const tell of all) tell()
}

const deferredLists = memoize(
  (lists: ReadableLists): ReadableLists => ({
    ...lists,
    subscribe(listener) {
      const tell = () => listener(lists.getState(), lists.getState())
      const stop = lists.subscribe(() => {
        if (!deferredListeners.size) afterNextPaint(notifyDeferred)
        deferredListeners.add(tell)
      })
      return () => {
        deferredListeners.delete(tell)
        stop()
      }
    },
  }),
)

/** The lists as one page sees them: frozen while another page covers it. */
function listsOfPage() {
  const waiting = new Set<() => void>()
  let still: ListData | undefined
  const data: ReadableLists = {
    getState: () => still ?? lists.data.getState(),
    getInitialState: lists.data.getInitialState,
    subscribe(listener) {
      const tell = () => listener(data.getState(), data.getState())
      waiting.add(tell)
      const stop = lists.data.subscribe(() => still ?? tell())
      return () => {
        waiting.delete(tell)
        stop()
      }
    },
  }
  const cover = (covered: boolean) => {
    const before = data.getState()
    still = covered ? before : undefined
    if (data.getState() === before) return
    for (const tell of [...waiting]) tell()
    notifyDeferred()
  }
  return { data, cover }
}

/** Keeps a covered page from re-rendering at every change of a list; it catches up once it is visible. */
export function RostersForPageProvider({ covered, children }: { covered: boolean; children: ReactNode }) {
  const [{ data, cover }] = useState(listsOfPage)
  useLayoutEffect(() => cover(covered), [cover, covered])
  return <ListsContext value={data}>{children}</ListsContext>
}

function useShownLists(): ReadableLists {
  const shown = use(ListsContext)
  if (!shown) throw new Error('useRosters must be used within a RostersProvider')
  return shown
}

/** With a selector, the caller re-renders only when the selected value changes. */
export function useRosters(): RostersState
export function useRosters<T>(select: (state: RostersState) => T): T
export function useRosters<T>(select?: (state: RostersState) => T): RostersState | T {
  return useSelected(useShownLists(), (state) => (select ? select(state) : state))
}

/** Like `useRosters`, but re-renders after the next paint, so that the control the player used updates first. */
export function useDeferredRosters<T>(select: (state: RostersState) => T): T {
  return useSelected(deferredLists(useShownLists()), select)
}

function useSelected<T>(shown: ReadableLists, select: (state: RostersState) => T): T {
  const edition = useEditionId()
  return useStore(
    shown,
    useShallow((data: ListData) => select(sharedView(data, edition))),
  )
}
