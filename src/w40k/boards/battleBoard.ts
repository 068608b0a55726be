import { tr } from '@/i18n/tr'
import { KOTC_TYPE } from '@/w40k/lists/formats/kotc'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { ARENA_ASPECT, arenaObjectives } from './arena'
import { arenaSideColours, type SideAccents } from './arenaLook'
import { type ArenaOptions, arenaSvg } from './arenaSvg'
import { layoutAspect } from './boardView'
import { topEdgeOf } from './edgeLabels'
import { terrainLayoutSvg } from './layoutSvg'
import { layoutObjectives, layoutsForDispositions, layoutsForPatrol } from './layouts'
import type { BoardObjective, DeploymentZone, TerrainLayout } from './records'

/** The choices of a battle that decide which board it has. */
export interface BoardSetup {
  gameType?: string
  doubles?: boolean
  /** "other" if King of the Colosseum is played on a normal table instead of in the arena. */
  kotcTable?: string
  myDisposition?: string
  opponentDisposition?: string
  /** Variant of the layout: "A", "B" or "C". */
  terrainLayout?: string
}

interface Board {
  /** Width over height of the picture. */
  aspect: number
  objectives: BoardObjective[]
  /** Draws the picture. */
  svg: () => string
}

interface LayoutBoard extends Board {
  kind: 'layout'
  layout: TerrainLayout
  flipped: boolean
  /** Whose edge is at the top of the picture; undefined if the players sit at its left and right. */
  top?: DeploymentZone['w']
}

export type BattleBoard = LayoutBoard | (Board & { kind: 'arena' })

export interface BoardSideInput extends SideAccents {
  names?: { mine?: string; theirs?: string }
}

/** Colours and labels of the two sides. Empty until there is a defender; until then, boards use their defaults. */
export interface BoardSideStyle {
  attacker?: string
  defender?: string
  attackerLabel?: string
  defenderLabel?: string
}

interface BoardOptions {
  /** Rotates the board by 180°. Ignored for the arena, the board of King of the Colosseum battles. */
  flipped?: boolean
}

export const playsInArena = (battle: BoardSetup | null | undefined): boolean =>
  battle?.gameType === KOTC_TYPE && !battle.doubles && battle.kotcTable !== 'other'

/** The board of a battle; undefined while a player still needs a Force Disposition. */
export function battleBoardFor(
  battle: BoardSetup,
  sides: BoardSideInput,
  { flipped = false }: BoardOptions = {},
): BattleBoard | undefined {
  if (playsInArena(battle)) return arenaBoard(arenaOptsFor(sides))
  const layouts =
    battle.gameType === PATROL_TYPE && !battle.doubles
      ? layoutsForPatrol()
      : layoutsForDispositions(battle.myDisposition, battle.opponentDisposition)
  const wanted = battle.terrainLayout ?? 'A'
  const layout = layouts.find(({ v }) => v === wanted) ?? layouts[0]
  return layout && layoutBoard(layout, { flipped, sides: boardSides(sides) })
}

export function layoutBoard(
  layout: TerrainLayout,
  { flipped = false, sides = {} }: BoardOptions & { sides?: BoardSideStyle } = {},
): BattleBoard {
  return {
    kind: 'layout',
    layout,
    flipped,
    top: topEdgeOf(layout, flipped),
    aspect: layoutAspect(layout),
    objectives: layoutObjectives(layout, { flipped }),
    // Leave out `flipped` if it is false: the options then equal those of a layout drawn with `boardSides` alone, and
    // both share one cached picture.
    svg: () => terrainLayoutSvg(layout, { ...(flipped && { flipped }), ...sides }),
  }
}

export const arenaBoard = (options: ArenaOptions): BattleBoard => ({
  kind: 'arena',
  aspect: ARENA_ASPECT,
  objectives: arenaObjectives(),
  svg: () => arenaSvg(options),
})

export const EDGE_NAME_MAX = 16

/** The label for a player's edge, such as "ANNA’S EDGE"; a fixed text if the player has no name. */
export function edgeName(name: string | undefined, whose: 'me' | 'opponent'): string {
  const letters = [...(name ?? '').trim()]
  if (!letters.length) return whose === 'me' ? tr('YOUR EDGE') : tr('OPPONENT’S EDGE')
  const shown =
    letters.length > EDGE_NAME_MAX
      ? `${letters
          .slice(0, EDGE_NAME_MAX - 1)
          .join('')
          .trimEnd()}…`
      : letters.join('')
  return tr('{name}’S EDGE', { name: shown.toUpperCase() })
}

export function boardSides(input: BoardSideInput): BoardSideStyle {
  if (!input.defender) return {}
  const { attacker, defender } = arenaSideColours(input)
  const mine = edgeName(input.names?.mine, 'me')
  const theirs = edgeName(input.names?.theirs, 'opponent')
  const [attackerLabel, defenderLabel] = input.defender === 'me' ? [theirs, mine] : [mine, theirs]
  return { attacker, defender, attackerLabel, defenderLabel }
}

/** Keep the order of the fields: it is part of the picture's cache key. */
export function arenaOptsFor(input: BoardSideInput): ArenaOptions {
  const { attackerLabel, defenderLabel } = boardSides(input)
  return {
    mode: input.mode,
    ...arenaSideColours(input),
    ...(attackerLabel && defenderLabel && { attackerLabel, defenderLabel }),
  }
}
