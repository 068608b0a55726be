/*
 * Draws the arena map as one SVG string. The options become a Scene holding geometry, palette,
 * shading and the two sides, and each drawing function turns that into a piece of markup. The
 * pieces are joined in paint order, since SVG has no other depth: ground, plates, terrain,
 * objectives, rulers, labels. Coordinates are inches from the board's top left corner, with y
 * growing downwards. The root tag is opened by ground and closed at the end of buildArenaSvg, so
 * no piece stands alone as a picture.
 */
import { currentLanguage, tr } from '@/i18n/tr'
import {
  ARENA,
  ARENA_VIEW,
  ARENA_WALLS,
  type ArenaGeometry,
  type ArenaObjectivePoint,
  type ArenaPieces,
  type ArenaSide,
  arenaObjectivePoints,
  arenaPieces,
  gapAngle,
  halfDisc,
  polar,
  toRadians,
} from './arena'
import {
  ARENA_ATTACKER,
  ARENA_DEFENDER,
  ARENA_PALETTE,
  cachedArena,
  lookOf,
  UPPER_FLOOR_COLOURS,
} from './arenaLook'
import type { Ring } from './rings'
import { bigText, fitEdgeLabel, lift, pointsAttr, rounded, xmlColour, xmlText } from './svgText'
import { rubble, sculptArt, WALL_BAR_COLOUR } from './terrainArt'

/**
 * All fields are optional. Missing colours fall back to the default pair, missing labels to
 * translated ones.
 */
export interface ArenaOptions {
  mode?: string
  attacker?: string
  defender?: string
  attackerLabel?: string
  defenderLabel?: string
}

/**
 * The key holds the options as JSON, so a field set to undefined counts as absent, while the same
 * fields in another order make a second entry. The geometry isn't in the key: only the default
 * arena may be cached here, and another one has to go to buildArenaSvg directly.
 */
export const arenaSvg = (options: ArenaOptions = {}): string =>
  cachedArena(`${currentLanguage()}|${JSON.stringify(options)}`, () => buildArenaSvg(options))

const SHADE: Record<'dark' | 'light', Shade> = {
  dark: {
    shadow: 1,
    glow: 0.05,
    rim: 0.34,
    centre: 0.12,
    midline: '#c9d5e0',
    ruler: '#e8eff7',
    ink: ARENA_PALETTE.dark.text,
  },
  light: {
    shadow: 0.6,
    glow: 0.25,
    rim: 0.1,
    centre: 0.16,
    midline: '#55647a',
    ruler: '#1d2735',
    ink: '#3a475a',
  },
}

interface Shade {
  /** How strong shadows are. */
  shadow: number
  /** The vignette: how strongly the middle is lightened and the rim darkened. */
  glow: number
  /**
   * Opacity of the black at the outer stop of the vignette.
   */
  rim: number
  /**
   * Fill opacity of the floor-coloured disc in the middle of the board.
   */
  centre: number
  midline: string
  ruler: string
  /** Colour of objectives that belong to neither side. */
  ink: string
}

/**
 * Everything the drawing functions share. It is built once for each picture and only read
 * afterwards.
 */
interface Scene {
  arena: ArenaGeometry
  look: 'dark' | 'light'
  palette: typeof ARENA_PALETTE.dark
  shade: Shade
  /**
   * Colours have already been through xmlColour and can go straight into attributes. Labels are
   * still raw text and must be escaped where they are written.
   */
  sides: Record<ArenaSide, { colour: string; label: string }>
}

