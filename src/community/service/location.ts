import { asRecord, asText } from '@/basics/readers'
import { webService } from '@/platform/webService'
import type { Place } from '../places'

const degrees = (value: unknown, most: number): number | undefined => {
  const angle = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof angle === 'number' && Math.abs(angle) <= most ? angle : undefined
}

/** Roughly where the player is, as the web service sees it; null when it doesn't know. */
export async function fetchApproxLocation(): Promise<Place | null> {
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
