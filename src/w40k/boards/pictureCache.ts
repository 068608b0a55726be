/**
 * Keeps the newest `size` pictures. With `renewsOnUse`, using a picture makes it count as new (LRU); otherwise the one
 * stored first is dropped first.
 */
export function pictureCache(size: number, renewsOnUse: boolean) {
  const pictures = new Map<string, string>()
  return (key: string, draw: () => string): string => {
    let picture = pictures.get(key)
    if (picture === undefined) {
      picture = draw()
      pictures.set(key, picture)
      if (pictures.size > size) pictures.delete(pictures.keys().next().value!)
    } else if (renewsOnUse) {
      pictures.delete(key)
      pictures.set(key, picture)
    }
    return picture
  }
}

/** Caches the pictures of terrain layouts and of their legend. */
export const cached = pictureCache(8, true)
