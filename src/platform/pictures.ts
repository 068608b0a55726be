import { Asset } from 'expo-asset'
import { readUriAsBase64 } from './files'

/** Preloads pictures that come with the app, so that they are there when they are first drawn. */
export async function preloadPictures(pictures: readonly unknown[]): Promise<void> {
  await Asset.loadAsync(pictures as number[])
}

/** A bundled file as a data URI; undefined if it can't be read. */
export async function asDataUri(asset: unknown, mimeType: string): Promise<string | undefined> {
  try {
    const { localUri, uri } = await Asset.fromModule(asset as number).downloadAsync()
    return `data:${mimeType};base64,${await readUriAsBase64(localUri ?? uri)}`
  } catch {
    return undefined
  }
}
