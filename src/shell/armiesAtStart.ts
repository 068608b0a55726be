import { storage } from '@/platform/storage'
import { fetchFactionsNamedIn } from '@/w40k/data/packedFactions'

/**
 * Fetches the game data of the factions in all stored army lists, whoever they belong to. If there is a running battle,
 * fetches all factions, since it may need the rules of any.
 */
export const fetchArmiesAtStart = (): Promise<void> =>
  fetchFactionsNamedIn(async () => {
    const keys = await storage.keys('quorvel.')
    if (keys.some((key) => key.startsWith('quorvel.battleSession'))) return undefined
    const texts = await storage.getMany(keys.filter((key) => key.startsWith('quorvel.rosters')))
    return texts.map((text) => text ?? '')
  })
