import { createContext } from 'react'

/** The home of the game section around a page; the 40k pages share none. */
export const SectionHomeContext = createContext<string | undefined>(undefined)
