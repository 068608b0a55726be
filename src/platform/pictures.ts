import { Asset } from 'expo-asset'

/** Makes pictures that come with the app ready, so that they are there at their first drawing. */
export async function preloadPictures(pictures: readonly unknown[]): Promise<void> {
  await Asset.loadAsync(pictures as number[])
}
