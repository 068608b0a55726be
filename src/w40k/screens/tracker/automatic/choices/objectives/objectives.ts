import { tr, trk } from '@/i18n/tr'
import type { BoardObjective } from '@/w40k/boards/records'
import type { CardChoice } from '@/w40k/data/secondaryCards'

// The objectives of a battle without a board picture, and how any objective is named.

export interface BattlefieldObjective {
  id: string
  label: string
  /** Position as a fraction of the map's width and height, with the enemy's edge at the top. */
  x: number
  y: number
  zone: 'home-opp' | 'nml' | 'home-you'
}

export const BATTLEFIELD_OBJECTIVES: readonly BattlefieldObjective[] = [
  { id: 'home-opp', label: trk('Enemy home objective'), x: 0.5, y: 0.13, zone: 'home-opp' },
  { id: 'nml-left', label: trk('Left objective'), x: 0.24, y: 0.5, zone: 'nml' },
  { id: 'centre', label: trk('Centre objective'), x: 0.5, y: 0.5, zone: 'nml' },
  { id: 'nml-right', label: trk('Right objective'), x: 0.76, y: 0.5, zone: 'nml' },
  { id: 'home-you', label: trk('Your home objective'), x: 0.5, y: 0.87, zone: 'home-you' },
]

export type ObjectiveScope = NonNullable<CardChoice['scope']> | 'enemy'

export function objectiveViable(scope: ObjectiveScope | undefined, { zone }: BattlefieldObjective): boolean {
  if (scope === 'no-mans-land') return zone === 'nml'
  return scope !== 'enemy' || zone !== 'home-you'
}

export function objectiveLabel(id: string | undefined): string {
  const known = BATTLEFIELD_OBJECTIVES.find((objective) => objective.id === id)
  return known ? tr(known.label) : (id ?? '')
}

const KINDS: Partial<Record<string, string>> = { h: trk('Home objective'), c: trk('Centre objective') }

function placeOf({ leftPct, topPct }: BoardObjective): string {
  const vertical = (topPct < 40 && tr('top')) || (topPct > 60 && tr('bottom'))
  const horizontal = (leftPct < 40 && tr('left')) || (leftPct > 60 && tr('right'))
  return [vertical, horizontal].filter(Boolean).join(' ') || tr('centre')
}

/** Names an objective of a board by its place: "Home objective (top)". */
export function guardianObjectiveLabel(id: string, board: readonly BoardObjective[] = []): string {
  const placed = board.find((objective) => objective.id === id)
  if (!placed || BATTLEFIELD_OBJECTIVES.some((objective) => objective.id === id)) return objectiveLabel(id)
  return `${tr(KINDS[placed.kind] ?? 'Objective')} (${placeOf(placed)})`
}
