/*
 * Turns a list into a flat series of shapes with fixed coordinates, without drawing anything. The
 * layout runs from top to bottom: heading, chips, a section of cards for each role, and the
 * footer. Heading, chips, cards and footer are blocks that know their height before they are
 * placed, so the next one can start below them. The background comes first among the shapes but is
 * made last, because its stars and lower glow depend on the final height. Texts are cut and placed
 * by measured widths, so a changed style or margin also changes where lines break.
 */
import { webHost } from '@/platform/webHost'
import { hexToRgba } from '@/theme/colour'
import { type QrSymbol, qrModules } from '@/ui/qr'
import type { Roster } from '@/w40k/lists/records'
import { shareCodeOf } from '../listLinks'
import { type ListSummary, listSummaryOf } from '../paper/listSummary'
import { type RoleCluster, roleClusters } from '../paper/roleClusters'
import { seededRandom } from '../paper/stars'
import { FIXED_COLOURS, type SceneColours } from './colours'
import { textW, wrap } from './measure'
import type { PictureBlock, Scene, ScenePrim, TextStyle } from './scene'
import { attachedUnitCard, unitCard } from './unitCards'

export interface PictureOptions extends SceneColours {
  /** URL of the banner. Without one, a gradient is drawn instead. */
  bannerSrc?: string
  player?: string
  dateLabel?: string
  /** Payload of the QR code. Defaults to the list's share code. */
  codeText?: string
}

const WIDTH = 540
const LEFT = 20
/**
 * The right margin is at 520, which leaves 500 units for the content.
 */
const RIGHT = WIDTH - LEFT
const CONTENT = RIGHT - LEFT
const BANNER_HEIGHT = 128
const STARS = 70

/**
 * Where a text is both measured and drawn, the same style must be used for both, or its neighbours
 * would be placed by a wrong width.
 */
const TOTAL: TextStyle = { s: 34, f: 'stat' }
const LIMIT: TextStyle = { s: 10.5, f: 'stat', ls: 0.5 }
const EYEBROW: TextStyle = { s: 8, f: 'mono', ls: 2.4 }
const TITLE: TextStyle = { s: 22, f: 'display', ls: 0.4 }
const FACTION: TextStyle = { s: 10.5, f: 'stat', ls: 0.4 }
const PLAYER: TextStyle = { s: 6.5, f: 'mono', ls: 1.6 }
const CHIP: TextStyle = { s: 7.5, f: 'mono', ls: 1.2 }
const ROLE: TextStyle = { s: 9.5, f: 'semibold', ls: 2.2 }
const DATE: TextStyle = { s: 6, f: 'mono', ls: 1 }
const COUNT: TextStyle = { s: 6.5, f: 'mono', ls: 1 }

/**
 * Expects a singular word in capitals: 1 gives "1 UNIT", while 0 and 2 give "0 UNITS" and "2
 * UNITS".
 */
const countOf = (n: number, word: string) => `${n} ${word}${n === 1 ? '' : 'S'}`

/** Lays out a list as a picture that is 540 units wide. Its texts are in English, as the game's names are stored. */
export function layoutPrettyImage(roster: Roster, options: PictureOptions): Scene {
  // Worked out once and handed to the heading, the chips and the footer, so that all three show
  // the same figures.
  const figures = listSummaryOf(roster)
  const head = heading(roster, figures, options)
  const chips = chipRows(figures, options)
  const prims = [...banner(options), ...head.at(LEFT, 0), ...chips.at(LEFT, head.height)]
  let top = head.height + chips.height + 14
  for (const cluster of roleClusters(roster)) {
    prims.push(...roleHead(cluster, top, options))
    // The role's line takes 20 units. Each card leaves 7 below it and the section another 8, so a
    // section with a single card of 30 moves `top` down by 65.
    let y = top + 20
    for (const group of cluster.groups) {
      // Units that belong together come as one group and share a box. A group must have at least
      // one unit, since the first one is read without a check.
      const block =
        group.length > 1
          ? attachedUnitCard(roster, group, CONTENT, options)
          : unitCard(roster, group[0]!, { ...options, width: CONTENT, fill: FIXED_COLOURS.card })
      prims.push(...block.at(LEFT, y))
      y += block.height + 7
    }
    top = y + 8
  }
  const foot = footer(roster, figures, options)
  // The footer starts 4 below the last section and has 16 under it. Rounding up gives the picture
  // a whole number of units without cutting anything off.
  const height = Math.ceil(top + 4 + foot.height + 16)
  // The background has to stay in front of the other shapes in this array, since its first
  // rectangle covers the whole picture.
  return {
    width: WIDTH,
    height,
    prims: [...background(height, options), ...prims, ...foot.at(LEFT, top + 4)],
  }
}

