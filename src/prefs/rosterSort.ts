export const ROSTER_SORT_KEY = 'quorvel.prefs.rosterSort'
export const HIDE_UNFINISHED_KEY = 'quorvel.prefs.hideUnfinishedLists'

export const ROSTER_SORTS = ['newest', 'edited', 'alpha', 'points', 'disposition'] as const
export type RosterSort = (typeof ROSTER_SORTS)[number]

export const isRosterSort = (value: unknown): value is RosterSort =>
  (ROSTER_SORTS as readonly unknown[]).includes(value)
