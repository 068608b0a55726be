import { copyToClipboard } from './clipboard'
import type { SharedFile, TextHandover } from './share'

export async function shareText(text: string): Promise<TextHandover> {
  if ('share' in navigator) {
    await handOver({ text })
    return 'shared'
  }
  if (await copyToClipboard(text)) return 'copied'
  throw new Error('This browser can neither share nor copy.')
}

export const shareTextFile = (text: string, file: SharedFile): Promise<void> => shareBlob([text], file)

export const shareBase64File = (data: string, file: SharedFile): Promise<void> =>
  shareBlob([Uint8Array.from(atob(data), (char) => char.charCodeAt(0))], file)

/** A page has no files of its own: the location holds the data itself. */
export async function stageBase64File(data: string, { mimeType }: SharedFile): Promise<string> {
  return `data:${mimeType};base64,${data}`
}

export const shareStagedFile = (location: string, file: SharedFile): Promise<void> =>
  shareBase64File(location.slice(location.indexOf(',') + 1), file)

/** A browser that can't share files saves them. */
async function shareBlob(content: BlobPart[], { fileName, mimeType, title }: SharedFile): Promise<void> {
  const file = new File(content, fileName, { type: mimeType })
  if (navigator.canShare?.({ files: [file] })) return handOver({ files: [file], title })
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = fileName
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** A share that the user called off has not failed. */
async function handOver(data: ShareData): Promise<void> {
  try {
    await navigator.share(data)
  } catch (error) {
    if ((error as Error).name !== 'AbortError') throw error
  }
}
