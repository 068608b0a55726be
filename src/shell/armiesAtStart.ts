import { storage } from '@/platform/storage'
import { fetchFactionsIn } from '@/w40k/data/packedFactions'

/** The first tab shows the stored lists, whoever's they are; a running battle is played by the rules of any army. */
export const fetchArmiesAtStart = (): Promise<void> =>
  fetchFactionsIn(async () => {
    const keys = await storage.keys('quorvel.')
    if (keys.some((key) => key.startsWith('quorvel.battleSession'))) return undefined
    const texts = await storage.getMany(keys.filter((key) => key.startsWith('quorvel.rosters')))
    return texts.map((text) => text ?? '')
  })
