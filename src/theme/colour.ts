/** The page's background in light mode. Accent colours are darkened until they are readable on it. */
export const LIGHT_PAGE = '#EDF1F6'

/** The background of raised panels in dark mode: accents are brightened until they are readable on it. */
export const DARK_PANEL = '#161F2E'

export type Rgb = readonly [red: number, green: number, blue: number]

/** Null if the text isn't a six-digit hex colour. */
export function channelsOf(colour: string): Rgb | null {
  const hex = /^#?([0-9a-f]{6})$/i.exec(colour.trim())?.[1]
  if (!hex) return null
  const value = Number.parseInt(hex, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

const whole = (channel: number) => Math.min(255, Math.max(0, Math.round(channel)))

function hexOf(red: number, green: number, blue: number): string {
  const channels = [red, green, blue].map(whole)
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`.toUpperCase()
}

/** A value that isn't a six-digit hex colour is returned unchanged. */
export function hexToRgba(colour: string, alpha: number): string {
  const rgb = channelsOf(colour)
  return rgb ? `rgba(${rgb[0]}, ${rgb[1]}, ${rgb[2]}, ${alpha})` : colour
}

/** A colour between `base` and `over`; `base` if either isn't a six-digit hex colour. */
export function mixOver(base: string, over: string, share: number): string {
  const [from, to] = [channelsOf(base), channelsOf(over)]
  if (!from || !to) return base
  const [red, green, blue] = from.map((channel, at) => channel + (to[at]! - channel) * share)
  return hexOf(red!, green!, blue!)
}

/** The linear brightness of each value that a channel can have. */
const LIGHT = Array.from({ length: 256 }, (_, channel) => {
  const c = channel / 255
  return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
})

const luminanceOf = ([red, green, blue]: Rgb): number =>
  0.2126 * LIGHT[red]! + 0.7152 * LIGHT[green]! + 0.0722 * LIGHT[blue]!

const luminance = (colour: string): number => luminanceOf(channelsOf(colour) ?? [128, 128, 128])

const contrastOf = (a: number, b: number): number => (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05)

export const contrastRatio = (one: string, other: string): number =>
  contrastOf(luminance(one), luminance(other))

/** The colour, made darker and more saturated until it stands out from the background. */
export function accentForBackground(colour: string, background: string, target = 4.5): string {
  const rgb = channelsOf(colour)
  const ground = luminance(background)
  if (!rgb || contrastOf(luminanceOf(rgb), ground) >= target) return colour
  const middle = (Math.max(...rgb) + Math.min(...rgb)) / 2 / 255
  let candidate = rgb
  for (let step = 1; step <= 40; step++) {
    const darken = 1 - 0.02 * step
    const gain = Math.min(2.2, 1 + 0.03 * step)
    const raise = (channel: number) => whole((middle + (channel / 255 - middle) * gain) * darken * 255)
    candidate = [raise(rgb[0]), raise(rgb[1]), raise(rgb[2])]
    if (contrastOf(luminanceOf(candidate), ground) >= target) break
  }
  return hexOf(...candidate)
}

const raised = new Map<string, string>()

/** The accent, dark enough to be readable on the page in light mode. */
export function accentOnLightPage(colour: string): string {
  let accent = raised.get(colour)
  if (accent === undefined) {
    accent = accentForBackground(colour, LIGHT_PAGE, 6)
    raised.set(colour, accent)
  }
  return accent
}

/** The accent, bright and pale enough to be readable on a panel in dark mode; the hue stays the same. */
export function accentOnDarkPanel(colour: string): string {
  const { h, s, v } = hexToHsv(colour)
  let lit = colour
  for (let step = 1; step <= 50 && contrastRatio(lit, DARK_PANEL) < 4.5; step++) {
    lit = hsvToHex(h, s * (1 - 0.02 * step), Math.min(1, v + 0.02 * step))
  }
  return lit
}

/** Hue in degrees, from 0 to under 360; saturation and value from 0 to 1. */
export interface Hsv {
  h: number
  s: number
  v: number
}

function hsvOf(rgb: Rgb): Hsv {
  const [r, g, b] = rgb.map((channel) => channel / 255) as [number, number, number]
  const max = Math.max(r, g, b)
  const delta = max - Math.min(r, g, b)
  let hue = 0
  if (delta > 0) {
    if (max === r) hue = 60 * (((g - b) / delta) % 6)
    else if (max === g) hue = 60 * ((b - r) / delta + 2)
    else hue = 60 * ((r - g) / delta + 4)
  }
  return { h: (hue + 360) % 360, s: max === 0 ? 0 : delta / max, v: max }
}

export function accentReadsAsRed(colour: string): boolean {
  const rgb = channelsOf(colour)
  if (!rgb) return false
  const { h, s } = hsvOf(rgb)
  return s >= 0.35 && (h <= 20 || h >= 340)
}

export function hexToHsv(colour: string): Hsv {
  const rgb = channelsOf(colour)
  return rgb ? hsvOf(rgb) : { h: 190, s: 0.75, v: 0.9 }
}

export function hsvToHex(hue: number, saturation: number, value: number): string {
  const c = value * saturation
  const x = c * (1 - Math.abs(((hue / 60) % 2) - 1))
  const sector: Rgb =
    hue < 60
      ? [c, x, 0]
      : hue < 120
        ? [x, c, 0]
        : hue < 180
          ? [0, c, x]
          : hue < 240
            ? [0, x, c]
            : hue < 300
              ? [x, 0, c]
              : [c, 0, x]
  const m = value - c
  return hexOf((sector[0] + m) * 255, (sector[1] + m) * 255, (sector[2] + m) * 255)
}

/** The brighter variant of an accent, for text and highlights. */
export function deriveBright(colour: string): string {
  const { h, s, v } = hexToHsv(channelsOf(colour) ? colour : '#37C6E8')
  return hsvToHex(h, s * 0.85, Math.min(1, v * 1.25 + 0.08))
}
