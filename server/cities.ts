import { readFile } from 'node:fs/promises'
import { type CityResponse, Reader } from 'mmdb-lib'
import type { PlayerLocation } from './server.ts'

/**
 * Opens a city database that locates IP addresses. If only the country is known, an address gets no location: the
 * country's centre would be near nobody.
 */
export async function openCityDatabase(
  file: string,
): Promise<(address: string) => PlayerLocation | undefined> {
  const database = new Reader<CityResponse>(await readFile(file))
  return (address) => {
    const { city, location } = database.get(address.replace(/^::ffff:/, '')) ?? {}
    return city && location
      ? { lat: location.latitude, lng: location.longitude, city: city.names.en }
      : undefined
  }
}
