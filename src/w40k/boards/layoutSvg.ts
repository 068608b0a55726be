/*
 * Turns a terrain layout into one string of SVG. The public entry asks the shared picture cache
 * first, and on a miss a builder settles the colours and the board view and runs helpers that
 * return SVG text. Plates and sculpts also hand back the outlines they drew, and edge labels their
 * boxes. The measures need both to snap their ends and to place their numbers, so they have to be
 * drawn up after these three. The stacking is fixed separately, where the parts are joined, since
 * SVG paints later elements over earlier ones.
 */
import { currentLanguage, tr, trk } from '@/i18n/tr'
import { BOARD_MARGIN, type BoardView, boardView } from './boardView'
import { boardOutline, boardRings, pose } from './castings'
import { edgeLabel } from './edgeLabels'
import { drawMeasures } from './measures'
import { cached } from './pictureCache'
import type {
  DeploymentZone,
  LayoutObjective,
  TerrainLayout,
  TerrainPlate,
  TerrainPlateType,
} from './records'
import { type Point, type Ring, simplifyRing } from './rings'
import { bigText, lift, pointsAttr, rounded, xmlColour } from './svgText'
import { areaIcon, rubble, sculptArt } from './terrainArt'

/**
 * Colours used where the options give none. The keys also serve as the list of names that lookOf
 * reads, so a colour added here becomes an option without further code.
 */
const DEFAULTS = {
  attacker: '#b3362b',
  defender: '#20618a',
  /** Tints of plates with dense and with light terrain. */
  dense: '#2f8172',
  light: '#c9913f',
  board: '#14181d',
  line: '#3a4048',
  text: '#aab2bc',
  pin: '#e8eff7',
  gridMinor: '#6d7a89',
  gridMajor: '#93a2b3',
}

type Look = typeof DEFAULTS

/**
 * The options become part of the cache key through JSON.stringify, so a value that JSON drops,
 * such as a function, would let two different pictures share one entry. The order of properties
 * counts too: the same options in another order are drawn and stored again.
 */
export interface LayoutSvgOptions extends Partial<Look> {
  /** Seen from the other player's side. */
  flipped?: boolean
  /**
   * An empty string counts as a given label; the standard wording replaces only null or undefined.
   */
  attackerLabel?: string
  defenderLabel?: string
}

/** A layout's picture as SVG text. */
export const terrainLayoutSvg = (layout: TerrainLayout, options: LayoutSvgOptions = {}): string =>
  cached(`L:${currentLanguage()}|${layout.id}|${JSON.stringify(options)}`, () =>
    buildLayoutSvg(layout, options),
  )

/**
 * Goes through the keys of DEFAULTS, not those of the options, so flipped and the labels stay out
 * of the look. Defaults and given colours alike pass through xmlColour, because they are put
 * straight into attributes.
 */
function lookOf(options: LayoutSvgOptions): Look {
  const names = Object.keys(DEFAULTS) as (keyof Look)[]
  return Object.fromEntries(names.map((name) => [name, xmlColour(options[name] ?? DEFAULTS[name])])) as Look
}

/**
 * Bypasses the cache, so each call draws anew. The helpers share one view, which turns board
 * coordinates into picture coordinates and applies the flip.
 */
export function buildLayoutSvg(layout: TerrainLayout, options: LayoutSvgOptions = {}): string {
  const look = lookOf(options)
  const view = boardView(layout, options.flipped)
  const plates = drawPlates(layout, view, look)
  const sculpts = drawSculpts(layout, view)
  const labels = drawEdgeLabels(layout, view, look, options)
  // These are picture coordinates, already flipped, because the measures compare them with points
  // that also come from the view. Zone outlines are included so that a measure can end exactly at
  // a zone's corner.
  const measures = drawMeasures(layout.dims, view, look, {
    corners: [...plates.rings, ...sculpts.rings, ...layout.dz.map((zone) => view.ring(zone.p))].flat(),
    objectives: layout.objectives.map(({ x, y }) => view.at(x, y)),
    labels: labels.map(({ box }) => box),
  })
  const icons = (layout.icons ?? []).map(({ k, x, y }) => areaIcon(...view.at(x, y), k))
  // The lines of the measures go under the objectives, but their numbers and start pins come
  // later, so that a marker can't hide them. The first entry opens the svg element that the last
  // one closes.
  return [
    ground(layout, view, look),
    plates.svg,
    sculpts.svg,
    ...icons,
    measures.lines,
    territoryLine(layout, view, look),
    ...layout.objectives.map((objective) => objectiveMark(objective, view, look)),
    measures.chips,
    measures.startPins,
    ...labels.map(({ svg }) => svg),
    '</svg>',
  ].join('')
}

