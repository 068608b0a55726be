import { storage } from '@/platform/storage'
import { fetchFactions, fetchFactionsIn } from '@/w40k/data/packedFactions'

/** The first tab shows the stored lists, whoever's they are; a running battle is played by the rules of any army. */
export async function fetchArmiesAtStart(): Promise<void> {
  const battles = await storage.keys('quorvel.battleSession').catch(() => [])
  if (battles.length) return fetchFactions()
  return fetchFactionsIn(async () => {
    const texts = await storage.getMany(await storage.keys('quorvel.rosters'))
    return texts.map((text) => text ?? '')
  })
}