function background(height: number, { accent }: SceneColours): ScenePrim[] {
  // Each star takes four numbers in a fixed order: x, y, radius and opacity. Another draw in
  // between would move all stars after it. For numbers from 0 to 1 the opacity stays between 0.1
  // and 0.35.
  const draw = seededRandom()
  const star = (): ScenePrim => {
    const [cx, cy] = [draw() * WIDTH, draw() * height]
    return {
      k: 'dot',
      cx,
      cy,
      r: draw() < 0.85 ? 0.7 : 1.1,
      fill: FIXED_COLOURS.star,
      o: 0.1 + draw() * 0.25,
    }
  }
  // Both glows have their centres outside the picture, one above the upper edge and one beyond the
  // lower left corner, so only their outer parts are seen.
  return [
    { k: 'rect', x: 0, y: 0, w: WIDTH, h: height, fill: FIXED_COLOURS.page },
    { k: 'glow', cx: 486, cy: -30, r: 340, color: accent, o: 0.16 },
    { k: 'glow', cx: -20, cy: height + 20, r: 300, color: accent, o: 0.1 },
    ...Array.from({ length: STARS }, star),
  ]
}

function banner({ bannerSrc, accent }: PictureOptions): ScenePrim[] {
  const band = { x: 0, y: 0, w: WIDTH, h: BANNER_HEIGHT }
  // Used only if there is no banner: the accent colour then fades from left to right.
  const [strong, weak] = [hexToRgba(accent, 0.5), hexToRgba(accent, 0.05)]
  const art: ScenePrim[] = bannerSrc
    ? [
        { k: 'img', ...band, src: bannerSrc },
        { k: 'rect', ...band, fill: hexToRgba(accent, 0.12) },
      ]
    : [{ k: 'grad', ...band, dir: 'h', from: strong, to: weak }]
  // 32 lines, 4 units apart, at y = 2, 6 and so on up to 126.
  const scanLines = Array.from({ length: BANNER_HEIGHT / 4 }, (_, at): ScenePrim => {
    const y = 2 + 4 * at
    return { k: 'line', x1: 0, x2: WIDTH, y1: y, y2: y, stroke: 'rgba(6,9,14,0.14)', sw: 1 }
  })
  // Ends almost opaque in the colour of the page, so the banner passes into the page without a
  // hard edge and the heading's light texts stand on a dark ground.
  const veil = { from: 'rgba(6,9,14,0.04)', to: 'rgba(10,14,20,0.92)' }
  // The veil must come after the art to darken it; the lines lie on top of both.
  return [...art, { k: 'grad', ...band, dir: 'v', ...veil }, ...scanLines]
}

function heading(
  roster: Roster,
  figures: ListSummary,
  { accentBright, player }: PictureOptions,
): PictureBlock {
  const { sizeName } = figures
  const points = figures.points ? `${figures.points.total}` : ''
  const limitText = figures.points ? `/ ${figures.points.limit} PTS` : ''
  // The name and the faction share their width with the points on the right, so the wider of the
  // two point texts and a gap of 26 are taken off. "2000" is about 74 units wide and leaves about
  // 400. Without points both texts are empty and have no width, which leaves 474.
  const room = CONTENT - Math.max(textW(points, TOTAL), textW(limitText, LIMIT)) - 26
  const lines = wrap(roster.name, TITLE, room, 2)
  // Where the lines of the name end: 109 for one line, 134 for two. With a player the two-line
  // heading needs 152 units, while the one-line heading would need 127 and stays at 140.
  const under = 84 + 25 * lines.length
  const detachments = roster.detachmentNames.join(' + ')
  // Empty parts are dropped before joining, so no separator is left over. `wrap` returns no line
  // at all for an empty text, hence the default.
  const [faction = ''] = wrap([roster.factionName, detachments].filter(Boolean).join('  //  '), FACTION, room)
  // Stays undefined without a player, which leaves out both the text and the extra height.
  const [mustered] = player ? wrap(`MUSTERED BY ${player.toUpperCase()}`, PLAYER, CONTENT) : []
  const size = figures.points && `${figures.points.limit} PTS`
  const eyebrow = ['ARMY LIST', sizeName.toUpperCase(), size].filter(Boolean).join(' · ')
  const right = { x: RIGHT, anchor: 'end' } as const
  return {
    // Make the heading taller if it contains a list name of two lines and the player's name.
    height: Math.max(140, mustered ? under + 18 : 0),
    // `points` is a string, so a total of 0 is still shown, and only a list without figures for
    // points leaves out both texts.
    at: (x, y) => [
      ...(points
        ? ([
            { k: 'text', ...right, y: y + 84, t: points, ...TOTAL, fill: FIXED_COLOURS.white },
            { k: 'text', ...right, y: y + 101, t: limitText, ...LIMIT, fill: FIXED_COLOURS.dim },
          ] as const)
        : []),
      { k: 'text', x, y: y + 58, t: eyebrow, ...EYEBROW, fill: accentBright },
      ...lines.map(
        (t, at): ScenePrim => ({
          k: 'text',
          x,
          y: y + 84 + 25 * at,
          t,
          ...TITLE,
          fill: FIXED_COLOURS.text,
        }),
      ),
      { k: 'text', x, y: y + under - 4, t: faction, ...FACTION, fill: accentBright },
      ...(mustered
        ? [{ k: 'text', x, y: y + under + 10, t: mustered, ...PLAYER, fill: FIXED_COLOURS.faint } as const]
        : []),
    ],
  }
}

