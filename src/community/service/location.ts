import { asRecord, asText } from '@/basics/readers'
import { webService } from '@/platform/webService'
import type { GeoLocation } from '../places'

const degrees = (value: unknown, most: number): number | undefined => {
  const angle = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof angle === 'number' && Math.abs(angle) <= most ? angle : undefined
}

/** The player's rough position, as the web service sees it; null if it doesn't know. */
async function fetchApproxLocation(): Promise<GeoLocation | null> {
  try {
    const reply = await fetch(`${webService}/api/geo`)
    if (!reply.ok) return null
    const place = asRecord(await reply.json()) ?? {}
    const lat = degrees(place.lat, 90)
    const lng = degrees(place.lng, 180)
    const city = asText(place.city)
    return lat === undefined || lng === undefined ? null : { lat, lng, ...(city && { city }) }
  } catch {
    return null
  }
}

/** Longest wait for the permission prompt: Firefox never calls back if it is dismissed without an answer. */
const LONGEST_QUESTION_MS = 30_000

/** The device's own position; null if it has none or the player doesn't allow it. */
export function fetchPreciseLocation(timeout = 6000): Promise<GeoLocation | null> {
  const service: Geolocation | undefined = globalThis.navigator?.geolocation
  if (!service?.getCurrentPosition) return Promise.resolve(null)
  return new Promise((resolve) => {
    service.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lng: coords.longitude }),
      () => resolve(null),
      { timeout, maximumAge: 300_000 },
    )
    setTimeout(() => resolve(null), LONGEST_QUESTION_MS)
  })
}

/** The player's position for a search. The device is only asked if the web service doesn't know it. */
export const locateForSearch = async (): Promise<GeoLocation | null> =>
  (await fetchApproxLocation()) ?? fetchPreciseLocation()

/** The player's position for a pin. The device is asked first, since the web service knows the city at best. */
export const locateForMapPin = async (): Promise<GeoLocation | null> =>
  (await fetchPreciseLocation()) ?? fetchApproxLocation()