/**
 * The picture stands upright: the board's short side is its width and the long side its height.
 * The shading lies over the grid but under the zones, and the frame comes last so that the zones'
 * strokes don't cover it.
 */
function ground(layout: TerrainLayout, view: BoardView, look: Look): string {
  const { long, short } = view
  // Ids are shared by all SVGs inlined in a page, so the gradient's id is made from the layout's.
  // Dropping everything but letters and digits keeps url(#...) valid: TH-PF-A gives vTHPFA.
  const gradient = `v${layout.id.replace(/[^A-Za-z0-9]/g, '')}`
  // The tag is left open so that each use can add its own paint. The variables shape, circle and
  // path further down work the same way.
  const whole = `<rect x="0" y="0" width="${short}" height="${long}"`
  const stop = (offset: string, colour: string, opacity: string) =>
    `<stop offset="${offset}" stop-color="${colour}" stop-opacity="${opacity}"/>`
  const dashed = (ends: string) =>
    `<line ${ends} stroke="#c9d5e0" stroke-width="0.18" stroke-dasharray="0.45 0.85" opacity="0.85"/>`
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${-BOARD_MARGIN.left} ${-BOARD_MARGIN.top} ${rounded(short + BOARD_MARGIN.across)} ${rounded(long + BOARD_MARGIN.down)}" font-family="sans-serif">`,
    `<defs><radialGradient id="${gradient}" cx="50%" cy="50%" r="70%">`,
    stop('0', '#ffffff', '0.05') + stop('0.6', '#000000', '0') + stop('1', '#000000', '0.32'),
    '</radialGradient></defs>',
    `${whole} fill="${look.board}"/>`,
    gridLines(long, look, (y) => `x1="0" y1="${y}" x2="${short}" y2="${y}"`),
    gridLines(short, look, (x) => `x1="${x}" y1="0" x2="${x}" y2="${long}"`),
    `${whole} fill="url(#${gradient})"/>`,
    ...layout.dz.map((zone) => zoneGround(zone, view, look)),
    dashed(`x1="0" y1="${long / 2}" x2="${short}" y2="${long / 2}"`),
    dashed(`x1="${short / 2}" y1="0" x2="${short / 2}" y2="${long}"`),
    `${whole} fill="none" stroke="${look.line}" stroke-width="0.35"/>`,
  ].join('')
}

/** A line at every inch, a heavier one every 6. */
function gridLines(inches: number, look: Look, ends: (at: number) => string): string {
  let lines = ''
  // Leaves out both ends, where the frame is drawn. A side of 44 gets lines at 1 to 43, with the
  // heavier ones at 6, 12, 18 and so on up to 42.
  for (let at = 1; at < inches; at++) {
    lines +=
      at % 6 === 0
        ? `<line ${ends(at)} stroke="${look.gridMajor}" stroke-width="0.14" opacity="0.9"/>`
        : `<line ${ends(at)} stroke="${look.gridMinor}" stroke-width="0.07" opacity="0.72"/>`
  }
  return lines
}

const colourOf = (side: 'A' | 'D', look: Look) => (side === 'A' ? look.attacker : look.defender)

