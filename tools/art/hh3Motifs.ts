/*
 * Builds the lookup table from a faction id to the function that draws its banner art as a string
 * of SVG markup. Ids in `own` are drawn here, while ids in `SHARED` are resolved to functions from
 * `MOTIFS` once, when the module loads. A caller picks a function by id and passes it the colours
 * and a `roll` for random numbers. Each function joins the output of the shape helpers with `+`,
 * so the order of the terms is the stacking order and later pieces cover earlier ones. Nothing is
 * drawn at load and no state is kept between calls.
 */
import { type BannerColours, MOTIFS, type Motif } from './motifs'
import {
  disc,
  gear,
  line,
  type Point,
  path,
  pointOnCircle,
  polygon,
  regular,
  repeat,
  ring,
  rotated,
  spiral,
  star,
  wave,
} from './shapes'

// Banner motifs of the Horus Heresy. Factions in `SHARED` use their symbol from 40k.

const eye: Point = [750, 198]

/**
 * Eight feathers run from the centre line x = 750 to a tip on the side given by `side`, which only
 * flips the sign of the horizontal offsets. With side 1 the tips go from [1080, 96] for i = 0 to
 * [856, 278] for i = 7, so the feathers shorten downwards. Each root is 18 deep but the next
 * starts 16 lower, so neighbours overlap by 2 and leave no gap at the centre.
 */
const wing = (ink: BannerColours, side: 1 | -1) =>
  repeat(8, (i) =>
    path(
      `M750 ${150 + i * 16}Q${750 + side * (190 - i * 10)} ${40 + i * 26} ${750 + side * (330 - i * 32)} ${96 + i * 26}Q${750 + side * 150} ${130 + i * 20} 750 ${168 + i * 16}Z`,
      i % 2 ? ink.bright : ink.accent,
      0.62,
    ),
  )

/**
 * `at` is the middle of the bolt and `size` is half its height: size 92 at [750, 198] reaches from
 * y = 106 to y = 290. All offsets scale with `size`, so the shape keeps its proportions.
 */
const lightning = (at: Point, size: number, ink: BannerColours) => {
  const [x, y] = at
  // The points go round the outline in order, down the left edge to the lower tip and back up the
  // right. Swapping two of them would make the outline cross itself.
  return polygon(
    [
      [x, y - size],
      [x - size * 0.42, y + size * 0.12],
      [x - size * 0.04, y + size * 0.06],
      [x - size * 0.24, y + size],
      [x + size * 0.4, y - size * 0.2],
      [x + size * 0.04, y - size * 0.12],
      [x + size * 0.3, y - size],
    ],
    ink.light,
    0.9,
  )
}

/**
 * Motifs that need no chance leave out the `roll` parameter, which TypeScript allows for a
 * function of type `Motif`. The keys must stay distinct from those in `SHARED`, because the export
 * merges both tables.
 */
