import { readUriAsBase64 } from './files'
import { whenIdle } from './idle'

/** Over a network the first screen does not wait for pictures: they are fetched once it has been drawn. */
export async function preloadPictures(pictures: readonly unknown[]): Promise<void> {
  whenIdle(() => {
    const { Asset } = require('expo-asset') as typeof import('expo-asset')
    Asset.loadAsync(pictures as number[]).catch(() => {})
  })
}

/** A packaged picture as an address that holds its content, to be drawn inside another picture. */
export async function pictureData(picture: unknown): Promise<string> {
  const { Asset } = require('expo-asset') as typeof import('expo-asset')
  return `data:image/webp;base64,${await readUriAsBase64(Asset.fromModule(picture as number).uri)}`
}
