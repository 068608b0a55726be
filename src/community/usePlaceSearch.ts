import { useState } from 'react'
import { type DistanceUnit, type Place, type RADIUS_CHOICES, toKm } from './places'
import { locateForSearch } from './service/location'

type Radius = (typeof RADIUS_CHOICES)[number]

/** Rounds to about a kilometre: a search needs no more than that, so no exact position leaves the device. */
const roughly = (degrees: number): number => Math.round(degrees * 100) / 100

/** A search around a place, as the player has set it. */
export function usePlaceSearch() {
  const [center, setCenter] = useState<Place>()
  const [own, setOwn] = useState<Place>()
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
    // A venue may have been chosen meanwhile.
    setCenter((chosen) => chosen ?? found)
  }
  return {
    center,
    setCenter,
    /** The centre, unless the player has chosen a venue for it: that may be their home. */
    here: center === own ? center : undefined,
    radius,
    setRadius,
    unit,
    setUnit,
    radiusKm: toKm(radius, unit),
    /** Takes the player's own place, roughly. */
    locate,
    locating,
    /** Whether the last try found none. */
    notFound,
  }
}

export type PlaceSearch = ReturnType<typeof usePlaceSearch>