const own: Readonly<Record<string, Motif>> = {
  'legiones-astartes': (ink) =>
    repeat(9, (i) =>
      rotated(
        polygon(
          [
            [742, 60],
            [750, -180],
            [758, 60],
          ],
          ink.bright,
          0.4,
        ),
        i * 40,
        eye,
      ),
    ) +
    ring(eye, 150, ink.bright, 9, 0.7) +
    polygon(regular(eye, 6, 112), ink.accent, 0.7) +
    lightning(eye, 92, ink),

  'alpha-legion': (ink) =>
    repeat(3, (i) =>
      line(
        spiral([750, 210], 2.4, 250, i * 120),
        i ? ink.bright : ink.light,
        15 - i * 4,
        0.6,
        'stroke-linecap="round"',
      ),
    ) + repeat(26, (i) => ring([420 + (i % 13) * 52, 40 + Math.floor(i / 13) * 320], 26, ink.accent, 3, 0.4)),

  'imperial-fists': (ink) =>
    repeat(5, (i) =>
      path(
        `M${560 + i * 84} 396V${196 - (i % 2) * 44}h16v-24h16v24h16v-24h16v24h12V396Z`,
        i % 2 ? ink.bright : ink.accent,
        0.72,
      ),
    ) + ring([748, 210], 210, ink.light, 5, 0.5),

  'iron-hands': (ink) =>
    path(gear(eye, 12, 176, 118), ink.accent, 0.8) +
    repeat(5, (i) =>
      path(
        `M${676 + i * 32} ${270 - (i % 2) * 12}V${146 - Math.sin((i + 1) / 2) * 30}q12 -22 24 0V270Z`,
        ink.light,
        0.72,
      ),
    ),

  'iron-warriors': (ink) =>
    repeat(12, (i) => path(`M${330 + i * 74} 396l40 -90h38l-40 90Z`, i % 2 ? ink.bright : ink.accent, 0.5)) +
    polygon(regular([750, 170], 8, 128, 22.5), ink.accent, 0.75) +
    polygon(regular([750, 170], 8, 82, 22.5), ink.dark, 0.8) +
    disc([750, 170], 34, ink.light, 0.85),

  'night-lords': (ink, roll) =>
    wing(ink, 1) +
    wing(ink, -1) +
    repeat(4, () => lightning([roll(430, 1040), roll(60, 140)], roll(40, 90), ink)),

  'raven-guard': (ink, roll) =>
    repeat(16, () => {
      // The wings reach twice `size` to each side of x, so the largest bird, at size 60, is 240
      // wide.
      const [x, y, size] = [roll(400, 1060), roll(30, 340), roll(18, 60)]
      return path(
        `M${x} ${y}Q${x - size} ${y - size * 0.9} ${x - size * 2} ${y - size * 0.2}Q${x - size} ${y - size * 0.3} ${x} ${y + size * 0.5}Q${x + size} ${y - size * 0.3} ${x + size * 2} ${y - size * 0.2}Q${x + size} ${y - size * 0.9} ${x} ${y}Z`,
        ink.bright,
        0.62,
      )
    }) + disc([860, 120], 66, ink.light, 0.5),

  salamanders: (ink, roll) =>
    repeat(36, () => {
      // x is the middle of the flame and `height` is measured up from y = 400, so a height of 300
      // puts the tip at y = 100.
      const [x, height] = [roll(380, 1080), roll(60, 300)]
      // The base is 52 wide at any height, so tall flames look slimmer. Those above 210 take the
      // accent colour and the rest the bright one.
      return path(
        `M${x - 26} 400Q${x - 34} ${400 - height * 0.5} ${x} ${400 - height}Q${x + 34} ${400 - height * 0.5} ${x + 26} 400Z`,
        height > 210 ? ink.accent : ink.bright,
        0.42,
      )
    }) + repeat(40, () => disc([roll(420, 1060), roll(20, 240)], roll(1, 4), ink.light, 0.8)),

  'sons-of-horus': (ink) =>
    path('M500 198Q750 -20 1000 198Q750 416 500 198Z', ink.accent, 0.7) +
    disc(eye, 96, ink.bright, 0.8) +
    path('M750 104Q788 198 750 292Q712 198 750 104Z', ink.dark, 0.95) +
    repeat(11, (i) => line(`M750 30V-60`, ink.bright, 6, 0.5, `transform="rotate(${i * 14 - 70} 750 330)"`)),

  ultramarines: (ink) =>
    polygon(star([750, 200], 5, 96, 42), ink.light, 0.85) +
    repeat(18, (i) => {
      // Odd and even i form pairs that share `Math.floor(i / 2)`, one leaf on each side. As `side`
      // flips both the angle and the turn, the two halves mirror each other.
      const side = i % 2 ? 1 : -1
      // The nine leaves of a half stand at 36 to 156 degrees in steps of 15. This leaves an
      // opening of 72 degrees at one end of the wreath and 48 at the other.
      const at = pointOnCircle([750, 200], 216, side * (36 + Math.floor(i / 2) * 15))
      // The turn stays 26 degrees behind the position: 10 against 36 for the first leaf, 130
      // against 156 for the last. Passing `at` as the pivot tilts the leaf where it stands instead
      // of moving it round the star.
      return rotated(
        `<ellipse cx="${at[0]}" cy="${at[1]}" rx="10" ry="27" fill="${ink.bright}" fill-opacity="0.7"/>`,
        side * (10 + Math.floor(i / 2) * 15),
        at,
      )
    }),

  'white-scars': (ink, roll) =>
    repeat(30, () => {
      // One height serves the whole stroke, since the `h` command keeps it level. The right end
      // falls between 360 and 1220.
      const y = roll(10, 390)
      return line(
        `M${roll(200, 700)} ${y}h${roll(160, 520)}`,
        ink.bright,
        roll(1, 5),
        0.35,
        'stroke-linecap="round"',
      )
    }) +
    polygon(
      [
        [560, 300],
        [800, 60],
        [772, 176],
        [980, 132],
        [700, 350],
        [738, 238],
      ],
      ink.light,
      0.85,
    ),

  'word-bearers': (ink) =>
    path('M540 120Q650 74 750 128Q850 74 960 120V300Q850 256 750 308Q650 256 540 300Z', ink.accent, 0.75) +
    line('M750 128V308', ink.light, 5, 0.8) +
    repeat(10, (i) =>
      line(`M${i % 2 ? 778 : 572} ${150 + Math.floor(i / 2) * 26}q76 -22 150 4`, ink.light, 5, 0.5),
    ) +
    repeat(7, (i) => path(`M${600 + i * 50} 90q-20 -46 0 -86q20 40 0 86Z`, ink.bright, 0.55)),

  'solar-auxilia': (ink) =>
    disc([760, 210], 100, ink.bright, 0.75) +
    repeat(24, (i) =>
      rotated(
        polygon(
          [
            [752, 92],
            [760, i % 2 ? 20 : -30],
            [768, 92],
          ],
          ink.accent,
          0.75,
        ),
        i * 15,
        [760, 210],
      ),
    ) +
    repeat(9, (i) => line(`M${470 + i * 76} 396V${300 - (i % 2) * 14}`, ink.light, 10, 0.6)),

  'divisio-assassinorum': (ink) =>
    repeat(4, (i) => ring(eye, 50 + i * 46, ink.bright, 3, 0.6)) +
    polygon(
      [
        [742, 20],
        [758, 20],
        [766, 300],
        [750, 372],
        [734, 300],
      ],
      ink.light,
      0.85,
    ) +
    path('M690 300h120v14H690Z', ink.accent, 0.95),

  'cults-abominatio': (ink) =>
    repeat(5, (i) => polygon(star(eye, 9, 190 - i * 30, 60 - i * 8, i * 13), ink.accent, 0.22 + i * 0.1)) +
    repeat(3, (i) =>
      path(
        `M${690 + i * 62} 16Q${630 + i * 66} 200 ${716 + i * 46} 380Q${672 + i * 66} 200 ${690 + i * 62} 16Z`,
        ink.light,
        0.88,
      ),
    ),

  'anathema-psykana': (ink) =>
    repeat(11, (i) => ring(eye, 40 + i * 30, ink.bright, 2 + (i % 3) * 2, 0.6 - i * 0.04)) +
    polygon(
      [
        [738, 0],
        [762, 0],
        [762, 330],
        [750, 372],
        [738, 330],
      ],
      ink.light,
      0.85,
    ) +
    disc(eye, 30, ink.dark, 0.95),

  'skitarii-conclaves': (ink) =>
    polygon(star(eye, 16, 196, 158), ink.accent, 0.65) +
    disc(eye, 118, ink.dark, 0.9) +
    ring(eye, 118, ink.bright, 6, 0.75) +
    repeat(5, (i) =>
      path(`M${690 + i * 30} 396V${96 + Math.abs(i - 2) * 34}l8 -40l8 40V396Z`, ink.light, 0.85),
    ),

  'knights-errant': (ink) =>
    polygon(star(eye, 8, 190, 40), ink.accent, 0.6) +
    polygon(star(eye, 4, 240, 26), ink.light, 0.75) +
    ring(eye, 130, ink.bright, 5, 0.7),

  // The same outline is used twice, filled and then stroked, so a change to one string must be
  // made in the other.
  blackshields: (ink, roll) =>
    path('M610 50H890V214Q890 320 750 380Q610 320 610 214Z', ink.dark, 0.95) +
    line('M610 50H890V214Q890 320 750 380Q610 320 610 214Z', ink.bright, 9, 0.8) +
    repeat(9, () => {
      const [x, y] = [roll(630, 840), roll(80, 280)]
      // The lower-case `l` makes both rolls offsets from the start: the scratch always runs to the
      // right and may rise or fall by up to 50.
      return line(`M${x} ${y}l${roll(20, 70)} ${roll(-50, 50)}`, ink.light, 3, 0.55)
    }),

  'legio-titanicus': (ink) =>
    path('M640 130h220l36 70l-30 60H634l-30 -60Z', ink.accent, 0.85) +
    path('M700 74h100l30 56H670Z', ink.bright, 0.8) +
    repeat(2, (i) => path(`M${i ? 812 : 620} 260h68l${i ? 26 : -26} 140h-96Z`, ink.accent, 0.7)) +
    repeat(2, (i) => path(`M${i ? 910 : 500} 120h90v54h-90Z`, ink.bright, 0.75)) +
    repeat(3, (i) => disc([716 + i * 34, 106], 7, ink.light, 1)),

  'shattered-legions': (ink, roll) =>
    repeat(20, (i) => {
      // Twenty steps of 18 degrees make one full turn, so the shards spread evenly around the eye
      // while their distance varies.
      const at = pointOnCircle(eye, roll(40, 250), i * 18)
      // The number of sides cycles through 3, 4 and 5 with i, and the same remainder picks the
      // colour, so the triangles are the light ones.
      return polygon(
        regular(at, 3 + (i % 3), roll(18, 60), roll(0, 120)),
        i % 3 ? ink.accent : ink.light,
        0.6,
      )
    }),

  // The dark disc sits up and to the left of the bright one and hides most of it, leaving a
  // crescent at the lower right that is about 34 thick at its widest. The dark disc must come
  // second.
  hero: (ink, roll) =>
    repeat(90, () => disc([roll(0, 1080), roll(0, 300)], roll(0.5, 2.6), ink.light, roll(0.3, 1))) +
    disc([780, 180], 128, ink.bright, 0.75) +
    disc([752, 168], 124, ink.dark, 0.88) +
    repeat(14, (i) => line(`M${300 + i * 60} 396l${roll(60, 170)} -${roll(160, 360)}`, ink.accent, 5, 0.5)),

  'hero-b': (ink) =>
    repeat(7, (i) => line(wave(90 + i * 42, 34, 110, i * 60, 0.6), i % 2 ? ink.bright : ink.accent, 8, 0.5)) +
    polygon(star(eye, 8, 170, 62), ink.light, 0.8),
}

/**
 * Each value must be a key of `MOTIFS`. Both sides are plain strings, so the compiler does not
 * catch a misspelt one; the id would then map to undefined.
 */
const SHARED: Readonly<Record<string, string>> = {
  'blood-angels': 'blood-angels',
  'dark-angels': 'dark-angels',
  'death-guard': 'death-guard',
  'emperors-children': 'emperors-children',
  'space-wolves': 'space-wolves',
  'thousand-sons': 'thousand-sons',
  'world-eaters': 'world-eaters',
  mechanicum: 'adeptus-mechanicus',
  'legio-custodes': 'adeptus-custodes',
  'daemons-of-the-ruinstorm': 'chaos-daemons',
  'questoris-familia': 'imperial-knights',
  'imperialis-militia': 'astra-militarum',
}

/**
 * The type includes undefined so that callers must deal with an id that has no motif. Shared
 * entries are spread last and would win over an own entry with the same id.
 */
export const HH3_MOTIFS: Readonly<Record<string, Motif | undefined>> = {
  ...own,
  ...Object.fromEntries(Object.entries(SHARED).map(([id, motif]) => [id, MOTIFS[motif]])),
}
