/*
 * Holds the table of functions that draw banner art, each turning four colours and a random source
 * into a string of SVG markup. A motif works out coordinates, passes them to the shape helpers and
 * joins the resulting strings, so what comes first in the code lies at the back of the picture.
 * `towers`, `shield` and `feather` are building blocks: the first gives finished markup, the other
 * two only path data that the motif still has to wrap. Chance enters through the `roll` argument,
 * and nothing is kept between calls. The types declared here are also the contract for the Horus
 * Heresy table, which reuses some of these functions.
 */
import {
  disc,
  gear,
  line,
  type Point,
  path,
  pointOnCircle,
  polygon,
  type RandomBetween,
  regular,
  repeat,
  ring,
  rotated,
  spiral,
  star,
  wave,
} from './shapes'

/** The colours of one banner: the accent, its bright form, a near white and a near black of its hue. */
export interface BannerColours {
  accent: string
  bright: string
  light: string
  /**
   * Often laid over earlier shapes at high opacity to hide them, as with the disc in the middle of
   * `chaos-space-marines`.
   */
  dark: string
}

/**
 * Returns a fragment of SVG elements, not a whole document. If `roll` replays a fixed sequence,
 * adding, removing or moving a call changes every random shape drawn after it.
 */
export type Motif = (ink: BannerColours, roll: RandomBetween) => string

/** The focal point: right of the middle, beside the title. */
const eye: Point = [750, 198]

/**
 * Draws a skyline of 22 overlapping silhouettes on the base line y = 396. Both roof styles use the
 * same two rolls per tower, so `spiked` changes the roofs but not the widths or heights.
 */
const towers = (ink: BannerColours, roll: RandomBetween, spiked: boolean) =>
  repeat(22, (index) => {
    const x = 250 + index * 40
    // Towers start 40 apart, so those wider than 40 overlap the next one and narrower ones leave a
    // slit.
    const width = roll(26, 52)
    // The exponential is a bell curve centred on x = 780 that lifts the towers there by up to 130.
    // At x = 770 the lift is about 129, which puts the top between 137 and 207; at x = 250 it is
    // practically 0 and the top lies between 266 and 336.
    const top = 396 - roll(60, 130) - 130 * Math.exp(-(((x - 780) / 150) ** 2))
    // Roof points must run from left to right, because they are placed between the two base
    // corners to form one outline. The spiked roof peaks 46 above `top`; the other has an uneven,
    // broken edge.
    const roof: Point[] = spiked
      ? [
          [x, top + 26],
          [x + width / 2, top - 46],
          [x + width, top + 26],
        ]
      : [
          [x, top],
          [x + width * 0.4, top + 14],
          [x + width * 0.6, top + 4],
          [x + width, top + 22],
        ]
    return polygon([[x, 396], ...roof, [x + width, 396]], ink.dark, 0.85)
  })

/**
 * Gives path data for a shield 2 × `size` wide, with straight sides down to 0.2 × `size` below the
 * centre and two curves that meet in a point. At [750, 180] with size 104 it reaches from y = 65.6
 * to y = 330.8.
 */
const shield = ([x, y]: Point, size: number) =>
  `M${x - size} ${y - size * 1.1}H${x + size}V${y + size * 0.2}Q${x + size} ${y + size} ${x} ${y + size * 1.45}Q${x - size} ${y + size} ${x - size} ${y + size * 0.2}Z`

/**
 * Gives path data for a feather that lies flat, with its root at the given point and its tip
 * `length` to the right. Callers turn it about the root to aim it, as the fan in `blood-angels`
 * does. The upper edge bulges more than the lower one; `width` places the curve's control points,
 * so the visible bulge is about three quarters of it.
 */
const feather = ([x, y]: Point, length: number, width: number) =>
  `M${x} ${y}C${x + length * 0.3} ${y - width} ${x + length * 0.8} ${y - width} ${x + length} ${y}C${x + length * 0.7} ${y + width * 0.5} ${x + length * 0.3} ${y + width * 0.6} ${x} ${y}Z`

/**
 * The Horus Heresy table looks up some of these keys by string, so renaming one means changing its
 * entry in `SHARED` too.
 */
