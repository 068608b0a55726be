import { readUriAsBase64 } from './files'
import { lineIsFree } from './waits'

/** Over a network the first screen does not wait for pictures: they are fetched once it has been drawn. */
export async function preloadPictures(pictures: readonly unknown[]): Promise<void> {
  void lineIsFree().then(() => {
    const { Asset } = require('expo-asset') as typeof import('expo-asset')
    Asset.loadAsync(pictures as number[]).catch(() => {})
  })
}

/** A packaged file as an address that holds its content; nothing when it can't be read. */
export async function asDataUri(asset: unknown, mimeType: string): Promise<string | undefined> {
  try {
    const { Asset } = require('expo-asset') as typeof import('expo-asset')
    return `data:${mimeType};base64,${await readUriAsBase64(Asset.fromModule(asset as number).uri)}`
  } catch {
    return undefined
  }
}
