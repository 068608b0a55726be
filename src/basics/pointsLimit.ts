// The points limit of a list or a game; players may also choose one of their own.

export const CUSTOM_POINTS_MIN = 100
export const CUSTOM_POINTS_MAX = 20000
export const DEFAULT_POINTS_LIMIT = 2000

const CUSTOM_STEP = 5

export const isPointsLimit = (value: number | undefined): value is number =>
  Number.isFinite(value) && (value as number) > 0

/** Turns a typed or declared limit into a legal one. */
export function clampPointsLimit(value: number | undefined, fallback: number = DEFAULT_POINTS_LIMIT): number {
  if (!isPointsLimit(value)) return fallback
  const rounded = Math.round(value / CUSTOM_STEP) * CUSTOM_STEP
  return Math.min(CUSTOM_POINTS_MAX, Math.max(CUSTOM_POINTS_MIN, rounded))
}
