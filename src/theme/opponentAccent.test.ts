/*
 * Tests the whole path that keeps two players' accents apart: the colour difference itself, the
 * verdict that two accents are too close, the choice of a replacement, and the accent that travels
 * with a shared army.
 */
import { expect, test } from 'vitest'
import { deriveBright } from './colour'
import { deltaE2000, deltaE2000Lab, type Lab } from './colourDifference'
import { accentsTooClose, opponentOwnAccent, separatedOpponent, sharedThemeAccent } from './opponentAccent'

// Colours and their CIEDE2000 difference, from the formula's published test data. Each row covers another branch of the
// code.
test.each<[Lab, Lab, number]>([
  [[50, 2.6772, -79.7751], [50, 0, -82.7485], 2.0425],
  [[50, 0, 0], [50, -1, 2], 2.3669],
  [[50, 2.49, -0.001], [50, -2.49, 0.0009], 7.1792],
  [[50, 2.49, -0.001], [50, -2.49, 0.0011], 7.2195],
  [[50, 2.5, 0], [73, 25, -18], 27.1492],
  [[2.0776, 0.0795, -1.135], [0.9033, -0.0636, -0.5514], 0.9082],
])(
  'the colour difference of %j and %j matches the published test data of CIEDE2000',
  (one, other, difference) => {
    // Rows three and four differ by just 0.0002 in one value, yet this moves the hue gap across
    // 180 degrees, so the mean hue jumps from about 270 to about 90.
    expect(deltaE2000Lab(one, other)).toBeCloseTo(difference, 4)
    // Swapping the colours flips the signs of all three differences, which must not change the
    // result.
    expect(deltaE2000Lab(other, one)).toBeCloseTo(difference, 4)
  },
)

test.each([
  ['the two colours of a board', '#b3362b', '#20618a', false],
  ['two reds', '#b3362b', '#ff7043', true],
  ['two blues of different hue', '#1565c0', '#42a5f5', false],
  ['two greys', '#8796a8', '#7f8ea0', true],
  ['an invalid colour', 'red', 'red', false],
])(
  'similar accents are detected, while different or invalid ones are accepted: %s',
  (_, one, other, close) => {
    expect(accentsTooClose(one, other)).toBe(close)
  },
)

test('every accent has a bright variant', () => {
  expect(['#37C6E8', '#FFFFFF', '#000000', '#808080', 'none'].map(deriveBright)).toEqual([
    '#5ADFFF',
    '#FFFFFF',
    '#141414',
    '#B4B4B4',
    '#5ADFFF',
  ])
})

const pair = (accent: string) => ({ accent, bright: '#FFFFFF' })
const apart = (mine: string, theirs: string, palette: string[]) => {
  const { accent, separated } = separatedOpponent({
    mine,
    theirs: pair(theirs),
    palette: palette.map(pair),
    // The page shows stored accents unchanged here, so the distances are those between the colours
    // as written.
    onPage: (colour) => colour,
  })
  return [accent, separated]
}

test('an opponent whose accent looks like mine gets the nearest accent that does not', () => {
  expect(apart('#20618A', '#B3362B', [])).toEqual(['#B3362B', false])
  // The first candidate is under CLEAR_OF from mine. Of the two that remain, the last is nearer to
  // the opponent's red.
  expect(apart('#B3362B', '#C0392B', ['#FF7043', '#20618A', '#E0A52A'])).toEqual(['#E0A52A', true])
  // No candidate is clear, so the one farthest from mine wins.
  expect(apart('#B3362B', '#C0392B', ['#B3362B', '#FF7043'])).toEqual(['#FF7043', true])
  expect(apart('#B3362B', '#C0392B', [])).toEqual(['#C0392B', false])
})

test('a shared army brings along the accent that its player chose', () => {
  const ofFaction = (id: string) => (id === 'orks' ? pair('#6FAE2F') : undefined)
  const own = (accent: unknown) => opponentOwnAccent('orks', accent, ofFaction, [pair('#A1B2C3')])
  // Trimmed and in upper case it matches the palette, so the bright colour comes from there and
  // isn't derived.
  expect(own(' #a1b2c3 ')).toEqual(pair('#A1B2C3'))
  expect(own('#37c6e8')).toEqual({ accent: '#37C6E8', bright: '#5ADFFF' })
  // Without "#" the accent is invalid, and the faction's pair steps in.
  expect(own('a1b2c3')).toEqual(pair('#6FAE2F'))
  expect(deltaE2000('#fff', '#ffffff')).toBe(Number.POSITIVE_INFINITY)

  // An invalid custom colour or unknown faction gives undefined; it doesn't fall back to the
  // list's accent.
  const shared = (choice?: string) =>
    sharedThemeAccent(choice, (id) => ofFaction(id)?.accent, '#37c6e8', '#111111')
  expect(
    [undefined, 'auto', 'default', 'custom:#abcdef', 'custom:abcdef', 'orks', 'nobody'].map(shared),
  ).toEqual(['#111111', '#111111', '#37C6E8', '#ABCDEF', undefined, '#6FAE2F', undefined])
})
