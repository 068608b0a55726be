import { loadAsync } from 'expo-font'

/** There, a start without a network would wait for them for ever. */
const LONGEST_MS = 3000

/** In Apple's browsers the library doesn't wait for them, and each text would change its size as its font comes. */
export async function loadFonts(faces: Parameters<typeof loadAsync>[0]): Promise<void> {
  await loadAsync(faces)
  const all = Promise.all(Array.from(document.fonts, (font) => font.load()))
  await Promise.race([all, new Promise((resolve) => setTimeout(resolve, LONGEST_MS))])
}
