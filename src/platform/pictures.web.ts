import { whenIdle } from './idle'

/** Over a network the first screen does not wait for pictures: they are fetched once it has been drawn. */
export async function preloadPictures(pictures: readonly unknown[]): Promise<void> {
  whenIdle(() => {
    const { Asset } = require('expo-asset') as typeof import('expo-asset')
    Asset.loadAsync(pictures as number[]).catch(() => {})
  })
}
