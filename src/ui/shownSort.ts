export type ShownSort = 'category' | 'alpha' | 'points'

/** The sort order to use: alphabetical instead of by points on screens that can't sort by points. */
export const shownSort = (stored: ShownSort, withPoints: boolean): ShownSort =>
  stored === 'points' && !withPoints ? 'alpha' : stored
