import { type Coordinates, haversineKm } from './places'

/** The fields of an event that the search reads. */
export interface SearchedEvent {
  kind: string
  name: string
  city?: string | null
  location?: string | null
  lat?: number | null
  lng?: number | null
  startsOn?: string | null
}

export interface EventFilter {
  /** The typed text. */
  q?: string
  kind?: string
  /** Together with `radiusKm`, finds only events within that distance. */
  center?: Coordinates
  radiusKm?: number
}

export type FoundEvent<E> = E & { distanceKm?: number }

const searchText = ({ name, city, location }: SearchedEvent): string =>
  [name, city, location].map((text) => (text ?? '').toLowerCase()).join(' ')

/** Sorts events without a date last. */
const NO_DATE = '9999'

function inOrder(a: FoundEvent<SearchedEvent>, b: FoundEvent<SearchedEvent>): number {
  if (a.distanceKm !== undefined && b.distanceKm !== undefined) return a.distanceKm - b.distanceKm
  const [start, other] = [a.startsOn || NO_DATE, b.startsOn || NO_DATE]
  return start.localeCompare(other) || a.name.localeCompare(b.name)
}

/** The events that match: around a place the nearest first, otherwise the earliest first. */
export function filterEvents<E extends SearchedEvent>(
  events: readonly E[],
  { q = '', kind, center, radiusKm }: EventFilter,
): FoundEvent<E>[] {
  const query = q.toLowerCase().trim()
  const fits = (event: E) => (!kind || event.kind === kind) && (!query || searchText(event).includes(query))
  const placed = (event: E): FoundEvent<E>[] => {
    if (!center || radiusKm === undefined) return [event]
    const { lat, lng } = event
    if (typeof lat !== 'number' || typeof lng !== 'number') return []
    const distanceKm = haversineKm(center, { lat, lng })
    return distanceKm > radiusKm ? [] : [{ ...event, distanceKm }]
  }
  return events.filter(fits).flatMap(placed).sort(inOrder)
}
