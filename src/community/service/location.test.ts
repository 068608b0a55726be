/*
 * Checks in which order the web service and the device are asked for a position, and what comes
 * back when either has none. Both are stubbed as globals, and the stubs are removed after each
 * test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { locateForMapPin, locateForSearch } from './location'

afterEach(() => vi.unstubAllGlobals())

const serviceSays = (place?: object) =>
  vi.stubGlobal('fetch', async () => (place ? Response.json(place) : new Response('', { status: 404 })))
const deviceSays = (tell?: (found: PositionCallback, refused: () => void) => void) =>
  vi.stubGlobal('navigator', { geolocation: tell && { getCurrentPosition: tell } })

test('a nearby search asks the device for its position only if the web service doesn’t know it; placing a map pin asks the device first', async () => {
  const tell = vi.fn((found: PositionCallback) =>
    found({ coords: { latitude: 48.4, longitude: 10 } } as GeolocationPosition),
  )
  deviceSays(tell)
  // Zero is a valid latitude and longitude, so this place must not be taken for a missing one.
  serviceSays({ lat: 0, lng: 0, city: 'Null' })
  expect(await locateForSearch()).toEqual({ lat: 0, lng: 0, city: 'Null' })
  expect(tell).not.toHaveBeenCalled()
  expect(await locateForMapPin()).toEqual({ lat: 48.4, lng: 10 })
  serviceSays()
  expect(await locateForSearch()).toEqual({ lat: 48.4, lng: 10 })
  deviceSays((_, refused) => refused())
  expect(await locateForSearch()).toBeNull()
  deviceSays()
  expect(await locateForSearch()).toBeNull()
})

test('a device that never answers counts as having no position', async () => {
  // The fake clock has to be in place before the call sets its 30-second timer; running the timers
  // then ends the wait at once.
  vi.useFakeTimers()
  deviceSays(() => {})
  serviceSays()
  const found = locateForMapPin()
  await vi.runAllTimersAsync()
  expect(await found).toBeNull()
  vi.useRealTimers()
})
