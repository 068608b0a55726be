import { createContext, use } from 'react'
import { tg } from '@/i18n/content'

/** Translates names and texts of the game whose pages are around: `tg`, unless it has its own. */
export const GameTextContext = createContext(tg)

export const useGameText = () => use(GameTextContext)
