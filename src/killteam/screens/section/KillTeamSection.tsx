import type { ReactNode } from 'react'
import { useKillTeam } from '../../lists/rosters'

/** Wraps all pages of the game: the player's rosters are loaded as soon as one of them opens. */
export function KillTeamSection({ children }: { children: ReactNode }) {
  useKillTeam(({ loaded }) => loaded)
  return children
}
