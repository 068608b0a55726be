/*
 * Finds layouts through their ids, which are made of two disposition codes and a variant joined by
 * hyphens. Names are first turned into codes, then compared with the ids in both orders, and the
 * hits are sorted by variant; the list of matchups takes the same ids apart. Patrol layouts have
 * their own source and skip the comparison. Objective positions are worked out with the margins
 * used for the picture, so that they fit over it.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { canonDisposition, type Disposition } from '@/w40k/data/missions'
import { BOARD_MARGIN, boardOf } from './boardView'
import { patrolLayouts, terrainLayoutIds, terrainLayouts } from './layoutData'
import type { BoardObjective, ObjectiveKind, TerrainLayout } from './records'

// Finds the layouts for a pairing of dispositions, and the positions of their objectives.

export const DISPOSITION_CODE: Readonly<Record<Disposition, string>> = {
  'Take and Hold': 'TH',
  'Purge the Foe': 'PF',
  Disruption: 'DI',
  Reconnaissance: 'RE',
  'Priority Assets': 'PA',
}

/**
 * Built from DISPOSITION_CODE so that the two stay in step. The codes have to be unique, or a
 * later name would replace an earlier one.
 */
const NAMES = new Map(Object.entries(DISPOSITION_CODE).map(([name, code]) => [code, name]))

export const dispositionName = (code: string): string => NAMES.get(code) ?? code

/**
 * Text for which no name is found is passed on unchanged, so a code such as TH works too, and
 * unknown text just matches no layout.
 */
function codeOf(disposition: string): string {
  const name = canonDisposition(disposition)
  return name ? DISPOSITION_CODE[name] : disposition
}

/**
 * Sorts a copy, because sort works in place and the list belongs to the caller.
 */
const byVariant = (layouts: readonly TerrainLayout[]): TerrainLayout[] =>
  [...layouts].sort((a, b) => (a.v < b.v ? -1 : a.v > b.v ? 1 : 0))

function layoutsOf(first: string | undefined, second: string | undefined): TerrainLayout[] {
  const ids = terrainLayoutIds().filter((id) => {
    // TH-PF-A gives TH and PF; the variant is ignored here, so one pairing can yield several
    // layouts.
    const [one, other] = id.split('-')
    return (one === first && other === second) || (one === second && other === first)
  })
  return byVariant(terrainLayouts(ids))
}

/** The layouts for two dispositions, given as names or codes in either order. */
export const layoutsForDispositions = (first?: string, second?: string): TerrainLayout[] =>
  first && second ? layoutsOf(codeOf(first), codeOf(second)) : []

/** The layouts for a pairing, given as a key such as "TH-PF". */
export function layoutsForMatchupKey(key: string): TerrainLayout[] {
  const [first, second] = key.split('-')
  return layoutsOf(first, second)
}

export const layoutsForPatrol = (): TerrainLayout[] => byVariant(patrolLayouts())

export interface LayoutMatchup {
  key: string
  label: string
  m: TerrainLayout['m']
}

export function allMatchups(): LayoutMatchup[] {
  // Cuts at the last hyphen, so TH-PF-A and TH-PF-B both become TH-PF, which the set keeps once.
  const keys = new Set(terrainLayoutIds().map((id) => id.slice(0, id.lastIndexOf('-'))))
  return [...keys].map((key) => {
    const m = key.split('-') as [string, string]
    const [first, second] = m.map((code) => tg(dispositionName(code)))
    const label =
      m[0] === m[1]
        ? tr('{dispositionName} (mirror)', { dispositionName: first })
        : tr('{dispositionName} vs {dispositionName2}', { dispositionName: first, dispositionName2: second })
    return { key, label, m }
  })
}

export function randomLayoutVariant(
  layouts: readonly TerrainLayout[],
  random: () => number = Math.random,
): TerrainLayout['v'] | undefined {
  // With three layouts, 0.5 gives index 1. The limits below keep a result of 1 from random inside
  // the list; an empty list ends at index 0, finds nothing and gives undefined.
  const index = Math.floor(random() * layouts.length)
  return layouts[Math.max(0, Math.min(index, layouts.length - 1))]?.v
}

/** Where the objectives lie over the layout's picture. */
export function layoutObjectives(
  layout: TerrainLayout,
  { flipped = false }: { flipped?: boolean } = {},
): BoardObjective[] {
  // In the upright picture y runs across and x runs down. Flipping mirrors both: on a 60 by 44
  // board, the point (10, 12) moves to (50, 32). The margins are added because the percentages
  // refer to the whole picture.
  const [long, short] = boardOf(layout)
  return layout.objectives.map(({ id, k, x, y }) => ({
    id,
    kind: k,
    leftPct: (((flipped ? short - y : y) + BOARD_MARGIN.left) / (short + BOARD_MARGIN.across)) * 100,
    topPct: (((flipped ? long - x : x) + BOARD_MARGIN.top) / (long + BOARD_MARGIN.down)) * 100,
  }))
}

/**
 * Any text but h gives true, even an unknown kind. The odd type accepts every string while editors
 * still suggest the known kinds.
 */
export const isNoMansLandObjective = (kind: ObjectiveKind | (string & {})): boolean => kind !== 'h'
