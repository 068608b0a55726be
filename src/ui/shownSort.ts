export type ShownSort = 'category' | 'alpha' | 'points'

/** Alphabetical for players who sort by points, if the screen doesn't offer that. */
export const shownSort = (stored: ShownSort, withPoints: boolean): ShownSort =>
  stored === 'points' && !withPoints ? 'alpha' : stored
