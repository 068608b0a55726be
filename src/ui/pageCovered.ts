import { createContext } from 'react'
import { createStore } from 'zustand/vanilla'

/** Whether a page is covered by another one, so that it needn't re-render. */
export const createPageCoveredStore = (covered: boolean) => createStore(() => ({ covered }))

/**
 * Holds a store that tells whether the surrounding page is covered by another one. The store object stays the same, so
 * components needn't re-render when a page opens or closes.
 */
export const PageCoveredContext = createContext(createPageCoveredStore(false))
