/**
 * The allowed roster sorts; the type follows from the array.
 */
export const ROSTER_SORTS = ['newest', 'edited', 'alpha', 'points', 'disposition'] as const
export type RosterSort = (typeof ROSTER_SORTS)[number]
