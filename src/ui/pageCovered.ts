import { createContext } from 'react'

/** Whether another page lies over the one around the reader, which then need not be drawn anew. */
export const PageCovered = createContext(false)