function zoneGround(zone: DeploymentZone, view: BoardView, look: Look): string {
  const colour = colourOf(zone.w, look)
  const shape = `<polygon points="${pointsAttr(view.ring(zone.p))}"`
  return (
    `${shape} fill="${colour}" fill-opacity="0.26"/>` +
    `${shape} fill="none" stroke="${colour}" stroke-opacity="0.5" stroke-width="0.7"/>` +
    `${shape} fill="none" stroke="${colour}" stroke-width="0.22"/>`
  )
}

/**
 * Returns the labels' boxes along with their SVG text. A side without a zone gets no label, and of
 * several zones of one side the first is labelled.
 */
function drawEdgeLabels(layout: TerrainLayout, view: BoardView, look: Look, options: LayoutSvgOptions) {
  const sides = [
    ['A', options.attackerLabel, trk('ATTACKER EDGE')],
    ['D', options.defenderLabel, trk('DEFENDER EDGE')],
  ] as const
  return sides.flatMap(([side, name, standard]) => {
    const zone = layout.dz.find(({ w }) => w === side)
    if (!zone) return []
    // Lightened for the dark board: lift moves each channel 35% of the way to 255, so the default
    // attacker colour #b3362b becomes #ce7c75.
    const colour = colourOf(side, look)
    return [edgeLabel(zone, view, name ?? tr(standard), lift(colour, 'dark'), look.board)]
  })
}

/**
 * Width and height in inches before rotation. They can't be read off the type names: r10x2 is 2.5
 * deep.
 */
const FOOTPRINTS: Record<TerrainPlateType, readonly [number, number]> = {
  r7x11: [11.5, 7],
  p8x11: [11.8, 7.9],
  r6x4: [6, 4],
  r10x2: [10, 2.5],
  r6x2: [6, 2],
}

/** A rectangle of the size given by the plate's type, used if the plate has no outline. */
function fallbackPlate({ t, x, y, a }: TerrainPlate): Ring {
  const [w, h] = FOOTPRINTS[t] ?? FOOTPRINTS.r6x4
  // The corners are laid around the origin, turned by a and then moved, so x and y are the plate's
  // centre. For an r6x4 at (10, 10) turned by 90 degrees, the corner (-3, -2) ends up at (12, 7).
  const [cos, sin] = [Math.cos((a * Math.PI) / 180), Math.sin((a * Math.PI) / 180)]
  const corners: Ring = [
    [-w / 2, -h / 2],
    [w / 2, -h / 2],
    [w / 2, h / 2],
    [-w / 2, h / 2],
  ]
  return corners.map(([dx, dy]) => [x + dx * cos - dy * sin, y + dx * sin + dy * cos])
}

/**
 * Tries the plate's own slab, then the outline known by its hash, then the plain rectangle; a
 * source is passed over only if it gives null or undefined. The result is in board coordinates, so
 * it still has to go through the view.
 */
export const plateOutline = (plate: TerrainPlate): Ring =>
  plate.slab?.map((point) => pose(plate.m, point)) ??
  boardOutline(plate.hash, plate.m) ??
  fallbackPlate(plate)

/**
 * Tolerance in inches for simplifying outlines. Coordinates are written with two decimals anyway,
 * so a deviation of this size hardly shows.
 */
const FINE = 0.01
const NARROW: readonly TerrainPlateType[] = ['r6x2', 'r10x2']

/**
 * Gathers each layer over all plates before joining them, so that shadows lie beneath every plate.
 * Written plate by plate, a later plate's shadow would darken a neighbour already drawn.
 */
