import { withLocalDecimals } from '@/i18n/tr'
import { isValidHandle } from './handles'
import type { NearbyPlace, Venue } from './records'

export interface Coordinates {
  lat: number
  lng: number
}

/** A position, with its city if known. */
export interface GeoLocation extends Coordinates {
  city?: string
}

// ---- Distances ----

export type DistanceUnit = 'km' | 'mi'

export const KM_PER_MILE = 1.609344

/** Search radii to choose from, in the player's unit of distance. */
export const RADIUS_CHOICES = [10, 25, 50, 100, 250] as const

export const toKm = (distance: number, unit: DistanceUnit): number =>
  unit === 'mi' ? distance * KM_PER_MILE : distance

export const fromKm = (km: number, unit: DistanceUnit): number => (unit === 'mi' ? km / KM_PER_MILE : km)

/** Formats a distance, with one decimal below 10 and none from 10 on. */
export function distanceLabel(km: number, unit: DistanceUnit): string {
  const distance = fromKm(km, unit)
  return `${distance < 10 ? withLocalDecimals(distance.toFixed(1)) : Math.round(distance)} ${unit}`
}

const EARTH_DIAMETER_KM = 12_742
const RADIANS = Math.PI / 180

/** Distance along the surface of the earth. */
export function haversineKm(a: Coordinates, b: Coordinates): number {
  const halfLat = Math.sin(((b.lat - a.lat) * RADIANS) / 2)
  const halfLng = Math.sin(((b.lng - a.lng) * RADIANS) / 2)
  const h = halfLat ** 2 + Math.cos(a.lat * RADIANS) * Math.cos(b.lat * RADIANS) * halfLng ** 2
  // Rounding errors can make the square root slightly greater than 1, which `asin` doesn't accept.
  return EARTH_DIAMETER_KM * Math.asin(Math.min(1, Math.sqrt(h)))
}

// ---- Addresses ----

const joined = (parts: readonly (string | undefined)[]): string => parts.filter(Boolean).join(', ')

export const venueLine = ({ address, city, country }: Pick<Venue, 'address' | 'city' | 'country'>): string =>
  joined([address, city, country])

/** Link to a web map. Searches for the address if there is one, since the pin may only mark the city. */
export function venueMapUrl(venue: Pick<Venue, 'name' | 'address' | 'city' | 'country' | 'lat' | 'lng'>) {
  const { address, lat, lng } = venue
  const byPin = !address && lat !== undefined && lng !== undefined
  const query = byPin ? `${lat},${lng}` : encodeURIComponent(joined([venue.name, venueLine(venue)]))
  return query ? `https://www.google.com/maps/search/?api=1&query=${query}` : undefined
}

export function nearbyClubHandle({ kind, sub }: Pick<NearbyPlace, 'kind' | 'sub'>): string | undefined {
  const handle = sub?.startsWith('@') ? sub.slice(1) : ''
  return kind === 'club' && isValidHandle(handle) ? handle : undefined
}
