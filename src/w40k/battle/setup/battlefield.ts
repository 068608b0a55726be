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

/** The table that the battle is played on. */

export const playsInArena = (setup: Setup): boolean =>
  playedGameType(setup) === 'kotc' && kotcTableOf(setup.choices.kotcTable) === 'colosseum'

/** Those of the two dispositions; without both, a pairing that was picked by hand shows its own. */
export function layoutsToChoose(setup: Setup, pairing = ''): TerrainLayout[] {
  if (playedGameType(setup) === 'combat-patrol') return layoutsForPatrol()
  const layouts = layoutsForDispositions(myDisposition(setup), opponentDisposition(setup.choices))
  return layouts.length || !pairing ? layouts : layoutsForMatchupKey(pairing)
}

/** A letter that the pairing has no layout for is kept, and its first one is shown. */
export const layoutShown = (layouts: readonly TerrainLayout[], letter: string): TerrainLayout | undefined =>
  layouts.find(({ v }) => v === letter) ?? layouts[0]
