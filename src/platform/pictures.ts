import { Asset } from 'expo-asset'
import { readUriAsBase64 } from './files'

/** Makes pictures that come with the app ready, so that they are there at their first drawing. */
export async function preloadPictures(pictures: readonly unknown[]): Promise<void> {
  await Asset.loadAsync(pictures as number[])
}

/** A packaged picture as an address that holds its content, to be drawn inside another picture. */
export async function pictureData(picture: unknown): Promise<string> {
  const { localUri, uri } = await Asset.fromModule(picture as number).downloadAsync()
  return `data:image/webp;base64,${await readUriAsBase64(localUri ?? uri)}`
}
