import { createContext } from 'react'
import { createStore } from 'zustand/vanilla'

/** Whether another page lies over one, which then need not be drawn anew. */
export const createCover = (covered: boolean) => createStore(() => ({ covered }))

/** That of the page around the reader. It stays the same one, so that no reader is drawn anew for a page that comes or goes. */
export const PageCover = createContext(createCover(false))