function drawPlates(layout: TerrainLayout, view: BoardView, look: Look) {
  const rings: Ring[] = []
  const layers = { shadows: '', rims: '', fills: '', tops: '' }
  layout.areas.forEach((plate, index) => {
    const ring = view.ring(plateOutline(plate))
    rings.push(ring)
    // Only the drawn polygon is simplified; the measures and the rubble get the full ring.
    const shape = `<polygon points="${pointsAttr(simplifyRing(ring, FINE))}"`
    const tint = plate.light ? look.light : look.dense
    const outline = 'stroke-linejoin="miter" stroke-miterlimit="2"'
    layers.shadows += `${shape} fill="#000000" fill-opacity="0.34" transform="translate(0.26,0.34)"/>`
    // The second polygon hides the grid under the plate.
    layers.rims +=
      `${shape} fill="#dfe8ee" fill-opacity="0.55" transform="translate(-0.13,-0.13)"/>` +
      `${shape} fill="${look.board}"/>`
    layers.fills +=
      `${shape} fill="#5a6470" fill-opacity="0.8"/>` + `${shape} fill="${tint}" fill-opacity="0.16"/>`
    // The key for the rubble joins the layout's id and the plate's index, so it differs between
    // plates of a layout but is the same at every drawing.
    layers.tops +=
      rubble(`${layout.id}#${index}`, ring, NARROW.includes(plate.t) ? 0.7 : 1) +
      `${shape} fill="none" stroke="#000000" stroke-opacity="0.35" stroke-width="0.16" ${outline}/>` +
      `${shape} fill="none" stroke="${tint}" stroke-opacity="0.7" stroke-width="0.1" ${outline} transform="translate(-0.06,-0.06)"/>`
  })
  return { rings, svg: layers.shadows + layers.rims + layers.fills + layers.tops }
}

/**
 * Layers the parts as drawPlates does. One sculpt can have several outlines, and each is drawn and
 * recorded as a ring of its own.
 */
function drawSculpts(layout: TerrainLayout, view: BoardView) {
  const rings: Ring[] = []
  const layers = { shadow: '', base: '', body: '', detail: '' }
  for (const { r, hash, m } of layout.sculpts) {
    for (const boardRing of boardRings(hash, m)) {
      const ring = view.ring(boardRing)
      rings.push(ring)
      const art = sculptArt(simplifyRing(ring, FINE), r)
      layers.shadow += art.shadow
      layers.base += art.base
      layers.body += art.body
      layers.detail += art.detail
    }
  }
  return { rings, svg: layers.shadow + layers.base + layers.body + layers.detail }
}

const LETTERS = { h: 'H', c: 'C', e: 'E' }

function objectiveMark({ k, x: boardX, y: boardY }: LayoutObjective, view: BoardView, look: Look): string {
  const [x, y] = view.at(boardX, boardY)
  const halo = `fill="${look.text}" fill-opacity="0.16"`
  const marker = `fill="${look.board}" stroke="${look.text}" stroke-width="0.3"`
  // A square turned about its centre. The size has to be twice the half: 1.7 goes with 3.4, and
  // the tips then reach about 2.4 from the centre.
  const diamond = (half: number, size: string) =>
    `<rect x="${rounded(x - half)}" y="${rounded(y - half)}" width="${size}" height="${size}" transform="rotate(45 ${rounded(x)} ${rounded(y)})"`
  const circle = `<circle cx="${rounded(x)}" cy="${rounded(y)}"`
  const shapes =
    k === 'e'
      ? `${diamond(2.35, '4.7')} ${halo}/>${diamond(1.7, '3.4')} ${marker}/>`
      : `${circle} r="2.75" ${halo}/>${circle} r="2" ${marker}/>`
  // The y of a text is its baseline, so it is lowered by about half the height of a capital to
  // look centred.
  return shapes + bigText(x, y + 0.85, 2.4, 'bold', look.text, LETTERS[k])
}

function territoryLine({ territory }: TerrainLayout, view: BoardView, look: Look): string {
  if (!territory) return ''
  // Index 0 is falsy, so the first point gets M and the others L. The path has no closing Z, since
  // this is a line and not an area.
  const write = ([x, y]: Point, index: number) => `${index ? 'L' : 'M'}${rounded(x)} ${rounded(y)}`
  const path = `<path d="${view.ring(territory.pts).map(write).join(' ')}" fill="none"`
  // The broad line in the board's colour sets the dashed one off from the terrain it crosses.
  return (
    `${path} stroke="${look.board}" stroke-width="0.5" opacity="0.7"/>` +
    `${path} stroke="#e8eff7" stroke-width="0.2" stroke-dasharray="0.9 0.6" opacity="0.9"/>`
  )
}
