/*
 * Prepares a device for the Horus Heresy tests by filling its storage before the app is opened.
 * The stored data and the intercepted manifest carry the same checksum, so the app sees its data
 * as current.
 */
import type { HH3Roster } from '../src/hh3/lists/records'
import { TEST_PACK } from '../src/hh3/testing/pack'
import { type Device, FIRST_START_DONE, type ServerAndBrowser } from './harness'

export const HERESY_FORCES_KEY = 'quorvel.hh3rosters.v1'

/** A device with the test data pack and these forces; the server offers no newer data. */
export async function heresyDevice(
  product: ServerAndBrowser,
  forces: readonly HH3Roster[] = [],
  texts: Record<string, string> = {},
  viewport?: { width: number; height: number },
): Promise<Device> {
  const device = await product.device(viewport)
  const sha256 = 'invented'
  // `texts` is spread last, so a test can replace any entry above it, even the data pack.
  await device.seed({
    ...FIRST_START_DONE,
    'file:hh3-data.json': JSON.stringify(TEST_PACK),
    'file:hh3-meta.json': JSON.stringify({ sha256 }),
    [HERESY_FORCES_KEY]: JSON.stringify(forces),
    ...texts,
  })
  await device.context.route('**/data/hh3-manifest.json', (route) =>
    route.fulfill({ json: { schemaVersion: 4, url: '/data/hh3.json', sha256 } }),
  )
  return device
}
