import { createContext } from 'react'
import type { GameSystem } from '@/prefs/gameSystems'

/** Switches to another edition of 40k. */
export const EditionSwitchContext = createContext<(edition: NonNullable<GameSystem['edition']>) => void>(
  () => {},
)
