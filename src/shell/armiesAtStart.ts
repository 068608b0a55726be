import { storage } from '@/platform/storage'
import { fetchFactionsIn } from '@/w40k/data/packedFactions'

/**
 * Fetches the armies of all stored lists, whoever's they are, for the first tab. A running battle may need the rules of
 * any army, so all are fetched for it.
 */
export const fetchArmiesAtStart = (): Promise<void> =>
  fetchFactionsIn(async () => {
    const keys = await storage.keys('quorvel.')
    if (keys.some((key) => key.startsWith('quorvel.battleSession'))) return undefined
    const texts = await storage.getMany(keys.filter((key) => key.startsWith('quorvel.rosters')))
    return texts.map((text) => text ?? '')
  })
