/*
 * Tests the battle boards from the choice of board to the finished SVG. The first tests follow a
 * battle's settings to a layout or the arena, then to the names and colours of its edges. The
 * later ones pin down the arena's geometry and the size of the legends, partly by searching the
 * markup for exact attributes, so a change of style can fail them too.
 */
import { expect, test } from 'vitest'
import { installCatalog } from '@/i18n/tr'
import { FactionList } from '@/theme/factionThemes'
import { accentsTooClose } from '@/theme/opponentAccent'
import { accentOnPageFor } from '@/theme/tokens'
import { arenaObjectives, arenaPieces } from './arena'
import { arenaLegendAspect, arenaLegendSvg } from './arenaKey'
import { arenaSideColours } from './arenaLook'
import { arenaSvg } from './arenaSvg'
import { arenaOptsFor, type BoardSetup, battleBoardFor, boardSides, edgeName } from './battleBoard'
import { terrainLegendAspect, terrainLegendSvg } from './layoutKey'
import { terrainLayoutSvg } from './layoutSvg'

const SIDES = { mine: '#20618a', theirs: '#c0392b', defender: 'me' } as const
/**
 * My disposition comes first here, yet the expected layout ids start with TH: swapping the players
 * must not change the layout.
 */
const FOES = { myDisposition: 'Purge the Foe', opponentDisposition: 'Take and Hold' }

// The last column is a layout id, 'arena', or undefined if there is no board. Unknown variants
// fall back to A. Combat Patrol has its own layouts except in pairs, and the Colosseum on another
// table needs dispositions like a normal battle.
test.each<[string, BoardSetup, string | undefined]>([
  ['a pairing in the other order', FOES, 'TH-PF-A'],
  ['a chosen variant', { ...FOES, terrainLayout: 'C' }, 'TH-PF-C'],
  ['an unknown variant', { ...FOES, terrainLayout: 'X' }, 'TH-PF-A'],
  ['a missing disposition', { myDisposition: 'Disruption' }, undefined],
  ['Combat Patrol', { ...FOES, gameType: 'combat-patrol', terrainLayout: 'B' }, 'CP-B'],
  ['Combat Patrol in pairs', { ...FOES, gameType: 'combat-patrol', doubles: true }, 'TH-PF-A'],
  ['the Colosseum', { ...FOES, gameType: 'kotc' }, 'arena'],
  ['the Colosseum on another table', { ...FOES, gameType: 'kotc', kotcTable: 'other' }, 'TH-PF-A'],
  [
    'the Colosseum on another table, without dispositions',
    { gameType: 'kotc', kotcTable: 'other' },
    undefined,
  ],
])('the choices of a battle decide its board: %s', (_, battle, wanted) => {
  const board = battleBoardFor(battle, SIDES)
  expect(board?.kind === 'layout' ? board.layout.id : board?.kind).toBe(wanted)
  if (board?.kind === 'layout') expect(board.svg()).toBe(terrainLayoutSvg(board.layout, boardSides(SIDES)))
})

// Turning the board swaps D and A at the top. When the players sit at the long sides, the top edge
// belongs to neither, flipped or not.
test.each([
  ['from the short sides', 'C', ['D', 'A']],
  ['from the long sides', 'B', [undefined, undefined]],
])(
  'the top edge of the picture belongs to the right player if they face each other %s',
  (_, terrainLayout, tops) => {
    const battle = { myDisposition: 'Purge the Foe', opponentDisposition: 'Reconnaissance', terrainLayout }
    const top = (flipped: boolean) => {
      const board = battleBoardFor(battle, SIDES, { flipped })
      return board?.kind === 'layout' ? board.top : board
    }
    expect([top(false), top(true)]).toEqual(tops)
  },
)

// The ellipsis counts towards the 16 characters. In the first name the cut falls on a space, which
// is dropped as well. A name of exactly 16 stays whole, and a blank one counts as missing.
test.each([
  ['Lord Commander Hale', 'LORD COMMANDER…’S EDGE'],
  ['Sixteen letters!', 'SIXTEEN LETTERS!’S EDGE'],
  ['  ', 'YOUR EDGE'],
])('the label for a player’s edge shows at most 16 characters of the name: %s', (name, label) => {
  expect(edgeName(name, 'me')).toBe(label)
})

test('the attacker’s and the defender’s edge have the colour and name of the player on that side', () => {
  expect(boardSides({ ...SIDES, names: { mine: 'Ann', theirs: 'Bo' } })).toEqual({
    attacker: '#c0392b',
    defender: '#20618a',
    attackerLabel: 'BO’S EDGE',
    defenderLabel: 'ANN’S EDGE',
  })
  // Until a defender is chosen, neither colour can be given to an edge. The layout options stay
  // empty, while the arena fills in its default pair and ignores the players' accents.
  expect(boardSides({ mine: '#20618a', theirs: '#c0392b' })).toEqual({})
  expect(arenaOptsFor({ mine: '#000000', theirs: '#c0392b', mode: 'dark' })).toEqual({
    mode: 'dark',
    attacker: '#b3362b',
    defender: '#20618a',
  })
})

