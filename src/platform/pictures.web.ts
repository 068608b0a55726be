import { readUriAsBase64 } from './files'
import { whenNetworkIdle } from './networkIdle'

/** Loads the pictures once the first screen has been drawn, so that this screen doesn't have to wait for them. */
export async function preloadPictures(pictures: readonly unknown[]): Promise<void> {
  void whenNetworkIdle().then(() => {
    const { Asset } = require('expo-asset') as typeof import('expo-asset')
    Asset.loadAsync(pictures as number[]).catch(() => {})
  })
}

/** A bundled file as a data URI; undefined if it can't be read. */
export async function asDataUri(asset: unknown, mimeType: string): Promise<string | undefined> {
  try {
    const { Asset } = require('expo-asset') as typeof import('expo-asset')
    return `data:${mimeType};base64,${await readUriAsBase64(Asset.fromModule(asset as number).uri)}`
  } catch {
    return undefined
  }
}
