import type { Hsv } from '@/theme/colour'

/** The bar offers no colour darker than this. */
export const LEAST_BRIGHTNESS = 0.25

/** Hue and saturation at a point of the wheel; `x` and `y` are counted from the wheel's top left corner. */
export function wheelColour(x: number, y: number, size: number): Pick<Hsv, 'h' | 's'> {
  const radius = size / 2
  const degrees = (Math.atan2(y - radius, x - radius) * 180) / Math.PI
  return {
    h: degrees < 0 ? degrees + 360 : degrees,
    s: Math.min(1, Math.hypot(x - radius, y - radius) / radius),
  }
}

/** Change per press of an arrow key: the hue in degrees, saturation and brightness as a fraction. */
const KEY_DEGREES = 5
const KEY_PART = 0.05

/** Moves a point around the wheel and towards its rim. */
export const wheelStep = ({ h, s }: Hsv, around: number, outward: number): Pick<Hsv, 'h' | 's'> => ({
  h: (h + around * KEY_DEGREES + 360) % 360,
  s: Math.min(Math.max(s + outward * KEY_PART, 0), 1),
})

export const brightnessAfterSteps = (value: number, steps: number): number =>
  brightnessAt(brightnessBarFraction(value) + steps * KEY_PART, 1)

export const brightnessAt = (x: number, width: number): number =>
  LEAST_BRIGHTNESS + Math.min(Math.max(x / width, 0), 1) * (1 - LEAST_BRIGHTNESS)

/** The place of a value on the bar: 0 at its start, 1 at its end, below 0 for colours that are too dark. */
export const brightnessBarFraction = (value: number): number =>
  (value - LEAST_BRIGHTNESS) / (1 - LEAST_BRIGHTNESS)
