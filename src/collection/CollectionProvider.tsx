import { createContext, type ReactNode, use, useState } from 'react'
import { subscribeToAccount } from '@/account/identity'
import { storage } from '@/platform/storage'
import { usePageEffect } from '@/ui/pageOpening'
import { useStoreWhileVisible } from '@/ui/useStoreWhileVisible'
import { collectionCloud } from './collectionCloud'
import {
  type CollectionData,
  type CollectionEdit,
  type CollectionStore,
  createCollectionStore,
} from './collectionStore'
import type { Collection } from './records'
import { type FindDatasheet, upgradedCollection } from './savedCollection'

interface CollectionProviderProps {
  /** Loads the 40k datasheets, which are needed to convert the counts of an old collection. */
  datasheets: () => Promise<FindDatasheet>
  children: ReactNode
}

/** Kept outside React, so that it survives a restart of the screens after a crash. */
let store: CollectionStore | undefined

function openStore(datasheets: CollectionProviderProps['datasheets']): CollectionStore {
  if (!store) {
    const upgrade = async (old: Collection) => upgradedCollection(old, await datasheets())
    store = createCollectionStore({ storage, cloud: collectionCloud, upgrade })
    subscribeToAccount(store.follow)
  }
  return store
}

const CollectionContext = createContext<CollectionStore | null>(null)

/** The datasheets are passed in, since the collection can't import any game's data. */
export function CollectionProvider({ datasheets, children }: CollectionProviderProps) {
  const [opened] = useState(() => openStore(datasheets))
  return <CollectionContext value={opened}>{children}</CollectionContext>
}

function useCollectionStore(): CollectionStore {
  const opened = use(CollectionContext)
  if (!opened) throw new Error('useCollection must be used within a CollectionProvider')
  return opened
}

/** Re-renders the component only when the selected value changes. */
export const useCollection = <T,>(select: (state: CollectionData) => T): T =>
  useStoreWhileVisible(useCollectionStore().data, select)

/** For pages that show shelves: while the page is open, changes from other devices arrive within seconds. */
export function useLiveCollectionSync(): void {
  const { watch } = useCollectionStore()
  usePageEffect(() => watch(), [watch])
}

/** Returns the function through which screens change the collection. */
export const useEditCollection = (): ((edit: CollectionEdit) => void) => useCollectionStore().edit

/** Returns the function that accepts or declines models entered while signed out. */
export const useAnswerModelsOffer = (): ((yes: boolean) => Promise<void>) => useCollectionStore().answerOffer