export function buildArenaSvg(options: ArenaOptions, arena: ArenaGeometry = ARENA): string {
  const look = lookOf(options.mode)
  const scene: Scene = {
    arena,
    look,
    palette: ARENA_PALETTE[look],
    shade: SHADE[look],
    sides: {
      A: {
        colour: xmlColour(options.attacker ?? ARENA_ATTACKER),
        label: options.attackerLabel ?? tr('ATTACKER EDGE'),
      },
      D: {
        colour: xmlColour(options.defender ?? ARENA_DEFENDER),
        label: options.defenderLabel ?? tr('DEFENDER EDGE'),
      },
    },
  }
  const pieces = arenaPieces(arena)
  const objectives = arenaObjectivePoints(arena)
  // Halos are painted in two rounds. The central one goes beneath plates and terrain, the others
  // on top of the terrain, where a wall would otherwise cover part of them.
  const halos = (wanted: (objective: ArenaObjectivePoint) => boolean) =>
    objectives.filter(wanted).map((objective) => halo(objective, scene))
  const terrain = drawTerrain(pieces, scene)
  // The order of this list is the depth of the picture. Gap bars lie over the terrain shadows but
  // under the wall bases, ticks lie between the wall bodies and their details, and the markers
  // follow the halos so that their letters stay readable.
  return [
    ground(scene),
    centreRing(scene),
    ...halos(({ kind }) => kind === 'c'),
    plates(pieces, scene),
    ...pieces.footprints.map((footprint) => footprintDetail(footprint, scene)),
    ...pieces.ruins.map((ruin) => ruinDetail(ruin, scene)),
    terrain.shadow,
    ...pieces.gaps.map(({ ring }) => gapBar(ring)),
    terrain.base,
    terrain.body,
    wallTicks(scene),
    terrain.detail,
    ...halos(({ kind }) => kind !== 'c'),
    zoneRulers(scene),
    ...objectives.map((objective) => marker(objective, scene)),
    sideLabel('A', -1, scene),
    sideLabel('D', arena.size + 2.4, scene),
    '</svg>',
  ].join('')
}

/**
 * Scales an opacity. Rounding to four decimals removes floating-point noise, and the trip through
 * Number drops trailing zeros: 0.32 at a share of 0.6 gives 0.192, not 0.1920.
 */
const part = (opacity: number, share: number) => String(Number((opacity * share).toFixed(4)))

/**
 * Without an opacity the fill is opaque, but an opacity of 0 is still written. The last parameter
 * is an offset such as '0.2,0.26', used for shadows and bright edges.
 */
const polygon = (ring: Ring, fill: string, opacity?: string | number, moved?: string) =>
  `<polygon points="${pointsAttr(ring)}" fill="${fill}"${opacity === undefined ? '' : ` fill-opacity="${opacity}"`}${moved ? ` transform="translate(${moved})"` : ''}/>`

const outline = (ring: Ring, colour: string, opacity: number, width: number, more = '') =>
  `<polygon points="${pointsAttr(ring)}" fill="none" stroke="${colour}" stroke-opacity="${opacity}" stroke-width="${width}"${more}/>`

/**
 * Uses c for both axes, so it only suits circles around the centre of the square board. Elsewhere
 * disc takes x and y.
 */
const circle = (c: number, r: number, look: string) =>
  `<circle cx="${rounded(c)}" cy="${rounded(c)}" r="${rounded(r)}" ${look}/>`

const line = (x1: number, y1: number, x2: number, y2: number, look: string) =>
  `<line x1="${rounded(x1)}" y1="${rounded(y1)}" x2="${rounded(x2)}" y2="${rounded(y2)}" ${look}/>`

const faint = (colour: string, opacity: number, width: number) =>
  `stroke="${colour}" stroke-opacity="${opacity}" stroke-width="${width}"`

const band = (size: number, y: number, height: number, fill: string, opacity?: number) =>
  `<rect x="0" y="${rounded(y)}" width="${size}" height="${rounded(height)}" fill="${fill}"${opacity === undefined ? '' : ` fill-opacity="${opacity}"`}/>`

