import { asDataUri } from '@/platform/pictures'
import { getFactionBanner } from '@/theme/banners'

const read = new Map<string, string>()

/** The faction's banner as a data URI. Cached. Undefined if art is switched off. */
export async function bannerDataUri(factionId: string): Promise<string | undefined> {
  const banner = getFactionBanner(factionId)
  if (!banner) return undefined
  const data = read.get(factionId) ?? (await asDataUri(banner, 'image/webp'))
  if (data) read.set(factionId, data)
  return data
}
