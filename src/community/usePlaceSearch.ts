import { useState } from 'react'
import { type DistanceUnit, type Place, type RADIUS_CHOICES, toKm } from './places'
import { findPlayer } from './service/location'

type Radius = (typeof RADIUS_CHOICES)[number]

/** A search around a place, as the player has set it. */
export function usePlaceSearch() {
  const [center, setCenter] = useState<Place>()
  const [radius, setRadius] = useState<Radius>(50)
  const [unit, setUnit] = useState<DistanceUnit>('mi')
  const [locating, setLocating] = useState(false)
  const [notFound, setNotFound] = useState(false)
  const locate = async () => {
    setLocating(true)
    setNotFound(false)
    const place = await findPlayer()
    setLocating(false)
    // A venue may have been chosen meanwhile.
    if (place) setCenter((chosen) => chosen ?? place)
    else setNotFound(true)
  }
  return {
    center,
    setCenter,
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
