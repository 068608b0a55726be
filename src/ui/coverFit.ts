// How a picture fills a box, and which part of it is visible if it is cropped: the `band`, from 0 (left or top) to 1.

/** Width to height of every banner picture. */
export const BANNER_ASPECT = [30, 11] as const

/** A player's own picture, with its size in pixels and the part (`band`) that they chose to show. */
export interface BandedImageSource {
  uri: string
  width: number
  height: number
  band?: number
  /** Has to be called if the picture can't be drawn, so that it is no longer offered. */
  onError: () => void
}

export interface CoverFit {
  left: number
  top: number
  width: number
  height: number
  /** How far the drawn picture overhangs the box along the cropped axis. */
  overflow: number
  axis: 'x' | 'y' | 'none'
}

/** If a banner cuts off no more than this share of a picture, the player needn't choose the visible part. */
const UNSEEN_SHARE = 0.03

export const clampBand = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0.5

export function coverFit(
  imageWidth: number,
  imageHeight: number,
  boxWidth: number,
  boxHeight: number,
  band = 0.5,
): CoverFit {
  const whole: CoverFit = { left: 0, top: 0, width: boxWidth, height: boxHeight, overflow: 0, axis: 'none' }
  if (![imageWidth, imageHeight, boxWidth, boxHeight].every((size) => size > 0)) return whole

  const scale = Math.max(boxWidth / imageWidth, boxHeight / imageHeight)
  const drawn = { ...whole, width: imageWidth * scale, height: imageHeight * scale }
  const across = drawn.width - boxWidth
  const down = drawn.height - boxHeight
  const share = clampBand(band)
  if (across > 0.5) return { ...drawn, left: -across * share, overflow: across, axis: 'x' }
  if (down > 0.5) return { ...drawn, top: -down * share, overflow: down, axis: 'y' }
  return drawn
}

/** The style that draws a picture at the position and size from `coverFit`. */
export const coverStyleOf = ({ left, top, width, height }: CoverFit) =>
  ({ position: 'absolute', left, top, width, height }) as const

export function needsBand(width: number, height: number): boolean {
  if (!(width > 0 && height > 0)) return false
  const fit = coverFit(width, height, BANNER_ASPECT[0] * 100, BANNER_ASPECT[1] * 100)
  return fit.overflow / (fit.axis === 'x' ? fit.width : fit.height) > UNSEEN_SHARE
}

/** The new `band` (visible part) after the picture has been dragged right or down by `distance`. */
export const bandAfterDrag = (start: number, distance: number, overflow: number): number =>
  clampBand(overflow > 0 ? clampBand(start) - distance / overflow : start)
