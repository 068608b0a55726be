/*
 * Tests the pictures of layouts and the functions that select layouts and place objectives. Most
 * drawing tests build a tiny layout with `bare` and look for exact pieces of SVG, so they depend
 * on the margins and on the way board coordinates are swapped for the upright picture. The
 * selection tests use the real data. Pictures are cached and the language is shared by all tests,
 * which is why the language is reset before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { installCatalog } from '@/i18n/tr'
import { DISPOSITIONS } from '@/w40k/data/missions'
import { buildLayoutSvg, terrainLayoutSvg } from './layoutSvg'
import {
  allMatchups,
  dispositionName,
  layoutObjectives,
  layoutsForDispositions,
  layoutsForMatchupKey,
  layoutsForPatrol,
  randomLayoutVariant,
} from './layouts'
import { pictureCache } from './pictureCache'
import type { DeploymentZone, LayoutMeasure, TerrainLayout, TerrainPlate } from './records'

/**
 * Without a `board` the standard size of 60 by 44 applies, which the expected coordinates below
 * rely on.
 */
const bare = (more: Partial<TerrainLayout> = {}): TerrainLayout => ({
  id: 'bare',
  m: ['TH', 'TH'],
  v: 'A',
  dz: [],
  areas: [],
  sculpts: [],
  objectives: [],
  dims: [],
  ...more,
})

/**
 * A distance of 14 to the "E" edge, since 44 - 30 = 14; `tx` and `ty` tell where the number
 * stands.
 */
const measure: LayoutMeasure = { n: 14, e: 'E', x: 54.06, y: 30, tx: 53.28, ty: 31.16 }

/** The centres of the boxes behind the numbers. */
const chipsOf = (svg: string) =>
  [...svg.matchAll(/<rect x="([^"]+)" y="([^"]+)" width="([^"]+)" height="1.75"/g)].map(([, x, y, width]) => [
    Number(x) + Number(width) / 2,
    Number(y) + 0.875,
  ])

test('a distance is drawn with its number beside it', () => {
  const svg = buildLayoutSvg(bare({ dims: [measure] }))
  // The margins are added to the board: 44 + 6.4 = 50.4 wide and 60 + 7 = 67 high.
  expect(svg).toContain('viewBox="-3 -3.2 50.4 67"')
  // The picture swaps the axes, so board point (54.06, 30) is drawn at x = 30, y = 54.06, and the
  // line runs to the edge at 44.
  expect(svg).toContain('<line x1="30" y1="54.06" x2="44" y2="54.06"')
  // The tick at the end is 1.4 long, with its middle on the line at 54.06.
  expect(svg).toContain('<line x1="44" y1="53.36" x2="44" y2="54.76"')
  const [[x, y] = []] = chipsOf(svg)
  expect(x).toBeCloseTo(31.16, 2)
  expect(y).toBeCloseTo(52.685, 1)
  expect(svg).toContain('y="51.81"')
})

test('the numbers of two distances close to each other don’t overlap in the picture of a layout', () => {
  const [one, other] = chipsOf(buildLayoutSvg(bare({ dims: [measure, { ...measure, x: 54.5 }] })))
  // Being clear of each other in one direction is enough. The boxes are 1.75 high, so 1.9 between
  // their centres leaves a gap of 0.15.
  expect(Math.abs(one![1]! - other![1]!) >= 1.9 || Math.abs(one![0]! - other![0]!) >= 2.97).toBe(true)
})

/**
 * A zone over the full width of the board, between two distances along its long side.
 */
const strip = (w: 'A' | 'D', from: number, to: number, edge?: DeploymentZone['edge']): DeploymentZone => ({
  w,
  p: [
    [from, 0],
    [to, 0],
    [to, 44],
    [from, 44],
  ],
  ...(edge && { edge }),
})

test('a turned board has its zones and their labels at the other end', () => {
  const layout = bare({ dz: [strip('A', 0, 12)] })
  const upright = buildLayoutSvg(layout)
  // The label is centred at 22 with half a width of 9.84, so its box starts at 12.16; its top is
  // 1.9 above the text line at -1.
  expect(upright).toContain('<rect x="12.16" y="-2.9" width="19.68"')
  expect(upright).not.toContain('DEFENDER EDGE')
  const turned = buildLayoutSvg(layout, { flipped: true, attackerLabel: 'A & B', attacker: '#000000' })
  // After the turn the zone lies at the bottom, where the text line is at 60 + 2.4.
  expect(turned).toContain('translate(22 62.4)')
  // Black would hardly show on the dark board, so it is lifted to #595959, and "&" has to be
  // escaped.
  expect(turned).toMatch(/fill="#595959">A &amp; B</)
})

