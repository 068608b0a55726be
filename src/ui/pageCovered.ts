import { createContext } from 'react'
import { createStore } from 'zustand/vanilla'

/** Whether a page is covered by another one, so that it needn't re-render. */
export const createPageCoveredStore = (covered: boolean) => createStore(() => ({ covered }))

/**
 * The state of the surrounding page. The store itself never changes, so that no consumer re-renders when a page opens
 * or closes.
 */
export const PageCoveredContext = createContext(createPageCoveredStore(false))