function ground({ arena, palette, shade, sides }: Scene): string {
  const { size, zone, wallRadius } = arena
  const c = size / 2
  const stop = (offset: number, colour: string, opacity: string | number) =>
    `<stop offset="${offset}" stop-color="${colour}" stop-opacity="${opacity}"/>`
  // Lines run from 1 to size - 1, as the frame drawn last marks the edges. Those at 6, 12, 18 and
  // so on use the heavier look.
  const grid = Array.from({ length: size - 1 }, (_, index) => {
    const at = index + 1
    const look =
      at % 6 === 0
        ? `stroke="${palette.gridMajor}" stroke-width="0.13" opacity="0.85"`
        : `stroke="${palette.gridMinor}" stroke-width="0.06" opacity="0.6"`
    return line(0, at, size, at, look) + line(at, 0, at, size, look)
  })
  // Band and boundary are passed separately because the boundary is the lower edge of side A's
  // zone but the upper edge of side D's. With a zone of 8, A's band starts at 0 and its boundary
  // is at 8, while D's both lie at size - 8. The boundary is drawn twice, a wide faint stroke
  // under a thin solid one.
  const zoneBand = (colour: string, top: number, boundary: number) =>
    band(size, top, zone, colour, 0.24) +
    line(0, boundary, size, boundary, faint(colour, 0.45, 0.6)) +
    line(0, boundary, size, boundary, `stroke="${colour}" stroke-width="0.2"`)
  const { x, y, width, height } = ARENA_VIEW
  // The vignette is laid over the grid so that it shades the lines too. The side tints and zones
  // come after it and keep their strength towards the rim.
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${x} ${y} ${width} ${height}" font-family="sans-serif">`,
    '<defs><radialGradient id="kv" cx="50%" cy="50%" r="72%">',
    stop(0, '#ffffff', shade.glow) + stop(0.62, '#000000', 0) + stop(1, '#000000', shade.rim),
    '</radialGradient><radialGradient id="kf" cx="50%" cy="50%" r="50%">',
    stop(0, palette.floor, palette.floorIn),
    stop(0.82, palette.floor, part(palette.floorOut, 0.8)),
    stop(1, palette.floor, palette.floorOut),
    '</radialGradient></defs>',
    band(size, 0, size, palette.board),
    ...grid,
    band(size, 0, size, 'url(#kv)'),
    band(size, 0, c, sides.A.colour, 0.05),
    band(size, c, c, sides.D.colour, 0.05),
    zoneBand(sides.A.colour, 0, zone),
    zoneBand(sides.D.colour, size - zone, size - zone),
    circle(c, wallRadius - arena.wallThick / 2, 'fill="url(#kf)"'),
    circle(c, wallRadius, `fill="none" ${faint(palette.text, 0.28, 0.12)} stroke-dasharray="0.35 0.55"`),
    line(
      0,
      c,
      size,
      c,
      `stroke="${shade.midline}" stroke-width="0.16" stroke-dasharray="0.45 0.85" opacity="0.8"`,
    ),
    `<rect x="0" y="0" width="${size}" height="${size}" fill="none" stroke="${palette.line}" stroke-width="0.3"/>`,
  ].join('')
}

function centreRing({ arena, palette, shade }: Scene): string {
  const [c, r] = [arena.size / 2, arena.centre]
  // Sixteen spokes at 22.5 degrees make a full turn. They start at the inner circle, 0.4 of the
  // radius, and leave the middle free for the objective.
  const spokes = Array.from({ length: 16 }, (_, k) =>
    line(...polar(c, r * 0.4, k * 22.5), ...polar(c, r, k * 22.5), faint(palette.text, 0.14, 0.05)),
  )
  return [
    circle(c, r, `fill="${palette.floor}" fill-opacity="${shade.centre}"`),
    circle(c, r * 0.7, `fill="none" ${faint(palette.text, 0.22, 0.06)}`),
    circle(c, r * 0.4, `fill="none" ${faint(palette.text, 0.22, 0.06)}`),
    ...spokes,
    circle(c, r, `fill="none" ${faint(palette.text, 0.55, 0.12)}`),
  ].join('')
}