/**
 * `ink` colours the text; the other two fields are passed on to the rectangle as they are, so they
 * must keep the names that a shape uses.
 */
interface ChipLook {
  ink: string
  stroke: string
  fill: string
}

const LEGAL: ChipLook = { ink: '#63E8A2', stroke: 'rgba(99,232,162,0.5)', fill: 'rgba(46,180,110,0.12)' }
const FAULTY: ChipLook = { ink: '#F0C452', stroke: 'rgba(240,196,82,0.5)', fill: 'rgba(240,196,82,0.10)' }

const CHIP_HEIGHT = 17
const CHIP_GAP = 6

/** A summary of the list as chips, in as many rows as they take. */
function chipRows(figures: ListSummary, { accent, accentBright }: PictureOptions): PictureBlock {
  const { issues, detachmentPoints, units, dispositions } = figures
  const plain: ChipLook = {
    ink: accentBright,
    stroke: hexToRgba(accent, 0.5),
    fill: hexToRgba(accent, 0.12),
  }
  // Zero detachment points and an empty list of dispositions give no chip. The number of units is
  // text by now, so "0 UNITS" stays.
  const others = [
    detachmentPoints && `${detachmentPoints} DP`,
    countOf(units, 'UNIT'),
    dispositions.join(' / ').toUpperCase(),
  ]
  const chips = [
    issues
      ? { text: `⚠ ${countOf(issues, 'ISSUE')}`, look: FAULTY }
      : { text: '✓ BATTLE-LEGAL', look: LEGAL },
    ...others.flatMap((text) => (text ? { text, look: plain } : [])),
  ]
  // The place of the next chip, relative to the block. The loop below moves it on, so the chips
  // must be handled in order.
  let [across, down] = [0, 0]
  const placed = chips.map(({ text, look }) => {
    // Together with 8 units of padding on each side, a text of at most 484 still makes a chip that
    // fits into the 500 units of a row.
    const [t = ''] = wrap(text, CHIP, CONTENT - 16)
    const w = textW(t, CHIP) + 16
    // A chip that would pass the right margin starts a new row, 23 units lower. The first chip of
    // a row is never moved, or a wide one would leave an empty row above it.
    if (across > 0 && across + w > CONTENT) [across, down] = [0, down + CHIP_HEIGHT + CHIP_GAP]
    const place = { t, w, look, dx: across, dy: down }
    across += w + CHIP_GAP
    return place
  })
  // No gap is counted after the last row: one row is 17 high, two are 40.
  return {
    height: down + CHIP_HEIGHT,
    at: (x, y) =>
      placed.flatMap(({ t, w, look: { ink, ...box }, dx, dy }): ScenePrim[] => [
        { k: 'rect', x: x + dx, y: y + dy, w, h: CHIP_HEIGHT, rx: 3, sw: 1, ...box },
        { k: 'text', x: x + dx + 8, y: y + dy + 11.5, t, ...CHIP, fill: ink },
      ]),
  }
}

function roleHead({ role, units }: RoleCluster, top: number, colours: SceneColours): ScenePrim[] {
  const { accent, accentBright } = colours
  const [name, count] = [role.toUpperCase(), countOf(units, 'UNIT')]
  // The number of units follows the role's name, and the fading line follows the number, so each
  // start depends on the measured width before it.
  const countX = LEFT + textW(name, ROLE) + 8
  const lineX = countX + textW(count, COUNT) + 10
  return [
    { k: 'text', x: LEFT, y: top + 10, t: name, ...ROLE, fill: accentBright },
    { k: 'text', x: countX, y: top + 9.5, t: count, ...COUNT, fill: FIXED_COLOURS.faint },
    { k: 'linefade', x: lineX, y: top + 7, w: 512 - lineX, from: hexToRgba(accent, 0.6) },
  ]
}

/**
 * Codes of up to 60 modules share one size. QR codes grow in steps of 4 modules, so 57 is the
 * largest of these; the next one, with 61, gets 77 units.
 */
