/*
 * Converts hex colours to CIELAB and measures how far apart two of them look. Each channel is made
 * linear, the three are mixed into XYZ, and those give a lightness and two colour axes. The
 * formula then weighs the differences of lightness, chroma and hue against each other. Text that
 * isn't a colour gives no Lab value, and so an infinite difference.
 */
import { channelsOf } from './colour'

// How different two colours look: CIEDE2000 over CIELAB.

export type Lab = readonly [L: number, a: number, b: number]

const linear = (channel: number) => {
  const c = channel / 255
  return c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
}

const EPSILON = 216 / 24389
const KAPPA = 24389 / 27
/**
 * Near zero a cube root is too steep, so a straight line takes over. The two meet at EPSILON,
 * where both give 24/116. Black has t = 0 and gets 16/116, which makes its L 0.
 */
const lightnessOf = (t: number) => (t > EPSILON ? Math.cbrt(t) : (KAPPA * t + 16) / 116)

export function hexToLab(colour: string): Lab | undefined {
  const rgb = channelsOf(colour)
  if (!rgb) return undefined
  const [r, g, b] = rgb.map(linear) as [number, number, number]
  const x = lightnessOf((0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047)
  const y = lightnessOf(0.2126 * r + 0.7152 * g + 0.0722 * b)
  const z = lightnessOf((0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883)
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)]
}

const radians = (degrees: number) => (degrees * Math.PI) / 180

/** Hue in degrees, from 0 to under 360. */
export const hueOf = (a: number, b: number): number => ((Math.atan2(b, a) * 180) / Math.PI + 360) % 360

const chromaShare = (chroma: number) => Math.sqrt(chroma ** 7 / (chroma ** 7 + 25 ** 7))

/** The difference between two colours. Its variables are named as in the published formula. */
export function deltaE2000Lab([L1, a1, b1]: Lab, [L2, a2, b2]: Lab): number {
  const G = 0.5 * (1 - chromaShare((Math.hypot(a1, b1) + Math.hypot(a2, b2)) / 2))
  const [A1, A2] = [(1 + G) * a1, (1 + G) * a2]
  const [C1, C2] = [Math.hypot(A1, b1), Math.hypot(A2, b2)]
  const [h1, h2] = [hueOf(A1, b1), hueOf(A2, b2)]

  const hued = C1 * C2 !== 0
  const apart = h2 - h1
  // Goes the short way round the circle: from 350 to 10 degrees, apart is -340 and dh is 20.
  const dh = !hued ? 0 : apart > 180 ? apart - 360 : apart < -180 ? apart + 360 : apart
  const sum = h1 + h2
  // The mean must lie on the short arc too: for 350 and 10 it is 0, where a plain average would
  // give 180. Without chroma there is no hue to average, so the sum stands in for the other
  // colour's hue.
  const h = !hued ? sum : Math.abs(apart) <= 180 ? sum / 2 : (sum + (sum < 360 ? 360 : -360)) / 2

  const dL = L2 - L1
  const dC = C2 - C1
  const dH = 2 * Math.sqrt(C1 * C2) * Math.sin(radians(dh / 2))
  const L = (L1 + L2) / 2
  const C = (C1 + C2) / 2

  const T =
    1 -
    0.17 * Math.cos(radians(h - 30)) +
    0.24 * Math.cos(radians(2 * h)) +
    0.32 * Math.cos(radians(3 * h + 6)) -
    0.2 * Math.cos(radians(4 * h - 63))
  const SL = 1 + (0.015 * (L - 50) ** 2) / Math.sqrt(20 + (L - 50) ** 2)
  const SC = 1 + 0.045 * C
  const SH = 1 + 0.015 * C * T
  const turn = radians(60 * Math.exp(-(((h - 275) / 25) ** 2)))
  const RT = -Math.sin(turn) * 2 * chromaShare(C)
  return Math.sqrt((dL / SL) ** 2 + (dC / SC) ** 2 + (dH / SH) ** 2 + RT * (dC / SC) * (dH / SH))
}

/** Infinite if one of the two isn't a colour. */
export function deltaE2000(one: string, other: string): number {
  const [a, b] = [hexToLab(one), hexToLab(other)]
  return a && b ? deltaE2000Lab(a, b) : Number.POSITIVE_INFINITY
}
