import * as Clipboard from 'expo-clipboard'

/** True when the text is on the clipboard; never rejects. */
export async function copyToClipboard(text: string): Promise<boolean> {
  try {
    return await Clipboard.setStringAsync(text)
  } catch {
    return false
  }
}
