/*
 * Pins down the small helpers behind the board pictures: number and text output, label fitting,
 * colour lifting, the scattering of stones and the thinning of outlines. Several expected values
 * are exact, so a changed constant in a helper shows up here even if the picture would still look
 * fine.
 */
import { expect, test } from 'vitest'
import { type Ring, simplifyRing } from './rings'
import { bigText, boldCapsWidth, fitEdgeLabel, lift, rounded, xmlText } from './svgText'
import { rubble, seeded } from './terrainArt'

test('numbers are written with at most two decimals', () => {
  // -0.004 must not become "-0", and 1.005 gives "1" because its nearest binary number lies
  // slightly below 1.005.
  expect([3.6999999999999997, -0.004, 12, 1.005, 2.5].map(rounded)).toEqual(['3.7', '0', '12', '1', '2.5'])
})

test('special characters in a text can’t break the picture', () => {
  // The control character and the unpaired half of a surrogate pair are dropped, as XML allows
  // neither, even escaped.
  expect(xmlText('<T\u0007om & \uD83D"Ann">')).toBe('&lt;Tom &amp; "Ann"&gt;')
  expect(bigText(1, 2, 1.28, 'bold', '#fff', 'A')).toContain('font-size="12.8"')
})

test('labels are measured, shrunk and kept within their limits', () => {
  expect(boldCapsWidth('ATTACKER EDGE', 1)).toBeCloseTo(8.611)
  expect(['É', '7', 'x', '漢'].map((letter) => boldCapsWidth(letter, 1))).toEqual([0.667, 0.556, 0.778, 1])
  // Half the text is 8.611 * 2.1 / 2 = 9.04155, and 0.8 of padding on each side makes 9.84155.
  expect(fitEdgeLabel('ATTACKER EDGE', 2.1, 22, -2.8, 47.2)).toEqual({ size: 2.1, halfW: 9.84155, mid: 22 })
  // Forty letters are too wide for 0 to 20, so the label fills that range, its middle moves from 5
  // to 10, and the text shrinks to 20 - 1.6 = 18.4.
  const long = fitEdgeLabel('W'.repeat(40), 2.1, 5, 0, 20)
  expect([long.halfW, long.mid]).toEqual([10, 10])
  expect(boldCapsWidth('W'.repeat(40), long.size)).toBeCloseTo(18.4)
})

test('colours are made to stand out from their background', () => {
  expect([lift('#000000'), lift('#ffffff', 'light'), lift('red')]).toEqual(['#595959', '#bfbfbf', 'red'])
})

test('the stones drawn on a terrain plate are scattered the same way each time, and only where they fit', () => {
  const draw = seeded('abc')
  // Another generator would move the stones on all plates, so its first numbers are fixed here.
  expect([draw(), draw(), draw()]).toEqual([0.1372339129447937, 0.6738477945327759, 0.3334808349609375])
  const plate: Ring = [
    [0, 0],
    [12, 0],
    [12, 8],
    [0, 8],
  ]
  const stones = rubble('plate', plate, 1)
  expect(stones).toBe(rubble('plate', plate, 1))
  expect(stones.match(/<polygon/g)?.length).toBeGreaterThan(5)
  expect(rubble('sliver', [plate[0]!, plate[1]!, [12, 0.1]], 1)).toBe('')
})

test('an outline loses the points that don’t change its shape', () => {
  const square = (steps: number): Ring =>
    [0, 1, 2, 3].flatMap((side) =>
      Array.from({ length: steps }, (_, step) => {
        const [along, across] = [step / steps, side % 2 ? 1 : 0]
        return side === 0
          ? [along, 0]
          : side === 1
            ? [1, along]
            : side === 2
              ? [1 - along, 1]
              : [1 - across, 1 - along]
      }),
    ) as unknown as Ring
  // Five steps per side give 20 points, of which only the corners matter; with one step there are
  // only corners, and none may be lost.
  expect(simplifyRing(square(5), 0.01)).toHaveLength(4)
  expect(simplifyRing(square(1), 0.01)).toHaveLength(4)
})
