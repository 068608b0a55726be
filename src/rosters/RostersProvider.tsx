import { createContext, type ReactNode, use, useEffect } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useAuth } from '@/backend/AuthProvider'
import { useEditionId } from '@/data/edition'
import type { EditionId } from '@/data/records'
import { listsElsewhere, listsOf } from '@/data/registry'
import { storage } from '@/platform/storage'
import { createListStore, type ListData } from './listStore'
import { type ListOperations, listOperations } from './operations'
import type { Roster } from './records'

export interface RostersState extends ListOperations {
  /** The lists of the current edition. */
  rosters: Roster[]
  /** Those of every edition. */
  allRosters: Roster[]
  /** Where the lists are when the current edition has none. */
  listsElsewhere: { edition: EditionId; count: number } | undefined
  /** True once the lists of the current identity have been read. */
  loaded: boolean
  /** The edition's active list, else its first. */
  activeRoster: Roster | null
  /** As stored; the list may be gone. */
  activeRosterId: string | null
  anonRostersOffer: ListData['offer']
  anonRostersAdopted: number
}

/** One for the life of the app: it outlives a new start of the screens after a crash. */
const lists = createListStore(storage)
const OPERATIONS: Record<EditionId, ListOperations> = {
  '11e': listOperations(lists, '11e'),
  '10e': listOperations(lists, '10e'),
}

/** The lists as one edition shows them. */
function viewOf(data: ListData, edition: EditionId): RostersState {
  const rosters = listsOf(data.rosters, edition)
  const activeRosterId = data.active[edition]
  return {
    ...OPERATIONS[edition],
    rosters,
    allRosters: data.rosters,
    listsElsewhere: listsElsewhere(data.rosters, edition),
    loaded: data.loaded,
    activeRoster: rosters.find(({ id }) => id === activeRosterId) ?? rosters[0] ?? null,
    activeRosterId,
    anonRostersOffer: data.offer,
    anonRostersAdopted: data.adopted,
  }
}

/** Many components look at each change; they share one view of it. */
let latest: { data: ListData; edition: EditionId; view: RostersState } | undefined

function sharedView(data: ListData, edition: EditionId): RostersState {
  if (latest?.data !== data || latest.edition !== edition)
    latest = { data, edition, view: viewOf(data, edition) }
  return latest.view
}

const Provided = createContext(false)

export function RostersProvider({ children }: { children: ReactNode }) {
  const { identity, user } = useAuth()
  const userId = user?.id ?? null
  useEffect(() => lists.follow(identity, userId), [identity, userId])
  return <Provided value={true}>{children}</Provided>
}

/** With a selector, the caller is redrawn only when what it selects changes. */
export function useRosters(): RostersState
export function useRosters<T>(select: (state: RostersState) => T): T
export function useRosters<T>(select?: (state: RostersState) => T): RostersState | T {
  if (!use(Provided)) throw new Error('useRosters must be used within a RostersProvider')
  const edition = useEditionId()
  return useStore(
    lists.data,
    useShallow((data: ListData) => {
      const view = sharedView(data, edition)
      return select ? select(view) : view
    }),
  )
}
