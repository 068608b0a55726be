import { useState } from 'react'
import { type DistanceUnit, type GeoLocation, type RADIUS_CHOICES, toKm } from './places'
import { locateForSearch } from './service/location'

type Radius = (typeof RADIUS_CHOICES)[number]

/** Rounds to about a kilometre: a search needs no more than that, so no exact position leaves the device. */
const roughly = (degrees: number): number => Math.round(degrees * 100) / 100

/** The state of a search around a place: its centre, radius and unit. */
export function usePlaceSearch() {
  const [center, setCenter] = useState<GeoLocation>()
  const [own, setOwn] = useState<GeoLocation>()
  const [radius, setRadius] = useState<Radius>(50)
  const [unit, setUnit] = useState<DistanceUnit>('mi')
  const [locating, setLocating] = useState(false)
  const [notFound, setNotFound] = useState(false)
  const locate = async () => {
    setLocating(true)
    setNotFound(false)
    const place = await locateForSearch()
    setLocating(false)
    if (!place) return setNotFound(true)
    const found = { ...place, lat: roughly(place.lat), lng: roughly(place.lng) }
    setOwn(found)
    // Keep a venue that was chosen in the meantime.
    setCenter((chosen) => chosen ?? found)
  }
  return {
    center,
    setCenter,
    /** The player's position. Undefined if the search is centred on a venue instead. */
    here: center === own ? center : undefined,
    radius,
    setRadius,
    unit,
    setUnit,
    radiusKm: toKm(radius, unit),
    /** Centres the search on the player's rough position. */
    locate,
    locating,
    /** Whether the last attempt found no position. */
    notFound,
  }
}

export type PlaceSearch = ReturnType<typeof usePlaceSearch>
