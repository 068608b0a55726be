import { loadAsync } from 'expo-font'

/** The longest wait for the fonts: in Apple's browsers, an offline start would wait for ever. */
const LONGEST_MS = 3000

/**
 * Loads the fonts. In Apple's browsers the library doesn't wait for them, and each text would change its size when its
 * font arrives.
 */
export async function loadFonts(faces: Parameters<typeof loadAsync>[0]): Promise<void> {
  await loadAsync(faces)
  const all = Promise.all(Array.from(document.fonts, (font) => font.load()))
  await Promise.race([all, new Promise((resolve) => setTimeout(resolve, LONGEST_MS))])
}
