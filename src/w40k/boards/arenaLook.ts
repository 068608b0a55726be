import { accentsTooClose } from '@/theme/opponentAccent'
import { pictureCache } from './pictureCache'

export const ARENA_ATTACKER = '#b3362b'
export const ARENA_DEFENDER = '#20618a'

export const ARENA_PALETTE = {
  dark: {
    board: '#14181d',
    line: '#3a4048',
    text: '#aab2bc',
    bright: '#e8eff7',
    gridMinor: '#6d7a89',
    gridMajor: '#93a2b3',
    slab: '#5a6470',
    floor: '#c9a46e',
    floorIn: 0.06,
    floorOut: 0.17,
    rim: '#dfe8ee',
    neutral: '#8796a8',
    dense: '#2f8172',
  },
  light: {
    board: '#e7ecf2',
    line: '#9aa7b6',
    text: '#46536a',
    bright: '#0d1420',
    gridMinor: '#c2ccd8',
    gridMajor: '#97a6b8',
    slab: '#a3aebb',
    floor: '#b88a4c',
    floorIn: 0.06,
    floorOut: 0.15,
    rim: '#ffffff',
    neutral: '#6b7a8d',
    dense: '#2f8172',
  },
}

/** Upper floors of ruins, seen from above. */
export const UPPER_FLOOR_COLOURS = { dark: '#6f7a87', light: '#c7d0da' }

export const lookOf = (mode?: string): 'dark' | 'light' => (mode === 'light' ? 'light' : 'dark')

export const accentsClash = accentsTooClose

export interface SideAccents {
  /** The players' accent colours, as the page shows them. */
  mine: string
  theirs: string
  defender?: 'me' | 'opponent'
  mode?: string
}

/** The colours of both sides of a board. If they look alike, the opponent's is replaced. */
export function arenaSideColours({ mine, theirs, defender, mode }: SideAccents): {
  attacker: string
  defender: string
} {
  if (!defender) return { attacker: ARENA_ATTACKER, defender: ARENA_DEFENDER }
  // Colours that can replace the opponent's. One isn't enough, since some factions are as grey as the neutral colour.
  const spare = [ARENA_PALETTE[lookOf(mode)].neutral, ARENA_ATTACKER]
  const opponent = accentsClash(mine, theirs) ? spare.find((colour) => !accentsClash(mine, colour)) : theirs
  const other = opponent ?? ARENA_ATTACKER
  return defender === 'me' ? { attacker: other, defender: mine } : { attacker: mine, defender: other }
}

/** Caches the pictures of the arena and of its legend. */
export const cachedArena = pictureCache(6, false)