test('a terrain plate without an outline is drawn as a plain rectangle: 6 by 2 inches for type “r6x2”', () => {
  const plate: TerrainPlate = {
    t: 'r6x2',
    x: 10,
    y: 20,
    a: 90,
    light: 0,
    area: 'T01',
    hash: 'none',
    m: [1, 0, 0, 1, 0, 0],
  }
  // The centre (10, 20) appears at (20, 10). The angle of 90 lays the 6 inches across the picture,
  // from 17 to 23, and the 2 inches down it, from 9 to 11.
  expect(buildLayoutSvg(bare({ areas: [plate] }))).toContain('points="17,11 23,11 23,9 17,9"')
})

test('a full picture cache drops the picture that was stored first, unless it is set to drop the one unused for longest', () => {
  const draw = vi.fn((key: string) => key)
  const fill = (spares: boolean) => {
    const cached = pictureCache(2, spares)
    draw.mockClear()
    // There is room for two pictures, so "c" pushes one out. With `spares` the second use of "a"
    // protects it and "b" goes; without it "a" goes and has to be drawn again at the end.
    for (const key of ['a', 'b', 'a', 'c', 'a']) cached(key, () => draw(key))
    return draw.mock.calls.flat().join('')
  }
  expect([fill(true), fill(false)]).toEqual(['abc', 'abca'])
})

// Runs before every test in the file, including those above, so a catalog installed by one test
// can't leak into the next.
beforeEach(() => installCatalog('en', new Map()))

test('the labels in a picture change with the language', () => {
  const layout = bare({ dz: [strip('A', 0, 12)] })
  const english = terrainLayoutSvg(layout)
  installCatalog('de', new Map([['ATTACKER EDGE', 'ANGREIFERKANTE']]))
  // Fails if the cache ignores the language, as the English picture of the same layout is already
  // stored.
  expect(terrainLayoutSvg(layout)).toContain('ANGREIFERKANTE')
  installCatalog('en', new Map())
  expect(terrainLayoutSvg(layout)).toBe(english)
})

test('every pair of dispositions has three layouts, in either order', () => {
  for (const one of DISPOSITIONS) {
    for (const other of DISPOSITIONS) {
      // Codes are accepted in lower case and with spaces around them.
      const layouts = layoutsForDispositions(one, ` ${other.toLowerCase()} `)
      expect(layouts.map(({ v }) => v).join('')).toBe('ABC')
      expect(layoutsForDispositions(other, one)).toEqual(layouts)
    }
  }
  expect(layoutsForDispositions('TH', 'TH').map(({ id }) => id)).toEqual(['TH-TH-A', 'TH-TH-B', 'TH-TH-C'])
  // An empty code or a full name in place of a code gives no layouts rather than an error.
  expect([layoutsForDispositions('TH', ''), layoutsForDispositions('Take & Hold', 'TH')]).toEqual([[], []])
  // Unlike single codes, the key of a pairing must be in capitals and name both dispositions.
  expect([layoutsForMatchupKey('th-th'), layoutsForMatchupKey('TH')]).toEqual([[], []])
})

test('a pairing of two dispositions is labelled with their names, and one of several layouts can be picked at random', () => {
  // Order doesn't count and mirrors do: five dispositions give 5 mirrors and 10 mixed pairs.
  expect(allMatchups()).toHaveLength(15)
  expect(allMatchups()[0]).toMatchObject({ key: 'TH-TH', label: 'Take and Hold (mirror)' })
  // A code without a name of its own is returned unchanged.
  expect([dispositionName('PA'), dispositionName('CP')]).toEqual(['Priority Assets', 'CP'])
  const patrol = layoutsForPatrol()
  // `Math.random` stays below 1, but a roll of exactly 1 must still give the last layout instead
  // of running past the end.
  expect([0, 0.999, 1].map((roll) => randomLayoutVariant(patrol, () => roll))).toEqual(['A', 'C', 'C'])
  expect(randomLayoutVariant([])).toBeUndefined()
})

test('objectives are placed correctly, even on a turned picture', () => {
  const place = (layout: TerrainLayout, id: string, flipped: boolean) => {
    const found = layoutObjectives(layout, { flipped }).find((objective) => objective.id === id)!
    // Cuts the percentages to three decimals without rounding up.
    return [found.leftPct, found.topPct].map((percent) => Math.floor(percent * 1000) / 1000)
  }
  const [standard] = layoutsForDispositions('TH', 'TH')
  const centre = standard!.objectives.find(({ k }) => k === 'c')!.id
  // The margins are uneven, so the middle of the board is at (22 + 3) / 50.4 = 49.603% across and
  // (30 + 3.2) / 67 = 49.552% down. This objective lies slightly off it, and the turn moves it to
  // the opposite side.
  expect(place(standard!, centre, false)).toEqual([49.642, 49.522])
  expect(place(standard!, centre, true)).toEqual([49.563, 49.582])
  const [patrol] = layoutsForPatrol()
  expect(place(patrol!, 'C5', false)).toEqual([24.862, 49.313])
  expect(place(patrol!, 'C5', true)).toEqual([74.038, 49.509])
})
