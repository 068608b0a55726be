import { createContext } from 'react'
import type { GameSystem } from '@/prefs/gameSystems'

/** Changes the edition of the game that has several. */
export const EditionSwitch = createContext<(edition: NonNullable<GameSystem['edition']>) => void>(() => {})
