/*
 * Holds the choices for sorting lists and applies one of them to a copy of the given lists. The
 * rows for the menu and `sortRosters` share the `RosterSort` values, so a row's `value` can be
 * passed on as it is. A choice without a case of its own, or points without a way to count them,
 * means newest first.
 */
import { trk } from '@/i18n/tr'
import type { RosterSort } from '@/prefs/rosterSort'

export interface SortRow {
  value: RosterSort
  label: string
}

export const ROSTER_SORTS: readonly SortRow[] = [
  { value: 'newest', label: trk('Newest') },
  { value: 'edited', label: trk('Last Edited') },
  { value: 'alpha', label: 'A-Z' },
  { value: 'points', label: trk('Points') },
]

export const ROSTER_SORTS_40K: readonly SortRow[] = [
  ...ROSTER_SORTS,
  { value: 'disposition', label: trk('Disposition') },
]

/** The fields by which lists can be sorted. */
export interface Sortable {
  name: string
  createdAt?: string
  updatedAt?: string
  editedAt?: string
  disposition?: string
}

/**
 * A missing or unreadable date gives NaN, which `|| 0` turns into 0, so such lists count as the
 * oldest. Comparing with NaN would give no usable order.
 */
const timeOf = (text: string | undefined): number => Date.parse(text ?? '') || 0

export function sortRosters<T extends Sortable>(
  rosters: readonly T[],
  sort: RosterSort,
  pointsOf?: ((roster: T) => number | undefined) | null,
): T[] {
  const newest = (a: T, b: T): number => timeOf(b.createdAt) - timeOf(a.createdAt)
  const by = (compare: (a: T, b: T) => number): T[] => [...rosters].sort(compare)
  switch (sort) {
    case 'alpha': {
      // With `numeric`, "List 2" comes before "List 10".
      const { compare } = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })
      return by((a, b) => compare(a.name, b.name))
    }
    case 'edited': {
      const edited = (roster: T): number => timeOf(roster.editedAt ?? roster.updatedAt)
      return by((a, b) => edited(b) - edited(a))
    }
    case 'disposition': {
      const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' })
      const chosen = (roster: T): string => roster.disposition?.trim() ?? ''
      return by((a, b) => {
        const [one, other] = [chosen(a), chosen(b)]
        // Lists without a disposition go last.
        if (!one !== !other) return one ? -1 : 1
        return compare(one, other) || newest(a, b)
      })
    }
    case 'points': {
      if (!pointsOf) return by(newest)
      // Counted once per list, since sorting compares each list several times. Unknown points
      // count as 0.
      const points = new Map(rosters.map((roster) => [roster, pointsOf(roster) ?? 0]))
      return by((a, b) => points.get(b)! - points.get(a)!)
    }
    default:
      return by(newest)
  }
}
