import { createContext } from 'react'

/** The sheet stands beside a list, not on a page of its own. */
export const EmbeddedContext = createContext(false)
