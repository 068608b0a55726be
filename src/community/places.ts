import { isValidHandle } from './handles'
import type { NearbyPlace, Venue } from './records'

export type DistanceUnit = 'km' | 'mi'

export const KM_PER_MILE = 1.609344

/** One decimal below 10, none from there. */
export function distanceLabel(km: number, unit: DistanceUnit): string {
  const distance = unit === 'mi' ? km / KM_PER_MILE : km
  return `${distance < 10 ? distance.toFixed(1) : Math.round(distance)} ${unit}`
}

const joined = (parts: readonly (string | undefined)[]): string => parts.filter(Boolean).join(', ')

export const venueLine = ({ address, city, country }: Pick<Venue, 'address' | 'city' | 'country'>): string =>
  joined([address, city, country])

/** A search of the web's maps: the exact place where it is known, else by name and address. */
export function venueMapUrl(venue: Pick<Venue, 'name' | 'address' | 'city' | 'country' | 'lat' | 'lng'>) {
  const { lat, lng } = venue
  const pinned = lat !== undefined && lng !== undefined
  const query = pinned ? `${lat},${lng}` : encodeURIComponent(joined([venue.name, venueLine(venue)]))
  return query ? `https://www.google.com/maps/search/?api=1&query=${query}` : undefined
}

export function nearbyClubHandle({ kind, sub }: Pick<NearbyPlace, 'kind' | 'sub'>): string | undefined {
  const handle = sub?.startsWith('@') ? sub.slice(1) : ''
  return kind === 'club' && isValidHandle(handle) ? handle : undefined
}
