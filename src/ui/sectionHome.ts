import { createContext } from 'react'

/** The home of the game section that a page belongs to; undefined on 40k pages. */
export const SectionHomeContext = createContext<string | undefined>(undefined)
