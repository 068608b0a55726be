import {
  layoutsForDispositions,
  layoutsForMatchupKey,
  layoutsForPatrol,
  type TerrainLayout,
} from '@/w40k/boards'
import { kotcTableOf } from '../rules/formats/kotcBattle'
import { myDisposition } from './missions'
import { opponentDisposition } from './opponent'
import { playedGameType, type Setup } from './setup'

// Finds where the battle is played: in the arena or on a terrain layout.

export const playsInArena = (setup: Setup): boolean =>
  playedGameType(setup) === 'kotc' && kotcTableOf(setup.choices.kotcTable) === 'colosseum'

/**
 * Terrain layouts to choose from. `pairing`: two dispositions such as "TH-PF", used until both players' own are known.
 */
export function layoutsToChoose(setup: Setup, pairing = ''): TerrainLayout[] {
  if (playedGameType(setup) === 'combat-patrol') return layoutsForPatrol()
  const layouts = layoutsForDispositions(myDisposition(setup), opponentDisposition(setup.choices))
  return layouts.length || !pairing ? layouts : layoutsForMatchupKey(pairing)
}

/** The layout with the chosen letter, or the first one if the pairing has none with that letter. */
export const layoutShown = (layouts: readonly TerrainLayout[], letter: string): TerrainLayout | undefined =>
  layouts.find(({ v }) => v === letter) ?? layouts[0]
