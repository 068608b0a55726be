import type { ReactNode } from 'react'
import { useKillTeam } from '../../lists/rosters'

/** Around all pages of the game: the player's rosters are read as soon as one of them opens. */
export function KillTeamSection({ children }: { children: ReactNode }) {
  useKillTeam(({ loaded }) => loaded)
  return children
}