test('two armies of one faction never share a colour', () => {
  const same = { mine: '#20618a', theirs: '#20618a', defender: 'opponent' } as const
  expect(arenaSideColours({ ...same, mode: 'dark' })).toEqual({ attacker: '#20618a', defender: '#8796a8' })
  // Gives both players the same accent, raw and adjusted for the page, so that a replacement is
  // needed each time. Collecting names instead of asserting in the loop makes a failure list every
  // faction and mode concerned.
  const alike = FactionList.flatMap(({ id, accent }) =>
    (['dark', 'light'] as const).flatMap((mode) =>
      [accent, accentOnPageFor(accent, mode)].flatMap((mine) => {
        const { attacker, defender } = arenaSideColours({ mine, theirs: mine, defender: 'me', mode })
        return accentsTooClose(attacker, defender) ? [`${id} ${mode}`] : []
      }),
    ),
  )
  expect(alike).toEqual([])
})

test('a malformed colour from another phone can’t inject markup', () => {
  // Closes an attribute and its tag, so an unfiltered colour would start a new element. The layout
  // and the arena build their markup separately, hence both are checked.
  const sent = '"><script>'
  const layout = battleBoardFor(FOES, { ...SIDES, theirs: sent })
  const arena = battleBoardFor({ gameType: 'kotc' }, { ...SIDES, theirs: sent })
  for (const board of [layout, arena]) expect(board?.svg()).not.toContain('<script')
})

test('the map of the King of the Colosseum arena has all objectives and terrain', () => {
  const places = arenaObjectives().map(({ id, leftPct, topPct }) => [
    id,
    leftPct.toFixed(3),
    topPct.toFixed(3),
  ])
  // Positions are percentages of the board. Opposite objectives add up to 100, as in 12.736 +
  // 87.264.
  expect(places).toEqual([
    ['arena-home-a', '50.000', '12.736'],
    ['arena-exp-w', '12.381', '50.000'],
    ['arena-centre', '50.000', '50.000'],
    ['arena-exp-e', '87.619', '50.000'],
    ['arena-home-d', '50.000', '87.264'],
  ])
  const { dense, light, gaps } = arenaPieces()
  // Counts the corners of each outline, in the order in which the pieces are returned.
  expect(dense.map(({ ring }) => ring.length)).toEqual([24, 24, 24, 24, 50, 50, 6, 6, 6, 6, 4, 4, 4, 4])
  expect([light.length, gaps.map(({ ring }) => ring.length)]).toEqual([8, [14, 14]])
  // Wall ticks are recognised by their stroke opacity alone, so another element with 0.38 would
  // upset the count.
  const ticks = arenaSvg().match(/stroke-opacity="0.38"/g)
  expect(ticks).toHaveLength(30)
  // This is 0.32 × 0.6, which shows that the weaker shadows of light mode reached the terrain.
  expect(arenaSvg({ mode: 'light' })).toContain('fill-opacity="0.192"')
})

test('each map legend has the aspect ratio of its picture', () => {
  // Compared with a tolerance because the heights are floating-point numbers.
  expect([terrainLegendAspect(), arenaLegendAspect()]).toEqual(
    [44 / 36.1, 44 / 39.6].map((n) => expect.closeTo(n, 9)),
  )
  expect(terrainLegendSvg()).toContain('viewBox="0 0 44 36.10"')
  expect(arenaLegendSvg()).toContain('viewBox="0 0 44 39.60"')
  expect(arenaLegendSvg()).toContain('8" deep')
})

test.each(['de', 'es', 'fr', 'it', 'pl'] as const)(
  'the texts of the map legend fit into it in %s',
  async (language) => {
    const { default: texts } = await import(`../../i18n/catalogs/${language}.json`)
    installCatalog(language, new Map(Object.entries(texts)))
    const svg = terrainLegendSvg()
    // The catalogue is global, so English returns before the assertion. A failure would otherwise
    // leave later tests in another language.
    installCatalog('en', new Map())
    // Estimates the fit by character count: up to 40 at font size 16, up to 50 at other sizes.
    const long = [...svg.matchAll(/font-size="([^"]+)"[^>]*>([^<]+)</g)].filter(
      ([, size, text]) => text!.length > (size === '16' ? 40 : 50),
    )
    expect(long.map(([, , text]) => text)).toEqual([])
  },
)