/** Draws the raised plates below objectives and ruins. Shadows come first, so that none falls on another plate. */
function plates({ footprints, ruins }: ArenaPieces, { palette, shade, sides }: Scene): string {
  // Shadows are moved down and right, bright edges up and left, as if lit from the top left. The
  // opaque polygon in the board colour then hides all but the offset rim and blocks the grid and
  // zone tint, which would otherwise show through the translucent slab above it.
  return [
    ...footprints.map(({ ring }) => polygon(ring, '#000000', part(0.3, shade.shadow), '0.2,0.26')),
    ...ruins.map(({ plate }) => polygon(plate, '#000000', part(0.34, shade.shadow), '0.26,0.34')),
    ...footprints.map(
      ({ ring }) => polygon(ring, palette.rim, 0.5, '-0.1,-0.1') + polygon(ring, palette.board),
    ),
    ...ruins.map(
      ({ plate }) => polygon(plate, palette.rim, 0.55, '-0.13,-0.13') + polygon(plate, palette.board),
    ),
    ...footprints.map(
      ({ ring, side }) =>
        polygon(ring, palette.slab, 0.78) +
        polygon(ring, side ? sides[side].colour : palette.text, side ? 0.3 : 0.14),
    ),
    ...ruins.map(({ plate }) => polygon(plate, palette.slab, 0.8) + polygon(plate, palette.dense, 0.16)),
  ].join('')
}

function footprintDetail(
  { ring, mid, side }: ArenaPieces['footprints'][number],
  { arena, palette, sides }: Scene,
): string {
  const c = arena.size / 2
  // The half disc stands on the outer face of the wall, so its centre lies half a wall thickness
  // beyond the wall's middle radius.
  const foot = arena.wallRadius + arena.wallThick / 2
  const [x, y] = polar(c, foot, mid)
  // Two smaller copies of the footprint's curve, at about two thirds and one third of its radius.
  const arcs = [0.66, 0.33].map(
    (share) =>
      `<polyline points="${pointsAttr(halfDisc(c, foot, mid, arena.footprint * share))}" fill="none" ${faint('#000000', 0.22, 0.06)}/>`,
  )
  // Five rays fan out around the direction of mid. They begin at the inner arc, not at the wall,
  // and end at the footprint's full radius.
  const rays = [-60, -30, 0, 30, 60].map((turn) => {
    const [dx, dy] = [Math.cos(toRadians(mid + turn)), Math.sin(toRadians(mid + turn))]
    const [from, to] = [arena.footprint * 0.33, arena.footprint]
    return line(x + dx * from, y + dy * from, x + dx * to, y + dy * to, faint('#000000', 0.18, 0.05))
  })
  const round = ' stroke-linejoin="round"'
  return [
    ...arcs,
    ...rays,
    outline(ring, '#000000', 0.35, 0.14, round),
    outline(
      ring,
      side ? sides[side].colour : palette.text,
      0.85,
      0.1,
      `${round} transform="translate(-0.05,-0.05)"`,
    ),
  ].join('')
}

/**
 * Joints between floorboards, 0.45 apart. The first is one step in from the left, and none falls
 * on the right edge: from 0 to 1.5 they are at 0.45, 0.9 and 1.35. A floor no wider than one step
 * gets none.
 */
export const planks = (left: number, right: number, top: number, bottom: number): string => {
  let drawn = ''
  for (let x = left + 0.45; x < right; x += 0.45) {
    drawn += line(x, top, x, bottom, faint('#000000', 0.2, 0.05))
  }
  return drawn
}

function ruinDetail(
  { id, plate, floor }: ArenaPieces['ruins'][number],
  { look, palette, shade }: Scene,
): string {
  // Takes the floor to be an upright rectangle whose first corner is the top left and whose third
  // is the bottom right. A turned floor or another corner order would put the planks in the wrong
  // place.
  const [[left, top], , [right, bottom]] = floor as [Ring[number], Ring[number], Ring[number]]
  return [
    rubble(`arena#${id}`, plate, 0.85),
    outline(plate, '#000000', 0.35, 0.16),
    outline(plate, palette.dense, 0.7, 0.1, ' transform="translate(-0.06,-0.06)"'),
    polygon(floor, '#000000', part(0.25, shade.shadow), '0.16,0.2'),
    polygon(floor, UPPER_FLOOR_COLOURS[look], 0.95),
    planks(left, right - 0.1, top + 0.12, bottom - 0.12),
    outline(floor, '#000000', 0.4, 0.1),
    line(left, top, right, top, faint('#ffffff', 0.35, 0.07)),
  ].join('')
}