const CODE_SIZE = 56
const CODE_MODULES = 60

/** A code with many modules is drawn larger, since no scanner can tell them apart at less than two pixels each. */
const codeSize = ({ size }: QrSymbol): number => (size > CODE_MODULES ? Math.ceil(size * 1.25) : CODE_SIZE)

function footer(roster: Roster, figures: ListSummary, options: PictureOptions): PictureBlock {
  // The share code is only made if no payload was given.
  const { accentBright, dateLabel, codeText = shareCodeOf(roster) } = options
  // Level M repairs more damage but holds less than L, so L is tried when the payload is too long
  // for M. If neither gives a symbol, the footer points to the text share instead.
  const symbol = qrModules(codeText, 'M') ?? qrModules(codeText, 'L')
  const size = symbol ? codeSize(symbol) : CODE_SIZE
  // The white plate is 8 units larger than the code and has 14 units of space above and below: 56
  // + 8 + 28 = 92.
  const height = size + 36
  // The texts start 14 units to the right of the plate, or 14 from the footer's edge if there is
  // no code.
  const indent = symbol ? size + 36 : 14
  const { points, units, sizeName } = figures
  const [title, ...lines] = symbol
    ? [
        'SCAN TO IMPORT',
        'The Quorvel scanner reads this code and imports',
        'the whole list, loadouts and attachments included.',
      ]
    : [
        'SHARE AS TEXT TO IMPORT',
        'This list is too long for one scan code. Quorvel',
        'imports it from the text share instead.',
      ]
  const used = points && `${points.total} / ${points.limit} PTS`
  const line = [used, countOf(units, 'UNIT'), sizeName.toUpperCase()].filter(Boolean).join(' · ')
  const panel = { fill: FIXED_COLOURS.card, o: 0.92, stroke: FIXED_COLOURS.hairline, sw: 1 }
  return {
    height,
    at(left, top) {
      const x = left + indent
      const right = { x: left + CONTENT - 14, anchor: 'end' } as const
      // Measured from the lower edge, unlike the texts on the left. With a larger code the name
      // moves down while the instructions stay at the top.
      const brand = top + height - 54
      return [
        { k: 'rect', x: left, y: top, w: CONTENT, h: height, ...panel },
        ...(symbol ? scanCode(symbol, left + 14, top + 14) : []),
        { k: 'text', x, y: top + 30, t: title!, s: 8.5, f: 'semibold', fill: accentBright, ls: 2 },
        ...lines.map((t, at): ScenePrim => {
          const y = top + 44 + 11 * at
          return { k: 'text', x, y, t, s: 7.5, f: 'regular', fill: FIXED_COLOURS.dim }
        }),
        { k: 'text', x, y: top + 72, t: line, ...COUNT, fill: FIXED_COLOURS.faint },
        {
          k: 'text',
          ...right,
          y: brand,
          t: 'QUORVEL',
          s: 13,
          f: 'display',
          fill: FIXED_COLOURS.white,
          ls: 3.5,
        },
        { k: 'text', ...right, y: brand + 14, t: webHost, s: 7.5, f: 'mono', fill: accentBright, ls: 1 },
        ...(dateLabel
          ? [
              {
                k: 'text',
                ...right,
                y: brand + 26,
                t: dateLabel.toUpperCase(),
                ...DATE,
                fill: FIXED_COLOURS.faint,
              } as const,
            ]
          : []),
        ...corners(top, top + height, accentBright),
      ]
    },
  }
}

function scanCode(symbol: QrSymbol, x: number, y: number): ScenePrim[] {
  // Must be the same size that the footer used for its height, or the plate wouldn't fit into the
  // panel.
  const size = codeSize(symbol)
  // The plate leaves a light margin of 4 units around the code, which scanners need to find its
  // edges on the dark panel.
  return [
    { k: 'rect', x, y, w: size + 8, h: size + 8, rx: 3, fill: FIXED_COLOURS.white },
    { k: 'qr', x: x + 4, y: y + 4, size, symbol, fill: FIXED_COLOURS.code },
  ]
}

/** Brackets around the footer. */
const corners = (top: number, bottom: number, stroke: string): ScenePrim[] =>
  [
    [LEFT, top, 1, 1],
    [RIGHT, top, -1, 1],
    [LEFT, bottom, 1, -1],
    [RIGHT, bottom, -1, -1],
  ].flatMap(([x = 0, y = 0, across = 1, down = 1]): ScenePrim[] => [
    { k: 'line', x1: x, y1: y, x2: x + 10 * across, y2: y, stroke, sw: 2, o: 0.9 },
    { k: 'line', x1: x, y1: y, x2: x, y2: y + 10 * down, stroke, sw: 2, o: 0.9 },
  ])
