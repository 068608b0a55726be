import { Asset } from 'expo-asset'
import { readUriAsBase64 } from './files'

/** Makes pictures that come with the app ready, so that they are there at their first drawing. */
export async function preloadPictures(pictures: readonly unknown[]): Promise<void> {
  await Asset.loadAsync(pictures as number[])
}

/** A packaged file as an address that holds its content; nothing when it can't be read. */
export async function asDataUri(asset: unknown, mimeType: string): Promise<string | undefined> {
  try {
    const { localUri, uri } = await Asset.fromModule(asset as number).downloadAsync()
    return `data:${mimeType};base64,${await readUriAsBase64(localUri ?? uri)}`
  } catch {
    return undefined
  }
}