/**
 * Collects each layer across all pieces instead of finishing one piece at a time. The caller can
 * thus paint all shadows before any base, and no wall darkens its neighbour.
 */
function drawTerrain({ dense, light }: ArenaPieces, { shade }: Scene) {
  const art = [
    ...dense.map(({ ring }) => sculptArt(ring, 'wall')),
    ...light.map(({ ring }) => sculptArt(ring, 'obst')),
  ]
  const layer = (name: keyof (typeof art)[number]) => art.map((piece) => piece[name]).join('')
  // The shadow strength is changed by replacing text, so the 0.32 here must match what sculptArt
  // writes. If that value changes there, light mode silently keeps the full shadow.
  return {
    shadow: layer('shadow').replaceAll('fill-opacity="0.32"', `fill-opacity="${part(0.32, shade.shadow)}"`),
    base: layer('base'),
    body: layer('body'),
    detail: layer('detail'),
  }
}

/**
 * Shared by the map and the legend so that a gap looks the same in both.
 */
const GAP_LOOK = `fill="${WALL_BAR_COLOUR}" fill-opacity="0.5" stroke="#07110f" stroke-opacity="0.8" stroke-width="0.08" stroke-dasharray="0.25 0.18"`

const gapBar = (ring: Ring) => `<polygon points="${pointsAttr(ring)}" ${GAP_LOOK}/>`

export const wallGapLegendSwatch = (x: number, y: number): string =>
  `<rect x="${rounded(x)}" y="${rounded(y)}" width="3.8" height="0.9" ${GAP_LOOK}/>`

/** Joints of the walls, an inch and a half apart. */
function wallTicks({ arena }: Scene): string {
  const c = arena.size / 2
  // Turns an arc length of 1.5 into degrees at the wall's middle radius. At a radius of 15 this
  // would be 0.1 radians, or about 5.73 degrees.
  const step = (1.5 / arena.wallRadius) * (180 / Math.PI)
  // Half the length of a tick, which stops 0.06 short of both wall faces.
  const face = arena.wallThick / 2 - 0.06
  let ticks = ''
  for (const { mid, side } of ARENA_WALLS) {
    // Walls that belong to a side have a gap in the middle. Ticks keep a third of a step away from
    // its ends. For the other walls the limit is 0, which skips nothing.
    const clear = side ? gapAngle(arena) + step / 3 : 0
    // Starts one step in from one end and stays more than a third of a step from the other, so
    // that no joint crowds the wall's end. With arcHalf 20 and a step of 6 the turns are -14, -8,
    // -2, 4, 10 and 16.
    for (let turn = step - arena.arcHalf; turn < arena.arcHalf - step / 3; turn += step) {
      if (Math.abs(turn) < clear) continue
      const inner = polar(c, arena.wallRadius - face, mid + turn)
      const outer = polar(c, arena.wallRadius + face, mid + turn)
      ticks += line(...inner, ...outer, faint('#07110f', 0.38, 0.08))
    }
  }
  return ticks
}

const objectiveColour = ({ side }: ArenaObjectivePoint, { sides, shade, look }: Scene) =>
  side ? lift(sides[side].colour, look) : shade.ink

/**
 * Here size is the side of the square before it is turned. The corners reach about 0.71 times as
 * far from the centre, so 2.1 gives 1.48.
 */
const diamond = (x: number, y: number, size: number, look: string) =>
  `<rect x="${rounded(x - size / 2)}" y="${rounded(y - size / 2)}" width="${size}" height="${size}" transform="rotate(45 ${rounded(x)} ${rounded(y)})" ${look}/>`