export const MOTIFS: Readonly<Record<string, Motif>> = {
  'adepta-sororitas': (ink) =>
    repeat(16, (i) =>
      rotated(
        path('M750 72Q778 118 750 160Q722 118 750 72Z', i % 2 ? ink.bright : ink.accent, 0.75),
        i * 22.5,
        eye,
      ),
    ) +
    repeat(8, (i) =>
      rotated(path('M750 146Q764 168 750 190Q736 168 750 146Z', ink.light, 0.8), i * 45, eye),
    ) +
    ring(eye, 134, ink.bright, 5, 0.8) +
    ring(eye, 168, ink.accent, 12, 0.6) +
    repeat(24, (i) => disc(pointOnCircle(eye, 168, i * 15), 4, ink.light, 0.8)) +
    ring(eye, 230, ink.accent, 2, 0.5),

  'adeptus-custodes': (ink) =>
    repeat(36, (i) =>
      polygon(
        [
          pointOnCircle(eye, 78, i * 10 - 2.6),
          pointOnCircle(eye, i % 3 ? 260 : 620, i * 10),
          pointOnCircle(eye, 78, i * 10 + 2.6),
        ],
        i % 3 ? ink.accent : ink.bright,
        i % 3 ? 0.5 : 0.65,
      ),
    ) +
    disc(eye, 64, ink.accent, 0.9) +
    disc(eye, 50, ink.light, 0.55) +
    ring(eye, 92, ink.light, 3, 0.7),

  'adeptus-mechanicus': (ink) =>
    path(gear([760, 210], 22, 168, 104), ink.accent, 0.75) +
    path(gear([760, 210], 12, 84, 34), ink.bright, 0.6) +
    path(gear([972, 92], 16, 104, 58), ink.bright, 0.4) +
    path(gear([546, 330], 16, 98, 52), ink.accent, 0.55) +
    repeat(7, (i) => line(`M${180 + i * 22} 0V${70 + i * 26}l26 26H420`, ink.bright, 3, 0.28)),

  // The strands fan out: from i = 0 to 14 the start moves left from 300 to 104 while the right end
  // drops from y = -40 to 296. Width repeats every four strands and opacity every three, so the
  // full pattern repeats only after twelve.
  aeldari: (ink) =>
    repeat(15, (i) =>
      line(
        `M${300 - i * 14} 396C${480 + i * 12} ${360 - i * 20} ${560 + i * 20} ${30 + i * 15} ${1100} ${-40 + i * 24}`,
        i % 3 ? ink.bright : ink.light,
        1.5 + (i % 4) * 2,
        0.28 + (i % 3) * 0.16,
      ),
    ) +
    repeat(5, (i) => {
      // The five gems climb to the right, from [590, 252] to [958, 92], and double in size on the
      // way. `at` is also the pivot, so the turn of 52 degrees tilts each gem in place.
      const at: Point = [590 + i * 92, 252 - i * 40]
      return rotated(
        `<ellipse cx="${at[0]}" cy="${at[1]}" rx="${12 + i * 3}" ry="${20 + i * 5}" fill="${ink.accent}" stroke="${ink.light}" stroke-width="3"/>`,
        52,
        at,
      )
    }),

  'astra-militarum': (ink, roll) =>
    repeat(5, (i) => {
      const x = 520 + i * 120
      const lean = roll(-170, 170)
      // Each beam widens from 10 at the foot to 72 at y = -20, with `lean` shifting only the far
      // end. The towers are drawn afterwards and cover the feet.
      return polygon(
        [
          [x - 5, 396],
          [x + lean - 36, -20],
          [x + lean + 36, -20],
          [x + 5, 396],
        ],
        ink.bright,
        0.28,
      )
    }) +
    towers(ink, roll, false) +
    repeat(3, (i) =>
      line(`M670 ${120 + i * 44}l80 -44l80 44`, ink.light, 16, 0.8 - i * 0.2, 'stroke-linejoin="miter"'),
    ),

  'black-templars': (ink, roll) =>
    repeat(9, (i) => {
      // Banners are 58 wide and 78 apart, which leaves a gap of 20.
      const x = 420 + i * 78
      const end = roll(250, 350)
      // The cross is placed relative to the banner's end, so it follows the length. Its foot is 70
      // below this height, which keeps at least 40 free above the end.
      const cross = end - roll(110, 150)
      return (
        path(
          `M${x} 0H${x + 58}V${end}L${x + 29} ${end + 34}L${x} ${end}Z`,
          i % 2 ? ink.dark : ink.accent,
          0.62,
        ) +
        path(
          `M${x + 25} ${cross - 46}H${x + 33}V${cross}H${x + 48}V${cross + 8}H${x + 33}V${cross + 70}H${x + 25}V${cross + 8}H${x + 10}V${cross}H${x + 25}Z`,
          i % 2 ? ink.light : ink.dark,
          0.9,
        )
      )
    }),

  'blood-angels': (ink, roll) =>
    [0, 1, 2]
      .map((row) =>
        repeat(11 - row * 2, (i) =>
          rotated(
            path(
              feather([600, 330], 430 - row * 120 - i * 9, 26 - row * 4),
              [ink.accent, ink.bright, ink.light][row] ?? ink.accent,
              [0.62, 0.62, 0.5][row],
            ),
            -84 + i * 9 + row * 6,
            [600, 330],
          ),
        ),
      )
      .join('') +
    repeat(16, () => {
      const x = roll(440, 1080)
      const y = roll(20, 360)
      // A drop is 3.6 times this value high, 2.6 above y and 1 below, so the largest is about 32.
      const size = roll(3, 9)
      return path(
        `M${x} ${y - size * 2.6}Q${x + size * 1.5} ${y} ${x} ${y + size}Q${x - size * 1.5} ${y} ${x} ${y - size * 2.6}Z`,
        ink.light,
        0.7,
      )
    }),

  'chaos-daemons': (ink, roll) =>
    repeat(12, (i) =>
      line(
        spiral(eye, 1.3, 560, i * 30 + roll(-6, 6)),
        i % 2 ? ink.bright : ink.accent,
        roll(3, 18),
        0.4,
        'stroke-linecap="round"',
      ),
    ) +
    disc(eye, 36, ink.light, 0.8) +
    disc(eye, 20, ink.dark, 1) +
    repeat(40, () => disc([roll(380, 1080), roll(0, 396)], roll(1, 4), ink.light, 0.6)),

  'chaos-knights': (ink, roll) =>
    disc([790, 190], 150, ink.bright, 0.55) +
    disc([790, 190], 116, ink.light, 0.25) +
    towers(ink, roll, true) +
    repeat(7, (i) => line(`M${430 + i * 104} 0l${18 - i * 7} ${60 + (i % 3) * 34}`, ink.bright, 3, 0.5)),

  'chaos-space-marines': (ink, roll) =>
    repeat(23, (i) => {
      // Twenty-three steps of 15.65 degrees come to 359.95, almost exactly one turn. The number of
      // spikes and the step must therefore change together; the roll only loosens the even
      // spacing.
      const angle = i * 15.65 + roll(-5, 5)
      const reach = roll(130, 360)
      // The spike starts at radius 52, inside the opaque dark disc of radius 62 that is drawn
      // later, so its base never shows. The two middle points have different reaches and separate
      // rolls, which makes each spike look bent.
      return polygon(
        [
          pointOnCircle(eye, 52, angle - 7),
          pointOnCircle(eye, reach * 0.6, angle - roll(3, 8)),
          pointOnCircle(eye, reach, angle),
          pointOnCircle(eye, reach * 0.5, angle + roll(3, 8)),
          pointOnCircle(eye, 52, angle + 7),
        ],
        i % 3 ? ink.accent : ink.bright,
        0.8,
      )
    }) +
    disc(eye, 62, ink.dark, 1) +
    ring(eye, 62, ink.light, 3, 0.8) +
    repeat(70, () => disc([roll(420, 1080), roll(0, 396)], roll(1, 3.4), ink.bright, 0.7)),

  'dark-angels': (ink) =>
    repeat(7, (i) => {
      const x = 440 + i * 96
      // Gives the same pointed arch shrunk by `inset` on both sides. The tip moves down 1.8 times
      // as far, from y = 34 to 50.2 for an inset of 9, because an equal shift would make the frame
      // look thin at the point. All arches keep their foot at 396.
      const arch = (inset: number) =>
        `M${x + inset} 396V${180 + inset}Q${x + inset} ${90 + inset} ${x + 44} ${34 + inset * 1.8}Q${x + 88 - inset} ${90 + inset} ${x + 88 - inset} ${180 + inset}V396Z`
      // Brightness falls off with distance from i = 3.2: 0.96 for the arch at i = 3, 0.36 for the
      // first and 0.44 for the last. It scales only the bright layer, between the two dark ones.
      const lit = 1 - Math.abs(i - 3.2) / 5
      return (
        path(arch(0), ink.dark, 0.8) + path(arch(9), ink.bright, 0.55 * lit) + path(arch(24), ink.dark, 0.5)
      )
    }) +
    path('M779 60L794 250L779 372L764 250Z', ink.light, 0.9) +
    path('M722 244H836L826 262H732Z', ink.light, 0.9),

  'death-guard': (ink, roll) =>
    repeat(20, (i) => {
      // The step of 36 is larger than the greatest stroke width, 34, so the streaks never touch.
      const x = 400 + i * 36
      const end = roll(40, 210)
      return line(`M${x} -20V${end}`, ink.accent, roll(12, 34), 0.5, 'stroke-linecap="round"')
    }) +
    repeat(80, () => {
      const at: Point = [roll(400, 1100), roll(90, 430)]
      // Bubbles near x = 780 are scaled by 1.2 and shrink outwards, by 0.57 at x = 400 and 0.67 at
      // x = 1100. The factor stays positive over the rolled range, but would reach 0 at a distance
      // of 720.
      const size = roll(4, 46) * (1.2 - Math.abs(at[0] - 780) / 600)
      return (
        disc(at, size, ink.accent, 0.34) +
        ring(at, size, ink.bright, 2.5, 0.7) +
        disc([at[0] - size * 0.35, at[1] - size * 0.35], size * 0.18, ink.light, 0.8)
      )
    }),

  // The dashes of the outer ring depend on its radius: the circumference is 2π × 132, about 829.4,
  // and four times 178 + 29.3 is 829.2. This gives four equal arcs with four gaps. A new radius
  // needs new dash lengths.
  deathwatch: (ink, roll) =>
    repeat(60, (i) => {
      const column = i % 12
      const row = Math.floor(i / 12)
      // Odd columns sit 45 lower, half the row height of 90, which staggers the cells like a
      // honeycomb.
      const at: Point = [430 + column * 62, 20 + row * 90 + (column % 2) * 45]
      return polygon(regular(at, 6, 38, 30), ink.accent, roll(0.03, 0.3))
    }) +
    ring(eye, 132, ink.light, 6, 0.85, 'stroke-dasharray="178 29.3" stroke-dashoffset="-14"') +
    ring(eye, 92, ink.bright, 2, 0.8) +
    repeat(4, (i) =>
      rotated(
        polygon(
          [
            [746, 36],
            [754, 36],
            [752, 150],
            [748, 150],
          ],
          ink.light,
          0.9,
        ),
        i * 90,
        eye,
      ),
    ) +
    disc(eye, 9, ink.light, 1),

  drukhari: (ink, roll) =>
    repeat(34, (i) => {
      const x = roll(380, 1080)
      const lean = roll(40, 190)
      const width = roll(4, 26)
      // `lean` is at least 40 and `width` at most 26, so the tip always lies to the right of the
      // whole base and the blades all slant one way.
      return polygon(
        [
          [x, 410],
          [x + width, 410],
          [x + lean, roll(-40, 220)],
        ],
        i % 3 ? ink.accent : ink.bright,
        roll(0.25, 0.7),
      )
    }) +
    path('M620 320C660 120 800 50 960 40C830 96 740 180 700 330Z', ink.light, 0.75) +
    path('M664 350C720 200 840 130 1000 130C860 180 780 250 742 360Z', ink.dark, 0.75),

  'emperors-children': (ink) =>
    repeat(27, (i) =>
      line(
        wave(14 + i * 14.5, 34 + 22 * Math.sin(i / 3), 17 + i * 0.9, i * 23),
        i % 3 === 1 ? ink.light : i % 3 ? ink.bright : ink.accent,
        2.6,
        0.62,
      ),
    ),

  'genestealer-cults': (ink) =>
    repeat(7, (i) =>
      rotated(
        path('M750 30C860 60 900 170 842 262C858 176 826 98 736 78Z', i % 2 ? ink.accent : ink.bright, 0.62),
        i * 51.4,
        eye,
      ),
    ) +
    line(spiral(eye, 3, 92, 40), ink.light, 7, 0.8, 'stroke-linecap="round"') +
    ring(eye, 196, ink.accent, 3, 0.6, 'stroke-dasharray="4 14"'),

  'grey-knights': (ink) =>
    ring(eye, 176, ink.bright, 3, 0.8) +
    ring(eye, 158, ink.bright, 1.5, 0.7) +
    repeat(28, (i) =>
      rotated(
        line(`M750 26v${8 + (i % 3) * 3}m-5 0h${i % 2 ? 10 : 5}`, ink.light, 2.5, 0.8),
        i * 12.857,
        eye,
      ),
    ) +
    [0, 1, 2]
      .map((i) => {
        const corners = regular(eye, 7, 158)
        // Visits the seven corners in steps of 1, 2 and 3, which gives a heptagon and two
        // different stars. For i = 1 the order is 0, 2, 4, 6, 1, 3, 5. Since 7 is prime, each step
        // reaches every corner before the path closes; with six corners, steps of 2 or 3 would
        // not. The remainder stays within 0 to 6, and `eye` only satisfies the type.
        const order = Array.from({ length: 7 }, (_, at) => corners[(at * (i + 1)) % 7] ?? eye)
        return line(`M${order.map((point) => point.join(' ')).join('L')}Z`, ink.bright, 2.5, 0.6)
      })
      .join('') +
    path('M750 70L764 236L750 330L736 236Z', ink.light, 0.95) +
    path('M706 232H794V242H706Z', ink.light, 0.95),

  'imperial-agents': (ink) =>
    repeat(9, (i) => {
      // Grows by a constant factor, from 26 to about 430 for the ninth frame, so the gaps widen
      // outwards in proportion.
      const size = 26 * 1.42 ** i
      const turn = i * 5
      // The offsets are half the width and half the height, which centres the rectangle on `eye`.
      // Its coordinates are written out here, so moving `eye` means changing 750 and 198 as well.
      return rotated(
        `<rect x="${750 - size * 1.3}" y="${198 - size * 0.72}" width="${size * 2.6}" height="${size * 1.44}" fill="none" stroke="${i % 2 ? ink.bright : ink.accent}" stroke-width="${2 + i * 1.6}" stroke-opacity="${0.85 - i * 0.05}"/>`,
        turn,
        eye,
      )
    }) + disc(eye, 13, ink.light, 1),

  'imperial-knights': (ink) =>
    repeat(5, (i) => line(`M${470 + i * 130} 410L${600 + i * 130} -20`, ink.bright, 5, 0.4)) +
    [0, 1, 2]
      .map((i) => {
        const at: Point = [560 + i * 190, 180]
        // The middle shield is larger, yet it still clears its neighbours: the left one ends at x
        // = 638 and the middle one starts at 646.
        const size = i === 1 ? 104 : 78
        // The dark shield shows as a rim around the one at 0.9 of its size. The last path fills
        // the upper right and lower left quarters in one stroke round, and its factors follow
        // `shield` at 0.9, for example 0.18 for 0.2, so it must change along with that function.
        return (
          path(shield(at, size), ink.dark, 0.9) +
          path(shield(at, size * 0.9), i === 1 ? ink.accent : ink.bright, i === 1 ? 1 : 0.5) +
          path(
            `M${at[0]} ${at[1] - size * 0.98}H${at[0] + size * 0.9}V${at[1] + size * 0.1}H${at[0] - size * 0.9}V${at[1] + size * 0.18}Q${at[0] - size * 0.9} ${at[1] + size * 0.9} ${at[0]} ${at[1] + size * 1.3}Z`,
            ink.light,
            0.55,
          )
        )
      })
      .join(''),

  'leagues-of-votann': (ink, roll) =>
    repeat(66, (i) => {
      const column = i % 11
      const row = Math.floor(i / 11)
      // Odd rows shift by 33, half a column, so each block sits between two of the row behind.
      const x = 420 + column * 66 + (row % 2) * 33
      const y = 30 + row * 58 + roll(-14, 14)
      // Light fades with distance from [780, 190] and never drops below 0.15. A block at [420, 30]
      // is about 394 away, which would give 0.06, so the lower limit applies.
      const lit = Math.max(0.15, 1 - Math.hypot(x - 780, y - 190) / 420)
      // Three faces that share corners make a block: top, left and right. The right face ignores
      // `lit` and stays dark. A block is 78 high but rows are about 58 apart, so later rows must
      // be drawn over earlier ones.
      return (
        polygon(
          [
            [x, y],
            [x + 33, y + 19],
            [x, y + 38],
            [x - 33, y + 19],
          ],
          ink.bright,
          0.85 * lit,
        ) +
        polygon(
          [
            [x - 33, y + 19],
            [x, y + 38],
            [x, y + 78],
            [x - 33, y + 59],
          ],
          ink.accent,
          0.7 * lit,
        ) +
        polygon(
          [
            [x + 33, y + 19],
            [x, y + 38],
            [x, y + 78],
            [x + 33, y + 59],
          ],
          ink.dark,
          0.8,
        )
      )
    }),

  necrons: (ink, roll) =>
    repeat(24, (i) => {
      const y = 8 + i * 17
      const x = roll(560, 690)
      // Lines bend towards the middle by 17, exactly one row. The rows at y = 195 and 212 lie on
      // either side of 198, so they swap heights.
      const step = y < 198 ? 17 : -17
      // The ranges keep every line running to the right: it starts at 480 or less, bends at 560 to
      // 690 and ends at 720 or more, beyond the latest end of the bend at 707. The opaque dark
      // shape drawn next covers the middle part.
      return (
        line(`M${roll(360, 480)} ${y}H${x}l17 ${step}H${roll(720, 1000)}`, ink.bright, 2, 0.45) +
        disc([x, y], 4, ink.light, 0.9)
      )
    }) +
    polygon(
      [
        [750, 30],
        [812, 330],
        [750, 372],
        [688, 330],
      ],
      ink.dark,
      1,
    ) +
    polygon(
      [
        [750, 30],
        [812, 330],
        [750, 372],
      ],
      ink.accent,
      0.5,
    ) +
    line('M750 30L812 330L750 372L688 330Z M750 30V372', ink.bright, 3, 1) +
    repeat(5, (i) => line(`M${740 - i * 7} ${120 + i * 44}h${20 + i * 14}`, ink.light, 4, 0.9)),

  orks: (ink, roll) =>
    repeat(48, (i) => {
      const column = i % 12
      const row = Math.floor(i / 12)
      // Squares whose column and row add up to an odd number are drawn. The others return an empty
      // string, so that the joined markup has nothing in their place.
      return (column + row) % 2
        ? polygon(
            [
              [470 + column * 56, 86 + row * 56],
              [526 + column * 56, 86 + row * 56],
              [526 + column * 56, 142 + row * 56],
              [470 + column * 56, 142 + row * 56],
            ],
            ink.accent,
            0.42,
          )
        : ''
    }) +
    repeat(9, (i) => {
      // Upper teeth hang from x and lower ones start 34 further left, so the rows interlock. Upper
      // tips end at 176 or less and lower tips at 224 or more, which keeps the jaws at least 48
      // apart.
      const x = 430 + i * 76
      return (
        polygon(
          [
            [x, -4],
            [x + 70, -4],
            [x + 34 + roll(-10, 10), roll(96, 176)],
          ],
          ink.light,
          0.9,
        ) +
        polygon(
          [
            [x - 34, 400],
            [x + 36, 400],
            [x + roll(-10, 10), roll(224, 300)],
          ],
          ink.bright,
          0.95,
        )
      )
    }),

  'space-marines': (ink, roll) =>
    repeat(26, () => {
      const x = roll(420, 1200)
      const y = roll(-60, 260)
      const length = roll(40, 210)
      // `length` is the drop in height, and the shift to the left is always half of it. All
      // streaks are therefore parallel; one with length 210 moves 105 to the left. This is why x
      // may start as far right as 1200.
      return line(
        `M${x} ${y}l${-length * 0.5} ${length}`,
        ink.bright,
        roll(1, 4),
        0.45,
        'stroke-linecap="round"',
      )
    }) +
    repeat(5, (i) => ring([770, 420], 130 + i * 52, i % 2 ? ink.bright : ink.accent, 26, 0.75 - i * 0.09)) +
    path('M770 96L800 186H740Z', ink.light, 0.9) +
    disc([770, 420], 110, ink.dark, 0.8),

  'space-wolves': (ink, roll) =>
    repeat(6, (i) => line(wave(46 + i * 17, 26, 92, i * 34, 0), ink.bright, 13, 0.13)) +
    disc([838, 104], 56, ink.light, 0.9) +
    [0, 1, 2]
      .map((layer) => {
        // The points are rolled once and kept, because the ridge and its snow caps must use the
        // same values. Even points are summits and odd ones valleys: the rolls of up to 34 cannot
        // mix them, since in the first layer a summit lies at 164 or above and a valley at 216 or
        // below.
        const peaks = Array.from(
          { length: 15 },
          (_, i): Point => [300 + i * 62, (i % 2 ? 250 : 130) + layer * 56 + roll(-34, 34)],
        )
        const fill = [ink.accent, ink.accent, ink.dark][layer] ?? ink.dark
        // Layers go from back to front, each 56 lower and more opaque. Only the first two get
        // snow, placed on the even points. The corners at y = 400 close the ridge into a solid
        // area.
        return (
          polygon([[260, 400], ...peaks, [1180, 400]], fill, [0.45, 0.75, 0.92][layer]) +
          (layer < 2
            ? peaks
                .filter((_, i) => i % 2 === 0)
                .map(([x, y]) =>
                  polygon(
                    [
                      [x, y],
                      [x + 17, y + 34],
                      [x + 4, y + 26],
                      [x - 12, y + 38],
                    ],
                    ink.light,
                    0.85,
                  ),
                )
                .join('')
            : '')
        )
      })
      .join(''),

  'tau-empire': (ink) =>
    disc([770, 230], 132, ink.bright, 0.9) +
    disc([770, 230], 106, ink.light, 0.35) +
    path('M600 262H1080V396H600Z', ink.dark, 0.85) +
    repeat(8, (i) =>
      line(`M${470 - i * 12} ${262 + i * i * 2.2}H1080`, ink.bright, 2 + i * 0.6, 0.75 - i * 0.07),
    ) +
    ring([770, 230], 176, ink.light, 7, 0.8, 'stroke-dasharray="300 60"') +
    ring([770, 230], 206, ink.accent, 3, 0.7, 'stroke-dasharray="90 24"') +
    disc([770, 54], 12, ink.light, 1),

  'thousand-sons': (ink, roll) =>
    repeat(60, () => disc([roll(380, 1080), roll(0, 260)], roll(0.8, 3), ink.light, 0.8)) +
    repeat(24, (i) => rotated(line('M770 10v64', ink.bright, 4, 0.5), i * 15, [770, 150])) +
    disc([770, 150], 54, ink.light, 0.8) +
    [
      [560, 150, 150],
      [980, 130, 170],
      [770, 112, 230],
    ]
      .map(([x = 0, top = 0, half = 0]) =>
        [
          polygon(
            [
              [x, top],
              [x - half, 396],
              [x + half * 0.24, 396],
            ],
            ink.accent,
            0.95,
          ),
          polygon(
            [
              [x, top],
              [x + half * 0.24, 396],
              [x + half, 396],
            ],
            ink.dark,
            0.95,
          ),
          line(`M${x - half} 396L${x} ${top}L${x + half} 396`, ink.bright, 3, 0.9),
        ].join(''),
      )
      .join(''),

  tyranids: (ink) =>
    repeat(15, (i) => {
      const x = 420 + i * 44
      // A half sine wave makes the ribs longest in the middle: 184 at i = 7 and about 84 at both
      // ends. Using i + 1 over 16 keeps the fifteen ribs symmetrical.
      const height = 60 + 124 * Math.sin(((i + 1) / 16) * Math.PI)
      // `side` is -1 for the rib above the line y = 198 and 1 for its mirror image below.
      const rib = (side: number) =>
        path(
          `M${x} 198C${x + 16} ${198 + side * height} ${x + 74} ${198 + side * height * 1.15} ${x + 128} ${198 + side * height * 0.82}C${x + 84} ${198 + side * height * 0.9} ${x + 44} ${198 + side * height * 0.66} ${x + 34} 198Z`,
          i % 2 ? ink.bright : ink.accent,
          0.6,
        )
      return rib(-1) + rib(1)
    }) +
    repeat(16, (i) => disc([424 + i * 44, 198], 17, ink.light, 0.35 + 0.4 * Math.sin((i / 16) * Math.PI))),

  'world-eaters': (ink, roll) =>
    repeat(5, (i) => {
      const x = 500 + i * 118
      // Moves only the upper ends. The bend at y = 250 has fixed offsets, so changing this value
      // alone alters the blade's shape as well as its slant.
      const lean = 130
      return (
        path(
          `M${x} 400L${x + lean + 26} -10L${x + lean + 50} -10L${x + 66} 250L${x + 44} 262L${x + 30} 400Z`,
          i % 2 ? ink.accent : ink.bright,
          0.85,
        ) + line(`M${x + 12} 400L${x + lean + 36} -10`, ink.light, 2.5, 0.6)
      )
    }) +
    repeat(90, () => {
      // The fourth power makes most drops small and a few large: a roll of 0.5 gives about 2.6,
      // while 1 gives 18.5. The added 1.5 is the smallest radius.
      const size = roll(0, 1) ** 4 * 17 + 1.5
      return disc([roll(400, 1080), roll(0, 396)], size, ink.bright, 0.85)
    }),

  'threat-range': (ink) =>
    repeat(7, (i) =>
      ring([700, 210], 46 + i * 58, i === 3 ? ink.light : ink.bright, i === 3 ? 5 : 2, 0.8 - i * 0.08),
    ) +
    repeat(72, (i) => rotated(line(`M700 -10v${i % 6 ? 8 : 18}`, ink.bright, 2, 0.7), i * 5, [700, 210])) +
    path('M700 210L1060 30A402 402 0 0 1 1090 300Z', ink.accent, 0.32) +
    line('M700 210L900 128', ink.light, 4, 1, 'stroke-dasharray="14 8"') +
    disc([700, 210], 17, ink.light, 1) +
    polygon(star([900, 128], 4, 30, 11), ink.light, 1),

  'w40k-11e': (ink, roll) =>
    repeat(150, () =>
      disc([roll(0, 1080), roll(0, 320)], roll(0, 1) ** 3 * 2.6 + 0.5, ink.light, roll(0.3, 1)),
    ) +
    disc([760, 760], 560, ink.bright, 0.35) +
    disc([760, 766], 556, ink.dark, 1) +
    ring([760, 762], 556, ink.light, 3, 0.9) +
    polygon(star([770, 196], 4, 150, 9), ink.light, 0.95) +
    polygon(star([770, 196], 4, 60, 11, 45), ink.bright, 0.9) +
    repeat(4, (i) => {
      // The extra 90 for the last two opens a space around the star at x = 770, giving x = 500,
      // 628, 846 and 974. The remainder scatters the heights without a roll: 92, 139, 96 and 143.
      const at: Point = [500 + i * 128 + (i > 1 ? 90 : 0), 92 + ((i * 47) % 90)]
      return polygon(
        [at, [at[0] - 58, at[1] + 7], [at[0] - 62, at[1] + 15], [at[0] - 4, at[1] + 12]],
        ink.accent,
        0.95,
      )
    }),
}
