import { createContext } from 'react'
import type { GameSystem } from '@/prefs/gameSystems'

/** Changes the edition of the game that has several. */
export const EditionSwitchContext = createContext<(edition: NonNullable<GameSystem['edition']>) => void>(
  () => {},
)