const disc = (x: number, y: number, r: number, look: string) =>
  `<circle cx="${rounded(x)}" cy="${rounded(y)}" r="${r}" ${look}/>`

function halo(objective: ArenaObjectivePoint, scene: Scene): string {
  const { kind, x, y } = objective
  const fill = `fill="${objectiveColour(objective, scene)}"`
  if (kind === 'e') return diamond(x, y, 3.2, `${fill} fill-opacity="0.16"`)
  return kind === 'h'
    ? disc(x, y, 1.9, `${fill} fill-opacity="0.26"`)
    : disc(x, y, 2.2, `${fill} fill-opacity="0.16"`)
}

function marker(objective: ArenaObjectivePoint, scene: Scene): string {
  const { kind, x, y } = objective
  const { palette, shade } = scene
  // Deliberately stops after the equals sign: each use below has to append the quoted width.
  const look = `fill="${palette.board}" stroke="${objectiveColour(objective, scene)}" stroke-width=`
  const shape =
    kind === 'e'
      ? diamond(x, y, 2.1, `${look}"0.22"`)
      : disc(x, y, 1.25, `${look}"${kind === 'h' ? 0.3 : 0.24}"`)
  const ink = kind === 'h' ? palette.bright : shade.ink
  return shape + bigText(x, y + 0.55, 1.5, 'bold', ink, kind.toUpperCase())
}

/**
 * Distance of the rulers from the board's left edge, halfway along the cross stroke from 0.6 to
 * 1.7.
 */
const RULER_X = 1.15

function zoneRulers({ arena, palette, shade }: Scene): string {
  const { size, zone } = arena
  const text = `${zone}"`
  // Estimates the text width at 0.64 a character plus padding. For 8" that is 2 × 0.64 + 0.9 =
  // 2.18, so the box starts at 0.06 and stays on the board.
  const width = text.length * 0.64 + 0.9
  // The wide stroke in the board colour comes first and sets the thin ruler off from the grid and
  // zone tint.
  const ruler = (from: number, to: number, boundary: number, middle: number) =>
    [
      line(RULER_X, from, RULER_X, to, `stroke="${palette.board}" stroke-width="0.36" opacity="0.8"`),
      line(RULER_X, from, RULER_X, to, `stroke="${shade.ruler}" stroke-width="0.12" opacity="0.9"`),
      line(0.6, boundary, 1.7, boundary, `stroke="${shade.ruler}" stroke-width="0.16"`),
      `<rect x="${rounded(RULER_X - width / 2)}" y="${rounded(middle - 0.8)}" width="${rounded(width)}" height="1.6" rx="0.4" fill="${palette.board}" opacity="0.94" stroke="${palette.line}" stroke-width="0.08"/>`,
      bigText(RULER_X, middle + 0.42, 1.2, 'bold', shade.ruler, text),
    ].join('')
  // Both number boxes sit 2.1 inside their zone, measured from its boundary: at 5.9 for side A
  // when the zone is 8 deep.
  return ruler(0, zone, zone, zone - 2.1) + ruler(size - zone, size, size - zone, size - zone + 2.1)
}

function sideLabel(side: ArenaSide, y: number, { arena, look, palette, sides }: Scene): string {
  const { colour, label } = sides[side]
  // Keeps the label 0.2 away from both sides of the view box, beyond which it would be cut off.
  const [lo, hi] = [ARENA_VIEW.x + 0.2, ARENA_VIEW.x + ARENA_VIEW.width - 0.2]
  const { size, halfW, mid } = fitEdgeLabel(label, 1.75, arena.size / 2, lo, hi)
  // The label is measured raw and escaped only here, as an escaped ampersand would otherwise count
  // as several characters. The box runs from 1.9 above the baseline to 0.5 below.
  return (
    `<rect x="${rounded(mid - halfW)}" y="${rounded(y - 1.9)}" width="${rounded(2 * halfW)}" height="2.4" rx="0.6" fill="${palette.board}" opacity="0.86"/>` +
    bigText(mid, y, size, 'bold', lift(colour, look), xmlText(label))
  )
}
