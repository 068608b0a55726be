// Writes src/w40k/boards/data: the battlefields that the app carries, and the outlines of their terrain.
//
//     npx tsx --tsconfig tools/tsconfig.json tools/boards/build.ts LAYOUTS
//
// LAYOUTS is a JSON file of printed layouts (`source.ts` tells its form). They are taken from the community data set
// "40kdc" (CC BY 4.0). Outlines of pieces are drawn here.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { TerrainCasting, TerrainLayout, TerrainPlateType } from '@/w40k/boards/records'
import { type LayoutContext, layoutOf } from './layout'
import { PATROL_DEPLOYMENTS, PATROL_MAPS, PATROL_TERRAIN_PARTS } from './patrolMaps'
import { type Piece, terrainPartPieces, terrainPlatePiece } from './pieces'
import type { PrintedLayouts } from './source'

const DATA = join(import.meta.dirname, '../../src/w40k/boards/data')

/** Details read off the printed cards, by the layout's id. */
const KNOWN: Record<string, LayoutContext['known']> = {
  'TH-TH-A': { page: 9, centre: [29.98, 22.02] },
  'TH-TH-B': { page: 10 },
  'TH-TH-C': { page: 11 },
}

const [file] = process.argv.slice(2)
if (!file) throw new Error('Name the file of printed layouts.')
const source = JSON.parse(readFileSync(file, 'utf8')) as PrintedLayouts

const plates = new Map(
  Object.entries(source.plateClasses).map(([name, shape]) => [
    name,
    terrainPlatePiece(name as TerrainPlateType, shape),
  ]),
)
const parts = new Map(
  Object.entries(source.partKinds).map(([kind, shape]) => [kind, terrainPartPieces(kind, shape)]),
)
const plate: LayoutContext['plate'] = (printed) => plates.get(printed.class)!

/** The outlines of terrain pieces, by hash. Write `castings.json` before the layouts, since `layoutOf` reads it. */
const castingsOf = (pieces: Iterable<Piece>) =>
  Object.fromEntries([...pieces].map(({ hash, casting }) => [hash, casting]))
writeCastings(
  'castings',
  'Plates, ruins and obstacles',
  castingsOf([...plates.values(), ...[...parts.values()].flat()]),
)

const patrolPieces: Piece[] = []
/**
 * Gives every wall and obstacle on the Combat Patrol maps an outline of its own, except for ruins ("AB"), which look
 * the same on all maps.
 */
function patrolParts(kind: string): Piece[] {
  if (/^[A-Z]{2}$/.test(kind)) return parts.get(kind)!
  const made = terrainPartPieces(
    kind,
    (PATROL_TERRAIN_PARTS[kind] ?? source.partKinds[kind])!,
    ` ${patrolPieces.length + 1}`,
  )
  patrolPieces.push(...made)
  return made
}

writeLayouts(
  'layouts',
  source.layouts.map((printed) =>
    layoutOf(printed, {
      board: source.board,
      deployment: source.deployments[printed.deployment]!,
      plate,
      parts: (kind) => parts.get(kind)!,
      known: KNOWN[printed.id],
    }),
  ),
)
writeLayouts(
  'patrolLayouts',
  PATROL_MAPS.map((printed) =>
    layoutOf(printed, {
      board: [44, 30],
      deployment: PATROL_DEPLOYMENTS[printed.id]!,
      plate,
      parts: patrolParts,
    }),
  ),
)
writeCastings('patrolPieces', 'Walls and obstacles of the Combat Patrol maps', castingsOf(patrolPieces))

function writeCastings(name: string, note: string, castings: Record<string, TerrainCasting>) {
  const rows = Object.entries(castings).map(([hash, casting]) => `"${hash}": ${JSON.stringify(casting)}`)
  writeFileSync(join(DATA, `${name}.json`), `{"note": "${note}", "castings": {\n${rows.join(',\n')}\n}}\n`)
}

/** Writes each layout as a JSON string, so that the app parses only those that it shows. */
function writeLayouts(name: string, layouts: readonly TerrainLayout[]) {
  const rows = layouts.map((layout) => `"${layout.id}": ${JSON.stringify(JSON.stringify(layout))}`)
  writeFileSync(join(DATA, `${name}.json`), `{\n${rows.join(',\n')}\n}\n`)
}
