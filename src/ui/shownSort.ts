export type ShownSort = 'category' | 'alpha' | 'points'

/** Where points are not offered, units stand from A to Z for those who chose points. */
export const shownSort = (stored: ShownSort, withPoints: boolean): ShownSort =>
  stored === 'points' && !withPoints ? 'alpha' : stored
